// The router as a person meets it: the demo board, the Autoroute menu, and a batch.
#include <sys/wait.h>

#include "editor/base/preferences.h"
#include "editor/checks/trial.h"
#include "editor/clearances/design_checks.h"
#include "editor/edits/connection_corners.h"
#include "editor/pour/pour.h"
#include "editor/router/driver/latches.h"
#include "editor/router/driver/needless_tracks.h"
#include "editor/router/picking.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/router/strategy.h"
#include "editor/router/switches.h"
#include "editor/sheets/sheet.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue_notes.h"
#include "editor/shell/frame/status.h"
#include "editor/views/views.h"
#include "messages/router.h"
#include "platform/own_files.h"
#include "support/copper.h"
#include "support/editor_run.h"
#include "support/parts.h"
#include "support/programs.h"
#include "support/stored_board.h"
#include "support/windows.h"
#include "zibdb/backups.h"
#include "zibdb/copper.h"
#include "zibdb/corners.h"
#include "zibdb/file_fault.h"
#include "zibdb/holes.h"
#include "zibdb/last_edit.h"
#include "zibdb/message_format.h"

using namespace platform;

namespace {

void copyDemo() { std::filesystem::copy(installationFolder() + "/demo.ZIB", "demo.ZIB"); }

// Ids run from 1 to the count. The result of the test is added up, so it has to be a bool or 0 and
// 1.
template <class Which>
int connectionsThat(Which holds) {
  int count = 0;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) count += holds(*ConnGetPtr(id));
  return count;
}
int unrouted() { return connectionsThat(hasGap); }

/// What neither tracks nor pours join.
int left() {
  // Whether a pour joins a connection depends on the fills, so several tests that lay copper by
  // hand or load a board call GeoRefillAll before they count.
  return connectionsThat([](const DbConn& c) { return hasGap(c) && !GeoConnPlaneDone(&c); });
}

std::string markersOfACheck() {
  // Serves as the scope of the check and has to live until that is over.
  const IndexedBoard board;
  CheckAllObjects({.scope = board, .mode = kCheckReport, .rules = kDrcSpacing});
  std::string found;
  for (int id = 1; id <= boardHeader().errorCount; ++id) {
    DbError marker;
    DbErrorGet(id, &marker);
    // An empty result means that the check has left no marker. Otherwise the text gives type,
    // place and measured value of each, so that a failed comparison tells what was found.
    found += filledText("type %d at %d,%d: %d; ", {marker.type, marker.x, marker.y, marker.actual});
  }
  return found;
}

template <class Change>
void changeSweeps(Change change) {
  // SfGet and SfPut work on the sweep that the header's strategyEntry names, so it is stepped
  // through all of them. The change may read it to learn which sweep it has in hand. At the end it
  // goes back to 0, the value that tests expect when no run is under way.
  for (int entry = 1; entry <= kLastSweep; ++entry) {
    changeHeader([&](dbView& header) { header.strategyEntry = uint8_t(entry); });
    DbSf sweep;
    SfGet(&sweep);
    change(sweep);
    SfPut(&sweep);
  }
  changeHeader([](dbView& header) { header.strategyEntry = 0; });
}

void inSmallWindows(DbSf& sweep) {
  sweep.startDirection[0] = kSweepUp;
  sweep.mapWidth = sweep.mapHeight = 70;
  sweep.overlapX = sweep.overlapY = 20;
}

// Fixture with the demo board open in the editor. The count of unrouted connections is taken
// before a test changes anything, and tests measure progress against it. A run works in idle
// steps, which the tests send themselves, so they can stop between two steps and act as a person
// would in the middle of it.
class Autoroute : public testing::Test {
 protected:
  void SetUp() override {
    copyDemo();
    startEditor("demo.ZIB");
    script::settle();
    all = unrouted();
    open = ConnNetFirst(NetFind("TX"));
  }

  /// Idle steps, until the mode ends or has done enough.
  static void work(const std::function<bool()>& isEnough = [] { return false; }) {
    while (Mode.busy && !isEnough()) sendMessage(activeWindow(), WM_COMMAND, IDM_IDLE);
  }

  /// How often it goes through the sweeps.
  static int roundsOfABatch() {
    int rounds = 0, before = 0;
    send(cmd::kAutoRouteBoard);
    work([&] {
      const int sweep = boardHeader().strategyEntry;
      // A round begins when the entry becomes 1 after having been something else. For the entries
      // 1, 1, 2, 3, 1 seen after the initial 0 that gives two rounds, and a run that never shows
      // entry 1 gives none.
      rounds += std::exchange(before, sweep) != 1 && sweep == 1;
      return false;
    });
    return rounds;
  }

  static bool tells(const std::string& text) {
    // Looks at the last box alone, so at least one must have been shown.
    return script::boxes().back().text.find(text) != std::string::npos;
  }

  static void pointAt(::Point place, int event) {
    // The snapped place is set to the very same point, so the event happens exactly there and not
    // at a grid point nearby.
    Ui->mouseX = Ui->snappedX = place.x, Ui->mouseY = Ui->snappedY = place.y;
    UiRouteCommand(event);
  }

  static void hold(int id) {
    // Makes the connection the router's goal, with the two corners around its first gap. The
    // object index comes from the router's own list, so UrObjValidate has to have succeeded before
    // this is called.
    MzGoal.connIndex = id;
    MzGoal.objIndex = UrObjFindConn(id);
    MzGoal.crn1Index = firstGap(*ConnGetPtr(id));
    MzGoal.crn2Index = MzGoal.crn1Index + 1;
  }

  int all = 0;
  int open = 1;  ///< a connection that is not routed
};

TEST_F(Autoroute, StopsAtEscapeAndResumesToTheEnd) {
  const int kind = Ui->kind, tool = Ui->tool;
  send(cmd::kAutoRouteBoard);
  work([&] { return unrouted() < all - 5; });
  // Escape is latched and then asked for, as nobody presses a key here. The run still needs the
  // following steps to come to its end.
  latchKeyPress(VK_ESCAPE);
  AskInterrupt();
  work();
  EXPECT_GT(unrouted(), 0);
  EXPECT_FALSE(hasSwitch('b')) << "questions are asked again";
  EXPECT_EQ(boardHeader().strategyEntry, 0);

  send(cmd::kAutoResume);
  work([&] { return unrouted() < all / 2; });
  send(cmd::kZoomAll);  // a person may look around meanwhile
  work();
  // Counts what is really open: connections that a pour joins may keep their gap, so unrouted()
  // need not be 0 here.
  EXPECT_EQ(left(), 0);
  EXPECT_TRUE(tells(
      filledText("%d of %d", {boardHeader().connectionCount, boardHeader().connectionCount})));
  // The kind of window and the tool must be what they were before the first run, also after a stop
  // and a resume.
  EXPECT_EQ(std::pair(Ui->kind, Ui->tool), std::pair(kind, tool));
  EXPECT_EQ(markersOfACheck(), "");
}

TEST_F(Autoroute, OneUndoTakesBackAWholeRunAlsoAStoppedOne) {
  const int drawn = connectionsThat(hasTrack);
  // The second number tells after how many routed connections the run is stopped; 0 lets it end by
  // itself.
  const std::pair<int, int> runs[] = {
      {cmd::kAutoRouteBoard, 0}, {cmd::kAutoRouteBoard, 5}, {cmd::kAutoRouteWindow, 0}};
  for (const auto& [command, stopAfter] : runs) {
    send(command);
    work([&] { return stopAfter > 0 && unrouted() < all - stopAfter; });
    if (stopAfter > 0) {
      latchKeyPress(VK_ESCAPE);
      AskInterrupt();
      work();
    }
    script::settle();
    EXPECT_LT(unrouted(), all - stopAfter);
    send(cmd::kUndo);
    EXPECT_EQ(unrouted(), all) << command << ", " << stopAfter;
    EXPECT_EQ(connectionsThat(hasTrack), drawn);
  }
  // The last step was itself an Undo, so this one reverses it and the routes return.
  send(cmd::kUndo);
  EXPECT_LT(unrouted(), all) << "and the next one brings the run back";
}

