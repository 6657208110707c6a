// The rules that a net or a layer sets for a connection's own copper.
#pragma once

#include <vector>

#include "editor/clearances/check.h"

/// By the net's list of vias. Test points and other vias each have a list of their own there; an
/// empty one allows all.
bool isViaAllowed(int net, int padstack);

/// The lengths that jumpers on the layer may have; empty when any will do.
std::vector<int> jumperLengths(int layer);
bool isJumperLength(int layer, int64_t length);

/// Whether every segment of the span on a jumper layer can be a jumper. The first that cannot is
/// recorded as the check says.
bool checkJumperSegs(const Check&, int id, const DbConn& connection, int first, int last);

/// The pin at the connection's start or end is also one of another net.
Violation pinOfTwoNets(int id, const DbConn& connection, bool atEnd);

/// Vias, layers and widths, if the check has the net rules, and pins of two nets: of all the
/// connections in its scope.
void checkNetRulesOfAll(const Check&);
