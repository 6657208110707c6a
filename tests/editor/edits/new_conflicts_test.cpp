// With online checks on, an edit that asks nobody for room tells what it has put too close
// together.
#include "editor/edits/new_conflicts.h"

#include "editor/clearances/markers.h"
#include "editor/sheets/sheet.h"
#include "editor/sheets/window/grid.h"
#include "support/conflicts.h"
#include "support/markers.h"
#include "support/person.h"
#include "support/stored_board.h"
#include "zibdb/copper.h"
#include "zibdb/marker_types.h"
#include "zibdb/scratch.h"

using namespace person;

namespace {

// The fixture of all tests here. It finds a segment of the demo board that is long enough to be
// hit, and the tests put copper, text or parts on its middle. They count the markers in the
// board's header, or compare them with the conflicts that the board really has.
class NewConflicts : public AtTheDemo {
 protected:
  void SetUp() override {
    AtTheDemo::SetUp();
    prefs.userClass = 1;  // a beep in place of a box that stays for a while
    // The command is a switch: several tests choose it once more to turn the checks off, and again
    // to turn them on.
    if (Ui->kind != kRouteWindow) choose(cmd::kOnlineChecks);
    choose(cmd::kZoomAll);
    // The end of a segment is the corner behind its start, so segmentsOf must hand out references
    // into the connection itself; a copy would have no neighbour. Corners on layer 0 are unrouted
    // and cannot be hit. Of equally long segments the first one stays, because only a longer one
    // replaces it.
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      for (const DbCrn& from : segmentsOf(*ConnGetPtr(id)))
        if (const Point end = placeOf((&from)[1]);
            from.layer != 0 && lengthOf(placeOf(from), end) > lengthOf(placeOf(track), trackEnd))
          track = from, trackEnd = end;
  }
  // The sum of both directions, not the straight distance: 30 across and 40 up count as 70. That
  // is enough to rank segments.
  static int64_t lengthOf(Point a, Point b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }
  static Point padOf(const char* part, int pad = 1) {
    return inMils(PlacedPad(latestComp(CompFind(part)), pad).at);
  }
  // In mils, as click() and drawBox() take them, whereas track and trackEnd stay in the units of
  // the board.
  Point onTrack() const { return inMils(midpointOf(placeOf(track), trackEnd)); }

