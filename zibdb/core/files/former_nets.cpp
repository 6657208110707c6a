/*
 * Settles which of the board's connections and free vias outlive a merge. The constructor counts
 * the connections before those of the file are added, so higher ids are the file's, and noteUpdate
 * has to run while a component's old record is still in place. giveWay then maps the pads and
 * copper of the file, judges net by net and saves the remains of cut nets. It deletes nothing
 * until each net is judged, so the ids gathered on the way stay right.
 */
#include "zibdb/core/files/former_nets.h"

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/merge_report.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/geometry.h"
#include "zibdb/scratch.h"

namespace {

bool isFreeVia(int component) { return CompGetPtr(component)->freeVia & kFreeViaOrTestPoint; }

// Component 0 stands for an end without a pad, so a connection gives none, one or two pads.
template <class Visit>
void eachEnd(const DbConn& connection, Visit visit) {
  if (connection.fromComp != 0) visit(Pad{connection.fromComp, connection.fromPin});
  if (connection.toComp != 0) visit(Pad{connection.toComp, connection.toPin});
}

}  // namespace

FormerNets::FormerNets() : connections_(activeDb->header.connectionCount) {}

void FormerNets::noteUpdate(int component) {
  const DbComp& record = *CompGetPtr(component);
  // emplace keeps the first placement noted for a pad, so a second call for the same component
  // changes nothing.
  for (int pin = 1; pin <= padCountOf(record); ++pin)
    updated_.emplace(Pad{component, pin}, PlacedPad(record, pin));
}

void FormerNets::readFile() {
  MzLevTableInit();
  std::map<Pad, int> formerNet;
  for (int id = 1; id <= connections_; ++id)
    eachEnd(*ConnGetPtr(id), [&](Pad pad) { formerNet[pad] = ConnGetPtr(id)->net; });
  for (int id = connections_ + 1; id <= activeDb->header.connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    netsOfFile_.insert(connection.net);
    if (hasTrack(connection)) routedByFile_.insert(connection.net);
    copperOfFile_.add(connection, connection.net);
    eachEnd(connection, [&](Pad pad) {
      netInFile_[pad] = connection.net;
      // Pads that were not on the board before claim their room at once; updated ones are decided
      // below, when all nets of the file are known.
      if (!updated_.contains(pad)) copperOfFile_.add(pad, connection.net);
    });
  }
  const auto netIn = [](const std::map<Pad, int>& nets, Pad pad) {
    const auto net = nets.find(pad);
    return net != nets.end() ? net->second : 0;
  };
  for (const auto& [pad, before] : updated_) {
    const int net = netIn(netInFile_, pad);
    // An updated pad claims room only if it moved or its net changed. One that had net 4 and has
    // no connection in the file gives 0 against 4 and is added with net 0.
    if (hasMoved(pad) || net != netIn(formerNet, pad)) copperOfFile_.add(pad, net);
  }
}

/// Or has another shape.
bool FormerNets::hasMoved(Pad pad) const {
  const PlacedPad &before = updated_.at(pad), now(*CompGetPtr(pad.first), pad.second);
  return now.at != before.at || now.padstack != before.padstack;
}

FormerNets::Net FormerNets::formerNet(int net) const {
  Net former;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    // The chain of a net holds the connections of board and file alike by now.
    if (id > connections_) continue;
    former.connections.push_back(id);
    former.isRouted |= hasTrack(*ConnGetPtr(id));
    eachEnd(*ConnGetPtr(id), [&](Pad pad) {
      // A free via that the file updates counts as a part here, so its pin is judged like any
      // other.
      const bool isOnlyHere = isFreeVia(pad.first) && !updated_.contains(pad);
      (isOnlyHere ? former.vias : former.parts).insert(pad);
    });
  }
  return former;
}

