#include "editor/edits/new_conflicts.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <tuple>

#include "editor/clearances/clearances.h"
#include "editor/clearances/drawing_spacing.h"
#include "editor/edits/edited_copper.h"
#include "editor/edits/judged_objects.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/placed_pads.h"

namespace {

// ---------------------------------------------------------------- what the edit has changed

/// The copper that the open edit changes. It knows the records also after the commit.
class FollowedCopper {
 public:
  FollowedCopper();

  /// Whether it neither adds any copper nor takes from what may be marked.
  bool isEmpty() const { return !anyAdded_ && (!anyTaken_ || boardHeader().errorCount == 0); }
  /// Whether holes may have come nearer to planes that were there.
  bool changesHoles() const {
    return isEverything_ || !kinds_.at(kKindPadstack).before.empty() ||
           !kinds_.at(kKindFootprint).before.empty();
  }
  /// Those that it moves, changes or deletes.
  const std::vector<int>& knownParts() const { return kinds_.at(kKindComponent).before; }
  CopperObjects before() const;  ///< as the tables have them while the edit is open
  CopperObjects now() const;     ///< and when it is stored

 private:
  struct OfKind {
    explicit OfKind(int kind) : followed(kind) {}
    int created = 0;
    std::vector<int> before;
    FollowedIds followed;
  };
  using Ids = std::map<int, std::vector<int>>;

  CopperObjects spread(const Ids& ids, const std::vector<Pin>& pins) const;

  std::map<int, OfKind> kinds_;
  const std::vector<Pin> pins_ = pinsWithOtherNet();
  FollowedIds pinOwners_{kKindComponent};
  const bool isEverything_ = !copperChanges(kKindLayer).empty();  ///< a rule for the whole board
  bool anyAdded_ = isEverything_ || !pins_.empty(), anyTaken_ = false;
};

FollowedCopper::FollowedCopper() {
  for (const int kind : {kKindPadstack, kKindFootprint, kKindComponent, kKindNet, kKindConnection,
                         kKindObstacle, kKindText}) {
    OfKind& known = kinds_.try_emplace(kind, kind).first->second;
    if (kind == kKindNet) known.followed.ids = known.before = netsWithOtherSpacing();
    for (const AltView& entry : copperChanges(kind)) {
      if (!isNewRecord(entry)) known.before.push_back(entry.id);
      if (entry.flags & kAltDeleted) continue;
      if (entry.flags & kAltCreated)
        ++known.created;
      else
        known.followed.ids.push_back(entry.id);
    }
    anyTaken_ |= !known.before.empty();
    anyAdded_ |= known.created > 0 || !known.followed.ids.empty();
  }
  for (const Pin& pin : pins_) pinOwners_.ids.push_back(pin.component);
}

CopperObjects FollowedCopper::before() const {
  Ids ids;
  for (const auto& [kind, known] : kinds_) ids[kind] = known.before;
  return spread(ids, pins_);
}

/// New records got the highest ids.
CopperObjects FollowedCopper::now() const {
  Ids ids;
  for (const auto& [kind, known] : kinds_) {
    std::vector<int>& own = ids[kind] = known.followed.ids;
    std::erase(own, 0);
    const int count = recordCount(kind);
    for (int id = std::max(count - known.created, 0) + 1; id <= count; ++id) own.push_back(id);
  }
  std::vector<Pin> pins = pins_;
  for (size_t i = 0; i < pins.size(); ++i) pins[i].component = pinOwners_.ids[i];
  std::erase_if(pins, [](const Pin& pin) { return pin.component == 0; });
  return spread(ids, pins);
}

/// Takes in what has copper from the records that have changed.
CopperObjects FollowedCopper::spread(const Ids& ids, const std::vector<Pin>& pins) const {
  CopperObjects objects;
  objects.pads.insert(pins.begin(), pins.end());
  const auto take = [&](int kind, std::set<int>& into) {
    if (isEverything_) {
      for (int id = 1; id <= recordCount(kind); ++id) into.insert(id);
    } else {
      into.insert(ids.at(kind).begin(), ids.at(kind).end());
    }
  };
  take(kKindComponent, objects.parts);
  take(kKindConnection, objects.tracks);
  take(kKindObstacle, objects.obstacles);
  take(kKindText, objects.texts);

  for (const int footprint : ids.at(kKindFootprint))
    for (int id = CompSymNext(0, footprint); id != 0; id = CompSymNext(id, footprint))
      objects.parts.insert(id);
  for (const int net : ids.at(kKindNet)) {
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
      objects.tracks.insert(id);
      objects.pads.insert({fromPin(*ConnGetPtr(id)), toPin(*ConnGetPtr(id))});
    }
  }
  const std::vector<int>& padstacks = ids.at(kKindPadstack);
  if (padstacks.empty()) return objects;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    for (int pin = padCountOf(*CompGetPtr(id)); pin >= 1; --pin)
      if (std::ranges::count(padstacks, CompGetPinPadstack(id, pin)))
        objects.pads.insert({id, pin});
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (std::ranges::any_of(cornersOf(*ConnGetPtr(id)), [&](const DbCrn& corner) {
          return corner.via != 0 && std::ranges::count(padstacks, corner.via);
        }))
      objects.tracks.insert(id);
  return objects;
}

