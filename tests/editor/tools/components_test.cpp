// The component tool and the pin tool.
#include "editor/sheets/sheets.h"
#include "editor/tools/pins/pin_edits.h"
#include "messages/base.h"
#include "messages/tools.h"
#include "support/parts.h"
#include "tests/editor/tools/at_work.h"

namespace {

class Components : public AtWork {
 protected:
  // Writes straight to the database, without the editor's undo, so the tests call it before they
  // start a tool. Inside the body, change means the parameter, which hides the function.
  static void change(int id, void (*change)(DbComp&)) {
    DbComp component = *CompGetPtr(id);
    change(component);
    CompPut(id, &component);
  }
  void turnFourTimes() {
    for (int turn = 0; turn < 4; ++turn) command(cmd::kRotate);
  }
};

TEST_F(Components, OneIsMovedWithItsConnectionsAndLeavesNoTrace) {
  start(kComponentTool);
  const StoredBoard before;
  const auto untouched = freshPicture();
  click({2000, 2000});
  point({3000, 3500});
  // The first let-go ends the zoom, the second puts back the part that is still carried. Zooming
  // to all restores the view, without which the pictures could not be compared.
  command(cmd::kZoomIn), command(IDM_LET_GO), command(IDM_LET_GO), command(cmd::kZoomAll);
  EXPECT_EQ(StoredBoard(), before);
  EXPECT_TRUE(picture() == untouched);

  click({2000, 2000});
  turnFourTimes();
  click({3000, 3500});
  EXPECT_EQ(originOf(u1), (Point{3000, 3500}));
  // The first corner of net A's connection lies in U1's first pad and has to come along.
  EXPECT_EQ(board.corner(1, 0), (Point{3000, 3500}));
  expectUndoTo(before);
}

TEST_F(Components, ThePlaceWindowTellsHowAMoveChangesTheLengths) {
  // Reads the number behind the word in the status line. It is the total length while nothing is
  // held and the change in length while a part is carried.
  const auto told = [] {
    const std::string line = status(), word = "Connections ";
    return std::stod(line.substr(line.find(word) + word.size()));
  };
  changeHeader([](dbView& header) { header.baseUnitInches = 0.001; });
  // The tool is chosen again because the place window has taken over from the design window.
  start(kComponentTool), command(cmd::kPlaceMode), command(kComponentTool);
  point({4000, 4000});
  const double before = told();
  // U2 is carried 2000 away from U1, so the connections must get longer.
  click({6000, 3000}), point({8000, 3000});
  const double change = told();
  EXPECT_GT(change, 0);
  command(cmd::kZoomWindow), command(IDM_LET_GO);
  EXPECT_EQ(told(), change);
  command(cmd::kRotate);
  EXPECT_NE(told(), change);
  // Three more turns complete the circle begun above, so the part is set down as it was picked up.
  for (int turn = 1; turn < 4; ++turn) command(cmd::kRotate);
  click({8000, 3000});
  // The numbers come from printed text and are rounded, hence the tolerance.
  EXPECT_NEAR(told(), before + change, 0.011);
  command(cmd::kUndo);
  EXPECT_EQ(told(), before);
}

TEST_F(Components, FindPutsOneExactlyWhereItWasTold) {
  // With these settings a typed number is taken as base units, so 3217 means x = 3217.
  changeHeader([](dbView& header) { header.displayUnit = 6, header.displayPerBase = 0; });
  start(kComponentTool);
  const int grid = Ui->gridX;
  // Held by a pad 400 beside the origin; still the origin, not this pad, has to land on the typed
  // place, which is also off the grid of 100.
  click({2400, 2000});  // its second pad
  script::dialog("set 57706 3217\\,2611, " + kOk);
  UiFindDialog();
  EXPECT_EQ(originOf(u1), (Point{3217, 2611}));
  EXPECT_EQ(Ui->gridX, grid);
}

TEST_F(Components, FindPutsThePointerThereAlsoWhenTheViewShifts) {
  changeHeader([](dbView& header) { header.displayUnit = 6, header.displayPerBase = 0; });
  start(kComponentTool);
  // Enlarged twice, so that the two far-apart targets make the view shift.
  command(cmd::kZoomIn), command(IDM_LET_GO), command(cmd::kZoomIn), command(IDM_LET_GO);
  for (const auto& [text, x] : {std::pair{"9217\\,4611", 9217}, std::pair{"213\\,107", 213}}) {
    script::dialog("set 57706 " + std::string(text) + ", " + kOk);
    UiFindDialog(), script::settle();
    EXPECT_EQ(Ui->relativeX, x);
  }
}

TEST_F(Components, ADeletedOneComesBackAlsoAfterASave) {
  start(kComponentTool);
  const StoredBoard before;
  const auto pins = pinsInNets();
  click({2000, 2000}), command(cmd::kDelete);
  ASSERT_EQ(header().componentCount, 1);
  // Saving between the deletion and the undo must not spoil what the undo needs.
  ASSERT_TRUE(DbSave("without.zib", 0));
  expectUndoTo(before);
  EXPECT_EQ(pinsInNets(), pins);
}

TEST_F(Components, FourQuarterTurnsBringAllBackAndAViaNeverTurns) {
  const int via = board.component("V1", {4000, 4000}).pad({0, 0});
  change(via, [](DbComp& c) { c.freeVia = kFreeVia; });
  start(kComponentTool);
  const StoredBoard before;
  for (const Point p : Places{{2000, 2000}, {6000, 3000}, {4000, 4000}}) click(p, script::kShift);
  command(cmd::kRotate), command(IDM_SELECT);
  EXPECT_EQ(CompGetPtr(u1)->rotation, kQuarterTurn);
  EXPECT_EQ(CompGetPtr(via)->rotation, 0);
  // The pads span x 2000 to 6400 and y 2000 to 4000, so the group turns about (4200, 3000). The
  // via lies 200 to the left and 1000 above that, and after a quarter turn 1000 to the left and
  // 200 below: (3200, 2800).
  EXPECT_EQ(originOf(via), (Point{3200, 2800}));
  expectUndoTo(before);

  // The box ends below the via at y = 4000, so this time just the two parts turn.
  box({1000, 1000}, {7000, 3500});
  turnFourTimes();
  command(IDM_SELECT);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Components, FreeViasComeAlongWithAMoveAlone) {
  const int via = board.component("V1", {6000, 3600}).pad({0, 0});
  change(via, [](DbComp& c) { c.freeVia = kFreeVia; });
  // A track from U2's first pad to the via is what ties the via to the part.
  route(board.connect({u2, 1}, {via, 1}, "V"), {{6000, 3000}, {6000, 3600}});
  start(kComponentTool);
  click({6000, 3000}), command(cmd::kLock);
  EXPECT_TRUE(CompGetPtr(u2)->flags & kCompLocked);
  EXPECT_FALSE(CompGetPtr(via)->flags & kCompLocked);
  // U2 is locked by now. No answer is queued, so the question gets the default one, which lets the
  // part go.
  click({6000, 3000}), click({6500, 3500});
  EXPECT_EQ(originOf(via), (Point{6500, 4100}));
  click({6500, 3500}), command(cmd::kDelete);
  // U1 and the via remain: the via comes along when U2 moves but not when it is deleted.
  EXPECT_EQ(header().componentCount, 2);
}

TEST_F(Components, FreeViasThatComeAlongAreNotMeantByWhatIsDoneToParts) {
  const int via = board.component("V1", {6000, 3600}).pad({0, 0});
  change(via, [](DbComp& c) { c.freeVia = kFreeVia; });
  route(board.connect({u2, 1}, {via, 1}, "V"), {{6000, 3000}, {6000, 3600}});
  start(kComponentTool);
  const StoredBoard before;
  // Calls the base class's command, leaving out the way to the bars that AtWork::command takes, so
  // the part stays where it is being carried.
  const auto carryAnd = [&](int inPlace) {
    click({6000, 3000}), point({6500, 3500}), DesignView::command(inPlace);
  };
  for (const int cancelled : {cmd::kChangeFootprint, cmd::kSwap}) {
    carryAnd(cancelled), key(platform::VK_ESCAPE), key(platform::VK_ESCAPE);
    EXPECT_EQ(StoredBoard().changesSince(before), "") << cancelled;
  }
  carryAnd(cmd::kFix);
  EXPECT_TRUE(CompGetPtr(u2)->flags & kCompFixed);
  EXPECT_FALSE(CompGetPtr(via)->flags & kCompFixed);
  // Fixing sets the part down where it was carried. The via has moved by the same (500, 500), yet
  // is not fixed itself.
  EXPECT_EQ(originOf(via), (Point{6500, 4100}));
  expectUndoTo(before);

  // The swap sends U2 to U1's place, and the via returns to its own instead of staying at the
  // carried one.
  carryAnd(cmd::kSwap), click({2000, 2000});
  EXPECT_EQ(originOf(u2), (Point{2000, 2000}));
  EXPECT_EQ(originOf(via), (Point{6000, 3600})) << "it stands where U2 was carried by chance";
  expectUndoTo(before);
}

TEST_F(Components, AClickOnAViaInAPadTakesWhatTheToolIsFor) {
  const auto viaAt = [&](const char* name, Point at) {
    const int id = board.component(name, at).pad({0, 0});
    change(id, [](DbComp& c) { c.freeVia = kFreeVia; });
    return id;
  };
  // U1 was made before its via and U3 after its via, so neither order of creation can decide the
  // pick; what the tool was told to pick has to.
  const Point onOlder{2450, 2000}, onYounger{4000, 4000};  // than the via, also beside its middle
  const int first = viaAt("V1", onOlder), second = viaAt("V2", onYounger);
  const int u3 = board.component("U3", onYounger).pad({0, 0});
  start(kComponentTool);
  const struct {
    int command;
    Point at;
    int picked;
  } cases[] = {{cmd::kPickFreeVias, onOlder, first},
               {cmd::kPickFreeVias, onYounger, second},
               {cmd::kPickComponents, onOlder, u1},
               {cmd::kPickComponents, onYounger, u3}};
  for (const auto& c : cases) {
    command(c.command), click(c.at);
    EXPECT_EQ(AltGetFirst(kKindComponent), c.picked);
    command(IDM_LET_GO);
  }
}

TEST_F(Components, AClickTakesThePadThatIsThereHoweverItsPartIsTurned) {
  constexpr int kPads = 4, kPitch = 400;
  board.padstack(1, kShapeRectangle, 120, 500);
  start(kPinTool);
  for (const int degrees : {0, 30, 45, 90}) {
    // Multiplied before it is divided, so that whole-number division doesn't lose the fraction of
    // a quarter turn.
    const int angle = degrees * kQuarterTurn / 90;
    changeComponent(u1, [=](DbComp& c) { c.rotation = int16_t(angle); });
    for (int i = 0; i < kPads; ++i)
      for (const Point onPad : Places{{0, 0}, {100, 480}, {-100, -480}}) {
        click(moved(originOf(u1), turned(moved(onPad, {i * kPitch, 0}), angle)));
        // Without a pick the value is 0, which can't equal i + 1, and pickedPin() is not asked.
        EXPECT_EQ(AltGetDepth() > 0 ? pickedPin().pad : 0, i + 1) << degrees << " at " << onPad.y;
        command(IDM_LET_GO);
      }
  }
}

TEST_F(Components, AreCaughtByABoxAlsoAfterAFreeViaWasHeld) {
  const int via = board.component("V1", {4000, 4000}).pad({0, 0});
  change(via, [](DbComp& c) { c.freeVia = kFreeVia; });
  start(kComponentTool);
  // The plus signs turn the constants into plain ints, so that the list has a single type.
  for (const int end : {+IDM_SELECT, +IDM_LET_GO, +kComponentTool}) {
    if (end == kComponentTool) command(cmd::kPickFreeVias);
    click({4000, 4000}), command(end);
    box({1000, 1000}, {7000, 3500});
    // U1 and U2. Having held a via before must not limit the box to vias.
    EXPECT_EQ(placeEdit.pickCount, 2);
    command(IDM_LET_GO);
  }
}

TEST_F(Components, TracksStayAsTheyAreWhileTheirPartDoes) {
  const Point knot{3000, 2500};
  // The track passes the knot twice and so contains a loop, which would show whether putting the
  // part back in place tidies the track.
  route(1, {{2000, 2000}, knot, {3500, 3000}, {3500, 2600}, knot, {5000, 2500}, {6000, 3000}});
  start(kComponentTool);
  // 0 stands for the design window. The other commands open a window and, given again at the end
  // of the pass, lead back.
  for (const int otherWindow : {0, +cmd::kOnlineChecks, +cmd::kPlaceMode}) {
    if (otherWindow) command(otherWindow), command(kComponentTool);
    const StoredBoard before;
    click({2000, 2000}), click({2000, 2000});
    click({2000, 2000}), turnFourTimes(), click({2000, 2000});
    EXPECT_EQ(StoredBoard().changesSince(before), "") << Ui->kind;
    const Places track = placesOf(ConnGetPtr(1));
    click({2000, 2000}), command(cmd::kLock);
    EXPECT_EQ(AltGetDepth(), 0);
    EXPECT_EQ(placesOf(ConnGetPtr(1)), track) << Ui->kind;
    expectUndoTo(before);
    if (otherWindow) command(otherWindow), command(kComponentTool);
  }
}

TEST_F(Components, AKeyOverNothingSaysSo) {
  start(kComponentTool), point({4000, 4200}), key('L');
  EXPECT_EQ(status(), LangStr(texts::tools::kNoComponentPicked));
  start(kTextTool), point({4000, 4200}), key('R');
  EXPECT_EQ(status(), LangStr(texts::shared::kNoUseHere));
}

TEST_F(Components, AClusterTurnsInPlace) {
  start(kComponentTool);
  box({1000, 1000}, {7000, 3500});
  command(cmd::kMakeCluster), command(IDM_SELECT);
  ASSERT_EQ(CompGetPtr(u2)->cluster, u1);
  const StoredBoard before;
  // Picked up and put down at the same spot, without moving the mouse.
  click(originOf(u1)), click(originOf(u1));
  EXPECT_EQ(StoredBoard().changesSince(before), "") << "it goes to the pointer when that moves";
  click(originOf(u1), script::kShift);
  command(cmd::kRotate);
  // The turn is still being edited here, so it is read from the held record and not from the
  // stored one.
  EXPECT_EQ(static_cast<const DbComp*>(AltGetPtr(kKindComponent, u2))->rotation, kQuarterTurn);
  for (int turn = 1; turn < 4; ++turn) command(cmd::kRotate);
  command(IDM_SELECT);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Components, PropertiesAndLockingLeaveAPartOffTheGrid) {
  change(u1, [](DbComp& c) { c.x = 2030, c.y = 2040; });
  start(kComponentTool);
  point({2030, 2040});
  script::dialog(kOk);
  script::doubleClick(window, pixelOf(2030, 2040)), script::settle();
  EXPECT_EQ(script::dialogs().size(), 1u);
  // Nothing may be held after the dialog; otherwise this click would set the part down here, on
  // the grid.
  click({5000, 4000});
  EXPECT_EQ(originOf(u1), (Point{2030, 2040}));

  point({2030, 2040});
  // Called directly, with the pointer left over the part.
  WinGraph(IDM_DEFAULT);  // cancelled
  EXPECT_EQ(AltGetDepth(), 0);
  WinGraph(cmd::kLock);
  EXPECT_TRUE(CompGetPtr(u1)->flags & kCompLocked);
  EXPECT_EQ(originOf(u1), (Point{2030, 2040}));
}

TEST_F(Components, ATypedPlaceStays) {
  start(kComponentTool);
  script::dialog(std::string("set 57429 ") + BaseToStr(3600) + ", " + kOk);
  // Return opens the dialog while the part is carried. The typed x replaces 2500 and y stays,
  // giving (3600, 2500), and later moves of the pointer must not change it.
  click({2000, 2000}), point({2500, 2500}), key(platform::VK_RETURN);
  point({5000, 4000}), command(IDM_LET_GO);
  EXPECT_EQ(originOf(u1), (Point{3600, 2500}));
}

TEST_F(Components, ALockedOneMovesOnlyWhenThePersonSaysSo) {
  change(u1, [](DbComp& c) { c.flags |= kCompLocked; });
  start(kComponentTool);
  // Meant for the first click alone. The second gets the default answer, which unlocks the part
  // and lets it go.
  script::answer(platform::Answer::Cancel);
  click({2000, 2000});
  EXPECT_EQ(AltGetDepth(), 0);
  clicks({{2000, 2000}, {2000, 1000}});
  EXPECT_EQ(originOf(u1), (Point{2000, 1000}));
  EXPECT_FALSE(CompGetPtr(u1)->flags & kCompLocked);
}

TEST_F(Components, TheStatusLineTellsWhatComesNextWithoutAMoveOfTheMouse) {
  const auto says = [](const char* words) { return status().find(words) != std::string::npos; };
  start(kPinTool);
  click({2000, 2000});
  EXPECT_TRUE(says("Pin U1.1  Net  A") && says("works on this pin")) << status();
  command(IDM_LET_GO);
  EXPECT_TRUE(says("Click a pin.") && !says("U1")) << status();
  prefs.autoTool = 1;
  command(kTextTool), click({9000, 4000});
  clicks({{2000, 2000}, {2000, 1000}});  // handed on to the component tool
  EXPECT_EQ(originOf(u1), (Point{2000, 1000}));
  command(kMeasureTool);
  EXPECT_EQ(Ui->block->prompt, 62101);
}

TEST_F(Components, WhatBelongsToThePinsAboveADeletedOneMovesDown) {
  for (const int pin : {2, 4}) {
    const ScratchObs tied;
    const int id = board.obstacle({{400 * pin, 300}, {400 * pin, 500}}, -u1);
    ObsGet(id, tied.get());
    // The negative pin number ties the obstacle to that pin of its component.
    tied->net = int16_t(-pin);
    ObsPut(id, tied.get());
  }
  givePackage({u1}, 4);
  start(kPinTool);
  click({2800, 2000}), command(cmd::kPourSeed);
  prefs.allowCompEdits = 1;
  const StoredBoard before;
  // Deletes pin 2 and the obstacle tied to it. Pin 3 becomes pin 2 and takes net B and the pour
  // seed along; pin 4 becomes pin 3, so its obstacle now says -3.
  click({2400, 2000}), command(cmd::kDelete);
  EXPECT_EQ(SymPads(CompGetPtr(u1)->footprint), 3);
  EXPECT_TRUE(pinsInNets().contains("U1.2 B"));
  ASSERT_EQ(header().obstacleCount, 2);
  EXPECT_EQ(ObsGetPtr(ObsCompFirst(u1))->net, -3);
  EXPECT_TRUE(isPourSeed({u1, 2}) && !isPourSeed({u1, 3}));
  EXPECT_EQ(CompGetPtr(u1)->package, 0) << "it would know the others' pins";
  expectUndoTo(before);
  EXPECT_TRUE(isPourSeed({u1, 3}) && !isPourSeed({u1, 2}));
}

TEST_F(Components, APadIsMovedTurnedAndCopied) {
  board.padstack(1, kShapeRectangle, 60, 100);
  prefs.allowCompEdits = 1;
  start(kPinTool);
  const auto pad = [&](int pin) {
    DbSymPad placed;
    SymGetPadIdx(u2, pin, &placed);
    return placed;
  };
  // Refuses the overlap, after which the pad is still held and the next commands go on with it.
  script::answer(platform::Answer::No);
  clicks({{6400, 3000}, {6000, 3000}});
  ASSERT_EQ(script::boxes().size(), 1u);  // it would overlap
  command(cmd::kRotate), click({6200, 3500});
  EXPECT_EQ(board.corner(2, 1), (Point{6200, 3500}));
  // The pad had half sizes of 60 and 100; a quarter turn swaps them.
  EXPECT_EQ(ThruGetPtr(pad(2).padstack)->level[1].left, 100);
  click({6200, 3500}), command(cmd::kRotate), command(cmd::kNewItem), click({7000, 3500});
  EXPECT_STREQ(NameStr(pad(3).pinName), "3");
  EXPECT_EQ(pad(3).x, 7000);
}

}  // namespace
