// The options of the fan-out, and what starts it: for the board, the view, one component, or
// because a routing strategy asks for it.
#include <algorithm>
#include <climits>

#include "editor/base/grid_doubling.h"
#include "editor/base/lookups.h"
#include "editor/clearances/board_index.h"
#include "editor/dialogs/fanout/dispersion.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/free_vias/free_via_defaults.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/free_vias/free_vias.h"
#include "editor/pour/pour.h"
#include "editor/router/room.h"
#include "editor/router/router_state.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/left_to_planes.h"

namespace dialogs {

namespace {

using namespace texts::fanout;

// ---------------------------------------------------------------- options

/// The boxes for one class of nets.
struct NetBoxes {
  // The id of the frame, then those of four check boxes in the order of on, lock, share and free,
  // which the two constants below have to follow.
  int group, on, lock, share, free;
};
constexpr NetBoxes kPlaneBoxes{kPlaneNets, kFanOutPlanePins, kLockPlaneFanout, kSharePlaneVias,
                               kFreePlaneVias};
constexpr NetBoxes kSignalBoxes{kSignalNets, kFanOutSignalPins, kLockSignalFanout, kShareSignalVias,
                                kFreeSignalVias};

/// A board that allows no direction has never had settings.
FanoutSettings completedSettings() {
  constexpr double kUsualDistance = 0.3;  // inches
  FanoutSettings settings = fanoutSettings();
  // Ids of padstacks start at 1; 0 is what readVia() takes for a name that was not found.
  if (settings.via == 0) settings.via = 1;
  // Only a board without either direction gets the defaults, and it keeps its two choices about
  // free vias. Planes start locked and unshared, signals unlocked and shared.
  if (!settings.inside && !settings.outside) {
    settings.plane = {true, true, false, settings.plane.freeVias};
    settings.signal = {true, false, true, settings.signal.freeVias};
    settings.disablePlaneNets = settings.inside = settings.outside = true;
    // Adding 0.49999 before the cut rounds to the nearest unit: at 0.001 inch a unit, 0.3 inch
    // gives 300.49999 and so 300, even if the division falls a hair short.
    settings.distance = truncated(kUsualDistance / boardHeader().baseUnitInches + 0.49999);
  }
  storeFanoutSettings(settings);
  return settings;
}

void describeNets(Form& form, const NetBoxes& boxes, const FanoutSettings::OfNets& nets) {
  form.box(boxes.on, nets.on);
  form.box(boxes.lock, nets.lock);
  form.box(boxes.share, nets.shareVias);
  form.box(boxes.free, nets.freeVias);
}

FanoutSettings::OfNets readNets(const Form& form, const NetBoxes& boxes) {
  return {form.isChecked(boxes.on), form.isChecked(boxes.lock), form.isChecked(boxes.share),
          form.isChecked(boxes.free)};
}

// Sharing is open only while the class is fanned out and its free vias are off, so a click on
// either of those two boxes has to come through here again.
void followBoxes(Form& form) {
  for (const NetBoxes& boxes : {kPlaneBoxes, kSignalBoxes}) {
    const bool isOn = form.isChecked(boxes.on);
    form.enable(boxes.lock, isOn);
    form.enable(boxes.free, isOn);
    form.enable(boxes.share, isOn && !form.isChecked(boxes.free));
  }
  form.enable(kDisablePlaneNets, form.isChecked(kPlaneBoxes.on));
}

// The order of the checks matters: the padstack is looked up only once its id is known to lie
// between 1 and the number of vias. Each refusal has to end the reading.
int readVia(const Form& form) {
  const int via = ThruFind(form.text(kVia).c_str());
  if (via == 0) refuse(kVia, kNoSuchVia);
  if (via > boardHeader().viaPadstackCount) refuse(kVia, kNoVia);
  if (ThruGetPtr(via)->flags & kPadstackTestPoint) refuse(kVia, kIsTestPoint);
  if (!isDefinedAnywhere(via)) refuse(kVia, kViaUndefined);
  return via;
}

FanoutSettings readSettings(const Form& form) {
  FanoutSettings settings{};
  settings.plane = readNets(form, kPlaneBoxes);
  settings.signal = readNets(form, kSignalBoxes);
  if (settings.signal.freeVias) {
    confirm(kSignalBoxes.free, LangStr(kFreeViasStay));
  }
  if (!settings.plane.on && !settings.signal.on) refuse(kPlaneBoxes.on, kNothingToDo);
  settings.disablePlaneNets = form.isChecked(kDisablePlaneNets);
  settings.inside = form.isChecked(kInside);
  settings.outside = form.isChecked(kOutside);
  // Settings without a direction must not be stored: completedSettings() would take the board for
  // one that was never set up and put its defaults over them. A distance of 0, in contrast,
  // passes.
  if (!settings.inside && !settings.outside) refuse(kInside, kNoDirection);
  const std::optional<int> distance = form.length(kDistance, kNoDistance);
  if (!distance) refuse(kDistance, kNeedsDistance);
  if (*distance < 0) refuse(kDistance, kNegativeDistance);
  settings.distance = *distance;
  settings.via = readVia(form);
  settings.onlyThatVia = form.isChecked(kOnlyThatVia);
  return settings;
}

// ---------------------------------------------------------------- running it

struct Outcome {
  bool isComplete, hasPlaneErrors;
};

// The common path of every command here. Settings are completed first, for their effect on the
// board alone, so that a fan-out works even if the options were never opened. An empty list of
// components is passed on as it is.
Outcome fanOut(const std::vector<int>& components) {
  completedSettings();
  const BusyCursor busy;
  UClearKeyStates();
  MzQTreeInit();
  Dispersion dispersion;
  const bool isComplete = dispersion.run(components);

  UStatusSetPrefix(LangStr(kLookingForTwins));
  UStatusText("");
  // The tree is set up anew after the run, and the update of the free vias has to happen before it
  // is closed.
  MzQTreeInit();
  MzFrViaUpdate();
  MzQTreeClose();
  UStatusSetPrefix("");
  UStatusText("");
  UrObjInvalidate();
  GeoFollowBoard();  // so that the views show what the planes join now
  ViewRepaintAll();
  return {isComplete, dispersion.hasPlaneErrors()};
}

// True for a net without pins too, so a plane net that has none counts as fully joined.
bool allPinsReachPlanes(int net) {
  return std::ranges::all_of(pinsOfNet(net), [net](Pin pin) { return reachesPlane(pin, net); });
}

/// A net is left to the planes for as long as all its pins reach one: a pour of another net may
/// have parted it. What a person has switched off stays off.
void disablePlaneNets(bool takesMore) {
  // Held for its lifetime; nothing in the loop names it.
  const IndexedBoard withViasInPads;
  for (int id = 1; id <= recordCount(kKindNet); ++id) {
    DbNet net = *NetGetPtr(id);
    const bool wasLeft = net.flags & kNetLeftToPlanes;
    // Not selectable without the mark of the planes means that a person did it, and such a net is
    // passed over. One that carries the mark is looked at even if no more are to be taken, so that
    // it can be given back.
    const bool mayBeLeft = wasLeft || (takesMore && !(net.flags & kNetNotSelectable));
    // Only a change is written. A marked net whose pins all reach a plane stays as it is; if one
    // pin no longer does, both bits go. An unmarked net gets both once all its pins reach.
    if (!isPlaneNet(id) || !mayBeLeft || allPinsReachPlanes(id) == wasLeft) continue;
    constexpr int kLeft = kNetNotSelectable | kNetLeftToPlanes;
    net.flags = int16_t(wasLeft ? net.flags & ~kLeft : net.flags | kLeft);
    NetPut(id, &net);
  }
}

bool fanOutBoard() {
  const Outcome outcome = fanOut(fanoutRank());
  if (!outcome.isComplete) return false;
  const bool isAsked = fanoutSettings().disablePlaneNets;
  // Runs even when the option is off or planes had errors: then no net is added, but those that
  // lost their plane are still released. After an incomplete run the nets are not touched at all.
  disablePlaneNets(isAsked && !outcome.hasPlaneErrors);
  if (isAsked && outcome.hasPlaneErrors) UMessage(LangStr(kNetsStayEnabled));
  return true;
}

/// Each pin is an edit of its own; to the person the whole run is one. Saving for that may shift
/// and renumber the board before the work begins.
template <class Work>
void asOneUndo(Work work) {
  // The push needs its pop after the work. What the work returns is dropped, so a caller that
  // needs the result cannot go through here.
  AltPushUndoFile(gridDoubled);
  work();
  AltPopUndoFile();
  enableUndo();
}

// ---------------------------------------------------------------- picking a component

/// The current layer if the pad is on it, else its first routing layer; 0 none.
int layerOfPad(int padstack) {
  // The test for a layer above 0 has to come first, since the current layer is passed in unchecked
  // and is then used for a lookup.
  const auto carries = [&](int layer) {
    return layer > 0 && (LevGetPtr(layer)->flags & kLayerRouting) && ThruIsDefined(padstack, layer);
  };
  if (carries(Ui->layer)) return Ui->layer;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (carries(layer)) return layer;
  return 0;
}

/// How far the point is from the middle of the pad that it lies on; INT_MAX beside it.
int distanceOnPad(const DbComp& component, int id, int number, Point at) {
  DbSymPad pad;
  PadRect box;
  SymGetPad(&component, number, &pad);
  const int layer = layerOfPad(pad.padstack);
  if (layer == 0) return INT_MAX;
  CompPadLoc(id, number, layer, &pad, &box);
  // The box is the first sieve; the radius then cuts off its corners. Both tests use the place
  // that CompPadLoc has filled in for the placed component.
  if (DistPointRect(at.x, at.y, box.xMin, box.yMin, box.xMax, box.yMax) > 0) return INT_MAX;
  const int distance = DistPointPoint(at.x, at.y, pad.x, pad.y);
  if (distance > ThruGetRadius(pad.padstack, layer, component.rotation, nullptr)) return INT_MAX;
  // One unit more for a pad that is not on the current layer breaks ties: of two pads 5 away, the
  // one on the current layer counts 5 and the other 6.
  return distance + (layer != Ui->layer);
}

int componentAt(Point at) {
  int nearest = 0, least = INT_MAX;
  for (int id = 1; id <= recordCount(kKindComponent); ++id) {
    const DbComp& part = *CompGetPtr(id);
    if (part.flags & kCompNotPlaced || part.cluster != 0 || part.footprint == 0) continue;
    if (DistPointRect(at.x, at.y, part.xMin, part.yMin, part.xMax, part.yMax) > 0) continue;
    for (int pad = 1; pad <= SymPads(part.footprint); ++pad) {
      const int distance = distanceOnPad(part, id, pad, at);
      // Strictly less, so the lower id wins a tie, and INT_MAX for a miss can't replace the
      // initial 0.
      if (distance < least) least = distance, nearest = id;
    }
  }
  return nearest;
}

int pickChoice(int command) {
  switch (command) {
    case IDM_SELECT:
    case IDM_EXTEND:
      // The component is found before the undo file is pushed, and a plain id could be wrong after
      // that. FollowedId is therefore read only inside the work.
      if (const FollowedId component{kKindComponent, componentAt({Ui->mouseX, Ui->mouseY})}) {
        asOneUndo([&] { fanOut({component}); });
      } else {
        UBeep();
      }
      // fanOut() has cleared the prefix of the status line, so the prompt is put back; the choice
      // stays in force for the next component until it is let go.
      [[fallthrough]];
    case IDM_INIT:
      UStatusSetPrefix(LangStr(kSelectComponent));
      UStatusText("");
      return 1;
    case IDM_MOUSE_MOVE:
      USetCursor(kCursorIdle);
      UiUpdateStatus();
      return 1;
    case IDM_LET_GO:
      Mode.choice = nullptr;
      UStatusSetPrefix("");
      WinRedrawAll();
      return 1;
    default:
      return 0;
  }
}

// ---------------------------------------------------------------- for the strategies

/// Calls visit(word) for the passes that still ask for a fan-out; whether there was one.
template <class Visit>
bool forEachRequest(Visit visit) {
  constexpr int kLastStrategy = 8, kLastPass = 4;
  bool any = false;
  for (int entry = 1; entry <= kLastStrategy; ++entry) {
    DbSf strategy;
    KindGet(kKindRoutingStrategy, entry, &strategy);
    for (int pass = 1; pass <= kLastPass; ++pass) {
      int16_t& word = strategy.passFlags[pass];
      // All three bits are compared at once: fan-out and enabled must be set, done must be clear.
      if ((word & (kPassFanout | kPassEnabled | kPassDone)) != (kPassFanout | kPassEnabled))
        continue;
      any = true;
      // The visitor gets the word by reference, and the strategy is stored only if it returns
      // true.
      if (visit(word)) KindPut(kKindRoutingStrategy, entry, &strategy);
    }
  }
  return any;
}

}  // namespace

}  // namespace dialogs

