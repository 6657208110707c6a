/*
 * Tells from the board's records whether a probed object still exists and which net it stands for.
 * isThere checks the id against the count of its kind, then the pin against the object's parts,
 * then the uid. That order matters, because the parts and the uid are read from the record that
 * the id selects. probedNet passes this check before it reads anything.
 */
#include "editor/views/probed_objects.h"

#include "zibdb.h"

int probedCount(int kind) {
  const dbView& header = boardHeader();
  switch (kind) {
    case kKindLayer:
      return header.layerCount;
    case kKindPadstack:
      return header.padstackCount;
    case kKindFootprint:
      return header.footprintCount;
    case kKindPackage:
      return header.packageCount;
    case kKindComponent:
      return header.componentCount;
    case kKindNet:
      return header.netCount;
    case kKindConnection:
      return header.connectionCount;
    case kKindObstacle:
      return header.obstacleCount;
    case kKindText:
      return header.textCount;
    case kKindReport:
      return header.reportCount;
    case kKindError:
      return header.errorCount;
    // A count of 0 makes isThere refuse every id of an unknown kind.
    default:
      return 0;
  }
}

int partsOf(int kind, int id) {
  switch (kind) {
    case kKindPadstack:
      return boardHeader().layerCount;
    case kKindFootprint:
      return SymPads(id);
    case kKindPackage:
      return PackPads(id);
    case kKindComponent: {
      const int footprint = CompGetPtr(id)->footprint;
      // A footprint number outside the table counts as no pads, so SymPads is not asked about it.
      return footprint >= 1 && footprint <= boardHeader().footprintCount ? SymPads(footprint) : 0;
    }
    case kKindConnection: {
      const DbConn* connection = ConnGetPtr(id);
      // The parts are the stretches between corners: 4 corners make 3.
      return connection ? std::max(connection->cornerCount - 1, 0) : 0;
    }
    default:
      return 0;
  }
}

int identityOf(int kind, int id) {
  switch (kind) {
    case kKindComponent:
      return CompGetPtr(id)->uid;
    case kKindNet:
      return NetGetPtr(id)->uid;
    case kKindObstacle:
      return ObsGetPtr(id)->uid;
    // No uid is known for other kinds, so isThere accepts them only when the probe carries uid 0.
    default:
      return 0;
  }
}

bool isThere(const ProbedObject& object) {
  if (object.id < 1 || object.id > probedCount(object.kind)) return false;
  // Pin 0 means the whole object and needs no parts.
  if (object.pin < 0 || (object.pin > 0 && object.pin > partsOf(object.kind, object.id)))
    return false;
  return object.uid == 0 || object.uid == identityOf(object.kind, object.id);
}

int probedNet(int vias) {
  if (!Ui || !isThere(Ui->probed)) return 0;
  const ProbedObject& probed = Ui->probed;
  if (probed.kind == kKindNet) return probed.id;
  if (probed.kind == kKindConnection) return ConnGetPtr(probed.id)->net;
  // Another component gives 0, even when one of its pins is probed.
  const bool isVia = probed.kind == kKindComponent && FrViaIsFreeVia(probed.id, vias);
  return isVia ? FrViaGetNetId(probed.id) : 0;
}
