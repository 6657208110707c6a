// What texts say, where they stand and how they look; what they belong to; and their selection.
#include <utility>

#include "editor/dialogs/drawing/obstacle_fields.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/footprint_change.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/text_letters.h"

namespace dialogs {

namespace {

using namespace texts::text_dialog;
using texts::shared::kLayerLabel;

/// A field is offered with any of its columns.
enum Columns { kLooks = 0x02, kTypes = 0x06, kLayers = 0x0A, kOwners = 0x12 };

// Pairs each radio button with the type it stands for. The text dialog and the selection dialog
// both build their buttons from it.
constexpr Option kTypeOptions[] = {{kFreeText, kTextFree},       {kAttribute, kTextAttribute},
                                   {kReference, kTextReference}, {kPackage, kTextPackage},
                                   {kValue, kTextValue},         {kFootprint, kTextFootprint}};
constexpr FlagBox kMirroredBox[] = {{kMirrored, kTextMirrored}};
constexpr int kWidestLetters = 1000;  ///< percent

using TextEdit = RecordEdit<DbText>;

// An id of zero or less gives a zeroed record, so callers may pass the negated owner of any text:
// for the board or a footprint, position, rotation and footprint are all 0.
DbComp componentOf(int id) {
  DbComp component{};
  if (id > 0) AltGet(kKindComponent, id, &component);
  return component;
}

/// What a text of such a type always says.
std::optional<std::string> fixedString(int type, int owner) {
  // A typed string can't replace these; an empty result means that the user chooses the letters.
  if (type == kTextReference) return "&Comp";
  if (type == kTextPackage) return "&Pack";
  if (type == kTextValue) return "&Value";
  if (type != kTextFootprint) return {};
  // A positive owner is a footprint id, a negative one a negated component id. Owner -7 leads to
  // the footprint of component 7; owner 0 leads to no footprint and so to "&FP".
  const int footprint = owner > 0 ? owner : componentOf(-owner).footprint;
  return footprint != 0 ? NameStr(headOf(footprint).name) : "&FP";
}

/// The stored position that is shown as (0, 0).
Point shownOrigin(const DbText& text) {
  // In the library's own database the text of a footprint is shown just as it is stored.
  if (text.owner > 0 && LibManUsesOwnDb()) return {};
  const DbComp owner = componentOf(-text.owner);
  // A component's text is stored relative to the component, so the component's position is taken
  // off the datum. With the datum at x 1000 and an unturned component at 700, the origin is 300,
  // and a stored x of 350 is shown as 50.
  return {boardHeader().datumX - owner.x, boardHeader().datumY - owner.y};
}

Point shownPlace(const DbText& text) { return wayBetween(shownOrigin(text), {text.x, text.y}); }

// ---------------------------------------------------------------- attaching

int componentUnder(const DbText& text) {
  // The lowest id whose box meets that of the text wins; boxes that merely touch count, and 0
  // means none. The text's box has to be in board coordinates, so ask this only for texts without
  // an owner.
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& part = *CompGetPtr(id);
    if (part.xMin <= text.xMax && text.xMin <= part.xMax && part.yMin <= text.yMax &&
        text.yMin <= part.yMax)
      return id;
  }
  return 0;
}

/// It stays where and how it stands on the board.
void changeOwner(AltView& entry, DbText& text, int component) {
  const int before = placingComponent(entry, text.owner);
  if (before != component) {
    const DbComp from = componentOf(before), to = componentOf(component);
    // The order matters: first out of the old component's rotation, then over to the new origin,
    // then into the new rotation. The board counts as component 0 with a zeroed record, so its
    // part changes nothing. A text at (100, 0) of an unturned component at (1000, 500) arrives on
    // the board at (1100, 500).
    ArcRotate(&text.x, &text.y, from.rotation);
    text.x += from.x - to.x;
    text.y += from.y - to.y;
    ArcRotate(&text.x, &text.y, -to.rotation);
    text.rotation = int16_t(normalisedAngle(text.rotation + from.rotation - to.rotation));
    TextCalcMinMax(&text);
  }
  // Written even when the component stays the same, since the owner may have been a footprint id
  // until now. Component 0 makes it a text of the board.
  text.owner = int16_t(-component);
  entry.turn = int16_t(component);
}

/// `firstLoose`: it and the other texts of the board are meant, and no others.
void runTextAttachDialog(const TextEdit& edit, std::optional<int> firstLoose) {
  const int place = firstLoose.value_or(0), count = firstLoose ? 1 : edit.count();
  const DbText shown = edit.record(place);
  // A text of the board is offered the component it lies on, so that often only the button has to
  // be chosen.
  const int proposed =
      shown.owner != 0 ? placingComponent(edit.entry(place), shown.owner) : componentUnder(shown);
  Form form(kAttachDialog);
  form.group(kAttachDialog, [&] {
    form.radio(kOfBoard, shown.owner == 0, count);
    form.radio(kOfComponent, shown.owner < 0, count);
    form.edit(kComponent, 20, proposed != 0 ? componentName(proposed) : "", count);
  });
  // Runs at the start too, so that the field fits the first choice. With neither button chosen it
  // stays enabled.
  for (const int event : {int{ud::kStart}, int{kOfBoard}, int{kOfComponent}})
    form.on(event, [&] { form.enable(kComponent, !form.isChecked(kOfBoard)); });
  form.run([&] {
    int component = 0;
    if (!form.isChecked(kOfBoard)) {
      // With no button chosen and no name typed, nothing changes. A typed name alone is enough to
      // mean a component.
      if (!form.isChecked(kOfComponent) && !form.typed(kComponent)) return;
      if (form.text(kComponent).empty()) refuse(kComponent, kNoComponentNamed);
      component = findTyped(CompFind, form.text(kComponent));
      if (component == 0) refuse(kComponent, kNoSuchComponent);
    }
    edit.apply([&](AltView& entry, DbText& text) {
      // The edit goes through all its texts, so those that already have an owner must be passed
      // over here when only loose ones are meant.
      if (!firstLoose || text.owner == 0) changeOwner(entry, text, component);
    });
  });
}

// ---------------------------------------------------------------- the text dialog

class TextDialog {
 public:
  bool run();

