/*
 * Checks the query window's reports, and with them the find, layer choice and statistics commands.
 * Most tests build a small board, send a record to the query window as a probe, and search the
 * text that comes back for an expected passage. Others go on from there: they click a name in the
 * report, keep the text, save, print or reopen it, or open the properties. Positions and lengths
 * are reported in mils, at 60 stored units each.
 */
#include <algorithm>

#include "platform/files.h"
#include "sheet_session.h"
#include "zibdb/marker_types.h"

namespace script = platform::script;

namespace {

class Query : public SheetSession {
 protected:
  // The board window is opened on the first call alone, so a test can ask for several reports in a
  // row.
  std::string reportOn(int kind, int id, int pin = 0) {
    if (!window) open();
    choose(cmd::kQueryButton);
    SendProbe(kind, id, pin, 0);
    return queryText();
  }

  static testing::AssertionResult has(const std::string& text, const std::string& part) {
    return text.find(part) != text.npos ? testing::AssertionSuccess()
                                        : testing::AssertionFailure() << text;
  }

  // Gives the connection one corner between its ends, so the route runs from the first pin to the
  // via point and on to the second. The work is done on a copy, which takes effect with ConnPut.
  int routed(PadOf from, PadOf to, Point via) {
    const int id = board.connect(from, to);
    const auto connection = std::make_unique<DbConn>();
    ConnGet(id, connection.get());
    ConnCrnAdd(connection.get(), 0, 1);
    connection->corner[0].layer = 1;
    connection->corner[1] = {via.x, via.y, 200, 1, 2, 0, 0, 0};
    ConnPut(id, connection.get());
    return id;
  }
};

}  // namespace

TEST_F(Query, ANetListsItsPinsInOrder) {
  const int u1 = part("U1", 10), r10 = part("R10", 1, {500, 3000}), r2 = part("R2", 1, {500, 4000});
  board.connect({u1, 10}, {r10, 1});
  board.connect({u1, 2}, {r2, 1});
  board.connect({u1, 2}, {u1, 10});
  // Three connections have six ends but four different pins. Numbers are ordered by value, so R2
  // comes before R10 and U1.2 before U1.10, which plain text order would reverse.
  EXPECT_TRUE(
      has(reportOn(kKindNet, 1), "4 pins\n\nPins:\n\"R2.1\"\n\"R10.1\"\n\"U1.2\"\n\"U1.10\"\n"));
}

TEST_F(Query, TheReportFollowsWhatAnEditHasMoved) {
  const int u1 = part("U1", 1);
  const auto moveTo = [](int id, int x) {
    DbComp moved = *CompGetPtr(id);
    moved.x = x;
    CompPut(id, &moved);
    // The report is brought up to date by this idle command. Once the text is kept, it stays at
    // 6000 / 60 = 100 though the part moves on.
    platform::sendMessage(ApplicWindow, platform::WM_COMMAND, IDM_IDLE);
  };
  EXPECT_TRUE(has(reportOn(kKindComponent, u1), "[16.67,"));
  moveTo(u1, 6000);
  EXPECT_TRUE(has(queryText(), "[100,"));
  QueryCommand(queryWindow(), cmd::kQueryKeep);
  moveTo(u1, 12000);
  EXPECT_TRUE(has(queryText(), "[100,"));
}

TEST_F(Query, FreeEndsAreListedOnce) {
  const int u1 = part("U1", 4);
  for (const int pad : {1, 3}) {
    DbConn& connection = *ConnGetPtr(board.connect({u1, pad}, {u1, pad + 1}));
    // Both connections lose their far end, so the list has pins 1 and 3 and a single Node for the
    // two free ends.
    connection.toComp = connection.toPin = 0;
  }
  EXPECT_TRUE(has(reportOn(kKindNet, 1), "3 pins\n\nPins:\n\"Node\"\n\"U1.1\"\n\"U1.3\"\n"));
}

TEST_F(Query, DoubledCopperCountsOnce) {
  const int a = part("A", 1, {0, 0}), b = part("B", 1, {6000, 0}), c = part("C", 1, {3000, 1200});
  // Both routes share the 3000 units from A to the corner. Counted once, the copper is 3000 + 3000
  // + 1200 = 7200 units, or 120 mils; counted twice it would be 170.
  routed({a, 1}, {b, 1}, {3000, 0});
  routed({a, 1}, {c, 1}, {3000, 0});
  EXPECT_TRUE(has(reportOn(kKindNet, 1), "Routed length 120"));
}

