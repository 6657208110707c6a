// Manual routing: a path follows the pointer from the held corner, a click lays it, and routing
// goes on from its end until nothing of the connection is left unrouted.
#include <optional>

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/base/still_hand.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/picking.h"
#include "editor/router/router.h"
#include "editor/routing/manual/steps.h"
#include "editor/routing/routing.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

using namespace texts::manual_mode;

// What the mode remembers between commands. ManualInit resets it, except for the reconnections
// still owed to the same net.
struct ManualRoute {
  CornerRules rules;
  // Kept apart from the held connection, because finishRoute needs it after letting go.
  int net = 0;
  int routeLev = 0;  ///< the layer that is tried first
  // The picked via itself is being moved; one stored step ends the mode then.
  bool viaStart = false;
  int reconnectionsOwed = 0;        ///< by steps that have led the route elsewhere,
  bool lastStepOwes = false;        ///< and whether the one that Undo takes back is among them
  bool hasPath = false;             ///< `path` is the last one that kept the rules
  bool isShown = false;             ///< false between a release and the next step
  std::optional<Point> undoCorner;  ///< where the last step began
  std::optional<Point> popupPoint;  ///< where the pointer was when the popup opened
  std::optional<Point> pickedAt;    ///< of track or via, until a path is to be laid in its place
};
ManualRoute manual;
// The search writes to `attempt`, so a refused search leaves the last good `path` whole.
Path path, attempt;
DbConn prevCopy;  ///< the held connection as `path` found it

int manualChoice(int command);

void finishRoute() {
  dropHeld();
  // The count is cleared before the net is reconnected, so a second call finds nothing owed.
  if (std::exchange(manual.reconnectionsOwed, 0) > 0) reconnectNet(manual.net);
}

void showHeld() {
  const int i = MzGoal.crn1Index;
  // The segment before the corner is redrawn as well if the corner is an arc, or a moving via with
  // track on its far side. Layer 0 means unrouted.
  const bool reachesBack =
      isArc(heldConn().corner[i]) || (manual.viaStart && heldConn().corner[i].layer);
  showHeldWithout(i - reachesBack, i + 1);
  manual.hasPath ? showPath(path) : showBand(heldConn(), i - reachesBack, i + 1);
  manual.isShown = true;
}

/// Not when the connection has changed, nor when the map has moved away from under it.
bool isPathStillGood() {
  return manual.hasPath && isAlike(heldConn(), prevCopy) &&
         liesInRoutingArea(path.connection, path.first, path.last);
}

/// Also after anything that may have changed the board.
bool routeInit(bool keepsPath = false) {
  if (!readyForStep()) return finishRoute(), false;
  // The connection may have become shorter. A segment is named by its first corner, so the last
  // corner itself is out of range.
  holdSegmentAt(std::clamp(MzGoal.crn1Index, 0, lastCorner(heldConn()) - 1));
  manual.viaStart =
      manual.viaStart && MzGoal.crn1Index > 0 && heldConn().corner[MzGoal.crn1Index].via;
  manual.net = heldConn().net;
  // A repaint keeps the layer being tried; any other start takes the one on display, so callers
  // set that first.
  if (!keepsPath) manual.routeLev = Ui->layer;
  manual.hasPath = keepsPath && isPathStillGood();
  PrepNet(manual.net);
  takeSnapStep(manual.viaStart);
  showHeld();
  showRouteStatus();
  Mode = {manualChoice, nullptr};
  return true;
}

/// False when no path leads there; the last one that did stays.
bool follow(bool isFinal = false) {
  // From here on a click lays a path, even at the place of the pick.
  manual.pickedAt.reset();
  if (!readyForStep()) return finishRoute(), false;
  // Checked again at each step, since a path found for an older version of the connection must not
  // be laid over the present one.
  manual.hasPath = isPathStillGood();
  if (!manual.isShown) showHeld();
  // A final path leads to the far end of the segment, so the pointer's place does not matter.
  const bool isInArea = isFinal || isInRoutingArea(snappedPoint());
  USetCursor(isInArea ? kCursorCommand : kCursorCross);
  if (!isInArea) return false;
  PrepNet(manual.net);
  const PathWish wish{snappedPoint(), manual.routeLev, isFinal, manual.viaStart};
  const PathResult result = routeFindPath(wish, manual.rules, attempt);
  // Leaves hasPath and the display alone, so a click can still lay the last good path.
  if (result == PathResult::Refused) return UiUpdateStatus(), false;
  // A result that is neither Found nor Refused drops the old path, yet follow returns true; accept
  // then reports kNoPathYet instead of kNoWay.
  manual.hasPath = result == PathResult::Found;
  if (manual.hasPath) {
    path = attempt;
    // isPathStillGood compares with this copy at the next step.
    ConnCpy(&prevCopy, &heldConn());
    if (Ui->layer != path.layer) WinSetLayer(path.layer);
    showPath(path);
  } else {
    showBand(heldConn(), MzGoal.crn1Index, MzGoal.crn2Index);
  }
  showRouteStatus(manual.hasPath ? path.connection : heldConn());
  return true;
}

