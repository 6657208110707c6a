// Cutting tracks where they meet other copper between their ends.
//
// All cuts of a track are found on the track as it is drawn, and both tracks of a crossing are
// cut at the same point. An oblique track is bent to that point, by a unit or to the middle of a
// pad by a few; what then touches the bent pieces is found by another round.
#include <algorithm>
#include <cmath>
#include <tuple>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/extents.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connectivity/net_copper.h"
#include "zibdb/geometry/shapes/quad_tree.h"

namespace {

constexpr double kToleranceInches = 0.0001;  ///< this close to an oblique line is on it
constexpr double kMarginInches = 0.001;      ///< no cut this close to an end
constexpr double kSmallestQuadInches = 0.25;

int inUnits(double inches) {
  return std::max(1, rounded(inches / activeDb->header.baseUnitInches));
}

struct Cut {
  int track;
  double along;  ///< how far from the track's start
  Point at;
};

class Cutter {
 public:
  explicit Cutter(NetCopper& copper) : copper_(copper) {}
  /// False when there is nothing to cut.
  bool cutOnce();

 private:
  void fillTree();
  void add(CopperKind kind, int owner, Point a, Point b);
  void findCuts(int index);
  void cutAt(int index, Point p);
  void cutCrossing(int index, int other);
  void makePieces();

  NetCopper& copper_;
  const int tolerance_ = inUnits(kToleranceInches);
  const int margin_ = inUnits(kMarginInches);
  QuadTree tree_;
  std::vector<Cut> cuts_;
};

void Cutter::add(CopperKind kind, int owner, Point a, Point b) {
  CopperItem* item = QuadNewItem(&tree_);
  if (!item) ComErrRam(5239001);
  item->kind = kind;
  item->owner = owner;
  std::tie(item->xMin, item->xMax) = std::minmax(a.x, b.x);
  std::tie(item->y1, item->y2) = std::minmax(a.y, b.y);
  if (!QuadAdd(&tree_, item)) ComErrRam(5239001);
}

void Cutter::fillTree() {
  Extents box;
  for (const CopperTrack& track : copper_.tracks) {
    box.add(track.a);
    box.add(track.b);
  }
  box.grow(tolerance_);
  QuadTreeInit(&tree_, inUnits(kSmallestQuadInches), box.xMin, box.yMin, clamped(box.xMax + 1LL),
               clamped(box.yMax + 1LL));
  for (size_t i = 0; i < copper_.tracks.size(); ++i) {
    const CopperTrack& track = copper_.tracks[i];
    add(track.arc ? kCopperArc : kCopperSegment, int(i), track.a, track.b);
  }
  for (size_t i = 0; i < copper_.vias.size(); ++i) {
    add(kCopperVia, int(i), copper_.vias[i].at, copper_.vias[i].at);
  }
  for (size_t i = 0; i < copper_.pads.size(); ++i) {
    add(kCopperPad, int(i), copper_.pads[i].at, copper_.pads[i].at);
  }
}

bool liesOn(const CopperTrack& track, Point p, int tolerance) {
  const double dx = double(track.b.x) - track.a.x, dy = double(track.b.y) - track.a.y;
  const double px = double(p.x) - track.a.x, py = double(p.y) - track.a.y;
  const bool isFlat = std::abs(dx) >= std::abs(dy);
  const double share = isFlat ? px / dx : py / dy;
  if (share <= 0 || share >= 1) return false;
  const double offset = isFlat ? py - dy * share : px - dx * share;
  // Bending an upright or level track would be seen, so it must hit exactly.
  return dx == 0 || dy == 0 ? offset == 0 : std::abs(offset) < tolerance;
}

bool areNear(Point a, Point b, int margin) {
  return std::abs(double(a.x) - b.x) < margin && std::abs(double(a.y) - b.y) < margin;
}

bool isNearEnd(const CopperTrack& track, Point p, int margin) {
  return areNear(p, track.a, margin) || areNear(p, track.b, margin);
}

void Cutter::cutAt(int index, Point p) {
  const CopperTrack& track = copper_.tracks[index];
  if (isNearEnd(track, p, margin_) || !liesOn(track, p, tolerance_)) return;
  cuts_.push_back({index, std::hypot(double(p.x) - track.a.x, double(p.y) - track.a.y), p});
}

void Cutter::cutCrossing(int index, int other) {
  const CopperTrack &a = copper_.tracks[index], &b = copper_.tracks[other];
  Point at;
  if (IntSegCross(&at.x, &at.y, a.a.x, a.a.y, a.b.x, a.b.y, b.a.x, b.a.y, b.b.x, b.b.y) != 1) {
    return;
  }
  if (isNearEnd(a, at, margin_) || isNearEnd(b, at, margin_)) return;  // one ends at the other
  cutAt(index, at);
  cutAt(other, at);
}

void Cutter::findCuts(int index) {
  const CopperTrack& track = copper_.tracks[index];
  const auto [xMin, xMax] = std::minmax(track.a.x, track.b.x);
  const auto [yMin, yMax] = std::minmax(track.a.y, track.b.y);
  const auto test = [&](CopperItem* item) {
    if (item->kind == kCopperVia) {
      const CopperVia& via = copper_.vias[item->owner];
      if (via.layers & layerBit(track.layer)) cutAt(index, via.at);
    } else if (item->kind == kCopperPad) {
      const CopperPad& pad = copper_.pads[item->owner];
      if (pad.layers & layerBit(track.layer)) cutAt(index, pad.at);
    } else if (const CopperTrack& other = copper_.tracks[item->owner];
               item->owner != index && other.layer == track.layer) {
      cutAt(index, other.a);
      cutAt(index, other.b);
      if (other.arc == 0 && item->owner > index) cutCrossing(index, item->owner);
    }
    return 0;
  };
  QuadSearch(&tree_, tree_.root, clamped(int64_t{xMin} - tolerance_),
             clamped(int64_t{yMin} - tolerance_), clamped(int64_t{xMax} + tolerance_),
             clamped(int64_t{yMax} + tolerance_), test);
}

void Cutter::makePieces() {
  std::sort(cuts_.begin(), cuts_.end(), [](const Cut& a, const Cut& b) {
    return std::tie(a.track, a.along, a.at.x, a.at.y) < std::tie(b.track, b.along, b.at.x, b.at.y);
  });
  const auto add = [&](CopperTrack piece, Point from, Point to) {
    if (from == to) return;
    piece.setEnds(from, to);
    copper_.tracks.push_back(piece);
  };
  for (size_t i = 0; i < cuts_.size();) {
    const CopperTrack whole = copper_.tracks[cuts_[i].track];
    const int index = cuts_[i].track;
    Point from = whole.a;
    for (; i < cuts_.size() && cuts_[i].track == index; from = cuts_[i++].at) {
      add(whole, from, cuts_[i].at);
    }
    add(whole, from, whole.b);
    copper_.tracks[index].layer = 0;  // cut up
  }
  std::erase_if(copper_.tracks, [](const CopperTrack& track) { return track.layer == 0; });
  mergeEqualCopper(copper_);
}

bool Cutter::cutOnce() {
  if (copper_.tracks.empty()) return false;
  cuts_.clear();
  fillTree();
  for (size_t i = 0; i < copper_.tracks.size(); ++i) {
    if (copper_.tracks[i].arc == 0) findCuts(int(i));
  }
  if (cuts_.empty()) return false;
  makePieces();
  return true;
}

}  // namespace

void cutAtJunctions(NetCopper& copper) {
  Cutter cutter(copper);
  do {
    while (cutter.cutOnce()) {
    }
  } while (mergeOverlappingVias(copper));
}
