// Connections with their vias, and the thin ghost of one that is being dragged.
#include <memory>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/component_drawing.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/overlay.h"
#include "zibdb/routed_copper.h"
#include "zibdb/tools/drawing/vias_and_pads.h"

namespace {

using platform::Rect;
using platform::Surface;

/// It goes round the shorter way, as the film has it, whatever its corner says.
void drawTrackArc(Surface& surface, const DbConn& connection, int i) {
  DbCrn arc[3];
  // The three corners are copied because the flags of the middle one are replaced, and the
  // connection itself must not change.
  std::copy_n(connection.corner + i, 3, arc);
  arc[1].flags = connArcGet(connection, i).flags;
  drawArc(surface, arc);
}

/// The colours of one connection.
class ConnColors {
 public:
  // The highlight row is for ghosts and for views in colour. In a grey view a highlighted
  // connection takes its usual row but is not greyed, which sets it apart as colorFor does for
  // other shapes.
  ConnColors(const DbConn& connection, bool highlighted, bool asGhost)
      : connection_(connection),
        row_(highlighted && (asGhost || !isGreyView()) ? UiView->colors.highlight
                                                       : UiView->colors.connection),
        isGrey_(!highlighted && !asGhost && isGreyView()),
        highlighted_(highlighted) {}

  // Layer 0 stands for stretches without track. They need the view's switch for that layer besides
  // a shown colour.
  bool shows(int layer) const { return row_[layer].shown && (layer != 0 || UiView->drawn[0]); }

  uint32_t operator[](int layer) const {
    if (isGrey_) return PaletteColor(kPaletteGrey);
    // A stretch without track takes the colour of its net, unless there is no net or the
    // connection is highlighted.
    if (layer != 0 || connection_.net == 0 || highlighted_) return row_[layer].color;
    DbNet net;
    AltGet(kKindNet, connection_.net, &net);
    // The lower 24 bits are the colour: 0x01FF8000 gives 0xFF8000.
    return uint32_t(net.color) & 0xFFFFFF;
  }

 private:
  const DbConn& connection_;
  const ColorRow& row_;
  bool isGrey_;
  bool highlighted_;
};

/// Draws the pieces of one connection and skips what cannot be seen.
class ConnPainter {
 public:
  ConnPainter(Surface& surface, const DbConn& connection, bool erase, bool highlighted)
      : surface_(surface),
        seen_(surface.clipped()),
        connection_(connection),
        colors_(connection, highlighted, false),
        erase_(erase) {}

  void line(int i) {
    const DbCrn &from = connection_.corner[i], &to = connection_.corner[i + 1];
    if (!isDrawn(from)) return;
    const int width = penWidth(from);
    const platform::Point a = pixelOf(from.x, from.y), b = pixelOf(to.x, to.y);
    // Half the pen and a pixel to spare: a pen of 5 reaches 3 pixels. The line is skipped when
    // both ends, widened by this, lie beyond the same side of the clip.
    const int reach = width / 2 + 1;
    if (std::max(a.x, b.x) + reach < seen_.left || std::min(a.x, b.x) - reach > seen_.right ||
        std::max(a.y, b.y) + reach < seen_.top || std::min(a.y, b.y) - reach > seen_.bottom)
      return;
    selectPen(from.layer, width);
    // A stretch of no length has no line to show, so a triangle marks it where that is needed.
    if (from.layer == 0 && from.x == to.x && from.y == to.y) {
      if (marksMissingTrack(i)) drawTriangle(from);
      return;
    }
    drawLine(surface_, a, b);
  }

  void arc(int i) {
    const DbCrn& from = connection_.corner[i];
    if (!isDrawn(from)) return;
    selectPen(from.layer, from.layer == 0 ? 0 : penWidth(from));
    drawTrackArc(surface_, connection_, i);
  }

 private:
  bool isDrawn(const DbCrn& corner) const {
    if (!colors_.shows(corner.layer)) return false;
    if (corner.layer != 0) return true;
    // This holds for erasing too: a connection made through a plane has no stretch on the surface
    // to wipe.
    if (drawSettings.connectThroughPours && connection_.flags & kConnThroughPlane) return false;
    // Erasing goes past hidesGaps, so a stretch that is still on the surface can be wiped.
    return erase_ || !hidesGaps(connection_);
  }

