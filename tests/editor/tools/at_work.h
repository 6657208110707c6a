// A small board in the design window, and a person who works on it with mouse and menu.
#pragma once

#include "editor/shell/files/board_environment.h"
#include "editor/shell/frame/status.h"
#include "editor/tools/tools.h"
#include "support/design_view.h"
#include "support/menu_bar.h"
#include "support/stored_board.h"
#include "zibdb/color_rules.h"
#include "zibdb/edit_level.h"

namespace script = platform::script;

inline const std::string kOk = "click 31340", kCancel = "click 31342";

// GoogleTest calls this to print a Point when a comparison fails.
inline void PrintTo(const Point& p, std::ostream* out) { *out << p.x << "," << p.y; }

/// U1 has four pads in a row, U2 two; the nets A and B join them. All grids are 100.
class AtWork : public DesignView {
 protected:
  using Places = std::vector<Point>;

  // Connection 1 belongs to net A and connection 2 to net B; the tests address them by these
  // numbers. The window is not opened here but in start(), so a test can still change the board
  // before it is first drawn.
  AtWork() {
    StatusInit();
    loadStrokeFont();
    for (const int layer : {1, 2}) {
      DbLev record = *LevGetPtr(layer);
      record.flags = kLayerRouting;
      LevPut(layer, &record);
    }
    board.padstack(1, kShapeRound, 100, 100);
    board.color(kRuleHighlight, 1, 0xFFFFFF);
    board.color(0, 0, 0);
    // A different colour for each layer lets pixel comparisons tell them apart.
    for (const int layer : {0, 1, 2}) board.color(1, layer, 0x00FF00 + 100 * layer);
    u1 = board.component("U1", {2000, 2000}).pad({0, 0}).pad({400, 0}).pad({800, 0}).pad({1200, 0});
    u2 = board.component("U2", {6000, 3000}).pad({0, 0}).pad({400, 0});
    board.connect({u1, 1}, {u2, 1}, "A");
    board.connect({u1, 3}, {u2, 2}, "B");
    write("Hello", {4000, 800});
    changeHeader([](dbView& header) {
      header.placementGridX = header.placementGridY = header.detailGridX = header.detailGridY = 100;
    });
    prefs.textHeightDimension = 0.075;
    prefs.openArrowDimension = 1;
    prefs.autoPan = prefs.hollowPads = 0;
    prefs.userClass = 1;  // a beep in place of a box that stays for a while
  }

  // Fails a test whose script could not be carried out. A fixture that overrides this has to call
  // it, or such faults go unnoticed.
  void TearDown() override { EXPECT_EQ(script::faults(), std::vector<std::string>{}); }

  // With a negative owner such as -u2 the text belongs to that component, and the place is
  // relative to its origin.
  void write(const char* words, Point at, int owner = 0) {
    const int id = board.text(words, at, owner);
    DbText text;
    TextGet(id, &text);
    text.layer = 1, text.height = 200, text.strokeWidth = 20;
    TextPut(id, &text);
  }

  void start(int tool) {
    // The comma puts both calls under the condition, so a later start() changes the tool and keeps
    // window and layer.
    if (!window) open(), WinSetLayer(1);
    Ui->followsPointer = true;
    command(tool);
  }
  void command(int id) {
    // Has to be a named object, as it must last until the command below has run.
    const person::WayToBars way(person::needsBars(id));
    DesignView::command(id);
  }
  void point(Point p) { script::moveMouse(window, pixelOf(p.x, p.y)), script::settle(); }
  void click(Point p, int modifiers = script::kNone) {
    point(p);
    script::click(window, pixelOf(p.x, p.y), script::Button::Left, modifiers);
    script::settle();
  }
  void clicks(const Places& places) {
    for (const Point p : places) click(p);
  }
  // The pointer goes to the first corner beforehand, so the drag doesn't begin with a jump.
  void box(Point from, Point to) {
    point(from), drag(pixelOf(from.x, from.y), pixelOf(to.x, to.y));
  }
  void key(int virtualKey) { script::pressKey(window, virtualKey), script::settle(); }

  /// The status line, once the editor has come to rest.
  static std::string status() {
    showChangedPrompt();
    return Ui->block->status;
  }

  static Point originOf(int id) { return {CompGetPtr(id)->x, CompGetPtr(id)->y}; }

  template <class Record>
  static Places placesOf(const Record* record) {
    Places places;
    for (const DbCrn& c : std::span(record->corner, record->cornerCount))
      places.push_back(placeOf(c));
    return places;
  }

  /// Gives the connection these corners, routed on layer 1.
  static void route(int id, const Places& places) {
    const ScratchConn connection;
    ConnGet(id, connection.get());
    connection->cornerCount = 0;
    for (const Point p : places)
      connection->corner[connection->cornerCount++] = {p.x, p.y, 40, 0, 1, 0, 0, 0};
    ConnPut(id, connection.get());
  }

  // The first check keeps a tool that did nothing from passing. After that a single undo has to
  // restore the whole board, so the edit must have been one step.
  void expectUndoTo(const StoredBoard& before) {
    EXPECT_NE(StoredBoard(), before);
    command(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }

  int u1, u2;
};
