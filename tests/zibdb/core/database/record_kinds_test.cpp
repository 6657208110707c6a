/*
 * Checks the functions that treat records by their kind: fetching, storing, measuring and
 * renumbering, and the keeping of records whose kind is unknown. The Kind calls pick the rules for
 * a record from its kind number, so a store may adjust a record, or delete it. When records of one
 * kind are moved, KindRenumberRefs corrects the references that other records hold to them.
 */
#include <gtest/gtest.h>

#include <type_traits>
#include <utility>
#include <vector>

#include "support/board.h"
#include "support/child.h"
#include "zibdb/scratch.h"

namespace {

TEST(RecordKinds, AFullFootprintFillsAScratchBuffer) {
  ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), 3);
  // Names need a database, so the comma operator creates one before NameStr reads the pin's name.
  EXPECT_STREQ((CreateDatabase("names"), NameStr(footprint->pad[3201].pinName)), "3201");
  footprint->padCount = 3201;
  // With 3201 pads a footprint is exactly as long as the largest record allowed; one more would
  // not fit.
  EXPECT_EQ(DbSizeOf(kKindFootprint, footprint.get()), kMaxRecordSize);
}

TEST(RecordKinds, AConnectionThatDidNotMoveStaysJoinedThroughItsPlane) {
  Board board;
  const int u1 = board.component("U1", {1000, 2000}).pad({100, 0});
  const int u2 = board.component("U2", {5000, 2000}).pad({100, 0});
  board.connect({u1, 1}, {u2, 1});
  const int last = board.connect({u1, 1}, {u2, 1});
  // Set directly in the stored record, so that the put below is the first to judge it.
  ConnGetPtr(last)->flags |= kConnThroughPlane;
  ScratchConn connection;
  KindGet(kKindConnection, last, connection.get());
  EXPECT_TRUE(KindPut(kKindConnection, last, connection.get()));
  EXPECT_TRUE(ConnGetPtr(last)->flags & kConnThroughPlane);

  KindGet(kKindConnection, last, connection.get());
  connection->corner[0].width = 600;
  EXPECT_TRUE(KindPut(kKindConnection, last, connection.get()));
  // A new width counts as a change, and the flag goes, whereas storing the same record kept it.
  EXPECT_FALSE(ConnGetPtr(last)->flags & kConnThroughPlane);

  KindGet(kKindConnection, last, connection.get());
  connection->fromComp = connection->toComp = 0;
  connection->fromPin = connection->toPin = 0;
  EXPECT_FALSE(KindPut(kKindConnection, last, connection.get()));  // between two nodes: gone
  EXPECT_FALSE(KindIdValid(kKindConnection, last));
}

TEST(RecordKinds, StrategiesAreReachedByTheirEntry) {
  Board board;
  DbSf strategy;
  KindGet(kKindRoutingStrategy, 4, &strategy);
  EXPECT_STREQ(strategy.name, "Sweep 4");
  strategy.mapWidth = 501;
  strategy.mapHeight = 300;
  strategy.flags = 2;
  KindPut(kKindRoutingStrategy, 4, &strategy);
  KindGet(kKindRoutingStrategy, 4, &strategy);
  // An odd width is brought down to an even one, 501 to 500, while 300 stays. The flags gain their
  // lowest bit, so 2 becomes 3.
  EXPECT_EQ(strategy.mapWidth, 500);
  EXPECT_EQ(strategy.mapHeight, 300);
  EXPECT_EQ(strategy.flags, 3);
  SfGet(&strategy);
  // SfGet takes no entry, and here yields entry 0 and not the entry 4 just stored.
  EXPECT_STREQ(strategy.name, "Sweep 0");
  strategy.viaCost[2] = 101;
  EXPECT_EQ(fatalError([&] { SfPut(&strategy); }), "Error code 5250.044 (101)");
}

template <class Record, class Field>
Record& valueOwner(Field Record::*, void* room) {
  return *static_cast<Record*>(room);
}

