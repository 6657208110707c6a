// Steering: one wave grows from the start of the held span while the editor is idle. Whatever cell
// it has reached under the pointer is traced back and shown, so the person leads the path; a click
// installs it, and steering goes on with what is still unrouted.
#include "editor/checks/checks.h"
#include "editor/router/driver/attempts.h"
#include "editor/router/driver/kept_paths.h"
#include "editor/router/driver/latches.h"
#include "editor/router/driver/progress_picture.h"
#include "editor/router/install.h"
#include "editor/router/maze/costs.h"
#include "editor/router/maze/maze.h"
#include "editor/router/maze/search.h"
#include "editor/router/maze/wave.h"
#include "editor/router/picking.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/router/switches.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "messages/router.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/edit_level.h"
#include "zibdb/layer_table.h"

namespace {

using namespace texts::steering;

struct Steering {
  int layer = 0;  ///< chosen with a layer's key, 0 any
  bool pathFound = false;
};
Steering steering;

// Declared ahead because steerSeed puts it into Mode, while its body further down needs the
// functions that lead to steerSeed.
int steerChoice(int command);

// With `forget` the goal is dropped and the status prefix cleared; without it the connection index
// is put back, because releaseConnection sets it to 0 and whoever goes on still needs it. The
// latches that beginSpan set are taken off first, so that releaseConnection reads the connection
// without them.
void steerEnd(bool forget) {
  const int held = MzGoal.connIndex;
  if (held != 0) {
    AltGet(kKindConnection, held, &curConn);
    if (unlatch(curConn)) putLatest(kKindConnection, held, &curConn);
  }
  releaseConnection();
  if (forget) {
    MzGoal.objIndex = 0;
    UStatusSetPrefix("");
  } else {
    MzGoal.connIndex = held;
  }
  USetCursor(kCursorIdle);
  Mode = {};
}

// From here on a click installs, and steerStep no longer puts a path of its own over the one
// shown.
void showPath() {
  steering.pathFound = true;
  showGhost(curConn);
}

// When the wave meets its goal by itself, that path is shown only if the pointer has not brought
// up one already. When the wave runs dry just the idle work stops: Mode.choice stays, so cells
// reached earlier can still be traced and clicked.
void steerStep(int steps) {
  if (!UrState.mapValid) return steerEnd(true);
  if (mzExpand(steps)) {
    if (!steering.pathFound && PathFind(&curConn)) showPath();
  } else if (isWaveEmpty()) {
    OutStr("Wavefront exhausted");
    Mode.busy = nullptr;
  }
}

// The work is cut into portions of 100 steps, so that commands get their turn in between. The
// pause switch holds up only this idle part; each pointer move still advances the wave by two
// steps.
void steerBusy() {
  constexpr int kStepsAtIdle = 100;
  if (!isOn(kRtSteeringPaused)) steerStep(kStepsAtIdle);
}

/// Starts the wave, or ends steering when it cannot.
bool steerSeed() {
  // This clears the chosen layer too, so DragThru has to set it again after calling steerSeed.
  steering = {};
  nearestReset();
  WaveReset();
  if (!seedExits()) {
    steerEnd(true);
    return false;
  }
  Mode = {steerChoice, steerBusy};
  return true;
}

/// The steering tool keeps what is routed before the span; the other one may change layers.
void beginSpan() {
  // With a first corner of 0 or 1 there is nothing to latch. The latches must be stored before
  // PrepConn, and steerEnd removes them.
  if (Ui->tool == kSteerTool && MzGoal.crn1Index > 1) {
    AltGet(kKindConnection, MzGoal.connIndex, &curConn);
    latchCorners(curConn, 0, MzGoal.crn1Index - 1);
    putLatest(kKindConnection, MzGoal.connIndex, &curConn);
  }
  if (!PrepConn(&curConn)) return steerEnd(true);
  hideSpan(curConn);
  MzGoal.viaSeeding = Ui->tool == kViaPathTool;
  steerSeed();
}

/// Makes `curConn` the path to that cell, if a wave has reached it.
bool steerTry(int layer, Cell cell) {
  // The full wave passes the points of the grid on all sides, and takes none of them.
  const bool isOnGrid = cell.x % 2 == 0 && cell.y % 2 == 0;
  // A free point with two even coordinates is replaced by its neighbour between the points: (6,4)
  // is read at (7,4), where the full wave may have left its mark.
  if (isOnGrid && (MazeCellGet(cell, layer) & kCellCodeMask) == kCellFree) ++cell.x;
  const uint8_t mark = MazeCellGet(cell, layer) & kCellMarkMask;
  const int code = mark & kCellCodeMask;
  if (code == kCellFree || code > kCellSeed) return false;
  MzGoal.meet = cell;
  MzGoal.meetLayer = layer;
  // The trace runs both ways from the meeting cell. A mark from the source side goes into the
  // first direction and leaves the second 0; a mark from the other side goes into the second, and
  // the first gets the bare source flag.
  MzGoal.meetDir1 = mark & kCellSourceSide ? mark : uint8_t{kCellSourceSide};
  MzGoal.meetDir2 = mark & kCellSourceSide ? 0 : mark;
  return PathFind(&curConn);
}

// Each permitted layer is traced under the pointer and the lowest cost wins; on a tie the earlier
// layer in routingLayers stays, so costs of 40, 30 and 30 give the second. If no layer has a path,
// the ghost shown before remains.
void steerTrack() {
  const Point cursor{Ui->snappedX, Ui->snappedY};
  if (!UrState.mapValid || !isInside(cursor, UrState.innerBox)) return;
  int cheapest = 0, least = INT_MAX;
  for (const int layer : routingLayers) {
    if (!MzGoal.layerEnable[layer] || (steering.layer != 0 && layer != steering.layer)) continue;
    if (steerTry(layer, cellOf(cursor)) && MzGoal.pathCost < least)
      cheapest = layer, least = MzGoal.pathCost;
  }
  // Every trace writes to `curConn` and the goal, so after the loop they may hold another layer's
  // path; the winner has to be traced again.
  if (cheapest != 0 && steerTry(cheapest, cellOf(cursor))) showPath();
}

// If the shown path does not go in, the nearest one recorded is tried. If that fails as well, the
// same span starts afresh with a new wave. After a success the next unrouted segment at the
// pointer is taken up, and steering ends when there is none.
void installShownPath() {
  const BusyCursor busy;
  UClearKeyStates();
  if (!InstallPath() && !(nearestRestore(&curConn) && InstallPath())) {
    hideGhost();
    MazeReset(0, 0);
    steerSeed();
    return;
  }
  UMenuSetState(cmd::kUndo, kMenuEnabled);
  if (!pickUnroutedSeg(Ui->snappedX, Ui->snappedY, 0)) return steerEnd(true);
  OutStr("Restarting steering");
  MazeReset(0, 1);
  beginSpan();
}

// The result is the number of a message, or 0 when the layer may be used. The layer is checked
// before it serves as an index into the tables.
int whyNotOn(int layer) {
  if (layer == 0) return kGlobalLayer;
  if (!isRoutingLayer(layer)) return kNoRoutingLayer;
  if (!MzLevTable[layer].routeEnable) return kLayerNotRouted;
  return MzGoal.layerEnable[layer] ? 0 : kNotForNet;
}

/// The path goes on on that layer: with the steering tool through a via at its start.
void DragThru(int layer) {
  if (const int reason = whyNotOn(layer)) return UStatusBeep(LangStr(reason));
  hideGhost();
  steering = {.layer = layer};
  // This tool keeps its wave and merely narrows the trace to the chosen layer; the steering tool
  // below starts a new wave.
  if (Ui->tool == kViaPathTool) return steerTrack();
  const int from = MzGoal.srcLayer;
  if (from == 0) return;
  MazeReset(0, 0);
  if (!steerSeed()) return;
  steering.layer = layer;
  const Cell start = cellOf(MzGoal.srcPoint);
  if (layer == from || !innerCells().holds(start)) return;
  // The extra seed needs a start that is a seed on the old layer, a via joining both layers, no
  // pad in its way and a free cell on the new layer. Otherwise the ordinary wave from steerSeed
  // goes on alone, and only what it reaches on the chosen layer is shown.
  const int via = viaPick(from, layer);
  if ((MazeCellGet(start, from) & kCellCodeMask) == kCellSeed && via != 0 &&
      !(ViaCellGet(start, via) & kViaAtPad) && MazeCellGet(start, layer) == kCellFree)
    seedThroughVia(start, layer, from, kCellSourceSide, 0);
}

void showPopup() {
  UMenuBeginPopup();
  UMenuAddPopupItem(cmd::kFinish);
  UMenuAddPopupSeparator();
  for (const int item :
       std::initializer_list<int>{cmd::kAddVia, cmd::kAddFreeVia, cmd::kAddTestPoint, cmd::kLock,
                                  cmd::kUnlock, cmd::kExchangeEnds, cmd::kBend})
    UMenuAddPopupItem(item);
  UMenuTrackPopup();
}

// Returns 1 for a command that was dealt with and 0 for one that was not, such as a click while no
// path is shown.
int steerChoice(int command) {
  switch (command) {
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorCommand);
      steerTrack();
      if (Mode.busy) steerStep(2);
      UiUpdateStatus();
      return 1;
    case IDM_POINTER_LEFT:  // a track has its place, and an open line none
      return ConnGetPtr(MzGoal.connIndex)->corner[MzGoal.crn1Index].layer != 0;
    case IDM_END_DRAG:
    case IDM_SELECT:
      if (!steering.pathFound || !UrState.mapValid) return 0;
      installShownPath();
      return 1;
    case IDM_LET_GO:
    case IDM_RELEASE:
      steerEnd(command == IDM_LET_GO);
      return 1;
    case IDM_CONTEXT_MENU:
      showPopup();
      return 1;
    case cmd::kChangeWidth:
      UMessage(LangStr(texts::width_edits::kNeedsRouteMode));
      return 1;
    default:
      // Layer commands are numbered from cmd::kFirstLayer, so kFirstLayer + 3 means layer 3;
      // kFirstLayer itself gives 0 and is turned down.
      const int layer = command - cmd::kFirstLayer;
      if (layer < 1 || layer > boardHeader().layerCount) return 0;
      WinSetLayer(layer);
      DragThru(layer);
      return 1;
  }
}

