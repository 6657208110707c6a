#include "editor/routing/manual/steps.h"

#include "editor/base/meanwhile.h"
#include "editor/base/preferences.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/reconnect.h"
#include "editor/router/picking.h"
#include "editor/router/router.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::manual_mode;

constexpr int kFixedOrder = kReconnectNone | kReconnectEcl;

int reconnectionOf(const DbConn& route) {
  return route.net > 0 ? NetGetPtr(route.net)->reconnection : int{kReconnectNone};
}

/// The pin that a route leaves stays in its net only through a second connection.
bool mayBeDuplicated(const DbConn& route) {
  return placeOf(route.corner[0]) != placeOf(route.corner[lastCorner(route)]) &&
         boardHeader().connectionCount < kMaxConnections;
}

int cornerAt(const DbConn& route, Point place, int otherwise) {
  for (int i = 0; i < lastCorner(route); ++i)
    if (placeOf(route.corner[i]) == place) return i;
  return std::clamp(otherwise, 0, lastCorner(route) - 1);
}

void tidy(DbConn& route, int first) {
  int crossing = 0;
  mergeUnroutedRuns(&route, 0, lastCorner(route));
  // Where two gaps cross there is no loop, and the copper between them must stay.
  const bool mayUnwind = std::ranges::count(segmentsOf(route), 0, &DbCrn::layer) <= 1;
  if (!mayUnwind || !ConnUnwind(&route, first, lastCorner(route), &crossing))
    ConnReduce2(&route, 0, keepsVia);
  if (std::ranges::none_of(cornersOf(route), isArc)) route.flags &= ~kConnArc;
}

/// What is left of the held connection when its track goes elsewhere: unrouted from its start to
/// the end of the held segment, and on as it was.
void duplicateConn(const Path& path) {
  const ScratchConn link;
  ConnCpy(link.get(), &path.connection);
  eraseCorners(*link, 1, path.bandEnd - 1);
  link->corner[0].layer = link->corner[0].via = 0;
  link->corner[0].flags = 0;
  putInEdit(kKindConnection, newRecordId(kKindConnection), link.get(), kAltCreated);
}

bool startsAtSamePin(const DbConn& route, int component, int pin) {
  return route.fromComp == component && route.fromPin == pin;
}

/// Of the segments at corner `j`, the routed one on which the place lies. Null in the pad at an
/// end.
const DbCrn* trackAt(const DbConn& route, int j, Point place) {
  const DbCrn* nearest = nullptr;
  if ((j == 0 || j == lastCorner(route)) && place == placeOf(route.corner[j])) return nearest;
  int least = INT_MAX;
  for (int i = std::max(j - 1, 0); i <= j && i < lastCorner(route); ++i) {
    const int distance = segDistance(&route, i, place, 0, 0);
    if (route.corner[i].layer != 0 && distance < least)
      nearest = route.corner + i, least = distance;
  }
  return nearest;
}

/// From the end of the path along the other connection, to that end of it which is nearer or is not
/// the route's own start.
bool joinAtSegment(const Path& path, const NetSegment& junction, DbConn& route) {
  const ScratchConn other;
  ConnGet(junction.connection, other.get());
  int j = junction.corner;
  const bool reverses = j < lastCorner(*other) - j
                            ? !startsAtSamePin(route, other->fromComp, other->fromPin)
                            : startsAtSamePin(route, other->toComp, other->toPin);
  if (reverses) ConnReverse(other.get()), j = lastCorner(*other) - j;

  const int k = path.last;
  const DbCrn& meeting = other->corner[j];
  const bool isOnGrid = meeting.x % userGrid() == 0 && meeting.y % userGrid() == 0;
  const bool isVouchedFor = isInRoutingArea(placeOf(meeting));  // else no new copper leads there
  if (!prefs.snapToGridRouting || !isOnGrid || !isVouchedFor)
    moveTo(route.corner[k], junction.place);
  const DbCrn* const track = trackAt(*other, j, junction.place);
  if (!isInRoutingArea(placeOf(route.corner[k])) || (!track && !isVouchedFor)) return false;
  route.corner[k].layer = track ? track->layer : uint8_t(path.layer);
  if (!isVouchedFor) route.corner[k].width = track->width;
  route.toComp = other->toComp, route.toPin = other->toPin;
  route.flags |= other->flags & kConnArc;
  return replaceCorners(route, k + 1, lastCorner(route) - k, cornersOf(*other).subspan(j)) &&
         ViaAssignConn(&route, k - 1, k + 1) && reachesItsPads(route, k, k + 1);
}

/// Another connection of the net under the pointer, unless the path has run along it anyway.
NetSegment junctionOf(const Path& path) {
  const DbConn& route = path.connection;
  const auto [x, y] = pickPoint();
  if (!path.isOneLeg || (reconnectionOf(route) & kFixedOrder) || !mayBeDuplicated(route) ||
      ptInEndPad(x, y, path.layer, &route, 0) || ptInEndPad(x, y, path.layer, &route, 1))
    return {};
  const DbCrn &from = route.corner[path.first], &to = route.corner[path.last];
  const NetSegment found = nearestNetSeg(to.x, to.y, path.layer, 0);
  if (found.connection == 0) return {};
  const DbConn& other = *ConnGetPtr(found.connection);
  if (found.corner < lastCorner(other) && isArcPiece(other, found.corner))
    return {};  // the place would be one on its radius
  for (int i = std::max(found.corner - 1, 0); i <= found.corner && i < lastCorner(other); ++i) {
    const DbCrn &a = other.corner[i], &b = other.corner[i + 1];
    if (a.layer != 0 && IntIsOnSeg(from.x, from.y, a.x, a.y, b.x, b.y)) return {};
  }
  return found;
}

