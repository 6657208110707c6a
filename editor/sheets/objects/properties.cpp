// How Properties ends.
#include "editor/edits/commit.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "zibdb.h"

// Closes a property edit: it commits the values and, if the selected object is of the edited kind,
// probes it again so that the windows are told of the change.
void commitProperties(int kind) {
  commitEdit();
  if (!Ui) return;
  // A copy, because SendProbe writes Ui->probed anew.
  const ProbedObject probed = Ui->probed;
  const bool keepsPart = kind == kKindPadstack || kind == kKindFootprint;
  // SendProbe clears the flag itself after its broadcast; the reset below also covers the case
  // where no probe is sent.
  SheetRefreshFlag = 1;
  if (probed.kind == kind) SendProbe(kind, probed.id, keepsPart ? probed.pin : 0, 0);
  SheetRefreshFlag = 0;
  WinRedraw(0);
  UStatusText(LangStr(texts::shared::kChanged));
}

void markModified() {
  changeHeader([](dbView& header) { header.modified = 1; });
}
