// Fills as output gets them, and a judge of their distances that shares no geometry with the
// engine.
#pragma once

#include <utility>
#include <vector>

#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/exact_distances.h"
#include "zibdb/scratch.h"

using Strokes = std::vector<Figure>;

/// Of a pour or area of the board itself; none when it is refused.
inline Strokes strokesOf(int zone) {
  // Static because the callbacks below capture nothing and still have to reach it. The exchange at
  // the end hands the strokes over and leaves the list empty for the next call.
  static Strokes strokes;
  GeoSetFillLineCb([](int x1, int y1, int x2, int y2, int width) {
    // The comma makes the callback return 0 after it has stored the stroke.
    return strokes.push_back(Figure::line({x1, y1}, {x2, y2}, width)), 0;
  });
  GeoSetFillArcCb([](int x1, int y1, int xc, int yc, int x2, int y2, int, int width) {
    return strokes.push_back(Figure::arc(GeoArc{x1, y1, xc, yc, x2, y2, 0, 0, 0}, width)), 0;
  });
  const ScratchObs copy;
  ObsGet(zone, copy.get());
  int interrupted = 0;
  (copy->kind == kObsCopperPour ? drawfillzone : drawfillarea)(copy.get(), &interrupted);
  return std::exchange(strokes, {});
}

inline bool covers(const Strokes& strokes, Point p) {
  // A gap of 0 means that the point touches or lies in a stroke. Without strokes the answer is
  // false.
  return std::ranges::any_of(strokes,
                             [&](const Figure& s) { return gap(s, Figure::disc(p)) == 0; });
}

/// How many pads, vias and pieces of track of other nets lie too near a stroke of the pour.
inline int crowdedObjects(int zone, const Strokes& strokes, double tolerance) {
  // Each piece of copper is counted once at most, at the first stroke that is too near, however
  // many others are near it too.
  const DbObs& pour = *ObsGetPtr(zone);
  const DbLev& layer = *LevGetPtr(pour.layer);
  std::vector<Extents> boxes;
  for (const Figure& stroke : strokes) boxes.push_back(stroke.extents());
  int crowded = 0;
  const auto judge = [&](const Figure& copper, int net, int spacing) {
    // Copper of the pour's own net may touch it. Copper without a net has 0 here and is judged
    // even when the pour has no net either.
    if (net > 0 && net == pour.net) return;
    DbAttr rule{};
    if (net > 0) AttrGet(kAttrNetSpacing, kKindNet, net, pour.layer, &rule);
    // The largest of three demands holds: with a clearance of 4800, a layer spacing of 2400 and a
    // net rule of 6000, the copper must stay 6000 away.
    const int required = std::max({pour.clearance, spacing, rule.value});
    Extents near = copper.extents();
    // The copper's box grows by the required distance, so a stroke whose box lies outside it is
    // far enough away and needs no exact measuring.
    near.grow(required);
    for (size_t i = 0; i < strokes.size(); ++i) {
      const Extents& box = boxes[i];
      if (box.xMin > near.xMax || box.xMax < near.xMin) continue;
      if (box.yMin > near.yMax || box.yMax < near.yMin) continue;
      if (gap(strokes[i], copper) < required - tolerance) return void(++crowded);
    }
  };
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    for (int pin = 1; pin <= SymPads(CompGetPtr(id)->footprint); ++pin) {
      const int connection = ConnFind(id, pin, 0);
      if (const auto pad = Figure::pad(id, pin, pour.layer))
        judge(*pad, connection ? ConnGetPtr(connection)->net : 0, layer.trackToPad);
    }
  }
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    for (int i = 0; i < connection.cornerCount; ++i) {
      const DbCrn* corner = &connection.corner[i];
      // Vias are judged before the last corner is skipped, since that corner starts no track but
      // may hold a via.
      if (hasShapeOn(corner->via, pour.layer)) {
        judge(Figure::pad(placeOf(*corner), ThruGetPtr(corner->via)->level[pour.layer], 0),
              connection.net, layer.trackToVia);
      }
      // Corner i stands for the track to corner i + 1. An arc corner is passed over because the
      // corner before it has already judged the whole arc.
      if (i + 1 == connection.cornerCount || isArc(*corner) || corner->layer != pour.layer)
        continue;
      judge(isArc(corner[1]) ? Figure::arc(corner, corner->width)
                             : Figure::line(placeOf(corner[0]), placeOf(corner[1]), corner->width),
            connection.net, layer.trackToTrack);
    }
  }
  return crowded;
}