TEST(RecordKinds, ReferencesFollowTheirRecords) {
  Board board;
  // of three records the second is deleted: the third moves down, an undo makes the last anew
  static constexpr int16_t kMap[] = {0, 1, 3, 2};
  // Sets one field of a default record to an id, lets the references be renumbered, and returns
  // what the field holds then. The 3 is the number of ids that the map covers, so a 9 stays as it
  // is.
  const auto renumbered = [](int kind, int recordKind, auto field, int id) {
    Scratch<DbSym> room;
    DbDefault(recordKind, room.get(), 0);
    auto& record = valueOwner(field, room.get());
    record.*field = std::remove_reference_t<decltype(record.*field)>(id);
    KindRenumberRefs(kind, kMap, 3, recordKind, &record);
    return int{record.*field};
  };
  EXPECT_EQ(renumbered(kKindComponent, kKindConnection, &DbConn::fromComp, 0), 0);
  EXPECT_EQ(renumbered(kKindComponent, kKindConnection, &DbConn::toComp, 3), 2);
  // A net number is no reference to a component, so it stays even though the map has an entry for
  // 3.
  EXPECT_EQ(renumbered(kKindComponent, kKindConnection, &DbConn::net, 3), 3);
  // The sign tells the kind of owner: negative for a component, positive for a footprint. So -3
  // follows a component map and 3 a footprint map.
  EXPECT_EQ(renumbered(kKindComponent, kKindText, &DbText::owner, -3), -2);
  EXPECT_EQ(renumbered(kKindComponent, kKindText, &DbText::owner, 3), 3);
  EXPECT_EQ(renumbered(kKindFootprint, kKindText, &DbText::owner, 3), 2);
  EXPECT_EQ(renumbered(kKindFootprint, kKindComponent, &DbComp::footprint, 9), 9);
  EXPECT_EQ(renumbered(kKindFootprint, kKindComponent, &DbComp::footprint, -4), -4);
  EXPECT_EQ(renumbered(kKindLayer, kKindNet, &DbNet::routeLayers, -1), -1);
  // A set of layers has one bit for each, with layer 1 lowest. Layer 3 becomes 2, so bit 2 moves
  // to bit 1, while -1 has each bit set and is left alone.
  EXPECT_EQ(renumbered(kKindLayer, kKindNet, &DbNet::routeLayers, 0b100), 0b010);

  DbThru padstack{};
  padstack.level[3].shape = kShapeRound;
  KindRenumberRefs(kKindLayer, kMap, 3, kKindPadstack, &padstack);
  // A padstack has no ids to change here; its levels themselves change places with the layers.
  EXPECT_EQ(padstack.level[2].shape, kShapeRound);
  EXPECT_EQ(padstack.level[3].shape, kShapeNone);
}

struct Unknown : DbUnknown {
  int32_t content;
};

using Kept = std::vector<std::pair<int, int>>;  ///< key and content

Kept keptRecords() {
  Kept all;
  UnknownCursor cursor;
  Unknown record;
  for (int length = UnknownFirst(&cursor, &record, sizeof record); length != 0;
       length = UnknownNext(&cursor, &record, sizeof record)) {
    // The length returned is that of the whole record, head and content, and 0 ends the loop.
    EXPECT_EQ(length, int(sizeof record));
    all.emplace_back(record.key, record.content);
  }
  EXPECT_EQ(cursor.tag, 0);
  return all;
}

TEST(UnknownRecords, KeepTheirOrderInFilesToo) {
  Board board;
  const auto keep = [](int16_t tag, int32_t key, int32_t content) {
    const Unknown record{{tag, sizeof(Unknown), key, 0}, content};
    UnknownKeep(&record);
  };
  keep(41, 3, 1);
  for (const int key : {7, 0, -5}) keep(40, key, 1);
  keep(40, 0, 2);
  // Sorted by tag and then by key, so tag 40 precedes the 41 that was kept first. Two records with
  // the key 0 stay in the order they came.
  const Kept expected{{-5, 1}, {0, 2}, {7, 1}, {3, 1}};
  EXPECT_EQ(keptRecords(), expected);

  ASSERT_TRUE(DbSave("unknown.zib", 0));
  ASSERT_TRUE(DbLoadExtended("unknown.zib", 0));
  EXPECT_EQ(keptRecords(), expected);
  DeleteActiveDatabase();
}

}  // namespace
