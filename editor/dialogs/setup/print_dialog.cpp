// Prints what a graphic window shows: as it is on the screen, to scale, or as a DXF drawing.
#include <algorithm>
#include <filesystem>

#include "editor/dialogs/forms/form.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/output/output.h"
#include "editor/views/views.h"
#include "messages/dialogs.h"
#include "platform/files.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::print_dialog;

// The ids of the radio buttons with the angles, in degrees, that they put into the job.
constexpr Option kRotations[] = {
    {kTurned0, 0}, {kTurned90, 90}, {kTurned180, 180}, {kTurned270, 270}};
// The multiplier and the divisor each run from 1 to this, so the scale lies between 1:10 and 10:1.
constexpr int kLargestScale = 10;
constexpr int kFirstDxfUnit = 2, kLastDxfUnit = 4;

/// As they were accepted last.
struct Settings {
  OutputJob job;
  bool isScreenPrint = false;
};

// Derives the title and file from the board's name: "Boards/Main.x" gives the title "Main" and the
// file "main.prn". Only the letters A to Z are made small; other bytes stay as they are.
Settings firstSettings() {
  Settings settings;
  settings.job.title = std::filesystem::path(LoadFilename).stem();
  settings.job.file = settings.job.title + ".prn";
  for (char& letter : settings.job.file)
    if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
  return settings;
}

// Replaces the extension, or adds one.
std::string withExtension(const std::string& file, const char* extension) {
  // Without a folder, find_last_of gives npos, and adding 1 wraps it to 0, the start of the text.
  const size_t name = file.find_last_of("/\\") + 1, point = file.rfind('.');
  // A point before the name belongs to a folder: "a.b/board" becomes "a.b/board.dxf", while
  // "out/board.prn" becomes "out/board.dxf". An empty text gives "*.dxf".
  if (point == file.npos || point < name) return (name == 0 ? "*" : file) + '.' + extension;
  return file.substr(0, point + 1) + extension;
}

// Edits the settings of the last accepted print. The form is described from them, follow keeps its
// fields consistent while it is open, and only accept writes them back.
class PrintDialog {
 public:
  explicit PrintDialog(Settings& settings)
      : settings_(settings), isDxf_(settings.job.device == OutputJob::kDxf) {}

  bool run();

 private:
  void describeOutput(const OutputJob& job);
  void describeLayout(const OutputJob& job);
  // A drawing rules out a screen print even while that box is still ticked.
  bool isScreenPrint() const { return !isDxf_ && form_.isChecked(kScreenPrint); }
  void follow();
  void readLayout(OutputJob& job) const;
  void accept();

  // Belongs to the caller and must outlive the dialog; a cancelled form leaves it unchanged.
  Settings& settings_;
  Form form_{kTitle};
  // The device as follow saw it last, which is how it notices a change.
  bool isDxf_;
  bool printsToFile_ = false;  ///< before a drawing, which always goes to one, was chosen
};

void PrintDialog::describeOutput(const OutputJob& job) {
  form_.column([&] {
    form_.radio(kPrint, !isDxf_);
    form_.radio(kDxf, isDxf_);
    form_.box(kScreenPrint, settings_.isScreenPrint);
    form_.box(kInColour, job.inColor);
    form_.box(kHollowPads, job.hollowPads);
    form_.box(kToFile, job.toFile);
  });
  form_.column([&] {
    form_.edit(kFile, 18, job.file);
    form_.edit(kJobTitle, 18, job.title);
  });
}

void PrintDialog::describeLayout(const OutputJob& job) {
  form_.box(kAutomatic, job.automaticPlacement);
  form_.box(kMirror, job.mirrored, 1, kSameRow);
  form_.column([&] {
    form_.lengthEdit(kOffsetX, job.offsetX);
    form_.lengthEdit(kOffsetY, job.offsetY);
  });
  form_.edit(kMultiplier, 2, std::to_string(job.multiplier));
  form_.edit(kDivisor, 2, std::to_string(job.divisor), 1, kSameRow);
  form_.radioGroup(kRotationGroup, kRotations, job.rotation, 1, kFourInRow);
}

