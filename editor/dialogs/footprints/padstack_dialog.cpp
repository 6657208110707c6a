// The pads of padstacks, layer by layer. An entry's key2 tells which layers are meant: 0 all, -1
// those that are marked, else that one.
#include "editor/dialogs/footprints/padstack_fields.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::padstack_dialog;
using namespace texts::padstack_fields;
using texts::shared::kJumperPadstackName;

// One bit for each value that can be asked for, so masks combine: the five pad columns make 0x3E,
// and kWholeRow adds bit 0x01, which no pad column has.
enum Column {
  kShapeColumn = 0x02,
  kWidthColumn = 0x04,
  kHeightColumn = 0x08,
  kOffsetXColumn = 0x10,
  kOffsetYColumn = 0x20,
  kWholePad = 0x3E,
  kWholeRow = 0x3F,
};

using PadstackEdit = RecordEdit<DbThru>;

// Vias hold the lowest numbers, from 1 up to the count in the header. 0 passes as well, and
// thruTwinSync counts on that when the board has no jumpers.
bool isVia(int padstack) { return padstack <= boardHeader().viaPadstackCount; }

// Gives the layers in ascending order, or none when key2 is negative and nothing is marked. The
// marks are read from the record handed in, so this has to run before they are cleared.
std::vector<int> layersMeant(const AltView& entry, const DbThru& padstack) {
  std::vector<int> layers;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    const bool isMarked = padstack.level[layer].flags & kPadSelected;
    if (entry.key2 < 0 ? isMarked : entry.key2 == 0 || entry.key2 == layer) layers.push_back(layer);
  }
  return layers;
}

/// What the edit holds, all told.
struct Survey {
  // Summed over the entries: two padstacks with three layers each make 6.
  int layers = 0;
  int wholePadstacks = 0;
  bool hasHoles = false;  ///< they are round
  // Stays 1 when no entry means a layer, so there is still a level to read from.
  int shownLayer = 1;

  // Runs from the last entry to the first, so that the first entry with a layer has the final say
  // on shownLayer.
  explicit Survey(const PadstackEdit& edit) {
    for (int place = edit.count() - 1; place >= 0; --place) {
      const std::vector<int> meant = layersMeant(edit.entry(place), edit.record(place));
      layers += int(meant.size());
      // An entry with key2 above 0 counts too if the board has just that one layer.
      wholePadstacks += std::ssize(meant) == boardHeader().layerCount;
      if (!meant.empty()) shownLayer = meant.front();
      for (const int layer : meant) {
        const bool isDrill = LevGetPtr(layer)->flags & kLayerDrill || layerName(layer) == "DRLDWG";
        // An entry for all layers takes in a drill layer as well, but must not limit the shapes of
        // the rest; only a drill layer that was meant by itself or by its mark does.
        hasHoles |= isDrill && edit.entry(place).key2 != 0;
      }
    }
  }
};

// ---------------------------------------------------------------- changing a pad

bool isSymmetric(int shape) {
  return shape == kShapeRound || shape == kShapeSquare || shape == kShapeThermal ||
         shape == kShapeAnnulus;
}

// A symmetric shape takes a single given size for both: width 50 with an empty height makes 50 by
// 50. Its offsets fall back to 0 and not to the present ones, so an off-centre pad can turn round
// without more typing. With neither size given the old ones stay, and 60 by 40 is then refused by
// checkSize.
PadSize wishedSize(const PadWish& wish, int shape, const PadSize& now) {
  if (!isSymmetric(shape)) {
    return {wish.width.value_or(now.width), wish.height.value_or(now.height),
            wish.x.value_or(now.x), wish.y.value_or(now.y)};
  }
  return {wish.width.value_or(wish.height.value_or(now.width)),
          wish.height.value_or(wish.width.value_or(now.height)), wish.x.value_or(0),
          wish.y.value_or(0)};
}

void checkSize(int shape, const PadSize& size) {
  if (size.height < 0) refuse(kPadHeight, kNegativeHeight);
  if (size.width < 0) refuse(kPadWidth, kNegativeWidth);
  // Sizes no longer matter without a shape, as reshape sets them to zero.
  if (shape == kShapeNone) return;
  if (isSymmetric(shape) && size.width != size.height) refuse(kPadHeight, kMustBeEven);
  if (isSymmetric(shape) && (size.x != 0 || size.y != 0))
    refuse(size.x != 0 ? kPadOffsetX : kPadOffsetY, kMustBeCentred);
  // The centre has to stay on the pad: a width of 60 allows offsets from -30 to 30. At 31 the left
  // edge would come out at -1.
  if (2 * std::abs(size.x) > size.width) refuse(kPadOffsetX, kOffsetXTooLarge);
  if (2 * std::abs(size.y) > size.height) refuse(kPadOffsetY, kOffsetYTooLarge);
  if (size.width == 0 || size.height == 0) refuse(size.width ? kPadHeight : kPadWidth, kNeedsSize);
}

