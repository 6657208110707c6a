/*
 * Makes the fills of pours and copper areas, keeps them and hands them out. GeoRefillOne turns a
 * placed zone into a Recipe and returns the kept fill with an equal one, or else runs the filling
 * and stores its result. Drawing sends the strokes of that answer to the callbacks in `output`,
 * while the subnet build reads the contacts. Dropping single fills sets `hasGaps`, which
 * dropOutdatedFills reports and clears, so that a later pass makes them again.
 */
#include "editor/pour/kept_fills.h"

#include <cstring>
#include <optional>
#include <set>
#include <span>
#include <utility>

#include "editor/base/activity.h"
#include "editor/base/host.h"
#include "editor/base/meanwhile.h"
#include "editor/pour/complaints.h"
#include "editor/pour/fill/surroundings.h"
#include "editor/pour/planes/subnets.h"
#include "editor/pour/pour.h"
#include "messages/pour.h"
#include "zibdb.h"
#include "zibdb/last_edit.h"
#include "zibdb/marker_types.h"
#include "zibdb/scratch.h"

namespace pour {
namespace {

using namespace texts::kept_fills;

// Only these flags enter a Recipe: a change to another flag leaves the kept fill valid.
constexpr int kFormingFlags = kObsCircle | kObsIsolatesOwn | kObsFromSeedsOnly | kObsEndsAtOutline;
constexpr int kArcFlags = kCornerArc | kCornerClockwise | kCornerCounterClockwise;

struct Store {
  std::vector<FillPtr> fills;
  bool isRefilled = false;  ///< every zone has had its turn
  bool isFilling = false;
  bool hasGaps = false;  ///< single fills were freed, or a zone in an edit could not be filled
  bool areNew = false;   ///< they look otherwise than those that the views have painted
} store;

struct Output {
  FillSegment line = nullptr;
  FillArc arc = nullptr;
  bool plots = false;
  double addedWidth = 0;
} output;

template <class Question>
bool freeIf(Question&& goes) {
  const bool any = std::erase_if(store.fills, [&](const FillPtr& fill) { return goes(*fill); }) > 0;
  store.hasGaps |= any;
  return any;
}

/// Null when there is none, or none that still holds.
FillPtr GeoFillFind(const Recipe& recipe) {
  // The uid alone is enough to search by, as GeoRefillOne frees the earlier fill of a uid before
  // it stores a new one.
  const auto kept = std::ranges::find(store.fills, recipe.uid,
                                      [](const FillPtr& fill) { return fill->recipe.uid; });
  if (kept == store.fills.end() || (*kept)->recipe != recipe) return nullptr;
  // A fill made during an edit counts only while an edit is open.
  return (*kept)->sawOpenEdit && !isEditOpen() ? nullptr : *kept;
}

/// A zone that can never be filled stops being one. An area's copper stays, as a track.
void convert(int id) {
  const ScratchObs stored;
  ObsGet(id, stored.get());
  stored->kind = stored->kind == kObsCopperPour ? kObsPlacementOutline : kObsTrack;
  ObsPut(id, stored.get());
}

void refuse(const DbObs& zone, const Filling& filling) {
  if (filling.outcome == Filling::kBadOutline) {
    // What is still being edited may come right, or be dropped: the stored zone is not at fault.
    const int id = zone.uid != 0 ? ObsFindUID(zone.uid) : 0;
    if (isEditOpen() && (id == 0 || AltGetObj(kKindObstacle, id))) {
      store.hasGaps = true;
      return;
    }
    if (id != 0) convert(id);
  }
  GeoMessage(filling.complaint, &zone);
}

/// In place of the pour's earlier markers. Looking at a board does not make it a changed one.
void markUnreachedPads(int uid, const std::vector<DbError>& markers) {
  // Creating and deleting markers may touch this field, so it is saved here and put back at the
  // end.
  const int16_t modified = boardHeader().modified;
  for (int id = boardHeader().errorCount; id >= 1; --id) {
    DbError old;
    DbErrorGet(id, &old);
    const auto isOld = [&](const DbError& now) { return !std::memcmp(&now, &old, sizeof old); };
    if (old.type == kErrPadNotPoured && old.object2 == uid && std::ranges::none_of(markers, isOld))
      DbErrorDelete(id);
  }
  for (const DbError& marker : markers) {
    if (const int id = DbErrorCreate(); id > 0) DbErrorPut(id, &marker);
  }
  changeHeader([&](dbView& header) { header.modified = modified; });
}

// While `isFilling` is set, a nested GeoRefillOne that finds no kept fill gets an empty answer
// instead of starting a second filling.
Filling fillWatched(const DbObs& zone) {
  const Meanwhile<bool> filling(store.isFilling, true);
  const bool isPour = zone.kind == kObsCopperPour;
  std::optional<BusyCursor> hourglass;
  std::optional<host::Activity> activity;
  if (host::isWatched()) {
    hourglass.emplace();
    activity.emplace(LangStr(isPour ? kFillingPours : kFillingAreas));
  }
  return isPour ? GeoPourFill(zone) : GeoAreaFill(zone);
}

void drawFillElement(const Stroke& stroke, const Units& units, bool asSkeleton) {
  const auto onBoard = [&](Point p) { return units.boardPlace({double(p.x), double(p.y)}); };
  const int width = asSkeleton ? 1 : units.boardLength(stroke.width + output.addedWidth);
  const Point from = onBoard(stroke.from), to = onBoard(stroke.to);
  // The ends are compared after conversion to board units: an arc so short that both fall on one
  // point goes out as a line.
  if (stroke.radius == 0 || from == to) {
    if (output.line) output.line(from.x, from.y, to.x, to.y, width);
  } else if (output.arc) {
    const Point centre = onBoard(stroke.centre);
    output.arc(from.x, from.y, centre.x, centre.y, to.x, to.y, units.boardLength(stroke.radius),
               width);
  }
}

// Returns 1 when there is no fill, and 0 once the strokes are out. `interrupted` may be null.
int draw(const DbObs& zone, int* interrupted) {
  const FillAnswer answer = GeoRefillOne(zone);
  if (interrupted) *interrupted = answer.interrupted;
  if (!answer.fill) return 1;
  const bool asSkeleton = prefs.skeletonPour && !output.plots;
  for (const Stroke& stroke : answer.fill->strokes)
    drawFillElement(stroke, answer.fill->units, asSkeleton);
  return 0;
}

/// False when a fill is missing.
bool fillAll() {
  // Set before the walk, so it holds even after an interruption: GeoRefillIfNeeded does not start
  // over until something clears it.
  store.isRefilled = true;
  bool complete = true, interrupted = false;
  GeoPoursWalk([&](int, const DbObs& zone) {
    // The walk cannot be stopped from here, so the remaining zones are passed over.
    if (interrupted) return;
    const FillAnswer answer = GeoRefillOne(zone);
    complete &= answer.fill != nullptr;
    interrupted = answer.interrupted;
  });
  // One rebuild after the walk serves all new fills.
  if (!interrupted && GeoSubnetsDirty()) GeoSubnetsConsolidate();
  return complete;
}

}  // namespace

Recipe::Recipe(const DbObs& zone)
    : uid(zone.uid),
      layer(zone.layer),
      net(netOf(zone)),
      form{zone.kind,      zone.width,     zone.clearance, zone.fill,
           zone.fillPitch, zone.fillAngle, zone.pourOrder, zone.flags & kFormingFlags} {
  // Each corner adds three numbers to the eight above, so a zone with 4 corners has a form of 20.
  // Moving one corner is enough to make the recipes differ.
  for (const DbCrn& corner : std::span(zone.corner, zone.cornerCount))
    form.insert(form.end(), {corner.x, corner.y, corner.flags & kArcFlags});
}

bool isEditOpen() { return AltGetDepth() > 0 && AltGetMax() > 0; }

FillAnswer GeoRefillOne(const DbObs& zone, bool marksPads) {
  Recipe recipe(zone);
  if (FillPtr kept = GeoFillFind(recipe)) return {kept};
  if (store.isFilling) return {};

  Filling filling = fillWatched(zone);
  // Leaves before the earlier fill is freed and before anything is stored, so the next request
  // tries again.
  if (filling.outcome == Filling::kInterrupted) return {nullptr, true};
  GeoFillFree(zone.uid);
  if (filling.outcome != Filling::kFilled) {
    refuse(zone, filling);
    return {};
  }
  auto fill = std::make_shared<const KeptFill>(
      KeptFill{std::move(recipe), Units(), isEditOpen(), numberOfLastEdit(),
               std::move(filling.strokes), filling.contacts});
  // Without a uid the fill could not be found again. The caller gets it, but it is not kept.
  if (zone.uid == 0) return {fill};
  store.fills.push_back(fill);
  // Contacts can join copper that the last subnet build saw as separate.
  if (!fill->contacts.empty()) GeoSubnetsSetDirty(true);
  if (marksPads && zone.kind == kObsCopperPour && !isEditOpen())
    markUnreachedPads(zone.uid, filling.unreachedPads);
  return {fill};
}

bool dropOutdatedFills(bool boardHasChanged) {
  freeIf([](const KeptFill& fill) { return fill.sawOpenEdit; });
  if (boardHasChanged && !store.fills.empty()) {
    std::set<const KeptFill*> holding;
    // Zones without a valid fill put a null into the set, which matches no kept fill.
    GeoPoursWalk([&](int, const DbObs& zone) { holding.insert(GeoFillFind(Recipe(zone)).get()); });
    freeIf([&](const KeptFill& fill) { return !holding.contains(&fill); });
  }
  // Has to read `hasGaps` before the return statement clears it.
  if (boardHasChanged || store.hasGaps) store.isRefilled = false;
  // Exchanged on its own line: behind the || it would stay set whenever there were gaps.
  const bool areNew = std::exchange(store.areNew, false);
  return std::exchange(store.hasGaps, false) || areNew;
}

const std::vector<FillPtr>& keptFills() { return store.fills; }

}  // namespace pour

