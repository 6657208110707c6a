// Which pins hang together.
#pragma once

#include <map>

#include "zibdb/disjoint_sets.h"
#include "zibdb/pin.h"

/// Whoever fills it says which connections count: all of a net, or only those that are routed. An
/// open end is no pin and joins nothing.
class JoinedPins {
 public:
  void join(Pin a, Pin b) {
    if (a.component == 0 || b.component == 0) return;
    joins_ += groups_.join(numberOf(a), numberOf(b));
  }
  void join(const DbConn& connection) {
    eachEnd(connection, [&](Pin pin) { numberOf(pin); });
    join(fromPin(connection), toPin(connection));
  }

  /// A pin that has not been named before is a group of its own from now on.
  int groupOf(Pin pin) { return groups_.groupOf(numberOf(pin)); }
  bool areJoined(Pin a, Pin b) {
    return a.component != 0 && b.component != 0 && groupOf(a) == groupOf(b);
  }
  bool holdsEndsOf(const DbConn& connection) {
    return areJoined(fromPin(connection), toPin(connection));
  }
  int groupCount() const { return groups_.size() - joins_; }

 private:
  int numberOf(Pin pin) {
    const auto [known, isNew] = numbers_.try_emplace(pin, groups_.size());
    if (isNew) groups_.add();
    return known->second;
  }

  std::map<Pin, int> numbers_;
  DisjointSets groups_;
  int joins_ = 0;
};
