// The hand goes up to the menu bar with something in it, and comes back. A command there works on
// what was clicked, where that was clicked.
#include "editor/routing/hand.h"
#include "platform/keys.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/latest.h"

using namespace person;

namespace {

// Tests grasp a part by a pad, so this asks for the pad's own place, pad 1 unless told otherwise.
// The database answers in its own units; the tests reckon in mils.
Point padOf(const char* part, int pad = 1) {
  DbSymPad found;
  SymGetPadIdx(CompFind(part), pad, &found);
  return inMils({found.x, found.y});
}
Point placeOfPart(const char* part) {
  const DbComp& c = *CompGetPtr(CompFind(part));
  return inMils({c.x, c.y});
}
// Goes through the text records from id 1 until one has exactly these words, so the first of
// several equal texts wins. The words must be on the board, since nothing else ends the loop. The
// middle of the box is taken before the change to mils: 100 and 500 give 300.
Point middleOf(const char* words) {
  DbText text;
  int id = 0;
  do TextGet(++id, &text);
  while (std::string(text.text) != words);
  return inMils({(text.xMin + text.xMax) / 2, (text.yMin + text.yMax) / 2});
}

// A click that can carry modifier keys. The pixel is worked out from the view as it is at that
// moment, so a zoom has to come before this call.
void clickWith(Point place, int modifiers) {
  pointAt(place);
  script::click(activeWindow(), pixelOf(place), script::Button::Left, modifiers), rest();
}

constexpr Point kElsewhere{1500, 1500};

// One thing that can be held, and how to get hold of it. The place is a function because pads and
// texts can be asked for only once a board is open, while the table is constant.
struct Pick {
  const char* what;
  int tool;
  Point (*place)();
  // Also decides how take() goes on: with a modifier the click merely picks, and a further command
  // puts the thing into the hand.
  int modifiers = script::kNone;
  // Where the round trip test puts the thing down. The segment has its own goal, 25 mils to the
  // right of where it is grasped.
  Point to = kElsewhere;
};
// Tests refer to rows by index: 0 is the part, 2 the text, 6 the track. A new row belongs at the
// end, or those numbers must follow. Some rows share a place on purpose: at 1000, 0 Shift decides
// between the whole outline and its side, and at 2225, 650 the tool decides between the track and
// its segment.
constexpr Pick kPicks[] = {
    {"a part", kComponentTool, [] { return padOf("R9"); }},
    {"two parts", kComponentTool, [] { return padOf("R9"); }, script::kShift},
    {"a text", kTextTool, [] { return middleOf("EIGHT LIGHTS"); }},
    {"an outline", kObstacleTool,
     [] {
       return Point{1000, 0};
     },
     script::kShift},
    {"its side", kObstacleTool,
     [] {
       return Point{1000, 0};
     }},
    {"its corner", kObstacleTool,
     [] {
       return Point{0, 0};
     }},
    {"a track", kRouteTool,
     [] {
       return Point{2225, 650};
     }},
    {"a segment",
     cmd::kStartSegmentEditing,
     [] {
       return Point{2225, 650};
     },
     script::kNone,
     {2250, 650}},
};

class MenuBar : public AtTheDemo {
 protected:
  void SetUp() override {
    AtTheDemo::SetUp();
    // With 70 mils between grid points, a thing put back by rounding to the grid would show as
    // moved: 1000 would become 980.
    constexpr double kCoarse = 0.07;  // inches; parts and texts lie beside it
    changeHeader([](dbView& header) {
      header.placementGridX = header.placementGridY = lengthOfInches(kCoarse);
      header.detailGridX = header.detailGridY = lengthOfInches(kCoarse);
    });
  }

