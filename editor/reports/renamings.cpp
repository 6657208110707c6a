// What the board has renamed or swapped and the schematic does not know yet.
//
// A renamed part or net keeps its first name in an attribute. A swap leaves one at the pin that has
// the net now, naming the pin that had it first.
#include <algorithm>

#include "editor/reports/report_tables.h"
#include "editor/sheets/words.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/forget_undo.h"

namespace {

std::vector<DbAttr> formerNames(int kind) {
  std::vector<DbAttr> all = attributesOf(kAttrFormerName, kind, 0);
  std::ranges::sort(all, {}, [](const DbAttr& a) { return std::pair(a.majorId, a.minorId); });
  return all;
}

/// The component whose pin it was. A swap that a merge has brought tells only its name.
int partOf(const DbAttr& swap) {
  if (swap.word) return CompFindUID(swap.word);
  const std::string name = nameText(swap.name);
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (nameText(CompGetPtr(id)->name) == name || firstNameOf(id) == name) return id;
  return swap.majorId;
}

std::string firstPinOf(const DbAttr& swap) {
  const int named = partOf(swap);
  if (named == 0)
    return nameText(swap.name) + "." + padName(CompGetPtr(swap.majorId)->footprint, swap.value);
  return firstNameOf(named) + "." + padName(CompGetPtr(named)->footprint, swap.value);
}

/// The schematic knows the renames from now on. They stay on the board under another key, since the
/// merge of an older copy still needs them.
void keepAsTold(const std::vector<DbAttr>& formerNames) {
  std::vector<DbAttr> told;
  for (const DbAttr& former : formerNames) {
    const int id = former.majorId, pin = former.minorId;
    const int part = pin != 0 ? partOf(former) : id;
    const bool isAsBefore = pin != 0 ? part == id && former.value == pin
                                     : nameText(former.name) == nameText(CompGetPtr(id)->name);
    if (isAsBefore) continue;
    DbAttr first, last;
    if (!AttrGet(kAttrToldName, kKindComponent, part, former.value, &first)) first = former;
    AttrGet(kAttrToldName, kKindComponent, id, pin, &last);
    first.key = kAttrToldName, first.majorId = former.majorId, first.minorId = former.minorId;
    first.extra = uint8_t(std::min(last.extra + 1, UINT8_MAX));
    told.push_back(first);
  }
  for (const DbAttr& first : told) AttrPut(&first);
}

}  // namespace

// Every line goes from the schematic's name to the board's, so they hold all at once: two parts may
// have changed names. Pins are told by the schematic's references on both sides.
ReportRows renamings() {
  ReportRows rows;
  const auto add = [&](const char* what, const std::string& was, const std::string& is) {
    if (was != is) rows.push_back({what, was, is});
  };
  const std::vector<DbAttr> ofParts = formerNames(kKindComponent);
  for (const DbAttr& swap : ofParts) {
    if (swap.minorId == 0) continue;
    add("PIN", firstPinOf(swap),
        firstNameOf(swap.majorId) + "." +
            padName(CompGetPtr(swap.majorId)->footprint, swap.minorId));
  }
  for (const DbAttr& former : ofParts)
    if (former.minorId == 0)
      add("COMP", nameText(former.name), nameText(CompGetPtr(former.majorId)->name));
  for (const DbAttr& former : formerNames(kKindNet))
    add("NET", nameText(former.name), nameText(NetGetPtr(former.majorId)->name));
  return rows;
}

/// An edit that is undone later would take back what the schematic has been told.
void forgetRenamings() {
  keepAsTold(formerNames(kKindComponent));
  for (const int kind : {kKindComponent, kKindNet}) {
    for (const DbAttr& former : formerNames(kind)) removeAttribute(former), forgetUndo();
  }
  changeHeader([](dbView& header) { header.flags &= ~kBoardBackAnnotationDue; });
}
