/*
 * Gathers the records of one kind from the open edit and supports renaming them and looking up
 * nets for property dialogs. The constructor collects their indexes and settles the columns;
 * letNewestRule and takeNewAlone then shorten that list, so places counted earlier no longer hold.
 * editRename refuses a taken name before it changes anything.
 */
#include "editor/dialogs/forms/record_edit.h"

#include <algorithm>
#include <utility>

#include "editor/shell/commands.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/components/placing.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

void enableUndo() { UMenuSetState(cmd::kUndo, kMenuEnabled); }

SelectedRecords::SelectedRecords(int kind, int code) : columns_(Ui ? Ui->columnMask : -1) {
  for (const AltView& entry : selectedEntries(kind)) {
    entries_.push_back(entry.index);
    hasNew_ |= isNew(entry);
  }
  if (entries_.empty()) ComErrInt(code, AltGetMax());
  if (hasNew_) takeAllColumns();
}

void SelectedRecords::letNewestRule() {
  // Goes backwards to find the newest: old, new, old, new, old becomes new, old, and takeNewAlone
  // then leaves just the first. Place 0 needs no test, since nothing precedes it.
  for (int place = count() - 1; place > 0; --place) {
    if (!isNew(entry(place))) continue;
    entries_.erase(entries_.begin(), entries_.begin() + place);
    return;
  }
}

void SelectedRecords::takeNewAlone() {
  letNewestRule();
  if (hasNew_) entries_.resize(1);
}

std::optional<std::string> SelectedRecords::newName(const Form& form, int field) const {
  const std::string name = form.text(field);
  if (name.empty() || !(hasNew_ || form.isTouched(field))) return {};
  return upperCase(name);
}

bool editRename(const Naming& naming, const std::string& wanted, const AltView& entry,
                int32_t& name, int uid, AttributeEdit& attributes) {
  const int holder = naming.find(wanted.c_str());
  if (holder > 0 && holder != entry.id) refuse(naming.field, naming.takenMessage);
  const int before = std::exchange(name, createName(wanted));
  if (name == before) return false;
  // A record created in this edit has no former name worth keeping.
  if (!(entry.flags & kAltCreated)) attributes.keepFormerName(entry.kind, entry.id, before, uid);
  return true;
}

int netNamed(const std::string& name, int field) {
  const int net = findTyped(NetFind, name);
  if (net == 0) refuse(field, texts::record_edit::kNoSuchNet, name);
  return net;
}

}  // namespace dialogs
