/*
 * Checks the symbols that mark holes on a drill drawing, first as bare strokes and then as pixels.
 * symbolOf turns a symbol into a list of numbers, so that symbols can be compared and collected in
 * a set. The second test draws a board in a design view and looks at single points around two
 * holes.
 */
#include <gtest/gtest.h>

#include <set>

#include "editor/output/output.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"
#include "zibdb/scratch.h"

namespace {

std::vector<int> symbolOf(int halfHole, int nonPlated = 0) {
  DbText text;
  const ScratchStrokes strokes;
  GeoDrdSymbol(halfHole, nonPlated, &text, strokes.get());
  std::vector<int> numbers;
  for (const TextStroke& line : std::span(strokes->stroke, strokes->count))
    numbers.insert(numbers.end(), {line.x1, line.y1, line.x2, line.y2});
  return numbers;
}

using DrillDrawing = DesignView;

}  // namespace

TEST(DrillSymbols, NoTwoHolesLookAlikeAndTheTableDecides) {
  constexpr int kSizes = 46;
  Board board("board", kSizes);
  loadStrokeFont();
  for (int id = 1; id <= kSizes; ++id)
    board.padstack(id, kShapeRound, 100 * id, 100 * id, LevFind("DRLDWG"));
  const auto first = symbolOf(100);
  dbView listing = header();
  listing.drillSymbolCount = 1;
  listing.drillSymbol[1].halfHole = 700;
  listing.drillSymbol[1].symbol = 128;
  DbPut(&listing);

  EXPECT_EQ(symbolOf(700), first);
  std::set<std::vector<int>> looks;
  for (int id = 1; id <= kSizes; ++id) {
    for (const int nonPlated : {0, 1}) looks.insert(symbolOf(100 * id, nonPlated));
    for (const int coordinate : symbolOf(100 * id))
      ASSERT_LE(std::abs(coordinate), listing.drillSymbolSize * 6 / 10) << "around the hole " << id;
  }
  EXPECT_EQ(looks.size(), 2u * kSizes);
}

TEST_F(DrillDrawing, ShowsASymbolForEachHole) {
  constexpr platform::Colour kCyan = platform::rgb(0, 255, 255);
  const int drills = LevFind("DRLDWG");
  board.padstack(1, kShapeRound, 600, 600);
  const int holes = LevFind("DRILL"), onlyDrilled = ThruCreate();
  LevGetPtr(holes)->flags = kLayerDrill;
  DbThru hole{};
  hole.level[holes] = ThruGetPtr(1)->level[holes];
  // This padstack has a hole but nothing on the drawing layer.
  ThruPut(onlyDrilled, &hole);
  board.component("H1", {5000, 2500}).pad({0, 0});
  board.component("H2", {9000, 2500}).pad({0, 0}, onlyDrilled);
  dbView sized = header();
  sized.drillSymbolSize = 2000;
  sized.drillSymbolLineWidth = 60;
  DbPut(&sized);
  prefs.hollowPads = 0;
  board.color(kRuleLayer, 1, 0xFF);
  board.color(kRuleLayer, drills, kCyan);
  open();
  command(cmd::kRedrawClear);
  command(cmd::kFirstLayer + drills);
  EXPECT_EQ(at(5000, 3400), kCyan) << "an arm of the cross";
  // The spot is about 424 from the centre, within the pad's 600, so a filled pad would cover it.
  EXPECT_EQ(at(5300, 2800), 0u) << "no disc";
  EXPECT_EQ(at(9000, 3400), kCyan) << "a hole has one without a shape on the drawing, as on film";
}
