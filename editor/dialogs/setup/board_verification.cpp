// The whole check of a board: all the checks that the options ask for, then the count of markers.
#include <utility>

#include "editor/base/preferences.h"
#include "editor/checks/checks.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/markers.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/output/output.h"
#include "editor/pour/pour.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/windows.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/message_format.h"

int verifyFromToolbar = 0;

namespace {

using namespace texts::board_verification;

/// Those that follow their conflicts are still true where nobody looks for these.
bool isSoughtAgain(const DbError& marker) {
  const bool looks =
      marker.type == kErrPlacement ? prefs.doPlaceSpaceCheck : prefs.doRouteSpaceCheck;
  if (marker.flags & kMarkerFollows) return looks && !prefs.checkWindowOnly;
  return !(marker.flags & kMarkerStays);
}

/// Whether all of them could run.
bool runChecks() {
  bool isComplete = true;
  const auto run = [&](int command) { isComplete &= checkCommand(command) != 0; };
  if (prefs.checkWindowOnly) {
    run(cmd::kCheckWindow);
    if (prefs.doRouteSpaceCheck) run(cmd::kCheckWindowSpacing);
  } else {
    const IndexedBoard board;
    run(cmd::kCheckRules);
    if (prefs.doRouteSpaceCheck) run(cmd::kCheckSpacing);
    if (prefs.doPlaceSpaceCheck) run(cmd::kCheckPlacement);
  }
  if (prefs.doCopperPourCheck) {
    const BusyCursor busy;
    const int before = boardHeader().errorCount;
    if (GeoPourDrc() && boardHeader().errorCount == before) isComplete = false;
  }
  return isComplete;
}

/// Filling marks the pads that a pour does not reach, and tells which pins it joins. The next
/// painting would do it after the verdict, and not at all while pours are hidden. False when a pour
/// stays unfilled.
bool refillPours() {
  const BusyCursor busy;
  return GeoRefillAll() == 0;
}

/// What gets no markers, though a board that has it cannot be made.
std::string remarks() {
  std::string text = lineOnOpenConnections() + faultsOfPlanes();
  if (prefs.checkWindowOnly) text += LangStr(kOnlyRoutersMap);
  if (!prefs.doRouteSpaceCheck) text += LangStr(kNoRoutingSpacing);
  if (!prefs.doPlaceSpaceCheck || prefs.checkWindowOnly) text += LangStr(kNoPlacementSpacing);
  if (!text.empty()) text.pop_back();
  return text.empty() ? text : "\n\n" + text;
}

std::string verdict(int markers, bool isComplete) {
  if (markers >= kMaxErrors - 1) return LangStr(kTooManyErrors);
  if (markers == 0 && !isComplete) return LangStr(kNothingYet);
  if (markers == 0) return LangStr(kNoErrors);
  const std::string count = markers == 1 ? LangStr(kOneError) : messageText(kErrors, markers);
  return messageText(kFound, count) + (isComplete ? "" : LangStr(kNotComplete));
}

}  // namespace

void UiVerifyBoardDesign() {
  if (!std::exchange(verifyFromToolbar, 0) && !UiDrcOptions()) return;
  if (!Ui || !isDesignKind(Ui->kind)) UWindowCreate(kDesignWindow, 0, 0);
  if (!Ui || !isDesignKind(Ui->kind)) return;
  UiRouteCommand(IDM_LET_GO);  // markers are deleted outside any edit
  deleteMarkersThat(isSoughtAgain);
  MzQTreeClose();
  UClearKeyStates();  // an Escape of long ago is not meant for this
  bool isComplete = runChecks();
  if (!refillPours() && prefs.doCopperPourCheck) isComplete = false;
  WinRedrawAll();
  UMessage((verdict(boardHeader().errorCount, isComplete) + remarks()).c_str());
}
