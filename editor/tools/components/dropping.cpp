// Putting picked components down, and who may stand where.
#include <thread>

#include "editor/clearances/markers.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/edited_copper.h"
#include "editor/edits/pour_fills.h"
#include "editor/edits/settling.h"
#include "editor/placer/placer.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/router/router.h"
#include "editor/shell/frame/frame.h"
#include "editor/tools/common/session.h"
#include "messages/base.h"
#include "messages/tools.h"
#include "platform/keys.h"
#include "platform/messages.h"
#include "zibdb/last_edit.h"
#include "zibdb/message_format.h"

using namespace tools;

namespace {

using namespace texts::dropping;
using texts::shared::kNoRoomHere;
using texts::shared::kRipUp;

/// What awaits parts where they are put down.
struct Ground {
  bool mustBeFree = false;     ///< tracks make way if the person lets them; all else refuses
  bool keepsOutlines = false;  ///< no outline for placing may lie on another
  bool isCleared = false;      ///< tracks make way; what must stay is told
  bool withClusters = false;   ///< when it is cleared
};

Ground groundFor(Chosen places) {
  const bool isByPlacer = places != Chosen::kByHand, isStrict = !prefs.allowDrcErrors;
  switch (Ui->kind) {
    case kRouteWindow:
      return {.mustBeFree = true,
              .keepsOutlines = isStrict && places != Chosen::kByPlacerOverlapping};
    case kPlaceWindow:
      return {.isCleared = isStrict && (isByPlacer || Ui->DRCEnabled), .withClusters = isByPlacer};
    case kDesignWindow:
      return {.isCleared = isStrict && isByPlacer, .withClusters = true};
    default:
      return {};
  }
}

/// By the outlines for placing.
bool allStandFree() {
  PlTreeClose();  // the tree is made anew, from the edit
  return std::ranges::all_of(changedCopper(kKindComponent), [](int id) {
    const DbComp component = latestComp(id);
    return component.cluster != 0 || PlTreeTestComp(id, &component) == 0;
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
  UMessageOpen(LangStr(kRipUp), 0);
  const int start = UGetTicks();
  bool objects = false;
  for (int shown = -1; !objects && UGetTicks() - start <= kPatience;) {
    const int seconds = (kPatience - (UGetTicks() - start)) / kSecond;
    if (std::exchange(shown, seconds) != seconds)
      UMessageSetText(messageText(kSecondsLeft, seconds).c_str());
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

void clearGround(bool withClusters) {
  clearWayOfMovedParts(withClusters);
  const std::string crowded = tellsCrowded(changedCopper(kKindComponent), withClusters);
  if (!crowded.empty()) UStatusBeep(crowded.c_str());
}

/// False, after saying why, when the parts may not stand there.
bool UpNonPlaceChanges(const Ground& ground) {
  EditLevel trial;
  UcConnAltRepair();  // also where it is unseen: sheets and files must find them on their pads
  if (ground.mustBeFree && !deletesPartsOrPads()) {
    if (ground.keepsOutlines && !allStandFree()) return refuse(kNoRoomHere), false;
    if (!UpRipUpClear()) return false;
  }
  if (ground.isCleared) clearGround(ground.withClusters);
  AltInvalidatePours(1);
  trial.keep();
  return true;
}

}  // namespace

void returnToFormerTool() {
  const auto own = std::exchange(placeEdit.ownFlags, std::nullopt);
  if (own && Ui->toolFlags != 0) Ui->toolFlags = *own;  // unless the person has chosen parts
  if (prefs.autoTool || Ui->toolFlags != kFreeViaOrTestPoint) return;
  postToFrame(Ui->nextTool);
  Ui->toolFlags = 0;
}

bool UpRipUpClear() {
  if (prefs.allowDrcErrors) return true;
  switch (settleEdit(agreesToRipUp)) {
    case Settled::kYes:
      return true;
    case Settled::kNoRoom:
      return refuse(kNoRoomHere), false;
    case Settled::kDeclined:
      return Ui->followsPointer = true, false;
  }
  return false;
}

bool putDown(Chosen places) {
  hideEdit();
  const PictureHold hold;
  USetCursor(kCursorBusy);
  const Ground ground = groundFor(places);
  if (!editChangesNothing() && !UpNonPlaceChanges(ground)) {
    discardSteps();
    UrObjInvalidate();
    UrObjValidate(0);
    PlTreeClose();
    USetCursor(kCursorCommand);
    return false;
  }
  const FollowedIds parts(kKindComponent, selectedIds(kKindComponent));
  commitToolEdit();
  for (const int id : parts.ids)
    if (id != 0) CompGetPtr(id)->flags |= kCompMarked;  // not offered again, which is no edit
  if (ground.mustBeFree && prefs.allowDrcErrors)
    joinLastEdit([&] { markOverlaps(parts.ids, kMarkerFollows); });
  return true;
}

int UpRestartDrag(Chosen places) {
  if (AltGetDepth() > 0) {
    if (!putDown(places)) return 0;
    returnToFormerTool();
  }
  placeEdit.pickCount = 0;
  Mode.busy = nullptr;
  becomeIdle();
  return 1;
}
