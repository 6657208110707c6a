// A board follows its netlist and its schematic: other programs bring what has changed from one to
// the other, and the editor starts them.
#include <algorithm>
#include <ctime>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "editor/base/no_change.h"
#include "editor/base/paths.h"
#include "editor/sheets/statistics/statistics.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "messages/library.h"
#include "messages/netlists.h"
#include "messages/shell.h"
#include "platform/boxes.h"
#include "platform/files.h"
#include "platform/messages.h"
#include "platform/process.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::netlist_check;
using texts::board_open::kNetlistTitle;

/// Clocks that disagree about summer time differ by whole hours.
bool isSameTime(time_t a, time_t b) {
  tm first{}, second{};
  localtime_r(&a, &first);
  localtime_r(&b, &second);
  return first.tm_year == second.tm_year && first.tm_yday == second.tm_yday &&
         first.tm_min == second.tm_min && first.tm_sec == second.tm_sec;
}

// ---------------------------------------------------------------- the netlist

constexpr int kMergeLookPeriod = 100;  ///< milliseconds

/// The merge that was started last, until the person knows what came of it.
struct {
  std::string report;
  Tally before;
  bool hasEndedWell = false;
} merge;

/// Those that begin like this message.
std::vector<std::string> linesOfReport(int message) {
  const std::string text = LangStr(message), start = text.substr(0, text.find('%'));
  std::string report;
  platform::readFile(merge.report, report);
  std::vector<std::string> lines;
  std::istringstream rest(report);
  for (std::string line; std::getline(rest, line);)
    if (line.starts_with(start)) lines.push_back(line);
  return lines;
}

/// The linked netlist has gone: where it is now, or "".
std::string askForNetlist(const std::string& linked) {
  if (!UAskYesNo(messageText(kLookForNetlist, linked).c_str())) return {};
  const std::string chosen =
      askToOpen(LangStr(kNetlistTitle), linked, "Netlist|*.znl|Board|*.zib|All files|*.*|", ".ZNL");
  if (!chosen.empty()) {
    linkFile(kNetlistLink, chosen);
  } else if (!hasSwitch('b') && UAskYesNo(LangStr(kForgetNetlist))) {
    linkFile(kNetlistLink, "");
    linkFile(kLastLink, "");
  }
  return chosen;
}

/// The netlist to look at; `given` is the one that another program has just written.
std::string currentNetlist(const std::string& linked, const char* given) {
  if (given && !platform::sameName(given, linked)) {
    linkFile(kNetlistLink, given);
    return given;
  }
  // The copy of a project has its own, and the link still names that of the other.
  const std::string own = folderOf(CurrentBoardName) + linked.substr(folderOf(linked).size());
  if (boardLink(kNetlistLink).word != 0 && platform::fileExists(own)) return own;
  const std::string path = foundFile(linked);
  return path.empty() && !given ? askForNetlist(linked) : path;
}

/// `isSame`: only its time is new. Then a merge could but bring back what was deleted on the board,
/// so Enter does without.
bool agreesToUpdate(const std::string& netlist, bool isSame) {
  const std::string question =
      messageText(isSame ? kOfferSameNetlist : kOfferUpdate, netlist, CurrentBoardName);
  if (!isSame) return UAskYesNo(question.c_str());
  return !hasSwitch('b') &&
         platform::showBox(ApplicWindow, platform::Icon::Question, platform::Buttons::NoYes,
                           "Vantry", question) == platform::Answer::Yes;
}

}  // namespace

int RevmarkCheck(const char* given) {
  const std::string linked = linkedFile(kNetlistLink);
  if (linked.empty()) return 0;
  const std::string netlist = currentNetlist(linked, given);
  if (netlist.empty()) return 0;
  DbAttr link = boardLink(kNetlistLink);
  const int time = UFileTimestamp(netlist.c_str());
  if (isSameTime(time, link.value)) return 0;
  const bool isSame = link.word != 0 && UFileChecksum(netlist.c_str()) == link.word;
  const bool isCopy = !platform::sameName(netlist, NameStr(link.name));  // which has a new time
  if (isSame && isCopy) return 0;
  if (agreesToUpdate(netlist, isSame)) return RunRevmark(netlist.c_str());
  if (isSame) {  // that is settled, once the board is saved, until the netlist is written again
    const NoChange byThePerson;
    link.value = time, AttrPut(&link);
  }
  return 0;
}

