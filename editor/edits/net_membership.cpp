/*
 * Edits which pins belong to a net by rewriting its connections. When a pin leaves, the
 * connections there are turned to end at it and joined in a chain, and what remains of the last
 * one is deleted or cut off. When a pin enters, a free end is led to it, or else a new unrouted
 * connection from the nearest pin. Changes go through EditedConnections; pinNetCheck comes after
 * them, to remove loose ends and test that the net still hangs together.
 */
#include "editor/edits/net_membership.h"

#include <algorithm>
#include <climits>

#include "editor/edits/component_edits.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/names.h"
#include "editor/edits/pad_clearing.h"
#include "editor/edits/refusal.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/extents.h"
#include "zibdb/joined_pins.h"
#include "zibdb/latest.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace edits {

namespace {

using namespace texts::edits;

using enum EditedConnections::State;

/// Fewer corners leave no copper once the last segment is unrouted.
constexpr int kCornersWorthKeeping = 4;

// Only the first corner's width survives, so it is read before both corners are cleared. The pins
// at the ends are left for the caller to set.
void makeUnrouted(DbConn& connection, Point from, Point to) {
  const int width = connection.corner[0].width;
  connection.cornerCount = 2;
  connection.corner[0] = connection.corner[1] = {};
  connection.corner[0].width = width;
  moveTo(connection.corner[0], from);
  moveTo(connection.corner[1], to);
  connection.flags = 0;
}

Point firstPlace(const DbConn& connection) { return ::placeOf(connection.corner[0]); }
Point lastPlace(const DbConn& connection) {
  return ::placeOf(connection.corner[connection.cornerCount - 1]);
}

/// The copper no longer reaches the `to` end.
void unrouteLastSegment(DbConn& connection) {
  // An arc's centre is no place on the track. Once the arc is gone it would be left as a bend, so
  // it is deleted before the last corner is looked up.
  if (isArcCentre(connection.corner, connection.cornerCount - 2, connection.cornerCount))
    ConnCrnDelete(&connection, connection.cornerCount - 2, 1);
  DbCrn* const last = connection.corner + connection.cornerCount - 1;
  // A via that led into the routed segment goes with it. If the segment was unrouted already, the
  // via there stays.
  if (last[-1].layer != 0) last[-1].via = 0, last[-1].flags = 0;
  last[-1].layer = 0;
  last->layer = last->via = 0;
  last->flags = 0;
}

/// Both end at the pin. `a` goes on to where `b` came from; `b` is left as an unrouted way from
/// there to the pin, for the next join.
void join(DbConn& a, DbConn& b, bool keepRoutes) {
  const Point pad = lastPlace(b), far = firstPlace(b);
  // The corner at the pin is shared, hence the -1: 5 and 4 corners make 8. Unrouting can only
  // lower the counts, so testing them beforehand is enough.
  if (keepRoutes && a.cornerCount + b.cornerCount - 1 <= kMostCornersByInsertion) {
    unrouteLastSegment(a);
    unrouteLastSegment(b);
    ConnReverse(&b);
    // Reversed, `b` starts at the pin, and its first corner overwrites the last of `a`. Two
    // unrouted segments now meet there, for joinUnroutedSegments to merge.
    std::copy_n(b.corner, b.cornerCount, a.corner + a.cornerCount - 1);
    a.cornerCount += int16_t(b.cornerCount - 1);
    a.flags |= b.flags & kConnArc;
    // Turned back, `b` again starts at its far end, which setToPin below relies on.
    ConnReverse(&b);
    joinUnroutedSegments(a);
  } else {
    makeUnrouted(a, firstPlace(a), far);
  }
  setToPin(a, fromPin(b));
  makeUnrouted(b, far, pad);
}

// The end loses its pin and is put back on the connection's start. With routes kept, the track
// stays up to its last segment; otherwise a connection of no length remains, which still holds the
// other pin in the net.
void cutOff(DbConn& connection, bool keepRoutes) {
  setToPin(connection, {});
  const Point start = firstPlace(connection);
  if (!keepRoutes) return makeUnrouted(connection, start, start);
  unrouteLastSegment(connection);
  moveTo(connection.corner[connection.cornerCount - 1], start);
}

// Distance along the axes, reckoned in 64 bits so that far places do not overflow: (1, 9) to (3,
// 4) is 2 + 5 = 7.
int64_t connEndDist(Pin end, Point place) {
  const Point pad = placeOf(end);
  return std::abs(int64_t{pad.x} - place.x) + std::abs(int64_t{pad.y} - place.y);
}

void closeFreeEnd(EditedConnections& connections, int id, Pin pin) {
  const ScratchConn connection;
  ConnCpy(connection.get(), &connections.get(id));
  // The steps below work on the `to` end, so the free end is turned there first.
  if (connection->toComp != 0) ConnReverse(connection.get());
  setToPin(*connection, pin);
  unrouteLastSegment(*connection);
  moveTo(connection->corner[connection->cornerCount - 1], placeOf(pin));
  connections.put(id, *connection);
}

/// Of these connections' other ends; the first of equals.
Pin nearestPin(const std::vector<int>& ids, Pin pin) {
  Pin nearest;
  int64_t least = INT64_MAX;
  for (const int id : ids) {
    const DbConn& connection = EditedConnections::get(id);
    for (const Pin end : {fromPin(connection), toPin(connection)}) {
      const int64_t distance = connEndDist(end, placeOf(pin));
      if (end != pin && distance < least) least = distance, nearest = end;
    }
  }
  return nearest;
}

}  // namespace

