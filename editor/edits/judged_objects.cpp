/*
 * Measures the box around the copper of chosen objects. eachCopper walks the copper in the
 * requested state and hands it to a visitor, which tests it against the selection and widens one
 * shared box that copperBoxOf then returns.
 */
#include "editor/edits/judged_objects.h"

#include "editor/clearances/clearances.h"
#include "zibdb.h"
#include "zibdb/placed_pads.h"

namespace {

struct Whereabouts : CopperVisitor {
  explicit Whereabouts(const CopperObjects& objects) : objects(objects) {}

  // Copper without a connection comes from an obstacle, so its id is looked up among the
  // obstacles; the same number among the tracks would mean something else.
  void route(const RoutedCopper& route) override {
    if (!route.connection)
      obstacle({}, route.id, 0);
    else if (objects.tracks.contains(route.id))
      extend(box, copperBox(*route.connection));
  }
  void pads(int component, const DbComp& record) override {
    for (int pin = 1, pins = padCountOf(record); pin <= pins; ++pin) {
      if (!objects.has({kPadEntry, 0, int16_t(component), 0, int16_t(pin)})) continue;
      const PlacedPad pad(record, pin);
      for (const int layer : routingLayers)
        if (const std::optional<Figure> figure = pad.figure(layer)) extend(box, figure->extents());
    }
  }
  void obstacle(const DbObs&, int id, int component) override {
    if (objects.has({kObstacleEntry, 0, int16_t(id), 0, int16_t(component)}))
      extend(box, obstacleShape(id, component).box);
  }
  void text(const DbText&, int id, int component) override {
    if (objects.has({kTextEntry, 0, int16_t(id), 0, int16_t(component)}))
      extend(box, textBlock(placedText(id, component)).extents());
  }

  const CopperObjects& objects;
  Extents box;
};

}  // namespace

Extents copperBoxOf(const CopperObjects& objects, CopperQuery::State state) {
  // The visitor takes its boxes from obstacleShape, so shapes kept from before must go before the
  // walk starts.
  forgetObstacleShapes();
  Whereabouts whereabouts(objects);
  eachCopper({.state = state, .unplaced = true, .layers = copperLayers()}, whereabouts);
  return whereabouts.box;
}
