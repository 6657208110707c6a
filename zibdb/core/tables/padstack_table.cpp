/*
 * Keeps the shape, sides and angle of a pad for each layer and settles how that copper relates to
 * the hole through it. ThruPut normalises every level and compares it with the level of the drill
 * layer before storing. ThruGetLev enlarges its copy until it covers the hole, while
 * ThruGetLevIgnore and ThruGetLevPtr give the level as stored. Layer spans are worked out for all
 * padstacks at the first question and dropped when ids change. Ids up to viaPadstackCount belong
 * to vias and cannot be deleted.
 */
#include "zibdb/core/tables/padstack_table.h"

#include <algorithm>

#include "zibdb.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/layer_table.h"
#include "zibdb/holes.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kSides = 4;
// The order goes round the pad in quarter turns, so ThruGetRadius can turn a pad by shifting the
// index.
constexpr int32_t DbThruLev::*kSide[kSides] = {&DbThruLev::left, &DbThruLev::bottom,
                                               &DbThruLev::right, &DbThruLev::top};

PadstackTable& padstacks(int place = __builtin_LINE()) {
  return *requireDb(5225201, place).padstacks;
}

void checkId(const PadstackTable& table, int id, int code) {
  if (!table.records.has(id)) ComErrInt(code, id);
}

void checkLevel(const PadstackTable& table, int id, int idCode, int layer, int layerCode) {
  checkId(table, id, idCode);
  if (layer < 0 || layer > activeDb->header.layerCount) ComErrInt(layerCode, layer);
}

bool isForVias(int id) { return id <= activeDb->header.viaPadstackCount; }

int largest(const DbThruLev& level) {
  return std::max({level.left, level.bottom, level.right, level.top});
}

void setAllSides(DbThruLev* level, int size) {
  for (const auto side : kSide) level->*side = size;
}

bool isRoundish(int shape) {
  return shape == kShapeRound || shape == kShapeSquare || shape == kShapeThermal ||
         shape == kShapeAnnulus;
}

// Shapes with equal sides are compared with their left side, so the first code of kUnequal is
// never used. Of other shapes no side may be negative.
void checkSides(const DbThruLev& level) {
  constexpr int kUnequal[kSides] = {0, 5225040, 5225041, 5225042};
  constexpr int kNegative[kSides] = {5225044, 5225045, 5225046, 5225051};
  if (level.shape > kShapeAnnulus) ComErrInt(5225049, level.shape);
  for (int i = 0; i < kSides; ++i) {
    const int side = level.*kSide[i];
    if (isRoundish(level.shape)) {
      if (side != level.left) ComErrInt(kUnequal[i], side);
    } else if (side < 0) {
      ComErrInt(kNegative[i], side);
    }
  }
}

/// The centre of a pad with an offset may lie on its edge.
bool hasSize(const DbThruLev& level) {
  // A pad with an offset may have a side of 0 if the opposite one is larger: left 0, right 40,
  // bottom 10, top 10 has size, but left 0 and right 0 has none.
  if (std::ranges::all_of(kSide, [&](auto side) { return level.*side != 0; })) return true;
  const bool mayBeOffset = level.shape >= kShapeOblong && level.shape <= kShapeOval;
  return mayBeOffset && std::ranges::all_of(kSide, [&](auto side) { return level.*side >= 0; }) &&
         std::max(level.left, level.right) > 0 && std::max(level.bottom, level.top) > 0;
}

/// Brings one layer's entry in order: no shape without size, the padstack's own flags.
void normalise(const DbThru& padstack, DbThruLev* level) {
  // These two flags belong to the padstack as a whole, so each level takes them from there and
  // loses its own.
  constexpr int kOwnFlags = kPadLargeThermal | kPadDirect;
  if (level->flags & kPadSelected) ComErrInt(5225076, level->flags);
  level->flags = uint8_t((level->flags & ~kOwnFlags) | (padstack.flags & kOwnFlags));
  // A level without size loses its shape, and one without shape loses its sides, so that stale
  // numbers do not reach checkSides.
  if (!hasSize(*level)) level->shape = kShapeNone;
  if (level->shape == kShapeNone) setAllSides(level, 0);
  checkSides(*level);
}

bool isBored(int layer) {
  return !(activeDb->layers->layer[layer].flags & (kLayerDocument | kLayerUnused));
}

