// Pour units: about a 480th of a mil or a hundredth of a micron whatever the board's own unit, and
// counted from its datum. What comes from the board is rounded down to multiples of 16, so the same
// design gives the same fill at every resolution.
#pragma once

#include <cstdint>

#include "editor/pour/shapes/curve.h"
#include "zibdb/numbers.h"

namespace pour {

class Units {
 public:
  Units();  ///< of the active board

  double length(int64_t onBoard) const { return double(onBoard * times_ / over_ & ~kStepMask); }
  Vec place(int x, int y) const {
    return {length(int64_t{x} - datum_.x), length(int64_t{y} - datum_.y)};
  }
  double mils(double count) const { return count * perMil_; }

  int boardLength(double length) const { return rounded(length * over_ / times_); }
  Point boardPlace(Vec p) const { return moved(datum_, {boardLength(p.x), boardLength(p.y)}); }
  int shown(double coordinate) const { return boardLength(coordinate) / resolution_; }

  /// The way over an obstacle's corners.
  std::vector<Curve> outline(const DbObs& obstacle) const;
  /// Appends the arc from start[0] round start[1] to start[2].
  void addArcAt(std::vector<Curve>& curves, const DbCrn* start, bool clockwise) const;

 private:
  static constexpr int64_t kStepMask = 15;

  int times_ = 1, over_ = 1;
  int resolution_;
  Point datum_;
  double perMil_;
};

}  // namespace pour