TEST_F(Autoroute, SaysThatNoSweepIsSwitchedOnAndLosesNoUndo) {
  send(cmd::kAutoRouteBoard);
  work();
  changeSweeps([](DbSf& sweep) { std::ranges::fill(sweep.passFlags, 0); });
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_TRUE(tells("standard.sf")) << script::boxes().back().text;
  // The run without passes must leave no step of its own. This Undo therefore reaches the run
  // before it, and all connections are open again.
  send(cmd::kUndo);
  EXPECT_EQ(unrouted(), all);
}

TEST_F(Autoroute, AStopInALaterSweepTellsWhatTheWholeRunHasRouted) {
  send(cmd::kAutoRouteBoard);
  // Waits for the second sweep or a later one, so that the total has to include what earlier
  // sweeps have routed.
  work([] { return boardHeader().strategyEntry > 1; });
  latchKeyPress(VK_ESCAPE);
  AskInterrupt();
  work();
  EXPECT_TRUE(tells(filledText("%d connections were routed", {all - unrouted()})))
      << script::boxes().back().text;
}

TEST_F(Autoroute, TakesSmallerWindowsWhereOneHoldsTooMuch) {
  constexpr int kRow = 130;  // squared, more than the router's list has room for
  const dbView board = boardHeader();
  // The texts cover a square of about 490 routing steps, with roughly 3.8 steps from one to the
  // next. That makes 130 times 130, or 16900 objects.
  const int step = 490 * board.routingGrid / kRow;
  const ::Point centre{middle(board.xMin, board.xMax), middle(board.yMin, board.yMax)};
  for (int i = 0; i < kRow * kRow; ++i) {
    const int id = TextCreate();
    DbText text;
    DbDefault(kKindText, &text, id);
    // Keeps the texts from widening the board's extents, from which their places are computed.
    text.flags |= kTextNotInExtents;
    text.x = centre.x + (i % kRow - kRow / 2) * step;
    text.y = centre.y + (i / kRow - kRow / 2) * step;
    // A text that would lie on the board or close to it is moved just to the right of it. It still
    // counts for a window that reaches there, but does not stand in the way of tracks.
    if (text.x > board.xMin - 9 * step && text.x < board.xMax + step &&
        text.y > board.yMin - 9 * step && text.y < board.yMax + step)
      text.x = board.xMax + step;
    TextPut(id, &text);
  }
  changeSweeps([](DbSf& sweep) {
    // The first sweep alone stays on, so later ones cannot make up for what it leaves.
    if (boardHeader().strategyEntry > 1) std::ranges::fill(sweep.passFlags, 0);
  });
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_NE(contentOf("vantry.log").find("overload"), std::string::npos) << "one held it all";
  EXPECT_LT(left(), 4);
}

TEST_F(Autoroute, RefusesAGridWithoutRoomForCells) {
  changeHeader([](dbView& header) { header.routingGrid = 1; });
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_EQ(script::boxes().back().text, LangStr(texts::router::kTextNoMap));
  EXPECT_EQ(unrouted(), all);
}

TEST_F(Autoroute, LockedViasStayAlsoWhereTheRouteNeedsNone) {
  // Settling after the command lets the window that it opens become ready before rows are selected
  // in it.
  const auto choose = [](int command) { send(command), script::settle(); };
  choose(kNetSheet);
  selectRows({{NetFind("GND"), kWholeRecord}}, -1);
  choose(cmd::kLock), choose(kDesignWindow);
  // Collects places and not ids, so a via that two connections share counts once and a route may
  // be numbered or bent differently as long as its locked vias stay.
  const auto lockedVias = [] {
    std::set<std::pair<int, int>> places;
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      for (const DbCrn& c : cornersOf(*ConnGetPtr(id)))
        if (c.via != 0 && (c.flags & kCornerLocked)) places.emplace(c.x, c.y);
    return places;
  };
  const auto before = lockedVias();
  ASSERT_FALSE(before.empty());
  send(cmd::kAutoRouteBoard);
  work();
  // std::includes needs sorted ranges, which sets are. Further locked vias are allowed; a lost one
  // fails.
  EXPECT_TRUE(std::ranges::includes(lockedVias(), before));
}

TEST_F(Autoroute, TakesOnlyThePickedComponent) {
  const int component = ConnGetPtr(open)->fromComp;
  // Connections through a plane are left out because the run has no track to lay for them. The
  // number expected is taken before the run, while the gaps are still there.
  const auto isAtIt = [&](const DbConn& c) {
    return hasGap(c) && !(c.flags & kConnThroughPlane) &&
           (c.fromComp == component || c.toComp == component);
  };
  const int expected = connectionsThat(isAtIt), before = left();
  send(cmd::kAutoRouteComponent);
  // The command waits for a component to be picked, and this click on one of its pads does so.
  pointAt(placeOf(ConnGetPtr(open)->corner[0]), IDM_SELECT);
  work();
  EXPECT_EQ(before - left(), expected);
  EXPECT_EQ(Mode.choice, nullptr);
}

TEST_F(Autoroute, TakesOnlyWhatEndsInTheBox) {
  const DbCrn end = ConnGetPtr(open)->corner[0];
  // A box of 200 by 200 units around one end of the connection. It must be marked as shown before
  // the command is sent, so that the command has it to work with.
  Ui->pressX = end.x - 100, Ui->pressY = end.y - 100;
  Ui->releaseX = end.x + 100, Ui->releaseY = end.y + 100;
  Ui->dragBoxShown = true;
  send(cmd::kAutoRouteWindow);
  work();
  EXPECT_FALSE(hasGap(*ConnGetPtr(open)));
  // At most four connections may have been routed, those that end in so small a box.
  EXPECT_GE(unrouted(), all - 4);
}

TEST_F(Autoroute, TheWindowIsRoutedAndItsPourFilledAnew) {
  send(cmd::kAutoRouteWindow);
  work();
  const std::string told = script::boxes().back().text;
  const auto isOpen = [](const DbConn& c) { return hasGap(c) && !(c.flags & kConnThroughPlane); };
  // The box was read before this. The count in its text must agree with one made after all pours
  // are filled anew.
  GeoRefillAll();
  const int count = boardHeader().connectionCount, complete = count - connectionsThat(isOpen);
  EXPECT_NE(told.find(filledText("%d of %d", {complete, count})), std::string::npos) << told;
  EXPECT_LT(count - complete, 3);
  EXPECT_EQ(markersOfACheck(), "");
}

TEST_F(Autoroute, WhatComesAfterTheLastSweepIsRoutedAndNothingRunsForNothing) {
  EXPECT_EQ(roundsOfABatch(), 1);
  // Taken away behind the router's back, so its list of objects must be declared outdated before
  // the next run.
  unrouteConnection(*ConnGetPtr(open));
  UrObjInvalidate();
  EXPECT_EQ(roundsOfABatch(), 1);
  EXPECT_EQ(left(), 0);
  EXPECT_EQ(roundsOfABatch(), 0);
  EXPECT_TRUE(tells(LangStr(texts::router::kTextAllSweepsDone)));
  // The third batch found nothing to do and must have left no step. Undo therefore reaches the
  // second, which had routed the one connection, and just that one is open again.
  send(cmd::kUndo);
  GeoRefillAll();
  EXPECT_EQ(left(), 1) << "it takes back the last run that has routed anything, and no more";
}