  static int penWidth(const DbCrn& corner) {
    return PenWidth(corner.layer == 0 ? boardHeader().resolution : corner.width);
  }

  void selectPen(int layer, int width) {
    // The pen is selected again when layer or width changes. Both start at -1, so the first piece
    // selects one.
    if (layer == layer_ && width == width_) return;
    layer_ = layer;
    width_ = width;
    const uint32_t color = erase_ ? UiView->colors.background.color : colors_[layer];
    SelectPen(kPenSolid, width, color, erase_ ? kDrawErase : kDrawNormal);
  }

  /// Two pads on one point, or two layers without a via, would look connected.
  bool marksMissingTrack(int i) const {
    const DbCrn* corner = connection_.corner;
    // The first stretch and a connection of two corners are always marked. Elsewhere the layers on
    // both sides decide: 1, 0, 2 gets a mark, 1, 0, 1 does not. The test for i == 0 must come
    // first, as corner[i - 1] is read below.
    if (i == 0 || connection_.cornerCount == 2) return true;
    return corner[i - 1].layer != corner[i + 1].layer;
  }

  void drawTriangle(const DbCrn& at) {
    constexpr double kSize = 0.025;
    constexpr double kSlope = 2.2360679774997896;  // the root of 5
    // With d at 25 base units, the base is 100 units long and lies 25 below the point, and the tip
    // is 55 above it.
    const int d = fromInches(kSize);
    const platform::Point left = pixelOf(at.x - 2 * d, at.y - d);
    const platform::Point right = pixelOf(at.x + 2 * d, at.y - d);
    const platform::Point top = pixelOf(at.x, at.y + truncated(d * kSlope));
    FastMoveTo(surface_, left.x, left.y);
    for (const platform::Point p : {right, top, left}) FastLineTo(surface_, p.x, p.y);
  }

  Surface& surface_;
  const Rect seen_;
  const DbConn& connection_;
  const ConnColors colors_;
  const bool erase_;
  int layer_ = -1, width_ = -1;
};

void drawTeardrops(const DbConn& connection, int first, int last, int mode) {
  if (!hasTeardrops()) return;
  for (int i = first; i <= last; ++i) {
    for (const int backward : {0, 1})
      if (const DbObs* drop = DbTearDrop(&connection, i, backward)) DrawObsOutline(drop, mode);
  }
}

void drawVias(const DbConn& connection, int first, int last, int mode, bool highlighted) {
  for (int i = first; i <= last; ++i) {
    const DbCrn& corner = connection.corner[i];
    // Corners without a via hold 0 here.
    if (corner.via == 0) continue;
    onShownLayers(corner.via, [&](int layer) {
      ViewDrawVia(corner.via, mode, corner.x, corner.y, layer, highlighted);
    });
  }
}

void drawEndPad(int component, int pin, int mode) {
  // An end need not be on a component; a number that is not valid is passed over without an error.
  if (!KindIdValid(kKindComponent, component)) return;
  DbSymPad pad;
  SymGetPadIdx(component, pin, &pad);
  drawPlacedPad(component, *CompGetPtr(component), pin, pad, mode);
}

/// The connection that an edit drags, as it was last drawn.
struct Ghost {
  // Made at the first use and then kept. It must hold the connection just as it was drawn, since
  // drawing it once more is what takes it off the surface.
  std::unique_ptr<DbConn> connection;
  bool shown = false;
};
Ghost ghost;

}  // namespace

