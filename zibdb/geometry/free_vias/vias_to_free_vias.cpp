// Vias inside connections become free vias: components of their own, at which the connections
// are cut. It all happens in one level of the undo overlay, so that one undo takes it back.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <set>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/connections/live_connections.h"
#include "zibdb/pin.h"
#include "zibdb/placed_pads.h"
#include "zibdb/scratch.h"

namespace {

/// Names free vias "~FV1", "~FV2" and test points "~TP1", "~TP2", leaving out names in use.
class FreeViaNames {
 public:
  FreeViaNames() {
    for (const AltView& entry : editEntries(kKindComponent)) {
      used_.insert(static_cast<const DbComp*>(AltLoadPtr(entry.index)->record)->name);
    }
  }

  int next(int kind) {
    const bool isTestPoint = kind == kTestPoint;
    int& number = isTestPoint ? testPoint_ : freeVia_;
    char name[16];
    do {
      std::snprintf(name, sizeof name, isTestPoint ? "~TP%d" : "~FV%d", ++number);
    } while (CompFind(name) != 0 || used_.contains(NameFind(name)));
    return NameCreate(name);
  }

 private:
  std::set<int> used_;  ///< by what the edit holds
  int freeVia_ = 0, testPoint_ = 0;
};

class ViaConversion {
 public:
  /// `kind`: 2 test points, 3 all vias, else ordinary ones. With a mask only vias at corners
  /// that have one of its flags.
  ViaConversion(int kind, int cornerMask) : kind_(kind != 0 ? kind : kFreeVia), mask_(cornerMask) {}

  /// How many vias it had to convert; -1: it has no via at all.
  int convert(int id) {
    const ScratchConn connection;
    ConnCpy(connection.get(), &latestConn(id));
    const std::vector<int> vias = viasToConvert(*connection);
    if (vias.empty()) return hasVia(*connection) ? 0 : -1;
    if (!hasRoomFor(int(vias.size()))) return 0;

    int start = 0;
    Pin from{connection->fromComp, connection->fromPin};
    for (const int via : vias) {
      const Pin to{freeViaFor(*connection, connection->corner[via]), 1};
      connection->corner[via].via = 0;
      connection->corner[via].flags &= ~kCornerFreeVia;
      putPiece(id, *connection, start, via, from, to);
      id = nextConnection_++;
      start = via;
      from = to;
    }
    putPiece(id, *connection, start, connection->cornerCount - 1, from,
             {connection->toComp, connection->toPin});
    return int(vias.size());
  }

  void keep() { step_.keep(); }

 private:
  std::vector<int> viasToConvert(const DbConn& connection) const {
    std::vector<int> vias;
    for (int i = 0; i < connection.cornerCount; ++i) {
      const DbCrn& corner = connection.corner[i];
      if (corner.via == 0 || (mask_ != 0 && !(corner.flags & mask_))) continue;
      const bool hasFootprint = FrViaPadstackFootprint(corner.via) != 0;  // or their table is full
      if (hasFootprint && (FrViaPadstackKind(corner.via) & kind_)) vias.push_back(i);
    }
    return vias;
  }

  /// Full tables would end the program when the edit is installed.
  bool hasRoomFor(int vias) const {
    return nextComponent_ + vias <= kMaxComponents + 1 &&
           nextConnection_ + vias <= kMaxConnections + 1;
  }

  /// Connections that share a trunk each have a corner for the one via on it.
  int freeViaFor(const DbConn& connection, const DbCrn& corner) {
    int& known = made_[{corner.x, corner.y, corner.via, connection.net}];
    if (known == 0) known = createFreeVia(corner);
    return known;
  }

  int createFreeVia(const DbCrn& corner) {
    const int footprint = FrViaPadstackFootprint(corner.via);
    if (footprint == 0) ComErrInt(5230118, footprint);
    const int kind = FrViaPadstackKind(corner.via);
    DbComp via;
    DbDefault(kKindComponent, &via, nextComponent_);
    via.name = names_.next(kind);
    via.partType = latestFootprint(footprint)->name;
    via.value = ThruGetPtr(corner.via)->name;
    via.freeVia = int16_t(kind);
    via.footprint = int16_t(footprint);
    via.x = corner.x;
    via.y = corner.y;
    if (corner.flags & kCornerLocked) via.flags |= kCompLocked;
    copperExtents(via, latestFootprint(footprint)).storeIn(via);
    putInEdit(kKindComponent, nextComponent_, &via, kAltCreated);
    return nextComponent_++;
  }

  /// Stores what lies between two corners as a connection of its own.
  void putPiece(int id, const DbConn& whole, int first, int last, Pin from, Pin to) {
    const ScratchConn piece;
    std::memcpy(piece.get(), &whole, connectionSize(0));
    setFromPin(*piece, from), setToPin(*piece, to);
    std::copy(whole.corner + first, whole.corner + last + 1, piece->corner);
    piece->cornerCount = int16_t(last - first + 1);
    if (first == last) {  // a via in a pad: the two are joined where they are
      piece->corner[1] = piece->corner[0];
      piece->cornerCount = 2;
      piece->corner[0].layer = 0;
    }
    piece->corner[piece->cornerCount - 1].layer = 0;
    ConnCalcMinMax(piece.get());
    putInEdit(kKindConnection, id, piece.get(), KindIdValid(kKindConnection, id) ? 0 : kAltCreated);
  }

  EditLevel step_;
  int kind_, mask_;
  FreeViaNames names_;
  std::map<std::array<int, 4>, int> made_;  ///< components by x, y, padstack and net
  int nextComponent_ = newRecordId(kKindComponent);
  int nextConnection_ = newRecordId(kKindConnection);
};

bool isInEdit(int connection, int flags) {
  const int entry = AltGetObj(kKindConnection, connection);
  return entry != 0 && (AltLoadPtr(entry)->view.flags & flags) != 0;
}

/// How many vias were converted.
int convertAll(const std::vector<int>& connections, int kind, int cornerMask) {
  ViaConversion conversion(kind, cornerMask);
  int converted = 0;
  for (const int id : connections) converted += std::max(0, conversion.convert(id));
  if (converted != 0) conversion.keep();
  return converted;
}

}  // namespace

int FrViaConvertCompleteConnToFree(int connection, int kind, int cornerMask) {
  requireDb(5230254, 500);
  if (!hasConnection(connection)) ComErrInt(5230111, connection);
  if (isInEdit(connection, kAltDeleted)) return -1;
  ViaConversion conversion(kind, cornerMask);
  const int converted = conversion.convert(connection);
  if (converted > 0) conversion.keep();
  return converted;
}

int FrViaConvertAllConnToFree(int kind, int cornerMask) {
  std::vector<int> ids;
  for (int id = requireDb(5230254, 510).header.connectionCount; id > 0; --id) {
    if (!isInEdit(id, kAltDeleted)) ids.push_back(id);
  }
  return convertAll(ids, kind, cornerMask);
}

int FrViaConvertNetConnToFree(int net, int kind, int cornerMask) {
  const int nets = requireDb(5230254, 520).header.netCount;
  if (net < 1 || net > nets) ComErrInt(5230115, net);
  std::vector<int> ids = latestConnectionsOf(net);
  std::erase_if(ids, [](int id) { return isInEdit(id, kAltFreeViaDeleted); });
  return convertAll(ids, kind, cornerMask);
}
