// What becomes of a board's nets when a file updates its parts.
//
// The connections of both are in the table then. A pin that the file has on another net, or on
// none, leaves its own with its copper. Where the file has all parts of a net and has routed it,
// its copper takes the place of the former; of other nets the former stays, less what comes too
// near to that of the file. Nets that the file does not speak of are not touched.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "zibdb/copper_claim.h"

class FormerNets {
 public:
  FormerNets();

  void noteUpdate(int component);  ///< before the file's record takes its place
  void giveWay();                  ///< once the file's parts are in their places

 private:
  struct Net {
    std::vector<int> connections;
    std::set<Pad> parts;  ///< their pins
    std::set<Pad> vias;   ///< free ones that the file has not
    bool isRouted = false;
  };
  enum class Fate { kUntouched, kReplaced, kCut };

  void readFile();
  bool hasMoved(Pad updated) const;
  Net formerNet(int net) const;
  Fate fateOf(int net, const Net& former, CopperClaim& leavers) const;
  void cut(const Net& former, const CopperClaim& leavers);
  void traceAnew(const std::vector<int>& nets) const;

  const int connections_;  ///< those of the board come first
  std::map<Pad, PlacedPad> updated_;
  std::map<Pad, int> netInFile_;
  std::set<int> netsOfFile_, routedByFile_;
  CopperClaim copperOfFile_{CopperClaim::kTooNear};
  std::set<int> goneVias_;
};
