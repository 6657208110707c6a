// Connections into the map and out of it, alone or with the rest of an edit.
#include "editor/edits/connection_corners.h"
#include "editor/router/maze/map_parts.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

namespace {

// Layers on which the padstack has no shape are passed over. A round via is a box without size at
// its centre, widened by the radius; a square one is a full box with no widening.
void MapVia(int padstack, Point at, int entry, MarkMode mode) {
  for (const int layer : maze.copperLayers) {
    const ViaShape via = viaShape(padstack, layer);
    if (!via) continue;
    const int half = via.reach();
    if (via.square)
      ObjMapMarkBox(entry, moved(at, {-half, -half}), moved(at, {half, half}), layer, 0, mode);
    else
      ObjMapMarkBox(entry, at, at, layer, half, mode);
  }
}

/// An end without a component may stand for a via: its pin is then the padstack.
void mapFreeEnd(int component, int pin, const DbCrn& corner, int entry, MarkMode mode) {
  if (component == 0 && pin > 0 && pin <= maze.viaTypes) MapVia(pin, placeOf(corner), entry, mode);
}

/// One object of the open edit in some state of it.
void mapEdited(const AltView& view, void* record, int erase) {
  if (view.kind == kKindComponent) {
    CompMap(view.id, static_cast<DbComp*>(record), erase);
  } else if (view.kind == kKindConnection) {
    const int entry = UrObjFindConn(view.id);
    // A connection outside the display list has no entry, and so nothing in the map.
    if (entry == 0) return;
    mapConnection(static_cast<DbConn*>(record), entry, erase);
    if (!erase) ConnWindowFlag(entry, *static_cast<DbConn*>(record));
  } else if (view.kind == kKindObstacle) {
    // One obstacle can have several entries, so the loop does not stop at the first match. Each
    // works on a fresh copy, which leaves the record of the edit untouched.
    for (int entry = UrObjLast(); entry > kMapEdgeIndex; --entry) {
      if (UrObj(entry).kind != kObstacleEntry || UrObj(entry).id != view.id) continue;
      const ScratchObs placed;
      ObsCpy(placed.get(), static_cast<DbObs*>(record));
      mapPlacedObstacle(entry, placed.get(), nullptr, erase);
    }
  }
}

bool isMapped(const AltView& view) {
  return view.kind == kKindComponent || view.kind == kKindConnection || view.kind == kKindObstacle;
}

bool isSameCorner(const DbCrn& a, const DbCrn& b) {
  return placeOf(a) == placeOf(b) && a.width == b.width && a.layer == b.layer && a.via == b.via &&
         a.flags == b.flags;
}

void mapTeardrops(const DbConn& connection, int entry, int from, int to, MarkMode mode) {
  if (!hasTeardrops()) return;
  for (int i = from; i < to; ++i) {
    for (const Figure& line : teardropsOf(connection, i)) {
      const auto end = [&](int k) { return Point{int(line.spot[k].x), int(line.spot[k].y)}; };
      ObjMapMarkSeg(entry, end(0), end(1), connection.corner[i].layer, int(line.radius), mode);
    }
  }
}

// Only such a connection may be remapped in part: an arc spans three corners, and a range of
// corners could cut it.
bool isPlainRoute(const DbConn& connection) {
  return !hasTeardrops() && connection.cornerCount >= 2 && connection.fromComp != 0 &&
         connection.toComp != 0 &&
         std::ranges::none_of(cornersOf(connection), [](const DbCrn& c) { return isArc(c); });
}

/// The map's way from one state of a connection to another. A push moves a few corners of a long
/// one, hundreds of times for one path: those at both ends that stay are left in the map.
class Remapping {
 public:
  // Keeps references to both states, so they must stay unchanged until mark is done. After an
  // early return the limits cover the whole connection.
  Remapping(int entry, const DbConn& before, const DbConn& after)
      : entry_(entry), before_(before), after_(after) {
    const bool isInMapWhole = entry != MzGoal.objIndex;  // the goal's span is not
    if (!isInMapWhole || before.flags != after.flags || !isPlainRoute(before) ||
        !isPlainRoute(after))
      return;
    const auto was = cornersOf(before), now = cornersOf(after);
    const int common = int(std::min(was.size(), now.size()));
    int head = 0, tail = 0;
    while (head < common && isSameCorner(was[head], now[head])) ++head;
    while (head + tail < common && isSameCorner(was.rbegin()[tail], now.rbegin()[tail])) ++tail;
    // A segment belongs to the corner where it starts, so the range begins at the last corner that
    // stayed. With 10 corners before and 11 after, 4 alike at the head and 3 at the tail, corners
    // 3 to 7 are erased and 3 to 8 marked.
    first_ = std::max(head - 1, 0);
    oldLast_ = int(was.size()) - std::max(tail, 1);
    last_ = int(now.size()) - std::max(tail, 1);
  }

