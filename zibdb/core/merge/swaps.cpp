/*
 * Decides for each pin swap whether it stays as the board has it or gives way to the file's. The
 * halves of both sides are joined into groups of pins, since a chain of swaps can only be settled
 * as a whole. Groups that stay add their pins to the result. The others take theirs out, and their
 * attributes on the board are replaced by those of the file.
 */
#include "zibdb/core/merge/swaps.h"

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/copper_clearing.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/merging.h"
#include "zibdb/joined_pins.h"
#include "zibdb/message_format.h"

namespace {

// `attribute` has to stay the first member, for the two pins are worked out from it. Its word is
// the uid of the part that had the net first, its value the pad there.
struct Half {
  DbAttr attribute;
  bool isOfFile;
  Pin pin{attribute.majorId, attribute.minorId},
      first{CompFindUID(attribute.word), attribute.value};
};

/// Those of the board come first.
std::vector<Half> halvesOf(const Merging& merge) {
  std::vector<Half> halves;
  for (const int key : {kAttrFormerName, kAttrToldName})
    for (const DbAttr& attribute : attributesOf(key, kKindComponent, 0))
      if (attribute.minorId != 0) halves.push_back({attribute, false});
  for (const DbAttr& attribute : merge.swapsInFile) halves.push_back({attribute, true});
  return halves;
}

}  // namespace

std::set<Pin> settleSwaps(const Merging& merge, std::set<Pin> pins) {
  const std::vector<Half> halves = halvesOf(merge);
  if (halves.empty()) return pins;
  std::set<Pin> shown;
  for (size_t i = 1; i < merge.scope.parts().size(); ++i)
    for (const auto& [pin, net] : merge.scope.parts()[i].nets)
      shown.insert({merge.components[int(i)], pin});
  const bool isPart = merge.origins.lacksParts();
  const auto isNews = [&](Pin pin) {
    // The part of a half's first pin may not be found by its uid, which gives component 0.
    return pin.component != 0 &&
           merge.changeOf(CompGetPtr(pin.component)->uid, kNetOfPin + pin.pad).inFile;
  };

  JoinedPins swapped;
  // Halves A-B and B-C put A, B and C into one group.
  for (const Half& half : halves) swapped.join(half.pin, half.first);
  std::map<int, int> toldHere;  // of swaps, more often than in the file
  std::set<int> staying, news;
  for (const Half& half : halves) {
    const int swap = swapped.groupOf(half.pin);
    if (isNews(half.pin) || isNews(half.first)) news.insert(swap);
    for (const Pin pin : {half.pin, half.first})
      if (!merge.origins.isOfFile(pin.component) || (isPart && !shown.contains(pin)))
        staying.insert(swap);
    // Told 3 times here and 2 in the file leaves 1, so the swap stays. Equal counts cancel out.
    if (half.attribute.key == kAttrToldName)
      toldHere[swap] += half.isOfFile ? -half.attribute.extra : half.attribute.extra;
  }
  for (const auto& [swap, times] : toldHere)
    if (times > 0) staying.insert(swap);

  for (const Half& half : halves) {
    const int swap = swapped.groupOf(half.pin);
    const bool stays = staying.contains(swap) || !news.contains(swap);
    for (const Pin pin : {half.pin, half.first}) {
      // A pin can be in several halves. insert() tells the first time, so it is reported once, and
      // not at all if it was in `pins` before.
      const bool isNew = stays ? pins.insert(pin).second : pins.erase(pin) != 0;
      if (stays && isNew && isNews(pin) && merge.origins.isOfFile(pin.component))
        reportMerge(messageText(texts::merged_swaps::kStays, nameOfPad(pin)));
    }
    // The board's halves come first in the list, so they are gone before the file's are put.
    if (!stays) half.isOfFile ? void(AttrPut(&half.attribute)) : removeAttribute(half.attribute);
  }
  return pins;
}
