// What the board has renamed or swapped and the schematic does not know yet.
//
// A renamed part or net keeps its first name in an attribute. A swap leaves one at the pin that has
// the net now, naming the pin that had it first.
#include <algorithm>

#include "editor/reports/report_tables.h"
#include "editor/sheets/words.h"
#include "zibdb.h"
#include "zibdb/attributes.h"

namespace {

std::vector<DbAttr> formerNames(int kind) {
  std::vector<DbAttr> all = attributesOf(kAttrFormerName, kind, 0);
  std::ranges::sort(all, {}, [](const DbAttr& a) { return std::pair(a.majorId, a.minorId); });
  return all;
}

/// As the schematic knows it.
std::string firstNameOf(int component) {
  DbAttr former;
  const bool isRenamed = AttrGet(kAttrFormerName, kKindComponent, component, 0, &former);
  return nameText(isRenamed ? former.name : CompGetPtr(component)->name);
}

/// Whose pin it was. An attribute that is written again keeps the id of the part that it named
/// first.
int partOf(const DbAttr& swap) {
  const int kept = swap.word ? CompFindUID(swap.word) : swap.majorId;
  const std::string name = nameText(swap.name);
  const auto isNamed = [&](int id) {
    return id != 0 && (nameText(CompGetPtr(id)->name) == name || firstNameOf(id) == name);
  };
  if (isNamed(kept)) return kept;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (isNamed(id)) return id;
  return kept;
}

std::string firstPinOf(const DbAttr& swap) {
  const int named = partOf(swap);
  if (named == 0)
    return nameText(swap.name) + "." + padName(CompGetPtr(swap.majorId)->footprint, swap.value);
  return firstNameOf(named) + "." + padName(CompGetPtr(named)->footprint, swap.value);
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

void forgetRenamings() {
  for (const int kind : {kKindComponent, kKindNet}) {
    for (const DbAttr& former : formerNames(kind)) removeAttribute(former);
  }
  changeHeader([](dbView& header) { header.flags &= ~kBoardBackAnnotationDue; });
}
