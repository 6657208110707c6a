// Draws what the open edit holds, so that an editing step need not paint the window.
//
// An entry that was only carried along as context is drawn while the window asks for it, and never
// highlighted.
#include "editor/edits/edit_entries.h"
#include "editor/pour/pour.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/obstacle_kinds.h"

namespace {

// Draws edited records in place of the stored ones, or the stored ones again. Each public function
// first calls prepared() for a surface to draw on. All but DrawAltLast then walk the entries from
// the oldest on; that one looks at the newest alone. Both the record held by an entry and the one
// in the board's tables end in drawRecord, and this value tells the drawing functions which of the
// two they got.
enum Source : int { kFromEdit = 0, kFromTable = 1 };

// Gives false when there is no window or no surface can be made; callers must then draw nothing. A
// drag box still shown after its drag has ended is toggled off here, before the drawing starts.
bool prepared() {
  if (!Ui || !UiView) return false;
  if (!UiView->surface) ViewDcPrepare(1);
  if (!(Ui->flags & kWinBoxDrag) && Ui->dragBoxShown) DragBoxToggle();
  if (!UiView->surface) return false;
  ColorTablesRefresh();
  return true;
}

bool isShown(const AltView& entry) {
  return !(entry.flags & kAltContext) || Ui->flags & kWinContextEntries;
}

// ---------------------------------------------------------------- one record

void drawConnection(const DbConn& connection, int mode) {
  if (Ui->flags & kWinNoConnections) return;
  // The range of corners includes both ends: 4 corners are drawn from 0 to 3.
  const int last = connection.cornerCount - 1;
  switch (mode) {
    case kDrawGhost:
      return DrawOneConn(&connection);
    case kDrawNormal:
    case kDrawErase:
      return DrawConnPart(&connection, mode == kDrawErase, 0, last, 0);
    case kDrawHighlight:
      return DrawConnPart(&connection, 0, 0, last, 1);
    default:
      ComErrInt(33335, mode);
  }
}

bool hasPicture(int kind) {
  switch (kind) {
    case kKindComponent:
    case kKindConnection:
    case kKindObstacle:
    case kKindText:
    case kKindError:
      return true;
    default:
      return false;
  }
}

// Kinds without a picture are in order and pass silently; one that is in neither group is
// reported. The caller goes on all the same, and drawRecord ignores such a kind. Each caller has
// its own error number, which tells where the kind turned up.
void checkKind(int kind, int error) {
  constexpr int kInvisible[] = {kKindLayer,
                                kKindPadstack,
                                kKindFootprint,
                                kKindNet,
                                kKindColorRule,
                                kKindAttribute,
                                kKindNode,
                                kKindPackage,
                                kKindDcode,
                                kKindReport,
                                kKindPinMap,
                                kKindRoutingStrategy,
                                kKindPlacementStrategy};
  if (hasPicture(kind)) return;
  for (const int invisible : kInvisible)
    if (kind == invisible) return;
  ComErrInt(error, kind);
}

// The kind alone decides how the record is cast, so the two must match; nothing here checks it.
void drawRecord(int kind, int id, const void* record, int mode, Source source) {
  switch (kind) {
    case kKindComponent: {
      const auto* component = static_cast<const DbComp*>(record);
      DrawCompObs(id, component, mode, source);
      return DrawCompPads(id, component, mode, source);
    }
    case kKindConnection:
      return drawConnection(*static_cast<const DbConn*>(record), mode);
    case kKindObstacle:
      return ViewDrawObs(static_cast<const DbObs*>(record), mode, source);
    case kKindText:
      return DrawTextObj(static_cast<const DbText*>(record), mode, source);
    case kKindError:
      return DrawError(static_cast<const DbError*>(record), mode);
    default:
      return;
  }
}

/// The record as the board has it. Obstacles and connections are looked at where they lie.
void drawStored(int kind, int id, int mode) {
  switch (kind) {
    case kKindComponent:
      return drawRecord(kind, id, CompGetPtr(id), mode, kFromTable);
    case kKindConnection:
      return drawRecord(kind, id, ConnGetPtr(id), mode, kFromTable);
    case kKindObstacle:
      return drawRecord(kind, id, ObsGetPtr(id), mode, kFromTable);
    case kKindText: {
      // Texts and markers are fetched into a local record, which lasts just for the drawing call.
      DbText text;
      TextGet(id, &text);
      return drawRecord(kind, id, &text, mode, kFromTable);
    }
    case kKindError: {
      DbError marker;
      DbErrorGet(id, &marker);
      return drawRecord(kind, id, &marker, mode, kFromTable);
    }
    default:
      return;
  }
}

bool CompHasPour(int component) {
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id)) {
    const int kind = ObsGetPtr(id)->kind;
    if (kind == kObsCopperArea || kind == kObsCopperPour) return true;
  }
  return false;
}

