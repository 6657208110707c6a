#include "eco/merge.h"

#include <algorithm>
#include <utility>

#include "eco/parts.h"
#include "eco/renamed_parts.h"
#include "messages/library.h"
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
using texts::copper_clearing::kWarning;

/// The nets have the schematic's names now, and a back annotation must not tell of others.
void forgetFormerNetNames() {
  for (const DbAttr& name : attributesOf(kAttrFormerName, kKindNet, 0)) removeAttribute(name);
}

/// The copper of a net that pins leave.
struct Parting {
  int net;
  bool keepsPins = false;
  std::vector<Pin> replaced = {};               ///< pads that stay in the net, but not in place
  CopperClaim leavers{CopperClaim::kTouching};  ///< what touches these does not stay
  CopperClaim inPlace{CopperClaim::kTooNear};   ///< what goes along with others keeps off this
};

class Merge {
 public:
  explicit Merge(const Netlist& netlist)
      : netlist_(netlist), wanted_(netlist), netOfPin_(netsByPin(netlist)) {}

  Merged run() {
    requireNothingPending();
    const NewNames names = adoptPartNames(netlist_);
    for (const auto& [before, now] : names)
      lines_.push_back(messageText(kPartRenamed, before, now));
    addParts();
    board_ = readNetlist();
    keepPartsOfBoard();
    tellOfPartsOfBoard(names);
    adoptNetNames();
    joinNets();
    compareParts();
    passRulesOn();
    tellOfPlanesThatStay();
    MzLevTableInit();  // for what is too near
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
  void warn(const std::string& text) { lines_.push_back(LangStr(kWarning) + text); }
  void requireNothingPending() const;
  void addParts();
  void keepPartsOfBoard();
  void tellOfPartsOfBoard(const NewNames& names);
  void adoptNetNames();
  void joinNets();
  void compareParts();
  bool isChanged(const std::string& net) const;
  void claimPins(const Net& net, const std::set<PinName>& stay, Parting& parting);
  void claimVias(const std::vector<int>& connections, Parting& parting);
  void setCopperAside(const std::string& name, const Net& net);
  void updateParts();
  std::string netOfBothPins(const DbConn& connection, const std::string& present) const;
  int netNamed(const std::string& name);
  void passRulesOn();
  void tellOfPlanesThatStay();
  void linkPins(const std::string& name, const Net& net);
  void removeWhatIsGone();

  const Netlist& netlist_;
  Netlist wanted_;                           ///< the netlist, and parts that only the board has
  std::map<PinName, std::string> netOfPin_;  ///< as wanted
  std::map<std::string, std::set<std::string>> netsOfPart_;  ///< as wanted
  Netlist board_;
  std::set<std::string> replaced_;             ///< parts that get another footprint
  std::map<std::string, std::string> joined_;  ///< nets, and those that take them in
  std::vector<int> goneParts_;
  std::set<std::string> loose_;  ///< parts that were connected and are on no net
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

constexpr size_t kMostInBox = 20;

std::string listed(const std::vector<std::string>& names, size_t most = std::string::npos) {
  std::string text = names[0];
  for (size_t i = 1; i < std::min(names.size(), most); ++i) text += ", " + names[i];
  return names.size() > most ? text + ", ..." : text;
}

/// New parts find their places beside the board at once, lest tracks that they cover join them.
void Merge::addParts() {
  const Netlist present = readNetlist();
  std::vector<std::string> withoutFootprint;
  for (const auto& [reference, wanted] : netlist_.parts) {
    if (present.parts.contains(reference)) continue;
    if (!addPart(reference, wanted, netlist_)) withoutFootprint.push_back(reference);
    newParts_.push_back(reference);
    lines_.push_back(messageText(kPartAdded, reference));
  }
  if (!withoutFootprint.empty())
    throw MergeRefused(messageText(kNoFootprint, listed(withoutFootprint)));
  giveFootprints();
  CompAutoSpread();
  ConnRepair();
}

/// A part that no netlist has had stays in its nets, whatever those are called now: its pins are
/// wanted, too. The netlist decides which of its own pins are joined, so one that is on no net
/// stays with such parts if it is the only one there.
void Merge::keepPartsOfBoard() {
  for (const auto& [reference, part] : board_.parts)
    if (part.isMadeOnBoard) wanted_.parts.emplace(reference, part);
  for (const auto& [name, net] : board_.nets) {
    std::set<PinName> staying, free;
    std::map<std::string, int> shares;  // of the nets where its other pins are
    bool isFirst = true;  // no netlist has had its parts, so its name tells more than one pin
    for (const PinName& pin : net.pins) {
      const auto known = netlist_.parts.find(pin.part);
      if (known == netlist_.parts.end()) {
        if (wanted_.parts.contains(pin.part)) staying.insert(pin);
      } else if (const auto now = netOfPin_.find(pin); now != netOfPin_.end()) {
        ++shares[now->second];
        isFirst &= !board_.parts.at(pin.part).isKnown;
      } else if (!needsOtherFootprint(board_.parts.at(pin.part), known->second)) {
        free.insert(pin);
      }
    }
    if (staying.empty()) continue;
    std::string nameNow = name;
    // Where nobody has given the name, the netlist's of that name is another net.
    const bool isThere = wanted_.nets.contains(name);
    const bool isOther = isThere && (isOfferedNetName(name) || isNetNameOfSchematic(name));
    if (shares.empty()) {
      if (free.size() == 1) staying.merge(free);
      if (isOther) nameNow = formerName(name, board_.nets, wanted_.nets);
    } else if (!shares.contains(name)) {
      const auto& [most, pins] =
          *std::ranges::max_element(shares, {}, [](const auto& net) { return net.second; });
      if (pins > 1 || !isFirst || isOther || !isThere) nameNow = most;
    }
    for (const PinName& pin : staying) netOfPin_[pin] = nameNow;
    wanted_.nets[nameNow].pins.merge(staying);
  }
  netsOfPart_ = netsByPart(wanted_, wanted_);
}

/// The schematic may have them by now, under other names or in other places.
void Merge::tellOfPartsOfBoard(const NewNames& names) {
  std::vector<std::string> staying, twice, brought = newParts_;
  for (const auto& [reference, part] : board_.parts) {
    if (!part.isMadeOnBoard || netlist_.parts.contains(reference)) continue;
    const std::set<std::string>& nets = netsOfPart_[reference];
    if (nets.empty()) continue;
    staying.push_back(reference);
    const auto isTwin = [&](const std::string& other) {
      const auto renamed = names.find(other);
      if (renamed != names.end() && renamed->second == reference)
        return !isOneOfThemHole(part, netlist_.parts.at(other));
      return hasFootprintOf(part, board_.parts.at(other)) && netsOfPart_[other] == nets;
    };
    const auto twin = std::ranges::find_if(brought, isTwin);
    if (twin == brought.end()) continue;
    twice.push_back(messageText(kTwins, reference, *twin));
    brought.erase(twin);
  }
  if (!staying.empty()) lines_.push_back(messageText(kPartsOfBoard, listed(staying)));
  if (!twice.empty()) warn(messageText(kMayBeTwice, listed(twice, kMostInBox)));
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

/// A net whose pins are all in one other net now takes its copper there.
void Merge::joinNets() {
  std::map<int, int> netsNow;
  for (const auto& [name, net] : board_.nets) {
    std::set<std::string> reached;
    for (const PinName& pin : net.pins)
      if (wanted_.parts.contains(pin.part))
        reached.insert(netOfPin_.contains(pin) ? netOfPin_.at(pin) : name);
    const auto taker = board_.nets.find(reached.size() == 1 ? *reached.begin() : name);
    if (taker == board_.nets.end() || taker->first == name) continue;
    joined_[name] = taker->first, netsNow[net.id] = taker->second.id;
    lines_.push_back(messageText(kNetJoined, name, taker->first));
  }
  const ScratchObs drawn;  // its tracks and vias follow when they are set aside
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    ObsGet(id, drawn.get());
    const auto now = netsNow.find(drawn->net);
    if (now != netsNow.end()) drawn->net = int16_t(now->second), ObsPut(id, drawn.get());
  }
  for (DbAttr plane : attributesOf(kAttrNetPlane, kKindNet, 0)) {
    const auto now = netsNow.find(plane.majorId);
    if (now == netsNow.end()) continue;
    removeAttribute(plane);
    plane.majorId = int16_t(now->second), AttrPut(&plane);
  }
}

/// A part on no net is the designer's own: a mounting hole, a logo. He may connect it later.
void Merge::compareParts() {
  std::vector<std::string> partsGone;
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
      partsGone.push_back(reference);
    } else {
      CompGetPtr(part.id)->flags |= kCompCopied;
      lines_.push_back(messageText(kPartStays, reference));
    }
  }
  if (!partsGone.empty()) warn(messageText(kPartsGone, listed(partsGone, kMostInBox)));
}

