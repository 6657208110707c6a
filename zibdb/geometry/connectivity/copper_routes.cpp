/*
 * Writes a grown graph as routes, lists of corners from pad to pad. Every way outside the trees
 * yields one route that runs over it and along the trees to the pads at both roots; then come pads
 * that share a joint, and last vias that are in no route yet. The stages share viasPlaced_, by
 * which the first route through a joint brings along its idle vias, so their order matters. If one
 * route keeps too many corners, there is no result at all.
 */
#include "zibdb/geometry/connectivity/copper_routes.h"

#include <algorithm>
#include <utility>

#include "zibdb/corners.h"

namespace {

/// A joint on a route and the way that the route leaves it by.
struct Step {
  int joint;
  int way;  ///< kNone at the last joint
};

class RouteMaker {
 public:
  explicit RouteMaker(const CopperGraph& graph)
      : routes(), graph_(graph), copper_(graph.copper), viasPlaced_(graph.joints.size()) {}

  bool makeAll();

  std::vector<Route> routes;

 private:
  bool isInTree(int way) const;
  std::vector<Step> stepsOver(int way) const;
  bool addRoute(const std::vector<Step>& steps);
  void joinPadsAt(int joint);
  void addDirectRoute(int joint, int fromPad, int toPad);

  LayerMask layersOf(int way) const;
  int padAt(const Joint& joint, LayerMask layers) const;
  std::vector<int> viasBetween(const Joint& joint, LayerMask from, LayerMask to) const;
  std::vector<int> idleVias(int joint) const;
  void putJoint(int joint, LayerMask from, LayerMask to, std::vector<DbCrn>& corners);
  void putWay(int way, int joint, std::vector<DbCrn>& corners) const;

