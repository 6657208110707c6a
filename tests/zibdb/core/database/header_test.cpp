/*
 * Checks what the header holds by default, what DbPut works out from its fields, and which values
 * it refuses. Callers take a copy with header(), change it and store it with DbPut, then read it
 * again to see the derived fields.
 */
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "support/board.h"
#include "support/child.h"

namespace {

TEST(Header, HasDefaultsWithoutADatabase) {
  const dbView h = header();
  EXPECT_STREQ(h.title, "Unnamed");
  EXPECT_EQ(h.resolution, 60);
  EXPECT_EQ(h.layerCount, 26);
  EXPECT_EQ(h.versionMajor, 9);
  EXPECT_EQ(h.versionMinor, 1);
}

TEST(Header, KnowsInchesFromMetres) {
  CreateDatabase("units");
  // The order matters: 254 alone does not decide the unit but keeps the one in force. It stays in
  // inches at first, and is metric after 100 has switched the board over.
  for (const auto& [resolution, metric] :
       std::vector<std::pair<int, bool>>{{254, false}, {100, true}, {254, true}, {600, false}}) {
    dbView h = header();
    h.resolution = resolution;
    DbPut(&h);
    EXPECT_EQ((header().flags & kBoardMetric) != 0, metric) << resolution;
  }
}

TEST(Header, CountsTheDigitsOfItsDisplayUnit) {
  CreateDatabase("units");
  dbView h = header();
  h.displayUnit = 1;
  DbPut(&h);
  // One base unit is 1/60, about 0.017, which first shows in the second decimal.
  EXPECT_DOUBLE_EQ(header().displayPerBase, 1.0 / 60);
  EXPECT_EQ(header().displayDigits, 2);
  EXPECT_EQ(header().resolutionDigits, 0);
  EXPECT_EQ(header().inchDigits, 5);
  h.displayDigits = 9;  // nothing that they follow from has changed
  DbPut(&h);
  EXPECT_EQ(header().displayDigits, 9);
}

TEST(Header, RefusesWhatCannotBe) {
  Board board;
  const auto refused = [](const std::function<void(dbView&)>& spoil) {
    // A fresh copy for each case, so that the one spoiled field is what the error is about.
    dbView h = header();
    spoil(h);
    return fatalError([&] { DbPut(&h); });
  };
  // A count that is one too high is enough for an error, so an edited header has to keep the
  // counts it was read with.
  EXPECT_EQ(refused([](dbView& h) { ++h.layerCount; }), "Error code 5200.020 (209)");
  EXPECT_EQ(refused([](dbView& h) { ++h.viaPadstackCount; }), "Error code 5200.022 (210)");
  EXPECT_EQ(refused([](dbView& h) { h.strategyEntry = 9; }), "Error code 5200.024 (222)");
  EXPECT_EQ(refused([](dbView& h) { h.viaGrid = -1; }), "Error code 5200.025 (223)");
  EXPECT_EQ(refused([](dbView& h) { h.displayUnit = 7; }), "Error code 5200.084 (7)");
  EXPECT_EQ(refused([](dbView& h) { h.backupMinutes = -1; }), "");
}

}  // namespace
