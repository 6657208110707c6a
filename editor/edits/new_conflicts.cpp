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
#include "zibdb/lengths.h"
#include "zibdb/placed_pads.h"

namespace {

// ---------------------------------------------------------------- what the edit has changed

/// The copper that the open edit changes. It knows the records also after the commit.
class FollowedCopper {
 public:
  FollowedCopper();

  bool addsAny() const { return addsAny_; }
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
  bool addsAny_ = isEverything_ || !pins_.empty();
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
    addsAny_ |= known.created > 0 || !known.followed.ids.empty();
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

std::vector<Violation> violationsOf(const CopperObjects& objects, bool changesHoles) {
  std::vector<Violation> found;
  if (objects.isEmpty()) return found;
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
  return found;
}

Conflicts conflictsOf(const std::vector<Violation>& found) {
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

constexpr int kOnlineFlags = kMarkerOfCheck | kMarkerOnline;

using Place = std::tuple<int, int, int, int>;  ///< of a marker, with its type and layer

Place markerPlace(const Violation& one) { return {one.at.x, one.at.y, one.type, one.layer}; }
Place markerPlace(const DbError& marker) { return {marker.x, marker.y, marker.type, marker.layer}; }

DbError markerAt(int id) {
  DbError marker;
  DbErrorGet(id, &marker);
  return marker;
}

std::set<Place> markedPlaces(int flags) {
  std::set<Place> places;
  for (int id = boardHeader().errorCount; id >= 1; --id)
    if (const DbError marker = markerAt(id); (marker.flags & flags) == flags)
      places.insert(markerPlace(marker));
  return places;
}

/// What was too close without a marker, with its distance, until it is cured. A marker that comes
/// to its place, or near it, goes again with what has brought it.
std::set<std::pair<Place, int>> tolerated;
/// Whether all that is, once the markers have followed an edit that nobody checked.
bool isOutdated = false;

void dropOutdated() {
  if (isOutdated) forgetFormerConflicts();
}

bool isTolerated(const Violation& one) {
  return tolerated.contains({markerPlace(one), one.actual});
}

void tolerateUnmarked(const std::vector<Violation>& found) {
  const std::set<Place> marked = markedPlaces(kOnlineFlags);
  for (const Violation& one : found)
    if (!marked.contains(markerPlace(one))) tolerated.emplace(markerPlace(one), one.actual);
}

/// Where an edit leaves nothing too close, all is new again.
void forgetCured(const std::vector<Violation>& before, const std::vector<Violation>& now) {
  const int reach = lengthOfInches(0.015);  // larger copper meets a little beside
  const auto hasAny = [reach](const std::vector<Violation>& found, const Place& place) {
    return std::ranges::any_of(found, [&](const Violation& one) {
      return std::abs(one.at.x - std::get<0>(place)) <= reach &&
             std::abs(one.at.y - std::get<1>(place)) <= reach;
    });
  };
  std::erase_if(tolerated, [&](const auto& known) {
    return hasAny(before, known.first) && !hasAny(now, known.first);
  });
}

/// Takes what was there before out of `now`: at the same place, or else as near. Those that have
/// left their marker behind.
std::vector<Violation> cancelOut(std::vector<Violation> before, std::vector<Violation>& now,
                                 const std::set<Place>& marked) {
  std::vector<Violation> moved;
  for (const bool isAtSamePlace : {true, false}) {
    std::erase_if(now, [&](const Violation& one) {
      const auto former = std::ranges::find_if(before, [&](const Violation& other) {
        return other.actual <= one.actual + 1 && (!isAtSamePlace || other.at == one.at);
      });
      if (former == before.end()) return false;
      if (!isAtSamePlace && marked.contains(markerPlace(*former))) moved.push_back(one);
      before.erase(former);
      return true;
    });
  }
  return moved;
}

/// A track stays behind when only the part at one of its ends moves. It is checked like a new one,
/// as it may come from a time without checks: only what is marked there is known.
void forgetUnmarkedOfTracksLeftBy(const std::vector<int>& parts, Conflicts& before) {
  const std::set<Place> marked = markedPlaces(0);
  const auto isLeft = [&](const Party& party) {
    if (party.kind != kKindConnection) return false;
    const DbConn& track = *ConnGetPtr(party.id);
    return std::ranges::count(parts, track.fromComp) != std::ranges::count(parts, track.toComp);
  };
  for (auto& [who, conflicts] : before)
    std::erase_if(conflicts, [&](const Violation& one) {
      return (isLeft(one.first) || isLeft(one.second)) && !marked.contains(markerPlace(one));
    });
}

/// How many are new.
int mark(const Conflicts& before, Conflicts& now) {
  const std::set<Place> marked = markedPlaces(kOnlineFlags);
  std::vector<Violation> fresh, moved;
  for (auto& [who, conflicts] : now) {
    if (const auto known = before.find(who); known != before.end())
      std::ranges::move(cancelOut(known->second, conflicts, marked), std::back_inserter(moved));
    std::ranges::copy(conflicts, std::back_inserter(fresh));
  }
  if (fresh.empty() && moved.empty()) return 0;
  joinLastEdit([&] {
    for (const auto& found : {fresh, moved})
      for (const Violation& one : found) addMarker(one, kOnlineFlags);
  });
  return int(fresh.size());
}

// ---------------------------------------------------------------- what is cured

bool isDrawn(int kind) { return kind == kKindObstacle || kind == kKindText; }

/// What may have caused the markers. Tracks and pads know what is drawn too close to them.
CopperObjects objectsAt(const std::vector<DbError>& markers) {
  Extents place;
  for (const DbError& marker : markers)
    extend(place, boxAround({marker.x, marker.y}, {marker.x, marker.y}));
  const IndexedBoard board(&place);
  CopperObjects objects;
  MzGatherList near;
  for (const DbError& marker : markers) {
    const Point at{marker.x, marker.y};
    const bool isOfDrawings = isDrawn(marker.kind1) && isDrawn(marker.kind2);
    MzQTreeGatherNear(at, at, kTrackClass, 0, 0, near);  // a plane's layer has no copper
    for (const UrObjEntry& object : near) {
      if (object.kind == kPadEntry) objects.pads.insert({object.id, object.sub});
      if (object.kind == kConnectionEntry) objects.tracks.insert(object.id);
      if (object.kind == kObstacleEntry && isOfDrawings) objects.obstacles.insert(object.id);
      if (object.kind == kTextEntry && isOfDrawings) objects.texts.insert(object.id);
    }
  }
  return objects;
}

/// Whether the marker may tell of these two. Only parts keep the ids by which markers know them.
bool mayTellOf(const DbError& marker, const Violation& one) {
  const Party first{marker.kind1, marker.object1, marker.detail1},
      second{marker.kind2, marker.object2, marker.detail2};
  const auto isLike = [](const Party& a, const Party& b) {
    return a.kind == b.kind && (a.kind != kKindComponent || a == b);
  };
  return marker.layer == one.layer && ((isLike(first, one.first) && isLike(second, one.second)) ||
                                       (isLike(first, one.second) && isLike(second, one.first)));
}

/// What is too close, as the markers tell it.
class Told {
 public:
  explicit Told(std::vector<Violation> found) {
    std::ranges::sort(found, {}, [](const Violation& one) {
      return std::tuple(one.actual, markerPlace(one), one.first, one.second);
    });
    found.erase(std::unique(found.begin(), found.end()), found.end());
    for (const Violation& one : found) {
      const auto [first, second] = std::minmax({whoIs(one.first), whoIs(one.second)});
      found_.push_back({one, {first, second, one.layer}});
      at_.emplace(markerPlace(one), found_.back());
    }
  }

  /// Each place is told by one marker.
  bool takesAtItsPlace(const DbError& marker) {
    const auto [first, last] = at_.equal_range(markerPlace(marker));
    const auto here = std::find_if(first, last, [&](const auto& place) {
      const Violation& one = place.second.violation;
      return one.actual == marker.actual || !isTolerated(one);
    });
    if (here == last) return false;
    told_.insert(here->second.between);
    at_.erase(here);
    return true;
  }

  /// The worst between two objects of which no marker tells yet.
  const Violation* takeUntold(const DbError& marker) {
    for (const auto& [one, between] : found_)
      if (mayTellOf(marker, one) && !isTolerated(one) && told_.insert(between).second) return &one;
    return nullptr;
  }

 private:
  using Between = std::tuple<Who, Who, int>;
  struct Found {
    Violation violation;
    Between between;
  };
  std::vector<Found> found_;  ///< the worst first
  std::multimap<Place, Found> at_;
  std::set<Between> told_;
};

}  // namespace

int storeAndMark(const std::function<void()>& store) {
  const FollowedCopper edited;
  if (!edited.addsAny()) return store(), 0;
  dropOutdated();
  std::vector<Violation> former;
  Conflicts before;
  withEditHidden([&] {
    former = violationsOf(edited.before(), edited.changesHoles());
    tolerateUnmarked(former);
    before = conflictsOf(former);
    forgetUnmarkedOfTracksLeftBy(edited.knownParts(), before);
  });
  store();
  const std::vector<Violation> found = violationsOf(edited.now(), edited.changesHoles());
  forgetCured(former, found);
  Conflicts now = conflictsOf(found);
  return mark(before, now);
}

void forgetFormerConflicts() { tolerated.clear(), isOutdated = false; }

void noteUncheckedEdit() { isOutdated = true; }

bool dropCuredMarkers() {
  std::vector<int> ids;
  std::vector<DbError> markers;
  for (int id = 1; id <= boardHeader().errorCount; ++id) {
    const DbError marker = markerAt(id);
    if (!(marker.flags & kMarkerOnline) || marker.type == kErrPlacement) continue;
    ids.push_back(id), markers.push_back(marker);
  }
  if (ids.empty()) return forgetFormerConflicts(), false;
  const std::vector<Violation> found = violationsOf(objectsAt(markers), true);
  Told told(found);
  std::vector<int> outdated;
  std::vector<Violation> elsewhere;
  for (size_t i = 0; i < ids.size(); ++i)
    if (!told.takesAtItsPlace(markers[i])) outdated.push_back(ids[i]);
  for (const int id : outdated)
    if (const Violation* const one = told.takeUntold(markerAt(id))) elsewhere.push_back(*one);
  if (!outdated.empty()) {
    joinLastEdit([&] {
      deleteRecords(kKindError, outdated);
      for (const Violation& one : elsewhere) addMarker(one, kOnlineFlags);
    });
  }
  dropOutdated();
  tolerateUnmarked(found);
  return !outdated.empty();
}
