/*
 * Keeps one connection in hand while it is routed or edited, by its number and two corners in
 * MzGoal. heldConn reads the stored state; a change is made in a copy and put into an open
 * EditLevel, where stepAccepted judges it or installEdit installs it, shoving if the tool allows.
 * commitHandEdit then keeps the level and follows the connection if its number changes, while a
 * level that is not kept leaves the stored connection as it was. readyForStep has to confirm the
 * hold before a step, and dropHeld ends it. The band and the net highlight are drawn over the
 * board and remembered here, so that they can be taken off again.
 */
#include "editor/routing/hand.h"

#include <string>
#include <vector>

#include "editor/base/grid_doubling.h"
#include "editor/base/host.h"
#include "editor/base/lookups.h"
#include "editor/base/meanwhile.h"
#include "editor/base/no_change.h"
#include "editor/checks/checks.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/edits/commit.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/pour_fills.h"
#include "editor/router/install.h"
#include "editor/router/router.h"
#include "editor/router/switches.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/tools.h"
#include "editor/views/views.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/color_rules.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/latest.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::held_connection;

// Ties a menu command to its style and, by a pointer to member, to the preference that stores it.
// One table thus serves the ticks, the switching and the lookup.
struct StyleSwitch {
  int command;
  RouteStyle style;
  int Preferences::*isOn;
};
constexpr StyleSwitch kStyles[] = {
    {cmd::kAngles135, RouteStyle::Diagonal, &Preferences::degree135Routing},
    {cmd::kAngles90, RouteStyle::Orthogonal, &Preferences::degree90Routing},
    {cmd::kAnyAngle, RouteStyle::AnyAngle, &Preferences::anyAngleRouting},
    {cmd::kCurves, RouteStyle::Curves, &Preferences::curveRouting},
};

// The net whose highlight was last turned on, kept so that dropHeld can take it off.
int highlightedNet = 0;
// Whether an edit has been committed since the connection was picked; undoInMode decides by it.
bool hasEdited = false;
bool hasErased = false;  ///< copper has gone off the screen, and with it what lay beneath

std::vector<Point> stressed;  ///< the corners of the part of the band that stands out

bool isTicked(int command) {
  for (const StyleSwitch& entry : kStyles)
    if (entry.command == command) return prefs.*entry.isOn;
  return command == cmd::kSnapToGrid && prefs.snapToGridRouting;
}

void tick(int command) {
  UMenuSetState(command, isTicked(command) ? kMenuChecked : kMenuUnchecked);
}

bool hasHighlightColor() {
  DbColor rule{.rule = kRuleHighlight, .kind = 0, .layer = kEveryLayer, .reserved = {}, .value = 0};
  const int id = DbColorFind(&rule);
  if (id != 0) DbColorGet(id, &rule);
  return id != 0 && !(rule.value & kColorHidden);
}

bool connInView(const DbConn& connection) { return areWithin(connection, visibleArea()); }

// Gives 0 while the object list is not valid, rather than searching a list that is out of date.
int entryOf(int connection) { return UrObjValid ? UrObjFindConn(connection) : 0; }

// Also turns down a number beyond the last connection, which could not be read from the board.
bool holdsStoredConnection() {
  return holdsConnection() && MzGoal.connIndex <= boardHeader().connectionCount;
}

// Looks for entries that create or delete something, since those can shift the numbers of
// connections. It reads the open edit, so it must be asked before the commit.
bool makesOrDeletes() {
  for (int i = 1; i <= AltGetMax(); ++i)
    if (AltLoadPtr(i)->view.flags & (kAltCreated | kAltDeleted)) return true;
  return false;
}

/// The corner at which the replaced part of the stored track begins. A corner that has moved begins
/// it, so that what branches off there goes along, and so does the link of a loose end.
int startOfOldTrack(const DbConn& stored, const DbConn& edited, int first, int last) {
  const auto isGap = [&](int i) { return stored.corner[i].layer == 0; };
  const int next = first + 1;
  // With a single segment replaced, or a track that has just been laid, there is no corner in
  // between to begin at.
  if (next >= last || MzGoal.isLaid) return first;
  // The old part ends in an unrouted segment with a via at its start, so that via is where others
  // may join.
  if (isGap(last - 1) && stored.corner[last - 1].via) return last - 1;
  // Example: stored and edited both have 5 corners, the change runs from 1 to 4 and corner 2 has
  // moved. The old track then begins at 2.
  const bool hasMoved = placeOf(stored.corner[next]) != placeOf(edited.corner[next]);
  return hasMoved && (stored.cornerCount == edited.cornerCount || isGap(first)) ? next : first;
}

