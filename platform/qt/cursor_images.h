// The suite's own cursors, drawn in letters: '#' is black and gets a white edge by itself, so that
// they show on every board; '+' is where they point.
#pragma once

#include <QBitmap>
#include <QCursor>
#include <QImage>
#include <QPixmap>

#include "platform/windows.h"

namespace platform {

// Pairs a cursor with its drawing, which drawn() turns into a cursor of the toolkit.
struct CursorImage {
  Cursor cursor;
  // Drawings with fewer rows leave the rest null, and drawn() stops at the first null. Drag uses
  // all 19, so a taller drawing needs a larger array here.
  const char* rows[19];
};

// Each drawing has exactly one '+'. With the margin on both sides, a row may have up to 30 letters
// and still fit the image of 32 pixels; going beyond that would write outside it.
inline constexpr CursorImage kCursorImages[] = {
    {Cursor::Idle,
     {"       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "               ",  //
      "               ",  //
      "#####  +  #####",  //
      "               ",  //
      "               ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       "}},
    {Cursor::Command,
     {"       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "    #######    ",  //
      "    #     #    ",  //
      "    #     #    ",  //
      "#####  +  #####",  //
      "    #     #    ",  //
      "    #     #    ",  //
      "    #######    ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       ",  //
      "       #       "}},
    {Cursor::Drag,
     {"         #         ",  //
      "        ###        ",  //
      "       #####       ",  //
      "         #         ",  //
      "         #         ",  //
      "         #         ",  //
      "         #         ",  //
      "  #             #  ",  //
      " ##             ## ",  //
      "#######  +  #######",  //
      " ##             ## ",  //
      "  #             #  ",  //
      "         #         ",  //
      "         #         ",  //
      "         #         ",  //
      "         #         ",  //
      "       #####       ",  //
      "        ###        ",  //
      "         #         "}},
    {Cursor::Help,
     {"+                 ",  //
      "##        #####   ",  //
      "###      ##   ##  ",  //
      "####     ##   ##  ",  //
      "#####         ##  ",  //
      "######       ##   ",  //
      "#######     ##    ",  //
      "########    ##    ",  //
      "#########         ",  //
      "######      ##    ",  //
      "## ##       ##    ",  //
      "#   ##            ",  //
      "    ##            ",  //
      "     ##           ",  //
      "     ##           "}},
    {Cursor::No,
     {"     #######     ",  //
      "   ####   ####   ",  //
      "  ##         ##  ",  //
      " ####         ## ",  //
      " # ###         # ",  //
      "##  ###        ##",  //
      "#    ###        #",  //
      "#     ###       #",  //
      "#      #+#      #",  //
      "#       ###     #",  //
      "#        ###    #",  //
      "##        ###  ##",  //
      " #         ### # ",  //
      " ##         #### ",  //
      "  ##         ##  ",  //
      "   ####   ####   ",  //
      "     #######     "}},
    {Cursor::Zoom,
     {"    #####         ",  //
      "  ##     ##       ",  //
      " #         #      ",  //
      " #    #    #      ",  //
      "#     #     #     ",  //
      "#     #     #     ",  //
      "#  ###+###  #     ",  //
      "#     #     #     ",  //
      "#     #     #     ",  //
      " #    #    #      ",  //
      " #         #      ",  //
      "  ##     ####     ",  //
      "    #####  ###    ",  //
      "            ###   ",  //
      "             ###  ",  //
      "              ### ",  //
      "               ## "}},
    {Cursor::Query,
     {"+                 ",  //
      "##                ",  //
      "###               ",  //
      "####     #########",  //
      "#####    #       #",  //
      "######   # ##### #",  //
      "#######  #       #",  //
      "######## # ####  #",  //
      "#########        #",  //
      "######   # ##### #",  //
      "## ##    #       #",  //
      "#   ##   #########",  //
      "    ##            ",  //
      "     ##           ",  //
      "     ##           "}},
};

// Makes one pass over the letters, setting each black pixel and its white edge together. The
// result does not depend on the order, because black replaces white but white never replaces
// black.
inline QCursor drawn(const CursorImage& art) {
  constexpr int kSize = 32, kMargin = 1;  // room for the white edge
  QImage image(kSize, kSize, QImage::Format_ARGB32);
  // A new image holds undefined pixels, and edge() relies on untouched ones being transparent.
  image.fill(Qt::transparent);
  QPoint hot;
  auto edge = [&](int x, int y) {
    // Of two '#' side by side, the first paints the second's pixel white, then the second turns it
    // black. The second's own edge finds the first already opaque and leaves it alone.
    if (qAlpha(image.pixel(x, y)) == 0) image.setPixel(x, y, qRgb(255, 255, 255));
  };
  for (int row = 0; row < int(std::size(art.rows)) && art.rows[row]; ++row)
    for (int column = 0; art.rows[row][column]; ++column) {
      const char c = art.rows[row][column];
      // A space stays transparent unless a neighbour's edge reaches it.
      if (c == ' ') continue;
      // A letter in the first row and column lands on 1, 1, so its edge at 0 is still inside the
      // image.
      const int x = column + kMargin, y = row + kMargin;
      // The point is moved by the margin as well: the '+' of Idle in row 7, column 7 gives 8, 8.
      // It is then drawn black like a '#', so it shows as a dot.
      if (c == '+') hot = {x, y};
      image.setPixel(x, y, qRgb(0, 0, 0));
      // Only the four direct neighbours get the edge, so the outer corners of a shape stay open.
      for (const QPoint d : {QPoint(1, 0), {-1, 0}, {0, 1}, {0, -1}}) edge(x + d.x(), y + d.y());
    }
  // The point must be passed on, as the toolkit would otherwise take the middle of the whole
  // image, which lies away from these drawings' own '+'.
  return QCursor(QPixmap::fromImage(image), hot.x(), hot.y());
}

}  // namespace platform