  // Zooms out first, so that the places can be clicked whatever the last round left in view. A
  // plain click already leaves the thing in the hand. With Shift, row 1 adds R3 to R9 and row 3
  // picks the outline alone, then both are taken up by the follow command.
  static void take(const Pick& pick) {
    choose(cmd::kZoomAll), choose(pick.tool);
    clickWith(pick.place(), pick.modifiers);
    if (!pick.modifiers) return;
    if (pick.tool == kComponentTool) clickWith(padOf("R3"), script::kShift);
    choose(cmd::kFollowPointer);
  }
};

// The thing is carried off before its properties are confirmed without a change. That must leave
// neither a new place nor an entry in the count of edits, which would tell even if the stored data
// came out equal.
TEST_F(MenuBar, WhatIsTakenThereLiesInItsPlace) {
  const StoredBoard before;
  const unsigned edit = numberOfLastEdit();
  for (const Pick& pick : kPicks) {
    SCOPED_TRACE(pick.what);
    take(pick), pointAt(kElsewhere);
    chooseInMenuBar(cmd::kProperties, kOk);
    press(platform::VK_ESCAPE), press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
    EXPECT_EQ(numberOfLastEdit(), edit);
  }
}

// The answer must be waiting before Tab is pressed, because the key opens the dialog that uses it.
void lookFor(const std::string& name) {
  script::dialog("set 57706 " + name + ", " + kOk), press(platform::VK_TAB);
}

TEST_F(MenuBar, WhatWasTakenStaysWhenAnotherThingIsLookedFor) {
  const StoredBoard before;
  const unsigned edit = numberOfLastEdit();
  for (const Pick& pick : kPicks) {
    SCOPED_TRACE(pick.what);
    // Looks for another part, then for R9, which in the first rows is itself in the hand, and then
    // for R9 again after a visit to the menu bar.
    for (const auto& [name, looksIntoMenu] :
         {std::pair{"C7", false}, {"R9", false}, {"R9", true}}) {
      take(pick), pointAt(kElsewhere);
      if (looksIntoMenu) goToMenuBar();
      lookFor(name);
      EXPECT_EQ(inMils({Ui->mouseX, Ui->mouseY}), padOf(name));
      // This click would put down at kElsewhere whatever still followed the pointer; the
      // comparison after the loop shows that it does not.
      click(kElsewhere), press(platform::VK_ESCAPE), press(platform::VK_ESCAPE);
    }
    EXPECT_EQ(StoredBoard().changesSince(before), "");
    EXPECT_EQ(numberOfLastEdit(), edit);
  }
}

// The snapshot follows the command for online checks, so nothing that command stores is counted as
// a change. Without the assertion a missed track would pass unnoticed, as an empty hand changes
// nothing either.
TEST_F(MenuBar, ATrackStaysAlsoWhereThePathIsFound) {
  choose(cmd::kOnlineChecks);
  const StoredBoard before;
  for (const int tool : {kPlainPathTool, kViaPathTool, kSteerTool}) {
    choose(tool), clickWith({2225, 650}, script::kNone);
    ASSERT_TRUE(holdsConnection());
    pointAt({2300, 700}), lookFor("C7"), press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(before), "") << LangStr(tool);
  }
}

// The counterpart to the tests above: here the search completes the command. Finding R3 names the
// partner of the swap, and finding C7 adds the new text to the board, with no click in between.
// The old places are read first because the swap overwrites them.
TEST_F(MenuBar, WhatIsNewOrWaitsForAPartnerGoesToWhatIsLookedFor) {
  const Point r9 = placeOfPart("R9"), r3 = placeOfPart("R3");
  take(kPicks[0]), choose(cmd::kSwap), lookFor("R3");
  EXPECT_EQ(placeOfPart("R9"), r3);
  EXPECT_EQ(placeOfPart("R3"), r9);
  const int texts = boardHeader().textCount;
  take(kPicks[2]), press(platform::VK_INSERT), lookFor("C7");
  EXPECT_EQ(boardHeader().textCount, texts + 1);
}

