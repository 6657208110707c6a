/*
 * Vets the records of a file one at a time and brings them into a state the rest of the program
 * can work with. checkRecord counts a record by its kind and hands it to the check for that kind,
 * which may correct fields in place, throw BadFile to refuse the file, or, for some kinds, answer
 * false for a record that leads nowhere. FileContents is the memory between calls: layer and
 * padstack counts from the header, record counts, and pads per footprint. References are measured
 * against it, so the header and whatever a record refers to must have been checked before that
 * record.
 */
#include "zibdb/core/files/record_check.h"

#include <algorithm>
#include <cmath>

#include "messages/library.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/tables/attribute_table.h"
#include "zibdb/core/tables/report_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/marker_types.h"

namespace {

using namespace texts::file_faults;

constexpr int32_t kLargestGrid = 1 << 21;  ///< the board moves by as much to come onto it
constexpr int32_t kWidestSpacing = 1 << 26;
constexpr int kStrategyMaximum = 100;  ///< percent
constexpr int kLargestWindow = 500;    ///< of a strategy, in squares of the grid
constexpr int kLastTextType = 8;
constexpr int kFirstDcode = 10;
constexpr int kMaxWidthPercent = 1000;
constexpr int kReservedPinType = 0x80;

/// A record as whatever its check expects.
struct AnyRecord {
  void* record;
  // The type comes from the parameter or reference that the object is passed to, with no test at
  // run time. The kind must therefore have been compared before a conversion, as the switch in
  // checkRecord does.
  template <class Record>
  operator Record&() const {
    return *static_cast<Record*>(record);
  }
};

// Throws at the first rule that fails, so later lines of a check may rely on what earlier ones
// required.
void require(bool holds, int reason) {
  if (!holds) throw BadFile{reason};
}

// The tables take any coordinate and size, so a saved board may hold any: what is too large to
// count with is brought into reach, for a board that was saved must open.

int32_t near(int32_t value) { return std::clamp(value, -kFarthest, kFarthest); }

// Changes the fields themselves, so tests that follow in a check see the bounded values.
template <class... Values>
void bringNear(Values&... values) {
  ((values = near(values)), ...);
}

template <class... Values>
void boundInFootprint(Values&... values) {
  ((values = std::clamp(values, -kFarthestInFootprint, kFarthestInFootprint)), ...);
}

// A negative size becomes 0: -5 turns into 0 and is not refused.
template <class... Sizes>
void boundSizes(Sizes&... sizes) {
  ((sizes = std::clamp(sizes, 0, kFarthest)), ...);
}

/// The rules add several of them to a place.
int32_t spacing(int32_t value) { return std::clamp(value, -kWidestSpacing, kWidestSpacing); }

template <class... Spacings>
void boundSpacings(Spacings&... spacings) {
  ((spacings = spacing(spacings)), ...);
}

template <class Record>
void boundExtents(Record& r) {
  // kNoCoordinate and its negative mark extents that are not set. Clamping would turn them into
  // ordinary coordinates, so they stay as they are.
  for (int32_t* value : {&r.xMin, &r.yMin, &r.xMax, &r.yMax})
    if (*value != kNoCoordinate && *value != -kNoCoordinate) bringNear(*value);
}

void requireLayer(int layer, const FileContents& contents) {
  // Layer 0 passes here, and the header must have set layerCount before.
  require(layer <= contents.layerCount, kNoSuchLayer);
}

/// An id of `kind`, 0 for none.
void requireId(int id, int kind, const FileContents& contents) {
  // The count covers the records met so far, so a reference can only lead to a record that came
  // earlier in the file. With 40 components read, 40 passes and 41 throws.
  require(id >= 0 && id <= contents.count[kind], kNoSuchRecord);
}

/// 0 the board, above 0 a footprint, below 0 minus a component.
void requireOwner(int owner, const FileContents& contents) {
  // An owner of -3 is held against the components as 3, an owner of 5 against the footprints as 5.
  requireId(std::abs(owner), owner < 0 ? kKindComponent : kKindFootprint, contents);
}

template <size_t n>
void terminate(char (&text)[n]) {
  // Text that fills the whole array loses its last character; shorter text is unchanged.
  text[n - 1] = 0;
}

void checkHeader(dbView& header, FileContents& contents) {
  // Checks of strategies and padstacks walk tables up to kMaxLayers with this count as a border,
  // so a value out of range is refused, not clamped.
  require(header.layerCount >= 1 && header.layerCount <= kMaxLayers, kLayerCount);
  require(header.viaPadstackCount >= 1 && header.viaPadstackCount <= kMaxViaPadstacks,
          kViaPadstackCount);
  require(header.drillSymbolCount <= kMaxDrillSymbols, kManyDrillSymbols);
  require(header.routingGrid >= 0 && header.viaGrid >= 0, kNegativeGrid);
  // The line before has refused negative values for the routing and via grids, so an upper bound
  // is enough here. The int{} gives both arguments of std::min the same type.
  header.routingGrid = std::min(int{header.routingGrid}, kLargestGrid);
  header.viaGrid = std::min(int{header.viaGrid}, kLargestGrid);
  header.placementGridX = std::min(int{header.placementGridX}, kLargestGrid);
  header.placementGridY = std::min(int{header.placementGridY}, kLargestGrid);
  header.detailGridX = std::min(int{header.detailGridX}, kLargestGrid);
  header.detailGridY = std::min(int{header.detailGridY}, kLargestGrid);
  require(header.displayUnit <= 6, kUnknownDisplayUnit);
  require(isPossibleUnit(header.baseUnitInches), kBadBaseUnit);
  require(std::isfinite(header.displayPerBase), kBadDisplayUnit);
  terminate(header.title);
  // The lower bound is 1, so a resolution of 0 does not remain.
  header.resolution = std::clamp(int{header.resolution}, 1, kFarthest);
  header.displayResolution = near(header.displayResolution);
  header.datumX = near(header.datumX);
  header.datumY = near(header.datumY);
  header.thermalGapA = spacing(header.thermalGapA);
  header.thermalGapB = spacing(header.thermalGapB);
  header.thermalSpoke = spacing(header.thermalSpoke);
  header.largeThermalGapA = spacing(header.largeThermalGapA);
  header.largeThermalGapB = spacing(header.largeThermalGapB);
  header.largeThermalSpoke = spacing(header.largeThermalSpoke);
  header.netLayerCount = std::clamp<int16_t>(header.netLayerCount, 0, kMaxLayers);
  header.strategyEntry = 0;
  // Stored after the range checks above; the checks of later records use both as limits.
  contents.layerCount = header.layerCount;
  contents.viaPadstackCount = header.viaPadstackCount;
}

void checkStrategy(DbSf& strategy, const FileContents& contents) {
  terminate(strategy.name);
  // Entries beyond the board's layers are lowered, while those of layers in use are refused
  // further down. With two layers, a 250 for layer 5 becomes 100, but a 250 for layer 2 throws.
  for (uint8_t* table : {strategy.layerDirection, strategy.layerCost, strategy.layerBottleneck})
    for (int layer = contents.layerCount + 1; layer <= kMaxLayers; layer++)
      table[layer] = std::min<uint8_t>(table[layer], kStrategyMaximum);  // not checked by puts
  // Both ends are included, hence the + 1 for the end pointer.
  const auto valid = [](const auto& table, int first, int last) {
    return std::all_of(table + first, table + last + 1,
                       [](uint8_t percent) { return percent <= kStrategyMaximum; });
  };
  bool isPossible = true;
  for (const auto* ofPasses :
       {&strategy.viaCost, &strategy.hopCost, &strategy.searchLimit, &strategy.iterate})
    isPossible &= valid(*ofPasses, 0, 4);
  // Entry 0 of the layer tables is left out, as layers count from 1 here.
  for (const auto* ofLayers :
       {&strategy.layerDirection, &strategy.layerCost, &strategy.layerBottleneck})
    isPossible &= valid(*ofLayers, 1, contents.layerCount);
  require(isPossible, kBadPercentage);

  // Map sizes may be 1 to 500 and overlaps 0 to 500, because an overlap of none is possible but a
  // map without squares is not.
  const auto isWindow = [](int least, auto... squares) {
    return ((squares >= least && squares <= kLargestWindow) && ...);
  };
  require(isWindow(1, strategy.mapWidth, strategy.mapHeight) &&
              isWindow(0, strategy.overlapX, strategy.overlapY),
          kBadWindow);
}

void checkPlacement(const DbPs& strategy) {
  // Entries 1 to 11 are looked at; entry 0 is not. Cluster counts have no upper limit here.
  for (int i = 1; i < 12; i++)
    require(strategy.percent1[i] >= 0 && strategy.percent1[i] <= kStrategyMaximum &&
                strategy.percent2[i] >= 0 && strategy.percent2[i] <= kStrategyMaximum &&
                strategy.clusterCount[i] >= 0,
            kBadPlacementStrategy);
}

void checkLayer(DbLev& layer, const FileContents& contents) {
  // checkRecord has counted this record already, so the first layer record gives position 0.
  const int position = contents.count[kKindLayer] - 1;
  // A layer in use must pair with one of the board's layers or 0. On a board of 4 layers the fifth
  // record has position 4 and may not name layer 6, while the sixth has position 5 and may.
  require(position > contents.layerCount || layer.pairedLayer <= contents.layerCount,
          kNoMirrorLayer);
  if (layer.pairedLayer > kMaxLayers) layer.pairedLayer = 0;  // for when there are more layers
  boundSpacings(layer.padToPad, layer.trackToPad, layer.trackToTrack, layer.viaToVia,
                layer.padToVia, layer.trackToVia, layer.spacing7, layer.size8);
}

bool isPadShape(const DbThruLev& level) {
  if (level.shape > kShapeAnnulus) return false;
  // A level without a shape, or with a zero among its extents, is accepted before the extents are
  // compared.
  if (level.shape == kShapeNone || !level.left || !level.bottom || !level.right || !level.top)
    return true;
  for (const int32_t extent : {level.left, level.bottom, level.right, level.top})
    if (extent < 0) return false;
  const bool even =
      level.left == level.bottom && level.left == level.right && level.left == level.top;
  // Four equal extents, such as 30, 30, 30, 30, suit any shape that got this far. Unequal ones,
  // such as 60, 30, 60, 30, are left to the shapes from kShapeOblong to kShapeOval.
  return even || (level.shape >= kShapeOblong && level.shape <= kShapeOval);
}

/// Shapes beyond the last layer count as soon as the board gets another one.
void checkPadstack(DbThru& padstack, const FileContents& contents) {
  for (int layer = 0; layer <= kMaxLayers; layer++) {
    DbThruLev& level = padstack.level[layer];
    level.flags &= uint8_t(~kPadSelected);
    // Has to come before isPadShape, which judges the extents as they will be kept.
    boundInFootprint(level.left, level.bottom, level.right, level.top, level.extraSize);
    if (isPadShape(level)) continue;
    // A bad shape on a layer in use refuses the file. On level 0 or beyond the last layer the
    // level is emptied instead.
    require(layer == 0 || layer > contents.layerCount, kBadPadShape);
    level = {};
  }
}

void checkFootprint(DbSym& footprint, FileContents& contents) {
  footprint.original = std::max(footprint.original, int16_t{0});
  bringNear(footprint.insertX, footprint.insertY);
  bringNear(footprint.reserved16[0], footprint.reserved16[1]);
  for (int i = 1; i <= footprint.padCount; i++) {
    DbSymPad& pad = footprint.pad[i];
    boundInFootprint(pad.x, pad.y);
    // Pads name their padstack by id from 1, so the padstacks must stand ahead of the footprints
    // in the file.
    require(pad.padstack >= 1 && pad.padstack <= contents.count[kKindPadstack],
            kPadWithoutPadstack);
    pad.flags &= ~kPadEdited;
  }
  // Appended once per footprint, in file order, and read back by footprint id. As ids start at 1,
  // the list needs an entry for 0 before the first footprint arrives.
  contents.padCount.push_back(footprint.padCount);
}

void checkPackage(const DbPack& package) {
  for (int i = 1; i <= package.pinCount; i++)
    require(package.pin[i].pinType < kReservedPinType, kUnknownPinType);
}

void checkComponent(DbComp& component, FileContents& contents) {
  // Must stay ahead of the uses of padCount below, which take this id as an index.
  requireId(component.footprint, kKindFootprint, contents);
  // An unknown package is dropped to 0 and the component stays, unlike an unknown footprint, which
  // refuses the file.
  if (component.package < 0 || component.package > contents.count[kKindPackage])
    component.package = 0;
  boundExtents(component);
  bringNear(component.x, component.y, component.clusterRadius);
  if (component.cluster < 0 || component.cluster > kMaxComponents) component.cluster = 0;
  // The flags for a free via or test point survive only on a component whose footprint has exactly
  // one pad.
  if (contents.padCount[component.footprint] != 1) component.freeVia &= ~kFreeViaOrTestPoint;
  contents.footprint.push_back(component.footprint);
  // Each component gets its own copy of its pads: a small file must not ask for all memory.
  constexpr int kMostPlacedPads = 2'000'000;
  // A running total over the components so far: 1000 components of 2000 pads reach the limit and
  // pass, and one more pad throws.
  contents.placedPads += contents.padCount[component.footprint];
  require(contents.placedPads <= kMostPlacedPads, kManyPads);
}

void checkNet(DbNet& net) {
  boundSizes(net.minWidth, net.connWidth, net.maxWidth);
  bringNear(net.minLength, net.maxLength);
}

void checkEnd(int component, int pin, const FileContents& contents) {
  requireId(component, kKindComponent, contents);
  // For component 0 the pin is not looked at. Otherwise pins count from 1 to the number of pads,
  // which is looked up only after the line above has accepted the component.
  require(component == 0 || (pin >= 1 && pin <= contents.padsOfComponent(component)), kNoSuchPin);
}

void checkConnection(DbConn& connection, const FileContents& contents) {
  checkEnd(connection.fromComp, connection.fromPin, contents);
  checkEnd(connection.toComp, connection.toPin, contents);
  // A connection needs a net, so 0 is refused here, though requireId would let it pass.
  require(connection.net >= 1 && connection.net <= contents.count[kKindNet], kNoSuchNet);
  boundExtents(connection);
  for (int i = 0; i < connection.cornerCount; i++) {
    DbCrn& corner = connection.corner[i];
    bringNear(corner.x, corner.y);
    boundSizes(corner.width);
    const bool isLast = i == connection.cornerCount - 1;  // no segment begins there
    // Has to precede requireLayer, which would otherwise refuse the file for a layer that no
    // segment uses.
    if (isLast && corner.layer > contents.layerCount) corner.layer = 0;
    requireLayer(corner.layer, contents);
    require(corner.via <= contents.viaPadstackCount, kPadstackForPadsOnly);
  }
}

void checkObstacle(DbObs& obstacle, const FileContents& contents) {
  // The last corner is read below at cornerCount - 1, which needs at least one.
  require(obstacle.cornerCount >= 1, kNoCorners);
  requireLayer(obstacle.layer, contents);
  boundSizes(obstacle.width, obstacle.clearance);
  bringNear(obstacle.fillPitch);
  boundExtents(obstacle);
  requireOwner(obstacle.owner, contents);
  if (obstacle.net > 0) requireId(obstacle.net, kKindNet, contents);
  // A negative net other than kNoNet is minus a pad number of the owner. If the owner has 8 pads,
  // -8 stays and -12 becomes kNoNet. requireOwner has to come first, since the owner picks the pad
  // count.
  if (obstacle.net < 0 && obstacle.net != kNoNet) {
    const int pads = obstacle.owner > 0 ? contents.padCount[obstacle.owner]
                                        : contents.padsOfComponent(-obstacle.owner);
    if (-obstacle.net > pads) obstacle.net = kNoNet;
  }
  for (int i = 0; i < obstacle.cornerCount; i++) {
    DbCrn& corner = obstacle.corner[i];
    // In a kObsGrid obstacle a corner may carry kNoCoordinate in either direction, and clamping
    // would lose that mark. Other kinds are clamped without exception.
    if (obstacle.kind != kObsGrid || corner.x != kNoCoordinate) bringNear(corner.x);
    if (obstacle.kind != kObsGrid || corner.y != kNoCoordinate) bringNear(corner.y);
    boundSizes(corner.width);
    if (corner.layer > contents.layerCount) corner.layer = 0;  // the shape's own layer counts
    if (corner.via > contents.viaPadstackCount) corner.via = 0;
  }
  // The third corner, which is the last one of a circle. It is read only after cornerCount == 3
  // has held.
  const DbCrn *first = obstacle.corner, *last = obstacle.corner + 2;
  const DbCrn& end = obstacle.corner[obstacle.cornerCount - 1];
  // More than kMaxCorners pass only for a closed outline whose end repeats its first corner. The
  // corners are compared after clamping.
  require(obstacle.cornerCount <= kMaxCorners ||
              (ObsIsClosed(&obstacle) && first->x == end.x && first->y == end.y),
          kManyCorners);
  // A circle is kept as three corners, the third on the same place as the first.
  require(!(obstacle.flags & kObsCircle) ||
              (obstacle.cornerCount == 3 && first->x == last->x && first->y == last->y),
          kOpenCircle);
}

void checkText(DbText& text, const FileContents& contents) {
  terminate(text.text);
  require(text.type <= kLastTextType, kUnknownTextType);
  requireLayer(text.layer, contents);
  boundSizes(text.strokeWidth, text.height, text.radius);
  bringNear(text.x, text.y);
  boundExtents(text);
  requireOwner(text.owner, contents);
  require(text.widthPercent >= 1 && text.widthPercent <= kMaxWidthPercent, kBadTextWidth);
  // Angles from minus one full turn up to, but not including, two full turns pass; the value is
  // not normalized.
  const auto turn = [](int angle) { return angle >= -kFullTurn && angle < 2 * kFullTurn; };
  require(turn(text.rotation) && turn(text.charAngle), kBadTextAngle);
}

/// Whether an attribute's reference leads anywhere. Kinds without tables are the design itself.
bool leadsSomewhere(int kind, int id, int least, const FileContents& contents) {
  // Layers are held against the header's layerCount and not the number of layer records, which may
  // include layers beyond the board's.
  if (kind == kKindLayer) return id >= 0 && id <= contents.layerCount;
  if (kind < kKindPadstack || kind > kKindText) return true;
  // The caller chooses whether 0 will do: the major reference needs a real record, so `least` is
  // 1, while the minor one may be 0.
  return id >= least && id <= contents.count[kind];
}

// A reference that leads nowhere gives false instead of an exception, so one stray attribute does
// not refuse the file. The value is bounded only when it holds a length.
bool checkAttribute(DbAttr& a, const FileContents& contents) {
  if (holdsLength(a)) boundSpacings(a.value);
  return leadsSomewhere(a.majorKind, a.majorId, 1, contents) &&
         leadsSomewhere(a.minorKind, a.minorId, 0, contents);
}

void checkReport(DbReport& report) {
  // Negative layer counts become 0 and large ones kMaxReportLayers.
  report.layerCount = std::clamp<int16_t>(report.layerCount, 0, kMaxReportLayers);
  bringNear(report.shiftX, report.shiftY);
}

void checkError(DbError& error, const FileContents& contents) {
  require(error.type >= 1 && error.type < kMarkerTypeEnd, kUnknownMarkerType);
  requireLayer(error.layer, contents);
  bringNear(error.x, error.y, error.actual, error.required);
  error.text = 0;  // its string is not in the file
}

/// An edit had created it when the editor ended, and put nothing into it yet.
bool isUnfinished(int kind, const AnyRecord& any) {
  // The kind is compared first in each line, since the cast is valid only for a record of that
  // kind.
  return (kind == kKindObstacle && static_cast<DbObs&>(any).cornerCount == 0) ||
         (kind == kKindError && static_cast<DbError&>(any).type == 0) ||
         (kind == kKindDcode && static_cast<DbDcode&>(any).number == 0);
}

}  // namespace

