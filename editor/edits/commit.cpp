#include "editor/edits/commit.h"

#include "editor/base/host.h"
#include "editor/edits/new_conflicts.h"
#include "zibdb.h"

void commitEdit(bool marksConflicts) {
  const BusyCursor busy;
  host::tellOtherWindows();
  const auto store = [] { AltPopKeepingUndo(1); };
  int conflicts = 0;
  if (AltGetDepth() == 1 && !host::checksEdits()) noteUncheckedEdit();
  if (AltGetDepth() == 1 && marksConflicts && host::checksEdits())
    conflicts = storeAndMark(store);
  else
    store();
  host::tellStored(conflicts);
}
