// Two people have a board, and one schematic. Each tells it new names of parts, and gets by a
// netlist what the other one has told. R1 to R4 have pin 1 in the nets N1 to N4 at first.
#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "support/board.h"
#include "support/copper.h"
#include "support/stored_board.h"
#include "zibdb/attributes.h"
#include "zibdb/core/files/board_file.h"

namespace {

using Names = std::map<std::string, std::string>;
constexpr char kBoard[] = "board.ZIB", kCopy[] = "copy.ZIB";
constexpr int kResistors = 4;

// Leads pin 1 of the part to the pin of U1 whose number is in the net's name: N3 gives pin 3, at x
// 30000. U1 is taken to be component 1.
void join(int part, const std::string& net) {
  const int16_t pin = int16_t(std::stoi(net.substr(1)));
  const DbComp& at = *CompGetPtr(part);
  addRoute({part, 1}, {1, pin}, {{{at.x, at.y}, 0}, {{pin * 10000, 0}, 0}}, net.c_str());
}

void openForWork(const char* path) {
  ASSERT_EQ(DbLoadExtended(path, 0), 1);
  DbBranchUIDs();
}

// Takes away the first connection only, which is enough while a part has one route; a part without
// any is left alone.
void leaveNet(int part) {
  if (const int connection = ConnCompFirst(part)) deleteRecords(kKindConnection, {connection});
}

void erase(const std::string& name) {
  const int part = CompFind(name.c_str());
  // The connection is found by the id of the part, so it goes while the part is still there.
  leaveNet(part), deleteRecords(kKindComponent, {part});
}

void setValue(const char* name, const char* value) {
  const int id = CompFind(name);
  DbComp part = *CompGetPtr(id);
  part.value = NameCreate(value);
  CompPut(id, &part);
}

/// The schematic has been told of it both times.
void swapPinsTwice(const char* name) {
  const int id = CompFind(name);
  for (const int pin : {1, 2}) {
    // Each half maps a pin to itself, as two swaps do: minorId and value are equal, and extra
    // counts two tellings. The uid and the name at this time go in as well.
    DbAttr half{};
    half.key = kAttrToldName, half.majorKind = kKindComponent, half.majorId = int16_t(id);
    half.minorKind = kPinOfComponent, half.minorId = half.value = int16_t(pin), half.extra = 2;
    half.word = CompGetPtr(id)->uid, half.name = CompGetPtr(id)->name;
    AttrPut(&half);
  }
}

struct PassedNamesTest : testing::Test {
  void SetUp() override {
    Flags['b' - 'a'] = 1;  // nobody is shown the report
    Board board;
    definePadstack(1, 600);
    // U1 has to be made first: join routes to component 1, and readNetlist never erases it.
    PlacedPart hub = board.component("U1", {0, 0});
    for (int pin = 1; pin <= kResistors; ++pin) hub.pad({pin * 10000, 0});
    for (int i = 1; i <= kResistors; ++i) {
      const std::string number = std::to_string(i);
      join(board.component(("R" + number).c_str(), {i * 10000, 50000}).pad({0, 0}).pad({0, 2000}),
           "N" + number);
      netlist["R" + number] = "N" + number;
    }
    for (const char* const path : {kBoard, kCopy}) ASSERT_EQ(DbSave(path, 0), 1);
  }
  void TearDown() override { Flags['b' - 'a'] = 0; }

  /// As back annotation does.
  void tell(const Names& names) {
    Names told;
    // The ids are looked up before any part is renamed. When R1 and R3 exchange names, a lookup
    // after the first change would meet two parts called R3.
    std::map<int, std::string> parts;
    for (const auto& [name, net] : netlist) {
      const auto now = names.find(name);
      told[now != names.end() ? now->second : name] = net;
      if (now != names.end()) parts[CompFind(name.c_str())] = now->second;
    }
    netlist = told;
    for (const auto& [id, name] : parts) {
      DbComp part = *CompGetPtr(id);
      DbAttr former{};
      // The first name stays however often a part is renamed, and extra counts the times: from R2
      // to R3 and on to R1 leaves R2 with 2.
      if (!AttrGet(kAttrToldName, kKindComponent, id, 0, &former)) former.name = part.name;
      former.key = kAttrToldName, former.majorKind = kKindComponent, former.majorId = int16_t(id);
      former.minorKind = kObjectItself, former.word = part.uid, ++former.extra;
      AttrPut(&former);
      part.name = NameCreate(name.c_str());
      CompPut(id, &part);
    }
  }

