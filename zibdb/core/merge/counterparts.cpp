#include "zibdb/core/merge/counterparts.h"

#include <algorithm>
#include <map>
#include <set>

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/net_renaming.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace {

int timesTold(int component) {
  DbAttr told;
  return AttrGet(kAttrToldName, kKindComponent, component, 0, &told) ? told.extra : 0;
}

/// By what the schematic calls them.
std::map<std::string, int> partsOfSchematic() {
  std::map<std::string, int> parts;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (!isFreeVia(id) && !(CompGetPtr(id)->flags & kCompCopied)) parts[firstNameOf(id)] = id;
  return parts;
}

std::string nameOf(int kind, int id) {
  return NameStr(kind == kKindNet ? NetGetPtr(id)->name : CompGetPtr(id)->name);
}

/// For what is copied beside its namesake.
std::string nameOfCopy(const std::string& name) {
  const std::string copy = name + "000";
  return copy.size() <= kMaxNameLength ? copy : nextName(name);
}

void giveNames(int kind, std::vector<Counterpart>& all) {
  const auto find = kind == kKindNet ? NetFind : CompFind;
  std::map<int, const Counterpart*> known;
  for (const Counterpart& one : all)
    if (one.id != 0) known[one.id] = &one;
  const auto isFree = [&](const std::string& name) {  // or will be
    const int id = find(name.c_str());
    const auto holder = known.find(id);
    return id == 0 || (holder != known.end() && !holder->second->keepsName);
  };
  for (bool goesOn = true; std::exchange(goesOn, false);)
    for (Counterpart& one : all) {
      if (one.id == 0 || one.keepsName) continue;
      if (one.inFile == nameOf(kind, one.id) || !isFree(one.inFile)) one.keepsName = goesOn = true;
    }
  std::set<std::string> taken;
  for (Counterpart& one : all)
    if (one.id != 0) taken.insert(one.name = one.keepsName ? nameOf(kind, one.id) : one.inFile);
  for (Counterpart& one : all) {
    if (one.id != 0 || one.isLeftOut) continue;
    one.name = one.inFile;
    while (taken.contains(one.name) || !isFree(one.name)) one.name = nameOfCopy(one.name);
    taken.insert(one.name);
  }
}

}  // namespace

Counterparts::Counterparts(const FileScope& file, int flags)
    : parts(file.parts().size()),
      nets(file.nets().size()),
      file_(file),
      areAllNew_(!updatesBoard(flags)) {
  if (file.isCopy())
    for (size_t i = 1; i < nets.size(); ++i) nets[i].id = NetFindUID(file.nets()[i].uid);
  if (!areAllNew_) pairParts();
  pairNets();
  if (file.isCopy()) leaveOut();

  for (size_t i = 1; i < parts.size(); ++i) {
    const FilePart& part = file.parts()[i];
    Counterpart& one = parts[i];
    one.inFile = part.name, one.firstName = part.firstName;
    if (one.id == 0) continue;
    one.keepsName = one.isLeftOut ||
                    file.changeOf(CompGetPtr(one.id)->uid, part.uid, kNameOfPart).isOnlyOnBoard();
    if (one.keepsName || timesTold(one.id) > part.timesTold) one.firstName = firstNameOf(one.id);
  }
  for (size_t i = 1; i < nets.size(); ++i) {
    const auto& [name, uid] = file.nets()[i];
    Counterpart& one = nets[i];
    one.inFile = name;
    one.keepsName =
        one.id != 0 && file.changeOf(NetGetPtr(one.id)->uid, uid, kNameOfNet).isOnlyOnBoard();
  }
  giveNames(kKindComponent, parts), giveNames(kKindNet, nets);
}

/// The highest number of a pin that is in a net.
static int lastPinInNets(int component) {
  int last = 0;
  for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id))
    eachEnd(*ConnGetPtr(id), [&](Pin pin) {
      if (pin.component == component) last = std::max(last, pin.pad);
    });
  return last;
}

/// Whether the part is that of the board, to which only one side has given a footprint with more
/// pads or fewer. That one comes or stays, so it must have all pins that the other side has in
/// nets.
bool Counterparts::hasOnlyOtherPads(const FilePart& part, int id) const {
  const DbComp& own = *CompGetPtr(id);
  if (!file_.isCopy() || own.uid != part.uid || part.name != NameStr(own.name)) return false;
  const Changed footprint = file_.changeOf(own.uid, part.uid, kFootprint);
  if (footprint.onBoard == footprint.inFile) return false;
  if (footprint.inFile) return lastPinInNets(id) <= part.pads;
  return part.nets.empty() || part.nets.rbegin()->first <= padCountOf(own);
}

