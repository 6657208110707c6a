#include "zibdb/core/merge/swaps.h"

#include <algorithm>
#include <map>

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/copper_clearing.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/merging.h"
#include "zibdb/joined_pins.h"
#include "zibdb/message_format.h"

namespace {

Pin pinOf(const DbAttr& half) { return {half.majorId, half.minorId}; }

std::vector<DbAttr> halvesOnBoard() {
  std::vector<DbAttr> halves = attributesOf(kAttrFormerName, kKindComponent, 0);
  const std::vector<DbAttr> told = attributesOf(kAttrToldName, kKindComponent, 0);
  halves.insert(halves.end(), told.begin(), told.end());
  std::erase_if(halves, [](const DbAttr& half) { return half.minorId == 0; });
  return halves;
}

}  // namespace

void Swaps::settle(const Merging& merge) {
  const std::vector<DbAttr> onBoard = halvesOnBoard();
  if (onBoard.empty() && inFile_.empty()) return;
  std::set<Pin> shown;
  for (size_t i = 1; i < merge.scope.parts().size(); ++i)
    for (const auto& [pin, net] : merge.scope.parts()[i].nets)
      shown.insert({merge.components[int(i)], pin});

  JoinedPins swapped;
  std::map<Pin, int> toldHere;  ///< more often than in the file
  std::set<Pin> partly;
  for (const std::vector<DbAttr>* const halves : {&onBoard, &std::as_const(inFile_)})
    for (const DbAttr& half : *halves) {
      const Pin pin = pinOf(half), first{CompFindUID(half.word), half.value};
      swapped.join(pin, first);
      for (const Pin one : {pin, first})
        if (!merge.origins.isOfFile(one.component) ||
            (merge.origins.lacksParts() && !shown.contains(one)))
          partly.insert(pin);
      if (half.key == kAttrToldName) toldHere[pin] += halves == &onBoard ? half.extra : -half.extra;
    }
  std::map<int, int> more;
  std::set<int> kept;
  for (const auto& [pin, times] : toldHere) more[swapped.groupOf(pin)] += times;
  for (const auto& [group, times] : more)
    if (times > 0) kept.insert(group);
  for (const Pin pin : partly) kept.insert(swapped.groupOf(pin));

  for (const std::vector<DbAttr>* const halves : {&onBoard, &std::as_const(inFile_)})
    for (const DbAttr& half : *halves) {
      const Pin pin = pinOf(half), first{CompFindUID(half.word), half.value};
      const bool stays = kept.contains(swapped.groupOf(pin));
      if (stays)
        for (const Pin one : {pin, first})
          if (one.component != 0) kept_.insert(one);
      if (!stays && halves == &onBoard) removeAttribute(half);
    }
  for (const DbAttr& half : inFile_)
    if (!keepsNet(pinOf(half))) AttrPut(&half);
  for (const Pin pin : kept_)
    if (merge.origins.isOfFile(pin.component))
      reportMerge(messageText(texts::merged_swaps::kStays, nameOfPad(pin)));
}
