/*
 * Checks that merging a saved file into a loaded board matches layers by name, though their
 * numbers may differ. Each test uses save to build two boards in the shared database and write
 * them out, then loads the board with mode 0 and merges the other file with a nonzero mode. The
 * order matters, since the second load has to find the board's layers, rules and colors in place.
 * Results are read back through layer names, because a layer may get a new number in the merge.
 */
#include <gtest/gtest.h>

#include <vector>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/attributes.h"
#include "zibdb/color_rules.h"

namespace {

constexpr int kFirst = 5, kSecond = 6;  // inner layers

struct MergedLayers : testing::Test {
  // Index 1 is set for each test and cleared afterwards, so the setting does not leak into other
  // tests.
  void SetUp() override { Flags['b' - 'a'] = 1; }
  void TearDown() override { Flags['b' - 'a'] = 0; }

  static void name(int layer, const char* name, LayerFlag type) {
    // The record is copied and put back whole, so fields other than name and flags, such as the
    // nickname, keep their values.
    DbLev record = *LevGetPtr(layer);
    record.name = NameCreate(name), record.flags = type;
    LevPut(layer, &record);
  }
  /// A board with one part, as it is after that.
  template <class Work>
  static void save(const char* path, const char* part, Work work) {
    Board board;
    // Layers 1 and 2 keep their names and just become routing layers.
    for (const int layer : {1, 2}) name(layer, NameStr(LevGetPtr(layer)->name), kLayerRouting);
    const int pad = ThruCreate();
    DbThru padstack = *ThruGetPtr(pad);
    padstack.name = NameCreate(part), ThruPut(pad, &padstack);
    board.component(part, {5000, 5000}).pad({0, 0}, pad);
    work(board);
    ASSERT_EQ(DbSave(path, 0), 1);
  }
  // The layer must exist: LevFind gives 0 for a missing name, and level 0 would be read.
  static int radiusOn(const char* layer, const char* part) {
    return ThruGetPtr(CompGetPinPadstack(CompFind(part), 1))->level[LevFind(layer)].left;
  }
  static int colorOf(int layer) {
    const DbColor rule{kRuleLayer, 0, uint8_t(layer), {}, 0};
    DbColor found{};
    // Without a rule the result is 0, so the tests use nonzero colors.
    if (const int id = DbColorFind(&rule)) DbColorGet(id, &found);
    return int(found.value);
  }
};

}  // namespace

/// SIG has other numbers in file and board, and an unused layer the nickname that it has there.
TEST_F(MergedLayers, NeverBecomeOne) {
  save("file.ZIB", "J1", [](Board&) {
    name(kFirst, "SIG", kLayerRouting), name(kSecond, "SPARE", kLayerUnused);
    definePadstack(CompGetPinPadstack(1, 1), 600, kFirst);
  });
  save("board.ZIB", "J2",
       [](Board&) { name(kFirst, "REST", kLayerUnused), name(kSecond, "SIG", kLayerRouting); });
  // Reloading the board gives both modes the same start. SIG is 5 in the file and 6 in the board,
  // so the 600 set on level 5 must turn up on level 6.
  for (const int mode : {4, 5}) {
    ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
    ASSERT_EQ(DbLoadExtended("file.ZIB", mode), 1);
    EXPECT_EQ(LevFind("SIG"), kSecond);
    EXPECT_EQ(radiusOn("SIG", "J1"), 600);
  }
}

/// The file uses only one of two layers.
TEST_F(MergedLayers, KeepTheirRulesWhereTheFileDoesNotUseThem) {
  const auto write = [](const char* path, LayerFlag second, int size) {
    save(path, "J1", [&](Board& board) {
      name(kFirst, "INNER1", kLayerRouting), name(kSecond, "INNER2", second);
      for (const int layer : {kFirst, kSecond}) {
        LevGetPtr(layer)->trackToTrack = size;
        DbAttr width{};
        width.key = kAttrNetWidth, width.majorKind = kKindNet, width.minorKind = kKindLayer;
        width.majorId = int16_t(board.net("N1")), width.minorId = int16_t(layer);
        width.value = size;
        // 1200 passes and 900 does not, so the board has net widths on both layers and the file
        // has none.
        if (size > 900) AttrPut(&width);
      }
    });
  };
  write("file.ZIB", kLayerUnused, 900), write("board.ZIB", kLayerRouting, 1200);
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  DbAttr width;
  // The file routes on INNER1, so its 900 replaces 1200 and the board's width there goes. INNER2
  // is unused in the file and keeps both.
  EXPECT_EQ(LevGetPtr(kFirst)->trackToTrack, 900);
  EXPECT_EQ(LevGetPtr(kSecond)->trackToTrack, 1200);
  EXPECT_FALSE(AttrGet(kAttrNetWidth, kKindNet, NetFind("N1"), kFirst, &width));
  EXPECT_TRUE(AttrGet(kAttrNetWidth, kKindNet, NetFind("N1"), kSecond, &width));
}

