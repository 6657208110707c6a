#include "editor/sheets/sheet_dialog.h"

#include "editor/base/shared_texts.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "zibdb.h"

bool runProperties(Form& form, const Form::Work& accept) {
  UStatusTextHold(LangStr(shared_text::kEditing));
  const bool accepted = form.run(accept);
  if (accepted && Ui) WinRedraw(0);
  UStatusText(LangStr(accepted ? shared_text::kChanged : shared_text::kCancelled));
  return accepted;
}
