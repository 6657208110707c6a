/*
 * Sorts the copper of a merged board by net and by the side it came from, and finds the nets to
 * which the file adds nothing. The constructor does the work. It collects routes, free vias and
 * the pins that have left their net or place, and then compares the two sides of each net. read()
 * cuts a route back by those leavers, and readNew() also takes out what inBoth_ lists, so the
 * queries rest on what the constructor has filled in.
 */
#include "zibdb/core/merge/sides_of_nets.h"

#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

namespace {

// A track owns the corners from its own up to nextCorner(), so the layer goes from that whole run,
// not just from its first corner.
void takeOut(const RouteParts& parts, DbConn& route) {
  for (const int i : parts.vias) route.corner[i].via = 0;
  for (const int i : parts.tracks)
    for (int k = i, end = nextCorner(route, i); k < end; ++k) route.corner[k].layer = 0;
}

/// Those that no track of the route reaches.
void dropLoneVias(DbConn& route) {
  // A corner's layer is that of the track leaving it, so `before` is the track arriving. With
  // layers 0, 1, 0, 0 the vias at corners 0 and 3 go. Those at 1 and 2 stay, for the track between
  // them touches both.
  int before = 0;
  for (DbCrn& corner : std::span(route.corner, size_t(route.cornerCount))) {
    if (before == 0 && corner.layer == 0) corner.via = 0;
    before = corner.layer;
  }
}

/// Whether the end that leads to the pin is routed.
bool hasTrackAt(Pin pin, const DbConn& route) {
  // The last corner starts no track, so the far end is judged by the last but one. A route with a
  // single corner gives -1 there and counts as unrouted.
  const int corner = pin == fromPin(route) ? 0 : route.cornerCount - 2;
  return corner >= 0 && route.corner[corner].layer != 0;
}

/// Whether tracks that end where the pad was have lost it: it may still cover its former centre.
bool hasLeft(const PlacedPad& now, const PlacedPad& there) {
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    // Layers where the pad had no copper before can not have lost any.
    if (!carriesTracks(layer) || !there.figure(layer)) continue;
    const std::optional<Figure> copper = now.figure(layer);
    // One layer is enough: the pad has no copper there now, or its copper no longer touches the
    // old centre.
    if (!copper || gap(Figure::disc(there.at), *copper) != 0) return true;
  }
  return false;
}

}  // namespace

SidesOfNets::SidesOfNets(Merging& merge) : merge_(merge) {
  const Origins& origins = merge.origins;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& route = *ConnGetPtr(id);
    NetSides& net = nets[route.net];
    bool leadsElsewhere = false;  // to a pin of the board that stays in another net
    eachEnd(route, [&](Pin pin) {
      if (origins.speaksFor(pin)) return;
      // A former connection is the board's own, so just those of the file can be in the wrong net
      // here.
      const bool isElsewhere = !origins.isFormer(id) && origins.netNow(pin) != route.net;
      // A pin that the file lacks makes the whole route outdated. One that the file has is noted
      // as a leaver instead, so that read() can cut the route there and keep the rest.
      if (!origins.isOfFile(pin.component))
        leadsElsewhere |= isElsewhere;
      else if (isElsewhere)
        net.sides[kFile].addLeaver(pin, PlacedPad(*CompGetPtr(pin.component), pin.pad));
    });
    net.isPartial |= leadsElsewhere || origins.isShared(route.net);
    // Outdated routes stay out of `routes`, so compare() never reads them. Their free vias still
    // count as copper of the net below.
    NetSides::Copper& copper = net.sides[sideOf(id)];
    (leadsElsewhere ? outdated : copper.routes).push_back(id);
    eachEnd(route, [&](Pin pin) {
      if (isFreeVia(pin.component)) copper.vias.insert(pin.component);
    });
  }
  // Both must come before compare(): it reads routes without their leavers, and addRoutedVias()
  // asks which vias have moved.
  readPins(), findMovedVias();
  for (auto& [net, sides] : nets) {
    compare(net, sides);
    if (sides.isAlike) continue;
    for (const Side side : {kBoard, kFile}) dropDeletedVias(net, side);
  }
}

