#include "editor/placer/room/clearing.h"

#include <array>

#include "editor/base/host.h"
#include "editor/placer/phases.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

/// Bits, so that they make sets.
enum Direction : int { kNorth = 1, kEast = 2, kSouth = 4, kWest = 8 };

Direction opposite(Direction d) { return Direction((d << 2 | d >> 2) & 0xF); }

Point wayOf(Direction d, Point length) {
  return {((d == kEast) - (d == kWest)) * length.x, ((d == kNorth) - (d == kSouth)) * length.y};
}

/// Its placement outlines and its insertion outline.
std::vector<PlOutline> bodyOf(int component) {
  std::vector<PlOutline> outlines = outlinesOf(component, latestComp(component));
  std::erase_if(outlines, [](const PlOutline& outline) {
    return outline.kind != kObsPlacementOutline && outline.kind != kObsInsertionOutline;
  });
  return outlines;
}

/// What the component runs into where it stands, as copies: the tree changes under those who ask.
std::vector<PlOutline> inWayOf(int component, const PlOutline& mine) {
  std::vector<PlOutline> found;
  for (const PlOutline* other : outlinesNear(mine.box, mine.layer)) {
    if (other->component != component && !testObsObs(mine, latestComp(component).group, *other))
      found.push_back(*other);
  }
  return found;
}

/// Whether the outline's component would meet nothing in that box.
bool boxIsFree(const Extents& box, const PlOutline& outline) {
  return std::ranges::all_of(outlinesNear(box, outline.layer), [&](const PlOutline* other) {
    if (other->component == outline.component || other->kind == kObsInsertionOutline) return true;
    return other->isKeepIn() && holds(other->box, box);
  });
}

/// The directions in which a box of the outline's size beside it, a routing grid away, is taken.
int findBlockedDir(const PlOutline& outline) {
  const int gap = boardHeader().routingGrid;
  const Point reach{clamped(widthOf(outline.box) + gap), clamped(heightOf(outline.box) + gap)};
  int blocked = 0;
  for (const Direction way : {kNorth, kEast, kSouth, kWest})
    if (!boxIsFree(shifted(outline.box, wayOf(way, reach)), outline)) blocked |= way;
  return blocked;
}

/// Where `other` may go to get away from `mine`, the most promising first; some come again.
std::vector<Direction> waysOut(const PlOutline& mine, const PlOutline& other) {
  std::vector<Direction> ways;
  const auto awayFromCentre = [&, centre = centreOf(mine.box)](const Extents& box) {
    if (box.yMax < centre.y) ways.push_back(kSouth);
    if (box.yMin > centre.y) ways.push_back(kNorth);
    if (box.xMax < centre.x) ways.push_back(kWest);
    if (box.xMin > centre.x) ways.push_back(kEast);
  };
  const int blocked = findBlockedDir(other);
  const auto freeOnesFirst = [&](std::initializer_list<Direction> some) {
    for (const Direction way : some)
      if (!(blocked & way)) ways.push_back(way);
    ways.insert(ways.end(), some);
  };
  const Point middle = centreOf(other.box);
  awayFromCentre(other.box);
  awayFromCentre({middle.x, middle.y, middle.x, middle.y});
  if (widthOf(other.box) >= heightOf(other.box)) {
    freeOnesFirst({kSouth, kNorth});
  } else {
    freeOnesFirst({kEast, kWest});
  }
  freeOnesFirst({kSouth, kNorth, kWest, kEast});
  return ways;
}

class Clearing {
 public:
  /// `guests` want room: they do not move, and are not in each other's way.
  Clearing(std::vector<int> guests, int depth) : guests_(std::move(guests)), mostDepth_(depth) {}

  bool run() {
    Attempt all(*this);
    for (const int guest : guests_)
      if (!clearOneComp(guest)) return false;
    return all.keep();
  }

 private:
  /// A level of the edit; unless it is kept, the tree goes back with it.
  class Attempt {
   public:
    explicit Attempt(Clearing& clearing) : shoved_(clearing.shoved_), before_(shoved_.size()) {
      AltPush();
    }
    ~Attempt() {
      AltPopKeepingUndo(isKept_);
      if (isKept_) return;
      for (const int id : distinct({shoved_.begin() + before_, shoved_.end()}))
        PlTreeMap(kKindComponent, id, &latestComp(id), 0);
      shoved_.resize(before_);
    }
    Attempt(const Attempt&) = delete;
    Attempt& operator=(const Attempt&) = delete;

    bool keep() { return isKept_ = true; }

   private:
    std::vector<int>& shoved_;
    size_t before_;
    bool isKept_ = false;
  };

