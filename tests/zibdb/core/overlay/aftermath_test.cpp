/*
 * Edits a board through levels of pending changes and checks what committing, undoing and
 * discarding leave of it. An edit puts changed records into an open level; closing it with
 * AltPop(1) or keep brings them to the board, and a level that goes out of scope without keep is
 * dropped. Undoing is itself an edit, so undoing twice redoes. Other tests follow ids and
 * references through a commit in which records are created.
 */
#include <gtest/gtest.h>

#include <random>
#include <set>

#include "support/board.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

/// Parts and connections, told without ids.
std::multiset<std::string> picture() {
  const dbView& h = boardHeader();
  const auto at = [&](int x, int y) {
    return " " + std::to_string(x - h.datumX) + "," + std::to_string(y - h.datumY);
  };
  const auto part = [](int id) { return std::string(id ? NameStr(CompGetPtr(id)->name) : "-"); };
  std::multiset<std::string> lines{"obstacles " + std::to_string(h.obstacleCount)};
  for (int id = 1; id <= h.componentCount; ++id) {
    lines.insert(part(id) + at(CompGetPtr(id)->x, CompGetPtr(id)->y));
  }
  for (int id = 1; id <= h.connectionCount; ++id) {
    const DbConn& c = *ConnGetPtr(id);
    std::string line = part(c.fromComp) + " " + part(c.toComp);
    for (int i = 0; i < c.cornerCount; ++i) line += at(c.corner[i].x, c.corner[i].y);
    lines.insert(line);
  }
  return lines;
}

void repairAll() {
  changeHeader([](dbView& h) { h.flags |= kPendingReconnect | kPendingConnections; });
  DbRepair();
}

void undo() {
  ASSERT_EQ(AltUndo(0), 1);
  // The inverse edit lies in a level of its own, which must hold something and is closed like any
  // other. So the next undo brings the edit back.
  ASSERT_GT(AltGetMax(), 0);
  AltPop(1);
}

void move(int id, int dx) {
  DbComp part = *CompGetPtr(id);
  part.x += dx;
  AltPut(kKindComponent, id, 0, &part);
}

TEST(Undo, GivesBackTheBoardWhateverWasRepairedSinceTheEdit) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    std::mt19937 random(seed);
    const auto below = [&](int limit) { return int(random() % limit); };
    Board board;
    for (int i = 1; i <= 8; ++i) {
      board.component(("U" + std::to_string(i)).c_str(), {i * 9000, below(9) * 9000}).pad({0, 0});
      if (i == 1) continue;
      const ScratchConn route;
      const int id = board.connect({i, 1}, {1 + below(i - 1), 1});
      ConnGet(id, route.get());
      route->corner[0].layer = uint8_t(below(2));
      route->corner[0].width = 200;
      route->corner[0].flags = int16_t(below(2) * kCornerFreeVia);
      ConnPutChecked(id, route.get());
    }
    repairAll();
    const auto before = picture();

    AltPush();
    seed % 2 ? move(1 + below(8), 40000) : Board::markDeleted(kKindComponent, 1 + below(8));
    AltPop(1);
    // One to three repairs, outside any level. They come after the edit is closed, so undo has to
    // get past them, and the second undo must give the repaired picture.
    for (int i = below(3); i >= 0; --i) repairAll();
    const auto after = picture();

    undo();
    ASSERT_EQ(picture(), before) << seed;
    undo();
    ASSERT_EQ(picture(), after) << seed;
  }
}

TEST(Undo, OutlivesALevelInWhichNothingWasPut) {
  Board board;
  const int id = board.component("U1", {100, 0});
  AltPush();
  move(id, 50);
  AltPop(1);
  EditLevel().keep();
  { const EditLevel discarded; }
  undo();
  EXPECT_EQ(CompGetPtr(id)->x, 100);
}

TEST(FollowedIds, StayWithTheirRecordsThroughACommit) {
  Board board;
  for (int i = 1; i <= 4; ++i)
    board.component(std::to_string(i).c_str(), {i * 1000, 0}).pad({0, 0});
  for (int i = 1; i <= 3; ++i) board.connect({i, 1}, {4, 1});
  EditLevel step;
  const ScratchConn made;
  ConnGet(2, made.get());
  made->toComp = 1;
  step.put(kKindConnection, 4, made.get(), kAltCreated);
  Board::markDeleted(kKindConnection, 1);
  // Taken before keep, while 4 is still the pending id. Afterwards the deleted 1 reads 0, and the
  // others lead to the same records wherever those went.
  const FollowedIds followed(kKindConnection, {1, 3, 4});
  step.keep();

  EXPECT_EQ(followed.ids[0], 0);
  EXPECT_EQ(ConnGetPtr(followed.ids[1])->fromComp, 3);
  EXPECT_EQ(ConnGetPtr(followed.ids[2])->toComp, 1);
}

TEST(Overlay, AFlagForAllEntriesGoesWithItsLevel) {
  Board board;
  const int id = board.component("U1", {100, 0});
  EditLevel outer;
  move(id, 50);
  {
    const EditLevel inner;
    AltSetFlag(kAltDeleted);
  }
  outer.keep();
  EXPECT_EQ(boardHeader().componentCount, 1);
}

TEST(Overlay, ACopyLeavesANewRecordItsReferences) {
  Board board;
  board.component("U1", {0, 0});
  const int text = board.text("T", {0, 0});
  EditLevel step;
  DbComp part = *CompGetPtr(1);
  part.uid = 0;
  // Both are new records, but id 1 is also that of U1, while 2 is free. The text's owner -2 means
  // the second of them, so after the commit it has to name NEW, not COPY, whatever ids they got.
  for (const auto& [id, name] : {std::pair{1, "COPY"}, {2, "NEW"}}) {
    part.name = NameCreate(name);
    step.put(kKindComponent, id, &part, kAltCreated);
  }
  DbText record;
  TextGet(text, &record);
  record.owner = -2;
  step.put(kKindText, text, &record);
  step.keep();
  TextGet(text, &record);
  EXPECT_EQ(-record.owner, CompFind("NEW"));
}

}  // namespace
