/*
 * Keeps an index of the outlines that rule placing and tests components against it. A single tree
 * lives in `built`; it is made on demand and again once the active database or the change count
 * differs from what it was made with. Outlines are numbered entries, found through a box grid or,
 * for keep-ins, a plain list, and through their owner when they are to be removed. Callers report
 * changes of the edit through PlTreeMap, while goBack restores earlier records. A test first
 * catches up with unreported moves nearby, then compares outlines.
 */
#include "editor/placer/room/obstacle_tree.h"

#include <deque>
#include <map>
#include <optional>

#include "editor/base/box_grid.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

/// All of a component that decides where its outlines lie.
struct Stand {
  int x = 0, y = 0, rotation = 0, footprint = 0, side = 0;

  static Stand of(const DbComp& c) {
    // The side is kept as the masked flag bit, so a change of other flags does not make a stand
    // look outdated.
    return {c.x, c.y, c.rotation, c.footprint, c.flags & kCompBottom};
  }
  friend bool operator==(const Stand&, const Stand&) = default;
};

// The edit has the first say: a component that it holds exists unless marked deleted there,
// whatever the tables say.
bool exists(int component) {
  if (const int number = AltGetObj(kKindComponent, component))
    return !(AltLoadPtr(number)->view.flags & kAltDeleted);
  return KindIdValid(kKindComponent, component);
}

class Tree {
 public:
  Tree() : grid_(boxOf(boardHeader()), boardHeader().componentCount) {
    for (PlOutline& outline : boardOutlines()) add(std::move(outline), {});
    for (int id = 1, end = newRecordId(kKindComponent); id < end; ++id)
      if (exists(id)) map(id, latestComp(id));
  }

  bool isCurrent() const { return database_ == GetActiveDatabase() && changes_ == CompChanges(); }

  void map(int component, const DbComp& place) {
    // Removing first makes mapping repeatable: a second call replaces the outlines instead of
    // doubling them, and a component that is no longer present just disappears.
    remove(component);
    if (!isPresent(place)) return;
    for (PlOutline& outline : outlinesOf(component, place))
      add(std::move(outline), Stand::of(place));
  }

  void add(PlOutline outline, Stand stand) {
    int number = int(entries_.size());
    if (spare_.empty()) {
      entries_.emplace_back();
    } else {
      number = spare_.back();
      spare_.pop_back();
    }
    // The box and the owner must be read before the outline is moved into its entry below.
    outline.isKeepIn() ? keepIns_.push_back(number) : grid_.add(outline.box, number);
    owned_[outline.component].push_back(number);
    entries_[number] = {std::move(outline), stand};
  }

  /// One obstacle of a component or the board; with 0 all of them.
  void remove(int component, int obstacle = 0) {
    std::erase_if(owned_[component], [&](int number) {
      const PlOutline& outline = entries_[number].outline;
      if (obstacle != 0 && outline.obstacle != obstacle) return false;
      // The grid needs the same box that the outline was added with to find its bins, so an
      // entry's box must not change while it is listed.
      outline.isKeepIn() ? void(std::erase(keepIns_, number)) : grid_.remove(outline.box, number);
      spare_.push_back(number);
      return true;
    });
  }

  // The pointers lead into the entries themselves. They serve until the tree is next changed or
  // made anew, so whoever changes it while going through them must copy first.
  std::vector<const PlOutline*> near(const Extents& box, int layer) const {
    std::vector<const PlOutline*> found;
    const auto take = [&](int number, const Extents& = {}) {
      if (entries_[number].outline.isOn(layer)) found.push_back(&entries_[number].outline);
    };
    grid_.visitOverlapping(box, take);
    // Keep-ins are taken wherever the box lies, since one that the box is wholly outside of
    // matters too.
    for (const int number : keepIns_) take(number);
    return found;
  }

  /// A component in the box that the edit has moved without telling is no longer where the tree
  /// has it, and must not stand in anybody's way there.
  void catchUp(const Extents& box, int except) {
    // Collected first, because mapping changes the grid that is being visited. A component with
    // several outlines may be listed repeatedly, which only repeats the mapping.
    std::vector<int> behind;
    grid_.visitOverlapping(box, [&](int number, const Extents&) {
      const int id = entries_[number].outline.component;
      if (id == 0 || id == except) return;
      if (!exists(id) || Stand::of(latestComp(id)) != entries_[number].stand) behind.push_back(id);
    });
    for (const int id : behind) exists(id) ? map(id, latestComp(id)) : remove(id);
  }

 private:
  struct Entry {
    PlOutline outline;
    Stand stand;
  };

  // Both are noted when the tree is made, and isCurrent compares them with the present values.
  int database_ = GetActiveDatabase();
  unsigned changes_ = CompChanges();
  // A deque, so that adding entries at the end leaves pointers to the earlier ones valid.
  std::deque<Entry> entries_;
  std::vector<int> spare_;  ///< numbers of entries that are free
  std::vector<int> keepIns_;
  BoxGrid grid_;                           ///< all but the keep-ins
  std::map<int, std::vector<int>> owned_;  ///< by component
};

std::optional<Tree> built;

// May replace the whole tree, so pointers from an earlier lookup do not outlive a change of
// database or tables.
Tree& tree() {
  if (!PlTreeExists()) PlTreeInit();
  return *built;
}

