// The routing tools: they pick the segment under the pointer and start the mode or the command
// that is asked for. A running mode has had the command before them.
#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/picking.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/running_sweep.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::route_tool;

// Zero when the last call of toggleProbe() left no connection probed.
int probedConnection = 0;

// The tools serve the design window as well, and this is what tells the two apart.
bool hasMap() { return Ui->kind == kRouteWindow; }
bool steers() { return hasMap() && Ui->tool != kRouteTool && Ui->tool != kManualShoveTool; }
/// Another tool's mode, which a click has fallen through to: a component is being moved, say.
bool isOtherModeRunning() { return Mode.choice && !holdsConnection() && !isSweepRunning(); }
bool hasArea() { return Ui->dragBoxShown; }

// The mode stays in place and only takes its drawing off the board; endRouteEdit() is what ends
// it.
void releaseRouteEdit() {
  if (Mode.choice) Mode.choice(IDM_RELEASE);
}

// -------------------------------------------------------------------------------------- picking

void warnOfShort() {
  // The held route is put unchanged into a level that is never kept, just to give CheckAlt()
  // something to look at. A short brings a message but does not stop the work.
  if (prefs.allowDrcErrors) return;
  const EditLevel trial;
  putHeld(heldConn());
  if (!CheckAlt(trialCheck(true), 1)) UStatusBeep(LangStr(kIsShorted));
}

/// The layer and the width to go on with are those of the track that leads to the held corner.
void takeLayerAndWidth() {
  // Where track ends at corner 3 and a gap follows, corner 3 has layer 0, so layer and width come
  // from corner 2. With a gap on both sides the width comes from adjustWidth().
  const DbCrn* corner = heldConn().corner + MzGoal.crn1Index;
  if (MzGoal.crn1Index > 0 && corner->layer == 0 && corner[-1].layer != 0) --corner;
  if (corner->layer != 0 && corner->layer != Ui->layer) WinSetLayer(corner->layer);
  MzGoal.routeWidth = corner->layer != 0 ? corner->width : adjustWidth(&heldConn());
  // At the very start of a connection the net's width for the layer counts. This comes after
  // WinSetLayer(), so that Ui->layer is already the new one.
  if (MzGoal.crn1Index == 0 && heldConn().net > 0)
    MzGoal.routeWidth = widthOnLayer(heldConn().net, Ui->layer, MzGoal.routeWidth);
}

/// By a tool that does not route, and may yet take it.
bool isClickPassedOn() { return toolOfClick != kNoTool && !isRoutingTool(toolOfClick); }

/// Where nothing was taken though a connection lies there: the router does not see it.
void tellOfBox() {
  if (!isClickPassedOn() && !isInRoutingArea(pickPoint()) &&
      nearestConnection(pickPoint(), Ui->layer) != 0)
    UStatusBeep(LangStr(texts::manual_mode::kOutsideBox));
}

// Look takes hold without the unlock question or the warning of a short. Edit and Route have both,
// and Route also prefers an unrouted part under the pointer.
enum class Aim { Look, Edit, Route };

/// What is held already, else what lies under the pointer; a menu or a key picks nothing.
bool grabSomething(Aim aim = Aim::Edit) {
  const bool toEdit = aim != Aim::Look;
  if (hasMap() && !UrObjValidate(0)) return false;
  // Remembered now, since later steps apply only to a fresh pick: the probe, the unlock question,
  // and the layer and width.
  const bool picks = !holdsConnection();
  if (picks) {
    if (Ui->inCommand) return false;
    (hasMap() ? grabNearestConn : grabNearestConnAll)(pickPoint().x, pickPoint().y, Ui->layer,
                                                      isClickPassedOn());
    if (aim == Aim::Route) preferUnroutedAt(pickPoint());
    if (!holdsConnection() && toEdit) tellOfBox();
    if (!holdsConnection()) return false;
    SendProbe(kKindConnection, MzGoal.connIndex, MzGoal.crn1Index, 1);
    if (toEdit && !confirmUnlockSegment()) return dropHeld(), false;
  }
  // The question above may have cost the hold, so it is tested again before heldConn() is used.
  if (!readyForStep()) return false;
  if (toEdit && hasMap()) warnOfShort();
  if (picks) takeLayerAndWidth();
  // An arc cannot be steered, so the connection is let go at once.
  if (steers() && (heldConn().flags & kConnArc)) return endRouteEdit(), false;
  return true;
}

// A nonzero decide goes on to MoveInit() and picks for editing, while 0 picks for routing. The
// result is 0 when nothing could be held, which lets callers pass the command on.
int routeGrabAndStart(int decide) {
  releaseRouteEdit();
  if (!grabSomething(decide ? Aim::Edit : Aim::Route)) return 0;
  // grabSomething() does this only for a fresh pick, and a connection that was held before needs
  // it too.
  takeLayerAndWidth();
  showRouteStatus();
  MzGoal.ripBack = 0;
  steers() ? SteerInit() : MoveInit(decide);
  return 1;
}