// Runs at the start and after each click that matters, and derives all greying anew from the
// present state.
void PrintDialog::follow() {
  // True only when the device has just changed. Going from a printer with the file box unticked to
  // a drawing remembers that; going back unticks the box again.
  if (form_.isChecked(kDxf) != isDxf_) {
    isDxf_ = !isDxf_;
    if (isDxf_) printsToFile_ = form_.isChecked(kToFile);
    form_.check(kToFile, printsToFile_);
    // The name must be read even if greyed, as it is whenever the print does not go to a file.
    form_.type(kFile, withExtension(form_.evenIfGreyed(kFile), isDxf_ ? "dxf" : "prn"));
  }
  // Outside the branch above, because a click on the file box of a drawing also comes here and has
  // to be reversed.
  if (isDxf_) form_.check(kToFile, true);
  const bool toScale = !isScreenPrint();
  form_.enable(kFile, form_.isChecked(kToFile));
  for (const int id : {kScreenPrint, kHollowPads}) form_.enable(id, !isDxf_);
  for (const int id : {kJobTitle, kInColour}) form_.enable(id, !isDxf_ && toScale);
  for (const int id : {kAutomatic, kMirror, kMultiplier, kDivisor}) form_.enable(id, toScale);
  for (const int id : {kOffsetX, kOffsetY})
    form_.enable(id, toScale && !form_.isChecked(kAutomatic));
  for (const Option& rotation : kRotations) form_.enable(rotation.id, toScale);
}

void PrintDialog::readLayout(OutputJob& job) const {
  job.automaticPlacement = form_.isChecked(kAutomatic);
  // An offset that yields no length keeps the value accepted last.
  job.offsetX = form_.length(kOffsetX, kNoOffsetX).value_or(job.offsetX);
  job.offsetY = form_.length(kOffsetY, kNoOffsetY).value_or(job.offsetY);
  const auto scale = [&](int field) {
    const auto number = form_.number(field, 1, kLargestScale, LangStr(kScaleRange));
    // The number is dereferenced next, so refuse must not return here.
    if (!number) refuse(field, kScaleRange);
    return *number;
  };
  job.multiplier = scale(kMultiplier);
  job.divisor = scale(kDivisor);
  job.mirrored = form_.isChecked(kMirror);
  job.rotation = form_.chosen(kRotations).value_or(0);
}

// Works on a copy and assigns settings_ last, so a refusal halfway leaves the former settings
// whole.
void PrintDialog::accept() {
  OutputJob job = settings_.job;
  job.title = form_.evenIfGreyed(kJobTitle);
  job.device = isDxf_ ? OutputJob::kDxf : OutputJob::kPrinter;
  if (isDxf_) job.units = PPDeviceUnits("DXF");
  if (isDxf_ && (job.units < kFirstDxfUnit || job.units > kLastDxfUnit)) refuse(kDxf, kNoDxfUnits);
  job.toFile = form_.isChecked(kToFile);
  // Without output to a file, the former name stays in the job for the next time.
  if (job.toFile) job.file = form_.fileName(kFile);
  if (job.toFile && job.file.empty()) refuse(kFile, kNeedsFile);
  // A screen print keeps the former layout, whose fields are greyed.
  if (!isScreenPrint()) readLayout(job);
  job.inColor = form_.isChecked(kInColour);
  job.hollowPads = form_.isChecked(kHollowPads);
  settings_ = {job, isScreenPrint()};
}

bool PrintDialog::run() {
  form_.group(kOutput, [&] { describeOutput(settings_.job); });
  form_.group(
      kLayout, [&] { describeLayout(settings_.job); }, 1, kSameRow);
  for (const int event :
       std::initializer_list<int>{ud::kStart, kPrint, kDxf, kToFile, kAutomatic, kScreenPrint})
    form_.on(event, [&] { follow(); });
  return form_.run([&] { accept(); });
}

void print(const Settings& settings) {
  const OutputJob& job = settings.job;
  // Tested first, because a screen print carries the printer as its device too.
  if (settings.isScreenPrint) {
    ScreenPrint(job.toFile, job.file.c_str());
  } else if (job.device == OutputJob::kPrinter) {
    PrintMgrInit(&job);
    // If DxfInit fails, nothing is drawn and no output is closed.
    PrintMgrEnd();
  } else if (DxfInit(&job)) {
    PPRenderLayer(&job);
    PPCloseOutput();
  }
}

}  // namespace

}  // namespace dialogs

void UiPrintDialog() {
  using namespace dialogs;
  // Made at the first call only: the title and file come from the board loaded then, and later
  // calls start from what was accepted last.
  static Settings settings = firstSettings();
  // Accepted settings are kept even when there is no window to print.
  if (!PrintDialog(settings).run() || !Ui) return;
  const std::string before = platform::workingFolder();
  const std::string ofBoard = std::filesystem::path(LoadFilename).parent_path();
  // A relative file name thus ends up beside the board. The former folder is restored after
  // printing.
  if (!ofBoard.empty()) platform::changeWorkingFolder(ofBoard);
  print(settings);
  platform::changeWorkingFolder(before);
}
