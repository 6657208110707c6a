// Draws boards. With file names it measures each of them and draws it into a picture:
//
//   bench_drawing board.ZIB picture.png [x y width height]   in base units, else the whole board
//
// Without, it measures a board of 16,000 connections that it makes itself.
#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "bench/support/large_board.h"
#include "bench/support/timing.h"
#include "editor/shell/files/board_environment.h"
#include "tests/support/picture.h"

namespace {

// Takes the least of five runs, since other load on the machine can only lengthen a run, and the
// first may also fill caches.
template <class Act>
void bestOf5(const char* what, Act act) {
  double best = 1e9;
  for (int i = 0; i < 5; ++i) best = std::min(best, millisecondsOf(act));
  std::printf("  %-34s %8.1f ms\n", what, best);
}

// Returns the exit code: 1 if the board cannot be read or the picture cannot be written.
int drawFile(int count, char** argument) {
  if (!DbLoadExtended(argument[1], 0)) {
    std::printf("%s cannot be read\n", argument[1]);
    return 1;
  }
  const dbView& header = boardHeader();
  std::printf("%s: %d components, %d connections, [%d,%d] to [%d,%d]\n", argument[1],
              header.componentCount, header.connectionCount, header.xMin, header.yMin, header.xMax,
              header.yMax);
  BoardPicture picture(1200, 900);
  // The four numbers count only together: the program, two file names and four numbers make seven.
  // With fewer, the view stays as it was loaded.
  if (count >= 7) {
    ZoomTo(std::atoi(argument[3]), std::atoi(argument[4]), std::atoi(argument[5]),
           std::atoi(argument[6]));
  }
  bestOf5("paint", [&] { picture.paint(); });
  return picture.surface().save(argument[2]) ? 0 : 1;
}

// ---------------------------------------------------------------- a large board

void measureViews(BoardPicture& picture) {
  const dbView& header = boardHeader();
  // Four zeros ask for the whole board.
  ZoomTo(0, 0, 0, 0);
  bestOf5("the whole board", [&] { picture.paint(); });
  // Copied, because `header` refers to the live header, whose view changes with each ZoomTo below.
  const int x = header.viewCentreX, y = header.viewCentreY;
  const int width = header.viewWidth, height = header.viewHeight;
  // A quarter of the width and of the height, hence a sixteenth of the area.
  ZoomTo(x, y, width / 4, height / 4);
  bestOf5("a sixteenth of it", [&] { picture.paint(); });
  ZoomTo(x, y, width / 40, height / 40);
  bestOf5("a few components", [&] { picture.paint(); });
  ZoomTo(0, 0, 0, 0);
  picture.surface().clip({0, 0, 40, picture.surface().height()});
  bestOf5("the strip that scrolling uncovers", [&] { picture.paint(); });
  // The same picture is measured a second time, so the clipping must not stay.
  picture.surface().unclip();
}

int measure() {
  makeLargeBoard();
  BoardPicture picture(1600, 1000);
  const dbView& header = boardHeader();
  std::printf("%d components, %d connections, %d obstacles, %d texts\n", header.componentCount,
              header.connectionCount, header.obstacleCount, header.textCount);
  measureViews(picture);
  std::printf("layers shining through each other\n");
  drawSettings.translucent = true;
  measureViews(picture);
  return 0;
}

}  // namespace

int main(int count, char** argument) {
  if (!DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench")) return 1;
  loadStrokeFont();
  // A board without a picture name is not enough for drawFile; the made board is measured then.
  return count >= 3 ? drawFile(count, argument) : measure();
}
