// Traced connections in the debugger's output.
#include <cstdio>

#include "zibdb/core/open_database.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connection_store.h"

namespace {

// Writes a connection to stderr, its ends and net first and then each corner in database units and
// in mils. ReconnSetTrace switches this on; until then writeTrace returns before it touches the
// active database.
bool isOn = false;

/// Thousandths of an inch from the datum.
int inMils(int value, int datum) {
  // Subtracts as double, so far apart values cannot overflow. With units of 0.0001 inch, 15000
  // from a datum of 5000 gives 1000.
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
