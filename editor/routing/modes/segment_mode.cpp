// A connection is held and highlighted, and the next command says what is to become of it. Picking
// again with Shift passes it over, which reaches the connections that lie under it.
#include <optional>

#include "editor/base/preferences.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/connection_corners.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::segment_mode;

// With 100 connections already marked, the next Shift pick forgets them all and marks nothing, so
// the picking starts over.
constexpr size_t kMostPassedOver = 100;

std::vector<int> segMarked;       ///< passed over; no edit happens while there are any
std::optional<int> steppedWidth;  ///< all steps become one edit when the mode ends

// An id above the present count is skipped, as its record may be gone by now.
void forgetMarks() {
  for (const int id : std::exchange(segMarked, {}))
    if (id <= boardHeader().connectionCount) ConnGetPtr(id)->flags &= ~kConnTested;
}

// A corner carries the width of the track that leaves it, so the last corner keeps its own.
// Without a stepped width the copy equals the record.
void readHeld(DbConn& route) {
  ConnGet(MzGoal.connIndex, &route);
  for (int i = 0; steppedWidth && i < lastCorner(route); ++i) route.corner[i].width = *steppedWidth;
}

void draw(bool erase) {
  const ScratchConn route;
  readHeld(*route);
  DrawConnPart(route.get(), erase, 0, lastCorner(*route), 1);
}

void store(const DbConn& route) {
  EditLevel level;
  putHeld(route);
  commitHandEdit(level);
}

/// The mode ends, and the connection stays held. False when it does not.
bool segEditEnd() {
  forgetMarks();
  Mode = {};
  // Steps that were not stored are given up here, so that they cannot pass to the next connection
  // that is held.
  if (!readyForStep()) return steppedWidth.reset(), false;
  // The highlight is erased while steppedWidth still tells how wide it was drawn. readHeld() below
  // needs the value too, before the exchange empties it.
  draw(true);
  const ScratchConn route;
  readHeld(*route);
  if (std::exchange(steppedWidth, {})) store(*route);
  DrawConnPart(route.get(), 0, 0, lastCorner(*route), 0);
  return readyForStep();
}

/// `isJoined`: its vias and pads reach the layers of its tracks.
bool mayBeStored(const DbConn& route, bool isJoined = true) {
  // The shape is only tried here, not stored. Where the trial loses the hold, that counts as a
  // refusal and no question is asked.
  const bool keepsRules = wouldKeepRules([&] { putHeld(route); });
  if (!holdsConnection()) return false;
  return (keepsRules && isJoined) || !UrState.routeWindowMap || prefs.allowDrcErrors ||
         UAskYesNo(LangStr(kBreaksRules));
}

// Nothing is stored here: steps from 10 to 12 and on to 15 become one edit to 15. After a refusal
// both steppedWidth and MzGoal.routeWidth go back, so that the picture and the next step start
// from the same width.
void segSetWidth(int command) {
  const int before = MzGoal.routeWidth;
  if (!readyForStep() || !UrWidthStep(widthStepOf(command))) return;
  draw(true);
  const std::optional<int> former = std::exchange(steppedWidth, MzGoal.routeWidth);
  const ScratchConn route;
  readHeld(*route);
  if (!mayBeStored(*route)) {
    steppedWidth = former;
    MzGoal.routeWidth = before;
    showNewWidth();
  }
  if (holdsConnection()) draw(false);
}

/// The run between the vias or gaps on either side of the held segment.
void segSetLayer(int layer) {
  if (const int reason = whyNotRoutedOn(layer, heldConn().net)) return UStatusBeep(LangStr(reason));
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  DbCrn* const corner = route->corner;
  // With vias at corners 1 and 4 and segment 2 held, start goes from 2 to 1 and end from 3 to 4,
  // so segments 1, 2 and 3 change layer. Layer 0 marks a gap, which stops the walk and cannot be
  // moved itself.
  int start = MzGoal.crn1Index, end = start + 1;
  if (corner[start].layer == 0) return;
  while (start > 0 && !corner[start].via && corner[start - 1].layer != 0) --start;
  while (end < lastCorner(*route) && !corner[end].via && corner[end].layer != 0) ++end;
  for (int i = start; i < end; ++i) corner[i].layer = uint8_t(layer);
  PrepNet(route->net);
  // A run whose vias or pads do not reach the new layer is treated like a broken rule, so the user
  // may still accept it.
  const bool isJoined =
      ViaAssignConn(route.get(), start, end) && reachesItsPads(*route, start, end);
  if (mayBeStored(*route, isJoined) && readyForStep()) store(*route);
}

void lockAllCorners(bool locks) {
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  for (DbCrn& corner : std::span(route->corner, route->cornerCount))
    corner.flags = locks ? corner.flags | kCornerLocked : corner.flags & ~kCornerLocked;
  store(*route);
}

// The net number is read before the hold goes. When edit() gives 0, the level is left without
// keep().
void editNet(int (*edit)()) {
  const int net = heldConn().net;
  dropHeld();
  if (net < 1) return;
  EditLevel level;
  AltPut(kKindNet, net, 0, NetGetPtr(net));
  if (!edit()) return;
  UBroadcastCommand(IDM_ALT_NOTIFY);
  level.keep();
  UrObjInvalidate();
  WinRedraw(0);
}

