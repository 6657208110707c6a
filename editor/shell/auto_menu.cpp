/*
 * Carries out the items of the menu for automatic work. FrameMenuRelay first looks in kRelays for
 * an item that is merely another command under a second number, then in its switch for those that
 * need preparation. Preparing mostly means setting the drag box in Ui, the state of the active
 * window, or changing to the routing tool, after which sendToFrame passes on the command that does
 * the work. The box and the tool must therefore be in place before that command is sent.
 */
#include "editor/shell/auto_menu.h"

#include "editor/dialogs/property_dialogs.h"
#include "editor/reports/reports.h"
#include "editor/router/router.h"
#include "editor/shell/frame.h"
#include "editor/shell/outside.h"
#include "editor/shell/unbuilt.h"
#include "editor/shell/view_kinds.h"
#include "editor/shell/windows.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "zibdb.h"

namespace {

constexpr int kNoComponentsPicked = 54002;  ///< message
constexpr int kRepaintAreas = 30216;        ///< broadcast to all windows

// An item that needs no preparation takes just a row here; the table is searched before the
// switch, so a row would hide a case with the same number.
struct Relay {
  int item;
  int command;
};
constexpr Relay kRelays[] = {
    {29606, 30368}, {29620, 30174}, {29628, 30298}, {29630, 30148}, {29632, 30170}, {29634, 30158},
    {29636, 30218}, {29638, 30236}, {29654, 30958}, {29656, 30962}, {29658, 30964}, {29662, 30278},
    {29664, 30270}, {29670, 30280}, {29672, 30276}, {29692, 30244}, {29694, 30184}, {29698, 31100},
};

// ---------------------------------------------------------------- areas

/// The drag box, as if the person had drawn it.
void setDragBox(int xMin, int yMin, int xMax, int yMax) {
  if (!Ui) return;
  Ui->pressX = xMin;
  Ui->pressY = yMin;
  Ui->releaseX = xMax;
  Ui->releaseY = yMax;
  // Besides showing the box, this makes WinAreaToVisible keep it instead of putting the visible
  // area in its place.
  Ui->dragBoxShown = true;
}

void boxWholeBoard() {
  // The limits are worked out before the header is read, so that the box fits the board as it now
  // is.
  DbCalcMinMax();
  dbView header;
  DbGet(&header);
  setDragBox(header.xMin, header.yMin, header.xMax, header.yMax);
}

void selectEverything() {
  boxWholeBoard();
  UiRouteCommand(IDM_LET_GO);
  // Ui is tested only here because setDragBox quietly does nothing without a window.
  if (!Ui || (Ui->kind == kRouteWindow && !UrObjValidate(0))) return;
  UpPickArea();
  // With nothing picked, the view stays as it was.
  if (AltGetDepth() == 0) return;
  if (Ui->kind != kPlaceWindow) AltAddCompConns(0);
  UpSpreadSelected();
  sendToFrame(cmd::kZoomAll);
}

// ---------------------------------------------------------------- routing with its own tool

/// The commands of areas need the routing tool. Whichever was there before comes back.
class RoutingToolScope {
 public:
  RoutingToolScope() {
    // former_ stays 0 when there is no window or the routing tool is already chosen, and the
    // destructor then sends nothing.
    if (!Ui || Ui->tool == kRouteTool) return;
    former_ = Ui->tool;
    sendToFrame(kRouteTool);
  }
  ~RoutingToolScope() {
    if (former_) sendToFrame(former_);
  }
  RoutingToolScope(const RoutingToolScope&) = delete;
  RoutingToolScope& operator=(const RoutingToolScope&) = delete;