// A plain carry gives the expected board and is undone; then the same carry is made with detours
// and must end alike. The assertion rules out a carry that did nothing, which would make the two
// equal for the wrong reason.
TEST_F(MenuBar, WhatComesBackIsPutDownAsIfItHadNotBeenThere) {
  for (const Pick& pick : kPicks) {
    SCOPED_TRACE(pick.what);
    const StoredBoard before;
    take(pick), click(pick.to), press(platform::VK_ESCAPE);
    const StoredBoard expected;
    ASSERT_NE(expected, before);
    choose(cmd::kUndo);
    take(pick);
    // Two trips, so that an offset left over from one return would add up.
    for (int way = 0; way < 2; ++way) goToMenuBar(), moveHand({200, 100});
    click(pick.to), press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(expected), "");
    choose(cmd::kUndo);
  }
}

// The goal is measured by a plain carry instead of written down: R9 is held by a pad, so its own
// place is not where the click was.
TEST_F(MenuBar, WhatIsHeldWhileAMenuZoomsIsPutDownWhereTheHandIs) {
  take(kPicks[0]), click(kElsewhere);
  const Point place = placeOfPart("R9");
  choose(cmd::kUndo), take(kPicks[0]);
  chooseInMenuBar(cmd::kZoomIn), click({1000, 1200}), press(platform::VK_ESCAPE);
  choose(cmd::kZoomAll), click(kElsewhere);
  EXPECT_EQ(placeOfPart("R9"), place);
}

// A dialog that opens over the drawing is no leaving.
TEST_F(MenuBar, ADialogOfAKeyLeavesThingsWhereTheyAre) {
  take(kPicks[6]), moveHand(pixelOf({2400, 900}));
  const Point before{Ui->mouseX, Ui->mouseY};
  script::dialog(kOk), press('W');
  EXPECT_EQ((Point{Ui->mouseX, Ui->mouseY}), before);
}

// Also its tracks, which have followed it turned.
TEST_F(MenuBar, WhatIsTurnedOnTheWayGoesBackAsIfTurnedInItsPlace) {
  // Keeps the stored board before undoing, so both runs start from the same one and differ in the
  // way alone. Locking from the menu bar is what ends the carry.
  const auto turned = [](auto onTheWay) {
    take(kPicks[0]), onTheWay();
    press('R'), chooseInMenuBar(cmd::kLock);
    const StoredBoard board;
    choose(cmd::kUndo);
    return board;
  };
  const StoredBoard inPlace = turned([] {});
  EXPECT_EQ(turned([] { pointAt({700, 900}), pointAt(kElsewhere); }).changesSince(inPlace), "");
}

TEST_F(MenuBar, WhatIsTurnedOnTheWayKeepsItsTracksWhenItComesBack) {
  // A segment on layer 0 has no copper. Connection ids run from 1 up to the count, so the loop
  // covers the whole board.
  const auto openPieces = [] {
    int64_t open = 0;
    for (int id = boardHeader().connectionCount; id > 0; --id)
      open += std::ranges::count(segmentsOf(*ConnGetPtr(id)), 0, &DbCrn::layer);
    return open;
  };
  const Point near = moved(padOf("R9"), {200, 100});
  int64_t open[2];
  // The flag is also the index: 0 holds the count for the direct way, 1 the count after the
  // detour.
  for (const bool looksIntoMenu : {false, true}) {
    take(kPicks[0]), pointAt(near), press('R');
    if (looksIntoMenu) goToMenuBar(), moveHand({10, 10});
    click(near), open[looksIntoMenu] = openPieces();
    choose(cmd::kUndo);
  }
  EXPECT_EQ(open[1], open[0]);
}

// Its menu opens over the drawing: the hand has not left.
TEST_F(MenuBar, APartIsLockedWhereItWasCarriedTo) {
  // A plain carry gives the place to expect. In the second carry the choice must be set before the
  // right click, since that click opens the menu which uses it.
  take(kPicks[0]), click(kElsewhere);
  const Point place = placeOfPart("R9");
  choose(cmd::kUndo), take(kPicks[0]), pointAt(kElsewhere);
  script::menuChoice(cmd::kLock);
  script::click(activeWindow(), pixelOf(kElsewhere), script::Button::Right), rest();
  EXPECT_EQ(placeOfPart("R9"), place);
  EXPECT_TRUE(CompGetPtr(CompFind("R9"))->flags & kCompLocked);
}

