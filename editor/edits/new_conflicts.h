// What an edit has touched is checked, and what is too close there is marked.
//
// Many edits ask nobody for room: an area is drawn over tracks, a padstack grows in its sheet, a
// part is copied to the datum. So with online checks on, whoever stores one does it here. What was
// as close before, untold, gets its marker too. A marker lasts until nothing is too close at its
// place, and comes and goes with the edit's Undo.
#pragma once

#include <functional>

/// Runs `store`, which commits the open edit; how many places it marks. It needs no routing window.
int storeAndMark(const std::function<void()>& store);

/// Takes away the markers whose conflict has gone, by whatever road, and marks where it has moved
/// to, as a part of the last edit. Whether any marker has changed.
bool dropCuredMarkers(bool onlyOfTexts = false);