using namespace pour;

void GeoSetFillLineCb(FillSegment line) { output.line = line; }
void GeoSetFillArcCb(FillArc arc) { output.arc = arc; }
void GeoPlotModeOn() { output.plots = true; }
void GeoPlotModeOff() { output.plots = false; }
// Kept in pour units, because drawFillElement adds it to the stroke's width before converting the
// sum.
int GeoSetFillWidthAdd(int width) { return truncated(output.addedWidth = Units().length(width)); }

int drawfillzone(DbObs* zone, int* interrupted) {
  return zone->kind == kObsCopperPour ? draw(*zone, interrupted) : 0;
}

int drawfillarea(DbObs* area, int* interrupted) {
  return area->kind == kObsCopperArea ? draw(*area, interrupted) : 0;
}

int GeoRefillAll() {
  // These shared pointers keep the old fills alive past GeoFillsFreeAll, for the comparison below.
  const std::vector<FillPtr> before = store.fills;
  GeoFillsFreeAll();
  const bool isComplete = fillAll();
  const auto looksAlike = [](const FillPtr& a, const FillPtr& b) {
    return a->recipe == b->recipe && a->strokes == b->strokes;
  };
  store.areNew |= !std::ranges::equal(before, store.fills, looksAlike);
  return !isComplete;
}

