// Aims the unrouted rest of a connection at whatever of its net is nearest, and sees to it that the
// pin it was aimed at stays in the net.
#include "editor/edits/reconnect.h"

#include "editor/base/distance.h"
#include "editor/base/host.h"
#include "editor/clearances/object_list.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/layer_changes.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/joined_pins.h"
#include "zibdb/scratch.h"

namespace {

bool inRouteWindow() { return Ui && Ui->kind == kRouteWindow; }

struct Member {
  int id;
  const DbConn* record;  ///< until the edit changes
};

/// The connections of a net that the open edit holds, newest first.
std::vector<Member> membersInEdit(int net) {
  std::vector<Member> members;
  for (const AltView& entry : editEntries(kKindConnection)) {
    const auto* record = static_cast<const DbConn*>(AltLoadPtr(entry.index)->record);
    if (!(entry.flags & kAltDeleted) && record->net == net) members.push_back({entry.id, record});
  }
  std::ranges::reverse(members);
  return members;
}

/// Whether the edit's connections still lead from one pin to the other, with `goal` as the held
/// one. An open end had joined nothing.
bool verifySplitChain(const HeldSpan& held, const DbConn& goal, Pin a, Pin b) {
  if (a.component == 0 || b.component == 0) return true;
  JoinedPins joined;
  joined.join(goal);
  for (const Member& member : membersInEdit(goal.net))
    if (member.id != held.connIndex) joined.join(*member.record);
  return joined.areJoined(a, b);
}

int64_t unroutedLength(const DbConn& connection) {
  int64_t length = 0;
  for (int i = 0; i < lastCorner(connection); ++i) {
    const DbCrn* const corner = connection.corner + i;
    if (corner->layer == 0) length += distance(placeOf(corner[0]), placeOf(corner[1]));
  }
  return length;
}

void loadNetIntoEdit(const HeldSpan& held, int net, bool withGoal) {
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    if (id == held.connIndex && !withGoal) continue;
    const int index = inRouteWindow() ? UrObjFindConn(id) : 0;
    if (index != 0 || !inRouteWindow()) AltPut(kKindConnection, id, index, ConnGetPtr(id));
  }
}

void putGoal(const HeldSpan& held, const DbConn& goal) {
  AltPut(kKindConnection, held.connIndex, held.objIndex, &goal);
}

void putNew(const DbConn& connection) {
  putInEdit(kKindConnection, newRecordId(kKindConnection), &connection, kAltCreated);
}

// --------------------------------------------------------------------------------- duplicates

/// Unroutes a piece of the twin, so that there is something to route.
void openGap(const HeldSpan& held, DbConn& twin) {
  const int last = lastCorner(twin);
  if (last < 2) return;
  int corner = 1;
  while (corner < last && twin.corner[corner].layer != 0) ++corner;
  if (corner == last && held.crn1Index > 0) corner = std::min<int>(held.crn1Index, last);
  if (corner < last) ConnCrnDelete(&twin, corner, 1);
  twin.corner[corner - 1].layer = 0;
}

Reconnection duplicateGoal(HeldSpan& held, DbNet net) {
  ScratchConn goal;
  if (!AltGet(kKindConnection, held.connIndex, goal.get())) return kReconnectionRefused;
  static bool noted = false;
  if (!std::exchange(noted, true)) host::refuse(LangStr(texts::edits::kDuplicatesAreLocked));
  for (int i = 0; i < goal->cornerCount; ++i) goal->corner[i].flags |= kCornerLocked;
  putGoal(held, *goal);
  openGap(held, *goal);
  putNew(*goal);
  if (inRouteWindow()) held.connIndex = held.objIndex = 0;

  net.reconnection = kReconnectNone;
  net.flags |= kNetNoReconnection;
  putInEdit(kKindNet, goal->net, &net, 0);
  return kReconnected;
}

// ----------------------------------------------------------------------------------- new aims

struct Aim {
  Pin pin;
  Point place;
};

int64_t blocksToPad(Pin pin, Point point) {
  DbSymPad pad;
  SymGetPadFromAlt(CompGetPtr(pin.component), pin.pad, &pad);
  return std::abs(int64_t{pad.x} - point.x) + std::abs(int64_t{pad.y} - point.y);
}

