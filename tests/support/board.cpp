/*
 * Builds small boards out of single records. A Board makes a database of its own, and methods such
 * as component and obstacle fill default records, put them under new ids and return those ids for
 * later calls. The records go into whichever database is active, so with two boards alive the
 * right one has to be activated first.
 */
#include "support/board.h"

#include <cstring>

#include "support/copper.h"
#include "zibdb/scratch.h"

dbView header() { return boardHeader(); }

// Appends a pad to the footprint that the component refers to. Components that were given the same
// footprint id therefore all get the new pad.
PlacedPart& PlacedPart::pad(Point at, int padstack) {
  DbComp component;
  CompGet(id_, &component);
  ScratchSym footprint;
  SymGet(component.footprint, footprint.get());
  // Pads count from 1: a padCount of 0 becomes 1 and pad[1] is filled, which is the number to use
  // in PadOf.
  const int pad = ++footprint->padCount;
  footprint->pad[pad] = {};
  footprint->pad[pad].pinName = kNumberName + pad;
  footprint->pad[pad].x = at.x;
  footprint->pad[pad].y = at.y;
  footprint->pad[pad].padstack = int16_t(padstack);
  SymPut(component.footprint, footprint.get());
  CompPut(id_, &component);
  return *this;
}

Board::Board(const char* name, int viaPadstacks) {
  CreateDatabase(name);
  changeHeader([&](dbView& header) {
    header.viaPadstackCount = header.padstackCount = int16_t(viaPadstacks);
  });
  DbInit();
  id_ = GetActiveDatabase();
}

Board::~Board() {
  // DeleteActiveDatabase takes whatever is active, which may by now be another Board, so this one
  // is made active first.
  activate();
  DeleteActiveDatabase();
}

int Board::footprint(const char* name, std::initializer_list<Point> pads) {
  const int id = SymCreate();
  ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), id);
  footprint->name = NameCreate(name);
  for (const Point at : pads) {
    DbSymPad& pad = footprint->pad[++footprint->padCount];
    pad.x = at.x;
    pad.y = at.y;
    pad.padstack = 1;
  }
  SymPut(id, footprint.get());
  return id;
}

PlacedPart Board::component(const char* name, Point origin, int footprintId) {
  DbComp component;
  // Id 0 means that no footprint was given: an empty one is made under the component's name, ready
  // for PlacedPart::pad.
  const int shape = footprintId ? footprintId : footprint(name);
  const int id = CompCreate();
  DbDefault(kKindComponent, &component, id);
  component.name = NameCreate(name);
  component.x = origin.x;
  component.y = origin.y;
  component.footprint = int16_t(shape);
  CompPut(id, &component);
  return PlacedPart(id);
}

int Board::net(const char* name) {
  if (const int id = NetFind(name)) return id;
  const int id = NetCreate();
  DbNet net;
  DbDefault(kKindNet, &net, id);
  net.name = NameCreate(name);
  NetPut(id, &net);
  return id;
}

int Board::connect(PadOf from, PadOf to, const char* netName) {
  constexpr int kUnrouted = 0;
  // Layer 0 on the first corner leaves the single segment unrouted. The corners carry no position
  // of their own here; the ends are told by pad alone.
  return addRoute(from, to, {{{}, kUnrouted}, {{}, kUnrouted}}, netName);
}

int Board::track(std::initializer_list<Point> corners, int layer, int width) {
  const int id = ConnCreate();
  ScratchConn connection;
  DbDefault(kKindConnection, connection.get(), id);
  connection->net = int16_t(net("TRACKS"));
  for (const Point at : corners) {
    DbCrn& corner = connection->corner[connection->cornerCount++];
    corner = {};
    corner.x = at.x;
    corner.y = at.y;
    corner.width = width;
    corner.layer = uint8_t(layer);
  }
  ConnCalcMinMax(connection.get());
  ConnPut(id, connection.get());
  return id;
}

int Board::obstacle(std::initializer_list<Point> corners, int owner, int kind, int layer) {
  const int id = ObsCreate();
  ScratchObs obstacle;
  DbDefault(kKindObstacle, obstacle.get(), id);
  obstacle->owner = int16_t(owner);
  obstacle->kind = uint8_t(kind);
  obstacle->layer = uint8_t(layer);
  for (const Point at : corners) {
    DbCrn& corner = obstacle->corner[obstacle->cornerCount++];
    corner.x = at.x;
    corner.y = at.y;
  }
  ObsPut(id, obstacle.get());
  return id;
}

int Board::text(const char* words, Point at, int owner) {
  const int id = TextCreate();
  DbText text;
  DbDefault(kKindText, &text, id);
  std::strcpy(text.text, words);
  text.x = at.x;
  text.y = at.y;
  text.owner = int16_t(owner);
  TextPut(id, &text);
  return id;
}

// Changes only the chosen levels; the others keep what ThruGet read, whereas definePadstack clears
// them. Sizes count from the centre, so 300 and 200 give a shape 600 wide and 400 high.
void Board::padstack(int id, PadShape shape, int halfWidth, int halfHeight, int layer) {
  DbThru record;
  ThruGet(id, &record);
  for (int i = 1; i <= kMaxLayers; ++i) {
    if (layer != 0 && layer != i) continue;
    DbThruLev& level = record.level[i];
    level.left = level.right = halfWidth;
    level.bottom = level.top = halfHeight;
    level.shape = shape;
  }
  ThruPut(id, &record);
}

void Board::color(int rule, int layer, uint32_t value, int kind) {
  DbColor record{};
  record.rule = uint8_t(rule);
  record.kind = uint8_t(kind);
  record.layer = uint8_t(layer);
  record.value = value;
  // A record that DbColorFind finds is overwritten under its id; 0 means there is none, and a new
  // one is created.
  const int id = DbColorFind(&record);
  DbColorPut(id ? id : DbColorCreate(), &record);
}

Point Board::corner(int connection, int index) {
  const DbCrn& corner = ConnGetPtr(connection)->corner[index];
  return {corner.x, corner.y};
}

void Board::markDeleted(int kind, int id) {
  ScratchSym record;
  AltGet(kind, id, record.get());
  AltView view;
  // The record first enters the edit unchanged, which yields the view that carries the flags;
  // AltStore then stores it with the deleted flag set.
  GetAltView(AltPut(kind, id, 0, record.get()), &view);
  view.flags |= kAltDeleted;
  AltStore(&view, record.get());
}
