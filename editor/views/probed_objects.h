// What can be probed: how many objects of a kind there are, what parts they have, and whether a
// remembered one is still the same. Deleting and sorting move ids.
#pragma once

#include "zibdb/views.h"

int probedCount(int kind);          ///< 0 also for a kind that cannot be probed
int partsOf(int kind, int id);      ///< layers, pads or corners that a probe can point at
int identityOf(int kind, int id);   ///< the unique id of components, nets and obstacles, else 0
bool isThere(const ProbedObject&);  ///< with its part, and the same object as then

/// The net that the person has probed, or whose track or via; 0 if none. `vias`: FrViaIsFreeVia.
int probedNet(int vias = kFreeViaOrTestPoint);
