// Free vias become vias inside connections again: the connections that meet at one are joined.
//
// No copper is lost. A connection that alone comes to a free via returns from there to its start
// along an unrouted link; where more than two meet, one of them is part of every joined one. What
// cannot be joined stays as it is, with its free via.
//
// The work begins at the pads of real components and goes outward. So the part that the joined
// connections share always leads to a pad, and none runs out to a free via and back.
#include <algorithm>
#include <deque>
#include <iterator>
#include <optional>
#include <set>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/open_database.h"
#include "zibdb/core/scratch.h"
#include "zibdb/database.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/corners.h"
#include "zibdb/geometry/live_connections.h"

namespace {

bool keepConnections = false;

/// The via that a free via becomes.
struct Joint {
  int freeVia;
  uint8_t padstack;
  int16_t flags;
};

int farEnd(const DbConn& connection, int freeVia) {
  return connection.fromComp == freeVia ? connection.toComp : connection.fromComp;
}

bool isLoop(const DbConn& connection) { return connection.fromComp == connection.toComp; }

/// Two ends at one place without copper between them.
bool isPoint(const DbConn& connection) {
  const DbCrn* const corner = connection.corner;
  return connection.cornerCount == 2 && corner[0].layer == 0 &&
         placeOf(corner[0]) == placeOf(corner[1]);
}

/// The direct unrouted link between the ends of a connection.
void reduceToEnds(DbConn& connection) {
  DbCrn* const corner = connection.corner;
  const DbCrn last = corner[connection.cornerCount - 1];
  corner[1] = {};
  moveTo(corner[1], placeOf(last));
  corner[0].via = corner[0].layer = 0;
  corner[0].flags = 0;
  connection.cornerCount = 2;
}

/// Lengthens `way`, which ends at the joint, by `next`, which begins there.
void append(DbConn& way, const DbConn& next, const Joint& joint) {
  int begin = 0, end = next.cornerCount;
  int at = way.cornerCount - 1;
  if (isPoint(way)) {
    at = 0;
  } else if (isPoint(next)) {
    begin = end - 1;
  }
  std::copy(next.corner + begin, next.corner + end, way.corner + at);
  way.corner[at].via = joint.padstack;
  way.corner[at].flags |= joint.flags;
  way.cornerCount = int16_t(at + end - begin);
  way.toComp = next.toComp;
  way.toPin = next.toPin;
}

bool runAlike(const DbConn& a, const DbConn& b) {
  if (a.toComp != b.toComp || a.toPin != b.toPin || !ConnCmp(&a, &b)) return false;
  const int last = a.cornerCount - 1;
  for (int i = 0; i <= last; ++i) {
    if (a.corner[i].via != b.corner[i].via) return false;
    if ((a.corner[i].flags ^ b.corner[i].flags) & kCornerArcCentre) return false;
    if (i < last && a.corner[i].width != b.corner[i].width) return false;
  }
  return true;
}

/// What comes together at a free via. A leg leads away from it, a loop returns to it.
struct Meeting {
  Joint joint;
  int net = 0;
  std::vector<int> legs;  ///< the first one is joined with each of the others
  std::vector<int> loops;
  std::vector<int> doubles;  ///< run as one of the legs does
};

class FreeViaConversion {
 public:
  explicit FreeViaConversion(int jointFlags) : jointFlags_(jointFlags) {}

  /// How many became vias.
  int convert(const std::vector<int>& freeVias) {
    waiting_ = {freeVias.begin(), freeVias.end()};
    std::deque<int> next;
    std::ranges::copy_if(freeVias, std::back_inserter(next),
                         [this](int freeVia) { return leadsToPad(freeVia); });
    next.insert(next.end(), freeVias.begin(), freeVias.end());
    int converted = 0;
    while (!next.empty()) {
      const int freeVia = next.front();
      next.pop_front();
      if (waiting_.erase(freeVia) == 0) continue;
      for (const int id : connections_.at(freeVia)) {
        const int neighbour = farEnd(latestConnection(id), freeVia);
        if (waiting_.contains(neighbour)) next.push_front(neighbour);
      }
      const std::optional<Meeting> meeting = meetingAt(freeVia);
      if (!meeting) continue;
      keepConnections ? joinInPlace(*meeting) : join(*meeting);
      remove(freeVia);
      nets_.insert(meeting->net);
      ++converted;
    }
    return converted;
  }

