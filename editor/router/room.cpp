/*
 * Judges whether a via may stand at a place. viaMayStand weighs what cannot be moved and asks
 * isOnOwnPad about pads of the via's own net; isFreeForVia gathers other copper layer by layer
 * with the disc from viaRadius; ownViaAt looks for one already there. The answers come from the
 * display list and the maze, so both must be up to date.
 */
#include "editor/router/room.h"

#include "zibdb/edit_level.h"

int viaRadius(int padstack, int layer) {
  if (padstack == 0) return 0;
  const ViaShape shape = viaShape(padstack, layer);
  // The disc has to reach a square's corners at any angle: a half side of 10 gives 14.14, rounded
  // up to 15.
  return shape.square ? truncated(std::ceil(shape.radius * std::numbers::sqrt2)) : shape.radius;
}

bool isOnViaGrid(Point at) {
  const int grid = boardHeader().viaGrid;
  // Without a grid every place passes, and the remainder is never taken by zero.
  return grid <= 0 || (at.x % grid == 0 && at.y % grid == 0);
}

bool isOnOwnPad(int padstack, Point at, int net) {
  ObjList near;
  for (const int layer : routingLayers) {
    const ViaShape via = viaShape(padstack, layer);
    if (!via) continue;
    MapCollide(at, at, kViaClass, layer, via.reach(), false, near);
    for (const int index : near) {
      const UrObjEntry& entry = UrObj(index);
      if (entry.kind != kPadEntry || entry.net != net) continue;
      const PlacedPad pad(latestComp(entry.id), entry.sub);
      const std::optional<Figure> copper = pad ? pad.figure(layer) : std::nullopt;
      if (!copper || (pad.flags & kPadViasUnder)) continue;
      // A free via is listed as a pad but keeps the spacing between vias.
      const int spacing =
          objSpacing(layer, kViaClass, net, pad.isFreeVia ? kViaClass : kPadClass, net);
      if (isTooClose(gap(via.figure(at), *copper), spacing)) return true;
    }
  }
  return false;
}

int ownViaAt(Point at, int self) {
  const int net = UrObj(self).net;
  ObjList there;
  for (const int layer : routingLayers) {
    ObjMapGetBlock(at, layer, there);
    for (const int index : there) {
      const UrObjEntry& entry = UrObj(index);
      // Net 0 finds nothing, or tracks without a net would count as connected.
      if (index == self || entry.kind != kConnectionEntry || net == 0 || entry.net != net) continue;
      for (const DbCrn& corner : cornersOf(latestConn(entry.id)))
        if (corner.via && placeOf(corner) == at) return corner.via;
    }
  }
  return 0;
}

bool viaMayStand(int padstack, Point at, int net) {
  const Cell cell = cellOf(at);
  // The bounds come first, so that ViaCellGet is asked only about cells inside the map.
  return allCells().grown(-2).holds(cell) && !(ViaCellGet(cell, padstack) & kViaInObstacle) &&
         !isOnOwnPad(padstack, at, net);
}

bool isFreeForVia(int padstack, Point at, int self) {
  return std::ranges::all_of(routingLayers, [&](int layer) {
    const int radius = viaRadius(padstack, layer);
    return radius == 0 || GatherIsEmpty(at, at, kViaClass, layer, radius, self);
  });
}

std::vector<AltView> mappedConnectionsOfEdit() {
  std::vector<AltView> entries = editEntries(kKindConnection);
  std::erase_if(entries, [](const AltView& entry) {
    // Index 0 is the list's head, so it names no connection.
    return entry.obj == 0 || (entry.flags & (kAltCreated | kAltDeleted));
  });
  return entries;
}
