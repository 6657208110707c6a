// Stitching: free vias in rows, wherever one is clear of pads, of other nets and of the others.
#include <string>

#include "editor/base/box_grid.h"
#include "editor/base/host.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/board_outlines.h"
#include "editor/edits/free_vias/free_vias.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"

namespace {

constexpr int kUsualViaCount = 4096;

// Tries one point after another and puts a via into the edit where all tests pass. Each placed via
// joins placed_ at once, so that later points are tested against it. settings_ is a reference: the
// settings must outlive the stitcher.
class Stitcher {
 public:
  Stitcher(const Extents& box, int copperArea, const FreeViaMatrix& settings);

  void placeRows();
  void placeRing();
  // After an interruption this is 0, though the vias entered until then are not taken out of the
  // edit here.
  int count() const { return interrupted_ ? 0 : count_; }

 private:
  bool goesOn() {
    interrupted_ = interrupted_ || host::interrupted();
    // Running out of ids ends the rows too, but keeps the count.
    return !interrupted_ && nextId_ <= kMaxComponents;
  }
  void placeAlongX(int64_t first, int64_t y);
  void placeFreeVia(int64_t x, int64_t y);
  bool frViaPlacementAllowed(const DbComp& via);
  bool frViaInCopperArea(Point at) const;
  int nextName();