void GeoRefillIfNeeded() {
  if (!prefs.disableCopperPour && prefs.connectThruPours && !store.isRefilled) fillAll();
}

void GeoFillsFreeAll() {
  store.fills.clear();
  store.isRefilled = store.hasGaps = false;
  // The subnets must lose the joins that came from the fills just dropped.
  GeoMinconBuild();
}

int GeoFillFree(int uid) {
  return freeIf([uid](const KeptFill& fill) { return fill.recipe.uid == uid; });
}

// Frees what was made since the latest edit: if that is number 7, fills with `madeAfter` 7 go and
// those with 6 stay.
bool GeoFillsFreeNewest() {
  return freeIf(
      [edit = numberOfLastEdit()](const KeptFill& fill) { return fill.madeAfter >= edit; });
}

// Obstacles of component 5 have owner -5. A fill whose zone is no longer on the board is left
// alone here.
bool GeoFillsFreeComp(int component) {
  return freeIf([component](const KeptFill& fill) {
    const int id = ObsFindUID(fill.recipe.uid);
    return id != 0 && ObsGetPtr(id)->owner == -component;
  });
}

bool GeoObsChanged(const DbObs* edited) {
  const int id = ObsFindUID(edited->uid);
  const DbObs* stored = id != 0 ? ObsGetPtr(id) : nullptr;
  // The corner counts are compared first, since memcmp reads as many bytes as the edited record
  // has, which a stored one with fewer corners might not hold.
  return !stored || stored->cornerCount != edited->cornerCount ||
         std::memcmp(stored, edited, obstacleSize(edited->cornerCount)) != 0;
}

int GeoFillFreeIfChanged(const DbObs* edited) {
  return GeoObsChanged(edited) ? GeoFillFree(edited->uid) : 0;
}