// Besides the verdict, fills `leavers` with the old places of pins that leave the net or move,
// since that is where their former copper lies.
FormerNets::Fate FormerNets::fateOf(int net, const Net& former, CopperClaim& leavers) const {
  bool keepsPins = false, isKnown = true, isConcerned = netsOfFile_.contains(net);
  for (const Pad& pad : former.parts) {
    const auto before = updated_.find(pad);
    if (before == updated_.end()) {
      // A pin that the file does not update stays, and it rules out that the file knows the whole
      // net.
      keepsPins = true, isKnown = false;
      continue;
    }
    isConcerned = true;
    const auto now = netInFile_.find(pad);
    const bool stays = now != netInFile_.end() && now->second == net;
    keepsPins |= stays;
    const DbComp& part = *CompGetPtr(pad.first);
    if (!stays)
      reportMerge("Pin %s.%s taken out of net %s", NameStr(part.name),
                  NameStr(SymGetPadPtr(part.footprint, pad.second)->pinName),
                  NameStr(NetGetPtr(net)->name));
    if (!stays || hasMoved(pad)) leavers.add(pad, before->second);
  }
  if (!isConcerned || former.parts.empty()) return Fate::kUntouched;
  // With all pins updated and one staying, a net with tracks on the board but none in the file is
  // cut; without tracks on the board it is replaced. If no pin stays, it is replaced in either
  // case.
  const bool isAsInFile = isKnown && (routedByFile_.contains(net) || !former.isRouted);
  return !keepsPins || isAsInFile ? Fate::kReplaced : Fate::kCut;
}

/// Sets aside what stays.
void FormerNets::cut(const Net& former, const CopperClaim& leavers) {
  std::set<int> vias;
  for (const Pad& via : former.vias) {
    // Each via here came from one of these connections, so the first one exists whenever the loop
    // runs.
    const int net = ConnGetPtr(former.connections[0])->net;
    if (leavers.meetsPad(via) || copperOfFile_.meetsPad(via, net)) vias.insert(via.first);
  }
  const ScratchConn connection;
  for (const int id : former.connections) {
    // Works on a copy; the record in the table stays whole until giveWay deletes it.
    ConnGet(id, connection.get());
    if (leavers.has({connection->fromComp, connection->fromPin}) ||
        vias.contains(connection->fromComp))
      connection->fromComp = connection->fromPin = 0;
    if (leavers.has({connection->toComp, connection->toPin}) || vias.contains(connection->toComp))
      connection->toComp = connection->toPin = 0;
    DbConn& rest = *connection;
    rest.flags &= ~kConnThroughPlane;
    leavers.cutFrom(rest), copperOfFile_.cutFrom(rest);
    // A rest without track or via still says something while both ends stand, otherwise it is
    // dropped.
    const bool hasEnds = rest.fromComp != 0 && rest.toComp != 0;
    if (hasEnds || hasTrack(rest) || hasVia(rest)) saveConnCopy(&rest);
  }
  goneVias_.merge(vias);
}

/// What was set aside of these nets, with the connections of the file.
void FormerNets::traceAnew(const std::vector<int>& nets) const {
  if (nets.empty()) return;
  ConnRepair();  // files from outside need not lead from pad to pad
  std::vector<int> ids;
  for (const int net : nets) {
    for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
      // The former connections are deleted by now, so this adds the file's own to what cut() has
      // saved, and all come back together below.
      saveConnCopy(ConnGetPtr(id));
      ids.push_back(id);
    }
  }
  deleteRecords(kKindConnection, ids);
  ReconnRestoreSaved();
  ReconnFreeSaved();
}

void FormerNets::giveWay() {
  // A library, or a file without nets, says nothing of them.
  if (updated_.empty() || activeDb->header.connectionCount == connections_) return;
  readFile();
  std::vector<int> replaced, cutNets;
  for (int net = 1; net <= activeDb->header.netCount; ++net) {
    const Net former = formerNet(net);
    CopperClaim leavers(CopperClaim::kTouching);
    const Fate fate = fateOf(net, former, leavers);
    if (fate == Fate::kUntouched) continue;
    if (fate == Fate::kCut) cut(former, leavers), cutNets.push_back(net);
    if (fate == Fate::kReplaced)
      for (const Pad& via : former.vias) goneVias_.insert(via.first);
    // Cut nets lose their former records too, as cut() has already saved what is left of them.
    replaced.insert(replaced.end(), former.connections.begin(), former.connections.end());
  }
  deleteRecords(kKindConnection, replaced);
  traceAnew(cutNets);
  // Vias go last, when no former connection ends on them any more.
  deleteRecords(kKindComponent, {goneVias_.begin(), goneVias_.end()});
}