/// The board lacks a layer of the file, and has one that the file lacks, and one that it does not
/// use.
TEST_F(MergedLayers, KeepWhatTheRouterDoesThereAndTheirColors) {
  constexpr int kOwn = 3, kCommon = 4, kBoards = 0x112233, kFiles = 0x445566;
  const auto write = [](const char* path, const char* own, LayerFlag common, int cost, int color) {
    save(path, "J1", [&](Board& board) {
      while (boardHeader().layerCount > kCommon) LevDelete(kCommon);
      LevGetPtr(kOwn)->nickname = NameCreate(own);
      name(kOwn, own, kLayerRouting), name(kCommon, "COMMON", common);
      DbSf sweep;
      SfGet(&sweep);
      for (int id = 1; id <= kCommon; id++) {
        // COMMON is unused in the file, so its use is saved as false there and as true in the
        // board.
        sweep.layerUse[id] = LevIsRouting(id), sweep.layerCost[id] = uint8_t(cost);
        board.color(kRuleLayer, id, color);
      }
      SfPut(&sweep);
    });
  };
  write("board.ZIB", "MINE", kLayerRouting, 10, kBoards);
  write("file.ZIB", "OTHER", kLayerUnused, 90, kFiles);
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("file.ZIB", 1), 1);  // a strategy, with colors
  EXPECT_EQ(boardHeader().layerCount, kCommon);
  DbSf sweep;
  SfGet(&sweep);
  // Layer 1 is in both and takes the file's 90, while MINE is unknown to the file and keeps 10.
  EXPECT_EQ((std::vector{sweep.layerCost[1], sweep.layerCost[kOwn]}),
            (std::vector<uint8_t>{90, 10}));
  EXPECT_TRUE(sweep.layerUse[kOwn] && sweep.layerUse[kCommon]);
  EXPECT_EQ((std::vector{colorOf(1), colorOf(kOwn), colorOf(kCommon)}),
            (std::vector{kFiles, kBoards, kBoards}));

  save("other.ZIB", "J1", [](Board&) { name(kFirst, "SIG", kLayerRouting); });
  ASSERT_EQ(DbLoadExtended("other.ZIB", 2), 1);  // colors alone
  EXPECT_EQ(LevFind("SIG"), 0);
}

/// Two layers of the board were deleted before. The part is the board's alone.
TEST_F(MergedLayers, ThatComeReachThePinsOfTheBoardAndAreSeen) {
  save("file.ZIB", "J1",
       [](Board& board) { name(kFirst, "SIG", kLayerRouting), board.color(1, kFirst, 0x445566); });
  save("board.ZIB", "J2", [](Board& board) {
    const int pad = CompGetPinPadstack(1, 1);
    name(26, "DRILL", kLayerDrill);
    board.padstack(pad, kShapeRound, 600, 600), board.padstack(1, kShapeRound, 600, 600);
    for (const int id : {1, pad}) board.padstack(id, kShapeRound, 200, 200, 26);
    DbThru via = *ThruGetPtr(1);
    // With level 2 emptied, this padstack no longer spans both outer routing layers, unlike the
    // pad of J2.
    via.name = NameCreate("BLIND"), via.level[2] = {}, ThruPut(1, &via);
    board.color(1, 1, 0x112233);
    // The higher number goes first, because deleting 5 would move 6 down. DRILL ends up at 26 - 2
    // = 24, and the added layer must come after it.
    LevDelete(kSecond), LevDelete(kFirst);
  });
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  const int added = LevFind("SIG");
  ASSERT_GT(added, 24);
  EXPECT_EQ(radiusOn("SIG", "J2"), 600);
  EXPECT_EQ(ThruGetPtr(1)->level[added].shape, kShapeNone) << "nobody has said how deep it goes";
  // The file's color was stored for layer 5 and must follow SIG to its new number.
  EXPECT_EQ(colorOf(added), 0x445566);
}
