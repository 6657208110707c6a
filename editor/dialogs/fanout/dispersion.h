// Fans out surface-mount pads: each gets a short track to a via, from where the router can go on on
// any layer.
//
// Parts with many pins at a fine pitch come first, while there is room; within a part the pins of
// plane nets, then the others from its centre outwards. The router finds the way for one connection
// of a pin, and it is copied onto the pin's other open ones. Each pin is an edit of its own, kept
// only when it is clear of everything; a pin that fails gets an error marker.
//
// It needs the router's tree of objects, and keeps it up to date.
#pragma once

#include <optional>
#include <set>
#include <vector>

#include "editor/base/settings_in_force.h"
#include "editor/edits/edited_connections.h"
#include "zibdb/extents.h"

namespace dialogs {

using namespace edits;

/// The components that touch the area, in the order in which they are fanned out.
std::vector<int> fanoutRank(const std::optional<Extents>& area = {});

/// By its tracks, or by a via in its pad, for which it looks into the tree.
bool reachesPlane(Pin pin, int net);

class Dispersion {
 public:
  Dispersion();

  /// False when Escape ended it. The tree is out of date afterwards.
  bool run(const std::vector<int>& components);
  bool hasPlaneErrors() const { return hasPlaneErrors_; }

 private:
  using Way = std::vector<DbCrn>;  ///< from the pad to the via

  struct Candidate {
    int distance, pad, net;
    bool isPlane;
  };

  std::vector<Candidate> candidatesOf(int component) const;
  bool DispersionRank(int component);
  bool DispersePin(Pin pin, int net);
  bool dispersePass(Pin pin, int net, bool isSingle, bool skipsFirst);
  bool copyDispersion(const Way& way, Pin pin, const std::vector<int>& connections);
  bool lockConns(DbConn& connection) const;
  void DisperseError(Pin pin, bool hasFailed);
  void freeVias();

  const FanoutSettings settings_ = fanoutSettings();
  std::set<std::pair<int, int>> marked_;  ///< pins with a marker, by uid and pad
  std::set<int> withFreeVias_;            ///< connections whose vias become free at the end
  bool hasPlaneErrors_ = false;
};

}  // namespace dialogs