/// Connections that share the old track follow the edit. They are found by the goal's two corners,
/// which therefore tell the replaced part of the stored connection meanwhile.
int installByHand(int drcKind) {
  const Meanwhile<int> first(MzGoal.crn1Index, MzGoal.crn1Index);
  const Meanwhile<int> second(MzGoal.crn2Index, MzGoal.crn2Index);
  if (holdsStoredConnection()) {
    const DbConn &stored = heldConn(), &edited = latestConn(MzGoal.connIndex);
    const CornerSpan changed = changedSpan(edited, stored, false);
    // The span is counted in corners of the edited connection and is converted to the stored one.
    // With 6 corners edited, 5 stored and a span ending at 4, the stored part ends at 3.
    const int last = changed.last + stored.cornerCount - edited.cornerCount;
    MzGoal.crn1Index = startOfOldTrack(stored, edited, changed.first, last);
    // Keeps at least one segment between the two corners, even if nothing is left of the span.
    MzGoal.crn2Index = std::max(last, MzGoal.crn1Index + 1);
  }
  UStatusSetPrefix("");  // what is told of the edit stands by itself
  return urInstallManualPath(drcKind);
}

/// Whether that connection has track between the two places, and from the second on nothing routed.
bool endsLoose(const DbConn& route, Point before, Point end) {
  // Segment layers are kept at the lower corner, hence the min. `beyond` is the segment on the far
  // side of the end, which must be unrouted.
  const auto isThere = [&](int a, int b, int beyond) {
    return placeOf(route.corner[a]) == before && placeOf(route.corner[b]) == end &&
           route.corner[std::min(a, b)].layer != 0 && route.corner[beyond].layer == 0;
  };
  // Tries both directions, since a connection may be stored either way round. For i = 2 it is
  // track from 1 to 2 with segment 2 open, or track from 3 to 2 with segment 1 open.
  for (int i = 1; i < lastCorner(route); ++i)
    if (isThere(i - 1, i, i) || isThere(i + 1, i, i - 1)) return true;
  return false;
}

/// Whether the net has a loose end where the track that the edit replaces bends last.
bool movesLooseEnd(const DbConn& changed) {
  const DbConn& stored = heldConn();
  const CornerSpan span = changedSpan(changed, stored, false);
  // The last corner but one of the replaced part, in stored numbering. With equal counts and a
  // span from 1 to 4 it is 3, and the track looked for runs from corner 2 to 3.
  const int end = span.last + stored.cornerCount - changed.cornerCount - 1;
  return end > span.first && stored.corner[span.first].layer != 0 &&
         std::ranges::any_of(connectionsOfNet(stored.net), [&](int id) {
           return endsLoose(*ConnGetPtr(id), placeOf(stored.corner[end - 1]),
                            placeOf(stored.corner[end]));
         });
}

/// Whether the track would no longer reach a pad on its layer. A via in the pad would go.
bool leavesPad(const DbConn& changed) {
  const auto reaches = [](const DbConn& c) { return reachesItsPads(c, 0, lastCorner(c)); };
  // A track that missed its pad before the edit is not held to it now.
  return reaches(heldConn()) && !reaches(changed);
}

// Tries the manual path in shove mode first, and InstallPath with ripFail set only if that is
// refused. The tool, the depth and ripFail go back to their former values on return.
bool shoveEdit() {
  const Meanwhile<int> shoving(Ui->tool, kManualShoveTool);
  const Meanwhile<int> hard(MzGoal.shoveLevel, kShoveDeep);
  MzGoal.hopCount = 0;
  if (installByHand(1)) return true;
  const Meanwhile<int> ripping(MzGoal.ripFail, 1);
  return InstallPath();
}

void repaintErased() {
  // The flag is cleared as it is read, so several erasures lead to a single redraw.
  if (std::exchange(hasErased, false)) WinRedraw(0);
}

/// A band has no colours of its own, so it stands out by its width. A second call takes it away.
void invertStressed() {
  constexpr int kPixelsWide = 4;
  platform::Surface* const surface = stressed.empty() || !Ui || !UiView ? nullptr : canvas();
  if (!surface) return;
  SelectPen(kPenSolid, kPixelsWide, UiView->colors.highlight[Ui->layer].color, kDrawGhost);
  for (size_t i = 1; i < stressed.size(); ++i)
    drawLine(*surface, pixelOf(stressed[i - 1].x, stressed[i - 1].y),
             pixelOf(stressed[i].x, stressed[i].y));
}

