#include "zibdb/core/merge/former_nets.h"

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/rounding.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/geometry.h"
#include "zibdb/same_copper.h"
#include "zibdb/saved_links.h"
#include "zibdb/scratch.h"

namespace {

constexpr ObstacleKinds kNetCopper = kDrawnCopper | kindSet(kObsCopperPour);

bool isFreeVia(int component) { return CompGetPtr(component)->freeVia & kFreeViaOrTestPoint; }

template <class Visit>
void eachEnd(const DbConn& connection, Visit visit) {
  if (connection.fromComp != 0) visit(Pad{connection.fromComp, connection.fromPin});
  if (connection.toComp != 0) visit(Pad{connection.toComp, connection.toPin});
}

/// Of what lies on the board.
template <class Visit>
void eachPad(Visit visit) {
  for (int id = 1; id <= activeDb->header.componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (component.flags & kCompNotPlaced) continue;
    for (int pin = 1; pin <= padCountOf(component); ++pin) visit(Pad{id, pin});
  }
}

int netIn(const std::map<Pad, int>& nets, Pad pad) {
  const auto net = nets.find(pad);
  return net != nets.end() ? net->second : 0;
}

/// Enough to know it again.
std::array<int, 5> drawingOf(const DbObs& drawn) {
  return {drawn.kind, drawn.layer, drawn.cornerCount, drawn.corner[0].x, drawn.corner[0].y};
}

void takeOut(const RouteParts& parts, DbConn& route) {
  for (const int i : parts.vias) route.corner[i].via = 0;
  for (const int i : parts.tracks)
    for (int k = i, end = nextCorner(route, i); k < end; ++k) route.corner[k].layer = 0;
}

void report(const CopperClearing& clearing) {
  for (const std::string& line : clearing.lines()) reportMerge("%s", line.c_str());
}

}  // namespace

FormerNets::FormerNets()
    : connections_(activeDb->header.connectionCount),
      components_(activeDb->header.componentCount) {}

void FormerNets::noteUpdate(int component) {
  const DbComp& record = *CompGetPtr(component);
  updatedParts_[component] = {record.x, record.y};
  for (int pin = 1; pin <= padCountOf(record); ++pin)
    updated_.emplace(Pad{component, pin}, PlacedPad(record, pin));
}

void FormerNets::noteDrawing(const DbObs& drawn, bool isNew) {
  if (isAmong(kNetCopper, drawn.kind)) drawnByFile_.emplace(drawingOf(drawn), isNew);
}

/// A library says nothing of them.
bool FormerNets::fileHasNets() const { return !netInFile_.empty(); }

void FormerNets::readNets() {
  for (int id = 1; id <= activeDb->header.connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    const bool isOfBoard = id <= connections_;
    eachEnd(connection, [&](Pad pad) {
      (isOfBoard ? netOnBoard_ : netInFile_)[pad] = connection.net;
      if (isOfBoard && !isFreeVia(pad.first) && !isOfFile(pad.first))
        shared_.insert(connection.net);
    });
    if (!isOfBoard && hasTrack(connection)) routedByFile_.insert(connection.net);
  }
}

/// What both have stays as the board has it.
void FormerNets::dropWhatIsThere() {
  std::map<int, std::vector<int>> ofFile;
  for (int id = connections_ + 1; id <= activeDb->header.connectionCount; ++id)
    ofFile[ConnGetPtr(id)->net].push_back(id);
  std::vector<int> copies;
  for (const auto& [net, connections] : ofFile) {
    const Net former = formerNet(net);
    const CopperThere& there = there_[net] = copperThere(former);
    const bool isShared = shared_.contains(net);
    if (!isShared && !former.hasLeavers && haveSameCopper(net, former.connections, connections))
      alike_.insert(net);
    for (const int id : connections) {
      if (alike_.contains(net) || (isShared && !reduceToNew(id, there)))
        copies.push_back(id);
      else
        changedByFile_.insert(net);
    }
  }
  for (const int id : copies)
    eachEnd(*ConnGetPtr(id), [this](Pad pad) {
      if (isFreeVia(pad.first) && pad.first > components_) goneVias_.insert(pad.first);
    });
  deleteRecords(kKindConnection, copies);
}

/// Less what leaves with its pins.
CopperThere FormerNets::copperThere(const Net& former) const {
  CopperThere there;
  const ScratchConn route;
  for (const int id : former.connections) {
    ConnGet(id, route.get());
    former.leavers.cutFrom(*route);
    there.add(*route);
  }
  for (const std::set<Pad>* pads : {&former.parts, &former.vias})
    for (const Pad& pad : *pads) {
      if (isOfFile(pad.first) && !isFreeVia(pad.first)) continue;
      const PlacedPad placed(*CompGetPtr(pad.first), pad.second);
      there.add(placed.at, placed.padstack);
    }
  return there;
}

