// Two people go on with copies of one board, and one takes in what the other has done.
#include <gtest/gtest.h>

#include "platform/files.h"
#include "support/board.h"
#include "support/copper.h"
#include "support/stored_board.h"
#include "zibdb/scratch.h"

namespace {

enum Part : int16_t { kU1 = 1, kU2, kX1 };
constexpr Point kPlaces[] = {{}, {100000, 100000}, {200000, 100000}, {150000, 180000}};
constexpr const char *kBoard = "board.ZIB", *kCopy = "copy.ZIB";

Point padAt(PadOf pad) {
  const Point at = kPlaces[pad.component];
  return {at.x, at.y + (pad.pad - 1) * 20000};
}

void join(const char* net, PadOf a, PadOf b) {
  addRoute(a, b, {{padAt(a), 0}, {padAt(b), 0}}, net);
}

/// A record has room for more corners than the type.
template <class Change>
void changePour(Change change) {
  const ScratchObs pour;
  ObsGet(1, pour.get());
  change(*pour);
  ObsPut(1, pour.get());
}

struct ChangedCopy : testing::Test {
  void SetUp() override {
    Flags['b' - 'a'] = 1;  // nobody is shown the report
    Board board;
    definePadstack(1, 600);
    for (const auto& [part, name] : {std::pair{kU1, "U1"}, {kU2, "U2"}, {kX1, "X1"}})
      board.component(name, kPlaces[part]).pad({0, 0}).pad({0, 20000}).pad({0, 40000});
    addRoute({kU1, 1}, {kU2, 1}, {{padAt({kU1, 1})}, {padAt({kU2, 1}), 0}}, "GND");
    join("VCC", {kX1, 2}, {kX1, 3});
    board.text("NOTE", {50000, 50000});
    board.obstacle({{0, 0}, {90000, 0}, {90000, 90000}, {0, 0}}, 0, kObsCopperPour);
    changePour([](DbObs& pour) { pour.net = int16_t(NetFind("GND")); });
    ASSERT_EQ(DbSave(kBoard, 0), 1);
  }
  void TearDown() override { Flags['b' - 'a'] = 0; }

  static void open(const char* path) {
    ASSERT_EQ(DbLoadExtended(path, 0), 1);
    DbBranchUIDs();
  }
  template <class Work>
  static void makeCopy(Work work) {
    open(kBoard), work();
    ASSERT_EQ(DbSave(kCopy, 0), 1);
  }
  /// What is reported of it.
  static std::string merge() {
    std::string report;
    EXPECT_EQ(DbLoadExtended(kCopy, 4), 1);
    EXPECT_TRUE(platform::readFile("merge.txt", report));
    return report;
  }
};

}  // namespace

/// The copy lacks X1.
TEST_F(ChangedCopy, BringsItsOwnNetUnlessItIsTheSame) {
  const struct {
    const char *what, *net;
    int pin;  ///< of U1, that the board joins to the other
    PadOf other;
    const char* ofFile;
  } cases[] = {{"both got the name offered", "NET_3", 3, {kX1, 1}, "NET_3000"},
               {"between parts of the copy", "NET_3", 3, {kU2, 3}, "NET_3000"},
               {"with a pin in common", "NET_3", 2, {kX1, 1}, "NET_3"},
               {"both typed the name", "SDA", 3, {kX1, 1}, "SDA"}};
  for (const auto& [what, net, pin, other, ofFile] : cases) {
    SCOPED_TRACE(what);
    makeCopy([&, name = net] {
      deleteRecords(kKindConnection, {2}), deleteRecords(kKindComponent, {kX1});
      join(name, {kU1, 2}, {kU2, 2});
    });
    open(kBoard);
    join(net, {kU1, pin}, other);
    std::set<std::string> pins = pinsInNets();
    for (const char* const pad : {"U1.2 ", "U2.2 "}) pins.insert(std::string(pad) + ofFile);
    for (int time = 1; time <= 2; ++time) {
      const std::string report = merge();
      EXPECT_EQ(pinsInNets(), pins);
      const bool isTold = report.find("Net NET_3000 is NET_3 in the file") != report.npos;
      EXPECT_EQ(isTold, std::string(ofFile) != net) << report;
    }
  }
}

