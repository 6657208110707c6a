/*
 * Checks the list of objects in and near the view that the router works from, and the map that
 * goes with it. UrObjValidate(0) makes the list when it is not valid and leaves a valid one alone,
 * while UrObjValidate(1) makes both list and map again. A failure returns 0, puts a message in the
 * status line and leaves the list invalid. The tests change the board directly, which the list
 * does not notice, and then see by the index of a connection whether it was made anew.
 */
#include <gtest/gtest.h>

#include <tuple>

#include "editor/router/maze/object_map.h"
#include "editor/router/router.h"
#include "editor/shell/files/board_environment.h"
#include "messages/views.h"
#include "support/design_view.h"

using namespace platform;

namespace {

using Entry = std::tuple<int, int, int, int, int>;  // kind, flags, id, sub, net

// Entries are numbered from 2 up to and including UrObjLast(), so ten of them end at 11.
std::vector<Entry> listed() {
  std::vector<Entry> entries;
  for (int index = 2; index <= UrObjLast(); ++index) {
    UrObjEntry entry;
    UrObjGet(index, &entry);
    entries.emplace_back(entry.kind, entry.flags, entry.id, entry.sub, entry.net);
  }
  return entries;
}

/// The map is at least 18000 by 12000 units, around the middle of the view.
class DisplayList : public DesignView {
 protected:
  // The outline is obstacle 1 of the board. 90000 lies far beyond the map.
  static constexpr int kOutline = 1, kFar = 90000;

  DisplayList() { prefs.userClass = 1; }  // a beep in place of a box

  void openRouteWindow() {
    open();
    command(cmd::kOnlineChecks);
    ASSERT_EQ(Ui->kind, kRouteWindow);
  }

  static void expectRefusal(int message) {
    EXPECT_EQ(UrObjValidate(0), 0);
    EXPECT_STREQ(Ui->block->status, LangStr(message));
    EXPECT_FALSE(UrObjValid);
  }
};

int letGo = 0;
// Answers 1 to whatever command comes, but counts only the one to let go.
int countLetGo(int command) {
  letGo += command == IDM_LET_GO;
  return 1;
}

}  // namespace

TEST_F(DisplayList, HoldsWhatIsInTheWayInAndNearTheView) {
  loadStrokeFont();
  openRouteWindow();
  const int near = board.component("U1", {2000, 2000}).pad({0, 0}).pad({500, 0});
  const int far = board.component("U2", {kFar, 2000}).pad({0, 0});
  const int area = board.obstacle({{100, 100}, {900, 100}, {900, 900}}, 0, kObsCopperArea);
  const int drawing = board.obstacle({{100, 100}, {900, 100}}, 0, kObsComponentOutline);
  // Alike but for its layer, and missing from the list below, as are the far obstacle and the one
  // that belongs to the far part.
  board.obstacle({{100, 100}, {900, 100}}, 0, kObsComponentOutline, LevFind("SSTOP"));
  board.obstacle({{kFar, 100}, {kFar, 900}});
  const int own = board.obstacle({{0, 0}, {100, 0}}, -near);
  board.obstacle({{0, 0}, {100, 0}}, -far);
  const auto text = [&](int layer, int x, int owner) {
    const int id = board.text("T", {x, 100}, owner);
    DbText record;
    TextGet(id, &record);
    record.layer = uint8_t(layer);
    TextPut(id, &record);
    return id;
  };
  // Sets the kind of both layers by hand, since the list takes the texts on layer 1 and leaves out
  // the one on SSTOP.
  for (const auto& [layer, flags] :
       {std::pair{1, kLayerRouting}, {LevFind("SSTOP"), kLayerDocument}}) {
    DbLev record = *LevGetPtr(layer);
    record.flags = flags;
    LevPut(layer, &record);
  }
  const int global = text(0, 100, 0), ofPart = text(1, 100, -near);
  text(LevFind("SSTOP"), 100, 0);
  text(1, kFar, 0);
  // One end is in view and the other far off. The connection is listed although the far pad is
  // not.
  const int reaching = board.connect({near, 1}, {far, 1});
  board.track({{kFar, 0}, {kFar, 500}});
  const int unseen = board.track({{5000, 7000}, {6000, 7000}});  // on the map, above the view

  ASSERT_EQ(UrObjValidate(0), 1);

  std::vector<Entry> entries = listed();
  ASSERT_EQ(entries.size(), 10u);
  // Kind and flags are equal among these three, so they end up by id: outline, area, drawing. The
  // size was asserted first, or the range could reach past the end.
  std::sort(entries.begin(), entries.begin() + 3);  // the board keeps its own order of them
  constexpr int kNone = -1;                         // mapping has given each its net
  EXPECT_EQ(entries,
            (std::vector<Entry>{{kObstacleEntry, 3, kOutline, 0, kNone},
                                {kObstacleEntry, 3, area, 0, kNone},
                                {kObstacleEntry, 3, drawing, 0, kNone},
                                {kObstacleEntry, 3, own, near, kNone},
                                {kTextEntry, 3, global, 0, kNone},
                                {kTextEntry, 3, ofPart, near, kNone},
                                {kPadEntry, 3, near, 1, NetFind("N1")},
                                {kPadEntry, 3, near, 2, 0},
                                {kConnectionEntry, kEntryInWindow, reaching, 0, NetFind("N1")},
                                {kConnectionEntry, kEntryInWindow, unseen, 0, NetFind("TRACKS")}}));
  EXPECT_EQ(UrObjFindConn(unseen), 11);
  // The track made just before it lies far away, and 0 means that it is not listed.
  EXPECT_EQ(UrObjFindConn(unseen - 1), 0);
}