/// Leaves a connection of the file what the net does not have yet. False: that is nothing.
bool FormerNets::reduceToNew(int connection, const CopperThere& there) {
  const ScratchConn route;
  ConnGet(connection, route.get());
  ConnOneRepair(route.get());
  takeOut(there.partsOf(*route), *route);
  bool isNew = hasTrack(*route) || hasVia(*route);
  const auto check = [&](int16_t& component, int16_t& pin) {
    const Pad pad{component, pin};
    if (component == 0 || netIn(netOnBoard_, pad) == route->net) return;
    const PlacedPad placed(*CompGetPtr(component), pin);
    if (!isFreeVia(component) || component <= components_ ||
        !there.hasVia(placed.at, placed.padstack)) {
      isNew = true;
    } else {
      goneVias_.insert(component);
      component = pin = 0;
    }
  };
  check(route->fromComp, route->fromPin), check(route->toComp, route->toPin);
  if (isNew) ConnPut(connection, route.get());
  return isNew;
}

// ----------------------------------------------------------------- what is whose, and what is new

bool FormerNets::isOfFile(int component) const {
  return component > components_ || updatedParts_.contains(component);
}

/// Or has another shape.
bool FormerNets::hasMoved(Pad pad) const {
  const PlacedPad &before = updated_.at(pad), now(*CompGetPtr(pad.first), pad.second);
  return !isSamePlace(now.at, before.at) || now.padstack != before.padstack;
}

/// A pin that the file has in no net stays in a shared one: there it may be the only one of the
/// file.
int FormerNets::netNow(Pad pad) const {
  const int onBoard = netIn(netOnBoard_, pad);
  if (!isOfFile(pad.first) || !fileHasNets()) return onBoard;
  const int inFile = netIn(netInFile_, pad);
  return inFile == 0 && shared_.contains(onBoard) ? onBoard : inFile;
}

FormerNets::Origin FormerNets::originOf(Pad pad) const {
  if (!isOfFile(pad.first)) return Origin::kBoard;
  const bool isAsBefore =
      updated_.contains(pad) && !hasMoved(pad) && netNow(pad) == netIn(netOnBoard_, pad);
  return isAsBefore ? Origin::kBoth : Origin::kFile;
}

FormerNets::Origin FormerNets::originOf(const DbObs& drawn, int component) const {
  if (component != 0) {
    if (!isOfFile(component)) return Origin::kBoard;
    const auto before = updatedParts_.find(component);
    const DbComp& now = *CompGetPtr(component);
    return before != updatedParts_.end() && isSamePlace(before->second, {now.x, now.y})
               ? Origin::kBoth
               : Origin::kFile;
  }
  const auto inFile = drawnByFile_.find(drawingOf(drawn));
  if (inFile == drawnByFile_.end()) return Origin::kBoard;
  return inFile->second ? Origin::kFile : Origin::kBoth;
}

// ------------------------------------------------------------------- copper that keeps off another

/// Drawn copper in its places.
template <class Visit>
void FormerNets::eachDrawing(Visit visit) const {
  const auto isCopper = [](const DbObs& drawn) {
    return isAmong(kDrawnCopper, drawn.kind) && isRoutingLayer(drawn.layer);
  };
  const ScratchObs placed;
  for (const auto& [id, component] : placedObstacles(isCopper)) {
    if (component != 0 && CompGetPtr(component)->flags & kCompNotPlaced) continue;
    const DbObs& drawn = *ObsGetPtr(id);
    const int pin = tiedPinOf(drawn), net = pin ? netNow({component, pin}) : drawn.net;
    placeObstacle(drawn, component, placed.get());
    visit(originOf(drawn, component), shapeOf(*placed), std::max(net, 0), drawn);
  }
}

void FormerNets::claimRoom() {
  eachDrawing([&](Origin origin, const ObstacleShape& shape, int net, const DbObs&) {
    if (origin == Origin::kBoard) stays_.add(shape, net);
    if (origin == Origin::kFile) comes_.add(shape, net);
  });
  eachPad([&](Pad pad) {
    const Origin origin = originOf(pad);
    if (isFreeVia(pad.first)) return;
    if (origin == Origin::kBoard) stays_.add(pad, netNow(pad));
    if (origin == Origin::kFile) comes_.add(pad, netNow(pad));
  });
}

