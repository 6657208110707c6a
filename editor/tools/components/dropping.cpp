// Putting picked components down. In the route window they must have room there; tracks that are
// in their way are ripped up, unless the person objects in time.
#include <thread>

#include "editor/checks/checks.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/pour_fills.h"
#include "editor/edits/settling.h"
#include "editor/placer/placer.h"
#include "editor/router/router.h"
#include "editor/shell/frame/frame.h"
#include "editor/tools/common/session.h"
#include "messages/base.h"
#include "platform/keys.h"
#include "platform/messages.h"
#include "platform/windows.h"

using namespace tools;

namespace {

using texts::shared::kNoRoomHere;

/// By the outlines for placing.
bool allStandFree() {
  PlTreeClose();  // the tree is made anew, from the edit
  return std::ranges::all_of(editEntries(kKindComponent), [](const AltView& entry) {
    const DbComp component = recordOf<DbComp>(entry);
    return entry.flags & kAltDeleted || component.cluster != 0 || !hasMovedPads(entry) ||
           PlTreeTestComp(entry.id, &component) == 0;
  });
}

/// The press that said no is meant for nothing else; all others keep their order.
void forgetEscape() {
  std::vector<platform::Message> others;
  platform::Message key;
  while (platform::takeMessage(key, Ui->block->window, platform::WM_KEYDOWN, platform::WM_KEYDOWN))
    if (key.wParam != platform::VK_ESCAPE) others.push_back(key);
  for (const platform::Message& other : others)
    platform::postMessage(other.window, other.number, other.wParam, other.lParam);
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
  if (objects) forgetEscape();
  UClearKeyStates();
  return !objects;
}

/// Then nothing comes nearer to anything, and what has no room for another reason may go, too.
/// Connections may also go because their net was traced anew, and the parts must still fit.
bool deletesPartsOrPads() {
  const auto isDeleted = [](const AltView& entry) { return (entry.flags & kAltDeleted) != 0; };
  const auto losesPads = [](const AltView& entry) {
    return KindIdValid(kKindFootprint, entry.id) &&
           recordOf<DbSym>(entry).padCount < SymPads(entry.id);
  };
  return std::ranges::any_of(editEntries(kKindComponent), isDeleted) ||
         std::ranges::any_of(editEntries(kKindFootprint), losesPads);
}

/// Errors are allowed, so they are marked: for that the router's map must know the edit.
void markErrors() {
  constexpr int kVerdicts = 0x64;  // what former checks have noted in the display list
  if (!UrObjValidate(0)) return;
  MapAltShadow(1);
  MapAlt(0);
  UrObjConnFlagsClear(kVerdicts);
  drcAfterEdit(0, kOnlineRenew);
}

}  // namespace

void returnToFormerTool() {
  if (prefs.autoTool || Ui->toolFlags != kFreeViaOrTestPoint) return;
  postToFrame(Ui->nextTool);
  Ui->toolFlags = 0;
}

int UpRipUpClear(int firstNew) {
  if (prefs.allowDrcErrors) return markErrors(), 1;
  switch (settleEdit(agreesToRipUp, firstNew)) {
    case Settled::kYes:
      return 1;
    case Settled::kNoRoom:
      return refuse(kNoRoomHere), 0;
    case Settled::kDeclined:
      return Ui->dragInitialised = true, 0;
  }
  return 0;
}

int UpNonPlaceChanges(bool mayOverlap) {
  EditLevel trial;
  UcConnAltRepair();
  if (Ui->kind == kRouteWindow && !deletesPartsOrPads()) {
    if (!mayOverlap && !prefs.allowDrcErrors && !allStandFree()) return refuse(kNoRoomHere), 0;
    if (!UpRipUpClear()) return 0;
  }
  trial.keep();
  return 1;
}

bool settlePlacement(Chosen places) {
  const bool isPlacing = Ui->kind == kPlaceWindow;
  if (isPlacing)
    UcConnAltRepair();  // unseen here, but sheets and files must find them on their pads
  else if (!UpNonPlaceChanges(places == Chosen::kByPlacerOverlapping))
    return false;
  const bool isLeftToPerson = places == Chosen::kByHand && !(isPlacing && Ui->DRCEnabled);
  if (!(isPlacing || Ui->kind == kDesignWindow) || isLeftToPerson || prefs.allowDrcErrors)
    return true;
  clearWayOfMovedParts();
  std::vector<int> moved;
  for (const AltView& entry : editEntries(kKindComponent))
    if (!(entry.flags & kAltDeleted) && hasMovedPads(entry)) moved.push_back(entry.id);
  if (const std::string crowded = tellsCrowded(moved); !crowded.empty())
    UStatusBeep(crowded.c_str());
  return true;
}

int UpRestartDrag(Chosen places) {
  if (AltGetDepth() > 0) {
    hideEdit();
    const PictureHold hold;
    USetCursor(kCursorBusy);
    if (!settlePlacement(places)) {
      discardSteps();
      UrObjInvalidate();
      UrObjValidate(0);
      PlTreeClose();
      USetCursor(kCursorCommand);
      return 0;
    }
    AltInvalidatePours(1);
    changeSelected<DbComp>(
        kKindComponent, [](DbComp& component, const AltView&) { component.flags |= kCompMarked; });
    commitToolEdit(true);
    returnToFormerTool();
  }
  placeEdit.pickCount = 0;
  Mode.busy = nullptr;
  becomeIdle();
  return 1;
}
