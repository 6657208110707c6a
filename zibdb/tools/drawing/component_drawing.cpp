// Components: their pads, the outlines and texts that come with them, and clusters.
#include "zibdb/component_drawing.h"

#include <cstring>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/overlay.h"
#include "zibdb/placed_pads.h"
#include "zibdb/scratch.h"
#include "zibdb/tools/drawing/vias_and_pads.h"

namespace {

using platform::Surface;

bool isDrawn(const DbComp& component) {
  return !(component.flags & kCompNotPlaced) && component.footprint != 0;
}

// The footprint number is checked against 1 to footprintCount before it is used to look up the
// pads.
int padCount(const DbComp& component, int fromTable) {
  if (component.footprint < 1 || component.footprint > boardHeader().footprintCount)
    ComErrInt(33671, component.footprint);
  return fromTable ? SymPads(component.footprint) : SymPadsFromAlt(component.footprint);
}

DbSymPad placedPad(const DbComp& component, int index, int fromTable) {
  DbSymPad pad;
  fromTable ? SymGetPad(&component, index, &pad) : SymGetPadFromAlt(&component, index, &pad);
  return pad;
}

void drawObstacle(int id, const DbComp& component, int mode, int fromTable) {
  if (isPending(kKindObstacle, id)) return;
  ScratchObs obstacle;
  fromTable ? ObsGet(id, obstacle.get()) : void(AltGet(kKindObstacle, id, obstacle.get()));
  // The record is stored in the footprint's own coordinates. The scratch copy is turned and moved
  // to the component's place, and the table stays as it is.
  ObsRotate(obstacle.get(), component.x, component.y, component.rotation);
  DrawObsOutline(obstacle.get(), mode);
}

void drawText(int id, const DbComp& component, int mode, int fromTable) {
  if (isPending(kKindText, id)) return;
  DbText text;
  fromTable ? TextGet(id, &text) : void(AltGet(kKindText, id, &text));
  TextRotate(&text, component.x, component.y, component.rotation);
  // While a library is edited, the text is drawn as it is stored, without values from the
  // component.
  if (!drawSettings.editsLibrary) TextExpand(&text, &component, fromTable);
  DrawTextStrokes(&text, mode);
}

}  // namespace

bool isClustered(const DbComp& component) {
  return Ui->kind == kPlaceWindow && component.cluster != 0;
}

// The loops over stored obstacles and texts leave out what has an entry in the open edit. During a
// box drag nothing counts as pending, so the stored ones are drawn after all.
bool isPending(int kind, int id) { return !(Ui->flags & kWinBoxDrag) && AltGetObj(kind, id) != 0; }

void drawPlacedPad(int component, const DbComp& record, int index, const DbSymPad& pad, int mode) {
  onShownLayers(pad.padstack,
                [&](int layer) { DrawPadShape(component, index, &pad, &record, layer, mode); });
}

void drawComponentMarks(const DbComp& component) {
  DrawTargetMark(component.x, component.y, kDrawNormal, kMarkOrigin);
  ScratchSym footprint;
  SymGetHeader(component.footprint, footprint.get());
  // The insertion point is an offset within the footprint, so it has to follow the component's
  // place, while the origin mark is simply the component's x and y.
  const Point at = placedPoint(component, {footprint->insertX, footprint->insertY});
  DrawTargetMark(at.x, at.y, kDrawNormal, kMarkInsertion);
}

void DrawCompPad(int component, const DbComp* record, int pad, int mode, int fromTable) {
  if (!canvas()) return;
  // Pads count from 1: with 14 pads, 1 to 14 pass, and 0 and 15 are reported.
  if (pad < 1 || pad > padCount(*record, fromTable)) ComErrInt(33674, pad);
  refreshUnderlay();
  drawPlacedPad(component, *record, pad, placedPad(*record, pad, fromTable), mode);
}

