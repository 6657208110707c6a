// What is in a person's hand stays as it is until it is moved, turned or changed.
#include "editor/edits/edit_entries.h"
#include "editor/routing/hand.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/status.h"
#include "platform/keys.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/corners.h"
#include "zibdb/database_visit.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"

using namespace person;

namespace {

// These tests act on the demo board as a person would, with clicks, keys, commands and answers to
// boxes, and check what holding something does to the board. Small helpers put a part, a text, a
// track or a copy into the hand; tables pair such acts with a name and an expected result, and the
// tests run through them. StoredBoard compares the stored data, numberOfLastEdit() shows whether
// an undo step was added, and isBoardModified() whether there is something to save. Places are in
// mils, so what is read from the database passes through inMils().
Point padOf(const char* part, int pad = 1) {
  DbSymPad found;
  SymGetPadIdx(CompFind(part), pad, &found);
  return inMils({found.x, found.y});
}

/// In the middle of the longest segment.
Point someTrack() {
  // A board without a routed segment gives (0, 0). The middle of the longest segment is as far
  // from pads and corners at its ends as a click on a track can be.
  Point middle{};
  int longest = 0;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id))) {
      const DbCrn& end = (&corner)[1];
      const int length = DistPointPoint(corner.x, corner.y, end.x, end.y);
      // Layer 0 has no copper to click on. Of several segments with the same length the first one
      // stays, so repeated calls on an unchanged board give the same point.
      if (corner.layer == 0 || length <= longest) continue;
      longest = length;
      middle = inMils({(corner.x + end.x) / 2, (corner.y + end.y) / 2});
    }
  }
  return middle;
}

void pickPart() { choose(kComponentTool), click(padOf("R9")); }
void pickText() {
  choose(kTextTool);
  DbText text;
  // Ids start at 1. A text with an owner is part of a footprint, so the loop runs on to the first
  // text of the board itself, and it needs one to end.
  int id = 0;
  do TextGet(++id, &text);
  while (text.owner != 0);
  click(inMils({text.x, text.y}));
  // A failed ASSERT in a helper leaves the helper only; the test that called it goes on with the
  // failure noted.
  ASSERT_GT(AltGetDepth(), 0);
}
/// For a command.
void holdTrack() {
  choose(kRouteTool), pointAt(someTrack());
  // The shift key has to be given with the click, so this goes to the script directly and then
  // rests as the other helpers do.
  script::click(activeWindow(), pixelOf(someTrack()), script::Button::Left, script::kShift), rest();
}
void pickTrack(int tool) { choose(tool), click(someTrack()); }

/// It hangs on the pointer then.
void add(int command, const std::string& inDialog = "") {
  // The answer must be waiting before the command opens its dialog. Commands that ask nothing,
  // such as a copy, leave it empty.
  if (!inDialog.empty()) script::dialog(inDialog);
  choose(command);
  ASSERT_GT(AltGetDepth(), 0) << lastBox();
  pointAt({1500, 1500});
}

struct Act {
  const char* name;
  void (*act)();
};

// Each act must end with an empty hand and an unchanged board. The lambdas capture nothing, so
// they become plain function pointers and the table can be constexpr. The acts run one after
// another on the same board, so one that leaves something behind also disturbs the next.
constexpr Act kActs[] = {
    {"a part is clicked twice", [] { pickPart(), click(padOf("R9")); }},
    {"a part is clicked, then Escape", [] { pickPart(), press(platform::VK_ESCAPE); }},
    {"a box is drawn around parts, then Escape",
     [] {
       choose(kComponentTool), drag({2050, 500}, {2500, 1100});
       ASSERT_GT(AltGetDepth(), 0);
       press(platform::VK_ESCAPE);
     }},
    {"the properties of a part are confirmed",
     [] { pickPart(), script::dialog(kOk), choose(cmd::kProperties); }},
    {"a part is swapped with itself", [] { pickPart(), choose(cmd::kSwap), click(padOf("R9")); }},
    {"a part is turned all the way round",
     [] {
       pickPart();
       // The turns add up to a full circle, so any offset that a single turn left behind would
       // show as a change.
       for (int turn = 0; turn < 4; ++turn) choose(cmd::kRotate);
       click(padOf("R9"));
     }},
    {"a part is turned over and back",
     [] {
       pickPart(), choose(cmd::kOppositeSide), choose(cmd::kOppositeSide);
       click(padOf("R9"));
     }},
    {"the dialog of a text is confirmed",
     [] { pickText(), script::dialog(kOk), choose(cmd::kProperties), press(platform::VK_ESCAPE); }},
    {"a finished track is finished",
     [] { choose(kRouteTool), pointAt(someTrack()), press('F'), press(platform::VK_ESCAPE); }},
    {"a track is slid nowhere",
     [] { pickTrack(cmd::kStartSegmentEditing), click(someTrack()), press(platform::VK_ESCAPE); }},
    {"a new part, then Escape",
     [] {
       choose(kComponentTool);
       add(cmd::kNewComponent, set(kReference, "R99") + set(kFootprint, "C0603") + kOk);
       press(platform::VK_ESCAPE);
     }},
    {"a copy of a part, then Escape",
     [] { pickPart(), add(cmd::kCopyPicked), press(platform::VK_ESCAPE); }},
    {"a copy of a part, then Delete",
     [] { pickPart(), add(cmd::kCopyPicked), choose(cmd::kDelete); }},
    {"a copy of a part, its dialog is confirmed, then Escape",
     [] {
       pickPart(), add(cmd::kCopyPicked);
       script::dialog(kOk), choose(cmd::kProperties), press(platform::VK_ESCAPE);
     }},
    {"a new free via, then Escape", [] { add(cmd::kNewFreeVia, kOk), press(platform::VK_ESCAPE); }},
    {"a new text, then Escape",
     [] { add(cmd::kNewText, "set 51829 HELLO, " + kOk), press(platform::VK_ESCAPE); }},
};

