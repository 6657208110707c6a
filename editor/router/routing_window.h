// The routing window as a check sees it: its objects come from the display list, their neighbours
// from the object map.
#pragma once

#include "editor/clearances/check.h"

class RoutingWindow final : public CheckScope {
 public:
  bool isWholeBoard() const override { return false; }
  std::vector<int> connections() const override;
  std::vector<UrObjEntry> pads() const override;
  std::vector<UrObjEntry> drawings() const override;
  void gatherNearSpan(const DbConn&, int first, int last, MzGatherList&) const override;
  void gatherNearBox(const Extents&, int objClass, int layer, MzGatherList&) const override;
  uint8_t* marks(int connection) const override;
  void noteFailure(int connection) const override;
  bool holds(Point) const override;
  bool mayChangeAt(Point) const override;
  void splitAtEdge(DbConn&) const override;
  void CheckMapMark(const Extents& spot, int layer) const override;  ///< closes the maze there
  void replace(int id, const DbConn& changed) const override;
};
inline const RoutingWindow routingWindow;

/// For CheckAlt, of what the router or a tool tries: later waves avoid the spots where it fails.
/// `ownNetPasses`: it is about to be installed.
Check trialCheck(bool ownNetPasses);
