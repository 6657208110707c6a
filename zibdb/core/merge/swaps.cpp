#include "zibdb/core/merge/swaps.h"

#include <set>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"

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

/// Whether one of the pins that changed places with this one is on the board alone.
bool leadsToOthers(const std::string& pin, const FormerPins& former,
                   const std::set<std::string>& partsOfFile) {
  std::set<std::string> seen;
  for (auto half = former.find(pin); half != former.end() && seen.insert(half->first).second;
       half = former.find(half->second)) {
    const std::string part = partOfPin(half->second);
    if (!partsOfFile.contains(part) && CompFind(part.c_str()) != 0) return true;
  }
  return false;
}

}  // namespace

SharedSwaps::SharedSwaps(const FileScope& file) {
  const FormerPins onBoard = formerPinsOfBoard(), &inFile = file.formerPins();
  const std::set<std::string> parts = file.parts();
  for (const FormerPins* const halves : {&onBoard, &inFile})
    for (const auto& [pin, former] : *halves) {
      const int component = CompFind(partOfPin(pin).c_str());
      if (component == 0 || !parts.contains(partOfPin(pin))) continue;
      if (!leadsToOthers(pin, onBoard, parts) && !leadsToOthers(pin, inFile, parts)) continue;
      const auto a = onBoard.find(pin), b = inFile.find(pin);
      const bool isSame = a != onBoard.end() && b != inFile.end() && a->second == b->second;
      pins_[{component, numberOfPin(pin)}] = !isSame;
    }
}
