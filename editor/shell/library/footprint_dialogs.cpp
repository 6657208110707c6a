/*
 * Runs two modal dialogs, one for the name and library under which a footprint is saved and one
 * for the name, units and way of building a new one. Each pairs a layout with a procedure that
 * turns messages into the id of a pressed control. OK ends a dialog only when its input has been
 * accepted; a refused input leaves it open for another try, and cancelling gives an empty
 * optional. What the first dialog gathers is kept in a PlaceDialog that lives as long as the call,
 * and both take their names through readName.
 */
#include "editor/shell/library/footprint_dialogs.h"

#include <algorithm>

#include "editor/shell/files/board_file.h"
#include "editor/shell/library/footprint_library.h"
#include "messages/footprints.h"
#include "messages/library.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::footprint_dialogs;
using namespace texts::dialog_kit;

enum ControlId {
  kOk = 1,
  kCancel = 2,
  kCreateLibrary = 1004,
  kName = 1020,
  kLibrary = 1022,
  kBrowse = 1023,
  kEnglish = 1024,
  kMetric = 1025,
  kArray = 1026,
  kHelp = 3001,
};
enum HelpTopic { kNewTopic = 62200, kPlaceTopic = 62202 };

using platform::WindowId;
using enum platform::ControlKind;
constexpr unsigned kStop = platform::kTabStop;

/// The name as footprints have it; empty when it cannot be one, which the person knows then.
std::string readName(WindowId dialog) {
  // In bytes, counted after the leading blanks are gone but with trailing ones still there.
  constexpr size_t kLongest = 100;
  std::string name = platform::controlText(dialog, kName);
  // For a name of nothing but blanks the search gives npos, and erase then clears the whole
  // string, so it is reported as missing.
  name.erase(0, name.find_first_not_of(" \t"));
  const char* const fault = name.empty()             ? LangStr(kNeedsName)
                            : name.size() > kLongest ? LangStr(kNameTooLong)
                                                     : nullptr;
  if (fault) {
    UMessage(fault);
    platform::focusControl(dialog, kName);
    return "";
  }
  return platform::upperCase(platform::withoutTwins(name));
}

// ---------------------------------------------------------------- where to save

const platform::DialogSpec& placeLayout() {
  // Built at the first call and kept, which works because nothing in it depends on the caller,
  // unlike newLayout.
  static const platform::DialogSpec spec = {
      .title = LangStr(kSaveAsTitle),
      .place = {0, 0, 400, 105},
      .font = platform::DialogFont::Small,
      .centred = true,
      .controls = {
          {Static, 0, {10, 12, 85, 22}, -1, LangStr(kNameLabel)},
          {Edit, kStop, {90, 10, 390, 23}, kName},
          {Static, 0, {10, 32, 85, 42}, -1, LangStr(kLibraryLabel)},
          {ComboBox, platform::kDropDownList | kStop, {90, 30, 390, 43}, kLibrary},
          {Button,
           platform::kPushButton | kStop,
           {90, 52, 145, 68},
           kBrowse,
           LangStr(kBrowseButton)},
          {Button,
           platform::kPushButton | kStop,
           {150, 52, 270, 68},
           kCreateLibrary,
           LangStr(kNewLibraryButton)},
          {Button, platform::kDefaultButton | kStop, {115, 82, 165, 98}, kOk, LangStr(kOkButton)},
          {Button,
           platform::kPushButton | kStop,
           {175, 82, 225, 98},
           kCancel,
           LangStr(kCancelButton)},
          {Button, platform::kPushButton | kStop, {235, 82, 285, 98}, kHelp, LangStr(kHelpButton)},
      }};
  return spec;
}

// The entries of the combo box and libraries_ must keep the same order, because the index of the
// selected entry is used to look up its path. So choose appends to both.
class PlaceDialog {
 public:
  PlaceDialog(int database, std::vector<std::string> libraries)
      : database_(database), libraries_(std::move(libraries)) {}

  void begin(WindowId dialog, const std::string& name, const std::string& current) {
    dialog_ = dialog;
    platform::setControlText(dialog, kName, name);
    for (const std::string& path : libraries_) platform::addEntry(dialog, kLibrary, path);
    // With several libraries and no current one nothing is selected, and read then asks the person
    // to choose rather than taking the first.
    if (!current.empty())
      choose(current);
    else if (libraries_.size() == 1)
      platform::selectEntry(dialog, kLibrary, 0);
  }

  void press(int id) {
    if (id == kBrowse) browse();
    if (id == kCreateLibrary) create();
    if (id == kHelp) UHelpContext(kPlaceTopic);
    if (id == kCancel) platform::endDialog(dialog_, 0);
    if (id == kOk && read()) platform::endDialog(dialog_, 1);
  }

  const FootprintPlace& place() const { return place_; }

 private:
  /// Adds a library that is not there yet.
  void choose(const std::string& path) {
    // Compared by sameName and not by ==, so a path that the platform counts as the same name
    // selects the entry that is there instead of adding a second.
    auto found = std::find_if(libraries_.begin(), libraries_.end(), [&](const std::string& known) {
      return platform::sameName(known, path);
    });
    if (found == libraries_.end()) {
      platform::addEntry(dialog_, kLibrary, path);
      // Inserting may move the vector's storage and leave the old iterator dangling, so the one
      // that insert returns replaces it. Its distance from the start is the index of the new
      // entry.
      found = libraries_.insert(libraries_.end(), path);
    }
    platform::selectEntry(dialog_, kLibrary, static_cast<int>(found - libraries_.begin()));
  }