/// Marks a pad that the hole would eat; vias around a hole are round or square.
void fitToHole(int id, const DbThruLev& hole, DbThruLev* level) {
  // Judged by the sides as they came, before those of a via are evened out below. Without a hole
  // its sides are 0, and a pad of ordinary size is not marked.
  const bool isSmaller =
      std::ranges::any_of(kSide, [&](auto side) { return level->*side < hole.*side; });
  if (isSmaller) level->flags |= kPadBelowDrill;
  if (!isForVias(id) || level->shape == kShapeNone) return;
  const bool isSquare = level->shape == kShapeRectangle || level->shape == kShapeSquare;
  // A via's rectangle with sides 20, 30, 20, 30 becomes a square with 30 on every side; shapes
  // other than rectangle and square become round.
  level->shape = isSquare ? kShapeSquare : kShapeRound;
  setAllSides(level, largest(*level));
}

bool isDefined(const DbThruLev& level) {
  return level.shape != kShapeNone && !(level.flags & kPadNotInForce);
}

CopperSpan spanOf(const DbThru& padstack) {
  CopperSpan span;
  // Looks for the layer by nickname and falls back on the usual number, 1 for the top and 2 for
  // the bottom.
  const auto isOn = [&](const char* nickname, int usual) {
    const int layer = LevNickFind(nickname);
    return isDefined(padstack.level[layer ? layer : usual]);
  };
  span.isBlind = !isOn("TOP", 1) || !isOn("BOT", 2);
  for (int layer = 1; layer <= activeDb->header.layerCount; ++layer) {
    const DbThruLev& level = padstack.level[layer];
    const bool isCopper = activeDb->layers->layer[layer].flags & (kLayerRouting | kLayerPlane);
    // Only routing and plane layers count, and only where the pad has width. Copper on layers 1
    // and 3 gives first 1 and last 3, whatever lies between.
    if (!isCopper || int64_t{level.left} + level.right <= 0) continue;
    if (span.first == 0) span.first = uint8_t(layer);
    span.last = uint8_t(layer);
  }
  return span;
}

// The reference points into the cache, so it must not be kept across a call that creates or
// removes padstacks.
const CopperSpan& span(int id) {
  PadstackTable& table = padstacks();
  checkId(table, id, 5225479);
  if (table.spans.empty()) {
    // Entry 0 stays unused so that ids serve as indexes.
    table.spans.resize(table.records.count() + 1);
    for (int i = 1; i <= table.records.count(); ++i) {
      if (const DbThru* padstack = table.records.at(i)) table.spans[i] = spanOf(*padstack);
    }
  }
  return table.spans[id];
}

/// Nothing tells how deep a blind via goes. A slot may lie across its pad, and what is round turns
/// with it.
void coverHole(int id, const DbThruLev& hole, DbThruLev* pad) {
  const int longest = largest(hole);
  // If every side reaches the longest side of the hole, the pad covers it at any angle and nothing
  // needs turning.
  if (std::ranges::all_of(kSide, [&](auto side) { return pad->*side >= longest; })) return;
  if (isForVias(id) && isBlind(id)) return;
  if (pad->shape == kShapeNone) pad->shape = kShapeRound;
  const bool isEven = isRoundish(pad->shape), isSquare = pad->shape == kShapeSquare;
  // A round pad looks the same at any angle, so it takes that of the hole and can grow along the
  // slot.
  if (isEven && !isSquare) pad->angle = hole.angle;
  int32_t sides[kSides];
  // The hole's sides are wanted in the pad's own directions, hence the pad's angle is taken off.
  ThruGetRadius(id, padstacks().drillLayer, -pad->angle, sides);
  for (int i = 0; i < kSides; ++i) pad->*kSide[i] = std::max(pad->*kSide[i], sides[i]);
  const bool isLong = std::ranges::any_of(kSide, [&](auto s) { return pad->*s != pad->left; });
  // A round pad of 10 over a slot with sides 30, 5, 30, 5 grows to 30, 10, 30, 10. Its sides are
  // no longer equal, so it has to become an oblong.
  if (isEven && isLong) pad->shape = isSquare ? kShapeRectangle : kShapeOblong;
}

/// Ids in use by any pad, also of footprints that are being edited.
std::vector<bool> usedPadstacks(const PadstackTable& table) {
  std::vector<bool> used(table.records.count() + 1);
  for (int id = 1; id <= activeDb->header.footprintCount; ++id) {
    const DbSym* footprint = latestFootprint(id);
    for (int pad = 1; footprint && pad <= footprint->padCount; ++pad) {
      const int padstack = footprint->pad[pad].padstack;
      // A pad may name an id that is not in the table, which would lie outside the vector.
      if (table.records.has(padstack)) used[padstack] = true;
    }
  }
  return used;
}