  const CopperGraph& graph_;
  const NetCopper& copper_;
  std::vector<bool> viasPlaced_;  ///< by joint: its idle vias are in a route
};

LayerMask RouteMaker::layersOf(int way) const {
  // An empty mask stands for a link: viasBetween then finds no via needed, and padAt takes the
  // first pad.
  return graph_.isLink(way) ? 0 : layerBit(copper_.tracks[way].layer);
}

/// The pad that copper on these layers touches, else the first one.
int RouteMaker::padAt(const Joint& joint, LayerMask layers) const {
  for (const Contact& contact : graph_.contacts(joint)) {
    if (contact.kind == Contact::kPad && (contact.layers & layers)) return contact.index;
  }
  return joint.pad;
}

/// The vias that lead from one layer to another; none where copper or a link does without.
std::vector<int> RouteMaker::viasBetween(const Joint& joint, LayerMask from, LayerMask to) const {
  std::vector<int> vias;
  if (!joint.hasVia || from == 0 || to == 0) return vias;
  // With vias on masks 3 and 6, the path from 1 to 4 takes 3, then 6. From 4 to 1 the same search
  // runs swapped and its result is reversed to 6, 3.
  const bool isReversed = from > to;  // the same vias on the way back
  if (isReversed) std::swap(from, to);
  while (!(from & to)) {
    int next = kNone;
    for (const Contact& contact : graph_.contacts(joint)) {
      // A via has to touch the layers reached and add a new one. So from grows in every round and
      // the loop ends.
      const bool leadsOn =
          contact.kind == Contact::kVia && (contact.layers & from) && (contact.layers & ~from);
      if (leadsOn && (next == kNone || (contact.layers & to))) next = contact.index;
    }
    if (next == kNone) break;  // pads lead on
    vias.push_back(next);
    from |= copper_.vias[next].layers;
  }
  if (isReversed) std::reverse(vias.begin(), vias.end());
  return vias;
}

/// Vias that no route needs to get from one layer to another.
std::vector<int> RouteMaker::idleVias(int index) const {
  std::vector<int> idle;
  const Joint& joint = graph_.joints[index];
  if (!joint.hasVia) return idle;
  for (const Contact& contact : graph_.contacts(joint)) {
    if (contact.kind == Contact::kVia) idle.push_back(contact.index);
  }
  for (const Contact& contact : graph_.contacts(joint)) {
    if (contact.kind != Contact::kTrack || contact.index == joint.way) continue;
    // What lies towards the root: the layer of the way there or, at the root itself, the pad. Vias
    // between another track and this are needed by the routes that come in over that track.
    const LayerMask homeward = joint.way != kNone
                                   ? layersOf(joint.way)
                                   : copper_.pads[padAt(joint, contact.layers)].layers;
    for (const int via : viasBetween(joint, contact.layers, homeward)) std::erase(idle, via);
  }
  return idle;
}

/// One corner, or one for each via that the route takes or brings along.
void RouteMaker::putJoint(int index, LayerMask from, LayerMask to, std::vector<DbCrn>& corners) {
  const Joint& joint = graph_.joints[index];
  std::vector<int> vias = viasBetween(joint, from, to);
  if (joint.hasVia && !viasPlaced_[index]) {
    viasPlaced_[index] = true;
    std::vector<int> idle = idleVias(index);
    for (const int via : vias) std::erase(idle, via);  // from pad to pad, without any track
    // Idle vias go first, so that a via the route needs comes last and the way leaves from it.
    vias.insert(vias.begin(), idle.begin(), idle.end());
  }
  DbCrn corner{};
  moveTo(corner, joint.at);
  if (vias.empty()) return corners.push_back(corner);
  for (size_t i = 0; i < vias.size(); ++i) {
    const CopperVia& via = copper_.vias[vias[i]];
    corner.via = uint8_t(via.padstack);
    corner.flags = via.flags;
    if (i + 1 < vias.size()) {
      // Neighbouring vias are tied by a piece of no length on their lowest common layer: masks 3
      // and 6 share mask 2.
      const LayerMask common = via.layers & copper_.vias[vias[i + 1]].layers;
      corner.layer = uint8_t(lowestLayer(common ? common : via.layers));
      corner.width = copper_.defaultWidth();
    } else {
      // corner is reused, so the values for the via before must go. putWay fills them in for the
      // way that follows.
      corner.layer = 0;
      corner.width = 0;
    }
    corners.push_back(corner);
  }
}

void RouteMaker::putWay(int way, int joint, std::vector<DbCrn>& corners) const {
  // Completes the corner that putJoint has just put, so the two are called in that order.
  DbCrn& start = corners.back();
  start.width = graph_.ways[way].width;
  // Layer 0 stays in the corner and marks the stretch as unrouted.
  if (graph_.isLink(way)) return;
  const CopperTrack& track = copper_.tracks[way];
  start.layer = uint8_t(track.layer);
  start.flags |= track.flags;
  if (track.arc == 0) return;
  DbCrn centre = start;
  moveTo(centre, track.centre);
  centre.via = 0;
  // The arc is kept as seen from the lower end; a route that comes from the other end turns it
  // round.
  centre.flags = graph_.ways[way].joint[0] == joint ? track.arc : turnedRound(track.arc);
  corners.push_back(centre);
}

// --------------------------------------------------------------------------------- whole routes

bool RouteMaker::isInTree(int way) const {
  const auto& [a, b] = graph_.ways[way].joint;
  return graph_.joints[a].way == way || graph_.joints[b].way == way;
}

/// From pad to pad over a way between two trees, beginning at the lower pin.
std::vector<Step> RouteMaker::stepsOver(int way) const {
  auto [start, end] = graph_.ways[way].joint;
  // Both ends need a root. On a ring the roots are equal and the route returns to its pad.
  if (graph_.joints[start].root > graph_.joints[end].root) std::swap(start, end);
  std::vector<Step> steps;
  const auto climb = [&](int joint, auto&& visit) {
    for (int up = graph_.joints[joint].way; visit(joint, up), up != kNone;) {
      joint = graph_.otherEnd(up, joint);
      up = graph_.joints[joint].way;
    }
  };
  int next = way;
  // Climbing goes towards the pad but the route comes from it, so a joint is stored with the way
  // that was climbed to reach it. With way 7 from joint 5 to 8, and 5 reached from joint 1 by way
  // 2, this gives (5, 7), (1, 2), reversed to (1, 2), (5, 7).
  climb(start, [&](int joint, int up) { steps.push_back({joint, std::exchange(next, up)}); });
  std::reverse(steps.begin(), steps.end());
  climb(end, [&](int joint, int up) { steps.push_back({joint, up}); });
  return steps;
}

bool RouteMaker::addRoute(const std::vector<Step>& steps) {
  // stepsOver gives at least two steps, one for each end, so the last but one exists and has a
  // way.
  const LayerMask first = layersOf(steps.front().way), last = layersOf(steps.end()[-2].way);
  const CopperPad& from = copper_.pads[padAt(graph_.joints[steps.front().joint], first)];
  const CopperPad& to = copper_.pads[padAt(graph_.joints[steps.back().joint], last)];
  Route route{from.pin, to.pin};
  LayerMask arrival = from.layers;
  for (const Step& step : steps) {
    const bool isLast = step.way == kNone;
    putJoint(step.joint, arrival, isLast ? to.layers : layersOf(step.way), route.corners);
    if (isLast) break;
    putWay(step.way, step.joint, route.corners);
    arrival = layersOf(step.way);
  }
  if (last != 0) route.corners.back().flags |= copper_.tracks[steps.end()[-2].way].flags;
  if (route.corners.size() > kMaxCorners) dropStraightCorners(route.corners);
  if (route.corners.size() > kMaxCorners) return false;
  // Just a link from pad to pad: it gets the width of an unrouted connection, as in linkBetween.
  if (route.corners.size() == 2 && first == 0) route.corners[0].width = copper_.net.connWidth;
  routes.push_back(std::move(route));
  return true;
}

/// Between pads that lie on each other, or from a pad to itself for a via that nothing leads to.
void RouteMaker::addDirectRoute(int joint, int fromPad, int toPad) {
  const CopperPad &from = copper_.pads[fromPad], &to = copper_.pads[toPad];
  Route route{from.pin, to.pin};
  putJoint(joint, from.layers, to.layers, route.corners);
  // A reference into corners, not to be used after the push_back below.
  DbCrn& start = route.corners.back();
  if (fromPad != toPad && (from.isFreeVia || to.isFreeVia)) {
    start.layer = uint8_t(lowestLayer(from.layers & to.layers));
  }
  // Behind a via the route is on the layers of the target pad, whatever was chosen above.
  if (fromPad != toPad && start.via != 0) start.layer = uint8_t(lowestLayer(to.layers));
  start.width = start.layer != 0 ? copper_.defaultWidth() : copper_.net.connWidth;
  DbCrn end{};
  moveTo(end, graph_.joints[joint].at);
  route.corners.push_back(end);
  routes.push_back(std::move(route));
}

void RouteMaker::joinPadsAt(int index) {
  std::vector<int> pads;
  for (const Contact& contact : graph_.contacts(graph_.joints[index])) {
    if (contact.kind == Contact::kPad) pads.push_back(contact.index);
  }
  if (pads.size() < 2) return;
  DisjointSets joined(int(pads.size()));
  const auto placeOf = [&](Pin pin) {
    return int(std::find(pads.begin(), pads.end(), copper_.padOf(pin)) - pads.begin());
  };
  for (const auto& [from, to] : copper_.kept) {
    const int a = placeOf(from), b = placeOf(to);
    if (a < int(pads.size()) && b < int(pads.size())) joined.join(a, b);
  }
  for (int i = 1; i < int(pads.size()); ++i) {
    // join is true only if the two were still apart. Pads 3, 5 and 8 with 5 and 8 kept together
    // get one route, from 3 to 5.
    if (joined.join(0, i)) addDirectRoute(index, pads[0], pads[i]);
  }
}

bool RouteMaker::makeAll() {
  const int joints = int(graph_.joints.size());
  for (int way = 0; way < int(graph_.ways.size()); ++way) {
    if (!isInTree(way) && !addRoute(stepsOver(way))) return false;
  }
  for (int joint = 0; joint < joints; ++joint) {
    if (graph_.joints[joint].pad != kNone) joinPadsAt(joint);
  }
  for (int joint = 0; joint < joints; ++joint) {
    const Joint& lonely = graph_.joints[joint];
    if (lonely.hasVia && !viasPlaced_[joint]) addDirectRoute(joint, lonely.pad, lonely.pad);
  }
  return true;
}

}  // namespace

