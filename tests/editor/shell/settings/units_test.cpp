/*
 * Checks that lengths on a board survive a change of unit, whether the conversion functions are
 * called directly or a settings dialog is used. The direct tests fill a board, convert it and
 * compare records and header values. The dialog tests queue the person's steps with
 * script::dialog, open the dialog and then read the header, so the queue has to be filled before
 * the dialog opens. Both kinds read the open database through free functions such as header(),
 * which is why a board object is made first.
 */
#include "editor/shell/settings/units.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <string>

#include "editor/shell/settings/settings_dialogs.h"
#include "editor/shell/settings/unit_dialogs.h"
#include "support/board.h"
#include "support/windows.h"
#include "zibdb.h"
#include "zibdb/properties.h"

namespace script = platform::script;

namespace {

/// One of everything, off every grid.
struct FullBoard : Board {
  FullBoard() {
    u1 = component("U1", {12'345, 67'891}).pad({101, 7});
    u2 = component("U2", {50'003, -20'011}).pad({-33, 1});
    connect({u1, 1}, {u2, 1});
    route = track({{1003, 2001}, {7777, 2001}}, 1, 301);
    line = obstacle({{17, 19}, {100'003, 200'001}});
    label = text("here", {-5, 303});
  }
  int u1, u2, route, line, label;

  // The order is fixed, so two lists can be compared index by index and the index in a failure
  // tells the field: 6 is the text height, 11 the track width.
  std::vector<int> lengths() const {
    DbComp a, b;
    CompGet(u1, &a);
    CompGet(u2, &b);
    DbText t;
    TextGet(label, &t);
    const DbObs& o = *ObsGetPtr(line);
    const DbConn& c = *ConnGetPtr(route);
    return {a.x,           a.y,           b.x,           b.y,
            t.x,           t.y,           t.height,      o.corner[1].x,
            o.corner[1].y, c.corner[0].x, c.corner[1].x, c.corner[0].width};
  }
};

std::string gridText(int value) {
  char text[64];
  FormatGridValue(value, text);
  return text;
}

class Units : public testing::Test {
 protected:
  // This body runs before frame_ is destroyed, so the script ends while the frame still exists.
  ~Units() override { script::end(); }
  TestFrame frame_;
};

}  // namespace

TEST_F(Units, ConversionThereAndBackKeepsEveryRecord) {
  const struct {
    int isMetric, workspace;
    double unit;  ///< inches
    // Base units per mil in the English rows (480000 / 1000 = 480) and per µm in the metric ones
    // (2540000 / 25400 = 100).
    int resolution;
    // In the last row a unit is 1 µm, while the board starts at 1/60000 inch, about 0.42 µm.
    // Rounding by half a µm thus shifts a length by more than one old unit.
    int largestError;  ///< base units after the way back
  } cases[] = {{0, kTypical, 1.0 / 480000, 480, 0},
               {0, kVerySmall, 1.0 / 960000, 960, 0},
               {1, kVerySmall, 1.0 / 2540000, 100, 0},
               {1, kTypical, 1.0 / 254000, 10, 0},
               {1, kVeryLarge, 1.0 / 25400, 1, 2}};  // coarser than the board's own unit
  for (const auto& row : cases) {
    SCOPED_TRACE(row.unit);
    // Made anew for each row, so that rounding errors of one row don't reach the next.
    FullBoard board;
    const std::vector<int> before = board.lengths();
    const dbView first = header();
    ASSERT_EQ(first.resolution, 60);

    // The first argument is 1 when the board is metric at the time of the call, here 0 because it
    // starts out English.
    EXPECT_EQ((row.isMetric ? ConvertToMetric : ConvertToEnglish)(0, row.workspace), 1);
    EXPECT_EQ(header().resolution, row.resolution);
    EXPECT_DOUBLE_EQ(header().baseUnitInches, row.unit);
    EXPECT_EQ((header().flags & kBoardMetric) != 0, row.isMetric != 0);
    EXPECT_EQ(WorkspaceClass(), row.workspace);
    EXPECT_EQ(header().modified, 1);

    // The way back leads to the unit the board began with, so the lists can be compared directly.
    EXPECT_EQ(ConvertToEnglish(row.isMetric, kVeryLarge), 1);
    const std::vector<int> after = board.lengths();
    for (size_t i = 0; i < before.size(); ++i)
      EXPECT_LE(std::abs(after[i] - before[i]), row.largestError) << i;
    EXPECT_EQ(header().componentCount, first.componentCount);
    EXPECT_EQ(header().connectionCount, first.connectionCount);
    EXPECT_EQ(header().obstacleCount, first.obstacleCount);
    EXPECT_EQ(header().textCount, first.textCount);
  }
}

