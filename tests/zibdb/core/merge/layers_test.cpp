#include <gtest/gtest.h>

#include <vector>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/attributes.h"
#include "zibdb/color_rules.h"

namespace {

constexpr int kFirst = 5, kSecond = 6;  // inner layers

struct MergedLayers : testing::Test {
  void SetUp() override { Flags['b' - 'a'] = 1; }
  void TearDown() override { Flags['b' - 'a'] = 0; }

  static void name(int layer, const char* name, LayerFlag type) {
    DbLev record = *LevGetPtr(layer);
    record.name = NameCreate(name), record.flags = type;
    LevPut(layer, &record);
  }
  /// A board with one part, as it is after that.
  template <class Work>
  static void save(const char* path, const char* part, Work work) {
    Board board;
    for (const int layer : {1, 2}) name(layer, NameStr(LevGetPtr(layer)->name), kLayerRouting);
    const int pad = ThruCreate();
    DbThru padstack = *ThruGetPtr(pad);
    padstack.name = NameCreate(part), ThruPut(pad, &padstack);
    board.component(part, {5000, 5000}).pad({0, 0}, pad);
    work(board);
    ASSERT_EQ(DbSave(path, 0), 1);
  }
  static int radiusOn(const char* layer, const char* part) {
    return ThruGetPtr(CompGetPinPadstack(CompFind(part), 1))->level[LevFind(layer)].left;
  }
  static int colorOf(int layer) {
    const DbColor rule{kRuleLayer, 0, uint8_t(layer), {}, 0};
    DbColor found{};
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
        if (size > 900) AttrPut(&width);
      }
    });
  };
  write("file.ZIB", kLayerUnused, 900), write("board.ZIB", kLayerRouting, 1200);
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  DbAttr width;
  EXPECT_EQ(LevGetPtr(kFirst)->trackToTrack, 900);
  EXPECT_EQ(LevGetPtr(kSecond)->trackToTrack, 1200);
  EXPECT_FALSE(AttrGet(kAttrNetWidth, kKindNet, NetFind("N1"), kFirst, &width));
  EXPECT_TRUE(AttrGet(kAttrNetWidth, kKindNet, NetFind("N1"), kSecond, &width));
}

/// The board lacks a layer of the file, and has one that the file lacks.
TEST_F(MergedLayers, KeepWhatTheRouterDoesThereAndTheirColors) {
  constexpr int kBoards = 0x112233, kFiles = 0x445566;
  const auto write = [](const char* path, const char* layer, int cost, int color) {
    save(path, "J1", [&](Board& board) {
      while (boardHeader().layerCount > 2) LevDelete(3);
      DbLev own = *LevGetPtr(LevCreate());
      own.nickname = NameCreate(layer), LevPut(3, &own), name(3, layer, kLayerRouting);
      DbSf sweep;
      SfGet(&sweep);
      for (int id = 1; id <= 3; id++)
        sweep.layerUse[id] = 1, sweep.layerCost[id] = uint8_t(cost), board.color(1, id, color);
      SfPut(&sweep);
    });
  };
  write("board.ZIB", "MINE", 10, kBoards), write("file.ZIB", "OTHER", 90, kFiles);
  const auto costOf = [](int layer) {
    DbSf sweep;
    SfGet(&sweep);
    return sweep.layerUse[layer] ? int{sweep.layerCost[layer]} : -1;
  };
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("file.ZIB", 1), 1);  // a strategy, with colors
  EXPECT_EQ(boardHeader().layerCount, 3);
  EXPECT_EQ((std::vector{costOf(1), costOf(3)}), (std::vector{90, 10}));
  EXPECT_EQ((std::vector{colorOf(1), colorOf(3)}), (std::vector{kFiles, kBoards}));
}

/// Two layers of the board were deleted before. The part is the board's alone.
TEST_F(MergedLayers, ThatComeReachThePinsOfTheBoardAndAreSeen) {
  save("file.ZIB", "J1",
       [](Board& board) { name(kFirst, "SIG", kLayerRouting), board.color(1, kFirst, 0x445566); });
  save("board.ZIB", "J2", [](Board& board) {
    const int pad = CompGetPinPadstack(1, 1);
    name(26, "DRILL", kLayerDrill);
    for (const int layer : {1, 2}) board.padstack(pad, kShapeRound, 600, 600, layer);
    board.padstack(pad, kShapeRound, 200, 200, 26);
    board.color(1, 1, 0x112233);
    LevDelete(kSecond), LevDelete(kFirst);
  });
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
  const int added = LevFind("SIG");
  ASSERT_GT(added, 24);
  EXPECT_EQ(radiusOn("SIG", "J2"), 600);
  EXPECT_EQ(colorOf(added), 0x445566);
}
