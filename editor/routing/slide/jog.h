// Slides a part of a segment: from its start up to the pointer it moves sideways, and a jog leads
// back to the old line, square in the 90-degree style and else at 45 degrees.
//
// The corners are called P (before the segment), S (its start), A and B (the jog), E (its end)
// and N (the next one).
#pragma once

#include "editor/routing/slide/geometry.h"
#include "zibdb/extents.h"

/// `held` becomes the slid route, not yet reduced, with the moved part held and `width` wide. With
/// `window` all that moves must lie in it. False when there is no such shape: `held` is then
/// spoilt.
[[nodiscard]] bool splitSeg(HeldRoute& held, Point pointer, const SlideRules& rules, int width,
                            const Extents* window = nullptr);