  const std::set<int>& nets() const { return nets_; }  ///< whose connections were joined

 private:
  bool isPad(int component) const { return component > 0 && !waiting_.contains(component); }

  bool leadsToPad(int freeVia) const {
    return std::ranges::any_of(connections_.at(freeVia), [&](int id) {
      return isPad(farEnd(latestConnection(id), freeVia));
    });
  }

  /// Copies a connection, turned to begin or to end at the free via.
  static void copyFrom(int freeVia, int id, DbConn& way) {
    ConnCpy(&way, &latestConnection(id));
    if (way.fromComp != freeVia) ConnReverse(&way);
  }
  static void copyTo(int freeVia, int id, DbConn& way) {
    ConnCpy(&way, &latestConnection(id));
    if (way.toComp != freeVia) ConnReverse(&way);
  }

  /// Nothing when the connections cannot all be joined.
  std::optional<Meeting> meetingAt(int freeVia) const {
    const int entry = AltGetObj(kKindComponent, freeVia);
    if (entry != 0 && (AltLoadPtr(entry)->view.flags & kAltDeleted)) return {};
    const int padstack = FrViaGetPinPadstack(freeVia);
    if (padstack < 1 || padstack > activeDb->header.viaPadstackCount) return {};

    const auto& via = *static_cast<const DbComp*>(AltGetPtr(kKindComponent, freeVia));
    const int locked = via.flags & kCompLocked ? kCornerLocked : 0;
    Meeting meeting;
    meeting.joint = {freeVia, uint8_t(padstack), int16_t(jointFlags_ | locked)};
    for (const int id : connections_.at(freeVia)) {
      (isLoop(latestConnection(id)) ? meeting.loops : meeting.legs).push_back(id);
    }
    if (meeting.legs.empty() || !meetProperly(meeting)) return {};
    setDoublesAside(meeting);
    chooseFirst(meeting);
    if (!canBeJoined(meeting)) return {};
    return meeting;
  }

  /// All on one net, each with its end at the same point and on the pad.
  static bool meetProperly(Meeting& meeting) {
    const int freeVia = meeting.joint.freeVia;
    const ScratchConn way;
    std::optional<Point> place;
    for (const std::vector<int>* ids : {&meeting.legs, &meeting.loops}) {
      for (const int id : *ids) {
        copyFrom(freeVia, id, *way);
        const int corners = way->cornerCount;
        if (meeting.net == 0) meeting.net = way->net;
        if (corners < 2 || way->fromPin != 1 || way->net != meeting.net) return false;
        if (!place) place = placeOf(way->corner[0]);
        if (placeOf(way->corner[0]) != *place) return false;
        if (isLoop(*way) && (way->toPin != 1 || placeOf(way->corner[corners - 1]) != *place)) {
          return false;
        }
      }
    }
    return true;
  }

  static void setDoublesAside(Meeting& meeting) {
    if (meeting.legs.size() < 2) return;
    const ScratchConn way, other;
    std::vector<int> different;
    for (const int id : meeting.legs) {
      copyFrom(meeting.joint.freeVia, id, *way);
      const bool isDouble = std::ranges::any_of(different, [&](int earlier) {
        copyFrom(meeting.joint.freeVia, earlier, *other);
        return runAlike(*way, *other);
      });
      (isDouble ? meeting.doubles : different).push_back(id);
    }
    meeting.legs = std::move(different);
  }