void leaveNet(EditedConnections& connections, Pin pin, int net, Leaving how) {
  // The question comes before the first change, while the net's copper is still as it was.
  if (const std::string question = copperAtPad(connections, pin, net); !question.empty())
    confirm(0, question);
  takeOutOfNet(connections, pin, net, how);
}

void takeOutOfNet(EditedConnections& connections, Pin pin, int net, Leaving how) {
  std::vector<int> ids;
  for (const int id : connections.at(pin)) {
    const DbConn& connection = connections.get(id);
    if (connection.net != net) continue;
    // These have no far end to join to another, and unrouteLastSegment needs two corners, so they
    // go at once.
    if (fromPin(connection) == toPin(connection) || connection.cornerCount < 2) {
      connections.put(id, connection, kDeleted);
    } else {
      ids.push_back(id);
    }
  }
  if (ids.empty()) return;

  const ScratchConn last, next;
  turnTowards(*ConnCpy(last.get(), &connections.get(ids[0])), pin);
  bool joined = false;
  // Each round stores one finished connection and carries the rest on. With A, B and C each
  // connected to the pin, the first id becomes A to B, the second B to C, and C to the pin is left
  // over.
  for (size_t i = 1; i < ids.size(); ++i) {
    turnTowards(*ConnCpy(next.get(), &connections.get(ids[i])), pin);
    // Read before put() gives the first of the two ids its new state.
    const bool wasCut =
        connections.stateOf(ids[i - 1]) == kCutOff || connections.stateOf(ids[i]) == kCutOff;
    join(*last, *next, how.keepRoutes);
    // Two connections from the same far pin join into one from that pin to itself, which is
    // deleted and does not count as joined.
    const bool leadsNowhere = fromPin(*last) == toPin(*last);
    const auto state = leadsNowhere ? kDeleted : wasCut && hasFreeEnd(*last) ? kCutOff : kLive;
    connections.put(ids[i - 1], *last, state);
    joined |= !leadsNowhere;
    ConnCpy(last.get(), next.get());
  }

  // Merged first, so that needless unrouted corners do not count as copper worth keeping.
  joinUnroutedSegments(*last);
  const bool hasCopperToKeep = how.keepRoutes && last->cornerCount >= kCornersWorthKeeping;
  // What is left over goes if a join has already linked its far pin, if that end is free too, or
  // if it has no copper worth keeping and the net has other connections. A net's sole connection
  // is otherwise cut off, so that its far pin stays a member.
  const bool goes = how.dropLast || joined || last->fromComp == 0 ||
                    (!hasCopperToKeep && connections.of(net).size() > 1);
  if (!goes) cutOff(*last, how.keepRoutes);
  connections.put(ids.back(), *last, goes ? kDeleted : kCutOff);
  if (how.padStays) clearPad(connections, pin, net);
}