/// True when another mode has taken the connection.
bool startMode(int command) {
  const bool isManual = Ui->tool == kRouteTool || Ui->tool == kManualShoveTool;
  MzGoal.ripBack = 0;
  if (command == cmd::kEditSegment) return SplitInit(1), true;
  if (command == cmd::kBend) return bendInit(), true;
  if (command != cmd::kFinish) {
    isManual ? MoveInit(prefs.autoSeg || command == IDM_END_DRAG) : SteerInit();
    return true;
  }
  // MoveInit() starts a mode, which is then told to finish. The test covers the case that no mode
  // has started.
  isManual ? MoveInit(0) : routeOneConn();
  if (isManual && Mode.choice) Mode.choice(cmd::kFinish);
  return true;
}

/// What ends the mode. True when the connection stays held.
bool carryOut(int command) {
  switch (command) {
    case IDM_LET_GO:
      return false;
    case IDM_DEFAULT:
    case cmd::kProperties:
      return editNet(UeNet), false;
    case cmd::kMinimiseConnections:
      return editNet([] { return UpReconnNets(), 1; }), false;
    case cmd::kChangeWidth:
      return changeTrackWidth(), false;
    case cmd::kLock:
    case cmd::kUnlock:
      return lockAllCorners(command == cmd::kLock), false;
    default:
      // The question stands below the other cases, so letting go, locking and the net edits do not
      // raise it here.
      if (!confirmUnlockSegment()) return false;
      if (isUnrouting(command)) return UnrutSelected(command), false;
      if (const int layer = layerOfCommand(command)) return segSetLayer(layer), false;
      return startMode(command);
  }
}

// A command listed here that has no case in carryOut() ends up in startMode(), so the two have to
// be changed together.
bool endsMode(int command) {
  constexpr int kEndings[] = {IDM_LET_GO,        IDM_DEFAULT,  IDM_SELECT,
                              IDM_END_DRAG,      cmd::kLock,   cmd::kUnlock,
                              cmd::kProperties,  cmd::kFinish, cmd::kEditSegment,
                              cmd::kChangeWidth, cmd::kBend,   cmd::kMinimiseConnections};
  return std::ranges::count(kEndings, command) || isUnrouting(command) || layerOfCommand(command);
}

void segEditExtend() {
  // The copy comes first because segEditEnd() empties segMarked.
  std::vector<int> passed = segMarked;
  const int connections = boardHeader().connectionCount;
  // Storing the width may change the number of connections. The ids may then no longer fit, and
  // the marks are left off.
  if (segEditEnd() && passed.size() < kMostPassedOver &&
      connections == boardHeader().connectionCount) {
    passed.push_back(MzGoal.connIndex);
    for (const int id : segMarked = passed) ConnGetPtr(id)->flags |= kConnTested;
  }
  dropHeld();
}

// A result of 0 hands the command on to the tool, and 1 ends it here.
int segEditChoice(int command) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      UiUpdateStatus();
      return 1;
    case IDM_POINTER_LEFT:  // it rests
      return 1;
    case IDM_EXTEND:
      segEditExtend();
      return 0;
    case IDM_SYNC:
      // The steps are stored at once, and the mode starts again on the same connection.
      if (steppedWidth && segEditEnd()) segEditInit(0);
      return 1;
    case IDM_EXPOSE:
    case IDM_RELEASE:
      draw(command == IDM_RELEASE);
      return 1;
    case IDM_CONTEXT_MENU:
      showRoutePopup({cmd::kProperties, cmd::kFinish, cmd::kUnrouteSegment, cmd::kUnrouteTrack,
                      cmd::kUnrouteNet, 0, cmd::kEditSegment, cmd::kChangeWidth, cmd::kLock,
                      cmd::kUnlock, cmd::kBend, 0, cmd::kMinimiseConnections, cmd::kUndo});
      return 1;
    case cmd::kWider:
    case cmd::kNarrower:
      segSetWidth(command);
      return 1;
    // Undo first takes back steps that were never stored. Only when there were none does it go on
    // to the tool.
    case cmd::kUndo: {
      const bool hasSteps = steppedWidth.has_value();
      draw(true);
      steppedWidth.reset();
      forgetMarks();
      dropHeld();
      return hasSteps;
    }
    default:
      if (command == cmd::kExchangeEnds || command == cmd::kAddVia || command == cmd::kAddFreeVia ||
          command == cmd::kChangeVia || command == cmd::kAddTestPoint)
        return !segEditEnd();  // the tool goes on with it
      if (!endsMode(command)) return 0;
      // The hold is dropped here unless startMode() has handed the connection to another mode.
      if (!segEditEnd() || !carryOut(command)) dropHeld();
      return 1;
  }
}

}  // namespace

void segEditInit(int end) {
  // With a nonzero end, pending steps are stored if the connection is still held; otherwise only
  // the marks go.
  if (end) return steppedWidth && holdsConnection() ? void(segEditEnd()) : forgetMarks();
  steppedWidth.reset();
  DrawConnPart(&heldConn(), 1, 0, lastCorner(heldConn()), 0);
  draw(false);
  if (prefs.allowDrcErrors) wouldBeAccepted(heldConn());
  USetCursor(kCursorCommand);
  Mode = {segEditChoice, nullptr};
}
