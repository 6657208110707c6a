#include "editor/edits/new_conflicts.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <tuple>

#include "editor/clearances/clearances.h"
#include "editor/clearances/drawing_spacing.h"
#include "editor/edits/edit_entries.h"
#include "editor/edits/judged_objects.h"
#include "editor/edits/settling.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/last_edit.h"
#include "zibdb/pin.h"
#include "zibdb/placed_pads.h"

namespace {

using edits::recordOf;

// ---------------------------------------------------------------- what makes a difference

using Copper = std::vector<int>;  ///< all that decides where a record has copper, and of which net

Copper copperOf(const DbConn& route) {
  Copper shape{route.net};
  const auto corners = cornersOf(route);
  if (std::ranges::none_of(corners, [](const DbCrn& c) { return c.layer != 0 || c.via != 0; }))
    return {};
  for (const DbCrn& c : corners)
    shape.insert(shape.end(), {c.x, c.y, c.layer, c.layer ? c.width : 0, c.via});
  return shape;
}

bool isCopperLayer(int layer) { return layer == 0 || carriesTracks(layer); }

Copper copperOf(const DbObs& drawn) {
  if (!isAmong(kDrawnCopper, drawn.kind) || !isCopperLayer(drawn.layer)) return {};
  Copper shape{drawn.kind, drawn.layer, drawn.width, drawn.net, drawn.owner, drawn.flags};
  for (const DbCrn& c : std::span(drawn.corner, drawn.cornerCount))
    shape.insert(shape.end(), {c.x, c.y, c.layer, c.via});
  return shape;
}

Copper copperOf(const DbText& text) {
  if (!isCopperLayer(text.layer)) return {};
  return {text.layer, text.owner, text.strokeWidth, text.x,    text.y,
          text.xMin,  text.yMin,  text.xMax,        text.yMax, text.rotation};
}

Copper copperOf(const DbThru& padstack) {
  Copper shape;
  for (const DbThruLev& pad : padstack.level)
    shape.insert(shape.end(), {pad.left, pad.bottom, pad.right, pad.top, pad.shape, pad.angle});
  return shape;
}

Copper copperOf(const DbSym& footprint) {
  Copper shape;
  for (const DbSymPad& pad : std::span(footprint.pad + 1, footprint.padCount))
    shape.insert(shape.end(), {pad.x, pad.y, pad.padstack});
  return shape;
}

Copper copperOf(const DbLev& layer) {
  return {layer.padToPad, layer.trackToPad, layer.trackToTrack, layer.viaToVia,
          layer.padToVia, layer.trackToVia, layer.flags};
}

bool isCreated(const AltView& entry) { return entry.flags & kAltCreated; }
bool isDeleted(const AltView& entry) { return entry.flags & kAltDeleted; }

template <class Record>
Copper storedCopper(int kind, int id) {
  if (!KindIdValid(kind, id)) return {};
  const Scratch<Record> stored;
  KindGet(kind, id, stored.get());
  return copperOf(*stored);
}

// ---------------------------------------------------------------- what the edit has changed

constexpr int kFollowedKinds[] = {kKindPadstack,   kKindFootprint, kKindComponent, kKindNet,
                                  kKindConnection, kKindObstacle,  kKindText};

/// Reads the open edit, and knows its records also after the commit.
class EditedCopper {
 public:
  EditedCopper();

  /// Whether it neither adds any copper nor takes from what may be marked.
  bool isEmpty() const { return !anyAdded_ && (!anyTaken_ || boardHeader().errorCount == 0); }
  /// Whether holes may have come nearer to planes that were there.
  bool changesHoles() const {
    return isEverything_ || !of(kKindPadstack).before.empty() || !of(kKindFootprint).before.empty();
  }
  CopperObjects before() const;  ///< as the tables have them while the edit is open
  CopperObjects now() const;     ///< and when it is stored

 private:
  struct OfKind {
    explicit OfKind(int kind) : kind(kind), followed(kind) {}
    int kind, created = 0;
    std::vector<int> before;
    FollowedIds followed;
  };
  using Ids = std::map<int, std::vector<int>>;

  OfKind& of(int kind) const {
    return *std::ranges::find(kinds_, kind, [](const auto& one) { return one->kind; })->get();
  }
  void note(const AltView& entry);
  template <class Record>
  void noteChanged(int kind);
  void notePins();
  CopperObjects spread(const Ids& ids, const std::vector<int>& pinOwners) const;

