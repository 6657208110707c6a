/*
 * Shows the editing status text, runs the form, then repaints the current window if accepted and
 * announces the outcome.
 */
#include "editor/sheets/sheet_dialog.h"

#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "messages/base.h"
#include "zibdb.h"

bool runProperties(Form& form, const Form::Work& accept) {
  UStatusAnnounce(LangStr(texts::shared::kEditing));
  const bool accepted = form.run(accept);
  // Without a current window there is nothing to repaint.
  if (accepted && Ui) WinRedraw(0);
  UStatusText(LangStr(accepted ? texts::shared::kChanged : texts::shared::kCancelled));
  return accepted;
}
