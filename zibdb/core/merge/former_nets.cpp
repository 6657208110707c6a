/*
 * Settles which copper and connections remain where the board's former nets meet those of the
 * file. giveWay() runs the steps: it reads the file's connections, lets both sides claim room,
 * clears what comes too near, and then decides for each net that is not alike whether the file's
 * replaces the former one or both are joined. The steps share lists such as gone_, goneVias_,
 * copiedVias_ and joined_. Records are mostly deleted only after these decisions, because the
 * lists and the net walks refer to them by id.
 */
#include "zibdb/core/merge/former_nets.h"

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/net_copper.h"
#include "zibdb/core/merge/rounding.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/geometry.h"
#include "zibdb/message_format.h"
#include "zibdb/saved_links.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::former_nets;

constexpr ObstacleKinds kNetCopper = kDrawnCopper | kindSet(kObsCopperPour);

/// Of what lies on the board.
template <class Visit>
void eachPad(Visit visit) {
  // Free vias are components with a pad, so they are visited too, and callers that do not want
  // them must sort them out.
  for (int id = 1; id <= activeDb->header.componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (component.flags & kCompNotPlaced) continue;
    for (int pin = 1; pin <= padCountOf(component); ++pin) visit(Pin{id, pin});
  }
}

void report(const CopperClearing& clearing) {
  for (const std::string& line : clearing.lines()) reportMerge(line);
}

}  // namespace

// Two sides of the same test: the file's copper is cleared against what is in stays_, the board's
// against what is in comes_.
FormerNets::FormerNets(Origins& origins)
    : origins_(origins),
      stays_(LangStr(kOfBoard), LangStr(kOfBoardInFull)),
      comes_(LangStr(kOfFile), LangStr(kOfFileInFull)) {}

void FormerNets::readNets() {
  origins_.readNets();
  for (int id = 1; id <= activeDb->header.connectionCount; ++id) {
    // Only connections that came with the file are sorted here; formerNet() collects the others.
    if (origins_.isFormer(id)) continue;
    const DbConn& connection = *ConnGetPtr(id);
    // It leads to a pin that has been swapped since.
    bool isOutdated = !hasTrack(connection) && (!connection.fromComp || !connection.toComp);
    // An end counts as swapped when the file has no say about its pin and the pin is in another
    // net now. One such end is enough.
    eachEnd(connection, [&](Pin pad) {
      isOutdated |= !origins_.speaksFor(pad) && origins_.netNow(pad) != connection.net;
    });
    if (isOutdated) {
      // The connection goes, but its other pin may still need the net. If the file has brought
      // that pin from net 2 into net 4, net 4 is noted in joined_, so that it is traced anew
      // instead of being replaced.
      eachEnd(connection, [&](Pin pad) {
        const int net = connection.net;
        if (origins_.speaksFor(pad) && (origins_.netBefore(pad) != net || !origins_.isShared(net)))
          joined_.insert(net);
      });
      gone_.push_back(id);
      continue;
    }
    // A net gets its entry here with its first connection that is not outdated. Later steps take a
    // missing entry to mean that the file has no connections for it.
    FileNet& net = fileNets_[connection.net];
    net.connections.push_back(id);
    net.copper.add(connection);
    net.isRouted |= hasTrack(connection);
  }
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
    // Copper tied to a pin follows the net that the pin has now, not the one in its own record. A
    // negative net is handed on as 0.
    const int pin = tiedPinOf(drawn), net = pin ? origins_.netNow({component, pin}) : drawn.net;
    placeObstacle(drawn, component, placed.get());
    visit(drawn, component, shapeOf(*placed), std::max(net, 0));
  }
}

// Must run before clearFile() and clearBoard(), which test against what is claimed here.
void FormerNets::claimRoom() {
  eachDrawing([&](const DbObs& drawn, int component, const ObstacleShape& shape, int net) {
    if (origins_.isOfFile(drawn, component))
      comes_.add(shape, net, origins_.formerNet(drawn, component));
    else
      stays_.add(shape, net);
  });
  eachPad([&](Pin pad) {
    // Free vias wait for clearFile(), which adds those of the file only once they may stay.
    if (isFreeVia(pad.component)) return;
    const int net = origins_.netNow(pad);
    // A pad can claim room on both sides: that of a part from the file whose net the file does not
    // decide.
    if (!origins_.speaksFor(pad)) stays_.add(pad, net);
    if (origins_.isOfFile(pad.component)) comes_.add(pad, net, origins_.formerNet(pad));
  });
  // Former connections come first in the table, so the walk ends at the first one that is not.
  // Those in nets that the file has as well claim room on the file's side.
  for (int id = 1; origins_.isFormer(id); ++id)
    if (const DbConn& route = *ConnGetPtr(id); fileNets_.contains(route.net))
      comes_.add(route, route.net, route.net);
}

