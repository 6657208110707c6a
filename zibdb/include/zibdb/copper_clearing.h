// Copper comes to lie on a board, and what is there gives way.
//
// Tracks and vias, free ones too, are taken up where they are too near to the newcomer. Pads of
// other parts stay: that they meet is a matter of placing, and gets a warning. All that happens is
// told.
#pragma once

#include <set>
#include <string>
#include <utility>
#include <vector>

#include "zibdb/copper_claim.h"

class CopperClearing {
 public:
  /// The newcomer's name, short and in full. MzLevTable must be the board's.
  CopperClearing(std::string name, std::string fullName)
      : name_(std::move(name)), fullName_(std::move(fullName)) {}

  void add(Pin pad, int net, CopperClaim::FormerNet former = {});
  void add(const DbConn& route, int net, CopperClaim::FormerNet former = {});
  void add(const ObstacleShape& drawn, int net, CopperClaim::FormerNet former = {});

  const CopperClaim& touching() const { return touching_; }
  const CopperClaim& near() const { return near_; }

  // Whether any of a connection had to go.
  bool clear(int connection, const RouteParts& except = {});
  bool clearVias(int connection);
  /// Whether it is a free via that has to go. One that `hasStoodThere` may be near, but not touch.
  bool clear(Pin pad, int net, bool hasStoodThere = false);
  /// With a message that takes the newcomer, the other and the place. Its line begins with
  /// texts::copper_clearing::kWarning: the designer must act on it.
  void warn(int message, const std::string& other, Point at);

  const std::vector<int>& freeVias() const { return vias_; }  ///< that the caller has to delete
  std::vector<std::string> lines() const;                     ///< what was done

 private:
  void putRest(int connection, DbConn& route);

  const std::string name_, fullName_;
  CopperClaim touching_{CopperClaim::kTouching}, near_{CopperClaim::kTooNear};
  std::set<std::string> cutNets_;
  std::vector<int> vias_;
  std::vector<std::string> looseVias_, warnings_;
};

std::string nameOfPad(Pin pad);  ///< "U1.3"
std::string withNet(Pin pad, int net);
std::string placeText(Point place);  ///< from the datum, as the editor shows it
