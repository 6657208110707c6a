// Files may come from older versions, from libraries or from outside. After a load the board
// takes the shape that the suite expects: every component has its own copy of its footprint and
// its own drawing, and its side, value and height follow from its pads and properties.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <numeric>
#include <string>
#include <vector>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/config.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/tables/color_table.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/report_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/marker_types.h"
#include "zibdb/mirror.h"
#include "zibdb/numbers.h"
#include "zibdb/own_footprints.h"
#include "zibdb/pin.h"
#include "zibdb/properties.h"
#include "zibdb/scratch.h"
#include "zibdb/tools.h"

namespace {

constexpr int kDrawingLimit = 31800;  ///< leaves room for the person's own
constexpr int kMaxHeight = 1 << 29;

bool isViaFootprint(int id) {
  const ScratchSym head;
  SymGetHeader(id, head.get());
  return head->flags & kFootprintFreeViaOrTestPoint;
}

/// The footprint that this one was copied from, 0 when it is no copy.
int originalOf(int footprint) {
  if (footprint == 0) return 0;
  const ScratchSym head;
  SymGetHeader(footprint, head.get());
  return head->original;
}

int componentCount() { return activeDb->header.componentCount; }

/// Deletes the records 1 to `count` of a kind for which `isDue` holds, all at once.
template <class IsDue>
void deleteWhere(int kind, int count, IsDue isDue) {
  std::vector<int> ids;
  for (int id = 1; id <= count; id++)
    if (isDue(id)) ids.push_back(id);
  deleteRecords(kind, ids);
}

// ------------------------------------------------------------------------- the 7.0 version

void setFanoutDefaults() {
  dbView header, fresh;
  DbGet(&header);
  DbDefault(kKindHeader, &fresh, 0);
  std::memcpy(header.fanout, fresh.fanout, sizeof header.fanout);
  header.fanoutDistance = truncated(0.3 / header.baseUnitInches + 0.49999);
  DbPut(&header);
}

/// Old boards keep the insertion points of bottom components as seen from above.
void mirrorInsertionPoints() {
  const ScratchSym head;
  for (int i = 1; i <= componentCount(); i++) {
    const DbComp& component = *CompGetPtr(i);
    const int original = component.flags & kCompBottom ? originalOf(component.footprint) : 0;
    if (original == 0) continue;
    SymGetHeader(original, head.get());
    const Point insertion = {-head->insertX, head->insertY};
    SymGetHeader(component.footprint, head.get());
    head->insertX = insertion.x;
    head->insertY = insertion.y;
    SymPutHeader(component.footprint, head.get());
  }
}

// ------------------------------------------------------------------ drawing of components

/// Both kinds of drawing are handed out alike.
struct Obstacles {
  using Record = DbObs;
  static constexpr int kWarning = texts::normalise::kManyObstacles;
  static int count() { return activeDb->header.obstacleCount; }
  static void get(int id, DbObs* out) { ObsGet(id, out); }
  static void put(int id, DbObs* record) { ObsPut(id, record); }
  static int create() { return ObsCreate(); }
  static void remove(int id) { ObsDelete(id); }
  static int findSame(int first, const DbObs* record) { return ObsFindSame(first, 0, record, 0); }
  static bool upgrade(DbObs& record) {
    constexpr int kFormerLine = 6;
    if (record.kind != kObsOpenLine && record.kind != kFormerLine) return false;
    record.kind = record.owner ? kObsComponentOutline : kObsTrack;
    return true;
  }
};

struct Texts {
  using Record = DbText;
  static constexpr int kWarning = texts::normalise::kManyTexts;
  static int count() { return activeDb->header.textCount; }
  static void get(int id, DbText* out) { TextGet(id, out); }
  static void put(int id, DbText* record) { TextPut(id, record); }
  static int create() { return TextCreate(); }
  static void remove(int id) { TextDelete(id); }
  static int findSame(int first, const DbText* record) { return TextFindSame(first, 0, record, 0); }
  static bool upgrade(DbText&) { return false; }
};

std::vector<int> everyComponent() {
  std::vector<int> ids(componentCount());
  std::iota(ids.begin(), ids.end(), 1);
  return ids;
}

/// Of equal things that a component owns only the last one stays.
template <class Table>
void dropDoubles(typename Table::Record record, int component) {
  record.owner = int16_t(-component);
  int id = Table::findSame(1, &record);
  while (id != 0) {
    if (Table::findSame(id + 1, &record) == 0) return;
    Table::remove(id);
    id = Table::findSame(id, &record);
  }
}

/// What a footprint draws becomes each component's own.
template <class Table>
void shareOut(const std::vector<std::vector<int>>& users) {
  const auto record = std::make_unique<typename Table::Record>();
  bool warned = false;
  for (int id = Table::count(); id >= 1; id--) {
    Table::get(id, record.get());
    if (Table::upgrade(*record)) Table::put(id, record.get());
    const int footprint = record->owner;
    if (footprint <= 0) continue;
    if (originalOf(footprint) != 0) {
      Table::remove(id);
      for (const int component : users[footprint]) dropDoubles<Table>(*record, component);
      continue;
    }
    for (const int component : users[footprint]) {
      if (Table::count() >= kDrawingLimit) {
        if (!warned) UWarning(LangStr(texts::database::kWarningTitle), LangStr(Table::kWarning));
        warned = true;
        break;
      }
      record->owner = int16_t(-component);
      if (Table::findSame(1, record.get())) continue;
      record->uid = 0;
      record->name = -1;
      Table::put(Table::create(), record.get());
    }
  }
}

/// What their footprints draw becomes their own.
void giveFootprintDrawing(const std::vector<int>& components) {
  std::vector<std::vector<int>> users(activeDb->header.footprintCount + 1);
  for (const int id : components) users[CompGetPtr(id)->footprint].push_back(id);
  shareOut<Obstacles>(users);
  shareOut<Texts>(users);
}

// ---------------------------------------------------------------- footprints of components

/// Former versions have left some boards with a copy that two components have.
bool isOwn(int footprint) {
  if (originalOf(footprint) == 0) return false;
  const int user = CompSymNext(0, footprint);
  return user == 0 || CompSymNext(user, footprint) == 0;
}

/// An earlier copy for the same component that nothing uses any more, else a new one.
int placeForCopy(const char* name) {
  for (int id = 0; (id = activeDb->footprints->records.findInAnyCase(name, id)) != 0;)
    if (originalOf(id) != 0 && !CompSymNext(0, id)) return id;
  return SymCreate();
}

void giveOwnFootprint(int id) {
  DbComp component;
  CompGet(id, &component);
  const ScratchSym footprint;
  SymGet(component.footprint, footprint.get());
  const bool bottom = component.flags & kCompBottom;
  if (bottom && !canMirror(*footprint)) throw BadFile{texts::file_faults::kManyPadstacks};
  putOwnFootprint(component, component.footprint, *footprint);

  if (bottom) {  // it is still as seen from above
    component.flags &= ~kCompBottom;
    if (component.rotation) component.rotation = int16_t(kFullTurn - component.rotation);
  }
  CompPut(id, &component);
  if (bottom) MirrorComp(id, 0);
}

void giveOwnFootprints() {
  const std::vector<int> without = componentsWithoutOwnFootprint();
  if (activeDb->header.footprintCount + int(without.size()) > kMaxFootprints)
    throw BadFile{texts::file_faults::kManyComponents};
  for (const int component : without) giveOwnFootprint(component);
}

// -------------------------------------------------------------------------------- properties

/// The name id of one property, by component; 0 where a component lacks it.
std::vector<int> componentProperties(const char* name) {
  const int number = SymAttrInt(name);
  std::vector<int> values(componentCount() + 1);
  DbAttr attribute;
  AttrSearch(kAttrPartField, kKindComponent, 0, 0);
  while (AttrNext(&attribute))
    if (attribute.minorId == number && attribute.majorId >= 1 &&
        attribute.majorId <= componentCount())
      values[attribute.majorId] = attribute.name;
  return values;
}

void takeValues() {
  const TrustExtents trust(*activeDb);
  const std::vector<int> values = componentProperties("VALUE");
  for (int i = 1; i <= componentCount(); i++) {
    if (values[i] == 0) continue;
    DbComp component;
    CompGet(i, &component);
    component.value = values[i];
    CompPut(i, &component);
  }
}

void markValueTexts() {
  DbText text;
  for (int i = 1; i <= activeDb->header.textCount; i++) {
    TextGet(i, &text);
    if (text.type != kTextAttribute ||
        (!platform::sameName(text.text, "&Value") && !platform::sameName(text.text, "Value")))
      continue;
    text.type = kTextValue;
    TextPut(i, &text);
  }
}

int propertySize(const char* text) {
  const double size = std::atof(text) * heightUnit() / activeDb->header.baseUnitInches;
  return size < 0 ? 0 : std::min(truncated(size + 0.4999), kMaxHeight);
}

void takeHeights() {
  const std::vector<int> heights = componentProperties("COMPHEIGHT");
  const ScratchObs outline;
  for (int i = 1; i <= activeDb->header.obstacleCount; i++) {
    const DbObs& stored = *ObsGetPtr(i);
    if (stored.kind != kObsPlacementOutline || stored.owner >= 0 || !heights[-stored.owner])
      continue;
    ObsGet(i, outline.get());
    outline->width = propertySize(NameStr(heights[-stored.owner]));
    ObsPut(i, outline.get());
  }
}

// --------------------------------------------------------------------------- board sides

/// The only layer on which a padstack has a shape, by padstack; 0 for none or several.
std::vector<int> onlyLayers() {
  const dbView& header = activeDb->header;
  std::vector<int> only(header.padstackCount + 1);
  for (int id = 1; id <= header.padstackCount; id++) {
    int shapes = 0;
    for (int layer = 1; layer <= header.layerCount; layer++) {
      if (LevGetPtr(layer)->flags & kLayerDocument || !ThruIsDefined(id, layer)) continue;
      only[id] = ++shapes == 1 ? layer : 0;
    }
  }
  return only;
}

/// The layer on which all single-layer pads lie, 0 when they differ or there are none.
int padLayer(const DbSym& footprint, const std::vector<int>& onlyLayer) {
  int common = 0;
  for (int i = 1; i <= footprint.padCount; i++) {
    const int layer = onlyLayer[footprint.pad[i].padstack];
    if (layer == 0) continue;
    if (common != 0 && common != layer) return 0;
    common = layer;
  }
  return common;
}

void settleSides() {
  const std::vector<int> onlyLayer = onlyLayers();
  const ScratchSym footprint;
  for (int i = 1; i <= componentCount(); i++) {
    const DbComp& stored = *CompGetPtr(i);
    if (isFreeVia(stored) || stored.footprint == 0) continue;
    SymGet(stored.footprint, footprint.get());
    const int layer = padLayer(*footprint, onlyLayer);
    if (layer == 0) continue;
    const std::string side = NameStr(LevGetPtr(layer)->nickname);
    DbComp component = stored;
    if (side == "BOT") component.flags |= kCompBottom;
    if (side == "TOP") component.flags &= ~kCompBottom;
    if (component.flags != stored.flags) CompPut(i, &component);
  }
}

// -------------------------------------------------------------------------------- the rest

void renewComponents() {
  DbComp component;
  for (int i = 1; i <= componentCount(); i++) {
    CompGet(i, &component);
    CompPut(i, &component);
  }
}

void deleteOnlineMarkers() {
  deleteWhere(kKindError, activeDb->header.errorCount, [](int id) {
    DbError marker;
    DbErrorGet(id, &marker);
    return marker.flags & kMarkerOnline;
  });
}

/// Free vias share their footprints.
void returnFreeViaFootprints() {
  DbComp component;
  for (int i = 1; i <= componentCount(); i++) {
    CompGet(i, &component);
    const int original = isFreeVia(component) ? originalOf(component.footprint) : 0;
    if (original == 0) continue;
    component.footprint = int16_t(original);
    CompPut(i, &component);
  }
  deleteWhere(kKindFootprint, activeDb->header.footprintCount,
              [](int id) { return originalOf(id) && isViaFootprint(id) && !CompSymNext(0, id); });
}

void completeReports() {
  constexpr DbColor kTrackKeepOuts = {.rule = kRuleObstacle,
                                      .kind = kObsTrackKeepOut,
                                      .layer = kEveryLayer,
                                      .reserved = {},
                                      .value = kColorHidden};
  const auto isTrackKeepOuts = [](const DbColor& e) {
    return e.rule == kRuleObstacle && e.kind == kObsTrackKeepOut;
  };
  DbReport report;
  for (int i = 1; i <= activeDb->header.reportCount; i++) {
    DbReportGet(i, &report);
    const DbColor *first = report.layer + 1, *end = first + report.layerCount;
    if (first == end || report.layerCount >= kMaxReportLayers ||
        std::any_of(first, end, isTrackKeepOuts))
      continue;
    report.layer[++report.layerCount] = kTrackKeepOuts;
    DbReportPut(i, &report);
  }
}

}  // namespace