using namespace dialogs;

int UiFanoutOptions() {
  const FanoutSettings before = completedSettings();
  Form form(kTitle);
  form.group(kPlaneBoxes.group, [&] {
    describeNets(form, kPlaneBoxes, before.plane);
    form.box(kDisablePlaneNets, before.disablePlaneNets);
  });
  form.group(
      kSignalBoxes.group, [&] { describeNets(form, kSignalBoxes, before.signal); }, 1, kSameRow);
  form.group(kDirections, [&] {
    form.box(kInside, before.inside);
    form.box(kOutside, before.outside, 1, kSameRow);
  });
  form.column([&] {
    // The stored id may exceed the number of vias the board has now; the first via then stands in.
    const int via = before.via <= boardHeader().viaPadstackCount ? before.via : 1;
    form.lengthEdit(kDistance, before.distance);
    form.combo(kVia, ud::kDropDown | ud::kSorted, Form::kListWidth, NameStr(ThruGetPtr(via)->name));
    form.addPadstacks(kVia, kFreeVia);
  });
  form.box(kOnlyThatVia, before.onlyThatVia);
  for (const int event :
       {int{ud::kStart}, kPlaneBoxes.on, kPlaneBoxes.free, kSignalBoxes.on, kSignalBoxes.free})
    form.on(event, [&] { followBoxes(form); });
  return form.run([&] {
    const FanoutSettings settings = readSettings(form);
    storeFanoutSettings(settings);
    // Compared with the completed settings, so accepting the defaults unchanged does not mark the
    // board as modified.
    if (settings != before) markModified();
  });
}

int UiFanoutBoard() {
  UEndCommand();
  asOneUndo(fanOutBoard);
  return 1;
}

void UiFanoutArea() {
  UEndCommand();
  asOneUndo([] { fanOut(fanoutRank(visibleArea())); });
}

void UiFanoutComponent() {
  UEndCommand();
  Mode.choice = pickChoice;
  pickChoice(IDM_INIT);
}

int UiFanoutSweeps() {
  // The first round only asks, as its visitor returns false. One fan-out of the board then serves
  // every request, and only a complete one marks them done; otherwise they stay open for the next
  // call.
  if (!forEachRequest([](int16_t&) { return false; })) return 1;
  if (!fanOutBoard()) return 0;
  forEachRequest([](int16_t& word) { return word |= kPassDone, true; });
  return 1;
}