  void erase() const { MapConnRange(&before_, entry_, first_, oldLast_, 1); }

  void mark() const {
    MapConnRange(&after_, entry_, first_, last_, 0);
    // The whole connection has just been marked, so there is nothing to repair.
    if (last_ == kMaxCorners) return;

    // What stays has left the squares that it shared with what went.
    const auto was = cornersOf(before_), now = cornersOf(after_);
    Extents erased;
    erased.addCorners(&was[first_], oldLast_ - first_ + 1);
    int reach = 0;
    for (const DbCrn& corner : was)
      reach = std::max({reach, corner.width / 2, corner.via ? viaReach(corner.via) : 0});
    // Wide enough for the thickest track or via on both sides: with a reach of 30 and a grid of 25
    // the box grows by 110. Unchanged segments that touch it are marked again.
    erased.grow(2 * (reach + UrState.grid));
    for (int i = 0; i < lastCorner(after_); ++i)
      if ((i < first_ || i >= last_) &&
          areWithin(boxAround(placeOf(now[i]), placeOf(now[i + 1])), erased))
        MapConnRange(&after_, entry_, i, i + 1, 0);
  }

 private:
  const int entry_;
  const DbConn &before_, &after_;
  // kMaxCorners stands for the last corner, whatever its number: MapConnRange cuts it down to the
  // real one.
  int first_ = 0, oldLast_ = kMaxCorners, last_ = kMaxCorners;
};

}  // namespace

// Segment i runs from corner i to i + 1 with the layer and width of corner i; layer 0 has no
// copper. Arcs and vias get the held mode, and a straight segment gets it only if both its corners
// are held.
void mapCorners(int entry, RouteCorners corner, int from, int to, MarkMode held, MarkMode loose) {
  for (int i = from; i < to; ++i) {
    // A range that begins in the middle of an arc goes back one corner, so that the arc is handled
    // whole.
    const int start = i > 0 && isArc(corner[i]) ? i - 1 : i;
    const int layer = corner[start].layer, halfWidth = corner[start].width / 2;
    if (layer == 0) continue;
    if (startsArc(corner, start)) {
      ObjMapMarkArc(entry, connArcGet(corner, start), layer, halfWidth, held);
      // With the loop's own step this continues at the arc's last corner, two after its start.
      i = start + 1;
    } else {
      const MarkMode mode = isHeld(corner[i]) && isHeld(corner[i + 1]) ? held : loose;
      ObjMapMarkSeg(entry, placeOf(corner[i]), placeOf(corner[i + 1]), layer, halfWidth, mode);
    }
  }
  for (int i = from; i <= to; ++i)
    if (corner[i].via) MapVia(corner[i].via, placeOf(corner[i]), entry, held);
}