/// They may be too large for their places among the file's own copper.
void FormerNets::clearOtherVias() {
  // First everything else of the file claims room, with the vias at these places left out. Then
  // the vias are tested against it one by one.
  if (otherVias_.empty()) return;
  CopperClearing others(LangStr(kOther), LangStr(kOtherInFull));
  const auto isOther = [&](Point at) { return otherVias_.contains({at.x, at.y}); };
  std::vector<Pin> vias;
  eachPad([&](Pin pad) {
    const DbComp& part = *CompGetPtr(pad.component);
    if (!origins_.isOfFile(pad.component)) return;
    if (isFreeVia(pad.component) && isOther({part.x, part.y}))
      vias.push_back(pad);
    else
      others.add(pad, origins_.netNow(pad));
  });
  for (int id = 1; origins_.isFormer(id); ++id)
    if (const DbConn& route = *ConnGetPtr(id); alike_.contains(route.net))
      others.add(route, route.net);
  const ScratchConn route;
  std::vector<int> routes;
  eachOfFile([&](int id, const FileNet&) {
    ConnGet(id, route.get());
    for (DbCrn& corner : std::span(route->corner, size_t(route->cornerCount))) {
      if (corner.via == 0 || !isOther(placeOf(corner))) continue;
      // Only the scratch copy loses the via, so that it does not claim room against itself. The
      // record keeps it until clearVias() has tested it.
      corner.via = 0;
      // The corners of a route are visited in a row, so comparing with the last id is enough to
      // list it once.
      if (routes.empty() || routes.back() != id) routes.push_back(id);
    }
    others.add(*route, route->net);
  });
  for (const Pin& via : vias) {
    if (others.clear(via, origins_.netNow(via)))
      goneVias_.insert(via.component);
    else
      others.add(via, origins_.netNow(via));
  }
  for (const int id : routes) {
    others.clearVias(id);
    others.add(*ConnGetPtr(id), ConnGetPtr(id)->net);
  }
  report(others);
}

void FormerNets::clearFile() {
  clearOtherVias();
  eachPad([&](Pin pad) {
    if (!isFreeVia(pad.component) || !origins_.isOfFile(pad.component)) return;
    const int net = origins_.netNow(pad);
    const CopperClaim::FormerNet former = origins_.formerNet(pad);
    // A via that was in this net before the merge needs no test.
    if (former == net) return;
    const PlacedPad placed(*CompGetPtr(pad.component), pad.pad);
    const auto file = fileNets_.find(net);
    const bool isThere =
        file != fileNets_.end() && file->second.there.hasVia(placed.at, placed.padstack);
    // Nor does one that the net has at this place already, or one that has been given up.
    if (isThere || goneVias_.contains(pad.component) || copiedVias_.contains(pad.component)) return;
    if (stays_.clear(pad, net, former.has_value()))
      goneVias_.insert(pad.component);
    else
      comes_.add(pad, net, former);
  });
  const ScratchConn route;
  eachOfFile([&](int id, const FileNet& file) {
    // What the net has there already is exempt from the test and afterwards taken out of the copy,
    // so that only the rest claims room. The copy is read after the test, so it shows the route as
    // it is by then.
    stays_.clear(id, file.there.partsOf(*ConnGetPtr(id)));
    ConnGet(id, route.get());
    takeOut(file.there.partsOf(*route), *route);
    comes_.add(*route, route->net);
  });
}

/// Less its nets.
void FormerNets::clearBoard() {
  eachPad([&](Pin pad) {
    const int net = origins_.netNow(pad);
    // Free vias in a net are left to clearNet(), which spares those that the file has at the same
    // place.
    if (origins_.isOfFile(pad.component) || (isFreeVia(pad.component) && net != 0)) return;
    if (comes_.clear(pad, net)) goneVias_.insert(pad.component);
  });
  eachDrawing([&](const DbObs& drawn, int component, const ObstacleShape& shape, int net) {
    // Drawn copper is not cut, only reported.
    if (origins_.isOfFile(drawn, component) || !comes_.touching().meets(shape, net)) return;
    comes_.warn(texts::copper_clearing::kTouches, messageText(kDrawn, NameStr(drawn.name)),
                shape.start);
  });
}

// ------------------------------------------------------------------------------------------- nets