/// `aim`: where the path should have led.
void complain(int message, Point aim = snappedPoint()) {
  if (message == kNoWay && !isInRoutingArea(aim)) message = kOutsideBox;
  UStatusSetPrefix("");
  UStatusBeep(LangStr(message));
}

/// With the unrouted segment that is nearest to the place, if the connection still has one.
void getNextCorner(Point place) {
  // The width chosen for this route outlives the pick of another segment.
  const int width = MzGoal.routeWidth;
  if (!readyForStep() || !pickUnroutedSeg(place.x, place.y, manual.net)) return finishRoute();
  MzGoal.routeWidth = width;
  const int onward = lastCorner(heldConn()) > 1 ? heldConn().corner[1].layer : 0;
  // At the connection's first corner, display moves to the layer of the track after the next
  // corner. This has to precede routeInit, which takes routeLev from the display.
  if (MzGoal.crn1Index == 0 && onward != 0 && onward != Ui->layer) WinSetLayer(onward);
  routeInit();
}

// Follows the pointer once more, lays the path and goes on from its end. An ordinary click may lay
// an older path when the newest search was refused; a final one needs a path found just now.
void accept(bool isFinal) {
  const bool isFound = follow(isFinal);
  // follow may have ended the route, and the lines below read the held connection.
  if (!holdsConnection()) return;
  const Point aim = isFinal ? placeOf(heldConn().corner[MzGoal.crn2Index]) : snappedPoint();
  if (!manual.hasPath || (isFinal && !isFound)) return complain(isFound ? kNoPathYet : kNoWay, aim);
  const StepResult step = acceptConn(path, isFound && !manual.viaStart);
  // The board has not taken the path, so the mode starts again from the held corner.
  if (!step.isStored) {
    if (routeInit()) complain(kNoWay);
    return;
  }
  // Noted apart from the total, so that Undo can take back just this step's share.
  manual.lastStepOwes = step.needsReconnection;
  manual.reconnectionsOwed += step.needsReconnection;
  manual.undoCorner = placeOf(path.connection.corner[path.first]);
  if (holdsConnection()) SendProbe(kKindConnection, MzGoal.connIndex, path.last, 1);
  if (std::exchange(manual.viaStart, false)) return finishRoute();
  getNextCorner(placeOf(path.connection.corner[path.last]));
}

// Takes the route back to the corner that backUpCorner names; a negative one leaves all as it is.
// The former corner is noted, so Undo returns there.
void backUp() {
  if (!readyForStep()) return finishRoute();
  const Point before = placeOf(heldConn().corner[MzGoal.crn1Index]);
  const int corner = backUpCorner();
  if (corner < 0) return;
  manual.undoCorner = before;
  manual.lastStepOwes = false;
  holdSegmentAt(corner);
  if (routeInit()) follow();
}

/// The editor's Undo, after which the same connection is still being routed.
void undoStep() {
  // Undo stops at the moment the connection was picked, so it does not reach into earlier work.
  if (!hasEditedHeld()) return UBeep();
  // Read before dropHeld, after which nothing is held. The note serves once; a further Undo starts
  // from the corner held then.
  const Point corner =
      std::exchange(manual.undoCorner, {}).value_or(placeOf(heldConn().corner[MzGoal.crn1Index]));
  manual.reconnectionsOwed -= std::exchange(manual.lastStepOwes, false);
  const FollowedId held(kKindConnection, MzGoal.connIndex);
  dropHeld();
  UiGraphUndo();
  UrObjInvalidate();
  MzGoal.connIndex = held;
  if (!readyForStep()) return finishRoute();
  const auto segments = segmentsOf(heldConn());
  // The index of a segment is that of its first corner, so the result can be held directly.
  const auto begun = std::ranges::find(segments, corner, placeOf);
  // No segment begins there any more, so the nearest unrouted one is taken.
  if (begun == segments.end()) return getNextCorner(corner);
  holdSegmentAt(int(begun - segments.begin()));
  routeInit();
}

