#include "zibdb/core/merge/known_swaps.h"

#include <algorithm>
#include <initializer_list>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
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

ToldPins pinsOfBoard(int key, const FileScope& file) {
  ToldPins pins;
  for (const DbAttr& former : attributesOf(key, kKindComponent, 0)) {
    if (former.minorId == 0) continue;
    pins[pinOf(NameStr(CompGetPtr(former.majorId)->name), former.minorId)] = {
        pinOf(partOf(former, file), former.value), former.extra};
  }
  return pins;
}

FormerPins halvesOf(const ToldPins& told) {
  FormerPins halves;
  for (const auto& [pin, half] : told) halves[pin] = half.first;
  return halves;
}

FormerPins turned(const FormerPins& halves) {
  FormerPins now;
  for (const auto& [pin, first] : halves) now[first] = pin;
  return now;
}

std::vector<Pins> groupsOf(std::initializer_list<const FormerPins*> known) {
  std::map<std::string, Pins> partners;
  for (const FormerPins* const halves : known)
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

/// From before all that was told.
FormerPins wholeWay(const Pins& group, const FormerPins& halves, const FormerPins& told) {
  FormerPins whole;
  for (const std::string& pin : group)
    if (halves.contains(pin) || told.contains(pin))
      whole[pin] = firstOf(told, firstOf(halves, pin));
  return whole;
}

int netOnBoard(const std::string& pin) {
  const int component = CompFind(partOfPin(pin).c_str());
  return component != 0 ? netOfPad(component, numberOfPin(pin)) : 0;
}

}  // namespace

const std::string& firstOf(const FormerPins& halves, const std::string& pin) {
  const auto half = halves.find(pin);
  return half != halves.end() ? half->second : pin;
}

bool isOnBoard(const std::string& pin) { return CompFind(partOfPin(pin).c_str()) != 0; }

KnownSwaps::KnownSwaps(const FileScope& file)
    : parts(file.parts()),
      onBoard(halvesOf(pinsOfBoard(kAttrFormerName, file))),
      inFile(file.formerPins()),
      file_(file) {
  for (const auto& [net, pins] : file.pins())
    for (const std::string& pin : pins) netsInFile_[pin] = net;
  if (file.isCopy()) takeToldOnes();
  now_ = turned(onBoard);
}

void KnownSwaps::takeToldOnes() {
  const ToldPins board = pinsOfBoard(kAttrToldName, file_), &file = file_.toldPins();
  const FormerPins toldByBoard = halvesOf(board), toldByFile = halvesOf(file);
  const auto timesOf = [](const ToldPins& told, const std::string& pin) {
    const auto half = told.find(pin);
    return half != told.end() ? half->second.times : 0;
  };
  for (Pins& group : groupsOf({&onBoard, &inFile, &toldByBoard, &toldByFile})) {
    const FormerPins here = wholeWay(group, onBoard, toldByBoard),
                     there = wholeWay(group, inFile, toldByFile);
    if (explains(onBoard, inFile, group) || !explains(here, there, group)) continue;
    int more = 0;
    bool isNew = false;
    for (const std::string& pin : group) {
      if (!parts.contains(partOfPin(pin))) continue;
      more += timesOf(board, pin) - timesOf(file, pin);
      const std::string& first = firstOf(there, pin);
      isNew |= first != firstOf(toldByFile, pin) && first != firstOf(toldByBoard, pin);
    }
    for (const std::string& pin : group) onBoard.erase(pin), inFile.erase(pin);
    onBoard.insert(here.begin(), here.end()), inFile.insert(there.begin(), there.end());
    if (more > 0 && !isNew) olderInFile_.merge(group);
  }
}

/// Whether the file has each pin in the net of the one that has its place on the board.
bool KnownSwaps::explains(const FormerPins& board, const FormerPins& file,
                          const Pins& group) const {
  const FormerPins now = turned(board);
  bool isShown = false;
  for (const std::string& pin : group) {
    const std::string here = holderOf(firstOf(file, pin), board, now);
    const int net = here.empty() ? 0 : netOnBoard(here);
    const auto inFile = netsInFile_.find(pin);
    if (net <= 0 || inFile == netsInFile_.end()) continue;
    if (file_.netInFile(NameStr(NetGetPtr(net)->name)) != inFile->second) return false;
    isShown = true;
  }
  return isShown;
}

std::vector<Pins> KnownSwaps::groups() const { return groupsOf({&onBoard, &inFile}); }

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
  if (netsInFile_.contains(pin)) return false;
  if (lacksPartAt(netOnBoard(pin))) return true;
  const std::string& first = firstOf(inFile, pin);
  const auto now = now_.find(first);
  return lacksPartAt(netOnBoard(now != now_.end() ? now->second : first));
}

/// The board has the pin where the file has it after the swap, and the schematic knows.
bool KnownSwaps::isTold(const std::string& pin) const {
  const int net = netOnBoard(pin);
  const auto inFile = netsInFile_.find(pin);
  return !onBoard.contains(pin) && net > 0 && inFile != netsInFile_.end() &&
         inFile->second == file_.netInFile(NameStr(NetGetPtr(net)->name));
}

/// Where its part was deleted there after a swap, that is the one at the other end of the swap.
std::string KnownSwaps::holderOf(const std::string& first, const FormerPins& halves,
                                 const FormerPins& now) const {
  if (const auto pin = now.find(first); pin != now.end()) return pin->second;
  std::string holder = first;
  for (Pins seen; halves.contains(holder) && seen.insert(holder).second;)
    holder = halves.at(holder);
  return isOnBoard(holder) || parts.contains(partOfPin(holder)) ? holder : "";
}
