// Tracks that end on a pad or a via, though not at its centre, are led there by a stub: copper is
// joined where centres and ends meet.
#include <algorithm>
#include <cmath>
#include <tuple>

#include "zibdb/core/database/open_database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry/connectivity/net_copper.h"

namespace {

struct TrackEnd {
  Point at;
  int layer;
  int track;
  bool isLoose = true;  ///< nothing else begins here

  auto place() const { return std::tuple(at.x, at.y, layer); }
};

/// A pad or via.
struct Target {
  Point at;
  LayerMask layers;
  int padstack;
  int turn;
  bool isReached = false;  ///< copper leads to its centre
};

/// Whether a pad of this shape around (0, 0), turned by `turn`, has copper at `p`.
bool covers(const DbThruLev& shape, int turn, Point p) {
  const double radians = (turn + shape.angle) * std::numbers::pi / (kFullTurn / 2);
  const double c = std::cos(radians), s = std::sin(radians);
  // From the middle of the unturned pad, whose sides may lie at different distances.
  const double x = std::abs(p.x * c + p.y * s - (shape.right - shape.left) / 2.0);
  const double y = std::abs(p.y * c - p.x * s - (shape.top - shape.bottom) / 2.0);
  const double halfWidth = (shape.left + shape.right) / 2.0;
  const double halfHeight = (shape.bottom + shape.top) / 2.0;
  switch (shape.shape) {
    case kShapeNone:
      return false;
    case kShapeSquare:
    case kShapeRectangle:
      return x <= halfWidth && y <= halfHeight;
    default: {  // all that lies within `radius` of a line, which is a point when it is round
      const double radius = std::min(halfWidth, halfHeight);
      return std::hypot(std::max(0.0, x - (halfWidth - radius)),
                        std::max(0.0, y - (halfHeight - radius))) <= radius;
    }
  }
}

class StubMaker {
 public:
  explicit StubMaker(NetCopper& copper);
  void noteEndsAtCentre(Target& target);
  void leadTo(const Target& target);

 private:
  int reachOf(int padstack);
  void addStub(TrackEnd& end, Point centre);

  NetCopper& copper_;
  std::vector<TrackEnd> ends_;  ///< by place
  std::vector<int> reach_;      ///< by padstack, 0: not looked up yet
};

StubMaker::StubMaker(NetCopper& copper)
    : copper_(copper), reach_(activeDb->header.padstackCount + 1) {
  for (int i = 0; i < int(copper.tracks.size()); ++i) {
    const CopperTrack& track = copper.tracks[i];
    ends_.push_back({track.a, track.layer, i});
    ends_.push_back({track.b, track.layer, i});
  }
  std::sort(ends_.begin(), ends_.end(),
            [](const TrackEnd& a, const TrackEnd& b) { return a.place() < b.place(); });
  for (size_t i = 1; i < ends_.size(); ++i) {
    if (ends_[i].place() == ends_[i - 1].place()) ends_[i].isLoose = ends_[i - 1].isLoose = false;
  }
}

/// How far a padstack's copper reaches at most.
int StubMaker::reachOf(int padstack) {
  int& reach = reach_[padstack];
  if (reach != 0) return reach;
  for (int layer = 1; layer <= activeDb->header.layerCount; ++layer) {
    DbThruLev shape;
    ThruGetLev(padstack, layer, &shape);
    if (shape.shape == kShapeNone) continue;
    reach = std::max(reach, shape.left + shape.right + shape.bottom + shape.top);
  }
  return reach;
}

void StubMaker::addStub(TrackEnd& end, Point centre) {
  CopperTrack stub;
  stub.width = copper_.tracks[end.track].width;
  stub.layer = end.layer;
  stub.setEnds(end.at, centre);
  copper_.tracks.push_back(stub);
  end.isLoose = false;
}

void StubMaker::noteEndsAtCentre(Target& target) {
  const auto isBefore = [](const TrackEnd& end, Point p) {
    return std::tie(end.at.x, end.at.y) < std::tie(p.x, p.y);
  };
  auto end = std::lower_bound(ends_.begin(), ends_.end(), target.at, isBefore);
  for (; end != ends_.end() && end->at == target.at; ++end) {
    if (!(target.layers & layerBit(end->layer))) continue;
    target.isReached = true;
    end->isLoose = false;
  }
}

/// Stubs from all loose ends on the target. Where copper only bends, one joins it, unless some
/// leads to the centre already.
void StubMaker::leadTo(const Target& target) {
  const auto [x, y] = target.at;
  const int reach = reachOf(target.padstack);
  const auto first = std::partition_point(ends_.begin(), ends_.end(), [&](const TrackEnd& end) {
    return int64_t{end.at.x} < int64_t{x} - reach;
  });
  TrackEnd* bend = nullptr;
  bool isReached = target.isReached;
  for (auto end = first; end != ends_.end() && end->at.x - int64_t{x} <= reach; ++end) {
    if (std::abs(end->at.y - int64_t{y}) > reach || !(target.layers & layerBit(end->layer)) ||
        (isReached && !end->isLoose)) {
      continue;
    }
    DbThruLev shape;
    ThruGetLev(target.padstack, end->layer, &shape);
    if (!covers(shape, target.turn, {end->at.x - x, end->at.y - y})) continue;
    if (end->isLoose) {
      addStub(*end, target.at);
      isReached = true;
    } else if (!bend) {
      bend = &*end;
    }
  }
  if (bend && !isReached) addStub(*bend, target.at);
}

}  // namespace

bool addStubs(NetCopper& copper) {
  const size_t tracks = copper.tracks.size();
  if (tracks == 0) return false;
  std::vector<Target> targets;
  for (const CopperPad& pad : copper.pads) {
    targets.push_back({pad.at, pad.layers, pad.padstack, pad.turn});
  }
  for (const CopperVia& via : copper.vias) {
    targets.push_back({via.at, via.layers, via.padstack, 0});
  }
  StubMaker maker(copper);
  for (Target& target : targets) maker.noteEndsAtCentre(target);
  for (const Target& target : targets) maker.leadTo(target);
  if (copper.tracks.size() == tracks) return false;
  mergeEqualCopper(copper);
  return true;
}
