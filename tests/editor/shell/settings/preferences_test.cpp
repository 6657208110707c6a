/*
 * Loads preferences from a settings file written for each case and checks the values in prefs,
 * what is written back to the file, and what the dialog does with both. Every case starts with
 * loadFrom, which replaces the whole file, so nothing is left over from the case before. The
 * minimum true width also depends on the active board: trueWidthOnNewBoard turns it into that
 * board's units, and PrefSave turns it back into mils.
 */
#include "editor/base/preferences.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/files.h"
#include "support/board.h"
#include "support/child.h"
#include "support/windows.h"
#include "zibdb/lengths.h"

namespace script = platform::script;

namespace {

/// Starts the program on settings that hold only this.
void loadFrom(const std::string& settings) {
  platform::SafeWriter file(platform::installationFolder() + "/vantry.ini");
  ASSERT_TRUE(file.write(settings) && file.commit());
  LoadPreferences();
}

std::string written(const char* key) {
  char value[256];
  UGetProfileString("PREFERENCES", key, value, sizeof value);
  return value;
}

}  // namespace

TEST(EditorPreferences, HaveDefaultsOnlyWithoutASection) {
  // The key stands in another section, so it does not count and the default of 1 holds.
  loadFrom("[OTHER]\nHOLLOWPADS=0\n");
  EXPECT_EQ(prefs.hollowPads, 1);
  EXPECT_EQ(prefs.maxApertures, 999);
  EXPECT_EQ(prefs.frviaNet, "GND");

  // Once the section exists, a missing key means 0 and not its default, so the apertures fall from
  // 999 to 0. The word yes counts as on.
  loadFrom("[PREFERENCES]\nAUTOPAN=yes\n");
  EXPECT_EQ(prefs.autoPan, 1);
  EXPECT_EQ(prefs.hollowPads, 0);
  EXPECT_EQ(prefs.maxApertures, 0);
  EXPECT_EQ(prefs.degree135Routing, 1) << "tracks need an angle";
}

TEST(EditorPreferences, RefuseModesThatDoNotExist) {
  loadFrom("[PREFERENCES]\nTOOLBAR=0\nUSERCLASS=4\nROUTINGGESTURE=3\n");
  // Both 0 and 5 become 2 for the toolbar, while the other two fall back to 0. The second load
  // shows that 3 and 2 are still accepted for them.
  EXPECT_EQ(prefs.toolbar, 2);
  EXPECT_EQ(prefs.userClass, 0);
  EXPECT_EQ(prefs.routingGesture, 0);
  loadFrom("[PREFERENCES]\nTOOLBAR=5\nUSERCLASS=3\nROUTINGGESTURE=2\n");
  EXPECT_EQ(prefs.toolbar, 2);
  EXPECT_EQ(prefs.userClass, 3);
  EXPECT_EQ(prefs.routingGesture, 2);
}

TEST(EditorPreferences, GiveDimensionsSomethingToSnapTo) {
  loadFrom("[PREFERENCES]\nSNAPTO_PAD_DIMENSION=1\nTEXT_HEIGHT_DIMENSION=0.2\n");
  EXPECT_EQ(prefs.snapToGridDimension, 0);
  EXPECT_DOUBLE_EQ(prefs.textHeightDimension, 0.2);

  // With nothing to snap to, the grid is switched on and the height of 0.2 gives way to 0.075.
  // Both are written to the file at once.
  loadFrom("[PREFERENCES]\nTEXT_HEIGHT_DIMENSION=0.2\n");
  EXPECT_EQ(prefs.snapToGridDimension, 1);
  EXPECT_EQ(written("SNAPTO_GRID_DIMENSION"), "1");
  EXPECT_EQ(written("TEXT_HEIGHT_DIMENSION"), "0.075000");
}