FormerNets::Net FormerNets::formerNet(int net) const {
  Net former;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    if (!origins_.isFormer(id)) continue;
    former.connections.push_back(id);
    former.isRouted |= hasTrack(*ConnGetPtr(id));
    eachEnd(*ConnGetPtr(id), [&](Pin pad) {
      // Free vias without a former place are kept apart, since they do not count as pins that hold
      // the net.
      const bool isOnlyHere = isFreeVia(pad.component) && !origins_.formerPlace(pad);
      (isOnlyHere ? former.vias : former.parts).insert(pad);
    });
  }
  for (const Pin& pad : former.parts) {
    const PlacedPad* const before = origins_.formerPlace(pad);
    // A pin without a former place stays in the net. One with a former place is a leaver when it
    // has changed nets or has moved, and its old place is noted to cut the tracks there. If a pin
    // of net 5 moves but remains in 5, it is a leaver and yet sets keepsPins.
    const bool stays = !before || origins_.netNow(pad) == net;
    former.keepsPins |= stays;
    if (!before || (stays && !origins_.hasMoved(pad))) continue;
    former.leavers.add(pad, *before);
    former.hasLeavers = true;
  }
  return former;
}

/// Where the file has them in other nets, or in none.
void FormerNets::reportPins(int net, const Net& former) const {
  for (const Pin& pad : former.parts) {
    if (!origins_.formerPlace(pad) || isFreeVia(pad.component)) continue;
    const std::string pin = nameOfPad(pad);
    const char* const name = NameStr(NetGetPtr(net)->name);
    // The first case that fits is reported: the pin has left the net, it stays though the file
    // does not speak for it, or it stays in a shared net where the file has it in none.
    if (origins_.netNow(pad) != net)
      reportMerge(messageText(kPinLeaves, pin, name));
    else if (!origins_.speaksFor(pad))
      reportMerge(messageText(kSwappedPinStays, pin, name));
    else if (fileNets_.contains(net) && !origins_.isNetInFile(pad))
      reportMerge(messageText(kPinOfSharedNetStays, pin, name));
  }
}

/// Less what leaves with its pins.
CopperThere FormerNets::copperThere(const Net& former) const {
  // Works on copies, so the connections themselves keep the ends that leavers will lose in cut().
  CopperThere there;
  const ScratchConn route;
  for (const int id : former.connections) {
    ConnGet(id, route.get());
    former.leavers.cutFrom(*route);
    there.add(*route);
  }
  for (const std::set<Pin>* pads : {&former.parts, &former.vias})
    for (const Pin& pad : *pads) {
      // Pads of parts from the file are no copper of the board's own, so they are left out; free
      // vias count unless they are given up.
      if (isFreeVia(pad.component) ? goneVias_.contains(pad.component)
                                   : origins_.isOfFile(pad.component))
        continue;
      const PlacedPad placed(*CompGetPtr(pad.component), pad.pad);
      there.add(placed.at, placed.padstack);
    }
  return there;
}

/// Whether the file has all of the net, and says where its copper lies.
bool FormerNets::isReplaced(int net, const Net& former) const {
  const auto file = fileNets_.find(net);
  const bool isInFile = file != fileNets_.end();
  // A net that is shared or has to be joined is not replaced, nor is one that the file lacks and
  // no pin has left.
  if (!origins_.hasNetsOfFile() || origins_.isShared(net) || joined_.contains(net) ||
      (!isInFile && !former.hasLeavers))
    return false;
  // If no pin is left in the net, its former copper has nothing to join. Otherwise tracks of the
  // board yield only to tracks: a routed net stays when the file has it unrouted.
  if (!former.keepsPins) return true;
  if (since_) return false;  // the tracks of both are joined
  return !former.isRouted ||
         (isInFile && file->second.isRouted && !file->second.connections.empty());
}

/// What the file has as well stands, however near it is.
bool FormerNets::clearNet(int net, const Net& former) {
  const auto found = fileNets_.find(net);
  const CopperThere inFile = found != fileNets_.end() ? found->second.copper : CopperThere();
  for (const Pin& via : former.vias) {
    const PlacedPad placed(*CompGetPtr(via.component), via.pad);
    // A via that the file has at the same place is not even tested.
    if (!inFile.hasVia(placed.at, placed.padstack) && comes_.clear(via, net))
      goneVias_.insert(via.component);
  }
  const size_t before = cleared_.size();
  for (const int id : former.connections)
    if (comes_.clear(id, inFile.partsOf(*ConnGetPtr(id)))) cleared_.insert(id);
  // Only connections count for the result. Vias that go are noted in goneVias_, which giveWay()
  // looks at by itself.
  return cleared_.size() != before;
}