/// Does the work on the held or picked connection, and lets go of it. Where the work has changed
/// nothing, the mode that it has interrupted goes on.
template <class Work>
int withHeld(Work work) {
  releaseRouteEdit();
  // The number is read before the picking, so an edit made while answering the unlock question
  // counts as well.
  const unsigned lastEdit = numberOfLastEdit();
  if (grabSomething()) work();
  const bool hasEdited = numberOfLastEdit() != lastEdit;
  // The interrupted mode was told to release its drawing, and the expose brings it back.
  if (Mode.choice && !hasEdited) return Mode.choice(IDM_EXPOSE), 1;
  if (Mode.choice) Mode.choice(IDM_LET_GO);  // also when the work has deleted what it held
  endRouteEdit();
  return 1;
}

// ------------------------------------------------------------------------------------- commands

int pickAndEdit(int) {
  // The old hold goes first, since grabSomething() would otherwise keep it and ignore what lies
  // under the pointer.
  endRouteEdit();
  return routeGrabAndStart(!prefs.autoRip);
}

// When nothing can be held or branchRoute() gives 0, the click counts as an ordinary pick.
int branch(int command) {
  endRouteEdit();
  return (grabSomething() && branchRoute()) || pickAndEdit(command);
}

int extend(int) {
  endRouteEdit();
  // With nothing left under the pointer, segEditInit(1) clears the marks of the connections passed
  // over, so the next Shift pick can reach them again.
  if (!grabSomething(Aim::Look)) return tellOfBox(), segEditInit(1), 0;
  showRouteStatus();
  segEditInit(0);
  return 1;
}

int unroute(int command) {
  // A dragged area takes precedence over the held connection.
  if (!hasArea()) return withHeld([=] { UnrutSelected(command); });
  endRouteEdit();
  UnrutArea(command);
  return 1;
}

int addVia(int command) {
  const bool isFree = command == cmd::kAddFreeVia;
  // Only the route tool with autoRip goes on routing from the new via; otherwise the via is one
  // finished piece of work.
  if (Ui->tool != kRouteTool || !prefs.autoRip) return withHeld([=] { UrAddVia(isFree); });
  releaseRouteEdit();
  if (!grabSomething()) return 1;
  // Connections made by UrAddVia() get ids above this count. With 40 before and 41 after, only 41
  // is looked at, and it is held from its first corner if it ends where the held connection ended.
  const int connections = boardHeader().connectionCount;
  const auto end = [](const DbConn& route) { return placeOf(route.corner[lastCorner(route)]); };
  // Taken before the via is added, because the held connection may end at the via afterwards.
  const Point aim = end(heldConn());
  UrAddVia(isFree);
  for (int id = connections + 1; id <= boardHeader().connectionCount; ++id) {
    if (end(*ConnGetPtr(id)) != aim) continue;
    MzGoal.connIndex = id;  // the rest of the track, from the free via on
    holdSegmentAt(0);
    break;
  }
  MzGoal.pickFlag = 0;
  MoveInit(0);
  return 1;
}

int changeVia(int) {
  // Read first, since the work below can end the mode. Routing is taken up again only if it was
  // going on before.
  const bool wasEditing = Mode.choice;
  releaseRouteEdit();
  if (!grabSomething()) return 1;
  UrViaSelect();
  if (!wasEditing || !holdsConnection()) return endRouteEdit(), 1;
  return routeGrabAndStart(!prefs.autoRip), 1;
}

int bend(int) {
  releaseRouteEdit();
  if (grabSomething()) bendInit();
  return 1;
}

int slide(int) {
  releaseRouteEdit();
  if (grabSomething()) SplitInit(1);
  return 1;
}

int routeByItself(int command) {
  // The result swallows the command in the route window and passes it on in the design window.
  if (!hasMap() || routeStyle() == RouteStyle::Curves || (command == IDM_DEFAULT && !steers()))
    return hasMap();
  if (hasArea()) return routeAreaCommand(cmd::kFinish), 1;
  releaseRouteEdit();
  if (!grabSomething(Aim::Route)) return 1;
  MzGoal.ripBack = 0;
  routeOneConn();
  return 1;
}

int routeNextRanked(int) {
  if (!hasMap() || !DebugEnabled || routeStyle() == RouteStyle::Curves) return hasMap();
  endRouteEdit();
  if (UrObjValidate(0)) RouteFindNext();
  // Every other start of routing in these tools sets ripBack to 0.
  MzGoal.ripBack = 1;
  if (MzGoal.objIndex != 0) routeOneConn();
  return 1;
}