void DrawConnPart(const DbConn* record, int erase, int first, int last, int highlight) {
  Surface* surface = canvas();
  if (!surface || !Ui->graphic || !UiView->ready) return;
  // The range may reach past the connection: with 6 corners, -3 to 99 becomes 0 to 5. A range that
  // is empty after this draws nothing.
  first = std::max(first, 0);
  last = std::min(last, record->cornerCount - 1);
  if (last < first) return;
  const bool highlighted = highlight || record->flags & kConnHighlighted;
  const int mode = erase ? kDrawErase : kDrawNormal;

  drawTeardrops(*record, first, last, mode);
  // The painter remembers its pen, so nothing else may select one while the corners are walked.
  // Teardrops therefore come before it and vias after.
  ConnPainter painter(*surface, *record, erase, highlighted);
  walkCorners(
      record->corner, first, last, record->cornerCount, [&](int i) { painter.line(i); },
      [&](int i) { painter.arc(i); });
  // The vias hang on the connection's colour for the window's current layer, not on the layers of
  // its tracks.
  if (ConnColors(*record, highlighted, false).shows(Ui->layer))
    drawVias(*record, first, last, mode, highlighted);
  // The highlight argument colours the connection alone; the end pads follow the record's own
  // flag.
  if (record->flags & kConnHighlighted) DrawConnEndPads(record, kDrawHighlight, erase);
}

void DrawConnEndPads(const DbConn* record, int mode, int erase) {
  // The pads are left out while the open edit holds a component.
  if (!canvas() || AltGetFirst(kKindComponent) != 0) return;
  // A ghost stays a ghost. Otherwise the mode passed in does not matter: erase alone chooses
  // between wiping and highlighting.
  if (mode != kDrawGhost) mode = erase ? kDrawErase : kDrawHighlight;
  drawEndPad(record->fromComp, record->fromPin, mode);
  drawEndPad(record->toComp, record->toPin, mode);
}

// ---------------------------------------------------------------- the ghost

void DrawOneConn(const DbConn* record) {
  Surface* surface = canvas();
  if (!surface) return;
  const DbCrn* corner = record->corner;
  const bool highlighted = record->flags & kConnHighlighted;
  const ConnColors colors(*record, highlighted, true);
  const auto selectPen = [&](const DbCrn& from) {
    if (!colors.shows(from.layer)) return false;
    if (from.layer == 0 && hidesGaps(*record)) return false;
    SelectPen(kPenSolid, 0, colors[from.layer], kDrawGhost);
    return true;
  };
  walkCorners(
      corner, 0, record->cornerCount - 1, record->cornerCount,
      [&](int i) {
        if (!selectPen(corner[i])) return;
        drawLine(*surface, pixelOf(corner[i].x, corner[i].y),
                 pixelOf(corner[i + 1].x, corner[i + 1].y));
      },
      [&](int i) {
        if (selectPen(corner[i])) drawTrackArc(*surface, *record, i);
      });
  // The ghost shows its vias on the current layer alone, and the walk begins at the second corner.
  for (int i = 1; i < record->cornerCount; ++i) {
    if (corner[i].via != 0)
      ViewDrawVia(corner[i].via, kDrawGhost, corner[i].x, corner[i].y, Ui->layer, 0);
  }
  if (highlighted) DrawConnEndPads(record, kDrawGhost, 0);
}

void DrawConnGhost(int show, const DbConn* record) {
  constexpr int kStraightened = 2;
  // Without a record the ghost is forgotten but not drawn over, so this suits a surface that no
  // longer holds it.
  if (!record) {
    ghost.shown = false;
    return;
  }
  if (!(show || ghost.shown) || !canvas() || !Ui->graphic) return;
  // The second drawing removes the first. It uses the kept copy, because the caller's record may
  // have moved on since.
  if (ghost.shown) DrawOneConn(ghost.connection.get());
  ghost.shown = false;
  if (!show || !UiView->ready) return;
  if (!ghost.connection) ghost.connection = std::make_unique<DbConn>();
  ConnCpy(ghost.connection.get(), record);
  if (show == kStraightened && !DebugMode && drawHooks.straighten) {
    // The widths are cleared before the hook runs. Both work on the copy, so the record being
    // edited keeps its widths and corners.
    for (int i = 0; i < ghost.connection->cornerCount; ++i) ghost.connection->corner[i].width = 0;
    drawHooks.straighten(ghost.connection.get());
  }
  DrawOneConn(ghost.connection.get());
  ghost.shown = true;
}