// Adds the straight distances between corners and skips unrouted segments.
double connRoutedLength(const DbConn& route) {
  double length = 0;
  for (int i = 0; i < lastCorner(route); ++i) {
    const DbCrn &a = route.corner[i], &b = route.corner[i + 1];
    if (a.layer != 0) length += DistPointPoint(a.x, a.y, b.x, b.y);
  }
  return length;
}

std::string routeStatusText(const DbConn& route) {
  std::string text = "Net \"";
  if (route.net > 0) text += NameStr(NetGetPtr(route.net)->name);
  text += std::string("\"  Width ") + BaseToStr(MzGoal.routeWidth);
  return text + "  Length " + UiDoubleFromBase(connRoutedLength(route)) + "  ";
}

// Looks at every connection in the edit, not just the held one, as followers may reach outside the
// map.
bool editLiesInRoutingArea() {
  return std::ranges::all_of(editEntries(kKindConnection), [](const AltView& entry) {
    const DbConn& route = latestConn(entry.id);
    return entryOf(entry.id) != 0 && liesInRoutingArea(route, 0, lastCorner(route));
  });
}

}  // namespace

// -------------------------------------------------------------------------- the held connection

const DbConn& heldConn() { return *ConnGetPtr(MzGoal.connIndex); }

void holdSegmentAt(int corner) {
  MzGoal.crn1Index = corner;
  MzGoal.crn2Index = corner + 1;
}

// Turns the stored connection itself, not a copy in an edit. The two held corners are not turned
// along; the caller has to set them.
void reverseHeld() {
  const NoChange sameTrack;
  const ScratchConn reversed;
  ConnGet(MzGoal.connIndex, reversed.get());
  ConnReverse(reversed.get());
  ConnPut(MzGoal.connIndex, reversed.get());
}

// Flags are not compared, so a lock or a mark alone does not make two corners differ.
bool isAlike(const DbCrn& a, const DbCrn& b) {
  return placeOf(a) == placeOf(b) && a.layer == b.layer && a.width == b.width && a.via == b.via;
}

bool isAlike(const DbConn& a, const DbConn& b) {
  return std::ranges::equal(cornersOf(a), cornersOf(b),
                            [](const DbCrn& p, const DbCrn& q) { return isAlike(p, q); });
}

// Call it before each step and again after a dialog or a trial. On failure it drops the hold
// itself, so the caller just has to return.
bool readyForStep() {
  bool isReady = holdsStoredConnection() && heldConn().cornerCount >= 2;
  MzGoal.objIndex = 0;
  if (isReady && Ui->kind == kRouteWindow) {
    // The list is validated first because entryOf gives 0 as long as it is not valid.
    if (UrObjValidate(0)) MzGoal.objIndex = entryOf(MzGoal.connIndex);
    isReady = MzGoal.objIndex != 0;
  }
  if (!isReady) dropHeld();
  if (isReady) MzGoal.routeMode = kModeSteering;
  return isReady;
}

void dropHeld() {
  hideBand();
  drcEndTrial();
  // The highlight is taken off while the connection is still held: drawNetHighlight passes over
  // the held track, which the next line draws in full.
  if (highlightedNet != 0) drawNetHighlight(highlightedNet, false);
  if (holdsStoredConnection()) DrawConnPart(&heldConn(), 0, 0, lastCorner(heldConn()), 0);
  MzGoal.connIndex = MzGoal.objIndex = 0;
  hasEdited = false;
  Mode = {};
  repaintErased();
  if (Ui) Ui->followsPointer = true;  // what is picked next follows the pointer
  USetCursor(kCursorIdle);
  UStatusSetPrefix("");
  UMenuInvalidate();
  UiUpdateStatus();
}

void showRouteStatus(const DbConn& shown) {
  UStatusSetPrefix(routeStatusText(shown).c_str());
  UiUpdateStatus();
}

bool confirmUnlockSegment() {
  const DbCrn* const corner = heldConn().corner + MzGoal.crn1Index;
  // The segment counts as locked only if both its corners are, and an unrouted one is not asked
  // about.
  if (!(corner[0].flags & corner[1].flags & kCornerLocked) || corner->layer == 0) return true;
  if (!askAboutClicked(LangStr(kSegmentIsLocked))) return false;
  const ScratchConn unlocked;
  ConnGet(MzGoal.connIndex, unlocked.get());
  // Consent unlocks the whole connection, not just the clicked segment, and is stored at once
  // without an edit level.
  for (int i = 0; i < unlocked->cornerCount; ++i) unlocked->corner[i].flags &= ~kCornerLocked;
  ConnPut(MzGoal.connIndex, unlocked.get());
  return true;
}

