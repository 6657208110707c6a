// How every edit that begins in a sheet or in the query window ends.
#include "editor/checks/checks.h"
#include "editor/edits/new_conflicts.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "platform/windows.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"

// Stores the open edit after telling the windows of it, and enables Undo. New conflicts are marked
// only for an outermost edit while checks run online; a nested one is just stored. After a change
// of properties the probed object is also probed again and the sheet redrawn.
void commitEdit(bool marksConflicts) {
  const BusyCursor busy;
  UBroadcastCommand(IDM_ALT_NOTIFY);
  const auto store = [] { AltPopKeepingUndo(1); };
  if (AltGetDepth() == 1 && marksConflicts && areChecksOnline())
    drcTellOfNew(storeAndMark(store));
  else
    store();
  // A minimised window has heard nothing of it.
  if (void* const design = windowOfKind(kDesignWindow); design && platform::isMinimised(design))
    UrObjInvalidate();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
}

void commitProperties(int kind) {
  commitEdit();
  if (!Ui) return;
  const ProbedObject probed = Ui->probed;
  const bool keepsPart = kind == kKindPadstack || kind == kKindFootprint;
  // Raised only around the probe, and lowered before the sheet is redrawn.
  SheetRefreshFlag = 1;
  // The pin is passed on only for padstacks and footprints; other kinds are probed with 0.
  if (probed.kind == kind) SendProbe(kind, probed.id, keepsPart ? probed.pin : 0, 0);
  SheetRefreshFlag = 0;
  WinRedraw(0);
  UStatusText(LangStr(texts::shared::kChanged));
}

void markModified() {
  changeHeader([](dbView& header) { header.modified = 1; });
}
