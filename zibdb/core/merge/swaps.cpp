#include "zibdb/core/merge/swaps.h"

#include <algorithm>

#include "messages/library.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/merge/known_swaps.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/database.h"
#include "zibdb/latest.h"
#include "zibdb/message_format.h"
#include "zibdb/pin.h"

namespace {

std::string nameToTell(const std::string& pin) {
  return partOfPin(pin) + "." + std::to_string(numberOfPin(pin));
}

}  // namespace

SharedSwaps::SharedSwaps(const FileScope& file) {
  const KnownSwaps swaps(file);
  for (const auto& [group, isOlderInFile] : swaps.groups()) {
    const bool isShown = std::ranges::none_of(group, [&](auto& pin) { return swaps.lacks(pin); });
    if (isShown && !isOlderInFile) {
      if (std::ranges::all_of(group, [&](const auto& pin) { return swaps.isTold(pin); }))
        for (const std::string& pin : group) keepsNet_[pin] = false;
      continue;
    }
    Pins given;
    for (const std::string& pin : group) {
      if (!swaps.parts.contains(partOfPin(pin))) continue;
      const bool isSwapped = swaps.onBoard.contains(pin) || swaps.inFile.contains(pin);
      const std::string here = swaps.holderOf(firstOf(swaps.inFile, pin));
      if (isSwapped)
        keepsNet_.emplace(pin, firstOf(swaps.onBoard, pin) != firstOf(swaps.inFile, pin));
      if (isShown && !swaps.hasNetOf(pin, here)) keepsNet_[here] = false;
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
    DbAttr other, half{};
    const bool isTold = !AttrGet(kAttrFormerName, kKindComponent, had, numberOfPin(first), &other);
    half.key = isTold ? kAttrToldName : kAttrFormerName, half.extra = isTold;
    half.majorKind = kKindComponent, half.minorKind = kPinOfComponent;
    half.majorId = int16_t(CompFind(partOfPin(pin).c_str())), half.minorId = numberOfPin(pin);
    half.name = CompGetPtr(had)->name, half.word = CompGetPtr(had)->uid;
    half.value = numberOfPin(first);
    AttrPut(&half);
  }
}
