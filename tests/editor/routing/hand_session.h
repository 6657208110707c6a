// A person who routes by hand in the design window. Places are given in routing grids.
#pragma once

#include <set>

#include "editor/routing/hand.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/graphic_view.h"
#include "editor/views/views.h"
#include "support/mapped_board.h"
#include "support/menu_bar.h"
#include "support/windows.h"

namespace script = platform::script;

// Drives the design window by messages, as a mouse, the keys and the menu would, and reads the
// result from the board. A test lays pads and routes, calls start(), which opens the window and
// picks a tool, then sends clicks and commands. These let the script settle before they return, so
// the board can be read at once. Until start() has run, window is null and input has no target.
class Hand : public MappedBoard {
 protected:
  explicit Hand(int viaTypes = 1) : MappedBoard(viaTypes) {
    // Tests that need one of these set it again after this constructor.
    prefs.translucent = prefs.autoPan = prefs.autoTool = 0;
    board.color(0, 0, 0);
    for (const int layer : {0, 1, 2}) board.color(1, layer, 0x00FF00 + 100 * layer);
    board.obstacle({{0, 0}, {100000, 0}, {100000, 60000}, {0, 60000}}, 0, kObsBoardOutline, 0);
    strategy.mapWidth = strategy.mapHeight = 2 * kSide;
    strategy.flags = kStrategyDiagonals;
  }

  // A fault that the script recorded fails the test, even if its own checks pass.
  void TearDown() override { EXPECT_EQ(script::faults(), std::vector<std::string>{}); }

  // Stores the strategy first, so a test must change that before the call. The ASSERT leaves only
  // this method, not the test.
  void start(int tool, bool checks = false) {
    SfPut(&strategy);
    DbCalcMinMax();
    platform::moveWindow(ApplicWindow, {0, 0, 1100, 800});
    UWindowCreate(kDesignWindow, 0, 1);
    window = activeWindow();
    platform::moveWindow(window, {0, 0, 1000, 600});
    script::settle();
    command(cmd::kZoomAll);
    if (checks) command(cmd::kOnlineChecks);
    ASSERT_EQ(Ui->kind, checks ? kRouteWindow : kDesignWindow);
    WinSetLayer(1);
    Ui->followsPointer = true;  // as in the editor's first window
    command(tool);
  }
  void command(int id) {
    const person::WayToBars way(person::needsBars(id));
    platform::sendMessage(window, platform::WM_COMMAND, id), script::settle();
  }
  // Worked out anew for each call, so a place keeps its meaning after a zoom.
  platform::Point pixelOf(Step at) {
    ViewDcPrepare(1);
    return {ViewPixelX(place(at).x), ViewPixelY(place(at).y)};
  }
  void point(Step at) { script::moveMouse(window, pixelOf(at)), script::settle(); }
  void click(Step at, int modifiers = script::kNone) {
    point(at);
    script::click(window, pixelOf(at), script::Button::Left, modifiers);
    script::settle();
  }
  /// Holds the segment for a command, as a click with Shift does.
  void hold(Step at) { click(at, script::kShift); }
  void zoomTo(Step centre, int grids) {
    command(IDM_RELEASE);
    ZoomTo(place(centre).x, place(centre).y, grids * kGrid, grids * kGrid);
    script::settle();
  }
  // The let-go is spent on the zooming; a route or drag under way goes on.
  void zoomAndBack() {
    command(cmd::kZoomIn), click({50, 30}), command(IDM_LET_GO);  // which ends the zooming
    command(cmd::kZoomAll);
  }
  void box(Step from, Step to) {
    point(from);
    script::pressButton(window, pixelOf(from));
    point(to);
    script::releaseButton(window, pixelOf(to));
    script::settle();
  }

  /// A pad that only the layer has.
  PadOf surfacePad(Step at, int layer) {
    const int padstack = kBigPad + layer;
    definePadstack(padstack, 1200, layer);
    return pad(at, padstack);
  }

  // One layer for each segment, 0 for a gap.
  static std::vector<int> layersOf(int id) {
    std::vector<int> layers;
    for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id))) layers.push_back(corner.layer);
    return layers;
  }
  static std::string lastQuestion() {
    return script::boxes().empty() ? "" : script::boxes().back().text;
  }

  /// All routes, whatever their order and direction.
  static std::multiset<std::vector<int>> copper() {
    // Sums and a distance read the same from either end: {10, 10} to {40, 10} gives 50, 20 and 30.
    // Segments have five numbers, vias two, and shared copper counts once per connection.
    std::multiset<std::vector<int>> all;
    for (int id = 1; id <= boardHeader().connectionCount; ++id) {
      const DbConn& c = *ConnGetPtr(id);
      for (int i = 0; i < lastCorner(c); ++i) {
        const DbCrn &a = c.corner[i], &b = c.corner[i + 1];
        if (a.layer) all.insert({a.x + b.x, a.y + b.y, std::abs(a.x - b.x), a.layer, a.width});
        if (a.via) all.insert({a.x, a.y});
      }
    }
    return all;
  }

  TestFrame frame;
  platform::WindowId window = nullptr;
};
