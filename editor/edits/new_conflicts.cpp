#include "editor/edits/new_conflicts.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "editor/base/lookups.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/edit_entries.h"
#include "editor/edits/edited_copper.h"
#include "editor/edits/judged_objects.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/last_edit.h"
#include "zibdb/placed_pads.h"

using edits::recordOf;

namespace {

// ---------------------------------------------------------------- what the edit has touched

/// It is read from the open edit, and known by its ids after the commit.
class TouchedRecords {
 public:
  TouchedRecords();
  CopperObjects copper() const;  ///< when the edit is stored

  const bool movesEdge;  ///< of the board: what lies far from it may be off the board now

 private:
  struct OfKind {
    explicit OfKind(int kind) : changed(kind) {}
    FollowedIds changed;
    int created = 0;
  };
  std::vector<int> idsOf(int kind) const;

  std::map<int, OfKind> kinds_;
  const std::vector<Pin> pins_ = pinsWithOtherNet();
  FollowedIds pinOwners_{kKindComponent};
  const bool isEverything_ = !copperChanges(kKindLayer).empty();  ///< a rule for the whole board
};

bool movesBoardEdge() {
  return std::ranges::any_of(copperChanges(kKindObstacle), [](const AltView& entry) {
    const int before = isNewRecord(entry) ? 0 : ObsGetPtr(entry.id)->kind;
    return before == kObsBoardOutline || recordOf<DbObs>(entry).kind == kObsBoardOutline;
  });
}

TouchedRecords::TouchedRecords() : movesEdge(movesBoardEdge()) {
  for (const int kind : {kKindPadstack, kKindFootprint, kKindComponent, kKindNet, kKindConnection,
                         kKindObstacle, kKindText}) {
    OfKind& records = kinds_.try_emplace(kind, kind).first->second;
    if (kind == kKindNet) records.changed.ids = netsWithOtherSpacing();
    for (const AltView& entry : copperChanges(kind))
      if (!(entry.flags & (kAltCreated | kAltDeleted))) records.changed.ids.push_back(entry.id);
    for (const AltView& entry : editEntries(kind))
      records.created += (entry.flags & (kAltCreated | kAltDeleted)) == kAltCreated;
  }
  for (const Pin& pin : pins_) pinOwners_.ids.push_back(pin.component);
}

/// New records got the highest ids.
std::vector<int> TouchedRecords::idsOf(int kind) const {
  const OfKind& records = kinds_.at(kind);
  const int count = recordCount(kind);
  std::vector<int> ids = records.changed.ids;
  std::erase(ids, 0);
  for (int id = isEverything_ ? 1 : std::max(count - records.created, 0) + 1; id <= count; ++id)
    ids.push_back(id);
  return ids;
}

CopperObjects TouchedRecords::copper() const {
  CopperObjects copper;
  const auto take = [&](int kind, std::set<int>& into) {
    for (const int id : idsOf(kind)) into.insert(id);
  };
  take(kKindComponent, copper.parts);
  take(kKindConnection, copper.tracks);
  take(kKindObstacle, copper.obstacles);
  take(kKindText, copper.texts);
  if (isEverything_) return copper;

  for (size_t i = 0; i < pins_.size(); ++i)
    if (pinOwners_.ids[i] != 0) copper.pads.insert({pinOwners_.ids[i], pins_[i].pad});
  for (const int footprint : idsOf(kKindFootprint))
    for (int id = CompSymNext(0, footprint); id != 0; id = CompSymNext(id, footprint))
      copper.parts.insert(id);
  for (const int net : idsOf(kKindNet)) {
    for (const int id : connectionsOfNet(net)) {
      copper.tracks.insert(id);
      copper.pads.insert({fromPin(*ConnGetPtr(id)), toPin(*ConnGetPtr(id))});
    }
  }
  const std::vector<int> padstacks = idsOf(kKindPadstack);
  if (padstacks.empty()) return copper;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    for (int pin = padCountOf(*CompGetPtr(id)); pin >= 1; --pin)
      if (std::ranges::count(padstacks, CompGetPinPadstack(id, pin))) copper.pads.insert({id, pin});
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (std::ranges::any_of(cornersOf(*ConnGetPtr(id)), [&](const DbCrn& corner) {
          return corner.via != 0 && std::ranges::count(padstacks, corner.via);
        }))
      copper.tracks.insert(id);
  return copper;
}

// ---------------------------------------------------------------- what is too close to it

/// Some copper, and all that knows how near it is to that: tracks know it of pads, and both of what
/// is drawn.
class Surroundings final : public Judged {
 public:
  Surroundings(const IndexedBoard& board, const CopperObjects& objects);