/// Whether the file has anything of the net that the board has not. Only that stays of its own
/// connections where the net is shared.
bool FormerNets::bringsNew(int net, const Net& former) {
  const auto file = fileNets_.find(net);
  const bool hasConnections = file != fileNets_.end() && !file->second.connections.empty();
  // Where the net is not shared and there is no since_, the file's connections are taken as they
  // are. Otherwise this method changes them: each is reduced to what is new, or noted in gone_.
  if (!hasConnections || !(since_ || origins_.isShared(net))) return hasConnections;
  // The file's own connections are not added to this, so two of them that run alike do not cancel
  // each other.
  const CopperThere there = copperThere(former);
  bool isNew = false;
  for (const int id : file->second.connections) {
    if (reduceToNew(id, there))
      isNew = true;
    else
      gone_.push_back(id);
  }
  return isNew;
}

/// Leaves a connection of the file what the net does not have yet. False: that is nothing.
bool FormerNets::reduceToNew(int connection, const CopperThere& there) {
  const ScratchConn route;
  ConnGet(connection, route.get());
  ConnOneRepair(route.get());
  constexpr double kNothingNewInches = 0.005;  // what the net has there joins all that this would
  // The first pass only decides: a track that runs within 0.005 inch of what is there leaves
  // nothing and counts as known. If something is left, the second pass starts again from the full
  // record with the usual tolerance, so that pieces which lie slightly off stay and the new track
  // still joins.
  takeOut(there.partsOf(*route, kNothingNewInches), *route);
  bool isNew = hasTrack(*route) || hasVia(*route);
  if (isNew) {  // without gaps
    ConnGet(connection, route.get());
    ConnOneRepair(route.get());
    takeOut(there.partsOf(*route), *route);
  }
  // Looks at one end and may change it in the copy. A pin that was in this net before brings
  // nothing new. A new free via on top of one that is there is noted as copied and its end opened;
  // any other pin makes the connection new.
  const auto check = [&](int16_t& component, int16_t& pin) {
    if (component == 0 || origins_.netBefore({component, pin}) == route->net) return;
    const PlacedPad placed(*CompGetPtr(component), pin);
    if (isFreeVia(component) && origins_.isNewPart(component) &&
        there.hasVia(placed.at, placed.padstack)) {
      copiedVias_.insert(component);
      component = pin = 0;
    } else {
      isNew = true;
    }
  };
  check(route->fromComp, route->fromPin), check(route->toComp, route->toPin);
  // When nothing is new the record stays as it was, since the caller then gives it up.
  if (isNew) ConnPut(connection, route.get());
  return isNew;
}

/// Sets aside what stays.
void FormerNets::cut(const Net& former) {
  const CopperClaim& leavers = former.leavers;
  // A via on the pad of a leaver goes with it. This must be settled before the loop below, which
  // opens the ends at such vias.
  for (const Pin& via : former.vias)
    if (leavers.meetsPad(via)) goneVias_.insert(via.component);
  const ScratchConn connection;
  for (const int id : former.connections) {
    // The records are left alone: giveWay() deletes them through gone_, and traceAnew() brings
    // back what is saved here.
    ConnGet(id, connection.get());
    if (leavers.has({connection->fromComp, connection->fromPin}) ||
        goneVias_.contains(connection->fromComp))
      connection->fromComp = connection->fromPin = 0;
    if (leavers.has({connection->toComp, connection->toPin}) ||
        goneVias_.contains(connection->toComp))
      connection->toComp = connection->toPin = 0;
    DbConn& rest = *connection;
    rest.flags &= ~kConnThroughPlane;
    const bool wasFinished = isFinished(*ConnGetPtr(id));
    if (leavers.cutFrom(rest)) {
      dropLoneVias(rest);
      // Told only where both pins are still in the net, so that the gap comes from a part that has
      // moved and not from a pin that has left.
      if (since_ && wasFinished && origins_.netNow(fromPin(*ConnGetPtr(id))) == rest.net &&
          origins_.netNow(toPin(*ConnGetPtr(id))) == rest.net)
        told_[kOpensAtMovedPart].insert(rest.net);
    }
    // A rest with an open end and neither track nor via joins nothing and is not saved.
    const bool hasEnds = rest.fromComp != 0 && rest.toComp != 0;
    if (hasEnds || hasTrack(rest) || hasVia(rest)) saveConnCopy(&rest);
  }
}