TEST_F(Units, GridsAndHeightsSurviveOtherWorkspaces) {
  FullBoard board;
  ConvertToMetric(0, kTypical);
  // 5000 is 0.5 mm, or 1181.1 units at 60 to the mil. Plain rounding would give the odd 1181, yet
  // the test wants an even grid and exactly 5000 after the way back.
  changeHeader([](dbView& h) { h.placementGridX = 5000, h.routingGrid = 1250; });  // tenths of µm
  DbAttr height{};
  height.key = kAttrPartField, height.majorKind = kKindComponent;
  height.majorId = int16_t(board.u1), height.minorId = int16_t(SymAttrInt("COMPHEIGHT"));
  // The height is stored as text in the board's unit, so a conversion has to rewrite the words:
  // 2.540 mm becomes 100.000 mils.
  height.name = NameCreate("2.540");
  AttrPut(&height);
  for (const int workspace : {kVeryLarge, kTypical, kVerySmall}) {
    SCOPED_TRACE(workspace);
    ConvertToEnglish(1, workspace);
    EXPECT_EQ(header().placementGridX % 2, 0);
    // Read again, because height is a local copy from before the conversion.
    AttrGet(kAttrPartField, kKindComponent, board.u1, height.minorId, &height);
    EXPECT_STREQ(NameStr(height.name), "100.000") << "mils";
    // Leaves the board metric for the next pass, which also shows that errors don't add up over
    // the passes.
    ConvertToMetric(0, kTypical);
    EXPECT_EQ(header().placementGridX, 5000);
    EXPECT_EQ(header().routingGrid, 1250);
  }
}

TEST_F(Units, BoardThatHasTheUnitStaysAsItIs) {
  FullBoard board;
  dbView clean = header();
  // Cleared first, so that a set flag could come from nothing but the conversion.
  clean.modified = 0;
  DbPut(&clean);
  EXPECT_EQ(ConvertToEnglish(0, kVeryLarge), 1);
  EXPECT_EQ(header().modified, 0);
}

TEST_F(Units, GridsAreShownInTwelfthsAndReadAgain) {
  Board board;  // 60 base units are a mil
  dbView mils = header();
  mils.displayUnit = 1;
  mils.displayPerBase = 0;
  DbPut(&mils);
  // 500 / 60 is 8 and 4/12, shown reduced as 8 1/3; 45 / 60 is 9/12, shown as 3/4.
  const struct {
    int value;
    const char* text;
  } cases[] = {{1500, "25"}, {500, "8 1/3"}, {20, "0 1/3"}, {45, "0 3/4"}, {0, "0"}};
  for (const auto& row : cases) {
    EXPECT_EQ(gridText(row.value), row.text);
    EXPECT_EQ(UiUnitsToBase(row.text, 0), row.value);
  }
}

TEST_F(Units, GridThatIsSetMakesTheBoardModified) {
  Board board;
  dbView clean = header();
  clean.modified = 0;
  DbPut(&clean);
  script::dialog("click 31342");
  SystemSettingsDialog();
  EXPECT_EQ(header().modified, 0) << "cancelled";

  // The comma inside the value is escaped because a bare one separates steps. With 60 units to the
  // mil, 50 gives 3000 and the pair 100,25 gives 6000 and 1500.
  script::dialog("set 50321 50, set 50381 100\\,25, click 31340");
  SystemSettingsDialog();
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
  EXPECT_EQ(header().routingGrid, 3000);
  EXPECT_EQ(header().placementGridX, 6000);
  EXPECT_EQ(header().placementGridY, 1500);
  EXPECT_EQ(header().modified, 1);
}

TEST_F(Units, WhatWasTypedKeepsItsLengthInAnotherUnit) {
  Board board;
  script::dialog(
      "set 50321 100, set 50381 100\\,50, click 57935, see 50321, see 50381, click 31340");
  SystemSettingsDialog();
  EXPECT_EQ(script::seen(), (std::vector<std::string>{"2.54", "2.54,1.27"}));
  EXPECT_EQ(header().routingGrid, 6000);
  EXPECT_EQ(header().placementGridX, 6000);
  EXPECT_EQ(header().placementGridY, 3000);
}

TEST_F(Units, UnitThatWasTriedIsForgottenOnCancel) {
  Board board;
  // Settles the display unit at 1, the value that the cancelled dialogs below must leave.
  script::dialog("click 57930, click 31340");
  SystemSettingsDialog();
  for (const char* way : {"click 31342", "focus 50321, click 31342", "key Escape"}) {
    script::dialog(std::string("click 57935, ") + way);
    SystemSettingsDialog();
    EXPECT_EQ(header().displayUnit, 1) << way;
  }
}

TEST_F(Units, BoardIsConvertedToTheDisplayUnitWhenAsked) {
  Board board;
  // The first OK is refused with a box and the dialog stays open, so the later steps act on the
  // same dialog. 5 mils are 5 * 60 = 300 base units.
  script::dialog("set 57961 none, click 31340, set 57961 5 mils, click 57935, click 31340");
  DisplayUnitsDialog();
  EXPECT_EQ(script::boxes().size(), 1u) << "no length";
  EXPECT_EQ(header().displayUnit, 4);
  EXPECT_EQ(header().displayResolution, 300);
  EXPECT_FALSE(header().flags & kBoardMetric);

  script::dialog("set 57980 1, click 31340");
  DisplayUnitsDialog();
  EXPECT_TRUE(header().flags & kBoardMetric);
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
}

TEST_F(Units, GridsThatCannotBeAreRefused) {
  Board board;
  const int before = header().routingGrid;
  for (const char* typed : {"0", "-5", "five"}) {
    // A refused OK leaves the dialog open, so Cancel is needed to end it.
    script::dialog(std::string("set 50321 ") + typed + ", click 31340, click 31342");
    const size_t boxes = script::boxes().size();
    SystemSettingsDialog();
    EXPECT_EQ(script::boxes().size(), boxes + 1) << typed;
    EXPECT_EQ(header().routingGrid, before) << typed;
  }
}
