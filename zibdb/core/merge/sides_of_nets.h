// The copper that a board and a file have of each net, before one of them gives way.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "zibdb/copper_claim.h"
#include "zibdb/core/merge/copper_there.h"
#include "zibdb/core/merge/merging.h"

using Connections = std::vector<int>;

/// What the pins of a net do in the merge: the later, the more of them come.
enum class Pins {
  kNoneLeft,  ///< all have gone: nothing needs its copper
  kAsBefore,  ///< or fewer
  kSomeBack,  ///< with parts that the board had deleted
  kSomeNew,   ///< there or in their places: they need room
};

struct NetSides {
  struct Copper {
    Connections routes = {};
    std::set<int> vias = {};        ///< free ones
    std::set<int> routedVias = {};  ///< with tracks that only this side has, or moved with theirs
    bool isNew = false;             ///< has tracks, or vias in them, that the other side lacks
    /// Pins that are no longer in the net or in their places, where that side had them.
    CopperClaim leavers{CopperClaim::kTouching};
    bool hasLeavers = false;

    void addLeaver(Pin pin, const PlacedPad& at) { leavers.add(pin, at), hasLeavers = true; }
  };
  Copper sides[2];
  Pins pins = Pins::kAsBefore;
  bool isPartial = false;  ///< it goes on at pins for which the file does not speak
  bool isAlike = false;    ///< the file brings nothing

  bool hasComers() const { return pins >= Pins::kSomeBack; }
};

class SidesOfNets {
 public:
  /// Once the file's records are on the board.
  explicit SidesOfNets(Merging& merge);

  std::map<int, NetSides> nets;
  Connections outdated;       ///< of the file: they lead to pins that stay in other nets
  std::set<int> deletedVias;  ///< free ones without tracks, by the other side

  bool areOfCopy() const { return merge_.scope.isCopy(); }
  bool isAllNew() const { return !merge_.updates(); }  ///< in the file
  Side sideOf(int connection) const { return merge_.origins.isFormer(connection) ? kBoard : kFile; }
  bool hasTracks(int net, Side side) const;
  /// Its tracks, since the two sides have parted. Of a file that is no copy, all count as changed.
  /// Locks keep no tracks away: they count only if the file alone has changed them, and the board
  /// has no others.
  bool hasChanged(int net, Side side) const;
  /// Whether only the board has put pins there: tracks of the file miss them.
  bool keepsPins(int net) const;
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
  void findMovedVias();
  void addRoutedVias(int connection, const DbConn& rest, std::set<int>& vias) const;
  void compare(int net, NetSides& sides);
  void dropDeletedVias(int net, Side side);

  Merging& merge_;
  std::map<int, RouteParts> inBoth_;
  std::set<int> movedVias_;  ///< free ones that the other side has in another place
};
