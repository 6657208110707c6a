// Footprints and their pads. An entry's key2 tells which pads are meant: 0 all, -1 those that are
// marked, else that one; a new entry that names a pad asks for one more like it.
//
// What is selected decides which fields there are. OK knows nothing of that: it applies the fields
// that it finds.
#include <utility>

#include "editor/dialogs/footprints/padstack_choices.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/library/library_manager.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

using namespace texts::footprint_dialog;
using texts::component_fields::kNoX;
using texts::component_fields::kNoY;

// kAllColumns is the sum of the others without the name, 0x02 to 0x40. Masking with it makes an
// entry look the same whether or not its name column is selected.
enum Column {
  kNameColumn = 0x01,
  kOriginColumn = 0x02,
  kPadstackColumn = 0x04,
  kExitColumn = 0x08,
  kXColumn = 0x10,
  kYColumn = 0x20,
  kViasColumn = 0x40,
  kAllColumns = 0x7E,
};

// Settled once in the constructor. It picks the title and the fields; of the code behind OK, only
// the handling of a new pad depends on it.
enum class Mode { NewPad, NewFootprint, Footprints, Origins, WholePad, Pads };

// The bits that the radio buttons own together. Neither set means standard exits, so a choice has
// to clear both before it sets one.
constexpr int kExitFlags = kPadAnyDirection | kPadLongEnd;
constexpr Option kExitOptions[] = {
    {kStandardExits, 0}, {kAnyDirection, kPadAnyDirection}, {kLongEnds, kPadLongEnd}};
constexpr FlagBox kPadBoxes[] = {{kViasUnder, kPadViasUnder},
                                 {kPreferredThermal, kPadPreferredThermal},
                                 {kForcedThermal, kPadForcedThermal}};

// Numbers start at 1 and come back in ascending order. A key above the number of pads gives an
// empty list. For a new entry a positive key names the model, not the pad to be made.
std::vector<int> padsMeant(const AltView& entry, const DbSym& footprint) {
  std::vector<int> pads;
  for (int pad = 1; pad <= footprint.padCount; ++pad) {
    const bool isMarked = footprint.pad[pad].flags & kPadEdited;
    if (entry.key2 < 0 ? isMarked : entry.key2 == 0 || entry.key2 == pad) pads.push_back(pad);
  }
  return pads;
}

int padNamed(const DbSym& footprint, int name, int except) {
  for (int pad = 1; pad <= footprint.padCount; ++pad)
    if (pad != except && footprint.pad[pad].pinName == name) return pad;
  return 0;
}

/// Where the row of pads goes on. The footprint has one at least.
Point symNextPadPos(const DbSym& footprint) {
  const int count = footprint.padCount;
  // With a single pad `before` refers to element 0, which is not read, as the next line returns
  // first.
  const DbSymPad &last = footprint.pad[count], &before = footprint.pad[count - 1];
  if (count == 1) return {last.x + boardHeader().placementGridX, last.y};
  // Repeats the last step: pads at 200 and 300 put the next at 400. The doubling is done in 64
  // bits and clamped, since it could leave the range of an int.
  return {clamped(2 * int64_t{last.x} - before.x), clamped(2 * int64_t{last.y} - before.y)};
}

/// Like `model`, where the row of pads goes on and under the next free name.
DbSymPad proposedPad(const DbSym& footprint, int model) {
  // `model` must be a real pad if there are any; it gives everything but place and name, which go
  // on from the last pad.
  const int count = footprint.padCount;
  DbSymPad pad = count > 0 ? footprint.pad[model] : DbSymPad{};
  pad.pinName = createName("1");
  if (count == 0) return pad;
  const Point place = symNextPadPos(footprint);
  pad.x = place.x, pad.y = place.y;
  char name[256];
  NameLoad(footprint.pad[count].pinName, sizeof name / 2, name);
  int tries = 0;
  do {
    NamePinIncr(name, sizeof name - 1);
    // The other pads can hold at most count - 1 of the names that follow. If the last of three is
    // "1" and the others are "2" and "3", the third step finds "4". The limit ends the loop if the
    // names repeat.
    pad.pinName = createName(name);
  } while (padNamed(footprint, pad.pinName, 0) && ++tries < count);
  return pad;
}

