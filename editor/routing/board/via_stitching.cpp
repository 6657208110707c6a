// Fills a copper area or a box with free vias of one net, and deletes all free vias of a kind.
// Where the vias stand is the router's matter (MzFrViaMatrix). Placing and connecting them is one
// edit: Escape leaves nothing behind, and one Undo takes all away.
#include <cstdlib>
#include <map>
#include <optional>

#include "editor/base/host.h"
#include "editor/dialogs/free_vias/free_via_defaults.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/footprint_change.h"
#include "editor/edits/free_vias/free_vias.h"
#include "editor/edits/names.h"
#include "editor/edits/net_membership.h"
#include "editor/edits/refusal.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/tools/common/holding.h"
#include "editor/tools/components/placing.h"
#include "messages/routing.h"
#include "zibdb/layer_table.h"
#include "zibdb/pin.h"

namespace {

using namespace texts::via_stitching;

constexpr double kUsualPitch = 0.1;  // inches
// Counted in places of the pitch grid, before the router has ruled any out.
constexpr int kMostPlacesUnasked = 2000;

// ---------------------------------------------------------------- settings

bool isUsableVia(int footprint) {
  const dialogs::FootprintHead head = dialogs::headOf(footprint);
  if (!(head.flags & kFootprintFreeVia) || head.padCount < 1) return false;
  // Pad 1 alone decides, the same pad that connectNewVias joins to the net. Without a padstack the
  // loop does not run and the footprint is refused.
  const int padstack = SymGetThru(footprint, 1);
  for (int layer = 1; padstack != 0 && layer <= boardHeader().layerCount; ++layer)
    if (carriesTracks(layer) && ThruIsDefined(padstack, layer)) return true;
  return false;
}

int usableVia() {
  // The footprint of the preferences comes first; failing that, the first usable one in the table.
  if (const int wanted = SymFind(prefs.frviaFootprint.c_str()); isUsableVia(wanted)) return wanted;
  for (int footprint = 1; footprint <= recordCount(kKindFootprint); ++footprint)
    if (isUsableVia(footprint)) return footprint;
  return 0;
}

/// Mends the preferences where they do not fit the board. Nothing after telling why that fails.
std::optional<FreeViaMatrix> frViaMatrixValidate() {
  const int footprint = usableVia();
  if (footprint == 0) {
    UMessage(LangStr(kNoUsableVia));
    return {};
  }
  int net = NetFind(prefs.frviaNet.c_str());
  if (net == 0) net = NetFind("GND");
  if (net == 0) {
    UMessage(LangStr(kNeedsNet));
    return {};
  }
  // The preferences get what was really found, so that they name the via and the net in use.
  prefs.frviaFootprint = NameStr(dialogs::headOf(footprint).name);
  prefs.frviaNet = dialogs::netName(net);
  if (prefs.frviaGroup < 0 || prefs.frviaGroup > dialogs::kHighestViaGroup) prefs.frviaGroup = 0;
  // A pitch that comes to less than one board unit is useless. All four lengths are then replaced
  // together so that they fit each other: pitch 0.1, spacing 0.05, tolerance 0.025.
  if (lengthOfInches(prefs.frviaXPitch) < 1 || lengthOfInches(prefs.frviaYPitch) < 1) {
    prefs.frviaXPitch = prefs.frviaYPitch = kUsualPitch;
    prefs.frviaSpacing = kUsualPitch / 2;
    prefs.frviaTolerance = kUsualPitch / 4;
  }
  // The pitches are kept at 1 or more because warnUserTooLarge divides by them.
  return FreeViaMatrix{.xPitch = std::max(lengthOfInches(prefs.frviaXPitch), 1),
                       .yPitch = std::max(lengthOfInches(prefs.frviaYPitch), 1),
                       .spacing = lengthOfInches(prefs.frviaSpacing),
                       .tolerance = lengthOfInches(prefs.frviaTolerance),
                       .footprint = footprint,
                       .group = prefs.frviaGroup,
                       .net = net,
                       .locked = prefs.frviaLock != 0,
                       .peripheryOnly = prefs.frviaPeripheryOnly != 0};
}

// ---------------------------------------------------------------- the box

/// `whole` makes a whole number of grid steps.
int onViaGrid(int coordinate, double (*whole)(double)) {
  // Without a grid the coordinate stays as it is. With a grid of 25, 60 is 2.4 steps: rounding and
  // rounding down give 50, rounding up gives 75.
  const double grid = boardHeader().viaGrid;
  return grid > 0 ? truncated(whole(coordinate / grid) * grid) : coordinate;
}
int roundToViaGrid(int coordinate) { return onViaGrid(coordinate, ::round); }
int roundUpToViaGrid(int coordinate) { return onViaGrid(coordinate, ::ceil); }
int roundDownToViaGrid(int coordinate) { return onViaGrid(coordinate, ::floor); }

// A drawn box goes to the nearest grid points, so it may shrink a little. The box of a copper area
// goes outwards on all sides, so that no part of the area is left out.
Extents boxToFill(int copperArea) {
  if (copperArea == 0) {
    const Extents box = tools::dragBox();
    return {roundToViaGrid(box.xMin), roundToViaGrid(box.yMin), roundToViaGrid(box.xMax),
            roundToViaGrid(box.yMax)};
  }
  const ScratchObs area;
  ObsGet(copperArea, area.get());
  // A negative owner is passed on as a positive number, -7 as 7; any other owner becomes 0.
  tools::toBoard(*area, std::max(-area->owner, 0));
  return {roundDownToViaGrid(area->xMin), roundDownToViaGrid(area->yMin),
          roundUpToViaGrid(area->xMax), roundUpToViaGrid(area->yMax)};
}

/// Whether the work may go on.
bool warnUserTooLarge(const Extents& box, const FreeViaMatrix& settings) {
  // In 64 bits, as the difference of two coordinates can exceed an int.
  const int64_t columns = (int64_t{box.xMax} - box.xMin) / settings.xPitch;
  const int64_t rows = (int64_t{box.yMax} - box.yMin) / settings.yPitch;
  // Dividing the limit instead of multiplying the counts cannot overflow, and the test for no rows
  // keeps it from dividing by 0. With 40 rows the limit is 2000 / 40 = 50 columns; 51 bring up the
  // question.
  return rows == 0 || columns <= kMostPlacesUnasked / rows ||
         UAskOkCancel(LangStr(kMayTakeMinutes));
}

// ---------------------------------------------------------------- placing

/// The pins of a net from left to right, so that the nearest is found without looking at all.
class PinsOfNet {
 public:
  void add(Pin pin) {
    const Point place = placeOf(pin);
    // Pins at the same x all stay, since the map allows equal keys.
    byX_.insert({place.x, {place.y, pin}});
  }

