/*
 * Builds a regular board through the library's own calls: one footprint of 14 pads shared by a
 * grid of components, 1,000 nets, and stepped connections with a via, with pours added by a
 * separate call. The steps share nothing but the constants and the active database, in which
 * padstack and footprint have id 1. They run from the bottom up, since a connection takes its ends
 * from components already stored. Nets are relinked and extents computed after the last
 * connection. The pours are cut from those extents, so pourLargeBoard has to come after
 * makeLargeBoard.
 */
#include "bench/support/large_board.h"

#include <string>

#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

namespace {

constexpr int kRows = 40, kColumns = 100, kPads = 14, kConnectionsPerPart = 4;
constexpr int kStep = 30000, kPitch = 3000;

void makePadstack() {
  constexpr int kHalfPad = 1200;
  DbThru padstack;
  // Read, changed and written back, so that what is not set here keeps its value. Padstack 1 has
  // to exist already.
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
    // Two rows of seven, numbered there and back: pad 7 is at x 21000, y 0, pad 8 above it at
    // 21000, 18000, and pad 14 above pad 1 at x 3000.
    pad.x = (i <= kPads / 2 ? i : kPads + 1 - i) * kPitch;
    pad.y = i <= kPads / 2 ? 0 : 6 * kPitch;
    pad.padstack = 1;
  }
  SymPut(1, footprint.get());
}

void makeComponents(int count) {
  for (int i = 0; i < count; ++i) {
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
  const int from = i / kConnectionsPerPart, pin = 1 + i % kConnectionsPerPart;
  // The last component connects to the first. For i = 5, component 2 pin 2 goes to component 3 pin
  // 13, the pad opposite pin 2.
  const int to = (from + 1) % boardHeader().componentCount;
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
    // The halved indices move y and x in turn: corner 1 is one step up, corner 2 one step across.
    // Corner 11 has 5 of 5 steps in x and 6 of 6 in y. Dividing first loses nothing on this grid:
    // 30000 / 5 and 18000 / 6 are whole, so the track ends on the pad.
    corner.x = start.x + (end.x - start.x) / (kSteps - 1) * (k / 2);
    corner.y = start.y + (end.y - start.y) / kSteps * ((k + 1) / 2);
    corner.width = kTrack;
    corner.layer = uint8_t(k < kSteps ? 1 : 2);
    // Corner 6 is the first on layer 2, so the via sits where the layer changes.
    corner.via = k == kSteps;
  }
  ConnPut(ConnCreate(), connection.get());
}

void showTexts() {
  DbColor rule{};
  rule.rule = kRuleText;
  rule.kind = kTextAnyType;
  rule.layer = kEveryLayer;
  rule.value = 0xFFFFFF;
  DbColorPut(DbColorCreate(), &rule);
}

}  // namespace

void makeLargeBoard(int scale) {
  // Scale 2 gives 8,000 components and 32,000 connections; the nets remain 1,000.
  const int parts = scale * kRows * kColumns;
  CreateDatabase("bench");
  DbInit();
  DbColorDefaults();
  showTexts();
  makePadstack();
  makeFootprint();
  makeComponents(parts);
  for (int i = 1; i <= 1000; ++i) {
    DbNet net;
    DbDefault(kKindNet, &net, NetCreate());
    net.name = NameCreate(("N" + std::to_string(i)).c_str());
    NetPut(i, &net);
  }
  for (int i = 0; i < kConnectionsPerPart * parts; ++i) makeConnection(i);
  ConnNetRelink();
  DbCalcMinMax();
}

void pourLargeBoard() {
  constexpr int kStrips = 10, kStroke = 1200, kConnectionsPerStrip = 40;
  const dbView board = boardHeader();
  const int width = (board.xMax - board.xMin) / kStrips;
  for (int i = 0; i < 2 * kStrips; ++i) {
    const ScratchObs pour;
    // Two pours share a strip, one on layer 1 and one on layer 2: i = 3 is strip 1, layer 2.
    // Ending one unit early keeps neighbouring strips from sharing an edge.
    const int id = ObsCreate(), left = board.xMin + i / 2 * width, right = left + width - 1;
    DbDefault(kKindObstacle, pour.get(), id);
    pour->kind = kObsCopperPour;
    pour->fill = kFillSolid;
    pour->layer = uint8_t(1 + i % 2);
    // Strip 1 takes the net of connection 41, so the strips have different nets.
    pour->net = ConnGetPtr(1 + i / 2 * kConnectionsPerStrip)->net;
    pour->width = pour->clearance = kStroke;
    for (const Point p :
         {Point{left, board.yMin}, {right, board.yMin}, {right, board.yMax}, {left, board.yMax}})
      moveTo(pour->corner[pour->cornerCount++] = {}, p);
    ObsPut(id, pour.get());
  }
}
