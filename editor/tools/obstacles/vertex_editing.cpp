// Drawing and reshaping an outline. Level 1 holds it as the last click left it; each move of the
// pointer makes level 2 anew from that, and a click merges the two.
#include "editor/dialogs/property_dialogs.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/common/new_corner.h"
#include "editor/tools/obstacles/outlines.h"

using namespace tools;

namespace {

enum Text {
  kCannotClose = 51301,
  kNoCornerInSegment = 51302,
  kNoCornerInArc = 51303,
  kNoCornerInCircle = 51304,
  kCannotExchange = 51305,
  kCannotDelete = 51306,
  kPrompt = 51307,
  kDonePrompt = 51308,
  kNoCornerInNew = 51309,
  kWouldBeHidden = 51310,
  kCornerOf = 51329,
  kLength = 51341,
  kExtent = 51390,
};
constexpr int kCommands[] = {cmd::kFinish, cmd::kArc, cmd::kEditSegment, cmd::kExchangeEnds};

enum class Dragging { Corner, Arc, Segment };
Dragging dragging = Dragging::Corner;
bool cornerWasInserted = false;  ///< by grabbing a segment

/// A working copy of the edit's outline.
struct Outline {
  Outline() { AltLoad(1, &entry, record.get()), held = entry.key2; }
  void store() {
    entry.key2 = int16_t(held);
    if (count() > 0) ObsCalcMinMax(record.get());
    AltStore(&entry, record.get());
  }

  int count() const { return record->cornerCount; }
  int last() const { return count() - 1; }
  DbCrn& operator[](int i) const { return record->corner[i]; }
  bool isClosed() const { return count() > 2 && placeOf((*this)[0]) == placeOf((*this)[last()]); }
  bool isCentre(int i) const { return tools::isCentre(*record, i); }
  bool holdsCurve() const { return isCircle(*record) || isCentre(held); }
  void reverse() { obsReverse(*record); }

  /// Corner `index` stands twice afterwards. False, with a beep, when there is no room.
  bool duplicate(int index) {
    if (count() >= kMostCornersByInsertion) return UBeep(), false;
    std::copy_backward(&(*this)[index], &(*this)[count()], &(*this)[count() + 1]);
    ++record->cornerCount;
    return true;
  }