std::vector<int> componentsWithoutOwnFootprint() {
  std::vector<int> without;
  for (int i = 1; i <= componentCount(); i++) {
    const DbComp& component = *CompGetPtr(i);
    if (!isFreeVia(component) && component.footprint && !originalOf(component.footprint))
      without.push_back(i);
  }
  return without;
}

bool completeParts() try {
  giveFootprintDrawing(componentsWithoutOwnFootprint());
  giveOwnFootprints();
  return true;
} catch (const BadFile&) {
  return false;
}

void putOwnFootprint(DbComp& part, int original, DbSym& copy) {
  const ScratchSym head;
  SymGetHeader(original, head.get());
  std::string name = std::string(NameStr(head->name)) + '_' + NameStr(part.name);
  name.resize(platform::fitting(name, kMaxNameLength).size());
  copy.name = NameCreate(name.c_str()), copy.uid = 0, copy.original = int16_t(original);
  if (!isOwn(part.footprint)) part.footprint = int16_t(placeForCopy(name.c_str()));
  SymPut(part.footprint, &copy);
}

void deleteFreeVias() {
  deleteWhere(kKindComponent, componentCount(), [](int id) { return isFreeVia(*CompGetPtr(id)); });
  deleteWhere(kKindFootprint, activeDb->header.footprintCount, isViaFootprint);
}

void normaliseBoard(const dbView& version, int flags) {
  if (usesOldForm(version)) {
    setFanoutDefaults();
    mirrorInsertionPoints();
  }
  if (!(flags & kLoadMerge)) giveFootprintDrawing(everyComponent());
  giveOwnFootprints();
  takeValues();
  markValueTexts();
  renewComponents();
  settleSides();
  takeHeights();
  if (!(flags & kLoadOwnCopy)) deleteOnlineMarkers();
  if (version.versionMajor < 8) returnFreeViaFootprints();
  completeReports();
  DbFixUIDs();
}
