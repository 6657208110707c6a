/*
 * Turns the component, net and area records into boxes and pins that the annealers can move and
 * measure, and writes settled places back. The constructor works out the unit, grids and board
 * first, since all else is scaled by them, then the parts, and then the nets, whose pins are
 * stored relative to their parts. Outlines and pads become bodies in base units, and these become
 * rooms relative to the part's `at`, so a move changes only `at` and the box around the rooms. The
 * length and fit tests read the parts as they stand at that moment.
 */
#include "editor/placer/annealing/model.h"

#include <map>

#include "editor/placer/parts/footprint_class.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/layer_table.h"
#include "zibdb/pin.h"

namespace {

/// In base units: a mil, or 25 micrometres, at the coarsest resolution.
int finestUnit() { return boardHeader().flags & kBoardMetric ? 25 : 60; }

/// That of the smallest board outline, as rails lie around it; without one, all that there is.
Extents plBoardExtents() {
  const std::vector<PlOutline> outlines =
      boardOutlines([](int kind) { return kind == kObsBoardOutline; });
  if (!outlines.empty()) return std::ranges::min(outlines, {}, surfaceOf).box;
  const Extents all = boxOf(boardHeader());
  return all.xMin <= all.xMax && all.yMin <= all.yMax ? all : Extents{0, 0, 0, 0};
}

// Doubles the unit until the farthest coordinate fits into 15 bits. On a metric board that reaches
// out to 3000000, a unit of 25 gives 120000 and 50 gives 60000, both too many; 100 gives 30000 and
// is taken.
int unitForBoard() {
  constexpr int kMostUnits = 0x7FFF;
  const Extents board = plBoardExtents();
  const int64_t farthest = std::max(
      {int64_t{board.xMax}, int64_t{board.yMax}, -int64_t{board.xMin}, -int64_t{board.yMin}});
  int unit = finestUnit();
  while (farthest / unit > kMostUnits) unit *= 2;
  return unit;
}

// Outlines that belong to components are left out here; they become rooms of their parts instead.
bool isAreaKind(int kind) {
  return kind == kObsCopperArea ||
         (rulesPlacing(kind) && kind != kObsPlacementOutline && kind != kObsInsertionOutline);
}

/// A large box about its middle that the shape holds; an empty one when there is none.
Extents coreOf(const ClosedShape& shape) {
  // Takes one percent more off each side at every try and returns the first box that fits, so the
  // largest of those tried. At 10 percent a box of 1000 by 400 is down to 800 by 320.
  for (int percent = 0; percent < 50; ++percent) {
    const Extents core =
        grown(shape.box, -widthOf(shape.box) * percent / 100, -heightOf(shape.box) * percent / 100);
    if (shape.holds(core)) return core;
  }
  return {};
}

// --------------------------------------------------------------------- where a component is

struct Body {
  Extents whole, slice;  ///< of an outline that fills its box both are the same
  uint32_t layers;
  int height = 0;
};

// Layer 0 means all layers, so its mask meets any other; layer 3 gives 8.
constexpr uint32_t layersOf(int layer) { return layer ? 1u << layer : ~0u; }

/// What the shape covers between two heights, from side to side.
Extents sliceOf(const ClosedShape& shape, int bottom, int top) {
  Extents slice;
  const auto add = [&](double x, int y) { slice.add({rounded(x), y}); };
  // The widest points of a slice are corners inside it or places where an edge crosses its bottom
  // or top, so only these are added. If there are none, the box stays empty and addOutline drops
  // the slice.
  for (size_t i = 1; i < shape.corners.size(); ++i) {
    Point a = shape.corners[i - 1], b = shape.corners[i];
    if (a.y > b.y) std::swap(a, b);
    for (const Point p : {a, b})
      if (p.y >= bottom && p.y <= top) add(p.x, p.y);
    // With a below b, a level edge never passes this test, so the division is never by zero. An
    // edge from (0, 0) to (100, 50) crosses height 20 at 40.
    for (const int y : {bottom, top})
      if (a.y < y && y < b.y) add(a.x + (double(b.x) - a.x) * (double(y) - a.y) / (b.y - a.y), y);
  }
  return slice;
}

/// One that leaves much of its box free, as a slanted one does, in slices.
void addOutline(const PlOutline& outline, std::vector<Body>& bodies) {
  constexpr int kSlices = 6;
  constexpr double kFullEnough = 0.85;
  const uint32_t layers = layersOf(outline.layer);
  if (outline.isBox || surfaceOf(outline) > kFullEnough * areaOf(outline.box))
    return bodies.push_back({outline.box, outline.box, layers, outline.value});
  const auto heightAt = [&](int slice) {
    // Multiplying before dividing makes the last height exactly the top of the box, and
    // neighbouring slices share a border without a gap.
    return outline.box.yMin + int(heightOf(outline.box) * slice / kSlices);
  };
  for (int i = 0; i < kSlices; ++i) {
    const Extents slice = sliceOf(outline, heightAt(i), heightAt(i + 1));
    if (slice.xMin <= slice.xMax) bodies.push_back({outline.box, slice, layers, outline.value});
  }
}

/// Pads in a row are one body.
void addPads(const DbComp& component, std::vector<Body>& bodies) {
  constexpr double kWorthJoining = 2.2;
  // Bodies before this index are outlines, those after it rows of pads. Called with an empty list,
  // as partOf does for the part's `pads`, no outline can cover a pad and every one with copper
  // counts.
  const size_t outlines = bodies.size();
  for (int pin = padCountOf(component); pin >= 1; --pin) {
    const PlacedPad pad(component, pin);
    Extents box;
    uint32_t layers = 0;
    for (const int layer : routingLayers) {
      const std::optional<Figure> figure = pad.figure(layer);
      if (!figure) continue;
      const Extents copper = figure->extents();
      const auto covers = [&](const Body& body) {
        return (body.layers & layersOf(layer)) && holds(body.whole, copper);
      };
      // A pad is left out only on those layers where an outline holds it; on its other layers it
      // still needs room.
      if (std::any_of(bodies.begin(), bodies.begin() + outlines, covers)) continue;
      layers |= layersOf(layer);
      extend(box, copper);
    }
    if (layers == 0) continue;
    // A pad joins a row when the box around both is not much larger than the two together. Two
    // pads of 10 by 10 with a gap of 10 make 300, within 2.2 times 200, and join; with a gap of 30
    // they make 500 and stay apart.
    const auto joins = [&](const Body& body) {
      Extents both = body.whole;
      extend(both, box);
      return body.layers == layers &&
             areaOf(both) <= kWorthJoining * (areaOf(body.whole) + areaOf(box));
    };
    const auto row = std::find_if(bodies.begin() + outlines, bodies.end(), joins);
    if (row == bodies.end()) {
      bodies.push_back({box, box, layers});
    } else {
      extend(row->whole, box);
      row->slice = row->whole;
    }
  }
}

// The outlines must come first, as addPads checks the pads against the bodies already in the list.
std::vector<Body> bodiesOf(int id, const DbComp& component) {
  std::vector<Body> bodies;
  for (const PlOutline& outline : outlinesOf(id, component))
    if (outline.kind == kObsPlacementOutline) addOutline(outline, bodies);
  addPads(component, bodies);
  return bodies;
}

// The widest spacing of all routing layers, so that one box per pad row serves on each of them.
int spacingToVias() {
  int widest = 0;
  for (const int layer : routingLayers) widest = std::max(widest, LevGetPtr(layer)->padToVia);
  return widest;
}

/// Its pad 1; without pads its middle.
Point referencePoint(const DbComp& component) {
  return styleOf(component).pads > 0 ? padPlace(component, 1) : centreOf(boxOf(component));
}

}  // namespace

