#include "eco/merge.h"

#include <algorithm>
#include <utility>

#include "eco/parts.h"
#include "eco/renamed_parts.h"
#include "messages/netlists.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/copper_claim.h"
#include "zibdb/corners.h"
#include "zibdb/message_format.h"
#include "zibdb/net_renaming.h"
#include "zibdb/own_footprints.h"
#include "zibdb/saved_links.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::netlist_merge;

/// The nets have the schematic's names now, and a back annotation must not tell of others.
void forgetFormerNetNames() {
  for (const DbAttr& name : attributesOf(kAttrFormerName, kKindNet, 0)) removeAttribute(name);
}

class Merge {
 public:
  explicit Merge(const Netlist& wanted) : wanted_(wanted), netOfPin_(netsByPin(wanted)) {}

  Merged run() {
    requireNothingPending();
    adoptPartNames();
    addParts();
    board_ = readNetlist();
    adoptNetNames();
    joinNets();
    compareParts();
    for (const auto& [name, net] : board_.nets) {
      if (isChanged(name)) setCopperAside(name, net);
    }
    updateParts();
    for (const auto& [name, net] : wanted_.nets) {
      if (isChanged(name)) linkPins(name, net);
    }
    ReconnRestoreSaved();
    ReconnFreeSaved();
    removeWhatIsGone();
    forgetFormerNetNames();
    return {std::move(lines_), std::move(changedPins_), std::move(newParts_), std::move(replaced_)};
  }

 private:
  void requireNothingPending() const;
  void adoptPartNames();
  void addParts();
  void adoptNetNames();
  const std::pair<const std::string, Net>* takerOf(const std::string& name, const Net& net) const;
  void joinNets();
  void compareParts();
  bool isChanged(const std::string& net) const;
  void setCopperAside(const std::string& name, const Net& net);
  void updateParts();
  int createNet(const std::string& name, const Net& net);
  void linkPins(const std::string& name, const Net& net);
  void removeWhatIsGone();

  const Netlist& wanted_;
  const std::map<PinName, std::string> netOfPin_;  ///< as wanted
  Netlist board_;
  std::set<std::string> replaced_;  ///< parts that get another footprint
  std::set<std::string> joined_;    ///< nets that have taken in others
  std::vector<int> goneParts_;
  std::set<PinName> changedPins_;
  std::vector<std::string> newParts_;
  std::vector<std::string> lines_;
};

/// The schematic does not know of them yet, so its netlist would take them back.
void Merge::requireNothingPending() const {
  DbAttr attribute;
  AttrSearch(kAttrFormerName, kKindComponent, 0, 0);
  if (AttrNext(&attribute)) throw MergeRefused(LangStr(kPending));
}

/// Pads must lie where the board will have them before copper is led to them.
void giveFootprints() {
  if (!completeParts()) throw MergeRefused(LangStr(kNoRoomForFootprints));
}

void Merge::adoptPartNames() {
  const auto names = renamedParts(readNetlist(), wanted_);
  renameParts(names);
  for (const auto& [before, now] : names) lines_.push_back(messageText(kPartRenamed, before, now));
}

/// New parts find their places beside the board at once, lest tracks that they cover join them.
void Merge::addParts() {
  const Netlist present = readNetlist();
  std::string withoutFootprint;
  for (const auto& [reference, wanted] : wanted_.parts) {
    if (present.parts.contains(reference)) continue;
    if (!addPart(reference, wanted, wanted_))
      withoutFootprint += (withoutFootprint.empty() ? "" : ", ") + reference;
    newParts_.push_back(reference);
    lines_.push_back(messageText(kPartAdded, reference));
  }
  if (!withoutFootprint.empty()) throw MergeRefused(messageText(kNoFootprint, withoutFootprint));
  giveFootprints();
  CompAutoSpread();
  ConnRepair();
}

/// By their nets: each record moves once, although a net may take in others and go itself.
void moveCopper(const std::map<int, int>& netsNow) {
  const ScratchConn connection;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const auto now = netsNow.find(ConnGetPtr(id)->net);
    if (now == netsNow.end()) continue;
    ConnGet(id, connection.get());
    connection->net = int16_t(now->second);
    ConnPut(id, connection.get());
  }
  ConnNetRelink();
  const ScratchObs drawn;
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    const auto now = netsNow.find(ObsGetPtr(id)->net);
    if (now == netsNow.end()) continue;
    ObsGet(id, drawn.get());
    drawn->net = int16_t(now->second);
    ObsPut(id, drawn.get());
  }
  std::vector<DbAttr> planes = attributesOf(kAttrNetPlane, kKindNet, 0);
  std::erase_if(planes, [&](const DbAttr& plane) { return !netsNow.contains(plane.majorId); });
  for (const DbAttr& plane : planes) removeAttribute(plane);
  for (DbAttr& plane : planes) plane.majorId = int16_t(netsNow.at(plane.majorId)), AttrPut(&plane);
}