int RunRevmark(const char* netlist) {
  storeWhatRests();
  const Tally before = countBoard().all;
  // The program works on the file, and backs it up; what is not in it would be lost.
  if (!FileSave(1, 0, 0) || !isBoardLoaded()) return 0;
  const std::string path = platform::fullName(netlist);
  const std::string folder = folderOf(path);
  const bool isBesideBoard = folder == folderOf(CurrentBoardName);
  const std::string arguments =
      platform::joinArguments({"-B", CurrentBoardName, "&FILE",
                               isBesideBoard ? "&PATH" + path.substr(folder.size()) : path});
  if (!IpcSpawn("ostrel", arguments.c_str())) return 0;
  merge = {withEnding(CurrentBoardName, ".ECO"), before};
  platform::startTimer(ApplicWindow, kMergeTimer, kMergeLookPeriod);
  WinRedrawAll();
  StatusInit();
  return 1;
}

void lookAtMerge() {
  const std::optional<int> status = platform::statusOfLastProgram();
  if (!status) return;
  platform::stopTimer(ApplicWindow, kMergeTimer);
  merge.hasEndedWell = *status == 0;
  if (merge.hasEndedWell) return;
  const std::vector<std::string> refusals = linesOfReport(texts::ostrel::kNotMerged);
  merge = {};
  UMessage(refusals.empty() ? LangStr(kMergeFailed) : refusals[0].c_str());
}

bool takeEndOfMerge() {
  return std::exchange(merge.hasEndedWell, false) &&
         merge.report == withEnding(CurrentBoardName, ".ECO");
}

void forgetMerge() { merge = {}; }

void tellOfMerge() {
  if (merge.report.empty()) return;
  constexpr size_t kMostWarnings = 6;
  const std::vector<std::string> warnings = linesOfReport(texts::copper_clearing::kWarning);
  const auto [report, before, hasEndedWell] = std::exchange(merge, {});
  const Tally now = countBoard().all;
  if (warnings.empty() && now.complete >= before.complete) return;
  std::string text =
      messageText(kRoutedThen, before.complete, before.connections, now.complete, now.connections);
  for (size_t i = 0; i < std::min(warnings.size(), kMostWarnings); ++i) text += "\n" + warnings[i];
  if (warnings.size() > kMostWarnings)
    text += "\n" + messageText(kMoreWarnings, warnings.size() - kMostWarnings, report);
  UMessage(text.c_str());
}

// ---------------------------------------------------------------- the schematic

void BackAnnotate() {
  char linked[kPathSize];
  std::snprintf(linked, sizeof linked, "%s", linkedFile(kSchematicLink).c_str());
  if (!*linked) return;
  ComAddFileExt(linked, ".SCH");
  std::string schematic = foundFile(linked);
  if (schematic.empty()) {
    UMessage(messageText(kSchematicMissing, linked).c_str());
    schematic =
        askToOpen(LangStr(kSchematicTitle), linked, "Schematic|*.sch|All files|*.*|", ".SCH");
    if (schematic.empty()) return;
    linkFile(kSchematicLink, schematic);
  }
  if (platform::fileExists(withEnding(schematic, "._SC")))
    return UMessage(LangStr(kSchematicInUse));
  if (platform::findProgram("DADAVOR").empty()) return UMessage(LangStr(kNoSchematicUpdater));
  const std::string argument = platform::joinArguments({withEnding(CurrentBoardName, "._ax")});
  if (!IpcSpawn("DADAVOR", argument.c_str())) return;
  DbClose();
  WinRedrawAll();
}