// The second copy command comes before the first copy has moved, so it must add nothing: 20
// records become 21, not 22.
TEST_F(MenuBar, ASecondCopyIsNoneWhileNobodyHasMovedTheFirst) {
  for (const auto& [pick, kind] : {std::pair{0, +kKindComponent}, {2, +kKindText}}) {
    const int before = recordCount(kind);
    take(kPicks[pick]), chooseInMenuBar(cmd::kCopyPicked), chooseInMenuBar(cmd::kCopyPicked);
    click(kElsewhere), press(platform::VK_ESCAPE);
    EXPECT_EQ(recordCount(kind), before + 1) << kPicks[pick].what;
    choose(cmd::kUndo);
  }
}

TEST_F(MenuBar, ACopyThatWasCarriedStaysWhenTheNextIsMade) {
  // What may come between carrying the first copy and asking for the next. Following the pointer
  // is switched twice in the third row, which ends with the copy in the hand again.
  constexpr std::pair<const char*, void (*)()> kMeanwhile[] = {
      {"nothing", [] {}},
      {"it gets a value",
       [] { script::dialog("set 57417 47k, " + kOk), choose(cmd::kProperties); }},
      {"it rests for a moment", [] { choose(cmd::kFollowPointer), choose(cmd::kFollowPointer); }},
      {"a look into a menu", [] { goToMenuBar(), moveHand(pixelOf(kElsewhere)); }},
  };
  const auto placeOf = [](int id) { return inMils({CompGetPtr(id)->x, CompGetPtr(id)->y}); };
  for (const auto& [what, happens] : kMeanwhile) {
    // Read anew in each round, as the copies are not undone. From 20 parts the round leads to 22,
    // and the first copy has id 21. Of the two later commands the second adds nothing, because the
    // copy has not moved since.
    const int before = boardHeader().componentCount;
    take(kPicks[0]), choose(cmd::kNewItem), pointAt(kElsewhere);
    const Point place = inMils({Ui->snappedX, Ui->snappedY});
    happens();
    for (int time = 0; time < 2; ++time) choose(cmd::kNewItem);
    click({1900, 1500}), press(platform::VK_ESCAPE);
    ASSERT_EQ(boardHeader().componentCount, before + 2) << what;
    EXPECT_EQ(placeOf(before + 1), place) << what;
  }
}

Point centreOfView() { return {boardHeader().viewCentreX, boardHeader().viewCentreY}; }
// The thread itself sleeps, so whatever falls due meanwhile is dealt with by the rest() that
// follows.
void restForAWhile() {
  std::this_thread::sleep_for(std::chrono::milliseconds(750));
  rest();
}

TEST_F(MenuBar, TheViewFollowsWhatIsCarriedOverItsEdge) {
  prefs.autoPan = 1;
  const platform::Rect view = platform::clientRect(activeWindow());
  // Pixels just inside the left, right and lower edge. The upper one behaves differently and has
  // its own test.
  const platform::Point edges[] = {{3, 200}, {view.right - 3, 200}, {300, view.bottom - 3}};
  for (const platform::Point edge : edges) {
    take(kPicks[0]);
    const Point before = centreOfView();
    moveHand({300, 200}), moveHand(edge), moveHand({edge.x - 1, edge.y - 1}), rest();
    EXPECT_NE(centreOfView(), before) << edge.x << "," << edge.y;
    press(platform::VK_ESCAPE), restForAWhile();
  }
}