PinsOfNets pinsOf(const Netlist& netlist) {
  PinsOfNets nets;
  for (const auto& [name, net] : netlist.nets) {
    std::set<std::string>& pins = nets[name];
    for (const PinName& pin : net.pins)
      pins.insert(pin.part + "\n" + pin.pin + "\n" + std::to_string(pin.repeat));
  }
  return nets;
}

void Merge::adoptNetNames() {
  const auto names = renamedNets(pinsOf(board_), pinsOf(wanted_));
  if (names.empty()) return;
  renameNets(names);
  board_ = readNetlist();
  for (const auto& [before, now] : names) lines_.push_back(messageText(kNetRenamed, before, now));
}

/// The other net of the board that is to have all pins of this one.
const std::pair<const std::string, Net>* Merge::takerOf(const std::string& name,
                                                        const Net& net) const {
  std::set<std::string> netsNow;
  for (const PinName& pin : net.pins) {
    if (!wanted_.parts.contains(pin.part)) continue;
    const auto now = netOfPin_.find(pin);
    if (now == netOfPin_.end()) return nullptr;
    netsNow.insert(now->second);
  }
  if (netsNow.size() != 1 || netsNow.contains(name)) return nullptr;
  const auto taker = board_.nets.find(*netsNow.begin());
  return taker != board_.nets.end() ? &*taker : nullptr;
}

/// The tracks, vias and pours go there, too.
void Merge::joinNets() {
  std::map<int, int> netsNow;
  for (const auto& [name, net] : board_.nets) {
    const auto* const taker = takerOf(name, net);
    if (!taker) continue;
    netsNow[net.id] = taker->second.id;
    joined_.insert(taker->first);
    lines_.push_back(messageText(kNetJoined, name, taker->first));
  }
  if (netsNow.empty()) return;
  moveCopper(netsNow);
  board_ = readNetlist();
}

/// A part on no net is the designer's own: a mounting hole, a logo.
void Merge::compareParts() {
  for (const auto& [reference, part] : board_.parts) {
    const auto wanted = wanted_.parts.find(reference);
    if (wanted != wanted_.parts.end()) {
      if (needsOtherFootprint(part, wanted->second))
        replaced_.insert(reference);
      else if (wanted->second.footprint != 0 && !hasFootprintOf(part, wanted->second))
        lines_.push_back(messageText(kKeepsFootprint, reference, part.footprintName));
    } else if (ConnCompFirst(part.id) != 0) {
      goneParts_.push_back(part.id);
      lines_.push_back(messageText(kPartRemoved, reference));
    } else if (!(CompGetPtr(part.id)->flags & kCompCopied)) {  // not made on the board
      lines_.push_back(messageText(kPartStays, reference));
    }
  }
}

bool Merge::isChanged(const std::string& name) const {
  if (joined_.contains(name)) return true;
  const auto present = board_.nets.find(name), wanted = wanted_.nets.find(name);
  if (present == board_.nets.end() || wanted == wanted_.nets.end()) return true;
  const std::set<PinName>&has = present->second.pins, &wants = wanted->second.pins;
  const auto isElsewhere = [&](const PinName& pin) {
    return !wanted_.parts.contains(pin.part) || replaced_.contains(pin.part) ||
           netOfPin_.contains(pin);
  };
  // Netlists need not have the only pin of a net. On the board it may have a track.
  if (wants.empty() && has.size() == 1 && !isElsewhere(*has.begin())) return false;
  return has != wants ||
         std::ranges::any_of(has, [&](const PinName& pin) { return replaced_.contains(pin.part); });
}

/// Less what touches a pad that leaves. When no pin stays in the net, none of it does.
void Merge::setCopperAside(const std::string& name, const Net& net) {
  const auto wanted = wanted_.nets.find(name);
  const auto stays = [&](const PinName& pin) {
    return wanted != wanted_.nets.end() && wanted->second.pins.contains(pin);
  };
  const bool keepsPins = std::ranges::any_of(net.pins, stays);
  CopperClaim leavers(CopperClaim::kTouching);
  for (const PinName& pin : net.pins) {
    if (!stays(pin)) changedPins_.insert(pin);
    if (stays(pin) && !replaced_.contains(pin.part)) continue;
    const int component = board_.parts.at(pin.part).id;
    leavers.add({component, padNamed(component, pin)});
  }
  std::vector<int> connections;
  for (int id = ConnNetFirst(net.id); id != 0; id = ConnNetNext(id)) connections.push_back(id);
  for (const int id : connections) {
    for (const int end : {ConnGetPtr(id)->fromComp, ConnGetPtr(id)->toComp}) {
      if (end == 0 || !FrViaIsFreeVia(end, 0) || leavers.has({end, 1})) continue;
      const Point at{CompGetPtr(end)->x, CompGetPtr(end)->y};
      if (keepsPins && !leavers.meetsVia(at, FrViaGetPinPadstack(end))) continue;
      leavers.add({end, 1});
      goneParts_.push_back(end);
    }
  }
  const ScratchConn connection;
  for (const int id : connections) {
    if (!keepsPins) break;
    ConnGet(id, connection.get());
    if (leavers.has({connection->fromComp, connection->fromPin}))
      connection->fromComp = connection->fromPin = 0;
    if (leavers.has({connection->toComp, connection->toPin}))
      connection->toComp = connection->toPin = 0;
    leavers.cutFrom(*connection);
    connection->flags &= ~kConnThroughPlane;
    const bool hasEnds = connection->fromComp != 0 && connection->toComp != 0;
    if (hasEnds || hasTrack(*connection) || hasVia(*connection)) saveConnCopy(connection.get());
  }
  deleteRecords(kKindConnection, connections);
}

