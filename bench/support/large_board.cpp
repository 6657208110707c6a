#include "bench/support/large_board.h"

#include <string>

#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/scratch.h"

namespace {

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
  rule.rule = kRuleText;
  rule.kind = kTextAnyType;
  rule.layer = kEveryLayer;
  rule.value = 0xFFFFFF;
  DbColorPut(DbColorCreate(), &rule);
}

}  // namespace

void makeLargeBoard() {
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
