/*
 * Checks what happens to a board when layers are deleted, added or given other flags. Layers are
 * numbered without gaps, so deleting one moves the higher ones down by one, and whatever names a
 * layer by number must follow: corners, obstacles, markers, colour rules, reports, padstack
 * levels, net masks, attributes and routing costs. The helpers put one such item on a chosen
 * layer, and the tests read the number back after LevDelete, an edit, or saving and loading.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "zibdb/scratch.h"

namespace {

int layerCount() { return boardHeader().layerCount; }

struct LayeredBoard : Board {
  // The highest layer goes first, so the remaining ones keep their numbers. Ask for at least 2
  // layers, because LevDelete refuses to go below that and the loop would not end.
  explicit LayeredBoard(int layers) {
    while (layerCount() > layers) LevDelete(layerCount());
  }
};

/// An unrouted connection of two parts becomes a track over these layers.
int track(Board& board, std::initializer_list<int> layers) {
  const int from = board.component("", {0, 0}).pad({0, 0});
  const int to = board.component("", {9000, 0}).pad({0, 0});
  const int id = board.connect({from, 1}, {to, 1});
  ScratchConn connection;
  ConnGet(id, connection.get());
  // A corner holds the layer of the segment that starts there, so n layers need n + 1 corners.
  connection->cornerCount = int16_t(layers.size() + 1);
  DbCrn* corner = connection->corner;
  // Saved before the loop, which overwrites corner[1] as soon as there are two layers.
  const DbCrn last = corner[1];
  for (const int layer : layers) {
    *corner = connection->corner[0];
    // Spreads the corners evenly over the 9000 between the pads: three layers give x 0, 3000 and
    // 6000, and the saved last corner ends the track.
    corner->x = 9000 * int(corner - connection->corner) / int(layers.size());
    corner->layer = uint8_t(layer);
    ++corner;
  }
  *corner = last;
  ConnPutChecked(id, connection.get());
  return id;
}

void setFlags(int layer, int flags) {
  DbLev record;
  LevGet(layer, &record);
  record.flags = int16_t(flags);
  LevPut(layer, &record);
}

void setShape(int padstack, int layer, int shape, int size) {
  DbThru record;
  ThruGet(padstack, &record);
  // The same size goes to all four sides, so the tests need to read only one of them.
  record.level[layer] = {size, size, size, size, 0, uint8_t(shape), 0, 0};
  ThruPut(padstack, &record);
}

int marker(int layer) {
  const int id = DbErrorCreate();
  DbError marker{};
  marker.type = 2;
  marker.layer = uint8_t(layer);
  DbErrorPut(id, &marker);
  return id;
}

int layerRule(int layer) {
  const int id = DbColorCreate();
  const DbColor rule{1, 0, uint8_t(layer), {}, 0x00FF0000};
  DbColorPut(id, &rule);
  return id;
}

int report(std::initializer_list<int> layers) {
  const int id = DbReportCreate();
  DbReport report;
  DbDefault(kKindReport, &report, id);
  // Slot 0 stays unused, as the layers of a report count from 1.
  for (const int layer : layers) report.layer[++report.layerCount].layer = uint8_t(layer);
  DbReportPut(id, &report);
  return id;
}

}  // namespace

TEST(Layers, AreFoundByNameBeforeNickname) {
  Board board;
  EXPECT_EQ(LevFind("BOT"), 2);
  // Unlike footprint names, layer names must match in case.
  EXPECT_EQ(LevFind("bot"), 0);
  EXPECT_EQ(LevLibFind("INNER"), 5);
  DbLev record;
  LevGet(7, &record);
  record.name = NameCreate("BOT");
  LevPut(7, &record);
  // A name on layer 7 wins over the nickname on layer 2, so the names of all layers are tried
  // before any nickname.
  EXPECT_EQ(LevFind("BOT"), 7);
  EXPECT_EQ(LevNickFind("BOT"), 2);
}

TEST(Layers, TakeAllThatLiesOnThemAlongWhenAnotherIsDeleted) {
  LayeredBoard board(5);
  const int on5 = board.obstacle({{0, 0}, {100, 0}}, 0, kObsTrack, 5);
  // Lies on the layer to be deleted and must vanish, while the one on layer 5 must end on 4. The
  // markers and colour rules below come in the same pairs.
  board.obstacle({{0, 0}, {200, 0}}, 0, kObsTrack, 3);
  const int route = track(board, {5, 5});
  marker(3);
  marker(5);
  layerRule(3);
  layerRule(5);
  const int shown = report({3, 4});
  setShape(1, 5, kShapeRound, 300);
  const int netId = board.net("N5");
  DbNet net;
  NetGet(netId, &net);
  // Bit n - 1 stands for layer n, so this allows layer 5 and must become 1 << 3.
  net.routeLayers = 1 << 4;
  NetPut(netId, &net);
  DbAttr width{};
  width.key = kAttrNetWidth;
  width.majorKind = kKindNet;
  width.minorKind = kKindLayer;
  width.majorId = int16_t(netId);
  width.minorId = 5;
  width.value = 777;
  AttrPut(&width);
  DbSf sweep;
  SfGet(&sweep);
  sweep.layerCost[5] = 55;
  SfPut(&sweep);

  ASSERT_EQ(LevDelete(3), 1);

  EXPECT_EQ(layerCount(), 4);
  EXPECT_EQ(LevFind("INNER1"), 4);
  const dbView header = boardHeader();
  EXPECT_EQ(header.obstacleCount, 1);
  EXPECT_EQ(ObsGetPtr(on5)->layer, 4);
  EXPECT_EQ(ConnGetPtr(route)->corner[0].layer, 4);
  ASSERT_EQ(header.errorCount, 1);
  DbError found;
  DbErrorGet(1, &found);
  EXPECT_EQ(found.layer, 4);
  ASSERT_EQ(header.colorRuleCount, 1);
  DbColor rule;
  DbColorGet(1, &rule);
  EXPECT_EQ(rule.layer, 4);
  DbReport left;
  DbReportGet(shown, &left);
  EXPECT_EQ(left.layerCount, 1);
  // Layer 3 left the report and layer 4 became 3, moving from slot 2 to slot 1.
  EXPECT_EQ(left.layer[1].layer, 3);
  EXPECT_EQ(ThruGetLevPtr(1, 4)->left, 300);
  EXPECT_EQ(ThruGetPtr(1)->level[5].shape, kShapeNone) << "the next layer would have it";
  NetGet(netId, &net);
  EXPECT_EQ(net.routeLayers, 1 << 3);
  EXPECT_TRUE(net.flags & kNetLayerWidths);
  EXPECT_TRUE(AttrGet(kAttrNetWidth, kKindNet, netId, 4, &width));
  EXPECT_FALSE(AttrGet(kAttrNetWidth, kKindNet, netId, 5, &width));
  SfGet(&sweep);
  EXPECT_EQ(sweep.layerCost[4], 55);
}

TEST(Layers, LeaveUnroutedTracksWhenTheyAreDeleted) {
  LayeredBoard board(5);
  const int route = track(board, {3, 3, 1});
  LevDelete(3);
  const DbConn* connection = ConnGetPtr(route);
  // Two segments lay on the deleted layer. They become one unrouted segment on layer 0, which
  // takes four corners down to three, and the segment on layer 1 stays.
  ASSERT_EQ(connection->cornerCount, 3);
  EXPECT_EQ(connection->corner[0].layer, 0);
  EXPECT_EQ(connection->corner[1].layer, 1);
}

TEST(Layers, OfASavedBoardAreThoseThatWereLeft) {
  LayeredBoard board(5);
  const int route = track(board, {5, 5});
  board.obstacle({{0, 0}, {100, 0}}, 0, kObsTrack, 5);
  marker(5);
  LevDelete(3);
  ASSERT_EQ(DbSave("board.zib", 0), 1);
  ASSERT_EQ(DbLoadExtended("board.zib", 0), 1);
  EXPECT_EQ(layerCount(), 4);
  EXPECT_EQ(LevFind("INNER1"), 4);
  EXPECT_EQ(ConnGetPtr(route)->corner[0].layer, 4);
  EXPECT_EQ(ObsGetPtr(1)->layer, 4);
  DbError found;
  DbErrorGet(1, &found);
  EXPECT_EQ(found.layer, 4);
}

TEST(Layers, CanGoTogetherInOneEdit) {
  LayeredBoard board(6);
  const int on5 = board.obstacle({{0, 0}, {100, 0}}, 0, kObsTrack, 5);
  AltPush();
  // The layers become entries 1 and 2 of the edit and the obstacle entry 3. The loop below marks
  // just the two layers as deleted.
  for (const int layer : {2, 4}) AltPut(kKindLayer, layer, 0, LevGetPtr(layer));
  AltPut(kKindObstacle, on5, 0, ObsGetPtr(on5));
  AltView view;
  ScratchObs record;
  for (const int entry : {1, 2}) {
    AltLoad(entry, &view, record.get());
    view.flags |= kAltDeleted;
    AltStore(&view, record.get());
  }
  AltPop(1);
  EXPECT_EQ(layerCount(), 4);
  EXPECT_EQ(LevFind("INNER1"), 3);
  // The obstacle was in the edit with its old layer 5 and has to move down once for each of the
  // two deleted layers.
  EXPECT_EQ(ObsGetPtr(on5)->layer, 3);
}

TEST(Layers, TheLastTwoStay) {
  LayeredBoard board(2);
  EXPECT_EQ(LevDelete(2), 0);
  EXPECT_EQ(layerCount(), 2);
}

TEST(Layers, OnlyADrillLayerOfTheBoardGivesTheHoles) {
  LayeredBoard board(5);
  setFlags(4, kLayerDrill);
  setFlags(5, kLayerDrill);
  const int pad = ThruCreate();
  setShape(pad, 4, kShapeRound, 40);
  setShape(pad, 5, kShapeRound, 60);
  DbThruLev level;
  // Level 1 has no shape of its own here, so its size comes from a drill layer. With both 4 and 5
  // flagged, layer 5 gives 60.
  ThruGetLev(pad, 1, &level);
  EXPECT_EQ(level.left, 60);
  setFlags(5, kLayerRouting);
  ThruGetLev(pad, 1, &level);
  EXPECT_EQ(level.left, 40);
  LevDelete(4);
  // The former layer 5 is now layer 4 and still has a size of 60, but it is a routing layer, so no
  // hole is left.
  ThruGetLev(pad, 1, &level);
  EXPECT_EQ(level.left, 0);
}

TEST(Layers, GiveANewLayerWhatTheCopiedOneHas) {
  LayeredBoard board(5);
  setShape(1, 5, kShapeRound, 300);
  const int netId = board.net("N1");
  DbNet net;
  NetGet(netId, &net);
  net.routeLayers = 1 << 4;
  NetPut(netId, &net);
  const int added = LevCreate();
  LevUpdate(5, added);
  EXPECT_EQ(ThruGetLevPtr(1, added)->left, 300);
  NetGet(netId, &net);
  // Bits 4 and 5 are set: layer 5 and its new copy, layer 6.
  EXPECT_EQ(net.routeLayers, 3 << 4);
}

TEST(Layers, JumpersNeedViasAndAnAllowedLength) {
  LayeredBoard board(5);
  setFlags(1, kLayerRouting);
  setFlags(5, kLayerJumper);
  DbAttr length{};
  length.key = kAttrJumperLength;
  length.majorKind = kKindLayer;
  length.majorId = 5;
  length.minorId = 1;
  length.value = 3000;
  AttrPut(&length);
  const int route = track(board, {1, 5, 1});
  // Corners 1 and 2 are the two ends of the jumper, and track() gives them no vias. The layer is
  // set again too, so the result does not depend on what the first store made of it.
  const auto addVias = [&] {
    ScratchConn connection;
    ConnGet(route, connection.get());
    connection->corner[1].layer = 5;
    connection->corner[1].via = connection->corner[2].via = 1;
    ConnPutChecked(route, connection.get());
  };
  addVias();
  LevJumperRepair();
  // The jumper runs from x 3000 to 6000, exactly the allowed 3000, so the limit itself is still
  // accepted.
  EXPECT_EQ(ConnGetPtr(route)->corner[1].layer, 5);

  length.value = 2000;
  AttrPut(&length);
  LevJumperRepair();
  // With 2000 allowed the jumper is too long: its segment becomes unrouted and the via at its
  // start goes.
  EXPECT_EQ(ConnGetPtr(route)->corner[1].layer, 0);
  EXPECT_EQ(ConnGetPtr(route)->corner[1].via, 0);
}

TEST(Strategies, KeepTheHighestLayerWhenAnotherIsDeleted) {
  Board board;
  const int layers = LevCreate();
  DbSf strategy;
  SfGet(&strategy);
  // The highest layer uses the last occupied slot, which a shift that stops one too early would
  // lose.
  strategy.layerUse[layers] = 1;
  SfPut(&strategy);
  ASSERT_EQ(LevDelete(layers - 1), 1);
  SfGet(&strategy);
  EXPECT_EQ(strategy.layerUse[layers - 1], 1);
}

TEST(Strategies, ModifyTheBoardUnlessOnlyTheMapIsSized) {
  Board board;
  DbSf strategy;
  SfGet(&strategy);
  // Building the board may have set the mark, so it is cleared to show what SfPut alone does.
  changeHeader([](dbView& header) { header.modified = 0; });
  strategy.mapWidth = 77;
  SfPut(&strategy);
  EXPECT_FALSE(header().modified);
  strategy.viaCost[1] = 77;
  SfPut(&strategy);
  EXPECT_TRUE(header().modified);
}
