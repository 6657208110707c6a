#include "editor/pour/kept_fills.h"

#include <cstring>

#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/pour/complaints.h"
#include "editor/pour/fill/surroundings.h"
#include "editor/pour/planes/subnets.h"
#include "editor/pour/pour.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace pour {
namespace {

struct Store {
  std::vector<FillPtr> fills;
  bool isRefilled = false;  ///< since all were freed
  bool isFilling = false;
} store;

struct Output {
  FillSegment line = nullptr;
  FillArc arc = nullptr;
  bool plots = false;
  double addedWidth = 0;
} output;

bool isZone(const DbObs& obstacle) {
  return obstacle.kind == kObsCopperPour || obstacle.kind == kObsCopperArea;
}

/// A zone that can never be filled stops being one. An area's copper stays, as a track.
void convert(const DbObs& zone) {
  const int id = zone.uid != 0 ? ObsFindUID(zone.uid) : 0;
  if (id == 0) return;
  const ScratchObs stored;
  ObsGet(id, stored.get());
  stored->kind = zone.kind == kObsCopperPour ? kObsPlacementOutline : kObsTrack;
  ObsPut(id, stored.get());
}

/// Looking at a board does not make it a changed one.
void mark(const std::vector<DbError>& markers) {
  if (markers.empty()) return;
  const int16_t modified = boardHeader().modified;
  for (const DbError& marker : markers) {
    if (const int id = DbErrorCreate(); id > 0) DbErrorPut(id, &marker);
  }
  changeHeader([&](dbView& header) { header.modified = modified; });
}

Filling fillWatched(const DbObs& zone) {
  const Meanwhile<bool> filling(store.isFilling, true);
  if (!host::isWatched()) return fillZone(zone);
  const BusyCursor hourglass;
  host::status(zone.kind == kObsCopperPour ? "filling copper pours" : "filling copper areas");
  Filling result = fillZone(zone);
  host::status("");
  return result;
}

void handOver(const KeptFill& fill, bool asSkeleton) {
  const Units& units = fill.units;
  const auto onBoard = [&](Point p) { return units.boardPlace({double(p.x), double(p.y)}); };
  for (const Stroke& stroke : fill.strokes) {
    const int width = asSkeleton ? 1 : units.boardLength(stroke.width + output.addedWidth);
    const Point from = onBoard(stroke.from), to = onBoard(stroke.to);
    if (stroke.radius == 0 || from == to) {
      if (output.line) output.line(from.x, from.y, to.x, to.y, width);
    } else if (output.arc) {
      const Point centre = onBoard(stroke.centre);
      output.arc(from.x, from.y, centre.x, centre.y, to.x, to.y, units.boardLength(stroke.radius),
                 width);
    }
  }
}

int draw(const DbObs& zone, int* interrupted) {
  const FillAnswer answer = fillOf(zone);
  if (interrupted) *interrupted = answer.interrupted;
  if (!answer.fill) return 1;
  handOver(*answer.fill, prefs.skeletonPour && !output.plots);
  return 0;
}

/// False when a fill is missing.
bool fillAll() {
  store.isRefilled = true;
  bool complete = true, interrupted = false;
  eachPlacedObstacle([&](const DbObs& obstacle) { return !interrupted && isZone(obstacle); },
                     [&](int, const DbObs& zone) {
                       const FillAnswer answer = fillOf(zone);
                       complete &= answer.fill != nullptr;
                       interrupted = answer.interrupted;
                     });
  if (!interrupted && GeoSubnetsDirty()) GeoSubnetsConsolidate();
  return complete;
}

}  // namespace

FillAnswer fillOf(const DbObs& zone, bool marksPads) {
  // A fill sees the pads of an open edit but not its tracks: it does not outlast that edit.
  const bool isEditOpen = AltGetDepth() > 0 && AltGetMax() > 0;
  if (!isEditOpen) std::erase_if(store.fills, [](const FillPtr& f) { return f->sawOpenEdit; });
  const auto kept = std::ranges::find(store.fills, zone.uid, &KeptFill::uid);
  if (kept != store.fills.end()) return {*kept};
  if (store.isFilling) return {};

  Filling filling = fillWatched(zone);
  if (filling.outcome == Filling::kInterrupted) return {nullptr, true};
  if (filling.outcome != Filling::kFilled) {
    const bool isTooMuch = filling.outcome == Filling::kOutOfMemory && zone.kind == kObsCopperArea;
    if (filling.outcome == Filling::kBadOutline || isTooMuch) convert(zone);
    complain(filling.complaint, &zone);
    return {};
  }
  auto fill = std::make_shared<const KeptFill>(
      KeptFill{zone.uid, Units(), isEditOpen, std::move(filling.strokes)});
  if (zone.uid == 0) return {fill};
  store.fills.push_back(fill);
  for (const auto& [one, other] : filling.joined) subnets.join(one, other);
  subnets.isDirty |= !filling.joined.empty();
  if (marksPads && !isEditOpen) mark(filling.unreachedPads);
  return {fill};
}

const std::vector<FillPtr>& keptFills() { return store.fills; }

}  // namespace pour

using namespace pour;

void GeoSetFillLineCb(FillSegment line) { output.line = line; }
void GeoSetFillArcCb(FillArc arc) { output.arc = arc; }
void GeoPlotModeOn() { output.plots = true; }
void GeoPlotModeOff() { output.plots = false; }
int GeoSetFillWidthAdd(int width) { return truncated(output.addedWidth = Units().length(width)); }

int drawfillzone(DbObs* zone, int* interrupted) {
  return zone->kind == kObsCopperPour ? draw(*zone, interrupted) : 0;
}

int drawfillarea(DbObs* area, int* interrupted) {
  return area->kind == kObsCopperArea ? draw(*area, interrupted) : 0;
}

int GeoRefillAll() {
  GeoFillsFreeAll();
  return !fillAll();
}

void GeoRefillIfNeeded() {
  if (!prefs.disableCopperPour && prefs.connectThruPours && !store.isRefilled) fillAll();
}

void GeoFillsFreeAll() {
  store.fills.clear();
  store.isRefilled = false;
  GeoMinconBuild();
}

int GeoFillFree(int uid) {
  return std::erase_if(store.fills, [uid](const FillPtr& fill) { return fill->uid == uid; }) > 0;
}

bool GeoFillsFreeComp(int component) {
  return std::erase_if(store.fills, [component](const FillPtr& fill) {
           const int id = ObsFindUID(fill->uid);
           return id != 0 && ObsGetPtr(id)->owner == -component;
         }) > 0;
}

bool GeoObsChanged(const DbObs* edited) {
  const int id = ObsFindUID(edited->uid);
  const DbObs* stored = id != 0 ? ObsGetPtr(id) : nullptr;
  return !stored || stored->cornerCount != edited->cornerCount ||
         std::memcmp(stored, edited, obstacleSize(edited->cornerCount)) != 0;
}

int GeoFillFreeIfChanged(const DbObs* edited) {
  return GeoObsChanged(edited) ? GeoFillFree(edited->uid) : 0;
}