TEST_F(Autoroute, WhatIsLeftGetsAllSweepsOnceMore) {
  // Without a layer to route on, the net's connections cannot be completed. The batch then starts
  // over once, two rounds in all; the next one gains nothing in its single round and says so.
  NetGetPtr(ConnGetPtr(open)->net)->routeLayers = 0;
  EXPECT_EQ(roundsOfABatch(), 2);
  EXPECT_TRUE(tells(LangStr(texts::router::kTextSweepsAgain)));
  EXPECT_EQ(roundsOfABatch(), 1);
  EXPECT_TRUE(tells(LangStr(texts::router::kTextNothingGained)));
  EXPECT_GT(left(), 0);
}

// The online checks are off, as at first, so a part may lead its tracks across others.
TEST_F(Autoroute, TellsOfTracksThatTouchUntilTheyAreLaidAnew) {
  const ::Point pad = PlacedPad(*CompGetPtr(CompFind("D8")), 1).at;
  const ::Point aside = moved(pad, {100 * kMil, -200 * kMil});
  send(kComponentTool);
  // Picks the part up at its pad, carries it aside and puts it down there. Its tracks follow and
  // may come to lie on others.
  pointAt(pad, IDM_SELECT), pointAt(aside, IDM_MOUSE_MOVE), pointAt(aside, IDM_SELECT);
  UiRouteCommand(IDM_LET_GO);
  roundsOfABatch();
  EXPECT_TRUE(tells(", 0 are left") && tells("touches in ")) << script::boxes().back().text;
  send(cmd::kAutoRouteWindow), work();
  EXPECT_TRUE(tells(", 0 are left") && tells("touches in ")) << script::boxes().back().text;
  // Routing the window alone has left the touching tracks as they were. After this command the
  // next batch lays them anew, and the message speaks of touches no longer.
  send(cmd::kAutoConnectionsBoard), roundsOfABatch();
  EXPECT_TRUE(tells(", 0 are left") && !tells("touches")) << script::boxes().back().text;
}

TEST_F(Autoroute, AStopWithNothingAtWorkStopsNoPainting) {
  const auto picture = [] { return send(cmd::kRedrawClear), pictureOf(activeWindow()); };
  const auto before = picture();
  // If this left a request to stop behind, the next painting would find it and end too early, and
  // the two pictures would differ.
  send(cmd::kStopWork);
  EXPECT_EQ(picture(), before);
}

TEST_F(Autoroute, BesideWiresTheHolesOfANetKeepTheirSpacing) {
  DbLev layer = *LevGetPtr(2);
  layer.flags = kLayerJumper;
  LevPut(2, &layer);
  changeHeader([](dbView& header) { header.flags &= ~kPendingJumpers; });
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_LT(left(), 5);
  // The spacing between vias is read from the layer named DRL, and holds here also for holes of
  // one net.
  const int spacing = LevGetPtr(LevFind("DRL"))->viaToVia;
  std::vector<Hole> vias = boardHoles();
  std::erase_if(vias, [](const Hole& hole) { return !hole.isVia; });
  for (size_t i = 0; i < vias.size(); ++i) {
    // Each hole is compared with those before it in the list, so a pair is measured once and no
    // hole with itself.
    for (const Hole& other : std::span(vias).first(i)) {
      // Centres must be apart by both half sizes and the spacing: holes of half size 10 with a
      // spacing of 8 need at least 28.
      EXPECT_GE(DistPointPoint(vias[i].from.x, vias[i].from.y, other.from.x, other.from.y),
                vias[i].halfSize + other.halfSize + spacing);
    }
  }
}

TEST_F(Autoroute, UnroutesAComponentOrAllAndRoutesAgain) {
  send(cmd::kAutoRouteBoard);
  work();
  const int component = ConnGetPtr(open)->fromComp;
  const auto isAtIt = [&](const DbConn& c) {
    return c.fromComp == component || c.toComp == component;
  };
  // Counted after routing and before the tracks are taken away: gaps elsewhere that the run has
  // left, such as those that pours join. To them come all connections of the component.
  const int elsewhere = connectionsThat([&](const DbConn& c) { return hasGap(c) && !isAtIt(c); });
  send(cmd::kAutoUnrouteComponent);
  pointAt(placeOf(ConnGetPtr(open)->corner[0]), IDM_SELECT);
  EXPECT_EQ(unrouted(), connectionsThat(isAtIt) + elsewhere);
  send(cmd::kUndo);
  script::settle();
  EXPECT_EQ(left(), 0);

  for (const int command : {cmd::kAutoUnrouteWindow, cmd::kAutoUnrouteBoard}) {
    send(command);
    EXPECT_EQ(connectionsThat(hasTrack), 0);
    // Brings the tracks back, so that the second command has something to take away as well.
    if (command == cmd::kAutoUnrouteWindow) send(cmd::kUndo);
  }
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_EQ(left(), 0) << "the passes are no longer done";
}

TEST_F(Autoroute, SweepsWithoutWindowsAndInManySmallOnes) {
  for (const bool inWindows : {false, true}) {
    // Both ways of sweeping start from a board without tracks, so the second cannot profit from
    // the first.
    send(cmd::kAutoUnrouteBoard);
    changeSweeps([&](DbSf& sweep) {
      sweep.startDirection[0] = inWindows ? kSweepUp : kSweepWholeBoard;
      sweep.mapWidth = sweep.mapHeight = inWindows ? 70 : 500;
      sweep.overlapX = sweep.overlapY = 20;
    });
    send(cmd::kAutoRouteBoard);
    work();
    EXPECT_EQ(left(), 0) << inWindows;
    EXPECT_EQ(markersOfACheck(), "") << inWindows;
  }
}

/// The first one fails, and the person makes another in the middle of the run.
TEST_F(Autoroute, WhoSavesWhileItRunsIsAsked) {
  send(cmd::kAutoRouteBoard), work([&] { return unrouted() < all - 5; });
  // The file now differs from the one that was opened, so saving has to ask before it replaces it.
  std::ofstream("demo.ZIB", std::ios::app) << "somebody else's";
  script::answer(Answer::Yes), send(cmd::kSave);
  ASSERT_EQ(script::boxes().size(), 1u);
  // The save must succeed although the run is still busy, and the run then goes on to its end.
  EXPECT_FALSE(isBoardModified());
  work();
  EXPECT_EQ(left(), 0);
}

