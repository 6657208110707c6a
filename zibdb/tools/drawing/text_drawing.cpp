// Texts and error markers.
#include <cstring>

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/canvas.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/overlay.h"
#include "zibdb/scratch.h"

namespace {

using platform::Surface;

// Draws texts as strokes and error markers as crossed circles. DrawTextObj sorts a text by its
// owner; those of components and footprints are first turned into board position with the
// component's data, read by this function either through CompGet or AltGet as fromTable says. All
// of them end in DrawTextStrokes, which checks visibility and picks colour and pen.
void latestComponent(int id, int fromTable, DbComp* out) {
  fromTable ? CompGet(id, out) : void(AltGet(kKindComponent, id, out));
}

bool isBlank(const char* text) { return text[0] == 0 || std::strcmp(text, " ") == 0; }

/// A text of a component, as it reads on the board.
void drawComponentText(DbText text, int component, int mode, int fromTable) {
  DbComp owner;
  latestComponent(component, fromTable, &owner);
  TextRotate(&text, owner.x, owner.y, owner.rotation);
  if (Ui->kind != kLibraryWindow) {
    TextExpand(&text, &owner, fromTable);
    // Checked after expansion, because only then is it known that nothing is left to see; the
    // ghost gets a substitute text.
    if (mode == kDrawGhost && isBlank(text.text))
      std::strcpy(text.text, LangStr(texts::text_drawing::kNotExpanded));
  }
  DrawTextStrokes(&text, mode);
}

/// A text of a footprint, with the first component that has it.
void drawFootprintText(DbText text, int footprint, int mode, int fromTable) {
  const int component = KindIdValid(kKindFootprint, footprint) ? CompSymNext(0, footprint) : 0;
  // Outside the library window, or with no component using the footprint, there is no place to
  // draw the text at.
  if (Ui->kind != kLibraryWindow || component == 0) return;
  DbComp owner;
  latestComponent(component, fromTable, &owner);
  TextRotate(&text, owner.x, owner.y, owner.rotation);
  DrawTextStrokes(&text, mode);
}

}  // namespace

void DrawTextStrokes(const DbText* record, int mode) {
  Surface* surface = canvas();
  if (!surface) return;
  const ColorEntry& own = UiView->colors.text(record->type)[record->layer];
  // Holds for erasing too: a text on a hidden entry is not touched in any mode.
  if (!own.shown) return;
  const uint32_t color = colorFor(mode, own, UiView->colors.highlight[record->layer], 32046);
  const bool isPlain = mode == kDrawHighlight && isGreyView();
  SelectPen(kPenSolid, PenWidth(record->strokeWidth), color, isPlain ? int{kDrawNormal} : mode);
  // The caller's record is const, while TextGetSegments takes a writable one, so it works on a
  // copy.
  DbText text = *record;
  ScratchStrokes strokes;
  TextGetSegments(&text, strokes.get());
  for (int i = 0; i < strokes->count; ++i) {
    const TextStroke& stroke = strokes->stroke[i];
    drawLine(*surface, pixelOf(stroke.x1, stroke.y1), pixelOf(stroke.x2, stroke.y2));
  }
}

void DrawTextObj(const DbText* record, int mode, int fromTable) {
  constexpr int kLibraryText = 6;
  if (!canvas() || (record->type == kLibraryText && Ui->kind != kLibraryWindow)) return;
  // The sign of the owner tells its kind: -12 is component 12, 12 is footprint 12, and 0 a text
  // that already stands in board coordinates.
  if (record->owner < 0) {
    drawComponentText(*record, -record->owner, mode, fromTable);
  } else if (record->owner > 0) {
    drawFootprintText(*record, record->owner, mode, fromTable);
  } else {
    DrawTextStrokes(record, mode);
  }
}

void DrawError(const DbError* marker, int mode) {
  constexpr int kAlwaysShown = 0x04;
  constexpr double kRadius = 0.1, kSmallRadius = 0.06;  // inches
  constexpr double kDiagonal = 0.707;
  Surface* surface = canvas();
  if (!surface) return;
  const ColorEntry& own = UiView->colors.error[marker->layer];
  const bool always = marker->flags & kAlwaysShown;
  if (!own.shown && !always) return;
  const ColorEntry& highlight = UiView->colors.highlight[marker->layer];
  const uint32_t color = mode == kDrawNormal ? own.color : colorFor(mode, own, highlight, 35010);
  // A marker with the flag is drawn even where its layer's errors are hidden, and the dotted line
  // tells it apart.
  SelectPenBrush(own.shown ? kPenSolid : kPenDotted, 0, color, 0, mode);

  const int radius = fromInches(always ? kSmallRadius : kRadius);
  const int x = marker->x, y = marker->y;
  const platform::Rect box = pixelsAround(x, y, radius);
  surface->ellipse(box.left, box.top, box.right + 1, box.bottom + 1);
  // 0.707 is about the cosine of 45 degrees, so the cross ends on the circle: radius 100 gives
  // arms of 70 along each axis.
  const int arm = truncated(radius * kDiagonal);
  drawLine(*surface, pixelOf(x - arm, y - arm), pixelOf(x + arm, y + arm));
  drawLine(*surface, pixelOf(x - arm, y + arm), pixelOf(x + arm, y - arm));
}