  std::vector<std::unique_ptr<OfKind>> kinds_;
  FollowedIds pinOwners_{kKindComponent};  ///< of pads that change their net
  std::vector<int> pinOwnersBefore_, pins_;
  bool isEverything_ = false;  ///< a rule for the whole board has changed
  bool anyAdded_ = false, anyTaken_ = false;
};

EditedCopper::EditedCopper() {
  for (const int kind : kFollowedKinds) kinds_.push_back(std::make_unique<OfKind>(kind));
  for (const AltView& entry : editEntries(kKindComponent))
    if (isDeleted(entry) || hasMovedPads(entry)) note(entry);
  noteChanged<DbConn>(kKindConnection);
  noteChanged<DbObs>(kKindObstacle);
  noteChanged<DbText>(kKindText);
  noteChanged<DbThru>(kKindPadstack);
  noteChanged<DbSym>(kKindFootprint);
  for (const AltView& entry : editEntries(kKindLayer))
    isEverything_ |= !isNew(entry) && !isDeleted(entry) &&
                     copperOf(recordOf<DbLev>(entry)) != storedCopper<DbLev>(kKindLayer, entry.id);
  for (const AltView& entry : editEntries(kKindAttribute)) {
    const auto& rule = recordOf<DbAttr>(entry);
    DbAttr stored;
    if (rule.key != kAttrNetSpacing || isDeleted(entry)) continue;
    if (AttrGet(rule.key, rule.majorKind, rule.majorId, rule.minorId, &stored) &&
        stored.value == rule.value)
      continue;
    of(kKindNet).before.push_back(rule.majorId);
    of(kKindNet).followed.ids.push_back(rule.majorId);
    anyAdded_ = true;
  }
  notePins();
  anyAdded_ |= isEverything_;
}

void EditedCopper::note(const AltView& entry) {
  OfKind& kind = of(entry.kind);
  const bool wasThere = !isNew(entry) && KindIdValid(entry.kind, entry.id);
  if (wasThere) kind.before.push_back(entry.id), anyTaken_ = true;
  if (isDeleted(entry)) return;
  anyAdded_ = true;
  isCreated(entry) ? void(++kind.created) : kind.followed.ids.push_back(entry.id);
}

template <class Record>
void EditedCopper::noteChanged(int kind) {
  for (const AltView& entry : editEntries(kind)) {
    const Copper now = isDeleted(entry) ? Copper{} : copperOf(recordOf<Record>(entry));
    const Copper before = isNew(entry) ? Copper{} : storedCopper<Record>(kind, entry.id);
    if (now != before) note(entry);
  }
}

/// A pad that changes its net may lie on copper of the old one.
void EditedCopper::notePins() {
  std::map<Pin, int> nets;  // of all that the edit's connections touch, as it leaves them
  const auto eachEnd = [](const DbConn& route, auto visit) {
    for (const Pin& pin : {Pin{route.fromComp, route.fromPin}, Pin{route.toComp, route.toPin}})
      if (KindIdValid(kKindComponent, pin.component)) visit(pin);
  };
  for (const AltView& entry : editEntries(kKindConnection)) {
    if (!isNew(entry) && KindIdValid(kKindConnection, entry.id))
      eachEnd(*ConnGetPtr(entry.id), [&](Pin pin) { nets.try_emplace(pin, 0); });
    if (isDeleted(entry)) continue;
    const auto& route = recordOf<DbConn>(entry);
    eachEnd(route, [&](Pin pin) { nets[pin] = std::max<int>(route.net, 0); });
  }
  for (auto& [pin, net] : nets) {
    const auto [component, pad] = pin;
    for (int id = ConnFind(component, pad, 0); id != 0 && net == 0;
         id = ConnFind(component, pad, id))
      if (!AltGetObj(kKindConnection, id)) net = std::max<int>(ConnGetPtr(id)->net, 0);
    if (net == netOfPad(component, pad)) continue;
    pinOwnersBefore_.push_back(component);
    pins_.push_back(pad);
    anyAdded_ = true;
  }
  pinOwners_.ids = pinOwnersBefore_;
}

CopperObjects EditedCopper::before() const {
  Ids ids;
  for (const auto& kind : kinds_) ids[kind->kind] = kind->before;
  return spread(ids, pinOwnersBefore_);
}

/// New records got the highest ids.
CopperObjects EditedCopper::now() const {
  Ids ids;
  for (const auto& kind : kinds_) {
    std::vector<int>& own = ids[kind->kind] = kind->followed.ids;
    std::erase(own, 0);
    const int count = recordCount(kind->kind);
    for (int id = std::max(count - kind->created, 0) + 1; id <= count; ++id) own.push_back(id);
  }
  return spread(ids, pinOwners_.ids);
}

/// Takes in what has copper from the records that have changed.
CopperObjects EditedCopper::spread(const Ids& ids, const std::vector<int>& pinOwners) const {
  CopperObjects objects;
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
  for (size_t i = 0; i < pins_.size(); ++i)
    if (pinOwners[i] != 0) objects.pads.insert({pinOwners[i], pins_[i]});

  for (const int footprint : ids.at(kKindFootprint))
    for (int id = CompSymNext(0, footprint); id != 0; id = CompSymNext(id, footprint))
      objects.parts.insert(id);
  for (const int net : ids.at(kKindNet)) {
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
      const DbConn& route = *ConnGetPtr(id);
      objects.tracks.insert(id);
      objects.pads.insert({{route.fromComp, route.fromPin}, {route.toComp, route.toPin}});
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
    std::vector<Violation>& alike = conflicts[{whoIs(one.first), whoIs(one.second), one.layer}];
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
  const EditedCopper edited;
  if (edited.isEmpty()) return store(), 0;
  Conflicts before;
  withEditHidden([&] { before = conflictsOf(edited.before(), edited.changesHoles()); });
  store();
  Conflicts now = conflictsOf(edited.now(), edited.changesHoles());
  return mark(before, now);
}
