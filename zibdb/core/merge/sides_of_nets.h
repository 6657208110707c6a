// The copper that a board and a file have of each net, before one of them gives way.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "zibdb/copper_claim.h"
#include "zibdb/core/merge/copper_there.h"
#include "zibdb/core/merge/merging.h"

using Connections = std::vector<int>;

struct NetSides {
  struct Copper {
    Connections routes = {};
    std::set<int> vias = {};         ///< free ones
    std::set<int> deletedVias = {};  ///< by the other side, and they had no tracks
    std::set<int> routedVias = {};   ///< with tracks that only this side has
    bool hasTracks = false;
    bool hasChanged = false;  ///< since the two sides have parted
    bool isNew = false;       ///< in part: the other side lacks it
    bool hasNewTracks = false;
    /// Pins that are no longer in the net or in their places, where that side had them.
    CopperClaim leavers{CopperClaim::kTouching};
    bool hasLeavers = false;

    void addLeaver(Pin pin, const PlacedPad& at) { leavers.add(pin, at), hasLeavers = true; }
  };
  Copper sides[2];
  bool hasComers = false;  ///< pins that come to it or move, where they are now
  bool needsRoom = false;  ///< for them, unless it only comes back with parts that were deleted
  bool isLeft = false;     ///< by all of its pins: nothing needs its copper
  bool isPartial = false;  ///< it goes on at pins for which the file does not speak
  bool keepsPins = false;  ///< that only the board has put there: tracks of the file miss them
  bool isAlike = false;    ///< the file brings nothing
};

class SidesOfNets {
 public:
  /// Once the file's records are on the board.
  explicit SidesOfNets(Merging& merge);

  std::map<int, NetSides> nets;
  Connections outdated;  ///< of the file: they lead to pins that stay in other nets

  bool areOfCopy() const { return merge_.scope.isCopy(); }
  bool isAllNew() const { return !merge_.updates(); }  ///< in the file
  Side sideOf(int connection) const { return merge_.origins.isFormer(connection) ? kBoard : kFile; }
  /// As it is without the pins that have left, and whether tracks went with them.
  bool read(int connection, DbConn& route) const;
  /// The same without what the other side has as well; whether any copper is left.
  bool readNew(int connection, DbConn& route) const;
  /// The other side may have vias in their places.
  CopperThere padsOnlyOf(Side side, int net) const;
  const RouteParts& inBoth(int connection) const;
  bool isNewVia(int net, Side side, int via) const {
    const auto& sides = nets.at(net).sides;
    return sides[side].vias.contains(via) && !sides[otherThan(side)].vias.contains(via);
  }
  bool hasDeleted(Side side, int via) const;
  /// Free vias that only this side of a copy has, without tracks of their own.
  std::vector<int> stitches(int net, Side side) const;

 private:
  void readPins();
  bool isBack(int part) const;
  void readChanges();
  void compare(int net, NetSides& sides);
  void dropDeletedVias(int net, Side side);

  Merging& merge_;
  std::map<int, RouteParts> inBoth_;
};
