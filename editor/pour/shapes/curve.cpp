/*
 * Finds where lines and arcs cross, how far a point lies from them and how places from 0 to 1 map
 * to their points. crossings first treats its curves as endless lines or whole circles, then keeps
 * the points that lie in the boxes of both. That filter, placeOf and distanceTo all count on arcs
 * within one quadrant, which addArc ensures by cutting longer ones at the axes.
 */
#include "editor/pour/shapes/curve.h"

#include "zibdb/numbers.h"

namespace pour {
namespace {

constexpr Vec kAxes[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};

/// Quadrant k begins at axis k.
int quadrantOf(Vec v) {
  if (v.x > 0 && v.y >= 0) return 0;
  if (v.x <= 0 && v.y > 0) return 1;
  return v.x < 0 && v.y <= 0 ? 2 : 3;
}

// These three take lines as endless and arcs as whole circles.

int lineWithLine(const Curve& one, const Curve& other, Vec out[2]) {
  const Vec way = one.b - one.a, otherWay = other.b - other.a;
  const double turn = cross(way, otherWay);
  if (turn == 0) return 0;
  out[0] = one.a + way * (cross(other.a - one.a, otherWay) / turn);
  return 1;
}

int lineWithCircle(const Curve& line, const Curve& arc, Vec out[2]) {
  const Vec way = unit(line.b - line.a);
  const double aside = cross(way, line.a - arc.centre);
  if (std::abs(aside) > arc.radius + kHair) return 0;
  const Vec foot = arc.centre + leftOf(way) * aside;
  // Half the chord, by Pythagoras: radius 5 and aside 3 give the root of 2 * 8, which is 4. A line
  // that misses the circle by less than kHair touches it at the foot, which is then given twice.
  const Vec half = way * std::sqrt(std::max(0.0, (arc.radius - aside) * (arc.radius + aside)));
  out[0] = foot - half;
  out[1] = foot + half;
  return 2;
}

int circleWithCircle(const Curve& one, const Curve& other, Vec out[2]) {
  const double apart = length(other.centre - one.centre), r = one.radius, s = other.radius;
  if (apart < kHair || apart > r + s + kHair || apart < std::abs(r - s) - kHair) return 0;
  const Vec way = (other.centre - one.centre) * (1 / apart);
  const double along = ((r - s) * (r + s) + apart * apart) / (2 * apart);
  const Vec half = leftOf(way) * std::sqrt(std::max(0.0, (r - along) * (r + along)));
  out[0] = one.centre + way * along - half;
  out[1] = one.centre + way * along + half;
  return 2;
}

}  // namespace

Vec GeoDirFromAngle(int angle) {
  angle = normalisedAngle(angle);
  if (angle % kQuarterTurn == 0) return kAxes[angle / kQuarterTurn];
  const double radians = angle * std::numbers::pi / (kFullTurn / 2);
  return {std::cos(radians), std::sin(radians)};
}

Vec Curve::at(double place) const {
  if (place <= 0) return a;
  if (place >= 1) return b;
  const Vec onChord = a + (b - a) * place;
  return isArc() ? centre + unit(onChord - centre) * radius : onChord;
}

double Curve::placeOf(Vec onCurve) const {
  const Vec way = b - a, ray = onCurve - centre;
  // For an arc this is where the ray from the centre cuts the chord, the reverse of at. Places are
  // thus not even along the arc: 0.25 of a quarter circle lies at 18.4 degrees, not 22.5.
  const double whole = isArc() ? cross(way, ray) : dot(way, way);
  if (whole == 0) return 0;
  return (isArc() ? cross(centre - a, ray) : dot(onCurve - a, way)) / whole;
}

double Curve::distanceTo(Vec p) const {
  if (!isArc()) return length(p - at(placeOf(p)));
  const Vec ray = p - centre;
  const bool isAbreast = cross(a - centre, ray) >= 0 && cross(ray, b - centre) >= 0;
  return isAbreast ? std::abs(length(ray) - radius) : std::min(length(p - a), length(p - b));
}

int crossings(const Curve& one, const Curve& other, Vec out[2]) {
  Vec found[2];
  const int candidates = one.isArc() && other.isArc() ? circleWithCircle(one, other, found)
                         : one.isArc()                ? lineWithCircle(other, one, found)
                         : other.isArc()              ? lineWithCircle(one, other, found)
                                                      : lineWithLine(one, other, found);
  // Grown, lest rounding lose a crossing at the very end of a curve.
  const Box box = one.box().grown(kHair), otherBox = other.box().grown(kHair);
  int count = 0;
  for (int i = 0; i < candidates; ++i) {
    if (box.holds(found[i]) && otherBox.holds(found[i])) out[count++] = found[i];
  }
  return count;
}

void addArc(std::vector<Curve>& curves, Vec from, Vec to, Vec centre, double radius) {
  const int first = quadrantOf(from - centre);
  int axes = (quadrantOf(to - centre) - first + 4) % 4;
  // When both ends share a quadrant and the second is not ahead of the first, the arc passes all
  // four axes. From 30 to 10 degrees the pieces end at 90, 180, 270, 360 and 10.
  if (axes == 0 && cross(from - centre, to - centre) <= 0) axes = 4;
  for (int i = 1; i <= axes + 1; ++i) {
    const Vec next = i <= axes ? centre + kAxes[(first + i) % 4] * radius : to;
    if (next != from) curves.push_back({from, next, centre, radius});
    from = next;
  }
}

}  // namespace pour