// -------------------------------------------------------------------------------- where and how

Point pickPoint() { return {Ui->mouseX, Ui->mouseY}; }

Point snappedPoint() { return {Ui->snappedX, Ui->snappedY}; }

bool isInRoutingArea(Point place) {
  // Without a map for the route window there is no border, and any place will do.
  return !UrState.routeWindowMap || isInside(place, UrState.innerBox);
}

bool liesInRoutingArea(const DbConn& route, int first, int last) {
  for (int i = std::max(first, 0); i < std::min(last, lastCorner(route)); ++i) {
    const DbCrn &from = route.corner[i], &to = route.corner[i + 1];
    // A via at the start of an unrouted segment must lie inside too, although the segment itself
    // is not judged.
    if ((from.layer != 0 || from.via) && !isInRoutingArea(placeOf(from))) return false;
    if (from.layer != 0 && !isInRoutingArea(placeOf(to))) return false;
  }
  return true;
}

// Stays at 1 or more, even when a grid of 1 is halved.
int userGrid() { return std::max(boardHeader().routingGrid / (gridDoubled ? 2 : 1), 1); }

void takeSnapStep(bool forVia) {
  const int unit = std::max<int>(boardHeader().resolution, 1), viaGrid = boardHeader().viaGrid;
  // The step used with snapping off. A grid of 125 with a resolution of 10 gives 5; a grid of 120
  // gives 10.
  const int fine = userGrid() % unit != 0 ? userGrid() % unit : unit;
  const int coarse = forVia && viaGrid > 0 ? viaGrid : userGrid();
  Ui->gridX = Ui->gridY = prefs.snapToGridRouting ? coarse : fine;
}

RouteStyle routeStyle() {
  for (const StyleSwitch& entry : kStyles)
    if (prefs.*entry.isOn) return entry.style;
  // With no style switched on, tracks are routed diagonally. With several on, the first in the
  // table counts.
  return RouteStyle::Diagonal;
}

bool styleCommand(int command) {
  if (command == cmd::kSnapToGrid) {
    prefs.snapToGridRouting = !prefs.snapToGridRouting;
    takeSnapStep();
    tick(command);
    return true;
  }
  // Other commands are turned away before the loop, which would otherwise switch all styles off.
  if (std::ranges::find(kStyles, command, &StyleSwitch::command) == std::end(kStyles)) return false;
  for (const StyleSwitch& entry : kStyles) {
    prefs.*entry.isOn = entry.command == command;
    tick(entry.command);
  }
  return true;
}

void showRoutePopup(std::initializer_list<int> commands) {
  UMenuBeginPopup();
  for (const int command : commands) {
    // 0 makes a separator and a negative number is left out, so a caller can drop an entry without
    // building another list.
    if (command == 0)
      UMenuAddPopupSeparator();
    else if (command > 0)
      isTicked(command) ? UMenuAddPopupCheck(command) : UMenuAddPopupItem(command);
  }
  UMenuTrackPopup();
}

// Gives 0 if routing is possible, else the message that tells why not. The range comes first, as
// the layer is an index right after.
int whyNotRoutedOn(int layer, int net) {
  if (layer < 1 || layer > boardHeader().layerCount) return kNoLayer;
  DbSf strategy;
  SfGet(&strategy);
  if (!strategy.layerUse[layer]) return kLayerNotEnabled;
  if (!carriesTracks(layer)) return kNoRoutingLayer;
  // Layer 1 is bit 0, so layer 3 is tested by a shift of 2.
  if (net > 0 && !(NetGetPtr(net)->routeLayers >> (layer - 1) & 1)) return kNetNotOnLayer;
  return 0;
}

bool reachesItsPads(const DbConn& route, int first, int last) {
  const auto reaches = [](int component, int pin, int layer) {
    // An end without a component or without track has nothing to reach and passes, and so does a
    // pin without a pad. Ends outside `first` to `last` are not looked at.
    if (component == 0 || layer == 0) return true;
    const PlacedPad pad(*CompGetPtr(component), pin);
    return !pad || hasShapeOn(pad.padstack, layer);
  };
  return (first > 0 || reaches(route.fromComp, route.fromPin, route.corner[0].layer)) &&
         (last < lastCorner(route) ||
          reaches(route.toComp, route.toPin, route.corner[lastCorner(route) - 1].layer));
}

