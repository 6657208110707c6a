// A picked pin, or its gate, waits for a partner. Those that fit light up; a click on any pin swaps
// the nets, after a question where the packages do not vouch for it.
#include <set>

#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/parts/pin_exchange.h"
#include "editor/placer/placer.h"
#include "editor/placer/room/outline.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/components/placing.h"
#include "editor/views/views.h"
#include "messages/placer.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/pin.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::pin_swap_mode;

using Trades = std::vector<PinTrade>;  ///< none: refused

bool swapsGates() { return Ui->tool == kGateSwapTool; }
int packageOf(Pin pin) { return latestComp(pin.component).package; }

/// Component 0 when the edit holds none.
Pin pickedPin() {
  // The picked pin is kept in the edit, with its pad number in key2. If several entries are
  // flagged, the last one counts.
  Pin picked;
  for (const AltView& entry : editEntries(kKindComponent))
    if (entry.flags & kAltPicked && entry.key2 > 0) picked = {entry.id, entry.key2};
  return picked;
}

/// With the picked pin itself.
std::set<Pin> choicesFor(Pin picked) {
  // For gates this looks at components of the same package that are neither locked nor fixed; for
  // pins only at the picked pin's own component.
  std::set<Pin> choices{picked};
  const DbPackPin mine = packagePin(picked);
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& other = latestComp(id);
    const bool isOffered = swapsGates() ? other.package == packageOf(picked) &&
                                              !(other.flags & (kCompLocked | kCompFixed))
                                        : id == picked.component;
    // A component that is not offered counts as having no pads, so the loop does not run for it.
    for (int pin = isOffered ? styleOf(other).pads : 0; pin >= 1; --pin) {
      const DbPackPin its = packagePin({id, pin});
      // Group 0 means that the pin belongs to no group, so two pins with 0 do not match.
      if (swapsGates() ? mine.gateGroup != 0 && mine.gateGroup == its.gateGroup
                       : areInterchangeable(mine, its))
        choices.insert({id, pin});
    }
  }
  return choices;
}

/// A line between two of them is drawn for the first only.
void drawPinConns(Pin pin, const std::set<Pin>& choices, int mode) {
  // If pads 2 and 5 of one component are both choices and joined, the line is drawn for 2 and
  // skipped for 5, since 2 comes before 5 and is in the set.
  const auto isDrawnHere = [&](Pin from, Pin to) {
    const Pin other = from == pin ? to : from;
    return (from == pin || to == pin) && !(other < pin && choices.contains(other));
  };
  // The placement window shows the connections as pairs; other windows draw the connections
  // themselves.
  if (Ui->kind == kPlaceWindow) {
    const Scratch<PairList> list;
    PairPinCollect(pin.component, pin.pad, list.get());
    const auto end =
        std::remove_if(list->pair, list->pair + list->count, [&](const RatsnestPair& p) {
          return !isDrawnHere({p.fromComp, p.fromPin}, {p.toComp, p.toPin});
        });
    // remove_if only moves the kept pairs to the front, so the count has to shrink with them.
    list->count = int16_t(end - list->pair);
    return DrawPairLines(list.get(), mode);
  }
  for (int id = ConnCompFirst(pin.component); id != 0; id = ConnCompNext(pin.component, id)) {
    const DbConn& c = *ConnGetPtr(id);
    if (isDrawnHere({c.fromComp, c.fromPin}, {c.toComp, c.toPin}))
      DrawConnPart(&c, mode == kDrawErase, 0, c.cornerCount - 1, mode == kDrawHighlight);
  }
}

// The choices are worked out anew at each call. To erase what was lit, it must run before the nets
// change.
void drawAllChoices(Pin picked, int mode) {
  const std::set<Pin> choices = choicesFor(picked);
  for (const Pin pin : choices) {
    DrawCompPad(pin.component, &latestComp(pin.component), pin.pad, mode, 0);
    drawPinConns(pin, choices, mode);
  }
  PairLinesFree();
}

// All are erased before any is drawn again, so that erasing one cannot wipe a neighbour already
// restored.
void hideChoices(Pin picked) {
  drawAllChoices(picked, kDrawErase);
  drawAllChoices(picked, kDrawNormal);
}

