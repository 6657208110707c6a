// The obstacle table: what is stored is checked, closed, named and has its extents.
#include "zibdb/core/tables/obstacle_table.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "zibdb.h"
#include "zibdb/core/database/new_name.h"
#include "zibdb/core/database/references.h"
#include "zibdb/drawn_copper.h"

namespace {

// The default argument is evaluated where the function is called, so place holds the line of the
// calling function and not of this one.
OwnedTable<DbObs>& obstacles(int place = __builtin_LINE()) {
  return requireDb(5245201, place).obstacles->records;
}

// Compares positions only, not flags or widths, and needs at least one corner.
bool endsMeet(const DbObs& obs) {
  const DbCrn &first = obs.corner[0], &last = obs.corner[obs.cornerCount - 1];
  return first.x == last.x && first.y == last.y;
}

// ObsPut runs this on the record as it came, before anything in it is changed.
void check(const OwnedTable<DbObs>& records, int id, const DbObs& obs) {
  const dbView& header = activeDb->header;
  const int n = obs.cornerCount;
  if (!records.has(id)) ComErrInt(5245053, id);
  // One corner more than kMaxCorners passes only as the repeated first corner of a closed shape.
  // closeShape relies on this: it adds a corner only to a shape whose ends differ, so it writes at
  // index kMaxCorners at the most.
  const bool fits =
      n <= kMaxCorners || (n == kMaxCorners + 1 && endsMeet(obs) && ObsIsClosed(&obs));
  if (n < 1 || !fits) ComErrInt(5245063, n);
  if (obs.layer > header.layerCount) ComErrInt(5245064, obs.layer);
  if (obs.width < 0) ComErrInt(5245065, obs.width);
  if (obs.net > header.netCount) ComErrInt(5245066, obs.net);
  // The sign of owner tells whose obstacle it is: 3 is footprint 3, -3 is component 3 and 0 is the
  // board.
  if (obs.owner > header.footprintCount) ComErrInt(5245071, obs.owner);
  if (-obs.owner > header.componentCount) ComErrInt(5245075, -obs.owner);
}

/// A grid's lines: the values up to the first kNoCoordinate, x and y each for themselves.
void sortLines(DbObs* obs, int32_t DbCrn::*axis) {
  // check lets through one corner above kMaxCorners, hence the extra place.
  int32_t value[kMaxCorners + 1];
  int count = 0;
  while (count < obs->cornerCount && obs->corner[count].*axis != kNoCoordinate) {
    value[count] = obs->corner[count].*axis;
    ++count;
  }
  std::sort(value, value + count);
  // Sorting one axis leaves the other alone, so x and y of a corner need not belong together
  // afterwards: (5,1), (2,7) becomes (2,1), (5,7).
  for (int i = 0; i < count; ++i) obs->corner[i].*axis = value[i];
}

// Closes a shape by repeating its first corner at the end. One or two corners enclose nothing and
// stay as they are.
void closeShape(DbObs* obs) {
  if (obs->cornerCount <= 2 || endsMeet(*obs) || !ObsIsClosed(obs)) return;
  obs->corner[obs->cornerCount] = obs->corner[0];
  ++obs->cornerCount;
}

// Works both ways: a record that has the form of a circle gets the flag, and one that has the flag
// must have the form. That form is three corners, with the centre in the middle and the same point
// before and after it.
void checkCircle(DbObs* obs) {
  DbCrn* corner = obs->corner;
  if (!(obs->flags & kObsCircle)) {
    const bool isCircle =
        obs->cornerCount == 3 && (corner[1].flags & kCornerArcCentre) && endsMeet(*obs);
    if (isCircle) obs->flags |= kObsCircle;
    return;
  }
  if (obs->cornerCount != 3) ComErrInt(5245030, obs->cornerCount);
  if (corner[0].x != corner[2].x) ComErrInt(5245031, corner[0].x);
  if (corner[0].y != corner[2].y) ComErrInt(5245032, corner[0].y);
  if (corner[1].flags & kCornerArcCentre) return;
  corner[1].flags |= kCornerCounterClockwise;
  ComErrExpect(5245033);
}

// The conversion comes before the subtraction, so coordinates far apart cannot overflow an
// integer.
double distance(const DbCrn& a, const DbCrn& b) {
  return std::hypot(double(a.x) - b.x, double(a.y) - b.y);
}

// Turns an arc into two straight pieces by moving its centre to the middle between its neighbours,
// so the number of corners stays the same. Neighbours at x 10 and 21 give 15; the sum is taken in
// 64 bits because two large coordinates may exceed 32.
void straighten(DbObs* obs, int centre) {
  DbCrn& corner = obs->corner[centre];
  const DbCrn &before = obs->corner[centre - 1], &after = obs->corner[centre + 1];
  corner.x = int((int64_t{before.x} + after.x) / 2);
  corner.y = int((int64_t{before.y} + after.y) / 2);
  corner.flags &= ~kCornerArcCentre;
  const std::string line = std::string("Obs ") + NameStr(obs->name) + ": Cannot convert arc at [" +
                           BaseToStr(corner.x) + "," + BaseToStr(corner.y) + "].";
  LogStr(line.c_str());
  ComErrExpect(5245035);
}

/// Arcs need their ends at about the same distance from the centre; others become straight.
void checkArcs(DbObs* obs) {
  // The flag is worked out afresh on each pass, so it does not outlive the last arc. For a circle
  // it stays clear.
  obs->flags &= ~kObsArcs;
  if (obs->flags & kObsCircle) return;
  constexpr double kInches = 0.003;
  // The limit in base units: with baseUnitInches at 0.001 it is 3 units.
  const double tolerance = kInches / activeDb->header.baseUnitInches;
  // The first and last corners are left out, so each corner looked at has a neighbour on both
  // sides.
  for (int i = 1; i < obs->cornerCount - 1; ++i) {
    const DbCrn* corner = &obs->corner[i];
    if (!(corner->flags & kCornerArcCentre)) continue;
    if (std::abs(distance(corner[1], *corner) - distance(corner[-1], *corner)) > tolerance) {
      straighten(obs, i);
    } else {
      obs->flags |= kObsArcs;
    }
  }
}

/// The outlines of pours are told apart by their uid.
void makePourUnique(OwnedTable<DbObs>& records, int id, DbObs* obs) {
  const int holder = records.find(Key::kUid, obs->uid);
  // The uid stays if no record has it, or if this one does and the second search, which is given
  // id, finds no further holder.
  if (holder == 0 || (holder == id && records.find(Key::kUid, obs->uid, id) == 0)) return;
  do {
    obs->uid = DbCreateUID();
  } while (records.find(Key::kUid, obs->uid) != 0);
}

// The steps build on each other: the shape is closed before it is tested for a circle, and the
// extents are taken last, from the final corners and width.
void complete(OwnedTable<DbObs>& records, int id, DbObs* obs) {
  if (obs->kind == kObsGrid) {
    sortLines(obs, &DbCrn::x);
    sortLines(obs, &DbCrn::y);
  } else {
    closeShape(obs);
  }
  if (obs->kind == kObsCopperArea && obs->fill == 0) obs->fill = 4;
  if (isLooseCopper(*obs) && obs->cornerCount > 1) {  // the shape's own layer and width count
    for (DbCrn& corner : std::span(obs->corner, obs->cornerCount))
      corner.layer = obs->layer, corner.width = obs->width;
  }
  // In these two kinds width stands for a group, so raising it to the resolution would name a
  // different one.
  const bool widthIsGroup = obs->kind == kObsGroupKeepIn || obs->kind == kObsGroupKeepOut;
  if (!widthIsGroup) obs->width = std::max(obs->width, int{activeDb->header.resolution});
  checkCircle(obs);
  checkArcs(obs);
  if (obs->kind == kObsCopperPour) makePourUnique(records, id, obs);
  // A name made from the uid needs the final uid, so this follows makePourUnique. nameForNew is
  // asked only while nothing is stored under the id; a later put keeps the name it brings.
  if (obs->name == -1) {
    obs->name = NameCreate(std::to_string(obs->uid).c_str());
  } else if (!records.at(id)) {
    obs->name = nameForNew(records, id, obs->name);
  }
  // An arc centre needs a corner on either side, which the first and the last do not have.
  obs->corner[0].flags &= ~kCornerArcCentre;
  obs->corner[obs->cornerCount - 1].flags &= ~kCornerArcCentre;
  ObsCalcMinMax(obs);
  // Only obstacles of the board itself widen its extents, and a box whose minimum lies above its
  // maximum is passed over.
  const bool widensBoard = obs->owner == 0 && !(obs->flags & kObsNotInExtents);
  if (!widensBoard || obs->xMin > obs->xMax || obs->yMin > obs->yMax) return;
  DbExtendMinMax(obs->xMin, obs->yMin);
  DbExtendMinMax(obs->xMax, obs->yMax);
}

int firstOfFootprint(const OwnedTable<DbObs>& records, int component) {
  const DbComp* record = static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  return record->footprint == 0 ? 0 : records.first(record->footprint);
}

}  // namespace

