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
#include "zibdb/core/database/open_database.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/free_vias/free_via_meeting.h"
#include "zibdb/scratch.h"

namespace {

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
void append(DbConn& way, const DbConn& next, const NewVia& joint) {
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
        const int neighbour = farEnd(latestConn(id), freeVia);
        if (waiting_.contains(neighbour)) next.push_front(neighbour);
      }
      std::optional<Meeting> meeting = meetingAt(freeVia, connections_, waiting_);
      if (!meeting) continue;
      meeting->joint.flags |= int16_t(jointFlags_);
      join(*meeting);
      remove(freeVia);
      nets_.insert(meeting->net);
      ++converted;
    }
    return converted;
  }

  const std::set<int>& nets() const { return nets_; }  ///< whose connections were joined

 private:
  bool leadsToPad(int freeVia) const {
    return std::ranges::any_of(connections_.at(freeVia), [&](int id) {
      return isRealPad(farEnd(latestConn(id), freeVia), waiting_);
    });
  }

  void join(const Meeting& meeting) {
    const NewVia& joint = meeting.joint;
    const int firstId = meeting.legs[0];
    const ScratchConn first, way, next;
    copyTo(meeting.freeVia, firstId, *first);
    ConnCpy(way.get(), first.get());
    for (const int id : meeting.loops) {
      copyFrom(meeting.freeVia, id, *next);
      append(*way, *next, joint);
      connections_.remove(id);
    }
    for (const int id : meeting.doubles) connections_.remove(id);
    if (meeting.legs.size() == 1) {
      copyFrom(meeting.freeVia, firstId, *next);
      reduceToEnds(*next);
      append(*way, *next, joint);
      return put(firstId, *way, kCornerLatched);  // lest it is taken for a detour
    }
    for (size_t i = 1; i < meeting.legs.size(); ++i) {
      int id = meeting.legs[i];
      copyFrom(meeting.freeVia, id, *next);
      append(*way, *next, joint);
      if (i == 1) {  // the one that was there first lives on
        connections_.remove(std::max(id, firstId));
        id = std::min(id, firstId);
      }
      put(id, *way);
      ConnCpy(way.get(), first.get());
    }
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
      putInEdit(kKindConnection, id, &latestConn(id), 0);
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
  return std::ranges::any_of(segmentsOf(connection), [](const DbCrn& c) { return c.layer == 0; });
}

/// The free vias that hang on a connection and on one another by routed copper. The connection
/// itself may be unfinished; then its beginning counts.
std::vector<int> freeViasAlong(int start, int kindMask) {
  const LiveConnections connections;
  std::vector<int> freeVias;
  std::set<int> seen{start};
  std::vector<int> next{start};
  while (!next.empty()) {
    const DbConn& connection = latestConn(next.back());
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
    const DbConn& connection = latestConn(id);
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