// Limits beyond the ends are cut to the corners that exist, and the free ends are handled only if
// the range reaches them. Erasing uses one mode for everything; when marking, kConnNoRipUp makes
// loose segments as fixed as held ones.
void MapConnRange(const DbConn* connection, int entry, int from, int to, int erase) {
  const int last = connection->cornerCount - 1;
  if (!hasMap() || entry == 0 || last < 0) return;
  if (entry > UrObjLast() || UrObj(entry).kind != kConnectionEntry) ComErrInt(2160401, entry);
  const DbCrn* const corner = connection->corner;
  const MarkMode held = fixedOrErased(erase);
  const MarkMode loose = erase || (connection->flags & kConnNoRipUp) ? held : kMarkRippable;
  from = std::max(from, 0);
  to = std::min(to, last);
  if (from == 0) mapFreeEnd(connection->fromComp, connection->fromPin, corner[0], entry, held);
  if (to == last) mapFreeEnd(connection->toComp, connection->toPin, corner[last], entry, held);
  mapCorners(entry, *connection, from, to, held, loose);
  mapTeardrops(*connection, entry, from, to, loose);
}

// AltPut must come last: the former state is read by reference from the edit, and both steps on
// the map still need it.
void replaceConnection(int entry, const DbConn* connection) {
  const int id = UrObj(entry).id;
  const Remapping way(entry, latestConn(id), *connection);
  way.erase();
  way.mark();
  AltPut(kKindConnection, id, entry, connection);
}

void ConnWindowFlag(int entry, const DbConn& connection) {
  const auto isInMap = [](const DbCrn& corner) { return mzSegInMap(&corner); };
  uint8_t& flags = UrObj(entry).flags;
  // The three flags are worked out anew from this state, and the other flags of the entry are
  // kept.
  flags &= ~(kEntryInWindow | kEntryExcluded | kEntryNetRules);
  if (std::ranges::any_of(segmentsOf(connection), isInMap)) flags |= kEntryInWindow;
  if (connection.flags & kConnNotSelectable) flags |= kEntryExcluded;
  if (connection.flags & kConnNetAttribute) flags |= kEntryNetRules;
}

void MapAlt(int erase) {
  if (!hasMap()) return;
  for (int index = 1; index <= AltGetMax(); ++index) {
    const AltEntry& entry = *AltLoadPtr(index);
    if (!(entry.view.flags & kAltDeleted)) mapEdited(entry.view, entry.record, erase);
  }
}

// Works on the states from before the edit, where MapAlt takes the present ones. Objects for which
// AltLoadShadow finds nothing are passed over.
void MapAltShadow(int erase) {
  if (!hasMap()) return;
  const ScratchSym record;  // the largest of all
  for (int index = 1; index <= AltGetMax(); ++index) {
    AltView view;
    GetAltView(index, &view);
    if (isMapped(view) && AltLoadShadow(index, &view, record.get()))
      mapEdited(view, record.get(), erase);
  }
}

// Takes the map back by one depth of the edit. It reads the present records as well as the former
// ones, so it must run while the entries of that depth still exist.
void MapAltUndo() {
  if (!hasMap()) return;
  const ScratchSym former;
  // Everything is erased before anything is put back, so that no erasing falls on what has just
  // been restored.
  for (const bool erase : {true, false}) {
    for (int index = 1; index <= AltGetMax(); ++index) {
      const auto& [view, record] = *AltLoadPtr(index);
      if (view.depth != AltGetDepth() || !isMapped(view)) continue;
      // An id above the number of stored records was made in this edit: with 50 records, 51 is
      // new. It has no former state and is only erased.
      const bool isNew = view.id > recordCount(view.kind);
      if (!isNew) AltGetShadow(view.kind, view.id, former.get());
      const int entry = view.kind == kKindConnection && !isNew ? UrObjFindConn(view.id) : 0;
      if (entry != 0) {
        const auto& before = *reinterpret_cast<const DbConn*>(former.get());
        // Built again in each pass from the same two states, so both passes arrive at the same
        // range of corners.
        const Remapping back(entry, *static_cast<const DbConn*>(record), before);
        erase ? back.erase() : back.mark();
        if (!erase) ConnWindowFlag(entry, before);
      } else if (erase || !isNew) {
        mapEdited(view, erase ? record : former.get(), erase);
      }
    }
  }
}