void SidesOfNets::readPins() {
  const Origins& origins = merge_.origins;
  std::set<int> withPins, withComers, withPartsBack, withOthers;
  origins.eachPinInNets([&](Pin pin, int) {
    if (!isFreeVia(pin.component)) withPins.insert(origins.netNow(pin));
    const PlacedPad *const before = origins.formerPlace(pin), *inFile = origins.placeInFile(pin);
    const int net = origins.netNow(pin), formerNet = origins.netBefore(pin);
    const bool hasMoved = before && origins.hasMoved(pin);
    const PlacedPad now(*CompGetPtr(pin.component), pin.pad);
    // The file's tracks end where the file had the pad. If the pad as it is now does not cover
    // that place, they are cut there.
    if (inFile && net != 0 && hasLeft(now, *inFile)) nets[net].sides[kFile].addLeaver(pin, *inFile);
    if (isFreeVia(pin.component) || (net == formerNet && !hasMoved)) return;
    if (net != 0) {
      withComers.insert(net);
      if (isBack(pin.component))
        withPartsBack.insert(net);
      else if (!before || hasMoved || formerNet != 0)
        withOthers.insert(net);
    }
    // The same for the board's tracks: they lose the pin if it has changed nets, or if its pad has
    // gone from the place where they end.
    if (formerNet != 0 && before && (net != formerNet || hasLeft(now, *before)))
      nets[formerNet].sides[kBoard].addLeaver(pin, *before);
  });
  for (auto& [id, net] : nets) {
    if (withComers.contains(id))
      net.pins =
          withPartsBack.contains(id) && !withOthers.contains(id) ? Pins::kSomeBack : Pins::kSomeNew;
    else if (net.sides[kBoard].hasLeavers && !withPins.contains(id))
      net.pins = Pins::kNoneLeft;
  }
}

/// Whether the board has deleted the part, and the file still has it.
bool SidesOfNets::isBack(int part) const {
  return areOfCopy() && merge_.origins.isNewPart(part) &&
         merge_.deletions.hasHad(kBoard, CompGetPtr(part)->uid);
}

void SidesOfNets::findMovedVias() {
  for (const auto& [own, inFile] : merge_.uidsInFile) {
    // Vias whose uid is the same on both sides need no entry. For the others both parts are looked
    // up on the board, and both ids are kept, so that a route of either side finds its own via.
    const int via = own != inFile ? CompFindUID(own) : 0, there = via ? CompFindUID(inFile) : 0;
    if (there != 0 && isFreeVia(via) && isFreeVia(there)) movedVias_.insert({via, there});
  }
}

/// Those to which `rest` leads, which only this side has of that connection. One that has moved
/// goes with any track.
void SidesOfNets::addRoutedVias(int connection, const DbConn& rest, std::set<int>& vias) const {
  eachEnd(rest, [&](Pin pin) {
    const bool hasMoved = movedVias_.contains(pin.component);
    // The track to a moved via may be missing from `rest`, as the other side can have it too. So
    // such a via is looked for in the whole connection.
    if (isFreeVia(pin.component) && hasTrackAt(pin, hasMoved ? *ConnGetPtr(connection) : rest))
      vias.insert(pin.component);
  });
}

bool SidesOfNets::hasDeleted(Side side, int via) const {
  return merge_.deletions.hasDeleted(side, merge_.changeOf(CompGetPtr(via)->uid, kPlace));
}

void SidesOfNets::dropDeletedVias(int net, Side side) {
  NetSides::Copper& copper = nets.at(net).sides[side];
  // stitches() returns a list of its own, so vias can be erased from the set meanwhile. It needs
  // the routedVias that compare() fills in, or vias with tracks would count as stitches.
  for (const int via : stitches(net, side))
    if (hasDeleted(otherThan(side), via)) copper.vias.erase(via), deletedVias.insert(via);
}

std::vector<int> SidesOfNets::stitches(int net, Side side) const {
  std::vector<int> vias;
  const NetSides::Copper& copper = nets.at(net).sides[side];
  for (const int via : copper.vias)
    if (areOfCopy() && isNewVia(net, side, via) && !copper.routedVias.contains(via))
      vias.push_back(via);
  return vias;
}

bool SidesOfNets::hasTracks(int net, Side side) const {
  return std::ranges::any_of(nets.at(net).sides[side].routes,
                             [](int id) { return hasTrack(*ConnGetPtr(id)); });
}

bool SidesOfNets::hasChanged(int net, Side side) const {
  // Without a common past nothing tells what has changed: the board never counts as changed, and
  // the file does as soon as it has a track.
  if (!areOfCopy()) return side == kFile && hasTracks(net, side);
  const int32_t uid = NetGetPtr(net)->uid;
  const Changed tracks = merge_.changeOf(uid, kTracks), locks = merge_.changeOf(uid, kTrackLocks);
  if (side == kBoard) return tracks.onBoard;
  // `isNew` comes from compare(). So the file's side is to be asked after that, while the board's
  // answer above does not depend on it.
  return tracks.inFile || (locks.inFile && !locks.onBoard && !nets.at(net).sides[kBoard].isNew);
}