/// To the nearer of its two pads, along the axes; `aim` becomes that one.
int64_t nearestPadDist(const DbConn& connection, Point point, Aim& aim) {
  const int64_t toStart = blocksToPad(fromPin(connection), point);
  const int64_t toEnd = blocksToPad(toPin(connection), point);
  aim = toEnd < toStart ? Aim{toPin(connection), placeOf(connection.corner[lastCorner(connection)])}
                        : Aim{fromPin(connection), placeOf(connection.corner[0])};
  return std::min(toStart, toEnd);
}

/// The pad of another connection of the net that is nearest to `point`.
std::optional<Aim> nearestPad(const HeldSpan& held, const DbConn& path, Point point) {
  std::optional<Aim> best;
  int64_t bestBlocks = INT64_MAX;
  for (const auto [id, other] : membersInEdit(path.net)) {
    if (id == held.connIndex || other->fromComp < 1 || other->toComp < 1) continue;
    Aim aim;
    const int64_t blocks = nearestPadDist(*other, point, aim);
    if (aim.pin == fromPin(path) || blocks >= bestBlocks) continue;
    best = aim;
    bestBlocks = blocks;
  }
  return best;
}

/// How many corners of `track` lead ever nearer to `looseEnd`.
int cornersToward(const DbConn& track, Point looseEnd) {
  int taken = 0;
  for (int before = INT_MAX; taken < lastCorner(track); ++taken) {
    const DbCrn& corner = track.corner[taken];
    const int away = distance(placeOf(corner), looseEnd);
    if (corner.layer == 0 || isArc(corner) || away >= before) break;
    before = away;
  }
  return taken;
}

/// The segment from the loose end is unrouted, unless it has no length and the layers can be
/// joined.
void settleGap(DbConn& path, int gap) {
  DbCrn* const corner = path.corner + gap;
  if (placeOf(corner[0]) != placeOf(corner[1])) {
    corner->layer = 0;
  } else if (gap >= 1 && gap + 1 < lastCorner(path) && corner[-1].layer != 0) {
    if (ViaAssignConn(&path, gap - 1, gap + 1) != 1) corner->layer = 0;
  }
}

/// Whether the layers may be joined where `path` goes on from the loose end.
bool mayGoOn(const HeldSpan& held, const DbConn& path, Point looseEnd) {
  const ScratchConn tidy;
  ConnCpy(tidy.get(), &path);
  connReduce(tidy.get());
  return mayChangeLayerAt(looseEnd, held.connIndex, *tidy);
}

/// Lets `path`, whose last segment is unrouted, end along the track that comes nearest of those
/// that leave its end pad.
void followNearestTrack(const HeldSpan& held, DbConn& path, int bestDistance) {
  const int gap = lastCorner(path) - 1;
  const Point looseEnd = placeOf(path.corner[gap]);
  ScratchConn plain, track, attempt;
  ConnCpy(plain.get(), &path);
  for (const auto [id, other] : membersInEdit(path.net)) {
    const bool reversed = toPin(*other) == toPin(path);
    const Pin near = reversed ? toPin(*other) : fromPin(*other);
    const Pin far = reversed ? fromPin(*other) : toPin(*other);
    if (id == held.connIndex || near != toPin(path) || far == fromPin(path)) continue;
    ConnCpy(track.get(), other);
    if (reversed) ConnReverse(track.get());
    const int taken = cornersToward(*track, looseEnd);
    const int away = taken ? distance(placeOf(track->corner[taken - 1]), looseEnd) : INT_MAX;
    if (away >= bestDistance || gap + 1 + taken > kMostCornersByInsertion) continue;

    const int gapLayer = track->corner[taken - 1].layer;
    track->cornerCount = int16_t(taken);
    ConnReverse(track.get());
    ConnCpy(attempt.get(), plain.get());
    if (!replaceCorners(*attempt, gap + 1, 1, cornersOf(*track))) continue;
    attempt->corner[gap].layer = uint8_t(gapLayer);
    settleGap(*attempt, gap);
    if (away == 0 && !mayGoOn(held, *attempt, looseEnd)) continue;
    ConnCpy(&path, attempt.get());
    bestDistance = away;
  }
}

