/*
 * Drags one segment of a track through a series of pointer positions and compares the corners that
 * result. The first tests feed SegmentDrag directly: a path becomes a HeldRoute, a pointer
 * position a Step, and the shape is read back as text. The later ones drive the same kind of drag
 * through the editor with commands, mouse and keys, and read the connection back from the
 * database. There a segment is gripped first, then one move is spent on the grip, and the moves
 * after it drag.
 */
#include <gtest/gtest.h>

#include <random>

#include "editor/base/octant.h"
#include "editor/edits/connection_corners.h"
#include "editor/routing/hand.h"
#include "editor/routing/slide/drag.h"
#include "support/design_view.h"
#include "support/menu_bar.h"
#include "zibdb.h"

namespace {

using Path = std::vector<Point>;
constexpr int kTrackWidth = 20, kGrid = 100;

Path pathOf(const DbConn& route) {
  Path path;
  for (const DbCrn& corner : cornersOf(route)) path.push_back(placeOf(corner));
  return path;
}

std::string textOf(const Path& path) {
  std::string text;
  for (const Point p : path) text += "(" + std::to_string(p.x) + "," + std::to_string(p.y) + ")";
  return text;
}

// Appends at cornerCount, which starts at zero through the empty initialiser, so the path must fit
// into the route's corner array. A segment is named by the index of the corner where it begins.
HeldRoute routeOver(const Path& path, int segment) {
  HeldRoute held{.route = {}, .segment = segment};
  held.route.fromComp = 1;  // not a ring
  for (const Point p : path)
    held.route.corner[held.route.cornerCount++] = {p.x, p.y, kTrackWidth, 0, 1, 0, 0, 0};
  return held;
}

// isAllowed accepts whatever shape it is asked about, so a refused move comes from elsewhere, such
// as neighbours that would cross.
SegmentDrag::Step stepTo(Point pointer, bool ninety = false, bool slideOnly = false) {
  return {.pointer = pointer,
          .rules = {.ninety = ninety, .snapToGrid = true, .step = kGrid, .unit = 10, .hair = 3},
          .width = kTrackWidth,
          .slideOnly = slideOnly,
          .isAllowed = [](const DbConn&) { return true; }};
}

const Path kStraight{{0, 0}, {4000, 0}};
const Path kBridge{{0, 0}, {1000, 1000}, {5000, 1000}, {6000, 0}};
const Path kGate{{0, 0}, {0, 1000}, {4000, 1000}, {4000, 0}};
const Path kChamfer{{0, 0}, {3000, 0}, {4000, 1000}, {4000, 4000}};

// In the first case the flat segment of kBridge goes up from y 1000 to 1500. Its neighbours rise
// at 45 degrees, so its ends move inwards by the same 500, to (1500,1500) and (4500,1500). At y
// 3000 both ends would meet, which is why a pointer at 9000 leaves the shape reached at 2000.
struct DragCase {
  const char* name;
  Path before;
  int segment;
  Path pointer;  ///< from the grip on
  Path after;
  // slideOnly shifts a stretch up to the pointer and leaves the rest: kStraight pulled to
  // (2000,500) is back on its old line at (2500,0).
  bool ninety = false, slideOnly = false;
};

// clang-format off
const DragCase kDrags[] = {
    {"diagonal neighbours grow", kBridge, 1, {{3000, 1000}, {3000, 1500}},
     {{0, 0}, {1500, 1500}, {4500, 1500}, {6000, 0}}},
    {"and lean over beyond their far corners", kBridge, 1, {{3000, 1000}, {3000, 0}, {3000, -700}},
     {{0, 0}, {700, -700}, {5300, -700}, {6000, 0}}},
    {"too far leaves the last shape", kBridge, 1, {{3000, 1000}, {3000, 2000}, {3000, 9000}},
     {{0, 0}, {2000, 2000}, {4000, 2000}, {6000, 0}}},
    {"square neighbours", kGate, 1, {{2000, 1000}, {2100, 300}},
     {{0, 0}, {0, 300}, {4000, 300}, {4000, 0}}, true},
    {"pad to pad gets square jogs", kStraight, 0, {{2000, 0}, {2000, 500}},
     {{0, 0}, {0, 500}, {4000, 500}, {4000, 0}}},
    {"a diagonal grows out of the pad", kChamfer, 0, {{1500, 0}, {1500, 400}},
     {{0, 0}, {400, 400}, {3400, 400}, {4000, 1000}, {4000, 4000}}},
    {"a diagonal runs along its neighbours", kChamfer, 1, {{3500, 500}, {3000, 1000}},
     {{0, 0}, {2000, 0}, {4000, 2000}, {4000, 4000}}},
    {"a grip near a corner cuts it off", kGate, 1, {{3900, 1000}, {3700, 800}},
     {{0, 0}, {0, 1000}, {3500, 1000}, {4000, 500}, {4000, 0}}},
    {"the tip of two diagonals is cut off", {{0, 0}, {2000, 2000}, {4000, 0}}, 1,
     {{3000, 1000}, {2000, 1500}}, {{0, 0}, {1500, 1500}, {2500, 1500}, {4000, 0}}},
    {"a pad off the grid draws the pointer", {{0, 30}, {0, 1000}, {4000, 1000}, {4000, -900}}, 1,
     {{2000, 1000}, {2000, 0}}, {{0, 30}, {4000, 30}, {4000, -900}}},
    {"a grip near a corner slides in the 90-degree style", kGate, 1, {{100, 1000}, {1500, 400}},
     {{0, 0}, {0, 400}, {1500, 400}, {1500, 1000}, {4000, 1000}, {4000, 0}}, true},
    {"a slide from the pad", kStraight, 0, {{2000, 0}, {2000, 500}},
     {{0, 0}, {500, 500}, {2000, 500}, {2500, 0}, {4000, 0}}, false, true},
    {"a slide stops at the corner before", kGate, 1, {{2000, 1000}, {2000, -500}},
     {{0, 0}, {2000, 0}, {2000, 1000}, {4000, 1000}, {4000, 0}}, true, true},
    {"a slide that would stick out", kStraight, 0, {{2000, 0}, {3900, 500}}, kStraight, false, true},
};
// clang-format on

/// The eight ways to turn and mirror a board.
Path seenAs(Path path, int view) {
  // Views 4 to 7 mirror x first and then turn by view % 4 quarters, so view 6 is the mirrored
  // board turned twice.
  for (Point& p : path) p = turned(view < 4 ? p : Point{-p.x, p.y}, view % 4 * kQuarterTurn);
  return path;
}

TEST(SegmentDrag, MakesTheSameShapesInEveryDirection) {
  Board board;
  for (const DragCase& c : kDrags) {
    for (int view = 0; view < 8; ++view) {
      const Path pointer = seenAs(c.pointer, view);
      SegmentDrag drag(routeOver(seenAs(c.before, view), c.segment), pointer[0],
                       stepTo({}, c.ninety).rules, false);
      // One drag takes the positions in order, the grip itself first, because a refused move falls
      // back on the shape reached before it.
      for (const Point at : pointer) drag.splitFindPath(stepTo(at, c.ninety, c.slideOnly));
      EXPECT_EQ(textOf(pathOf(drag.shape().route)), textOf(seenAs(c.after, view)))
          << c.name << ", view " << view;
    }
  }
}

TEST(SegmentDrag, KeepsEndsAndAnglesWhereverThePointerGoes) {
  Board board;
  std::mt19937 random(1);
  // The remainder becomes an int before 6 is taken off, as the generator's unsigned values would
  // wrap below zero. The result lies within 600 of value, in whole grid steps.
  const auto near = [&](int value) { return value + (int(random() % 13) - 6) * kGrid; };
  for (const DragCase& c : kDrags) {
    for (int run = 0; run < 40; ++run) {
      const int segment = int(random() % (c.before.size() - 1));
      // The low bits of run pick the case: 1 the 90-degree style, 2 slide only, 4 a grip in the
      // middle. Without 4, bit 8 grips the start, else the end. Run 5 thus drags the middle in the
      // 90-degree style, and 40 runs meet each combination at least twice.
      const bool ninety = run & 1, slideOnly = run & 2;
      const Point a = c.before[segment], b = c.before[segment + 1];
      Point at = run & 4 ? Point{middle(a.x, b.x), middle(a.y, b.y)} : run & 8 ? a : b;
      SegmentDrag drag(routeOver(c.before, segment), at, stepTo({}, ninety).rules, false);
      for (int move = 0; move < 30; ++move) {
        at = {near(at.x), near(at.y)};
        drag.splitFindPath(stepTo(at, ninety, slideOnly));
        const Path path = pathOf(drag.shape().route);
        ASSERT_TRUE(path.front() == c.before.front() && path.back() == c.before.back());
        for (size_t i = 1; i < path.size(); ++i)
          ASSERT_TRUE(isOctilinear(path[i - 1], path[i]))
              << textOf(c.before) << " segment " << segment << " run " << run << textOf({at})
              << ": " << textOf(path);
      }
    }
  }
}

TEST(SegmentDrag, OneStepOfAFineGridIsMeant) {
  Board board;
  // The step of 5 lies just above the hair of 3, so it has to count as a move, and both diagonals
  // follow by 5.
  constexpr int kFineGrid = 5;
  SegmentDrag::Step step = stepTo({3000, 1000 + kFineGrid});
  step.rules.step = kFineGrid;
  SegmentDrag drag(routeOver(kBridge, 1), {3000, 1000}, step.rules, false);
  EXPECT_TRUE(drag.splitFindPath(step));
  EXPECT_EQ(textOf(pathOf(drag.shape().route)), "(0,0)(1005,1005)(4995,1005)(6000,0)");
}

/// The pads of a metric footprint lie off an inch grid, and tracks to them a little off the square.
TEST(SegmentDrag, SlidesADiagonalBetweenTracksAHairOffTheSquare) {
  Board board;
  for (const int off : {-3, 0, 3}) {
    // The pointer takes the diagonal from x + y = 2000 to 3000, and its neighbours become exactly
    // square at the pads. With off = 3 the corners are (3,2997) and (2997,3), which still add up
    // to 3000.
    const Path before{{off, 4000}, {0, 2000}, {2000, 0}, {4000, off}};
    SegmentDrag drag(routeOver(before, 1), {1000, 1000}, stepTo({}).rules, false);
    EXPECT_TRUE(drag.splitFindPath(stepTo({1500, 1500})));
    EXPECT_EQ(textOf(pathOf(drag.shape().route)),
              textOf({{off, 4000}, {off, 3000 - off}, {3000 - off, off}, {4000, off}}));
  }
}

TEST(SegmentDrag, SlidesBetweenPadsAHairOutOfLine) {
  Board board;
  for (const int off : {-3, -1, 1, 3}) {
    const Path before{{0, 0}, {4000, off}};
    SegmentDrag alongside(routeOver(before, 0), {2000, 0}, stepTo({}).rules, false);
    alongside.splitFindPath(stepTo({2500, 0}));
    EXPECT_EQ(textOf(pathOf(alongside.shape().route)), textOf(before));
    for (const bool slideOnly : {false, true}) {
      for (const int aside : {-500, 500}) {
        SegmentDrag drag(routeOver(before, 0), {2000, 0}, stepTo({}).rules, false);
        EXPECT_TRUE(drag.splitFindPath(stepTo({2000, aside}, false, slideOnly)));
        // A full drag moves the whole segment and adds square jogs at both pads. A slide returns
        // at 45 degrees to (2500,0), and the hair stays in the last segment.
        EXPECT_EQ(textOf(pathOf(drag.shape().route)),
                  slideOnly ? textOf({{0, 0}, {500, aside}, {2000, aside}, {2500, 0}, {4000, off}})
                            : textOf({{0, 0}, {0, aside}, {4000, aside}, {4000, off}}));
      }
    }
  }
}

/// The other half has a layer or a width of its own.
TEST(SegmentDrag, LeavesTheOtherHalfOfAStraightRunAsItIs) {
  Board board;
  std::mt19937 random(1);
  const Path ways[] = {{{-500, 500}, {0, 0}, {3000, 0}, {6000, 0}},
                       {{0, 0}, {2000, 2000}, {6000, 6000}, {6000, 9000}}};
  int moves = 0;
  for (int run = 0; run < 600; ++run) {
    const Path path = seenAs(ways[run % 2], int(random() % 8));
    const int held = run % 2 ? int(random() % 2) : 1 + int(random() % 2);
    // The indices of the two straight segments add up to 3 or to 1, which gives the other from the
    // held one. The greater is the corner between them: segments 1 and 2 meet at corner 2.
    const int other = run % 2 ? 1 - held : 3 - held, joint = std::max(held, other);
    HeldRoute route = routeOver(path, held);
    DbCrn* const corner = route.route.corner;
    corner[joint].via = 1;
    // A corner carries the layer and width of the segment that starts at it, so this changes the
    // other half alone.
    run & 2 ? void(corner[other].layer = 2) : void(corner[other].width = 3 * kTrackWidth);
    const DbCrn from = corner[other];
    const Point a = placeOf(corner[held]), b = placeOf(corner[held + 1]);
    const int part = int(random() % 11);
    Point at{a.x + (b.x - a.x) / 10 * part, a.y + (b.y - a.y) / 10 * part};
    SegmentDrag drag(route, at, stepTo({}, run & 4).rules, false);
    for (int move = 0; move < 20; ++move) {
      at = moved(at, {(int(random() % 13) - 6) * kGrid, (int(random() % 13) - 6) * kGrid});
      moves += drag.splitFindPath(stepTo(at, run & 4));
      const auto segments = segmentsOf(drag.shape().route);
      // The drag may add or remove corners before the other half and so shift its index, therefore
      // it is sought by its places, layer and width.
      EXPECT_TRUE(std::ranges::any_of(segments,
                                      [&](const DbCrn& one) {
                                        return placeOf(one) == placeOf(from) &&
                                               placeOf((&one)[1]) == path[other + 1] &&
                                               one.layer == from.layer && one.width == from.width;
                                      }))
          << textOf(path) << " segment " << held << textOf({at}) << ": "
          << textOf(pathOf(drag.shape().route));
    }
  }
  // Of 12000 attempts a fair number must be accepted, since a track that never moved would pass
  // the checks above without proving anything.
  EXPECT_GT(moves, 1000);
}

TEST(SegmentDrag, MovesNoCopperOutsideTheCheckedWindow) {
  Board board;
  // The window ends at x 3000, while the segment runs on to 5000, so its far part must stay. The
  // copper rises to y 1300 as far as the pointer, then falls back to the old line at (2300,1000).
  UrState.innerBox = {-1000, -1000, 3000, 3000};
  SegmentDrag drag(routeOver(kBridge, 1), {2000, 1000}, stepTo({}).rules, true);
  ASSERT_TRUE(drag.splitFindPath(stepTo({2000, 1300})));
  EXPECT_EQ(textOf(pathOf(drag.shape().route)),
            textOf({{0, 0}, {1300, 1300}, {2000, 1300}, {2300, 1000}, {5000, 1000}, {6000, 0}}));
}

// ------------------------------------------------------------------------------------- the mode

class SplitMode : public DesignView {
 protected:
  const Path before{{1000, 1000}, {2000, 2000}, {6000, 2000}, {7000, 1000}};
  int route = 0;