  static std::vector<int> distinct(std::vector<int> ids) {
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
  }

  static bool standsFree(int id) { return PlTreeTestComp(id, &latestComp(id)) == 0; }

  /// Conflicts elsewhere on the board are no concern of this clearing.
  bool clearAltCheck() const { return std::ranges::all_of(distinct(shoved_), standsFree); }

  bool isGuest(int id) const { return std::ranges::count(guests_, id) > 0; }

  bool mayMove(int id) const {
    return id != 0 && !isGuest(id) && std::ranges::count(pushing_, id) == 0 &&
           !isPinnedDown(latestComp(id)) && isPresent(latestComp(id));
  }

  bool clearOneComp(int guest) {
    constexpr int kShovesPerGuest = 4000;
    shovesLeft_ = kShovesPerGuest;
    DbComp record = latestComp(guest);
    if (CompIsOffBoard(&record)) return false;
    for (const PlOutline& mine : bodyOf(guest)) {
      for (;;) {
        std::vector<PlOutline> others = inWayOf(guest, mine);
        std::erase_if(others, [&](const PlOutline& other) { return isGuest(other.component); });
        if (others.empty()) break;
        if (!clearObsObs(mine, others.front())) return false;
      }
    }
    return true;
  }

  bool clearObsObs(const PlOutline& mine, const PlOutline& other) {
    if (!mayMove(other.component)) return false;
    int tried = 0;
    for (const Direction way : waysOut(mine, other)) {
      if (!(tried & way) && clearOneDir(other.component, way)) return true;
      tried |= way;
    }
    return false;
  }

  /// Shoves until it stands free, and so does all that had to give way.
  bool clearOneDir(int id, Direction way) {
    Attempt attempt(*this);
    do {
      if (!PlShoveComp(id, way, 0)) return false;
    } while (!standsFree(id));
    return clearAltCheck() && attempt.keep();
  }

  /// One step, which stays unless the component is worse off after it.
  bool PlShoveComp(int id, Direction way, int barred) {
    if (--shovesLeft_ < 0 || host::interrupted()) return false;
    DbComp record = latestComp(id);
    const double before = PlTreeScoreComp(id, &record, 0);
    Attempt attempt(*this);
    putOrigin(record, moved({record.x, record.y}, wayOf(way, placementStep())));
    putInEdit(kKindComponent, id, &record, 0);
    PlTreeMap(kKindComponent, id, &record, 0);
    shoved_.push_back(id);

    if (int(pushing_.size()) < mostDepth_) {
      pushing_.push_back(id);
      for (const int blocker : findCompSet(id)) pushAside(blocker, way, barred | opposite(way));
      pushing_.pop_back();
    }
    return PlTreeScoreComp(id, &record, 0) <= before && attempt.keep();
  }

  void pushAside(int id, Direction way, int barred) {
    if (PlShoveComp(id, way, barred)) return;
    for (const Direction other : {kEast, kWest, kSouth, kNorth})
      if (!(other & (barred | way)) && PlShoveComp(id, other, barred)) return;
  }

  /// The components in its way that may give way.
  std::vector<int> findCompSet(int id) const {
    constexpr size_t kMostBlockers = 10;
    std::vector<int> blockers;
    for (const PlOutline& mine : bodyOf(id))
      for (const PlOutline& other : inWayOf(id, mine))
        if (mayMove(other.component) && blockers.size() < kMostBlockers)
          blockers.push_back(other.component);
    return distinct(blockers);
  }

  std::vector<int> guests_;
  int mostDepth_;
  int shovesLeft_ = 0;        ///< in a crowd the ways to try are all but endless
  std::vector<int> shoved_;   ///< once for each step that stands so far
  std::vector<int> pushing_;  ///< the chain of those whose step is under way
};

}  // namespace

bool PlClearOneComp(int component, int depth) { return Clearing({component}, depth).run(); }

int PlClearAlt() {
  constexpr int kDepth = 9;
  std::vector<int> guests;
  for (const AltView& entry : editEntries(kKindComponent))
    if (!(entry.flags & kAltDeleted) && latestComp(entry.id).cluster == 0)
      guests.push_back(entry.id);

  EditLevel step;
  for (const int id : guests) {
    DbComp record = latestComp(id);
    record.flags &= ~kCompNotPlaced;
    putInEdit(kKindComponent, id, &record, 0);
  }
  PlTreeMapAlt(0);
  if (!Clearing(guests, kDepth).run()) {
    PlTreeClose();
    return 0;
  }
  step.keep();
  return 1;
}
