// Properties, New and Delete for footprints and their pads.
//
// A loaded footprint's key2 tells what is meant: 0 all of it, a pad's number, or -1 the marked
// pads.
#include <cstring>

#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/names.h"
#include "editor/placer/placer.h"
#include "editor/sheets/objects/objects.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::footprint_commands;

// Reads the record through AltGet and puts the same contents back as an entry of the open edit,
// with `flags` on it. It serves for records that have to take part in the edit without being
// altered here.
void touch(int kind, int id, int flags = 0) {
  const Scratch<DbSym> record;
  AltGet(kind, id, record.get());
  putInEdit(kind, id, record.get(), flags);
}

/// The footprint that was loaded last; id 0 when there is none.
AltView lastLoaded() {
  const std::vector<AltView> entries = editEntries(kKindFootprint);
  return entries.empty() ? AltView{} : entries.back();
}

/// The pad that an entry means, or the lowest of several; 0 for none.
int firstPadOf(const AltView& entry) {
  // A key2 of 0 or a pad's number is the answer as it stands. Only -1 goes on to the marks, which
  // are read from the entry's own record: with pads 3 and 5 marked, the answer is 3.
  if (entry.key2 >= 0) return entry.key2;
  const auto& footprint = *static_cast<const DbSym*>(AltLoadPtr(entry.index)->record);
  for (int pad = 1; pad <= footprint.padCount; ++pad)
    if (footprint.pad[pad].flags & kPadEdited) return pad;
  // This 0 looks the same as that of a whole footprint; `add` tells the two apart by key2.
  return 0;
}

// The marks sit among the lasting flags of a pad, so they have to go after the dialog and before
// the commit, or they would be committed with the record. The other flags stay.
void clearPadMarks() {
  for (const AltView& entry : editEntries(kKindFootprint)) {
    auto& footprint = *static_cast<DbSym*>(AltLoadPtr(entry.index)->record);
    for (int pad = 0; pad <= footprint.padCount; ++pad) footprint.pad[pad].flags &= ~kPadEdited;
  }
}

/// The library manager adds and removes whole footprints by its own buttons.
bool onlyPadsChange() { return LibManUsesOwnDb() && Ui->probed.pin == 0; }

// ---------------------------------------------------------------- Properties

void loadDrawing(const AltView& entry) {
  // What comes into the edit depends on key2. With 0 it is the whole drawing; with 3 it is the
  // obstacles tied to pad 3; with -1 it is those tied to any marked pad.
  const ScratchSym footprint;
  AltGet(kKindFootprint, entry.id, footprint.get());
  for (const int id : obstaclesOf(entry.id)) {
    const int pad = tiedPinOf(*ObsGetPtr(id));
    // The count is tested first, so that an obstacle tied to a number beyond the last pad does not
    // index past the pads.
    const bool isMarked = pad <= footprint->padCount && footprint->pad[pad].flags & kPadEdited;
    if (entry.key2 == 0 || entry.key2 == pad || isMarked) touch(kKindObstacle, id);
  }
  // Texts belong to the footprint and not to one of its pads, so they come along only when all of
  // it is meant.
  if (entry.key2 == 0)
    for (const int id : textsOf(entry.id)) touch(kKindText, id);
}

/// Or gives them other padstacks.
bool movesPads(const AltView& entry) {
  // Without a valid id there is no stored footprint to compare with, so nothing counts as moved.
  if (!KindIdValid(kKindFootprint, entry.id)) return false;
  const auto& footprint = *static_cast<const DbSym*>(AltLoadPtr(entry.index)->record);
  // Only pads that both versions have are compared: with 8 stored and 10 in the edit, pads 8 down
  // to 1. A pad that was merely added moves nothing.
  for (int pad = std::min<int>(footprint.padCount, SymPads(entry.id)); pad >= 1; --pad) {
    const DbSymPad& stored = *SymGetPadPtr(entry.id, pad);
    const DbSymPad& now = footprint.pad[pad];
    if (stored.x != now.x || stored.y != now.y || stored.padstack != now.padstack) return true;
  }
  return false;
}

/// So that the views draw them anew, and their connections follow the pads.
void loadUsers() {
  for (int id = 1; id <= recordCount(kKindComponent); ++id)
    if (AltGetObj(kKindFootprint, CompGetPtr(id)->footprint)) touch(kKindComponent, id);
  // One moved pad in one footprint is enough, and the repair then runs once for the whole edit,
  // with the components already in it.
  if (std::ranges::any_of(editEntries(kKindFootprint), movesPads)) UcConnAltRepair();
}