TEST_F(Autoroute, ARunReplacesNoBackupButItsOwn) {
  const auto backups = [] {
    std::vector<std::string> contents;
    // Reads the backups from number 1 up to the first that is missing. The element 0 is thus
    // backup 1, the newest.
    while (fileExists(backupName(int(contents.size()) + 1)))
      contents.push_back(contentOf(backupName(int(contents.size()) + 1)));
    return contents;
  };
  // Small windows let the run go through many steps, so it has occasion for several backups.
  send(cmd::kAutoUnrouteBoard), changeSweeps(inSmallWindows);
  std::filesystem::create_directory("kept");
  script::dialog("set 50347 kept, click 31340"), send(cmd::kBackupSettings);
  send(cmd::kBackup);
  const std::string before = backups().at(0);

  // While the folder is gone the run cannot write its backup. The loop waits for that failure, and
  // the folder then returns so that a later one succeeds.
  std::filesystem::rename("kept", "away");
  send(cmd::kAutoRouteBoard), work([] { return !lastFileFault().empty(); });
  std::filesystem::rename("away", "kept");
  work([&] { return backups().size() > 1; });
  send(cmd::kBackup);
  // Made by the person while the run is going on, so from here on the run may not replace it.
  const std::string meanwhile = backups().at(0);
  work();
  // From newest to oldest: the run's last backup, the one made in the middle, the run's earlier
  // one, and the one from before it. However often the run has saved, it takes one place on each
  // side of the person's.
  ASSERT_EQ(backups().size(), 4u);
  EXPECT_TRUE(backups()[1] == meanwhile && backups()[3] == before);
  const std::vector<RescueNote> notes = notesOf(fileOf(CurrentBoardName));
  // One note is left, and it has to name the file that is backup 1 at the end.
  ASSERT_EQ(notes.size(), 1u);
  EXPECT_EQ(notes[0].stamp, platform::fileStamp(backupName(1))) << "another one is told of";
}

TEST_F(Autoroute, AFastSweepIsCheckedAndFinishedByTheNext) {
  send(cmd::kAutoUnrouteBoard);
  changeSweeps([](DbSf& sweep) {
    const int entry = boardHeader().strategyEntry;
    std::ranges::fill(sweep.passFlags, 0);
    // The fast pass in the first sweep is all that is switched on, so nothing checks or repairs
    // its tracks within this run.
    if (entry == 1) sweep.passFlags[1] = kPassEnabled | kPassMaze | kPassFast;
  });
  send(cmd::kAutoRouteBoard);
  work();
  // The switch that leaves out the check may be on during the fast pass alone; left on, it would
  // affect later routing too.
  EXPECT_FALSE(isOn(kTestNoInstallCheck));
  EXPECT_LT(unrouted(), all);

  changeSweeps([](DbSf& sweep) {
    // The first sweep is left as it is, with whatever marks the run has put on its passes. The
    // second now rips what breaks a rule and then routes it again.
    if (boardHeader().strategyEntry != 2) return;
    sweep.passFlags[1] = kPassEnabled | kPassCheckAndRip;
    sweep.passFlags[2] = kPassEnabled | kPassMaze;
  });
  send(cmd::kAutoResume);
  work();
  EXPECT_LT(left(), 4);
  EXPECT_EQ(markersOfACheck(), "");
}

TEST_F(Autoroute, AnyCommandMayComeInTheMiddleOfARun) {
  const int components = boardHeader().componentCount;
  for (const int command : std::initializer_list<int>{cmd::kSave,
                                                      cmd::kUndo,
                                                      cmd::kDelete,
                                                      cmd::kAutoRefreshAll,
                                                      cmd::kAutoMinimise,
                                                      cmd::kAutoUnrouteBoard,
                                                      cmd::kAutoRouteWindow,
                                                      cmd::kAutoRouteBoard,
                                                      cmd::kAutoCleanUp,
                                                      cmd::kAutoFanoutBoard,
                                                      cmd::kAutoStatistics,
                                                      cmd::kOnlineChecks,
                                                      cmd::kPlaceMode,
                                                      kComponentTool,
                                                      kRouteTool,
                                                      cmd::kColors,
                                                      cmd::kShowMapCells,
                                                      cmd::kShowMapVias,
                                                      cmd::kShowMapObjects,
                                                      cmd::kStopWork}) {
    SCOPED_TRACE(command);
    // Remembered because a command may open a window of its own and make that the active one.
    const auto design = activeWindow();
    send(cmd::kAutoUnrouteBoard);
    const int before = unrouted();
    send(cmd::kAutoRouteBoard);
    // Waits until some connections are done and another is held as the goal, so that the command
    // arrives while the router is working on one.
    work([&] { return unrouted() < before - 3 && MzGoal.connIndex != 0; });
    send(command);
    script::settle();
    // The idle messages of work() go to the active window, so a window that the command has opened
    // is closed before the run continues.
    if (activeWindow() != design) sendMessage(activeWindow(), WM_CLOSE);
    work();
    // The count of parts must be unchanged by any of these commands, Delete among them.
    ASSERT_EQ(boardHeader().componentCount, components);
    EXPECT_FALSE(hasSwitch('b')) << "questions are asked again";
    EXPECT_EQ(boardHeader().strategyEntry, 0);
    EXPECT_EQ(markersOfACheck(), "");
    // Sent a second time to leave the mode, so the next command starts from the usual one.
    if (command == cmd::kPlaceMode) send(command);
  }
}

TEST_F(Autoroute, FindsTheNearestCopperAndPadOfTheHeldNet) {
  send(cmd::kAutoRouteBoard);
  work();
  int held = 1;
  while (ConnNetNext(held) == 0 || ConnGetPtr(held)->corner[0].layer == 0) ++held;
  const int other = ConnNetNext(held);
  const DbConn &own = *ConnGetPtr(held), &route = *ConnGetPtr(other);
  // If the other route starts at a pin of the held connection, that pad would not be a foreign
  // one. Its far end is taken then.
  const bool startIsShared = (route.fromComp == own.fromComp && route.fromPin == own.fromPin) ||
                             (route.fromComp == own.toComp && route.fromPin == own.toPin);
  const ::Point pad = placeOf(startIsShared ? cornersOf(route).back() : route.corner[0]);
  MzGoal.connIndex = held;
  // The point lies 60 units off the centre in both directions, and the answer must be the centre
  // itself and not the point.
  EXPECT_EQ(nearestNetSeg(pad.x + 60, pad.y + 60, 1, 0).place, pad) << "inside the pad";
  EXPECT_EQ(nearestNetEnd(held, pad.x + 60, pad.y).place, pad);

  const DbCrn &a = own.corner[0], &b = own.corner[1];
  // With 1 as the last argument the search may answer with the held connection itself; the middle
  // of its own first track is asked for.
  const NetSegment onOwn = nearestNetSeg(middle(a.x, b.x), middle(a.y, b.y), a.layer, 1);
  EXPECT_EQ(onOwn.connection, held);
  // One unit is allowed because the place found on a slanting track is rounded to whole units.
  EXPECT_LE(DistPointSeg(onOwn.place.x, onOwn.place.y, a.x, a.y, b.x, b.y), 1);
  EXPECT_EQ(nearestNetSeg(boardHeader().xMin, boardHeader().yMin, 1, 1).connection, 0) << "too far";
  EXPECT_EQ(nearestNetEnd(held, a.x, a.y).component, 0) << "its own pad is the nearest";
}

TEST_F(Autoroute, OneConnectionIsPickedSteeredAndFinished) {
  UiCheckMap();
  // Makes the router's list of objects valid. Without it hold() would have no index for the
  // connection.
  ASSERT_TRUE(UrObjValidate(0));
  const ::Point from = placeOf(ConnGetPtr(open)->corner[0]);
  // Rounded down to the grid and then moved six steps one way and two the other, so the point is a
  // grid point wherever the pad lies.
  const ::Point aside{GridRoundDown(from.x) + 6 * UrState.grid,
                      GridRoundDown(from.y) + 2 * UrState.grid};
  hold(open);
  Ui->tool = kViaPathTool;
  SteerInit();
  work();
  pointAt(aside, IDM_MOUSE_MOVE);
  pointAt(aside, IDM_SELECT);
  UiRouteCommand(IDM_LET_GO);
  ASSERT_TRUE(hasTrack(*ConnGetPtr(open)));

  const DbCrn first = ConnGetPtr(open)->corner[0], second = ConnGetPtr(open)->corner[1];
  grabNearestConnAll(middle(first.x, second.x), middle(first.y, second.y), first.layer);
  EXPECT_EQ(MzGoal.connIndex, open);

  // The steered track has changed the board since the list was made, so it is validated again
  // before the connection is held once more.
  ASSERT_TRUE(UrObjValidate(0));
  // Steering may already have closed the gap; there is then nothing left to finish.
  if (hasGap(*ConnGetPtr(open))) {
    hold(open);
    routeOneConn();
    work();
  }
  EXPECT_EQ(unrouted(), all - 1);
  EXPECT_EQ(markersOfACheck(), "");
}

