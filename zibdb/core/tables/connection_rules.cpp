// What a connection must keep to when it is stored: ends on their pads, extents around its
// copper, flags that follow from its net.
#include "zibdb/board_tables.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/core/tables/connection_table.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/extents.h"
#include "zibdb/geometry.h"
#include "zibdb/layer_table.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/pin.h"

namespace {

/// Arcs whose ends lie at more different distances from the centre are no arcs.
constexpr double kArcTolerance = 4.0;
// ConnNetFlagsUpdate clears these and works them out anew. kConnNoShove can also come from the
// shape of the track, so the shape has to be looked at again each time.
constexpr int kFlagsFromNet = kConnNoShove | kConnNoRipUp | kConnNetAttribute | kConnHighlighted;

ConnectionTable& connections(int place = __builtin_LINE()) {
  return *requireDb(5239202, place).connections;
}

const DbNet& netOf(const DbConn& record) {
  const DbNet* net = activeDb->nets->records.at(record.net);
  // An id can be valid while its record is not there yet during an edit, so both are tested before
  // the reference is returned.
  if (!activeDb->nets->records.has(record.net) || !net) ComErrInt(5239051, record.net);
  return *net;
}

void checkComponents(const DbConn& record, int count) {
  // 0 stands for an end without a component. The caller chooses the upper limit: the present count
  // in ConnPutChecked, the highest possible id in ConnPut.
  for (const int component : {record.fromComp, record.toComp}) {
    if (component < 0 || component > count) ComErrInt(5239057, component);
  }
}

void checkCorners(const DbConn& record) {
  const dbView& header = activeDb->header;
  if (record.cornerCount < 0 || record.cornerCount > kMaxCorners) {
    ComErrInt(5239021, record.cornerCount);
  }
  for (int i = 0; i < record.cornerCount; ++i) {
    const DbCrn& corner = record.corner[i];
    // A corner's layer belongs to the track that leaves it. None leaves the last corner, so its
    // layer is not checked, but its via is.
    if (i < record.cornerCount - 1 && corner.layer > header.layerCount) {
      ComErrInt(5239023, corner.layer);
    }
    if (corner.via > header.viaPadstackCount) ComErrInt(5239025, corner.via);
  }
}

/// A straight unrouted way between the two ends.
void makeDirect(DbConn& record) {
  const DbNet& net = netOf(record);
  // Two corners with layer 0 on the first are the form of an unrouted connection, by which
  // completeRecord recognises it.
  record.cornerCount = 2;
  record.corner[0] = record.corner[1] = {};
  const auto place = [](int component, int pin, DbCrn& corner) {
    // An end without a component keeps the origin as its place.
    if (component == 0) return;
    const Point pad = padPlace(*CompGetPtr(component), pin);
    corner.x = pad.x;
    corner.y = pad.y;
  };
  place(record.fromComp, record.fromPin, record.corner[0]);
  place(record.toComp, record.toPin, record.corner[1]);
  // The first width that is set wins: with connWidth 0, minWidth 0 and maxWidth 12 the result is
  // 12.
  record.corner[0].width = net.connWidth != 0  ? net.connWidth
                           : net.minWidth != 0 ? net.minWidth
                                               : net.maxWidth;
}

void checkArcs(DbConn& record) {
  // A centre lies between the two ends of its arc, so the first and the last corner cannot be one.
  for (int i = 1; i < record.cornerCount - 1; ++i) {
    DbCrn& centre = record.corner[i];
    if (!(centre.flags & kCornerArc)) continue;
    const auto distanceTo = [&](const DbCrn& end) {
      return std::hypot(double(end.x) - centre.x, double(end.y) - centre.y);
    };
    const double difference = distanceTo(record.corner[i - 1]) - distanceTo(record.corner[i + 1]);
    // With the centre at the origin, ends at (10, 0) and (0, 13) differ by 3 and remain an arc;
    // (10, 0) and (0, 15) differ by 5, and the centre is taken out.
    if (std::abs(difference) > kArcTolerance) {
      ConnCrnDelete(&record, i, 1);
    } else {
      // The centre is not on the track, so it cannot hold a via.
      centre.via = 0;
    }
  }
}

void completeRecord(DbConn& record) {
  const int pending = activeDb->header.flags & (kPendingReconnect | kPendingNetSegments);
  if (record.cornerCount > 1) {
    // An unrouted connection follows the present connection width of its net.
    if (record.cornerCount == 2 && record.corner[0].layer == 0) {
      record.corner[0].width = netOf(record).connWidth;
    }
    // The extents must be current before the board is widened by them.
    ConnCalcMinMax(&record);
    DbExtendMinMax(record.xMin, record.yMin);
    DbExtendMinMax(record.xMax, record.yMax);
  } else if (!pending) {
    makeDirect(record);
  }
  if (record.flags & kConnArc) checkArcs(record);
}

/// Whether two points are the same to the eye.
bool sameInDisplayUnits(Point a, Point b) {
  const int unit = activeDb->header.resolution;
  // Integer division drops what lies below one unit: with a unit of 10, 41 and 49 are the same, 49
  // and 50 are not.
  return a.x / unit == b.x / unit && a.y / unit == b.y / unit;
}

/// Moves an end that has come off its pad back onto it.
void attachEnd(int component, int pin, DbCrn& corner) {
  constexpr int kWillBeRebuilt = kPendingReconnect | kPendingConnections | kPendingNetSegments;
  // While connections are due to be rebuilt, their ends stay untouched.
  if (component == 0 || (activeDb->header.flags & kWillBeRebuilt)) return;
  const Point pad = padPlace(*CompGetPtr(component), pin);
  const bool turnedFreely = CompGetPtr(component)->rotation % kQuarterTurn != 0;
  // At odd angles an end in the same display unit as its pad is left alone, so small differences
  // do not move tracks. At quarter turns it is set exactly onto the pad.
  if (turnedFreely && sameInDisplayUnits(pad, {corner.x, corner.y})) return;
  corner.x = pad.x;
  corner.y = pad.y;
}

/// Attaches the ends that differ from those stored.
void attachEnds(DbConn& record, const DbConn* stored) {
  if (record.cornerCount == 0) return;
  const auto differs = [](const DbCrn& a, const DbCrn& b) { return a.x != b.x || a.y != b.y; };
  // Without stored corners there is nothing to compare with, and both ends are attached.
  const bool known = stored && stored->cornerCount > 0;
  DbCrn& first = record.corner[0];
  // An end with the same component, pin and place as in the table is left where it is, even if it
  // lies off the pad.
  if (!known || record.fromComp != stored->fromComp || record.fromPin != stored->fromPin ||
      differs(first, stored->corner[0])) {
    attachEnd(record.fromComp, record.fromPin, first);
  }
  DbCrn& last = record.corner[record.cornerCount - 1];
  if (!known || record.toComp != stored->toComp || record.toPin != stored->toPin ||
      differs(last, stored->corner[stored->cornerCount - 1])) {
    attachEnd(record.toComp, record.toPin, last);
  }
}

using ViaSizes = decltype(ConnectionTable::viaSizes);

void measure(DbConn& record, const ViaSizes& vias) {
  if (record.cornerCount == 0) return;
  Extents extents;
  extents.addCorners(record.corner, record.cornerCount);
  int widest = 0;
  for (int i = 0; i < record.cornerCount; ++i) {
    const DbCrn& corner = record.corner[i];
    // The last corner has no track leaving it, so its width does not count; its via does.
    if (i < record.cornerCount - 1) widest = std::max(widest, corner.width);
    if (corner.via < vias.size()) widest = std::max(widest, vias[corner.via]);
  }
  // The corners lie on the middle of the track, so half the widest size is added on each side: a
  // track of 10 with a via of 30 grows the extents by 15.
  extents.grow(widest / 2);
  extents.storeIn(record);
}

/// Sizes of the via padstacks over the layers that carry copper. When they change, the connections
/// reach as far as their vias do now.
const ViaSizes& viaSizes() {
  dbView& header = activeDb->header;
  auto& [records, byNet, pins, sizes] = *activeDb->connections;
  // The sizes are worked out again only after they were marked as stale; other calls return them
  // at once.
  if (!(header.marks & kMarkViaSizesStale)) return sizes;
  header.marks &= ~kMarkViaSizesStale;
  // Starts from empty sizes and keeps the former ones, to tell below whether something changed.
  const ViaSizes former = std::exchange(sizes, {});
  for (int via = 1; via <= header.viaPadstackCount; ++via) {
    for (int layer = 1; layer <= header.layerCount; ++layer) {
      if (!carriesTracks(layer)) continue;
      // `left` is half a width. With 15 on one copper layer and 20 on another, the via counts as
      // 40.
      sizes[via] = std::max(sizes[via], 2 * ThruGetLevPtr(via, layer)->left);
    }
  }
  // Equal sizes make the loop start at 0, so it does nothing. Otherwise the stored records are
  // measured in place, without going through ConnPut.
  for (int id = sizes == former ? 0 : records.count(); id >= 1; --id)
    if (DbConn* const connection = records.at(id)) measure(*connection, sizes);
  return sizes;
}

/// The flags of a connection that its net's flags give it.
int flagsFromNet(const DbNet& net) {
  int flags = 0;
  if (net.flags & kNetNoShove) flags |= kConnNoShove;
  if (net.flags & kNetNoRipUp) flags |= kConnNoRipUp;
  if (net.flags & kNetHighlighted) flags |= kConnHighlighted;
  if (net.flags & (kNetLayerWidths | kNetLayerSpacings)) flags |= kConnNetAttribute;
  return flags;
}

/// Tracks that change their width or have arcs stay where they are.
int flagsFromShape(const DbConn& record, const DbNet& net) {
  int flags = 0;
  for (int i = 0; i < record.cornerCount - 1; ++i) {
    const DbCrn& here = record.corner[i];
    if (here.flags & kCornerArc) flags |= kConnArc | kConnNoShove;
    // The last track has no next one to compare its width with.
    if (i >= record.cornerCount - 2) continue;
    const DbCrn& next = record.corner[i + 1];
    // A net with widths by layer may go from 10 to 8 where the layer changes. The same step within
    // one layer keeps the track from being shoved.
    const bool mayDiffer = (net.flags & kNetLayerWidths) && here.layer != next.layer;
    if (here.width != next.width && !mayDiffer) flags |= kConnNoShove;
  }
  return flags;
}

bool isAtFreeVia(int component) {
  const DbComp* record = activeDb->components->records.at(component);
  return record && isFreeVia(*record);
}

bool isNotSelectable(int component) {
  const DbComp* record = activeDb->components->records.at(component);
  return record && (record->flags & kCompNotSelectable);
}

/// It or one of its parts, whatever its net says.
bool isSwitchedOff(const DbConn& record) {
  return (record.flags & kConnNoSweep) || isNotSelectable(record.fromComp) ||
         isNotSelectable(record.toComp);
}

int selectableFlag(const DbConn& record, const DbNet& net) {
  return (net.flags & kNetNotSelectable) || isSwitchedOff(record) ? kConnNotSelectable : 0;
}

/// A net without minimum or maximum width takes that of its first track.
void completeNetWidths(int id, const DbConn& record) {
  for (int i = 0; i < record.cornerCount - 1; ++i) {
    const int width = record.corner[i].width;
    // Tracks without a width tell nothing; the first one that has a width fills whatever is
    // missing, and the function returns.
    if (width == 0) continue;
    // Works on a copy and stores it through NetPut, which therefore sees the change.
    DbNet net = *NetGetPtr(id);
    if (net.minWidth == 0) net.minWidth = width;
    if (net.maxWidth == 0) net.maxWidth = width;
    return NetPut(id, &net);
  }
}

}  // namespace