TEST_F(Query, EveryKindHasItsReport) {
  const int u1 = part("U1", 2), u2 = part("U2", 2, {4000, 1000});
  const int connection = board.connect({u1, 1}, {u2, 2}, "GND"),
            footprint = CompGetPtr(u1)->footprint;
  DbError marker{};
  marker.type = 2, marker.actual = -60, marker.required = 600;
  marker.kind1 = kKindComponent, marker.object1 = CompGetPtr(u1)->uid, marker.detail1 = 1;
  marker.kind2 = kKindConnection, marker.object2 = 99;
  DbErrorPut(DbErrorCreate(), &marker);
  // The marker's -60 and 600 units read as an overlap of 1 and a spacing of 10. Its second object,
  // 99, does not exist and must still give a sentence. The text "100%s" has to appear as it stands
  // and not be taken for a format.
  const struct {
    int kind, id, pin;
    const char* says;
  } cases[] = {
      {kKindLayer, 2, 0, "Key: 2\n"},
      {kKindPadstack, 1, 0, "Via not net restricted"},
      {kKindPadstack, 1, 1, "X offset 0"},
      {kKindFootprint, footprint, 0, "\"U1.2\" [5,0] Padstack"},
      {kKindFootprint, footprint, 2, "Used by component \"U1.2\""},
      {kKindPackage, package("BIG", 120), 0, "120 pins\n120 gates\n"},
      {kKindComponent, u1, 0, "\"U1.1\"   Net \"GND\"\n\"U1.2\"   not connected"},
      {kKindComponent, u2, 2, "\"U2.2\" to \"U1.1\"   Net \"GND\""},
      {kKindConnection, connection, 1, "Routed 0"},
      {kKindObstacle, 1, 0, "Belongs to the board"},
      {kKindText, board.text("100%s", {0, 0}, -u1), 0, "It reads \"100%s\""},
      {kKindError, 1, 0,
       "Object overlap: 1., spacing: 10.\n\nObject 1:\n   \"U1.1\"   Net \"GND\"\n\nObject 2:\nA "
       "connection that is gone"},
  };
  for (const auto& one : cases) EXPECT_TRUE(has(reportOn(one.kind, one.id, one.pin), one.says));
}

TEST_F(Query, AMarkedPinTellsWhatItsPadstackLacks) {
  LevGetPtr(LevCreate())->flags = kLayerDrill;
  DbError marker{};
  marker.kind1 = kKindComponent, marker.object1 = CompGetPtr(part("U1", 1))->uid,
  marker.detail1 = 1;
  const auto told = [&](MarkerType type) {
    marker.type = type;
    const int id = DbErrorCreate();
    DbErrorPut(id, &marker);
    return reportOn(kKindError, id);
  };
  EXPECT_TRUE(has(told(kErrLayerChange), "No plated hole in padstack \""));
  EXPECT_TRUE(has(told(kErrCopperUnconnected), "The hole takes the whole pad of padstack \""));
  EXPECT_FALSE(has(told(kErrPadExit), "padstack"));
}

TEST_F(Query, NamesLeadOnAndAKeptTextStays) {
  const int connection = board.connect({part("U1", 1), 1}, {part("U2", 1, {3000, 0}), 1}, "GND");
  reportOn(kKindConnection, connection);
  // One and a half line heights down is the middle of the second line, and the width measured puts
  // the click within the net's name.
  script::click(queryWindow(), {platform::textWidth("Net \"GN"), platform::textHeight() * 3 / 2});
  script::settle();
  EXPECT_EQ(platform::windowTitle(queryWindow()), "Net \"GND\"");
  QueryCommand(queryWindow(), cmd::kQueryKeep);
  SendProbe(kKindComponent, 1, 0, 0);
  EXPECT_EQ(platform::windowTitle(queryWindow()), "Net \"GND\"");
  EXPECT_EQ(Ui->probed.kind, kKindComponent);
}

TEST_F(Query, ReturnOpensThePropertiesAlsoWhileSomethingIsHeld) {
  const int u1 = part("U1", 2, {5000, 2500});
  reportOn(kKindComponent, u1);
  command(kComponentTool), script::click(window, pixelOf(5000, 2500)), script::settle();
  EXPECT_GT(AltGetDepth(), 0);
  script::dialog("set 57408 U7, click 31340");
  script::pressKey(queryWindow(), platform::VK_RETURN), script::settle();
  EXPECT_STREQ(NameStr(CompGetPtr(u1)->name), "U7") << Ui->block->status;
}

