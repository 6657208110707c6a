// Putting picked components down. In the route window they must have room there; tracks that are
// in their way are ripped up, unless the person objects in time.
#include <thread>

#include "editor/checks/checks.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/pour_fills.h"
#include "editor/edits/ripping.h"
#include "editor/placer/placer.h"
#include "editor/router/router.h"
#include "editor/shell/frame/frame.h"
#include "editor/tools/common/session.h"
#include "platform/windows.h"

using namespace tools;

namespace {

constexpr int kDoesNotFit = 52001;  ///< message

bool ripUpWasDeclined = false;

bool isChecking() { return Ui->kind == kRouteWindow && UrObjValid; }

bool changesPadCount() {
  return std::ranges::any_of(editEntries(kKindFootprint), [](const AltView& entry) {
    return KindIdValid(kKindFootprint, entry.id) &&
           recordOf<DbSym>(entry).padCount != SymPads(entry.id);
  });
}

bool allFit() {
  if (prefs.allowDrcErrors) return true;
  PlTreeClose();  // the tree is made anew, from the edit
  return std::ranges::all_of(editEntries(kKindComponent), [](const AltView& entry) {
    const DbComp component = recordOf<DbComp>(entry);
    if (entry.flags & kAltDeleted || component.cluster != 0) return true;
    return PlTreeTestComp(entry.id, &component) == 0 &&
           CheckCompPads({routingWindow}, entry.id, &component, 0) == 1;
  });
}

bool rebuildRouterList() {
  UrObjInvalidate();
  return UrObjValidate(0);
}

/// The person has three seconds for Escape.
bool agreesToRipUp() {
  constexpr int kPatience = 3000, kSecond = 1000, kPause = 20;  // milliseconds
  if (prefs.userClass != 0) return true;
  UClearKeyStates();
  UMessageOpen("Rip-up routes to clear space?", 0);
  const int start = UGetTicks();
  bool objects = false;
  for (int shown = -1; !objects && UGetTicks() - start <= kPatience;) {
    const int seconds = (kPatience - (UGetTicks() - start)) / kSecond;
    if (std::exchange(shown, seconds) != seconds)
      UMessageSetText(filledText("Press Esc to abort...\n%ld", {seconds}).c_str());
    std::this_thread::sleep_for(std::chrono::milliseconds(kPause));
    objects = AskInterrupt() != 0;
  }
  UMessageClose();
  UClearKeyStates();
  return !objects;
}

bool deletesAnything() {
  const auto isDeleted = [](const AltView& entry) { return (entry.flags & kAltDeleted) != 0; };
  return std::ranges::any_of(editEntries(kKindComponent), isDeleted) ||
         std::ranges::any_of(editEntries(kKindConnection), isDeleted);
}

void mapEdit() {
  MapAltShadow(1);
  MapAlt(0);
}

}  // namespace

void returnToFormerTool() {
  if (prefs.autoTool || Ui->toolFlags != kFreeViaOrTestPoint) return;
  postToFrame(Ui->nextTool);
  Ui->toolFlags = 0;
}

int UpRipUpClear() {
  constexpr int kVerdicts = 0x64;  // what former checks have noted in the display list
  AltAddCompConns(0);
  UcConnAltRepair();
  if (deletesAnything()) return 1;
  mapEdit();
  UrObjConnFlagsClear(kVerdicts);
  if (prefs.allowDrcErrors) return drcAfterEdit(0, kOnlineRenew), 1;
  if (CheckConns({routingWindow}, 0)) return 1;
  if (!agreesToRipUp()) {
    ripUpWasDeclined = true;
    Ui->dragInitialised = true;
    return 0;
  }
  CheckConns({routingWindow}, 1);
  return 1;
}

int UpNonPlaceChanges() {
  EditLevel trial;
  if (Ui->kind == kRouteWindow) UrObjValidate(0);
  if (isChecking() && !changesPadCount()) {
    if (!allFit() && !(rebuildRouterList() && allFit())) return 0;
    if (!UpRipUpClear()) return 0;
  }
  AltAddCompConns(0);
  UcConnAltRepair();
  trial.keep();
  return 1;
}

int UpRestartDrag() {
  if (AltGetDepth() > 0) {
    hideEdit();
    const PictureHold hold;
    USetCursor(kCursorBusy);
    ripUpWasDeclined = false;
    if (Ui->kind == kPlaceWindow) {
      UcConnAltRepair();  // unseen here, but sheets and files must find them on their pads
    } else if (!UpNonPlaceChanges()) {
      discardSteps();
      if (!ripUpWasDeclined) refuse(kDoesNotFit);
      rebuildRouterList();
      PlTreeClose();
      USetCursor(kCursorCommand);
      return 0;
    }
    AltInvalidatePours(1);
    changeSelected<DbComp>(
        kKindComponent, [](DbComp& component, const AltView&) { component.flags |= kCompMarked; });
    commitToolEdit();
    returnToFormerTool();
  }
  placeEdit.pickCount = 0;
  Mode.busy = nullptr;
  becomeIdle();
  return 1;
}
