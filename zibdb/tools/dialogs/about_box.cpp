// What this program is, and which one of its versions.
#include "messages/library.h"
#include "platform/dialogs.h"
#include "zibdb/base.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/tools.h"
#include "zibdb/tools/libraries/library_state.h"

namespace {

using namespace texts::about_box;

using platform::ControlKind;

// The four texts from 20481 to 20484 are created empty, and fill() finds them by these numbers, so
// a number changed here must change there as well. The button is the only control that takes
// input.
platform::DialogSpec aboutBox() {
  return {.title = LangStr(kTitle),
          .place = {0, 0, 216, 92},
          .font = platform::DialogFont::Small,
          .centred = true,
          .controls = {
              {ControlKind::Static, platform::kIconText, {10, 10, 34, 34}, 0, "vantry"},
              {ControlKind::Static, platform::kLeftText, {44, 8, 208, 18}, 20481},
              {ControlKind::Static, platform::kLeftText, {44, 20, 208, 30}, 20482},
              {ControlKind::Static, platform::kLeftText, {44, 38, 208, 48}, 20483},
              {ControlKind::Static, platform::kLeftText, {44, 50, 208, 60}, 20484},
              {ControlKind::Button,
               platform::kDefaultButton | platform::kTabStop,
               {88, 70, 128, 84},
               1,
               LangStr(texts::dialog_kit::kOkButton)},
          }};
}

// Needs the controls to exist already, since it writes into them by number.
void fill(platform::WindowId box) {
  char version[64];
  DbVersion(version);
  platform::setControlText(box, 20481, LangStr(kFirstLine));
  platform::setControlText(box, 20482, LangStr(kSecondLine));
  platform::setControlText(box, 20483, version);
  // The preprocessor puts in the day on which this source file was compiled. A build that does not
  // compile it again keeps the earlier date.
  platform::setControlText(box, 20484, messageText(kBuiltOn, __DATE__));
}

}  // namespace

void UAbout() {
  platform::runDialog(library.ownerWindow, aboutBox(),
                      [](platform::WindowId box, int message, intptr_t, intptr_t) -> intptr_t {
                        // The texts are set while the dialog is being initialised, the first time
                        // that there are controls to take them.
                        if (message == platform::WM_INITDIALOG) fill(box);
                        // The number of the control is not looked at: a command from any of them
                        // ends the dialog just as closing the window does.
                        if (message == platform::WM_COMMAND || message == platform::WM_CLOSE)
                          platform::endDialog(box, 1);
                        return 0;
                      });
}
