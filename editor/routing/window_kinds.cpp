// What the design window does in its plain kind and in its route kind, where the router's list and
// map follow the view. The rest is the current tool's.
#include "editor/placer/placer.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/views/views.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

/// A board may have been saved in the middle of a sweep; the person works with the first strategy.
int artAlloc() {
  changeHeader([&](dbView& header) { header.strategyEntry = 0; });
  if (!UrAlloc()) return 0;
  const bool routes = Ui->kind == kRouteWindow;
  Ui->DRCEnabled = routes;
  Ui->flags = routes ? Ui->flags & ~kWinNoRouting : Ui->flags | kWinNoRouting;
  if (!routes && isRoutingTool(Ui->tool)) Ui->tool = kRouteTool;
  UMenuInvalidate();
  UMenuRefresh();
  UiUpdateStatus();
  return 1;
}

int giveBackRouter() {
  endRouteEdit();
  UrClose();
  Ui->flags |= kWinNoRouting;
  ViewGraphicsClose();
  return 1;
}

/// How much of the window an edit changes.
enum class Refresh { None, Window, Everything };

Refresh refreshFor(const AltView& entry) {
  // Rebuilding would end the route whose last step is being undone.
  if (entry.flags & (kAltCreated | kAltDeleted | kAltExists))
    return entry.kind == kKindConnection ? Refresh::Window : Refresh::Everything;
  switch (entry.kind) {
    case kKindComponent:
    case kKindNet:
    case kKindColorRule:
    case kKindConnection:
    case kKindObstacle:
    case kKindText:
    case kKindError:
      return Refresh::Window;
    case kKindPlacementStrategy:
    case kKindPackage:
    case kKindDcode:
    case kKindReport:
    case kKindAttribute:
      return Refresh::None;
    default:
      return Refresh::Everything;
  }
}

/// A component's extents follow its pads only when it is stored again.
void reputComponents(int kind, int id) {
  for (int component = 1; component <= boardHeader().componentCount; ++component) {
    const DbComp* const stored = CompGetPtr(component);
    if ((kind == kKindPadstack || stored->footprint == id) && !AltGetObj(kKindComponent, component))
      AltPut(kKindComponent, component, 0, stored);
  }
}

void followChangedPads() {
  if (AltGetFirst(kKindPadstack) != 0) return reputComponents(kKindPadstack, 0);
  for (const AltView& entry : editEntries(kKindFootprint))
    if (!(entry.flags & kAltDeleted)) reputComponents(kKindFootprint, entry.id);
}

/// An edit of a sheet, a dialog or Undo is about to be kept.
int designAltNotify() {
  constexpr int kMostToLookAt = 250;
  Refresh refresh = AltGetMax() > kMostToLookAt ? Refresh::Everything : Refresh::None;
  for (int i = 1; i <= AltGetMax() && refresh != Refresh::Everything; ++i)
    refresh = std::max(refresh, refreshFor(AltLoadPtr(i)->view));
  if (refresh == Refresh::None) return 1;
  if (AltGetMax() <= kMostToLookAt) followChangedPads();
  PlTreeClose();
  UrAltDraw(kAltDrawForget);
  WinRedraw(refresh == Refresh::Everything);  // erasing would leave holes in what lies below
  return 1;
}

int routeAltNotify() {
  UrObjInvalidate();
  return designAltNotify();
}

}  // namespace

int UrDesignWinCommand(int command) {
  switch (command) {
    case IDM_ALLOC:
      return artAlloc();
    case IDM_DEALLOC:
      return giveBackRouter();
    case IDM_ALT_NOTIFY:
      return designAltNotify();
    default:
      return routerWindowCommand(command) || UiToolEvent(command);
  }
}

int UrRouteWinCommand(int command) {
  if (command == IDM_END_DRAG) UrObjValidate(0);
  if (command == IDM_ALT_NOTIFY) return routeAltNotify();
  return Ui ? UrDesignWinCommand(command) : 1;
}