/// What is drawn over a fill would go with it.
bool hasFill(int kind, int id) {
  if (kind == kKindComponent) return CompHasPour(id);
  if (kind != kKindObstacle) return false;
  const DbObs& obstacle = *ObsGetPtr(id);
  return obstacle.kind == kObsCopperPour || obstacle.fill != kFillDefault ||
         isFilledKind(obstacle.kind);
}

// The fills of a component are let go only after it has been drawn in erase mode.
void eraseStored(int kind, int id) {
  drawStored(kind, id, kDrawErase);
  if (kind == kKindComponent && CompHasPour(id)) GeoFillsFreeComp(id);
}

// ---------------------------------------------------------------- the whole edit

/// Calls act(entry) for all entries, in the order of their making. What is drawn may not change the
/// edit.
template <class Act>
void forEachEntry(Act act) {
  // Entries count from 1, and one without a loaded record is passed over.
  for (int i = 1; i <= AltGetMax(); ++i)
    if (const AltEntry* entry = AltLoadPtr(i)) act(*entry);
}

void traceObject(const char* doing, const AltView& entry) {
  if (!DebugMode) return;
  const char* what = entry.kind == kKindObstacle ? "obs"
                     : entry.kind == kKindText   ? "text"
                     : entry.kind == kKindError  ? "error"
                                                 : nullptr;
  if (what) OutFormat("PaintAlt: %s %s %d", doing, what, entry.id);
}

void drawEntry(const AltEntry& entry, int mode) {
  const AltView& view = entry.view;
  if (view.flags & kAltContext && mode == kDrawHighlight) mode = kDrawNormal;
  checkKind(view.kind, 33375);
  // Until it is stored, nothing but its pads belongs to a new component.
  if (view.kind == kKindComponent && view.flags & kAltCreated)
    return DrawCompPads(view.id, static_cast<const DbComp*>(entry.record), mode, kFromEdit);
  drawRecord(view.kind, view.id, entry.record, mode, kFromEdit);
}

// Depth 0 stands for all levels. Otherwise only entries made at exactly that depth are drawn: with
// depth 2, those of level 1 stay as they are.
void drawEntries(int mode, int depth) {
  if (!prepared()) return;
  if (DebugMode) OutFormat("DrawAlt: Drawing %d objects (mode=%d)", AltGetMax(), mode);
  forEachEntry([=](const AltEntry& entry) {
    const AltView& view = entry.view;
    // A deleted entry has nothing to show.
    if (view.flags & (int{kAltDeleted} | kAltUndrawn) || !isShown(view)) return;
    if (depth == 0 || view.depth == depth) drawEntry(entry, mode);
  });
  if (DebugMode) OutStr("DrawAlt: Done");
}

}  // namespace

void DrawAlt(int mode) { drawEntries(mode, 0); }

// While the edit's depth is 0 this draws the same as DrawAlt.
void DrawAltLevel(int mode) { drawEntries(mode, AltGetDepth()); }

// Takes the stored version of the newest entry off the screen, without drawing the edited one. A
// new object has no stored version. Where a fill is involved the whole window is painted anew
// instead, as erasing would also take what lies on top.
void DrawAltLast() {
  if (!prepared() || AltGetMax() == 0) return;
  const AltEntry* newest = AltLoadPtr(AltGetMax());
  if (!newest) return;
  checkKind(newest->view.kind, 33376);
  const AltView& view = newest->view;
  if (view.flags & kAltCreated) return;
  if (hasFill(view.kind, view.id)) return platform::invalidate(UiView->window);
  drawStored(view.kind, view.id, kDrawErase);
}

// Goes entry by entry: the stored version is erased, then the edited one drawn. A created entry
// skips the first step, a deleted one the second.
void PaintAlt() {
  if (!prepared()) return;
  if (DebugMode) OutFormat("PaintAlt: Painting %d objects", AltGetMax());
  forEachEntry([](const AltEntry& entry) {
    const AltView& view = entry.view;
    if (!isShown(view)) return;
    checkKind(view.kind, 33373);
    if (!(view.flags & kAltCreated)) {
      traceObject("erasing", view);
      eraseStored(view.kind, view.id);
    }
    if (view.flags & kAltDeleted) return;
    traceObject("painting", view);
    drawRecord(view.kind, view.id, entry.record, kDrawNormal, kFromEdit);
  });
  if (DebugMode) OutStr("PaintAlt: Done");
  // Erasing a later entry can cut into what an earlier one has just painted, so the edited records
  // are drawn once more when all erasing is done.
  DrawAlt(kDrawNormal);
}

// Draws the stored versions, those of deleted entries included, as the board still has them. It
// erases nothing, so edited versions on the screen are not removed here.
void PaintOriginal() {
  if (!prepared()) return;
  if (DebugMode) OutFormat("PaintOriginal: Painting %d objects", AltGetMax());
  forEachEntry([](const AltEntry& entry) {
    const AltView& view = entry.view;
    if (!isShown(view) || view.flags & kAltCreated) return;
    checkKind(view.kind, 33374);
    drawStored(view.kind, view.id, kDrawNormal);
  });
  if (DebugMode) OutStr("PaintOriginal: Done");
}
