// ostrel [-B] BOARD REPORT NETLIST [OUTPUT]: merges a netlist into a board. Without OUTPUT it
// replaces the board, and the former one is its newest backup unless the netlist changes nothing.
//
// "&FILE" for the report names it after the board; "&PATH" before a name is the board's folder.
// When it refuses, the board is untouched, no editor is told, and the exit status is 1. It is 1 as
// well when the report of a merge is lost.
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "eco/clearing.h"
#include "eco/merge.h"
#include "messages/library.h"
#include "messages/netlists.h"
#include "platform/faults.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "platform/process.h"
#include "platform/text.h"
#include "platform/writers_turn.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/component_names.h"
#include "zibdb/database_visit.h"
#include "zibdb/file_fault.h"
#include "zibdb/font_check.h"
#include "zibdb/message_format.h"
#include "zibdb/strange_argument.h"

namespace {

using namespace texts::ostrel;

struct Files {
  std::string board, report, netlist, output;
};

/// With its last slash.
std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

Files filesOfCommandLine() {
  constexpr std::string_view kBoardsFolder = "&PATH";
  const std::string board = platform::fullName(ArgumentText(1));
  const std::string folder = folderOf(board);
  const auto named = [&](int number) {
    const std::string name = ArgumentText(number);
    return name.starts_with(kBoardsFolder) ? folder + name.substr(kBoardsFolder.size()) : name;
  };
  Files files{board, named(2), platform::fullName(named(3)),
              *ArgumentText(4) ? platform::nameToWrite(named(4)) : board};
  if (platform::nameBehindLinks(files.output) == platform::nameBehindLinks(board))
    files.output = board;
  if (files.report == "&FILE") {
    const std::string name = board.substr(folder.size());
    files.report = folder + name.substr(0, name.rfind('.')) + ".ECO";
    platform::dropLink(files.report);
  }
  return files;
}

void load(const std::string& path) {
  if (!DbLoadExtended(path.c_str(), 0)) throw MergeRefused(lastFileFault());
}

void save(const std::string& path) {
  if (!DbSave(path.c_str(), 0)) throw MergeRefused(lastFileFault());
}

/// What the file holds then.
std::string saved(const std::string& path) {
  save(path);
  std::string content;
  platform::readFile(path, content);
  return content;
}

/// Among the board's numbered backups, which lie beside it unless it names a folder.
void backUp(const std::string& board) {
  const DatabaseVisit visit;
  load(board);
  const std::string folder = platform::workingFolder();
  platform::changeWorkingFolder(folderOf(board));
  const bool isKept = DbBackup();
  platform::changeWorkingFolder(folder);
  if (!isKept) throw MergeRefused(lastFileFault());
}

/// With the time that it had when it was read: the editor offers whatever is written later. One
/// that lies beside the board is copied with it, which may give it another time: then `sum` tells.
void linkTo(const std::string& netlist, int time, int sum) {
  DbAttr link;
  AttrGet(kAttrBoardLink, kDesign, 0, 0, &link);
  link.minorKind = kDesign;
  link.name = netlist.size() > kMaxNameLength ? 0 : NameCreate(netlist.c_str());
  link.value = time;
  removeAttribute(link);  // or it would keep its `word`
  link.word = sum;
  AttrPut(&link);
}

/// A netlist leaves its ids. What lacks one beside others came with a template, from another
/// program or from another board. Before the first netlist, what lies on one net only is the
/// board's if that lacks it: holes, and vias of other programs.
void flagPartsOfBoard(const Netlist& netlist) {
  const Netlist board = readNetlist();
  const auto isKnown = [](const auto& part) { return part.second.isKnown; };
  const bool isFirst = std::ranges::none_of(board.parts, isKnown);
  for (const auto& [reference, part] : board.parts) {
    const auto other = netlist.parts.find(reference);
    const bool isLeftOut =
        other != netlist.parts.end() ? isOneOfThemHole(part, other->second) : part.nets == 1;
    if (isFirst ? isLeftOut : !part.isKnown) CompGetPtr(part.id)->flags |= kCompCopied;
  }
}

class Report {
 public:
  Report(const Files& files, const std::vector<std::string>& lines, const std::string& former = {})
      : path_(files.report), text_(messageText(kHead, files.netlist, files.board)), writer_(path_) {
    for (const std::string& line : lines) text_ += line + "\n";
    text_ += platform::utf8(former);
    writer_.write(text_);
  }

  bool settle() { return writer_.settle(); }
  bool commit() { return writer_.commit() || (writer_.settle() && writeInPlace()); }

 private:
  /// In some folders only its owner may replace a file that all may write to.
  bool writeInPlace() {
    const platform::File file = platform::openFile(path_, "r+");
    return file && std::fputs(text_.c_str(), file.get()) >= 0 && std::fflush(file.get()) == 0 &&
           ftruncate(fileno(file.get()), off_t(text_.size())) == 0;
  }