/// The edit's obstacles that are tied to a pad go as far as it has from where `model` is stored.
void shiftPinObs(int footprint, int model, int pad, Point place) {
  // A footprint that is not stored yet, or a first pad without a model, has no place to measure
  // from.
  if (!KindIdValid(kKindFootprint, footprint) || model < 1 || model > SymPads(footprint)) return;
  const DbSymPad& stored = *SymGetPadPtr(footprint, model);
  // Measured from the stored record, not from the one being edited: a pad stored at (100, 0) and
  // now at (150, 0) moves its obstacles by 50 along x.
  const Point way = wayBetween({stored.x, stored.y}, place);
  const ScratchObs obstacle;
  for (AltView entry : editEntries(kKindObstacle)) {
    AltLoad(entry.index, &entry, obstacle.get());
    // An obstacle that is tied to a pad carries the negative of the pad's number as its net.
    if (obstacle->owner != footprint || obstacle->net != -pad) continue;
    ObsRotate(obstacle.get(), way.x, way.y, 0);
    AltStore(&entry, obstacle.get());
  }
}

// The constructor surveys the selection and settles the mode, run() builds the fields from that,
// and symEndDialog() reads them back on OK into every record of the edit. The members up to name_
// are fixed by then; the two at the end belong to one OK.
class FootprintDialog {
 public:
  FootprintDialog();
  bool run();

 private:
  Mode modeFor(int wholeFootprints) const;
  int title() const;
  void describeFootprints(Form& form) const;
  void describePads(Form& form) const;
  void describeProperties(Form& form) const;

  std::optional<int> readPadstack(const Form& form) const;
  void changeHead(const Form& form, const AltView& entry, DbSym& footprint);
  void renamePin(const Form& form, const AltView& entry, DbSym& footprint, int pad);
  void symEndDialog(const Form& form);

  RecordEdit<DbSym> edit_{kKindFootprint, 55898};
  const PadstackChoices padstacks_;
  Mode mode_;
  int pads_ = 0;  ///< that are meant, in all footprints
  // The pad whose values fill the form. For a new pad it is the model, or 0 if the footprint has
  // none.
  int shownPad_ = 0;
  // For a new pad this is the proposal itself, which OK appends before it applies the fields.
  DbSymPad shown_{};
  std::string name_;

  // While OK is at work.
  std::optional<AttributeEdit> attributes_;
  bool hasMoved_ = false;
};

FootprintDialog::FootprintDialog() {
  edit_.letNewestRule();
  int wholeFootprints = 0;
  // Backwards, so that the first entry is the last to write and its name and pad are the ones
  // shown.
  for (int place = edit_.count() - 1; place >= 0; --place) {
    const AltView entry = edit_.entry(place);
    const DbSym& footprint = edit_.record(place);
    const std::vector<int> meant = padsMeant(entry, footprint);
    pads_ += int(meant.size());
    // Marked pads count as a whole footprint if they are all of them or none: with 8 pads, 8 marks
    // or 0 marks do, 3 don't.
    wholeFootprints +=
        entry.key2 <= 0 && (meant.empty() || std::ssize(meant) == footprint.padCount);
    if (!meant.empty()) shown_ = footprint.pad[shownPad_ = meant.front()];
    name_ = NameStr(footprint.name);
  }
  if (pads_ == 0) edit_.takeAllColumns();
  mode_ = modeFor(wholeFootprints);
  if (mode_ != Mode::NewPad) return;
  // No pad was meant, so the last one is the model; in an empty footprint that is 0.
  if (shownPad_ == 0) shownPad_ = edit_.record().padCount;
  shown_ = proposedPad(edit_.record(), shownPad_);
  pads_ = 1;
}

Mode FootprintDialog::modeFor(int wholeFootprints) const {
  const int key = edit_.entry().key2;
  // A new entry means a pad if it names one, or asks for marked pads where none is marked.
  // Otherwise it is a footprint.
  if (edit_.hasNew()) return key > 0 || (key < 0 && pads_ == 0) ? Mode::NewPad : Mode::NewFootprint;
  const int columns = edit_.columns() & kAllColumns;
  // Whole footprints are tested before the single pad: a footprint with one pad, selected as a
  // whole, has pads_ == 1 as well.
  if (wholeFootprints > 0 && columns == kAllColumns) return Mode::Footprints;
  if (wholeFootprints > 0 && columns == kOriginColumn) return Mode::Origins;
  return pads_ == 1 && columns == kAllColumns ? Mode::WholePad : Mode::Pads;
}

int FootprintDialog::title() const {
  if (edit_.hasNew()) return mode_ == Mode::NewPad ? kNewPadTitle : kNewTitle;
  return mode_ == Mode::Footprints || mode_ == Mode::Origins ? kFootprintTitle : kPadTitle;
}

// ---------------------------------------------------------------- what it shows

