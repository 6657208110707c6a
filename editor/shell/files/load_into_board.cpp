// Command 30108: takes a strategy, colours, apertures, output jobs or another board into this one.
#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/scopes.h"
#include "messages/base.h"
#include "messages/shell.h"
#include "zibdb.h"
#include "zibdb/ask_with_cancel.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/file_fault.h"
#include "zibdb/last_merge.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/message_format.h"
#include "zibdb/path_buffer.h"
#include "zibdb/pin.h"

namespace {

using namespace texts::load_into_board;

// The value itself goes to DbLoadExtended as its mode, so renumbering an entry changes what is
// loaded. Design and renamed design are the two answers to one question in mergeBoard.
enum LoadMode { kStrategies = 1, kColours = 2, kReports = 3, kDesign = 4, kDesignRenamed = 5 };

// Gives 0, the loaders' word for an unchanged board, so that a loader can tell the person and
// leave in one expression: `load(...) || fail(...)` is 1 after a load and 0 after the message.
int fail(const std::string& text) {
  UMessage(text.c_str());
  return 0;
}

int failWithCause(const std::string& text) { return fail(withFileFault(text)); }

int load(const std::string& path, LoadMode mode) {
  WaitCursor wait;
  return DbLoadExtended(path.c_str(), mode);
}

// The path is kept as the current strategy only after a successful load; a failed one leaves
// StratFilename as it was.
int loadStrategy(const std::string& path) {
  if (!load(path, kStrategies)) return failWithCause(LangStr(kNoStrategy));
  writePath(StratFilename, path);
  return 1;
}

int loadColours(const std::string& path) {
  return load(path, kColours) || failWithCause(messageText(texts::shared::kCannotRead, path));
}

// Nothing but a result of exactly 1 counts as read; any other ends in the message and 0.
int loadApertures(const std::string& path) {
  return GerberAppRead(path.c_str(), 0) == 1 ||
         fail(messageText(texts::shared::kFaultsInList, path));
}

// ---------------------------------------------------------------- output jobs

std::string jobsWithFewerLayers;  ///< told when all windows show them

int reportCount() { return boardHeader().reportCount; }

/// The jobs of the file take the place of those that the board had.
int loadReports(const std::string& path) {
  // Must be taken before the load, since afterwards only this count tells old jobs from new.
  const int former = reportCount();
  if (!load(path, kReports)) return failWithCause(messageText(texts::shared::kCannotRead, path));
  const int all = reportCount();
  EditLevel edit;
  // With 3 jobs on the board and 2 in the file, ids 1 to 3 are put in the edit as deleted and 4
  // and 5 as existing. Only the new ones are bound to a layer; those that cannot be are collected
  // by name, and do not stop the load.
  for (int id = 1; id <= all; ++id) {
    DbReport report;
    DbReportGet(id, &report);
    if (id > former && !bindToLayer(report))
      jobsWithFewerLayers += std::string("\n") + NameStr(report.file);
    putInEdit(kKindReport, id, &report, id > former ? kAltExists : kAltDeleted);
  }
  edit.keep();  // past the gate: the caller tells all windows that a file was read
  return 1;
}

// ---------------------------------------------------------------- boards

int mergeBoard(const std::string& path) {
  // Empty means that the person cancelled, and nothing is loaded. Templates are not asked about:
  // they get false, which merges as an update without renaming.
  const std::optional<bool> asCopy =
      hasEnding(path, ".ZIB") ? askWithCancel(LangStr(kCopyOrUpdate)) : false;
  if (!asCopy) return 0;
  if (!load(path, *asCopy ? kDesignRenamed : kDesign)) return failWithCause(LangStr(kMergeFailed));
  GeoForgetComplaints();
  GeoFillsFreeAll();
  UMenuSetState(cmd::kUndo, kMenuGreyed);
  return 1;
}

/// Nets without open pins when all pours are filled, by uid: a merge may rename them.
std::set<int> wholeNets() {
  // Filled first, because a connection may be joined by nothing but copper of a pour.
  GeoRefillAll();
  std::set<int> nets;
  // Begins with all nets and strikes out each that has an open connection, so a net without
  // connections counts as whole.
  for (int id = 1; id <= boardHeader().netCount; ++id) nets.insert(NetGetPtr(id)->uid);
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    // A connection with one end missing, or with the same pin at both ends, has nothing to join.
    const bool isOnlyPin = connection.fromComp == 0 || connection.toComp == 0 ||
                           fromPin(connection) == toPin(connection);
    const bool isJoined = isOnlyPin || connection.flags & kConnThroughPlane || isRouted(connection);
    if (!isJoined && !hidesGaps(connection)) nets.erase(NetGetPtr(connection.net)->uid);
  }
  return nets;
}