bool SidesOfNets::keepsPins(int net) const {
  const Origins& origins = merge_.origins;
  bool keeps = false;
  origins.eachPinInNets([&](Pin pin, int in) {
    // Once a pin is found the others are skipped, or the assignment below would overwrite the
    // result.
    if (keeps || in != net || origins.netNow(pin) != net || !origins.isOfFile(pin.component))
      return;
    const PlacedPad* const inFile = origins.placeInFile(pin);
    const PlacedPad now(*CompGetPtr(pin.component), pin.pad);
    keeps = !origins.speaksFor(pin) || (inFile && !isSamePlace(now.at, inFile->at));
  });
  return keeps;
}

CopperThere SidesOfNets::padsOnlyOf(Side side, int net) const {
  const NetSides& of = nets.at(net);
  CopperThere pads(of.isPartial);
  // The file has pads of its own only if pins have come to the net, and the board only if the net
  // goes on beyond the file. Otherwise the walk over the pins is spared.
  if (side == kFile ? !of.hasComers() : !of.isPartial) return pads;
  const Origins& origins = merge_.origins;
  origins.eachPinInNets([&](Pin pin, int in) {
    if (in != net || isFreeVia(pin.component)) return;
    if (side == kFile ? !origins.isNewPart(pin.component) : origins.isOfFile(pin.component)) return;
    const PlacedPad placed(*CompGetPtr(pin.component), pin.pad);
    pads.add(placed.at, placed.padstack);
  });
  return pads;
}

void SidesOfNets::compare(int net, NetSides& sides) {
  const int32_t uid = NetGetPtr(net)->uid;
  const Changed tracks = merge_.changeOf(uid, kTracks), locks = merge_.changeOf(uid, kTrackLocks);
  const auto& [board, file] = sides.sides;
  const bool hasSamePins = !sides.hasComers() && !board.hasLeavers && !file.hasLeavers;
  // The quick way out: nothing has changed by the records of either side, so no route has to be
  // read. Nets that leave here get no entries in inBoth_ and no routedVias.
  sides.isAlike = tracks.isAlike && locks.isAlike && board.vias == file.vias && hasSamePins &&
                  !sides.isPartial && !file.routes.empty();
  if (sides.isAlike) return;
  const ScratchConn route;
  CopperThere copper[] = {padsOnlyOf(kBoard, net), CopperThere(sides.isPartial)};
  // The copper of both sides has to be complete before the next loop, which holds each route
  // against that of the other side.
  for (const Side side : {kBoard, kFile}) {
    for (const int id : sides.sides[side].routes) read(id, *route), copper[side].add(*route);
    for (const int via : sides.sides[side].vias) {
      const PlacedPad placed(*CompGetPtr(via), 1);
      copper[side].add(placed.at, placed.padstack);
    }
  }
  bool hasNewVia = false;  // a free one
  for (const Side side : {kBoard, kFile}) {
    NetSides::Copper& own = sides.sides[side];
    for (const int id : own.routes) {
      read(id, *route);
      // This has to be set before readNew(), which takes these parts out of the route.
      inBoth_[id] = copper[otherThan(side)].partsOf(*route);
      // `|=` calls readNew() even when isNew is already true. That matters, for it leaves in
      // `route` just what this side alone has, and the next line needs that.
      own.isNew |= readNew(id, *route);
      addRoutedVias(id, *route, own.routedVias);
    }
    for (const int via : own.vias) {
      const PlacedPad placed(*CompGetPtr(via), 1);
      hasNewVia |= !copper[otherThan(side)].hasVia(placed.at, placed.padstack);
    }
  }
  const bool bringsLocks = areOfCopy() && locks.inFile && !locks.isAlike;
  // The second chance: records may differ while the copper is the same. Locks that the file has
  // changed still make a difference, unless the board has changed its tracks.
  sides.isAlike = hasSamePins && !board.isNew && !file.isNew && !hasNewVia &&
                  (!bringsLocks || hasChanged(net, kBoard));
}

bool SidesOfNets::read(int connection, DbConn& route) const {
  ConnGet(connection, &route);
  const NetSides::Copper& side = nets.at(route.net).sides[sideOf(connection)];
  if (!side.hasLeavers) return false;
  // The ends are let go even if no track is cut, in which case the result is still false.
  if (side.leavers.has(fromPin(route))) setFromPin(route, {});
  if (side.leavers.has(toPin(route))) setToPin(route, {});
  if (!side.leavers.cutFrom(route)) return false;
  // Cutting tracks can leave vias that nothing reaches any more.
  dropLoneVias(route);
  return true;
}

bool SidesOfNets::readNew(int connection, DbConn& route) const {
  read(connection, route);
  takeOut(inBoth(connection), route);
  return hasTrack(route) || hasVia(route);
}

const RouteParts& SidesOfNets::inBoth(int connection) const {
  // Connections that compare() has not read have nothing in common with the other side, as far as
  // this tells. readNew() then gives all that read() leaves of them.
  static const RouteParts kNone;
  const auto parts = inBoth_.find(connection);
  return parts != inBoth_.end() ? parts->second : kNone;
}
