// Opening boards: by the person, at the start, from a template, or none at all.
//
// A board that cannot be opened costs nothing: the former one stays open. Whoever gets here has
// already offered to save that.
#include <string>

#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/sheets/query/query.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "messages/shell.h"
#include "platform/endings.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/file_fault.h"
#include "zibdb/layer_table.h"
#include "zibdb/message_format.h"
#include "zibdb/path_buffer.h"
#include "zibdb/repair_opened.h"

namespace {

using namespace texts::board_open;

constexpr char kDefaultBoard[] = "DEFAULT.ZIB";

/// What the file does not hold or holds only in parts.
void completeBoard() {
  DbCalcMinMax();
  repairOpenedBoard();
}

/// The former board goes once the new one is there.
int load(const std::string& path, const char* caller) {
  WaitCursor wait;
  if (DebugMode) OutFormat("%s: loading from %s", caller, path.c_str());
  const int former = BoardDb;
  const std::string stamp = platform::fileStamp(path);  // as it is before anything is read
  if (!DbLoadExtended(path.c_str(), 0)) return 0;
  PlTreeClose();  // the new board may have the number and the counts of the last
  const int loaded = GetActiveDatabase();
  activateIfOpen(former);  // one that was closed before went with the loading
  if (GetActiveDatabase() != loaded) DeleteActiveDatabase();
  SetActiveDatabase(loaded);
  const bool isBatch = hasSwitch('b') || hasSwitch('p');  // the same result each time
  if (!isBatch) DbBranchUIDs();
  boardReplaced();
  knowBoardFile(stamp);
  takeUpRescue(path);
  completeBoard();
  return 1;
}

/// Which layer was current on the former board says nothing about this one.
void beginOnFirstLayer() {
  const int first = routingLayers.empty() ? 1 : routingLayers.front();
  for (const platform::WindowId window : platform::childrenOf(ClientWindow))
    if (WinBlock* const block = WinBlockOf(window))
      block->record.layer = block->record.previousLayer = first;
}

/// Routing data, pours and drill chart belong to the former board until now. Nobody has changed
/// anything in this one.
void showNewBoard() {
  WaitCursor wait;
  MzLevTableInit();  // by which all that follows finds copper
  beginOnFirstLayer();
  GeoForgetComplaints();
  GeoFillsFreeAll();
  drcForgetMarkers();
  forgetProbed();
  MzFrViaResetCount();
  rebuildRouterTrees();
  setBoardModified(false);
  UMenuInvalidate();  // the toolbar lists the layers
  WinRedrawAll();
}

void checkNewBoard() {
  UiCheckBoardOutline();
  DbVerifyDrillSymbols();
}

/// Saves go back to the file that was opened, and what lies beside it is found by its bare name.
void takeNames(const std::string& path) {
  nameBoard(path);
  const std::string_view ending = platform::endingOf(path);
  DefaultBoardExt = ending.empty() ? ".ZIB" : ending;
  platform::changeWorkingFolder(path.substr(0, path.rfind('/') + 1));
}

/// The board that is open stays so under its own name: LoadFilename may hold the refused one's.
int refuseBoard(int message) {
  const std::string text = withFileFault(LangStr(message));
  if (isBoardLoaded())
    writePath(LoadFilename, CurrentBoardName);
  else
    NewUntitledBoard();  // first, for windows are painted while the box is open
  UMessage(text.c_str());
  return 0;
}

void openBoard(const std::string& path, bool atStart) {
  if (!load(path, "FileCommand")) {
    refuseBoard(kOpenFailed);
    return;
  }
  takeNames(path);
  writePath(SaveFilename, path);
  writePath(StratFilename, withEnding(path, ".SF"));
  if (hasEnding(path, ".ZIB")) {
    Flags['l' - 'a'] = 0;
    if (!atStart) UWindowCreate(kDesignWindow, 0, 0);
  }
  showNewBoard();
  checkNewBoard();
  tellOfRescues(path);
  RevmarkCheck(nullptr);
}

void askAndOpen(bool atStart) {
  letGoEverywhere();
  const bool hasName = *LoadFilename && !isUntitled();
  const std::string offered = hasName ? withEnding(LoadFilename, DefaultBoardExt.c_str()) : "";
  const std::string path =
      askToOpen(LangStr(kOpenTitle), offered,
                "Board|*.zib|Template|*.tpl;*.tch|Strategy|*.sf|Library|*.llb|All files|*.*|",
                DefaultBoardExt.c_str());
  if (!path.empty())
    openBoard(path, atStart);
  else if (!isBoardLoaded())
    NewUntitledBoard();
}

/// The board on the disk that a command line means, "" when there is none.
std::string findBoard(const std::string& given) {
  for (const std::string& name : {given, given + DefaultBoardExt})
    if (platform::fileExists(name)) return platform::fullName(name);
  return {};
}

void makeAbsolute(char* name) {
  if (*name) writePath(name, platform::fullName(name));
}

int loadGivenStrategy() {
  if (!*StratFilename || hasSwitch('l')) return 1;
  ComAddFileExt(StratFilename, ".SF");
  if (DbLoadExtended(StratFilename, 1)) return 1;
  UMessage(withFileFault(LangStr(kStrategyFailed)).c_str());
  return 0;
}

/// No copy of a board that is marked as read-only has that mark.
void protectMarkedFile() {
  dbView marked;
  if (!platform::fileExists(CurrentBoardName) || !DbLoadHeader(CurrentBoardName, &marked)) return;
  changeHeader([&](dbView& header) { header.flags |= marked.flags & kBoardReadOnly; });
}

int openGivenBoard(const std::string& path) {
  // After a fault the board comes from a backup. It gets its own name back, and is not saved under
  // that one yet.
  const bool isRecovered = hasSwitch('e') && *SaveFilename;
  const bool wasUntitled = isRecovered && SaveFilename == untitledName();
  // The working folder is about to change.
  if (*SaveFilename) writePath(SaveFilename, platform::nameToWrite(SaveFilename));
  makeAbsolute(StratFilename);
  if (!load(path, "LoadStartupBoard")) return refuseBoard(kStartFailed);
  takeNames(isRecovered && !wasUntitled ? SaveFilename : path);
  if (wasUntitled) nameBoardUntitled();
  if (isRecovered) {
    knowBoardFile();
    takeUpRescue(path, true);
    protectMarkedFile();
  }
  if (!loadGivenStrategy()) return 0;
  showNewBoard();
  checkNewBoard();
  setBoardModified(isRecovered);
  if (!isRecovered) tellOfRescues(path);
  if (hasSwitch('v')) {
    runRegression();
    regressionDone = true;
    return 0;
  }
  if (!hasSwitch('b')) RevmarkCheck(nullptr);
  return 1;
}

// ---------------------------------------------------------------- from a template

/// A new board takes its parts and nets from this netlist, and its name unless that is a board.
void startFromNetlist(const std::string& netlist) {
  linkFile(kNetlistLink, netlist);
  const std::string name = withEnding(netlist, DefaultBoardExt.c_str());
  if (!platform::isSameFile(name, netlist)) writePath(LoadFilename, name);  // to be offered
  knowBoardFile();  // whether to replace one is asked with the name
  if (FileSave(1, 0, true))
    RunRevmark(netlist.c_str());
  else
    nameBoardUntitled();
}

}  // namespace