// The order matters. The drawing must be loaded before the dialog shows it and while the pads are
// still marked, and `loadUsers` must compare the pads with the stored ones before the commit makes
// them equal.
void edit() {
  if (!loadFor(Doing::Properties, msg::kNothingToEdit)) return;
  for (const AltView& entry : editEntries(kKindFootprint)) loadDrawing(entry);
  if (UeSym() != 1) return cancelEdit();
  clearPadMarks();
  loadUsers();
  commitProperties(kKindFootprint);
}

// ---------------------------------------------------------------- New

/// Adds obstacles and texts to the open edit. Each is named after its number.
class NewDrawing {
 public:
  // Changes the caller's record, unlike the overload for texts, which takes a copy. The callers
  // read the next obstacle into the same record anyway.
  void add(DbObs& obstacle, int owner) {
    obstacle.owner = static_cast<int16_t>(owner);
    obstacle.flags |= kObsWithComponent;
    put(kKindObstacle, obstacle, ++obstacle_, obstacleName_, ObsFind);
  }

  void add(DbText text, int owner) {
    text.owner = static_cast<int16_t>(owner);
    text.flags |= kTextWithComponent;
    put(kKindText, text, ++text_, textName_, TextFind);
  }

 private:
  // Starts at the id or one past the last name given, whichever is higher, and skips names in use.
  // With id 41 and the names 41 and 42 taken, the record becomes 43; the next, with id 42, starts
  // at 44. So two additions never share a name, even if `find` does not know the first yet.
  static void put(int kind, auto& record, int id, int& number, int (*find)(const char*)) {
    for (number = std::max(number + 1, id); find(std::to_string(number).c_str());) ++number;
    record.name = NameCreate(std::to_string(number).c_str());
    record.uid = 0;
    putInEdit(kind, id, &record, kAltCreated);
  }

  // Counted once, when the object is made: with 40 obstacles the first addition gets id 41, the
  // second 42. One object therefore has to serve the whole edit.
  int obstacle_ = recordCount(kKindObstacle), text_ = recordCount(kKindText);
  int obstacleName_ = 0, textName_ = 0;
};

/// To the dialog an entry of an old footprint that is marked as new means: add a pad to it.
bool proposePad(const AltView& entry) {
  const int footprint = entry.id, pad = entry.key2;
  std::vector<int> obstacles = obstaclesOf(footprint);
  std::erase_if(obstacles, [&](int id) { return tiedPinOf(*ObsGetPtr(id)) != pad; });
  if (!hasRoomFor(kKindObstacle, static_cast<int>(obstacles.size()))) return false;
  // The level that `loadFor` opened is kept and filled further, whereas `proposeFootprint`
  // discards it and opens its own.
  touch(kKindFootprint, footprint, kAltCreated | kAltLoaded);
  NewDrawing drawing;
  const ScratchObs obstacle;
  for (const int id : obstacles) {
    ObsGet(id, obstacle.get());
    // A footprint's obstacle holds its pad as a negative net. With 8 pads stored, the copies get
    // -9 and so belong to the pad that is to be added.
    obstacle->net = static_cast<int16_t>(-(SymPads(footprint) + 1));
    drawing.add(*obstacle, footprint);
  }
  return true;
}

// The only text of a footprint made without a source, which is why `proposeFootprint` then asks
// for room for one. Owner and name are set later by NewDrawing.
DbText nameLabel() {
  DbText text;
  newRecord(kKindText, &text, recordCount(kKindText) + 1);
  text.type = kTextFootprint;
  std::strcpy(text.text, "&F");
  return text;
}

/// A copy of `source` with all its drawing, or without one a footprint of one pad.
bool proposeFootprint(int source) {
  // What was loaded is not to be changed, only copied, so its level goes first. Room for all three
  // kinds is checked before a new level is opened.
  discardEdits();
  const std::vector<int> obstacles = source ? obstaclesOf(source) : std::vector<int>();
  const std::vector<int> texts = source ? textsOf(source) : std::vector<int>();
  if (!hasRoomFor(kKindFootprint, 1) ||
      !hasRoomFor(kKindObstacle, static_cast<int>(obstacles.size())) ||
      !hasRoomFor(kKindText, source ? static_cast<int>(texts.size()) : 1))
    return false;
  const int id = recordCount(kKindFootprint) + 1;
  const ScratchSym footprint;
  if (source) {
    SymGet(source, footprint.get());
  } else {
    DbDefault(kKindFootprint, footprint.get(), id);
    footprint->padCount = 1;
    // The first padstacks are those for vias, so with 4 of them this takes number 5. `add` has
    // made sure that it exists.
    footprint->pad[1].padstack = static_cast<int16_t>(boardHeader().viaPadstackCount + 1);
  }
  footprint->name =
      edits::createFreeName(SymFind, source ? nameText(footprint->name) : std::to_string(id));
  footprint->uid = 0;
  AltPush();
  putInEdit(kKindFootprint, id, footprint.get(), kAltCreated | kAltLoaded);
  NewDrawing drawing;
  const ScratchObs obstacle;
  for (const int copied : obstacles) ObsGet(copied, obstacle.get()), drawing.add(*obstacle, id);
  for (const int copied : texts) drawing.add(textRecord(copied), id);
  if (!source) drawing.add(nameLabel(), id);
  return true;
}

