/*
 * Fetches the former name held for a component or pin, or makes one from the present name and uid
 * if none is held, and puts it into the open edit. formerName has to be called before the renaming
 * or swap, because a record it makes shows the state at that moment.
 */
#include "editor/placer/parts/former_names.h"

#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

DbAttr formerName(int component, int pin) {
  DbAttr former{};
  AltGetAttr(kAttrFormerName, kKindComponent, component, pin, &former);
  if (former.name != 0 || former.value != 0) return former;
  former = {};
  former.key = kAttrFormerName;
  former.majorKind = kKindComponent;
  former.minorKind = pin == 0 ? kObjectItself : kPinOfComponent;
  former.name = latestComp(component).name;
  former.word = latestComp(component).uid;
  former.value = pin;
  return former;
}

void putFormerName(DbAttr former, int component, int pin) {
  former.majorId = int16_t(component);
  former.minorId = int16_t(pin);
  // Ends one above the highest entry, so ids 3 and 7 give 8 and no other attribute is overwritten.
  int id = 1;  // of the entry; attributes themselves have none
  for (const AltView& entry : editEntries(kKindAttribute)) {
    const auto& held = *static_cast<const DbAttr*>(AltLoadPtr(entry.index)->record);
    if (held.key == former.key && held.majorKind == former.majorKind && held.majorId == component &&
        held.minorId == pin)
      return putInEdit(kKindAttribute, entry.id, &former, 0);
    id = std::max(id, entry.id + 1);
  }
  putInEdit(kKindAttribute, id, &former, 0);
}
