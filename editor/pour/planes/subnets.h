// A subnet is a number for pins, vias and pieces of track that copper is known to join.
//
// Subnets are only ever merged: planes, fills and edits add what they find. Only a new build
// (GeoMinconBuild) takes them apart again. A connection that is broken in copper but has both pins
// in one subnet needs no track, and is flagged so.
#pragma once

#include <unordered_map>
#include <vector>

#include "zibdb/records.h"

namespace pour {

class Subnets {
 public:
  int make();  ///< 0, which is no subnet, when corners could not hold a larger number
  int rootOf(int subnet);
  int join(int one, int other);  ///< the root of both, which was that of `one`

  int ofPin(int component, int pin);  ///< made when the pin has none
  int findPin(int component, int pin);
  int renewPin(int component, int pin) { return pins_[keyOf(component, pin)] = make(); }
  /// Of one end of a connection: a pin, a node of the net, or nothing.
  int ofEnd(int component, int pin, int net);

  bool isDirty = false;  ///< connections may lack the flag that they deserve
  bool ranOut = false;

 private:
  static int keyOf(int component, int pin) { return component * 65536 + pin; }

  std::vector<int> parent_{0};
  std::unordered_map<int, int> pins_;
};

extern Subnets subnets;

inline int subnetOf(const DbCrn& corner) { return uint16_t(corner.subnet); }

}  // namespace pour