void add() {
  if (onlyPadsChange()) return;
  // No message is given for a failed load, as New also works with nothing selected: id 0 then
  // leads to a footprint of one pad.
  const AltView entry = loadFor(Doing::Adding, 0) ? lastLoaded() : AltView{};
  if (boardHeader().padstackCount <= boardHeader().viaPadstackCount)
    return discardEdits(), UStatusBeep(LangStr(msg::kNoPadstack));
  // A key2 of 3 adds a pad like pad 3, and -1 without a marked pad adds one too. A key2 of 0, or
  // -1 with marked pads, copies the footprint.
  const bool addsPad = entry.key2 > 0 || (entry.key2 < 0 && firstPadOf(entry) == 0);
  if (!(addsPad ? proposePad(entry) : proposeFootprint(entry.id))) return;
  if (UeSym() != 1) return cancelEdit();
  clearPadMarks();
  loadUsers();
  commitEdit();
  // Both counts include the new object only after the commit, so this must not move up.
  const int id = addsPad ? entry.id : recordCount(kKindFootprint), pad = addsPad ? SymPads(id) : 0;
  rebuildAndProbe(kKindFootprint, id, pad);
  const std::string name = nameOf(kKindFootprint, id);
  UStatusTextHold((addsPad ? messageText(msg::kPadAdded, padName(id, pad), name)
                           : messageText(msg::kAdded, name))
                      .c_str());
}

// ---------------------------------------------------------------- Delete

void removePad(int footprint, int pad) {
  // The names are fetched first, since after the deletion the number means the next pad or none.
  const std::string name = nameOf(kKindFootprint, footprint), pin = padName(footprint, pad);
  if (!UAskOkCancel(messageText(msg::kAskPad, name, pin).c_str())) return cancelEdit();
  AltPush();
  DeleteAltPin(footprint, pad);
  // Has to follow DeleteAltPin, which puts the footprint into the edit: the components are found
  // by that.
  loadUsers();
  commitEdit();
  rebuildAndProbe(kKindFootprint, footprint, pad - 1);
  UStatusTextHold(messageText(msg::kPadDeleted, pin, name).c_str());
}

void removeFootprint(int footprint) {
  if (LibManUsesOwnDb()) return UMessage(LangStr(msg::kNotInLibrary));
  if (CompSymNext(0, footprint)) return refuseUsed(msg::kInUse, kKindFootprint, footprint);
  const std::string name = nameOf(kKindFootprint, footprint);
  if (!UAskOkCancel(messageText(msg::kAsk, name).c_str())) return cancelEdit();
  AltPush();
  // `commitDeletion` marks every entry of the level, so only what shall vanish may be loaded here.
  touch(kKindFootprint, footprint, kAltLoaded);
  for (const int id : obstaclesOf(footprint)) touch(kKindObstacle, id);
  for (const int id : textsOf(footprint)) touch(kKindText, id);
  commitDeletion();
  rebuildAndProbe(kKindFootprint, footprint - 1);
  UStatusTextHold(messageText(msg::kDeleted, name).c_str());
}

void removeSelected() {
  if (onlyPadsChange() || !loadFor(Doing::Deleting, msg::kNothingToDelete)) return;
  const AltView entry = lastLoaded();
  const int pad = firstPadOf(entry);
  // The selection's level has served once the id and pad are known; the two functions below open
  // their own after asking. Of several marked pads, only the lowest is removed.
  discardEdits();
  if (entry.id != 0) pad ? removePad(entry.id, pad) : removeFootprint(entry.id);
}

int popup(int) {
  if (Ui->selectedCount == 0)
    return LibManUsesOwnDb() ? showObjectPopup({}) : showObjectPopup({cmd::kNewItem});
  // New and Delete are left out just when `add` and `removeSelected` would return at once.
  return onlyPadsChange() ? showObjectPopup({cmd::kProperties})
                          : showObjectPopup({cmd::kProperties, cmd::kNewItem, cmd::kDelete});
}

/// The placer's obstacles are those of the footprints as they were.
template <void (*change)()>
int changing(int) {
  // The tree is closed after the change, and also when the person has cancelled.
  change();
  PlTreeClose();
  return 1;
}

constexpr Action kActions[] = {
    {cmd::kProperties, changing<edit>},
    {cmd::kNewItem, changing<add>},
    {cmd::kDelete, changing<removeSelected>},
    {IDM_CONTEXT_MENU, popup},
};

}  // namespace

int SymObjCommand(int command) { return runObjectCommand(kActions, command); }
