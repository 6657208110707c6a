// Copper that a copy and the board have both gone on with: what each has laid and taken up since.
#include "messages/library.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/merge/former_nets.h"
#include "zibdb/core/merge/net_copper.h"
#include "zibdb/corners.h"
#include "zibdb/same_copper.h"
#include "zibdb/scratch.h"

using namespace texts::former_nets;

/// What one side has taken up since the other has its copy goes on the other, too, and what is left
/// of both is joined.
void FormerNets::settleNets() {
  for (auto& [net, file] : fileNets_) {
    const Net former = formerNet(net);
    const bool isWhole = !former.hasLeavers && !joined_.contains(net) && !origins_.isShared(net);
    if (isWhole && haveSameCopper(net, former.connections, file.connections)) {
      alike_.insert(net), dropConnections(file);
      continue;
    }
    if (since_ && !origins_.isShared(net)) takeUpHere(net, former, file);
    file.there = copperThere(former);
    if (!since_) continue;
    takeUpInFile(file);
    if (isWhole && !hasNews(file)) dropConnections(file);
  }
  std::erase_if(fileNets_, [this](const auto& net) { return alike_.contains(net.first); });
}

/// What the copy has had, and has no more.
void FormerNets::takeUpHere(int net, const Net& former, const FileNet& file) {
  const ScratchConn route;
  Connections others;
  for (const int id : former.connections) {
    ConnGet(id, route.get());
    const Corners before(cornersOf(*route).begin(), cornersOf(*route).end());
    if (!isOutdated(since_->there, file.copper, *route)) {
      others.push_back(id);
      continue;
    }
    ConnPut(id, route.get());
    reduced_[net].routes[id] = before;
  }
  for (const Pin& via : former.vias) {
    const PlacedPad placed(*CompGetPtr(via.component), via.pad);
    if (!since_->there.hadVia(placed.at) || file.copper.hasVia(placed.at, placed.padstack) ||
        haveTrackAt(via, others))
      continue;
    goneVias_.insert(via.component);
    reduced_[net].vias.push_back(via.component);
  }
}

/// As if the copy had left it.
void FormerNets::giveBack(int net) {
  const auto reduced = reduced_.find(net);
  if (reduced == reduced_.end()) return;
  const ScratchConn route;
  for (const auto& [id, corners] : reduced->second.routes) {
    ConnGet(id, route.get());
    std::ranges::copy(corners, route->corner);
    ConnPut(id, route.get());
  }
  for (const int via : reduced->second.vias) goneVias_.erase(via);
  reduced_.erase(reduced);
}

/// Pins of parts that the board has had elsewhere, or not at all, and the free vias that come with
/// them.
std::set<Pin> FormerNets::comingBack(const FileNet& file) const {
  std::set<Pin> pins;
  const auto comesBack = [&](Pin pad) {
    if (isFreeVia(pad.component)) return pins.contains(pad);
    return origins_.isNewPart(pad.component) ||
           (origins_.formerPlace(pad) && origins_.hasMoved(pad));
  };
  size_t before;
  do {
    before = pins.size();
    for (const int id : file.connections) {
      const DbConn& route = *ConnGetPtr(id);
      bool isOne = false;
      eachEnd(route, [&](Pin pad) { isOne |= comesBack(pad); });
      if (!isOne) continue;
      eachEnd(route, [&](Pin pad) {
        if (comesBack(pad) || (isNewVia(pad) && hasTrack(route))) pins.insert(pad);
      });
    }
  } while (pins.size() != before);
  return pins;
}

