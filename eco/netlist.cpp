/*
 * Turns the active database into maps of parts and nets keyed by name, so that two designs whose
 * record ids differ can be compared. readNetlist takes the parts first and then collects the nets'
 * pins from both ends of their connections, refusing a reference or net name that occurs twice.
 * pinNameOf and padNamed translate between pad numbers and pin names and must count namesakes
 * alike. netsByPin and netsByPart turn the net map round.
 */
#include "eco/netlist.h"

#include <algorithm>

#include "messages/netlists.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/listed_footprints.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::netlist_merge;

Part partOf(int id) {
  const DbComp& component = *CompGetPtr(id);
  Part part;
  part.id = id;
  part.uid = component.uid;
  part.partType = NameStr(component.partType);
  part.value = NameStr(component.value);
  part.package = component.package;
  part.isMadeOnBoard = component.flags & kCompCopied;
  if (component.footprint != 0) {
    const ScratchSym head;
    SymGetHeader(component.footprint, head.get());
    // A part may carry its own copy of a footprint. Id, name and pad count come from the original,
    // so that two parts with copies of one footprint compare equal.
    part.footprint = head->original ? head->original : component.footprint;
    part.footprintName = footprintName(part.footprint);
    part.pads = SymPads(part.footprint);
  }
  DbAttr attribute;
  AttrSearch(0, kKindComponent, id, 0);
  while (AttrNext(&attribute)) {
    if (attribute.key == kAttrIdInNetlist) {
      part.uidInNetlist = attribute.value;
      part.isKnown = attribute.extra != kOfFormerProject;
    }
    if (attribute.key == kAttrPartField) part.fields[attribute.minorId] = NameStr(attribute.name);
    if (attribute.key != kAttrFootprint || isFormer(attribute)) continue;
    part.alternates.insert(NameStr(attribute.name));
    if (attribute.minorKind == kKindFootprint && KindIdValid(kKindFootprint, attribute.minorId))
      part.alternates.insert(footprintName(attribute.minorId));
  }
  return part;
}

}  // namespace

std::string footprintName(int id) {
  const ScratchSym head;
  SymGetHeader(id, head.get());
  return NameStr(head->name);
}

bool isPart(int component) {
  return component != 0 && !(CompGetPtr(component)->freeVia & (kFreeViaOrTestPoint | kJumper));
}

// Pads that share a pin name are told apart by how many came before: with pads GND, A, GND, pad 3
// becomes GND with repeat 1.
PinName pinNameOf(int component, int pad) {
  const DbComp& record = *CompGetPtr(component);
  const int name = SymGetPadPtr(record.footprint, pad)->pinName;
  int repeat = 0;
  for (int before = 1; before < pad; ++before)
    repeat += SymGetPadPtr(record.footprint, before)->pinName == name;
  return {NameStr(record.name), NameStr(name), repeat};
}

int padNamed(int component, const PinName& wanted) {
  const int footprint = CompGetPtr(component)->footprint, name = NameFind(wanted.pin.c_str());
  int repeat = 0;
  // The count grows only on pads of that name. For GND with repeat 1 in GND, A, GND, pad 1
  // compares 0 and pad 3 compares 1, so 3 is returned.
  for (int pad = 1; footprint != 0 && pad <= SymPads(footprint); ++pad)
    if (SymGetPadPtr(footprint, pad)->pinName == name && repeat++ == wanted.repeat) return pad;
  return 0;
}

Netlist readNetlist() {
  Netlist netlist{GetActiveDatabase(), boardHeader().baseUnitInches, {}, {}};
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (!isPart(id)) continue;
    const std::string reference = NameStr(CompGetPtr(id)->name);
    if (!netlist.parts.emplace(reference, partOf(id)).second)
      throw MergeRefused(messageText(kTwoParts, reference));
  }
  for (int id = 1; id <= boardHeader().netCount; ++id) {
    // Indexing makes an empty net with id 0, so another id here means that the name has been read
    // before.
    Net& net = netlist.nets[NameStr(NetGetPtr(id)->name)];
    if (net.id != 0) throw MergeRefused(messageText(kTwoNets, NameStr(NetGetPtr(id)->name)));
    net.id = id;
    net.rules = *NetGetPtr(id);
    for (int number = ConnNetFirst(id); number != 0; number = ConnNetNext(number)) {
      const DbConn& connection = *ConnGetPtr(number);
      if (isPart(connection.fromComp))
        net.pins.insert(pinNameOf(connection.fromComp, connection.fromPin));
      if (isPart(connection.toComp))
        net.pins.insert(pinNameOf(connection.toComp, connection.toPin));
    }
    // A part counts once per net: three pins on GND and one on VCC make 2. The parts must all be
    // read by now, or at() would throw.
    std::set<std::string> reached;
    for (const PinName& pin : net.pins) reached.insert(pin.part);
    for (const std::string& part : reached) ++netlist.parts.at(part).nets;
  }
  return netlist;
}

std::map<PinName, std::string> netsByPin(const Netlist& netlist) {
  std::map<PinName, std::string> netOfPin;
  for (const auto& [name, net] : netlist.nets) {
    for (const PinName& pin : net.pins) {
      const auto [known, isNew] = netOfPin.emplace(pin, name);
      if (!isNew) throw MergeRefused(messageText(kPinOnTwoNets, pin.text(), known->second, name));
    }
  }
  return netOfPin;
}

// Called again with the arguments swapped, it gives a result that can be compared, as both hold
// shared net names only. A part on none of these has no entry.
std::map<std::string, std::set<std::string>> netsByPart(const Netlist& netlist,
                                                        const Netlist& other) {
  std::map<std::string, std::set<std::string>> nets;
  for (const auto& [name, net] : netlist.nets)
    if (other.nets.contains(name))
      for (const PinName& pin : net.pins) nets[pin.part].insert(name);
  return nets;
}

// A part with one pad against one with four pads on three nets gives 1 and 3, so true. A part
// without a footprint has 0 pads, which gives false.
bool isOneOfThemHole(const Part& present, const Part& wanted) {
  return std::min(present.pads, wanted.pads) == 1 && std::max(present.nets, wanted.nets) > 1;
}
