// Taking back what breaks a clearance.
#pragma once

#include "editor/clearances/check.h"

/// Checks connections for nothing but their spacing. 0: those near the components of the open edit;
/// 1 when all pass. 1: all of the scope, and unroutes the failing span of the worst until none
/// fails. In kCheckReport it leaves markers.
int CheckConns(const Check&, int mode);

/// Whether none of the scope's connections is too close to anything.
bool connectionsPass(const Check&);

void ripFailingSpan(const Check&, int id);
bool connNearBox(const DbConn* connection, const Extents& box);