  void browse() {
    const std::string path = askToOpen(LangStr(kAddTitle), "*.llb",
                                       "Library|*.llb|Old Library|*.lib|Board|*.zib", ".llb");
    if (!path.empty()) choose(path);
  }

  void create() {
    const std::string path = askNewLibrary("*.llb");
    if (path.empty()) return;
    if (std::find(libraries_.begin(), libraries_.end(), path) != libraries_.end())
      return UMessage(messageText(kAlreadyBound, path).c_str());
    // Both calls tell the person themselves what is wrong, so a failure needs no message here and
    // leaves the list as it was.
    if (!isOpenElsewhere(path) && createLibrary(database_, path)) choose(path);
  }

  // Goes from the cheap checks to those that ask or write. changeableLibrary may give the path of
  // a copy instead of the chosen file, so mayReplace has to come after it and ask about the file
  // that will really be written.
  bool read() {
    const std::string name = readName(dialog_);
    if (name.empty()) return false;
    const int entry = platform::selectedEntry(dialog_, kLibrary);
    if (entry < 0) {
      UMessage(LangStr(kChooseLibrary));
      return false;
    }
    if (isOpenElsewhere(libraries_[entry])) return false;
    const std::string library = changeableLibrary(dialog_, libraries_[entry]);
    if (library.empty()) return false;
    if (!mayReplace(name, library)) return false;
    // Set only when every check has passed; place() is meaningful once the dialog has ended with
    // 1.
    place_ = {name, library};
    return true;
  }

  int database_;
  std::vector<std::string> libraries_;
  WindowId dialog_ = nullptr;
  FootprintPlace place_;
};

// ---------------------------------------------------------------- a new footprint

platform::DialogSpec newLayout(bool hasGenerator) {
  // Built anew at each call, since the array box depends on hasGenerator. Greyed, it cannot be
  // ticked, and isArray comes back false.
  return {
      .title = LangStr(kNewTitle),
      .place = {0, 0, 220, 95},
      .font = platform::DialogFont::Small,
      .centred = true,
      .controls = {
          {Static, 0, {10, 12, 85, 22}, -1, LangStr(kNewNameLabel)},
          {Edit, kStop, {90, 10, 210, 23}, kName},
          {Button,
           platform::kRadioButton | platform::kGroupStart | kStop,
           {10, 32, 80, 42},
           kEnglish,
           LangStr(kEnglishButton)},
          {Button, platform::kRadioButton, {90, 32, 160, 42}, kMetric, LangStr(kMetricButton)},
          {Button,
           platform::kCheckBox | platform::kGroupStart | kStop |
               (hasGenerator ? 0U : unsigned{platform::kGreyed}),
           {10, 50, 210, 60},
           kArray,
           LangStr(kArrayBox)},
          {Button, platform::kDefaultButton | kStop, {25, 72, 75, 88}, kOk, LangStr(kOkButton)},
          {Button,
           platform::kPushButton | kStop,
           {85, 72, 135, 88},
           kCancel,
           LangStr(kCancelButton)},
          {Button, platform::kPushButton | kStop, {145, 72, 195, 88}, kHelp, LangStr(kHelpButton)},
      }};
}

// The id of the control that was clicked, or 0 for any other message. Closing the window counts as
// Cancel, so both leave by the same path. Other notices, such as a changed selection or edited
// text, give 0 as well.
int pressed(int message, intptr_t wParam) {
  if (message == platform::WM_CLOSE) return kCancel;
  const bool isPress =
      message == platform::WM_COMMAND && platform::noticeOf(wParam) == platform::kClicked;
  return isPress ? platform::controlOf(wParam) : 0;
}

}  // namespace

std::optional<FootprintPlace> askFootprintPlace(void* owner, int database, const std::string& name,
                                                const std::vector<std::string>& libraries,
                                                const std::string& current) {
  PlaceDialog dialog(database, libraries);
  // WM_INITDIALOG has to reach begin before a button is handled, because begin stores the window
  // that press, browse and read work on.
  const auto procedure = [&](WindowId window, int message, intptr_t wParam, intptr_t) -> intptr_t {
    if (message == platform::WM_INITDIALOG) dialog.begin(window, name, current);
    if (const int id = pressed(message, wParam)) dialog.press(id);
    return 0;
  };
  if (!platform::runDialog(owner, placeLayout(), procedure)) return {};
  return dialog.place();
}

std::optional<NewFootprint> askNewFootprint(void* owner, bool hasGenerator) {
  NewFootprint footprint;
  const auto procedure = [&](WindowId window, int message, intptr_t wParam, intptr_t) -> intptr_t {
    // One of the two radio buttons is set from the start, so the units are decided even if the
    // person touches neither.
    if (message == platform::WM_INITDIALOG) platform::setCheckState(window, kEnglish, 1);
    const int id = pressed(message, wParam);
    if (id == kHelp) UHelpContext(kNewTopic);
    if (id == kCancel) platform::endDialog(window, 0);
    if (id != kOk) return 0;
    // Filled at each OK, also when readName refuses the name. The empty name then keeps the dialog
    // open, and the next OK overwrites all three values.
    footprint = {readName(window), platform::checkState(window, kMetric) == 1,
                 platform::checkState(window, kArray) == 1};
    if (!footprint.name.empty()) platform::endDialog(window, 1);
    return 0;
  };
  if (!platform::runDialog(owner, newLayout(hasGenerator), procedure)) return {};
  return footprint;
}
