// The placement outline and the texts that a component gets when it has none of its own.
//
// Both are kept relative to the component: they move and turn with it.
#include <algorithm>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/component_names.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/edit_level.h"
#include "zibdb/geometry.h"
#include "zibdb/lengths.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

namespace {

constexpr double kHairline = 0.001;  ///< inches

/// Free vias are drawn by their pad alone.
bool wantsDrawing(const DbComp& component) {
  return !(component.flags & (kCompNotSelectable | kCompChosen)) &&
         !(component.freeVia & kFreeViaOrTestPoint);
}

/// The component's placement outline, null when it has none.
const DbObs* outlineOf(int component) {
  // What belongs to a component is filed under its negative id; the first placement outline in
  // that list is the one used.
  const auto& obstacles = activeDb->obstacles->records;
  for (int id = obstacles.first(-component); id != 0; id = obstacles.next(id)) {
    if (obstacles.at(id)->kind == kObsPlacementOutline) return obstacles.at(id);
  }
  return nullptr;
}

/// What changed around the component since it was last stored may have moved its extents.
DbComp withCurrentExtents(int id) {
  DbComp component;
  CompGet(id, &component);
  CompPut(id, &component);
  return component;
}

/// A component that is soldered to one side has its outline there; 0: all layers.
int outlineLayer(int id, const DbComp& component) {
  if (component.footprint == 0 || SymPads(component.footprint) == 0) return 0;
  // Pad 1 speaks for the whole component, here and in the choice of the layer below.
  if (!ThruIsSMT(id, 1)) return 0;
  const int padstack = SymGetThru(component.footprint, 1);
  // Searches from the last layer down for one that is not a document layer and on which pad 1 has
  // a shape. Reaching 0 means all layers; `layer > 0` is tested first, so layer 0 is never looked
  // up.
  int layer = activeDb->header.layerCount;
  while (layer > 0 &&
         ((LevGetPtr(layer)->flags & kLayerDocument) || !ThruIsDefined(padstack, layer))) {
    --layer;
  }
  return layer;
}

// The rectangle is drawn round the extents on the board and then brought back to the component's
// own position and angle, since an outline is stored relative to its component.
void createOutline(int component) {
  const DbComp placed = withCurrentExtents(component);
  const int id = ObsCreate();
  const ScratchObs outline;
  DbDefault(kKindObstacle, outline.get(), id);
  outline->name = placed.name;
  outline->kind = kObsPlacementOutline;
  outline->owner = int16_t(-component);
  outline->net = kNoNet;
  outline->layer = uint8_t(outlineLayer(component, placed));
  outline->flags |= kObsNew;

  const int margin = usualLength(kHairline);
  const int left = placed.xMin - margin, right = placed.xMax + margin;
  const int bottom = placed.yMin - margin, top = placed.yMax + margin;
  // The first corner is repeated at the end to close the outline, so four sides take five corners.
  const Point corners[] = {
      {left, bottom}, {left, top}, {right, top}, {right, bottom}, {left, bottom}};
  for (const Point at : corners) {
    DbCrn& corner = outline->corner[outline->cornerCount++];
    corner = {};
    corner.x = at.x;
    corner.y = at.y;
  }
  // The move has to come before the turn, hence two calls. For a component at (100, 50), a corner
  // at (110, 50) first becomes (10, 0) and is then turned back about the origin; turned first, it
  // would swing round the origin of the board.
  ObsRotate(outline.get(), -placed.x, -placed.y, 0);
  ObsRotate(outline.get(), 0, 0, -placed.rotation);
  ObsPut(id, outline.get());
}

/// Sets the component's reference into its outline, along the longer side. In the middle of a
/// single pad, as a mounting hole has, it would be printed on copper.
void createName(int component, const DbObs& outline) {
  const DbComp placed = withCurrentExtents(component);
  if (placed.footprint != 0 && SymPads(placed.footprint) == 1) return;
  const int id = TextCreate();
  DbText text;
  newRecord(kKindText, &text, id);
  text.name = placed.name;
  text.type = kTextReference;
  text.owner = int16_t(-component);
  text.strokeWidth = usualLength(kHairline);
  text.flags |= kTextNew;
  // The layer is found by its name, depending on the side. Where the board has no such layer, the
  // reference goes on the layer of the outline.
  const int layer = LevFind(placed.flags & kCompBottom ? "SSB" : "SST");
  text.layer = uint8_t(layer != 0 ? layer : outline.layer);

  const int width = outline.xMax - outline.xMin, height = outline.yMax - outline.yMin;
  const bool upright = height >= width;
  // Half the shorter side leaves room around the letters. If this comes to 0 for a very small
  // outline, TextPut sets its default height.
  text.height = std::min(width, height) / 2;
  text.rotation = upright ? kQuarterTurn : 0;
  const int shift = text.height / 2;
  // Half the text height is taken off across the writing direction to centre the line. An outline
  // from -100 to 100 by -40 to 40 gives height 40, shift 20 and position (-20, -20); the same
  // outline standing upright gives (20, -20).
  text.x = (outline.xMin + outline.xMax) / 2 + (upright ? shift : -shift);
  text.y = (outline.yMin + outline.yMax) / 2 - shift;
  TextPut(id, &text);
}

}  // namespace

