// Vias and test points on a corner of the held connection.
#include <string>

#include "editor/base/lookups.h"
#include "editor/checks/checks.h"
#include "editor/dialogs/forms/form.h"
#include "editor/edits/connection_corners.h"
#include "editor/edits/free_vias/free_vias.h"
#include "editor/routing/hand.h"
#include "editor/routing/routing.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/views/views.h"
#include "messages/routing.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/latest.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::via_edits;

// The kind goes to FrViaConvertNetConnToFree as it is. With kNotFree there is no conversion, and
// the corners get no kCornerFreeVia mark.
enum FreeViaKind { kNotFree = 0, kAsFreeVia = 1, kAsTestPoint = 2 };

// A padstack number, counted from 1. UrAddVia falls back on it when the net lists no vias of its
// own.
int currentVia = 1;

// Beeps and gives false in one expression, so that a command can refuse within its return
// statement.
bool refuse(const char* text) { return UStatusBeep(text), false; }
bool refuse(int message) { return refuse(LangStr(message)); }

// The range is tested first because the padstack is read right after. Padstacks for test points
// are kept out, so they don't turn up among the vias on offer.
bool isPlainVia(int padstack) {
  return padstack >= 1 && padstack <= boardHeader().viaPadstackCount &&
         !(ThruGetPtr(padstack)->flags & kPadstackTestPoint);
}

// Looks for one attribute per net and via. The result is in ascending order, so the first entry is
// the listed via with the lowest number.
std::vector<int> viasOfNet(int net) {
  std::vector<int> vias;
  DbAttr attribute;
  for (int via = 1; via <= boardHeader().viaPadstackCount; ++via)
    if (isPlainVia(via) && AttrGet(kAttrNetVia, kKindNet, net, via, &attribute))
      vias.push_back(via);
  return vias;
}

/// The held corner, or the nearest that is not an end; 0 when there is none.
int innerCorner(const DbConn& route) {
  // The upper bound is applied last, so that a connection of two corners ends at 0. With a last
  // corner of 4, a held corner 0 gives 1 and a held corner 4 gives 3; with a last corner of 1 the
  // result is 0.
  const int k = std::min(std::max(MzGoal.crn1Index, 1), lastCorner(route) - 1);
  // A corner that belongs to an arc cannot take a via, and counts as none.
  return k > 0 && isArc(route.corner[k]) ? 0 : k;
}

/// That corner or a neighbour, where the layer changes; 0 when it does at none.
int layerChangeNear(const DbConn& route, int k) {
  // The layer of a corner is that of the segment leaving it, so the test compares the segments
  // before and after corner i. For k = 2 the order is 2, 1, 3: the held corner wins, then the one
  // before it.
  for (const int i : {k, k - 1, k + 1})
    if (i > 0 && i < lastCorner(route) && route.corner[i - 1].layer != route.corner[i].layer)
      return i;
  return 0;
}

// Layer 0 stands for an unrouted segment, which asks nothing of the via.
bool isDefinedOn(int via, int layer) { return layer == 0 || ThruIsDefined(via, layer); }

/// Gives the via, and the corner its mark, to all that lead through the hole of the edited
/// connection, wherever that is after something has made room for it. False when it has none.
bool shareHole(Point place, int via, int mark) {
  const ScratchConn route;
  // Reads the connection as the edit has left it, since shoving may have moved the corner away
  // from the place that was asked for.
  AltGet(kKindConnection, MzGoal.connIndex, route.get());
  DbCrn* nearest = nullptr;
  const auto away = [&](const DbCrn& c) { return DistPointPoint(c.x, c.y, place.x, place.y); };
  // Of the corners that carry this via the nearest to the wanted place is taken; at equal distance
  // the first one stays.
  for (DbCrn& corner : std::span(route->corner, route->cornerCount))
    if (corner.via == via && (!nearest || away(corner) < away(*nearest))) nearest = &corner;
  if (!nearest) return false;
  // The place is copied because `nearest` points into `route`, which the loop below overwrites
  // with one connection after another.
  const Point hole = placeOf(*nearest);
  for (const int id : connectionsOfNet(route->net)) {
    if (isDeletedInEdit(kKindConnection, id)) continue;
    AltGet(kKindConnection, id, route.get());
    bool isThere = false;
    for (DbCrn& corner : std::span(route->corner, route->cornerCount)) {
      // A corner at the hole that has no via is left alone; its track merely passes there on one
      // layer.
      if (corner.via == 0 || placeOf(corner) != hole) continue;
      corner.via = uint8_t(via), corner.flags |= mark, isThere = true;
    }
    if (isThere) putConnection(id, *route);
  }
  return true;
}

