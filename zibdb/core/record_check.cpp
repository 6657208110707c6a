/*
 * Checks the records of a board file one at a time as they arrive and throws BadFile with a reason
 * at the first impossible value. checkRecord counts the record, picks the check for its kind and
 * answers false for an attribute or pin map entry that leads nowhere. FileContents carries what
 * earlier records established, such as the layer count, the number of records of each kind and the
 * pads of each footprint. Later records are measured against it, so the header must come first and
 * a record must follow those it refers to. Some lesser flaws are corrected in the record instead
 * of being refused.
 */
#include "zibdb/core/record_check.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "zibdb/core/report_table.h"

namespace {

/// Far beyond any board, and small enough for sums of three.
constexpr int32_t kFarthest = 1 << 29;
constexpr int32_t kLargestGrid = 1 << 21;  ///< the board moves by as much to come onto it
constexpr double kSmallestUnit = 1e-9, kLargestUnit = 1e3;  ///< inches
constexpr int kStrategyMaximum = 100;                       ///< percent
constexpr int kLastObstacleKind = 21, kLastTextType = 8, kLastErrorType = 34;
constexpr int kFirstDcode = 10;
constexpr int kMaxWidthPercent = 1000;
constexpr int kReservedPinType = 0x80;

/// A record as whatever its check expects.
struct AnyRecord {
  void* record;
  template <class Record>
  operator Record&() const {
    // The parameter type of the called check decides what Record is, and nothing compares it with
    // the kind. Each case in checkRecord therefore has to pass its record to the check that
    // belongs to that kind.
    return *static_cast<Record*>(record);
  }
};

// The exception keeps the reason as the message, worded as a clause in which "it" is the file.
void require(bool holds, const char* reason) {
  if (!holds) throw BadFile{reason};
}

// Both bounds are included. The limit is 536870912, so three such values add up to 1610612736,
// still below the 32-bit maximum of 2147483647.
bool isNear(int32_t value) { return value >= -kFarthest && value <= kFarthest; }

// One value out of range is enough to refuse the record; the message does not tell which.
template <class... Values>
void requireNear(Values... values) {
  require((isNear(values) && ...), "something lies far outside every board");
}

void requireSize(int32_t value) {
  require(value >= 0 && value <= kFarthest, "a width or size is impossible");
}

// The marker kNoCoordinate is accepted with either sign, so extents that hold it instead of a real
// place are not refused as too far away.
template <class Record>
void requireExtents(const Record& r) {
  const auto valid = [](int32_t v) {
    return isNear(v) || v == kNoCoordinate || v == -kNoCoordinate;
  };
  require(valid(r.xMin) && valid(r.yMin) && valid(r.xMax) && valid(r.yMax),
          "something lies far outside every board");
}

// Layer 0 passes as well. The limit is the layer count of this board, known once checkHeader has
// run.
void requireLayer(int layer, const FileContents& contents) {
  require(layer <= contents.layerCount, "something lies on a layer that does not exist");
}

/// An id of `kind`, 0 for none.
void requireId(int id, int kind, const FileContents& contents) {
  // The count covers only the records read so far, so a reference to a record further on in the
  // file is refused.
  require(id >= 0 && id <= contents.count[kind], "a record refers to one that does not exist");
}

/// 0 the board, above 0 a footprint, below 0 minus a component.
void requireOwner(int owner, const FileContents& contents) {
  // Owner -7 is looked up as component 7 and owner 7 as footprint 7. Owner 0 passes as id 0, which
  // requireId accepts.
  requireId(std::abs(owner), owner < 0 ? kKindComponent : kKindFootprint, contents);
}

// A text that fills its array loses its last character, but code that reads up to the zero then
// stops inside the array.
template <size_t n>
void terminate(char (&text)[n]) {
  text[n - 1] = 0;
}

void checkHeader(dbView& header, FileContents& contents) {
  require(header.layerCount >= 1 && header.layerCount <= kMaxLayers,
          "its number of layers is impossible");
  require(header.viaPadstackCount >= 1 && header.viaPadstackCount <= kMaxViaPadstacks,
          "its number of via padstacks is impossible");
  require(header.drillSymbolCount <= kMaxDrillSymbols, "it has too many drill symbols");
  require(header.routingGrid >= 0 && header.viaGrid >= 0, "its grid is negative");
  for (const int grid :
       {int{header.routingGrid}, int{header.viaGrid}, int{header.placementGridX},
        int{header.placementGridY}, int{header.detailGridX}, int{header.detailGridY}})
    require(grid <= kLargestGrid, "its grid is larger than a board");
  require(header.displayUnit <= 6, "its display unit is unknown");
  // Both comparisons are false for a NaN, so it is refused here too. displayPerBase has no range
  // of its own and needs the isfinite test.
  require(header.baseUnitInches >= kSmallestUnit && header.baseUnitInches <= kLargestUnit,
          "its base unit is impossible");
  require(std::isfinite(header.displayPerBase), "its display unit is impossible");
  requireNear(int{header.resolution}, int{header.datumX}, int{header.datumY},
              int{header.displayResolution});
  terminate(header.title);
  // From here on values are corrected, not refused: a resolution of 0 or less becomes 1, and
  // netLayerCount is brought into 0 to kMaxLayers.
  header.resolution = std::max(1, int{header.resolution});
  header.netLayerCount = std::clamp<int16_t>(header.netLayerCount, 0, kMaxLayers);
  header.strategyEntry = 0;
  // requireLayer, checkPadstack and the via test in checkConnection rely on these two numbers.
  contents.layerCount = header.layerCount;
  contents.viaPadstackCount = header.viaPadstackCount;
}

void checkStrategy(DbSf& strategy) {
  terminate(strategy.name);
  const auto within = [](uint8_t percent) { return percent <= kStrategyMaximum; };
  const auto valid = [&](const auto& table) {
    // Entry 0 is left out of the check. The percentages are unsigned, so the upper bound is
    // enough.
    return std::all_of(std::begin(table) + 1, std::end(table), within);
  };
  require(valid(strategy.viaCost) && valid(strategy.hopCost) && valid(strategy.searchLimit) &&
              valid(strategy.layerDirection) && valid(strategy.layerCost),
          "a routing strategy holds an impossible percentage");
}

// Entries 1 to 11 are checked and entry 0 is not. These values can be negative, hence the lower
// bounds.
void checkPlacement(const DbPs& strategy) {
  for (int i = 1; i < 12; i++)
    require(strategy.percent1[i] >= 0 && strategy.percent1[i] <= kStrategyMaximum &&
                strategy.percent2[i] >= 0 && strategy.percent2[i] <= kStrategyMaximum &&
                strategy.clusterCount[i] >= 0,
            "the placement strategy holds an impossible value");
}

void checkLayer(const DbLev& layer) {
  // The limit is kMaxLayers and not the layer count of the board: a padstack has levels up to
  // kMaxLayers, and mirroring uses the paired layer as an index into them.
  require(layer.pairedLayer <= kMaxLayers, "a layer is paired with one that does not exist");
  requireNear(layer.padToPad, layer.trackToPad, layer.trackToTrack, layer.viaToVia, layer.padToVia,
              layer.trackToVia, layer.spacing7, layer.size8);
}

bool isPadShape(const DbThruLev& level) {
  if (!isNear(level.extraSize) || level.shape > kShapeAnnulus) return false;
  // A level without a shape, or with a side of 0, passes before the sides are compared.
  if (level.shape == kShapeNone || !level.left || !level.bottom || !level.right || !level.top)
    return true;
  for (const int32_t extent : {level.left, level.bottom, level.right, level.top})
    if (extent < 0 || extent > kFarthest) return false;
  // Unequal sides are for the kinds from kShapeOblong to kShapeOval only. Sides of 10, 10, 20, 10
  // pass for those and fail for a round pad, which needs four equal ones.
  const bool even =
      level.left == level.bottom && level.left == level.right && level.left == level.top;
  return even || (level.shape >= kShapeOblong && level.shape <= kShapeOval);
}

/// Shapes beyond the last layer count as soon as the board gets another one.
void checkPadstack(DbThru& padstack, const FileContents& contents) {
  for (int layer = 0; layer <= kMaxLayers; layer++) {
    DbThruLev& level = padstack.level[layer];
    // The selection mark belongs to a session and is not taken over from the file.
    level.flags &= uint8_t(~kPadSelected);
    if (isPadShape(level)) continue;
    // On a board of 4 layers a bad shape on level 3 refuses the file, while one on level 6 or on
    // level 0 is emptied.
    require(layer == 0 || layer > contents.layerCount, "a padstack has an impossible shape");
    level = {};
  }
}

void checkFootprint(DbSym& footprint, FileContents& contents) {
  require(footprint.original >= 0, "a footprint refers to one that does not exist");
  requireNear(footprint.insertX, footprint.insertY);
  requireNear(footprint.reserved16[0], footprint.reserved16[1]);
  for (int i = 1; i <= footprint.padCount; i++) {
    DbSymPad& pad = footprint.pad[i];
    requireNear(pad.x, pad.y);
    // Padstack 0 is no choice for a pad, unlike the references that go through requireId.
    require(pad.padstack >= 1 && pad.padstack <= contents.count[kKindPadstack],
            "a pad has a padstack that does not exist");
    pad.flags &= ~kPadEdited;
  }
  // Added in the order of the footprints, so that the list can be indexed by footprint id. Since
  // ids start at 1, an entry for 0 has to be there beforehand.
  contents.padCount.push_back(footprint.padCount);
}

void checkPackage(const DbPack& package) {
  for (int i = 1; i <= package.pinCount; i++)
    require(package.pin[i].pinType < kReservedPinType, "a pin is of an unknown type");
}

void checkComponent(DbComp& component, FileContents& contents) {
  // Must come before padCount is indexed with the footprint further down. 0 passes for both
  // references and stands for none.
  requireId(component.footprint, kKindFootprint, contents);
  requireId(component.package, kKindPackage, contents);
  requireExtents(component);
  requireNear(component.x, component.y, component.clusterRadius);
  // An impossible cluster only costs the component its cluster; the file is still accepted.
  if (component.cluster < 0 || component.cluster > kMaxComponents) component.cluster = 0;
  // The mark stays only with a component whose footprint has exactly one pad.
  if (contents.padCount[component.footprint] != 1) component.freeVia &= ~kFreeViaOrTestPoint;
  // Added in the order of the components, like the pad counts of the footprints.
  contents.footprint.push_back(component.footprint);
}

void checkNet(const DbNet& net) {
  requireSize(net.minWidth);
  requireSize(net.connWidth);
  requireSize(net.maxWidth);
  requireNear(net.minLength, net.maxLength);
}

// Component 0 means that the end is at no component, and its pin is then ignored. At a component
// with 8 pads, pins 1 to 8 are valid.
void checkEnd(int component, int pin, const FileContents& contents) {
  requireId(component, kKindComponent, contents);
  require(component == 0 || (pin >= 1 && pin <= contents.padsOfComponent(component)),
          "a connection ends at a pin that does not exist");
}

void checkConnection(const DbConn& connection, const FileContents& contents) {
  checkEnd(connection.fromComp, connection.fromPin, contents);
  checkEnd(connection.toComp, connection.toPin, contents);
  // A connection must have a net, so 0 is refused here although requireId would let it pass.
  require(connection.net >= 1 && connection.net <= contents.count[kKindNet],
          "a connection belongs to a net that does not exist");
  requireExtents(connection);
  for (int i = 0; i < connection.cornerCount; i++) {
    const DbCrn& corner = connection.corner[i];
    requireNear(corner.x, corner.y);
    requireSize(corner.width);
    requireLayer(corner.layer, contents);
    // Via 0 passes. The padstacks up to viaPadstackCount are the ones a via may use; those after
    // them are for pads.
    require(corner.via <= contents.viaPadstackCount, "a via has a padstack that is for pads only");
  }
}

void checkObstacle(DbObs& obstacle, const FileContents& contents) {
  require(obstacle.cornerCount >= 1, "a shape has no corners");
  require(obstacle.kind <= kLastObstacleKind, "a shape is of an unknown kind");
  requireLayer(obstacle.layer, contents);
  requireSize(obstacle.width);
  requireSize(obstacle.clearance);
  requireNear(obstacle.fillPitch);
  requireExtents(obstacle);
  // Has to precede the net, whose check uses the owner as an index.
  requireOwner(obstacle.owner, contents);
  if (obstacle.net > 0) requireId(obstacle.net, kKindNet, contents);
  // A negative net other than kNoNet is minus the number of a pad of the owner. For a footprint
  // with 8 pads, -3 is kept and -9 becomes kNoNet.
  if (obstacle.net < 0 && obstacle.net != kNoNet) {
    const int pads = obstacle.owner > 0 ? contents.padCount[obstacle.owner]
                                        : contents.padsOfComponent(-obstacle.owner);
    if (-obstacle.net > pads) obstacle.net = kNoNet;
  }
  for (int i = 0; i < obstacle.cornerCount; i++) {
    const DbCrn& corner = obstacle.corner[i];
    // A grid may leave out one coordinate of a corner with kNoCoordinate, which MirrorObs also
    // keeps as it is. For other kinds the marker gets no exception.
    if (obstacle.kind != kObsGrid || corner.x != kNoCoordinate) requireNear(corner.x);
    if (obstacle.kind != kObsGrid || corner.y != kNoCoordinate) requireNear(corner.y);
    requireSize(corner.width);
    requireLayer(corner.layer, contents);
  }
  // The third corner is read only once the count is known to be 3, thanks to the order of the
  // conditions. Corner 1 is the centre and has no rule of its own.
  const DbCrn *first = obstacle.corner, *last = obstacle.corner + 2;
  require(!(obstacle.flags & kObsCircle) ||
              (obstacle.cornerCount == 3 && first->x == last->x && first->y == last->y),
          "a circle is not closed");
}

void checkText(DbText& text, const FileContents& contents) {
  terminate(text.text);
  require(text.type <= kLastTextType, "a text is of an unknown type");
  requireLayer(text.layer, contents);
  requireSize(text.strokeWidth);
  requireSize(text.height);
  requireSize(text.radius);
  requireNear(text.x, text.y);
  requireExtents(text);
  requireOwner(text.owner, contents);
  require(text.widthPercent >= 1 && text.widthPercent <= kMaxWidthPercent,
          "a text has an impossible width");
  // Angles may lie up to one full turn below 0 and less than one full turn above the usual range;
  // they are accepted but not reduced.
  const auto turn = [](int angle) { return angle >= -kFullTurn && angle < 2 * kFullTurn; };
  require(turn(text.rotation) && turn(text.charAngle), "a text has an impossible angle");
}

/// Whether an attribute's reference leads anywhere. Kinds without tables are the design itself.
bool leadsSomewhere(int kind, int id, int least, const FileContents& contents) {
  if (kind == kKindLayer) return id >= 0 && id <= contents.layerCount;
  // Depends on the order of the kinds: those from kKindPadstack to kKindText are the ones whose
  // count is compared.
  if (kind < kKindPadstack || kind > kKindText) return true;
  return id >= least && id <= contents.count[kind];
}

void checkReport(const DbReport& report) {
  require(report.layerCount >= 0 && report.layerCount <= kMaxReportLayers,
          "a report has too many layers");
  requireNear(report.shiftX, report.shiftY);
}

// The layer may be 0, but the type starts at 1.
void checkError(DbError& error, const FileContents& contents) {
  require(error.type >= 1 && error.type <= kLastErrorType, "an error marker is of an unknown type");
  requireLayer(error.layer, contents);
  requireNear(error.x, error.y, error.actual, error.required);
  error.text = 0;  // its string is not in the file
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
  // Counting comes before the check, so the count equals the id of the record at hand, and a
  // record may refer to its own id. The limit itself is still allowed.
  require(++contents.count[kind] <= recordLimit(kind), "it holds more than a board can");
  const AnyRecord any{record};
  switch (kind) {
    case kKindHeader:
      require(contents.count[kind] == 1, "it has two headers");
      // The header supplies the layer count and the number of via padstacks, so no record of the
      // kinds counted here may have come before it.
      require(std::all_of(contents.count + kKindRoutingStrategy, contents.count + kKindUnknown,
                          [](int count) { return count == 0; }),
              "its header comes too late");
      checkHeader(any, contents);
      break;
    case kKindRoutingStrategy:
      checkStrategy(any);
      break;
    case kKindPlacementStrategy:
      checkPlacement(any);
      break;
    case kKindLayer:
      checkLayer(any);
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
    case kKindAttribute: {
      const DbAttr& a = any;
      // The major reference needs a real record, so its id starts at 1; the minor one may be 0. A
      // failure gives false and does not refuse the file.
      return leadsSomewhere(a.majorKind, a.majorId, 1, contents) &&
             leadsSomewhere(a.minorKind, a.minorId, 0, contents);
    }
    case kKindReport:
      checkReport(any);
      break;
    case kKindError:
      checkError(any, contents);
      break;
    case kKindDcode: {
      const DbDcode& dcode = any;
      require(dcode.number >= kFirstDcode && dcode.number <= kMaxDcodes,
              "an aperture has an impossible number");
      requireNear(dcode.width, dcode.height);
      break;
    }
    case kKindPinMap:
      // An entry without a component is answered with false, like an attribute that leads nowhere.
      return static_cast<DbPinMap*>(record)->component != 0;
    default:
      break;
  }
  return true;
}
