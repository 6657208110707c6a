// Fewer corners: a window slides along the track, and its inner corners move to where the lines of
// its segments meet. The corners in a window are A, B, C, D and, in the last phase, E.
#include "editor/checks/clean_up/clean_up.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

constexpr double kWidestHairpin = 0.5, kLongestJog = 2, kWidestDetour = 6;  // inches

bool isWithin(double inches, Point a, Point b) {
  return distance(a, b) * boardHeader().baseUnitInches <= inches;
}

class Window {
 public:
  enum Corner { A, B, C, D, E };

  Window(Track& track, int first) : track_(track), first_(first) {}

  Point operator[](Corner corner) const { return track_.route().at(first_ + corner); }
  Line line(Corner from, Corner to) const { return {(*this)[from], (*this)[to]}; }
  /// The line through a corner that runs as `model` does, turned by `turn`.
  Line lineAt(Corner corner, const Line& model, int turn = 0) const {
    return {(*this)[corner],
            moved((*this)[corner], turned(wayBetween(model.from, model.to), turn))};
  }

  bool mayMoveUpTo(Corner last) const {
    const int layer = track_.route().corner[first_].layer;
    for (int corner = B; corner <= last; ++corner)
      if (layer == 0 || !vertexMovable(track_.route(), first_ + corner, layer)) return false;
    return true;
  }

  /// Corners `from` to `to` become one at that place, if there is such a place and all is well.
  bool gather(Corner from, Corner to, const std::optional<Point>& place) const {
    if (!place) return false;
    Route draft = track_.route();
    draft.move(first_ + to, *place);
    eraseCorners(draft, first_ + from, to - from);
    return track_.accept(draft, Track::kSoundExits);
  }

 private:
  Track& track_;
  const int first_;
};
using enum Window::Corner;

/// `last` is the window's last corner. One that has lost a corner is looked at again.
bool slide(Track& track, Window::Corner last, bool (*improve)(const Window&)) {
  track.accept(track.route());  // reduced, if that is a change
  bool changed = false;
  for (int first = 0; first + last <= track.route().last();) {
    const int corners = track.route().cornerCount;
    const Window window(track, first);
    changed |= window.mayMoveUpTo(Window::Corner(last - 1)) && improve(window);
    if (track.route().cornerCount >= corners) ++first;
  }
  return changed;
}

bool cutHairpin(const Window& w) {
  const Line ab = w.line(A, B), cd = w.line(C, D);
  if (w[A] == w[B] || !isWithin(kWidestHairpin, w[B], w[C])) return false;
  if (std::abs(ab.angle() - cd.angle()) != kHalf) return false;
  return (cd.spans(cd.foot(w[A])) && w.gather(B, C, ab.foot(w[D]))) ||
         (ab.spans(ab.foot(w[D])) && w.gather(B, C, cd.foot(w[A])));
}

bool cutJog(const Window& w) {
  if (!isWithin(kLongestJog, w[B], w[C])) return false;
  const Line ab = w.line(A, B), bc = w.line(B, C), cd = w.line(C, D);
  if (w.gather(B, C, crossingOn(w.lineAt(A, bc), cd))) return true;
  if (w.gather(B, C, crossingOn(w.lineAt(D, bc), ab))) return true;
  const std::optional<Point> apex = crossingOn(ab, cd);
  if (apex != w[C] && apex != w[D] && w.gather(B, C, apex)) return true;
  const bool startsSquare = isOrthogonal(ab.angle()), endsSquare = isOrthogonal(cd.angle());
  return (startsSquare && !endsSquare && w.gather(C, C, crossingOn(w.lineAt(D, ab), bc))) ||
         (endsSquare && !startsSquare && w.gather(B, B, crossingOn(w.lineAt(A, cd), bc))) ||
         (endsSquare && w.gather(B, C, crossingOn(w.lineAt(A, cd, kQuarterTurn), cd))) ||
         (startsSquare && w.gather(B, C, crossingOn(w.lineAt(D, ab, kQuarterTurn), ab)));
}

bool parallelJogCut(const Window& w) {
  const Line ab = w.line(A, B), bc = w.line(B, C), cd = w.line(C, D), de = w.line(D, E);
  const std::optional<Point> early = crossingOn(cd, ab);
  if (early ? w.gather(B, C, early) : w.gather(C, D, crossingOn(bc, de))) return true;
  const std::optional<Point> late = crossingOn(w.lineAt(B, cd), de);
  return late ? w.gather(C, D, late) : w.gather(B, C, crossingOn(w.lineAt(D, bc), ab));
}

bool cutDetour(const Window& w) {
  if (!isWithin(kWidestDetour, w[A], w[E]) || w[A] == w[B]) return false;
  const Line ab = w.line(A, B), de = w.line(D, E);
  const std::optional<Point> apex = crossing(ab, de);
  if (!apex) return ab.foot(w[D]) == w[D] ? w.gather(C, D, w[D]) : parallelJogCut(w);
  if (isAcute(dirDiff(*apex, w[A], w[E])) && !isAcute(dirDiff(w[D], w[C], w[E]))) return false;
  // Legs that are almost parallel meet far away.
  const int64_t detour = int64_t{distance(w[B], w[C])} + distance(w[C], w[D]);
  if (distance(*apex, w[B]) > 2 * detour && !ab.spans(*apex)) return false;
  return w.gather(B, D, apex);
}

}  // namespace

bool vertexPhase1Rule(Track& track, int) { return slide(track, D, cutHairpin); }
bool vertexPhase2Rule(Track& track, int) { return slide(track, D, cutJog); }
bool vertexPhase3Rule(Track& track, int) { return slide(track, E, cutDetour); }