void putIntoNet(EditedConnections& connections, Pin pin, int net) {
  std::vector<int> ids = connections.of(net);
  // What this edit has cut off or deleted is no partner for the new pin.
  std::erase_if(ids, [&](int id) { return connections.stateOf(id) != kLive; });
  const auto leadsToPin = [&](int id) {  // one from the pin to itself leads nowhere
    return (fromPin(connections.get(id)) == pin) != (toPin(connections.get(id)) == pin);
  };
  if (std::ranges::any_of(ids, leadsToPin)) return;
  for (const int id : ids)
    if (hasFreeEnd(connections.get(id))) return closeFreeEnd(connections, id, pin);

  // With no connections yet, the pin becomes both ends of a new one. If those present lead only
  // from this pin to itself, there is no nearest pin and nothing is added.
  const Pin nearest = nearestPin(ids, pin);
  if (ids.empty() || nearest.component != 0)
    addUnrouted(connections, ids.empty() ? pin : nearest, pin, net);
}

void addUnrouted(EditedConnections& connections, Pin from, Pin to, int net) {
  DbNet rules;
  AltGet(kKindNet, net, &rules);
  const ScratchConn added;
  DbDefault(kKindConnection, added.get(), 0);
  added->net = int16_t(net);
  // Set before makeUnrouted, which carries over the first corner's width.
  added->corner[0].width = rules.connWidth;
  added->fromComp = int16_t(from.component);
  added->fromPin = int16_t(from.pad);
  if (from != to) setToPin(*added, to);  // the first pin of a net has only a free end
  makeUnrouted(*added, placeOf(from), placeOf(to));
  connections.add(*added);
}

void pinNetCheck(EditedConnections& connections, int net, bool keepCut) {
  if (net <= 0) return;
  const bool hadPins = ConnNetFirst(net) != 0;
  const ScratchConn connection;
  int live = 0;
  bool anyCut = false;
  for (const int id : connections.of(net)) {
    ConnCpy(connection.get(), &connections.get(id));
    const bool hasNoPin = connection->fromComp == 0 && connection->toComp == 0;
    const bool holdsOnlyPin =  // of a net that has just begun
        connections.stateOf(id) == kLive && connections.of(net).size() == 1;
    // A connection without pins goes even with `keepCut`. The sole live connection of a net may
    // keep its free end, or the net's first pin would be lost.
    if (hasNoPin || (hasFreeEnd(*connection) && !keepCut && !holdsOnlyPin)) {
      connections.put(id, *connection, kDeleted);
      continue;
    }
    ++live;
    anyCut |= hasFreeEnd(*connection) && AltGetObj(kKindConnection, id);
    if (joinUnroutedSegments(*connection) || connections.stateOf(id) == kCutOff)
      connections.put(id, *connection);
  }
  if (live == 0 && hadPins) confirm(0, messageText(kKeepsNoPin, netName(net)));
  if (anyCut && live == 1 && hadPins) confirm(0, messageText(kKeepsOnePin, netName(net)));
  // NetCheck counts the latest connections, so it has to follow the deletions above.
  if (NetCheck(net) > 1) refuse(0, kNetFallsApart, netName(net));
}

}  // namespace edits

// `keepRoutes` also decides whether copper near the pad is cleared: when routes are not kept,
// clearPad is not called.
void UcConnJoinAtPin(int component, int pin, int net, int keepRoutes, int dropLast) {
  edits::EditedConnections connections;
  takeOutOfNet(
      connections, {component, pin}, net,
      {.keepRoutes = keepRoutes != 0, .dropLast = dropLast != 0, .padStays = keepRoutes != 0});
}

void UcConnAddPin(int component, int pin, int net) {
  edits::EditedConnections connections;
  edits::attempt([&] { putIntoNet(connections, {component, pin}, net); });
}

// Pins linked by a connection fall into one group: A-B, B-C and D-E give 2. A sound net gives 1 at
// most.
int NetCheck(int net) {
  JoinedPins joined;
  for (const int id : latestConnectionsOfNet(net)) joined.join(latestConn(id));
  return joined.groupCount();
}