int exchangeEnds(int) {
  if (!holdsConnection() || isArc(heldConn().corner[MzGoal.crn1Index])) return 0;
  releaseRouteEdit();
  // The index is worked out for the reversed order. With corners 0 to 5 and the segment from 1 to
  // 2 held, 5 - 2 gives 3, and after reverseHeld() the same segment runs from 3 to 4.
  holdSegmentAt(lastCorner(heldConn()) - MzGoal.crn2Index);
  reverseHeld();
  MzGoal.pickFlag = 0;
  return routeGrabAndStart(0), 1;
}

void centreOnHeldSegment() {
  const DbCrn* const corner = heldConn().corner + MzGoal.crn1Index;
  // The present view size is passed on, so the view moves without a change of scale.
  ZoomToKeepCursor(middle(corner[0].x, corner[1].x), middle(corner[0].y, corner[1].y),
                   boardHeader().viewWidth, boardHeader().viewHeight);
}

int holdNextUnrouted(int) {
  // Letting go first means that a hold after findNextUnrouted() can only be a new find.
  endRouteEdit();
  findNextUnrouted();
  if (!holdsConnection()) return UMessage(LangStr(kAllRouted)), 1;
  hasMap() ? routeViewConn() : centreOnHeldSegment();
  Ui->flags |= kWinCentreMark;
  CursorToBoardPoint(boardHeader().viewCentreX, boardHeader().viewCentreY);
  MzGoal.pickFlag = 0;
  // Moving the view may have cost the hold, so it is tested again.
  if (holdsConnection()) routeGrabAndStart(0);
  return 1;
}

int minimise(int) {
  // Refused while a connection is held or an edit is open, as the reconnecting may change
  // connections under them.
  if (holdsConnection() || AltGetDepth() > 0) return UBeep(), 1;
  UpReconnNets();
  UrObjInvalidate();
  return 1;
}

/// Up to the held corner, and on as far as the track goes.
int lockHeldRoute(int command) {
  if (!holdsConnection()) return UBeep(), 1;
  if (!steers()) releaseRouteEdit();
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  // `end` counts corners. With corner 2 held, track on segments 2 and 3 and a gap after corner 4,
  // it grows from 3 to 5, so corners 0 to 4 are changed.
  int end = MzGoal.crn1Index + 1;
  while (end < route->cornerCount && route->corner[end - 1].layer != 0) ++end;
  for (DbCrn& corner : std::span(route->corner, end))
    corner.flags =
        command == cmd::kLock ? corner.flags | kCornerLocked : corner.flags & ~kCornerLocked;
  ConnPut(MzGoal.connIndex, route.get());
  // The mode goes on only if part of the connection lies beyond the changed corners.
  if (end == route->cornerCount || !Mode.choice) endRouteEdit();
  return 1;
}

int toggleProbe(int) {
  if (isSweepRunning()) return 0;
  if (isOtherModeRunning()) UEndCommand();
  endRouteEdit();
  // The probe may come from a key or a menu, where grabSomething() would pick nothing, so
  // inCommand is held false meanwhile.
  const Meanwhile<bool> picking(Ui->inCommand, false);
  if (grabSomething(Aim::Look) && MzGoal.connIndex != probedConnection) {
    probedConnection = MzGoal.connIndex;
    Ui->flags |= kWinHighlight;
    UiDoProbe();
    showRouteStatus();
    MzGoal.connIndex = MzGoal.objIndex = 0;
    return 1;
  }
  // The same connection again, or none, flips the highlight: one call turns it off, and another
  // over an empty place turns it back on.
  probedConnection = 0;
  dropHeld();
  Ui->flags ^= kWinHighlight;
  WinRedrawAll();
  return 1;
}

int showPopup(int) {
  // Commands that need an area are given as -1 while there is none; finishing needs the route
  // window too.
  const auto inArea = [](int command) { return hasArea() ? command : -1; };
  showRoutePopup({inArea(hasMap() ? cmd::kFinish : -1), inArea(cmd::kNewItem),
                  inArea(cmd::kUnrouteSegment), inArea(cmd::kUnrouteTrack),
                  inArea(cmd::kUnrouteNet), cmd::kNextConnection, cmd::kMinimiseConnections,
                  cmd::kSnapToGrid, 0, cmd::kAngles135, cmd::kAngles90, cmd::kAnyAngle,
                  cmd::kCurves, 0, cmd::kUndo});
  return 1;
}

int showCursor(int) {
  // The design window has no map to be outside of, so the arrow appears only in the route window.
  const bool isInMap = !hasMap() || (UrState.mapValid && isInRoutingArea(snappedPoint()));
  USetCursor(isSweepRunning() ? kCursorBusy : isInMap ? kCursorIdle : kCursorArrow);
  UiUpdateStatus();
  return 1;
}