// Checks and completes the record, stores it through ConnPut and enters it in the list of its net.
// The caller's record is changed on the way. The result is 0 when the connection was deleted
// instead.
int ConnPutChecked(int id, DbConn* record) {
  ConnectionTable& table = connections();
  if (!table.records.has(id)) ComErrInt(5239084, id);
  // Called for its check of the net alone.
  netOf(*record);
  checkCorners(*record);
  checkComponents(*record, activeDb->header.componentCount);
  if (!activeDb->extentsTrusted) {
    // A missing path has to be made before the ends are attached. Both steps come before ConnPut,
    // as attachEnds compares with the record still in the table.
    completeRecord(*record);
    attachEnds(*record, table.records.at(id));
  }
  // A connection that has a component at neither end is removed, not stored.
  if (record->fromComp == 0 && record->toComp == 0) {
    ConnDelete(id);
    return 0;
  }
  ConnPut(id, record);
  // ConnPut does not touch the list by net, so a new connection is entered here, and only once.
  if (!table.byNet.lists(id, record->net)) table.byNet.add(id, record->net);
  return 1;
}

void ConnPut(int id, DbConn* record) {
  ConnectionTable& table = connections();
  if (!table.records.has(id)) ComErrInt(5239085, id);
  checkCorners(*record);
  // While deletions are pending, records hold component ids from before, which may lie above the
  // present count.
  checkComponents(*record, kMaxComponents);
  if (!activeDb->extentsTrusted) {
    // With trusted extents neither extents nor flags are worked out, and the record is stored as
    // it came.
    ConnCalcMinMax(record);
    connSetFlags(record);
  }
  table.records.store(id, *record);
  // Cleared in the stored record alone; the caller's copy keeps the flag.
  table.records.at(id)->flags &= ~kConnThroughPlane;
  table.pins.add(id, *record);
  // A track at a free via can change the net of that via, so the stored result no longer counts as
  // valid.
  if (isAtFreeVia(record->fromComp) || isAtFreeVia(record->toComp)) {
    activeDb->header.marks &= ~kMarkFreeViaNetsValid;
  }
}