int recordLimit(int kind) {
  switch (kind) {
    case kKindPadstack:
      return kMaxPadstacks;
    case kKindFootprint:
      return kMaxFootprints;
    case kKindPackage:
      return kMaxPackages;
    case kKindNet:
      return kMaxNets;
    case kKindDcode:
      return kMaxDcodes;
    default:
      return kMaxComponents;  // which is as many as connections, obstacles and texts
  }
}

bool checkRecord(int kind, void* record, FileContents& contents) {
  const AnyRecord any{record};
  // Comes before the count, so an unfinished record does not raise the number that later ids are
  // held against.
  if (isUnfinished(kind, any)) return false;
  // The count includes this record, so exactly recordLimit(kind) of them pass and the next one
  // throws.
  require(++contents.count[kind] <= recordLimit(kind), kManyRecords);
  switch (kind) {
    case kKindHeader:
      require(contents.count[kind] == 1, kTwoHeaders);
      // Records checked before the header would have been measured against layer and padstack
      // counts that were not set yet.
      require(std::all_of(contents.count + kKindRoutingStrategy, contents.count + kKindUnknown,
                          [](int count) { return count == 0; }),
              kLateHeader);
      checkHeader(any, contents);
      break;
    case kKindRoutingStrategy:
      checkStrategy(any, contents);
      break;
    case kKindPlacementStrategy:
      checkPlacement(any);
      break;
    case kKindLayer:
      checkLayer(any, contents);
      break;
    case kKindPadstack:
      checkPadstack(any, contents);
      break;
    case kKindFootprint:
      checkFootprint(any, contents);
      break;
    case kKindPackage:
      checkPackage(any);
      break;
    case kKindComponent:
      checkComponent(any, contents);
      break;
    case kKindNet:
      checkNet(any);
      break;
    case kKindConnection:
      checkConnection(any, contents);
      break;
    case kKindObstacle:
      checkObstacle(any, contents);
      break;
    case kKindText:
      checkText(any, contents);
      break;
    case kKindAttribute:
      return checkAttribute(any, contents);
    case kKindReport:
      checkReport(any);
      break;
    case kKindError:
      checkError(any, contents);
      break;
    case kKindDcode: {
      // Binding to a DbDcode reference is what picks the type of the conversion.
      DbDcode& dcode = any;
      require(dcode.number >= kFirstDcode && dcode.number <= kMaxDcodes, kBadApertureNumber);
      bringNear(dcode.width, dcode.height);
      break;
    }
    case kKindPinMap:
      // A pin map without a component is reported as false, as an unfinished record is, but it has
      // been counted by then.
      return static_cast<DbPinMap*>(record)->component != 0;
    default:
      break;
  }
  return true;
}