/// What the board has had, and has no more. What comes back has the tracks of the file.
void FormerNets::takeUpInFile(FileNet& file) {
  const std::set<Pin> back = comingBack(file);
  const ScratchConn route;
  std::set<Pin> vias;
  file.copper = {}, file.isRouted = false;
  for (const int id : file.connections) {
    ConnGet(id, route.get());
    bool isNeeded = false;
    eachEnd(*route, [&](Pin pad) {
      isNeeded |= back.contains(pad);
      if (isNewVia(pad)) vias.insert(pad);
    });
    const Corners before(cornersOf(*route).begin(), cornersOf(*route).end());
    if (!isNeeded && isOutdated(since_->here, file.there, *route)) {
      ConnPut(id, route.get());
      file.outdated.routes[id] = before;
    }
    file.copper.add(*route);
    file.isRouted |= hasTrack(*route);
  }
  for (const Pin& via : vias)
    if (since_->here.hadVia(PlacedPad(*CompGetPtr(via.component), via.pad).at) &&
        !haveTrackAt(via, file.connections)) {
      copiedVias_.insert(via.component);
      file.outdated.vias.push_back(via.component);
    }
}

bool FormerNets::isNewVia(Pin pad) const {
  return isFreeVia(pad.component) && origins_.isNewPart(pad.component);
}

/// Whether the file has a pin there that was in another net, or in none.
bool FormerNets::bringsPin(int connection) const {
  const DbConn& route = *ConnGetPtr(connection);
  bool isNew = false;
  eachEnd(route, [&](Pin pad) { isNew |= origins_.netBefore(pad) != route.net && !isNewVia(pad); });
  return isNew;
}

/// Whether the file has anything of the net that the board has not.
bool FormerNets::hasNews(const FileNet& file) const {
  const ScratchConn route;
  return std::ranges::any_of(file.connections, [&](int id) {
    return bringsPin(id) || readNewCopper(id, file.there, *route);
  });
}

/// Takes out of a route of the board what meets parts and drawings of the file; whether that was
/// any of it.
bool FormerNets::giveWayIn(DbConn& route, const Net& former, const RouteParts& inFile) const {
  const bool leaves = former.leavers.cutFrom(route);
  return comes_.near().cutFrom(route, inFile) || leaves;
}

/// Pins that both sides have joined anew keep the tracks of the board. What the file lays beside a
/// track that it has as well is meant so.
void FormerNets::dropDoubles(int net, const Net& former, FileNet& file) {
  JoinedPins joined, inFile;
  const ScratchConn route;
  for (const int id : former.connections) {
    ConnGet(id, route.get());
    if (!giveWayIn(*route, former, file.copper.partsOf(*route))) joinIfFinished(joined, id);
  }
  std::set<int> news, doubles;
  for (const int id : file.connections) {
    if (isFinished(*ConnGetPtr(id)) && readNewCopper(id, file.there, *route))
      news.insert(id);
    else
      joinIfFinished(joined, id), joinIfFinished(inFile, id);
  }
  for (const int id : news) {
    if (joined.holdsEndsOf(*ConnGetPtr(id)) && !inFile.holdsEndsOf(*ConnGetPtr(id)))
      doubles.insert(id);
    else
      joinIfFinished(joined, id), joinIfFinished(inFile, id);
  }
  CopperThere there = file.there;
  for (const int id : news)
    if (!doubles.contains(id)) there.add(*ConnGetPtr(id));
  for (size_t before = 0; before != doubles.size();) {
    before = doubles.size();
    std::erase_if(doubles, [&](int id) {
      if (!inFile.holdsEndsOf(*ConnGetPtr(id)) && readNewCopper(id, there, *route)) return false;
      joinIfFinished(inFile, id), there.add(*ConnGetPtr(id));
      return true;
    });
  }
  if (doubles.empty()) return;
  dropConnections(file, [&](int id) { return doubles.contains(id); });
  told_[kKeepsTracks].insert(net);
}

