#include "zibdb/core/merge/swaps.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace {

/// Its part may have gone from the board, and come back with the file. Another one may have its
/// name since.
std::string partOf(const DbAttr& swap, const FileScope& file) {
  const std::string name = NameStr(swap.name);
  const int part = swap.word != 0 ? CompFindUID(swap.word) : CompFind(name.c_str());
  if (part != 0) return NameStr(CompGetPtr(part)->name);
  const std::string inFile = file.isCopy() ? file.partOfUid(swap.word) : "";
  return inFile.empty() ? goneWith({swap.word, name}) : inFile;
}

FormerPins formerPinsOfBoard(const FileScope& file) {
  FormerPins pins;
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0)) {
    if (former.minorId == 0) continue;
    pins[pinOf(NameStr(CompGetPtr(former.majorId)->name), former.minorId)] =
        pinOf(partOf(former, file), former.value);
  }
  return pins;
}

using Pins = std::set<std::string>;

const std::string& firstOf(const FormerPins& halves, const std::string& pin) {
  const auto half = halves.find(pin);
  return half != halves.end() ? half->second : pin;
}

/// What the file and the board know of the pins that changed places.
struct KnownSwaps {
  explicit KnownSwaps(const FileScope& file)
      : parts(file.parts()), onBoard(formerPinsOfBoard(file)), inFile(file.formerPins()) {
    for (const auto& [net, pins] : file.pins())
      for (const std::string& pin : pins) netsInFile[pin] = net;
    for (const auto& [pin, former] : onBoard) pinsNow[former] = pin;
  }

  std::vector<Pins> groups() const;
  bool lacksPartAt(int net) const;
  bool lacks(const std::string& pin) const;
  bool isTold(const std::string& pin) const;
  std::string holderOf(const std::string& first) const;

  const std::set<std::string> parts;
  const FormerPins onBoard, &inFile;
  FormerPins pinsNow;  ///< by those that had the net first: which has it on the board
  std::map<std::string, std::string> netsInFile;  ///< by pin
};

bool isOnBoard(const std::string& pin) { return CompFind(partOfPin(pin).c_str()) != 0; }

int netOnBoard(const std::string& pin) {
  const int component = CompFind(partOfPin(pin).c_str());
  return component != 0 ? netOfPad(component, numberOfPin(pin)) : 0;
}

/// Pins that have changed places with one another, there or here.
std::vector<Pins> KnownSwaps::groups() const {
  std::map<std::string, Pins> partners;
  for (const FormerPins* const halves : {&onBoard, &inFile})
    for (const auto& [pin, former] : *halves)
      partners[pin].insert(former), partners[former].insert(pin);
  std::vector<Pins> groups;
  while (!partners.empty()) {
    Pins& group = groups.emplace_back();
    for (std::vector<std::string> open{partners.begin()->first}; !open.empty();) {
      const std::string pin = open.back();
      open.pop_back();
      if (!group.insert(pin).second) continue;
      const auto others = partners.extract(pin);
      open.insert(open.end(), others.mapped().begin(), others.mapped().end());
    }
  }
  return groups;
}

/// Or the part whose pin a swap has taken out of it here.
bool KnownSwaps::lacksPartAt(int net) const {
  bool isLacking = false;
  for (int id = net > 0 ? ConnNetFirst(net) : 0; id != 0; id = ConnNetNext(id))
    eachEnd(*ConnGetPtr(id), [&](Pin pad) {
      if (isFreeVia(pad.component)) return;
      const std::string pin = pinOf(NameStr(CompGetPtr(pad.component)->name), pad.pad);
      for (const std::string& one : {pin, firstOf(onBoard, pin)})
        isLacking |= !parts.contains(partOfPin(one));
    });
  return isLacking;
}

/// Or the file has it in no net, and may only lack the others there: it knows not all parts in the
/// net that the pin has here, or would have after the file's swaps.
bool KnownSwaps::lacks(const std::string& pin) const {
  if (!parts.contains(partOfPin(pin))) return true;
  if (netsInFile.contains(pin)) return false;
  if (lacksPartAt(netOnBoard(pin))) return true;
  const std::string& first = firstOf(inFile, pin);
  const auto now = pinsNow.find(first);
  return lacksPartAt(netOnBoard(now != pinsNow.end() ? now->second : first));
}