  /// Parts of other names go, and new ones lie beside the board.
  void readNetlist() const {
    // Downward, so that ids which close up after a deletion are ones already visited. It stops
    // above U1, which the netlist doesn't list.
    for (int id = header().componentCount; id > 1; --id)
      if (const std::string name = NameStr(CompGetPtr(id)->name); !netlist.contains(name))
        erase(name);
    for (const auto& [name, net] : netlist) {
      int id = CompFind(name.c_str());
      if (id == 0) {
        // The last part lends its record, footprint included. Without uid 0 the new one would
        // carry the identity of that part.
        DbComp part = *CompGetPtr(header().componentCount);
        part.name = NameCreate(name.c_str()), part.uid = 0, part.y = -50000;
        CompPut(id = CompCreate(), &part);
      } else {
        leaveNet(id);
      }
      join(id, net);
    }
  }

  std::set<std::string> pins() const {
    std::set<std::string> pins;
    // After R1 and R3 have exchanged names, the route in N1 has to show as R3.1 N1 and U1.1 N1.
    for (const auto& [name, net] : netlist)
      pins.insert({name + ".1 " + net, "U1." + net.substr(1) + " " + net});
    return pins;
  }

  Names netlist;  ///< of the schematic
};

}  // namespace

TEST_F(PassedNamesTest, LeaveEachPartItsNets) {
  // In passOn the name R1 goes from one part to another and R2 is left without a part; in the
  // others the same names only change hands.
  const Names exchange{{"R1", "R3"}, {"R3", "R1"}}, others{{"R2", "R4"}, {"R4", "R2"}},
      all{{"R1", "R2"}, {"R2", "R3"}, {"R3", "R4"}, {"R4", "R1"}},
      passOn{{"R1", "R9"}, {"R2", "R1"}};
  struct Step {
    const char* side;
    Names told = {};  ///< none: it gets the netlist
  };
  const struct {
    const char* what;
    std::vector<Step> steps;
    std::vector<const char*> lacking = {}, withoutNet = {};  ///< in the copy
    const char* swapped = "";                                ///< its pins, on the board
  } cases[] = {
      {"one gets a new name", {{kBoard, {{"R1", "R9"}}}, {kCopy}}},
      {"one gets a new name in the copy", {{kCopy, {{"R1", "R9"}}}, {kBoard}}},
      {"the copy lacks the last ones", {{kBoard, exchange}, {kCopy}, {kBoard, others}}},
      {"a part gets a third name", {{kBoard, all}, {kCopy}, {kBoard, exchange}}},
      {"both have told and got some",
       {{kBoard, exchange}, {kCopy}, {kCopy, {{"R1", "R9"}}}, {kBoard}}},
      {"all are passed on after one", {{kBoard, passOn}, {kCopy}, {kCopy, all}, {kBoard}}},
      {"a part of the copy", {{kBoard, passOn}, {kCopy}}, {"R9", "R3", "R4"}},
      {"the copy lacks one", {{kBoard, passOn}, {kCopy}}, {"R9"}},
      {"a part of the copy that has told them", {{kCopy, passOn}, {kBoard}}, {"R9", "R3", "R4"}},
      {"a part whose net the copy lacks", {{kCopy, all}, {kBoard}}, {"R3", "R4"}, {"R2"}},
      {"parts whose nets the copy lacks", {{kBoard, all}, {kCopy}}, {"R3"}, {"R1", "R4"}},
      {.what = "pins were swapped since", .steps = {{kBoard, exchange}, {kCopy}}, .swapped = "R1"},
  };
  const Names atFirst = netlist;
  for (const auto& [what, steps, lacking, withoutNet, swapped] : cases) {
    SCOPED_TRACE(what);
    netlist = atFirst;
    openForWork(kBoard);
    readNetlist();
    std::map<std::string, std::string> files;
    // Work is done on files of other names, so the two from SetUp are unchanged for the next case.
    for (const char* const side : {kBoard, kCopy})
      ASSERT_EQ(DbSave((files[side] = std::string("now-") + side).c_str(), 0), 1);
    for (const auto& [side, told] : steps) {
      openForWork(files[side].c_str());
      // tell also changes the shared netlist, so a side that reads it later gets everything told
      // up to then, and a side that doesn't read lags behind.
      told.empty() ? readNetlist() : tell(told);
      ASSERT_EQ(DbSave(files[side].c_str(), 0), 1);
    }
    openForWork(files[kCopy].c_str());
    // Only after the steps, because reading the netlist would bring these parts and nets back.
    // They go by the names that the copy has by now.
    for (const char* const part : lacking) erase(part);
    for (const char* const part : withoutNet) leaveNet(CompFind(part));
    ASSERT_EQ(DbSave(files[kCopy].c_str(), 0), 1);
    openForWork(files[kBoard].c_str());
    if (*swapped) swapPinsTwice(swapped);
    // The second merge of the same copy meets its own results and must change nothing: no part is
    // added to U1 and the four others.
    for (int time = 1; time <= 2; ++time) {
      ASSERT_EQ(DbLoadExtended(files[kCopy].c_str(), 4), 1);
      EXPECT_EQ(pinsInNets(), pins());
      EXPECT_EQ(header().componentCount, 1 + kResistors);
    }
  }
}