TEST_F(DisplayList, StaysUntilViewGridOrBoardChange) {
  openRouteWindow();
  // The change of grid has to stay the last one, because the size of the map is checked after the
  // loop.
  const std::function<void()> changes[] = {
      [&] { sendMessage(window, WM_HSCROLL, kLineDown); },
      [&] { command(IDM_ALT_NOTIFY); },
      [] { FrameCommand(cmd::kRebuildRouting); },
      [] { WinRedrawAll(); },
      [] { UrObjValidate(1); },
      [] {
        dbView changed = header();
        changed.routingGrid = 200;
        DbPut(&changed);
      },
  };
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    ASSERT_EQ(UrObjValidate(0), 1);
    // The change under test must bring this track into the list, which shows that it was really
    // made again.
    const int track = board.track({{1000, 1000}, {2000, 1000}});  // behind the list's back
    ASSERT_EQ(UrObjValidate(0), 1);
    EXPECT_EQ(UrObjFindConn(track), 0) << "a valid list is left alone";

    change();
    script::settle();

    ASSERT_EQ(UrObjValidate(0), 1);
    EXPECT_NE(UrObjFindConn(track), 0);
  }
  // The map is 180 grid steps wide, so a grid of 200 makes it 36000 units.
  EXPECT_EQ(UrState.mapBox.xMax - UrState.mapBox.xMin, 180 * 200) << "the map lies on the new grid";
}

TEST_F(DisplayList, IsMadeForABoxDraggedInTheRouteWindowOnly) {
  open();
  EXPECT_EQ(UrObjValidate(0), 1);
  // Outside the route window the drag ends with the list invalid, although it was valid just
  // before.
  drag({100, 100}, {300, 300});
  EXPECT_FALSE(UrObjValid);

  command(cmd::kOnlineChecks);
  drag({100, 100}, {300, 300});
  EXPECT_TRUE(UrObjValid);

  command(cmd::kOnlineChecks);
  EXPECT_FALSE(UrObjValid);
  // With the map closed there is nothing to make a list for, and the refusal names that reason.
  UrClose();
  expectRefusal(texts::display_list::kNoMap);
}

TEST_F(DisplayList, EscapeLeavesItToBeMadeAgain) {
  board.component("U1", {2000, 2000}).pad({0, 0});
  openRouteWindow();
  // Stands for a press of Escape. The request stays until the key states are cleared, so the list
  // cannot be made before that.
  UStopRequest(1);
  expectRefusal(texts::display_list::kListNotBuilt);
  EXPECT_TRUE(AskInterrupt()) << "it is for whoever began the work to forget it";
  UClearKeyStates();
  EXPECT_EQ(UrObjValidate(0), 1);
}

