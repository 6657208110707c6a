// Cleans a route of double corners, straight runs, spikes and small loops.
#include <algorithm>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/corners.h"
#include "zibdb/geometry.h"

namespace {

constexpr int kLongestLoop = 10;  ///< in corners

enum class Outcome { kNothing, kChanged, kStartAgain };

// Ranges that merely touch do not overlap: 0 to 10 and 10 to 20 give 10 < 10. For 0 to 10 and back
// to 4 it is 4 < 10.
bool overlap(int a1, int a2, int b1, int b2) {
  return std::max(std::min(a1, a2), std::min(b1, b2)) <
         std::min(std::max(a1, a2), std::max(b1, b2));
}

// When a and c coincide they define no line, and b may lie anywhere.
bool lieOnALine(const DbCrn& a, const DbCrn& b, const DbCrn& c) {
  return placeOf(a) == placeOf(c) || IntIsOnLine(b.x, b.y, a.x, a.y, c.x, c.y);
}

// Works directly in the caller's record. Deleting shifts the corners within the same array, so
// corner_ stays valid while count() is read anew each time.
class Reducer {
 public:
  Reducer(DbConn& connection, KeepsVia keepsVia)
      : connection_(connection), corner_(connection.corner), keepsVia_(keepsVia) {}

  /// Of corners at the same point one is enough, with the via that reaches both sides.
  Outcome mergeDoubles() {
    Outcome outcome = Outcome::kNothing;
    // At least two corners are left. After a merge i still moves on, so a third corner at the same
    // point waits for the next round, which kChanged brings about.
    for (int i = 0; i < count() - 1 && count() >= 3; ++i) {
      const DbCrn &a = corner_[i], &b = corner_[i + 1];
      if (placeOf(a) != placeOf(b)) continue;
      if (a.via != 0 && a.via == b.via) {
        ConnCrnDelete(&connection_, i, 1);
        return Outcome::kStartAgain;
      }
      if (isFixed(a) || isFixed(b) || keepsLayersApart(i)) continue;
      // The last corner stays when the track would then end on a layer that its pad or via does
      // not reach.
      if (isBeforeLast(i) && !endsCleanly(i)) return outcome;
      const int via = viaFor(i);
      if (via == kNone) {
        if (DebugEnabled) ConnOut(&connection_, "ConnReduce2: stacked vias", 1);
        continue;
      }
      merge(i, via);
      outcome = Outcome::kChanged;
    }
    return outcome;
  }

  bool straighten() {
    bool changed = false;
    for (int i = 0; i < count() - 2;) {
      if (runsStraight(corner_[i], corner_[i + 1], corner_[i + 2])) {
        // i stays where it is, so that the same corner is tried with the next one and a long run
        // shrinks to its two ends.
        ConnCrnDelete(&connection_, i + 1, 1);
        changed = true;
      } else {
        ++i;
      }
    }
    return changed;
  }

  bool cutSpikes() {
    bool changed = false;
    for (int i = 0; i < count() - 2;) {
      if (cutSpike(i)) {
        changed = true;
        // A cut gives the corners before it new neighbours, which may form a spike in turn.
        i = 0;
      } else {
        ++i;
      }
    }
    return changed;
  }

  bool cutLoops() {
    bool changed = false;
    for (int i = 0; i < count() - 1; ++i) {
      const int back = endOfLoop(i);
      if (back == kNone) continue;
      // With i at 2 and the route back there at 6, corners 3 to 6 go and corner 2 leads on to the
      // former 7. Its segment takes the narrowest width of the loop.
      ConnCrnDelete(&connection_, i + 1, back - i);
      changed = true;
    }
    return changed;
  }

 private:
  static constexpr int kNone = -1;

  int count() const { return connection_.cornerCount; }
  bool isBeforeLast(int i) const { return i == count() - 2; }
  int layerBefore(int i) const { return i == 0 ? 0 : corner_[i - 1].layer; }
  static bool isFixed(const DbCrn& corner) { return isHeld(corner) || hasTestPoint(corner); }

  /// An unrouted piece of no length, between tracks on two layers that no via joins, or between a
  /// track and a pad that is not on its layer.
  bool keepsLayersApart(int i) const {
    const DbCrn &a = corner_[i], &b = corner_[i + 1];
    if (a.layer != 0 || a.via != 0 || b.via != 0 || b.layer == 0 || isBeforeLast(i)) return false;
    if (i > 0) return layerBefore(i) != 0 && b.layer != layerBefore(i);
    return connection_.fromComp > 0 &&
           !hasShapeOn(CompGetPinPadstack(connection_.fromComp, connection_.fromPin), b.layer);
  }

  bool isKept(int via) const { return keepsVia_ && keepsVia_(connection_, via); }

  /// Whether the last corner can go although its pad was reached by a piece of no length.
  bool endsCleanly(int i) const {
    const int arriving = layerBefore(i);
    // A via at the corner before last may go on ending the route if no layer changes there.
    // Without any via, the arriving track must meet the pad itself.
    if (corner_[i].via != 0) return arriving == corner_[i].layer;
    if (corner_[i + 1].via != 0 || connection_.toComp == 0 || arriving == 0) return true;
    return hasShapeOn(CompGetPinPadstack(connection_.toComp, connection_.toPin), arriving);
  }

