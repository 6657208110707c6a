// What a pour joins stays joined when tracks are changed.
//
// A pour flows round the tracks of other nets, so one that is led another way may cut pads off it.
// No clearance tells, nor any single track: it shows when the pour is filled again. Then nets get
// their former tracks back until all is joined as it was, and no more of them than that takes.
#pragma once

#include <vector>

#include "editor/checks/trial.h"
#include "zibdb/edit_level.h"

class PouredJoins {
 public:
  PouredJoins();  ///< of the stored board, while an index is built

  /// Stores the edit, which changes nothing but the ways of tracks, without what costs a join.
  void keep(EditLevel& step);

 private:
  struct Change {
    int id;
    Route former, latest;
  };
  using OfNet = std::vector<Change>;

  bool stillHold() const;
  static void put(const Change&, bool former);
  static void putAll(const std::vector<OfNet>& nets, int from, int to, bool former);
  int firstCulprit(const std::vector<OfNet>& nets) const;
  void giveBack(std::vector<OfNet>& nets, int culprit) const;

  std::vector<int> joined_;  ///< the connections that only a pour completes
};
