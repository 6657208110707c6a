// Which side's copper each net has after a merge: all of it from the side that has changed it. If
// both have, the board's stays. Where a pin has moved or joined the net, the file's comes, unless
// the board has changed it, too. A net that comes back with a deleted part takes what room is left.
//
// Only copper that the other side lacks can be in the way of anything. First the board's gives way
// to what must come: that net takes the file's copper, too. Then the file's gives way to what
// stays, and that net keeps the board's. Each side fits together by itself, so this ends clean.
//
// What pins the other side joins besides, stays joined where its connections fit. Of a file that is
// no copy, all of the other side that fits stays. Where its parts all come as new ones, they push
// nothing away.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "zibdb/core/merge/sides_of_nets.h"

class Joins;

/// Whose copper a net gets, from the board's to the file's.
enum Whose {
  kMustStay,  ///< or pins would be open that the board has joined
  kStays,
  kMayCome,   ///< it gives way to what stays, but for new pins pushes that away
  kMustCome,  ///< or new pins would be open: it pushes away what stays
};

class CopperChoice {
 public:
  struct Net {
    Whose whose = kStays;
    Connections added = {};          ///< of the other side
    std::vector<int> stitches = {};  ///< free vias of the other side, by themselves
    int crowdedOut = 0;              ///< such vias that have no room
    bool isCrowded = false;          ///< some of that has no room
    bool isOpen = false;             ///< where the other side is not

    Side side() const { return whose < kMayCome ? kBoard : kFile; }
  };

  /// `ofFile` and `ofBoard` have the pads and drawings that come and stay.
  CopperChoice(const SidesOfNets& sides, const CopperClaim& ofFile, const CopperClaim& ofBoard);

  std::map<int, Net> nets;  ///< that are not alike
  Net of(int net) const {
    const auto chosen = nets.find(net);
    return chosen != nets.end() ? chosen->second : Net();
  }
  /// Whether a via there is too near to copper that only that side has, and that comes or stays.
  bool isInTheWay(Side side, Point at, int via, int net) const {
    return claims_[side]->meetsVia(at, via, net);
  }

 private:
  Whose firstChoice(int net) const;
  bool pushesOthers(int net) const;
  void giveWay();
  bool insist();
  bool meets(int net, Side side, const CopperClaim& claim) const;
  void claim(int net, Side side, CopperClaim& claim) const;
  void addOther(int net);
  void addStitches(int net);
  bool isNewVia(Pin pin, int net) const;
  bool isInTheWay(int connection, int net) const;
  void keepWhatJoins(int net);
  void addTo(Joins& joins, const Connections& routes) const;
  bool isMoreOpenThan(Side side, int net) const;

  const SidesOfNets& sides_;
  const CopperClaim &padsOfFile_, &padsOfBoard_;
  std::optional<CopperClaim> claims_[2];  ///< all that only one side has
};