  Pin nearestTo(Point place) const {
    Pin nearest;
    int64_t least = INT64_MAX;
    // Distance is the sum of the x and y differences. Going outwards, the x difference only grows,
    // so the search can stop once it alone reaches the best sum: after a pin at 300, one that is
    // 300 away in x cannot be nearer.
    const auto search = [&](auto from, auto end) {
      for (; from != end && std::abs(int64_t{from->first} - place.x) < least; ++from) {
        const int64_t distance =
            std::abs(int64_t{from->first} - place.x) + std::abs(int64_t{from->second.y} - place.y);
        if (distance < least) least = distance, nearest = from->second.pin;
      }
    };
    // The search to the right starts at the first pin that is not left of the place; the one to
    // the left starts just before it and profits from the best sum found so far. Between equals
    // the first one met wins.
    const auto right = byX_.lower_bound(place.x);
    search(right, byX_.end());
    search(std::make_reverse_iterator(right), byX_.rend());
    return nearest;
  }

 private:
  struct Entry {
    int y;
    Pin pin;
  };
  std::multimap<int, Entry> byX_;
};

/// Nothing while the net has no connection or one with a free end: the next pin belongs there.
std::optional<PinsOfNet> pinsOfClosedNet(const dialogs::EditedConnections& connections, int net) {
  std::optional<PinsOfNet> pins;
  for (const int id : connections.of(net)) {
    const DbConn& connection = connections.get(id);
    if (dialogs::hasFreeEnd(connection)) return {};
    if (!pins) pins.emplace();
    pins->add(fromPin(connection));
    pins->add(toPin(connection));
  }
  // Still empty when the net has no connection, as the loop then never ran.
  return pins;
}

/// False after Escape, or when the connections have no room.
bool connectNewVias(int net) {
  // A Refusal thrown inside, by Escape too, comes out of `attempt` as false.
  return dialogs::attempt([&] {
    dialogs::EditedConnections connections;
    std::optional<PinsOfNet> pins;
    for (const AltView& via : editEntries(kKindComponent)) {
      const Pin pin{via.id, 1};
      // Asked again for each via until the net has no free end. From then on the set is kept up to
      // date by `add`, without going through the connections again.
      if (!pins) pins = pinsOfClosedNet(connections, net);
      if (pins) {
        // Earlier new vias count as pins as well, so a via can hang on its new neighbour instead
        // of on a distant pad.
        addUnrouted(connections, pins->nearestTo(placeOf(pin)), pin, net);
        pins->add(pin);
      } else {
        putIntoNet(connections, pin, net);
      }
      if (host::interrupted()) throw dialogs::Refusal{};
    }
  });
}

/// Without a copper area: in the box that is drawn.
void installFreeVias(int copperArea) {
  if (copperArea != 0) prefs.frviaNet = dialogs::netName(ObsGetPtr(copperArea)->net);
  const std::optional<FreeViaMatrix> settings = frViaMatrixValidate();
  const Extents box = boxToFill(copperArea);
  // No edit is open yet, so there is nothing to cancel here.
  if (!settings || !warnUserTooLarge(box, *settings)) return;

  const BusyCursor busy;
  UClearKeyStates();
  tools::openEdit();
  // Connecting is tried only after at least one via was placed. No via, no room or Escape all lead
  // to the cancel below.
  const bool isDone =
      MzFrViaMatrix({box.xMin, box.yMin}, {box.xMax, box.yMax}, copperArea, *settings) > 0 &&
      connectNewVias(settings->net);
  isDone ? tools::commitToolEdit() : tools::cancelToolEdit();
  tools::routerIsReady();
}

/// The one under the pointer; 0 after telling why there is none.
int pickCopperArea() {
  // The id must be read before the next line cancels the edit that holds the pick.
  const int id = tools::UaPick() ? AltGetFirst(kKindObstacle) : 0;
  tools::cancelToolEdit();
  UStatusSetPrefix("");
  const DbObs* const picked = id != 0 ? ObsGetPtr(id) : nullptr;
  // The area needs a net, because installFreeVias takes the net of the vias from it.
  if (picked && picked->kind == kObsCopperArea && picked->net > 0) return id;
  UStatusBeep(picked && picked->kind == kObsCopperPour ? LangStr(kIsPour) : LangStr(kNoCopperArea));
  return 0;
}

/// While `followsPointer` is off, letting go would count as a click.
int frViaMatrixChoice(int command) {
  // Kept from IDM_INIT to IDM_LET_GO, which come as separate calls.
  static bool wasFollowing;
  switch (command) {
    case IDM_INIT:
      // Leaving here also protects `wasFollowing`: a second start would overwrite it with the
      // tool's own `true`.
      if (Mode.choice == frViaMatrixChoice) return 0;  // the menus ask for their states
      Mode.choice = frViaMatrixChoice;
      UStatusTextHold(LangStr(kChooseArea));
      wasFollowing = std::exchange(Ui->followsPointer, true);
      return 1;
    case IDM_SELECT:
      if (const int area = pickCopperArea()) installFreeVias(area);
      return 1;
    case IDM_END_DRAG:
      installFreeVias(0);
      Ui->followsPointer = true;
      return 1;
    case IDM_LET_GO:
      Mode.choice = nullptr;
      Ui->followsPointer = wasFollowing;
      return 1;
    case IDM_CONTEXT_MENU:
      return tools::showToolMenu({cmd::kUndo});
    case IDM_MOUSE_MOVE:
      return tools::trackPointer(kCursorArrow);
    default:
      return 0;
  }
}

}  // namespace

void frViaMatrixCommand() {
  // Read first, since letting go of the current tool can take the box away.
  const bool hasBox = Ui->dragBoxShown;
  UiRouteCommand(IDM_LET_GO);
  if (hasBox) return installFreeVias(0);
  // Checked before the choice starts, so that a missing via or net is told before the user picks
  // an area. installFreeVias checks again, as the area brings its own net.
  if (frViaMatrixValidate()) frViaMatrixChoice(IDM_INIT);
}

void UcFrViaStitch() {
  UiRouteCommand(IDM_LET_GO);
  UMessage("UcFrViaStitch");
}

void frViaTouchAll(int kind) {
  UiRouteCommand(IDM_LET_GO);
  AltPush();
  for (int id = 1; id <= recordCount(kKindComponent); ++id)
    if (FrViaIsFreeVia(id, kind)) putInEdit(kKindComponent, id, CompGetPtr(id), 0);
  // No via of this kind: the level is dropped and the last Undo stays available.
  if (AltGetFirst(kKindComponent) == 0) return AltPopKeepingUndo(0);
  AltAddCompConns(0);
  const bool isDeleted = UcCompDelete(0);
  if (Ui->graphic) isDeleted ? tools::commitToolEdit() : tools::cancelToolEdit();
}
