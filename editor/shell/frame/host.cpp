#include "editor/base/host.h"

#include "editor/checks/checks.h"
#include "editor/clearances/object_list.h"
#include "editor/router/mapping.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "platform/windows.h"
#include "zibdb.h"

namespace host {

bool interrupted() { return interruptedLately() != 0; }

bool isWatched() { return Ui && UiView && (!hasSwitch('b') || platform::hasDisplay()); }

void status(const char* text) {
  if (ApplicWindow) UStatusText(text);
}

void prompt(int messageId) {
  if (ApplicWindow) UStatusPrompt(messageId);
}

void refuse(const char* text) {
  if (ApplicWindow) UStatusBeep(text);
}

void tell(const char* text) { UMessage(text); }

Progress::Progress(int total) {
  if (ApplicWindow) UStatusSetRange(std::max(total, 1));
}

Progress::~Progress() {
  if (ApplicWindow) UStatusEndRange();
}

void Progress::reach(int position) {
  if (ApplicWindow) UStatusSetPos(position);
}

void showEdit() {
  if (isWatched()) PaintAlt();
}

void redraw() {
  if (isWatched()) WinRedraw(1);
}

void tellOtherWindows() {
  drcEndTrial();
  if (ApplicWindow) UBroadcastCommand(IDM_ALT_NOTIFY);
}

bool checksEdits() { return areChecksOnline() && !LibManUsesOwnDb(); }

void tellStored(int conflicts) {
  drcTellOfNew(conflicts);
  // A minimised window has heard nothing of it.
  if (void* const design = windowOfKind(kDesignWindow); design && platform::isMinimised(design))
    UrObjInvalidate();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
}

bool takesErrors() { return prefs.allowDrcErrors && drcAfterEdit(1, true, true); }

Hand hand() {
  const int tool = Ui ? Ui->tool : 0;
  return tool == kSteerTool         ? Hand::kSteering
         : tool == kManualShoveTool ? Hand::kShoving
                                    : Hand::kOther;
}

void hideOriginal() {
  if (Ui && Ui->graphic) DrawAltLast();
}

void forgetInMap() {
  if (Ui && Ui->kind == kRouteWindow && UrObjValid) MapAlt(1);
}

}  // namespace host
