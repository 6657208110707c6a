/*
 * Keeps what opening, saving and backing up must agree on: the board's names, the stamp of its
 * file and the modified mark in the board's header. A reader or writer records the stamp through
 * knowBoardFile, and holdsOthersWork later compares it with the file on the disk before a save may
 * replace that. Writing brackets each such save: checkEnvironment takes a doubled grid and an
 * enlarged map out of the board, and restoreEnvironment brings back what the pending flags
 * remember. Loading another board goes through boardReplaced, which drops those flags.
 */
#include "editor/shell/files/board_file.h"

#include <algorithm>
#include <utility>

#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/frame.h"
#include "messages/shell.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/backups.h"
#include "zibdb/path_buffer.h"

char CurrentBoardName[kPathSize] = "";
std::string DefaultBoardExt = ".ZIB";

namespace {

using namespace texts::board_file;

constexpr char kProduct[] = "Vantry";

// Being nonzero, it still counts as modified, so saving is still offered.
constexpr int16_t kGivenUp = 2;  ///< in place of the 1 that every change writes

std::string knownStamp;  ///< of the board's file when it was read or written here

bool gridRestorePending = false;
bool mapRestorePending = false;

void showTitle(const char* name) {
  if (ApplicWindow) platform::setWindowTitle(ApplicWindow, std::string(kProduct) + " -- " + name);
}

// ---------------------------------------------------------------- the map of strategy 0

/// Routing strategy 0, whichever is the current one.
class FirstStrategy {
 public:
  FirstStrategy() {
    DbGet(&header_);
    former_ = std::exchange(header_.strategyEntry, uint8_t{0});
    DbPut(&header_);
    SfGet(&record);
  }
  ~FirstStrategy() {
    // Before the entry is put back, or the record would go to the former strategy.
    SfPut(&record);
    header_.strategyEntry = former_;
    DbPut(&header_);
  }
  FirstStrategy(const FirstStrategy&) = delete;
  FirstStrategy& operator=(const FirstStrategy&) = delete;

  DbSf record;

 private:
  dbView header_;
  uint8_t former_;
};

// 101 gives 141, the fraction being cut off; 400 gives 500, not 560. The cap is applied as int,
// before a large product could overflow int16_t.
int16_t enlarged(int16_t limit) {
  constexpr double kFactor = 1.4;
  constexpr int kLargest = 500;
  return static_cast<int16_t>(std::min(static_cast<int>(limit * kFactor), kLargest));
}

}  // namespace

// ---------------------------------------------------------------- state

bool isBoardLoaded() {
  const dbView header = boardHeader();
  return header.loaded != 0;
}

bool isBoardModified() {
  const dbView header = boardHeader();
  return header.loaded != 0 && header.modified != 0;
}

// True writes 1 and so also takes back an earlier giveUpChanges.
void setBoardModified(bool modified) {
  changeHeader([&](dbView& header) { header.modified = modified; });
}

void giveUpChanges() {
  // Without the test, an unchanged board would become a modified one.
  if (isBoardModified()) changeHeader([](dbView& header) { header.modified = kGivenUp; });
}

bool areChangesGivenUp() { return isBoardModified() && boardHeader().modified == kGivenUp; }

void nameBoard(const std::string& path) {
  // Compared before the name is overwritten: saving under the same name keeps the backups.
  if (path != CurrentBoardName) forgetBackups(CurrentBoardName);
  writePath(LoadFilename, path);
  writePath(CurrentBoardName, path);
  if (path.starts_with('/')) nameActiveDatabase(path);
  showTitle(CurrentBoardName);
}

void nameBoardUntitled() {
  nameBoard(untitledName());
  *SaveFilename = *StratFilename = '\0';
  DefaultBoardExt = ".ZIB";
  showTitle(LangStr(kUntitledTitle));
}

std::string untitledName() { return LangStr(kUntitledName); }
bool isUntitled() { return CurrentBoardName == untitledName(); }

// For use right after a write. Whoever reads a file passes the stamp taken before reading, so that
// a write during the load still counts as others' work.
void knowBoardFile() { knowBoardFile(platform::fileStamp(CurrentBoardName)); }
void knowBoardFile(const std::string& stamp) { knownStamp = stamp; }
const std::string& knownBoardFile() { return knownStamp; }

bool holdsOthersWork(const std::string& path) {
  const std::string stamp = platform::fileStamp(path);
  const std::string& copied = boardOfOpenCopy();
  return platform::isSameFile(path, copied.empty() ? CurrentBoardName : copied) && !stamp.empty() &&
         stamp != knownStamp;
}