  SplitMode() {
    prefs.autoPan = prefs.autoTool = 0;
    board.color(0, 0, 0);
    for (const int layer : {0, 1, 2}) board.color(1, layer, 0x00FF00 + 100 * layer);
    changeHeader([](dbView& header) { header.resolution = 10; });
    // Layers 1 and 2 can be routed and those above are unused. The clearances set here are one
    // grid step.
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      DbLev record = *LevGetPtr(layer);
      record.flags = layer <= 2 ? kLayerRouting : kLayerUnused;
      record.padToPad = record.trackToPad = record.trackToTrack = kGrid;
      record.viaToVia = record.padToVia = record.trackToVia = kGrid;
      LevPut(layer, &record);
    }
    board.padstack(1, kShapeRound, 50, 50);
    DbSf strategy;
    SfGet(&strategy);
    strategy.layerUse[1] = strategy.layerUse[2] = 1;
    SfPut(&strategy);
    route = lay("A", before);
    // Net B runs level with the segment that grip() takes, 1000 above it, and is the obstacle for
    // the online checks.
    lay("B", {{3000, 3000}, {5000, 3000}});
  }

  // Connects a new pad at each end of the path and then overwrites the connection's corners with
  // the path. The net allows widths from 20 to 40, which leaves room for widening.
  int lay(const std::string& net, const Path& path) {
    const int from = board.component((net + "1").c_str(), path.front()).pad({0, 0});
    const int to = board.component((net + "2").c_str(), path.back()).pad({0, 0});
    const int id = board.connect({from, 1}, {to, 1}, net.c_str());
    DbConn connection;
    ConnGet(id, &connection);
    connection.cornerCount = int16_t(path.size());
    std::ranges::copy(cornersOf(routeOver(path, 0).route), connection.corner);
    ConnPut(id, &connection);
    DbNet rules = *NetGetPtr(connection.net);
    rules.minWidth = rules.connWidth = kTrackWidth;
    rules.maxWidth = 2 * kTrackWidth;
    NetPut(connection.net, &rules);
    return id;
  }

