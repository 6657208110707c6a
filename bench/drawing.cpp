// Draws boards. With file names it measures each of them and draws it into a picture:
//
//   bench_drawing board.ZIB picture.png [x y width height]   in base units, else the whole board
//
// Without, it measures a board of 16,000 connections that it makes itself.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>

#include "tests/support/picture.h"
#include "zibdb/core/open_database.h"
#include "zibdb/core/scratch.h"

namespace {

void timed(const char* what, const std::function<void()>& act) {
  constexpr int kTimes = 5;
  double best = 1e9;
  for (int i = 0; i < kTimes; ++i) {
    const auto start = std::chrono::steady_clock::now();
    act();
    best = std::min(
        best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  std::printf("  %-34s %8.1f ms\n", what, best * 1e3);
}

int drawFile(int count, char** argument) {
  if (!DbLoadExtended(argument[1], 0)) {
    std::printf("%s cannot be read\n", argument[1]);
    return 1;
  }
  const dbView& header = activeDb->header;
  std::printf("%s: %d components, %d connections, [%d,%d] to [%d,%d]\n", argument[1],
              header.componentCount, header.connectionCount, header.xMin, header.yMin, header.xMax,
              header.yMax);
  BoardPicture picture(1200, 900);
  if (count >= 7) {
    ZoomTo(std::atoi(argument[3]), std::atoi(argument[4]), std::atoi(argument[5]),
           std::atoi(argument[6]));
  }
  timed("paint", [&] { picture.paint(); });
  return picture.surface().save(argument[2]) ? 0 : 1;
}

// ---------------------------------------------------------------- a large board

constexpr int kRows = 40, kColumns = 100, kPads = 14;
constexpr int kConnections = 4 * kRows * kColumns;
constexpr int kStep = 30000, kPitch = 3000;

void makePadstack() {
  constexpr int kHalfPad = 1200;
  DbThru padstack;
  ThruGet(1, &padstack);
  for (const int layer : {1, 2}) {
    padstack.level[layer] = {.left = kHalfPad,
                             .bottom = kHalfPad,
                             .right = kHalfPad,
                             .top = kHalfPad,
                             .extraSize = 0,
                             .shape = kShapeRound,
                             .flags = 0,
                             .angle = 0};
  }
  ThruPut(1, &padstack);
}

void makeFootprint() {
  ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), SymCreate());
  footprint->name = NameCreate("DIP14");
  footprint->padCount = kPads;
  for (int i = 1; i <= kPads; ++i) {
    DbSymPad& pad = footprint->pad[i];
    pad.x = (i <= kPads / 2 ? i : kPads + 1 - i) * kPitch;
    pad.y = i <= kPads / 2 ? 0 : 6 * kPitch;
    pad.padstack = 1;
  }
  SymPut(1, footprint.get());
}

void makeComponents() {
  for (int i = 0; i < kRows * kColumns; ++i) {
    DbComp component;
    DbDefault(kKindComponent, &component, CompCreate());
    component.name = NameCreate(("U" + std::to_string(i + 1)).c_str());
    component.x = i % kColumns * kStep;
    component.y = i / kColumns * kStep;
    component.footprint = 1;
    CompPut(i + 1, &component);
  }
  CompCreateOutlines();
  CompCreateNames();
}

/// From a component to its neighbour in steps, with a via in the middle.
void makeConnection(int i) {
  constexpr int kSteps = 6, kTrack = 480;
  const int from = i / 4, pin = 1 + i % 4;
  const int to = (from + 1) % (kRows * kColumns);
  ScratchConn connection;
  DbDefault(kKindConnection, connection.get(), 0);
  DbSymPad start, end;
  SymGetPadIdx(from + 1, pin, &start);
  SymGetPadIdx(to + 1, kPads + 1 - pin, &end);
  connection->net = int16_t(1 + i % 1000);
  connection->fromComp = int16_t(from + 1);
  connection->toComp = int16_t(to + 1);
  connection->fromPin = int16_t(pin);
  connection->toPin = int16_t(kPads + 1 - pin);
  connection->cornerCount = 2 * kSteps;
  for (int k = 0; k < 2 * kSteps; ++k) {
    DbCrn& corner = connection->corner[k];
    corner.x = start.x + (end.x - start.x) / (kSteps - 1) * (k / 2);
    corner.y = start.y + (end.y - start.y) / kSteps * ((k + 1) / 2);
    corner.width = kTrack;
    corner.layer = uint8_t(k < kSteps ? 1 : 2);
    corner.via = k == kSteps;
  }
  ConnPut(ConnCreate(), connection.get());
}

void showTexts() {
  DbColor rule{};
  rule.rule = 6;
  rule.kind = kTextAnyType;
  rule.layer = 0xFF;
  rule.value = 0xFFFFFF;
  DbColorPut(DbColorCreate(), &rule);
}

void makeBoard() {
  CreateDatabase("bench");
  DbInit();
  DbColorDefaults();
  showTexts();
  makePadstack();
  makeFootprint();
  makeComponents();
  for (int i = 1; i <= 1000; ++i) {
    DbNet net;
    DbDefault(kKindNet, &net, NetCreate());
    net.name = NameCreate(("N" + std::to_string(i)).c_str());
    NetPut(i, &net);
  }
  for (int i = 0; i < kConnections; ++i) makeConnection(i);
  ConnNetRelink();
  DbCalcMinMax();
}

void measureViews(BoardPicture& picture) {
  const dbView& header = activeDb->header;
  ZoomTo(0, 0, 0, 0);
  timed("the whole board", [&] { picture.paint(); });
  const int x = header.viewCentreX, y = header.viewCentreY;
  const int width = header.viewWidth, height = header.viewHeight;
  ZoomTo(x, y, width / 4, height / 4);
  timed("a sixteenth of it", [&] { picture.paint(); });
  ZoomTo(x, y, width / 40, height / 40);
  timed("a few components", [&] { picture.paint(); });
  ZoomTo(0, 0, 0, 0);
  picture.surface().clip({0, 0, 40, picture.surface().height()});
  timed("the strip that scrolling uncovers", [&] { picture.paint(); });
  picture.surface().unclip();
}

int measure() {
  makeBoard();
  BoardPicture picture(1600, 1000);
  const dbView& header = activeDb->header;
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
  char font[kPathSize];
  if (SwFindFile("Vantry.fnt", font)) FontInit(font);
  return count >= 3 ? drawFile(count, argument) : measure();
}
