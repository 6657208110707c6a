/*
 * Finds copper obstacles and texts that are too close to each other. The scope's entries become a
 * list of drawings, whose boxes go into a grid under their index in that list. Each drawing is
 * then measured against what the grid has near it: report drops pairs that cannot clash and looks
 * up the spacing, a function for the two kinds measures, and what it finds goes to CheckAddError.
 * The list must not change while the grid is in use.
 */
#include "editor/clearances/drawing_spacing.h"

#include "editor/base/box_grid.h"
#include "zibdb/copper.h"

namespace {

using Edge = ObstacleShape::Edge;

/// A copper obstacle or a text, where it lies.
struct Drawing {
  UrObjEntry entry;
  int layer;
  Extents box;
  const ObstacleShape* shape;  ///< null: a text
  Point anchor;
  Figure block;      ///< of a text: its box, and half a stroke around it
  bool isDimension;  ///< of which the lines meet
};

std::vector<Drawing> drawingsOf(const Check& check) {
  const ObstacleKinds copper = drawnCopper(!(check.rules & kDrcWithoutDetail));
  std::vector<Drawing> all;
  for (const UrObjEntry& entry : check.scope.drawings()) {
    if (entry.kind == kObstacleEntry) {
      const ObstacleShape& shape = obstacleShape(entry.id, entry.sub);
      // The scope may also hand over barriers and obstacles of other kinds; only what the check's
      // own rules count as copper is kept.
      if (isAmong(copper, shape.kind) && isRoutingLayer(shape.layer) && !shape.edges.empty())
        all.push_back(
            {entry, shape.layer, shape.box, &shape, shape.start, {}, shape.isOfDimension});
      continue;
    }
    const DbText text = placedText(entry.id, entry.sub);
    // A box whose xMin exceeds its xMax is empty, so there is nothing to measure.
    if (!isRoutingLayer(text.layer) || text.xMin > text.xMax) continue;
    const Figure block = textBlock(text);
    all.push_back({entry,
                   text.layer,
                   block.extents(),
                   nullptr,
                   {text.x, text.y},
                   block,
                   bool(text.flags & kTextDimension)});
  }
  return all;
}

// `area` must be an obstacle, since a text has no shape.
bool covers(const Drawing& area, Point p) {
  return hasInside(area.shape->kind) && area.shape->holds(p);
}

// These answer whether two drawings are too close. `found` has the layer and the spacing already.

bool obstaclesClash(const Drawing& a, const Drawing& b, Violation& found) {
  // Copper tied to the same pin of the same component belongs together. Pin numbers repeat between
  // components, so `sub` has to agree too.
  const int pin = a.shape->tiedPin;
  if (pin && pin == b.shape->tiedPin && a.entry.sub == b.entry.sub) return false;
  found.type = kErrObstacleSpacing;
  found.first = Party::obstacle(a.entry.id);
  found.second = Party::obstacle(b.entry.id);
  // Loose tracks of one net may touch: they were one track.
  const bool areLoose = a.shape->isLoose && b.shape->isLoose && a.shape->net == b.shape->net;
  for (const Edge& own : a.shape->edges) {
    if (!areWithin(own.box, b.box, found.required)) continue;
    for (const Edge& other : b.shape->edges) {
      if (!own.isOn(other.layer) || !areWithin(own.box, other.box, found.required)) continue;
      const double gap = signedGap(own.figure, other.figure);
      // With a spacing of 8, loose tracks of one net pass at a gap of 0 or -3, where they touch or
      // overlap, but clash at 5. The first pair of edges that clashes ends the search, so `actual`
      // need not be the smallest gap.
      if (!isTooClose(gap, found.required) || (areLoose && gap <= 0)) continue;
      found.at = own.middle;
      found.first.detail = own.corner;
      found.second.detail = other.corner;
      found.actual = rounded(gap);
      return true;
    }
  }
  // No edges clash, yet one drawing may lie wholly inside the other, far from its outline. Its
  // anchor then tells, and `actual` stays as it was.
  found.at = covers(b, a.anchor) ? a.anchor : b.anchor;
  return covers(b, a.anchor) || covers(a, b.anchor);
}

bool obstacleClashesWithText(const Drawing& obstacle, const Drawing& text, Violation& found) {
  found.first = Party::text(text.entry.id);
  found.second = Party::obstacle(obstacle.entry.id);
  if (covers(obstacle, text.anchor)) return true;
  return std::ranges::any_of(obstacle.shape->edgesOn(text.layer), [&](const Edge& edge) {
    if (!areWithin(edge.box, text.box, found.required)) return false;
    const double gap = signedGap(edge.figure, text.block);
    // Written for each edge that is measured. any_of stops at the first clash, so the values left
    // are those of the edge that clashed.
    found.second.detail = edge.corner;
    found.actual = rounded(gap);
    return isTooClose(gap, found.required);
  });
}

bool textsClash(const Drawing& a, const Drawing& b, Violation& found) {
  const double gap = signedGap(a.block, b.block);
  found.first = Party::text(a.entry.id);
  found.second = Party::text(b.entry.id);
  found.actual = rounded(gap);
  return isTooClose(gap, found.required);
}

using Clash = bool (*)(const Drawing&, const Drawing&, Violation&);

void report(const Check& check, Clash clash, const Drawing& a, const Drawing& b) {
  // Layer 0 meets every layer: 0 against 3 is measured by the spacing of layer 3, while 2 against
  // 3 is not compared.
  if (a.layer && b.layer && a.layer != b.layer) return;
  if (a.isDimension && b.isDimension) return;
  const int layer = a.layer ? a.layer : b.layer;
  // Texts have no class of their own and keep the spacing of tracks.
  const auto classOf = [](const Drawing& d) { return d.shape ? d.shape->objClass() : kTrackClass; };
  const int spacing = objSpacing(layer, classOf(a), a.entry.net, classOf(b), b.entry.net);
  // The type and place suit a pair with a text; obstaclesClash replaces both.
  Violation found{.type = kErrTextSpacing, .at = b.anchor, .layer = layer, .required = spacing};
  if (clash(a, b, found)) CheckAddError(check, found);
}

void CheckObstacle(const Check& check, const Drawing& obstacle, const Drawing& other) {
  report(check, other.shape ? obstaclesClash : obstacleClashesWithText, obstacle, other);
}

/// Obstacles have been compared with all texts by CheckObstacle.
void CheckText(const Check& check, const Drawing& text, const Drawing& other) {
  if (!other.shape) report(check, textsClash, text, other);
}

}  // namespace

void checkDrawingSpacing(const Check& check) {
  const std::vector<Drawing> all = drawingsOf(check);
  Extents area;
  for (const Drawing& drawing : all) extend(area, drawing.box);
  BoxGrid grid(area, int(all.size()));
  for (size_t i = 0; i < all.size(); ++i) grid.add(all[i].box, int(i));
  // The class of a neighbour is not known before it is visited, so the largest value of all
  // classes widens the search.
  const int margin = std::ranges::max(MzLevTable[0].rowMax);
  for (const Drawing& drawing : all) {
    const auto checkAgainst = drawing.shape ? CheckObstacle : CheckText;
    grid.visit(grown(drawing.box, margin), [&](int other, const Extents&) {
      // Compares addresses, which works because `drawing` refers into `all`. With a copy, each
      // drawing would be measured against itself.
      if (&all[other] != &drawing) checkAgainst(check, drawing, all[other]);
    });
  }
}