// ---------------------------------------------------------------- what is too close to it

/// What lies around some objects, against these alone.
class Around final : public Judged {
 public:
  Around(const IndexedBoard& board, const CopperObjects& objects);

  std::vector<int> connections() const override { return {tracks_.begin(), tracks_.end()}; }
  std::vector<UrObjEntry> pads() const override { return pads_; }
  std::vector<UrObjEntry> drawings() const override { return drawings_; }
  void gatherNearSpan(const DbConn& connection, int first, int last,
                      MzGatherList& list) const override {
    Judged::gatherNearSpan(connection, first, last, list);
    std::erase_if(list, [&](const UrObjEntry& object) { return !objects_.has(object); });
  }
  void gatherNearBox(const Extents& box, int objClass, int layer,
                     MzGatherList& list) const override {
    Judged::gatherNearBox(box, objClass, layer, list);
    std::erase_if(list, [&](const UrObjEntry& object) { return !objects_.has(object); });
  }

  std::vector<UrObjEntry> ownPads;  ///< those of the objects

 private:
  void add(const UrObjEntry& object);
  void addNeighbours(const Extents& box, int objClass, int layer, bool ofDrawing);

  const CopperObjects& objects_;
  std::set<int> tracks_;
  std::set<std::tuple<int, int, int>> known_;
  std::vector<UrObjEntry> pads_, drawings_;
};

Around::Around(const IndexedBoard& board, const CopperObjects& objects)
    : Judged(board), objects_(objects) {
  for (const UrObjEntry& pad : board.pads()) {
    if (!objects.has(pad)) continue;
    ownPads.push_back(pad);
    const PlacedPad placed(latestComp(pad.id), pad.sub);
    for (const int layer : routingLayers)
      if (const std::optional<Figure> figure = placed.figure(layer))
        addNeighbours(figure->extents(), placed.objClass(), layer, false);
  }
  for (const UrObjEntry& drawing : board.drawings()) {
    if (!objects.has(drawing)) continue;
    add(drawing);
    if (drawing.kind == kObstacleEntry) {
      const ObstacleShape& shape = obstacleShape(drawing.id, drawing.sub);
      const Extents box = shape.box;
      addNeighbours(box, shape.objClass(), shape.layer, true);
    } else {
      const DbText text = placedText(drawing.id, drawing.sub);
      addNeighbours({text.xMin, text.yMin, text.xMax, text.yMax}, kTrackClass, text.layer, true);
    }
  }
}

void Around::add(const UrObjEntry& object) {
  if (!known_.insert({object.kind, object.id, object.sub}).second) return;
  (object.kind == kPadEntry ? pads_ : drawings_).push_back(object);
}

void Around::addNeighbours(const Extents& box, int objClass, int layer, bool ofDrawing) {
  static MzGatherList near;
  if (box.xMin > box.xMax) return;
  board_.gatherNearBox(box, objClass, layer, near);
  for (const UrObjEntry& object : near) {
    if (object.kind == kConnectionEntry) {
      if (!objects_.tracks.contains(object.id)) tracks_.insert(object.id);
    } else if (ofDrawing && !(object.kind == kPadEntry && objects_.has(object))) {
      add(object);
    }
  }
}

/// The objects alone.
class Own final : public Judged {
 public:
  Own(const IndexedBoard& board, const CopperObjects& objects, const Around& around)
      : Judged(board), objects_(objects), around_(around) {}