void completeOutline(int component) {
  if (activeDb->header.obstacleCount >= kMaxObstacles) return;
  if (wantsDrawing(*CompGetPtr(component)) && !outlineOf(component)) createOutline(component);
}

// A component that has texts is left alone. Otherwise the texts of its footprint are copied first,
// and a reference is made only if there is still none afterwards. wantsDrawing holds back the new
// reference, not the copies.
void completeName(int component) {
  if (activeDb->header.textCount >= kMaxTexts || TextCompFirst(component) != 0) return;
  CompCopyTextsToAlt(component);
  const DbObs* outline = outlineOf(component);
  if (TextCompFirst(component) == 0 && outline && wantsDrawing(*CompGetPtr(component)))
    createName(component, *outline);
}

void CompCreateOutlines() {
  const dbView& header = requireDb(5230222, 475).header;
  for (int id = 1; id <= header.componentCount; ++id) completeOutline(id);
}

void CompCreateNames() {
  const dbView& header = requireDb(5230231, 587).header;
  for (int id = 1; id <= header.componentCount; ++id) completeName(id);
}

// Asks neither wantsDrawing nor whether a reference exists, so a second call can add a second one.
// The outline is made first if missing, because the size and place of the text are derived from
// it.
void CompCreateName(int component) {
  if (!outlineOf(component)) createOutline(component);
  createName(component, *outlineOf(component));
}

void CompCopyTextsToAlt(int component) {
  const auto& texts = requireDb(5230237, 856).texts->records;
  const auto* placed = static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  int text = placed->footprint > 0 ? texts.first(placed->footprint) : 0;
  if (text == 0) return;

  // Opened only after the early return, so a footprint without texts causes no edit step.
  EditLevel step;
  // Ids for the copies are counted up from here. Custom texts are passed over without using one,
  // and copying simply ends when kMaxTexts is reached.
  int copyId = newRecordId(kKindText);
  for (; text != 0 && copyId <= kMaxTexts; text = texts.next(text)) {
    DbText copy;
    TextGet(text, &copy);
    if (copy.type == kTextCustom) continue;
    copy.owner = int16_t(-component);
    // With uid 0 and name -1, TextPut gives the copy its own uid and name, so it does not share
    // those of the footprint's text.
    copy.uid = 0;
    copy.name = -1;
    step.put(kKindText, copyId++, &copy, kAltCreated);
  }
  step.keep();
}

void CompDeleteTexts(int component) {
  EditLevel step;
  for (int id = TextCompFirst(component); id != 0; id = TextNext(id)) {
    // A text with an entry in the open edit is left to the loop below, which goes by the owner
    // recorded there.
    if (AltGetObj(kKindText, id) != 0) continue;
    DbText text;
    TextGet(id, &text);
    step.put(kKindText, id, &text);
  }
  // Covers texts that the edit has created or changed, which the stored list of the component may
  // not show. The record stays in its entry and is only flagged as deleted.
  for (AltView entry : editEntries(kKindText)) {
    const auto text = step.read<DbText>(entry);
    if (text.owner != -component) continue;
    entry.flags |= kAltDeleted;
    step.write(entry, text);
  }
  step.keep();
}