TEST_F(Autoroute, TheStatusLineTellsThatEscapeStopsForAsLongAsItDoes) {
  const auto tellsIt = [] {
    // The line is brought up to date first, so the text found is that of the present mode.
    UiUpdateStatus();
    return std::string(Ui->block->status).find(LangStr(texts::router::kTextPrompt)) !=
           std::string::npos;
  };
  UiCheckMap();
  ASSERT_TRUE(UrObjValidate(0));
  hold(open);
  routeOneConn();
  EXPECT_TRUE(tellsIt());
  work();
  EXPECT_EQ(std::string(Ui->block->status).find("Escape"), std::string::npos);

  send(cmd::kAutoRouteWindow);
  EXPECT_TRUE(tellsIt());
  // The zoom tool puts its own hint in place of the prompt while the run goes on. Letting go of
  // the tool has to bring the prompt back.
  send(cmd::kZoomWindow);
  EXPECT_FALSE(tellsIt()) << "but how to zoom";
  UiRouteCommand(IDM_LET_GO);
  EXPECT_TRUE(tellsIt());
}

// ---------------------------------------------------------------- among pours

constexpr int kLink = 2;  ///< the connection between both sides
// As the layer of a corner it means that no track leads on from there, which leaves a gap to the
// next corner.
constexpr int kNoTrack = 0;

/// GND is poured over the top, and has two pads on either side of the way of a signal. Nothing fits
/// between two pads that stand together.
void savePouredBoard() {
  constexpr int kStrategiesAndColours = 1, kWidth = 10 * kMil;
  PartsBoard board(1000, 600);
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    DbLev record = *LevGetPtr(layer);
    // Layers 1 and 2 are open to the router and the others unused, so a track that cannot cross on
    // one has just the other to go to.
    record.flags = layer <= 2 ? kLayerRouting : kLayerUnused;
    LevPut(layer, &record);
  }
  DbLoadExtended((installationFolder() + "/two_layers.tpl").c_str(), kStrategiesAndColours);
  const auto pad = [&](const char* name, int x, int y) {
    return PadOf{board.component(name, inMils(x, y)).pad({0, 0}, PartsBoard::kOnTop), 1};
  };
  // A and B stand 65 mil apart on the left, C and D likewise on the right, with 470 mil between
  // the pairs. The signal runs through that space at x 500.
  const PadOf a = pad("A", 200, 300), b = pad("B", 265, 300), c = pad("C", 735, 300);
  // A drawn piece of 100 mil that ends before B. The connection has both a track and a gap, and
  // the tests can see whether a run leaves it alone.
  addRoute(a, b, {{inMils(200, 300), 1, 0, kWidth}, {inMils(200, 400), 0}, {inMils(265, 300)}},
           "GND");
  // Connections are numbered in the order in which they are made: A to B is 1, B to C is kLink, C
  // to D is 3 and the signal 4. The tests rely on these numbers.
  board.connect(b, c, "GND");
  board.connect(c, pad("D", 800, 300), "GND");
  board.connect(pad("E", 500, 60), pad("F", 500, 540), "SIGNAL");
  // The pour reaches from 50 to 550 mil in height and the signal from 60 to 540. A straight track
  // for it on the pour's layer leaves 10 mil at either end, too little for a bridge, so it cuts
  // GND into two halves.
  const int pour = board.area(kObsCopperPour, {50, 50}, {950, 550}, kWidth, 1);
  const ScratchObs zone;
  ObsGet(pour, zone.get());
  zone->net = int16_t(Board::net("GND"));
  zone->fill = kFillSolid;
  zone->clearance = kWidth;
  ObsPut(pour, zone.get());
  DbCalcMinMax();
  ASSERT_EQ(DbSave("poured.ZIB", 0), 1);
}

void lead(int id, const char* from, const char* to, std::initializer_list<Bend> corners) {
  // Replaces the whole route and the parts at its ends. The pins stay as they were, which fits
  // because each part here has a single one. The count starts again at 0 since it also serves as
  // the place to write to.
  const ScratchConn route;
  ConnGet(id, route.get());
  route->fromComp = int16_t(CompFind(from));
  route->toComp = int16_t(CompFind(to));
  route->cornerCount = 0;
  for (const auto& [at, layer, via, width] : corners)
    route->corner[route->cornerCount++] = {at.x,           at.y, width, uint8_t(via),
                                           uint8_t(layer), 0,    0,     0};
  ConnPut(id, route.get());
}

void leadWithStub(int id, const char* from, const char* to) {
  const ::Point start = originOf(CompFind(from));
  // A track of 50 mil away from the first pad, then a gap to the second. Such a connection counts
  // as open, while its copper still shows whether it has been kept.
  lead(id, from, to,
       {{start}, {moved(start, {0, 50 * kMil}), kNoTrack}, {originOf(CompFind(to)), kNoTrack}});
}

/// Only the signal has one and, where that cuts the pour in two, the link.
void expectNoNeedlessTracks() {
  // Fills again first, since what a pour joins is read from the fills. Then connection 1 must
  // still have its piece and its gap, and connection 3 no track at all.
  GeoRefillAll();
  EXPECT_EQ(left(), 0);
  const DbConn &drawn = *ConnGetPtr(1), &bare = *ConnGetPtr(kLink + 1);
  EXPECT_TRUE(hasGap(drawn) && hasTrack(drawn)) << "it stays as it was";
  EXPECT_FALSE(hasTrack(bare));
}

// The same tests' helpers on the small poured board. SetUp does not call that of the base class,
// so the demo board is not opened and open keeps its initial 1.
class AmongPours : public Autoroute {
 protected:
  void SetUp() override {
    savePouredBoard();
    startEditor("poured.ZIB");
    script::settle();
    all = unrouted();
  }
};

