// How long a net is, and whether that is what its rules ask for.
#include <array>
#include <numeric>
#include <set>
#include <tuple>

#include "editor/checks/checks.h"
#include "editor/checks/nets/net_checks.h"
#include "editor/checks/trial.h"
#include "editor/clearances/check.h"
#include "messages/checks.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/lengths.h"

namespace {

using namespace texts::net_length;

/// A straight piece of track. Those on one line and layer sort together, in their order along it.
struct Stretch {
  std::tuple<int, int64_t, int64_t, __int128_t> line;  ///< layer, direction, distance from zero
  Point from, to;

  // The two ends must differ, or `steps` would be 0 and the divisions fail. Sorted ends and a
  // direction divided by its gcd give one key to all pieces of a line, whichever way they were
  // drawn: (0,0)-(4,2) and (6,3)-(2,1) both get direction (2,1) and distance 0.
  Stretch(Point a, Point b, int layer) : from(a), to(b) {
    if (std::tie(to.x, to.y) < std::tie(from.x, from.y)) std::swap(from, to);
    const int64_t dx = int64_t{to.x} - from.x, dy = int64_t{to.y} - from.y,
                  steps = std::gcd(dx, dy);
    line = {layer, dx / steps, dy / steps,
            __int128_t{dx / steps} * from.y - __int128_t{dy / steps} * from.x};
  }
  // Measured along x, or along y for an upright piece, so that start() is less than end() for
  // either.
  int start() const { return from.x != to.x ? from.x : from.y; }
  int end() const { return from.x != to.x ? to.x : to.y; }
};

// Copper that is covered twice counts once: pieces 0-10, 5-15 and 15-20 on one line make a run of
// 15 and one of 5, so 20 and not 25.
double coveredLength(std::vector<Stretch> stretches) {
  std::ranges::sort(stretches, {}, [](const Stretch& s) { return std::pair(s.line, s.start()); });
  double length = 0;
  for (size_t i = 0; i < stretches.size();) {
    Stretch run = stretches[i];
    for (++i; i < stretches.size() && stretches[i].line == run.line; ++i) {
      if (stretches[i].start() >= run.end()) break;
      if (stretches[i].end() > run.end()) run.to = stretches[i].to;
    }
    length += DistPointPoint(run.from.x, run.from.y, run.to.x, run.to.y);
  }
  return length;
}

void netLengthMarker(int net, int message, double length, double limit) {
  const int first = ConnNetFirst(net);
  // Without a connection there is no corner to put the marker on, so such a net goes unmarked.
  if (first == 0) return;
  addMarker({.type = kErrNetLength,
             .at = placeOf(latestConn(first).corner[0]),
             .first = {kKindNet, NetGetPtr(net)->uid, 0},
             .actual = truncated(length),
             .required = truncated(limit),
             .text = NameCreate(LangStr(message))});
}

void matchedGroupCheck(const std::vector<int>& nets) {
  const double longest = longestOf(nets);
  for (const int net : nets) {
    const double length = NetRoutedLength(net, 0);
    if (longest - length >= lengthTolerance()) netLengthMarker(net, kNotMatched, length, longest);
  }
}

}  // namespace

// Layer 0 asks for all layers. Connections of a net may share copper, so straight pieces are
// gathered and merged at the end, while arcs count once if their spots and layer are exactly
// equal.
double NetRoutedLength(int net, int layer) {
  std::vector<Stretch> stretches;
  std::set<std::array<double, 7>> arcs;
  double length = 0;
  for (const int id : latestConnectionsOfNet(net)) {
    const DbConn& connection = latestConn(id);
    for (int i = 0; i < lastCorner(connection); i = nextCorner(connection, i)) {
      const DbCrn* const corner = connection.corner + i;
      if (corner->layer == 0 || (layer != 0 && corner->layer != layer)) continue;
      if (startsArc(connection, i)) {
        const Figure arc = trackFigure(connection, i);
        const Figure::Spot start = arc.spot[0], end = arc.spot[1], centre = arc.spot[2];
        if (arcs.insert({start.x, start.y, end.x, end.y, centre.x, centre.y, 1.0 * corner->layer})
                .second)
          length += trackLength(connection, i);
      } else if (placeOf(corner[0]) != placeOf(corner[1])) {
        // Pieces without length stay out, since Stretch cannot take them.
        stretches.emplace_back(placeOf(corner[0]), placeOf(corner[1]), corner->layer);
      }
    }
  }
  return length + coveredLength(std::move(stretches));
}

double lengthTolerance() {
  constexpr double kInches = 0.01;
  return usualLength(kInches);
}

std::map<int, std::vector<int>> matchedGroups() {
  std::map<int, std::vector<int>> groups;
  for (int net = 1; net <= boardHeader().netCount; ++net)
    if (const int group = NetGetPtr(net)->lengthGroup) groups[group].push_back(net);
  return groups;
}

double longestOf(const std::vector<int>& nets) {
  double longest = 0;
  for (const int net : nets) longest = std::max(longest, NetRoutedLength(net, 0));
  return longest;
}

std::map<int, LengthRange> lengthsToKeep() {
  std::map<int, LengthRange> ranges;
  for (int net = 1; net <= boardHeader().netCount; ++net) {
    const int least = NetGetPtr(net)->minLength, most = NetGetPtr(net)->maxLength;
    if (least < 1 && most < 1) continue;
    const double length = NetRoutedLength(net, 0);
    // A rule that is broken already sets no bound: with a least of 100 and a length of 90 the net
    // may stay short.
    if (least >= 1 && length >= least) ranges[net].least = least;
    if (most >= 1 && length <= most) ranges[net].most = most;
  }
  for (const auto& [group, nets] : matchedGroups()) {
    if (nets.size() < 2) continue;
    // The check marks a net that is short by the tolerance or more, so the bound lies one unit
    // inside: with a longest of 1000 and a tolerance of 10, 990 is marked and 991 is the least.
    const double longest = longestOf(nets), shortestMatch = longest - lengthTolerance() + 1;
    for (const int net : nets) {
      LengthRange& range = ranges[net];
      // A net that outgrew the longest could make the others too short, so none may, not even one
      // that is too short now.
      range.most = std::min(range.most, longest);
      if (NetRoutedLength(net, 0) >= shortestMatch)
        range.least = std::max(range.least, shortestMatch);
    }
  }
  return ranges;
}

/// Least, greatest and matched lengths of all nets.
void checkNetLengths(const Check&) {
  for (int net = 1; net <= boardHeader().netCount; ++net) {
    const int least = NetGetPtr(net)->minLength, most = NetGetPtr(net)->maxLength;
    if (least < 1 && most < 1) continue;
    const double length = NetRoutedLength(net, 0);
    if (length < least) netLengthMarker(net, kTooShort, length, least);
    // The test against 1 is needed here, or a net with only a least length would be marked as too
    // long. A least of 0 marks nothing by itself.
    if (most >= 1 && length > most) netLengthMarker(net, kTooLong, length, most);
  }
  for (const auto& [group, nets] : matchedGroups()) matchedGroupCheck(nets);
}