int refuseDragBox() {
  if (Ui->dragBoxShown) DragBoxToggle();
  return 1;
}

// The command right after kFirstLayer is layer 1. Anything beyond the board's layers gives 0.
int layerOfCommand(int command) {
  const int layer = command - cmd::kFirstLayer;
  return layer >= 1 && layer <= boardHeader().layerCount ? layer : 0;
}

bool isRoutingClick(int command) {
  return command == IDM_SELECT || command == IDM_EXTEND || command == IDM_END_DRAG ||
         command == IDM_DEFAULT;
}

// ---------------------------------------------------------------------------- trying and storing

void putConnection(int id, const DbConn& changed) {
  // The change goes into the open edit along with the connection's entry in the object list; the
  // stored connection stays as it is.
  AltPut(kKindConnection, id, entryOf(id), &changed);
}

void putHeld(const DbConn& changed) { putConnection(MzGoal.connIndex, changed); }

void putNetInLevel(int net) {
  // Connections already in the edit are passed over, so their changes are not overwritten by the
  // stored state. The changed connection must therefore be put first.
  for (int id = net > 0 ? ConnNetFirst(net) : 0; id != 0; id = ConnNetNext(id))
    if (!AltGetObj(kKindConnection, id) && (!UrState.routeWindowMap || entryOf(id) != 0))
      putConnection(id, *ConnGetPtr(id));
}

bool stepAccepted() {
  if (!UrState.routeWindowMap) return true;
  // If the preferences allow errors, drcAfterEdit has the first say; when it does not accept, the
  // usual check still follows.
  if (prefs.allowDrcErrors && drcAfterEdit(1, true, true)) return true;
  return Ui->tool == kManualShoveTool || routerSwitches.skipCheck || CheckAlt(trialCheck(true), 0);
}

// Puts the change on trial only: the level ends on return and takes the change with it.
bool wouldBeAccepted(const DbConn& changed) {
  if (leavesPad(changed)) return false;
  const EditLevel trial;
  putHeld(changed);
  return stepAccepted();
}

bool wouldKeepRules(const std::function<void()>& put) {
  if (!UrState.routeWindowMap) return true;
  bool keepsRules;
  {
    // The route tool is set because stepAccepted lets everything pass under the manual shove tool.
    const Meanwhile<int> unshoved(Ui->tool, kRouteTool);
    const EditLevel trial;
    put();
    if (editLiesInRoutingArea()) return stepAccepted();
    // The edit reaches beyond the window's map, so it is checked against an index of the whole
    // board instead.
    const IndexedBoard board;
    MzQTreeReloadAlt();
    keepsRules = CheckAlt({.scope = board, .ownNetPasses = true}, 0);
  }
  // Waits until the block has let go of the trial and the board index, then prepares the held net
  // again for routing.
  if (readyForStep()) PrepNet(heldConn().net);
  return keepsRules;
}

bool installEdit() {
  // Must be read before the tool is replaced below, or it would be false in any mode.
  const bool shoves = Ui->tool != kRouteTool && UrState.routeWindowMap;
  {
    const Meanwhile<int> plain(Ui->tool, kRouteTool);
    // The plain attempt gets 0 if shoving can follow and 1 if it is the last word.
    if (installByHand(!shoves)) return true;
  }
  if (!shoves) return false;
  if (shoveEdit()) return true;
  UrState.mapValid = false;  // it holds the refused path, which the caller is about to discard
  return false;
}

// Takes the trial marks and the band off first, then paints and stores the edit. The level passed
// in must hold the complete change, already judged or installed.
void commitHandEdit(EditLevel& level) {
  drcEndTrial();
  hideBand();
  PaintAlt();
  // Asked before the level is kept, while its entries can still be read. If numbers may shift, the
  // map is not updated piece by piece; the object list is invalidated below.
  const bool renumbers = makesOrDeletes();
  if (!renumbers) MapAltShadow(1), MapAlt(0);
  AltInvalidatePours(1);
  // Follows the held connection through the commit, which may give it another number.
  const FollowedId held(kKindConnection, MzGoal.connIndex);
  const int connections = boardHeader().connectionCount;
  if (prefs.allowDrcErrors)
    commitEdit([&] { level.keep(); });
  else
    host::tellOtherWindows(), level.keep();  // past the gate: the step was judged before
  MzGoal.connIndex = held;
  if (renumbers || connections != boardHeader().connectionCount) UrObjInvalidate();
  UMenuSetState(cmd::kUndo, kMenuEnabled);
  hasEdited = holdsConnection();
  hasErased = true;
  // While a connection is held the redraw waits for dropHeld; without one it is done now.
  if (!hasEdited) repaintErased();
}

