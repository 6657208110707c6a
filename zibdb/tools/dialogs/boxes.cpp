// Message boxes and questions. In batch mode nobody sits there: nothing is shown, and every
// question counts as answered yes.
#include "platform/boxes.h"

#include <algorithm>
#include <cstdio>

#include "platform/windows.h"
#include "zibdb/ask_with_cancel.h"
#include "zibdb/config.h"
#include "zibdb/database_visit.h"
#include "zibdb/tools.h"
#include "zibdb/tools/libraries/library_state.h"

using platform::Answer;
using platform::Buttons;
using platform::Icon;

namespace {

// The pause is a local object, so it lasts until the box has been answered and ends on return.
Answer show(Icon icon, Buttons buttons, const std::string& caption, const char* text) {
  const VisitPause pause;
  return platform::showBox(UMessageOwner(platform::focusWindow()), icon, buttons, caption, text);
}

/// Where nobody sits, it is one line for whoever reads the run's output.
void tell(Icon icon, const std::string& caption, const char* text) {
  // With switch b there is only the line on stderr. With switch k and no display there are both,
  // the call to show and the line. Otherwise there is only the box.
  if (!hasSwitch('b')) show(icon, Buttons::Ok, caption, text);
  if (!hasSwitch('b') && !(hasSwitch('k') && !platform::hasDisplay())) return;
  std::string line = text;
  std::ranges::replace(line, '\n', ' ');
  // Line breaks have become blanks by now, so those at the end go too: "a\nb\n" becomes "a b". A
  // text of blanks alone gives npos + 1, which is 0, and becomes empty.
  line.erase(line.find_last_not_of(' ') + 1);
  std::fprintf(stderr, "%s: %s\n", caption.c_str(), line.c_str());
}

// The caller names the answer that means yes for its buttons, Ok or Yes, and batch mode returns
// just that one.
Answer ask(Buttons buttons, Answer yes, const char* question) {
  const Answer answer =
      hasSwitch('b') ? yes : show(Icon::Question, buttons, library.caption, question);
  if (answer == yes && DebugEnabled) OutStr(question);
  return answer;
}

}  // namespace

void UMessage(const char* text) { tell(Icon::Information, library.caption, text); }

void UWarning(const char* caption, const char* text) { tell(Icon::Warning, caption, text); }

int UAskOkCancel(const char* text) {
  return ask(Buttons::OkCancel, Answer::Ok, text) == Answer::Ok;
}

int UAskYesNo(const char* text) { return ask(Buttons::YesNo, Answer::Yes, text) == Answer::Yes; }

// No value means cancelled, which callers must tell apart from false. In batch mode the result is
// true.
std::optional<bool> askWithCancel(const char* question) {
  const Answer answer = ask(Buttons::YesNoCancel, Answer::Yes, question);
  return answer == Answer::Cancel ? std::nullopt : std::optional(answer == Answer::Yes);
}

// Climbs from the window to its ancestors. Under library.dialog the dialog becomes the owner;
// under the main window it is the window itself that was passed. Null or a window outside both
// gives the main window.
void* UMessageOwner(void* window) {
  for (void* parent = window; parent; parent = platform::parentOf(parent)) {
    if (parent == library.dialog) return parent;
    if (parent == library.ownerWindow) return window;
  }
  return library.ownerWindow;
}

// Unlike tell(), this keeps line breaks in the batch output and takes the owner as given, with the
// focused window in place of null.
void showErrorBox(void* owner, const std::string& caption, const std::string& text) {
  if (hasSwitch('b')) {
    std::fprintf(stderr, "%s: %s\n", caption.c_str(), text.c_str());
    return;
  }
  if (!owner) owner = platform::focusWindow();
  platform::showBox(owner, Icon::Error, Buttons::Ok, caption, text);
}

void UBeep() {
  if (DebugMode) OutStr("UBeep");
  platform::beep();
}

void UWaitCursor() { platform::setCursor(platform::Cursor::Busy); }
