/*
 * Tells the other windows, stores, then reports the result; only the outermost level with checks
 * on is also marked.
 */
#include "editor/edits/commit.h"

#include "editor/base/host.h"
#include "editor/edits/new_conflicts.h"
#include "zibdb.h"

void commitEdit() {
  const BusyCursor busy;
  commitEdit([] { AltPopKeepingUndo(1); });
}

void commitEdit(const std::function<void()>& store) {
  host::tellOtherWindows();
  const bool marks = AltGetDepth() == 1 && host::checksEdits();
  host::tellStored(marks ? storeAndMark(store) : (store(), 0));
}