TEST_F(Query, ALongReportEndsAtALineAndSurvivesAListing) {
  const int footprint = CompGetPtr(part("U1", 400))->footprint;
  const std::string text = reportOn(kKindFootprint, footprint);
  EXPECT_LE(text.size(), 7999u);
  EXPECT_GT(text.size(), 7900u);
  script::files({"a.lis"});
  QueryCommand(queryWindow(), cmd::kSaveListing);
  // Another report replaces the text, so what is compared at the end must have come from the file.
  reportOn(kKindLayer, 1);
  script::files({"a.lis"});
  QueryCommand(queryWindow(), cmd::kOpenListing);
  EXPECT_EQ(queryText(), text);
}

TEST_F(Query, ALongReportIsPrintedOnSeveralPages) {
  reportOn(kKindFootprint, CompGetPtr(part("U1", 80))->footprint);
  script::files({"query.pdf"});
  QueryCommand(queryWindow(), cmd::kPrintKey);
  std::string document;
  ASSERT_TRUE(platform::readFile("query.pdf", document));
  EXPECT_NE(document.find("/Count 2"), document.npos);
}

TEST_F(Query, FindTakesARunningModeToPinsPlacesAndPatterns) {
  part("U1", 3, {1000, 1000}), part("R7", 0, {4000, 2000});
  open();
  // It is static so that the lambda below can write to it without a capture.
  static Point picked;
  Mode.choice = [](int command) {
    if (command == IDM_SELECT) picked = {Ui->snappedX, Ui->snappedY};
    return int{command == IDM_SELECT};
  };
  // Pins lie 300 units apart, so U1.3 is at 1000 + 2 * 300 = 1600. A pin that does not exist leads
  // to the component's own place. The backslash keeps the comma from ending the step, and 1.5 and
  // 2 mils are 90 and 120 units.
  const std::pair<std::string, Point> cases[] = {{"U1.3", {1600, 1000}},
                                                 {"U1.99", {1000, 1000}},
                                                 {"u1.3", {1600, 1000}},
                                                 {"1.5\\,2", {90, 120}},
                                                 {"R*", {4000, 2000}}};
  for (const auto& [text, place] : cases) {
    edit("set 57706 " + text + ", click 31340", cmd::kFind);
    EXPECT_EQ(picked, place) << text;
  }
  EXPECT_EQ(script::boxes().size(), 1u);
  EXPECT_EQ(lastBox(), "Found a wild card match");
  Mode = {};
}

TEST_F(Query, ALayerIsChosenByANameInSmallLetters) {
  DbLev layer = *LevGetPtr(2);
  layer.name = NameCreate("Inner1");
  LevPut(2, &layer);
  open();
  edit("set 51859 Inner1, click 31340", cmd::kChooseLayer);
  EXPECT_EQ(Ui->layer, 2);
}

TEST_F(Query, StatisticsCountPinsAndSharedVias) {
  openSheet(kStatisticsWindow);
  EXPECT_EQ(cell(15, 2), "**");
  board.padstack(1, kShapeRound, 50, 50);
  const int u1 = part("U1", 42);
  for (const char* name : {"A", "B", "C"})
    routed({u1, 1}, {part(name, 1, {1000 * (name[0] - 'A'), 4000}), 1}, {1000, 3000});
  choose(cmd::kRecalculate);
  EXPECT_EQ(cell(1, 2), "3.0");
  EXPECT_EQ(cell(21, 2), "1");
  EXPECT_EQ(cell(15, 2), "100.00%");
  EXPECT_EQ(Ui->selectedCount, 36);
}

TEST_F(Query, StatisticsNameTheUnitThatTheyAreIn) {
  constexpr int kMils = 1, kMillimetres = 4;
  openSheet(kStatisticsWindow);
  // The board is flagged metric but displays mils, and the labels must follow the display unit:
  // inches here, centimetres after the change.
  changeHeader([](dbView& header) { header.flags |= kBoardMetric, header.displayUnit = kMils; });
  EXPECT_EQ(cell(2, 0), "Square inches for each IC");
  changeHeader([](dbView& header) { header.displayUnit = kMillimetres; });
  EXPECT_EQ(cell(34, 0), "Routed length, in centimetres");
}
