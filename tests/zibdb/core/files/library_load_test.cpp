/*
 * Copies footprints and padstacks from one open database to another, or loads them from library
 * files, and checks names, lengths, layers and sides on arrival. Ids belong to one database, and
 * the calls that read records use the active one. A copy leaves the active database as it was, so
 * a test has to activate the target before it looks at the result.
 */
#include <gtest/gtest.h>

#include <string>

#include "support/board.h"
#include "support/outside_file.h"
#include "zibdb/lengths.h"
#include "zibdb/scratch.h"

namespace {

// The record holds the id of its name, so the database that it is meant for must be active when
// this is called.
DbThru round(int radius, const char* name) {
  DbThru padstack = {};
  padstack.name = NameCreate(name);
  for (DbThruLev& level : padstack.level)
    level = {radius, radius, radius, radius, 0, kShapeRound, 0, 0};
  return padstack;
}

int addPadstack(int radius, const char* name) {
  DbThru padstack = round(radius, name);
  const int id = ThruCreate();
  ThruPut(id, &padstack);
  return id;
}

std::string nameOfPadstack(int id) { return NameStr(ThruGetPtr(id)->name); }

}  // namespace

TEST(DatabaseCopy, FindsAFreeNameAndBringsLengthsOntoTheGrid) {
  Board target("target");
  const int to = GetActiveDatabase();
  addPadstack(100, "VIA");
  Board source("source");
  const int from = GetActiveDatabase();
  const DbThru via = round(200, "VIA");
  // 5999 and -6001 are one unit off and are drawn to 6000 and -6000. 6002 is two units off and
  // stays.
  const int footprint = source.footprint("F", {{5999, -6001}, {6002, 6001}});

  const int copied = DbCopyThru(from, &via, to, 0);
  // The target's own VIA has radius 100, so this one needs another name. The second call must find
  // the copy made by the first and not add a VIA_2.
  const int again = DbCopyThru(from, &via, to, 0);
  const int copy = DbCopyFootprint(from, footprint, to, 0);
  EXPECT_EQ(GetActiveDatabase(), from);

  target.activate();
  EXPECT_EQ(nameOfPadstack(copied), "VIA_1");
  EXPECT_EQ(again, copied);
  DbSym sym;
  SymGet(copy, &sym);
  EXPECT_STREQ(NameStr(sym.name), "F");
  EXPECT_EQ(sym.pad[1].x, 6000);
  EXPECT_EQ(sym.pad[1].y, -6000);
  EXPECT_EQ(sym.pad[2].x, 6002);
}

TEST(DatabaseCopy, ConvertsUnitsAndLayers) {
  Board target("target");
  const int to = GetActiveDatabase();
  // Two layers get the same nickname, and the one line of the footprint must arrive on both.
  for (const int layer : {5, 6}) {
    DbLev record;
    LevGet(layer, &record);
    record.nickname = NameCreate("SILK");
    LevPut(layer, &record);
  }
  Board source("source");
  // The source now has units half as long, so 24000 there is 12000 in the target and 2400 is 1200.
  DbScale(2.0, 0, 0);
  DbLev silk;
  LevGet(4, &silk);
  // Matches SILK only when case is ignored. The other two names are set to something else, which
  // leaves the nickname as the only link.
  silk.nickname = NameCreate("silk");
  silk.name = NameCreate("another name");
  silk.libraryName = NameCreate("another library name");
  LevPut(4, &silk);
  const int footprint = source.footprint("F", {{24000, 0}});
  source.obstacle({{0, 0}, {2400, 0}}, footprint, kObsComponentOutline, 4);

  const int copy = DbCopyFootprint(GetActiveDatabase(), footprint, to, 0);

  target.activate();
  DbSym sym;
  SymGet(copy, &sym);
  EXPECT_EQ(sym.pad[1].x, 12000);
  std::string layers;
  for (int id = ObsSymFirst(copy); id; id = ObsNext(id)) {
    layers += std::to_string(ObsGetPtr(id)->layer);
    EXPECT_EQ(ObsGetPtr(id)->corner[1].x, 1200);
  }
  EXPECT_EQ(layers, "65");
}

