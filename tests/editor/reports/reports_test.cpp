/*
 * Runs the report and back-annotation commands on a copy of the demo board and compares the files
 * that they write. openDemo makes and opens the copy; a test then changes settings or parts, sends
 * a command and reads b.RPT or b.SWP as text. Questions, file names and dialogs are answered by a
 * script, so an answer has to be queued before the command that asks. The expected lines depend on
 * the parts and nets of the demo board.
 */
#include <regex>

#include "editor/base/preferences.h"
#include "editor/placer/parts/pin_exchange.h"
#include "editor/reports/report_tables.h"
#include "editor/sheets/sheet.h"
#include "editor/shell/frame/windows.h"
#include "support/editor_run.h"
#include "zibdb/edit_level.h"

namespace {

namespace script = platform::script;

void openDemo() {
  std::filesystem::copy_file(platform::installationFolder() + "/demo.ZIB", "b.ZIB");
  startEditor("b.ZIB");
  reportSettings.view = 0;
}

TEST(Reports, TellOfTheBoardAndAreAppendedWhenAsked) {
  openDemo();
  std::ranges::fill(reportSettings.report, 1);
  reportSettings.vias = reportSettings.testPoints = reportSettings.append = 1;
  // R4 and R5 get a type of their own, which must part them from the other C0603: six stay in one
  // line and these two have another.
  for (const auto& [part, type] : {std::pair{"U1", "CPU-8"}, {"R4", "CAP-10U"}, {"R5", "CAP-10U"}})
    CompGetPtr(CompFind(part))->partType = NameCreate(type);
  send(cmd::kReports);
  const std::string text = contentOf("b.RPT");
  for (const char* line :
       {"\nU1 +MCU +CPU-8 +QFP32 +1450\\.? +1050\\.? +0 +top\n",
        "\nC0603 +330 +6 +R2 R3 R6 R7 R8 R9\n", "\nC0603 +330 +CAP-10U +2 +R4 R5\n",
        "\nVIN +D1.2 J1.1\n", "\nComponents +38\n", "\nU1.29 +RESET\n"})
    EXPECT_TRUE(std::regex_search(text, std::regex(line))) << line;
  send(cmd::kReports);
  // The second run has to add exactly the same text, so a report may hold nothing that differs
  // from one run to the next.
  EXPECT_EQ(contentOf("b.RPT"), text + text);
}

TEST(Reports, HoldNoSeedOfAPourForATestPoint) {
  openDemo();
  reportSettings.testPoints = 1;
  const auto report = [] { return send(cmd::kReports), contentOf("b.RPT"); };
  const std::string before = report();
  // An attribute of the kind that marks test pins, pointing at pin 1 of R2. The report must read
  // as it did before this was stored.
  const DbAttr seed{kAttrTestPin, kKindComponent, 0, 0, int16_t(CompFind("R2")), 1, 0, 0, 1, {}};
  AttrPut(&seed);
  EXPECT_EQ(report(), before);
}

TEST(Reports, HaveColumnsAsWideAsTheirLetters) {
  openDemo();
  Report report = allReports()[0];
  report.columns.resize(2);
  // Both entries have two letters, but in UTF-8 the first takes three bytes and the second two. A
  // column padded by bytes would put the bar in different places.
  report.rows = [] { return ReportRows{{"4Ω", "|"}, {"4W", "|"}}; };
  const std::string text = reportText(report);
  const auto width = [&](const char* entry) {
    const std::string line = text.substr(text.find(entry));
    return platform::letterCount(line.substr(0, line.find('|')));
  };
  EXPECT_EQ(width("4Ω"), width("4W"));
}

TEST(Reports, GoWhereThePersonSaysButNotOverTheBoard) {
  openDemo();
  reportSettings.useDefaultName = 0;
  const std::string board = contentOf("b.ZIB");
  // The second name is that of the open board. Its file has to keep its content, while the first
  // name receives the report.
  for (const char* name : {"other.RPT", "b.ZIB"}) {
    script::files({here(name)});
    send(cmd::kReports);
  }
  EXPECT_NE(contentOf("other.RPT").find("Parts list"), std::string::npos);
  EXPECT_FALSE(std::filesystem::exists("b.RPT"));
  EXPECT_TRUE(contentOf("b.ZIB") == board);
}

TEST(BackAnnotation, NamesFirstAndPresentThenForgets) {
  openDemo();
  UWindowCreate(kComponentSheet, 0, 0);  // sorts the parts
  script::settle();
  // Taken after the sheet has sorted the parts, as ids found earlier might belong to other parts
  // by now.
  const int r1 = CompFind("R1"), u1 = CompFind("U1");
  // R1 is renamed twice, and the file below holds one line from the first name to the last,
  // without R20.
  for (const std::string name : {"R20", "R30"}) {
    selectRows({{r1, kWholeRecord}}, -1);
    script::dialog("set 57408 " + name + ", click 31340");
    send(cmd::kProperties);
    script::settle();
  }
  {
    EditLevel step;
    const PinTrade trade[] = {{{u1, 1}, {u1, 2}}};
    updateConnections(trade);
    step.keep();
  }

  std::ofstream("b.SWP") << "unread";
  script::answer(platform::Answer::No);
  send(cmd::kBackAnnotate);
  EXPECT_EQ(contentOf("b.SWP"), "unread");

  // Answers are used in the order in which they are queued: this one lets the existing b.SWP be
  // replaced.
  script::answer(platform::Answer::Yes);
  script::answer(platform::Answer::No);  // to saving
  send(cmd::kBackAnnotate);
  EXPECT_EQ(contentOf("b.SWP"), "PIN U1.2 U1.1\nPIN U1.1 U1.2\nCOMP R1 R30\n");
  DbAttr former;
  AttrSearch(kAttrFormerName, 0, 0, 0);
  EXPECT_FALSE(AttrNext(&former));
  script::begin();
  send(cmd::kSave);
  // The message is evaluated on failure alone, so an empty list of boxes is not indexed.
  EXPECT_TRUE(script::boxes().empty()) << script::boxes()[0].text;
}

TEST(BackAnnotation, FollowsPinsThatAreSwappedAgain) {
  openDemo();
  // What was at R2.1 goes to R3.1 by the first trade and on to R4.1 by the second; R3.1 ends at
  // R2.1 and R4.1 at R3.1. The file must show these final places, one line for each pin.
  for (const auto& [a, b] : {std::pair{"R2", "R3"}, {"R3", "R4"}}) {
    EditLevel step;
    const PinTrade trade[] = {{{CompFind(a), 1}, {CompFind(b), 1}}};
    updateConnections(trade);
    step.keep();
  }
  const int r2 = CompFind("R2"), r4 = CompFind("R4");  // and change names
  // The two parts also exchange their names, each keeping its former one in an attribute. The PIN
  // lines below still use the former names, and the COMP lines follow them.
  for (const int id : {r2, r4}) {
    DbComp part = *CompGetPtr(id);
    DbAttr former;
    AttrGet(kAttrFormerName, kKindComponent, id, 0, &former);
    former.minorKind = kObjectItself, former.name = part.name, former.word = part.uid;
    AttrPut(&former);
    part.name = NameCreate(id == r2 ? "R4" : "R2");
    CompPut(id, &part);
  }
  script::answer(platform::Answer::Yes);
  script::answer(platform::Answer::No);  // to saving
  send(cmd::kBackAnnotate);
  EXPECT_EQ(contentOf("b.SWP"),
            "PIN R3.1 R2.1\nPIN R4.1 R3.1\nPIN R2.1 R4.1\nCOMP R2 R4\nCOMP R4 R2\n");
}

}  // namespace