TEST_F(ChangedCopy, TellsOfDrawingsThatLieThereTwice) {
  makeCopy([] {
    DbText note;
    TextGet(1, &note);
    note.y += 6000;
    TextPut(1, &note);
    changePour([](DbObs& pour) { pour.corner[2].x -= 30000, pour.net = int16_t(NetFind("VCC")); });
  });
  open(kBoard);
  const std::string report = merge();
  EXPECT_NE(report.find("Text \"NOTE\" is on the board twice"), report.npos) << report;
  EXPECT_NE(report.find("Copper pour of VCC is on the board twice"), report.npos) << report;
  const std::string layer = NameStr(LevGetPtr(1)->name);
  EXPECT_NE(report.find(" on " + layer + ", or that of the file at"), report.npos) << report;
  ASSERT_EQ(header().textCount, 2);
  ASSERT_EQ(header().obstacleCount, 2);
  for (const int pour : {1, 2})
    EXPECT_EQ(ObsGetPtr(pour)->net, NetFind("VCC")) << "or both are empty";
  EXPECT_EQ(merge().find("twice"), report.npos);
  EXPECT_EQ(header().obstacleCount, 2);
}

/// In the copy the way from U2 to X1 is open.
TEST_F(ChangedCopy, CostsNoFinishedTrack) {
  for (const bool isChanged : {false, true}) {
    SCOPED_TRACE(isChanged);
    makeCopy([&] {
      join("GND", {kU2, 1}, {kX1, 1});
      if (!isChanged) return;
      deleteRecords(kKindConnection, {1});
      addRoute({kU1, 1}, {kU2, 1}, {{padAt({kU1, 1})}, {{150000, 60000}}, {{}, 0}}, "GND");
    });
    open(kBoard);
    addRoute({kU2, 1}, {kX1, 1}, {{{}}, {{}, 0}}, "GND");
    const StoredBoard before;
    for (int time = 1; time <= 2; ++time) {
      const std::string report = merge();
      EXPECT_EQ(StoredBoard().changesSince(before), "");
      EXPECT_EQ(report.find("Net GND keeps the tracks of the board") != report.npos, isChanged);
    }
  }
}

/// GND has another way since, and SDA crosses the former one, which the copy still has. It may lack
/// X1, to which GND goes on.
TEST_F(ChangedCopy, OpensNothingThatWasRoutedSince) {
  for (const bool isPart : {false, true}) {
    SCOPED_TRACE(isPart);
    makeCopy([&] {
      join("SDA", {kU1, 2}, {kU2, 2});
      if (isPart) deleteRecords(kKindConnection, {2}), deleteRecords(kKindComponent, {kX1});
    });
    open(kBoard);
    deleteRecords(kKindConnection, {1});
    const auto route = [](PadOf a, std::initializer_list<Point> way, PadOf b, const char* net) {
      std::vector<Bend> corners{{padAt(a)}};
      for (const Point at : way) corners.push_back({at});
      corners.push_back({padAt(b), 0});
      addRoute(a, b, corners, net);
    };
    route({kU1, 1}, {{100000, 50000}, {200000, 50000}}, {kU2, 1}, "GND");
    route({kU1, 2}, {{130000, 80000}, {170000, 80000}}, {kU2, 2}, "SDA");
    if (isPart) route({kU2, 1}, {{240000, 100000}, {240000, 180000}}, {kX1, 1}, "GND");
    const StoredBoard before;
    for (int time = 1; time <= 2; ++time) {
      EXPECT_NE(merge().find("Net GND keeps the tracks of the board"), std::string::npos);
      EXPECT_EQ(StoredBoard().changesSince(before), "");
    }
  }
}