  void command(int id) {
    const person::WayToBars way(person::needsBars(id));
    DesignView::command(id);
  }
  void point(Point at) {
    platform::script::moveMouse(window, pixelOf(at.x, at.y));
    platform::script::settle();
  }
  void click(Point at) { drag(pixelOf(at.x, at.y), pixelOf(at.x, at.y)); }

  // Needs an open window. Afterwards the next position given by the test is the first that drags.
  void grip() {
    command(cmd::kStartSegmentEditing);
    click({3800, 2000});
    point({3900, 2000});  // the first move only takes the pointer back to the grip
  }

  std::string stored() const { return textOf(pathOf(*ConnGetPtr(route))); }
};

TEST_F(SplitMode, StoresAtTheClickAsOneStepToUndo) {
  open();
  grip();
  point({4000, 2300});
  point({4000, 2500});
  EXPECT_EQ(stored(), textOf(before));
  click({4000, 2500});
  EXPECT_EQ(stored(), textOf({{1000, 1000}, {2500, 2500}, {5500, 2500}, {7000, 1000}}));
  EXPECT_FALSE(isEditing());
  command(cmd::kUndo);
  EXPECT_EQ(stored(), textOf(before));
}

/// A segment does not follow the pointer as other things do.
TEST_F(SplitMode, LeavesTheHandAsItWasWhenAnotherToolIsChosen) {
  open();
  grip();
  command(kRouteTool);
  command(IDM_LET_GO), command(IDM_LET_GO);
  EXPECT_FALSE(isEditing());
  // The flag is not the drag's own but the editor's, so it has to be on once the mode is gone.
  EXPECT_TRUE(Ui->followsPointer);
}

