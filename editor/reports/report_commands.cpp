// Writing the reports, and the file that takes renames and swaps back to the schematic.
#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/output/jobs/run.h"
#include "editor/reports/report_tables.h"
#include "editor/reports/reports.h"
#include "editor/shell/files/board_commands.h"
#include "messages/output.h"
#include "platform/own_files.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/path_buffer.h"

namespace {

using namespace texts::report_commands;

/// "" when the person has changed their mind.
std::string reportPath() {
  const std::string usual = besideBoard("*.RPT");
  if (hasSwitch('b') || (reportSettings.useDefaultName && reportSettings.useDefaultPath))
    return usual;
  // The dialog takes its proposal from SaveFilename and leaves its answer there, so the board's
  // own name is kept aside and put back whatever the person decides.
  const std::string& custom = reportSettings.custom;
  const std::string boardsFile = SaveFilename;
  // A custom name without a slash goes beside the board; one with a slash is used as the path it
  // is.
  writePath(SaveFilename, custom.empty()                    ? usual
                          : custom.find('/') == custom.npos ? besideBoard(custom)
                                                            : custom);
  const bool isChosen = UAskSaveFile(LangStr(kFileTitle), "Report|*.RPT|All files|*.*", ".RPT");
  const std::string path = isChosen ? platform::nameToWrite(SaveFilename) : "";
  writePath(SaveFilename, boardsFile);
  return path;
}

std::string wantedReports() {
  constexpr int kUnits[] = {kOwnUnit,     kMils,        kInches,   kCentimetres,
                            kMillimetres, kMicrometres, kBaseUnits};  // by DisplayUnit
  std::string text;
  // Even a report without rows brings its title, so the text stays empty only when no report is
  // switched on.
  for (const Report& report : allReports())
    if (*report.isWanted) text += reportText(report);
  if (text.empty()) throw Refusal(LangStr(kNoReport));
  return LoadFilename + messageText(kLengths, LangStr(kUnits[boardHeader().displayUnit])) + text;
}

}  // namespace

void RptGenerate() {
  const std::string path = reportPath();
  if (path.empty()) return;
  const Meanwhile<int> asked(prefs.overwriteExistingFiles, 1);  // a report is made anew at any time
  const bool isWritten = unlessRefused([&] {
    refillForOutput();
    std::string before;
    // To append, the old text is read, put before the new and written out with it as one file. If
    // it cannot be read, the job is refused before anything is written, or the old text would be
    // lost.
    if (reportSettings.append && platform::fileExists(path) && !platform::readFile(path, before))
      throw Refusal(messageText(kCannotRead, path));
    OutputFiles files;
    files.addAt(path, platform::utf8(before + wantedReports()));
    writeOutput(files);
  });
  if (isWritten && reportSettings.view && !hasSwitch('b')) RunNotepad(path.c_str());
}

void RptBackAnnotate() {
  const Meanwhile<int> asking(prefs.overwriteExistingFiles,
                              0);  // the schematic may not have read it
  bool isWritten = false;
  unlessRefused([&] {
    std::string text;
    // A part that was R1 and is now R5 gives the line COMP R1 R5.
    for (const auto& row : renamings())
      text += platform::latinOrUtf8(row[0] + " " + row[1] + " " + row[2] + "\n");
    if (text.empty()) {
      forgetRenamings();  // those that led back to where they began
      throw Refusal(LangStr(kNothingRenamed));
    }
    OutputFiles files;
    files.add("*.SWP", text);
    isWritten = writeOutput(files);
  });
  // The renamings are forgotten only once the file is written, so after a failure they are still
  // on the board for another try. The refusal above ends here too, with its forgetting already
  // done.
  if (!isWritten) return;
  forgetRenamings();
  FileMaybeSave(0);
}