/// Steering ends at a release, and any mode at the change to another routing tool. The connection
/// is taken up again when the window has been painted.
int resume(int command) {
  if (holdsConnection() && !Mode.choice && !isSweepRunning()) {
    // Width steps that are still pending are stored before the routing starts from the connection.
    segEditInit(1);
    if (holdsConnection()) routeGrabAndStart(0);
  }
  return Mode.choice ? 1 : showCursor(command);
}

int takeUpTool(int) {
  if (!hasMap() || !prefs.allowDrcErrors)
    UStatusPrompt(Ui->tool == kRouteTool && prefs.autoSeg ? kSegmentPrompt
                  : hasMap()                              ? kRoutePrompt
                                                          : kDesignPrompt);
  // A running mode keeps the snap step it began with.
  if (!Mode.choice) takeSnapStep();
  return 1;
}

/// What becomes of a command while the router is at work. Only the first kind is done while
/// another tool holds something.
enum WhileRouting { kDone, kRefused, kSwallowed };

struct ToolCommand {
  int command;
  WhileRouting whileRouting;
  int (*act)(int command);
};

// The first match is taken, so a command belongs here once. Entries marked kDone also run during a
// sweep or another tool's mode and have to check for these themselves where it matters.
constexpr ToolCommand kCommands[] = {
    {IDM_MOUSE_MOVE, kDone, showCursor},
    {IDM_INIT, kDone, takeUpTool},
    {IDM_GRID_CHANGED, kDone, [](int) { return takeSnapStep(), 0; }},
    {IDM_EXPOSE, kDone, resume},
    {IDM_LET_GO, kDone, [](int) { return UClearKeyStates(), endRouteEdit(), 1; }},
    {IDM_RELEASE, kDone, [](int) { return releaseRouteEdit(), 1; }},
    {IDM_CONTEXT_MENU, kDone, showPopup},
    {IDM_START_DRAG_ALT, kSwallowed, branch},
    {IDM_SELECT, kSwallowed, pickAndEdit},
    {IDM_EXTEND, kSwallowed, extend},
    {IDM_DEFAULT, kRefused, routeByItself},
    {cmd::kFinish, kRefused, routeByItself},
    {cmd::kRouteNextConnection, kRefused, routeNextRanked},
    {cmd::kUnrouteSegment, kRefused, unroute},
    {cmd::kDelete, kRefused, unroute},
    {cmd::kUnrouteTrack, kRefused, unroute},
    {cmd::kUnrouteNet, kRefused, unroute},
    {cmd::kAddVia, kRefused, addVia},
    {cmd::kAddFreeVia, kRefused, addVia},
    {cmd::kChangeVia, kRefused, changeVia},
    {cmd::kAddTestPoint, kRefused, [](int) { return withHeld(AddTestPoint); }},
    {cmd::kChangeWidth, kRefused, [](int) { return withHeld(changeTrackWidth); }},
    {cmd::kBend, kRefused, bend},
    {cmd::kEditSegment, kRefused, slide},
    {cmd::kExchangeEnds, kRefused, exchangeEnds},
    {cmd::kNextConnection, kRefused, holdNextUnrouted},
    {cmd::kSelectNext, kRefused, holdNextUnrouted},
    {cmd::kMinimiseConnections, kRefused, minimise},
    {cmd::kLock, kRefused, lockHeldRoute},
    {cmd::kUnlock, kRefused, lockHeldRoute},
    {cmd::kNewItem, kDone, [](int) { return hasArea() && UrCopyRoutes(), 1; }},
    {cmd::kShowNet, kDone, toggleProbe},
};

}  // namespace

// During a sweep this does nothing. A mode is told to let go only while a connection is held,
// which spares the modes of other tools, and it may drop the hold itself, hence the second test.
void endRouteEdit() {
  if (isSweepRunning()) return;
  if (Mode.choice && holdsConnection()) Mode.choice(IDM_LET_GO);
  if (holdsConnection()) dropHeld();
}

// Commands not in the table go to styleCommand(). During a sweep a swallowed command gives 1 and a
// refused one 0, so that only the latter is passed on.
int UrRouteWinTool(int event) {
  const auto found = std::ranges::find(kCommands, event, &ToolCommand::command);
  if (found == std::end(kCommands)) return styleCommand(event);
  if (isSweepRunning() && found->whileRouting != kDone) return found->whileRouting == kSwallowed;
  if (isOtherModeRunning() && found->whileRouting != kDone) return 0;
  return found->act(event);
}

int UrDesignWinTool(int event) { return UrRouteWinTool(event); }