  const Extents box_;
  const FreeViaMatrix& settings_;
  const BoardOutlines outlines_;
  std::optional<ObstacleShape> area_;
  double rim_ = 0;  ///< from the area's outline to its copper's edge
  BoxGrid placed_;  ///< the centres of the edit's free vias
  MzGatherList neighbours_;
  int nextId_ = newRecordId(kKindComponent);
  int lastNumber_ = 0, count_ = 0;
  bool interrupted_ = false;
};

Stitcher::Stitcher(const Extents& box, int copperArea, const FreeViaMatrix& settings)
    : box_(box), settings_(settings), placed_(box, kUsualViaCount) {
  if (copperArea > 0) {
    const DbObs& area = *ObsGetPtr(copperArea);
    area_ = obstacleShape(copperArea, std::max(-area.owner, 0));
    rim_ = area.flags & kObsEndsAtOutline ? 0 : area.width / 2;
  }
  // Starts with the free vias that the edit already holds, so a second fill in the same edit keeps
  // clear of the first.
  for (const AltView& entry : editEntries(kKindComponent)) {
    const DbComp& via = latestComp(entry.id);
    if (!(entry.flags & kAltDeleted) && (via.freeVia & kFreeVia))
      placed_.add({via.x, via.y, via.x, via.y}, entry.id);
  }
}

void Stitcher::placeAlongX(int64_t first, int64_t y) {
  // Counted in 64 bits, so that the step past xMax cannot overflow near the end of int.
  for (int64_t x = first; x <= box_.xMax && goesOn(); x += settings_.xPitch) placeFreeVia(x, y);
}

/// Every other row is moved by half a pitch, unless only the periphery is wanted.
void Stitcher::placeRows() {
  // The first row is already a moved one. With x from 0 to 100 and a pitch of 50 it tries 25 and
  // 75, the next one 0, 50 and 100. No row lies on yMax itself.
  bool isMoved = true;
  for (int64_t y = box_.yMin; y < box_.yMax && goesOn(); y += settings_.yPitch, isMoved = !isMoved)
    placeAlongX(box_.xMin + (isMoved && !settings_.peripheryOnly ? settings_.xPitch / 2 : 0), y);
}

void Stitcher::placeRing() {
  const int64_t pitch = settings_.yPitch;
  const auto placeColumn = [&](int x) {
    int64_t y = box_.yMin + pitch;
    for (; y <= box_.yMax - pitch && goesOn(); y += pitch) placeFreeVia(x, y);
    return y;
  };
  placeAlongX(box_.xMin, box_.yMin);
  const int64_t next = placeColumn(box_.xMin);
  // A box no wider than one pitch gets a single column, closed by one more via if that falls short
  // of yMax: from 0 to 100 with a pitch of 30 the column has 30 and 60, and `next` is 90.
  if (int64_t{box_.xMin} + settings_.xPitch < box_.xMax) {
    placeAlongX(box_.xMin, box_.yMax);
    placeColumn(box_.xMax);
  } else if (next < box_.yMax && goesOn()) {
    placeFreeVia(box_.xMin, next);
  }
}

void Stitcher::placeFreeVia(int64_t x, int64_t y) {
  DbComp via;
  DbDefault(kKindComponent, &via, 0);
  via.freeVia = kFreeVia;
  if (settings_.locked) via.flags |= kCompLocked;
  via.footprint = int16_t(settings_.footprint);
  via.group = int16_t(settings_.group);
  via.x = int(x);
  via.y = int(y);
  if (outlines_.leaveOut({via.x, via.y}) || !frViaInCopperArea({via.x, via.y}) ||
      !frViaPlacementAllowed(via))
    return;
  // Only now, so that a refused place uses up neither name nor id.
  via.name = nextName();
  placed_.add({via.x, via.y, via.x, via.y}, nextId_);
  putInEdit(kKindComponent, nextId_++, &via, kAltCreated);
  ++count_;
}

bool Stitcher::frViaPlacementAllowed(const DbComp& via) {
  const PlacedPad pad(via, 1);
  const auto isInTheWay = [&](const UrObjEntry& other) {
    // Pads block even on the via's own net, other copper only when its net differs.
    return other.kind == kPadEntry || other.net != settings_.net;
  };
  int leastDistance = 0;
  for (const int layer : routingLayers) {
    const std::optional<Figure> figure = pad.figure(layer);
    if (!figure) continue;
    const Extents box = figure->extents();
    MzQTreeGatherNear({box.xMin, box.yMin}, {box.xMax, box.yMax}, kViaClass, layer, 0, neighbours_);
    if (std::ranges::any_of(neighbours_, isInTheWay)) return false;
    const int spacing = MzLevTable[layer].clearance[kViaClass][kViaClass];
    // From centre to centre, with the new via's `left` counted for both: spacing 8 and left 10 ask
    // for 28. The largest value of the layers holds.
    leastDistance = std::max(leastDistance, spacing + 2 * pad.shape(layer).left);
  }
  bool isCrowded = false;
  placed_.visit(boxAround(pad.at, pad.at, leastDistance), [&](int, const Extents& other) {
    // The box is a first sieve: at 28, a via 25 off in both directions can lie in it but is about
    // 35 away.
    isCrowded |= DistPointPoint(via.x, via.y, other.xMin, other.yMin) < leastDistance;
  });
  return !isCrowded;
}

bool Stitcher::frViaInCopperArea(Point at) const {
  if (!area_) return true;
  if (!area_->holds(at)) return false;
  double nearest = HUGE_VAL;
  for (const ObstacleShape::Edge& edge : area_->edges)
    nearest = std::min(nearest, signedGap(Figure::disc(at), edge.figure) + edge.figure.radius);
  // A point 20 inside an outline of width 10 is 25 from the copper's edge. With spacing 25 and
  // tolerance 5, points count from 20 on, and for the periphery up to 30.
  const double fromRim = nearest + rim_;
  if (fromRim < settings_.spacing - settings_.tolerance) return false;
  return !settings_.peripheryOnly || fromRim <= settings_.spacing + settings_.tolerance;
}

int Stitcher::nextName() {
  std::string name;
  // The number runs on from call to call, so the vias of one run differ in name even before the
  // table knows them.
  do name = "~FV" + std::to_string(++lastNumber_);
  while (CompFind(name.c_str()) != 0);
  return NameCreate(name.c_str());
}

}  // namespace

int MzFrViaMatrix(Point corner, Point opposite, int copperArea, const FreeViaMatrix& settings) {
  // With a pitch of 0 the loops would never advance.
  if (settings.xPitch < 1 || settings.yPitch < 1 || settings.footprint < 1) return 0;
  const IndexedBoard board;
  Stitcher stitcher(boxAround(corner, opposite), copperArea, settings);
  // The ring follows the rectangle. Along a copper area the rows are used, and frViaInCopperArea
  // lets through only the band at its rim.
  if (settings.peripheryOnly && copperArea <= 0)
    stitcher.placeRing();
  else
    stitcher.placeRows();
  return stitcher.count();
}
