// Repeating tracks: copies of those in a box follow the pointer, and each click makes connections
// of the copies whose ends lie on pins of one net.
#include <set>

#include "editor/base/grid_doubling.h"
#include "editor/checks/checks.h"
#include "editor/clearances/clearances.h"
#include "editor/clearances/object_list.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/settling.h"
#include "editor/router/router_state.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/tools/common/new_corner.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"
#include "zibdb/pin.h"

using namespace tools;

namespace {

using namespace texts::route_copy;

// Corner i holds the layer of the segment to corner i + 1. In an arc the middle one of three
// corners is the centre.
struct Copy {
  std::vector<DbCrn> corners;
  bool isPartial;  ///< it ends where its connection's copper does
};
// The ghost draws from these, so they may change only while it is hidden or inside changeGhost.
// Otherwise it would erase something other than what it drew.
std::vector<Copy> copies;
// The snapped pointer position that the copies were last moved to. Each mouse move shifts them by
// the difference from it.
Point last;

// The caller sees to it that the corners fit into the connection's array.
void fill(DbConn& connection, std::span<const DbCrn> corners) {
  connection.cornerCount =
      int16_t(std::ranges::copy(corners, connection.corner).out - connection.corner);
}

/// A segment that copies share is drawn once, or they would cancel each other.
void UrCopyGhostToggle() {
  std::set<std::array<int, 5>> drawn;
  // Sorting the two ends gives one key for both directions: (10, 0) to (0, 0) and (0, 0) to (10,
  // 0) on layer 1 both become 0, 0, 10, 0, 1. The pairs need names because std::minmax returns
  // references to them.
  const auto isFirstOf = [&](const DbCrn& a, const DbCrn& b) {
    const std::pair one{a.x, a.y}, other{b.x, b.y};
    const auto [low, high] = std::minmax(one, other);
    return drawn.insert({low.first, low.second, high.first, high.second, a.layer}).second;
  };
  const auto part = std::make_unique<DbConn>();
  for (const Copy& copy : copies) {
    for (const DbCrn* c = copy.corners.data(); c < &copy.corners.back(); ++c) {
      // An arc is drawn from three corners: start, centre and end. The loop then skips the centre,
      // which starts nothing of its own.
      const int count = isArc(c[1]) && c + 1 < &copy.corners.back() ? 3 : 2;
      if (isArc(*c) || !isFirstOf(*c, c[1])) continue;
      fill(*part, {c, size_t(count)});
      DrawOneConn(part.get());
    }
  }
}
Ghost ghost(UrCopyGhostToggle);

template <class Change>
int changeCorners(Change change) {
  changeGhost(ghost, [&] {
    for (Copy& copy : copies) std::ranges::for_each(copy.corners, change);
  });
  return 1;
}

bool copyConnInRect(const DbConn& connection, const Extents& box) {
  if (connection.flags & kConnNotSelectable) return false;
  for (const DbCrn& c : segmentsOf(connection)) {
    // Only the copper before the first gap counts. What lies behind it is reached when copiesOf
    // turns the connection round.
    if (c.layer == 0) break;
    if (LevelIsVisible(c.layer, 0) &&
        DistSegRect(c.x, c.y, (&c)[1].x, (&c)[1].y, box.xMin, box.yMin, box.xMax, box.yMax) == 0)
      return true;
  }
  return false;
}

/// From both ends when there is a gap between.
std::vector<Copy> copiesOf(int id) {
  std::vector<Copy> found;
  const ScratchConn connection;
  AltGet(kKindConnection, id, connection.get());
  // With segment layers 1, 1, 0, 1 the first pass copies corners 0 to 2, and the reversed one the
  // two corners at the other end. A connection without a gap is copied whole and ends the loop, or
  // it would be copied twice.
  for (int direction = 0; direction < 2; ++direction, ConnReverse(connection.get())) {
    if (!copyConnInRect(*connection, dragBox())) continue;
    const auto segments = segmentsOf(*connection);
    const auto gap = std::ranges::find(segments, 0, &DbCrn::layer);
    found.push_back(
        {{segments.data(), segments.data() + (gap - segments.begin()) + 1}, gap != segments.end()});
    if (gap == segments.end()) break;
  }
  return found;
}

/// `p` turned about (0, 0) and made `stretch` times as far, to the nearest point.
Point turnedExactly(Point p, int angle, double stretch = 1) {
  // A quarter turn takes (10, 0) to (0, 10).
  const double radians = angle * std::numbers::pi / (kFullTurn / 2);
  const double c = stretch * std::cos(radians), s = stretch * std::sin(radians);
  return {rounded(p.x * c - p.y * s), rounded(p.x * s + p.y * c)};
}

/// Both ends of an arc come to the same distance from its centre, unless they nearly have it.
void makeRound(DbCrn* arc) {
  constexpr double kNearly = 0.0001;  // inches
  const Point centre = placeOf(arc[1]);
  const int first = distance(centre, placeOf(arc[0])), second = distance(centre, placeOf(arc[2]));
  // A radius of 0 gives no direction to stretch in and would be divided by below.
  if (std::abs(first - second) <= lengthOfInches(kNearly) || first == 0 || second == 0) return;
  const double mean = (double(first) + second) / 2;
  // Both ends move along their own radius to the mean. Radii of 100 and 104 become 102, and the
  // angle of 0 keeps the directions.
  for (const auto& [end, radius] : {std::pair{&arc[0], first}, std::pair{&arc[2], second}})
    moveTo(*end, moved(centre, turnedExactly(wayBetween(centre, placeOf(*end)), 0, mean / radius)));
}

void CopyRotate(Copy& copy, Point centre, int angle) {
  // The arcs are evened out before the turn, which rounds each corner for itself. Only a corner
  // with neighbours on both sides can be a centre.
  for (size_t i = 1; i + 1 < copy.corners.size(); ++i)
    if (isArc(copy.corners[i])) makeRound(&copy.corners[i - 1]);
  for (DbCrn& c : copy.corners)
    moveTo(c, moved(centre, turnedExactly(wayBetween(centre, placeOf(c)), angle)));
}

/// The pad whose box holds the point: parts need not lie on the routing grid. Boxes of turned pads
/// overlap, so the nearest centre counts.
Pin CopyFindPad(Point at, int layer) {
  Pin found;
  int nearest = INT_MAX;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& part = *CompGetPtr(id);
    if (part.footprint == 0 || !isInside(at, boxOf(part))) continue;
    for (int i = 1; i <= SymPads(part.footprint); ++i) {
      DbSymPad pad;
      PadRect box;
      CompPadLoc(id, i, layer, &pad, &box);
      const int away = distance(at, {pad.x, pad.y});
      // A pad without a shape on this layer cannot be hit there. If none is hit, the result keeps
      // component 0, which CopyNetOfPins takes as no net.
      if (box.shape == kShapeNone || !isInside(at, boxOf(box)) || away >= nearest) continue;
      found = {id, i}, nearest = away;
    }
  }
  return found;
}

