// Turns the shapes of a board's records into marks.
#pragma once

#include "editor/output/artwork/artwork.h"
#include "zibdb/routed_copper.h"

namespace art {

inline Spot spotOf(Point p) { return {double(p.x), double(p.y)}; }

/// The corners of an outline, its arcs as chords.
std::vector<Spot> polygonOf(const DbObs& obstacle);

struct Pen {
  Artwork& artwork;
  int layer = 0;
  uint32_t color = 0;

  void disc(Point at, int diameter) const;
  void line(Point from, Point to, int width) const;
  void arc(const Figure& arc) const;
  void track(RouteCorners corners, int first) const;  ///< the segment or arc that begins there

  void pad(Point at, const DbThruLev& shape, int rotation) const;  ///< but a thermal one
  /// The ring in four parts around a hole or pad of that size; the gaps lie at 45 degrees.
  void relief(Point at, int diameter, const DbThru& padstack, int rotation) const;

  void outline(const DbObs& obstacle, int width) const;
  void inside(const DbObs& obstacle) const;
  void fill(const DbObs& obstacle) const;  ///< of a pour or copper area, from the pour engine
  void text(DbText text) const;
  void drillSymbol(Point at, int halfHole, bool nonPlated) const;

 private:
  void add(decltype(Mark::shape) shape) const;
  void arcOfAngles(Spot centre, double radius, double start, double sweep, double width) const;
};

}  // namespace art