void ObsInit() { obstacles().clear(); }

void ObsClose() { obstacles().clear(); }

int ObsCreate() {
  auto& records = obstacles();
  if (records.count() >= kMaxObstacles) ComErrInt(5245987, 828);
  return records.append();
}

void ObsDelete(int id) {
  auto& records = obstacles();
  if (!records.has(id)) ComErrInt(5245050, id);
  // Removal can change ids, so references to obstacles are renumbered by the map it returns.
  renumberReferences(kKindObstacle, records.remove({id}));
}

// The result is null for an obstacle that was created but not yet put.
DbObs* ObsGetPtr(int id) {
  auto& records = obstacles();
  if (!records.has(id)) ComErrInt(5245151, id);
  return records.at(id);
}

DbObs* ObsSubnetPtr(int id) { return ObsGetPtr(id); }

void ObsGet(int id, DbObs* out) {
  auto& records = obstacles();
  if (!records.has(id)) ComErrInt(5245051, id);
  if (const DbObs* stored = records.at(id)) {
    ObsCpy(out, stored);
  } else {
    *out = {};
  }
}

// The caller's record is changed too: it comes back with its net, uid, name, corners and extents
// as they were stored.
void ObsPut(int id, DbObs* obs) {
  auto& records = obstacles();
  check(records, id, *obs);
  if (obs->net == 0) obs->net = kNoNet;
  if (obs->uid == 0) obs->uid = DbCreateUID();
  // With extentsTrusted set the record is stored as it came, apart from net and uid; it is not
  // closed, named or measured.
  if (!activeDb->extentsTrusted) complete(records, id, obs);
  records.store(id, *obs);
}

