#include "zibdb/core/merge/known_swaps.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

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
  for (const std::string& pin : group) whole[pin] = firstOf(told, firstOf(halves, pin));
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
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    lacksParts_ |= !isFreeVia(id) && !parts.contains(NameStr(CompGetPtr(id)->name));
  FormerPins toldOnBoard, toldInFile;
  if (file.isCopy()) takeToldOnes(toldOnBoard, toldInFile);
  for (Pins& group : groupsOf({&onBoard, &inFile})) groups_.push_back({std::move(group)});
  onBoard.merge(toldOnBoard), inFile.merge(toldInFile);
  now_ = turned(onBoard);
}

/// Out of the others, where the two have not told the same.
void KnownSwaps::takeToldOnes(FormerPins& ofBoard, FormerPins& ofFile) {
  const ToldPins board = pinsOfBoard(kAttrToldName, file_), &file = file_.toldPins();
  const FormerPins toldByBoard = halvesOf(board), toldByFile = halvesOf(file);
  const auto timesOf = [](const ToldPins& told, const std::string& pin) {
    const auto half = told.find(pin);
    return half != told.end() ? half->second.times : 0;
  };
  for (Pins& group : groupsOf({&onBoard, &inFile, &toldByBoard, &toldByFile})) {
    int more = 0;
    bool isSame = true;
    for (const std::string& pin : group) {
      if (!parts.contains(partOfPin(pin))) continue;
      more += timesOf(board, pin) - timesOf(file, pin);
      isSame &= firstOf(toldByBoard, pin) == firstOf(toldByFile, pin);
    }
    FormerPins here = wholeWay(group, onBoard, toldByBoard),
               there = wholeWay(group, inFile, toldByFile);
    if (isSame || explained(here, there, group) < explained(onBoard, inFile, group)) continue;
    for (const std::string& pin : group) onBoard.erase(pin), inFile.erase(pin);
    ofBoard.merge(here), ofFile.merge(there);
    groups_.push_back({std::move(group), more > 0});
  }
}

bool KnownSwaps::hasNetOf(const std::string& pin, const std::string& onBoard) const {
  const int net = onBoard.empty() ? 0 : netOnBoard(onBoard);
  const auto inFile = netsInFile_.find(pin);
  return net > 0 && inFile != netsInFile_.end() &&
         inFile->second == file_.netInFile(NameStr(NetGetPtr(net)->name));
}

/// How many pins the file has in the net of the one that has their place on the board.
int KnownSwaps::explained(const FormerPins& board, const FormerPins& file,
                          const Pins& group) const {
  const FormerPins now = turned(board);
  return int(std::ranges::count_if(group, [&](const std::string& pin) {
    return hasNetOf(pin, holderOf(firstOf(file, pin), board, now));
  }));
}

/// Or has it in no net, and may only lack the others there.
bool KnownSwaps::lacks(const std::string& pin) const {
  return !parts.contains(partOfPin(pin)) || (lacksParts_ && !netsInFile_.contains(pin));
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
