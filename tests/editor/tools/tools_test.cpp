// The editing tools, worked with mouse and menu in the design window.
#include "editor/tools/tools.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "support/design_view.h"
#include "support/editor_run.h"
#include "zibdb/corners.h"

using namespace platform;

namespace {

class Tools : public DesignView {
 protected:
  Tools() {
    board.padstack(1, kShapeRound, 100, 100);
    board.color(0, 0, 0);
    for (const int layer : {0, 1, 2}) board.color(1, layer, 0x00FF00 + 100 * layer);
    // Pin n of U1 lies at x = 2000 + 400 * (n - 1). The tests click on pins by these places.
    u1 = board.component("U1", {2000, 2000}).pad({0, 0}).pad({400, 0}).pad({800, 0}).pad({1200, 0});
    u2 = board.component("U2", {6000, 3000}).pad({0, 0}).pad({400, 0});
    // Connection 1 joins the first pins and connection 2 joins pin 3 of U1 to pin 2 of U2. Pins 2
    // and 4 of U1 stay free, and the tests below count on these numbers.
    board.connect({u1, 1}, {u2, 1}, "A");
    board.connect({u1, 3}, {u2, 2}, "B");
    board.text("Hello", {4000, 800});
    changeHeader([](dbView& header) {
      // All places used by the tests are multiples of 100, so snapping leaves them where they are.
      header.placementGridX = header.placementGridY = header.detailGridX = header.detailGridY = 100;
    });
    prefs.textHeightDimension = 0.075;
    prefs.openArrowDimension = 1;
    // A view that scrolled by itself would shift the pixels for which the clicks are worked out.
    prefs.autoPan = 0;
  }

  void start(int tool) {
    // The window is opened only once, so a test can call this again to change tools.
    if (!window) open();
    Ui->dragInitialised = true;
    command(tool);
  }
  // Settling lets the editor handle the move before the next input arrives.
  void point(::Point p) { script::moveMouse(window, pixelOf(p.x, p.y)), script::settle(); }
  void click(::Point p, int modifiers = script::kNone) {
    point(p);
    script::click(window, pixelOf(p.x, p.y), script::Button::Left, modifiers);
    script::settle();
  }
  static ::Point originOf(int id) { return {CompGetPtr(id)->x, CompGetPtr(id)->y}; }

  /// What a person would see of the board, whatever the order of its records.
  static std::multiset<std::vector<int>> contents() {
    // A multiset keeps duplicates, so an item lost or doubled shows even if another lies in the
    // same place.
    std::multiset<std::vector<int>> all;
    for (int id = 1; id <= header().componentCount; ++id)
      all.insert({kKindComponent, CompGetPtr(id)->x, CompGetPtr(id)->y, CompGetPtr(id)->rotation});
    // Puts the kind first and then every corner in turn, so lines of different kinds never compare
    // equal.
    const auto add = [&](std::vector<int> line, const auto& record) {
      for (const DbCrn& c : std::span(record.corner, record.cornerCount))
        line.insert(line.end(), {c.x, c.y});
      all.insert(line);
    };
    for (int id = 1; id <= header().connectionCount; ++id) add({kKindConnection}, *ConnGetPtr(id));
    for (int id = 1; id <= header().obstacleCount; ++id) add({kKindObstacle}, *ObsGetPtr(id));
    DbText text;
    for (int id = 1; id <= header().textCount; ++id)
      TextGet(id, &text), all.insert({kKindText, text.x, text.y, text.rotation});
    return all;
  }

  static std::set<std::vector<int>> pinsInNets() {
    std::set<std::vector<int>> pins;
    for (int id = 1; id <= header().connectionCount; ++id) {
      // Pins are named by the part's uid, because record numbers can change when a part is deleted
      // and comes back. An end with part 0 has no pin and is left out.
      const DbConn& c = *ConnGetPtr(id);
      if (c.fromComp) pins.insert({CompGetPtr(c.fromComp)->uid, c.fromPin, c.net});
      if (c.toComp) pins.insert({CompGetPtr(c.toComp)->uid, c.toPin, c.net});
    }
    return pins;
  }