/// The pad nearest to the pointer; pin 0 when there is none.
Pin pickSwap() {
  // partnerAtPointer has beeped already when it finds no component. The beep further down is for a
  // component without a pad to take.
  Pin nearest{partnerAtPointer(), 0};
  if (nearest.component == 0) return nearest;
  const DbComp& component = latestComp(nearest.component);
  // Counts down with a strict test, so of equally near pads the one with the highest number wins.
  for (int pin = styleOf(component).pads, least = INT_MAX; pin >= 1; --pin) {
    const Point at = padPlace(component, pin);
    const int distance = DistPointPoint(at.x, at.y, Ui->mouseX, Ui->mouseY);
    if (distance < least) least = distance, nearest.pad = pin;
  }
  if (nearest.pad == 0) UBeep();
  return nearest;
}

// Returns the empty list that doSwap takes as a refusal, so each check can tell its reason and
// leave in one statement.
Trades refused(int message) {
  UStatusBeep(LangStr(message));
  return {};
}

// The question comes last, so that nobody is asked about a swap that would be refused anyway.
// Gates of the same package are swapped without it.
Trades gateTrades(Pin a, Pin b) {
  if (packageOf(a) == 0 || packageOf(b) == 0) return refused(kNoPackage);
  const DbPackPin mine = packagePin(a), its = packagePin(b);
  if (a.component == b.component && mine.gateName == its.gateName) return refused(kSamePin);
  if (mine.gateGroup == 0 || mine.gateGroup != its.gateGroup) return refused(kOtherGateGroup);
  const std::optional<Trades> trades = mapGate(a, b);
  if (!trades) return refused(kPinsDoNotMatch);
  if (!changesNets(*trades)) return refused(kSameNets);
  const bool agreed = packageOf(a) == packageOf(b) || UAskOkCancel(LangStr(kAskOtherPackage));
  return agreed ? *trades : Trades{};
}

Trades pinTrades(Pin a, Pin b) {
  if (a == b) return refused(kSamePin);
  const Trades trades{{a, b}};
  if (!changesNets(trades)) return refused(kSameNets);
  const bool areEqual =
      a.component == b.component && areInterchangeable(packagePin(a), packagePin(b));
  // A missing package is asked about first. With packages on both sides, interchangeable pins of
  // one component need no question, and other pairs do.
  const bool agreed = packageOf(a) == 0 || packageOf(b) == 0
                          ? UAskOkCancel(LangStr(kAskWithoutPackage))
                          : areEqual || UAskYesNo(LangStr(kAskUnlikePins));
  return agreed ? trades : Trades{};
}

bool mayLeaveCopper(const Trades& trades) {
  const std::string question = copperLeftBy(trades);
  return question.empty() || UAskOkCancel(question.c_str());
}

// Closes all levels of the edit, not just the top one. The picked pin goes with them, as this mode
// keeps it nowhere else.
void endMode() {
  while (AltGetDepth() > 0) AltPopKeepingUndo(0);
  PlTreeClose();
  PairClose();
  placeEdit.pickCount = 0;
  Mode.choice = nullptr;
  Ui->followsPointer = true;
  USetCursor(kCursorIdle);
  WinRedraw(0);
}

void doSwap(Pin picked, Pin partner) {
  const Trades trades = swapsGates() ? gateTrades(picked, partner) : pinTrades(picked, partner);
  if (!trades.empty() && mayLeaveCopper(trades)) {
    // Must precede updateConnections: the lit lines can be erased only while the connections are
    // still those that were drawn.
    hideChoices(picked);
    // The picked component is in the edit already, since pickedPin found it there. The partner has
    // to join it before the connections are updated.
    putInEdit(kKindComponent, partner.component, &latestComp(partner.component), 0);
    updateConnections(trades);
    UpRestartDrag();
  }
  // Reached after a refusal or a declined question too, so a click on a pad ends the mode in any
  // case.
  endMode();
}

}  // namespace

int UpSwap(int command) {
  const Pin picked = pickedPin();
  if (picked.component == 0) return 0;
  switch (command) {
    // Serves both to start the mode and to light the choices again after a repaint.
    case IDM_EXPOSE:
      drawAllChoices(picked, kDrawHighlight);
      Ui->followsPointer = false;
      Mode.choice = UpSwap;
      UStatusTextHold(LangStr(kClickPartner));
      [[fallthrough]];
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorArrow);
      return 1;
    case IDM_SELECT:
    case IDM_EXTEND:
      // A click that finds no pad leaves the mode waiting for another.
      if (const Pin partner = pickSwap(); partner.pad != 0) doSwap(picked, partner);
      return 1;
    case IDM_LET_GO:
      endMode();
      return 1;
    case IDM_RELEASE:
      hideChoices(picked);
      return 1;
    case cmd::kSwap:
    case cmd::kFirstLayer:
      UStatusBeep(LangStr(kClickPartner));
      return 1;
    default:
      return 0;
  }
}