bool Merge::isChanged(const std::string& name) const {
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

/// Where both are now, or the present one.
std::string Merge::netOfBothPins(const DbConn& connection, const std::string& present) const {
  const auto netOf = [&](int component, int pad) {
    if (!isPart(component)) return present;
    const PinName pin = pinNameOf(component, pad);
    const auto now = netOfPin_.find(pin);
    return now != netOfPin_.end() && !replaced_.contains(pin.part) ? now->second : present;
  };
  const std::string net = netOf(connection.fromComp, connection.fromPin);
  return net == netOf(connection.toComp, connection.toPin) ? net : present;
}

void Merge::claimPins(const Net& net, const std::set<PinName>& stay, Parting& parting) {
  for (const PinName& pin : net.pins) {
    const int component = board_.parts.at(pin.part).id;
    const Pin pad{component, padNamed(component, pin)};
    const auto now = netOfPin_.find(pin);
    parting.inPlace.add(pad, now != netOfPin_.end() ? netNamed(now->second) : 0);
    parting.keepsPins |= stay.contains(pin);
    if (!stay.contains(pin)) changedPins_.insert(pin);
    if (now == netOfPin_.end() && net.pins.size() > 1 && netlist_.parts.contains(pin.part) &&
        netsOfPart_[pin.part].empty())
      loose_.insert(pin.part);
    if (!stay.contains(pin))
      parting.leavers.add(pad);
    else if (replaced_.contains(pin.part))
      parting.replaced.push_back(pad);
  }
}

void claimDrawnCopper(Parting& parting) {
  const auto isOfNet = [&](const DbObs& obstacle) {
    return obstacle.net == parting.net && isAmong(kDrawnCopper, obstacle.kind);
  };
  for (const auto& [id, component] : placedObstacles(isOfNet))
    parting.inPlace.add(obstacleShape(id, component), parting.net);
}

/// Those that touch a pad that leaves go, and all when no pin stays. The others stay in the net,
/// even if all their tracks go.
void Merge::claimVias(const std::vector<int>& connections, Parting& parting) {
  const auto claim = [&](Pin via) {
    if (!isFreeVia(via.component) || parting.leavers.has(via)) return;
    const DbComp& record = *CompGetPtr(via.component);
    const int padstack = FrViaGetPinPadstack(via.component);
    if (parting.keepsPins && !parting.leavers.meetsVia({record.x, record.y}, padstack)) {
      parting.inPlace.add(via, parting.net);
    } else {
      parting.leavers.add(via);
      goneParts_.push_back(via.component);
    }
  };
  for (const int id : connections) eachEnd(*ConnGetPtr(id), claim);
  const auto link = [&](Pin end) {
    if (isFreeVia(end.component) && !parting.leavers.has(end)) saveLinks(parting.net, {end});
  };
  for (const int id : connections) eachEnd(*ConnGetPtr(id), link);
}

void cutAtLeavers(DbConn& connection, const CopperClaim& leavers) {
  if (leavers.has(fromPin(connection))) setFromPin(connection, {});
  if (leavers.has(toPin(connection))) setToPin(connection, {});
  leavers.cutFrom(connection);
}

/// Less what touches a pad that leaves. Tracks between pins that leave together go along, less what
/// is too near copper of other nets.
void Merge::setCopperAside(const std::string& name, const Net& net) {
  const std::string& nameNow = joined_.contains(name) ? joined_.at(name) : name;
  const auto wanted = wanted_.nets.find(nameNow);
  Parting parting{board_.nets.at(nameNow).id};
  claimPins(net, wanted != wanted_.nets.end() ? wanted->second.pins : std::set<PinName>(), parting);
  claimDrawnCopper(parting);
  std::vector<int> connections;
  for (int id = ConnNetFirst(net.id); id != 0; id = ConnNetNext(id)) connections.push_back(id);
  claimVias(connections, parting);
  for (const Pin pad : parting.replaced) parting.leavers.add(pad);

  const ScratchConn connection;
  for (const bool leaves : {false, true}) {
    for (const int id : connections) {
      ConnGet(id, connection.get());
      connection->net = int16_t(netNamed(netOfBothPins(*connection, nameNow)));
      connection->flags &= ~kConnThroughPlane;
      if (leaves != (connection->net != parting.net) || !(leaves || parting.keepsPins)) continue;
      if (leaves)
        parting.inPlace.cutFrom(*connection);
      else
        cutAtLeavers(*connection, parting.leavers);
      parting.inPlace.add(*connection, connection->net);
      const bool hasEnds = connection->fromComp != 0 && connection->toComp != 0;
      if (hasEnds || hasTrack(*connection) || hasVia(*connection)) saveConnCopy(connection.get());
    }
  }
  deleteRecords(kKindConnection, connections);
}

void Merge::updateParts() {
  for (const auto& [reference, wanted] : netlist_.parts) {
    const Part& present = board_.parts.at(reference);
    if (replaced_.contains(reference)) {
      replaceFootprint(present.id, wanted, netlist_);
      for (int pad = SymPads(CompGetPtr(present.id)->footprint); pad > 0; --pad)
        changedPins_.insert(pinNameOf(present.id, pad));
      lines_.push_back(messageText(kOtherFootprint, reference, wanted.footprintName));
    }
    if (updatePart(present, wanted, netlist_))
      lines_.push_back(messageText(kPartUpdated, reference));
  }
  giveFootprints();
}

/// New ones are made when something first goes there.
int Merge::netNamed(const std::string& name) {
  if (const int id = NetFind(name.c_str())) return id;
  const DbNet& wanted = wanted_.nets.at(name).rules;
  if (boardHeader().netCount >= kMaxNets) throw MergeRefused(messageText(kNoRoomForNet, name));
  const int id = NetCreate();
  const auto length = [&](int value) {
    return rounded(value * wanted_.baseUnitInches / board_.baseUnitInches);
  };
  DbNet rules;
  DbDefault(kKindNet, &rules, id);
  rules.name = NameCreate(name.c_str());
  rules.minWidth = length(wanted.minWidth);
  rules.connWidth = length(wanted.connWidth);
  rules.maxWidth = length(wanted.maxWidth);
  rules.weight = wanted.weight;
  rules.reconnection = wanted.reconnection;
  NetPut(id, &rules);
  return id;
}

bool haveSameWidths(const DbNet& a, const DbNet& b) {
  return a.minWidth == b.minWidth && a.connWidth == b.connWidth && a.maxWidth == b.maxWidth;
}

/// But its planes stay where they are, with what they decide about routing. Lengths were for all of
/// its way, and the order of its pins may be fixed for a second track that only it has. False when
/// nothing is to be told.
bool giveRulesOf(const Net& source, int id) {
  const DbNet before = *NetGetPtr(id);
  DbNet rules = source.rules;
  rules.name = before.name, rules.uid = before.uid, rules.color = before.color;
  rules.reconnection = before.reconnection;
  rules.lengthGroup = 0, rules.minLength = rules.maxLength = 0;
  rules.flags &= kNetNoShove | kNetNoRipUp | kNetShare | kNetTestPoint;
  NetPut(id, &rules);
  bool isOther = !haveSameWidths(rules, before);
  for (const int key : {kAttrNetVia, kAttrNetSpacing, kAttrNetWidth})
    for (DbAttr rule : attributesOf(key, kKindNet, source.id))
      rule.majorId = int16_t(id), AttrPut(&rule), isOther = true;
  return isOther;
}

/// A new net, say behind a fuse, has the rules of the one from which most of its pins come, if the
/// netlist gives both the same widths, or gives the new one no more where it lacks the former. When
/// as many come from another net, the wider counts: tracks that are too wide are seen, and too
/// narrow ones burn.
void Merge::passRulesOn() {
  std::map<std::string, std::map<std::string, int>> sources;  // of each net, and their pins in it
  for (const auto& [name, net] : board_.nets)
    for (const PinName& pin : net.pins)
      if (netOfPin_.contains(pin)) ++sources[netOfPin_.at(pin)][name];
  for (const auto& [name, pins] : sources) {
    if (board_.nets.contains(name)) continue;
    const auto rank = [&](const auto& source) {
      return std::pair(source.second, board_.nets.at(source.first).rules.connWidth);
    };
    const auto& [former, count] = *std::ranges::max_element(pins, {}, rank);
    const Net& source = board_.nets.at(former);
    const auto there = wanted_.nets.find(former);
    const int id = netNamed(name), width = NetGetPtr(id)->connWidth;
    const bool isToldApart =
        there == wanted_.nets.end()
            ? width > source.rules.connWidth
            : !haveSameWidths(there->second.rules, wanted_.nets.at(name).rules);
    if (!isToldApart && giveRulesOf(source, id))
      lines_.push_back(messageText(kRulesPassedOn, name, former));
    if (isToldApart && width < source.rules.connWidth)
      lines_.push_back(messageText(kNarrower, name, former));
  }
}

bool hasPlaneOrPour(int net) {
  if (!attributesOf(kAttrNetPlane, kKindNet, net).empty()) return true;
  int id = boardHeader().obstacleCount;
  while (id > 0 && (ObsGetPtr(id)->kind != kObsCopperPour || ObsGetPtr(id)->net != net)) --id;
  return id > 0;
}

/// Behind a new fuse the loads have none.
void Merge::tellOfPlanesThatStay() {
  for (const auto& [name, net] : board_.nets) {
    std::vector<std::string> takers;  // one for each pin
    for (const PinName& pin : net.pins) {
      const auto now = netOfPin_.find(pin);
      if (now != netOfPin_.end() && !board_.nets.contains(now->second))
        takers.push_back(now->second);
    }
    if (2 * takers.size() <= net.pins.size() || !hasPlaneOrPour(net.id)) continue;
    const std::set<std::string> names(takers.begin(), takers.end());
    warn(messageText(kPlaneStays, name, listed({names.begin(), names.end()}, kMostInBox)));
  }
}

void Merge::linkPins(const std::string& name, const Net& net) {
  std::vector<Pin> pins;
  for (const PinName& pin : net.pins) {
    const int component = board_.parts.at(pin.part).id, pad = padNamed(component, pin);
    if (pad == 0) throw MergeRefused(messageText(kNoSuchPin, pin.part, pin.pin));
    pins.push_back({component, pad});
  }
  saveLinks(netNamed(name), pins);
  lines_.push_back(messageText(board_.nets.contains(name) ? kNetChanged : kNetAdded, name));
}

void Merge::removeWhatIsGone() {
  std::vector<int> nets;
  std::vector<std::string> netsGone;
  for (const auto& [name, net] : board_.nets) {
    if (wanted_.nets.contains(name)) continue;
    if (hasPlaneOrPour(net.id)) throw MergeRefused(messageText(kNetOwnsCopper, name));
    nets.push_back(net.id);
    lines_.push_back(messageText(kNetRemoved, name));
    if (net.pins.size() > 1 && !joined_.contains(name)) netsGone.push_back(name);
  }
  if (!netsGone.empty()) warn(messageText(kNetsGone, listed(netsGone, kMostInBox)));
  if (!loose_.empty())
    warn(messageText(kPartsLoose, listed({loose_.begin(), loose_.end()}, kMostInBox)));
  deleteRecords(kKindNet, nets);
  removeParts(goneParts_);
}

}  // namespace

Merged mergeNetlist(const Netlist& wanted) {
  if (wanted.parts.contains("")) throw MergeRefused(LangStr(kNoName));
  return Merge(wanted).run();
}