bool hasEnding(const std::string& path, const char* extension) {
  const size_t length = std::string_view(extension).size();
  return path.size() > length &&
         platform::sameName(std::string_view(path).substr(path.size() - length), extension);
}

std::string withEnding(std::string path, const char* extension) {
  const size_t name = path.find_last_of("/\\") + 1;  // 0 without a folder
  const size_t point = path.rfind('.');
  // A point in a folder or at the start of the name begins no extension: "/a.b/board" with ".SF"
  // becomes "/a.b/board.SF".
  if (point != std::string::npos && point > name) path.erase(point);
  return path + extension;
}

char* ReturnCurrentZibFilename() { return LoadFilename; }

void forgetEnvironment() {
  gridDoubled = fatMap = 0;
  gridRestorePending = mapRestorePending = false;
}

void boardReplaced() {
  forgetBackups(CurrentBoardName);
  noteBoardDatabase();
  forgetPreview();
  // A restore still pending would otherwise change the new board's grid and map.
  forgetEnvironment();
  // At least 1, since 0 stands for no board yet.
  LastTick = std::max(platform::ticks(), 1u);
}

// ---------------------------------------------------------------- grid and map as files have them

void checkEnvironment() {
  if (DebugMode)
    OutFormat("checkEnvironment: gridDoubled == %d, fatMap == %d", gridDoubled, fatMap);
  if (gridDoubled) {
    toggleGridDoubling();
    gridRestorePending = true;
  }
  // The limits come from fatMapSaved, as they cannot be computed back: 400 and 450 both became
  // 500.
  if (std::exchange(fatMap, 0)) {
    FirstStrategy strategy;
    strategy.record.mapWidth = fatMapSaved[0];
    strategy.record.mapHeight = fatMapSaved[1];
    mapRestorePending = true;
  }
}

void restoreEnvironment() {
  // The exchange stands first, so the flag is used up even when the grid is doubled already.
  if (std::exchange(gridRestorePending, false) && !gridDoubled) toggleGridDoubling();
  if (std::exchange(mapRestorePending, false) && !fatMap) {
    FirstStrategy strategy;
    fatMapSaved[0] = strategy.record.mapWidth;
    fatMapSaved[1] = strategy.record.mapHeight;
    strategy.record.mapWidth = enlarged(strategy.record.mapWidth);
    strategy.record.mapHeight = enlarged(strategy.record.mapHeight);
    fatMap = 1;
  }
}

Writing::Writing() { checkEnvironment(); }

// Acts on the active database, so a save that opens another one must make the board active again
// before this runs.
Writing::~Writing() { restoreEnvironment(); }

// ---------------------------------------------------------------- questions

std::string askToOpen(const char* title, const std::string& offered, const char* filters,
                      const char* extension) {
  if (hasSwitch('b')) return {};  // nobody could answer
  const std::string boardName = LoadFilename;
  writePath(LoadFilename, offered);
  const int chosen = UAskOpenFile(title, filters, extension);
  const std::string answer = chosen ? LoadFilename : "";
  // The answer was copied out first, because the dialog shares this buffer with the board's name.
  writePath(LoadFilename, boardName);
  return answer;
}

std::string templateFolder() {
  const std::string installation = platform::installationFolder() + "/";
  const std::string data = installation + "DATA";
  return platform::folderExists(data) ? platform::resolved(data) + "/" : installation;
}

// ---------------------------------------------------------------- links

DbAttr boardLink(int link) {
  DbAttr attribute;
  AttrGet(kAttrBoardLink, kDesign, link, 0, &attribute);
  return attribute;
}

std::string linkedFile(int link) { return NameStr(boardLink(link).name); }

void linkFile(int link, const std::string& path) {
  DbAttr attribute = boardLink(link);
  removeAttribute(attribute);  // or it would keep its `word`
  attribute.minorKind = kDesign;
  // A path that is too long is stored as name 0, not cut short.
  attribute.name = path.size() > kMaxNameLength ? 0 : NameCreate(path.c_str());
  attribute.word = attribute.value = 0;
  AttrPut(&attribute);
}

void leaveNetlistBehind() {
  DbAttr link = boardLink(kNetlistLink);
  if (link.word == 0) return;
  // Removed and put anew, as in linkFile, to get rid of `word`; the name stays, so linkedFile
  // still finds the netlist.
  removeAttribute(link);
  link.word = 0;
  AttrPut(&link);
}