  std::string path_, text_;
  platform::SafeWriter writer_;
};

/// The merge before it is still what the board shows, so its report stays below.
void reportRefusal(const Files& files, const std::string& text) {
  const std::string refusal = LangStr(kNotMerged), rule = LangStr(kLastMerge);
  std::string former;
  if (platform::fileExists(files.report)) platform::readFile(files.report, former);
  const size_t last = former.find(rule);
  if (former.find(refusal.substr(0, refusal.find('%'))) != std::string::npos)
    former.erase(0, last == std::string::npos ? last : last + rule.size());
  Report(files, {text}, former.empty() ? "" : rule + former).commit();
}

/// False when nothing tells of it.
bool merge(const Files& files) {
  const std::string before = platform::fileStamp(files.output);
  loadSuiteFont();  // texts are measured as they are stored
  const int time = UFileTimestamp(files.netlist.c_str());
  const bool isBeside = folderOf(files.netlist) == folderOf(files.output);
  const int sum = isBeside ? UFileChecksum(files.netlist.c_str()) : 0;
  load(files.netlist);
  const Netlist netlist = readNetlist();
  load(files.board);
  if (boardHeader().flags & kBoardReadOnly && files.output == files.board)
    throw MergeRefused(LangStr(texts::file_faults::kReadOnly));
  DbBranchUIDs();
  changeHeader([](dbView& header) { header.flags &= ~kBoardReadOnly; });
  linkTo(files.netlist, time, sum);
  flagPartsOfBoard(netlist);
  const std::string merged = platform::privateFolder() + "/merged.zib", former = saved(merged);
  auto [lines, changedPins, newParts, otherFootprints] = mergeNetlist(netlist);
  const bool isChanged = saved(merged) != former;
  load(merged);
  for (const std::string& part : newParts)
    if (const int id = CompFind(part.c_str()); !showsReference(-id)) CompCreateName(id);
  drawSettings.teardrops = true;  // the films have them, unless a person switches them off
  std::ranges::move(clearPins(changedPins), std::back_inserter(lines));
  std::ranges::move(copperInKeepOutsOf(otherFootprints), std::back_inserter(lines));
  changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
  DbCalcMinMax();
  if (lines.empty()) lines.push_back(LangStr(kNothingToDo));

  const platform::WritersTurn turn(files.output);
  if (!hasTurn(turn, files.output)) throw MergeRefused(lastFileFault());
  if (platform::fileStamp(files.output) != before)
    throw MergeRefused(messageText(kChangedMeanwhile, files.output));
  // A board that has changed without a word of it is no success, nor is a word without the board.
  Report report(files, lines);
  if (!report.settle())
    throw MergeRefused(messageText(kNoReport, files.report, std::strerror(errno)));
  if (isChanged && files.output == files.board) backUp(files.board);
  save(files.output);
  const bool isReported = report.commit();
  const std::string warning = LangStr(texts::copper_clearing::kWarning);
  for (const std::string& line : lines)
    if (line.starts_with(warning)) std::fprintf(stderr, "%s\n", line.c_str());
  return isReported;
}

/// One of the others, or any file that is no text.
bool isBoardFile(const std::string& name, const Files& files) {
  std::string content;
  return name == files.board || name == files.netlist || name == files.output ||
         (platform::readFile(name, content) && content.find('\0') != std::string::npos);
}

[[noreturn]] void fail(const std::string& text) {
  LogStr(text.c_str());
  UMessage(text.c_str());
  platform::endProcess(EXIT_FAILURE);
}

/// Whoever types a command reads the terminal, also on a desktop.
[[noreturn]] void misused(const std::string& complaint) {
  if (!complaint.empty()) std::fprintf(stderr, "%s\n", complaint.c_str());
  std::fprintf(stderr, "%s\n", LangStr(kUsage));
  platform::endProcess(EXIT_FAILURE);
}

}  // namespace

void EcoMain() {
  constexpr char kSwitches[] = "abdfksz";
  constexpr int kMostFiles = 4;
  const std::string strange = strangeArgument(kSwitches, kMostFiles);
  if (!strange.empty() || !*ArgumentText(3)) misused(strange);
  const Files files = filesOfCommandLine();
  if (isBoardFile(files.report, files)) fail(messageText(kReportReplaces, files.report));
  if (files.output != files.board && platform::isSameFile(files.output, files.netlist))
    fail(messageText(kBoardReplaces, files.netlist));
  bool isReported = false;
  try {
    isReported = merge(files);
  } catch (const MergeRefused& refusal) {
    const std::string text = messageText(kNotMerged, refusal.what());
    reportRefusal(files, text);
    fail(text);
  }
  BroadcastAtom(kBoardWritten, files.output.c_str());
  if (!isReported) fail(messageText(kReportLost, files.report));
}

int main(int count, char** arguments) {
  const std::string commandLine = platform::joinArguments({arguments + 1, arguments + count});
  return ToolWinMain(nullptr, nullptr, commandLine.c_str(), 0);
}
