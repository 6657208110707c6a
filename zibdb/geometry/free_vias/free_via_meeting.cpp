/*
 * Finds out whether a free via can be replaced by a via within the connections that end on it.
 * meetingAt() sorts them into legs and loops and passes one Meeting through the steps: check net
 * and place, set doubles aside, choose the first leg, count the corners. The order matters, as the
 * count takes the first leg to be part of every joined connection. The stored connections stay as
 * they are; the work is done on turned copies.
 */
#include "zibdb/geometry/free_vias/free_via_meeting.h"

#include <algorithm>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/corners.h"
#include "zibdb/geometry.h"
#include "zibdb/scratch.h"

namespace {

bool isLoop(const DbConn& connection) { return connection.fromComp == connection.toComp; }

bool runAlike(const DbConn& a, const DbConn& b) {
  // Both have to begin at the free via, as only the far ends are compared here.
  if (a.toComp != b.toComp || a.toPin != b.toPin || !ConnCmp(&a, &b)) return false;
  const int last = a.cornerCount - 1;
  for (int i = 0; i <= last; ++i) {
    if (a.corner[i].via != b.corner[i].via) return false;
    if ((a.corner[i].flags ^ b.corner[i].flags) & kCornerArcCentre) return false;
    // A width belongs to the segment that begins at the corner, so that of the last corner has no
    // meaning.
    if (i < last && a.corner[i].width != b.corner[i].width) return false;
  }
  return true;
}

/// Whether all are of one net and end at the same point, on the free via's pad.
bool meetProperly(Meeting& meeting) {
  const ScratchConn way;
  std::optional<Point> place;
  const auto endsHere = [&](int pin, const DbCrn& end) {
    // The first end looked at sets the place that all later ends have to match.
    if (!place) place = placeOf(end);
    return pin == 1 && placeOf(end) == *place;
  };
  const auto isProper = [&](int id) {
    copyFrom(meeting.freeVia, id, *way);
    // Filled in here for the caller as well; once it is not 0, each further connection is held to
    // it.
    if (meeting.net == 0) meeting.net = way->net;
    if (way->cornerCount < 2 || way->net != meeting.net) return false;
    return endsHere(way->fromPin, way->corner[0]) &&
           (!isLoop(*way) || endsHere(way->toPin, way->corner[way->cornerCount - 1]));
  };
  return std::ranges::all_of(meeting.legs, isProper) &&
         std::ranges::all_of(meeting.loops, isProper);
}

void setDoublesAside(Meeting& meeting) {
  if (meeting.legs.size() < 2) return;
  const ScratchConn way, other;
  std::vector<int> different;
  for (const int id : meeting.legs) {
    copyFrom(meeting.freeVia, id, *way);
    const bool isDouble = std::ranges::any_of(different, [&](int earlier) {
      copyFrom(meeting.freeVia, earlier, *other);
      return runAlike(*way, *other);
    });
    (isDouble ? meeting.doubles : different).push_back(id);
  }
  meeting.legs = std::move(different);
}

/// Brings the leg that all others are joined with to the front: one from a pad if there is any.
void chooseFirst(Meeting& meeting, const std::set<int>& waiting) {
  std::vector<int>& legs = meeting.legs;
  const auto endOf = [&](int id) { return farEnd(latestConn(id), meeting.freeVia); };
  auto first = std::ranges::find_if(legs, [&](int id) { return isRealPad(endOf(id), waiting); });
  if (first == legs.end()) {
    // Failing a real pad, any component will do, such as another free via in `waiting`. If there
    // is none either, the order stays and canBeJoined() refuses.
    first = std::ranges::find_if(legs, [&](int id) { return endOf(id) > 0; });
  }
  // Moves the chosen leg to the front and keeps the others in order: 3, 5, 8 with 8 chosen becomes
  // 8, 3, 5.
  if (first != legs.end()) std::rotate(legs.begin(), first, first + 1);
}

/// Connections have a limited number of corners, and none may run from net node to net node.
bool canBeJoined(const Meeting& meeting) {
  const DbConn& first = latestConn(meeting.legs[0]);
  if (farEnd(first, meeting.freeVia) == 0) return false;
  const auto segments = [](int id) {
    const DbConn& connection = latestConn(id);
    return isPoint(connection) ? 0 : connection.cornerCount - 1;
  };
  int shared = segments(meeting.legs[0]);
  for (const int id : meeting.loops) shared += segments(id);
  int longest = 1;  // the way back of a single leg
  for (size_t i = 1; i < meeting.legs.size(); ++i) {
    longest = std::max(longest, segments(meeting.legs[i]));
  }
  // The first leg and all loops go into one connection together with one other leg. With 3
  // segments in the first leg, 4 in a loop and others of 2 and 5, the longest has 3 + 4 + 5 = 12
  // segments and so 13 corners.
  return shared + longest + 1 <= kMaxCorners;
}

}  // namespace

bool isRealPad(int component, const std::set<int>& waiting) {
  return component > 0 && !waiting.contains(component);
}

int farEnd(const DbConn& connection, int freeVia) {
  // For a loop this is the free via itself.
  return connection.fromComp == freeVia ? connection.toComp : connection.fromComp;
}

bool isPoint(const DbConn& connection) {
  const DbCrn* const corner = connection.corner;
  return connection.cornerCount == 2 && corner[0].layer == 0 && corner[0].via == 0 &&
         corner[1].via == 0 && placeOf(corner[0]) == placeOf(corner[1]);
}

void copyFrom(int freeVia, int id, DbConn& way) {
  ConnCpy(&way, &latestConn(id));
  // Only the copy is turned. A loop begins and ends at the free via, so neither this nor copyTo()
  // reverses it.
  if (way.fromComp != freeVia) ConnReverse(&way);
}

void copyTo(int freeVia, int id, DbConn& way) {
  ConnCpy(&way, &latestConn(id));
  if (way.toComp != freeVia) ConnReverse(&way);
}

std::optional<Meeting> meetingAt(int freeVia, const LiveConnections& connections,
                                 const std::set<int>& waiting) {
  if (isDeletedInEdit(kKindComponent, freeVia)) return {};
  const int padstack = FrViaGetPinPadstack(freeVia);
  if (padstack < 1 || padstack > activeDb->header.viaPadstackCount) return {};

  Meeting meeting;
  meeting.freeVia = freeVia;
  const auto& via = *static_cast<const DbComp*>(AltGetPtr(kKindComponent, freeVia));
  meeting.joint.padstack = uint8_t(padstack);
  // The lock of the free via passes to the via that takes its place.
  if (via.flags & kCompLocked) meeting.joint.flags = kCornerLocked;
  for (const int id : connections.at(freeVia)) {
    (isLoop(latestConn(id)) ? meeting.loops : meeting.legs).push_back(id);
  }
  // A free via with loops alone, or with no connections, has nothing to be joined with.
  if (meeting.legs.empty() || !meetProperly(meeting)) return {};
  setDoublesAside(meeting);
  chooseFirst(meeting, waiting);
  if (!canBeJoined(meeting)) return {};
  return meeting;
}
