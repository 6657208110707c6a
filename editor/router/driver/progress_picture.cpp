/*
 * Draws and erases the goal's stretch of a connection and a ghost line, and does so for a watched
 * host. The stretch is found from the goal's corner indices at each call.
 */
#include "editor/router/driver/progress_picture.h"

#include <algorithm>

#include "editor/base/host.h"
#include "editor/router/router.h"
#include "editor/router/router_state.h"
#include "zibdb.h"

namespace {

void drawSpan(const DbConn& connection, int erase) {
  // The goal's second index is capped at the last corner, and a stretch of fewer than two corners
  // draws nothing.
  const int last = std::min(MzGoal.crn2Index, connection.cornerCount - 1);
  if (host::isWatched() && MzGoal.crn1Index >= 0 && MzGoal.crn1Index < last)
    DrawConnPart(&connection, erase, MzGoal.crn1Index, last, 0);
}

}  // namespace

bool Glance::isDue() {
  constexpr std::chrono::milliseconds kPause(50);
  if (!host::isWatched()) return false;
  const auto now = std::chrono::steady_clock::now();
  // A refusal leaves last_ alone, so frequent calls cannot put off the next turn.
  if (now - last_ < kPause) return false;
  last_ = now;
  return true;
}

void hideSpan(const DbConn& connection) { drawSpan(connection, 1); }

void showSpan(const DbConn& connection) { drawSpan(connection, 0); }

void showGhost(const DbConn& path) {
  constexpr int kStraightened = 2;
  if (host::isWatched()) DrawConnGhost(kStraightened, &path);
}

void hideGhost() {
  if (Ui && UiView) DrawConnGhost(0, &curConn);
}