/// `duplicate`: the track so far is locked, and a second connection goes on from its end.
void reconnect(bool duplicate) {
  if (!readyForStep()) return finishRoute();
  // Noted before UrRecon changes the connection; the next segment is sought from here.
  const Point loose = placeOf(heldConn().corner[MzGoal.crn1Index]);
  {
    // Unless committed, the edit is discarded at the closing brace. The block ends before
    // getNextCorner, so no edit is open when the next segment is picked.
    EditLevel level;
    const int held = MzGoal.connIndex;
    const bool isReconnected = UrRecon(MzGoal, duplicate, 1) != kReconnectionRefused;
    MzGoal.connIndex = held;  // doubling lets go of it, and lays no copper that could need room
    if (isReconnected && (duplicate || installEdit())) {
      commitHandEdit(level);
      manual.undoCorner = loose;
      manual.lastStepOwes = false;
    }
  }
  getNextCorner(loose);
}

// A change of layer may need a new via at the held corner. There is nothing to ask at the first
// corner, at an existing via or on the grid. With a via grid of 25, a corner at (100,60) asks,
// since 60 leaves 10.
bool mayPlaceVia() {
  const DbCrn& corner = heldConn().corner[MzGoal.crn1Index];
  const int grid = boardHeader().viaGrid;
  if (grid <= 0 || MzGoal.crn1Index == 0 || corner.via || Ui->tool != kRouteTool ||
      (corner.x % grid == 0 && corner.y % grid == 0))
    return true;
  if (!UAskOkCancel(LangStr(kOffViaGrid))) return false;
  // Consent turns the via grid off for the board, so later vias raise no question.
  changeHeader([](dbView& header) { header.viaGrid = 0; });
  return true;
}

// The display changes before the question about the via. If the person declines, only the display
// has changed and the route keeps its layer.
void setRouteLayer(int layer) {
  if (const int reason = whyNotRoutedOn(layer, manual.net)) return UStatusBeep(LangStr(reason));
  WinSetLayer(layer);
  if (!mayPlaceVia()) return;
  if (!readyForStep()) return finishRoute();
  manual.routeLev = layer;
  // The new layer may call for another width. Without a path there the old width returns, while
  // routeLev stays on the new layer.
  const int before = MzGoal.routeWidth;
  if (manual.net > 0)
    MzGoal.routeWidth = widthOnLayer(manual.net, layer, NetGetPtr(manual.net)->connWidth);
  if (follow()) return;
  MzGoal.routeWidth = before;
  complain(kNoWay);
}

void showPopup() {
  const bool hasCorners = routeStyle() != RouteStyle::Curves;
  const bool isOnArc = isArc(heldConn().corner[MzGoal.crn1Index]);
  // The first mouse move after the popup puts the cursor back here, so choosing an entry does not
  // drag the path away.
  manual.popupPoint = pickPoint();
  showRoutePopup({cmd::kFinish,
                  cmd::kUnrouteSegment,
                  cmd::kUnrouteTrack,
                  cmd::kUnrouteNet,
                  hasCorners ? cmd::kBranchHere : -1,
                  0,
                  hasCorners ? cmd::kEditSegment : -1,
                  isOnArc ? -1 : cmd::kExchangeEnds,
                  cmd::kChangeWidth,
                  cmd::kAddVia,
                  cmd::kAddFreeVia,
                  cmd::kAddTestPoint,
                  cmd::kLock,
                  cmd::kUnlock,
                  cmd::kBend,
                  0,
                  cmd::kChangeVia,
                  cmd::kSnapToGrid,
                  0,
                  cmd::kAngles135,
                  cmd::kAngles90,
                  cmd::kAnyAngle,
                  cmd::kCurves});
}

