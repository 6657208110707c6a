// Sine and cosine of board angles, the angle of a vector, and turning points.
//
// Boards are compared record by record, so these must give the same numbers everywhere: multiples
// of 45 degrees are exact, the rest is interpolated between whole degrees.
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "zibdb/geometry.h"
#include "zibdb/numbers.h"

namespace {

constexpr int kHalfTurn = kFullTurn / 2;
constexpr int kEighthTurn = kQuarterTurn / 2;
// Angles count sixtieths of a degree, so 45 degrees is 2700 and a table index is the angle divided
// by 60.
constexpr int kDegree = 60;
// The sine of 45 degrees is exactly this constant, with these eight places. More digits would
// change what DbSin and DbCos return.
constexpr double kRootHalf = 0.70710678;
constexpr double kDegreeInRadians = 0.017453292519943295;

using Table = std::array<double, 91>;  ///< by whole degree

// Sums the angle step by step, so the last bits of each entry depend on the order of these
// additions; degree * kDegreeInRadians could differ. The loop fills 1 to 89, and the two ends are
// passed in because a computed sine or cosine is not exact there.
Table tableOf(double (*function)(double), double atZero, double atNinety) {
  Table table;
  double angle = 0;
  for (int degree = 1; degree < 90; ++degree) {
    angle += kDegreeInRadians;
    table[degree] = function(angle);
  }
  table.front() = atZero;
  table.back() = atNinety;
  return table;
}

// std::sin and std::cos are overloaded; the parameter type of tableOf picks the double versions.
const Table kSines = tableOf(std::sin, 0, 1);
const Table kCosines = tableOf(std::cos, 1, 0);

/// `angle` within a quarter turn.
double lookedUp(const Table& table, double angle) {
  const int degree = int(angle) / kDegree;
  const double rest = std::fmod(angle, kDegree);
  // Also keeps table[degree + 1] in range when the angle is a full quarter turn. Otherwise
  // neighbours are weighted: 1830 gives degree 30 and rest 30, the mean of entries 30 and 31.
  if (rest == 0) return table[degree];
  return ((kDegree - rest) * table[degree] + rest * table[degree + 1]) / kDegree;
}

/// The value at 0, 45, 90 degrees and so on.
double atEighth(int eighth, bool cosine) {
  // The cosine is the sine two eighths further on: at 315 degrees eighth 7 becomes 9 % 8 = 1,
  // which is kRootHalf.
  constexpr double kValues[8] = {0, kRootHalf, 1, kRootHalf, 0, -kRootHalf, -1, -kRootHalf};
  return kValues[(eighth + (cosine ? 2 : 0)) % 8];
}

// std::fmod keeps the sign of the angle, so a negative rest is lifted by one turn: -5400 becomes
// 16200. A tiny negative angle can round up to kFullTurn itself, which the % 8 in atEighth takes
// back to 0.
double reduced(double angle) {
  angle = std::fmod(angle, kFullTurn);
  return angle < 0 ? angle + kFullTurn : angle;
}

double valueAt(double angle, bool cosine) {
  angle = reduced(angle);
  if (std::fmod(angle, kEighthTurn) == 0) return atEighth(int(angle) / kEighthTurn, cosine);
  const int quarter = int(angle) / kQuarterTurn;
  double within = std::fmod(angle, kQuarterTurn);
  // The second and fourth quarters run through the table backwards. 9000 (150 degrees) is 3600
  // into quarter 1, so it is looked up at 1800: the sine of 30 degrees as it is, the cosine
  // negated.
  if (quarter == 1 || quarter == 3) within = kQuarterTurn - within;
  const double value = lookedUp(cosine ? kCosines : kSines, within);
  const bool negative = cosine ? quarter == 1 || quarter == 2 : quarter >= 2;
  return negative ? -value : value;
}

// The mask also brings negative counts into 0 to 3: -1 becomes 3, the same turn made forwards.
Point quarterTurned(Point p, int quarters) { return turned(p, (quarters & 3) * kQuarterTurn); }

}  // namespace

double DbSin(int angle) { return valueAt(angle, false); }
double DbCos(int angle) { return valueAt(angle, true); }
double dDbSin(double angle) { return valueAt(angle, false); }
double dDbCos(double angle) { return valueAt(angle, true); }

// Gives 0 up to, but not including, a full turn, and 0 for a vector without length. Axes and
// diagonals are answered first, so that they come out exact.
int DbCalcAngle(int dx, int dy) {
  if (dy == 0) return dx >= 0 ? 0 : kHalfTurn;
  if (dx == 0) return dy > 0 ? kQuarterTurn : 3 * kQuarterTurn;
  if (dx == dy) return dx > 0 ? kEighthTurn : 5 * kEighthTurn;
  // Widened because the lowest int has no negative as an int.
  if (int64_t{dx} == -int64_t{dy}) return dx > 0 ? 7 * kEighthTurn : 3 * kEighthTurn;
  // The cast cuts towards zero before the turn is added, so mirrored vectors get mirrored angles:
  // (100, 1) gives 34, (100, -1) gives -34 and then 21566.
  const int angle = int(std::atan2(dy, dx) / (2 * std::numbers::pi) * 360 * 60);
  return angle < 0 ? angle + kFullTurn : angle;
}

// Turns about the origin. Quarter turns avoid the multiplication by sines and stay exact. The
// result is collected in p because the new y still needs the old *x.
void ArcRotate(int* x, int* y, int angle) {
  Point p{*x, *y};
  if (angle % kQuarterTurn == 0) {
    p = quarterTurned(p, angle / kQuarterTurn);
  } else {
    const double c = DbCos(angle), s = DbSin(angle);
    p = {rounded(*x * c - *y * s), rounded(*x * s + *y * c)};
  }
  *x = p.x, *y = p.y;
}

// Cuts the fractions off where ArcRotate rounds, so the two can land a unit apart for the same
// angle.
void ArcRotateDbl(int* x, int* y, double angle) {
  Point p{*x, *y};
  if (std::fmod(angle, kQuarterTurn) == 0) {
    // Reduced before the cast, so that angles of many turns still fit an int.
    p = quarterTurned(p, int(reduced(angle)) / kQuarterTurn);
  } else {
    const double c = dDbCos(angle), s = dDbSin(angle);
    p = {truncated(*x * c - *y * s), truncated(*x * s + *y * c)};
  }
  *x = p.x, *y = p.y;
}

// 1 when the second point lies counter-clockwise of the first about (x0, y0), -1 when clockwise, 0
// when the three are on one line. About the origin, (1, 0) and then (0, 1) give 1 * 1 - 0 * 0 = 1.
// Doubles hold products that would overflow an int.
int DistCounterClock(int x0, int y0, int x1, int y1, int x2, int y2) {
  const double ax = double(x1) - x0, ay = double(y1) - y0;
  const double bx = double(x2) - x0, by = double(y2) - y0;
  const double cross = ax * by - bx * ay;  // whole numbers: below 1 means 0
  return cross >= 1 ? 1 : cross <= -1 ? -1 : 0;
}