void Merge::updateParts() {
  for (const auto& [reference, wanted] : wanted_.parts) {
    const Part& present = board_.parts.at(reference);
    if (replaced_.contains(reference)) {
      replaceFootprint(present.id, wanted, wanted_);
      for (int pad = SymPads(CompGetPtr(present.id)->footprint); pad > 0; --pad)
        changedPins_.insert(pinNameOf(present.id, pad));
      lines_.push_back(messageText(kOtherFootprint, reference, wanted.footprintName));
    }
    if (updatePart(present, wanted, wanted_))
      lines_.push_back(messageText(kPartUpdated, reference));
  }
  giveFootprints();
}

int Merge::createNet(const std::string& name, const Net& net) {
  if (boardHeader().netCount >= kMaxNets) throw MergeRefused(messageText(kNoRoomForNet, name));
  const int id = NetCreate();
  const auto length = [&](int value) {
    return rounded(value * wanted_.baseUnitInches / board_.baseUnitInches);
  };
  DbNet rules;
  DbDefault(kKindNet, &rules, id);
  rules.name = NameCreate(name.c_str());
  rules.minWidth = length(net.rules.minWidth);
  rules.connWidth = length(net.rules.connWidth);
  rules.maxWidth = length(net.rules.maxWidth);
  rules.weight = net.rules.weight;
  rules.reconnection = net.rules.reconnection;
  NetPut(id, &rules);
  return id;
}

void Merge::linkPins(const std::string& name, const Net& net) {
  const auto present = board_.nets.find(name);
  const bool isNew = present == board_.nets.end();
  std::vector<Pin> pins;
  for (const PinName& pin : net.pins) {
    const int component = board_.parts.at(pin.part).id, pad = padNamed(component, pin);
    if (pad == 0) throw MergeRefused(messageText(kNoSuchPin, pin.part, pin.pin));
    pins.push_back({component, pad});
  }
  saveLinks(isNew ? createNet(name, net) : present->second.id, pins);
  lines_.push_back(messageText(isNew ? kNetAdded : kNetChanged, name));
}

void Merge::removeWhatIsGone() {
  std::vector<int> nets;
  for (const auto& [name, net] : board_.nets) {
    if (wanted_.nets.contains(name)) continue;
    DbAttr plane;
    AttrSearch(kAttrNetPlane, kKindNet, net.id, 0);
    bool ownsCopper = AttrNext(&plane);
    for (int id = 1; id <= boardHeader().obstacleCount; ++id)
      ownsCopper |= ObsGetPtr(id)->kind == kObsCopperPour && ObsGetPtr(id)->net == net.id;
    if (ownsCopper) throw MergeRefused(messageText(kNetOwnsCopper, name));
    nets.push_back(net.id);
    lines_.push_back(messageText(kNetRemoved, name));
  }
  deleteRecords(kKindNet, nets);
  removeParts(goneParts_);
}

/// A reference that only differs in its case is the same part, which keeps its place and tracks.
void adoptSpelling(const Netlist& wanted) {
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    DbComp component = *CompGetPtr(id);
    const std::string own = NameStr(component.name);
    if (!isPart(id) || wanted.parts.contains(own)) continue;
    const auto same = std::ranges::find_if(wanted.parts, [&](const auto& part) {
      return compareIgnoringCase(own.c_str(), part.first.c_str()) == 0 &&
             CompFind(part.first.c_str()) == 0;
    });
    if (same == wanted.parts.end()) continue;
    component.name = NameCreate(same->first.c_str());
    CompPut(id, &component);
  }
}

}  // namespace

Merged mergeNetlist(const Netlist& wanted) {
  if (wanted.parts.contains("")) throw MergeRefused(LangStr(kNoName));
  Merge merge(wanted);
  adoptSpelling(wanted);
  return merge.run();
}