  ScratchObs record;
  AltView entry;
  int held;
};

// ---------------------------------------------------------------- following the pointer

/// Horizontal, vertical or diagonal from `from`, whichever is nearest.
Point crnSnapAngle(Point from, Point to) {
  constexpr double kFlat = 25, kSteep = 65;  // degrees
  const Point way = wayBetween(from, to);
  const double dx = std::abs(double(way.x)), dy = std::abs(double(way.y));
  if (dx == dy || dx == 0 || dy == 0) return to;
  const double degrees = std::floor(std::atan2(dy, dx) * 180 / std::numbers::pi);
  if (degrees < kFlat) return {to.x, from.y};
  if (degrees > kSteep) return {from.x, to.y};
  const int grid = std::max(int{boardHeader().detailGridX}, 1);
  const int leg = truncated((dx + dy) / 2) / grid * grid;
  return moved(from, {way.x < 0 ? -leg : leg, way.y < 0 ? -leg : leg});
}

/// An arc beside the corner keeps its end: a straight segment joins it to the corner.
void moveCorner(Outline& o, Point to) {
  if (o.isCentre(o.held - 1) && o.duplicate(o.held)) ++o.held;
  if (o.isCentre(o.held + 1)) o.duplicate(o.held);
  const bool wasClosed = o.isClosed() && !isNew(o.entry);
  if (!prefs.anyAngleRouting && o.count() > 1)
    to = crnSnapAngle(placeOf(o[o.held > 0 ? o.held - 1 : 1]), to);
  moveTo(o[o.held], to);
  if (wasClosed && (o.held == 0 || o.held == o.last())) moveTo(o[o.last() - o.held], to);
}

void moveArc(Outline& o, Point to) {
  if (o.count() == 2 && placeOf(o[0]) == placeOf(o[1])) {
    moveTo(o[0], to);
    o[2] = o[0];
    o[1].flags = kCornerCounterClockwise;
    o.record->cornerCount = 3;
    o.record->flags |= kObsCircle;
    return;
  }
  if (o.held == 0 || o.held == o.last()) {  // an end: its segment bulges
    o.held = std::clamp(o.held - 1, 0, o.last());
    if (o.count() < 2 || o.isCentre(o.held) || o.isCentre(o.held + 1) || !o.duplicate(o.held))
      return;
    ++o.held;
  }
  if (o.isCentre(o.held - 1) || o.isCentre(o.held + 1)) return;
  moveTo(o[o.held], to);
  ArcObsAdd(o.record.get(), o.held - 1);
}

/// Parallel to itself through `to`; its neighbours grow or shrink, or a new segment joins them.
void moveSeg(Outline& o, Point to) {
  int k = std::min(o.held, o.last() - 1);
  if (k < 0 || isCircle(*o.record) || o.isCentre(k) || o.isCentre(k + 1)) return;
  const Point a = placeOf(o[k]), b = placeOf(o[k + 1]);
  if (a == b) return;
  Point foot;
  IntProjPoint(&foot.x, &foot.y, to.x, to.y, a.x, a.y, b.x, b.y);
  const Point newA = moved(a, wayBetween(foot, to)), newB = moved(b, wayBetween(foot, to));
  const bool closed = o.isClosed();
  const auto meets = [&](int end, int neighbour, Point& at) {
    if (neighbour < 0 || neighbour > o.last()) return true;
    return !o.isCentre(neighbour) && IntSegSeg(&at.x, &at.y, newA.x, newA.y, newB.x, newB.y,
                                               o[end].x, o[end].y, o[neighbour].x, o[neighbour].y);
  };
  Point start = newA, end = newB;
  const bool startMeets = meets(k, closed && k == 0 ? o.last() - 1 : k - 1, start);
  const bool endMeets = meets(k + 1, closed && k + 1 == o.last() ? 1 : k + 2, end);
  if (!endMeets && o.duplicate(k + 1)) end = newB;
  if (!startMeets && o.duplicate(k)) ++k, start = newA;
  moveTo(o[k], start);
  moveTo(o[k + 1], end);
  if (closed && k == 0) moveTo(o[o.last()], start);
  if (closed && k + 1 == o.last()) moveTo(o[0], end);
}

void uaShowStatus(const Outline& o) {
  const auto units = [](int value) { return std::string(UiUnitsFromBase(value)); };
  std::string text = messageText(kCornerOf, NameStr(o.record->name));
  const Point at = placeOf(o[o.held]);
  const Point datum =
      o.entry.turn != 0 ? Point{} : Point{boardHeader().datumX, boardHeader().datumY};
  text += filledText("[%s,%s] ", {units(at.x - datum.x), units(at.y - datum.y)});
  for (const int other : {o.held - 1, o.held + 1}) {
    if (other < 0 || other > o.last()) continue;
    const Point way = wayBetween(placeOf(o[other]), at);
    char direction[32];
    FormatRotation(direction, DbCalcAngle(way.x, way.y));
    text += messageText(kExtent, units(std::abs(way.x)), units(std::abs(way.y))) +
            messageText(kLength, units(distance({}, way)), direction) + "   ";
  }
  UStatusSetPrefix("");
  UStatusText(text.c_str());
}

int mouseMove() {
  USetCursor(kCursorCommand);
  hideEdit();
  discardSteps();
  AltPush();
  Outline o;
  if (o.count() == 0) return UiUpdateStatus(), 1;
  const Point to = toFrame(snapped(), o.entry.turn);
  if (isCircle(*o.record))
    moveTo(o[0], to), moveTo(o[2], to);
  else if (dragging == Dragging::Segment)
    moveSeg(o, to);
  else if (dragging == Dragging::Arc || o.isCentre(o.held))
    moveArc(o, to);
  else
    moveCorner(o, to);
  o.store();
  showEditAs(kDrawGhost);
  dragging == Dragging::Corner && !o.holdsCurve() ? uaShowStatus(o) : UiUpdateStatus();
  return 1;
}

// ---------------------------------------------------------------- ending

int uaEnd() {
  for (const int command : kCommands) UMenuSetState(command, kMenuGreyed);
  becomeIdle(kDonePrompt);
  if (Ui->tool == kBlockTool) BlockTool(cmd::kBlockOutlineDrawn);
  return 1;
}

/// What has too few corners is dropped. The block tool takes its outline from the open edit.
int obsVertexCommit() {
  hideEdit();
  mergeSteps();
  {
    Outline o;
    ObsReduce(o.record.get());
    const bool isShape = o.count() >= (ObsIsClosed(o.record.get()) && !isCircle(*o.record) ? 4 : 2);
    o.store();
    if (!isShape)
      cancelToolEdit();
    else if (Ui->tool != kBlockTool)
      commitToolEdit();
  }
  return uaEnd();
}

/// Has change(outline) done to level 1; it gives the message that refuses, or 0.
template <class Change>
int reshape(Change change) {
  hideEdit();
  discardSteps();
  int refusal;
  {
    Outline o;
    refusal = o.count() > 0 ? change(o) : 0;
    if (refusal == 0) o.store();
  }
  mouseMove();
  if (refusal != 0) refuse(refusal);
  return 1;
}

int uaSelect() {
  Ui->flags &= ~kWinBoxDrag;
  mouseMove();
  hideEdit();
  mergeSteps();
  Outline o;
  if (o.count() == 0) {
    if (!ObsPickValid(o.record.get())) return refuse(kWouldBeHidden), 1;
    o[0] = {};
    moveTo(o[0], toFrame(snapped(), o.entry.turn));
    o[1] = o[0];
    o.record->cornerCount = 2;
    o.held = 1;
    UStatusPrompt(kPrompt);
  } else if (o.holdsCurve() || (!isNew(o.entry) && dragging != Dragging::Corner)) {
    return obsVertexCommit();
  } else if (o.duplicate(o.held) && (o.held != 0 || o.isClosed())) {
    ++o.held;
  }
  cornerWasInserted = false;
  o.store();
  return mouseMove();
}

int obsAddBox() {
  hideEdit();
  discardSteps();
  Outline o;
  if (!isNew(o.entry) || isCircle(*o.record) || o.count() >= 3) return uaSelect();
  makeRectangle(*o.record, dragBox());
  toFrame(*o.record, o.entry.turn);
  o.store();
  return obsVertexCommit();
}

/// Closes the outline at right angles, on the side away from its middle.
int UaVertex() {
  if (const Outline shown; shown.count() < 3 || isCircle(*shown.record))
    return refuse(kCannotClose), 1;
  hideEdit();
  discardSteps();
  Outline o;
  if (o.isClosed()) return obsVertexCommit();
  if (o.count() + 2 > kMaxCorners) return UBeep(), 1;
  double x = 0, y = 0;
  for (int i = 0; i < o.last(); ++i) x += o[i].x, y += o[i].y;
  const auto away = [&](Point p) {
    return std::abs(p.x - x / o.last()) + std::abs(p.y - y / o.last());
  };
  const Point first = placeOf(o[0]), last = placeOf(o[o.last()]);
  const Point one{last.x, first.y}, other{first.x, last.y};
  for (const Point p : {away(other) < away(one) ? one : other, first})
    o[o.record->cornerCount++] = newCorner(p);
  o.store();
  return obsVertexCommit();
}

// ---------------------------------------------------------------- commands

int doAdd(Outline& o) {
  if (isNew(o.entry)) return kNoCornerInNew;
  if (dragging == Dragging::Segment) return kNoCornerInSegment;
  if (isCircle(*o.record)) return kNoCornerInCircle;
  if (dragging == Dragging::Arc || o.isCentre(o.held)) return kNoCornerInArc;
  if (o.held == o.last() && o.isClosed()) o.held = 0;
  if (o.duplicate(o.held)) ++o.held, cornerWasInserted = true;
  return 0;
}

int doExchange(Outline& o) {
  if (o.count() < 2 || dragging != Dragging::Corner || o.holdsCurve()) return kCannotExchange;
  o.reverse();
  o.held = o.last() - o.held;
  o.held = o.held < o.last() ? o.held + 1 : o.isClosed() ? 1 : o.held;
  return 0;
}

int segModeToggle(Outline& o) {
  if (isNew(o.entry) || isCircle(*o.record)) return 0;
  if (std::exchange(cornerWasInserted, false) || o.isCentre(o.held))
    ObsCrnDelete(o.record.get(), o.held--);
  dragging = Dragging::Segment;
  return 0;
}

int beginArc(Outline& o) {
  if (dragging == Dragging::Segment && o.held < o.last() && o.duplicate(o.held)) ++o.held;
  if (!o.holdsCurve()) dragging = Dragging::Arc;
  return 0;
}

int removeCorner(Outline& o) {
  const bool closed = o.isClosed();
  if (closed && o.held == o.last()) o.held = 0;
  if (o.isCentre(o.held + 1)) ObsCrnDelete(o.record.get(), o.held + 1);  // an arc goes with its end
  if (o.isCentre(o.held - 1)) ObsCrnDelete(o.record.get(), --o.held);
  ObsCrnDelete(o.record.get(), o.held);
  if (closed) o[o.last()] = o[0];
  o.held = o.held > 0 ? o.held - 1 : closed ? o.last() : 0;
  cornerWasInserted = false;
  return 0;
}

int deleteCorner() {
  hideEdit();
  discardSteps();
  const Outline o;
  if (dragging != Dragging::Corner || isCircle(*o.record))
    return reshape([](Outline&) { return kCannotDelete; });
  if (o.count() - 1 >= (o.isClosed() ? 4 : 3)) return reshape(removeCorner);
  isNew(o.entry) ? cancelToolEdit() : deleteAllHeld();
  return uaEnd();
}

int editProperties() {
  hideEdit();
  discardSteps();
  {
    const PictureHold hold;
    EditLevel step;
    const bool accepted = UeObs();
    if (accepted) step.keep();
    UStatusText(LangStr(accepted ? kChanged : kCancelled));
  }
  return mouseMove();
}

int begin() {
  if (Mode.choice == ObsAddChoice) return 1;
  for (const int command : kCommands) UMenuSetState(command, kMenuEnabled);
  Mode.choice = ObsAddChoice;
  dragging = Dragging::Corner;
  cornerWasInserted = false;
  UStatusPrompt(kPrompt);
  return reshape([](Outline& o) { return o.entry.flags & kAltSegmentGrabbed ? doAdd(o) : 0; });
}

int showMenu() {
  using namespace cmd;
  const int angles = prefs.anyAngleRouting ? kFixedAngles : kAnyAngle;
  if (Ui->tool == kBlockTool) return showToolMenu({kFinish, kDelete, angles});
  return showToolMenu({kProperties, kNewItem, kDelete, kSeparator, kFinish, kEditSegment, kArc,
                       kExchangeEnds, angles});
}

}  // namespace