// Stores the via as one edit: put, judge or install, share the hole, convert if it is free,
// commit. An early return leaves the level without commitHandEdit, so nothing of it is kept. The
// caller's copy has the new via in either case.
bool viaInstall(DbConn& route, int k, int via, FreeViaKind kind) {
  route.corner[k].via = uint8_t(via);
  EditLevel level;
  putHeld(route);
  // The plain route tool only checks the step. With other tools installEdit may shove to make
  // room, which is why the hole is looked up again afterwards.
  if (!(Ui->tool == kRouteTool ? stepAccepted() : installEdit())) return false;
  if (!shareHole(placeOf(route.corner[k]), via, kind == kNotFree ? 0 : kCornerFreeVia)) {
    UrState.mapValid = false;  // it holds the track that is discarded now
    return false;
  }
  // The conversion comes before the commit, while the level is open, so it is kept or discarded
  // together with the via.
  if (kind != kNotFree) FrViaConvertNetConnToFree(route.net, kind, kCornerFreeVia);
  commitHandEdit(level);
  if (kind != kNotFree) MzFrViaUpdateNet(route.net), UrObjInvalidate();
  return true;
}

// Tries each via in the corner itself, so corner k is left with the last one tried. The caller has
// to set the via it wants afterwards, as viaInstall does.
std::vector<int> viasThatFit(DbConn& route, int k) {
  const bool hasList = route.net > 0 && (NetGetPtr(route.net)->flags & kNetViaList);
  const std::vector<int> listed = hasList ? viasOfNet(route.net) : std::vector<int>{};
  const int present = route.corner[k].via;
  std::vector<int> vias;
  for (int via = 1; via <= boardHeader().viaPadstackCount; ++via) {
    // The via must exist on both layers that meet at the corner. An empty list of the net sets no
    // limit, even if the net's flag is on.
    if (!isPlainVia(via) || !isDefinedOn(via, route.corner[k - 1].layer) ||
        !isDefinedOn(via, route.corner[k].layer) ||
        (!listed.empty() && !std::ranges::count(listed, via)))
      continue;
    route.corner[k].via = uint8_t(via);
    // The via already there is offered without a trial. Outside the plain route tool there is no
    // trial either, as installEdit can still make room by shoving.
    if (via == present || Ui->tool != kRouteTool || wouldBeAccepted(route)) vias.push_back(via);
  }
  return vias;
}

// Needs at least one via, since the first is proposed when the current one is not among them.
// Gives 0 after Cancel.
int chooseVia(const std::vector<int>& vias) {
  dialogs::Form form(kViaChoice);
  form.note(LangStr(kViasThatFit));
  const int shown = std::ranges::count(vias, currentVia) ? currentVia : vias[0];
  form.combo(kViaList, ud::kDropDownList, dialogs::Form::kListWidth,
             NameStr(ThruGetPtr(shown)->name));
  for (const int via : vias) form.addEntry(kViaList, NameStr(ThruGetPtr(via)->name), via);
  int chosen = shown;
  return form.run([&] { chosen = form.listValue(kViaList).value_or(shown); }) ? chosen : 0;
}

// Picks the most telling reason: no layer has a test point padstack at all, the net's own rule
// yields none, or just this layer has none.
bool refuseForLackOfTestPoint(int net) {
  bool hasAny = false;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) hasAny |= tpPadstack(layer) != 0;
  return refuse(!hasAny ? kNoTestPoints : tpNetHasRule(net) ? kNoneForNet : kNoneForLayer);
}

}  // namespace

int UrViaGetCurrent() { return currentVia; }

// Takes the number unchecked; UrAddVia tests its range before use.
void UrViaSetCurrent(int via) { currentVia = via; }

