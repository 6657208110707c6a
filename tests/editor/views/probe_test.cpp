/*
 * Tests how the editor finds objects named in a text, highlights them, steps between neighbours
 * and takes them into an edit. The fixture saves a small board and starts the editor on it; the
 * tests then call the editor's functions and commands directly. Ui->probed is the state they
 * share: a kind, an id and a pin, filled by a search and read by the commands that follow.
 * Highlights are judged by comparing pictures of the window.
 */
#include <gtest/gtest.h>

#include "editor/sheets/sheets.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "support/editor_run.h"
#include "support/windows.h"

using namespace platform;

namespace {

constexpr int kParts = 5, kPads = 3;

/// The editor on five components with three pads each.
class Probe : public testing::Test {
 protected:
  void SetUp() override {
    {
      // The inner block ends the life of the Board before startEditor opens the file that it
      // saved.
      Board board;
      const int footprint = board.footprint("DIP", {{500, 0}, {1000, 0}, {1500, 0}});
      for (int i = 1; i <= kParts; ++i)
        board.component(("U" + std::to_string(i)).c_str(), {i * 3000, 2000}, footprint);
      board.padstack(1, kShapeSquare, 300, 300);
      DbColorDefaults();
      board.color(7, 0xFF, 0xFFFFFF);  // of what is highlighted
      board.obstacle({{0, 0}, {20000, 0}, {20000, 10000}, {0, 10000}, {0, 0}}, 0, 4);
      ASSERT_EQ(DbSave("board.zib", 0), 1);
    }
    startEditor("board.zib");
    script::settle();
    ASSERT_NE(Ui, nullptr);
  }

  static std::vector<Colour> picture() { return pictureOf(Ui->block->window); }
  static std::string status() { return Ui->block->status; }
};

// A part of 0 stands for the component as a whole; pads count from 1, so kPads is the last one.
void expectProbed(int kind, int id, int part) {
  EXPECT_EQ(Ui->probed.kind, kind);
  EXPECT_EQ(Ui->probed.id, id);
  EXPECT_EQ(Ui->probed.pin, part);
}

}  // namespace

// The column picks the word in a longer text. In "Parts U1 and U2 are near" column 14 is the 2 of
// U2, so component 2 is expected although U1 comes first.
TEST_F(Probe, FindsWhatATextNames) {
  DbSym footprint;
  SymGet(CompGetPtr(5)->footprint, &footprint);
  const std::string pin = std::string("U5.") + NameStr(footprint.pad[3].pinName);
  const struct {
    std::string text;
    int column;
    int kind, id, part;
  } cases[] = {
      {"COMP U5", 0, kKindComponent, 5, 0},
      {"comp u4", 0, kKindComponent, 4, 0},
      {"U3", 0, kKindComponent, 3, 0},
      {pin, 0, kKindComponent, 5, 3},
      {"Parts U1 and U2 are near", 14, kKindComponent, 2, 0},
      {"FP DIP", 0, kKindFootprint, SymFind("DIP"), 0},
      {"LAYER \"" + std::string(NameStr(LevGetPtr(1)->name)) + "\"", 0, kKindLayer, 1, 0},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.text);
    // Emptied for each row, so that what the row before found cannot pass for a result of this
    // one.
    Ui->probed = {};
    EXPECT_EQ(UiProbeString(row.text.c_str(), row.column, 0), 1);
    expectProbed(row.kind, row.id, row.part);
  }
  // Emptied once for the whole group: a text that names nothing has to return 0 and leave the
  // probe untouched, even with 3000 letters, an unclosed quote or bracket, or no letters at all.
  Ui->probed = {};
  for (const std::string& text :
       {std::string("nobody"), std::string("ERROR nobody"), std::string("..."),
        std::string(3000, 'x') + ".1", std::string("\""), std::string("["), std::string()})
    EXPECT_EQ(UiProbeString(text.c_str(), 0, 0), 0) << text;
  expectProbed(0, 0, 0);
}

TEST_F(Probe, PlaceBecomesTheMiddleOfTheView) {
  const int x = 6000, y = 4000;
  const std::string place =
      std::string("LOCATION [") + UiUnitsFromBase(x) + "," + UiUnitsFromBase(y) + "]";
  UiProbeString(place.c_str(), 0, 0);
  EXPECT_EQ(header().viewCentreX, x);
  EXPECT_EQ(header().viewCentreY, y);
  // A refused place returns 0 and must not move the view, so the centre is still the one set
  // above.
  EXPECT_EQ(UiProbeString("[900000,1]", 0, 0), 0) << "beyond the board";
  EXPECT_EQ(header().viewCentreX, x);
}