 private:
  int former_ = 0;
};

// The header is read whole and written back with one field changed. SfGet and SfPut take no entry
// number; the entry is chosen here before them.
void selectStrategy(int entry) {
  dbView header;
  DbGet(&header);
  header.strategyEntry = static_cast<uint8_t>(entry);
  DbPut(&header);
}

/// Every pass that was done is to be done again. Entry 0 also has the interactive one.
void forgetDonePasses() {
  constexpr int kStrategies = 9;
  constexpr int kPassDone = 0x2000;
  for (int entry = 0; entry < kStrategies; ++entry) {
    selectStrategy(entry);
    DbSf strategy;
    SfGet(&strategy);
    // Pass 0 is touched in entry 0 only, passes 1 to 4 in all nine. Clearing the bit keeps the
    // rest of the word: 0x2003 becomes 0x0003.
    for (int pass = entry == 0 ? 0 : 1; pass < 5; ++pass) strategy.passWord[pass] &= ~kPassDone;
    SfPut(&strategy);
  }
  // Entry 0 is left selected, whichever was selected before.
  selectStrategy(0);
}

void clearAllRoutes() {
  // The scope needs a name: an unnamed one would end at once and bring the former tool back before
  // the commands below.
  const RoutingToolScope tool;
  sendToFrame(30230);
  // Passes still marked as done would not match a board whose routes are gone.
  forgetDonePasses();
  boxWholeBoard();
  sendToFrame(cmd::kDelete);
  sendToFrame(cmd::kRedraw);
}

void clearVisibleRoutes() {
  const RoutingToolScope tool;
  // A box that is already drawn stays, so the command then works on that instead of the visible
  // area.
  WinAreaToVisible();
  sendToFrame(30230);
  sendToFrame(cmd::kRedraw);
}

void clearPickedRoutes() {
  const RoutingToolScope tool;
  sendToFrame(30262);
  sendToFrame(cmd::kRedraw);
}

void routeArea(int mode) {
  // Without routing state the mode is not stored, but the command still goes out.
  if (UrState) UrState->areaMode = mode;
  sendToFrame(30272);
}

// ---------------------------------------------------------------- the rest

void reconnectNets() {
  UpReconnNets();
  if (Ui && Ui->kind == kRouteWindow) UrObjInvalidate();
  MzQTreeClose();
  sendToFrame(cmd::kRebuildRouting);
  UBroadcastCommand(kRepaintAreas);
  WinRedrawAll();
}

// Something must be picked, and a component must be among it; otherwise the person gets a message
// instead of the command.
void placePickedComponents() {
  if (AltGetDepth() > 0 && AltGetFirst(kKindComponent))
    sendToFrame(30158);
  else
    UMessage(LangStr(kNoComponentsPicked));
}

// With `all` set, the box is filled in if none is drawn, another command is sent and the board is
// redrawn; without it, the box is left alone.
void checkVisibleArea(int all) {
  if (all) WinAreaToVisible();
  ErrorSelectArea(all);
  sendToFrame(all ? 30294 : 30288);
  if (all) sendToFrame(cmd::kRedraw);
}

void spreadSelected() {
  UpSpreadSelected();
  sendToFrame(cmd::kRedraw);
}

}  // namespace

void WinAreaToVisible() {
  if (!Ui || Ui->dragBoxShown) return;
  if (Ui->kind == kRouteWindow && UrState) {
    // Validated first, because the limits are read from UrState right after.
    UrObjValidate(0);
    setDragBox(UrState->xMin, UrState->yMin, UrState->xMax, UrState->yMax);
    return;
  }
  dbView header;
  DbGet(&header);
  setDragBox(header.viewLeft, header.viewBottom, header.viewRight, header.viewTop);
}

void FrameMenuRelay(int item) {
  for (const Relay& relay : kRelays)
    if (relay.item == item) return sendToFrame(relay.command);
  switch (item) {
    case 29604:
      return reconnectNets();
    case 29610:
      sendToFrame(cmd::kRebuildRouting);
      return WinRedrawAll();
    case 29612:
      UWindowCreate(kStatisticsWindow, 0, 0);
      return sendToFrame(30198);
    case 29614:
      UBroadcastCommand(kRepaintAreas);
      return;
    case 29616:
      UBroadcastCommand(30960);
      return;
    case 29624:
    case 29626:
      return placePickedComponents();
    case 29642:
      return selectEverything();
    case 29646:
    case 29648:
      return spreadSelected();
    case 29661:
      // The "unbuilt" answer appears only when runKest reports that it did not take the item.
      if (!runKest(item)) answerUnbuilt();
      return;
    case 29666:
      return routeArea(0);
    case 29682:
      return routeArea(1);
    case cmd::kStopWork:
      return UStopRequest(1);
    case 29676:
      return clearAllRoutes();
    case 29678:
      return clearVisibleRoutes();
    case 29680:
      return clearPickedRoutes();
    case cmd::kCheckDesign:
      return UiVerifyBoardDesign();
    case 29688:
      return checkVisibleArea(0);
    case 29690:
      return checkVisibleArea(1);
    case 29696:
      return RptBackAnnotate();
    // isAutoMenuCommand admits a whole range of numbers, so those without a row or case end here
    // without effect.
    default:
      return;
  }
}
