/*
 * Holds the layer slots and keeps what depends on them in step. Access goes through checks that a
 * database is open and that the number fits; lookups turn a text into a name id and compare ids.
 * LevInit needs the layer count in the header to be set beforehand, and fills the slots with
 * defaults and then with the built-in layers. LevCreate and LevPut end in layersChanged, which
 * settles the drill layer and marks the database as modified.
 */
#include "zibdb/core/tables/layer_table.h"

#include "zibdb.h"
#include "zibdb/copper_changes.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/layer_table.h"

namespace {

/// The layers that every new board has, whatever their number.
constexpr struct {
  const char* name;
  const char* nickname;
  const char* libraryName;
  // The index of the partner in this very table, 0 for none: TOP is entry 1 and names 2, BOTTOM is
  // entry 2 and names 1. An entry inserted in the middle would shift these numbers.
  uint8_t pairedLayer;
} kBuiltIn[] = {
    {"GLOBAL", "0", "0", 0},         {"TOP", "TOP", "TOP", 2},
    {"BOTTOM", "BOT", "BOT", 1},     {"GND", "GND", "PLANE", 0},
    {"POWER", "PWR", "PLANE", 0},    {"INNER1", "IN1", "INNER", 0},
    {"INNER2", "IN2", "INNER", 0},   {"INNER3", "IN3", "INNER", 0},
    {"INNER4", "IN4", "INNER", 0},   {"INNER5", "IN5", "INNER", 0},
    {"INNER6", "IN6", "INNER", 0},   {"INNER7", "IN7", "INNER", 0},
    {"INNER8", "IN8", "INNER", 0},   {"INNER9", "IN9", "INNER", 0},
    {"INNER10", "I10", "INNER", 0},  {"INNER11", "I11", "INNER", 0},
    {"INNER12", "I12", "INNER", 0},  {"SMTOP", "SMT", "SMTOP", 18},
    {"SMBOT", "SMB", "SMBOT", 17},   {"SPTOP", "SPT", "SPTOP", 20},
    {"SPBOT", "SPB", "SPBOT", 19},   {"SSTOP", "SST", "SSTOP", 22},
    {"SSBOT", "SSB", "SSBOT", 21},   {"ASYTOP", "AST", "ASYTOP", 24},
    {"ASYBOT", "ASB", "ASYBOT", 23}, {"DRLDWG", "DRD", "DRLDWG", 0},
    {"DRILL", "DRL", "DRILL", 0},
};

// The default argument is evaluated where the call stands, so an error carries the line of the
// caller.
DbBlock& database(int place = __builtin_LINE()) { return requireDb(21302, place); }

// The limit is the number of slots, not the layer count, so slots above the count can be read and
// filled too.
DbLev& slot(int layer, int code, int place = __builtin_LINE()) {
  DbBlock& db = database(place);
  if (layer < 0 || layer > kMaxLayers) ComErrInt(code, layer);
  return db.layers->layer[layer];
}

// The range is tested first: slots above the count may still carry a drill flag, which must not
// count.
bool isDrillLayer(const DbBlock& db, int layer) {
  return layer >= 1 && layer <= db.header.layerCount &&
         (db.layers->layer[layer].flags & kLayerDrill);
}

int findBy(const char* text, int32_t DbLev::*name) {
  const DbBlock& db = database();
  const int id = NameFind(text);
  // A text without a name id cannot name a layer. Going on with 0 would match layers whose name is
  // unset.
  if (id == 0) return 0;
  for (int layer = 1; layer <= db.header.layerCount; ++layer) {
    if (db.layers->layer[layer].*name == id) return layer;
  }
  return 0;
}

}  // namespace

void layersChanged() {
  DbBlock& db = database();
  PadstackTable& padstacks = *db.padstacks;
  // The current drill layer stays as long as it is valid. Otherwise the highest one with the flag
  // takes over, or 0 if there is none.
  if (!isDrillLayer(db, padstacks.drillLayer)) {
    int layer = db.header.layerCount;
    while (layer > 0 && !isDrillLayer(db, layer)) --layer;
    padstacks.drillLayer = layer;
  }
  padstacks.spans.clear();
  noteRuleChange();
  db.header.modified = 1;
  db.header.marks |= kMarkViaSizesStale;
  MzLevTableUpdate();
}

void LevInit() {
  DbBlock& db = database();
  const int count = db.header.layerCount;
  if (count < 1 || count > kMaxLayers) ComErrInt(21312, count);
  for (int i = 0; i <= kMaxLayers; ++i) DbDefault(kKindLayer, &db.layers->layer[i], i);
  DbLev* layer = db.layers->layer;
  for (const auto& builtIn : kBuiltIn) {
    layer->name = NameCreate(builtIn.name);
    layer->nickname = NameCreate(builtIn.nickname);
    layer->libraryName = NameCreate(builtIn.libraryName);
    layer->pairedLayer = builtIn.pairedLayer;
    ++layer;
  }
}

void LevClose() { database(); }

int LevCreate() {
  DbBlock& db = database();
  // The new layer starts with whatever its slot already holds. A full table gives 0, not an error.
  if (db.header.layerCount >= kMaxLayers) return 0;
  ++db.header.layerCount;
  layersChanged();
  return db.header.layerCount;
}

void LevGet(int layer, DbLev* out) { *out = slot(layer, 21340); }

// Writing through this pointer skips what LevPut does, so the caller has to call layersChanged.
DbLev* LevGetPtr(int layer) { return &slot(layer, 21341); }

void LevPut(int layer, DbLev* record) {
  DbLev& stored = slot(layer, 21342);
  // Flags that the record has and the stored layer lacks: 0b01 stored and 0b11 given leave 0b10.
  // It must be worked out before the slot is overwritten.
  const int newFlags = record->flags & ~stored.flags;
  if (newFlags & kLayerJumper) activeDb->header.flags |= kPendingJumpers;
  if (record->uid == 0) record->uid = DbCreateUID();
  stored = *record;
  // Only after storing, since isDrillLayer reads the table.
  if ((newFlags & kLayerDrill) && isDrillLayer(*activeDb, layer)) ThruSetDrillLayer(layer);
  layersChanged();
}

int LevFind(const char* name) {
  // All layers are searched by full name first, so a nickname never hides another layer's name.
  const int layer = findBy(name, &DbLev::name);
  return layer != 0 ? layer : findBy(name, &DbLev::nickname);
}

int LevNickFind(const char* name) { return findBy(name, &DbLev::nickname); }

int LevLibFind(const char* name) { return findBy(name, &DbLev::libraryName); }

int LevRoutingCount() {
  int count = 0;
  for (int layer = database().header.layerCount; layer > 0; --layer) count += LevIsRouting(layer);
  return count;
}

int LevIsRouting(int layer) {
  const DbBlock& db = database();
  if (layer < 0 || layer > db.header.layerCount) ComErrInt(21379, layer);
  return (db.layers->layer[layer].flags & kLayerRouting) != 0;
}