  bool isWholeBoard() const override { return false; }
  std::vector<int> connections() const override { return {tracks_.begin(), tracks_.end()}; }
  std::vector<UrObjEntry> pads() const override { return known(board_.pads()); }
  std::vector<UrObjEntry> drawings() const override { return known(board_.drawings()); }

  /// Whether the copper itself is one of the two.
  bool concern(const Violation& one) const { return isOwn(one.first) || isOwn(one.second); }

 private:
  using Name = std::tuple<int, int, int>;
  static Name nameOf(const UrObjEntry& object) { return {object.kind, object.id, object.sub}; }

  bool isOwn(Party party) const {
    if (party.kind != kKindComponent) party.detail = 0;
    return own_.contains(party);
  }
  std::vector<UrObjEntry> known(std::vector<UrObjEntry> objects) const {
    std::erase_if(objects, [&](const UrObjEntry& one) { return !others_.contains(nameOf(one)); });
    return objects;
  }
  void add(const UrObjEntry& object, const Party& party) {
    others_.insert(nameOf(object));
    own_.insert(party);
  }
  void addAround(const Extents& box, int objClass, int layer, bool ofDrawing);

  std::set<Party> own_;
  std::set<int> tracks_;
  std::set<Name> others_;  ///< pads and drawings
};

Surroundings::Surroundings(const IndexedBoard& board, const CopperObjects& objects)
    : Judged(board), tracks_(objects.tracks) {
  for (const int id : objects.tracks) own_.insert(Party::connection(id));
  for (const UrObjEntry& entry : board.pads()) {
    if (!objects.has(entry)) continue;
    add(entry, Party::pad(latestComp(entry.id), entry.sub));
    const PlacedPad pad(latestComp(entry.id), entry.sub);
    for (const int layer : routingLayers)
      if (const std::optional<Figure> figure = pad.figure(layer))
        addAround(figure->extents(), pad.objClass(), layer, false);
  }
  for (const UrObjEntry& entry : board.drawings()) {
    if (!objects.has(entry)) continue;
    if (entry.kind == kObstacleEntry) {
      const ObstacleShape& shape = obstacleShape(entry.id, entry.sub);
      const Extents box = shape.box;
      add(entry, Party::obstacle(entry.id));
      addAround(box, shape.objClass(), shape.layer, true);
    } else {
      const DbText text = placedText(entry.id, entry.sub);
      add(entry, Party::text(entry.id));
      addAround(textBlock(text).extents(), kTrackClass, text.layer, true);
    }
  }
  std::erase_if(tracks_, [](int id) { return latestConn(id).cornerCount < 1; });
}

void Surroundings::addAround(const Extents& box, int objClass, int layer, bool ofDrawing) {
  static MzGatherList near;
  if (box.xMin > box.xMax) return;
  board_.gatherNearBox(box, objClass, layer, near);
  for (const UrObjEntry& object : near) {
    if (object.kind == kConnectionEntry)
      tracks_.insert(object.id);
    else if (ofDrawing)
      others_.insert(nameOf(object));
  }
}

/// The same that a check of the whole board finds; `withViasAtPads` also that of a rule.
std::vector<Violation> conflictsOf(const CopperObjects& objects, bool withViasAtPads = false) {
  std::vector<Violation> found;
  if (objects.isEmpty()) return found;
  const Extents place = copperBoxOf(objects);
  const IndexedBoard board(&place);
  const Surroundings around(board, objects);
  const Check check{.scope = around, .mode = kCheckReport, .rules = spacingOnly(), .list = &found};
  CheckAllObjects(check);
  checkCopperOffBoard(check);
  if (withViasAtPads) CheckViaLocations(check);
  std::erase_if(found, [&](const Violation& one) { return !around.concern(one); });
  return found;
}

void addCopperOffBoard(std::vector<Violation>& found) {
  const IndexedBoard board;
  checkCopperOffBoard({.scope = board, .mode = kCheckReport, .list = &found});
}

// ---------------------------------------------------------------- markers

/// Markers do not follow the ids of their objects, so one tells of all that is alike at its place.
/// Nor does the type tell distances apart, for a via at a pad has another one from each side: it
/// counts only where there are none.
using Spot = std::tuple<int, int, int, int, int, int>;

Spot spotOf(const Violation& one) {
  const int type = one.required ? 0 : one.type;
  return {one.at.x, one.at.y, one.layer, one.actual, one.required, type};
}
Spot spotOf(const DbError& marker) {
  const int type = marker.required ? 0 : marker.type;
  return {marker.x, marker.y, marker.layer, marker.actual, marker.required, type};
}

/// As a part of the last edit, and only where there is none. How many.
int mark(const std::vector<Violation>& found) {
  std::set<Spot> marked;
  for (int id = boardHeader().errorCount; id >= 1 && !found.empty(); --id)
    marked.insert(spotOf(markerOf(id)));
  int count = 0;
  std::vector<Violation> fresh;
  for (const Violation& one : found)
    if (marked.insert(spotOf(one)).second) fresh.push_back(one);
  if (fresh.empty()) return 0;
  joinLastEdit([&] {
    for (const Violation& one : fresh) count += addMarker(one, kMarkerFollows);
  });
  return count;
}

/// A marker, and whom it names. After others have gone, those may be ids of something else.
using Named = std::tuple<Spot, int, int, int, int>;

Named named(const Violation& one) {
  return {spotOf(one), one.first.kind, one.first.id, one.second.kind, one.second.id};
}
Named named(const DbError& marker) {
  return {spotOf(marker), marker.kind1, marker.object1, marker.kind2, marker.object2};
}

/// Those that `conflictsOf` finds.
constexpr MarkerType kFollowed[] = {kErrTrackSpacing,  kErrViaSpacing,  kErrPadToObstacle,
                                    kErrPinOfTwoNets,  kErrPadSpacing,  kErrViaLocation,
                                    kErrJumperSegment, kErrTextSpacing, kErrObstacleSpacing,
                                    kErrPlaneClearance};

bool isDrawn(int kind) { return kind == kKindObstacle || kind == kKindText; }

/// What may have caused the markers. Tracks and pads know what is drawn too close to them, but a
/// text has its marker in its middle.
CopperObjects objectsAt(const std::vector<DbError>& markers) {
  Extents place;
  for (const DbError& marker : markers) place.add({marker.x, marker.y});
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
      if (object.kind == kTextEntry) objects.texts.insert(object.id);
    }
  }
  return objects;
}

}  // namespace