void dropStraightCorners(std::vector<DbCrn>& corners) {
  const auto goesStraight = [](const DbCrn& before, const DbCrn& here, const DbCrn& after) {
    const double inX = double(here.x) - before.x, inY = double(here.y) - before.y;
    const double outX = double(after.x) - here.x, outY = double(after.y) - here.y;
    // On a line the cross product is zero, and the dot product is positive only when going on:
    // from 0 over 10 to 20 it is 100 and the corner goes, back to 5 it is -50 and the corner
    // stays.
    return here.via == 0 && !isArc(before) && !isArc(here) && !isArc(after) &&
           before.layer == here.layer && before.width == here.width && before.flags == here.flags &&
           inX * outY == inY * outX && inX * outX + inY * outY > 0;
  };
  size_t last = 0;
  // Compares with the last corner kept, not the last one seen, and packs in place. The first and
  // last corners stay.
  for (size_t i = 1; i < corners.size(); ++i) {
    const bool isMiddle = i + 1 < corners.size();
    if (isMiddle && goesStraight(corners[last], corners[i], corners[i + 1])) continue;
    corners[++last] = corners[i];
  }
  corners.resize(last + 1);
}

Route linkBetween(const NetCopper& copper, int pad, int other) {
  const CopperPad &from = copper.pads[pad], &to = copper.pads[other];
  DbCrn start{}, end{};
  moveTo(start, from.at);
  moveTo(end, to.at);
  start.width = copper.net.connWidth;
  return {from.pin, to.pin, {start, end}};
}

std::optional<std::vector<Route>> routesOver(const CopperGraph& graph) {
  RouteMaker maker(graph);
  // All or nothing: routes made before the failure are given up too.
  if (!maker.makeAll()) return {};
  return std::move(maker.routes);
}