/// The board has the pin where the file has it after the swap, and the schematic knows.
bool KnownSwaps::isTold(const std::string& pin) const {
  const int net = netOnBoard(pin);
  const auto inFile = netsInFile.find(pin);
  return !onBoard.contains(pin) && net > 0 && inFile != netsInFile.end() &&
         inFile->second == NameStr(NetGetPtr(net)->name);
}

/// The pin that has this one's first net on the board. Where its part was deleted there after a
/// swap, that is the one at the other end of the swap.
std::string KnownSwaps::holderOf(const std::string& first) const {
  if (const auto now = pinsNow.find(first); now != pinsNow.end()) return now->second;
  std::string holder = first;
  for (Pins seen; onBoard.contains(holder) && seen.insert(holder).second;)
    holder = onBoard.at(holder);
  return isOnBoard(holder) || parts.contains(partOfPin(holder)) ? holder : "";
}

std::string nameToTell(const std::string& pin) {
  return partOfPin(pin) + "." + std::to_string(numberOfPin(pin));
}

}  // namespace

SharedSwaps::SharedSwaps(const FileScope& file) {
  const KnownSwaps swaps(file);
  for (const Pins& group : swaps.groups()) {
    if (std::ranges::none_of(group, [&](const auto& pin) { return swaps.lacks(pin); })) {
      if (std::ranges::all_of(group, [&](const auto& pin) { return swaps.isTold(pin); }))
        for (const std::string& pin : group) keepsNet_[pin] = false;
      continue;
    }
    Pins given;
    for (const std::string& pin : group) {
      if (!swaps.parts.contains(partOfPin(pin))) continue;
      const bool isSwapped = swaps.onBoard.contains(pin) || swaps.inFile.contains(pin);
      if (isSwapped) keepsNet_[pin] = firstOf(swaps.onBoard, pin) != firstOf(swaps.inFile, pin);
      const std::string here = swaps.holderOf(firstOf(swaps.inFile, pin));
      given.insert(here);
      if (here != pin) hereOf_[pin] = here;
    }
    for (const std::string& first : group) {
      const std::string here = swaps.holderOf(first);
      const bool comesBack = !here.empty() && !isOnBoard(here);
      if (here != first && comesBack && isOnBoard(first)) halves_[here] = first;
    }
    for (const std::string& pin : group)
      if (!isOnBoard(pin) && swaps.parts.contains(partOfPin(pin)) && !given.contains(pin))
        reportMerge(messageText(texts::merged_swaps::kHasNoNet, nameToTell(pin)));
  }
}

std::string SharedSwaps::nameOf(Pin pad) const {
  if (keepsNet_.empty() && hereOf_.empty()) return {};
  return pinOf(NameStr(CompGetPtr(pad.component)->name), pad.pad);
}

bool SharedSwaps::keepsNet(const std::string& pin) const {
  const auto found = keepsNet_.find(pin);
  return found != keepsNet_.end() && found->second;
}

std::string SharedSwaps::hereOf(const std::string& pinInFile) const {
  return firstOf(hereOf_, pinInFile);
}

Pin SharedSwaps::hereOf(Pin inFile) const {
  if (hereOf_.empty() || inFile.component == 0) return inFile;
  const std::string name = nameOf(inFile), here = hereOf(name);
  if (here == name) return inFile;
  const Pin pad{CompFind(partOfPin(here).c_str()), here.empty() ? 0 : numberOfPin(here)};
  return pad.component != 0 && pad.pad <= padCountOf(*CompGetPtr(pad.component)) ? pad : Pin{};
}

void SharedSwaps::giveHalves() const {
  for (const auto& [pin, first] : halves_) {
    const int had = CompFind(partOfPin(first).c_str());
    DbAttr half{};
    half.key = kAttrFormerName, half.majorKind = kKindComponent, half.minorKind = kPinOfComponent;
    half.majorId = int16_t(CompFind(partOfPin(pin).c_str())), half.minorId = numberOfPin(pin);
    half.name = CompGetPtr(had)->name, half.word = CompGetPtr(had)->uid;
    half.value = numberOfPin(first);
    AttrPut(&half);
  }
}