TEST_F(SplitMode, BeginsWithItsKeyOverASegment) {
  open();
  command(cmd::kDefaultRouting);
  point({3800, 2000});
  platform::script::pressKey(window, 'S');
  platform::script::settle();
  EXPECT_TRUE(isEditing());
  point({3900, 2000});  // the first move only takes the pointer back to the grip
  click({4000, 2500});
  EXPECT_EQ(stored(), textOf({{1000, 1000}, {2500, 2500}, {5500, 2500}, {7000, 1000}}));
}

TEST_F(SplitMode, AnUnsteadyClickBringsNoTrackOntoTheGrid) {
  const Path offTheGrid{{1030, 4030}, {2030, 5030}, {6030, 5030}, {7030, 4030}};
  route = lay("C", offTheGrid);
  open();
  command(cmd::kStartSegmentEditing);
  click({3800, 5030});
  point({3900, 5030});  // the first move only takes the pointer back to the grip
  // The pointer wanders 30 below the track and 270 above it, then comes back to its line. The 30
  // left along the track must not pull it to y 5000.
  for (const Point at : {Point{3830, 5000}, {3800, 5300}, {3830, 5030}}) point(at);
  click({3830, 5030});
  EXPECT_FALSE(isEditing());
  EXPECT_EQ(stored(), textOf(offTheGrid));
}