void FootprintDialog::describeFootprints(Form& form) const {
  if (mode_ == Mode::NewFootprint) {
    form.note(messageText(kNewFootprint, name_));
    form.edit(kName, 20, freeName(SymFind, name_));
  } else if (edit_.count() > 1) {
    form.note(messageText(kSoManyFootprints, edit_.count()));
  } else if (mode_ == Mode::Footprints) {
    form.edit(kName, 20, name_);
  } else {
    form.note(messageText(kFootprintIs, name_));
  }
  form.note(messageText(pads_ == 1 ? kOnePad : kSoManyPads, pads_));
  form.group(kInsertionPoint, [&] {
    // The count says how many records a field speaks for; elsewhere in this class 0 is passed for
    // a field that is not open.
    form.lengthEdit(kInsertX, edit_.record().insertX, edit_.count());
    form.lengthEdit(kInsertY, edit_.record().insertY, edit_.count(), kSameRow);
  });
}

void FootprintDialog::describePads(Form& form) const {
  const auto describePlace = [&](int x, int y) {
    form.lengthEdit(kPadX, shown_.x, x);
    form.lengthEdit(kPadY, shown_.y, y, kSameRow);
  };
  const int columns = edit_.columns();
  if (mode_ != Mode::Pads) {
    if (mode_ == Mode::NewPad) form.note(messageText(kGetsPad, name_));
    if (mode_ == Mode::NewPad) form.note(messageText(kFromOriginOf, name_));
    if (mode_ == Mode::WholePad) form.note(messageText(kFootprintIs, name_));
    form.edit(kPinName, 20, NameStr(shown_.pinName));
    describePlace(1, 1);
  } else if (pads_ > 1) {  // both coordinates would put them all in one place
    form.note(messageText(kSoManyPads, pads_));
    const int place = columns & (kXColumn | kYColumn);
    // The mask drops the name column, so name and x together still offer x, which the test for
    // other columns alone would turn down.
    const bool isOneCoordinate =
        (columns & kAllColumns) == kXColumn || (columns & kAllColumns) == kYColumn;
    const int others = columns & (kNameColumn | kPadstackColumn | kExitColumn | kViasColumn);
    // With both coordinates selected and nothing else, only x is offered.
    if (isOneCoordinate || (place && !others))
      describePlace(place & kXColumn ? pads_ : 0, place & kXColumn ? 0 : pads_);
  } else {
    form.note(messageText(kFootprintAndPin, name_, NameStr(shown_.pinName)));
    if (columns & (kXColumn | kYColumn)) {
      describePlace((columns & kXColumn) != 0, (columns & kYColumn) != 0);
    } else {
      form.note(messageText(kPadIsAt, UiUnitsFromBase(shown_.x), UiUnitsFromBase(shown_.y)));
    }
  }
}

void FootprintDialog::describeProperties(Form& form) const {
  // Turns a column into the count that the fields take: all the pads that are meant, or 0.
  const auto enable = [&](int column) { return edit_.enable(column) ? pads_ : 0; };
  // A first pad has no padstack yet, so the one right after the vias is proposed.
  const int padstack = shown_.padstack ? shown_.padstack : boardHeader().viaPadstackCount + 1;
  form.combo(kPadstack, ud::kDropDown, 64, padstacks_.textOfLocal(padstack),
             enable(kPadstackColumn));
  for (int index = 0; index < padstacks_.count(); ++index)
    form.addEntry(kPadstack, padstacks_.text(index), index);

  const int exits = enable(kExitColumn);
  form.radioGroup(kExits, kExitOptions, shown_.flags & kExitFlags, exits);
  const auto describeOptions = [&] {
    // The thermal boxes share the column of the exits; vias under the pad have one of their own.
    for (const FlagBox& box : kPadBoxes)
      form.box(box, shown_.flags, box.id == kViasUnder ? enable(kViasColumn) : exits);
  };
  form.group(kOptions, describeOptions, exits, kSameRow);
  if (mode_ == Mode::NewPad && shownPad_ == 0) form.enable(kForcedThermal, false);
}

// ---------------------------------------------------------------- what it changes

std::optional<int> FootprintDialog::readPadstack(const Form& form) const {
  // The proposal for a first pad has to be read even if nobody touched the field, or the pad would
  // end up without a padstack. In other cases an untouched field gives no value, and each pad
  // keeps its own.
  const bool isNeeded = mode_ == Mode::NewPad && shown_.padstack == 0;
  if (!isNeeded && !form.typed(kPadstack)) return {};
  const std::optional<int> listed = form.listValue(kPadstack);
  // Either way may load a padstack onto the board, and this happens before any footprint is
  // changed.
  const int padstack =
      listed ? padstacks_.take(*listed) : padstacks_.takeTyped(form.text(kPadstack));
  if (padstack == 0) refuse(kPadstack, kNoSuchPadstack);
  return padstack;
}

