// A subnet is a number for pins, vias and pieces of track that copper is known to join; 0 is none.
//
// Subnets are only ever merged. Only a new build (connectivity.cpp) takes them apart again.
#pragma once

#include "zibdb/records.h"

namespace pour {

void forgetSubnets();
int GeoSubnetNew();  ///< 0 when corners could not hold a larger number
bool subnetsRanOut();
int GeoSubnetRoot(int subnet);
int GeoSubnetAlias(int one, int other);  ///< merges them; the root of both, which was that of `one`
void GeoSubnetsSetDirty(bool dirty);     ///< connections may lack the flag that they deserve

int GeoPinSubnetMake(int component, int pin);  ///< made when the pin has none
int GeoPinSubnetNew(int component, int pin);   ///< the pin starts afresh
/// Of one end of a connection: a pin, a node of the net, or nothing.
int GeoPinSubnetAdd(int component, int pin, int net);

inline int subnetOf(const DbCrn& corner) { return uint16_t(corner.subnet); }

}  // namespace pour
