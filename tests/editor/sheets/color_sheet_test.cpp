/*
 * Drives the color rule sheet through scripted commands and dialog steps, and judges the outcome
 * mainly by the rule records in the database. The usual path is to open the sheet, take a snapshot
 * of the rules, run commands, and compare a second snapshot or the last message box. File names
 * for a load or save are queued before the command that uses them.
 */
#include "messages/sheets.h"
#include "tests/editor/dialogs/demo_dialogs.h"
#include "zibdb/color_rules.h"

namespace {

class ColorSheet : public DemoDialogs {
 protected:
  // A set makes two snapshots equal whatever order the records stand in, so a rule that returns
  // under another id still matches.
  static std::set<std::tuple<int, int, int, uint32_t>> rules() {
    std::set<std::tuple<int, int, int, uint32_t>> all;
    for (int id = 1; id <= recordCount(kKindColorRule); ++id) {
      DbColor rule;
      DbColorGet(id, &rule);
      all.insert({rule.rule, rule.kind, rule.layer, rule.value});
    }
    return all;
  }
};

TEST_F(ColorSheet, ColourRulesAreAddedRecolouredHiddenAndDeleted) {
  open(kColorSheet);
  const auto before = rules();
  // The first OK is refused because 55120 takes no layer, and the dialog stays open. The second
  // item does take one, and "top" becomes layer 1.
  run(cmd::kNewItem, "click 55120, set 55111 top, " + kOk + ", click 51660, " + kOk);
  EXPECT_EQ(lastBox(), LangStr(texts::color_sheet::kTakesNoLayer));
  DbColor added{};
  added.rule = kRuleObstacle, added.kind = kObsComponentKeepOut, added.layer = 1;
  const auto onAdded = [&](int id) {
    selectRows({{DbColorFind(&added)}}, -1);
    command(id);
  };
  onAdded(30462);
  onAdded(cmd::kLayerVisibility);
  EXPECT_TRUE(rules().contains({kRuleObstacle, kObsComponentKeepOut, 1, 0xF00000FF}));
  onAdded(cmd::kDelete);
  EXPECT_EQ(rules(), before);
}

TEST_F(ColorSheet, WhatHasARuleGetsNoSecondOne) {
  open(kColorSheet);
  const std::string sameThing = "click 51660, set 55111 top, " + kOk;
  run(cmd::kNewItem, sameThing);
  const int count = recordCount(kKindColorRule);
  run(cmd::kNewItem, sameThing + ", " + kCancel);
  EXPECT_EQ(lastBox(), LangStr(texts::color_sheet::kRuleExists));
  EXPECT_EQ(recordCount(kKindColorRule), count);
}

TEST_F(ColorSheet, AColourFileBringsTheRulesBackAndABadOneLeavesThem) {
  open(kColorSheet);
  const auto before = rules();
  const std::string name = LoadFilename;
  script::files({here("mine.COL")});
  command(cmd::kSaveColors);
  selectRows({{2}, {3}}, -1);
  command(cmd::kDelete);
  const auto fewer = rules();
  script::files({here("mine.COL")});
  command(cmd::kLoadColors);
  EXPECT_EQ(rules(), before);
  // The load is one step for Undo: the first Undo takes back the load, the second the deletion.
  command(cmd::kUndo);
  EXPECT_EQ(rules(), fewer);
  command(cmd::kUndo);

  std::ofstream("bad.COL") << "no colours";
  script::files({here("bad.COL")});
  command(cmd::kLoadColors);
  EXPECT_TRUE(lastBox().starts_with("Unable to load"));
  EXPECT_EQ(rules(), before);
  EXPECT_EQ(LoadFilename, name);
}

TEST_F(ColorSheet, ANewColourRuleCanBeAskedForFromAnotherSheet) {
  open(kColorSheet);
  const size_t before = rules().size();
  selectComponents({"Y1"});
  run(cmd::kNewColorRule, "click 51660, set 55111 2, " + kOk);
  EXPECT_EQ(rules().size(), before + 1);
}

TEST_F(ColorSheet, UnknownColourRulesAreShownByNumberAndAFullTableTakesNoMore) {
  // Rules go straight into the table until its 100 places are full. Even from an empty table the
  // kinds would run from 30 to 129, which fit in uint8_t and stay distinct.
  for (int kind = 30; recordCount(kKindColorRule) < kMaxColorRules; ++kind) {
    DbColor rule{};
    rule.rule = kRuleObstacle, rule.kind = uint8_t(kind), rule.layer = kEveryLayer;
    KindPut(kKindColorRule, KindCreate(kKindColorRule), &rule);
  }
  open(kColorSheet);
  std::set<std::string> shown;
  for (int row = 0; row < rowCount(); ++row) shown.insert(cellText(row, 0));
  EXPECT_TRUE(shown.contains("Rule 5, kind 30"));
  command(cmd::kNewItem);
  EXPECT_EQ(lastBox(), "A board can hold 100 color rules.");
}

}  // namespace