void DrawCompPads(int component, const DbComp* record, int mode, int fromTable) {
  if (!isDrawn(*record) || !canvas()) return;
  // Once for the whole component; the loop below calls drawPlacedPad directly and so does not
  // repeat it for each pad.
  refreshUnderlay();
  // In the placement window a cluster stands as one circle with a name in place of its pads. A
  // component of a cluster without a positive radius draws nothing, and DrawCompObs leaves out
  // clustered components too.
  if (isClustered(*record)) {
    if (record->clusterRadius <= 0) return;
    DrawCompCircle(record->x, record->y, record->clusterRadius, mode);
    DrawCompName(record, mode);
    return;
  }
  const int pads = padCount(*record, fromTable);
  for (int i = 1; i <= pads; ++i)
    drawPlacedPad(component, *record, i, placedPad(*record, i, fromTable), mode);
}

void DrawCompObs(int component, const DbComp* record, int mode, int fromTable) {
  if (!isDrawn(*record) || !canvas() || isClustered(*record)) return;
  const bool inTable = component >= 1 && component <= boardHeader().componentCount;
  // A component that is not in the table yet has no chain of its own, so the first loop gets 0 and
  // ends at once.
  int id = inTable ? ObsCompFirst(component) : 0;
  // A negative owner marks an obstacle of a component; the walk ends at the first one that is not.
  // The footprint's own obstacles follow in the second loop.
  for (; id != 0 && ObsGetPtr(id)->owner < 0; id = ObsNext(id))
    drawObstacle(id, *record, mode, fromTable);
  for (id = ObsSymFirst(record->footprint); id != 0; id = ObsNext(id))
    drawObstacle(id, *record, mode, fromTable);
  // A component gets its texts with its footprint; until it is stored, they are the footprint's.
  const bool hasTexts = inTable && CompGetPtr(component)->footprint == record->footprint;
  id = hasTexts ? TextCompFirst(component) : TextSymFirst(record->footprint);
  for (; id != 0; id = TextNext(id)) drawText(id, *record, mode, fromTable);
}

void DrawCompCircle(int x, int y, int radius, int mode) {
  Surface* surface = canvas();
  if (!surface) return;
  ColorSet& colors = UiView->colors;
  const ColorEntry& own = colors.obstacle(kObsPlacementOutline)[0];
  const ColorEntry& highlight = colors.highlight[0];
  const bool highlighted = mode == kDrawHighlight && !isGreyView();
  // Visibility is asked of the entry whose colour will be used. In a grey view a highlight keeps
  // its own colour, so its own entry counts there as well.
  if (!(highlighted ? highlight : own).shown) return;
  SelectPenBrush(kPenSolid, 0, colorFor(mode, own, highlight, 33640), 0, mode);
  const platform::Rect box = pixelsAround(x, y, radius);
  surface->ellipse(box.left, box.top, box.right, box.bottom);
}

void DrawCompName(const DbComp* record, int mode) {
  constexpr double kHeight = 0.2, kWidth = 0.1;  // inches
  Surface* surface = canvas();
  if (!surface || mode == kDrawGhost) return;
  const ColorEntry& own = UiView->colors.text(kTextReference)[0];
  if (!own.shown) return;
  const uint32_t color = colorFor(mode, own, UiView->colors.highlight[0], 33661);
  SetDrawMode(mode);
  // From inches to base units to pixels: 200 units at a scaleX of 20 give letters 10 pixels high,
  // and 100 units give 5 wide. Once either falls below one pixel, the name is left out.
  const int height = fromInches(kHeight) / UiView->scaleX;
  const int width = fromInches(kWidth) / UiView->scaleX;
  if (height < 1 || width < 1) return;
  const char* name = NameStr(record->name);
  const platform::Point at = pixelOf(record->x, record->y);
  const uint32_t background = UiView->colors.background.color;
  surface->background(background, false);
  surface->textColour(paletteRgb(color));
  // The name is centred on the component by its count of letters: six letters, 5 wide, begin 15
  // pixels to the left.
  surface->text(at.x - int(std::strlen(name)) * width / 2, at.y - height / 2, name, height, width);
  surface->background(background, true);
}
