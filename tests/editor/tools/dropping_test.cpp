// With online checks on, whatever puts parts down leaves no copper of two nets together.
#include <thread>

#include "at_work.h"
#include "editor/base/preferences.h"
#include "platform/keys.h"
#include "support/conflicts.h"

namespace {

class Dropping : public AtWork {
 protected:
  /// A routed connection of a net of its own, between two new parts.
  int track(const std::string& net, const Places& places, bool isLocked = false) {
    const int a = board.component((net + "1").c_str(), places.front()).pad({0, 0});
    const int b = board.component((net + "2").c_str(), places.back()).pad({0, 0});
    const int id = board.connect({a, 1}, {b, 1}, net.c_str());
    route(id, places);
    for (DbCrn& corner : std::span(ConnGetPtr(id)->corner, isLocked ? places.size() : 0))
      corner.flags |= kCornerLocked;
    return id;
  }
  static DbConn& trackOf(const char* net) { return *ConnGetPtr(ConnNetFirst(NetFind(net))); }
  static bool isRouted(const char* net) {
    return std::ranges::all_of(segmentsOf(trackOf(net)), [](const DbCrn& c) { return c.layer; });
  }

  void checkOnline() {
    start(kComponentTool), command(cmd::kOnlineChecks), command(kComponentTool);
  }
};

TEST_F(Dropping, OnlyWhatIsInTheWayIsUnrouted) {
  track("C", {{3000, 4000}, {9000, 4000}});
  track("D", {{7000, 400}, {7000, 1100}, {9400, 1100}, {9400, 400}});
  track("E", {{6600, 2000}, {6600, 1160}, {9000, 1160}, {9000, 2000}});  // too close to D
  checkOnline();
  const Conflicts known = conflictsOfBoard();
  click({6000, 3000}), command(cmd::kRotate), click({5500, 4000});
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_FALSE(isRouted("C"));
  EXPECT_TRUE(isRouted("D") && isRouted("E"));
  EXPECT_EQ(conflictsOfBoard(), known);
}

TEST_F(Dropping, ALockedTrackKeepsThePartOnThePointer) {
  track("C", {{3000, 4000}, {9000, 4000}}, true);
  checkOnline();
  const StoredBoard before;
  click({6000, 3000}), click({5500, 4000});
  EXPECT_GT(AltGetDepth(), 0);
  EXPECT_TRUE(status().ends_with(LangStr(52001))) << status();
  command(IDM_LET_GO);
  EXPECT_EQ(StoredBoard().changesSince(before), "");
}

TEST_F(Dropping, EscapeAtTheQuestionKeepsThePartOnThePointer) {
  track("C", {{3000, 4000}, {9000, 4000}});
  checkOnline();
  click({6000, 3000}), point({5500, 4000});
  prefs.userClass = 0;  // it asks
  script::click(window, pixelOf(5500, 4000));
  script::pressKey(window, platform::VK_ESCAPE);  // waits in the queue while the question is open
  std::thread person([] {
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    platform::latchKeyPress(platform::VK_ESCAPE);
  });
  script::settle();
  person.join();
  EXPECT_GT(AltGetDepth(), 0);
  EXPECT_TRUE(isRouted("C"));
}

TEST_F(Dropping, PartsSwapTheirStoredPlacesWhereverTheyHang) {
  const int r1 = board.component("R1", {3000, 3500}).pad({0, 0}).pad({400, 0});
  const int r2 = board.component("R2", {8000, 1500}).pad({0, 0}).pad({400, 0});
  checkOnline();
  click({3000, 3500}), point({4000, 800}), command(cmd::kSwap), click({8000, 1500});
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_EQ(originOf(r1), (Point{8000, 1500}));
  EXPECT_EQ(originOf(r2), (Point{3000, 3500}));
}

}  // namespace