  std::vector<int> connections() const override {
    return {objects_.tracks.begin(), objects_.tracks.end()};
  }
  std::vector<UrObjEntry> pads() const override { return around_.ownPads; }
  std::vector<UrObjEntry> drawings() const override {
    std::vector<UrObjEntry> own = around_.drawings();
    std::erase_if(own, [&](const UrObjEntry& object) { return !objects_.has(object); });
    return own;
  }

 private:
  const CopperObjects& objects_;
  const Around& around_;
};

/// An object as it is known before and after an edit.
using Who = std::tuple<int, int, int>;

Who whoIs(const Party& party) {
  switch (party.kind) {
    case kKindConnection: {
      const int net = latestConn(party.id).net;
      return {kKindNet, net > 0 ? NetGetPtr(net)->name : 0, 0};
    }
    case kKindObstacle:
      return {kKindObstacle, ObsGetPtr(party.id)->uid, 0};
    case kKindText: {
      DbText text;
      TextGet(party.id, &text);
      return {kKindText, text.uid, 0};
    }
    default:
      return {party.kind, party.id, party.detail};
  }
}

/// By the two objects and the layer.
using Conflicts = std::map<std::tuple<Who, Who, int>, std::vector<Violation>>;

/// Each of two objects may have reported the other: one of them is enough.
void dropDoubles(Conflicts& conflicts) {
  std::erase_if(conflicts, [&](const auto& conflict) {
    const auto& [first, second, layer] = conflict.first;
    return second < first && conflicts.contains({second, first, layer});
  });
}

/// How near a hole is to a plane is up to its padstack: another one of a kind that the board has is
/// no news, unless it touches the plane.
void findTightPlanes(const Check& check, bool changesHoles) {
  std::vector<Violation>& found = *check.list;
  const size_t first = found.size();
  checkPlaneClearance(check);
  if (changesHoles) return;
  found.erase(std::remove_if(found.begin() + first, found.end(),
                             [](const Violation& one) { return one.actual > 0; }),
              found.end());
}

Conflicts conflictsOf(const CopperObjects& objects, bool changesHoles) {
  if (objects.isEmpty()) return {};
  std::vector<Violation> found;
  const Extents place = copperBoxOf(objects);
  const IndexedBoard board(&place);
  const Around around(board, objects);
  const auto checkOf = [&](const CheckScope& scope) {
    return Check{.scope = scope, .mode = kCheckReport, .rules = spacingOnly(), .list = &found};
  };
  const Check withAll = checkOf(board), withThese = checkOf(around);
  const auto checkTrack = [](const Check& check, int id) {
    const DbConn& route = latestConn(id);
    if (route.cornerCount > 1) CheckConnSpan(check, id, &route, 0, route.cornerCount - 1);
  };
  const auto checkPad = [](const Check& check, const UrObjEntry& pad) {
    CheckPad(check, pad.id, pad.sub, std::max<int>(pad.net, 0), &latestComp(pad.id), 1);
  };
  for (const int id : objects.tracks) checkTrack(withAll, id);
  for (const int id : around.connections()) checkTrack(withThese, id);
  for (const UrObjEntry& pad : around.ownPads) checkPad(withAll, pad);
  for (const UrObjEntry& pad : around.pads()) checkPad(withThese, pad);
  const size_t beforeDrawings = found.size();
  checkDrawingSpacing(withThese);
  const auto isOwn = [&](const Party& party) {
    return objects.has(
        {party.kind == kKindText ? kTextEntry : kObstacleEntry, 0, int16_t(party.id), 0, 0});
  };
  const auto isOwnDrawing = [&](const Violation& one) {
    return !objects.parts.empty() || isOwn(one.first) || isOwn(one.second);
  };
  found.erase(std::remove_if(found.begin() + beforeDrawings, found.end(),
                             [&](const Violation& one) { return !isOwnDrawing(one); }),
              found.end());
  const Own own(board, objects, around);
  findTightPlanes(checkOf(own), changesHoles);
  checkCopperOffBoard(checkOf(own));

  Conflicts conflicts;
  for (const Violation& one : found) {
    Who first = whoIs(one.first), second = whoIs(one.second);
    const bool areTracks = one.first.kind == kKindConnection && one.second.kind == kKindConnection;
    if (areTracks && second < first) std::swap(first, second);  // their ids may change
    std::vector<Violation>& alike = conflicts[{first, second, one.layer}];
    if (!std::ranges::count(alike, one)) alike.push_back(one);
  }
  dropDoubles(conflicts);
  return conflicts;
}