/// False when nothing comes of it: without a shape there is no pad.
bool reshape(DbThruLev& pad, const PadWish& wish, bool ofVia) {
  // With left 10 and right 15, sizeOf gives width 25 and offset 2, from which the lines below
  // would make 10 and 14.
  if (wish.isMetBy(pad)) return true;  // edges that lie an odd length apart would not come back
  const int shape = wish.shape.value_or(pad.shape);
  // Leans on the numeric order of the shapes. The shape a via already has is tested too, once any
  // other field asks for a change.
  if (ofVia && shape > kShapeSquare) refuse(kShapes[0].id, kNoViaShape);
  PadSize size = wishedSize(wish, shape, sizeOf(pad));
  checkSize(shape, size);
  if (shape == kShapeNone) size = {};
  // Has to be worked out before the shape is overwritten. Taking a pad away counts as a result;
  // sizes for a pad that neither has nor gets a shape do not.
  const bool isPad = pad.shape != kShapeNone || shape != kShapeNone;
  pad.shape = uint8_t(shape);
  // Width 60 with offset 10 gives left 20 and right 40, from which sizeOf gets 60 and 10 again.
  pad.left = (size.width - 2 * size.x) / 2;
  pad.right = (size.width + 2 * size.x) / 2;
  pad.bottom = (size.height - 2 * size.y) / 2;
  pad.top = (size.height + 2 * size.y) / 2;
  return isPad;
}

/// On a board with jumpers the first via has a twin among the other padstacks, for their pads.
void thruTwinSync() {
  constexpr int kFirstVia = 1;
  bool hasJumpers = false;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    hasJumpers |= (LevGetPtr(layer)->flags & kLayerJumper) != 0;
  const int twin = hasJumpers ? ThruFind(LangStr(kJumperPadstackName)) : 0;
  // Leaves both when there are no jumpers, since twin is then 0, and when the name belongs to a
  // via.
  if (isVia(twin)) return;
  // The first via leads if AltGetObj finds it, whatever became of the twin; otherwise the twin is
  // copied to the via.
  const int from = AltGetObj(kKindPadstack, kFirstVia) ? kFirstVia : twin;
  const int to = from == twin ? kFirstVia : twin;
  DbThru model, follower;
  if (!AltGet(kKindPadstack, from, &model)) return;
  AltGet(kKindPadstack, to, &follower);
  // The follower keeps its own name and uid; apart from these and one flag it becomes a copy of
  // the model.
  model.name = follower.name;
  model.uid = follower.uid;
  // Pads are soldered, and vias are not: how each joins planes stays its own.
  model.flags &= ~kPadstackDirectToPlane;
  model.flags |= follower.flags & kPadstackDirectToPlane;
  putInEdit(kKindPadstack, to, &model, 0);
}

// The fields are read before any record is changed, so a rotation or size that cannot be read
// refuses at once. A refusal later on leaves before step.keep().
void thruEndDialog(const Form& form, const PadstackEdit& edit) {
  const std::optional<int> rotation = form.rotation(kRotation, kNoRotation);
  const PadWish wish(form);
  const FlagChange flags = form.flags(kPadstackBoxes), padFlags = form.flags(kNotInForceBox);
  bool hasPad = false, lacksPad = false;
  EditLevel step;
  AttributeEdit attributes;
  edit.changeEach([&](const AltView& entry, DbThru& padstack) {
    // Only turning the flag on is refused; a via that already has it can still be edited.
    if (isVia(entry.id) && (flags.set & ~padstack.flags & kPadstackNonPlated))
      refuse(kNonPlatedBox, kViasArePlated);
    flags.applyTo(padstack.flags);
    if (const auto name = edit.newName(form, kName)) {
      editRename({ThruFind, kName, kNameTaken}, *name, entry, padstack.name, padstack.uid,
                 attributes);
    }
    // Needs the marks, which are cleared only after this loop.
    for (const int layer : layersMeant(entry, padstack)) {
      DbThruLev& pad = padstack.level[layer];
      (reshape(pad, wish, isVia(entry.id)) ? hasPad : lacksPad) = true;
      padFlags.applyTo(pad.flags);
      pad.angle = int16_t(rotation.value_or(pad.angle));
    }
    // The marks served to choose the layers and must not stay in the changed record, or a later
    // entry for marked layers would take them up again.
    for (DbThruLev& pad : padstack.level) pad.flags &= ~kPadSelected;
  });
  // Refuses only when not a single pad came of it. If some layers have a shape and others have
  // none, the latter just stay without a pad.
  if (lacksPad && !hasPad) refuse(kPadWidth, kNeedsShape);
  // Comes after the changes, so that the twin gets the new values, and before keep(), so that both
  // belong to one step.
  thruTwinSync();
  step.keep();
  enableUndo();
}