/// New copper of the file may lie in the way of what only the board has. Then the net keeps the
/// tracks of the board, so that none is open that the board has joined.
CopperClaim FormerNets::keepFinished() {
  CopperClaim staying(CopperClaim::kTooNear);
  const ScratchConn route;
  const auto stay = [&](int net) {
    const Net former = formerNet(net);
    const auto file = fileNets_.find(net);
    for (const int id : former.connections) {
      ConnGet(id, route.get());
      RouteParts inFile;
      if (file != fileNets_.end()) inFile = file->second.copper.partsOf(*route);
      giveWayIn(*route, former, inFile);
      takeOut(inFile, *route);
      staying.add(*route, net);
    }
  };
  for (auto& [net, file] : fileNets_) dropDoubles(net, formerNet(net), file);
  for (int net = 1; net <= boardHeader().netCount; ++net)
    if (!alike_.contains(net)) stay(net);
  for (bool goesOn = true; std::exchange(goesOn, false);)
    for (auto& [net, file] : fileNets_) {
      const Net former = formerNet(net);
      if (joined_.contains(net) || former.hasLeavers) continue;
      const auto isInTheWay = [&](int id) {
        return readNewCopper(id, file.there, *route) &&
               (staying.meetsRoute(*route, net) || stays_.near().meetsRoute(*route, net));
      };
      if (std::ranges::none_of(file.connections, isInTheWay)) continue;
      goesOn = true;
      dropConnections(file, isInTheWay), giveBack(net), stay(net);
      told_[formerNet(net).isRouted ? kKeepsTracks : kLacksTracks].insert(net);
      dropDoubles(net, former, file);
    }
  return staying;
}

/// Pins that come with them come all the same.
void FormerNets::dropConnections(FileNet& file, const std::function<bool(int)>& which) {
  const ScratchConn route;
  std::erase_if(file.connections, [&](int id) {
    if (!which(id)) return false;
    ConnGet(id, route.get());
    eachEnd(*route, [this](Pin pad) {
      if (isNewVia(pad)) copiedVias_.insert(pad.component);
    });
    if (!bringsPin(id)) {
      gone_.push_back(id);
      return true;
    }
    for (DbCrn& corner : std::span(route->corner, size_t(route->cornerCount)))
      corner.layer = corner.via = 0;
    ConnPut(id, route.get());
    return false;
  });
}

/// Of ways that the copy has changed or that gave way, or that led to the former place of a pin,
/// nothing is left where others join the pins, and no piece that leads from none.
void FormerNets::dropFormerWays(int net, Net& former) {
  const auto file = fileNets_.find(net);
  if (!since_ || file == fileNets_.end()) return;
  const auto reduced = reduced_.find(net);
  const auto isFormerWay = [&](int id) {
    bool isMoved = false;
    eachEnd(*ConnGetPtr(id), [&](Pin pad) { isMoved |= former.leavers.has(pad); });
    const bool isReduced = reduced != reduced_.end() && reduced->second.routes.contains(id);
    return isMoved || cleared_.contains(id) || (isReduced && !isFinished(*ConnGetPtr(id)));
  };
  JoinedPins joined;
  for (const Connections* const ids : {&former.connections, &file->second.connections})
    for (const int id : *ids)
      if (!origins_.isFormer(id) || !isFormerWay(id)) joinIfFinished(joined, id);
  std::erase_if(former.connections, [&](int id) {
    if (!isFormerWay(id) || !joined.holdsEndsOf(*ConnGetPtr(id))) return false;
    const bool isReduced = reduced != reduced_.end() && reduced->second.routes.contains(id);
    if (!isReduced && isFinished(*ConnGetPtr(id))) told_[kFollowsPart].insert(net);
    gone_.push_back(id);
    return true;
  });
  if (reduced == reduced_.end()) return;
  const auto stays = [this](int end) { return end != 0 && !goneVias_.contains(end); };
  const ScratchConn route;
  for (const int id : former.connections) {
    if (!reduced->second.routes.contains(id)) continue;
    ConnGet(id, route.get());
    dropLooseTracks(*route, stays(route->fromComp), stays(route->toComp));
    ConnPut(id, route.get());
  }
}