TEST_F(SplitMode, SlidesAlsoWhereNewTracksAreLaidInCurves) {
  open();
  command(cmd::kStartSegmentEditing);
  command(cmd::kCurves);
  grip();
  click({4000, 2500});
  EXPECT_EQ(stored(), textOf({{1000, 1000}, {2500, 2500}, {5500, 2500}, {7000, 1000}}));
}

TEST_F(SplitMode, SlidesNextToAnArcAndCutsNothing) {
  DbConn track;
  ConnGet(route, &track);
  EXPECT_TRUE(insertCorner(track, 2, {6000, 1000}));  // its centre
  // Corner 3 is now the centre, 1000 away from both (6000,2000) and (7000,1000), so the last
  // diagonal has become a quarter circle.
  track.corner[3].flags = kCornerArc;
  ConnPut(route, &track);
  open();
  grip();
  click({4000, 2500});
  const DbConn& now = *ConnGetPtr(route);
  EXPECT_NE(stored(), textOf(pathOf(track)));
  // A layer of 0 marks an unrouted link, so non-zero layers throughout mean that the drag tore
  // nothing open.
  EXPECT_TRUE(std::ranges::all_of(segmentsOf(now), &DbCrn::layer));
  EXPECT_EQ(std::ranges::count_if(cornersOf(now), isArc), 1);
}

