// Measures how fast the editing tools answer on a board of 16,000 connections, in processor time.
// A pick and a step of a drag should take less than a frame (16 ms), a whole block less than 1 s,
// and a click that shoves less than 100 ms.
#include "editor/tools/tools.h"

#include <cstdio>

#include "bench/support/editor_frame.h"
#include "bench/support/large_board.h"
#include "editor/routing/hand.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/graph_commands.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "platform/script.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

using namespace platform;

namespace {

template <class Act>
void step(const char* what, Act act) {
  const double time = 1000 * secondsUntilSettled(act);
  std::printf("  %-28s %7.1f ms  (%d records held)\n", what, time, AltGetMax());
}

void pointAt(int x, int y, int command) {
  Ui->mouseX = Ui->snappedX = x;
  Ui->mouseY = Ui->snappedY = y;
  WinGraph(command);
}

/// In the place window the ratsnest follows what is dragged: a part, then all in a box beside it.
void dragWithRatsnest(int component) {
  constexpr int kStep = 6000, kBox = 200000;
  if (Ui->DRCEnabled) WinGraph(cmd::kOnlineChecks);
  step("place window",
       [] { togglePlaceKind(), WinGraph(cmd::kZoomAll), WinGraph(kComponentTool); });
  DbSymPad pad;
  SymGetPadIdx(component, 1, &pad);
  const auto drag = [&] {
    for (int i = 1; i <= 3; ++i)
      step("  drag a step", [&] { pointAt(pad.x + i * kStep, pad.y + i * kStep, IDM_MOUSE_MOVE); });
    std::printf("    %d lines\n", dragLineCount());
  };
  Ui->followsPointer = true;
  step("  pick", [&] { pointAt(pad.x, pad.y, IDM_SELECT); });
  drag();
  step("  put down", [] { WinGraph(IDM_SELECT); });

  Ui->pressX = pad.x - kBox, Ui->releaseX = pad.x;
  Ui->pressY = pad.y, Ui->releaseY = pad.y + kBox;
  step("  pick a box", [] { WinGraph(IDM_END_DRAG); });
  if (!Ui->followsPointer) WinGraph(cmd::kFollowPointer);
  drag();
  step("  let go", [] { WinGraph(IDM_LET_GO); });
}

int addPad(::Point at) {
  const ScratchSym footprint;
  const int symbol = SymCreate(), id = CompCreate();
  DbDefault(kKindFootprint, footprint.get(), symbol);
  footprint->padCount = 1;
  footprint->pad[1] = {};
  footprint->pad[1].padstack = 1;
  footprint->pad[1].pinName = NameCreate("1");
  SymPut(symbol, footprint.get());
  DbComp component;
  DbDefault(kKindComponent, &component, id);
  component.x = at.x, component.y = at.y, component.footprint = int16_t(symbol);
  CompPut(id, &component);
  return id;
}

void addRoute(int net, int layer, std::initializer_list<::Point> places) {
  const ScratchConn route;
  DbDefault(kKindConnection, route.get(), 0);
  route->net = int16_t(net), route->fromPin = route->toPin = 1, route->cornerCount = 0;
  route->fromComp = int16_t(addPad(places.begin()[0]));
  route->toComp = int16_t(addPad(places.end()[-1]));
  for (const ::Point at : places)
    route->corner[route->cornerCount++] = {at.x, at.y, 480, 0, uint8_t(layer), 0, 0, 0};
  ConnPut(ConnCreate(), route.get());
}

/// Beside the board's components: a connection to be routed, and a track in its way.
void addLane(::Point at) {
  const auto [x, y] = at;
  addRoute(1, 0, {at, {x + 60000, y}});
  addRoute(2, 1, {{x + 15000, y + 12000}, {x + 15000, y}, {x + 30000, y}, {x + 30000, y + 12000}});
}

/// With online checks, in a view of two inches. The shoving tool has to push a track aside.
void routeByHand(const char* name, int tool, ::Point at, int offset) {
  constexpr int kView = 120000;
  step(name, [&] { ZoomToKeepCursor(at.x + kView / 4, at.y, kView, kView), WinGraph(tool); });
  step("  pick", [&] { pointAt(at.x + 4500, at.y, IDM_SELECT); });
  for (const int x : {offset, 45000}) {
    step("  move",
         [&] { pointAt(at.x + x, at.y - (tool == kRouteTool) * offset, IDM_MOUSE_MOVE); });
    step("  click", [] { WinGraph(IDM_SELECT); });
    std::printf("    routed up to %d\n",
                holdsConnection() ? heldConn().corner[MzGoal.crn1Index].x - at.x : -1);
  }
  step("  let go", [] { WinGraph(IDM_LET_GO); });
}

/// Among the components, where the map is full: the first pick after a zoom has to build it.
void editAmongParts(int connection) {
  constexpr int kView = 120000, kAside = 1500;
  const DbCrn* const corner = ConnGetPtr(connection)->corner + 3;
  const ::Point at = {middle(corner[0].x, corner[1].x), middle(corner[0].y, corner[1].y)};
  step("segment tool among parts",
       [&] { ZoomToKeepCursor(at.x, at.y, kView, kView), WinGraph(cmd::kStartSegmentEditing); });
  step("  pick", [&] { pointAt(at.x, at.y, IDM_SELECT); });
  pointAt(at.x, at.y, IDM_MOUSE_MOVE);
  step("  slide", [&] { pointAt(at.x + kAside, at.y + kAside, IDM_MOUSE_MOVE); });
  std::printf("    %s\n", holdsConnection() ? "held" : "NOT HELD");
  step("  let go", [] { WinGraph(IDM_LET_GO); });
}

/// A box of so many places each way, in the free space at `corner`.
void stitch(::Point corner, int places) {
  constexpr int kPitch = 6000;
  FrViaSetupDatabase();
  prefs.frviaXPitch = prefs.frviaYPitch = kPitch * boardHeader().baseUnitInches;
  prefs.frviaNet = NameStr(NetGetPtr(1)->name);
  WinGraph(cmd::kViaArray);
  Ui->pressX = corner.x, Ui->releaseX = corner.x + places * kPitch;
  Ui->pressY = corner.y, Ui->releaseY = corner.y + places * kPitch;
  const int before = boardHeader().connectionCount;
  step("stitch a box", [] { WinGraph(IDM_END_DRAG); });
  std::printf("    %d vias\n", boardHeader().connectionCount - before);
  WinGraph(IDM_LET_GO);
}

}  // namespace