bool AreaObs::rules(const PlComp& part) const {
  return (part.layers & layers()) &&
         areaApplies(outline.kind, outline.value, part.height, part.group);
}

bool AreaObs::isBrokenBy(const PlComp& part) const {
  // The box around all rooms decides most cases cheaply: if it breaks nothing, no room inside it
  // can. Otherwise the rooms on the area's layers decide.
  if (!isBrokenBy(part.box)) return false;
  return std::ranges::any_of(part.rooms, [&](const PlRoom& room) {
    return (room.layers & layers()) && isBrokenBy(shifted(room.box, part.at));
  });
}

GridAxis::Lines GridAxis::linesBetween(int low, int high) const {
  // Places become line numbers: with a pitch of 2.5, from 5 to 15 gives first 2 and count 5. If
  // high lies below low, the first line is still returned, so randomOf never divides by zero.
  return {rounded(low / pitch_), std::max(rounded((high - low) / pitch_), 0) + 1};
}

int GridAxis::toBase(int place) const {
  // A rounded place goes back to its grid line if that is less than a unit away. With step 100 and
  // unit 60, place 2 is 120 and becomes 100; with step 1000, place 10 is 600, too far from 1000,
  // and stays.
  const int64_t exact = int64_t{place} * unit_;
  const int64_t line = std::llround(double(exact) / step_) * step_;
  return clamped(std::abs(line - exact) < unit_ ? line : exact);
}

