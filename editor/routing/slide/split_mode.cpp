// The split mode: the held segment follows the pointer in the 90-degree or 135-degree style, until
// a click stores it. It can also be given another layer or width.
#include <cstring>
#include <memory>

#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/base/still_hand.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/router.h"
#include "editor/routing/end_vias.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/routing/slide/drag.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"

namespace {

using namespace texts::split_mode;

/// The goal's corner pair stays that of `stored` for as long as the mode runs.
struct SplitMode {
  DbConn stored;  ///< as the board had it when the drag began
  Extents window;
  std::optional<SegmentDrag> drag;
  Point grip;
  std::optional<Point> pickedAt;  ///< until the segment has left its place
  std::optional<Point> triedAt;   ///< the pointer of the last step
  int savedWidth = 0;             ///< what a refused width goes back to
  bool slideOnly = false;
  bool isShown = false;
  bool selectPending = false;  ///< a click waits to see whether it is half of a double one
  bool justInstalled = true;   ///< and so may the click that began the mode
  bool warpPending = false;    ///< the pointer is to go back to the grip
};
std::unique_ptr<SplitMode> mode;

int splitChoice(int command);

int hairOfHeld() {
  constexpr double kInches = 0.0003;
  constexpr int kPartOfWidth = 20;
  const int width = heldConn().corner[MzGoal.crn1Index].width;
  return std::clamp(width / kPartOfWidth, 1, std::max(lengthOfInches(kInches), 1));
}

SlideRules rulesInForce() {
  const dbView& header = boardHeader();
  return {.ninety = routeStyle() == RouteStyle::Orthogonal,
          .snapToGrid = prefs.snapToGridRouting != 0,
          .step = std::max<int>(Ui->gridX, 1),
          .datum = {header.datumX, header.datumY},
          .unit = std::max<int>(header.resolution, 1),
          .hair = hairOfHeld()};
}

HeldRoute storedRoute() {
  HeldRoute held{.route = {}, .segment = MzGoal.crn1Index};
  ConnGet(MzGoal.connIndex, &held.route);
  return held;
}

// -------------------------------------------------------------------------------------- showing

int firstHidden() { return std::max(MzGoal.crn1Index - 1, 0); }
int lastHidden() { return std::min(MzGoal.crn2Index + 1, lastCorner(mode->stored)); }

/// The band stands for the hidden segments, and for whatever else differs from the board.
void showShape() {
  const DbConn &shape = mode->drag->shape().route, &stored = mode->stored;
  int first = 0, last = lastCorner(shape);
  while (first < firstHidden() && first + 1 < last &&
         isAlike(shape.corner[first + 1], stored.corner[first + 1]))
    ++first;
  for (int i = lastCorner(stored); i > lastHidden() && first + 1 < last &&
                                   isAlike(shape.corner[last - 1], stored.corner[i - 1]);
       --i)
    --last;
  showBand(shape, first, last);
}

void splitStatus() { showRouteStatus(mode->drag->shape().route); }

void takeSplitSnapStep() {
  const DbCrn* const corner = mode->stored.corner + MzGoal.crn1Index;
  takeSnapStep(corner[0].via || corner[1].via);
  if (!prefs.snapToGridRouting) Ui->gridX = Ui->gridY = std::max<int>(boardHeader().resolution, 1);
}

void show() {
  showHeldWithout(firstHidden(), lastHidden());
  showShape();
  mode->isShown = true;
}

void hide() {
  hideBand();
  if (std::exchange(mode->isShown, false) && MzGoal.connIndex <= boardHeader().connectionCount)
    DrawConnPart(&heldConn(), 0, 0, lastCorner(heldConn()), 0);
}

// --------------------------------------------------------------------------- beginning and end

void endMode() {
  mode.reset();
  dropHeld();
}

/// Ends the mode, but the connection stays held for whoever comes next.
void splitLetGo() {
  const Meanwhile<int> connection(MzGoal.connIndex, MzGoal.connIndex);
  const Meanwhile<int> entry(MzGoal.objIndex, MzGoal.objIndex);
  endMode();
}

void beginDrag() {
  HeldRoute held = storedRoute();
  mode->stored = held.route;
  mode->window = UrState.innerBox;
  mode->triedAt.reset();
  takeSplitSnapStep();
  simplify(held);
  mode->drag.emplace(held, mode->grip, rulesInForce(), UrState.routeWindowMap);
}

/// Catches up with what has happened since the last command. False when that has ended the mode.
bool resume() {
  if (!readyForStep() || !isAlike(heldConn(), mode->stored)) {
    endMode();
    return false;
  }
  PrepNet(heldConn().net);
  if (std::memcmp(&mode->window, &UrState.innerBox, sizeof(Extents)) != 0) {
    beginDrag();
    mode->isShown = false;
  }
  if (!mode->isShown) show();
  return true;
}

void refuse() {
  UStatusSetPrefix("");
  UStatusBeep(LangStr(kSegmentRefused));
}

/// Stores the shape as one step to undo, and ends the mode. When it is refused the mode goes on.
bool splitAcceptConn(HeldRoute shape) {
  changeHeldRoute(shape, [](DbConn& route) { clearEndVias(route, mode->stored); });
  simplify(shape);
  const int storedSegment = MzGoal.crn1Index;
  holdSegmentAt(shape.segment);
  if (!isAlike(shape.route, mode->stored) && !storeHeld(shape.route, true)) {
    holdSegmentAt(storedSegment);
    if (resume()) showShape();
    refuse();
    return false;
  }
  const int connection = MzGoal.connIndex, segment = MzGoal.crn1Index;
  endMode();
  SendProbe(kKindConnection, connection, segment, 1);
  return true;
}

void accept() {
  mode->selectPending = false;
  if (resume()) splitAcceptConn(mode->drag->shape());
}

void goOnByHand() {
  splitLetGo();
  ManualInit();
}

// ------------------------------------------------------------------------------------ commands

void followPointer() {
  if (std::exchange(mode->warpPending, false)) {
    CursorToBoardPoint(mode->grip.x, mode->grip.y);
    return;
  }
  const Point pointer = isStill(mode->pickedAt) ? mode->grip : snappedPoint();
  const bool isInArea = isInRoutingArea(pointer);
  USetCursor(isInArea ? kCursorCommand : kCursorCross);
  if (isInArea && mode->triedAt != pointer) {
    const bool isBack = pointer == mode->grip;  // nothing slides then, not even onto the grid
    if (isBack) beginDrag();
    mode->triedAt = pointer;
    if (isBack || mode->drag->splitFindPath({.pointer = pointer,
                                             .rules = rulesInForce(),
                                             .width = MzGoal.routeWidth,
                                             .slideOnly = mode->slideOnly,
                                             .isAllowed = wouldBeAccepted})) {
      showShape();
      splitStatus();
    }
  }
  UiUpdateStatus();
}

void exchangeEnds() {
  const bool slideOnly = mode->slideOnly;
  splitLetGo();
  reverseHeld();
  holdSegmentAt(lastCorner(heldConn()) - MzGoal.crn2Index);
  SplitInit(0);
  if (mode) mode->slideOnly = slideOnly;
}

/// On a diagonal it is the segment before that slides, from its other end, if that is routed.
void slideFromNowOn() {
  mode->slideOnly = true;
  mode->triedAt.reset();
  const DbCrn* const corner = mode->stored.corner + MzGoal.crn1Index;
  const Point way = wayBetween(placeOf(corner[0]), placeOf(corner[1]));
  const bool isSquare = std::min(std::abs(way.x), std::abs(way.y)) <= hairOfHeld();
  if (MzGoal.crn1Index == 0 || isSquare || corner[-1].layer == 0) return;
  holdSegmentAt(MzGoal.crn1Index - 1);
  exchangeEnds();
}

/// Unlike a step of the drag it must keep the rules even for the shoving tool.
bool fitsAsItIs(const DbConn& route) {
  const bool fits = wouldKeepRules([&] { putHeld(route); }) || prefs.allowDrcErrors;
  return holdsConnection() && fits;
}

/// Stores the shape with the route width, or where that does not fit with the width that it has.
void splitSetWidth() {
  HeldRoute widened = mode->drag->shape();
  widened.route.corner[widened.segment].width = MzGoal.routeWidth;
  if (fitsAsItIs(widened.route)) {
    if (!splitAcceptConn(widened) && mode) MzGoal.routeWidth = mode->savedWidth;
    return;
  }
  if (!holdsConnection()) return endMode();
  MzGoal.routeWidth = mode->savedWidth;
  splitAcceptConn(mode->drag->shape());
  UStatusBeep(messageText(texts::width_edits::kNewWidth, BaseToStr(MzGoal.routeWidth)).c_str());
}

void changeWidth(int command) {
  bool isGiven = false;
  if (command == cmd::kChangeWidth)
    isGiven = routeWidthDialog();
  else
    UrWidthStep(widthStepOf(command));
  if (mode && (isGiven || MzGoal.routeWidth != mode->savedWidth) && resume()) splitSetWidth();
}

/// The stored segment goes to that layer, with the vias that it needs there.
void swapSeg(int layer) {
  const Meanwhile<bool> laid(MzGoal.isLaid, true);
  HeldRoute held = storedRoute();
  held.route.corner[held.segment].layer = uint8_t(layer);
  held.route.corner[held.segment].width = MzGoal.routeWidth;
  const int k = held.segment;
  if (whyNotRoutedOn(layer, held.route.net) || isArcPiece(held.route, k) ||
      !reachesItsPads(held.route, k, k + 1) || !ViaAssignConn(&held.route, k, k + 1))
    return refuse();
  const bool isInMap = liesInRoutingArea(held.route, k, k + 1);
  changeHeldRoute(held, [](DbConn& route) {
    connReduce(&route);
    clearEndVias(route, mode->stored);
    ConnFixWidth(&route, 1);
  });
  if (!(isInMap ? wouldBeAccepted(held.route) : fitsAsItIs(held.route))) return refuse();
  if (!splitAcceptConn(held)) return;
  WinSetLayer(layer);
  UiUpdateStatus();
}

void showPopup() {
  showRoutePopup({cmd::kFinish,
                  cmd::kUnrouteSegment,
                  cmd::kUnrouteTrack,
                  cmd::kUnrouteNet,
                  0,
                  cmd::kExchangeEnds,
                  cmd::kEditSegment,
                  cmd::kChangeWidth,
                  cmd::kAddVia,
                  cmd::kAddFreeVia,
                  cmd::kAddTestPoint,
                  0,
                  cmd::kLock,
                  cmd::kUnlock,
                  cmd::kBend,
                  0,
                  cmd::kMinimiseConnections,
                  cmd::kSnapToGrid,
                  0,
                  cmd::kAngles135,
                  cmd::kAngles90,
                  cmd::kAnyAngle,
                  cmd::kCurves});
}

/// Those that hand the connection to another mode, or to the window.
std::optional<int> leavingCommand(int command) {
  switch (command) {
    case IDM_LET_GO:
      return endMode(), 1;
    case cmd::kUndo: {
      const int answer = undoInMode();
      return endMode(), answer;
    }
    case cmd::kCurves:
      return endMode(), 0;
    case cmd::kUnrouteSegment:
    case cmd::kNewItem:
    case cmd::kDelete:
      return goOnByHand(), 1;
    case cmd::kAddVia:
    case cmd::kAddFreeVia:
    case cmd::kAddTestPoint:
    case cmd::kLock:
    case cmd::kUnlock:
      return splitLetGo(), 0;
    case cmd::kAnyAngle:
      styleCommand(command);
      splitLetGo();
      return MoveInit(1), 1;
    default:
      return std::nullopt;
  }
}

int editingCommand(int command) {
  switch (command) {
    case IDM_POINTER_LEFT:
      mode->pickedAt = pickPoint(), mode->warpPending = false;
      [[fallthrough]];
    case IDM_MOUSE_MOVE:
      if (resume()) followPointer();
      return 1;
    case IDM_START_DRAG:
    case IDM_MOUSE_DRAG:
      return refuseDragBox();
    case IDM_SELECT:
      if (std::exchange(mode->selectPending, true)) return accept(), 1;
      return UPostCommand(IDM_MOUSE_MOVE), 1;
    case IDM_END_DRAG:
    case IDM_EXTEND:
      return accept(), 1;
    case cmd::kFinish: {
      const Meanwhile<int> strict(prefs.allowDrcErrors, 0);
      return accept(), 1;
    }
    case IDM_RELEASE:
      return hide(), 1;
    case IDM_EXPOSE:
      mode->isShown = false;
      return resume(), 1;
    case IDM_CONTEXT_MENU:
      return showPopup(), 1;
    case cmd::kEditSegment:
      if (resume()) slideFromNowOn();
      return 1;
    case cmd::kExchangeEnds:
      if (resume()) exchangeEnds();
      return 1;
    case cmd::kChangeWidth:
    case cmd::kWider:
    case cmd::kNarrower:
      if (resume()) changeWidth(command);
      return 1;
    case cmd::kSnapToGrid:
    case cmd::kAngles135:
    case cmd::kAngles90:
      styleCommand(command);
      takeSplitSnapStep();
      mode->triedAt.reset();
      return 1;
    default:
      const int layer = layerOfCommand(command);
      if (layer != 0 && resume()) swapSeg(layer);
      return layer != 0;
  }
}

int splitChoice(int command) {
  if (!mode || !holdsConnection()) return endMode(), 0;
  if (command == IDM_DEFAULT) {
    if (mode->justInstalled || mode->selectPending) goOnByHand();
    return 1;
  }
  mode->justInstalled = false;
  if (mode->selectPending && command != IDM_SELECT) {
    accept();
    if (!mode || command == IDM_MOUSE_MOVE) return 0;
  }
  const std::optional<int> answer = leavingCommand(command);
  return answer ? *answer : editingCommand(command);
}

}  // namespace

void SplitInit(int warp) {
  mode.reset();
  if (!readyForStep()) return;
  holdSegmentAt(std::clamp(MzGoal.crn1Index, 0, lastCorner(heldConn()) - 1));
  const DbCrn held = heldConn().corner[MzGoal.crn1Index];
  if (held.layer == 0) return ManualInit();
  if (MzGoal.routeWidth <= 0) MzGoal.routeWidth = held.width;
  PrepNet(heldConn().net);

  mode = std::make_unique<SplitMode>();
  mode->pickedAt = mode->grip = snappedPoint();
  mode->savedWidth = MzGoal.routeWidth;
  mode->warpPending = warp != 0;
  beginDrag();
  Mode = {.choice = splitChoice};
  Ui->followsPointer = false;
  show();
  splitStatus();
}