void mapObstacle(int id, const DbObs& record, bool remove) {
  const auto mapAt = [&](int component, const DbComp& place) {
    // The old outline goes in either case, so an obstacle that has changed to a kind without a say
    // in placing also leaves the tree.
    tree().remove(component, id);
    if (!remove && isPresent(place) && rulesPlacing(record.kind) && record.cornerCount > 0)
      tree().add(outlineOf(id, record, component, place), Stand::of(place));
  };
  if (record.owner == 0) return PlTreeClose();  // others may be openings now, or none any more
  // A negative owner is a component's id with its sign turned: -12 concerns component 12 alone. A
  // positive one is a footprint, whose obstacle has to be mapped at every component using it.
  if (record.owner < 0) {
    if (exists(-record.owner)) mapAt(-record.owner, latestComp(-record.owner));
    return;
  }
  if (!rulesPlacing(record.kind)) return;
  for (int user = 1, end = newRecordId(kKindComponent); user < end; ++user)
    if (exists(user) && latestComp(user).footprint == record.owner) mapAt(user, latestComp(user));
}

/// Takes what the edit has written at this depth or deeper back to its earlier state. Outlines are
/// read as the edit has them, so where the edit has changed one the tree is left to be made anew.
void goBack(int fromDepth) {
  if (!PlTreeExists()) return;
  // Checked before any component is put back, as a closed tree makes that work pointless.
  for (const AltView& entry : editEntries(kKindObstacle))
    if (entry.depth >= fromDepth) return PlTreeClose();
  for (AltView entry : editEntries(kKindComponent)) {
    // From depth 2, entries written at 2 and 3 are taken back and those at 1 stay.
    if (entry.depth < fromDepth) continue;
    const int id = entry.id;
    DbComp before;
    if (!AltLoadShadow(entry.index, &entry, &before)) {
      // With no earlier record to return to, the component leaves the tree.
      tree().remove(id);
    } else {
      tree().map(id, before);
    }
  }
}

}  // namespace

void PlTreeInit() { built.emplace(); }
void PlTreeClose() { built.reset(); }
int PlTreeExists() { return built && built->isCurrent(); }

// For a component that is removed, `record` is not read; for an obstacle it is needed even then,
// for its owner.
void PlTreeMap(int kind, int id, const void* record, int remove) {
  if (kind == kKindObstacle) mapObstacle(id, *static_cast<const DbObs*>(record), remove);
  if (kind != kKindComponent) return;
  remove ? tree().remove(id) : tree().map(id, *static_cast<const DbComp*>(record));
}

void PlTreeMapAlt(int undo) {
  if (undo) return goBack(1);
  for (const int kind : {kKindComponent, kKindObstacle}) {
    for (const AltView& entry : editEntries(kind)) {
      // Asked at each entry, because mapping a board obstacle closes the tree and the next
      // PlTreeMap would build it again at once.
      if (!PlTreeExists()) return;  // it will be made as the edit is then
      PlTreeMap(kind, entry.id, AltLoadPtr(entry.index)->record, entry.flags & kAltDeleted);
    }
  }
}

// Has to run while the level is still open, since both the depth and the entries to take back are
// read from the edit.
void PlTreeUnmapLast() { goBack(AltGetDepth()); }

std::vector<const PlOutline*> outlinesNear(const Extents& box, int layer) {
  return tree().near(box, layer);
}

PlacedObstacles PlTreeGather(const Extents& box, int layer) {
  PlacedObstacles list;
  for (const PlOutline* near : outlinesNear(box, layer))
    list.push_back({near->component, near->obstacle});
  return list;
}

int PlTreeTestComp(int component, const DbComp* record, PlacedObstacles* conflicts) {
  if (conflicts) conflicts->clear();
  if (!isPresent(*record)) return 0;
  const std::vector<PlOutline> outlines = outlinesOf(component, *record);
  if (std::ranges::any_of(outlines, &PlOutline::isKeepIn)) return -1;
  for (const PlOutline& mine : outlines) {
    // Must precede the lookup, because remapping a moved component reuses entries that the found
    // pointers would lead to.
    tree().catchUp(mine.box, component);
    for (const PlOutline* other : outlinesNear(mine.box, mine.layer)) {
      if (other->component == component || testObsObs(mine, record->group, *other)) continue;
      // Without a list the first conflict settles the answer; with one the search goes on, and an
      // obstacle met by several outlines is listed each time.
      if (!conflicts) return other->obstacle;
      conflicts->push_back({other->component, other->obstacle});
    }
  }
  return conflicts && !conflicts->empty() ? conflicts->back().obstacle : 0;
}

std::vector<const PlOutline*> placementOutlinesAround(int component, const DbComp& place) {
  const std::vector<PlOutline> own = outlinesOf(component, place);
  // Only the first placement outline counts; a component without one gets an empty answer.
  const auto mine = std::ranges::find(own, int{kObsPlacementOutline}, &PlOutline::kind);
  if (mine == own.end()) return {};
  const Point step = placementStep();
  auto found =
      outlinesNear(grown(mine->box, 2 * int64_t{step.x}, 2 * int64_t{step.y}), mine->layer);
  std::erase_if(found, [&](const PlOutline* other) {
    return other->kind != kObsPlacementOutline || other->component == 0 ||
           other->component == component;
  });
  return found;
}