/// Lets `path` end at the pad, or on a track from there that comes nearer to `point`.
void calcBestEndpoint(const HeldSpan& held, const Aim& aim, DbConn& path, Point point) {
  const int firstCut = std::clamp<int>(held.crn2Index, 1, lastCorner(path));
  eraseCorners(path, firstCut, lastCorner(path) - firstCut);
  path.corner[firstCut - 1].layer = 0;
  const Pin oldAim = toPin(path);
  setToPin(path, aim.pin);
  moveTo(path.corner[firstCut], aim.place);
  path.corner[firstCut].via = 0;
  if (verifySplitChain(held, path, fromPin(path), oldAim))
    followNearestTrack(held, path, distance(point, aim.place));
}

void reconnectNearest(const HeldSpan& held, DbConn& path) {
  int loose = std::clamp<int>(held.crn1Index, 0, lastCorner(path));
  while (loose < lastCorner(path) && path.corner[loose].layer != 0) ++loose;
  const Point point = placeOf(path.corner[loose]);
  if (const std::optional<Aim> aim = nearestPad(held, path, point))
    calcBestEndpoint(held, *aim, path, point);
}

/// Whether a connection between two different pads ends at this pin.
bool isStillReached(Pin pin, int net) {
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    const int entry = AltGetObj(kKindConnection, id);
    if (entry && (AltLoadPtr(entry)->view.flags & kAltDeleted)) continue;
    const auto& other = *static_cast<const DbConn*>(AltGetPtr(kKindConnection, id));
    if (other.fromComp == 0 || other.toComp == 0 || fromPin(other) == toPin(other)) continue;
    if (fromPin(other) == pin || toPin(other) == pin) return true;
  }
  return false;
}

/// `old` is used up.
Reconnection keepNetWhole(const HeldSpan& held, const DbConn& goal, DbConn& old) {
  if (old.toComp > 0 && !isStillReached(toPin(old), old.net)) {
    UcConnAddPin(old.toComp, old.toPin, old.net);
    return kReconnectedWithLink;
  }
  if (verifySplitChain(held, goal, fromPin(old), toPin(old))) return kReconnected;
  OutStr("reconnectNet: verifySplitChain == FAIL");
  eraseCorners(old, 1, old.cornerCount - 2);
  for (DbCrn& corner : std::span(old.corner, 2)) corner.via = corner.layer = corner.flags = 0;
  old.flags = 0;
  putNew(old);
  return kReconnectedWithLink;
}

Reconnection refused(const char* trace) {
  OutStr(trace);
  return kReconnectionRefused;
}

}  // namespace

Reconnection UrRecon(HeldSpan& held, int duplicate, int loadNet) {
  ScratchConn goal, old;
  AltGet(kKindConnection, held.connIndex, goal.get());
  if (goal->cornerCount < 2 || placeOf(goal->corner[0]) == placeOf(goal->corner[lastCorner(*goal)]))
    return refused("UrRecon: FAIL endpoint locations equivalent");
  DbNet net;
  AltGet(kKindNet, goal->net, &net);
  if (net.reconnection == kReconnectEcl) return refused("UrRecon: FAIL -- ECL net");

  if (host::isWatched()) DrawConnGhost(0, goal.get());
  ConnCpy(old.get(), goal.get());
  if (loadNet) loadNetIntoEdit(held, goal->net, duplicate);
  if (duplicate) return duplicateGoal(held, net);

  reconnectNearest(held, *goal);
  connReduce(goal.get());
  if (unroutedLength(*old) < unroutedLength(*goal))
    return refused("UrRecon: FAIL (longer connection)");
  const bool isNew = !KindIdValid(kKindConnection, held.connIndex);
  if (ConnCmp(isNew ? old.get() : ConnGetPtr(held.connIndex), goal.get()))
    return refused("UrRecon: FAIL (didn't change conn)");
  putGoal(held, *goal);
  return keepNetWhole(held, *goal, *old);
}

bool reconnectNetInEdit(int net) {
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) addConnectionToEdit(id);
  EditLevel step;
  if (!ReconnAltNet(net)) return false;
  step.keep();
  return true;
}