// Closing the gap gives later padstacks new ids. The spans are kept by id and no longer fit, and
// references have to follow the map.
void remove(PadstackTable& table, const std::vector<int>& ids) {
  const IdMap map = table.records.remove(ids, Gap::kCloseUp);
  table.spans.clear();
  renumberReferences(kKindPadstack, map);
}

/// Two levels that look alike; without a shape nothing else counts.
bool sameLevel(const DbThruLev& a, const DbThruLev& b) {
  if (a.shape != b.shape) return false;
  if (a.shape == kShapeNone) return true;
  return a.left == b.left && a.bottom == b.bottom && a.right == b.right && a.top == b.top &&
         a.extraSize == b.extraSize && a.flags == b.flags && a.angle == b.angle;
}

}  // namespace

void ThruInit() {
  PadstackTable& table = padstacks();
  // Both counts are read and checked before anything is cleared.
  const int vias = activeDb->header.viaPadstackCount, all = activeDb->header.padstackCount;
  if (vias < 1 || vias > kMaxViaPadstacks) ComErrInt(5225012, vias);
  if (all < vias || all > kMaxPadstacks) ComErrInt(5225015, all);
  ThruClose();
  // ThruClose has put the old count back; from 0 the loop creates the via padstacks with ids 1 up
  // to vias.
  activeDb->header.padstackCount = 0;
  while (table.records.count() < vias) ThruCreate();
}

void ThruClose() {
  PadstackTable& table = padstacks();
  // The table counts in this header field, so clearing it would lose the number.
  const int16_t count = activeDb->header.padstackCount;
  table.records.clear();
  activeDb->header.padstackCount = count;  // ThruInit may follow and expects a sound one
  table.spans.clear();
  table.drillLayer = 0;
}

int ThruCreate() {
  PadstackTable& table = padstacks();
  if (table.records.count() >= kMaxPadstacks) ComErrRam(5225029);
  const int id = table.records.append();
  DbThru padstack;
  DbDefault(kKindPadstack, &padstack, id);
  // Defaults are stored at once, so unlike a new package a new padstack has a record that ThruGet
  // and others can read without a test.
  table.records.store(id, padstack);
  table.spans.clear();
  return id;
}

void ThruDelete(int id) {
  PadstackTable& table = padstacks();
  // The test for vias also catches 0 and negative ids. Only an id that passes is used as an index
  // below.
  if (isForVias(id) || !table.records.has(id)) ComErrInt(5225047, id);
  if (usedPadstacks(table)[id]) ComErrInt(5225111, id);
  remove(table, {id});
}

DbThru* ThruGetPtr(int id) {
  PadstackTable& table = padstacks();
  checkId(table, id, 5225056);
  return table.records.at(id);
}

void ThruGet(int id, DbThru* out) {
  PadstackTable& table = padstacks();
  checkId(table, id, 5225055);
  *out = *table.records.at(id);
}

// Brings the caller's record in order as well, since levels and uid are changed in place before it
// is stored.
void ThruPut(int id, DbThru* padstack) {
  PadstackTable& table = padstacks();
  checkId(table, id, 5225057);
  const dbView& header = activeDb->header;
  // A copy, because the loop normalises the drill level too and the pads are to be compared with
  // the hole as it came.
  const DbThruLev hole = table.drillLayer && padstack->level[table.drillLayer].shape != kShapeNone
                             ? padstack->level[table.drillLayer]
                             : DbThruLev{};
  for (int layer = 1; layer <= header.layerCount; ++layer) {
    DbThruLev* level = &padstack->level[layer];
    normalise(*padstack, level);
    if (table.drillLayer && layer != table.drillLayer && isBored(layer)) fitToHole(id, hole, level);
  }
  if (padstack->uid == 0) padstack->uid = DbCreateUID();
  table.records.store(id, *padstack);
  // Just this entry is renewed. If the spans are empty they stay so until someone asks for them.
  if (!table.spans.empty()) table.spans[id] = spanOf(*padstack);
  activeDb->header.marks |= kMarkViaSizesStale;
}

// The pad is enlarged in out only; the stored level stays as it is. Layer 0 is allowed and is
// never fitted to the hole.
void ThruGetLev(int id, int layer, DbThruLev* out) {
  PadstackTable& table = padstacks();
  checkLevel(table, id, 5225080, layer, 5225070);
  const DbThru& padstack = *table.records.at(id);
  *out = padstack.level[layer];
  if (layer != 0 && table.drillLayer != 0 && layer != table.drillLayer && isBored(layer))
    coverHole(id, padstack.level[table.drillLayer], out);
}