/// They may be too large for their places among the file's own copper.
void FormerNets::clearOtherVias() {
  if (otherVias_.empty()) return;
  CopperClearing others("other copper of the file", "Other copper of the file");
  const auto isOther = [&](Point at) { return otherVias_.contains({at.x, at.y}); };
  std::vector<Pad> vias;
  eachPad([&](Pad pad) {
    const DbComp& part = *CompGetPtr(pad.first);
    if (!isOfFile(pad.first)) return;
    if (isFreeVia(pad.first) && isOther({part.x, part.y}))
      vias.push_back(pad);
    else
      others.add(pad, netNow(pad));
  });
  const ScratchConn route;
  std::vector<int> routes;
  for (int id = 1; id <= activeDb->header.connectionCount; ++id) {
    ConnGet(id, route.get());
    const bool isOfBoard = id <= connections_;
    if (isOfBoard && !alike_.contains(route->net) && !shared_.contains(route->net)) continue;
    for (DbCrn& corner : std::span(route->corner, size_t(route->cornerCount))) {
      if (isOfBoard || corner.via == 0 || !isOther(placeOf(corner))) continue;
      corner.via = 0;
      if (routes.empty() || routes.back() != id) routes.push_back(id);
    }
    others.add(*route, route->net);
  }
  for (const Pad& via : vias) {
    if (others.clear(via, netNow(via)))
      goneVias_.insert(via.first);
    else
      others.add(via, netNow(via));
  }
  for (const int id : routes) {
    others.clearVias(id);
    others.add(*ConnGetPtr(id), ConnGetPtr(id)->net);
  }
  report(others);
}

void FormerNets::clearFile() {
  clearOtherVias();
  eachPad([&](Pad pad) {
    if (!isFreeVia(pad.first) || originOf(pad) != Origin::kFile) return;
    const int net = netNow(pad);
    const PlacedPad placed(*CompGetPtr(pad.first), pad.second);
    if (goneVias_.contains(pad.first) || there_[net].hasVia(placed.at, placed.padstack)) return;
    if (stays_.clear(pad, net))
      goneVias_.insert(pad.first);
    else
      comes_.add(pad, net);
  });
  const ScratchConn route;
  for (int id = connections_ + 1; id <= activeDb->header.connectionCount; ++id) {
    const CopperThere& there = there_[ConnGetPtr(id)->net];
    stays_.clear(id, there.partsOf(*ConnGetPtr(id)));
    ConnGet(id, route.get());
    takeOut(there.partsOf(*route), *route);
    comes_.add(*route, route->net);
  }
}

/// Less its nets.
void FormerNets::clearBoard() {
  eachPad([&](Pad pad) {
    const int net = netNow(pad);
    if (originOf(pad) != Origin::kBoard || (isFreeVia(pad.first) && net != 0)) return;
    if (comes_.clear(pad, net)) goneVias_.insert(pad.first);
  });
  eachDrawing([&](Origin origin, const ObstacleShape& shape, int net, const DbObs& drawn) {
    if (origin != Origin::kBoard || !comes_.touching().meets(shape, net)) return;
    comes_.warn(std::string(" touches the copper \"") + NameStr(drawn.name) + "\"", shape.start);
  });
}

// ------------------------------------------------------------------------------------------- nets

FormerNets::Net FormerNets::formerNet(int net) const {
  Net former;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    if (id > connections_) continue;
    former.connections.push_back(id);
    former.isRouted |= hasTrack(*ConnGetPtr(id));
    eachEnd(*ConnGetPtr(id), [&](Pad pad) {
      const bool isOnlyHere = isFreeVia(pad.first) && !updated_.contains(pad);
      (isOnlyHere ? former.vias : former.parts).insert(pad);
    });
  }
  for (const Pad& pad : former.parts) {
    const auto before = updated_.find(pad);
    const bool stays = before == updated_.end() || netNow(pad) == net;
    former.keepsPins |= stays;
    if (before == updated_.end() || (stays && !hasMoved(pad))) continue;
    former.leavers.add(pad, before->second);
    former.hasLeavers = true;
  }
  return former;
}

FormerNets::Fate FormerNets::fateOf(int net, const Net& former) const {
  for (const Pad& pad : former.parts)
    if (updated_.contains(pad) && netNow(pad) != net)
      reportMerge("Pin %s taken out of net %s", nameOfPad(pad).c_str(),
                  NameStr(NetGetPtr(net)->name));
  if (!former.hasLeavers && !changedByFile_.contains(net)) return Fate::kUntouched;
  const bool isAsInFile =
      !shared_.contains(net) && (routedByFile_.contains(net) || !former.isRouted);
  return !former.keepsPins || isAsInFile ? Fate::kReplaced : Fate::kCut;
}

