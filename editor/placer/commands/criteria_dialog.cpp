// Chooses components by their properties. In a graphic window the chosen ones are marked as those
// to be placed next; in a sheet they come into the caller's edit.
#include <optional>
#include <set>
#include <string>

#include "editor/dialogs/forms/form.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/placer.h"
#include "editor/shell/commands.h"
#include "messages/placer.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::criteria_dialog;

// The boxes that are read back when the dialog is accepted. One left out here would drop out of
// checked even if it was ticked.
constexpr int kBoxes[] = {kTopSmd,       kBottomSmd, kTopThrough, kBottomThrough,
                          kOnlyUnplaced, kNotLocked, kNotFixed};
/// As the dialog was last left.
std::set<int> checked{kTopSmd, kBottomSmd, kTopThrough, kBottomThrough, kNotLocked, kNotFixed};

/// A component's copy of DIP14 is named DIP14_U1.
std::string trimFootprintSuffix(const std::string& name) {
  // Without an underscore cut is npos, and substr returns the whole name. A name whose only
  // underscore comes first is kept, as nothing would remain of it.
  const size_t cut = name.rfind('_');
  return cut == 0 ? name : name.substr(0, cut);
}

bool matches(const std::string& name, const std::string& pattern) {
  return pattern.empty() || LstrWildMatch(name.c_str(), pattern.c_str());
}

// A number without a value sets no condition, so group 0 can be asked for by itself. The boxes are
// not held here but read from checked, which must be up to date before admit is called.
struct Criteria {
  std::string reference, footprint;
  std::optional<int> group, fewestPins, mostPins;

  bool admit(DbComp component) const {
    // This must equal the jumper bit of the tool: with it set only jumpers pass, without it
    // neither jumpers nor free vias nor test points.
    const int kind = component.freeVia & (kFreeViaOrTestPoint | kJumper);
    if (kind != (Ui->toolFlags & kJumper) || (group && component.group != *group)) return false;
    if (component.flags & kCompLocked && checked.contains(kNotLocked)) return false;
    if (component.flags & kCompFixed && checked.contains(kNotFixed)) return false;
    if (!matches(NameStr(component.name), reference) || !admitFootprintOf(component)) return false;
    // Being in a cluster or off the board counts as unplaced, even without the flag.
    return !checked.contains(kOnlyUnplaced) || component.flags & kCompNotPlaced ||
           component.cluster != 0 || CompIsOffBoard(&component);
  }

  bool admitFootprintOf(const DbComp& component) const {
    const FootprintStyle style = styleOf(component);
    if (style.pads < fewestPins.value_or(0) || style.pads > mostPins.value_or(kMaxPads))
      return false;
    const bool isBottom = component.flags & kCompBottom;
    const int mounting = style.isSurfaceMount() ? (isBottom ? kBottomSmd : kTopSmd)
                                                : (isBottom ? kBottomThrough : kTopThrough);
    std::string name;
    // A component without a footprint keeps an empty name, which passes when no footprint pattern
    // was given.
    if (component.footprint != 0) {
      const ScratchSym head;
      SymGetHeader(component.footprint, head.get());
      name = NameStr(head->name);
    }
    // DIP14 finds DIP14_U1 by its trimmed name, and DIP14_U1 still finds that copy by its full
    // one.
    return checked.contains(mounting) &&
           (matches(name, footprint) || matches(trimFootprintSuffix(name), footprint));
  }
};

/// None when the person shrinks from the fixed ones among them.
std::set<int> choose(const Criteria& criteria) {
  PlClassify();
  std::set<int> ids;
  bool anyFixed = false;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (!criteria.admit(*CompGetPtr(id))) continue;
    ids.insert(id);
    anyFixed |= (CompGetPtr(id)->flags & kCompFixed) != 0;
  }
  // A No drops the whole choice, not just the fixed ones. The question can come up only with
  // kNotFixed cleared, since admit turns fixed ones away otherwise.
  if (anyFixed && !UAskYesNo(LangStr(kAnyFixed))) ids.clear();
  return ids;
}

void describe(dialogs::Form& form) {
  const auto box = [&](int id, int row) { form.box(id, checked.contains(id), 1, row); };
  form.edit(kReference, 28, "");
  form.edit(kFootprint, 28, "");
  form.edit(kGroup, 10, "");
  form.space();
  form.group(kMounting, [&] {
    box(kTopSmd, ud::kNewRow);
    box(kBottomSmd, ud::kSameRow);
    box(kTopThrough, ud::kNewRow);
    box(kBottomThrough, ud::kSameRow);
  });
  form.edit(kFewestPins, 8, "");
  form.edit(kMostPins, 8, "", 1, ud::kSameRow);
  form.space();
  box(kOnlyUnplaced, ud::kNewRow);
  box(kNotLocked, ud::kSameRow);
  box(kNotFixed, ud::kSameRow);
}

void criteriaEndDialog(dialogs::Form& form) {
  constexpr int kHighestGroup = 100;
  const Criteria criteria{
      form.text(kReference), form.text(kFootprint), form.number(kGroup, 0, kHighestGroup),
      form.number(kFewestPins, 0, kMaxPads), form.number(kMostPins, 0, kMaxPads)};
  // The set has to be filled before choose, whose filter reads it. It is kept even when nothing is
  // found, and describe ticks the boxes from it next time.
  checked.clear();
  for (const int id : kBoxes)
    if (form.isChecked(id)) checked.insert(id);
  const std::set<int> ids = choose(criteria);
  if (ids.empty()) dialogs::refuse(kReference, kNoneChosen);
  if (Ui->graphic) return chooseForPlacing(ids);
  for (const int id : ids) putInEdit(kKindComponent, id, CompGetPtr(id), 0);
}

}  // namespace

// Replaces the earlier choice: afterwards each component bears one of the two marks. The marks go
// straight into the stored records, while locked and fixed ones are released by a changed copy put
// into the edit opened here.
void chooseForPlacing(const std::set<int>& ids) {
  constexpr int kHeld = kCompLocked | kCompFixed;
  AltPush();
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    DbComp& stored = *CompGetPtr(id);
    const bool isChosen = ids.contains(id);
    const int marks = isChosen ? kCompChosen : kCompMarked;
    stored.flags = int16_t((stored.flags & ~(kCompChosen | kCompMarked)) | marks);
    if (!isChosen || !(stored.flags & kHeld)) continue;
    DbComp freed = stored;
    freed.flags &= ~kHeld;
    putInEdit(kKindComponent, id, &freed, 0);
  }
  // Needed even when nothing was freed, as AltPush has opened a level in any case.
  commitEdit();
}

int SelectCriteriaDialog() {
  if (Ui->toolFlags & kFreeViaOrTestPoint) return UiFrViaSelectDialog();
  dialogs::Form form(Ui->toolFlags & kJumper ? kJumperTitle : kTitle);
  describe(form);
  return form.run([&] { criteriaEndDialog(form); });
}