  /// Brings the leg that all others are joined with to the front: one from a pad if there is any.
  void chooseFirst(Meeting& meeting) const {
    const auto endOf = [&](int id) { return farEnd(latestConnection(id), meeting.joint.freeVia); };
    std::vector<int>& legs = meeting.legs;
    auto first = std::ranges::find_if(legs, [&](int id) { return isPad(endOf(id)); });
    if (first == legs.end())
      first = std::ranges::find_if(legs, [&](int id) { return endOf(id) > 0; });
    if (first != legs.end()) std::rotate(legs.begin(), first, first + 1);
  }

  /// Connections have a limited number of corners, and none may run from net node to net node.
  static bool canBeJoined(const Meeting& meeting) {
    const DbConn& first = latestConnection(meeting.legs[0]);
    if (farEnd(first, meeting.joint.freeVia) == 0) return false;
    int corners = first.cornerCount + 2;
    for (const int id : meeting.loops) corners += latestConnection(id).cornerCount;
    const auto fits = [corners](int id) {
      return corners + latestConnection(id).cornerCount <= kMaxCorners;
    };
    return corners <= kMaxCorners &&
           std::all_of(meeting.legs.begin() + 1, meeting.legs.end(), fits);
  }

  void join(const Meeting& meeting) {
    const Joint& joint = meeting.joint;
    const int firstId = meeting.legs[0];
    const ScratchConn first, way, next;
    copyTo(joint.freeVia, firstId, *first);
    ConnCpy(way.get(), first.get());
    for (const int id : meeting.loops) {
      copyFrom(joint.freeVia, id, *next);
      append(*way, *next, joint);
      connections_.remove(id);
    }
    for (const int id : meeting.doubles) connections_.remove(id);
    if (meeting.legs.size() == 1) {
      copyFrom(joint.freeVia, firstId, *next);
      reduceToEnds(*next);
      append(*way, *next, joint);
      return put(firstId, *way, kCornerLatched);  // lest it is taken for a detour
    }
    for (size_t i = 1; i < meeting.legs.size(); ++i) {
      int id = meeting.legs[i];
      copyFrom(joint.freeVia, id, *next);
      append(*way, *next, joint);
      if (i == 1) {  // the one that was there first lives on
        connections_.remove(std::max(id, firstId));
        id = std::min(id, firstId);
      }
      put(id, *way);
      ConnCpy(way.get(), first.get());
    }
  }

  void joinInPlace(const Meeting& meeting) {
    const Joint& joint = meeting.joint;
    const int firstId = meeting.legs[0];
    const ScratchConn toFirst, fromFirst, way, next;
    copyTo(joint.freeVia, firstId, *toFirst);
    reduceToEnds(*toFirst);
    copyFrom(joint.freeVia, firstId, *fromFirst);
    reduceToEnds(*fromFirst);

    copyTo(joint.freeVia, firstId, *way);
    copyFrom(joint.freeVia, meeting.legs.size() > 1 ? meeting.legs[1] : firstId, *next);
    reduceToEnds(*next);
    append(*way, *next, joint);
    put(firstId, *way);
    for (size_t i = 1; i < meeting.legs.size(); ++i) {
      ConnCpy(way.get(), toFirst.get());
      copyFrom(joint.freeVia, meeting.legs[i], *next);
      append(*way, *next, joint);
      put(meeting.legs[i], *way);
    }
    for (const int id : meeting.loops) {
      ConnCpy(way.get(), toFirst.get());
      copyFrom(joint.freeVia, id, *next);
      append(*way, *next, joint);
      append(*way, *fromFirst, joint);
      put(id, *way);
    }
    for (const int id : meeting.doubles) connections_.remove(id);
  }

  void put(int id, DbConn& way, int latched = 0) {
    for (DbCrn* corner = way.corner; corner != way.corner + way.cornerCount; ++corner) {
      corner->flags = int16_t((corner->flags & ~kCornerLatched) | latched);
    }
    ConnCalcMinMax(&way);
    connections_.put(id, way);
  }

  static void remove(int freeVia) {
    DbComp via;
    AltGet(kKindComponent, freeVia, &via);
    putInEdit(kKindComponent, freeVia, &via, kAltDeleted);
  }