/// Sets aside what stays.
void FormerNets::cut(const Net& former) {
  const CopperClaim& leavers = former.leavers;
  for (const Pad& via : former.vias)
    if (leavers.meetsPad(via)) goneVias_.insert(via.first);
  const ScratchConn connection;
  for (const int id : former.connections) {
    ConnGet(id, connection.get());
    if (leavers.has({connection->fromComp, connection->fromPin}) ||
        goneVias_.contains(connection->fromComp))
      connection->fromComp = connection->fromPin = 0;
    if (leavers.has({connection->toComp, connection->toPin}) ||
        goneVias_.contains(connection->toComp))
      connection->toComp = connection->toPin = 0;
    DbConn& rest = *connection;
    rest.flags &= ~kConnThroughPlane;
    leavers.cutFrom(rest);
    const bool hasEnds = rest.fromComp != 0 && rest.toComp != 0;
    if (hasEnds || hasTrack(rest) || hasVia(rest)) saveConnCopy(&rest);
  }
}

/// What was set aside of these nets, with the connections of the file. Pins of both are joined.
void FormerNets::traceAnew(const std::vector<int>& nets) const {
  if (nets.empty()) return;
  ConnRepair();  // files from outside need not lead from pad to pad
  std::map<int, std::set<Pad>> pins;
  for (const std::map<Pad, int>* known : {&netOnBoard_, &netInFile_})
    for (const auto& [pad, net] : *known)
      if (netNow(pad) == net && !isFreeVia(pad.first)) pins[net].insert(pad);
  std::vector<int> ids;
  for (const int net : nets) {
    saveLinks(net, {pins[net].begin(), pins[net].end()});
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
      saveConnCopy(ConnGetPtr(id));
      ids.push_back(id);
    }
  }
  deleteRecords(kKindConnection, ids);
  ReconnRestoreSaved();
  ReconnFreeSaved();
}

/// Of nets that have lost their last pin, as the file has it: such copper joins nothing and only
/// keeps the others away.
void FormerNets::deleteCopperWithoutPins() const {
  std::set<int> had, has;
  for (const std::map<Pad, int>* known : {&netOnBoard_, &netInFile_})
    for (const auto& [pad, net] : *known)
      if (!isFreeVia(pad.first)) had.insert(net), has.insert(netNow(pad));
  std::vector<int> ids;
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& drawn = *ObsGetPtr(id);
    if (!isAmong(kNetCopper, drawn.kind) || !had.contains(drawn.net) || has.contains(drawn.net) ||
        drawnByFile_.contains(drawingOf(drawn)))
      continue;
    reportMerge("Copper \"%s\" is taken up: its net %s has no pin any more", NameStr(drawn.name),
                NameStr(NetGetPtr(drawn.net)->name));
    ids.push_back(id);
  }
  deleteRecords(kKindObstacle, ids);
}

bool FormerNets::giveWay() {
  MzLevTableInit();
  readNets(), dropWhatIsThere();
  const size_t copiedVias = goneVias_.size();
  const bool bringsNets = activeDb->header.connectionCount > connections_;
  bool isCut = false;
  claimRoom(), clearFile(), clearBoard();
  std::vector<int> replaced, cutNets;
  for (int net = 1; net <= activeDb->header.netCount; ++net) {
    if (alike_.contains(net)) continue;
    const Net former = formerNet(net);
    const Fate fate = fileHasNets() ? fateOf(net, former) : Fate::kUntouched;
    if (fate == Fate::kReplaced) {
      for (const Pad& via : former.vias) goneVias_.insert(via.first);
    } else {
      for (const Pad& via : former.vias)
        if (comes_.clear(via, net)) goneVias_.insert(via.first);
      for (const int id : former.connections) isCut |= comes_.clear(id);
    }
    if (fate == Fate::kCut) cut(former), cutNets.push_back(net);
    if (fate != Fate::kUntouched)
      replaced.insert(replaced.end(), former.connections.begin(), former.connections.end());
  }
  deleteRecords(kKindConnection, replaced);
  traceAnew(cutNets);
  if (fileHasNets()) deleteCopperWithoutPins();
  report(stays_), report(comes_);
  deleteRecords(kKindComponent, {goneVias_.begin(), goneVias_.end()});
  return bringsNets || isCut || !replaced.empty() || goneVias_.size() > copiedVias;
}