int ObsAddChoice(int command) {
  if (PictureHold::isHeld()) return command == IDM_MOUSE_MOVE;
  if (AltGetDepth() == 0) return Mode.choice = nullptr, 0;  // another window has ended the edit
  switch (command) {
    case IDM_DRAG_INIT:
      return begin();
    case IDM_MOUSE_MOVE:
      return mouseMove();
    case IDM_END_DRAG:
      return obsAddBox();
    case IDM_SELECT:
    case cmd::kFollowPointer:
      return uaSelect();
    case IDM_EXTEND:
      return 1;
    case IDM_LET_GO:
      return hideEdit(), discardSteps(), obsVertexCommit();
    case IDM_EXPOSE:
      if (Outline().count() > 0) showEditAs(kDrawGhost);
      return 1;
    case IDM_RELEASE:
      return hideEdit(), 1;
    case IDM_DEFAULT:
    case cmd::kProperties:
      return Ui->tool == kBlockTool ? UaVertex() : editProperties();
    case IDM_CONTEXT_MENU:
      return showMenu();
    case cmd::kArc:
      return reshape(beginArc);
    case cmd::kEditSegment:
      return reshape(segModeToggle);
    case cmd::kFinish:
      return UaVertex();
    case cmd::kExchangeEnds:
      return reshape(doExchange);
    case cmd::kAnyAngle:
    case cmd::kFixedAngles:
      return setAnyAngle(command);
    case cmd::kNewItem:
      return reshape(doAdd);
    case cmd::kDelete:
      return deleteCorner();
    default:
      return 0;
  }
}

void tools::makeRectangle(DbObs& outline, const Extents& box) {
  const auto [left, bottom, right, top] = box;
  const DbCrn corners[] = {newCorner({left, bottom}), newCorner({left, top}),
                           newCorner({right, top}), newCorner({right, bottom}),
                           newCorner({left, bottom})};
  outline.cornerCount = int16_t(std::ranges::copy(corners, outline.corner).out - outline.corner);
}

void tools::beginOutline(DbObs& outline, int component, const Point* start) {
  outline.cornerCount = start ? 2 : 0;
  if (start) moveTo(outline.corner[0], toFrame(*start, component));
  outline.corner[1] = outline.corner[0];
  openEdit();
  putInEdit(kKindObstacle, boardHeader().obstacleCount + 1, &outline,
            int{kAltCreated} | kAltPicked);
  AltLoadPtr(1)->view.key2 = start ? 1 : 0;
  AltLoadPtr(1)->view.turn = int16_t(component);
  Ui->dragInitialised = true;
  ObsAddChoice(IDM_DRAG_INIT);
}