// Returns 1 for a command that the mode has dealt with and 0 to pass it on. Many steps can end the
// route, so code after them must check holdsConnection before it reads heldConn.
int manualChoice(int command) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      if (const auto back = std::exchange(manual.popupPoint, {}))
        CursorToBoardPoint(back->x, back->y);
      else if (!isStill(manual.pickedAt))
        follow();
      return 1;
    case IDM_POINTER_LEFT:
      // The pointer counts as lying on the held corner, so the path shrinks to nothing there.
      Ui->mouseX = Ui->snappedX = heldConn().corner[MzGoal.crn1Index].x;
      Ui->mouseY = Ui->snappedY = heldConn().corner[MzGoal.crn1Index].y;
      return follow(), holdsConnection() && heldConn().corner[MzGoal.crn1Index].layer != 0;
    case IDM_START_DRAG:
    case IDM_MOUSE_DRAG:
      return refuseDragBox();
    case IDM_DEFAULT:
      // Confirming without having moved off picked track lets go of it instead of laying a path.
      if (isStill(manual.pickedAt) && !manual.viaStart) return finishRoute(), 1;
      manual.viaStart ? void(UiRouteCommand(cmd::kChangeVia)) : accept(false);
      return 1;
    case cmd::kFinish: {
      // Errors are not allowed while the route is finished; the setting returns at the end of the
      // block.
      const Meanwhile<int> strictly(prefs.allowDrcErrors, 0);
      manual.popupPoint.reset();
      // A moving via is laid at the pointer, not at the end of the segment.
      accept(!manual.viaStart);
      return 1;
    }
    case IDM_LET_GO:
      finishRoute();
      return 1;
    case IDM_SYNC:
      // Owed reconnections are settled now, at the price of ending the mode.
      if (manual.reconnectionsOwed > 0) finishRoute();
      return 1;
    case IDM_RELEASE:
      hideBand();
      // Only the display goes. The path stays, and the next follow draws it again.
      manual.isShown = false;
      return 1;
    case IDM_EXPOSE:
      routeInit(true);
      return 1;
    case IDM_CONTEXT_MENU:
      showPopup();
      return 1;
    case cmd::kUnrouteSegment:
    case cmd::kDelete:
      backUp();
      return 1;
    case cmd::kEditSegment:
      hideBand();
      SplitInit(1);
      return 1;
    case cmd::kUndo:
      undoStep();
      return 1;
    case cmd::kChangeWidth:
      routeWidthDialog();
      // The path was found for the old width and has to be sought anew.
      follow();
      return 1;
    case cmd::kWider:
    case cmd::kNarrower:
      if (UrWidthStep(widthStepOf(command))) follow();
      return 1;
    case cmd::kReconnectFromHere:
      reconnect(false);
      return 1;
    case cmd::kNewItem:
    case cmd::kBranchHere:
      if (routeStyle() != RouteStyle::Curves) reconnect(true);
      return 1;
    case cmd::kMinimiseConnections:
      return 1;
    default:
      // Tested before layers and styles. Like IDM_DEFAULT, a click on the spot of the pick lets
      // go, but here a via does so too.
      if (isRoutingClick(command))
        return isStill(manual.pickedAt) ? finishRoute() : accept(false), 1;
      if (const int layer = layerOfCommand(command)) return setRouteLayer(layer), 1;
      if (!styleCommand(command)) return 0;
      takeSnapStep(manual.viaStart);
      return 1;
  }
}

/// Routing leaves a via by its unrouted side.
void reverseToVia() {
  const DbCrn* const corner = heldConn().corner + MzGoal.crn1Index;
  // `corner[-1]` exists because startsAtVia refuses corner 0.
  if (corner->layer == 0 || corner[-1].layer != 0) return;
  // The number the via has once the corners run the other way: with corners 0 to 5, corner 2
  // becomes 3.
  holdSegmentAt(lastCorner(heldConn()) - MzGoal.crn1Index);
  reverseHeld();
}

}  // namespace

bool startsAtVia() {
  const DbCrn& corner = heldConn().corner[MzGoal.crn1Index];
  // Corner 0 is ruled out first, since the next test reads the corners on both sides.
  if (!MzGoal.pickFlag || !corner.via || (corner.flags & kCornerLocked) || MzGoal.crn1Index == 0)
    return false;
  if (isArc((&corner)[-1]) || isArc((&corner)[1])) return false;
  // At least one grid step, so a small via can still be picked.
  const int reach = std::max<int>(ThruGetLevPtr(1, 1)->left, userGrid());
  return DistPointPoint(corner.x, corner.y, pickPoint().x, pickPoint().y) <= reach;
}

void ManualInit() {
  // Starting again on the same net, as after another mode, must not forget what earlier steps owe.
  const int owed = manual.net == heldConn().net ? manual.reconnectionsOwed : 0;
  manual = {};
  manual.reconnectionsOwed = owed;
  manual.rules = CornerRules(prefs.routingGesture, userGrid());
  manual.viaStart = startsAtVia();
  if (manual.viaStart) reverseToVia();
  // Taken after the reversal and before routeInit, which may clear viaStart or hold another
  // corner.
  const bool isLaid = manual.viaStart || heldConn().corner[MzGoal.crn1Index].layer != 0;
  if (!routeInit()) return;
  follow();
  // Set after follow, which clears it. A click without movement on existing track then means
  // letting go.
  if (isLaid) manual.pickedAt = pickPoint();
}
