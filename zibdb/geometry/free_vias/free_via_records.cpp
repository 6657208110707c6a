// Free vias and test points as records: components with one pad, on which connections end as on
// any other.
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/geometry.h"
#include "zibdb/overlay.h"

namespace {

void checkId(int id, int code) {
  // Ids count from 1. The caller's code is what gets reported, so each function can be told apart
  // by its own.
  const int count = requireDb(5230254, 30).header.freeViaComponentCount;
  if (id < 1 || id > count) ComErrInt(code, id);
}

/// Whether the connection comes to the component on a layer.
bool isRoutedAt(const DbConn& connection, int component) {
  const int segments = connection.cornerCount - 1;
  if (segments < 1) return false;
  // The layer of a segment stands at the corner it begins at, so the last one is read from the
  // corner before the end: with 4 corners, from corner[2]. Layer 0 means not routed.
  return (connection.fromComp == component && connection.corner[0].layer != 0) ||
         (connection.toComp == component && connection.corner[segments - 1].layer != 0);
}

}  // namespace

int FrViaCreate() { return CompCreate(); }

void FrViaDelete(int id) {
  checkId(id, 5230130);
  CompDelete(id);
}

void FrViaGet(int id, DbComp* component) {
  checkId(id, 5230131);
  CompGet(id, component);
}

const DbComp* FrViaGetPtr(int id) {
  checkId(id, 5230132);
  return CompGetPtr(id);
}

void FrViaPut(int id, DbComp* component) {
  checkId(id, 5230133);
  // Done before storing, so the record goes in with the kind and name its padstack calls for. The
  // caller's component is changed too.
  FrViaMatchViaFlag(id, component, 0, nullptr, nullptr);
  CompPut(id, component);
}

int FrViaFind(const char* name) { return CompFind(name); }
int FrViaFindUID(int uid) { return CompFindUID(uid); }
int FrViaSort(int id) { return CompSort(id); }

int FrViaSymNext(int id, int footprint) {
  checkId(id, 5230134);
  if (footprint < 1 || footprint > activeDb->header.footprintCount) ComErrInt(5230135, footprint);
  return CompSymNext(id, footprint);
}

int FrViaGetPinPadstack(int id) {
  // The range is checked only at depth 0; within an edit level the id is passed on as it is.
  if (AltGetDepth() == 0) checkId(id, 5230130);
  return CompGetPinPadstack(id, 1);
}

int FrViaConnFirst(int id) {
  requireDb(5230274, 379);
  checkId(id, 5230077);
  return ConnCompFirst(id);
}

int FrViaConnNext(int id, int connection) {
  const int connections = requireDb(5230277, 395).header.connectionCount;
  checkId(id, 5230079);
  // One past the last connection is still accepted.
  if (connection < 1 || connection > connections + 1) ComErrInt(5230078, connection);
  return ConnCompNext(id, connection);
}

int FrViaIsFreeVia(int component, int kindMask) {
  if (component == 0) return 0;
  if (AltGetDepth() == 0) checkId(component, 5230150);
  const auto* record = static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  // A mask of 0 asks for either kind.
  return (record->freeVia & (kindMask != 0 ? kindMask : kFreeViaOrTestPoint)) != 0;
}

int FrViaGetKind(int id) {
  checkId(id, 5230130);
  DbComp component;
  AltGet(kKindComponent, id, &component);
  // Works on a copy, so the component's record keeps its kind even if the padstack calls for
  // another, which is then the one returned. The footprint, however, may be stored anew by this.
  FrViaMatchViaFlag(id, &component, 0, nullptr, nullptr);
  return component.freeVia;
}

int FrViaGetFootprint(int id) {
  checkId(id, 5230130);
  return FrViaPadstackFootprint(FrViaGetPinPadstack(id));
}

int FrViaGetNetId(int id) {
  requireDb(5230254, 416);
  checkId(id, 5230057);
  if (!FrViaIsFreeVia(id, kFreeViaOrTestPoint)) return 0;
  // The first connection speaks for all of them; without one the net is 0.
  const int connection = ConnCompFirst(id);
  return connection != 0 ? ConnGetPtr(connection)->net : 0;
}

int FrViaGetCount(int net, int kindMask) {
  const dbView& header = requireDb(5230254, 440).header;
  if (net < 0 || net > header.netCount) ComErrInt(5230948, net);
  int found = 0;
  for (int id = 1; id <= header.freeViaComponentCount; ++id) {
    // Net 0 counts the free vias of all nets, including those without a connection.
    if (FrViaIsFreeVia(id, kindMask) && (net == 0 || FrViaGetNetId(id) == net)) ++found;
  }
  return found;
}

int FrViaIsUnrouted(int id) {
  if (id == 0) return 0;
  checkId(id, 5230120);
  if (!FrViaIsFreeVia(id, kFreeViaOrTestPoint)) return 0;
  // One routed connection is enough to answer 0. A free via without connections passes the loop
  // and counts as unrouted.
  for (int next = FrViaConnFirst(id); next != 0; next = FrViaConnNext(id, next)) {
    if (isRoutedAt(*static_cast<const DbConn*>(AltGetPtr(kKindConnection, next)), id)) return 0;
  }
  return 1;
}
