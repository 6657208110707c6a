// What is drawn twice is gone, and lines that would hide each other lie side by side.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>

#include "platform/files.h"
#include "support/board.h"
#include "support/picture.h"

namespace {

struct Marks : testing::Test {
  Board board;
  BoardPicture picture{300, 300};

  std::vector<uint32_t> pixels() {
    std::vector<uint32_t> all;
    for (int y = 0; y < 300; ++y)
      for (int x = 0; x < 300; ++x) all.push_back(picture.surface().pixelAt(x, y));
    return all;
  }
};

TEST_F(Marks, DrawnTwiceAreGone) {
  // The text drawing below takes its strokes from this font, so it is loaded first.
  FontInit((platform::installationFolder() + "/Vantry.fnt").c_str());
  board.padstack(1, kShapeOblong, 3000, 1000);
  const int part = board.component("U1", {0, 0}).pad({0, 0}).pad({5000, 5000});
  const int track = board.track({{-9000, 100}, {3000, 3000}, {9000, 0}}, 1, 900);
  // The middle corner gets a via, so the connection is tried with its pad as well as its lines.
  ConnGetPtr(track)->corner[1].via = 1;
  const int area = board.obstacle({{0, 0}, {9000, 0}, {3000, 9000}}, 0, kObsCopperArea);
  const int outline = board.obstacle({{0, 0}, {9000, 0}, {3000, 9000}}, 0, kObsBoardOutline);
  DbText text;
  TextGet(board.text("Ag8", {-5000, -5000}), &text);
  // Only the local copy grows, and it is this copy that is drawn; the text on the board keeps its
  // height.
  text.height = 4000;
  DbError marker{};
  changeHeader([&](dbView& header) { header.visibleGridX = header.visibleGridY = 2000; });
  ZoomTo(0, 0, 30000, 30000);
  // The drag box spans from the press point to the release point, so these have to differ for it
  // to be seen.
  picture.window().pressX = -4000;
  picture.window().releaseX = picture.window().releaseY = 7000;

  // Each entry draws one thing the same way at every call, and its name tells which one failed.
  // Nothing may change between two calls, or the second would not cover the first.
  const std::map<std::string, std::function<void()>> drawings = {
      {"connection", [&] { DrawOneConn(ConnGetPtr(track)); }},
      {"pads", [&] { DrawCompPads(part, CompGetPtr(part), kDrawGhost, 1); }},
      {"area", [&] { DrawObsOutline(ObsGetPtr(area), kDrawGhost); }},
      {"outline", [&] { DrawObsOutline(ObsGetPtr(outline), kDrawGhost); }},
      {"text", [&] { DrawTextStrokes(&text, kDrawGhost); }},
      {"marker", [&] { DrawError(&marker, kDrawGhost); }},
      {"drag box", [] { DragBoxToggle(); }},
      {"origin", [] { DrawTargetMark(100, 100, kDrawNormal, kMarkOrigin); }},
      {"centre", [] { DrawTargetMark(100, 100, kDrawErase, kMarkCentre); }},
      {"insertion", [] { DrawTargetMark(100, 100, kDrawHighlight, kMarkInsertion); }},
      {"grid", [] { DrawGridDots(); }},
      {"rectangle", [] { DrawRectLayer(-3000, -3000, 1000, 2000, 1); }},
      {"point", [] { DrawPixelLayer(3000, 2000, 1); }}};
  // Middle grey is the hard one: inverting 0x7F7F7F gives 0x808080, a difference that no eye would
  // catch.
  for (const uint32_t background : {0x000000u, 0x7F7F7Fu, 0xFFFFFFu}) {
    board.color(0, 0, background);
    picture.paint();
    const auto before = pixels();
    for (const auto& [name, draw] : drawings) {
      // The first call has to change some pixel and the second has to bring back every one, so
      // each entry finds the bare picture again.
      draw();
      EXPECT_TRUE(pixels() != before) << name << " cannot be seen";
      draw();
      EXPECT_TRUE(pixels() == before) << name << " leaves a trace";
    }
  }
}

TEST_F(Marks, PaintingTwiceGivesTheSamePicture) {
  for (int i = 0; i < 20; ++i)
    board.track({{i * 500, -9000}, {-i * 300, 9000}}, 1 + i % 4, i * 100);
  ZoomTo(0, 0, 30000, 30000);
  for (const bool translucent : {false, true}) {
    // Where colours mix, a painting that did not begin with a clean background would mix with the
    // one before it.
    drawSettings.translucent = translucent;
    picture.paint();
    const auto before = pixels();
    picture.paint();
    EXPECT_TRUE(pixels() == before);
  }
}

TEST_F(Marks, ShortDragLeavesNoBox) {
  ZoomTo(0, 0, 30000, 30000);
  picture.paint();
  const auto before = pixels();
  WinRecord& window = picture.window();
  // Half a routing grid is too short a drag for a box, but the toggle counts it as shown all the
  // same.
  window.releaseX = boardHeader().routingGrid / 2;
  DragBoxToggle();
  EXPECT_TRUE(window.dragBoxShown);
  window.releaseX = 9000;  // the mouse moved on before the box was taken away
  // Has to undo what the first call did and not draw a box to the new release point; the call
  // after it then starts a box at 9000.
  DragBoxToggle();
  EXPECT_TRUE(pixels() == before);
  DragBoxToggle();
  EXPECT_FALSE(pixels() == before);
  // The box is drawn by toggling, so a pixel set beneath it would spoil its removal. Drawing
  // therefore takes it away beforehand and clears the flag.
  DrawPixel(0, 0, kPaletteRed, kDrawNormal);
  EXPECT_FALSE(window.dragBoxShown) << "whoever draws takes the box away first";
}

TEST_F(Marks, PairLinesOnOneAnotherAreSpreadOut) {
  picture.window().kind = kPlaceWindow;
  board.color(1, 0, 0xFFFFFF);
  ZoomTo(0, 0, 30000, 30000);
  picture.paint();
  PairList pairs{};
  pairs.count = 3;
  // Three pairs with the same ends, which would show as a single line.
  for (int i = 0; i < 3; ++i) {
    pairs.pair[i].fromX = -8000;
    pairs.pair[i].toX = 8000;
  }
  DrawPairLines(&pairs, kDrawNormal);
  const int row = ViewPixelY(0);
  for (int y = row - 6; y <= row + 6; ++y) {
    // The first line stays in place and the others move four pixels up and down. Column 150 is the
    // middle of the lines, and the rows between them must stay black.
    const bool isLine = y == row || y == row - 4 || y == row + 4;
    EXPECT_EQ(picture.surface().pixelAt(150, y) != 0, isLine) << y - row;
  }
  // Lines above the window stay outside of it.
  picture.paint();
  // The view ends 15000 above its centre, so these lie 3000 units or about 30 pixels higher, and
  // spreading them must not bring one into the picture.
  for (int i = 0; i < 3; ++i) pairs.pair[i].fromY = pairs.pair[i].toY = 18000;
  const auto before = pixels();
  DrawPairLines(&pairs, kDrawNormal);
  EXPECT_TRUE(pixels() == before);
}

}  // namespace