void showOwnErrors() {
  // The old markers go first, so that errors which no longer exist do not stay on show.
  deleteConnMarkers(MzGoal.connIndex);
  const EditLevel whileChecking;
  AltGet(kKindConnection, MzGoal.connIndex, &curConn);
  checkConnShowErrors(MzGoal.connIndex, MzGoal.objIndex, &curConn, 1);
}

}  // namespace

// The caller must have picked a connection already: an object index other than 0 and a connection
// index from 1 to the board's count. The mode, the limits and the costs are set before beginSpan,
// which prepares the span and seeds the wave.
void SteerInit() {
  if (MzGoal.objIndex == 0) ComErrInt(53691, 0);
  if (MzGoal.connIndex < 1 || MzGoal.connIndex > boardHeader().connectionCount)
    ComErrInt(53692, MzGoal.connIndex);
  if (!UrState.pushEnabled) return UBeep();
  USetCursor(kCursorCommand);
  Ui->gridX = Ui->gridY = UrState.grid / 2;
  UClearKeyStates();
  MzGoal.routeMode = kModeSteering;
  MzGoal.limitAttempts = isOn(kRtLimitAttempts);
  MzGoal.shoveLevel = kShoveDeep;
  if (MzGoal.passIndex != 0) PrepCost(0);
  showOwnErrors();
  MazeReset(1, 1);
  ViaReset();
  beginSpan();
  for (const int command :
       std::initializer_list<int>{cmd::kLock, cmd::kChangeWidth, cmd::kExchangeEnds})
    UMenuSetState(command, kMenuEnabled);
}