TEST_F(AmongPours, OnlyWhatAPourDoesNotJoinGetsATrack) {
  // The stored board as a whole is kept for comparison. After each Undo no difference may remain,
  // not merely the same count of connections.
  const StoredBoard before;
  ASSERT_EQ(left(), 1) << "the pour joins all of GND";
  for (const auto& [command, isHidden] : {std::pair<int, int>{cmd::kAutoRouteBoard, 0},
                                          {cmd::kAutoRouteWindow, 0},
                                          {cmd::kAutoRouteWindow, 1}}) {
    SCOPED_TRACE(command);
    SCOPED_TRACE(isHidden);
    // A pour that is not displayed still joins its pads, so the result may not depend on this
    // preference.
    prefs.disableCopperPour = isHidden;
    send(command);
    work();
    expectNoNeedlessTracks();
    // The run in the window has to end with a track for the link. For the run over the board both
    // outcomes are accepted.
    EXPECT_TRUE(command == cmd::kAutoRouteBoard || hasTrack(*ConnGetPtr(kLink)));
    EXPECT_EQ(markersOfACheck(), "");
    send(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

TEST_F(AmongPours, WhatARunCutsOffHasItsFormerCopperAgainWhereOneTrackJoinsAll) {
  // Both connections now lead from the left half to the right, each with a piece of copper of its
  // own. When the signal cuts the pour, either of them could join the halves.
  leadWithStub(kLink, "B", "C"), leadWithStub(kLink + 1, "A", "D");
  GeoRefillAll();
  ASSERT_EQ(left(), 1) << "the pour joins all of GND";
  const Route led[] = {Route(*ConnGetPtr(kLink)), Route(*ConnGetPtr(kLink + 1))};
  const StoredBoard before;
  for (const int command : {cmd::kAutoRouteBoard, cmd::kAutoRouteWindow}) {
    SCOPED_TRACE(command);
    send(command);
    work();
    GeoRefillAll();
    EXPECT_EQ(left(), 0);
    // Four connections are open at first. The signal and one of the two that cross are completed,
    // which leaves two; the pour joins those.
    EXPECT_EQ(unrouted(), all - 2) << "only the signal, and one of the two that it cuts off";
    EXPECT_EQ(
        connectionsThat([&](const DbConn& c) { return led[0].runsAs(c) || led[1].runsAs(c); }), 1);
    EXPECT_EQ(markersOfACheck(), "");
    send(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

/// The router ends a track at any pad that the connection's own pad is joined to.
TEST_F(AmongPours, NoPinLeavesItsNetWhereARunHasLedTracksToOtherPads) {
  leadWithStub(kLink, "B", "D"), leadWithStub(kLink + 1, "A", "C");
  const auto pins = pinsInNets();
  // Marks the state from which the run starts. The three routes laid after it by hand then count
  // as the run's own.
  noteBoardBeforeRun();
  lead(kLink + 2, "E", "F", {{inMils(500, 60)}, {inMils(500, 540)}});
  // The run has changed ends here: the link went from B and D to C and D, the other from A and C
  // to B and D. If the link alone got its former route back, both would lead from B to D and C
  // would be in no connection.
  lead(kLink, "C", "D", {{inMils(735, 300)}, {inMils(800, 300)}});
  lead(
      kLink + 1, "B", "D",
      {{inMils(265, 300)}, {inMils(400, 300), 2, 1}, {inMils(600, 300), 1, 1}, {inMils(800, 300)}});
  takeNeedlessTracks();
  EXPECT_EQ(left(), 0);
  EXPECT_EQ(pinsInNets(), pins);
}

TEST_F(AmongPours, ATrackThatCrossesAPartOfThePourSparesThatPartAnother) {
  const auto move = [](const char* part, ::Point to) {
    changeComponent(CompFind(part), [&](DbComp& c) { c.x = to.x, c.y = to.y; });
    return to;
  };
  const ::Point a = inMils(200, 300), b = move("B", inMils(500, 200)), c = inMils(735, 300);
  const ::Point e = move("E", inMils(400, 60)), f = move("F", inMils(600, 60));
  noteBoardBeforeRun();
  // The signal goes up, across and down again around B, so the pour falls into a part inside this
  // bend and one outside.
  lead(kLink + 2, "E", "F", {{e}, {inMils(400, 540)}, {inMils(600, 540)}, {f}});  // around B
  lead(1, "A", "B", {{a}, {inMils(300, 200), 2, 1}, {inMils(450, 200), 1, 1}, {b}});
  // From x 450 to 550 this route runs on the pour's layer inside the bend and touches that part as
  // it crosses. It joins B with the rest, so the track from A to B is not needed and connection 1
  // gets its gap back.
  lead(kLink, "A", "C",
       {{a},
        {inMils(300, 300), 2, 1},
        {inMils(450, 300), 1, 1},
        {inMils(550, 300), 2, 1},
        {inMils(700, 300), 1, 1},
        {c}});
  takeNeedlessTracks();
  EXPECT_EQ(left(), 0);
  EXPECT_TRUE(hasGap(*ConnGetPtr(1)));
  EXPECT_FALSE(hasGap(*ConnGetPtr(kLink)));
}

TEST_F(AmongPours, WhatTouchesIsCompleteAlsoWhenABatchHasNotRoutedIt) {
  changeSweeps([](DbSf& sweep) {
    std::ranges::fill(sweep.passFlags, 0);
    // A pass that tidies but lays no tracks for open connections, so the signal stays open in the
    // first run.
    sweep.passFlags[1] = kPassEnabled | kPassCleanUp;
  });
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_TRUE(tells(", 1 are left") && tells("standard.sf")) << script::boxes().back().text;

  // F is put 5 mil from E, at the same x. Their pads overlap, and the signal is complete without
  // any track.
  changeComponent(CompFind("F"), [](DbComp& f) { f.y = CompGetPtr(CompFind("E"))->y + 5 * kMil; });
  // The pass was marked as done by the first run and would be passed over in the second.
  changeSweeps([](DbSf& sweep) { sweep.passFlags[1] &= ~kPassDone; });
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_TRUE(tells(", 0 are left") && !tells("standard.sf")) << script::boxes().back().text;
}

TEST_F(AmongPours, AViaBesideThatOfARoutedFanOutBecomesOneWithIt) {
  changeSweeps([](DbSf& sweep) {
    std::ranges::fill(sweep.passFlags, 0);
    // The tidying pass runs in the first sweep alone, so nothing but this pass can bring the two
    // vias together.
    if (boardHeader().strategyEntry == 1) sweep.passFlags[1] = kPassEnabled | kPassCleanUp;
  });
  const auto hold = [](int id, int flag) {
    // Sets the flag in the stored record itself, at every corner of the route.
    for (int i = 0; i < ConnGetPtr(id)->cornerCount; ++i) ConnGetPtr(id)->corner[i].flags |= flag;
  };
  const ::Point b = inMils(265, 300), c = inMils(735, 300), d = inMils(800, 300);
  // This route has a via at x 600 and the next one a via at x 620, both at the same height. At 20
  // mil from centre to centre they are too near each other to stay two.
  lead(kLink, "B", "C", {{b}, {inMils(400, 300), 2, 1}, {inMils(600, 300), 1, 1}, {c}});
  lead(kLink + 1, "D", "C",
       {{d}, {inMils(800, 400)}, {inMils(620, 400), 2, 1}, {inMils(620, 300), 1, 1}, {c}});
  hold(kLink, kCornerLatched), hold(kLink + 1, kCornerLocked);
  send(cmd::kAutoRouteBoard);
  work();
  EXPECT_EQ(markersOfACheck(), "");
}

TEST_F(AmongPours, ARunInTheWindowLeavesNoViaBesideThatOfAnotherAndMovesNoneThatWasThere) {
  ObsDelete(boardHeader().obstacleCount);  // the pour
  const ::Point b = inMils(265, 300), c = inMils(735, 300), d = inMils(800, 300);
  lead(kLink, "B", "C", {{b}, {inMils(400, 300), 2, 1}, {inMils(600, 300), 1, 1}, {c}});
  const Route before(*ConnGetPtr(kLink));
  // The run is started first and the second route laid before its first step, so that route counts
  // as made by the run and the one above as there before.
  send(cmd::kAutoRouteWindow);
  lead(kLink + 1, "D", "C",
       {{d}, {inMils(800, 400)}, {inMils(620, 400), 2, 1}, {inMils(620, 300), 1, 1}, {c}});
  // The router's list was made without the new route and must be built again before the run goes
  // on.
  UrObjInvalidate();
  work();
  EXPECT_EQ(markersOfACheck(), "");
  EXPECT_FALSE(hasGap(*ConnGetPtr(kLink + 1)));
  // The two vias are 20 mil apart, so one has to give way, and it may not be the one that was
  // there before the run.
  EXPECT_TRUE(before.runsAs(*ConnGetPtr(kLink)));
}

/// With a way for the router that needs no vias.
TEST_F(AmongPours, WhatMayNotBeRippedUpIsLaidAnewOnlyIfTheRunItselfHasLaidIt) {
  ObsDelete(boardHeader().obstacleCount);  // the pour
  // With F at the same height as E, the signal runs along the lower edge and no longer crosses the
  // way from B to C.
  changeComponent(CompFind("F"), [](DbComp& f) { f.x = 600 * kMil, f.y = 60 * kMil; });
  const auto leadThroughVias = [] {
    lead(kLink, "B", "C",
         {{inMils(265, 300)},
          {inMils(400, 300), 2, 1},
          {inMils(600, 300), 1, 1},
          {inMils(735, 300)}});
    UrObjInvalidate();
  };
  // Each case gives the net's rule, whether the route is there before the run, and whether its
  // vias must still be there after it. Without the rule an old route is laid anew; with it an old
  // one stays, but one that came during the run is laid anew all the same.
  const struct {
    int rules;
    bool isThere, stays;
  } cases[] = {{0, true, false}, {kNetNoRipUp, true, true}, {kNetNoRipUp, false, false}};
  for (const auto& [rules, isThere, stays] : cases) {
    SCOPED_TRACE(rules);
    SCOPED_TRACE(isThere);
    DbNet net = *NetGetPtr(ConnGetPtr(kLink)->net);
    // The flag is cleared before the case's own value is set, because the net keeps what the case
    // before has given it.
    net.flags = int16_t((net.flags & ~kNetNoRipUp) | rules);
    NetPut(ConnGetPtr(kLink)->net, &net);
    if (isThere) leadThroughVias();
    send(cmd::kAutoRouteBoard);
    if (!isThere) leadThroughVias();
    work();
    EXPECT_EQ(hasVia(*ConnGetPtr(kLink)), stays);
    EXPECT_FALSE(hasGap(*ConnGetPtr(kLink)));
    // Takes the tracks away, so that the next case starts from an empty board.
    send(cmd::kAutoUnrouteBoard);
  }
}

/// That ends off the grid and is narrower than new tracks.
TEST_F(AmongPours, NoHoleIsDrilledIntoTheOneOfALockedTrack) {
  constexpr int kNarrow = 6 * kMil;
  ObsDelete(boardHeader().obstacleCount);  // the pour
  const ::Point b = inMils(265, 300), c = inMils(735, 300), d = inMils(800, 300);
  // The end lies at 403 and 302 mil, beside the grid points. A router that started from the
  // nearest one would put its via partly into the hole that is already there.
  const ::Point end = inMils(403, 302), other = inMils(600, 300);
  const auto lock = [](int id, int corners) {
    for (int i = 0; i < corners; ++i) ConnGetPtr(id)->corner[i].flags |= kCornerLocked;
  };
  lead(kLink, "B", "C", {{b, 1, 0, kNarrow}, {end, 2, 1, kNarrow}, {other, 1, 1, kNarrow}, {c}});
  // This route ends exactly at the via of the first one, and a gap leads from there to D. Its
  // first two corners are locked, so the router has to go on from that point.
  lead(kLink + 1, "B", "D", {{b, 1, 0, kNarrow}, {end, kNoTrack}, {d}});
  // Crosses the way on layer 1 at x 500, so the connection has to pass it on layer 2.
  lead(kLink + 2, "E", "F", {{inMils(500, 60)}, {inMils(500, 540)}});  // in the way
  lock(kLink, 4), lock(kLink + 1, 2);
  const Route locked(*ConnGetPtr(kLink));
  const StoredBoard before;
  for (const int command : {cmd::kAutoRouteBoard, cmd::kAutoRouteWindow, cmd::kFinish}) {
    SCOPED_TRACE(command);
    if (command == cmd::kFinish) {
      // Finishing is done by the router's own calls: the map is checked, the list validated and
      // the connection held before it is routed. The other two commands see to this themselves.
      UiCheckMap();
      script::settle();  // it has the window painted anew
      ASSERT_TRUE(UrObjValidate(0));
      hold(kLink + 1);
      routeOneConn();
    } else {
      send(command);
    }
    work();
    script::settle();
    // What the window shows after the run must equal a picture painted from nothing, so no stale
    // piece of a track may remain on it.
    const auto shown = pictureOf(activeWindow());
    EXPECT_TRUE(shown == freshPictureOf(activeWindow()));
    EXPECT_EQ(markersOfACheck(), "");
    EXPECT_FALSE(hasGap(*ConnGetPtr(kLink + 1)));
    EXPECT_TRUE(locked.runsAs(*ConnGetPtr(kLink)));
    send(cmd::kUndo);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

TEST_F(AmongPours, AStoppedRunLeavesNoneEither) {
  // The number of the last edit shows afterwards whether the run has left a step for Undo.
  const unsigned edit = numberOfLastEdit();
  send(cmd::kAutoRouteBoard);
  work([&] { return unrouted() < all; });
  latchKeyPress(VK_ESCAPE);
  AskInterrupt();
  work();
  // A stop may come before or after something is kept. Both outcomes are allowed, but message,
  // edit number and count of open connections have to agree: none routed goes with no new edit.
  EXPECT_EQ(tells(LangStr(texts::router_statistics::kNoneRouted)), unrouted() == all);
  EXPECT_EQ(numberOfLastEdit() == edit, unrouted() == all) << "an Undo for what it has changed";
  GeoRefillAll();
  EXPECT_LE(left(), 1);
  EXPECT_LE(connectionsThat([](const DbConn& c) { return !hasGap(c); }), 1);
  send(cmd::kAutoResume);
  work();
  expectNoNeedlessTracks();
}

TEST_F(AmongPours, AnotherEscapeStopsNotTheCountOfWhatIsLeft) {
  send(cmd::kAutoRouteBoard);
  work([&] { return unrouted() < all; });
  UStopRequest(1);  // is found when the pours are filled
  send(cmd::kStopRouting);
  // Clears the request before the pours are filled here, so that the count made for comparison is
  // a full one.
  UClearKeyStates();
  GeoRefillAll();
  EXPECT_TRUE(tells(filledText(", %d are left", {left()}))) << script::boxes().back().text;
}

TEST_F(AmongPours, ASweepOfTheWholeBoardRoutesWhatIsOpenAndWhatItCutsOff) {
  // The link depends on the pour until the signal cuts it. The one sweep that is switched on thus
  // has to notice and route what became open while it was running.
  leadWithStub(kLink, "B", "C");
  changeSweeps([](DbSf& sweep) {
    sweep.startDirection[0] = kSweepWholeBoard;
    if (boardHeader().strategyEntry > 1) std::ranges::fill(sweep.passFlags, 0);
  });
  send(cmd::kAutoRouteBoard);
  work();
  expectNoNeedlessTracks();
}

// ---------------------------------------------------------------- without a screen

int runBatch(const std::string& files, const std::string& switches = "-b -k",
             const std::string& strategy = installationFolder() + "/standard.sf") {
  // Runs the program through the shell without any display. What it prints goes to the file told
  // and its errors to said, which the tests read. The leak check is off because its findings would
  // change the exit status that is returned.
  const std::string command = "env -u DISPLAY -u WAYLAND_DISPLAY ASAN_OPTIONS=detect_leaks=0 " +
                              shellPathOf("vantry") + " " + switches + " " + files + " " +
                              strategy + " >told 2>said";
  return WEXITSTATUS(std::system(command.c_str()));
}

void changeDemo(const std::string& name, void (*change)()) {
  // A failed assertion ends this function and not the test that called it. The board is destroyed
  // at the end, so a test starts the batch with none loaded in its own process.
  ASSERT_TRUE(DbLoad("demo.ZIB", kLoadAll));
  change();
  ASSERT_TRUE(DbSave(name.c_str(), 0));
  DbDestroy();
}

TEST(Batch, RoutesSavesAndEnds) {
  copyDemo();
  changeDemo("demo.ZIB", [] { changeHeader([](dbView& header) { header.saveEachSweep = 1; }); });
  ASSERT_EQ(runBatch("demo.ZIB out.ZIB"), 0) << contentOf("said");
  EXPECT_NE(contentOf("told").find("(100%)"), std::string::npos) << contentOf("told");
  ASSERT_TRUE(DbLoad("demo.ZIB", kLoadAll));
  // Remembered before the other board replaces this one: the result must have the routing grid of
  // its source, whatever the batch has worked with.
  const int grid = boardHeader().routingGrid;
  ASSERT_TRUE(DbLoad("out.ZIB", kLoadAll));
  GeoRefillAll();
  EXPECT_EQ(left(), 0);
  EXPECT_EQ(int{boardHeader().routingGrid}, grid);
  // Selects the first sweep, so that SfGet reads the one whose pass should be marked as done.
  changeHeader([](dbView& header) { header.strategyEntry = 1; });
  DbSf sweep;
  SfGet(&sweep);
  EXPECT_TRUE(sweep.passFlags[1] & kPassDone);
  EXPECT_TRUE(std::filesystem::exists("SWEEP1.ZIB"));

  // A second run from the same files must give the same bytes, so neither the routing nor the
  // saved file may depend on time or chance.
  const std::string first = contentOf("out.ZIB");
  ASSERT_EQ(runBatch("demo.ZIB out.ZIB"), 0);
  EXPECT_TRUE(contentOf("out.ZIB") == first) << "the same board, byte for byte";

  std::filesystem::remove("SWEEP1.ZIB");
  // Takes the finished board as input and names no strategy, so the passes stored in the board
  // count. Nothing is left to route, and the file that is otherwise saved after a sweep must not
  // appear.
  ASSERT_EQ(runBatch("out.ZIB again.ZIB", "-b -k", ""), 0) << contentOf("said");
  EXPECT_NE(contentOf("told").find("(100%)"), std::string::npos) << contentOf("told");
  EXPECT_FALSE(std::filesystem::exists("SWEEP1.ZIB")) << "pours join all that has no track";
}

TEST(Batch, LeavesToAPourWhatThatJoins) {
  savePouredBoard();
  ASSERT_EQ(runBatch("poured.ZIB out.ZIB"), 0) << contentOf("said");
  EXPECT_NE(contentOf("told").find("(100%)"), std::string::npos) << contentOf("told");
  ASSERT_TRUE(DbLoad("out.ZIB", kLoadAll));
  // The result has to be as sparing with tracks as a run in the window on the same board.
  expectNoNeedlessTracks();
}

TEST(Batch, WithSwitchWItEndsAfterTheLastSweepAndSavesNothing) {
  copyDemo();
  const std::string before = contentOf("demo.ZIB");
  // With -w in place of -k the outcome is read from the log, as neither the named result nor the
  // board itself may be written.
  ASSERT_EQ(runBatch("demo.ZIB out.ZIB", "-b -w"), 0) << contentOf("said");
  EXPECT_NE(contentOf("vantry.log").find("(100%)"), std::string::npos);
  EXPECT_FALSE(std::filesystem::exists("out.ZIB"));
  EXPECT_TRUE(contentOf("demo.ZIB") == before);
}

TEST(Batch, MakesNoBackupsThatWouldPushOutThePersons) {
  copyDemo();
  // Small windows give a run many steps and so many occasions for a backup; still none may be
  // written.
  changeDemo("demo.ZIB", [] { changeSweeps(inSmallWindows); });
  ASSERT_EQ(runBatch("demo.ZIB out.ZIB", "-b -k", ""), 0) << contentOf("said");
  EXPECT_FALSE(std::filesystem::exists("BACKUP1.ZIB"));
}

TEST(Batch, FailsWithoutAPassToRun) {
  copyDemo();
  changeDemo("bare.ZIB", [] {
    changeSweeps([](DbSf& sweep) { std::ranges::fill(sweep.passFlags, 0); });
    DbPs placement;
    PsGet(&placement);
    // Switches off the placement passes as well, since the second set of switches below starts the
    // placer and not the router.
    std::ranges::fill(placement.state, 0);
    PsPut(&placement);
  });
  for (const char* switches : {"-b -k", "-p -k"}) {
    EXPECT_NE(runBatch("bare.ZIB out.ZIB", switches, ""), 0) << switches;
    EXPECT_NE(contentOf("said"), "") << switches;
    EXPECT_FALSE(std::filesystem::exists("out.ZIB")) << "nothing was done";
  }
}

TEST(Batch, ClaimsNoResultThatItCannotSave) {
  copyDemo();
  for (const char* switches : {"-b -k", "-p -k"}) {
    EXPECT_NE(runBatch("demo.ZIB missing/out.ZIB", switches), 0) << switches;
    // Nothing may be told as a result before it is certain that it can be written; the error has
    // to name the path.
    EXPECT_EQ(contentOf("told"), "") << switches;
    EXPECT_NE(contentOf("said").find("missing/out.ZIB"), std::string::npos) << contentOf("said");
  }
}

TEST(Batch, NeverWritesTheBoardOverItsStrategy) {
  copyDemo();
  const std::string strategy = contentOf(installationFolder() + "/standard.sf");
  std::ofstream("own.sf", std::ios::binary) << strategy;
  for (const char* switches : {"-b -k", "-p -k"}) {
    // Without a strategy after it, own.sf stands in the place of the result's file. The batch must
    // refuse, name the file and leave its content as it was.
    EXPECT_NE(runBatch("demo.ZIB own.sf", switches, ""), 0) << "the result's file was forgotten";
    EXPECT_NE(contentOf("said").find("own.sf"), std::string::npos) << contentOf("said");
    EXPECT_TRUE(contentOf("own.sf") == strategy) << switches;
  }
}

TEST(Batch, SaysWhyABoardCannotBeRouted) {
  // Each case spoils one thing that routing needs. Its name is also the word that the error must
  // contain.
  const std::pair<const char*, void (*)()> cases[] = {
      {"grid", [] { changeHeader([](dbView& header) { header.routingGrid = 2; }); }},
      {"outline",
       [] {
         // Goes from the last obstacle to the first, so deleting one does not disturb the ids that
         // are still to be looked at.
         for (int id = boardHeader().obstacleCount; id > 0; --id)
           if (ObsGetPtr(id)->kind == kObsBoardOutline) ObsDelete(id);
       }},
      {"layer", [] { LevGetPtr(1)->flags = LevGetPtr(2)->flags = kLayerPlane; }},
      {"via", [] { ThruGetPtr(1)->level[2] = ThruGetPtr(2)->level[2] = {}; }},
  };
  copyDemo();
  for (const auto& [cause, spoil] : cases) {
    // Each case starts again from the untouched demo board, so just one cause is present at a
    // time.
    changeDemo("bad.ZIB", spoil);
    EXPECT_NE(runBatch("bad.ZIB out.ZIB"), 0) << cause;
    EXPECT_NE(contentOf("said").find(cause), std::string::npos) << contentOf("said");
    EXPECT_FALSE(std::filesystem::exists("out.ZIB"));
  }
}

}  // namespace
