// The smaller dialogs for obstacles: how they are filled, what they belong to, and their selection.
#include <utility>

#include "editor/dialogs/drawing/obstacle_fields.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/library/library_manager.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/drawn_copper.h"

namespace dialogs {

namespace {

using namespace texts::obstacle_options;
using texts::obstacle_fields::kKindList;
using texts::obstacle_fields::kObstacleLayer;
using texts::obstacle_fields::kObstacleName;

constexpr Option kFills[] = {
    {kLines, kFillHatched}, {kCrossHatched, kFillCrossHatched}, {kSolid, kFillSolid}};
constexpr int kSteepestAngle = 180;
constexpr int kLibraryComponent = 1;  ///< shows the footprint that is being edited

// ---------------------------------------------------------------- filling

void initPourDialog(Form& form, const ObstacleEdit& edit) {
  const DbObs& shown = edit.record();
  const int fill = shown.fill == kFillDefault ? int{kFillSolid} : shown.fill;
  // Hatching needs a distance between its lines, so a pitch below 1 is shown as the routing grid.
  // A solid fill keeps what it has.
  const bool needsPitch = shown.fillPitch < 1 && fill != kFillSolid;
  form.radioGroup(kFillDialog, kFills, fill, edit.count(), kThreeInRow);
  form.lengthEdit(kPitch, needsPitch ? boardHeader().routingGrid : shown.fillPitch, edit.count());
  form.numberEdit(kAngle, shown.fillAngle, edit.count(), kSameRow);
}

void pourEndDialog(const Form& form, const ObstacleEdit& edit) {
  const auto pitch = form.size(kPitch, kNoPitch);
  const auto angle = form.number(kAngle, 0, kSteepestAngle, LangStr(kAngleRange));
  // Whatever was left open falls back to each obstacle's own value. The angle has been held to 0
  // to 180 and so fits into its byte.
  edit.apply([&](const AltView&, DbObs& obstacle) {
    obstacle.fill = uint8_t(form.chosen(kFills).value_or(obstacle.fill));
    obstacle.fillPitch = pitch.value_or(obstacle.fillPitch);
    obstacle.fillAngle = uint8_t(angle.value_or(obstacle.fillAngle));
  });
}

// ---------------------------------------------------------------- attaching

void initAttachDialog(Form& form, const ObstacleEdit& edit) {
  const bool isInLibrary = LibManUsesOwnDb();
  const int component = placingComponent(edit.entry(), edit.record().owner);
  const int pad = tiedPinOf(edit.record());
  if (!isInLibrary) {
    form.group(kAttachDialog,
               [&] { form.edit(kComponent, 20, componentName(component), edit.count()); });
  }
  form.group(kPinDialog, [&] {
    form.radio(kNotTied, pad == 0, edit.count());
    form.radio(kTied, pad != 0, edit.count());
    form.edit(kPin, 20, compPadPinName(isInLibrary ? kLibraryComponent : component, pad),
              edit.count());
  });
}

/// 0 is the board; nothing leaves each obstacle where it belongs.
std::optional<int> readOwner(const Form& form, bool isOne) {
  if (LibManUsesOwnDb()) return {};  // what left the footprint there would not be saved
  const std::string name = form.text(kComponent);
  // With several obstacles an empty field says nothing about where they belong, so they stay. For
  // a single one it means the board, as a dash does.
  if (name.empty() && !isOne) return {};
  if (name.empty() || name.starts_with('-')) return 0;
  const int component = findTyped(CompFind, name);
  if (component == 0) refuse(kComponent, kNoSuchComponent);
  return component;
}

int readPad(const Form& form, int component) {
  if (LibManUsesOwnDb()) component = kLibraryComponent;
  // Component 0 is the board, which has no pins to tie to.
  if (component == 0) refuse(kComponent, kPinNeedsComponent);
  if (form.text(kPin).empty()) refuse(kPin, kPinNeedsName);
  const int pad = compPadByPinName(component, form.text(kPin));
  if (pad == 0) refuse(kPin, kNoSuchPin);
  return pad;
}

/// It stays where it lies on the board.
void changeOwner(AltView& entry, DbObs& obstacle, int component) {
  const int before = placingComponent(entry, obstacle.owner);
  DbComp placed;
  // An obstacle of a component is stored in that component's own coordinates, so it is first
  // brought out to the board and then into the new component. The way in undoes the shift before
  // the turn, which takes two calls. With a component at (100, 50) turned by 90 degrees, the board
  // point (100, 60) becomes (0, 10) and then (10, 0).
  if (before != component && before != 0) {
    AltGet(kKindComponent, before, &placed);
    ObsRotate(&obstacle, placed.x, placed.y, placed.rotation);
  }
  if (before != component && component != 0) {
    AltGet(kKindComponent, component, &placed);
    ObsRotate(&obstacle, -placed.x, -placed.y, 0);
    ObsRotate(&obstacle, 0, 0, -placed.rotation);
  }
  // The owner is the negated component, 12 being stored as -12, and 0 is the board. The entry's
  // turn is set along with it.
  obstacle.owner = int16_t(-component);
  entry.turn = int16_t(component);
}

void acceptAttachment(const Form& form, const ObstacleEdit& edit) {
  const std::optional<int> owner = readOwner(form, edit.count() == 1);
  // When neither button is on, as with a mixed selection, a typed pin name is enough to ask for
  // tying.
  const bool ties = form.isChecked(kTied) || (!form.isChecked(kNotTied) && form.typed(kPin));
  bool mayLoseNets = false;
  edit.apply([&](AltView& entry, DbObs& obstacle) {
    const int placing = placingComponent(entry, obstacle.owner);
    const bool isTied = tiedPinOf(obstacle) && !form.isChecked(kNotTied);
    // A tied obstacle keeps its pad while the pin field is untouched and its component stays the
    // same. Under another component the pin must be looked up again by name, since its pad may
    // have a different number there.
    const bool keepsPin = isTied && !form.isTouched(kPin) &&
                          (LibManUsesOwnDb() || owner.value_or(placing) == placing);
    if ((ties || isTied) && !keepsPin) {
      const int pad = readPad(form, owner.value_or(placing));
      // Tying overwrites a real net, so it asks first, but only once for all the obstacles of this
      // OK.
      if (obstacle.net > 0 && !std::exchange(mayLoseNets, true)) confirm(kPin, LangStr(kLosesNet));
      // A tie is kept in the net field as the negated pad: pad 3 becomes -3.
      obstacle.net = int16_t(-pad);
    }
    if (form.isChecked(kNotTied) && tiedPinOf(obstacle)) obstacle.net = kNoNet;
    if (owner) changeOwner(entry, obstacle, *owner);
  });
}

}  // namespace

// An owner of 0 or below is the negated component, so -12 gives 12 and the board gives 0. A
// positive owner is a footprint, which may be placed more than once; the entry's turn then names
// the component, and without one the first that CompSymNext finds is taken.
int placingComponent(const AltView& entry, int owner) {
  if (owner <= 0) return -owner;
  return entry.turn > 0 ? entry.turn : CompSymNext(0, owner);
}

void runPourOptionsDialog(const ObstacleEdit& edit) {
  Form form(kFillDialog);
  initPourDialog(form, edit);
  form.run([&] { pourEndDialog(form, edit); });
}

void runAttachDialog(const ObstacleEdit& edit) {
  Form form(LibManUsesOwnDb() ? kPinDialog : kAttachDialog);
  initAttachDialog(form, edit);
  form.run([&] { acceptAttachment(form, edit); });
}

}  // namespace dialogs

int UeObsSelect() {
  using namespace dialogs;
  Form form(kSelectDialog);
  form.edit(kObstacleName, 20, "");
  describeKindList(form, {});
  form.layerList(kObstacleLayer, {});
  return form.run([&] {
    const std::string pattern = form.text(kObstacleName);
    const auto kind = form.listValue(kKindList), layer = form.listValue(kObstacleLayer);
    const auto matches = [&](int, const DbObs& obstacle) {
      // A kind or layer that was not chosen is replaced by the obstacle's own, so that it fits
      // whatever is there.
      return fitsPattern(NameStr(obstacle.name), pattern) &&
             kind.value_or(obstacle.kind) == obstacle.kind &&
             layer.value_or(obstacle.layer) == obstacle.layer;
    };
    // The refusal points at the name even when it was the kind or layer that ruled everything out.
    if (!putMatches<DbObs>(kKindObstacle, matches)) refuse(kObstacleName, kNoneMatches);
  });
}