// ---------------------------------------------------------------- the dialog

bool addsLayer(const PadstackEdit& edit) { return edit.hasNew() && edit.entry().key2 > 0; }

int titleOf(const PadstackEdit& edit, const Survey& survey) {
  if (edit.hasNew()) return addsLayer(edit) ? kNewLayerTitle : kNewTitle;
  return survey.layers == 1 ? kLayerTitle : kPadstackTitle;
}

// The name can be edited only for a new padstack or when exactly one is meant with all its layers;
// otherwise notes tell what is being edited. A new layer returns early and gets no flag boxes, so
// the flags of its padstack stay as they are.
void describeHead(Form& form, const PadstackEdit& edit, const Survey& survey) {
  const std::string name = NameStr(edit.record().name), layer = layerName(survey.shownLayer);
  if (addsLayer(edit)) {
    form.note(messageText(kPadstackIs, name));
    return form.edit(kLayerName, 20, layer);
  }
  const bool isOneWhole = edit.enable(kWholeRow) == 1 && survey.wholePadstacks == 1;
  if (edit.hasNew() || isOneWhole) {
    form.edit(kName, 20, name);
  } else if (survey.layers == 1) {
    form.note(messageText(kPadstackAndLayer, name, layer));
  } else {
    form.note(edit.count() > 1 ? messageText(kSoManyPadstacks, edit.count())
                               : messageText(kPadstackIs, name));
  }
  if (survey.layers > 1) form.note(messageText(kSoManyLayers, survey.layers));
  form.column([&] { form.boxes(kPadstackBoxes, edit.record().flags, edit.count(), kTwoInRow); });
}

void describePad(Form& form, const PadstackEdit& edit, const Survey& survey) {
  // Passes the number of layers on as `enabled`: 1 shows the value, 3 make the field begin empty,
  // and 0 greys it, also when no layer is meant.
  const auto enable = [&](int columns) { return edit.enable(columns) ? survey.layers : 0; };
  const DbThruLev pad = edit.record().level[survey.shownLayer];
  const auto describeShapes = [&] {
    for (const Option& shape : kShapes) {
      // For drill layers only shapes up to kShapeRound in value can be picked; the others are
      // shown greyed.
      const bool isPossible = !survey.hasHoles || shape.value <= kShapeRound;
      form.radio(shape.id, shape.value == pad.shape, isPossible ? enable(kShapeColumn) : 0,
                 kFourInRow);
    }
  };
  form.group(kShapeGroup, describeShapes, enable(kShapeColumn));
  const PadSize size = sizeOf(pad);
  form.column([&] {
    form.lengthEdit(kPadWidth, size.width, enable(kWidthColumn), kTwoInRow);
    form.lengthEdit(kPadHeight, size.height, enable(kHeightColumn), kTwoInRow);
    form.lengthEdit(kPadOffsetX, size.x, enable(kOffsetXColumn), kTwoInRow);
    form.lengthEdit(kPadOffsetY, size.y, enable(kOffsetYColumn), kTwoInRow);
    form.rotationEdit(kRotation, pad.angle, enable(kWholePad), kTwoInRow);
  });
  form.box(kNotInForceBox[0], pad.flags, enable(kWholePad));
  form.beginAt({kPadWidth, kPadHeight, kPadOffsetX, kPadOffsetY});
}

}  // namespace

}  // namespace dialogs

// The survey is taken before the form is made, because the title depends on it. The work given to
// run() refers to form and edit, which both live until it returns.
int UeThru() {
  using namespace dialogs;
  PadstackEdit edit(kKindPadstack, 56991);
  edit.letNewestRule();
  const Survey survey(edit);
  Form form(kDialog, LangStr(titleOf(edit, survey)));
  describeHead(form, edit, survey);
  describePad(form, edit, survey);
  return form.run([&] { thruEndDialog(form, edit); });
}
