/*
 * Tells whether two sets of connections of one net come to the same copper. Each set is repaired
 * in copies, traced without the via check and written down as a set of number rows, and the two
 * sets are compared. The rows come from the traced copper and from connections that stay, not from
 * the new routes, so how the copper was divided into connections matters little.
 */
#include "zibdb/same_copper.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <numeric>
#include <set>
#include <tuple>

#include "zibdb/board_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connectivity/net_trace.h"
#include "zibdb/scratch.h"

namespace {

using Piece = std::vector<int>;

/// Straight tracks in one line are one, wherever a connection had a corner.
std::vector<CopperTrack> joinedInLine(std::vector<CopperTrack> tracks) {
  // Equal for tracks on one line with the same properties. A way of (6, 4) has unit 2 and becomes
  // (3, 2); across is then 3 * y - 2 * x, which is 0 at both (0, 0) and (3, 2) but 3 at (0, 1).
  // The 1 keeps a track without length from dividing by zero.
  const auto lineOf = [](const CopperTrack& t) {
    const Point way = wayBetween(t.a, t.b);
    const int unit = std::max(1, std::gcd(way.x, way.y)), x = way.x / unit, y = way.y / unit;
    const int64_t across = int64_t{x} * t.a.y - int64_t{y} * t.a.x;
    return std::tuple(t.arc, t.layer, t.width, t.flags, x, y, across);
  };
  // Puts the tracks of a line next to each other by their lower ends, which the single pass below
  // relies on.
  const auto order = [&](const CopperTrack& t) {
    return std::tuple(lineOf(t), t.a.x, t.a.y, t.b.x, t.b.y);
  };
  std::ranges::sort(tracks, {}, order);
  std::vector<CopperTrack> joined;
  for (const CopperTrack& track : tracks) {
    const auto isAfter = [](Point a, Point b) { return std::tie(a.x, a.y) > std::tie(b.x, b.y); };
    // Touching is enough: 0 to 10, 5 to 8 and 10 to 20 on one line become 0 to 20, where 5 to 8
    // adds nothing.
    const bool goesOn = !joined.empty() && track.arc == 0 &&
                        lineOf(joined.back()) == lineOf(track) &&
                        !isAfter(track.a, joined.back().b);
    if (!goesOn)
      joined.push_back(track);
    else if (isAfter(track.b, joined.back().b))
      joined.back().b = track.b;
  }
  return joined;
}

/// Whichever way the connection leads.
Piece courseOf(DbConn& connection) {
  const auto read = [&] {
    Piece course{connection.fromComp, connection.fromPin, connection.toComp, connection.toPin};
    for (int i = 0; i < connection.cornerCount; ++i) {
      const DbCrn& corner = connection.corner[i];
      course.insert(course.end(), {corner.x, corner.y, corner.via, corner.layer});
    }
    return course;
  };
  // The smaller of both readings is the same for either direction. The record is left reversed, so
  // callers pass a copy.
  const Piece there = read();
  ConnReverse(&connection);
  return std::min(there, read());
}

std::set<Piece> piecesOf(int net, const std::vector<int>& connections) {
  // The scratch record is overwritten for each connection, so every record needs a block of its
  // own that lives until the pieces are made.
  std::vector<std::unique_ptr<std::byte[]>> copies;
  std::vector<const DbConn*> records;
  const ScratchConn repaired;
  for (const int id : connections) {
    ConnGet(id, repaired.get());
    ConnOneRepair(repaired.get());
    const int size = connectionSize(repaired->cornerCount);
    copies.push_back(std::make_unique_for_overwrite<std::byte[]>(size));
    std::memcpy(copies.back().get(), repaired.get(), size);
    records.push_back(reinterpret_cast<const DbConn*>(copies.back().get()));
  }
  const NetTrace trace = traceNet(net, records, ViaCheck::kOff);
  std::set<Piece> pieces;
  for (const CopperPad& pad : trace.copper.pads) {
    if (!pad.isFreeVia) {
      pieces.insert({pad.pin.component, pad.pin.pad});
      continue;
    }
    // Has the same form as the row of a via below, so a free via equals a via of a connection with
    // the same place, padstack and lock.
    const bool isLocked = CompGetPtr(pad.pin.component)->flags & kCompLocked;
    pieces.insert({pad.at.x, pad.at.y, pad.padstack, isLocked});
  }
  for (const CopperVia& via : trace.copper.vias)
    pieces.insert({via.at.x, via.at.y, via.padstack, (via.flags & kCornerLocked) != 0});
  for (const CopperTrack& track : joinedInLine(trace.copper.tracks))
    pieces.insert({track.a.x, track.a.y, track.b.x, track.b.y, track.layer, track.width,
                   track.flags, track.arc, track.centre.x, track.centre.y});
  for (size_t i = 0; i < records.size(); ++i)
    if (trace.stays[i]) pieces.insert(courseOf(*ConnCpy(repaired.get(), records[i])));
  return pieces;
}

}  // namespace

bool haveSameCopper(int net, const std::vector<int>& connections, const std::vector<int>& others) {
  return piecesOf(net, connections) == piecesOf(net, others);
}
