/*
 * Settles track locks and via kinds once it is known which side's tracks a net gets. For a net
 * that differs it takes the locks first and then the vias, both by reading a route into a scratch
 * record, changing its corners and storing it under the same id. ViaSpots gathers the kinds that
 * both sides have at a place, so that the choice is made by place and then applied to whichever
 * routes pass there. The result tells the caller whether a route was stored.
 */
#include "zibdb/core/merge/copper_details.h"

#include <array>
#include <span>
#include <vector>

#include "messages/library.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

/// Where a net has vias, and of which kinds.
class ViaSpots {
 public:
  struct Spot {
    Point at;
    std::array<int, 2> seen = {};  ///< by side; -1: several, each on layers of its own
    int chosen = 0;                ///< 0: that which is there
  };

  // A board with kind 3 and then kind 5 at one spot goes from 0 to 3 to -1. Another 3 leaves it at
  // -1, since it is no longer 0.
  explicit ViaSpots(const NetSides& net) {
    for (const Side side : {kBoard, kFile})
      for (const int id : net.sides[side].routes)
        for (const DbCrn& corner : cornersOf(*ConnGetPtr(id)))
          if (corner.via != 0)
            if (int& kind = at(placeOf(corner)).seen[side]; kind != corner.via)
              kind = kind == 0 ? corner.via : -1;
  }
  // Places are numbered from 1, as 0 means not found. The reference holds until the next unknown
  // place is added, which may move the vector.
  Spot& at(Point place) {
    const int known = places_.find(place);
    if (known != 0) return all[known - 1];
    all.push_back({place}), places_.add(place, int(all.size()));
    return all.back();
  }

  std::vector<Spot> all;

 private:
  Places places_;
};

class Details {
 public:
  Details(const Merging& merge, const SidesOfNets& sides, const CopperChoice& choice)
      : merge_(merge), sides_(sides), choice_(choice) {}

  bool run() {
    for (const auto& [net, sides] : sides_.nets) takeLocks(net, sides), takeVias(net, sides);
    return hasChanged_;
  }

 private:
  /// Stores those for which change(route, id) is true.
  template <class Change>
  void eachRoute(const Connections& routes, Change change) {
    const ScratchConn route;
    for (const int id : routes) {
      ConnGet(id, route.get());
      if (!change(*route, id)) continue;
      ConnPut(id, route.get()), hasChanged_ = true;
    }
  }
  void takeLocks(int net, const NetSides& sides);
  void takeVias(int net, const NetSides& sides);

  const Merging& merge_;
  const SidesOfNets& sides_;
  const CopperChoice& choice_;
  bool hasChanged_ = false;
};

/// A part of a board that comes back has lost the locks of tracks that went on to other parts.
void Details::takeLocks(int net, const NetSides& sides) {
  const Side side = choice_.of(net).side();
  const Changed locks = merge_.changeOf(NetGetPtr(net)->uid, kTrackLocks);
  // Where both sides have changed the locks, those of the chosen tracks stay.
  const bool isOfOther = side == kBoard ? locks.inFile && !locks.onBoard : locks.isOnlyOnBoard();
  if (locks.isAlike || !isOfOther || sides.isPartial) return;
  CopperThere locked(false);
  const ScratchConn route;
  for (const int id : sides.sides[otherThan(side)].routes) {
    sides_.read(id, *route);
    // Without layer and via an unlocked corner adds nothing, so the claim holds the locked tracks
    // alone. This changes the scratch record, not the stored route.
    for (DbCrn& corner : std::span(route->corner, size_t(route->cornerCount)))
      if (!(corner.flags & kCornerLocked)) corner.layer = corner.via = 0;
    locked.add(*route);
  }
  eachRoute(sides.sides[side].routes, [&](DbConn& route, int id) {
    const std::set<int> now = locked.partsOf(route).tracks;
    const auto lock = [&](int corner, bool isLocked) {
      int16_t& flags = route.corner[corner].flags;
      flags = int16_t(isLocked ? flags | kCornerLocked : flags & ~kCornerLocked);
    };
    // A track has its flag at the corner where it starts. None starts at the last corner, so that
    // one follows the track that ends there: if track 2 leads to last corner 3, both get its lock.
    const int last = route.cornerCount - 1;
    for (const int i : sides_.inBoth(id).tracks) {
      lock(i, now.contains(i));
      if (nextCorner(route, i) == last) lock(last, now.contains(i));
    }
    return !sides_.inBoth(id).tracks.empty();
  });
}

/// One of another kind stands only where it has room, and joins what tracks of the other side need.
void Details::takeVias(int net, const NetSides& sides) {
  const int32_t uid = NetGetPtr(net)->uid;
  const Changed change = merge_.changeOf(uid, kViaKinds);
  if (change.isAlike) return;
  const Side changed = change.inFile && !change.onBoard ? kFile : kBoard;
  const CopperChoice::Net chosen = choice_.of(net);
  const bool haveSameTracks = merge_.changeOf(uid, kTracks).isAlike;
  ViaSpots spots(sides);
  int crowdedOut = 0;
  for (ViaSpots::Spot& spot : spots.all) {
    const bool isStandIn = merge_.otherVias.find(spot.at) != 0;
    const Side own = isStandIn ? kBoard : changed;
    const int kind = spot.seen[own], other = spot.seen[otherThan(own)];
    // A side without a via there has 0, one with several kinds -1. Such spots keep chosen at 0,
    // and their corners stay as they are.
    if (kind <= 0 || other <= 0 || kind == other) continue;
    // A kind from the side whose tracks were not chosen must also join the layers of the one it
    // replaces, or tracks that end there could come apart.
    const bool fits = (own == chosen.side() || haveSameTracks || joinsLayersOf(kind, other)) &&
                      !choice_.isInTheWay(otherThan(own), spot.at, kind, net);
    spot.chosen = fits ? kind : other;
    crowdedOut += !fits;
  }
  if (crowdedOut != 0)
    reportMerge(messageText(texts::copper_merge::kViasWithoutRoom, NameStr(NetGetPtr(net)->name),
                            crowdedOut));
  // Added routes of the other side are included, so that routes that share a spot get the same
  // kind.
  for (const Connections* const routes : {&sides.sides[chosen.side()].routes, &chosen.added})
    eachRoute(*routes, [&](DbConn& route, int) {
      bool isOther = false;
      for (DbCrn& corner : std::span(route.corner, size_t(route.cornerCount))) {
        if (corner.via == 0) continue;
        const int kind = spots.at(placeOf(corner)).chosen;
        // The exchange gives back the former kind, so a route that has the chosen kinds already is
        // not stored again.
        if (kind != 0) isOther |= std::exchange(corner.via, uint8_t(kind)) != kind;
      }
      return isOther;
    });
}

}  // namespace

bool settleDetails(const Merging& merge, const SidesOfNets& sides, const CopperChoice& choice) {
  return sides.areOfCopy() && Details(merge, sides, choice).run();
}