/// What was set aside of these nets, with the connections of the file. Pins of both are joined.
void FormerNets::traceAnew(const std::vector<int>& nets) const {
  // Without such nets cut() has saved nothing, so there is nothing to bring back.
  if (nets.empty()) return;
  ConnRepair();  // files from outside need not lead from pad to pad
  std::map<int, std::set<Pin>> pins;
  origins_.eachPinInNets([&](Pin pad, int net) {
    // These vias still exist as components, since giveWay() deletes them last, and would otherwise
    // be joined again.
    const bool isGone = goneVias_.contains(pad.component) || copiedVias_.contains(pad.component);
    if (origins_.netNow(pad) == net && !isGone) pins[net].insert(pad);
  });
  std::vector<int> ids;
  for (const int net : nets) {
    saveLinks(net, {pins[net].begin(), pins[net].end()});
    // The former connections have been deleted by now, so the net holds those of the file. They
    // are saved beside the rests from cut(), then deleted, and everything returns together.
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
  // If both pins of net 5 are in net 8 now, had contains 5 but has does not, so the copper of net
  // 5 goes. A net that had no pins before is in neither set and keeps its copper.
  std::set<int> had, has;
  origins_.eachPinInNets([&](Pin pad, int net) {
    if (!isFreeVia(pad.component)) had.insert(net), has.insert(origins_.netNow(pad));
  });
  std::vector<int> ids;
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& drawn = *ObsGetPtr(id);
    if (!isAmong(kNetCopper, drawn.kind) || !had.contains(drawn.net) || has.contains(drawn.net) ||
        origins_.isOfFile(drawn))
      continue;
    reportMerge(
        messageText(kWithoutPins, NameStr(drawn.name), NameStr(NetGetPtr(drawn.net)->name)));
    // The ids are gathered first, because the walk goes from one record to the next and must not
    // lose its place.
    ids.push_back(id);
  }
  deleteRecords(kKindObstacle, ids);
}

void FormerNets::reportNets() const {
  for (const auto& [message, nets] : told_)
    for (const int net : nets) {
      // A gap in the tracks may be closed by a plane, so nets that have one get a further remark.
      const bool isOpen = message == kOpensAsInFile || message == kOpensAtMovedPart;
      reportMerge(messageText(message, NameStr(NetGetPtr(net)->name)) +
                  (isOpen && !NetPlanes(net).isEmpty() ? LangStr(kUnlessPoured) : ""));
    }
}

bool FormerNets::giveWay() {
  MzLevTableInit();
  settleEnds(), readNets(), settleNets(), claimRoom();
  if (since_) keepJoins(keepFinished());
  // The file comes first: its vias and routes that may stay claim their room there, and the board
  // is then cleared against them.
  clearFile(), clearBoard();
  std::vector<std::pair<int, Net>> nets;
  std::set<int> cleared;
  for (int net = 1; net <= activeDb->header.netCount; ++net) {
    if (alike_.contains(net)) continue;
    // This reference holds only until the next emplace_back, which may move the list.
    Net& former = nets.emplace_back(net, formerNet(net)).second;
    if (origins_.hasNetsOfFile()) reportPins(net, former);
    dropFormerWays(net, former);
    if (!isReplaced(net, former) && clearNet(net, former)) cleared.insert(net);
  }
  if (since_) bringBackWhereCleared(cleared);
  bool isChanged = !cleared.empty();
  std::vector<int> cutNets;
  for (auto& [net, former] : nets) {
    if (cleared.contains(net)) dropFormerWays(net, former);
    // Asked again, because dropFormerWays() may have changed the net since the first loop.
    if (isReplaced(net, former)) {
      // The file's connections stand as they are, so the former vias go with the former
      // connections.
      for (const Pin& via : former.vias) goneVias_.insert(via.component);
    } else {
      // bringsNew() must stay first: it also reduces the file's connections, which would be left
      // out if another condition ended the test before it.
      if (!bringsNew(net, former) && !former.hasLeavers && !joined_.contains(net) &&
          !reduced_.contains(net))
        continue;
      cut(former), cutNets.push_back(net);
    }
    isChanged = true;
    gone_.insert(gone_.end(), former.connections.begin(), former.connections.end());
  }
  deleteRecords(kKindConnection, gone_);
  // Needs the former connections gone and the vias still there.
  traceAnew(cutNets);
  if (origins_.hasNetsOfFile()) deleteCopperWithoutPins();
  reportNets(), report(stays_), report(comes_);
  isChanged |= !goneVias_.empty();
  // Merged only after isChanged is set, so vias that merely repeat one of the board do not count
  // as a change.
  goneVias_.merge(copiedVias_);
  deleteRecords(kKindComponent, {goneVias_.begin(), goneVias_.end()});
  return isChanged;
}