/// Whether the path ends on other copper of its net, and may go on along that as `route`.
bool joinNetSeg(const Path& path, DbConn& route) {
  const NetSegment junction = junctionOf(path);
  if (junction.connection == 0) return false;
  ConnCpy(&route, &path.connection);
  return joinAtSegment(path, junction, route) && wouldBeAccepted(route);
}

/// The installed route's unrouted rest leads to a nearer pin of the net, if there is one.
bool endAtNetEnd(const Path& path) {
  const DbCrn& loose = path.connection.corner[path.last];
  if (path.bandEnd != lastCorner(path.connection) || path.bandEnd == path.last ||
      !mayBeDuplicated(path.connection) ||
      (reconnectionOf(path.connection) & (kFixedOrder | kReconnectNotDynamic)))
    return false;
  const NetEnd end = nearestNetEnd(MzGoal.connIndex, loose.x, loose.y);
  const ScratchConn route;
  AltGet(kKindConnection, MzGoal.connIndex, route.get());
  const int last = lastCorner(*route);
  if (end.component == 0 || route->corner[last - 1].layer != 0) return false;
  route->toComp = int16_t(end.component), route->toPin = int16_t(end.pin);
  route->corner[last] = {end.place.x, end.place.y, 0, 0, 0, 0, 0, 0};
  putHeld(*route);
  return true;
}

StepResult store(const Path& path, DbConn& route, bool hasJoined) {
  tidy(route, path.first);
  const int heldCorner = MzGoal.crn1Index;
  holdSegmentAt(cornerAt(route, placeOf(path.connection.corner[path.first]), path.first - 1));
  const Meanwhile<bool> lays(MzGoal.isLaid, !path.dragsVia);
  EditLevel level;
  putHeld(route);
  if (!installEdit()) {
    holdSegmentAt(heldCorner);
    return {};
  }
  const bool endsElsewhere = hasJoined || endAtNetEnd(path);
  if (endsElsewhere) duplicateConn(path);
  commitHandEdit(level);
  return {true, endsElsewhere && !(reconnectionOf(route) & kReconnectNotDynamic)};
}

}  // namespace

StepResult acceptConn(const Path& path, bool mayJoin) {
  hideBand();
  const ScratchConn route;
  if (mayJoin && joinNetSeg(path, *route)) return store(path, *route, true);
  ConnCpy(route.get(), &path.connection);
  return store(path, *route, false);
}

int backUpCorner() {
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  DbCrn* const corner = route->corner;
  int k = MzGoal.crn1Index;
  const bool isLocked = corner[k].flags & kCornerLocked;
  if (corner[k].layer == 0 && k-- == 0) return -1;
  if (isLocked && !UAskOkCancel(LangStr(kCornerIsLocked))) return -1;
  if (isArc(corner[k])) eraseCorners(*route, k--);
  if (isArc(corner[k + 1])) eraseCorners(*route, k + 1);
  corner[k].layer = 0;
  for (; k > 0 && corner[k - 1].layer == 0; --k) eraseCorners(*route, k);
  while (k + 1 < lastCorner(*route) && corner[k + 1].layer == 0) eraseCorners(*route, k + 1);
  if (std::ranges::none_of(cornersOf(*route), isArc)) route->flags &= ~kConnArc;
  EditLevel level;
  putHeld(*route);
  commitHandEdit(level);
  return k;
}

void reconnectNet(int net) {
  const BusyCursor busy;
  const dbView& header = boardHeader();
  TraceNetReconnWin(net, header.viewLeft, header.viewBottom, header.viewRight, header.viewTop);
  UrObjInvalidate();
  WinRedraw(0);
}

bool branchRoute() {
  const int k = MzGoal.crn1Index;
  const ScratchConn branch;
  ConnGet(MzGoal.connIndex, branch.get());
  if (branch->corner[k].layer == 0 || isArcPiece(*branch, k) ||
      (reconnectionOf(*branch) & kFixedOrder) || !mayBeDuplicated(*branch))
    return false;
  const DbCrn &a = branch->corner[k], &b = branch->corner[k + 1];
  const Point aim = prefs.snapToGridRouting ? snappedPoint() : pickPoint();
  Point fork;  // on the track, so that the shared part is no new copper
  IntProjPoint(&fork.x, &fork.y, aim.x, aim.y, a.x, a.y, b.x, b.y);
  if (!insertCorner(*branch, k, fork)) return false;
  branch->corner[k + 1].layer = 0;
  eraseCorners(*branch, k + 2, lastCorner(*branch) - k - 2);

  EditLevel level;
  MzGoal.connIndex = newRecordId(kKindConnection);
  level.put(kKindConnection, MzGoal.connIndex, branch.get(), kAltCreated);
  commitHandEdit(level);
  if (!readyForStep()) return true;
  holdSegmentAt(cornerAt(heldConn(), fork, k + 1));
  MzGoal.routeWidth = branch->corner[k].width;
  MzGoal.pickFlag = 0;
  ManualInit();
  return true;
}