int ObsBoardFirst() { return obstacles().first(0); }

int ObsSymFirst(int footprint) {
  auto& records = obstacles();
  if (footprint < 0 || footprint > activeDb->header.footprintCount) ComErrInt(5245043, footprint);
  return records.first(footprint);
}

// Starts a walk over two chains: the obstacles a component owns itself, then those of its
// footprint. With none of its own the walk begins at the footprint.
int ObsCompFirst(int component) {
  auto& records = obstacles();
  if (component < 1 || component > activeDb->header.componentCount) ComErrInt(5245045, component);
  const int own = records.first(-component);
  return own != 0 ? own : firstOfFootprint(records, component);
}

int ObsNext(int id) {
  auto& records = obstacles();
  if (!records.has(id)) ComErrInt(5245046, id);
  const int next = records.next(id);
  const DbObs* obs = records.at(id);
  // At the end of a component's own chain the walk goes on with its footprint. If obstacle 12 is
  // the last one of component 5, the next is the first of that component's footprint; those have a
  // positive owner, so their chain ends with 0.
  return next != 0 || !obs || obs->owner >= 0 ? next : firstOfFootprint(records, -obs->owner);
}

int ObsFind(const char* name) { return obstacles().find(Key::kName, NameFind(name)); }

int ObsFindUID(int uid) { return obstacles().find(Key::kUid, uid); }

int ObsSort(int id) {
  const std::optional<IdMap> map = obstacles().sortByName();
  // Without a map no id has changed. Otherwise the caller gets the id under which the same
  // obstacle is now found.
  if (!map) return id;
  renumberReferences(kKindObstacle, *map);
  return map->live(id);
}
