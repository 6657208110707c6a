// A part never stands on a footprint of the board itself: it has a copy of its own, mirrored when it
// lies below. Until then its pads are not where the board will have them.
#pragma once

/// Gives parts their copies, and what those draw, as loading does. False: the board has no room.
bool completeParts();
