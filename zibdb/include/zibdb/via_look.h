// How a round via looks, one of a track or a free one: on the screen, in films and on paper alike.
// Others are drawn as pads are.
//
// In a film this is the copper itself, of which pours and checks know the whole disc. So shapes may
// be added, all in the via's own colour, but nothing can be left free or be of another colour.
#pragma once

#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

/// One whose sides lie evenly about its place.
inline bool isRoundVia(const DbThruLev& copper) {
  return copper.shape == kShapeRound && copper.left == copper.right &&
         copper.bottom == copper.top && copper.left == copper.bottom;
}

/// A pen has disc(at, diameter) and line(from, to, width), all in base units: ViewPen for a window,
/// art::Pen for a plot.
template <class Pen>
void drawRoundVia(const Pen& pen, Point at, int diameter) {
  pen.disc(at, diameter);
}
