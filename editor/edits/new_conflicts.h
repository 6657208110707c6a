// What an edit puts too close together is marked when it is stored.
//
// Many edits ask nobody for room: an area is drawn over tracks, a padstack grows in its sheet, a
// part is copied to the datum. So whoever stores one while online checks are on does it here. Only
// what the edit has changed is checked, before and after, and what was as close before is no
// concern of it. The markers come and go with the edit's Undo.
#pragma once

#include <functional>

/// Runs `store`, which commits the open edit; how many places are too close now that were not. It
/// needs no routing window.
int storeAndMark(const std::function<void()>& store);

/// Takes away the markers whose conflict has gone, by whatever road, as a part of the last edit.
/// Whether there were any.
bool dropCuredMarkers();

/// What was too close before may be cured by an edit that is stored without checks.
void noteUncheckedEdit();
void forgetFormerConflicts();  ///< on another board