int storeAndMark(const std::function<void()>& store) {
  const TouchedRecords touched;
  store();
  std::vector<Violation> found = conflictsOf(touched.copper());
  if (touched.movesEdge) addCopperOffBoard(found);
  return mark(found);
}

bool dropCuredMarkers(bool onlyOfTexts) {
  const auto follows = [=](const DbError& marker) {
    const bool isOfText = marker.kind1 == kKindText || marker.kind2 == kKindText;
    return (marker.flags & (kMarkerOfCheck | kMarkerFollows | kMarkerOnline)) &&
           std::ranges::count(kFollowed, marker.type) && (isOfText || !onlyOfTexts);
  };
  std::vector<DbError> markers;
  for (int id = 1; id <= boardHeader().errorCount; ++id)
    if (const DbError marker = markerOf(id); follows(marker)) markers.push_back(marker);
  if (markers.empty()) return false;
  std::set<Named> standing;
  for (const Violation& one : conflictsOf(objectsAt(markers), true)) standing.insert(named(one));
  const auto isOver = [&](const DbError& marker) {  // no edit is open any more
    return follows(marker) && ((marker.flags & kMarkerOnline) || !standing.contains(named(marker)));
  };
  std::erase_if(markers, std::not_fn(isOver));
  if (markers.empty()) return false;
  joinLastEdit([&] { deleteMarkersThat(isOver); });
  CopperObjects padsWithVias;  // which move along with them
  for (const DbError& marker : markers)
    if (const int part = CompFindUID(marker.object1); marker.type == kErrViaLocation && part != 0)
      padsWithVias.pads.insert({part, marker.detail1});
  mark(conflictsOf(padsWithVias, true));
  mark(conflictsOf(objectsAt(markers)));  // a repair may have moved the place where they touch
  return true;
}
