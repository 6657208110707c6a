/*
 * Turns the routes of a trace into stored connections. Each route is built in scratch memory,
 * handed to the store, flagged in place if its two pads hang together through planes, shown to a
 * registered callback and, when tracing is on, printed. The plane groups are worked out once, on
 * construction, so the trace's pads and planes must be complete by then. The callback and the
 * trace switch are shared by all writers.
 */
#include "zibdb/geometry/connectivity/trace_writer.h"

#include <cstdio>
#include <cstring>

#include "zibdb/core/database/open_database.h"
#include "zibdb/geometry.h"
#include "zibdb/scratch.h"

namespace {

void (*subnetCallback)(DbConn* connection);

}  // namespace

void RegisterSubnetRestorationCallback(void (*callback)(DbConn* connection)) {
  subnetCallback = callback;
}

TraceWriter::TraceWriter(const NetTrace& trace, ConnectionStore& store)
    : trace_(trace), store_(store), planes_(int(trace.copper.pads.size())) {
  for (const auto& [from, to] : trace.copper.planes) {
    planes_.join(trace.copper.padOf(from), trace.copper.padOf(to));
  }
}

// Groups carry over: planes joining pads 1 to 2 and 2 to 3 also mark a connection from 1 to 3. An
// end with a negative pad index prevents the mark; the callback runs either way.
void TraceWriter::markThroughPlane(DbConn* stored) {
  const NetCopper& copper = trace_.copper;
  const int from = copper.padOf(fromPin(*stored));
  const int to = copper.padOf(toPin(*stored));
  if (from >= 0 && to >= 0 && from != to && planes_.groupOf(from) == planes_.groupOf(to)) {
    stored->flags |= kConnThroughPlane;
  }
  if (subnetCallback) subnetCallback(stored);
}

void TraceWriter::add(const Route& route) {
  const ScratchConn connection;
  // Clears the part before the corners. The flags must start at 0, since the arc flag is or-ed in
  // below.
  std::memset(connection.get(), 0, connectionSize(0));
  connection->fromComp = route.from.component;
  connection->fromPin = route.from.pad;
  connection->toComp = route.to.component;
  connection->toPin = route.to.pad;
  connection->net = int16_t(trace_.copper.netId);
  connection->cornerCount = int16_t(route.corners.size());
  std::copy(route.corners.begin(), route.corners.end(), connection->corner);
  for (const DbCrn& corner : route.corners) {
    if (corner.flags & kCornerArc) connection->flags |= kConnArc;
  }
  int id;
  DbConn* stored = store_.add(&id, connection.get());
  markThroughPlane(stored);
  writeTrace(trace_.copper.isChained() ? "LinktoCR" : "URtoCR", id, *stored);
}

void TraceWriter::addObstacles() {
  visitObstacles(trace_.copper, [this](DbObs* obstacle) { store_.add(obstacle); });
}

// ------------------------------------------------------------------------- the debugger's output

namespace {

bool isOn = false;

/// Thousandths of an inch from the datum.
int inMils(int value, int datum) {
  // Taken in double, so the difference cannot overflow. With units of 0.0001 inch, 2500 from a
  // datum of 500 gives 200.
  return rounded((double(value) - datum) * activeDb->header.baseUnitInches * 1000);
}

}  // namespace

void ReconnSetTrace(int /*level*/, int on) { isOn = on != 0; }

void writeTrace(const char* label, int id, const DbConn& connection) {
  if (!isOn) return;
  const dbView& header = activeDb->header;
  std::fprintf(stderr, "%s: %d\n", label, id);
  std::fprintf(stderr, "From %u(%u) To %u(%u) Net(%u)\n", unsigned(connection.fromComp),
               unsigned(connection.fromPin), unsigned(connection.toComp),
               unsigned(connection.toPin), unsigned(connection.net));
  for (int i = 0; i < connection.cornerCount; ++i) {
    const DbCrn& corner = connection.corner[i];
    std::fprintf(stderr, "(%d,%d) [%d,%d] w(%d) l(%d) via(%d) flags(%x)\n", corner.x, corner.y,
                 inMils(corner.x, header.datumX), inMils(corner.y, header.datumY), corner.width,
                 corner.layer, corner.via, unsigned(uint16_t(corner.flags)));
  }
}