void ThruGetLevIgnore(int id, int layer, DbThruLev* out) {
  PadstackTable& table = padstacks();
  checkLevel(table, id, 5225680, layer, 5225670);
  *out = table.records.at(id)->level[layer];
}

DbThruLev* ThruGetLevPtr(int id, int layer) {
  PadstackTable& table = padstacks();
  checkLevel(table, id, 5225681, layer, 5225682);
  return &table.records.at(id)->level[layer];
}

// Returns the longest side, which holds at any angle. The extents, when asked for, are in the
// order of kSide.
int ThruGetRadius(int id, int layer, int angle, int* extents) {
  PadstackTable& table = padstacks();
  checkLevel(table, id, 5225683, layer, 5225684);
  const DbThruLev& level = table.records.at(id)->level[layer];
  const int radius = largest(level);
  if (!extents) return radius;
  const int turn = normalisedAngle(angle + level.angle);
  for (int i = 0; i < kSides; ++i) {
    // After one quarter turn the bottom, index 1, takes the former left, index 0, and the left
    // takes the former top, index 3. Adding kSides keeps the index from going negative.
    const int side = (i - turn / kQuarterTurn + kSides) % kSides;
    // At angles between quarter turns the longest side stands in for each extent, which may be
    // more than the pad needs but not less than any of its sides.
    extents[i] = turn % kQuarterTurn == 0 ? level.*kSide[side] : radius;
  }
  return radius;
}

int ThruIsDefined(int id, int layer) {
  PadstackTable& table = padstacks();
  checkId(table, id, 5225060);
  if (layer < 1 || layer > activeDb->header.layerCount) ComErrInt(5225072, layer);
  return isDefined(table.records.at(id)->level[layer]);
}

int ThruFind(const char* name) {
  auto& records = padstacks().records;
  const int id = records.find(Key::kName, NameFind(name));
  return id != 0 ? id : records.findInAnyCase(name);
}

// Compares flags and the levels from 1 to the layer count. Name and uid do not matter, so two
// padstacks with different names can be the same.
int ThruCompare(int id, const DbThru* padstack) {
  PadstackTable& table = padstacks();
  checkId(table, id, 5225277);
  const DbThru& stored = *table.records.at(id);
  if (stored.flags != padstack->flags) return 0;
  const int levels = activeDb->header.layerCount;
  return std::equal(stored.level + 1, stored.level + levels + 1, padstack->level + 1, sameLevel);
}

int ThruFindSame(const DbThru* padstack) {
  const int count = padstacks().records.count();
  // Via padstacks are passed over, so one that looks the same is not offered.
  for (int id = activeDb->header.viaPadstackCount + 1; id <= count; ++id) {
    if (ThruCompare(id, padstack)) return id;
  }
  return 0;
}

int ThruRemoveUnused() {
  PadstackTable& table = padstacks();
  const std::vector<bool> used = usedPadstacks(table);
  std::vector<int> unused;
  // Ids are only collected here and removed together afterwards; removing one at a time would
  // shift ids and make the list of used ones wrong.
  for (int id = table.records.count(); !isForVias(id); --id) {
    if (used[id]) continue;
    LogStrStr("Removed unused padstack: ", NameStr(table.records.at(id)->name));
    unused.push_back(id);
  }
  if (unused.empty()) return 0;
  remove(table, unused);
  return int(unused.size());
}

void ThruSetDrillLayer(int layer) {
  PadstackTable& table = padstacks();
  if (layer < 1 || layer > kMaxLayers) ComErrInt(5225471, layer);
  // Stored padstacks are not fitted again: ThruGetLev goes by the new layer at once, but marks and
  // via shapes change only with the next ThruPut.
  table.drillLayer = layer;
}

void ThruGetLevSpan(int id, int* first, int* last) {
  const CopperSpan& copper = span(id);
  *first = copper.first;
  *last = copper.last;
}

bool isBlind(int padstack) { return span(padstack).isBlind; }

int ThruIsSMT(int component, int pin) {
  const int id = component == 0 ? 0 : CompGetPinPadstack(component, pin);
  if (id == 0) return 0;
  const CopperSpan& copper = span(id);
  // Surface mounted means copper on exactly one layer; a padstack without copper has first 0 and
  // does not count.
  return copper.first != 0 && copper.first == copper.last;
}
