/*
 * Runs the dialogs for distances, backups and the routing pass from scripted steps and checks what
 * they store in the board. The steps are queued before the dialog is called, and a refused OK
 * leaves it open for the steps that follow. The fixture clears the board's modified mark before
 * each test and checks afterwards that no scripted step went wrong.
 */
#include "editor/shell/settings/settings_dialogs.h"

#include <gtest/gtest.h>

#include "messages/edits.h"
#include "support/board.h"
#include "support/windows.h"
#include "zibdb.h"

namespace script = platform::script;

namespace {

class SettingsDialogs : public testing::Test {
 protected:
  SettingsDialogs() {
    // Making the board may have marked it, and the tests have to see whether a dialog does.
    dbView clean = header();
    clean.modified = 0;
    DbPut(&clean);
  }
  ~SettingsDialogs() override {
    EXPECT_EQ(script::faults(), std::vector<std::string>{});
    script::end();
  }
  TestFrame frame_;
  Board board_;
};

}  // namespace

TEST_F(SettingsDialogs, DistancesAreLengthsAboveZero) {
  const dbView before = header();
  script::dialog("set 24214 0, click 31340, set 24214 30, click 31340");
  DistanceDialog();
  EXPECT_EQ(script::boxes().size(), 1u);
  // The 0 was refused with the one message box. The 30 is in mils, and at 60 units each it is
  // stored as 1800.
  EXPECT_EQ(header().thermalGapA, 30 * 60);
  EXPECT_EQ(header().largeThermalSpoke, before.largeThermalSpoke);
  EXPECT_EQ(header().modified, 1);
}

TEST_F(SettingsDialogs, BackupsGoWhereAndAsOftenAsWanted) {
  // The first OK is refused because of the 1001, so the dialog is still there for the other
  // values.
  script::dialog(
      "set 50318 1001, click 31340, set 50318 3, set 50328 2, set 50347 kept, click 31340");
  BackupDialog();
  EXPECT_EQ(header().backupMinutes, 3);
  DbAttr attribute;
  ASSERT_TRUE(AttrGet(kAttrBackup, kKindHeader, 0, 0, &attribute));
  EXPECT_EQ(attribute.value, 2);
  ASSERT_TRUE(AttrGet(kAttrBackup, kKindHeader, 1, 0, &attribute));
  EXPECT_STREQ(NameStr(attribute.name), "kept");

  // A single dash takes the folder away, and its attribute with it.
  script::dialog("set 50347 -, click 31340");
  BackupDialog();
  EXPECT_FALSE(AttrGet(kAttrBackup, kKindHeader, 1, 0, &attribute));
}

TEST_F(SettingsDialogs, AFolderThatIsTooLongIsRefusedWithAllElse) {
  // The minutes are valid, but they may not be stored when the folder is refused. The last click
  // leaves the dialog.
  script::dialog("set 50318 3, set 50347 " + std::string(256, 'f') + ", click 31340, click 31342");
  BackupDialog();
  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_EQ(script::boxes()[0].text, LangStr(texts::typed_names::kTooLong));
  EXPECT_EQ(header().modified, 0);
}

TEST_F(SettingsDialogs, RoutingPassBeginsAnewAndCanBeUndone) {
  DbSf before;
  KindGet(kKindRoutingStrategy, 0, &before);
  script::dialog("set 55211 7, set 55241 , click 31340");
  EXPECT_EQ(RoutingPassDialog(), 1);
  DbSf after;
  KindGet(kKindRoutingStrategy, 0, &after);
  EXPECT_EQ(after.viaCost[0], 7);
  EXPECT_EQ(after.hopCost[0], before.hopCost[0]) << "an empty field changes nothing";
  // Bits from 14 up are left out of the comparison.
  EXPECT_EQ(after.passFlags[0] & 0x3FFF, 0x1012);
  // The level is popped only if the undo reports that it did something. The strategy is then read
  // again, as the copy in after is old.
  if (AltUndo(0)) AltPop(1);
  KindGet(kKindRoutingStrategy, 0, &after);
  EXPECT_EQ(after.viaCost[0], before.viaCost[0]);
}
