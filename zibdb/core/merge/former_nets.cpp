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
bool FormerNets::fileHasNets() const { return !netsOfFile_.empty(); }

void FormerNets::readNets() {
  for (int id = 1; id <= activeDb->header.connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    std::map<Pad, int>& nets = id <= connections_ ? netOnBoard_ : netInFile_;
    eachEnd(connection, [&](Pad pad) { nets[pad] = connection.net; });
    if (id <= connections_) continue;
    netsOfFile_.insert(connection.net);
    if (hasTrack(connection)) routedByFile_.insert(connection.net);
  }
}

/// The board's own connections and vias of such a net stay.
void FormerNets::dropWhatIsAlike() {
  std::map<int, std::vector<int>> board, file;
  std::set<int> movedNets;
  for (int id = 1; id <= activeDb->header.connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    (id <= connections_ ? board : file)[connection.net].push_back(id);
    eachEnd(connection, [&](Pad pad) {
      if (updated_.contains(pad) && hasMoved(pad)) movedNets.insert(connection.net);
    });
  }
  for (const auto& [net, connections] : file)
    if (!movedNets.contains(net) && haveSameCopper(net, board[net], connections))
      alike_.insert(net);
  std::vector<int> copies;
  for (int id = connections_ + 1; id <= activeDb->header.connectionCount; ++id) {
    if (!alike_.contains(ConnGetPtr(id)->net)) continue;
    copies.push_back(id);
    eachEnd(*ConnGetPtr(id), [this](Pad pad) {
      if (isFreeVia(pad.first) && pad.first > components_) goneVias_.insert(pad.first);
    });
  }
  deleteRecords(kKindConnection, copies);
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

int FormerNets::netNow(Pad pad) const {
  return netIn(isOfFile(pad.first) && fileHasNets() ? netInFile_ : netOnBoard_, pad);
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
    const bool isAlike = alike_.contains(route->net);
    if (id <= connections_ && !isAlike) continue;
    for (DbCrn& corner : std::span(route->corner, size_t(route->cornerCount))) {
      if (isAlike || corner.via == 0 || !isOther(placeOf(corner))) continue;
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
    others.clear(id, CopperClearing::kVias);
    others.add(*ConnGetPtr(id), ConnGetPtr(id)->net);
  }
  report(others);
}

void FormerNets::clearFile() {
  clearOtherVias();
  eachPad([&](Pad pad) {
    if (!isFreeVia(pad.first) || originOf(pad) != Origin::kFile) return;
    if (goneVias_.contains(pad.first)) return;
    if (stays_.clear(pad, netNow(pad)))
      goneVias_.insert(pad.first);
    else
      comes_.add(pad, netNow(pad));
  });
  for (int id = connections_ + 1; id <= activeDb->header.connectionCount; ++id) {
    stays_.clear(id);
    comes_.add(*ConnGetPtr(id), ConnGetPtr(id)->net);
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
  return former;
}

FormerNets::Fate FormerNets::fateOf(int net, const Net& former, CopperClaim& leavers) const {
  bool keepsPins = false, isKnown = true, isConcerned = netsOfFile_.contains(net);
  for (const Pad& pad : former.parts) {
    const auto before = updated_.find(pad);
    if (before == updated_.end()) {
      keepsPins = true, isKnown = false;
      continue;
    }
    isConcerned = true;
    const bool stays = netNow(pad) == net;
    keepsPins |= stays;
    if (!stays)
      reportMerge("Pin %s taken out of net %s", nameOfPad(pad).c_str(),
                  NameStr(NetGetPtr(net)->name));
    if (!stays || hasMoved(pad)) leavers.add(pad, before->second);
  }
  if (!isConcerned) return Fate::kUntouched;
  const bool isAsInFile = isKnown && (routedByFile_.contains(net) || !former.isRouted);
  return !keepsPins || isAsInFile ? Fate::kReplaced : Fate::kCut;
}

/// Sets aside what stays.
void FormerNets::cut(const Net& former, const CopperClaim& leavers) {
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
  readNets(), dropWhatIsAlike();
  const size_t copiedVias = goneVias_.size();
  const bool bringsNets = activeDb->header.connectionCount > connections_;
  bool isCut = false;
  claimRoom(), clearFile(), clearBoard();
  std::vector<int> replaced, cutNets;
  for (int net = 1; net <= activeDb->header.netCount; ++net) {
    if (alike_.contains(net)) continue;
    const Net former = formerNet(net);
    CopperClaim leavers(CopperClaim::kTouching);
    const Fate fate = fileHasNets() ? fateOf(net, former, leavers) : Fate::kUntouched;
    if (fate == Fate::kReplaced) {
      for (const Pad& via : former.vias) goneVias_.insert(via.first);
    } else {
      for (const Pad& via : former.vias)
        if (comes_.clear(via, net)) goneVias_.insert(via.first);
      for (const int id : former.connections) isCut |= comes_.clear(id);
    }
    if (fate == Fate::kCut) cut(former, leavers), cutNets.push_back(net);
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