/// The net that both are in, else 0.
int CopyNetOfPins(Pin one, Pin other) {
  const auto netOf = [](Pin pad) {
    const int id = pad.component != 0 ? ConnFind(pad.component, pad.pad, 0) : 0;
    return id != 0 ? ConnGetPtr(id)->net : 0;
  };
  // Two pads without a net also agree, on 0, which still means none.
  return netOf(one) == netOf(other) ? netOf(one) : 0;
}

/// Errors that are allowed get their markers within the router's map only.
bool canBeChecked(std::span<const DbCrn> corners) {
  if (Ui->kind != kRouteWindow || !prefs.allowDrcErrors || !UrState.routeWindowMap) return true;
  for (size_t i = 0; i + 1 < corners.size(); ++i) {
    Extents box;
    box.add(placeOf(corners[i])), box.add(placeOf(corners[i + 1]));
    // Unrouted segments have no copper to check, so they may leave the map.
    if (corners[i].layer != 0 && !areWithin(box, UrState.mapBox)) return false;
  }
  return true;
}

/// The net of the connection that it has become, 0 for none.
int place(const Copy& copy) {
  std::vector<DbCrn> corners = copy.corners;
  const Pin from = CopyFindPad(placeOf(corners[0]), corners[0].layer);
  // A partial copy needs a pad only at its start. Using that pad for both ends lets the net test
  // below pass. Otherwise the last segment's layer is in the corner before the last.
  const Pin to = copy.isPartial
                     ? from
                     : CopyFindPad(placeOf(corners.back()), corners[corners.size() - 2].layer);
  const int net = CopyNetOfPins(from, to);
  // The number of corners must stay below the limit, because a partial copy gets one more further
  // down.
  if (net == 0 || corners.size() >= kMostCornersByInsertion || !canBeChecked(corners) ||
      !hasRoomFor(kKindConnection))
    return 0;
  // The whole track shifts so that its first corner lands on its pin, and the last corner is then
  // put on the other pin by itself.
  const Point way = wayBetween(placeOf(corners[0]), placeOf(from));
  for (DbCrn& corner : corners) moveTo(corner, moved(placeOf(corner), way));
  // The end of the copper becomes the start of an unrouted segment, which leads back to the
  // starting pin.
  if (copy.isPartial) corners.back().layer = 0, corners.push_back(newCorner({}, corners[0].width));
  moveTo(corners.back(), placeOf(to));
  const auto connection = std::make_unique<DbConn>();
  fill(*connection, corners);
  setFromPin(*connection, from), setToPin(*connection, to);
  connection->net = int16_t(net);
  putInEdit(kKindConnection, newRecordId(kKindConnection), connection.get(), kAltCreated);
  return net;
}

/// Of the copies, from `first` on, what is too close to anything is unrouted again.
void keepRules(int first) {
  if (prefs.allowDrcErrors || settleEdit([] { return true; }, first) == Settled::kYes) return;
  changeSelected<DbConn>(kKindConnection,
                         [](DbConn& connection, const AltView&) { unrouteConnection(connection); });
}

