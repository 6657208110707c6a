// Segments on jumper layers are wires between two vias: straight, and of an allowed length.
#include <algorithm>
#include <cstdlib>
#include <vector>

#include "messages/library.h"
#include "zibdb.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::database;

// What one jumper layer permits, read from its attributes once and then applied to every
// connection.
struct JumperLayer {
  int layer;
  std::vector<int> lengths;  ///< empty: any

  explicit JumperLayer(int number) : layer(number) {
    DbAttr attribute;
    AttrSearch(kAttrJumperLength, kKindLayer, layer, 0);
    while (AttrNext(&attribute)) lengths.push_back(attribute.value);
  }

  bool allows(const DbCrn& from, const DbCrn& to) const {
    // Straight means along one axis. From (0,0) to (0,300) the length is 300, which must be in the
    // list exactly unless the list is empty; a slanted segment fails whatever its length.
    if (from.x != to.x && from.y != to.y) return false;
    const int length = std::abs(from.x == to.x ? to.y - from.y : to.x - from.x);
    return lengths.empty() || std::ranges::find(lengths, length) != lengths.end();
  }
};

/// The connection of a jumper component with itself.
bool joinsOneJumper(const DbConn& connection, int layer) {
  // Pins 1 and 2 may come in either order. Such a connection has no vias to show, so isGood would
  // turn it down; repair lets it through first.
  return connection.cornerCount == 2 && connection.corner[0].layer == layer &&
         connection.fromComp == connection.toComp &&
         std::min(connection.fromPin, connection.toPin) == 1 &&
         std::max(connection.fromPin, connection.toPin) == 2;
}

bool isGood(const DbConn& connection, int i, const JumperLayer& jumpers) {
  const DbCrn* corner = &connection.corner[i];
  // An end without a via is accepted if it borders an unrouted segment, where a via may still
  // come. The ends of the whole connection have no such neighbour and need a via.
  const bool startIsOpen = i > 0 && corner[-1].layer == 0;
  const bool endIsOpen = i + 2 < connection.cornerCount && corner[1].layer == 0;
  return (corner[0].via != 0 || startIsOpen) && (corner[1].via != 0 || endIsOpen) &&
         jumpers.allows(corner[0], corner[1]);
}

/// Whether the connection is to be stored.
bool repair(DbConn* connection, const JumperLayer& jumpers) {
  if (joinsOneJumper(*connection, jumpers.layer)) return true;
  DbCrn* corner = connection->corner;
  bool changed = false;
  for (int i = 0; i < connection->cornerCount - 1; ++i) {
    if (corner[i].layer != jumpers.layer || isGood(*connection, i, jumpers)) continue;
    changed = true;
    // A bad segment is unrouted and loses the vias at both ends. A jumper segment beside it stays
    // good, as it now borders an unrouted one.
    corner[i].layer = 0;
    corner[i].via = corner[i + 1].via = 0;
    // Unrouted neighbours are merged. If the segments are unrouted, bad, unrouted, deleting corner
    // 1 and stepping i back to 0 keeps i on the merged segment; the next test then removes the
    // following corner too, and one unrouted segment is left.
    if (i > 0 && corner[i - 1].layer == 0) {
      ConnCrnDelete(connection, i, 1);
      --i;
    }
    if (i < connection->cornerCount - 2 && corner[i + 1].layer == 0) {
      ConnCrnDelete(connection, i + 1, 1);
    }
  }
  return changed;
}

void logRepaired(int connections, int layer) {
  const char* name = NameStr(LevGetPtr(layer)->name);
  LogStr(messageText(kRepairedMessage, connections, name).c_str());
}

}  // namespace

void LevJumperRepair() {
  const Aftermath aftermath;
  const dbView& header = requireDb(21380, __LINE__).header;
  if (DebugMode) OutStr("LevJumperRepair: starting");
  int repaired = 0;
  Scratch<DbConn> connection;
  for (int layer = 1; layer <= header.layerCount; ++layer) {
    if (!(LevGetPtr(layer)->flags & kLayerJumper)) continue;
    const JumperLayer jumpers(layer);
    for (int id = header.connectionCount; id > 0; --id) {
      ConnGet(id, connection.get());
      // Connections that repair leaves alone are not stored again.
      if (!repair(connection.get(), jumpers)) continue;
      ConnPutChecked(id, connection.get());
      ++repaired;
    }
    if (DebugMode) OutFormat("LevJumperRepair: modified %d connections", repaired);
    if (repaired > 0) logRepaired(repaired, layer);
  }
}
