// Turns the shapes of a board's records into marks.
#pragma once

#include <span>

#include "editor/output/artwork/artwork.h"
#include "zibdb/exact_distances.h"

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
  /// From corner `first` to the next, or round the arc that begins there.
  void piece(std::span<const DbCrn> corners, int first, int width) const;
  /// The same of a track, whose arcs go the shorter way, as the checks and the pours take them.
  void trackPiece(std::span<const DbCrn> corners, int first) const;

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
