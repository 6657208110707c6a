/*
 * Checks that of two components with one uid the first keeps it and the second gets a new one.
 */
#include <gtest/gtest.h>

#include "support/board.h"

namespace {

TEST(UniqueIds, DoublesGetNewOnes) {
  Board board;
  const int u1 = board.component("U1", {0, 0});
  const int u2 = board.component("U2", {0, 0});
  const int text = board.text("words", {0, 0});
  DbComp component;
  CompGet(u2, &component);
  component.uid = CompGetPtr(u1)->uid;
  CompPut(u2, &component);
  DbText lowest;
  TextGet(text, &lowest);
  // New uids count down from the lowest in use, here -1000, so U2 gets -1001.
  lowest.uid = -1000;
  TextPut(text, &lowest);

  const int kept = CompGetPtr(u1)->uid;
  DbFixUIDs();
  EXPECT_EQ(CompGetPtr(u1)->uid, kept);
  EXPECT_EQ(CompGetPtr(u2)->uid, -1001);
  EXPECT_EQ(DbCreateUID(), -1002);
}

}  // namespace
