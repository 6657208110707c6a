// With errors allowed, the check that follows each edit in the route window while it is still open.
// Its markers go with the next one, and when the edit ends: what is stored gets its own
// (edits/new_conflicts.h).
#include <optional>
#include <set>
#include <tuple>
#include <utility>

#include "editor/base/host.h"
#include "editor/base/lookups.h"
#include "editor/checks/checks.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/new_conflicts.h"
#include "editor/edits/ripping.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/router/router.h"
#include "editor/router/switches.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "messages/checks.h"
#include "zibdb.h"
#include "zibdb/copper_changes.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::online_check;

/// The markers of the open edit have the ids after `base`.
struct {
  int base = 0, count = 0;
  int drawMode = kDrawNormal;
} trial;

struct BoardChanges {
  unsigned copper = DbCopperChanges(), texts = DbTextChanges();
};
std::optional<BoardChanges> followed;  ///< none on a new board

int markerCount() { return boardHeader().errorCount; }

/// Ghosts are drawn by inverting: a second one at the same place would erase the first.
void drawTrial(int drawMode) {
  if (!host::isWatched()) return;
  std::set<std::tuple<int, int, int>> places;
  for (int id = markerCount(); id > trial.base; --id) {
    const DbError marker = markerOf(id);
    if (drawMode != kDrawGhost || places.emplace(marker.x, marker.y, marker.layer).second)
      DrawError(&marker, drawMode);
  }
}

bool isCheckedOnline() {
  return AltGetDepth() > 0 && UrState.routeWindowMap && UrObjValid && Ui->kind == kRouteWindow &&
         (Ui->tool == kRouteTool || Ui->tool == kComponentTool);
}

/// Its markers are deleted when the next one runs.
Check onlineCheck(bool reportsAll, bool ownNetPasses) {
  return {.scope = routingWindow,
          .mode = kCheckReport,
          .rules = spacingOnly(),
          .reportsAll = reportsAll,
          .ownNetPasses = ownNetPasses,
          .markerFlags = kMarkerOfCheck | kMarkerOnline};
}

void checkOpenEdit(bool altOnly, bool ownNetPasses) {
  const Check check = onlineCheck(true, ownNetPasses);
  const bool movesComponents = Ui->tool == kComponentTool;
  if (movesComponents && !(Ui->toolFlags & kFreeViaOrTestPoint)) CheckPlace(0, kMarkerOnline);
  if (movesComponents || !altOnly) CheckConns(check, 0);
  CheckAlt(check, 1);
}

/// Parts that stand on others have markers for as long as they do, those of a check (without flags)
/// as those of parts that were put down so.
bool followOverlaps(int flags) {
  const auto isOverlap = [=](const DbError& marker) {
    return marker.type == kErrPlacement && marker.flags == flags;
  };
  std::set<int> parts;
  for (int id = markerCount(); id >= 1; --id)
    if (const DbError marker = markerOf(id); isOverlap(marker))
      parts.insert(CompFindUID(marker.object1));
  if (parts.empty()) return false;
  joinLastEdit([&] {
    deleteMarkersThat(isOverlap);
    markOverlaps({parts.begin(), parts.end()}, flags);
  });
  return true;
}

}  // namespace

int drcAfterEdit(int altOnly, bool inverted, bool ownNetPasses) {
  drcEndTrial();
  if (!UrState.allocated || !Ui || !isCheckedOnline()) return 0;
  trial.base = markerCount();
  checkOpenEdit(altOnly, ownNetPasses);
  trial.count = markerCount() - trial.base;
  trial.drawMode = inverted ? kDrawGhost : kDrawNormal;
  drawTrial(trial.drawMode);
  UStatusTextHold(messageText(inverted ? kCreated : kRemaining, trial.count).c_str());
  return markerCount();
}

void drcEndTrial() {
  if (trial.count > 0 && markerCount() == trial.base + trial.count) {
    drawTrial(trial.drawMode == kDrawGhost ? kDrawGhost : kDrawErase);
    while (markerCount() > trial.base) DbErrorDelete(markerCount());
  }
  trial = {};
}

void drcTellOfNew(int count) {
  if (count == 0) return;
  notifyMarkersChanged();
  UStatusBeep(messageText(kCreated, count).c_str());
}

void drcForgetMarkers() { trial = {}, followed = {}; }

bool drcFollowBoard() {
  if (AltGetDepth() > 0) return false;
  drcEndTrial();
  const BoardChanges now, before = std::exchange(followed, now).value_or(now);
  const bool onlyTexts = now.copper == before.copper;
  if (onlyTexts && now.texts == before.texts) return false;
  bool changed = dropCuredMarkers(onlyTexts);
  for (const int flags : {int{kMarkerFollows}, 0}) changed |= !onlyTexts && followOverlaps(flags);
  if (changed) notifyMarkersChanged();
  return changed;
}

int deleteConnMarkers(int connection) {
  const auto names = [&](int kind, int id) {
    return (kind == kKindConnection || kind == kKindHeader) && id == connection;
  };
  const int before = markerCount();
  for (int id = before; id >= 1; --id) {
    const DbError marker = markerOf(id);
    if (marker.flags & kMarkerFollows) continue;
    if (!names(marker.kind1, marker.object1) && !names(marker.kind2, marker.object2)) continue;
    if (host::isWatched()) DrawError(&marker, kDrawErase);
    DbErrorDelete(id);
  }
  if (markerCount() != before) notifyMarkersChanged();
  return markerCount() == before;
}

int checkConnShowErrors(int connection, int objIndex, const DbConn* copy, int probe) {
  const int before = markerCount();
  int isClean = 0;
  {
    const EditLevel keepsUndo, trial;
    AltPut(kKindConnection, connection, objIndex, copy);
    isClean = CheckAlt(onlineCheck(isOn(kRtReportAll), true), 0);
  }
  for (int id = markerCount(); id > before && host::isWatched(); --id) {
    const DbError marker = markerOf(id);
    DrawError(&marker, kDrawHighlight);
  }
  if (markerCount() > before && probe == 1) {
    const DbError first = markerOf(before + 1);
    const std::string x = BaseToStr(first.x - boardHeader().datumX);
    const std::string y = BaseToStr(first.y - boardHeader().datumY);
    UStatusSetPrefix(messageText(kErrorAt, x, y).c_str());
    SendProbe(kKindError, before + 1, 0, 1);
  }
  if (markerCount() > 0) notifyMarkersChanged();
  return isClean;
}

/// The windows look for a marker in the open edit. The inner level takes it away again, so the
/// outer one ends unused and the last edit can still be undone.
void notifyMarkersChanged() {
  const EditLevel keepsUndo, notice;
  DbError none;
  DbDefault(kKindError, &none, 0);
  putInEdit(kKindError, newRecordId(kKindError), &none, kAltCreated | kAltDeleted);
  UBroadcastCommand(IDM_ALT_NOTIFY);
}