TEST_F(SplitMode, LeavesNoTraceWhenLetGoAfterARepaint) {
  open();
  grip();
  point({4000, 2500});
  command(cmd::kZoomAll);
  EXPECT_TRUE(isEditing());
  point({4000, 2600});
  command(IDM_LET_GO);
  EXPECT_EQ(stored(), textOf(before));
  EXPECT_FALSE(isEditing());
  EXPECT_FALSE(holdsConnection());
}

TEST_F(SplitMode, TakesTheSegmentToALayerThatMayBeRouted) {
  open();
  grip();
  // Layer 3 may not be routed here, so the drag goes on. Layer 2 may: the segment goes there, the
  // drag ends, and both its ends get vias.
  command(cmd::kFirstLayer + 3);
  EXPECT_TRUE(isEditing());
  command(cmd::kFirstLayer + 2);
  EXPECT_FALSE(isEditing());
  const DbCrn* const corner = ConnGetPtr(route)->corner;
  EXPECT_EQ(corner[1].layer, 2);
  EXPECT_EQ(corner[2].layer, 1);
  EXPECT_TRUE(corner[1].via && corner[2].via);
}

TEST_F(SplitMode, WidensTheSegmentWhereItHasBeenDragged) {
  open();
  grip();
  point({4000, 2500});
  // Widening ends the drag where it stands, so place and width are stored together. The diagonal
  // before the segment keeps its 20.
  command(cmd::kWider);
  EXPECT_FALSE(isEditing());
  EXPECT_EQ(Board::corner(route, 1), (Point{2500, 2500}));
  EXPECT_EQ(ConnGetPtr(route)->corner[0].width, kTrackWidth);
  EXPECT_EQ(ConnGetPtr(route)->corner[1].width, kTrackWidth + 10);
}

TEST_F(SplitMode, GoesOnWhenNoWidthIsGiven) {
  open();
  grip();
  point({4000, 2500});
  // The answer is scripted beforehand because the dialog opens inside the command.
  platform::script::dialog("click 31342");
  command(cmd::kChangeWidth);
  EXPECT_TRUE(isEditing());
  EXPECT_EQ(stored(), textOf(before));
  command(IDM_LET_GO);
}

TEST_F(SplitMode, SlidesFromTheOtherEndAfterAnExchange) {
  open();
  grip();
  // From here only a stretch slides. After the exchange the track counts from (7000,1000), so the
  // stretch on that side moves and returns at 45 degrees from (4000,2500) to (3500,2000).
  command(cmd::kEditSegment);
  command(cmd::kExchangeEnds);
  click({4000, 2500});
  EXPECT_EQ(
      stored(),
      textOf({{7000, 1000}, {5500, 2500}, {4000, 2500}, {3500, 2000}, {2000, 2000}, {1000, 1000}}));
}

TEST_F(SplitMode, UnroutesNoDiagonalThatIsToSlideNextToALink) {
  // Layer 0 turns the flat segment into a link beside the held diagonal. The click at (6500,1500)
  // still lies on that diagonal, where x + y is 8000, so nothing has to move aside.
  ConnGetPtr(route)->corner[1].layer = 0;
  open();
  command(cmd::kStartSegmentEditing);
  click({6200, 1800});
  point({6300, 1800});
  command(cmd::kEditSegment);
  point({6500, 1500});
  click({6500, 1500});
  EXPECT_FALSE(isEditing());
  EXPECT_EQ(stored(), textOf(before));
}

TEST_F(SplitMode, StopsShortOfAnotherNetWithOnlineChecks) {
  open();
  command(cmd::kOnlineChecks);
  grip();
  ASSERT_TRUE(UrState.routeWindowMap);
  point({4000, 2300});
  // At y 3000 the segment would lie on net B. The drag keeps the shape from y 2300, and the click
  // stores that one.
  point({4000, 3000});
  click({4000, 3000});
  EXPECT_EQ(stored(), textOf({{1000, 1000}, {2300, 2300}, {5700, 2300}, {7000, 1000}}));
}

}  // namespace