  int viaFor(int i) const {
    const int via = corner_[i].via, next = corner_[i + 1].via;
    if (via == 0 && next == 0) return 0;
    const int arriving = layerBefore(i), leaving = corner_[i + 1].layer;
    // The route continues on its layer and needs no via. The first one stays if there is one; a
    // second one alone is dropped unless keepsVia_ claims it.
    if (i >= 1 && !isBeforeLast(i) && arriving == leaving)
      return via != 0 || !isKept(i + 1) ? via : next;
    // The first via already meets the arriving track, so it must reach the leaving one; for the
    // second it is the other way round.
    if (via != 0 && (isBeforeLast(i) || leaving == 0 || hasShapeOn(via, leaving))) return via;
    if (next != 0 && (arriving == 0 || hasShapeOn(next, arriving))) return next;
    return kNone;
  }

  void merge(int i, int via) {
    if (!isBeforeLast(i)) {
      // Must precede the deletion, which narrows the segment before the gap. With width 5 on the
      // piece of no length and 12 on the next, the result is 12; without the copy it would be 5.
      corner_[i].layer = corner_[i + 1].layer;
      corner_[i].width = corner_[i + 1].width;
      corner_[i].flags |= corner_[i + 1].flags;
    }
    ConnCrnDelete(&connection_, i + 1, 1);
    corner_[i].via = uint8_t(via);
  }

  static bool runsStraight(const DbCrn& a, const DbCrn& b, const DbCrn& c) {
    const bool alike = a.layer == b.layer && a.width == b.width &&
                       (c.layer == a.layer || c.layer == 0) && c.width == a.width;
    if (!alike || isHeld(a) || isHeld(b) || isArc(a) || isArc(b) || isArc(c)) return false;
    if (hasTestPoint(b)) return false;
    // Both differences are taken from a, in 64 bits so that they cannot overflow. Just
    // horizontals, verticals and exact diagonals count: (0,0), (10,10), (30,30) lose their middle
    // corner, (0,0), (10,20), (20,40) do not.
    const int64_t x1 = int64_t{a.x} - b.x, y1 = int64_t{a.y} - b.y;
    const int64_t x2 = int64_t{a.x} - c.x, y2 = int64_t{a.y} - c.y;
    return (x1 == 0 && x2 == 0) || (y1 == 0 && y2 == 0) || (x1 == y1 && x2 == y2) ||
           (x1 == -y1 && x2 == -y2);
  }

  bool cutSpike(int i) {
    DbCrn &a = corner_[i], &b = corner_[i + 1], &c = corner_[i + 2];
    if (!lieOnALine(a, b, c)) return false;
    const bool runsBack = turnsBack(a, b, c);
    // A corner passed straight through can go if nothing changes there. Where the route turns
    // back, layers may differ, but not at a via, and an unrouted segment is not joined with a
    // routed one.
    if (!runsBack && (a.layer != b.layer || a.width != b.width)) return false;
    if (isHeld(a) || isHeld(b) || isArc(a) || isArc(b) || isArc(c) || hasTestPoint(b)) return false;
    if (b.via != 0 && (a.layer != b.layer || isKept(i + 1))) return false;
    if (runsBack && (a.layer == 0) != (b.layer == 0)) return false;
    // What is left runs from a to c, so it takes the layer on which c was reached.
    if (runsBack && b.layer != 0) a.layer = b.layer;
    ConnCrnDelete(&connection_, i + 1, 1);
    return true;
  }

  /// The corner where the route is back at corner i, on the same layer.
  int endOfLoop(int i) const {
    const DbCrn& start = corner_[i];
    if (isFixed(start) || isArc(start) || (i == 0 && start.layer == 0)) return kNone;
    if (i > 0 && isBeforeLast(i) && corner_[i - 1].layer != start.layer) return kNone;
    const int last = count() - 1;
    for (int j = i + 1; j <= std::min(i + kLongestLoop, last); ++j) {
      const DbCrn& corner = corner_[j];
      // Cutting the loop would delete this held corner, so the search ends here.
      if (isHeld(corner)) return kNone;
      if (isArc(corner) || placeOf(corner) != placeOf(start)) continue;
      // The last corner has no segment of its own, so the layer of the arriving one counts. A
      // route that is closed as a whole is left alone, or one corner would be all that remained.
      const int layer = j == last ? corner_[j - 1].layer : corner.layer;
      if (layer == start.layer && !(i == 0 && j == last)) return j;
    }
    return kNone;
  }

  DbConn& connection_;
  DbCrn* const corner_;
  const KeepsVia keepsVia_;
};

}  // namespace

bool turnsBack(const DbCrn& a, const DbCrn& b, const DbCrn& c) {
  return lieOnALine(a, b, c) && (overlap(a.x, b.x, b.x, c.x) || overlap(a.y, b.y, b.y, c.y));
}

// Repeats until a round changes nothing. It must end, since each change deletes at least one
// corner. Mode 1 straightens and cuts loops, any other mode cuts spikes; double corners are merged
// first in both. keepsVia may be empty, and then no via is claimed.
int ConnReduce2(DbConn* connection, int mode, KeepsVia keepsVia) {
  Reducer reducer(*connection, keepsVia);
  while (true) {
    const Outcome doubles = reducer.mergeDoubles();
    if (doubles == Outcome::kStartAgain) continue;
    bool changed = doubles == Outcome::kChanged;
    if (mode == 1) {
      changed |= reducer.straighten();
      changed |= reducer.cutLoops();
    } else {
      changed |= reducer.cutSpikes();
    }
    if (!changed) return 1;
  }
}
