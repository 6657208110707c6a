/*
 * Writes the marks straight into every component's record, and puts a component into the edit only
 * if it is chosen and has one of the `freed` flags to lose.
 */
#include "editor/edits/chosen_parts.h"

#include "editor/edits/commit.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

void markChosen(const std::set<int>& ids, int freed) {
  AltPush();
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const bool isChosen = ids.contains(id);
    int16_t& flags = CompGetPtr(id)->flags;
    flags =
        int16_t((flags & ~(kCompChosen | kCompMarked)) | (isChosen ? kCompChosen : kCompMarked));
    if (!isChosen || !(flags & freed)) continue;
    DbComp component = *CompGetPtr(id);
    component.flags = int16_t(component.flags & ~freed);
    putInEdit(kKindComponent, id, &component, 0);
  }
  commitEdit();
}
