#include "editor/dialogs/components/component_fields.h"

#include "editor/dialogs/components/new_component.h"
#include "editor/edits/footprint_change.h"
#include "editor/shell/commands.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace dialogs {

ComponentEdit::ComponentEdit() : RecordEdit(kKindComponent, 57411) {
  letNewestRule();
  if (!hasNew()) return;
  DbComp added = record();
  UeCompLocValid(added);
  putInEdit(kKindComponent, entry().id, &added, 0);
}

std::optional<std::string> ComponentEdit::commonFootprint() const {
  const int first = baseOf(record().footprint);
  for (int place = 1; place < count(); ++place)
    if (headOf(baseOf(record(place).footprint)).name != headOf(first).name) return {};
  return baseNameOf(first);
}

void ComponentEdit::finish(bool wasPlaced) const {
  if (!Ui) return;
  if (wasPlaced) Ui->followsPointer = false;
  if (Ui->graphic) DrawAlt(kDrawErase);  // the tool draws it where it goes on or ends
  const bool isDone = Ui->graphic && !Ui->followsPointer;  // a sheet keeps its rows
  if (isDone && !hasNew()) UPostCommand(IDM_LET_GO);       // what is new is put down by who adds it
}

bool namesOtherFootprint(const Form& form, int field, const std::string& shown) {
  const std::string name = form.text(field);
  return !name.empty() && compareIgnoringCase(name.c_str(), shown.c_str()) != 0;
}

}  // namespace dialogs