class InHand : public ByHandAtTheDemo {
 protected:
  static Point placeOf(const char* part) {
    // This is the part's stored origin, which need not be where its first pad lies, so it is not
    // interchangeable with padOf().
    const DbComp& c = *CompGetPtr(CompFind(part));
    return inMils({c.x, c.y});
  }
};

TEST_F(InHand, WhatIsNotChangedLeavesTheLastEditToBeUndone) {
  // The same command enters a window here and leaves it at the end of the round; 0 stays in the
  // first window.
  for (const int window : {0, +cmd::kOnlineChecks, +cmd::kPlaceMode}) {
    if (window) choose(window);
    const StoredBoard before;
    // Moving R2 by 100 mils each way is a real edit for the undo below to find. If an act stored
    // an empty step of its own, the undo would take back that step and leave R2 where it was moved
    // to.
    choose(kComponentTool), click(padOf("R2"));
    click({padOf("R2").x + 100, padOf("R2").y + 100});
    const StoredBoard board;
    for (const Act& act : kActs) {
      const unsigned edit = numberOfLastEdit();
      act.act();
      EXPECT_EQ(AltGetDepth(), 0) << act.name;
      EXPECT_EQ(StoredBoard().changesSince(board), "") << act.name << ", in window " << Ui->kind;
      EXPECT_EQ(numberOfLastEdit(), edit) << act.name << ", in window " << Ui->kind;
    }
    choose(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
    if (window) choose(window);
  }
}

struct Pick {
  const char* name;
  int tool;
  Point at;
  int modifiers = script::kNone;
};

// The places fit what drawThings() draws. The side is picked at (171, 1815), halfway between its
// corners (113, 1813) and (229, 1817), and the matrix at x 2013, where its drag began.
constexpr Pick kPicks[] = {
    {"a corner of the board", kObstacleTool, {60, 0}},
    {"a corner of a triangle", kObstacleTool, {229, 1817}},
    {"a side of it", kObstacleTool, {171, 1815}},
    {"all of it", kObstacleTool, {215, 1817}, script::kShift},
    {"a line of a matrix", kMatrixTool, {2013, 1800}},
    {"a dimension", kDimensionTool, {613, 1713}},
};

/// All of it lies off the grid in the end.
void drawThings() {
  const auto setGrid = [](int mils) {
    changeHeader([=](dbView& header) {
      header.placementGridX = header.placementGridY = lengthOfInches(mils * mil);
      header.detailGridX = header.detailGridY = header.placementGridX;
    });
  };
  constexpr int kFine = 1, kCoarse = 70;
  // The fine grid lets clicks land on places such as 113. The grid of 70 set at the end has points
  // at 70 and 140 around it, so what was drawn lies beside the grid.
  setGrid(kFine);
  // The first side rises 4 mils over 116, which no multiple of 45 degrees allows.
  prefs.anyAngleRouting = 1;
  choose(cmd::kFirstLayer + LevFind("SSTOP")), choose(cmd::kNewObstacle);
  for (const Point corner : {Point{113, 1813}, {229, 1817}, {197, 1913}, {113, 1813}})
    click(corner);
  press(platform::VK_ESCAPE);
  choose(kMatrixTool), drag({2013, 1713}, {2213, 1913}), click({2113, 1813});
  choose(kDimensionTool), click({113, 1713}), click({613, 1713}), press(platform::VK_ESCAPE);
  setGrid(kCoarse);
}

TEST_F(InHand, WhatLiesOffTheGridStaysThereUntilItIsMoved) {
  // Take x 2013 and grid points counted from 0. It snaps to 2030, and so does 2043, but 1983 snaps
  // to 1960. The snapped pointer has then changed although the hand has hardly moved, and that
  // must not count as a move.
  constexpr int kTremble = 30;  // less than half a step of the grid, and on one side over its line
  constexpr void (*kEnds[])(Point) = {
      [](Point at) { click(at); },
      [](Point at) {
        click({at.x - kTremble, at.y});
      },
      [](Point at) {
        click({at.x + kTremble, at.y});
      },
      [](Point at) { choose(cmd::kFollowPointer), choose(cmd::kFollowPointer), click(at); },
      [](Point at) {
        for (int turn = 0; turn < 4; ++turn) choose(cmd::kRotate);
        click(at);
      },
  };
  // Saving first makes isBoardModified() false, so at the end it can show that putting things down
  // did not mark the board as changed.
  drawThings(), choose(cmd::kSave);
  const StoredBoard board;
  const unsigned edit = numberOfLastEdit();
  for (const Pick& pick : kPicks) {
    for (const auto& end : kEnds) {
      // The index of the end is its distance from the start of the array, which works only because
      // the loop holds a reference and not a copy.
      SCOPED_TRACE(pick.name + (" " + std::to_string(&end - kEnds)));
      choose(pick.tool), pointAt(pick.at);
      script::click(activeWindow(), pixelOf(pick.at), script::Button::Left, pick.modifiers);
      rest();
      ASSERT_GT(AltGetDepth(), 0);
      // What lies still would not notice a trembling hand, so following is switched on before the
      // end is tried.
      if (!Ui->followsPointer) choose(cmd::kFollowPointer);
      end(pick.at), press(platform::VK_ESCAPE);
      EXPECT_EQ(StoredBoard().changesSince(board), "");
      EXPECT_TRUE(numberOfLastEdit() == edit && !isBoardModified());
    }
  }
}

TEST_F(InHand, APlugIsTurnedOverWhereItsPadsAreWhateverMarksItsFirstOne) {
  const Point first = padOf("J2"), last = padOf("J2", 6);
  // The plug is put down by a click on the same point where it was picked. Pads 1 and 6 must have
  // changed places exactly, so it turns about the middle between them and not about its first pad.
  choose(kComponentTool), click(first), choose(cmd::kOppositeSide), click(first);
  EXPECT_EQ(padOf("J2"), last);
  EXPECT_EQ(padOf("J2", 6), first);
}

TEST_F(InHand, ATrackThatIsClickedTwiceStays) {
  const StoredBoard board;
  const unsigned edit = numberOfLastEdit();
  for (const int tool :
       {int{cmd::kDefaultRouting}, int{kManualShoveTool}, int{cmd::kStartSegmentEditing}}) {
    // The choice of angles is made after the tool and before the first click, so it already holds
    // when the track is picked up.
    for (const int style : {cmd::kAngles135, cmd::kAnyAngle}) {
      // Both clicks fall on the same point, so the track gets no new course and no edit may be
      // stored for it.
      choose(tool), choose(style), click(someTrack()), click(someTrack());
      press(platform::VK_ESCAPE);
      EXPECT_EQ(StoredBoard().changesSince(board), "") << tool << " " << style;
      EXPECT_EQ(numberOfLastEdit(), edit) << tool << " " << style;
    }
  }
}

TEST_F(InHand, APartThatIsLetGoLeavesNothingToSaveNorToTellTheSchematic) {
  for (const int command : {+cmd::kCopyPicked, +cmd::kOppositeSide, +cmd::kRotate}) {
    // Each command changes the held part, and Escape has to take back the change together with the
    // marks that ask for a save and for a note to the schematic.
    pickPart(), choose(command), pointAt({1500, 1500}), press(platform::VK_ESCAPE);
    EXPECT_FALSE(isBoardModified()) << command;
    EXPECT_FALSE(boardHeader().flags & kBoardBackAnnotationDue) << command;
  }
}

TEST_F(InHand, APartIsLetGoWhenWhatItWasPickedForIsCancelled) {
  for (const int command : {+cmd::kDelete, +cmd::kProperties, +cmd::kChangeFootprint}) {
    // The part has only been clicked here, for the sake of the command, so cancelling the command
    // also empties the hand.
    pickPart(), script::answer(platform::Answer::Cancel), choose(command);
    EXPECT_EQ(AltGetDepth(), 0) << command;
    // This time the part has already been moved, so a cancel must leave it in the hand with the
    // status line as it was.
    pickPart(), pointAt({1500, 1500}), choose(IDM_IDLE);
    const std::string status = Ui->block->status;
    script::answer(platform::Answer::Cancel), chooseInPlace(command);
    EXPECT_GT(AltGetDepth(), 0) << command << " drops a part that has moved";
    EXPECT_EQ(Ui->block->status, status) << command;
    press(platform::VK_ESCAPE);
  }
}

TEST_F(InHand, WhatWasOnlyClickedIsLetGoWhenItsDialogIsCancelled) {
  const StoredBoard board;
  // The plus turns the lambda into a function pointer, the type that pickText has in the list.
  for (const auto& pick : {pickText, +[] { choose(kObstacleTool), click({1000, 0}); }}) {
    pick();
    ASSERT_GT(AltGetDepth(), 0);
    // No dialog answer is set beforehand, so nothing confirms this dialog.
    choose(cmd::kProperties);
    EXPECT_EQ(AltGetDepth(), 0);
    // If the text or outline still hung on the pointer, this click would put it down elsewhere and
    // the comparison would show it.
    click({1500, 1500}), press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(board), "");
  }
}