TEST(DatabaseCopy, LengthsAreWhatWasTypedInEitherUnit) {
  // 254000 units to the inch are 10000 to the millimetre.
  const BoardUnit metric = {1.0 / 254'000, 10, true};
  Board library("library");
  const int inches = GetActiveDatabase();
  Board board("board");
  convertToUnit(metric);
  const int millimetres = GetActiveDatabase();
  /// The footprint with a pad at that distance to both sides; what it has become in the other unit.
  const auto copied = [](int from, Board& in, int length, int to) {
    in.activate();
    const int copy = DbCopyFootprint(from, in.footprint("F", {{length, -length}}), to, 0);
    // The copy's id belongs to `to`, so that database must be active before SymGet.
    SetActiveDatabase(to);
    const ScratchSym footprint;
    SymGet(copy, footprint.get());
    // The pad was placed at (length, -length), so rounding has to treat both signs alike.
    EXPECT_EQ(footprint->pad[1].x, -footprint->pad[1].y);
    return footprint->pad[1].x;
  };

  // The inner call takes a length from the metric board to the library and the outer one brings it
  // back. 17000 is 1.7 mm or 4015.7 units of the library, so it returns only if the rounding is
  // undone.
  for (const int typed : {435000, 17000, 6500, 30000, 70000, 2500, 20000, 16000, 3250, 1750, 32000,
                          48000, 16250, 79000, 95000})
    EXPECT_EQ(copied(inches, library, copied(millimetres, board, typed, inches), millimetres),
              typed);

  constexpr int kMil = 60, kOfMillimetre = 10'000;
  // A library unit is 254 / 60 or 4.2333 metric ones. 600 gives exactly 2540. 3779 gives 15997.8,
  // which is taken for the 16000 that was meant, while 1234 gives 5223.9 and is only rounded.
  constexpr std::pair<int, int> kInLibrary[] = {
      {10 * kMil, 2540},
      {12 * kMil, 3048},
      {15 * kMil / 2, 1905},
      {100 * kMil, 25400},
      {3779, 16 * kOfMillimetre / 10},  // half of 3.2 mm that were typed there
      {1234, 5224},                     // nobody's length
  };
  for (const auto& [stored, expected] : kInLibrary) {
    const int shown = copied(inches, library, stored, millimetres);
    EXPECT_EQ(shown, expected) << stored;
    // The way back is checked for multiples of half a mil. 3779 is not one: 16000 is 3779.5
    // library units.
    if (stored % 30 == 0) {
      EXPECT_EQ(copied(millimetres, board, shown, inches), stored);
    }
  }
}

TEST(DatabaseCopy, EveryFortiethOfAMillimetreComesBackFromALibraryInInches) {
  const Board library("library");
  const int inches = GetActiveDatabase();
  Board board("board");
  convertToUnit({1.0 / 254'000, 10, true});
  const int millimetres = GetActiveDatabase();
  // A step of 250 is 0.025 mm, and 800 of them reach 20 mm.
  constexpr int kStep = 250, kCount = 800;
  const int typed = board.footprint("F", {{0, 0}});
  const ScratchSym footprint;
  SymGet(typed, footprint.get());
  footprint->padCount = kCount;
  for (int i = 1; i <= kCount; ++i) {
    footprint->pad[i] = footprint->pad[1];
    footprint->pad[i].x = i * kStep;
  }
  SymPut(typed, footprint.get());
  const int stored = DbCopyFootprint(millimetres, typed, inches, 0);
  // The metric board is still active after both copies, so this reads the pads that have come
  // back.
  SymGet(DbCopyFootprint(inches, stored, millimetres, 0), footprint.get());
  for (int i = 1; i <= kCount; ++i) EXPECT_EQ(footprint->pad[i].x, i * kStep);
}

TEST(DatabaseCopy, APadstackIsNotDoubledByTheRoundingOfUnits) {
  const Board library("library");
  const int inches = GetActiveDatabase();
  const auto padstack = [](int half) {
    DbThru record{};
    record.name = NameCreate("PAD");
    record.level[1] = {half, half, half, half, 0, kShapeRound, 0, 0};
    return record;
  };
  // Has to be made before the board is opened, while the library is active, since its name id
  // belongs there.
  const DbThru stored = padstack(708);  // half of 0.6 mm that were rounded there
  const Board board("board");
  convertToUnit({1.0 / 254'000, 10, true});
  const int millimetres = GetActiveDatabase();
  // 708 in the library is 2997.2 on the board. A known padstack of 2997 or 3000 counts as the same
  // one, but 3010 is too far off, and the copy gets a name of its own.
  struct Case {
    int known;  ///< on the board
    const char* taken;
  };
  for (const auto& [known, taken] : {Case{2997, "PAD"}, {3000, "PAD"}, {3010, "PAD_1"}}) {
    DbThru before = padstack(known);
    // The first round creates the record and the later ones overwrite it, so there is just one PAD
    // to compare with each time.
    const int id = ThruFind("PAD") ? ThruFind("PAD") : ThruCreate();
    ThruPut(id, &before);
    EXPECT_EQ(nameOfPadstack(DbCopyThru(inches, &stored, millimetres, 0)), taken) << known;
  }
}

/// In a saved board the drawing lies with the components; here the only one is on the bottom.
TEST(LibraryLoad, TakesAFootprintWithItsDrawingAsSeenFromAbove) {
  {
    OutsideFile file("lib.llb");
    file.ground().footprint("OTHER", {{0, 0, 0, 1, 0, 0}});
    file.footprint("DIP", {{0, 3000, 0, 1, 0, 0}, {0, 6000, 0, 1, 0, 0}});
    file.component("U1", 2, 200000, 300000, kCompBottom);
    DbObs line = {};
    line.owner = 2;
    line.layer = 1;
    line.width = 60;
    line.cornerCount = 2;
    line.corner[1].x = 1200;
    file.add(kKindObstacle, &line, {"LINE"});
  }
  ASSERT_EQ(DbLoad("lib.llb", kLoadAll), 1);
  DbObs own;
  ObsGet(ObsCompFirst(1), &own);
  // The load has mirrored the line for the part on the bottom, from 1200 to -1200. DbLoadSym has
  // to turn it back, as the checks on layer and corner below show.
  ASSERT_EQ(own.corner[1].x, -1200);
  ObsDelete(ObsSymFirst(2));  // only the component has it now
  ASSERT_EQ(DbSave("saved.llb", 0), 1);

  Board board;
  const int id = DbLoadSym("dip", "saved.llb");
  ASSERT_NE(id, 0);
  DbSym sym;
  SymGet(id, &sym);
  EXPECT_STREQ(NameStr(sym.name), "DIP");
  EXPECT_EQ(sym.pad[2].x, 6000);
  const int line = ObsSymFirst(id);
  ASSERT_NE(line, 0);
  EXPECT_EQ(ObsGetPtr(line)->layer, 1);
  EXPECT_EQ(ObsGetPtr(line)->corner[1].x, 1200);
  EXPECT_EQ(ObsNext(line), 0);

  EXPECT_EQ(DbLoadSym("NONE", "saved.llb"), 0);
  EXPECT_EQ(DbLoadSym("DIP", "missing.llb"), 0);
  // The database that the load uses in between must be gone, also after the two loads that failed.
  EXPECT_EQ(FindDatabaseName("DbLoadSymToNewDatabase"), 0);
}

TEST(LibraryLoad, InnerLayersAndTiesToPinsStayWhatTheyAre) {
  constexpr int kOnFirstPin = -1;
  const std::vector<std::string> layers = {"GND", "INNER1", "INNER2", "POWER"};
  {
    Board library;
    const int footprint = library.footprint("TAB", {{0, 0}});
    for (const std::string& layer : layers) {
      const int area = library.obstacle({{0, 0}, {600, 0}, {600, 600}}, footprint, kObsCopperArea,
                                        LevFind(layer.c_str()));
      // The tie is a negative number in the field for the net. It must arrive unchanged and not be
      // taken for the id of a net.
      ObsGetPtr(area)->net = kOnFirstPin;
    }
    ASSERT_EQ(DbSave("inner.llb", 0), 1);
  }
  Board board;
  std::vector<std::string> loaded;
  for (int id = ObsSymFirst(DbLoadSym("TAB", "inner.llb")); id != 0; id = ObsNext(id)) {
    loaded.push_back(NameStr(LevGetPtr(ObsGetPtr(id)->layer)->name));
    EXPECT_EQ(ObsGetPtr(id)->net, kOnFirstPin);
  }
  // The comparison needs a fixed order, and `layers` is in alphabetical order already.
  std::ranges::sort(loaded);
  EXPECT_EQ(loaded, layers);
}

TEST(LibraryLoad, TakesAPadstackButNoneThatIsForVias) {
  {
    OutsideFile file("padstack.llb");
    const DbThru pad = {};
    file.ground(2).add(kKindPadstack, &pad, {"PAD60"}).add(kKindPadstack, &pad, {"PAD90"});
  }
  Board board;
  // Case does not matter here either: the second of the two padstacks is found and keeps its own
  // spelling.
  const int id = DbLoadThru("pad90", "");
  ASSERT_NE(id, 0);
  EXPECT_EQ(nameOfPadstack(id), "PAD90");
  EXPECT_EQ(DbLoadThru("VIA1", ""), 0);
  EXPECT_EQ(FindDatabaseName("DbLoadThruToNewDatabase"), 0);
}
