// Repeating tracks: copies of those in a box follow the pointer, and each click makes connections
// of the copies whose ends lie on pins of one net.
#include <set>

#include "editor/base/grid_doubling.h"
#include "editor/checks/checks.h"
#include "editor/router/object_list.h"
#include "editor/router/rules/rules.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/tools/common/new_corner.h"
#include "editor/tools/common/session.h"

using namespace tools;

namespace {

struct Copy {
  std::vector<DbCrn> corners;
  bool isPartial;  ///< it ends where its connection's copper does
};
std::vector<Copy> copies;
Point last;

void fill(DbConn& connection, std::span<const DbCrn> corners) {
  connection.cornerCount =
      int16_t(std::ranges::copy(corners, connection.corner).out - connection.corner);
}

/// A segment that copies share is drawn once, or they would cancel each other.
void UrCopyGhostToggle() {
  std::set<std::array<int, 5>> drawn;
  const auto part = std::make_unique<DbConn>();
  for (const Copy& copy : copies) {
    for (const DbCrn* c = copy.corners.data(); c < &copy.corners.back(); ++c) {
      const int count = isArc(c[1]) && c + 1 < &copy.corners.back() ? 3 : 2;
      if (isArc(*c) || !drawn
                            .insert({std::min(c->x, c[1].x), std::min(c->y, c[1].y), c->x ^ c[1].x,
                                     c->y ^ c[1].y, c->layer})
                            .second)
        continue;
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

struct Pad {
  int component = 0, pin = 0, net = 0;
};

Pad CopyFindPad(Point at, int layer) {
  Pad pad;
  if (!CompPadAtPoint(at.x, at.y, layer, &pad.component, &pad.pin)) return {};
  if (const int id = ConnFind(pad.component, pad.pin, 0)) pad.net = ConnGetPtr(id)->net;
  return pad;
}

/// The net of the connection that it has become, 0 for none.
int place(const Copy& copy) {
  std::vector<DbCrn> corners = copy.corners;
  const Pad from = CopyFindPad(placeOf(corners[0]), corners[0].layer);
  const Pad to = copy.isPartial
                     ? from
                     : CopyFindPad(placeOf(corners.back()), corners[corners.size() - 2].layer);
  if (from.net == 0 || from.net != to.net || corners.size() >= kMostCornersByInsertion ||
      !hasRoomFor(kKindConnection))
    return 0;
  const Point way = wayBetween(placeOf(corners[0]), padPlace(from.component, from.pin));
  for (DbCrn& corner : corners) moveTo(corner, moved(placeOf(corner), way));
  if (copy.isPartial) corners.back().layer = 0, corners.push_back(newCorner({}, corners[0].width));
  moveTo(corners.back(), padPlace(to.component, to.pin));
  const auto connection = std::make_unique<DbConn>();
  fill(*connection, corners);
  connection->fromComp = int16_t(from.component), connection->fromPin = int16_t(from.pin);
  connection->toComp = int16_t(to.component), connection->toPin = int16_t(to.pin);
  connection->net = int16_t(from.net);
  putInEdit(kKindConnection, newRecordId(kKindConnection), connection.get(), kAltCreated);
  return from.net;
}

void UrCopyRoutesPlace() {
  std::set<int> nets;
  const int before = boardHeader().connectionCount;
  openEdit();
  for (const Copy& copy : copies) nets.insert(place(copy));
  nets.erase(0);
  if (nets.empty()) return cancelToolEdit(), UStatusBeep("Unable to copy tracks at this location.");
  AltPushUndoFile(gridDoubled);
  commitToolEdit();
  AltPush();
  const bool isChecked = Ui->kind == kRouteWindow && UrObjValidate(0);
  for (int id = before + 1; id <= boardHeader().connectionCount; ++id) addConnectionToEdit(id);
  if (isChecked && prefs.allowDrcErrors) drcAfterEdit(1, kOnlineRenew);
  if (isChecked && !prefs.allowDrcErrors && CheckAlt(0) != 1) CheckConns(1);
  for (const AltView& entry : editEntries(kKindConnection))
    if (isSelected(AltLoadPtr(entry.index)->view))
      FrViaConvertCompleteConnToFree(entry.id, kFreeViaOrTestPoint, kCornerFreeVia);
  commitToolEdit();
  for (const int net : nets) TraceNetReconn(net);
  AltPopUndoFile();
}

}  // namespace

int UrCopyRoutes() {
  ghost.hide();
  copies.clear();
  {
    const EditLevel
        asVias;  // free vias are read as corners of their tracks, and stay what they are
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      if (!AltGetObj(kKindConnection, id) && !copiesOf(id).empty())
        FrViaConvertCompleteConnToConn(id, kFreeViaOrTestPoint, kCornerFreeVia, 0);
    for (int id = 1, end = newRecordId(kKindConnection); id < end; ++id) {
      const int entry = AltGetObj(kKindConnection, id);
      if (entry != 0 ? isSelected(AltLoadPtr(entry)->view) : KindIdValid(kKindConnection, id))
        std::ranges::move(copiesOf(id), std::back_inserter(copies));
    }
  }
  if (copies.empty()) return UStatusBeep("Unable to find valid tracks to copy."), 0;
  UStatusSetPrefix("");
  return UrCopyRoutesChoice(IDM_DRAG_INIT);
}

int UrCopyRoutesChoice(int command) {
  switch (command) {
    case IDM_DRAG_INIT:
      Mode.choice = UrCopyRoutesChoice;
      last = snapped();
      [[fallthrough]];
    case IDM_EXPOSE:
      return ghost.show(), 1;
    case IDM_RELEASE:
      return ghost.hide(), 1;
    case IDM_MOUSE_MOVE:
      changeCorners(
          [way = wayBetween(last, snapped())](DbCrn& c) { moveTo(c, moved(placeOf(c), way)); });
      last = snapped();
      return trackPointer(kCursorCommand);
    case IDM_END_DRAG:
    case IDM_SELECT:
      return changeGhost(ghost, UrCopyRoutesPlace), 1;
    case IDM_LET_GO:
      ghost.hide();
      copies.clear();
      return becomeIdle(0), 1;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kRotate, cmd::kMirror});
    case cmd::kMirror:
    case cmd::kMinimiseConnections:
      return changeCorners([](DbCrn& c) {
        c.x = clamped(2 * int64_t{Ui->snappedX} - c.x), c.flags = turnedRound(c.flags);
      });
    case cmd::kRotate:
      return changeCorners(
          [](DbCrn& c) { moveTo(c, turnedAbout(placeOf(c), snapped(), rotationStep())); });
    case cmd::kUndo: {  // the copies stay on the pointer
      std::vector<Copy> kept = copies;
      UiUndo();
      copies = std::move(kept);
      return UrCopyRoutesChoice(IDM_DRAG_INIT);
    }
  }
  const int layer = layerOfCommand(command);
  return layer > 0 && changeCorners([=](DbCrn& c) {
           if (c.layer != 0) c.layer = uint8_t(layer);
           if (!(c.flags & kCornerFreeVia)) c.via = 0;
         });
}