void UrCopyRoutesPlace() {
  // As a set it has each net reconnected once, however many copies joined it. The 0 of copies that
  // could not be placed is taken out.
  std::set<int> nets;
  // The new connections are numbered from here on, which is how they are found again after the
  // commit.
  const int before = boardHeader().connectionCount;
  openEdit();
  for (const Copy& copy : copies) nets.insert(place(copy));
  nets.erase(0);
  if (nets.empty()) return cancelToolEdit(), UStatusBeep(LangStr(kNotCopied));
  AltPushUndoFile(gridDoubled);
  commitToolEdit();
  AltPush();
  for (int id = before + 1; id <= boardHeader().connectionCount; ++id) addConnectionToEdit(id);
  if (Ui->kind == kRouteWindow) keepRules(before + 1);
  for (const AltView& entry : editEntries(kKindConnection))
    if (isSelected(AltLoadPtr(entry.index)->view))
      FrViaConvertCompleteConnToFree(entry.id, kFreeViaOrTestPoint, kCornerFreeVia);
  commitToolEdit();
  // The nets are reconnected only after the second commit, when the tracks and their free vias are
  // final.
  for (const int net : nets) TraceNetReconn(net);
  AltPopUndoFile();
}

}  // namespace

int UrCopyRoutes() {
  // Hiding erases by drawing the old copies again, so it must come before they are cleared.
  ghost.hide();
  copies.clear();
  {
    // Free vias are read as corners of their tracks, and stay what they are.
    const EditLevel asVias;
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      if (!AltGetObj(kKindConnection, id) && !copiesOf(id).empty())
        FrViaConvertCompleteConnToConn(id, kFreeViaOrTestPoint, kCornerFreeVia, 0);
    for (int id = 1, end = newRecordId(kKindConnection); id < end; ++id) {
      const int entry = AltGetObj(kKindConnection, id);
      // A connection in the edit is taken only if it is selected there, and one outside the edit
      // only if it exists. copiesOf then tests the box.
      if (entry != 0 ? isSelected(AltLoadPtr(entry)->view) : KindIdValid(kKindConnection, id))
        std::ranges::move(copiesOf(id), std::back_inserter(copies));
    }
  }
  if (copies.empty()) return UStatusBeep(LangStr(kNothingToCopy)), 0;
  UStatusSetPrefix("");
  return UrCopyRoutesChoice(IDM_DRAG_INIT);
}

int UrCopyRoutesChoice(int command) {
  switch (command) {
    case IDM_DRAG_INIT:
      Mode.choice = UrCopyRoutesChoice;
      last = snapped();
      UStatusPrompt(kPrompt);
      [[fallthrough]];
    case IDM_EXPOSE:
      return ghost.show(), 1;
    case IDM_RELEASE:
      return ghost.hide(), 1;
    case IDM_MOUSE_MOVE:
      changeCorners(
          [way = wayBetween(last, snapped())](DbCrn& c) { moveTo(c, moved(placeOf(c), way)); });
      // The new position is stored after the move, or the difference would be 0.
      last = snapped();
      return trackPointer(kCursorCommand);
    case IDM_END_DRAG:
    case IDM_SELECT:
      return changeGhost(ghost, UrCopyRoutesPlace), 1;
    case IDM_LET_GO:
      ghost.hide();
      copies.clear();
      return becomeIdle(), 1;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kRotate, cmd::kMirror});
    case cmd::kMirror:
    case cmd::kMinimiseConnections:
      return changeCorners([](DbCrn& c) {
        // Mirrors about the vertical line through the pointer: with the pointer at 100, a corner
        // at 130 goes to 70. Doubling is done in 64 bits because it may overflow 32, and a
        // mirrored arc runs the other way round.
        c.x = clamped(2 * int64_t{Ui->snappedX} - c.x), c.flags = turnedRound(c.flags);
      });
    case cmd::kRotate:
      changeGhost(ghost, [] {
        for (Copy& copy : copies) CopyRotate(copy, snapped(), rotationStep());
      });
      return 1;
    case cmd::kUndo: {  // the copies stay on the pointer
      // UiUndo may end this tool, and IDM_LET_GO empties the copies. They are saved and put back,
      // and the drag starts again from where the pointer is now.
      std::vector<Copy> kept = copies;
      UiUndo();
      copies = std::move(kept);
      return UrCopyRoutesChoice(IDM_DRAG_INIT);
    }
  }
  const int layer = layerOfCommand(command);
  // Unrouted corners keep layer 0. All copper comes to one layer, so vias between layers go, while
  // free vias stay. A command that names no layer gives 0, so it counts as not handled.
  return layer > 0 && changeCorners([=](DbCrn& c) {
           if (c.layer != 0) c.layer = uint8_t(layer);
           if (!(c.flags & kCornerFreeVia)) c.via = 0;
         });
}
