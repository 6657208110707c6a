#include "zibdb/same_copper.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <set>

#include "zibdb/board_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connectivity/net_trace.h"
#include "zibdb/scratch.h"

namespace {

using Piece = std::vector<int>;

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
  const Piece there = read();
  ConnReverse(&connection);
  return std::min(there, read());
}

std::set<Piece> piecesOf(int net, const std::vector<int>& connections) {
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
  for (const CopperPad& pad : trace.copper.pads) pieces.insert({pad.pin.component, pad.pin.pad});
  for (const CopperVia& via : trace.copper.vias)
    pieces.insert({via.at.x, via.at.y, via.padstack, via.flags});
  for (const CopperTrack& track : trace.copper.tracks)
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