// The hand has gone on to the scroll bar, where people click more than once.
TEST_F(MenuBar, AClickRightAfterTheViewHasFollowedChangesNothing) {
  prefs.autoPan = 1;
  const platform::Rect view = platform::clientRect(activeWindow());
  const platform::Point middle = view.centre();
  const StoredBoard before;
  for (const platform::Point edge : {platform::Point{view.right - 3, 200}, {200, 3}}) {
    take(kPicks[0]), moveHand({300, 200}), moveHand(edge), moveHand({edge.x, edge.y - 1}), rest();
    // At the upper edge the view follows only after a stay; at the right one it has followed at
    // once.
    if (edge.y < 200) restForAWhile();
    // A few pixels on from the middle, in the direction the hand was going: in a view of 800 by
    // 600 this is 412, 300 for the right edge and 400, 288 for the upper.
    const platform::Point goneOn{middle.x + (edge.y < 200 ? 0 : 12),
                                 middle.y - (edge.y < 200 ? 12 : 0)};
    script::doubleClick(activeWindow(), goneOn), rest();
    script::click(activeWindow(), goneOn), rest();
    EXPECT_EQ(StoredBoard().changesSince(before), "");
    EXPECT_NE(AltGetDepth(), 0) << "it is no longer in the hand";
    EXPECT_NE(Ui->movedX, 0) << "the status line has forgotten how far it was carried";
    press(platform::VK_ESCAPE), restForAWhile();
  }
}

TEST_F(MenuBar, AClickOnTheDrawingCountsAlsoWhenTheViewHasFollowed) {
  prefs.autoPan = 1;
  const platform::Rect view = platform::clientRect(activeWindow());
  const platform::Point right{view.right - 1, 200}, left{0, 200}, bottom{300, view.bottom - 1};
  // goneOn is how many pixels the hand moves sideways before it clicks. Going back or staying
  // counts at once; going on in the same direction counts after a pause.
  const struct {
    platform::Point edge;
    int goneOn;
    bool atOnce;
  } clicks[] = {{right, -40, true}, {left, 0, true}, {bottom, 0, true}, {right, 60, false}};
  for (const auto& [edge, goneOn, atOnce] : clicks) {
    const StoredBoard before;
    take(kPicks[0]), moveHand({300, 200});
    for (const int way : {1, 0}) moveHand({edge.x, edge.y - way});
    rest();
    if (!atOnce) restForAWhile();
    // Asked of the platform, since the pointer need not be at the edge any more once the view has
    // followed.
    const platform::Point hand = platform::fromScreen(activeWindow(), platform::mousePosition());
    script::click(activeWindow(), {hand.x + goneOn, hand.y}), rest();
    EXPECT_NE(StoredBoard().changesSince(before), "") << edge.x << "," << edge.y << " " << goneOn;
    press(platform::VK_ESCAPE), choose(cmd::kUndo), restForAWhile();
  }
}

// The button goes down within the strip at the edge and the hand wavers by one pixel until it is
// released.
TEST_F(MenuBar, AClickAtItsEdgeLeavesTheViewWhenTheHandTrembles) {
  prefs.autoPan = 1;
  const Point before = centreOfView();
  moveHand({40, 200}), moveHand({4, 200}), script::pressButton(activeWindow(), {4, 200});
  for (const int x : {5, 4, 5}) moveHand({x, 200}), rest();
  script::releaseButton(activeWindow(), {5, 200}), rest();
  EXPECT_EQ(centreOfView(), before);
}

// There it may be on its way to the menu bar. A hand that rests sends no moves.
TEST_F(MenuBar, TheViewFollowsOverItsUpperEdgeWhenTheHandStaysThere) {
  prefs.autoPan = 1;
  // The zoom in take() sets the view, so this centre also holds for the second take() further
  // down. It is compared after three cases that must leave the view alone, and the last must raise
  // it.
  take(kPicks[0]);
  const Point before = centreOfView();
  goToMenuBar(), restForAWhile();
  EXPECT_EQ(centreOfView(), before) << "in the menu bar";
  moveHand({200, 5}), moveHand({200, 3}), press(platform::VK_ESCAPE), restForAWhile();
  EXPECT_EQ(centreOfView(), before) << "with nothing in hand";
  take(kPicks[0]), moveHand({200, 5}), moveHand({200, 3}), rest();
  EXPECT_EQ(centreOfView(), before) << "on the way";
  restForAWhile();
  EXPECT_GT(centreOfView().y, before.y);
}

}  // namespace
