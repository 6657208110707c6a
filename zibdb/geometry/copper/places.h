// Where obstacles and texts lie: once on the board, or once in each component that shares them.
#pragma once

#include "zibdb/board_tables.h"

/// Calls `visit` with each component that shows what this owner has, or with 0 for the board.
template <class Visit>
void eachPlace(int owner, Visit visit) {
  if (owner <= 0) return void(visit(-owner));
  for (int user = CompSymNext(0, owner); user != 0; user = CompSymNext(user, owner)) visit(user);
}
