// Paths of the goal's connection that could not be installed, and may be of use yet.
#pragma once

#include "zibdb/records.h"

void nearestReset();  ///< forgets them all

/// Keeps the path if it leaves less unrouted than any before.
void Nearest(const DbConn* path);
bool nearestRestore(DbConn* path);  ///< false when none was kept

/// The oldest that a shove has kept for a try with rip-up, once paths have become as dear as it
/// asks.
bool savedPathPop(DbConn* path);