bool UrAddVia(bool isFree) {
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  const std::vector<int> listed = viasOfNet(route->net);
  // A via listed for the net goes before the current one, whatever was chosen last.
  const int via = listed.empty() ? currentVia : listed[0];
  if (via < 1 || via > boardHeader().viaPadstackCount) return refuse(kViaNotAdded);

  // Two corners leave no inner one to carry a via. For a free via a second corner is made on top
  // of the first: corners 0 and 1 become 0, 1 and 2, with 0 and 1 at one place, and innerCorner
  // then gives 1.
  if (route->cornerCount == 2) {
    if (!isFree) return refuse(kCornerFirst);
    if (!insertCorner(*route, 0, placeOf(route->corner[0]))) return false;
    route->corner[1].flags |= route->corner[0].flags & kCornerLocked;
    // The new segment without length gets the active layer, so that the via has a routed layer on
    // one side.
    route->corner[0].layer = uint8_t(Ui->layer);
  }
  int k = innerCorner(*route);
  if (k == 0) return refuse(kNoCorner);
  const int change = layerChangeNear(*route, k);
  // An ordinary via needs a layer change at the corner or beside it. A free via may stay where the
  // layer remains the same.
  if (change == 0 && !isFree) return refuse(kNoLayerChange);
  if (change != 0) k = change;
  if (!isInRoutingArea(placeOf(route->corner[k]))) return refuse(kOutsideMap);
  // A via missing on the entering layer is refused with both names; one missing on the leaving
  // layer gets the general message below.
  if (const int layer = route->corner[k - 1].layer; !isDefinedOn(via, layer))
    return refuse(messageText(kUndefinedOnLayer, NameStr(ThruGetPtr(via)->name),
                              NameStr(LevGetPtr(layer)->name))
                      .c_str());
  return (isDefinedOn(via, route->corner[k].layer) &&
          viaInstall(*route, k, via, isFree ? kAsFreeVia : kNotFree)) ||
         refuse(kViaNotAdded);
}

bool AddTestPoint() {
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  const int entering = std::max(MzGoal.crn1Index - 1, 0);
  // If the entering segment is unrouted, the active layer decides which padstack is taken.
  const int layer = route->corner[entering].layer ? route->corner[entering].layer : Ui->layer;
  // A net with its own rule has its padstack picked for the entering segment; other nets take the
  // default of the layer.
  const int padstack =
      tpNetHasRule(route->net) ? tpPadstackPick(route.get(), entering) : tpPadstack(layer);
  if (padstack == 0) return refuseForLackOfTestPoint(route->net);
  if (padstack > boardHeader().viaPadstackCount) return false;
  const int k = innerCorner(*route);
  if (k == 0) return refuse(kNoCorner);
  const Point place = placeOf(route->corner[k]);
  if (!isInRoutingArea(place)) return refuse(kOutsideMap);
  if (!isDefinedOn(padstack, layer)) return refuse(kTestPointNotOnLayer);
  if (tpOverComp(place.x, place.y, padstack)) return refuse(kUnderComponent);
  return viaInstall(*route, k, padstack, kAsTestPoint) || refuse(kTestPointRefused);
}

bool UrViaSelect() {
  const ScratchConn route;
  ConnGet(MzGoal.connIndex, route.get());
  if (innerCorner(*route) == 0) return refuse(kNoCorner);
  const int k = layerChangeNear(*route, innerCorner(*route));
  if (k == 0) return refuse(kNoLayerChange);
  if (!isInRoutingArea(placeOf(route->corner[k]))) return refuse(kOutsideMap);
  const std::vector<int> vias = viasThatFit(*route, k);
  if (vias.empty()) return refuse(kNoViaFits);
  const int via = chooseVia(vias);
  // The dialog has run in between, so the held connection is checked again before anything is put.
  if (via == 0 || !readyForStep()) return false;
  // The choice is remembered before the install, so it stays current even if the via is refused
  // here.
  currentVia = via;
  if (!viaInstall(*route, k, via, kNotFree)) return refuse(kViaRefused);
  CursorToBoardPoint(route->corner[k].x, route->corner[k].y);
  return true;
}