 private:
  void describeContent(const DbText& shown);
  void describePlace(const DbText& shown);
  void describeLooks(const DbText& shown);
  void followType();
  void attach(std::optional<int> firstLoose = {});

  void requireOwners(int type);
  void changeString(DbText& text) const;
  void tellLosses() const;
  void changeLooks(DbText& text) const;
  std::optional<int> positiveSize(int field, int complaint) const;
  void accept();

  const TextEdit edit_{kKindText, 51881};
  const bool isDragged_ = Ui && Ui->graphic && Ui->followsPointer;
  Form form_{kTitle};
  std::optional<int> type_;  ///< that the string field is set up for
};

void TextDialog::describeContent(const DbText& shown) {
  form_.edit(kString, 36, shown.text, edit_.enableAny(kLooks));
  form_.column(
      [&] { form_.radios(kTypeOptions, shown.type, edit_.enableAny(kTypes), kThreeInRow); });
  for (const Option& option : kTypeOptions) form_.on(option.id, [&] { followType(); });
  // The type is noted here without followType, which would replace the string shown. Owner 0 will
  // do, as the only question is whether the type has a fixed string.
  form_.on(ud::kStart, [&] {
    type_ = form_.chosen(kTypeOptions);
    if (type_ && fixedString(*type_, 0)) form_.enable(kString, false);
  });
}

void TextDialog::describePlace(const DbText& shown) {
  const Point place = shownPlace(shown);
  // While the text hangs on the pointer there are no fields for its place, only a note; attach
  // therefore leaves them alone as well.
  if (isDragged_) {
    const bool hasNoPlace = edit_.count() > 1 || !*shown.text;
    return form_.note(
        hasNoPlace ? messageText(kFollowsPointer)
                   : messageText(kStandsAt, UiUnitsFromBase(place.x), UiUnitsFromBase(place.y)));
  }
  form_.group(kPlace, [&] {
    form_.lengthEdit(kX, place.x, edit_.enableAny(kTypes));
    form_.lengthEdit(kY, place.y, edit_.enableAny(kTypes), kSameRow);
  });
}

void TextDialog::describeLooks(const DbText& shown) {
  const int enabled = edit_.enableAny(kLooks);
  form_.lengthEdit(kStroke, shown.strokeWidth, enabled, kTwoInRow);
  form_.lengthEdit(kHeight, shown.height, enabled, kTwoInRow);
  form_.rotationEdit(kRotation, shown.rotation, enabled, kTwoInRow);
  form_.rotationEdit(kLetterRotation, shown.charAngle, enabled, kTwoInRow);
  form_.lengthEdit(kRadius, shown.radius, enabled, kTwoInRow);
  form_.numberEdit(kLetterWidth, shown.widthPercent, enabled, kTwoInRow);
}

void TextDialog::followType() {
  const std::optional<int> type = form_.chosen(kTypeOptions);
  // Choosing the same button again must not wipe out what was typed, so only a real change of type
  // goes on. The exchange notes the new type in the same step.
  if (!type || std::exchange(type_, type) == type) return;
  const std::optional<std::string> fixed = fixedString(*type, edit_.record().owner);
  // The old string is dropped with the old type: a fixed string takes its place, an attribute
  // starts with "&", and a free text starts empty.
  form_.type(kString, fixed.value_or(type == kTextAttribute ? "&" : ""));
  form_.enable(kString, !fixed && edit_.enableAny(kLooks));
}

void TextDialog::attach(std::optional<int> firstLoose) {
  runTextAttachDialog(edit_, firstLoose);
  // Attaching may have changed the stored position and rotation. For a single text the fields are
  // brought up to date, except those the user has touched, whose input stays.
  if (edit_.count() > 1) return;
  const DbText text = edit_.record();
  if (!isDragged_ && !form_.isTouched(kX)) form_.showLength(kX, shownPlace(text).x);
  if (!isDragged_ && !form_.isTouched(kY)) form_.showLength(kY, shownPlace(text).y);
  if (!form_.isTouched(kRotation)) form_.showRotation(kRotation, text.rotation);
}

/// Only a component has data that a text can show.
void TextDialog::requireOwners(int type) {
  if (type == kTextFree || LibManUsesOwnDb()) return;
  for (int place = 0; place < edit_.count(); ++place) {
    const DbText& text = edit_.record(place);
    // A text passes if it has an owner, or if it was stored with this type before. So an old
    // reference text without an owner can still be edited, but a new one can't be accepted.
    if (text.owner != 0 || (text.type == type && !isNew(edit_.entry(place)))) continue;
    UMessage(LangStr(kNeedsOwner));
    attach(place);
    // Leaves accept before anything is applied, even when the attaching succeeded; the user has to
    // confirm the text dialog again.
    throw Refusal{};
  }
}

void TextDialog::changeString(DbText& text) const {
  // With no type chosen for all, each text keeps its own. The former type is needed below to see
  // whether it changed.
  const int typeBefore = std::exchange(text.type, uint8_t(type_.value_or(text.type)));
  std::optional<std::string> string;
  if (form_.isTouched(kString) && !form_.wholeText(kString).empty())
    string = form_.wholeText(kString);
  if (const auto fixed = fixedString(text.type, text.owner)) {
    // A fixed string is written only on a change of type or into an empty text; otherwise the
    // stored letters stay, whatever was typed.
    string = text.type != typeBefore || !*text.text ? fixed : std::nullopt;
  } else if (edit_.enableAny(kLooks) == 1 && form_.wholeText(kString).empty()) {
    refuse(kString, kNoString);
  }
  // Attributes are in capitals, so a text that becomes one is converted even if its string wasn't
  // touched: "volt" turns into "VOLT".
  if (text.type == kTextAttribute && (string || typeBefore != kTextAttribute))
    string = upperCase(string.value_or(text.text));
  if (!string) return;
  setLetters(text, *string);
}

// Has to run after the edit is applied, because it compares the stored string with the typed one:
// a shorter one was cut.
void TextDialog::tellLosses() const {
  if (!form_.isTouched(kString)) return;
  const std::string kept = platform::utf8(edit_.record().text);
  if (kept.size() < form_.wholeText(kString).size())
    UMessage(messageText(texts::shared::kCut, kept).c_str());
  tellBoxes(kept);
}

std::optional<int> TextDialog::positiveSize(int field, int complaint) const {
  const std::optional<int> size = form_.size(field, complaint);
  // A zero that is already stored passes as long as nobody touches the field and no text is new.
  // An empty result, which leaves each text its own size, isn't refused either.
  if (size == 0 && (form_.isTouched(field) || edit_.hasNew())) refuse(field, complaint);
  return size;
}

void TextDialog::changeLooks(DbText& text) const {
  text.strokeWidth = positiveSize(kStroke, kNoStroke).value_or(text.strokeWidth);
  text.height = positiveSize(kHeight, kNoHeight).value_or(text.height);
  // Taken for each text, as it depends on the owner. The same typed coordinate can thus be stored
  // differently: 50 becomes 350 where the origin is 300.
  const Point origin = shownOrigin(text);
  text.x = form_.coordinate(kX, kNoX, origin.x).value_or(text.x);
  text.y = form_.coordinate(kY, kNoY, origin.y).value_or(text.y);
  text.rotation = int16_t(form_.rotation(kRotation, kNoRotation).value_or(text.rotation));
  text.charAngle =
      int16_t(form_.rotation(kLetterRotation, kNoLetterRotation).value_or(text.charAngle));
  text.radius = form_.size(kRadius, kNoRadius).value_or(text.radius);
  const auto width = form_.number(kLetterWidth, 1, kWidestLetters, LangStr(kLetterWidthRange));
  text.widthPercent = int16_t(width.value_or(text.widthPercent));
  form_.flags(kMirroredBox).applyTo(text.flags);
  text.layer = uint8_t(form_.listValue(kLayerLabel).value_or(text.layer));
}

void TextDialog::accept() {
  // Comes before the edit, so that a refusal leaves the texts unchanged.
  if (type_) requireOwners(*type_);
  edit_.apply([&](const AltView&, DbText& text) {
    changeString(text);
    changeLooks(text);
    // Letters, size, place and rotation all bear on the box, so it is worked out last.
    TextCalcMinMax(&text);
  });
  tellLosses();
  UBroadcastCommand(IDM_ALT_NOTIFY);
}

bool TextDialog::run() {
  const DbText shown = edit_.record();
  form_.note(edit_.count() > 1 ? messageText(kSoMany, edit_.count())
                               : messageText(kNameIs, NameStr(shown.name)));
  form_.group(
      kContent, [&] { describeContent(shown); }, edit_.enableAny(kTypes));
  if (edit_.count() == 1 && (shown.flags & kTextDimension)) form_.note(LangStr(kOfDimension));
  describePlace(shown);
  form_.column([&] { describeLooks(shown); });
  form_.layerList(kLayerLabel, shown.layer, edit_.enableAny(kLayers));
  form_.box(kMirroredBox[0], shown.flags, edit_.enableAny(kLooks), kSameRow);
  // In the library's own database there are no components to attach to.
  if (!LibManUsesOwnDb())
    form_.button(
        kAttach, [&] { attach(); }, edit_.enableAny(kOwners));
  return form_.run([&] { accept(); });
}

}  // namespace

}  // namespace dialogs

int UeText() { return dialogs::TextDialog().run(); }

int UeTextSelect() {
  using namespace dialogs;
  Form form(kSelectDialog);
  form.edit(kString, 20, "");
  form.layerList(kLayerLabel, {});
  form.column([&] { form.radios(kTypeOptions, kTextAnyType, 1, kThreeInRow); });
  return form.run([&] {
    const std::string pattern = form.text(kString);
    const auto type = form.chosen(kTypeOptions), layer = form.listValue(kLayerLabel);
    const auto matches = [&](int, const DbText& text) {
      // A type or layer left open is replaced by the text's own, so that it fits every text.
      return fitsPattern(text.text, pattern) && type.value_or(text.type) == text.type &&
             layer.value_or(text.layer) == text.layer;
    };
    if (!putMatches<DbText>(kKindText, matches)) refuse(kString, kNoneMatches);
  });
}