bool hasEditedHeld() { return hasEdited; }

// Gives 1 if nothing had been stored since the pick, so that letting go was all there was to undo,
// and 0 if the undo has to go on. The flag is read first because dropHeld clears it.
int undoInMode() {
  const bool goesFurther = hasEdited;
  dropHeld();
  return !goesFurther;
}

bool storeHeld(const DbConn& changed, bool withFollowers) {
  hideBand();
  const ScratchConn route;
  ConnCpy(route.get(), &changed);
  // Only from the start of the changed track on do others that end there go along.
  const bool turns = movesLooseEnd(changed);
  const auto turnRound = [&] {
    // Reversing sends corner i to last - i. With a last corner of 5, the held segment from 1 to 2
    // becomes the one from 3 to 4; a second turn brings it back.
    holdSegmentAt(lastCorner(changed) - MzGoal.crn2Index);
    reverseHeld();
  };
  if (turns) turnRound(), ConnReverse(route.get());
  {
    EditLevel level;
    putHeld(*route);
    if (withFollowers) putNetInLevel(changed.net);
    if (installEdit()) return commitHandEdit(level), true;
  }
  // The refused level has ended with the block above, so the stored connection can be turned back.
  if (turns) turnRound();
  return false;
}

// -------------------------------------------------------------------------------------- drawing

void showBand(const DbConn& connection, int first, int last) {
  hideBand();
  const ScratchConn band;
  ConnCpy(band.get(), &connection);
  // Cuts off what lies behind `last`: with 3 the band keeps corners 0 to 3. The copy alone is
  // shortened.
  band->cornerCount = int16_t(std::min(last, lastCorner(connection)) + 1);
  eraseCorners(*band, 0, std::max(first, 0));
  band->corner[lastCorner(*band)].via = 0;
  DrawConnGhost(1, band.get());
}

// Both corners are included. The list should be empty, as after showBand: lines already in it
// would be drawn a second time and vanish.
void stressBand(const DbConn& connection, int first, int last) {
  for (int i = first; i <= last; ++i) stressed.push_back(placeOf(connection.corner[i]));
  invertStressed();
}

void hideBand() {
  // The lines are taken off by drawing them again, which needs the list, so it is cleared
  // afterwards. With an empty list this draws nothing.
  invertStressed();
  stressed.clear();
  hideGhost();
}

void drawNetHighlight(int net, bool on) {
  // Remembered even if nothing can be drawn now.
  highlightedNet = on ? net : 0;
  if (net < 1 || net > boardHeader().netCount || !hasHighlightColor()) return;
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    const DbConn* const connection = ConnGetPtr(id);
    if (!connInView(*connection)) continue;
    // The track of the held connection is left to the band and to dropHeld; its pads are drawn
    // here with the others.
    if (id != MzGoal.connIndex) {
      if (prefs.translucent) DrawConnPart(connection, 1, 0, lastCorner(*connection), 1);
      DrawConnPart(connection, 0, 0, lastCorner(*connection), on);
    }
    // A connection with its own highlight flag keeps its pads lit when the net's highlight goes
    // off.
    const bool shines = on || (connection->flags & kConnHighlighted);
    eachEnd(*connection, [shines](Pin end) {
      const DbComp* const component = CompGetPtr(end.component);
      if (!shines) DrawCompPad(end.component, component, end.pad, kDrawErase, 1);
      DrawCompPad(end.component, component, end.pad, shines ? kDrawHighlight : kDrawNormal, 1);
    });
  }
}

// Erases the part being edited and draws the rest of the track anew on both sides, after the
// erasing so that it stays whole. hasErased then makes sure that what lay beneath is repainted
// later.
void showHeldWithout(int first, int last) {
  const DbConn& held = heldConn();
  hideBand();
  DrawConnPart(&held, 1, first, last, 0);
  hasErased = true;
  if (first > 0) DrawConnPart(&held, 0, 0, first, 0);
  if (last < lastCorner(held)) DrawConnPart(&held, 0, last, lastCorner(held), 0);
  drawNetHighlight(held.net, true);
  USetCursor(kCursorCommand);
  UMenuInvalidate();
}