// ---------------------------------------------------------------- what is new

/// Takes what is in both out of both: where it was, or else as near as it was.
void cancelOut(std::vector<Violation>& before, std::vector<Violation>& now) {
  for (const bool isAtSamePlace : {true, false}) {
    std::erase_if(now, [&](const Violation& one) {
      const auto former = std::ranges::find_if(before, [&](const Violation& other) {
        return other.actual <= one.actual + 1 && (!isAtSamePlace || other.at == one.at);
      });
      if (former == before.end()) return false;
      before.erase(former);
      return true;
    });
  }
}

using Place = std::tuple<int, int, int, int>;  ///< of a marker, with its type and layer
using AtPlaces = std::map<Place, std::vector<Violation>>;

/// A track stays behind when only the part at one of its ends moves. It is checked like a new one,
/// as it may come from a time without checks: only what is marked there is known.
void forgetUnmarkedOfTracksLeftBy(const std::vector<int>& parts, Conflicts& before) {
  std::set<Place> marked;
  for (int id = boardHeader().errorCount; id >= 1; --id) {
    DbError marker;
    DbErrorGet(id, &marker);
    marked.insert({marker.x, marker.y, marker.type, marker.layer});
  }
  const auto isLeft = [&](const Party& party) {
    if (party.kind != kKindConnection) return false;
    const DbConn& track = *ConnGetPtr(party.id);
    return std::ranges::count(parts, track.fromComp) != std::ranges::count(parts, track.toComp);
  };
  for (auto& [who, conflicts] : before)
    std::erase_if(conflicts, [&](const Violation& one) {
      return (isLeft(one.first) || isLeft(one.second)) &&
             !marked.contains({one.at.x, one.at.y, one.type, one.layer});
    });
}

/// One marker for each. Markers do not follow the ids of their objects, so only where several are
/// at one place do these tell which is meant.
void deleteOnlineMarkers(AtPlaces cured) {
  for (const bool namesBoth : {true, false}) {
    std::vector<int> outdated;
    for (int id = cured.empty() ? 0 : boardHeader().errorCount; id >= 1; --id) {
      DbError marker;
      DbErrorGet(id, &marker);
      const auto here = cured.find({marker.x, marker.y, marker.type, marker.layer});
      if (!(marker.flags & kMarkerOnline) || here == cured.end()) continue;
      const auto meant = std::ranges::find_if(here->second, [&](const Violation& one) {
        return !namesBoth || (one.first.id == marker.object1 && one.second.id == marker.object2);
      });
      if (meant == here->second.end()) continue;
      here->second.erase(meant);
      outdated.push_back(id);
    }
    deleteRecords(kKindError, outdated);
  }
}

int mark(Conflicts& before, Conflicts& now) {
  AtPlaces cured;
  std::vector<Violation> fresh;
  for (auto& [who, conflicts] : now) {
    cancelOut(before[who], conflicts);
    fresh.insert(fresh.end(), conflicts.begin(), conflicts.end());
  }
  for (const auto& [who, conflicts] : before)
    for (const Violation& one : conflicts)
      cured[{one.at.x, one.at.y, one.type, one.layer}].push_back(one);
  if (fresh.empty() && (cured.empty() || boardHeader().errorCount == 0)) return 0;
  joinLastEdit([&] {
    deleteOnlineMarkers(std::move(cured));
    for (const Violation& one : fresh) addMarker(one, kMarkerOfCheck | kMarkerOnline);
  });
  return int(fresh.size());
}

}  // namespace

int storeAndMark(const std::function<void()>& store) {
  const FollowedCopper edited;
  if (edited.isEmpty()) return store(), 0;
  Conflicts before;
  withEditHidden([&] {
    before = conflictsOf(edited.before(), edited.changesHoles());
    forgetUnmarkedOfTracksLeftBy(edited.knownParts(), before);
  });
  store();
  Conflicts now = conflictsOf(edited.now(), edited.changesHoles());
  return mark(before, now);
}