  // The edit must be a single step of Undo, or the first Undo would leave a part of it behind. The
  // second Undo takes back the first, so the edit and its markers are on the board again when this
  // returns, and callers build on that.
  template <class Edit>
  void expectToBeTold(Edit edit) {
    const StoredBoard before;
    const int markers = boardHeader().errorCount;
    edit();
    EXPECT_GT(boardHeader().errorCount, markers);
    choose(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
    EXPECT_EQ(boardHeader().errorCount, markers) << "Undo takes them along";
    choose(cmd::kUndo);
    EXPECT_GT(boardHeader().errorCount, markers) << "and brings them back";
  }

  /// Opening a sheet sorts its table: ids count from then on.
  template <class RowOf>
  static void inSheet(int sheet, RowOf row, int command, const std::string& steps) {
    // The row comes as a callable so that it is looked up after the sheet has been opened; the
    // comma makes sure of that order. The answers for the dialog must be in the script before the
    // command opens it. The sheet stays in front afterwards.
    choose(sheet), selectRows({row()}, -1);
    script::dialog(steps), choose(command);
  }
  // Gives the first padstack the same size in both fields on layer 1, then goes back to the design
  // window, where the tools work.
  static void makeVias(const std::string& size) {
    const auto row = [] { return Row{1, 1}; };
    inSheet(kPadstackSheet, row, cmd::kProperties,
            "set 56925 " + size + ", set 56921 " + size + ", " + kOk);
    choose(kDesignWindow);
  }

  DbCrn track{};  ///< the longest segment of the board
  Point trackEnd{};
};

TEST_F(NewConflicts, OfDrawnCopperAndKeepOutsAreMarkedUntilTheyAreCured) {
  // A box of 40 by 40 mils with the middle of the track in its centre, so it touches the track
  // whichever way that runs.
  const Point at = onTrack(), from{at.x - 20, at.y - 20}, to{at.x + 20, at.y + 20};
  choose(kObstacleTool), choose(cmd::kFirstLayer + track.layer);
  expectToBeTold([&] { drawBox(from, to); });

  const int markers = boardHeader().errorCount;
  ASSERT_GT(markers, 0);
  // The box was drawn last, so its id equals the number of obstacles.
  const auto change = [](const std::string& fields) {
    inSheet(
        kObstacleSheet,
        [] {
          return Row{boardHeader().obstacleCount, kWholeRecord};
        },
        cmd::kProperties, fields + kOk);
  };
  change(set(kObstacleWidth, "1"));
  EXPECT_EQ(boardHeader().errorCount, markers) << "it was there before";
  // As a drawing on another layer the box is in nobody's way. That no marker at all remains also
  // shows that the earlier ones all came from it.
  change(set(kObstacleKind, "Drawing") + set(kObstacleLayer, "SSTOP"));
  EXPECT_EQ(boardHeader().errorCount, 0);
  const std::string layer = NameStr(LevGetPtr(track.layer)->name);
  // Back on the layer of the track, now as a keep-out: here the conflict comes from a changed
  // field and not from drawing.
  expectToBeTold(
      [&] { change(set(kObstacleKind, "Route keep-out") + set(kObstacleLayer, layer)); });
}

TEST_F(NewConflicts, AreToldWhileThePlaceModeLasts) {
  const Point at = onTrack(), from{at.x - 20, at.y - 20}, to{at.x + 20, at.y + 20};
  // SetUp has turned the checks on before the mode changes, so this also shows that they outlast
  // the change.
  choose(cmd::kPlaceMode);
  ASSERT_EQ(Ui->kind, kPlaceWindow);
  choose(kObstacleTool), choose(cmd::kFirstLayer + track.layer);
  expectToBeTold([&] { drawBox(from, to); });
}

TEST_F(NewConflicts, OfAPartThatGoesToATypedPlaceAreAvoidedAlsoInThePlaceMode) {
  constexpr int kX = 57429, kY = 57432;
  choose(cmd::kPlaceMode);
  // Taken after the change of mode, so that the comparison at the end sees only what the move and
  // its Undo have done.
  const StoredBoard before;
  const Conflicts known = conflictsOfBoard();
  const Point at = onTrack();
  inSheet(
      kComponentSheet,
      [] {
        return Row{CompFind("R2"), kWholeRecord};
      },
      cmd::kProperties, set(kX, std::to_string(at.x)) + set(kY, std::to_string(at.y)) + kOk);
  const DbComp& part = *CompGetPtr(CompFind("R2"));
  // The part must stand exactly where it was told to, on top of the track. As the board has no
  // conflict more than before, the track has to give way and not the part.
  EXPECT_EQ(inMils({part.x, part.y}), at);
  EXPECT_EQ(conflictsOfBoard(), known);
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(NewConflicts, OfSeveralAtOnePlaceAreMarkedUntilTheLastIsCured) {
  const Point at = onTrack(), from{at.x - 20, at.y - 20}, to{at.x + 20, at.y + 20};
  choose(kObstacleTool), choose(cmd::kFirstLayer + track.layer);
  // Two equal boxes have their conflicts with the track at the same place. A marker that went with
  // the first box deleted, without a look at the other, would be missing below.
  drawBox(from, to), drawBox(from, to);
  const auto deleteLast = [] {
    inSheet(
        kObstacleSheet,
        [] {
          // The count is read anew at each call, so the second call deletes the box that was drawn
          // first.
          return Row{boardHeader().obstacleCount, kWholeRecord};
        },
        cmd::kDelete, kOk);
  };
  deleteLast();
  EXPECT_GT(boardHeader().errorCount, 0) << "the first box still touches the track";
  deleteLast();
  EXPECT_EQ(boardHeader().errorCount, 0);
}

TEST_F(NewConflicts, OfATextOnCopperStayMarkedAfterTheNextEdit) {
  constexpr int kString = 51829;
  choose(kTextTool), choose(cmd::kFirstLayer + track.layer);
  script::dialog(set(kString, "A LONG TEXT") + kOk), choose(cmd::kNewText);
  click(onTrack()), choose(IDM_LET_GO);
  const int markers = boardHeader().errorCount;
  ASSERT_GT(markers, 0);
  choose(kComponentTool);
  // Moves another part by 100 mils, an edit that has nothing to do with the text. The markers of
  // the text must neither vanish nor be doubled by it.
  click(padOf("C5")), click(moved(padOf("C5"), {100, 0})), choose(IDM_LET_GO);
  EXPECT_EQ(boardHeader().errorCount, markers);
}

TEST_F(NewConflicts, OfATextGoWithItAtOnce) {
  constexpr int kString = 51829;
  choose(kTextTool), choose(cmd::kFirstLayer + track.layer);
  script::dialog(set(kString, "I") + kOk), choose(cmd::kNewText);
  click(onTrack()), choose(IDM_LET_GO);
  ASSERT_GT(boardHeader().errorCount, 0);
  // The first click takes the text up from the track, the second puts it down at (1700, 1500). No
  // other edit follows, so the markers must go with the move itself.
  click(onTrack()), click({1700, 1500}), choose(IDM_LET_GO);
  EXPECT_EQ(boardHeader().errorCount, 0);
}

TEST_F(NewConflicts, OfAllThatANewOutlineLeavesOutAreMarked) {
  // A set of places: two markers at one place count once, and the type that the test itself adds
  // below is left out. So the result of the edit and that of the full check can be compared even
  // if they mark a place a different number of times.
  const auto places = [] {
    std::set<std::pair<int, int>> all;
    for (const DbError& marker : markers())
      if (marker.type != kErrPadNotPoured) all.emplace(marker.x, marker.y);
    return all;
  };
  // Puts a marker of another type at the start of every connection. A search that took any marker
  // at a place for its own would then miss new conflicts there.
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbCrn& start = ConnGetPtr(id)->corner[0];
    addMarker({kErrPadNotPoured, placeOf(start), start.layer});  // others may stand there
  }
  choose(kObstacleTool);
  // This is done outside expectToBeTold(), so that Undo there takes back only the new box.
  changeObstacleAt({3200, 1100}, set(kObstacleKind, "Drawing"));
  expectToBeTold([] { drawBox({0, 0}, {1500, 2200}), choose(IDM_LET_GO); });
  // With the edit in force again, the places it has marked are kept and compared with those after
  // a check of the whole board. They must be equal, so a marker too many fails as well as one too
  // few.
  const auto marked = places();
  choose(cmd::kCheckSpacing);
  EXPECT_EQ(places(), marked) << "a check of the whole board finds no more";
}

TEST_F(NewConflicts, OfPadsThatGrowInTheirSheetAreMarked) {
  expectToBeTold([&] {
    inSheet(
        kPadstackSheet,
        [] {
          // The padstack is found through pad 1 of R2, and the second number of the row is the
          // layer. All fields are set in one dialog, which makes it one step for Undo.
          return Row{CompGetPinPadstack(CompFind("R2"), 1), 1};
        },
        cmd::kProperties, "click 56911, set 56925 200, set 56921 200, " + kOk);
  });
}

TEST_F(NewConflicts, StayMarkedWhenARunAfterThemIsUndone) {
  inSheet(
      kPadstackSheet,
      [] {
        return Row{CompGetPinPadstack(CompFind("R2"), 1), 1};
      },
      cmd::kProperties, "click 56911, set 56925 200, set 56921 200, " + kOk);
  // The larger pads stay on the board with their markers; the run of the router is a second step
  // after them.
  choose(kDesignWindow);
  const StoredBoard before;
  const int markers = boardHeader().errorCount;
  ASSERT_GT(markers, 0);
  choose(cmd::kAutoRouteBoard);
  // If the router changed nothing, the Undo below could take back the larger pads instead, and the
  // test would say nothing about the run.
  ASSERT_NE(StoredBoard().changesSince(before), "");
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
  EXPECT_EQ(boardHeader().errorCount, markers);
}

TEST_F(NewConflicts, OfHolesWithThePlaneAroundThemAreMarked) {
  constexpr int kPadToPad = 54536;  // the film keeps that around every hole
  // Three edits prepare the board: the layer GND, the layers of the net GND, and the spacing on
  // that layer. None of them may bring a plane marker yet, which is asserted before the edit that
  // counts.
  inSheet(
      kLayerSheet,
      [] {
        return Row{LevFind("GND"), kWholeRecord};
      },
      cmd::kProperties, "click 57236, " + kOk);
  inSheet(
      kNetSheet,
      [] {
        return Row{NetFind("GND"), kWholeRecord};
      },
      cmd::kNetLayers, "click 57606, " + kOk);
  inSheet(
      kSpacingSheet,
      [] {
        return Row{LevFind("GND"), kWholeRecord};
      },
      cmd::kProperties, set(kPadToPad, "5") + kOk);
  ASSERT_EQ(markersOf(kErrPlaneClearance), 0);
  expectToBeTold([&] {
    inSheet(
        kPadstackSheet,
        [] {
          // The row is the padstack of J2's first pad on the layer GND, not on layer 1 as in the
          // tests before.
          return Row{CompGetPinPadstack(CompFind("J2"), 1), LevFind("GND")};
        },
        cmd::kProperties, "click 56918, " + kOk);
    // Asked within the edit, before expectToBeTold() undoes anything. The total alone would not
    // tell whether the new markers are of this type.
    EXPECT_GT(markersOf(kErrPlaneClearance), 0);
  });
}

TEST_F(NewConflicts, APadThatLeavesItsLayerOpensItsTracks) {
  const StoredBoard before;
  const Conflicts known = conflictsOfBoard();
  // No callable is needed here: the comma already has the sheet opened, and so sorted, before the
  // id of the padstack is looked up.
  choose(kPadstackSheet), selectRows({{CompGetPinPadstack(CompFind("R2"), 1), 1}}, -1);
  // Scrolls three rows away from where the selection has put the sheet, and the top row is noted
  // only then. A command that scrolled to its own row would therefore be noticed.
  EditScrollToRow(Ui->topRow - 3);
  const int top = Ui->topRow;
  script::dialog("choose 64191 2, choose 64194 1, set 64197 0, " + kOk);
  choose(cmd::kCopyPadstackLayer);
  EXPECT_EQ(Ui->topRow, top) << "the next click is for another padstack";
  EXPECT_FALSE(hasShapeOn(CompGetPinPadstack(CompFind("R2"), 1), 1));
  // The tracks that ended at the pad on layer 1 would be in conflict if they stayed as they were.
  // Equal conflicts together with a changed board show that they were dealt with.
  EXPECT_EQ(conflictsOfBoard(), known);
  EXPECT_NE(StoredBoard().changesSince(before), "");
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(NewConflicts, APadWithAnotherPadstackOpensItsTracksOnOtherLayers) {
  constexpr int kPadstackOfPad = 55861;
  const StoredBoard before;
  const Conflicts known = conflictsOfBoard();
  const auto pad = [] { return Row{CompGetPtr(CompFind("J3"))->footprint, 4}; };
  // Without a shape on layer 2 to begin with, the expectation that it is gone would hold for
  // nothing.
  ASSERT_TRUE(hasShapeOn(CompGetPinPadstack(CompFind("J3"), 4), 2));
  inSheet(kFootprintSheet, pad, cmd::kProperties, set(kPadstackOfPad, "S39X57") + kOk);
  EXPECT_FALSE(hasShapeOn(CompGetPinPadstack(CompFind("J3"), 4), 2));
  EXPECT_EQ(conflictsOfBoard(), known);
  choose(cmd::kUndo);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(NewConflicts, OfAPartThatIsCopiedToTheDatumAreMarked) {
  const DbComp& model = *CompGetPtr(CompFind("R2"));
  // Shifts the target by the way from pad 1 to the part's origin, so that the pad and not the
  // origin lands on the track. With the pad at (100, 50) and the origin at (130, 50) the datum
  // goes 30 to the right of the middle of the track, and the pad of the copy falls on the middle.
  const Point at = moved(midpointOf(placeOf(track), trackEnd),
                         wayBetween(PlacedPad(model, 1).at, {model.x, model.y}));
  changeHeader([&](dbView& header) { header.datumX = at.x, header.datumY = at.y; });
  expectToBeTold([&] {
    inSheet(
        kComponentSheet,
        [] {
          return Row{CompFind("R2"), kWholeRecord};
        },
        cmd::kNewItem, kOk);
  });
}

/// In the route window, or the place window. What is unrouted where the track crosses the rim
/// leaves its rest behind, far from everything.
class OffTheBoard : public NewConflicts, public testing::WithParamInterface<int> {};
INSTANTIATE_TEST_SUITE_P(Modes, OffTheBoard, testing::Values(kComponentTool, cmd::kPlaceMode));

TEST_P(OffTheBoard, TracksThatAPartTakesThereAreMarked) {
  // The parameter is either a tool or a mode; both are chosen in the same way, and the clicks
  // below must work after either.
  choose(GetParam());
  // R9 moves first, outside the measured edit, so that only what the move of U3 adds is counted
  // there.
  click(padOf("R9")), click({300, 850});
  expectToBeTold([] {
    click(padOf("U3")), click(moved(padOf("U3"), {525, 0})), choose(IDM_LET_GO);
  });
  EXPECT_EQ(markersOf(kErrTrackSpacing), 1);
}

TEST_F(NewConflicts, OfTracksThatAPartLeavesOffTheBoardAreMarkedAlsoIfTheyWereThereBefore) {
  const auto dragC1 = [](int pad, Point to) {
    choose(kComponentTool);
    click(padOf("C1", pad)), click(to);
  };
  // Off for the first drag, which takes pad 1 of C1 to a negative x, and on again afterwards. The
  // conflicts that this leaves are unmarked, as the assertion between the two shows.
  choose(cmd::kOnlineChecks);
  dragC1(1, {-300, 1000});
  ASSERT_EQ(boardHeader().errorCount, 0);
  choose(cmd::kOnlineChecks);
  expectToBeTold([&] { dragC1(2, {460, 600}); });
  const int markers = boardHeader().errorCount;
  // A third drag, a little further on. It must not add markers for what the second one has already
  // marked.
  dragC1(2, {500, 500});
  EXPECT_EQ(boardHeader().errorCount, markers) << "they are known now";
}

TEST_F(NewConflicts, LoseTheirMarkersWithTheirTracksByWhateverRoad) {
  const auto dragC1 = [](Point to) {
    choose(kComponentTool);
    click(padOf("C1")), click(to), rest();
  };
  // The first drag runs unchecked, the second one checked, so the markers come from the second.
  choose(cmd::kOnlineChecks), dragC1({1200, 800});
  choose(cmd::kOnlineChecks), dragC1({400, 800});
  const StoredBoard before;
  const int markers = boardHeader().errorCount;
  ASSERT_GT(markers, 0);

  struct Road {
    const char* name;
    std::function<void()> take;
  };
  // Every road starts from the same board, because the Undo at the end of each turn restores it.
  // That is why one stored board and one count serve for all of them.
  for (const Road& road : {
           Road{"Unroute > Board", [] { choose(cmd::kAutoUnrouteBoard); }},
           Road{"Unroute > Component",
                [] { choose(cmd::kAutoUnrouteComponent), click(padOf("C1")), rest(); }},
           Road{"the Nets sheet",
                [] {
                  // Selects every net, so that this road takes away as many tracks as the one for
                  // the whole board.
                  choose(kNetSheet), choose(cmd::kSelectAll), choose(cmd::kUnrouteRows);
                  choose(kDesignWindow);
                }},
       }) {
    road.take();
    EXPECT_EQ(boardHeader().errorCount, 0) << road.name;
    choose(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "") << road.name;
    EXPECT_EQ(boardHeader().errorCount, markers) << road.name;
  }
}

/// What was as close once, while nobody checked, is new again after it has been cured.
TEST_F(NewConflicts, AreMarkedAlsoWhereOneHasBeenCured) {
  const Point at = onTrack();
  choose(kObstacleTool), choose(cmd::kFirstLayer + track.layer);
  drawBox({at.x - 20, at.y - 20}, {at.x + 20, at.y + 20});
  const int others = boardHeader().errorCount;
  ASSERT_GT(others, 0);
  // Vias of 80 and then 60 add markers to those of the box. The count at 60 is what the last line
  // must reach again.
  makeVias("80"), makeVias("60");
  const int markers = boardHeader().errorCount;
  ASSERT_GT(markers, others);
  makeVias("24");
  EXPECT_EQ(boardHeader().errorCount, others);
  // Here 60 comes back unchecked and leaves no marker. Then 24 cures it with the checks on, and 80
  // and 60 follow. If the unchecked conflicts were still taken for old ones, the last count would
  // be lower than the first.
  choose(cmd::kOnlineChecks), makeVias("60");
  choose(cmd::kOnlineChecks), makeVias("24"), makeVias("80"), makeVias("60");
  EXPECT_EQ(boardHeader().errorCount, markers);
}

TEST_F(NewConflicts, AreMarkedAlsoWhereTheyWereThereBeforeAndTakeTheirMarkersAlong) {
  choose(cmd::kOnlineChecks);
  choose(kComponentTool);
  click(padOf("C1")), click({1200, 800}), rest();
  // The board now has conflicts but no markers, since nobody checks. Both are asserted, or the
  // next steps would not test conflicts that were there before.
  makeVias("40");
  ASSERT_NE(conflictsOfBoard(), Conflicts());
  ASSERT_EQ(boardHeader().errorCount, 0);
  choose(cmd::kOnlineChecks);
  makeVias("80");
  const int markers = boardHeader().errorCount;
  EXPECT_GT(markers, 0);
  // The size goes 80, 150, 80. The count must rise and then fall, but need not return to exactly
  // the first value.
  makeVias("150");
  const int ofLargerOnes = boardHeader().errorCount;
  EXPECT_GT(ofLargerOnes, markers);
  makeVias("80");
  EXPECT_LT(boardHeader().errorCount, ofLargerOnes);
  // With the checks off no markers are added, but those of cured conflicts must go all the same.
  choose(cmd::kOnlineChecks), makeVias("24");
  EXPECT_LT(boardHeader().errorCount, markers) << "also when nobody checks";
}

/// Where errors are allowed.
class Allowed : public NewConflicts {
 protected:
  void SetUp() override {
    NewConflicts::SetUp();
    prefs.allowDrcErrors = 1;
  }
  // Markers beyond the real conflicts are allowed, missing ones are not. The board must have a
  // conflict at all, because an empty set is included in every other and would pass. The
  // comparison needs both sets in sorted order.
  static void expectAllMarked(const char* when) {
    const Conflicts marked = markedConflicts(), all = conflictsOfBoard();
    EXPECT_FALSE(all.empty()) << when;
    EXPECT_TRUE(std::ranges::includes(marked, all)) << when;
  }
};

TEST_F(Allowed, AShortOfAPartIsMarkedForAsLongAsItIsThere) {
  choose(kComponentTool);
  // Kept before R9 arrives, so that the target is the pad of R2 as it lay on the untouched board.
  const Point there = padOf("R2");
  click(padOf("R9")), click(there);
  expectAllMarked("put down");
  click(padOf("C5")), click(moved(padOf("C5"), {100, 0})), choose(IDM_LET_GO);
  expectAllMarked("after the next edit");
  // Takes back only the move of C5. The short was made one step earlier and must still be marked.
  choose(cmd::kUndo);
  expectAllMarked("when that is undone");
}

TEST_F(Allowed, AShortIsMarkedAlsoWhenTheBoardIsOpenedAgain) {
  // The place of pad 2 before the move. At the end R9 is taken by this pad and put back there, as
  // its pad 1 then shares its place with one of R2.
  const Point place = padOf("R9", 2);
  choose(kComponentTool);
  click(padOf("R9")), click(padOf("R2")), choose(IDM_LET_GO);
  choose(cmd::kSave);
  script::files({here("b.ZIB")}), choose(cmd::kOpen);
  expectAllMarked("opened again");
  EXPECT_GT(markersOf(kErrPlacement), 0);

  choose(cmd::kZoomAll), choose(kComponentTool);
  click(padOf("R9", 2)), click(place), choose(IDM_LET_GO);
  EXPECT_EQ(boardHeader().errorCount, 0) << "they go with the short";
}

TEST_F(Allowed, AShortThatACheckHasMarkedIsMarkedForAsLongAsItIsThere) {
  const auto check = [] { script::dialog(kOk), choose(cmd::kCheckDesign); };
  choose(kComponentTool);
  click(padOf("R9")), click(padOf("R2")), choose(IDM_LET_GO);
  check();
  expectAllMarked("checked");
  EXPECT_EQ(markersOf(kErrPlacement), 2) << "R2 and R9 stand on each other";
  // A marker that only a measurement could confirm or refute. It stands for what an Undo cannot
  // judge, and so must stay.
  addMarker({kErrNetLength, placeOf(track)}, kMarkerOfCheck);
  const int lengths = markersOf(kErrNetLength);
  // The check is no step of its own for Undo, so this takes back the move of R9, and the markers
  // of the short go although the check has set them.
  choose(cmd::kUndo);
  EXPECT_EQ(markedConflicts(), Conflicts());
  EXPECT_EQ(markersOf(kErrPlacement), 0);
  EXPECT_EQ(markersOf(kErrNetLength), lengths) << "nobody has measured them again";
  // Checks the board without the short, then brings the short back by a second Undo. Its markers
  // must return, although the last check has not seen it.
  check();
  choose(cmd::kUndo);
  expectAllMarked("there again");
  EXPECT_EQ(markersOf(kErrPlacement), 2);
}

TEST_F(Allowed, AShortIsCalledByItsNetsAlsoWhenAnotherPartHasGone) {
  choose(kComponentTool);
  click(padOf("R9")), click(padOf("R2")), choose(IDM_LET_GO);
  for (const char* other : {"C1", "D5"}) {
    choose(kComponentTool), click(padOf(other));
    script::answer(platform::Answer::Ok), choose(cmd::kDelete), choose(IDM_LET_GO);
    ASSERT_EQ(CompFind(other), 0);
    // Stricter than expectAllMarked(): the two sets must be equal, so a marker that is left over
    // fails too. A deletion may change ids, and the conflicts must still be named by the right
    // nets.
    EXPECT_EQ(markedConflicts(), conflictsOfBoard()) << other;
    choose(cmd::kUndo);
    EXPECT_EQ(markedConflicts(), conflictsOfBoard()) << other << " is there again";
  }
}

TEST_F(Allowed, AViaThatACheckHasFoundAtAPadIsMarkedAlsoWhenAnotherPartHasGone) {
  const ScratchConn last;
  // Goes back from the last connection to one that starts with a routed segment, as layer 0 means
  // unrouted. The board must have one, or the search would run past the first.
  int id = boardHeader().connectionCount;
  while (ConnGetPtr(id)->corner[0].layer == 0) --id;
  ConnGet(id, last.get());
  // Written straight into the database, past every edit, so that only the check of the design can
  // find the via.
  last->corner[0].via = 1;
  ConnPut(id, last.get());
  script::dialog(kOk), choose(cmd::kCheckDesign);
  const int found = markersOf(kErrViaLocation);
  ASSERT_GT(found, 0);
  choose(kComponentTool), click(padOf("C1"));
  script::answer(platform::Answer::Ok), choose(cmd::kDelete), choose(IDM_LET_GO);
  ASSERT_EQ(CompFind("C1"), 0);
  EXPECT_EQ(markersOf(kErrViaLocation), found);
}

TEST_F(Allowed, OneUndoOfAConnectionCheckBringsBackTracksAndMarkers) {
  choose(kComponentTool);
  click(padOf("R2")), click(moved(padOf("R2"), {300, -60})), choose(IDM_LET_GO);
  expectAllMarked("put down");
  // Both checks start from the same board, because the Undo in each turn restores tracks and
  // markers.
  for (const int check : {cmd::kAutoConnectionsBoard, cmd::kAutoConnectionsWindow}) {
    addMarker({kErrNetLength, placeOf(track)}, kMarkerOfCheck);
    const StoredBoard before;
    choose(check);
    EXPECT_EQ(markersOf(kErrNetLength), 0);
    // Shows that the check has changed tracks. Otherwise the Undo after it could reach back to the
    // move of R2.
    EXPECT_NE(StoredBoard().changesSince(before), "");
    choose(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
    expectAllMarked("undone");
    EXPECT_EQ(markersOf(kErrNetLength), 1);
  }
}

TEST_F(Allowed, AShortOfATrackIsMarkedAlsoWhenItIsLetGo) {
  choose(cmd::kDefaultRouting);
  click(padOf("J4")), click({2000, 1500}), click({1752, 1002});
  choose(IDM_LET_GO), choose(IDM_LET_GO);
  expectAllMarked("let go");
}

/// It becomes a part of the track under it. Pad and via give such a place different names.
TEST_F(Allowed, AFreeViaNearAPadIsMarked) {
  script::dialog(kOk), choose(cmd::kNewFreeVia);
  click({1573, 1066}), choose(IDM_LET_GO);
  expectAllMarked("put down");
}

TEST_F(NewConflicts, AreNotLookedForByAMereLook) {
  choose(kComponentTool),
      click(inMils({CompGetPtr(CompFind("R2"))->x, CompGetPtr(CompFind("R2"))->y}));
  // Locking comes before the board is stored, so the lock itself is no change below.
  choose(cmd::kLock), choose(IDM_LET_GO);
  const StoredBoard before;
  // Both dialogs are closed with OK and nothing set: first for the padstack behind those of the
  // vias, then for component 1. Neither may alter the board or start a search that leaves markers.
  inSheet(
      kPadstackSheet,
      [] {
        return Row{boardHeader().viaPadstackCount + 1, 1};
      },
      cmd::kProperties, kOk);
  inSheet(
      kComponentSheet,
      [] {
        return Row{1, kWholeRecord};
      },
      cmd::kProperties, kOk);
  EXPECT_EQ(boardHeader().errorCount, 0);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

}  // namespace