int main() {
  openFrame();
  makeLargeBoard();
  UWindowCreate(kDesignWindow, 0, 1);
  script::settle();
  step("component tool", [] { WinGraph(cmd::kZoomAll), WinGraph(kComponentTool); });

  DbSymPad pad;
  const int middlePart = boardHeader().componentCount / 2;
  SymGetPadIdx(middlePart, 1, &pad);
  constexpr int kStep = 6000;
  Ui->followsPointer = true;
  step("pick", [&] { pointAt(pad.x, pad.y, IDM_SELECT); });
  step("drag a step", [&] { pointAt(pad.x + kStep, pad.y, IDM_MOUSE_MOVE); });
  step("put down", [] { WinGraph(IDM_SELECT); });

  WinGraph(kBlockTool);
  step("block: select all", [] { WinGraph(cmd::kBlockSelectAll), WinGraph(cmd::kFollowPointer); });
  step("block: drag a step", [&] { pointAt(pad.x, pad.y + kStep, IDM_MOUSE_MOVE); });
  step("block: put down", [] { WinGraph(IDM_SELECT); });
  step("block: undo", [] { WinGraph(cmd::kUndo); });

  DbSf strategy;
  SfGet(&strategy);
  strategy.layerUse[1] = 1;
  strategy.mapWidth = strategy.mapHeight = 400;
  SfPut(&strategy);
  const DbComp last = *CompGetPtr(boardHeader().componentCount - 50);
  const ::Point lanes[] = {{last.x, last.y + 60000}, {last.x + 90000, last.y + 60000}};
  for (const ::Point lane : lanes) addLane(lane);
  DbCalcMinMax();
  step("online checks", [] { WinSetLayer(1), WinGraph(cmd::kOnlineChecks); });
  if (Ui->kind != kRouteWindow) return std::puts("online checks did not start"), 1;
  routeByHand("routing tool", kRouteTool, lanes[0], 6000);
  routeByHand("shoving tool", kManualShoveTool, lanes[1], 6000);
  editAmongParts(boardHeader().connectionCount / 2 + 200);
  stitch({0, last.y + 120000}, 40);
  stitch({600000, last.y + 120000}, 80);
  dragWithRatsnest(middlePart);  // last: it makes the connections anew
}
