#include "zibdb/core/merge/swaps.h"

#include <set>
#include <string>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace {

FormerPins formerPinsOfBoard() {
  FormerPins pins;
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0)) {
    if (former.minorId == 0) continue;
    const int part = former.word != 0 ? CompFindUID(former.word) : 0;
    const char* const name = NameStr(part != 0 ? CompGetPtr(part)->name : former.name);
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

  bool lacksPartAt(int net) const;
  bool lacks(const std::string& pin) const;
  bool lacksOneOf(const std::string& pin) const;

  const std::set<std::string> parts;
  const FormerPins onBoard = formerPinsOfBoard(), &inFile;
  FormerPins pinsNow;  ///< by those that had the net first: which has it on the board
  std::set<std::string> inNets;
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

/// The pin is on the board alone, or the file has it in no net, and may only lack the others there.
bool SwapsInFile::lacks(const std::string& pin) const {
  if (!parts.contains(partOfPin(pin))) return CompFind(partOfPin(pin).c_str()) != 0;
  if (inNets.contains(pin)) return false;
  if (lacksPartAt(netOnBoard(pin))) return true;
  const auto former = inFile.find(pin);
  const std::string& first = former != inFile.end() ? former->second : pin;
  const auto now = pinsNow.find(first);
  return netOnBoard(now != pinsNow.end() ? now->second : first) > 0;
}

/// Of all that changed places with this one, there or here.
bool SwapsInFile::lacksOneOf(const std::string& pin) const {
  std::set<std::string> seen{pin};
  for (std::vector<std::string> open{pin}; !open.empty();) {
    const std::string next = open.back();
    open.pop_back();
    if (lacks(next)) return true;
    for (const FormerPins* const halves : {&onBoard, &inFile})
      if (const auto half = halves->find(next); half != halves->end())
        if (seen.insert(half->second).second) open.push_back(half->second);
  }
  return false;
}

}  // namespace

SharedSwaps::SharedSwaps(const FileScope& file) {
  const SwapsInFile swaps(file);
  const FormerPins &onBoard = swaps.onBoard, &inFile = swaps.inFile;
  for (const FormerPins* const halves : {&onBoard, &inFile})
    for (const auto& [pin, former] : *halves) {
      const int component = CompFind(partOfPin(pin).c_str());
      if (component == 0 || !swaps.parts.contains(partOfPin(pin)) || !swaps.lacksOneOf(pin))
        continue;
      const auto a = onBoard.find(pin), b = inFile.find(pin);
      const bool isSame = a != onBoard.end() && b != inFile.end() && a->second == b->second;
      pins_[{component, numberOfPin(pin)}] = !isSame;
    }
}