// Members are initialised in the order the class declares them, so `unit` must stay ahead of the
// grids and the board box. The single first entry of `parts` lets component ids serve as indices.
PlacerModel::PlacerModel(const Selection& selection)
    : unit(unitForBoard()),
      scoreDivisor(10 * finestUnit()),
      gridX(placementStep().x, unit),
      gridY(placementStep().y, unit),
      board(toUnits(plBoardExtents())),
      parts(1) {
  MzLevTableInit();  // tells on which layers pads are copper
  PlClassify();
  compTableInit(selection);
  InitNetNode();
  plAreaObsInit();
}

void PlacerModel::compTableInit(const Selection& selection) {
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    PlComp& part = parts.emplace_back(partOf(id));
    part.movable = isSelected(selection, id) && AltGetObj(kKindComponent, id) != 0 &&
                   !isPinnedDown(latestComp(id));
    if (part.movable) goals.push_back(id);
  }
  numberClusters();
}

void PlacerModel::plAreaObsInit() {
  for (PlOutline& outline : boardOutlines(isAreaKind)) {
    const Extents box = toUnits(outline.box);
    // The core stays in base units like the outline, while the box is in placement units. Both
    // must be worked out before the outline is moved away.
    const Extents core = outline.isKeepIn() ? coreOf(outline) : Extents{};
    areas.push_back({std::move(outline), box, core});
  }
}

Extents PlacerModel::toUnits(const Extents& box) const {
  return {box.xMin / unit, box.yMin / unit, box.xMax / unit, box.yMax / unit};
}

PlComp PlacerModel::partOf(int id) const {
  const DbComp& component = latestComp(id);
  const FootprintStyle style = styleOf(component);
  PlComp part;
  part.id = id;
  part.at = toUnits(referencePoint(component));
  part.group = component.group;
  // With both flags set, memory wins.
  part.role = component.flags & kCompMemory ? kCompMemory : component.flags & kCompDecoupler;
  part.nets = wiring.netsOf(id);

  const int percent = style.isSurfaceMount() || style.is(kClassGridArray) ? 6 : 3;
  const auto marginOf = [&](int64_t length) {
    return std::max(clamped(length * percent / 100), 1);  // the division has cut off up to one
  };
  // Without any body the box stays this point; otherwise the first room replaces it, so that `at`
  // need not lie inside the box.
  part.box = {part.at.x, part.at.y, part.at.x, part.at.y};
  for (const Body& body : bodiesOf(id, component)) {
    const Extents whole = toUnits(body.whole), slice = toUnits(body.slice);
    // The margin comes from the whole outline, not the slice, so all slices of an outline get the
    // same one.
    const Point margin{marginOf(widthOf(whole)), marginOf(heightOf(whole))};
    const Extents box = grown(slice, margin.x, margin.y);
    part.rooms.push_back({shifted(box, {-part.at.x, -part.at.y}), margin, body.layers});
    part.layers |= body.layers;
    part.area += widthOf(box) * heightOf(box);
    part.height = std::max(part.height, body.height);
    if (part.rooms.size() == 1) part.box = box;
    extend(part.box, box);
  }

  part.isFreeVia = component.freeVia & kFreeVia;
  std::vector<Body> pads;
  addPads(component, pads);
  for (const Body& pad : pads) {
    const Extents box = toUnits(grown(pad.whole, spacingToVias(), spacingToVias()));
    part.pads.push_back({shifted(box, {-part.at.x, -part.at.y}), {}, pad.layers});
  }
  return part;
}

/// In the order in which they appear. Members of further clusters count as in none.
void PlacerModel::numberClusters() {
  std::map<int, int> numbers;  // by head
  for (const int id : goals) {
    const int head = latestComp(id).cluster;
    if (head == 0) continue;
    // A head seen before keeps its number: heads 12, 7, 12 give 1, 2, 1. Numbers go on past
    // kMostClusters, but parts with such a number keep cluster 0.
    const int number = numbers.emplace(head, int(numbers.size()) + 1).first->second;
    if (number <= kMostClusters) parts[id].cluster = number;
  }
}

void PlacerModel::InitNetNode() {
  nets.resize(boardHeader().netCount + 1);
  for (int id = 1; id < int(nets.size()); ++id) {
    // Whole division turns a weight below 10 into 0, and the net is then not measured.
    if (pullsComponents(id)) nets[id].weight = NetGetPtr(id)->weight / 10;
    nets[id].metric = reconnMetric(id);
  }
  for (const PlComp& part : std::span(parts).subspan(1)) {
    // A pin where several connections end counts once.
    std::map<int, int> netAtPin;
    for (const Wiring::End& end : wiring.endsAt(part.id)) netAtPin[end.pin] = end.net;
    for (const auto& [pin, net] : netAtPin) {
      const Point place = toUnits(padPlace(latestComp(part.id), pin));
      // The offset is fixed here, so it holds while the part is shifted, but not if it were
      // turned.
      nets[net].pins.push_back({part.id, wayBetween(part.at, place)});
    }
  }
  // plNetLength relies on this limit, as its arrays have room for kMostTreePins and no more.
  for (PlNet& net : nets)
    if (net.weight == 0 || net.pins.size() > kMostTreePins) net.pins.clear();
}

