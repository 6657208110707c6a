// Copper that callers have taken out of connections, in one list for each net: its pins, pieces of
// track and vias. List 0 holds copper of no net, free for those whose copper touches it.
//
// A caller adds the connections that it is going to delete; SegReconn makes new ones of the lists.
#pragma once

#include <array>
#include <list>
#include <map>
#include <variant>
#include <vector>

#include "zibdb/geometry/connectivity/net_copper.h"

/// A piece of track with the corners that it had.
struct TrackItem {
  DbCrn start, end;
  DbCrn centre;  ///< of an arc
  bool isArc;
};
struct ViaItem {
  DbCrn corner;
};
using ReconnItem = std::variant<Pin, TrackItem, ViaItem>;

/// The newest first. Equal items are one, as wide as the widest.
class SegmentList {
 public:
  using Items = std::list<ReconnItem>;

  const Items& items() const { return items_; }
  void add(const DbConn& connection);
  /// Takes the newest item out, a track with all that leads to it in a row.
  void takeNewest(DbConn& connection);
  void takeFrom(SegmentList& other, Items::const_iterator item);
  void clear();
  NetCopper copper(int net) const;

 private:
  using Key = std::array<int, 9>;
  static Key keyOf(const ReconnItem& item);
  void add(const ReconnItem& item);
  ReconnItem takeFirst();

  Items items_;
  std::map<Key, Items::iterator> known_;
};

class SegmentLists {
 public:
  bool has(int net) const { return net >= 0 && net < int(lists_.size()); }
  SegmentList& at(int net) { return lists_[net]; }
  int count() const { return int(lists_.size()); }

  void add(const DbConn& connection);
  /// Gives a net the free copper that touches its own.
  void claimFor(int net);

 private:
  using FreeItem = SegmentList::Items::const_iterator;

  std::vector<SegmentList> lists_;
  std::multimap<std::pair<int, int>, FreeItem> freeEnds_;  ///< by place
};
