// What becomes of the tracks and vias of a board when a file brings its own.
//
// The connections of both are in the table then. Each net gets the copper of one side
// (copper_choice.h), and what the other has is taken out. A pin that the file has in another net
// leaves its own. What still collides is cut and traced anew: no two nets may meet after that.
//
// A pin that changes its net in its place pushes away what touches it and what is near of its
// former net: all else has always been so near.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "zibdb/copper_clearing.h"
#include "zibdb/core/merge/copper_choice.h"

class CopperMerge {
 public:
  /// Once the file's parts are in their places.
  explicit CopperMerge(Merging& merge);
  /// False when all connections are as they were.
  bool run();

 private:
  template <class Visit>
  void eachDrawing(Visit visit) const;
  void claimRoom();
  void clearRoutes(const CopperChoice& choice);
  void clearVias(const CopperChoice& choice);
  void warnOfPads();
  bool staysAsItIs(int net, const CopperChoice::Net& chosen) const;
  void setAside(int net, const CopperChoice::Net& chosen);
  void traceAnew() const;
  void deleteCopperWithoutPins() const;
  void reportPins() const;
  void report(const CopperChoice& choice) const;

  Merging& merge_;
  Origins& origins_;
  const SidesOfNets sides_;
  CopperClearing stays_, comes_;  ///< pads and drawings; then also what comes of tracks
  std::set<int> cut_, traced_;    ///< nets
  std::set<int> goneVias_;        ///< free ones
  std::vector<int> gone_;         ///< connections
};
