// Brings connections back onto the pads of the components that the open edit has changed.
#include <set>
#include <utility>

#include "editor/base/host.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/edit_entries.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/edited_copper.h"
#include "editor/shell/commands.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/latest.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace edits {

namespace {

constexpr int kAltConnectionsIn = 0x80;  ///< of a component's entry

struct Repair {
  bool fromStored;  ///< a drag begins each step again from the route that the board has
  bool tidy = true;
  std::set<int> parts = {};  ///< those that are not as the board has them

  /// Else neither end has gone to another place or pin.
  bool concerns(const DbConn& now, const DbConn& stored) const {
    return parts.contains(now.fromComp) || parts.contains(now.toComp) ||
           fromPin(now) != fromPin(stored) || toPin(now) != toPin(stored);
  }
};

bool isDragging() { return Ui && Ui->tool == kComponentTool; }

bool symPadsShrunk(const DbComp& component) {
  return KindIdValid(kKindFootprint, component.footprint) &&
         SymPadsFromAlt(component.footprint) < SymPads(component.footprint);
}

Repair bringConnectionsIn() {
  Repair repair{.fromStored = isDragging()};
  for (const AltView& entry : copperChanges(kKindComponent)) repair.parts.insert(entry.id);
  for (AltView entry : editEntries(kKindComponent)) {
    DbComp component;
    AltLoad(entry.index, &entry, &component);
    if (entry.flags & (int{kAltMoved} | kAltDeleted)) repair.fromStored = false;
    if (entry.flags & kAltDeleted || symPadsShrunk(component)) repair.tidy = false;
    if (entry.flags & kAltConnectionsIn) continue;
    for (int id = ConnCompFirst(entry.id); id != 0; id = ConnCompNext(entry.id, id))
      bringIntoEdit(id);
    entry.flags |= kAltConnectionsIn;
    AltStore(&entry, &component);
  }
  return repair;
}

/// Whether a via at that end, with a track on `layer`, stays in the pad: one without a track goes
/// where the pad goes.
bool keepsEndVia(Pin pin, const DbCrn& end, int layer) {
  return pin.component != 0 && (layer == 0 || placeOf(pin) == ::placeOf(end));
}

void dropViaAtFromEnd(DbConn& connection) {
  if (std::exchange(connection.corner[0].via, 0)) loosenFromEnd(connection);
}
void dropViaAtToEnd(DbConn& connection) {
  if (std::exchange(connection.corner[lastCorner(connection)].via, 0)) loosenToEnd(connection);
}

/// A part that went to the other side leaves its tracks behind: they end beside its pads now.
void openEndsBesidePads(DbConn& connection) {
  const auto isBeside = [](Pin pin, int via, int layer) {
    return pin.component != 0 && layer != 0 && !hasShapeOn(via, layer) &&
           !hasShapeOn(CompGetPinPadstack(pin.component, pin.pad), layer);
  };
  const DbCrn& from = connection.corner[0];
  if (isBeside(fromPin(connection), from.via, from.layer)) loosenFromEnd(connection);
  const DbCrn& to = connection.corner[lastCorner(connection)];
  if (isBeside(toPin(connection), to.via, (&to)[-1].layer)) loosenToEnd(connection);
}

}  // namespace

}  // namespace edits

void UcConnAltRepair() {
  using namespace edits;
  if (AltGetDepth() == 0) return ComErrExpectAlt(64654, 1);
  Repair repair = bringConnectionsIn();
  if (repair.tidy) host::forgetInMap();

  const ScratchConn connection;
  for (AltView entry : editEntries(kKindConnection)) {
    if (entry.flags & kAltDeleted) {
      repair.fromStored = false;
      continue;
    }
    const bool isAsStored = !isNew(entry) && !(entry.flags & (int{kAltLoaded} | kAltRejoined));
    if (isAsStored && !repair.concerns(latestConn(entry.id), *ConnGetPtr(entry.id))) {
      if (isDragging()) AltStore(&entry, ConnGetPtr(entry.id));  // it may be back where it was
      continue;
    }
    if (repair.fromStored && isAsStored) {
      ConnGet(entry.id, connection.get());
    } else {
      AltLoad(entry.index, &entry, connection.get());
    }
    if (connection->cornerCount < 2) continue;
    const DbCrn &from = connection->corner[0], &to = connection->corner[lastCorner(*connection)];
    const bool fromStays = keepsEndVia(fromPin(*connection), from, from.layer);
    const bool toStays = keepsEndVia(toPin(*connection), to, (&to)[-1].layer);
    ConnOneRepair(connection.get());
    if (repair.tidy) {
      int crossing;
      connReduce(connection.get());
      ConnUnwind(connection.get(), 0, lastCorner(*connection), &crossing);
    }
    if (!fromStays) dropViaAtFromEnd(*connection);
    if (!toStays) dropViaAtToEnd(*connection);
    openEndsBesidePads(*connection);
    AltStore(&entry, connection.get());
  }
}