void FootprintDialog::changeHead(const Form& form, const AltView& entry, DbSym& footprint) {
  if (form.isTouched(kName) && form.text(kName).empty()) refuse(kName, kNeedsName);
  if (const auto name = edit_.newName(form, kName)) {
    editRename({SymFind, kName, kNameTaken}, *name, entry, footprint.name, 0, *attributes_);
    // While the library manager works on its own database, the component that shows the footprint
    // takes the new name too, within the same edit.
    const bool isShown = LibManUsesOwnDb() && KindIdValid(kKindFootprint, entry.id);
    if (const int id = isShown ? CompSymNext(0, entry.id) : 0) {
      DbComp component;
      AltGet(kKindComponent, id, &component);
      component.name = footprint.name;
      putInEdit(kKindComponent, id, &component, 0);
    }
  }
  footprint.insertX = form.coordinate(kInsertX, kNoX, 0).value_or(footprint.insertX);
  footprint.insertY = form.coordinate(kInsertY, kNoY, 0).value_or(footprint.insertY);
  hasMoved_ |= form.typed(kInsertX) || form.typed(kInsertY);
}

void FootprintDialog::renamePin(const Form& form, const AltView& entry, DbSym& footprint, int pad) {
  if (form.isTouched(kPinName) && form.text(kPinName).empty()) refuse(kPinName, kNeedsPinName);
  const std::optional<std::string> wanted = edit_.newName(form, kPinName);
  if (!wanted) return;
  const int name = createName(*wanted);
  // Tested by the number of the name, leaving out the pad itself, so that typing its present name
  // again is no clash.
  if (padNamed(footprint, name, pad)) refuse(kPinName, kPinNameTaken);
  const int before = std::exchange(footprint.pad[pad].pinName, name);
  if (before != name && !edit_.hasNew())
    attributes_->keepFormerName(kKindFootprint, entry.id, before, 0, pad);
}

void FootprintDialog::symEndDialog(const Form& form) {
  // What holds for all pads alike is read once, before the first record is touched. Names are read
  // for each record, as they are checked against its other pads.
  const auto x = form.coordinate(kPadX, kNoX, 0), y = form.coordinate(kPadY, kNoY, 0);
  const std::optional<int> padstack = readPadstack(form), exit = form.chosen(kExitOptions);
  const FlagChange flags = form.flags(kPadBoxes);
  attributes_.emplace();
  hasMoved_ = false;
  edit_.apply([&](AltView& entry, DbSym& footprint) {
    changeHead(form, entry, footprint);
    std::vector<int> meant = padsMeant(entry, footprint);
    const bool adds = mode_ == Mode::NewPad;
    if (adds) {
      // Pads are numbered from 1, so the highest number that can be reached is kMaxPads - 1.
      if (footprint.padCount >= kMaxPads - 1) refuse(0, kTooManyPads);
      footprint.pad[++footprint.padCount] = shown_;
      meant = {footprint.padCount};
      if (KindIdValid(kKindFootprint, entry.id)) entry.flags &= ~kAltCreated;  // only the pad is
    }
    for (const int number : meant) {
      renamePin(form, entry, footprint, number);
      DbSymPad& pad = footprint.pad[number];
      // A coordinate that was not given stays each pad's own: with only x typed, a column of pads
      // lines up and keeps its different y values.
      const Point place{x.value_or(pad.x), y.value_or(pad.y)};
      // A new pad goes in even if it stays where it was proposed, because its obstacles are
      // measured from the model.
      if (adds || place != Point{pad.x, pad.y}) {
        shiftPinObs(entry.id, adds ? shownPad_ : number, number, place);
        hasMoved_ = true;
      }
      pad.x = place.x, pad.y = place.y;
      pad.padstack = int16_t(padstack.value_or(pad.padstack));
      flags.applyTo(pad.flags);
      if (exit) FlagChange{*exit, kExitFlags}.applyTo(pad.flags);
    }
    // The marks have served their purpose once the fields are applied; left in place, they would
    // be caught by a later edit with key -1.
    for (int pad = 0; pad <= footprint.padCount; ++pad) footprint.pad[pad].flags &= ~kPadEdited;
  });
  if (hasMoved_) changeHeader([](dbView& header) { header.flags |= kPendingConnections; });
}

bool FootprintDialog::run() {
  Form form(kDialog, LangStr(title()));
  const bool isAboutPads = mode_ == Mode::NewPad || mode_ == Mode::WholePad || mode_ == Mode::Pads;
  if (!isAboutPads) describeFootprints(form);
  // A new footprint with exactly one pad offers that pad's name and place as well.
  if (isAboutPads || (mode_ == Mode::NewFootprint && pads_ == 1)) describePads(form);
  describeProperties(form);
  return form.run([&] { symEndDialog(form); });
}

}  // namespace

}  // namespace dialogs

int UeSym() { return dialogs::FootprintDialog().run(); }