  LiveConnections connections_;
  int jointFlags_;
  std::set<int> waiting_;  ///< free vias still to be converted
  std::set<int> nets_;
};

/// Traces all of the net's copper anew, in a level of its own.
void reconnect(int net) {
  for (const int id : latestConnectionsOf(net)) {
    if (AltGetObj(kKindConnection, id) == 0) {
      putInEdit(kKindConnection, id, &latestConnection(id), 0);
    }
  }
  EditLevel step;
  if (ReconnAltNet(net)) step.keep();
}

int convertAll(const std::vector<int>& freeVias, int jointFlags, int reconnectNets) {
  if (freeVias.empty()) return 0;
  EditLevel step;
  FreeViaConversion conversion(jointFlags);
  const int converted = conversion.convert(freeVias);
  if (converted == 0) return 0;
  if (reconnectNets == 1) {
    for (const int net : conversion.nets()) reconnect(net);
  }
  step.keep();
  return converted;
}

bool hasUnroutedSegment(const DbConn& connection) {
  return std::any_of(connection.corner, connection.corner + connection.cornerCount - 1,
                     [](const DbCrn& corner) { return corner.layer == 0; });
}

/// The free vias that hang on a connection and on one another by routed copper. The connection
/// itself may be unfinished; then its beginning counts.
std::vector<int> freeViasAlong(int start, int kindMask) {
  const LiveConnections connections;
  std::vector<int> freeVias;
  std::set<int> seen{start};
  std::vector<int> next{start};
  while (!next.empty()) {
    const DbConn& connection = latestConnection(next.back());
    const bool isStart = next.back() == start;
    next.pop_back();
    const bool isRouted = !hasUnroutedSegment(connection);
    if (!isRouted && !isStart) continue;
    for (const int component : {connection.fromComp, connection.toComp}) {
      if (FrViaIsFreeVia(component, kindMask) && !std::ranges::count(freeVias, component)) {
        freeVias.push_back(component);
        for (const int id : connections.at(component)) {
          if (seen.insert(id).second) next.push_back(id);
        }
      }
      if (!isRouted) break;
    }
  }
  return freeVias;
}

}  // namespace

void FrViaSetInPlace(int on) { keepConnections = on != 0; }

int FrViaConvertFreeToConn(int freeVia, int kindMask, int jointFlags, int reconnectNets) {
  const int count = requireDb(5230254, 530).header.freeViaComponentCount;
  const bool exists = freeVia >= 1 && freeVia <= count;
  if (!exists && AltGetObj(kKindComponent, freeVia) == 0) ComErrInt(5230126, freeVia);
  if (!FrViaIsFreeVia(freeVia, kindMask)) return -1;
  return convertAll({freeVia}, jointFlags, reconnectNets);
}

int FrViaConvertCompleteConnToConn(int connection, int kindMask, int jointFlags,
                                   int reconnectNets) {
  requireDb(5230254, 540);
  if (!hasConnection(connection)) ComErrInt(5230111, connection);
  return convertAll(freeViasAlong(connection, kindMask), jointFlags, reconnectNets);
}

int FrViaConvertNetFreeToConn(int net, int kindMask, int jointFlags, int reconnectNets) {
  const int nets = requireDb(5230254, 550).header.netCount;
  if (net < 1 || net > nets) ComErrInt(5230116, net);
  std::set<int> freeVias;
  for (const int id : latestConnectionsOf(net)) {
    const DbConn& connection = latestConnection(id);
    for (const int component : {connection.fromComp, connection.toComp}) {
      if (FrViaIsFreeVia(component, kindMask)) freeVias.insert(component);
    }
  }
  return convertAll({freeVias.begin(), freeVias.end()}, jointFlags, reconnectNets);
}

int FrViaConvertAllFreeToConn(int kindMask, int jointFlags, int reconnectNets) {
  std::vector<int> freeVias;
  for (int id = requireDb(5230254, 560).header.freeViaComponentCount; id > 0; --id) {
    if (FrViaIsFreeVia(id, kindMask)) freeVias.push_back(id);
  }
  return convertAll(freeVias, jointFlags, reconnectNets);
}
