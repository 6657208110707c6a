// Exact distances between pieces of copper. Whatever judges a clearance measures with these; the
// Dist calls of geometry.h are rough where arcs or turned pads come in.
//
// Every piece is a figure: a core (point, line, arc or four-sided area) and all that lies within
// `radius` of it. So a track, a via and a pad of any shape at any angle are measured alike:
//
//   gap(Figure::line(a, b, width), Figure::pad(at, shape, component.rotation)) < clearance
#pragma once

#include <optional>

#include "zibdb/extents.h"
#include "zibdb/geometry.h"

struct Figure {
  enum Core : uint8_t { kLine, kArc, kArea };
  struct Spot {
    double x = 0, y = 0;
  };

  Core core = kLine;
  /// Line: its ends. Arc: start, end and centre, counter-clockwise. Area: its corners, the same
  /// way.
  Spot spot[4];
  double radius = 0;

  static Figure disc(Point centre, int diameter = 0) { return line(centre, centre, diameter); }
  static Figure line(Point from, Point to, int width = 0);
  static Figure rectangle(Point corner, Point opposite);  ///< with its inside

  /// It follows its direction flag; without one it takes the shorter way, half a turn clockwise.
  /// A full circle is its rim only. The width in `arc` does not count.
  static Figure arc(const GeoArc& arc, int width = 0);
  static Figure arc(const DbCrn* start, int width = 0);  ///< from start[0] round start[1]

  /// A pad's shape, turned about `at` by its own angle and `rotation`. Thermals and annuli are
  /// discs, ovals oblongs. The shape must not be kShapeNone.
  static Figure pad(Point at, const DbThruLev& shape, int rotation);
  /// That of a placed component as the open edit has it; nothing where it has no copper.
  static std::optional<Figure> pad(int component, int pin, int layer);

  Extents extents() const;
};

/// From edge to edge; 0 when they touch or overlap.
double gap(const Figure& a, const Figure& b);

/// Whether copper joins: it shares a unit, or straight sides of pads. What else touches does not.
bool overlap(const Figure& a, const Figure& b);