TEST_F(InHand, AnOutlineThatWasOnlyClickedIsStoredWhenItsDialogIsConfirmed) {
  constexpr Point kSide{1000, 0}, kCorner{0, 0};
  const StoredBoard before;
  // A side and a corner are both tried, as the same confirmed width of 33 mils has to be stored
  // whichever of them was clicked.
  for (const Point at : {kSide, kCorner}) {
    choose(kObstacleTool), click(at);
    script::dialog(set(kObstacleWidth, "33") + kOk), choose(cmd::kProperties);
    EXPECT_EQ(AltGetDepth(), 0);
    EXPECT_EQ(ObsGetPtr(1)->width, lengthOfInches(0.033));
    // The confirmed width must be a single step, so one undo has to restore the board before the
    // next place is tried.
    choose(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

void pickParts() { choose(kComponentTool), drag({600, 750}, {1150, 1150}); }  // C1 and C2

// Here kFollowPointer switches following off, so what is held lies still at this place but stays
// in the hand. Following must be on beforehand, or the command would switch it on.
void restAt(Point at) { pointAt(at), choose(cmd::kFollowPointer); }
void restNewPartAt(Point at) {
  choose(kComponentTool);
  add(cmd::kNewComponent, set(kReference, "R99") + set(kFootprint, "C0603") + kOk);
  restAt(at);
}
void restCopyAt(Point at) { pickPart(), add(cmd::kCopyPicked), restAt(at); }

struct Held {
  const char* what;
  void (*take)();
  bool isKept;               ///< by Escape
  bool isUnderWork = false;  ///< and not in a file before it is done
};

// What is finished enough to lie on the board is kept: turned parts, drawn sides, a wider track, a
// copy that rests. What still hangs on the pointer, or has just one corner, is not.
constexpr Held kHeld[] = {
    {"a text that is turned after its dialog",
     [] { pickText(), script::dialog(kOk), choose(cmd::kProperties), choose(cmd::kRotate); }, true},
    {"parts that are turned", [] { pickParts(), choose(cmd::kRotate); }, true},
    {"parts that are turned, below a zoom",
     [] { pickParts(), choose(cmd::kRotate), choose(cmd::kPanOrWindow); }, true},
    {"a block that is turned",
     [] {
       choose(kBlockTool), drag({600, 750}, {1150, 1150}), choose(cmd::kRotate);
     },
     true},
    {"two sides of an outline",
     [] {
       choose(cmd::kNewObstacle), click({100, 1800}), click({200, 1800}), click({200, 1900});
       pointAt({300, 1900});
     },
     true, true},
    {"a track that has become wider", [] { holdTrack(), choose(cmd::kWider); }, true},
    {"a new connection", [] { choose(kConnectionTool), click(padOf("C1")), click(padOf("Y1", 2)); },
     true},
    {"the first corner of an outline",
     [] {
       choose(cmd::kNewObstacle), click({100, 1800}), pointAt({200, 1900});
     },
     false},
    {"a part on the pointer",
     [] {
       pickPart(), pointAt({1500, 1500});
     },
     false},
    {"a copy on the pointer", [] { pickPart(), add(cmd::kCopyPicked); }, false},
    {"a copy that rests",
     [] {
       restCopyAt({1500, 1700});
     },
     true},
    {"a new part that rests",
     [] {
       restNewPartAt({1500, 1700});
     },
     true},
};

StoredBoard boardIn(const char* file) {
  // The visit is declared first and so ends last, after the loaded database has been deleted. The
  // StoredBoard holds its own data, which is why it can be returned once that database is gone.
  const DatabaseVisit visit;
  EXPECT_EQ(DbLoadExtended(file, 0), 1);
  const StoredBoard board;
  DeleteActiveDatabase();
  return board;
}

TEST_F(InHand, WhatRestsIsInTheFileAndNothingElse) {
  choose(cmd::kSave);
  for (const Held& held : kHeld) {
    // An outline still being drawn is kept by Escape but is not yet in a saved file, so the two
    // comparisons below would contradict each other for it.
    if (held.isUnderWork) continue;
    SCOPED_TRACE(held.what);
    const StoredBoard before;
    // The save comes while the thing is still in the hand.
    held.take(), choose(cmd::kSave);
    EXPECT_FALSE(isBoardModified());
    const StoredBoard saved = boardIn("b.ZIB");
    // Equal boards are expected where Escape would drop the thing, different ones where it would
    // keep it.
    EXPECT_EQ(saved != before, held.isKept) << saved.changesSince(before);
    // Two presses are needed where something lies above the held parts, as in the entry with the
    // zoom. The board must then match the file whether the thing was kept or dropped.
    press(platform::VK_ESCAPE), press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(saved), "");
    EXPECT_FALSE(isBoardModified());
  }
}

TEST_F(InHand, TheHandGoesOnAfterASave) {
  // Each piece of work takes a function to call halfway, so the same steps can run once
  // undisturbed and once with a save in the middle.
  constexpr void (*kWork[])(void (*)()) = {
      [](void (*meanwhile)()) {
        pickParts(), choose(cmd::kRotate), meanwhile(), choose(cmd::kRotate);
      },
      [](void (*meanwhile)()) {
        choose(cmd::kNewObstacle), click({100, 1800}), click({200, 1800}), click({200, 1900});
        pointAt({300, 1900}), meanwhile(), click({300, 1900}), click({100, 2000});
      },
      [](void (*meanwhile)()) {
        pickPart(), add(cmd::kCopyPicked), pointAt({1500, 1500}), meanwhile(), click({2500, 350});
      },
      [](void (*meanwhile)()) {
        holdTrack(), choose(cmd::kWider), meanwhile(), choose(cmd::kWider);
      },
  };
  for (const auto work : kWork) {
    work([] {}), press(platform::VK_ESCAPE);
    const StoredBoard undisturbed;
    // One undo has to take back the whole first run, or the second would start from another board
    // and the comparison would mean nothing.
    choose(cmd::kUndo);
    work([] { choose(cmd::kSave); }), press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(undisturbed), "");
  }
}

TEST_F(InHand, WhatEscapeWouldKeepIsNotLeftWithoutAQuestion) {
  for (const Held& held : kHeld) {
    SCOPED_TRACE(held.what);
    // With the board just saved, any question that follows can only be about what is in the hand.
    choose(cmd::kSave);
    held.take();
    // An answer is set only where a question is expected.
    if (held.isKept) script::answer(platform::Answer::Cancel);
    const size_t asked = script::boxes().size();
    // The result is 1 when the board may be left. A kept thing raises the question, and the Cancel
    // turns the result into 0; otherwise there is no box and the way is free.
    EXPECT_EQ(FileMaybeSave(1), !held.isKept);
    EXPECT_EQ(script::boxes().size(), asked + held.isKept);
    press(platform::VK_ESCAPE), press(platform::VK_ESCAPE);
  }
}

/// Turned, its pads would lie on others.
void turnWhereNoRoomIs() {
  // Following is switched off before the turn, so Y1 stays on its place and only the turn can
  // bring its pads onto others.
  choose(kComponentTool), click(padOf("Y1")), choose(cmd::kFollowPointer), choose(cmd::kRotate);
}
void turnBlockWhereNoRoomIs() {
  choose(kBlockTool), drag({2050, 500}, {2500, 1100}), choose(cmd::kRotate);
}

bool says(const char* text) { return std::strstr(Ui->block->status, text) != nullptr; }

TEST_F(InHand, EscapeTellsThatThereIsNoRoom) {
  choose(cmd::kOnlineChecks), turnWhereNoRoomIs(), press(platform::VK_ESCAPE);
  EXPECT_TRUE(says("There is no room here.")) << Ui->block->status;
}

TEST_F(InHand, WhatHasNoRoomIsNotCalledSavedAndNotDroppedUnasked) {
  choose(cmd::kOnlineChecks);
  constexpr std::pair<const char*, void (*)()> kCrowded[] = {
      {"a part", turnWhereNoRoomIs},
      {"a block", turnBlockWhereNoRoomIs},
      {"a new part", [] { restNewPartAt(padOf("U1")); }},
      {"a copy", [] { restCopyAt(padOf("U1")); }},
  };
  for (const auto& [what, hold] : kCrowded) {
    SCOPED_TRACE(what);
    const StoredBoard before;
    // The save is asked for while the thing lies where it has no room, so the file must hold the
    // board without it and the status line has to say so.
    hold(), choose(cmd::kSave);
    EXPECT_TRUE(says("in no file") && !says("Saved")) << Ui->block->status;
    EXPECT_EQ(boardIn("b.ZIB").changesSince(before), "");
    const size_t asked = script::boxes().size();
    // Closing must raise exactly one box, and the Cancel must leave the thing in the hand with its
    // edit still open.
    script::answer(platform::Answer::Cancel), choose(cmd::kClose);
    EXPECT_EQ(script::boxes().size(), asked + 1);
    EXPECT_TRUE(AltGetDepth() > 0 && !editChangesNothing()) << "it is still held";
    // Escape cannot keep what has no room, so the board returns to its earlier state and the next
    // case starts from there.
    press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
  // With Ok instead of Cancel the same question lets the board go, and an untitled one takes its
  // place.
  turnBlockWhereNoRoomIs(), script::answer(platform::Answer::Ok), choose(cmd::kClose);
  EXPECT_TRUE(isUntitled());
}

TEST_F(InHand, ABlockWithoutRoomGoesBackWhenAnotherToolIsChosen) {
  choose(cmd::kOnlineChecks);
  const StoredBoard before;
  // The block tool is in the list as well, because choosing the current tool again must also put
  // the block back.
  for (const int tool : {kTextTool, kBlockTool}) {
    turnBlockWhereNoRoomIs(), choose(tool);
    EXPECT_TRUE(says("There is no room here.")) << Ui->block->status;
    EXPECT_EQ(AltGetDepth(), 0);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

TEST_F(InHand, ACopyIsInNoClusterAndAClusterJustMadeStays) {
  const auto clusterOf = [](const char* part) { return CompGetPtr(CompFind(part))->cluster; };
  choose(kComponentTool), click(padOf("Y1")), press('K'), choose(cmd::kCopyPicked);
  click({2500, 350});
  // Y1 was made a cluster just before it was copied, so a copy that took over all fields of the
  // part would carry its cluster number along.
  EXPECT_EQ(clusterOf("Y2"), 0);

  pickParts(), press('K'), choose(cmd::kCopyPicked), click({2000, 1800});
  EXPECT_NE(clusterOf("C1"), 0);
  EXPECT_EQ(clusterOf("C1"), clusterOf("C2"));
  EXPECT_EQ(clusterOf("C8"), 0);
}

TEST_F(InHand, ATrackIsLetGoWhenSegmentsAreToSlide) {
  const StoredBoard board;
  for (const int tool : {int{cmd::kDefaultRouting}, int{kManualShoveTool}, int{kPlainPathTool}}) {
    SCOPED_TRACE(tool);
    choose(tool), click(someTrack());
    ASSERT_TRUE(holdsConnection());
    // The track must leave the hand at the change of tool. The two clicks that follow then pick a
    // segment and slide it nowhere, which must change nothing either.
    choose(cmd::kSegmentEditing);
    EXPECT_FALSE(holdsConnection());
    click(someTrack()), click(someTrack()), press(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(board), "");
  }
}

TEST_F(InHand, ATrackThatIsFinishedBelowAZoomIsHeldNoMore) {
  choose(cmd::kOnlineChecks);
  const StoredBoard board;
  // The track is held in three ways: picked for a command, with a bend chosen after that, and by
  // an ordinary click of the routing tool.
  constexpr void (*kHolds[])() = {
      holdTrack,
      [] { holdTrack(), choose(cmd::kBend); },
      [] { pickTrack(kRouteTool); },
  };
  for (const auto hold : kHolds) {
    // The zoom is opened first, so the key that finishes the track arrives while another command
    // lies above the one that holds it.
    hold(), press('Z'), press('F'), goToMenuBar(), moveHand(kBelowMenu), press(platform::VK_ESCAPE);
    EXPECT_FALSE(holdsConnection() || Mode.choice);
    EXPECT_TRUE(Ui->followsPointer) << "what is picked next stays behind";
  }
  EXPECT_EQ(StoredBoard().changesSince(board), "");
}

TEST_F(InHand, ALockedTrackStaysLockedWhetherOrNotItGetsAFreeVia) {
  constexpr Point kStraightTrack{2225, 997};
  // The track is locked once, before the loop. Both tools meet the same locked track, and neither
  // may unlock it.
  choose(cmd::kDefaultRouting), click(kStraightTrack), press('L');
  for (const auto& [tool, getsVia] :
       {std::pair{int{kRouteTool}, true}, {kManualShoveTool, false}}) {
    SCOPED_TRACE(tool);
    const int parts = boardHeader().componentCount;
    const unsigned edit = numberOfLastEdit();
    choose(tool), pointAt(kStraightTrack);
    script::click(activeWindow(), pixelOf(kStraightTrack), script::Button::Left, script::kShift);
    rest(), press('E');
    // The bool counts as 1 or 0, so the tool that sets a via must add exactly one part and one
    // edit, and the other tool none.
    EXPECT_EQ(boardHeader().componentCount, parts + getsVia);
    EXPECT_EQ(numberOfLastEdit(), edit + getsVia);
    press(platform::VK_ESCAPE);
    const size_t asked = script::boxes().size();
    // A click on a locked track asks first, so the extra box proves that the lock is still there.
    // Cancel leaves it for the next round.
    script::answer(platform::Answer::Cancel), click(kStraightTrack);
    EXPECT_EQ(script::boxes().size(), asked + 1) << "whether to unlock it";
    // This takes the via away again, but only where one was made; otherwise the undo would take
    // back an earlier edit.
    if (getsVia) choose(cmd::kUndo);
  }
}

TEST_F(InHand, APartOffTheGridIsLockedWhereItStandsAndMovesOntoTheGrid) {
  const Point place = placeOf("R9");
  // The grid point next to the datum passes through inMils() like any place, so the result can be
  // compared with what placeOf() returns.
  const int grid = inMils({boardHeader().datumX + boardHeader().placementGridX, 0}).x;
  // The test needs a part that is off the grid to begin with; otherwise both halves would pass
  // without showing anything.
  ASSERT_NE(place.x % grid, 0);
  const StoredBoard before;
  pickPart(), press('L');
  EXPECT_EQ(placeOf("R9"), place);
  EXPECT_TRUE(CompGetPtr(CompFind("R9"))->flags & kCompLocked);
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");

  for (const int timesLaidDown : {0, 1}) {
    pickPart();
    // Two commands lay the part down and take it up again. That must not change how it snaps to
    // the grid in the move after it.
    for (int i = 0; i < 2 * timesLaidDown; ++i) choose(cmd::kFollowPointer);
    click({padOf("R9").x + 2 * grid, padOf("R9").y});
    EXPECT_EQ(placeOf("R9").x % grid, 0) << timesLaidDown;
    choose(cmd::kUndo);
  }
}

// The pads are 61 mils apart, and both lie next to the same point of a grid of 100.
TEST_F(InHand, APartFollowsAPointerThatStaysNearOnePointOfTheGrid) {
  const Point place = placeOf("R2"), other = padOf("R2", 2);
  choose(kComponentTool), click(padOf("R2")), click(other);
  // Both clicks snap to the same grid point, so a check of the snapped pointer alone would find no
  // move, though the hand went from one pad to the other.
  EXPECT_NE(placeOf("R2"), place);
}

TEST_F(InHand, APartStaysInAHandThatTremblesOnALineOfTheGrid) {
  const Point place = placeOf("R2"), pad = padOf("R2");
  // Both directions are tried because the line may lie on either side of the pad.
  for (const int way : {-10, 10}) {
    choose(kComponentTool), click(pad), click({pad.x, pad.y + way});
    EXPECT_EQ(AltGetDepth(), 0);
    EXPECT_EQ(placeOf("R2"), place) << way;
  }
}

TEST_F(InHand, AClickPutsAPartDownThoughTheHandCrossesALineOfTheGrid) {
  pickPart();
  platform::Point at = pixelOf({padOf("R9").x + 100, padOf("R9").y});
  // Returns the snapped x once the pointer stands on a pixel. The loop below walks to the right
  // until two neighbouring pixels snap to different grid points.
  const auto snappedAt = [&](int x) {
    script::moveMouse(activeWindow(), {x, at.y}), script::settle();
    return Ui->snappedX;
  };
  while (snappedAt(at.x + 1) == snappedAt(at.x)) ++at.x;
  // The button goes down on the last pixel before the line and comes up on the first one behind
  // it. The pointer changes its grid point within the click, and the part must be put down all the
  // same.
  script::pressButton(activeWindow(), at), ++at.x;
  script::moveMouse(activeWindow(), at);
  script::releaseButton(activeWindow(), at), rest();
  EXPECT_EQ(AltGetDepth(), 0);
}

TEST_F(InHand, ALockGivesWayToAMoveAlone) {
  const auto isLocked = [] { return (CompGetPtr(CompFind("R9"))->flags & kCompLocked) != 0; };
  pickPart(), press('L');
  // The part is picked in spite of its lock three times: let go, put down where it was, and moved
  // by 100 mils. Only the last may remove the lock.
  pickPart(), press(platform::VK_ESCAPE);
  ASSERT_EQ(lastBox().find("R9") == std::string::npos, false) << "it asks before it picks";
  EXPECT_TRUE(isLocked());
  pickPart(), click(padOf("R9"));
  EXPECT_TRUE(isLocked());
  pickPart(), click({padOf("R9").x + 100, padOf("R9").y});
  EXPECT_FALSE(isLocked());
}

TEST_F(InHand, ALockedPartIsDoubleClickedAsAnyOtherAfterAYes) {
  pickPart(), choose(cmd::kLock);
  const unsigned edit = numberOfLastEdit();
  // The dialog count runs over the whole test, so it is 0 after the Cancel and 1 after the Ok.
  // Each double click may raise one box, not one for each of its two clicks.
  for (const auto& [answer, dialogs] :
       {std::pair{platform::Answer::Cancel, 0u}, {platform::Answer::Ok, 1u}}) {
    const size_t asked = script::boxes().size();
    script::answer(answer);
    script::doubleClick(activeWindow(), pixelOf(padOf("R9"))), rest();
    EXPECT_EQ(script::boxes().size(), asked + 1);
    EXPECT_EQ(script::dialogs().size(), dialogs);
    EXPECT_EQ(AltGetDepth(), 0);
  }
  EXPECT_EQ(numberOfLastEdit(), edit);
}

TEST_F(InHand, AfterANoToALockedPartAClickIsForTheCurrentToolOnly) {
  pickPart(), choose(cmd::kLock);
  for (const int tool : {int{cmd::kDefaultRouting}, int{kTextTool}}) {
    choose(tool);
    click({20, 1700});  // the first click is for the chosen tool only
    script::answer(platform::Answer::Cancel), click(padOf("R9"));
    EXPECT_EQ(lastBox(), "R9 is locked.  Override?");
    // After the refusal the routing tool still uses the click and takes the connection at the pad,
    // while the text tool finds nothing for itself there.
    EXPECT_EQ(holdsConnection(), tool != kTextTool);
    EXPECT_EQ(Ui->tool, tool == kTextTool ? kTextTool : kRouteTool);
    choose(IDM_LET_GO);
  }
}

/// A click that the routing tool has no use for picks up the part.
TEST_F(InHand, ARoutingToolThatIsChosenAgainLetsGoOfAPart) {
  for (const int tool : {int{kRouteTool}, int{cmd::kDefaultRouting}, int{cmd::kSegmentEditing}}) {
    SCOPED_TRACE(tool);
    // The chosen tool uses up its first click, so one is spent on an empty place before the click
    // that is meant to pick the part.
    choose(kRouteTool), click({20, 1700}), press(platform::VK_ESCAPE);
    click(padOf("R9"));
    ASSERT_GT(AltGetDepth(), 0);
    choose(tool);
    EXPECT_EQ(AltGetDepth(), 0);
  }
}

TEST_F(InHand, ANewPartStandsWhereItWasTold) {
  // The pointer stands once away from the typed place and once exactly on it; the part must be put
  // down without a click in both cases.
  for (const Point pointer : {Point{1500, 1500}, Point{2000, 1000}}) {
    script::dialog(set(kReference, "R99") + set(kFootprint, "C0603") + "set 57429 2000, " +
                   "set 57432 1000, " + kOk);
    pointAt(pointer), choose(cmd::kNewComponent);
    EXPECT_EQ(AltGetDepth(), 0);
    // A part still on the pointer would be carried to (500, 1500) by this click.
    click({500, 1500}), press(platform::VK_ESCAPE);
    EXPECT_EQ(placeOf("R99"), (Point{2000, 1000}));
    // The new part is taken back, so the name R99 is free for the next round.
    press('U');
  }
}

// The text tool has a finer grid, on which the pointer was last seen.
TEST_F(InHand, ANewPartLiesWhereThePointerIsAlsoAfterAnotherTool) {
  // The first round leaves the datum as it is. The second shifts it by 13 mils, which moves the
  // grid away from round places.
  for (const int datum : {0, lengthOfInches(0.013)}) {
    changeHeader([=](dbView& header) { header.datumX += datum, header.datumY += datum; });
    choose(kTextTool), pointAt({1137, 1561}), choose(kComponentTool);
    add(cmd::kNewComponent, set(kReference, "R99") + set(kFootprint, "C0603") + kOk);
    // The snapped pointer is read while the part hangs on it, and the click goes to that very
    // point, so any difference found afterwards is an offset between part and pointer.
    const Point pointer = inMils({Ui->snappedX, Ui->snappedY});
    click(pointer), press(platform::VK_ESCAPE);
    EXPECT_EQ(placeOf("R99"), pointer) << datum;
    press('U');
  }
}

// The via's new connections are in the edit, too.
TEST_F(InHand, AViaWithANewNetIsJoinedByAnother) {
  // Parts are numbered in order, so the two vias get the next two ids.
  const int via = boardHeader().componentCount + 1;
  for (const Point place : {Point{300, 600}, {400, 600}})
    script::dialog(kOk), choose(cmd::kNewFreeVia), click(place);
  choose(cmd::kPickFreeVias), click({300, 600});
  // The net is changed while the via is in the hand and away from its place, so the change belongs
  // to an edit that is still open when the second via is added.
  script::dialog("set 57083 VIN, " + kOk), pointAt({350, 900}), chooseInPlace(cmd::kProperties);
  if (!Ui->followsPointer) choose(cmd::kFollowPointer);
  pointAt({400, 600});
  // The click with shift adds the second via to what is held, so both ids must be selected.
  script::click(activeWindow(), pixelOf({400, 600}), script::Button::Left, script::kShift), rest();
  EXPECT_EQ(edits::selectedIds(kKindComponent), (std::vector{via, via + 1}));
}

TEST_F(InHand, APartFollowsThePointerAlsoAfterABoxAroundNothing) {
  choose(kComponentTool), drag({20, 1700}, {60, 1760});
  // The box must have caught nothing, or the next click would put that down and not pick up R9.
  ASSERT_EQ(AltGetDepth(), 0);
  const Point to{padOf("R9").x + 200, padOf("R9").y};
  click(padOf("R9")), click(to);
  // The part snaps to the grid, so its pad may end a little beside the pointer; a part that had
  // not followed would be 200 mils away.
  EXPECT_NEAR(padOf("R9").x, to.x, 25);
}

}  // namespace
