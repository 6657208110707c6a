#include "editor/placer/annealing/model.h"

#include <map>

#include "editor/placer/parts/footprint_class.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

/// In base units: a mil, or 25 micrometres, at the coarsest resolution.
int finestUnit() { return boardHeader().flags & kBoardMetric ? 25 : 60; }

/// That of the last board outline; without one, all that there is.
Extents plBoardExtents() {
  const std::vector<PlOutline> outlines =
      boardOutlines([](int kind) { return kind == kObsBoardOutline; });
  if (!outlines.empty()) return outlines.back().box;
  const Extents all = boxOf(boardHeader());
  return all.xMin <= all.xMax && all.yMin <= all.yMax ? all : Extents{0, 0, 0, 0};
}

int unitForBoard() {
  constexpr int kMostUnits = 0x7FFF;
  const Extents board = plBoardExtents();
  const int64_t farthest = std::max(
      {int64_t{board.xMax}, int64_t{board.yMax}, -int64_t{board.xMin}, -int64_t{board.yMin}});
  int unit = finestUnit();
  while (farthest / unit > kMostUnits) unit *= 2;
  return unit;
}

bool isAreaKind(int kind) {
  return kind == kObsCopperArea ||
         (rulesPlacing(kind) && kind != kObsPlacementOutline && kind != kObsInsertionOutline);
}

/// A large box about its middle that the shape holds; an empty one when there is none.
Extents coreOf(const ClosedShape& shape) {
  for (int percent = 0; percent < 50; ++percent) {
    const Extents core =
        grown(shape.box, -widthOf(shape.box) * percent / 100, -heightOf(shape.box) * percent / 100);
    if (shape.holds(core)) return core;
  }
  return {};
}

/// Its pad 1; without pads its middle.
Point referencePoint(const DbComp& component) {
  return styleOf(component).pads > 0 ? padPlace(component, 1) : centreOf(boxOf(component));
}

}  // namespace

bool AreaObs::rules(const PlComp& part) const {
  return (part.layer == 0 || outline.layer == 0 || outline.layer == part.layer) &&
         areaApplies(outline.kind, outline.value, part.height, part.group);
}

GridAxis::Lines GridAxis::linesBetween(int low, int high) const {
  return {rounded(low / pitch_), std::max(rounded((high - low) / pitch_), 0) + 1};
}

int GridAxis::toBase(int place) const {
  const int64_t exact = int64_t{place} * unit_;
  const int64_t line = std::llround(double(exact) / step_) * step_;
  return clamped(std::abs(line - exact) < unit_ ? line : exact);
}

PlacerModel::PlacerModel(const Selection& selection)
    : unit(unitForBoard()),
      scoreDivisor(10 * finestUnit()),
      gridX(placementStep().x, unit),
      gridY(placementStep().y, unit),
      board(toUnits(plBoardExtents())),
      parts(1) {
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
  part.role = component.flags & kCompMemory ? kCompMemory : component.flags & kCompDecoupler;
  part.layer = padLayersOf(component.footprint).only;
  part.nets = wiring.netsOf(id);

  Extents body = boxOf(component);
  if (body.xMin > body.xMax) body.add({component.x, component.y});
  for (const PlOutline& outline : outlinesOf(id, component)) {
    if (outline.kind != kObsPlacementOutline) continue;
    body.add({outline.box.xMin, outline.box.yMin});
    body.add({outline.box.xMax, outline.box.yMax});
    part.height = std::max(part.height, outline.value);
    const bool isAlone = part.layer == PadLayers::kNone || part.layer == outline.layer;
    part.layer = isAlone ? outline.layer : PadLayers::kSeveral;
  }
  body = toUnits(body);
  const int percent = style.isSurfaceMount() || style.is(kClassGridArray) ? 6 : 3;
  const auto marginOf = [&](int64_t length) {
    return std::max(clamped(length * percent / 100), 1);  // the division has cut off up to one
  };
  part.margin = {marginOf(widthOf(body)), marginOf(heightOf(body))};
  part.box = grown(body, part.margin.x, part.margin.y);
  part.area = widthOf(part.box) * heightOf(part.box);
  return part;
}

/// In the order in which they appear. Members of further clusters count as in none.
void PlacerModel::numberClusters() {
  std::map<int, int> numbers;  // by head
  for (const int id : goals) {
    const int head = latestComp(id).cluster;
    if (head == 0) continue;
    const int number = numbers.emplace(head, int(numbers.size()) + 1).first->second;
    if (number <= kMostClusters) parts[id].cluster = number;
  }
}

void PlacerModel::InitNetNode() {
  nets.resize(boardHeader().netCount + 1);
  for (int id = 1; id < int(nets.size()); ++id) {
    if (pullsComponents(id)) nets[id].weight = NetGetPtr(id)->weight / 10;
    nets[id].metric = reconnMetric(id);
  }
  for (const PlComp& part : std::span(parts).subspan(1)) {
    std::map<int, int> netAtPin;
    for (const Wiring::End& end : wiring.endsAt(part.id)) netAtPin[end.pin] = end.net;
    for (const auto& [pin, net] : netAtPin) {
      const Point place = toUnits(padPlace(latestComp(part.id), pin));
      nets[net].pins.push_back({part.id, wayBetween(part.at, place)});
    }
  }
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
  return (right - left + top - bottom) / 2;
}

bool PlacerModel::plCompFits(const PlComp& part) const {
  if (!holds(board, part.box)) return false;
  const Extents box{part.box.xMin * unit, part.box.yMin * unit, part.box.xMax * unit,
                    part.box.yMax * unit};
  return std::ranges::none_of(areas, [&](const AreaObs& area) {
    const PlOutline& outline = area.outline;
    if (outline.isKeepIn())
      return !holds(area.core, box) && area.rules(part) && !outline.holds(box);
    return overlap(outline.box, box) && area.rules(part) && outline.meets(box);
  });
}

void PlacerModel::moveToGroup(PlComp& part) const {
  const auto areaOfKind = [&](int kind) {
    return std::ranges::find_if(areas, [&](const AreaObs& area) {
      return area.outline.kind == kind && part.group > 0 && area.outline.value == part.group;
    });
  };
  const DbComp& component = latestComp(part.id);
  Point origin = centreOf(board);
  if (const auto in = areaOfKind(kObsGroupKeepIn); in != areas.end()) {
    origin = centreOf(in->box);
  } else if (const auto out = areaOfKind(kObsGroupKeepOut); out != areas.end()) {
    origin = {int(out->box.xMin - widthOf(out->box) / 2),
              int(out->box.yMin - heightOf(out->box) / 2)};
  } else if (component.cluster != 0) {
    return;
  }
  part.plMoveComp(moved(part.at, wayBetween(toUnits(Point{component.x, component.y}), origin)));
}

void PlacerModel::PutCompInform(const PlComp& part) const {
  DbComp component = latestComp(part.id);
  const Point way = wayBetween(referencePoint(component), toBase(part.at));
  putOrigin(component, moved({component.x, component.y}, way));
  component.cluster = 0;
  component.flags &= ~kCompNotPlaced;
  putInEdit(kKindComponent, part.id, &component, 0);
}

std::vector<PlCluster> ClustTableInit(const PlacerModel& model) {
  std::vector<PlCluster> clusters(kMostClusters + 1);
  for (const PlComp& part : model.parts) {
    if (part.cluster == 0) continue;
    clusters[part.cluster].members.push_back(part.id);
    clusters[part.cluster].area += double(part.area);
  }
  return clusters;
}