TEST(EditorPreferences, IgnoreSizesThatNoDimensionCanHave) {
  // Snapping to pads is on, so the sizes are replaced because they are negative and not for want
  // of a snap.
  loadFrom(
      "[PREFERENCES]\nSNAPTO_PAD_DIMENSION=1\nLINE_WIDTH_DIMENSION=-0.005\n"
      "TEXT_HEIGHT_DIMENSION=-0.1\n");
  EXPECT_DOUBLE_EQ(prefs.lineWidthDimension, 0.01);
  EXPECT_DOUBLE_EQ(prefs.textHeightDimension, 0.075);
}

TEST(EditorPreferences, KeepTheTrueWidthWhateverTheBoardsUnit) {
  loadFrom("[PREFERENCES]\nMINTRUEWIDTH=8\n");
  Board board;
  const dbView header = boardHeader();
  trueWidthOnNewBoard();
  // The file holds mils and prefs holds units of the board. With a unit of 1/60000 inch, 8 mils
  // would be 480.
  EXPECT_EQ(prefs.minTrueWidth, std::lround(0.008 / header.baseUnitInches));
  PrefSave(prefs);
  EXPECT_EQ(written("MINTRUEWIDTH"), "8");
}

TEST(EditorPreferences, TheTrueWidthOfAMetricBoardIsTheSameInTheNextSession) {
  constexpr int kFifthOfMillimetre = 2000;
  loadFrom("[PREFERENCES]\nMINTRUEWIDTH=8\n");
  Board inInches("inches");
  Board board;
  // The unit is a tenth of a micrometre, so 2000 of them are 0.2 mm or about 7.874 mils. Saved as
  // whole mils, this would come back as 8 mils, or 2032 units.
  convertToUnit({1.0 / 254'000, 10, true});
  trueWidthOnNewBoard();
  prefs.minTrueWidth = kFifthOfMillimetre;
  PrefSave(prefs);
  LoadPreferences();
  // The way leads over the board in inches first, so converting there and back may not lose
  // anything either.
  for (Board* const next : {&inInches, &board}) {
    next->activate();
    trueWidthOnNewBoard();
  }
  EXPECT_EQ(prefs.minTrueWidth, kFifthOfMillimetre);
}

TEST(EditorPreferences, AreAskedForByNumber) {
  loadFrom("[PREFERENCES]\nTEST_PT_PITCH=50\nDISABLE_COPPER_POUR=1\n");
  EXPECT_EQ(PrefGetValue(30), 50);
  EXPECT_EQ(PrefGetValue(38), 1);
  // A number that is not known ends the program, so it is asked for in a child.
  EXPECT_EQ(inChild([] { PrefGetValue(9); }).status, 6);
}

TEST(EditorPreferences, DialogPutsThemInForceAndSavesThemWhenAsked) {
  TestFrame frame;
  loadFrom("[PREFERENCES]\nHOLLOWPADS=1\nUSERCLASS=2\nAUTOPAN=1\n");
  Board board;
  trueWidthOnNewBoard();
  // The click on 34726 saves what has been set so far. The last box is changed after it and so
  // reaches prefs but not the file.
  script::dialog("set 61508 0, set 61514 0, set 61537 12, click 34726, set 61504 0, click 31340");
  PrefDialog();
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
  EXPECT_EQ(written("HOLLOWPADS"), "0");
  EXPECT_EQ(written("DISABLE_COPPER_POUR"), "1");
  EXPECT_EQ(written("MINTRUEWIDTH"), "12");
  EXPECT_EQ(written("AUTOPAN"), "1") << "changed after saving";
  EXPECT_EQ(prefs.autoPan, 0);
  EXPECT_EQ(prefs.hollowPads, 0);
  EXPECT_EQ(prefs.userClass, 2);

  // The first click is refused because of the text, and the dialog stays open. The second is
  // needed to leave it.
  script::dialog("set 61537 wide, click 31340, click 31342");
  PrefDialog();
  EXPECT_EQ(script::boxes().back().text, "Bad minimum true width");
}
