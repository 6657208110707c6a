// Four layers with a plane, four parts, tracks with a via, an arc, a pour, and something to route.
#include "damage.h"
#include "support/copper.h"
#include "support/editor_run.h"
#include "zibdb/scratch.h"

namespace {

// Sizes here are multiplied by this, so a width of 10 is stored as 600.
constexpr int kMil = 60, kTop = 1, kBottom = 2;

// Counts from the datum in the header, so the template must be loaded first. at(60, 100) lies 3600
// and 6000 units from the datum.
Point at(int x, int y) { return {header().datumX + x * kMil, header().datumY + y * kMil}; }

// Returns the number of the new obstacle. Exactly three corners are taken as an arc with the
// middle one marked clockwise, so a shape with straight sides needs another count.
int shape(int kind, int layer, std::initializer_list<Point> corners, int net = kNoNet) {
  const ScratchObs record;
  const int id = ObsCreate();
  DbDefault(kKindObstacle, record.get(), id);
  record->kind = uint8_t(kind), record->layer = uint8_t(layer), record->net = int16_t(net);
  record->width = record->clearance = 10 * kMil;
  // Has to start at zero because the count is also the index of the next corner.
  record->cornerCount = 0;
  for (const Point p : corners)
    record->corner[record->cornerCount++] = {p.x, p.y, 0, 0, 0, 0, 0, 0};
  if (corners.size() == 3) record->flags = kObsArcs, record->corner[1].flags = kCornerClockwise;
  ObsPut(id, record.get());
  return id;
}

// The first corner is repeated to close the outline, which makes five and so stays clear of the
// arc case in shape().
void box(int kind, int layer, Point low, Point high, int net = kNoNet) {
  shape(kind, layer, {low, {high.x, low.y}, high, {low.x, high.y}, low}, net);
}

int part(const char* name, const char* footprint, Point place) {
  const std::string library = platform::installationFolder() + "/footprints.llb";
  DbComp record = {};
  record.name = NameCreate(name);
  record.footprint = int16_t(SymFind(footprint));
  // SymFind gives 0 for a footprint that the board lacks. R1 has C0603 loaded from the library,
  // and R2 can then find it.
  if (!record.footprint) record.footprint = int16_t(DbLoadSym(footprint, library.c_str()));
  record.x = place.x, record.y = place.y;
  record.package = 1;
  const int id = CompCreate();
  CompPut(id, &record);
  return id;
}

/// With a place for its via it is routed.
void connect(const char* net, PadOf from, PadOf to, std::optional<Point> via = {}) {
  // Both parts must be stored before this, because the ends of the connection come from the places
  // of their pads.
  const ScratchConn record;
  DbDefault(kKindConnection, record.get(), 1);
  record->net = int16_t(Board::net(net));
  record->fromComp = int16_t(from.component), record->fromPin = int16_t(from.pad);
  record->toComp = int16_t(to.component), record->toPin = int16_t(to.pad);
  DbSymPad a, b;
  SymGetPadIdx(from.component, from.pad, &a);
  SymGetPadIdx(to.component, to.pad, &b);
  record->cornerCount = 0;
  // A corner carries the layer of the piece that starts at it: top from the first pad to the via,
  // bottom from there to the second pad. Without a via there are just two corners, both with layer
  // 0.
  record->corner[record->cornerCount++] = {a.x, a.y, 10 * kMil, 0, uint8_t(via ? kTop : 0),
                                           0,   0,   0};
  if (via) record->corner[record->cornerCount++] = {via->x, via->y, 10 * kMil, 1, kBottom, 0, 0, 0};
  record->corner[record->cornerCount++] = {b.x, b.y, 10 * kMil, 0, 0, 0, 0, 0};
  ConnPutChecked(ConnCreate(), record.get());
}

// The net is looked up by name, so soundBoard() calls this after the connections that use it.
void setOfNet(int key, const char* net, int minorKind, int minor, int value) {
  const DbAttr attribute{
      uint8_t(key), kKindNet, uint8_t(minorKind), 0, int16_t(NetFind(net)), int16_t(minor), 0, 0,
      value,        {}};
  AttrPut(&attribute);
}

// Adds kinds of record that the other helpers do not make, so that damage to their fields has
// something to hit.
void addRareRecords() {
  DbText text;
  DbDefault(kKindText, &text, 1);
  text.layer = kTop, text.x = at(80, 620).x, text.y = at(80, 620).y;
  text.height = 50 * kMil, text.strokeWidth = 8 * kMil;
  std::strcpy(text.text, "Ok");
  TextPut(TextCreate(), &text);
  const ScratchPack package;
  DbDefault(kKindPackage, package.get(), 1);
  package->pinCount = 2;
  for (int pin : {1, 2}) package->pin[pin] = {NameCreate("A"), kNumberName + pin, 1, 1, 0, 0};
  PackPut(PackCreate(), package.get());
  const DbDcode aperture = {10, 1, kShapeRound, 10 * kMil, 10 * kMil, 0, 0};
  DbDcodePut(DbDcodeCreate(), &aperture);
  const DbError marker = {at(300, 300).x,
                          at(300, 300).y,
                          1,
                          1,
                          1,
                          1,
                          kKindComponent,
                          kKindConnection,
                          1,
                          kTop,
                          0,
                          {},
                          1,
                          2,
                          0};
  DbErrorPut(DbErrorCreate(), &marker);
}

}  // namespace