TEST_F(DisplayList, TheMapIsLoadedOnceAndAgainOnRequestOrAfterAFailure) {
  for (int i = 0; i < 20; ++i) board.track({{1000, 1000}, {2000, 1000}});  // Escape is looked for
  openRouteWindow();
  ASSERT_EQ(UrObjValidate(0), 1);
  const int late = board.track({{1000, 5000}, {2000, 5000}});
  // Asks the map what lies along the late track on layer 1 and looks for the track's own index
  // among it.
  const auto isMapped = [&] {
    ObjList found;
    ObjMapGatherSeg({1000, 5000}, {2000, 5000}, 1, 0, found);
    return std::ranges::any_of(found, [&](int entry) { return entry == UrObjFindConn(late); });
  };
  ASSERT_EQ(UrObjValidate(0), 1);
  // The list was valid, so neither it nor the map has learnt of the track.
  EXPECT_FALSE(isMapped());
  ASSERT_EQ(UrObjValidate(1), 1);
  EXPECT_TRUE(isMapped());

  // Makes the next call load the map, which the request to stop then breaks off. Afterwards a
  // plain call has to load it without being asked.
  UrState.mapValid = false;
  UStopRequest(1);
  EXPECT_EQ(UrObjValidate(0), 0);
  EXPECT_STREQ(Ui->block->status, LangStr(texts::display_list::kMapNotBuilt));
  UClearKeyStates();
  EXPECT_EQ(UrObjValidate(0), 1);
  EXPECT_TRUE(isMapped());
}

TEST_F(DisplayList, Holds16379Objects) {
  openRouteWindow();
  // Makes 16378 tracks, 16379 objects with the outline. As numbering starts at 2, the last index
  // is 16380.
  for (int objects = 1; objects < 16379; ++objects)  // the first is the outline
    board.track({{1000, 1000}, {2000, 1000}});
  ASSERT_EQ(UrObjValidate(0), 1);
  EXPECT_EQ(UrObjLast(), 16380);

  board.text("ONE TOO MANY", {1000, 1000});
  // The text was added unseen, and without this the full list would still count as valid.
  UrObjInvalidate();
  expectRefusal(texts::display_list::kListNotBuilt);
  EXPECT_EQ(UrObjLast(), 0);

  ZoomTo(kFar, kFar, 12000, 6000);
  EXPECT_EQ(UrObjValidate(0), 1) << "where the view shows less";
}

TEST_F(DisplayList, RoutesThatAreHeldLearnTheirNewPlace) {
  board.track({{1000, 1000}, {2000, 1000}});
  const int held = board.track({{1000, 2000}, {2000, 2000}});
  openRouteWindow();
  ASSERT_EQ(UrObjValidate(0), 1);
  const int before = UrObjFindConn(held);
  // A held route is known by its connection and by its place in the list, and the second goes
  // stale whenever the list is made again.
  MzGoal.connIndex = held;
  MzGoal.objIndex = before;
  Mode.choice = countLetGo;

  // Obstacles are listed before connections, so one more of them moves the route up by one.
  board.obstacle({{100, 100}, {900, 100}});
  ASSERT_EQ(UrObjValidate(1), 1);
  EXPECT_EQ(MzGoal.objIndex, before + 1);

  // The copy of a connection in an edit keeps such an index as well.
  AltPush();
  AltPut(kKindConnection, held, 0, ConnGetPtr(held));
  ASSERT_EQ(UrObjValidate(1), 1);
  AltView entry;
  GetAltView(1, &entry);
  EXPECT_EQ(entry.obj, before + 1);
  AltPop(0);

  EXPECT_EQ(letGo, 0);
  ConnDelete(held);
  ASSERT_EQ(UrObjValidate(1), 1);
  EXPECT_EQ(letGo, 1) << "what is gone cannot be held";
  // The mode is shared by the whole program and would go on calling the counter.
  Mode = {};
}