/// R1 and R2 have changed names on the board. The copy knows nothing of it. There R2 was deleted,
/// and R1 has come into its net, as by a netlist, or got its value.
TEST_F(PassedNamesTest, LetNoPartComeIntoTheNetsOfAnother) {
  for (const bool isNet : {true, false}) {
    SCOPED_TRACE(isNet);
    openForWork(kBoard);
    setValue("R1", "1k"), setValue("R2", "2k");
    for (const char* const path : {kBoard, kCopy}) ASSERT_EQ(DbSave(path, 0), 1);
    openForWork(kCopy);
    erase("R2");
    const int r1 = CompFind("R1");
    if (isNet)
      leaveNet(r1), join(r1, "N2");
    else
      setValue("R1", "2k");
    ASSERT_EQ(DbSave("changed.ZIB", 0), 1);
    openForWork(kBoard);
    tell({{"R1", "R2"}, {"R2", "R1"}});
    for (int time = 1; time <= 2; ++time) {
      ASSERT_EQ(DbLoadExtended("changed.ZIB", 4), 1);
      // The part now called R2 is the former R1. It stays in N1 whatever the copy says, but takes
      // the value 2k that the copy gave it under its old name.
      EXPECT_TRUE(pinsInNets().contains("R2.1 N1"));
      EXPECT_STREQ(NameStr(CompGetPtr(CompFind("R2"))->value), isNet ? "1k" : "2k");
      EXPECT_TRUE(pinsInNets().contains("R1.1 N2"));
    }
  }
}

/// The schematic has named R2 R9, and its netlist has told the board. It knows no R2 any more.
TEST_F(PassedNamesTest, StayWithThePartThatANetlistHasRenamed) {
  openForWork(kBoard);
  DbComp part = *CompGetPtr(CompFind("R2"));
  // Renamed directly, with no kAttrToldName stored, unlike in tell.
  part.name = NameCreate("R9"), CompPut(CompFind("R2"), &part);
  ASSERT_EQ(DbLoadExtended(kCopy, 4), 1);
  DbAttr former;
  ASSERT_NE(CompFind("R9"), 0);
  EXPECT_FALSE(AttrGet(kAttrFormerName, kKindComponent, CompFind("R9"), 0, &former));
}

/// Whoever merges it reads it more than once.
TEST_F(PassedNamesTest, ComeFromOneFileThatIsReplacedMeanwhile) {
  const BoardFile file(kCopy);
  // Removed after the first object was made: again has to read on without finding the file at its
  // path.
  std::filesystem::remove(kCopy);
  BoardFile again = file.again();
  while (again.next() != kKindFileEnd) {
  }
  EXPECT_EQ(again.position(kKindComponent), 1 + kResistors);
}
