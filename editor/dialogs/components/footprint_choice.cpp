// Another footprint from those that all selected components have listed as their alternatives.
#include <algorithm>
#include <set>

#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/footprint_change.h"
#include "editor/edits/settling.h"
#include "editor/shell/frame/windows.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/attributes.h"

namespace dialogs {

namespace {

using namespace texts::footprint_choice;

constexpr int kFirstButton = 64491;
// 80 choices in columns of 20 fill the four columns that kFourInRow gives. The buttons then have
// the ids 64491 to 64570.
constexpr int kMostChoices = 80, kMostInColumn = 20;  ///< what a screen has room for

// The present footprint counts as an alternative even if it is not listed. A listed name that the
// board does not have puts 0 into the set; commonAlternatives drops it.
std::set<int> alternativesOf(int component, const DbComp& record) {
  std::set<int> footprints = {baseOf(record.footprint)};
  for (const DbAttr& listed : attributesOf(kAttrFootprint, kKindComponent, component))
    footprints.insert(SymFind(NameStr(listed.name)));
  return footprints;
}

std::vector<Option> commonAlternatives(const RecordEdit<DbComp>& edit) {
  // Starts with the first component's set and strikes out what another lacks: {0, 3, 5} and {0, 5,
  // 8} leave {0, 5}, of which 5 is offered.
  std::set<int> common = alternativesOf(edit.entry().id, edit.record());
  for (int place = 1; place < edit.count(); ++place) {
    const std::set<int> own = alternativesOf(edit.entry(place).id, edit.record(place));
    std::erase_if(common, [&](int footprint) { return !own.contains(footprint); });
  }
  std::vector<Option> options;
  // Copies that belong to components are no choice, and neither is 0. Beyond 80 the rest is left
  // out, those with the highest ids.
  for (const int footprint : common)
    if (footprint != 0 && headOf(footprint).original == 0 && options.size() < kMostChoices)
      options.push_back({kFirstButton + int(options.size()), footprint});
  return options;
}

void changeTo(const RecordEdit<DbComp>& edit, int footprint) {
  EditLevel step;
  FootprintChange change;
  bool any = false;
  edit.changeEach([&](const AltView& entry, DbComp& record) {
    // A component already made from this footprint is passed over, so choosing the present one
    // changes nothing and needs no repair.
    if (baseOf(record.footprint) == footprint) return;
    // The pins are checked before the record changes; a refusal leaves before step.keep().
    change.symPinsFit(record, entry.id, footprint);
    change.UcCompSymChange(record, entry.id, footprint);
    any = true;
  });
  if (any) UcConnAltRepair();
  if (any && areChecksOnline() && !Ui->graphic) settleOrRefuse(0);
  step.keep();
}

}  // namespace

}  // namespace dialogs

int UcCompSymSelect() {
  using namespace dialogs;
  // Asked before the RecordEdit is built, since the code below reads its first record.
  if (selectedEntries(kKindComponent).empty()) return UMessage(LangStr(kNothingSelected)), 0;
  const RecordEdit<DbComp> edit(kKindComponent, kTitle);
  const std::vector<Option> options = commonAlternatives(edit);
  if (options.empty()) return UMessage(LangStr(kNoneInCommon)), 0;

  Form form(kTitle);
  form.group(kChoices, [&] {
    const int row = options.size() > kMostInColumn ? kFourInRow : kNewRow;
    form.radios(options, baseOf(edit.record().footprint), edit.count(), row);
    for (const Option& option : options) form.rename(option.id, baseNameOf(option.value));
  });
  return form.run([&] {
    const std::optional<int> footprint = form.chosen(options);
    // Can happen when no button is marked. The refusal names the first button, which exists
    // because empty options were turned away above.
    if (!footprint) {
      UBeep();
      throw Refusal{options.front().id};
    }
    changeTo(edit, *footprint);
  });
}
