/*
 * Checks how lengths are written and read in the display unit, and how they are combined and cut
 * to whole steps. The conversions depend on the header of the open board, so a Board must exist
 * before show() changes that header and before text is converted.
 */
#include <gtest/gtest.h>

#include "support/board.h"
#include "zibdb.h"
#include "zibdb/core/database/open_database.h"

namespace {

/// Shows lengths in another unit: what one base unit is in it, and with how many digits.
void show(int unit, double perBase, int digits) {
  activeDb->header.displayUnit = uint8_t(unit);
  activeDb->header.displayPerBase = perBase;
  activeDb->header.displayDigits = uint8_t(digits);
}

// 26 at 0.1 is 2.6 and becomes "3", while 5 at 0.5 is 2.5 and becomes "2". Unit 6 shows the base
// number itself and ignores the factor of 0.5.
TEST(BaseUnits, ReadAsPeopleWriteThem) {
  Board board;
  struct {
    int unit;
    double perBase;
    int digits, value;
    const char *text, *shown;
  } const cases[] = {
      {6, 0.5, 3, -1234, "-1234", "-1234"},
      {1, 0.5, 0, 5, "2", "2"},
      {1, 0.1, 0, 26, "3", "3"},
      {1, 0.1, 0, -26, "-3", "-3"},
      {2, 0.0001, 4, 15000, "1.500", "1.500"},
      {2, 0.0001, 4, 15001, "1.5001", "1.5001"},
      {4, 0.001, 3, 2000, "2.", "2"},
      {4, 0.001, 3, 2050, "2.05", "2.05"},
  };
  for (const auto& c : cases) {
    show(c.unit, c.perBase, c.digits);
    EXPECT_STREQ(BaseToStr(c.value), c.text);
    EXPECT_STREQ(UiUnitsFromBase(c.value), c.shown);
    // The "2" shown for 5 would read back as 4.
    if (c.digits == 0) continue;  // shown without its fraction
    EXPECT_EQ(UiUnitsToBase(c.shown, 0), c.value) << c.shown;
  }
}

// A bare number is taken in the display unit, so "10" gives 600, while a written unit overrides
// it: "25.4mm" is one inch, 60000. Both code points for micro are accepted. Text that is empty,
// malformed or too large gives kNoCoordinate, which stays distinct from a real 0.
TEST(BaseUnits, AreReadFromText) {
  Board board;  // 1/60000 inch
  show(1, 1 / 60.0, 2);
  struct {
    const char* text;
    int value;
  } const cases[] = {{"10", 600},
                     {" -2.5 ", -150},
                     {"1 in", 60000},
                     {"25.4mm", 60000},
                     {"0.1\"", 6000},
                     {"100 MIL", 6000},
                     {"2540 \u00B5m", 6000},
                     {"2540 \u03BCm", 6000},
                     {".5", 30},
                     {"", kNoCoordinate},
                     {"x", kNoCoordinate},
                     {"5 apples", kNoCoordinate},
                     {"1e3", kNoCoordinate},
                     {"inf", kNoCoordinate},
                     {"99999999999", kNoCoordinate},
                     {"0", 0}};
  for (const auto& c : cases) EXPECT_EQ(UiUnitsToBase(c.text, 0), c.value) << c.text;

  int x, y;
  UiUnitPairToBase("1, 2in", &x, &y);
  EXPECT_EQ((Point{x, y}), (Point{60, 120000}));
  // A missing second half leaves y without a coordinate but does not spoil x.
  UiUnitPairToBase("3", &x, &y);
  EXPECT_EQ((Point{x, y}), (Point{180, kNoCoordinate}));
}

TEST(BaseUnits, CommonMultiplesAndBuckets) {
  EXPECT_EQ(BaseLCM(600, 1000), 3000);
  // Neighbouring numbers share no factor, so their multiple is their product, which does not fit
  // an int; 0 reports that.
  EXPECT_EQ(BaseLCM(2147483647, 2147483646), 0);
  EXPECT_EQ(PointHash(-150, 250), 13);
  Board board;
  // In steps of 60, -119 is cut toward zero and not down to -120.
  EXPECT_EQ(BaseTruncUnit(-119), -60);
  EXPECT_EQ(BaseCeilUnit(61), 120);
}

}  // namespace