int64_t PlacerModel::plNetLength(const PlNet& net, bool quickly) const {
  const int count = int(net.pins.size());
  if (count < 2) return 0;
  int x[kMostTreePins], y[kMostTreePins];
  for (int i = 0; i < count; ++i) {
    const PlNet::Pin& pin = net.pins[i];
    x[i] = std::clamp(parts[pin.part].at.x + pin.offset.x, -kFarthestPin, kFarthestPin);
    y[i] = std::clamp(parts[pin.part].at.y + pin.offset.y, -kFarthestPin, kFarthestPin);
  }
  if (!quickly) return ReconnLength(net.metric, x, y, count);
  const auto [left, right] = std::ranges::minmax(std::span(x, count));
  const auto [bottom, top] = std::ranges::minmax(std::span(y, count));
  // Pins spread over 30 by 10 units give 20.
  return (right - left + top - bottom) / 2;
}

bool PlacerModel::plCompFits(const PlComp& part) const {
  if (!holds(board, part.box)) return false;
  const auto toBase = [&](const Extents& box) {
    return Extents{box.xMin * unit, box.yMin * unit, box.xMax * unit, box.yMax * unit};
  };
  const Extents whole = toBase(part.box);
  return std::ranges::none_of(areas, [&](const AreaObs& area) {
    const PlOutline& outline = area.outline;
    // Quick way out in base units: the core holds the whole part, or the keep-out's box does not
    // touch it. Only then are the area's rules and true shape left unasked.
    if (outline.isKeepIn() ? holds(area.core, whole) : !overlap(outline.box, whole)) return false;
    return area.rules(part) && std::ranges::any_of(part.rooms, [&](const PlRoom& room) {
             const Extents box = toBase(shifted(room.box, part.at));
             return (room.layers & area.layers()) &&
                    (outline.isKeepIn() ? !outline.holds(box) : outline.meets(box));
           });
  });
}

void PlacerModel::moveToGroup(PlComp& part) const {
  const auto areaOfKind = [&](int kind) {
    return std::ranges::find_if(areas, [&](const AreaObs& area) {
      return area.outline.kind == kind && part.group > 0 && area.outline.value == part.group;
    });
  };
  const DbComp& component = latestComp(part.id);
  // A keep-in of the group draws the part to its middle, a keep-out to a point half its size
  // beyond its lower left corner. Failing both, a part in a cluster stays where it is.
  Point origin = centreOf(board);
  if (const auto in = areaOfKind(kObsGroupKeepIn); in != areas.end()) {
    origin = centreOf(in->box);
  } else if (const auto out = areaOfKind(kObsGroupKeepOut); out != areas.end()) {
    origin = {int(out->box.xMin - widthOf(out->box) / 2),
              int(out->box.yMin - heightOf(out->box) / 2)};
  } else if (component.cluster != 0) {
    return;
  }
  // The way is measured from the origin in the record, so the part must not have been moved in the
  // model before, or it ends up off by that much.
  part.plMoveComp(moved(part.at, wayBetween(toUnits(Point{component.x, component.y}), origin)));
}

void PlacerModel::dropMargins() {
  for (PlComp& part : parts) {
    if (part.rooms.empty()) continue;
    for (PlRoom& room : part.rooms) room = {grown(room.body(), 1, 1), {1, 1}, room.layers};
    // The box is rebuilt from the first room, since extending the old one could never shrink it.
    part.box = shifted(part.rooms[0].box, part.at);
    for (const PlRoom& room : part.rooms) extend(part.box, shifted(room.box, part.at));
  }
}

void PlacerModel::PutCompInform(const PlComp& part) const {
  DbComp component = latestComp(part.id);
  // The part's origin moves by the same way as its reference point, whose new place goes to the
  // grid line where it stands for one.
  const Point way = wayBetween(referencePoint(component), toBase(part.at));
  putOrigin(component, moved({component.x, component.y}, way));
  component.cluster = 0;
  component.flags &= ~kCompNotPlaced;
  putInEdit(kKindComponent, part.id, &component, 0);
}

std::vector<PlCluster> ClustTableInit(const PlacerModel& model) {
  std::vector<PlCluster> clusters(kMostClusters + 1);
  // Parts run by rising id, so the last member, the head, has the highest id in its cluster.
  for (const PlComp& part : model.parts) {
    if (part.cluster == 0) continue;
    clusters[part.cluster].members.push_back(part.id);
    clusters[part.cluster].area += double(part.area);
  }
  return clusters;
}
