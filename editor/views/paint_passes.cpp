// The passes of a paint, one for each family of objects.
//
// Records are looked at where they lie, and only those that can leave traces in the invalid part
// of the view are drawn. What the open edit holds is left out: it is drawn with the edit.
#include <cstring>

#include "editor/base/preferences.h"
#include "editor/pour/pour.h"
#include "editor/router/router.h"
#include "editor/views/graphic_view.h"
#include "zibdb.h"
#include "zibdb/component_drawing.h"
#include "zibdb/placed_pads.h"
#include "zibdb/running_sweep.h"
#include "zibdb/scratch.h"

namespace {

bool interrupted() {
  if (!UiView->interrupted && AskInterruptKeys()) UiView->interrupted = true;
  return UiView->interrupted;
}

template <class Record>
bool isSeen(const Record& record) {
  return ViewShows(record.xMin, record.yMin, record.xMax, record.yMax);
}

/// Its obstacles and texts may lie outside of it, so its place does not matter here.
bool hasOwnDrawing(int id, const DbComp& component) {
  if (component.flags & kCompNotPlaced || component.footprint == 0) return false;
  if (isClustered(component)) return false;
  return drawSettings.editsLibrary || !isPending(kKindComponent, id);
}

/// Calls act(id, component) for all with something of their own, until Escape.
template <class Act>
void forEachComponent(Act act) {
  const dbView header = boardHeader();
  for (int id = 1; id <= header.componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (!hasOwnDrawing(id, component)) continue;
    if (interrupted()) return;
    act(id, component);
  }
}

// ---------------------------------------------------------------- obstacles

constexpr int kNeverDrawn = 6;  ///< obstacle kind

bool isInGroup(const DbObs& obstacle, ObstacleGroup group) {
  const bool isPour = obstacle.kind == kObsCopperPour || obstacle.kind == kObsPourFill;
  return isPour == (group == kPours) && obstacle.kind != kNeverDrawn;
}

void paintObstacle(const DbObs& obstacle) {
  if (isSeen(obstacle) && !interrupted()) DrawObsOutline(&obstacle, kDrawNormal);
}

/// Whether what belongs to a component can be seen where the component stands. The box around the
/// turned extents may be too large, never too small.
template <class Record>
bool isSeenAt(const DbComp& component, const Record& own) {
  const int64_t width = int64_t{own.xMax} - own.xMin, height = int64_t{own.yMax} - own.yMin;
  const int reach = clamped(std::max(width, height));
  const Point middle = placedPoint(component, {clamped((int64_t{own.xMin} + own.xMax) / 2),
                                               clamped((int64_t{own.yMin} + own.yMax) / 2)});
  return ViewShows(clamped(int64_t{middle.x} - reach), clamped(int64_t{middle.y} - reach),
                   clamped(int64_t{middle.x} + reach), clamped(int64_t{middle.y} + reach));
}

void paintObstaclesOf(int component, const DbComp& record, ObstacleGroup group) {
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id)) {
    const DbObs& own = *ObsGetPtr(id);
    if (!isInGroup(own, group) || !isSeenAt(record, own) || isPending(kKindObstacle, id)) continue;
    ScratchObs placed;
    ObsCpy(placed.get(), &own);
    ObsRotate(placed.get(), record.x, record.y, record.rotation);
    paintObstacle(*placed);
  }
}

/// Not during a sweep: what the router has to do must not depend on when the window was painted.
void bringPoursUpToDate(ObstacleGroup group) {
  if (isSweepRunning()) return;
  if (group == kAllButPours) {
    GeoRefillIfNeeded();
  } else if (prefs.connectThruPours && GeoSubnetsDirty()) {
    GeoSubnetsConsolidate();
  }
}

// ---------------------------------------------------------------- components

void drawPad(int component, const DbComp& record, int pad, bool withUnderlay) {
  DbSymPad placed;
  SymGetPad(&record, pad, &placed);
  withUnderlay ? drawPlacedPad(component, record, pad, placed, kDrawNormal)
               : DrawPadShape(component, pad, &placed, &record, Ui->layer, kDrawNormal);
}

/// While the library manager edits a footprint, the pad that its edit holds is drawn with it.
int editedPad(int component) {
  if (!drawSettings.editsLibrary || AltGetFirst(kKindComponent) != component) return 0;
  AltView entry;
  GetAltView(AltGetObj(kKindComponent, component), &entry);
  return entry.key2;
}