bool regressionDone = false;

void OpenBoard() { askAndOpen(false); }

void NewBoard() {
  letGoEverywhere();
  const std::string path = askToOpen(LangStr(kNewTitle), templateFolder() + "*.TCH",
                                     "Template|*.tpl;*.tch|Board|*.zib|All files|*.*|", ".TCH");
  if (path.empty()) return;
  if (!load(path, "performNew")) {
    refuseBoard(kOpenFailed);
    return;
  }
  nameBoardUntitled();
  leaveOwnFolders();
  PrefApplyToHeader();
  for (const int link : {0, 1, 2}) linkFile(link, "");
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0))
    removeAttribute(former);
  // Its schematic may be a copy of the former one, or may know none of the parts.
  for (DbAttr id : attributesOf(kAttrIdInNetlist, kKindComponent, 0))
    id.extra = kOfFormerProject, AttrPut(&id);
  showNewBoard();
  const std::string netlist =
      askToOpen(LangStr(kFirstNetlistTitle), platform::workingFolder() + "/*.ZNL",
                "Netlist|*.znl|Board|*.zib|All files|*.*|", ".ZNL");
  if (!netlist.empty()) startFromNetlist(netlist);
}

/// A new board is saved in the working folder, and so are its backups. Among the suite's own files
/// they would go with the next installation, and the personal folder is a hidden one.
void leaveOwnFolders() {
  const std::string working = platform::workingFolder() + "/";
  for (const std::string& own : {platform::installationFolder(), platform::personalFolder()})
    if (working.starts_with(platform::nameBehindLinks(own) + "/"))
      platform::changeWorkingFolder(platform::homeFolder());
}

void NewUntitledBoard() {
  WaitCursor wait;
  nameBoardUntitled();
  char path[kPathSize];
  const bool isLoaded = SwFindFile(kDefaultBoard, path) && load(path, "NewUntitledBoard");
  if (!isLoaded) {
    DbClose();
    CreateDatabase("untitled.zib");
    DbInit();
    boardReplaced();
  }
  changeHeader([&](dbView& header) { header.drillChartX = header.drillChartY = 0; });
  showNewBoard();
  if (!isLoaded) UMessage(messageText(kDefaultMissing, kDefaultBoard).c_str());
}

int LoadStartupBoard() {
  StatusInit();
  if (hasSwitch('l')) {
    NewUntitledBoard();
    return 1;
  }
  if (!*LoadFilename && (hasSwitch('v') || (hasSwitch('i') && hasSwitch('k')))) {
    UMessage(LangStr(kNoName));
    return 0;
  }
  if (!*LoadFilename) {
    if (hasSwitch('n'))
      NewBoard();
    else
      askAndOpen(true);
    if (!isBoardLoaded()) NewUntitledBoard();
    return 1;
  }
  const std::string path = findBoard(LoadFilename);
  if (!path.empty()) return openGivenBoard(path);
  const std::string fault = messageText(kNotFound, LoadFilename);
  LogStr(fault.c_str());  // where a batch run tells why it has failed
  UMessage((fault + "\n").c_str());
  return 0;
}