// Builds the board in the global database. The checks are EXPECT because ASSERT cannot be used in
// a function that returns a value.
std::string soundBoard() {
  EXPECT_EQ(DbLoadExtended((platform::installationFolder() + "/four_layers.tpl").c_str(), 0), 1);
  // The stations pick obstacles 1 and 2 and connections 1, 3 and 4 by number, so the order of
  // these calls decides what they work on.
  box(kObsBoardOutline, 0, at(0, 0), at(900, 700));
  box(kObsCopperPour, kBottom, at(40, 40), at(860, 660), Board::net("GND"));
  box(kObsCopperArea, kTop, at(780, 60), at(840, 120), Board::net("VCC"));
  shape(kObsTrack, kTop, {at(60, 100), at(100, 100), at(140, 100)});
  addRareRecords();
  const int r1 = part("R1", "C0603", at(200, 450)), r2 = part("R2", "C0603", at(200, 250));
  const int j1 = part("J1", "HEADER2X3", at(550, 450)), c1 = part("C1", "RADIAL5", at(600, 170));
  // Only this connection and the last one get a via and are routed; the three between them are
  // left for the router.
  connect("A", {r1, 2}, {j1, 1}, at(330, 450));
  connect("GND", {c1, 2}, {j1, 6});
  connect("B", {r2, 2}, {j1, 2});
  connect("VCC", {r1, 1}, {r2, 1});
  connect("VCC", {r2, 1}, {c1, 1}, at(170, 170));
  setOfNet(kAttrNetPlane, "GND", kKindLayer, LevFind("GND"), 1);
  setOfNet(kAttrNetSpacing, "A", kKindLayer, kTop, 12 * kMil);
  setOfNet(kAttrNetWidth, "B", kKindLayer, kTop, 12 * kMil);
  setOfNet(kAttrNetVia, "B", kKindPadstack, 1, 1);
  EXPECT_EQ(DbSave("sound.ZIB", 0), 1);
  EXPECT_EQ(DbLoadExtended("sound.ZIB", 0), 1);  // every part gets a footprint of its own
  // The second save overwrites the first, so the returned bytes include what the reload and this
  // call changed.
  DbCalcMinMax();
  EXPECT_EQ(DbSave("sound.ZIB", 0), 1);
  DbDestroy();
  return contentOf("sound.ZIB");
}