// Twelve names at most: a thirteenth shows only as ", ...". An empty list gives an empty text.
std::string listed(const std::vector<std::string>& names) {
  constexpr size_t kMost = 12;
  std::string text;
  for (size_t i = 0; i < std::min(names.size(), kMost); ++i)
    text += (i == 0 ? "" : ", ") + names[i];
  return text + (names.size() > kMost ? ", ..." : "");
}

/// Tracks of both boards may leave a pour in pieces that each of them had whole.
std::vector<std::string> openedOf(const std::set<int>& nets) {
  // Fills the pours again and so must run after the merge, while `nets` comes from before it. A
  // net that the merge brought is not in `nets` and is not reported; a renamed one is found by its
  // uid and told under its present name.
  const std::set<int> whole = wholeNets();
  std::vector<std::string> names;
  for (int id = 1; id <= boardHeader().netCount; ++id)
    if (const DbNet& net = *NetGetPtr(id); nets.contains(net.uid) && !whole.contains(net.uid))
      names.push_back(NameStr(net.name));
  return names;
}

struct LoadedType {
  const char* ending;
  int (*load)(const std::string& path);  ///< 1 when the board has changed
};
// The ending alone chooses the loader. LoadIntoBoard compares the pointer with mergeBoard to know
// a merge, so a wrapper around that function would switch off the checks that follow one.
constexpr LoadedType kTypes[] = {
    {".SF", loadStrategy}, {".COL", loadColours}, {".APP", loadApertures}, {".PPS", loadReports},
    {".ZIB", mergeBoard},  {".TPL", mergeBoard},  {".TCH", mergeBoard},
};

// An unknown ending has been told to the person when this gives null; the caller then goes on as
// after a failed load.
const LoadedType* typeOf(const std::string& path) {
  for (const LoadedType& type : kTypes)
    if (hasEnding(path, type.ending)) return &type;
  fail(LangStr(kUnknownType));
  return nullptr;
}

}  // namespace

void LoadIntoBoard() {
  letGoEverywhere();
  const std::string path =
      askToOpen(LangStr(kLoadTitle), templateFolder() + "*.SF",
                "Strategy|*.sf|Template|*.tch;*.tpl|Merge board|*.zib|Post process setup|*.pps|"
                "Color setup|*.col|Aperture list|*.app|All files|*.*|",
                ".SF");
  if (path.empty()) return;
  // Read before the load can touch the flag. It is written back below, so a cancelled or failed
  // load leaves a clean board clean and a changed one changed.
  const bool wasModified = isBoardModified();
  const LoadedType* const type = typeOf(path);
  // Two boards may be in each other's way, and the file brings rules for copper that is there.
  const bool bringsConflicts = type && type->load == mergeBoard;
  // Both are the state to compare with and must be taken before the file is read. Other types skip
  // them, which spares the filling of all pours.
  const KnownConflicts known = bringsConflicts ? knownConflicts() : KnownConflicts();
  const std::set<int> whole = bringsConflicts ? wholeNets() : std::set<int>();
  checkEnvironment();  // what is loaded takes the place of the board's own grid and map
  const bool changed = type && type->load(path);
  // Comes before the restore and only after a successful load; the restore itself runs in either
  // case.
  if (changed) forgetEnvironment();
  restoreEnvironment();
  trueWidthOnNewBoard();
  UBroadcastCommand(IDM_GRID_CHANGED);
  setBoardModified(wasModified || changed);
  WinRedrawAll();
  // The exchange empties the list as it is told, so the next load does not repeat these names.
  if (!jobsWithFewerLayers.empty())
    UMessage(messageText(kFewerLayers, std::exchange(jobsWithFewerLayers, "")).c_str());
  if (!changed || !bringsConflicts) return;
  // Before checkCopperAnew, because mergeBoard has freed the fills and this brings them back.
  const std::vector<std::string> opened = openedOf(whole);
  std::string news;
  // Gathers everything into one box, with a blank line between the parts; parts without names or
  // with a count of 0 add nothing, and if all are empty no box appears.
  const auto add = [&](const std::string& text) { news += (news.empty() ? "" : "\n\n") + text; };
  const auto addNames = [&](int message, const std::vector<std::string>& names) {
    if (!names.empty()) add(messageText(message, listed(names)));
  };
  addNames(kPartsBack, partsBackInLastMerge()), addNames(kLayersInUse, layersTakenIntoUse());
  if (const int places = checkCopperAnew(known)) add(messageText(kConflicts, places));
  if (const int gone = drawingsGoneInLastMerge()) add(messageText(kDrawingsGone, gone));
  if (const int others = rulesOfLastMerge()) add(messageText(kOtherRules, others));
  addNames(kOpenNow, opened);
  if (!news.empty()) UMessage(news.c_str());
}
