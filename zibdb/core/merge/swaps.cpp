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

FormerPins formerPinsOfBoard() {
  FormerPins pins;
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0)) {
    if (former.minorId == 0) continue;
    const std::string first = NameStr(former.name);
    const int byUid = former.word != 0 ? CompFindUID(former.word) : 0;
    const int part = byUid != 0 ? byUid : CompFind(first.c_str());
    const std::string name =
        part != 0 ? NameStr(CompGetPtr(part)->name) : goneWith({former.word, first});
    pins[pinOf(NameStr(CompGetPtr(former.majorId)->name), former.minorId)] =
        pinOf(name, former.value);
  }
  return pins;
}

/// What the file shows of the pins that changed places.
struct SwapsInFile {
  explicit SwapsInFile(const FileScope& file) : parts(file.parts()), inFile(file.formerPins()) {
    for (const auto& [net, pins] : file.pins()) inNets.insert(pins.begin(), pins.end());
    for (const auto& [pin, former] : onBoard) pinsNow[former] = pin;
  }

  using Pins = std::set<std::string>;

  bool lacksPartAt(int net) const;
  bool lacks(const std::string& pin) const;
  std::vector<Pins> groups() const;

  const std::set<std::string> parts;
  const FormerPins onBoard = formerPinsOfBoard(), &inFile;
  FormerPins pinsNow;  ///< by those that had the net first: which has it on the board
  Pins inNets;
};

int netOnBoard(const std::string& pin) {
  const int component = CompFind(partOfPin(pin).c_str());
  return component != 0 ? netOfPad(component, numberOfPin(pin)) : 0;
}

bool SwapsInFile::lacksPartAt(int net) const {
  bool isLacking = false;
  for (int id = net > 0 ? ConnNetFirst(net) : 0; id != 0; id = ConnNetNext(id))
    eachEnd(*ConnGetPtr(id), [&](Pin pad) {
      isLacking |=
          !isFreeVia(pad.component) && !parts.contains(NameStr(CompGetPtr(pad.component)->name));
    });
  return isLacking;
}

/// Or the file has it in no net, and may only lack the others there.
bool SwapsInFile::lacks(const std::string& pin) const {
  if (!parts.contains(partOfPin(pin))) return true;
  if (inNets.contains(pin)) return false;
  if (lacksPartAt(netOnBoard(pin))) return true;
  const auto former = inFile.find(pin);
  const std::string& first = former != inFile.end() ? former->second : pin;
  const auto now = pinsNow.find(first);
  return netOnBoard(now != pinsNow.end() ? now->second : first) > 0;
}

/// Pins that have changed places with one another, there or here.
std::vector<SwapsInFile::Pins> SwapsInFile::groups() const {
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

std::string nameOf(const std::string& pin) {
  return partOfPin(pin) + "." + std::to_string(numberOfPin(pin));
}

}  // namespace

SharedSwaps::SharedSwaps(const FileScope& file) {
  const SwapsInFile swaps(file);
  const auto halfIn = [](const FormerPins& halves, const std::string& pin) {
    const auto half = halves.find(pin);
    return half != halves.end() ? half->second : "";
  };
  for (const auto& group : swaps.groups()) {
    if (std::ranges::none_of(group, [&](const auto& pin) { return swaps.lacks(pin); })) continue;
    for (const std::string& pin : group) {
      const std::string onBoard = halfIn(swaps.onBoard, pin), inFile = halfIn(swaps.inFile, pin);
      if (!swaps.parts.contains(partOfPin(pin)) || (onBoard.empty() && inFile.empty())) continue;
      pins_[pin] = onBoard != inFile;
      if (CompFind(partOfPin(pin).c_str()) == 0 && swaps.inNets.contains(pin))
        reportMerge(messageText(texts::merged_swaps::kHasNoNet, nameOf(pin)));
    }
  }
}

SharedSwaps::Pins::const_iterator SharedSwaps::find(int component, int pin) const {
  if (pins_.empty()) return pins_.end();
  return pins_.find(pinOf(NameStr(CompGetPtr(component)->name), pin));
}