void ConnCalcMinMax(DbConn* record) {
  connections();
  // viaSizes may measure all stored connections again, but this record can be a copy outside the
  // table and needs its own turn.
  measure(*record, viaSizes());
}

void followViaSizes() {
  connections();
  viaSizes();
}

void connSetFlags(DbConn* record) {
  connections();
  const DbNet& net = netOf(*record);
  // Connections of two corners are passed over, so a direct one may keep the width 0.
  for (int i = 0; i < record->cornerCount - 1 && record->cornerCount > 2; ++i) {
    int& width = record->corner[i].width;
    if (width > 0) continue;
    if (net.connWidth <= 0) ComErrExpect(5239095);
    width = net.connWidth;
  }
  // Flags outside this mask are not taken from the record but derived from net, shape and parts,
  // so setting one of them by hand does not last.
  constexpr int kOwnFlags = 0xFF00 | kConnVisited | kConnNoSweep;
  int flags = record->flags & kOwnFlags;
  flags |= flagsFromNet(net) | flagsFromShape(*record, net);
  record->flags = int16_t(flags | selectableFlag(*record, net));

  // This comes last because it stores the net that `net` refers to.
  if (net.minWidth == 0 || net.maxWidth == 0) completeNetWidths(record->net, *record);
}

void ConnNetFlagsUpdate(int net, const DbNet* record) {
  ConnectionTable& table = connections();
  if (!activeDb->nets->records.has(net)) ComErrInt(5239564, net);
  // Uses the net record passed in rather than the stored one, and changes the flags in place
  // without measuring or storing the connections again.
  for (int id = table.byNet.first(net); id != 0; id = table.byNet.next(id)) {
    DbConn* connection = table.records.at(id);
    const int kept = connection->flags & ~(kFlagsFromNet | kConnNotSelectable);
    connection->flags =
        int16_t(kept | flagsFromNet(*record) | flagsFromShape(*connection, *record) |
                selectableFlag(*connection, *record));
  }
}

bool hidesGaps(const DbConn& connection) {
  if (!(connection.flags & kConnNotSelectable)) return false;
  const DbNet* net = activeDb->nets->records.at(connection.net);  // none yet in an edit
  const bool isLeftToPlane = net && (net->flags & kNetLeftToPlanes);
  // A connection that cannot be selected merely because its net is left to planes does not hide
  // gaps, unless it runs through a plane. One that is switched off itself, or whose component is,
  // hides them in either case.
  return !isLeftToPlane || (connection.flags & kConnThroughPlane) || isSwitchedOff(connection);
}