/// Free vias have no names that anybody knows: they are found by their places.
void Counterparts::pairParts() {
  std::vector<bool> taken(boardHeader().componentCount + 1);
  const auto pair = [&](auto find) {
    for (size_t i = 1; i < parts.size(); ++i) {
      const FilePart& part = file_.parts()[i];
      if (part.isVia || parts[i].id != 0) continue;
      const int id = find(part);
      if (id == 0 || taken[id] || isFreeVia(id)) continue;
      if (padCountOf(*CompGetPtr(id)) != part.pads && !hasOnlyOtherPads(part, id)) continue;
      parts[i].id = id, taken[id] = true;
    }
  };
  if (file_.isCopy()) {
    pair([](const FilePart& part) { return part.uid != 0 ? CompFindUID(part.uid) : 0; });
    const std::map<std::string, int> known = partsOfSchematic();
    pair([&](const FilePart& part) {
      const auto namesake = known.find(part.firstName);
      if (!part.isOfSchematic || namesake == known.end()) return 0;
      return timesTold(namesake->second) <= part.timesTold ? namesake->second : 0;
    });
  } else {
    pair([](const FilePart& part) { return CompFind(part.name.c_str()); });
  }
  pair([](const FilePart& part) {  // it came beside its namesakes before, which have other pins
    const auto isOther = [&](const DbComp& own) {
      return padCountOf(own) != part.pads || own.flags & kCompCopied;
    };
    std::string name = part.name;
    int id = CompFind(name.c_str());
    while (id != 0 && isOther(*CompGetPtr(id))) id = CompFind((name += "000").c_str());
    return name != part.name ? id : 0;
  });
}

/// A board from outside may have two nets of one name: they pair off in their order.
void Counterparts::pairNets() {
  std::set<int> taken;
  for (const Counterpart& net : nets) taken.insert(net.id);
  for (size_t i = 1; i < nets.size(); ++i) {
    if (nets[i].id != 0) continue;
    const char* const name = file_.nets()[i].name.c_str();
    const int first = NetFind(name);
    int id = first;
    while (id != 0 && taken.contains(id))
      id = activeDb->nets->records.find(Key::kName, NameFind(name), id);
    if (id == 0 && !file_.isCopy()) id = first;
    if (id == 0 || isOtherNet(int(i), id)) continue;
    taken.insert(nets[i].id = id);
  }
}

/// Nobody has given the name, which both sides have got, and no pin tells that this is one net.
/// Copies of a board have one schematic.
bool Counterparts::isOtherNet(int position, int id) const {
  if (!file_.isCopy() && !areAllNew_) return false;
  const std::string& name = file_.nets()[position].name;
  if (!isOfferedNetName(name) && !(areAllNew_ && isNetNameOfSchematic(name))) return false;
  for (size_t i = 1; i < parts.size(); ++i)
    for (const auto& [pin, net] : file_.parts()[i].nets)
      if (net == position && parts[i].id != 0 && netOfPad(parts[i].id, pin) == id) return false;
  return true;
}

/// Ann has named R1 R2, and told the schematic. Its next netlist reached Ben before her board did,
/// so his merge took the schematic's R2 for another part: for a new one, or for the one that he had
/// called R2, which got its nets. Such parts stay as the board has them.
void Counterparts::leaveOut() {
  const std::map<std::string, int> known = partsOfSchematic();
  const auto hasOtherNets = [&](size_t i) {
    return std::ranges::any_of(file_.parts()[i].nets, [&](const auto& pin) {
      return nets[pin.second].id != netOfPad(parts[i].id, pin.first);
    });
  };
  std::set<int> passedOn;  // parts of the board
  bool hasNetlist = false;
  for (size_t i = 1; i < parts.size(); ++i) {
    const FilePart& part = file_.parts()[i];
    const int id = parts[i].id;
    if (id == 0 || !part.isOfSchematic || timesTold(id) + part.timesTold == 0) continue;
    const auto namesake = known.find(part.firstName);
    if (namesake == known.end() || namesake->second == id) continue;
    passedOn.insert({id, namesake->second});
    hasNetlist |= hasOtherNets(i);
  }
  if (!hasNetlist) passedOn.clear();  // one side is only older
  for (size_t i = 1; i < parts.size(); ++i) {
    const FilePart& part = file_.parts()[i];
    parts[i].isLeftOut = passedOn.contains(parts[i].id);
    if (parts[i].id != 0 || part.isVia) continue;
    // Both keep their own, unless both have given it a footprint with other pads.
    const Changed footprint = file_.changeOf(part.uid, part.uid, kFootprint);
    const int own = CompFindUID(part.uid);
    const bool hasOtherPins =
        own != 0 && (footprint.isOnlyOnBoard() ||
                     (!footprint.onBoard && part.name == NameStr(CompGetPtr(own)->name)));
    parts[i].isLeftOut = hasOtherPins;
    if (hasOtherPins || !part.isOfSchematic) continue;
    const auto namesake = known.find(part.firstName);
    if (namesake == known.end()) continue;
    const bool isTold = timesTold(namesake->second) > part.timesTold;
    parts[i].isLeftOut = passedOn.contains(namesake->second) || isTold;
  }
}

void Counterparts::renameOnBoard() const {
  std::map<std::string, std::string> renamed;
  for (const Counterpart& net : nets)
    if (net.id != 0 && nameOf(kKindNet, net.id) != net.name)
      renamed[nameOf(kKindNet, net.id)] = net.name;
  renameNets(renamed);
  for (const auto& [before, now] : renamed)
    reportMerge(messageText(texts::merged_nets::kRenamed, before, now));
  for (const Counterpart& net : nets)
    if (net.name != net.inFile)
      reportMerge(messageText(texts::merged_nets::kKeepsName, net.name, net.inFile));
  for (const Counterpart& one : parts) {
    if (one.id == 0) continue;
    DbComp part = *CompGetPtr(one.id);
    const std::string before = NameStr(part.name);
    if (one.name != one.inFile) reportMerge(messageText(texts::merged_parts::kKeepsName, before));
    if (before == one.name) continue;
    reportMerge(messageText(texts::merged_parts::kRenamed, before, one.name));
    part.name = NameCreate(one.name.c_str());
    CompPut(one.id, &part);
  }
}