/// The marks invert, so a layer that is drawn alone, over the rest, leaves them as they are.
void paintComponents(bool allLayers) {
  const dbView header = boardHeader();
  for (int id = 1; id <= header.componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (component.flags & kCompNotPlaced || component.footprint == 0) continue;
    if (!drawSettings.editsLibrary && AltGetObj(kKindComponent, id) != 0) continue;
    if (isClustered(component)) {
      if (component.clusterRadius > 0) DrawCompPads(id, &component, kDrawNormal, 1);
      continue;
    }
    if (!isSeen(component)) continue;
    if (interrupted()) return;
    const int edited = editedPad(id);
    for (int pad = SymPads(component.footprint); pad > 0; --pad)
      if (pad != edited) drawPad(id, component, pad, allLayers);
    if (allLayers && Ui->flags & kWinCompMarks) drawComponentMarks(component);
  }
}

// ---------------------------------------------------------------- texts

void paintText(const DbText& text) {
  if (isSeen(text) && !interrupted()) DrawTextStrokes(&text, kDrawNormal);
}

/// Its extents are those of what is stored, "&Value" for instance; the value may be far longer.
bool mayReachTheView(const DbText& text) {
  const int64_t letter = 2 * int64_t{text.height} * std::max<int>(text.widthPercent, 100) / 100;
  const int64_t reach = letter * int64_t(std::strlen(text.text) + 1) + 2 * int64_t{text.radius};
  return ViewShows(clamped(text.x - reach), clamped(text.y - reach), clamped(text.x + reach),
                   clamped(text.y + reach));
}

void paintTextsFrom(int first, const DbComp& component, bool expand) {
  for (int id = first; id != 0 && !UiView->interrupted; id = TextNext(id)) {
    if (isPending(kKindText, id)) continue;
    DbText text;
    TextGet(id, &text);
    if (expand && Ui->kind != kLibraryWindow) TextExpand(&text, &component, 1);
    DbText placed = text;
    const Point at = placedPoint(component, {text.x, text.y});
    placed.x = at.x, placed.y = at.y;
    if (!mayReachTheView(placed) || interrupted()) continue;
    TextRotate(&text, component.x, component.y, component.rotation);
    DrawTextStrokes(&text, kDrawNormal);
  }
}

}  // namespace

void PaintAllObs(ObstacleGroup group) {
  if (UiView->interrupted) return;
  for (int id = ObsBoardFirst(); id != 0 && !UiView->interrupted; id = ObsNext(id)) {
    const DbObs& obstacle = *ObsGetPtr(id);
    if (isInGroup(obstacle, group) && !isPending(kKindObstacle, id)) paintObstacle(obstacle);
  }
  forEachComponent(
      [group](int id, const DbComp& component) { paintObstaclesOf(id, component, group); });
  if (!UiView->interrupted) bringPoursUpToDate(group);
}

void PaintAllTexts() {
  if (UiView->interrupted) return;
  for (int id = TextBoardFirst(); id != 0 && !UiView->interrupted; id = TextNext(id)) {
    if (isPending(kKindText, id)) continue;
    DbText text;
    TextGet(id, &text);
    paintText(text);
  }
  const bool isLibrary = Ui->kind == kLibraryWindow;
  forEachComponent([isLibrary](int id, const DbComp& component) {
    paintTextsFrom(TextCompFirst(id), component, !isLibrary);
    if (isLibrary) paintTextsFrom(TextSymFirst(component.footprint), component, false);
  });
}

void PaintAllComps() {
  if (!UiView->interrupted && !(Ui->flags & kWinNoComponents)) paintComponents(true);
}

void paintCompsOnLayer() {
  if (!UiView->interrupted && UiView->ready) paintComponents(false);
}

void PaintAllConns() {
  constexpr int kBetweenPolls = 100;
  if (UiView->interrupted || Ui->flags & kWinNoConnections) return;
  const dbView header = boardHeader();
  for (int id = 1; id <= header.connectionCount; ++id) {
    if (id % kBetweenPolls == 0 && interrupted()) return;
    const DbConn* connection = ConnGetPtr(id);
    if (!connection || !isSeen(*connection) || AltGetObj(kKindConnection, id) != 0) continue;
    DrawConnPart(connection, 0, 0, connection->cornerCount - 1, 0);
  }
}

void PaintAllErrors(int layer) {
  if (UiView->interrupted) return;
  const dbView header = boardHeader();
  for (int id = 1; id <= header.errorCount; ++id) {
    DbError marker;
    DbErrorGet(id, &marker);
    if (layer != 0 && marker.layer != layer) continue;
    if (!ViewShows(marker.x, marker.y, marker.x, marker.y)) continue;
    if (interrupted()) return;
    DrawError(&marker, kDrawNormal);
  }
}

void paintForPaper() {
  PaintAllObs(kPours);
  PaintAllObs(kAllButPours);
  PaintAllTexts();
  PaintAllComps();
  PaintAllConns();
  PaintAllErrors(0);
}

void PaintAllObjects() {
  PaintAllObs(kAllButPours);
  PaintAllTexts();
  PaintAllComps();
  PaintAllObs(kPours);
  PaintAllConns();
  PaintAllErrors(0);
}
