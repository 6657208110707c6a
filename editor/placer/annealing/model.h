// The board as the annealers see it: boxes for each component, and the pins of each net.
//
// A phase builds a model from the open edit, moves its parts, and writes back those that it has
// settled. Lengths are placement units: about a mil, more on large boards.
#pragma once

#include <vector>

#include "editor/placer/annealing/annealing.h"
#include "editor/placer/parts/reconnection.h"
#include "editor/placer/parts/wiring.h"
#include "editor/placer/phases.h"
#include "editor/placer/room/outline.h"

constexpr int kMostClusters = 32;

/// Where a component has its body: one of its placement outlines, a slice of a slanted one, or pads
/// that no outline covers. All else that is drawn takes no room.
struct PlRoom {
  Extents box;  ///< from the part's `at`, with a margin for tracks
  Point margin;
  uint32_t layers = ~0u;  ///< a bit for each

  Extents body() const { return grown(box, -margin.x, -margin.y); }
};

/// A component.
struct PlComp {
  int id = 0;
  Point at;     ///< its pad 1; without pads its middle
  Extents box;  ///< around its rooms
  std::vector<PlRoom> rooms;
  std::vector<PlRoom> pads;  ///< with the spacing to vias, whether an outline covers them or not
  bool isFreeVia = false;
  bool movable = false;
  int cluster = 0;  ///< 1 to kMostClusters, 0 none
  int group = 0;
  int role = 0;         ///< kCompMemory, kCompDecoupler or 0
  uint32_t layers = 0;  ///< of its rooms
  int height = 0;
  int64_t area = 0;
  std::vector<int> nets;

  void plMoveComp(Point place) {
    box = shifted(box, wayBetween(at, place));
    at = place;
  }
  bool sharesSideWith(const PlComp& other) const { return layers & other.layers; }
  /// What may not lie on the other: a via may be under a body, but not under a pad.
  const std::vector<PlRoom>& roomsBeside(const PlComp& other) const {
    return other.isFreeVia ? pads : rooms;
  }
};

struct PlNet {
  struct Pin {
    int part;
    Point offset;  ///< from the part's `at`
  };

  int weight = 0;
  Metric metric = Metric::kStandard;
  std::vector<Pin> pins;  ///< none when the net is not measured: it has no weight, or is too large
};

/// An outline or area of the board.
struct AreaObs {
  PlOutline outline;  ///< in base units
  Extents box;        ///< in placement units
  Extents core;       ///< of a keep-in: a box that it holds, so that its edges are seldom needed

  /// Whether its layer is one of the part's, and its height limit or group concerns the part.
  bool rules(const PlComp& part) const;
  uint32_t layers() const { return outline.layer ? 1u << outline.layer : ~0u; }
  /// A keep-in or keep-out for components or for a group.
  bool isRuleArea() const {
    return outline.kind != kObsBoardOutline && outline.kind != kObsCopperArea;
  }
  // By its box alone.
  bool isBrokenBy(const Extents& other) const {
    return outline.isKeepIn() ? !holds(box, other) : overlap(box, other);
  }
  bool isBrokenBy(const PlComp& part) const;
};

/// The placement grid along one axis. Its lines need not fall on whole units.
class GridAxis {
 public:
  GridAxis(int step, int unit) : step_(step), unit_(unit), pitch_(std::max(1., 1. * step / unit)) {}

  double pitch() const { return pitch_; }
  int snap(double place) const { return rounded(std::floor(place / pitch_ + 0.5) * pitch_); }
  int snapDown(int place) const { return rounded(std::floor(place / pitch_) * pitch_); }
  int snapUp(int place) const { return rounded(std::ceil(place / pitch_) * pitch_); }

  /// The lines from one place to another, both snapped; at least the first.
  struct Lines {
    int first, count;
  };
  Lines linesBetween(int low, int high) const;
  int randomOf(Lines lines) const {
    return rounded((lines.first + plRandom() % lines.count) * pitch_);
  }

  /// In base units: the grid line itself where the place stands for one.
  int toBase(int place) const;

 private:
  int step_, unit_;
  double pitch_;
};

class PlacerModel {
 public:
  explicit PlacerModel(const Selection& selection);

  /// The length of a net where its parts stand now: of its shortest tree, or `quickly` half the
  /// width and height of the box around it.
  int64_t plNetLength(const PlNet& net, bool quickly = false) const;

  /// Whether the part's box lies on the board, in its keep-ins, and off keep-outs and copper.
  bool plCompFits(const PlComp& part) const;

  /// Moves it to where its group belongs; without such a place or a cluster, to the board's middle.
  void moveToGroup(PlComp& part) const;

  /// Leaves no room for tracks between the parts, where there is none to spare.
  void dropMargins();

  /// Writes its place into the open edit. It is placed then, and in no cluster.
  void PutCompInform(const PlComp& part) const;

  Point toUnits(Point p) const { return {p.x / unit, p.y / unit}; }
  Extents toUnits(const Extents& box) const;
  Point toBase(Point p) const { return {gridX.toBase(p.x), gridY.toBase(p.y)}; }

  const int unit;          ///< in base units
  const int scoreDivisor;  ///< brings scores into the range of temperatures
  const GridAxis gridX, gridY;
  const Extents board;
  const Wiring wiring;
  std::vector<PlComp> parts;  ///< by component id; 0 is none
  std::vector<int> goals;     ///< the movable ones
  std::vector<PlNet> nets;    ///< by net id
  std::vector<AreaObs> areas;

 private:
  void compTableInit(const Selection& selection);
  PlComp partOf(int id) const;
  void numberClusters();
  void InitNetNode();
  void plAreaObsInit();
};

/// The components that share a cluster number.
struct PlCluster {
  std::vector<int> members;  ///< the last one is its head
  double area = 0;

  int side() const { return truncated(std::sqrt(area)); }  ///< of a square of its area
};
/// By cluster number; entry 0 stays empty.
std::vector<PlCluster> ClustTableInit(const PlacerModel& model);

/// Unless a movable part has a role already: finds the memories and the decoupling capacitors, and
/// gives them their role and a group, in the model and in the open edit.
void GroupComponents(PlacerModel& model);