TEST_F(Probe, FormerHighlightReturnsToNormal) {
  const auto before = picture();
  UHighlightObject(kKindComponent, 5, 0);
  const auto lit = picture();
  EXPECT_NE(lit, before);
  // Changes object and pin at once: the picture has to differ from the one with component 5 lit.
  // Kind 0 then lights nothing, and the first picture must return pixel for pixel.
  UHighlightObject(kKindComponent, 2, 3);
  EXPECT_NE(picture(), lit);
  UHighlightObject(0, 0, 0);
  EXPECT_EQ(picture(), before);
}

TEST_F(Probe, WhatIsFoundByNameLightsUp) {
  const auto before = picture();
  // The answers are laid down before the command, because the dialog opens while the command runs.
  script::dialog("set 57111 U3, click 31340");
  QueryViewProc(cmd::kFind);
  UiDoProbe();
  const auto lit = picture();
  EXPECT_NE(lit, before);
  UiDoProbe();
  EXPECT_EQ(picture(), lit) << "once more changes nothing";
}

// Each step removes something that is still highlighted or probed and then has the editor use it.
// Most of this has no expectation to check: the test passes if the program lives on.
TEST_F(Probe, DeletedObjectsAreForgotten) {
  UHighlightObject(kKindComponent, kParts, kPads);
  CompDelete(kParts);
  UHighlightObject(0, 0, 0);  // drawing it would end the program

  Ui->probed = {.kind = kKindComponent, .id = kParts};
  QueryViewProc(cmd::kAfterPaint);
  UiDoProbe();

  // Here the component stays, but its footprint shrinks to one pad while pad 3 is lit.
  UHighlightObject(kKindComponent, 1, kPads);
  DbComp part;
  CompGet(1, &part);
  DbSym footprint;
  SymGet(part.footprint, &footprint);
  footprint.padCount = 1;
  SymPut(part.footprint, &footprint);
  UHighlightObject(0, 0, 0);
}

TEST_F(Probe, StepsToTheNeighboursAndTellsWhereTheyEnd) {
  const auto next = [] { QueryViewProc(cmd::kProbeNext); };
  const auto previous = [] { QueryViewProc(cmd::kProbePrevious); };
  Ui->probed = {.kind = kKindComponent, .id = kParts - 1};
  next();
  expectProbed(kKindComponent, kParts, 0);
  next();
  expectProbed(kKindComponent, kParts, 0);
  EXPECT_NE(status().find(LangStr(texts::query_commands::kNoNext)), std::string::npos) << status();

  // With a pin set, the steps go from pad to pad and stay within the component: after pad 3 of
  // component 1 comes neither a fourth pad nor component 2.
  Ui->probed = {.kind = kKindComponent, .id = 1, .pin = kPads - 1};
  next();
  expectProbed(kKindComponent, 1, kPads);
  next();
  expectProbed(kKindComponent, 1, kPads);
  previous();
  expectProbed(kKindComponent, 1, kPads - 1);

  Ui->probed = {.kind = kKindComponent, .id = 1};
  previous();
  EXPECT_NE(status().find(LangStr(texts::query_commands::kNoPrevious)), std::string::npos)
      << status();
}

// Loading opens an edit level with a single entry, whose key2 carries the probed pin. With an
// empty probe the command returns 0 and leaves no level open.
TEST_F(Probe, ProbedObjectComesIntoTheEditWithItsPart) {
  Ui->probed = {.kind = kKindComponent, .id = 2, .pin = 3};
  ASSERT_EQ(QueryViewProc(IDM_LOAD_ALT), 1);
  ASSERT_EQ(AltGetMax(), 1);
  AltView entry;
  GetAltView(1, &entry);
  EXPECT_EQ(entry.id, 2);
  EXPECT_EQ(entry.key2, 3);
  EXPECT_TRUE(entry.flags & kAltLoaded);
  QueryViewProc(cmd::kProperties);
  EXPECT_EQ(AltGetDepth(), 0) << "the command ends the edit";

  Ui->probed = {};
  EXPECT_EQ(QueryViewProc(IDM_LOAD_ALT), 0);
  EXPECT_EQ(AltGetDepth(), 0);
}

TEST_F(Probe, FindDialogStaysOpenUntilSomethingIsFound) {
  // One opening of the dialog serves three clicks: before a name is set, with an unknown name and
  // with U3. The first two each leave a message box, hence 2.
  script::dialog("click 31340, set 57111 nobody, click 31340, set 57111 U3, click 31340");
  QueryViewProc(cmd::kFind);
  EXPECT_TRUE(script::faults().empty()) << script::faults().front();
  EXPECT_EQ(script::boxes().size(), 2u);
  expectProbed(kKindComponent, 3, 0);
}