  int u1, u2;
};

TEST_F(Tools, AComponentIsMovedWithItsConnectionsAndLeavesNoTrace) {
  start(kComponentTool);
  const auto before = contents();
  const auto untouched = freshPicture();
  click({2000, 2000});
  point({3000, 3500});
  // The zoom in the middle of the move must leave no trace either. The view is set back to the
  // whole board at the end, or the pictures could not be compared.
  command(cmd::kZoomIn), command(IDM_LET_GO), command(IDM_LET_GO), command(cmd::kZoomAll);
  EXPECT_EQ(contents(), before);
  EXPECT_TRUE(picture() == untouched);

  click({2000, 2000});
  // Four quarter turns add up to none, so the part must land with its first pin, and the end of
  // connection 1, exactly at the click.
  for (int turn = 0; turn < 4; ++turn) command(cmd::kRotate);
  click({3000, 3500});
  EXPECT_EQ(originOf(u1), (::Point{3000, 3500}));
  EXPECT_EQ(board.corner(1, 0), (::Point{3000, 3500}));
  command(cmd::kUndo);
  EXPECT_EQ(contents(), before);
}

TEST_F(Tools, ADimensionIsSevenRecordsAndOneUndo) {
  start(kDimensionTool);
  const auto before = contents();
  click({1000, 4000}), click({9000, 4000});
  // The board's outline is obstacle 1 already, so the dimension adds six, and obstacle 2 is the
  // first of them.
  ASSERT_EQ(header().obstacleCount, 7);
  EXPECT_EQ(placeOf(ObsGetPtr(2)->corner[0]), (::Point{1000 + 3375, 4000 + 1125}));
  const auto placed = contents();
  // A dimension that was begun and let go must leave nothing, not even a step to undo.
  click({1000, 4000}), command(IDM_LET_GO);
  EXPECT_EQ(contents(), placed);
  command(cmd::kUndo);
  EXPECT_EQ(contents(), before);
  // A second undo takes back the first one, so it brings the dimension back.
  command(cmd::kUndo);
  EXPECT_EQ(contents(), placed);
}

TEST_F(Tools, TheWholeBoardMovesAsOneBlock) {
  start(kBlockTool);
  const auto before = contents();
  point({5000, 2500});
  command(cmd::kBlockSelectAll), command(cmd::kFollowPointer);
  // The block was taken up at {5000, 2500}, so this click moves everything by {500, 200}: U2 from
  // {6000, 3000} to {6500, 3200}, and the outline's first corner from {0, 0} to {500, 200}.
  click({5500, 2700});
  EXPECT_EQ(originOf(u2), (::Point{6500, 3200}));
  EXPECT_EQ(board.corner(1, 0), (::Point{2500, 2200}));
  EXPECT_EQ(placeOf(ObsGetPtr(1)->corner[0]), (::Point{500, 200}));
  command(cmd::kUndo);
  EXPECT_EQ(contents(), before);
}

TEST_F(Tools, ADeletedComponentComesBackAlsoAfterASave) {
  start(kComponentTool);
  const auto before = contents();
  const auto pins = pinsInNets();
  click({2000, 2000}), command(cmd::kDelete);
  ASSERT_EQ(header().componentCount, 1);
  // Saving must not throw away what undo needs to restore the deleted part with its nets.
  ASSERT_TRUE(DbSave("without.zib", 0));
  command(cmd::kUndo);
  EXPECT_EQ(contents(), before);
  EXPECT_EQ(pinsInNets(), pins);
}

TEST_F(Tools, PinsAboveADeletedOneMoveDown) {
  prefs.allowCompEdits = 1;
  start(kPinTool);
  // This is pin 2 of U1. The old pin 3 takes its number, so connection 2 must now start at pin 2.
  click({2400, 2000}), command(cmd::kDelete);
  EXPECT_EQ(SymPads(CompGetPtr(u1)->footprint), 3);
  EXPECT_EQ(ConnGetPtr(2)->fromPin, 2);
}

TEST_F(Tools, AnOutlineIsDrawnCornerByCornerAndClosed) {
  start(cmd::kNewObstacle);
  for (const ::Point p : {::Point{7000, 500}, {9000, 500}, {9000, 1500}}) click(p);
  command(cmd::kFinish);
  ASSERT_EQ(header().obstacleCount, 2);
  // Three corners are clicked, and finishing adds the two that close the shape.
  EXPECT_EQ(ObsGetPtr(2)->cornerCount, 5);
}

TEST_F(Tools, AConnectionBringsAFreePinIntoTheNet) {
  start(kConnectionTool);
  // From the free pin 2 of U1 to pin 1 of U2, which is in net A; the new connection must take that
  // net.
  click({2400, 2000}), click({6000, 3000}), command(IDM_LET_GO);
  ASSERT_EQ(header().connectionCount, 3);
  EXPECT_EQ(ConnGetPtr(3)->net, Board::net("A"));
}

// A new tool or mode joins this test by a line in one of these lists.
constexpr int kTools[] = {kComponentTool, kPinTool,   kTextTool,    kObstacleTool,
                          kDimensionTool, kBlockTool, kMeasureTool, kErrorTool};
// Nothing here deletes or copies, because the test below keeps reading parts 1 and 2 and expects
// the nets to stay as they were.
constexpr int kCommands[] = {cmd::kRotate, cmd::kMirror,       cmd::kFollowPointer, cmd::kFinish,
                             cmd::kArc,    cmd::kEditSegment,  cmd::kExchangeEnds,  cmd::kRedraw,
                             IDM_LET_GO,   cmd::kOppositeSide, cmd::kUndo};

TEST_F(Tools, RandomWorkLeavesASoundBoard) {
  // A fixed seed gives the same sequence each time, so a failure can be repeated. A new entry in
  // the lists above changes the sequence.
  std::mt19937 random(1);
  const auto any = [&](int count) { return int(random() % count); };
  const auto somewhere = [&] {
    const ::Point part = originOf(1 + any(2));
    // One time in three the origin of a part, so that clicks often hit something; otherwise a grid
    // point from {0, 0} to {9900, 4900}.
    return any(3) == 0 ? part : ::Point{100 * any(100), 100 * any(50)};
  };
  const auto nets = pinsInNets();
  // With eight tools, 48 runs give each of them six turns.
  for (int run = 0; run < 48; ++run) {
    SCOPED_TRACE(run);
    start(kTools[run % std::size(kTools)]);
    for (int step = 0; step < 8; ++step) {
      // Both places are drawn even if the step needs only one or none.
      const ::Point a = somewhere(), b = somewhere();
      // Of five outcomes one is a drag, one a command and three are clicks; every fourth click or
      // so holds Shift.
      switch (any(5)) {
        case 0:
          drag(pixelOf(a.x, a.y), pixelOf(b.x, b.y));
          break;
        case 1:
          command(kCommands[any(std::size(kCommands))]);
          break;
        default:
          click(a, any(4) == 0 ? script::kShift : script::kNone);
      }
    }
    command(IDM_LET_GO), command(IDM_LET_GO);
    ASSERT_EQ(AltGetDepth(), 0);
    ASSERT_EQ(pinsInNets(), nets);
    const auto done = contents();
    // Undo and undo again must end where the work ended, whether or not this run changed anything.
    command(cmd::kUndo), command(cmd::kUndo);
    ASSERT_EQ(contents(), done);
  }
  ASSERT_EQ(DbSave("worked.zib", 0), 1);
  const int active = GetActiveDatabase();
  // Loading can make another database the active one. This check does not stop the test, so the
  // old one is set active again even if loading fails.
  EXPECT_EQ(DbLoadExtended("worked.zib", 0), 1);
  SetActiveDatabase(active);
}

// In the whole editor, with copying and deleting too. WORKED_BOARD names another board for it.
class DemoBoard : public testing::TestWithParam<int> {};

TEST_P(DemoBoard, SurvivesRandomWorkAndLoadsAgain) {
  const char* const other = std::getenv("WORKED_BOARD");
  std::filesystem::copy(other ? other : installationFolder() + "/demo.ZIB", "demo.ZIB");
  startEditor("demo");
  prefs.userClass = 1;
  prefs.autoPan = 0;
  script::settle();
  // The parameter is both the mode to switch on, with 0 for none, and the seed, so each mode gets
  // its own repeatable sequence.
  if (GetParam() != 0) send(GetParam());
  send(cmd::kZoomAll), script::settle();
  std::mt19937 random(GetParam());
  const auto any = [&](int count) { return int(random() % count); };
  const auto nearAPart = [&] {
    // Numbers run from 1 to componentCount. At least one part must be left, or the remainder
    // divides by zero.
    const DbComp& part = *CompGetPtr(1 + any(header().componentCount));
    // Half the time the part's origin itself, otherwise up to 19 pixels away on a diagonal.
    const int away = any(2) * any(20);
    // The view has to be prepared before board places are turned into pixels, as the work may have
    // changed the zoom or the window.
    ViewDcPrepare(1);
    return platform::Point{ViewPixelX(part.x) + away, ViewPixelY(part.y) - away};
  };
  for (int run = 0; run < 16; ++run) {
    SCOPED_TRACE(run);
    send(kTools[run % std::size(kTools)]);
    for (int step = 0; step < 8; ++step, script::settle()) {
      const platform::Point at = nearAPart();
      script::moveMouse(activeWindow(), at);
      // Of eight outcomes 0 to 3 click, 4 makes a new item, 5 deletes, and 6 and 7 take a command
      // from the list.
      if (const int what = any(8); what < 4)
        script::click(activeWindow(), at);
      else
        send(what == 4   ? cmd::kNewItem
             : what == 5 ? cmd::kDelete
                         : kCommands[any(std::size(kCommands))]);
    }
    send(IDM_LET_GO), send(IDM_LET_GO), script::settle();  // an ended outline becomes a block
    ASSERT_EQ(AltGetDepth(), 0);
  }
  // Saved and loaded while the editor still runs; only then is it ended.
  ASSERT_EQ(DbSave("worked.zib", 0), 1);
  EXPECT_EQ(DbLoadExtended("worked.zib", 0), 1);
  script::end();
}

INSTANTIATE_TEST_SUITE_P(InEveryKind, DemoBoard,
                         testing::Values(0, int{cmd::kOnlineChecks}, int{cmd::kPlaceMode}));

}  // namespace
