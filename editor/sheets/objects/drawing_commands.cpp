// Properties, New and Delete for texts and for obstacles.
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/names.h"
#include "editor/sheets/objects/objects.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::drawing_commands;

/// In what the two differ.
struct Drawn {
  int kind;
  // Returns 1 when the dialog was accepted; any other result cancels the edit.
  int (*dialog)();
  // What the question before deleting calls a single record: a text by its words, an obstacle by
  // its name.
  std::string (*label)(int id);
  int noneSelected, added, askOne, askMany, deletedOne, deletedMany;  ///< messages
};

constexpr Drawn kText{kKindText,
                      UeText,
                      [](int id) { return std::string(textRecord(id).text); },
                      msg::kNoText,
                      msg::kTextAdded,
                      msg::kAskText,
                      msg::kAskTexts,
                      msg::kTextDeleted,
                      msg::kTextsDeleted};

constexpr Drawn kObstacle{kKindObstacle,
                          UeObs,
                          [](int id) { return nameOf(kKindObstacle, id); },
                          msg::kNoObstacle,
                          msg::kObstacleAdded,
                          msg::kAskObstacle,
                          msg::kAskObstacles,
                          msg::kObstacleDeleted,
                          msg::kObstaclesDeleted};

// The table is a template argument, so that edit<kText> is a function without parameters, as the
// action tables need it.
template <const Drawn& drawn>
void edit() {
  if (!loadFor(Doing::Properties, drawn.noneSelected)) return;
  drawn.dialog() == 1 ? commitProperties(drawn.kind) : cancelEdit();
}

template <const Drawn& drawn>
void remove() {
  if (!loadFor(Doing::Deleting, drawn.noneSelected)) return;
  const std::vector<AltView> entries = editEntries(drawn.kind);
  // Something may have been loaded without a record of this kind among it; the edit is then
  // dropped before the message.
  if (entries.empty()) return discardEdits(), UStatusBeep(LangStr(drawn.noneSelected));
  const auto about = [&](int one, int many) {
    // One record is named, several are only counted.
    return entries.size() == 1 ? messageText(one, drawn.label(entries[0].id))
                               : messageText(many, entries.size());
  };
  if (!UAskOkCancel(about(drawn.askOne, drawn.askMany).c_str())) return cancelEdit();
  // Put together before the deletion, because the label is read from a record that is gone
  // afterwards.
  const std::string done = about(drawn.deletedOne, drawn.deletedMany);
  commitDeletion();
  rebuildAndProbe(drawn.kind, Ui->probed.id - 1);
  // Comes after the rebuilding and the new probe, so that this message is the last one set.
  UStatusTextHold(done.c_str());
}

/// The first selected record, or else the defaults. No edit is open afterwards.
bool takeTemplate(int kind, void* record) {
  // Without an open edit there is no selection to copy, and the defaults are used.
  const int id = AltGetDepth() > 0 ? AltGetFirst(kind) : 0;
  if (id != 0)
    AltGet(kind, id, record);
  else
    newRecord(kind, record, recordCount(kind) + 1);
  // Dropped in both cases: the selection was loaded only to be read, and propose() opens an edit
  // of its own.
  discardEdits();
  return id != 0;
}

/// A copy is added as it is; what is new goes through its dialog first.
bool propose(const Drawn& drawn, const void* record, bool isCopy) {
  constexpr int kAllColumns = 63;
  // Asked before AltPush(), so that a refusal leaves no edit open.
  if (!hasRoomFor(drawn.kind, 1)) return false;
  // All six column bits are set, so that the dialog for a new record is not limited to the columns
  // selected in the sheet.
  Ui->columnMask = kAllColumns;
  AltPush();
  putInEdit(drawn.kind, recordCount(drawn.kind) + 1, record, kAltCreated);
  // On true the edit stays open for the caller to commit. When the dialog is not accepted, the
  // comma cancels the edit and then gives false.
  return isCopy || drawn.dialog() == 1 || (cancelEdit(), false);
}

void commitAdded(const Drawn& drawn) {
  commitEdit();
  // The new record was added behind the others, so after the commit its id equals the count.
  const int id = recordCount(drawn.kind);
  const std::string done = messageText(drawn.added, nameOf(drawn.kind, id));
  rebuildAndProbe(drawn.kind, id);
  UStatusTextHold(done.c_str());
}

void addText() {
  // The result is not looked at: with nothing selected a text is still added, from the defaults.
  loadFor(Doing::Adding, 0);
  // Taken before the text is added; propose() stores it under this same id.
  const int id = recordCount(kKindText) + 1, datumX = boardHeader().datumX,
            datumY = boardHeader().datumY;
  DbText text;
  const bool isCopy = takeTemplate(kKindText, &text);
  // With the library's own database a new text belongs to the footprint of the first component, if
  // there is one. Otherwise it begins at the datum. A copy keeps its owner and place.
  if (!isCopy && LibManUsesOwnDb() && recordCount(kKindComponent) > 0)
    text.owner = CompGetPtr(1)->footprint;  // what belongs to no footprint is not saved there
  else if (!isCopy)
    text.x = datumX, text.y = datumY;
  // A free name is looked for starting from that of the model, so a copy does not repeat it.
  text.name = edits::createFreeName(TextFind, nameText(text.name));
  text.uid = 0;
  text.flags |= kTextNew;
  if (!propose(kText, &text, isCopy)) return;
  // Read back from the edit, because the dialog may have changed the owner and the position since.
  AltGet(kKindText, id, &text);
  // A negative owner is a component: -3 means component 3. The position was relative to the datum
  // and is moved to that component. With the datum at 100 and the component at 500, an x of 120
  // becomes 520. Copies already have their place.
  if (!isCopy && text.owner < 0) {
    text.x += CompGetPtr(-text.owner)->x - datumX;
    text.y += CompGetPtr(-text.owner)->y - datumY;
    putInEdit(kKindText, id, &text, 0);
  }
  commitAdded(kText);
}

void addObstacle() {
  // Unlike a text, an obstacle can only be made from a selected one, so this stops when nothing is
  // loaded.
  if (!loadFor(Doing::Adding, msg::kNothingToCopy)) return;
  const ScratchObs obstacle;
  // A line of the drill chart is no model, and an obstacle without corners cannot be stored.
  if (!takeTemplate(kKindObstacle, obstacle.get()))
    return UStatusBeep(LangStr(msg::kNothingToCopy));
  char name[256];
  // One byte less than the buffer holds is offered, here and to NameIncr().
  NameLoad(obstacle->name, sizeof name - 1, name);
  NameIncr(name, sizeof name - 1);
  obstacle->name = edits::createFreeName(ObsFind, name);
  obstacle->uid = 0;
  obstacle->flags |= kObsNew;
  // Passed as a copy, so no dialog is run and the obstacle is committed at once.
  if (propose(kObstacle, obstacle.get(), true)) commitAdded(kObstacle);
}

int textPopup(int) {
  return Ui->selectedCount ? showObjectPopup({cmd::kProperties, cmd::kNewItem, cmd::kDelete})
                           : showObjectPopup({cmd::kNewItem});
}

// New is not offered here, with or without a selection, though the command itself is in the table
// below.
int obstaclePopup(int) {
  return Ui->selectedCount ? showObjectPopup({cmd::kProperties, cmd::kDelete})
                           : showObjectPopup({});
}

constexpr Action kTextActions[] = {
    {cmd::kProperties, just<edit<kText>>},
    {cmd::kNewItem, just<addText>},
    {cmd::kDelete, just<remove<kText>>},
    {IDM_CONTEXT_MENU, textPopup},
};

constexpr Action kObstacleActions[] = {
    {cmd::kProperties, just<edit<kObstacle>>},
    {cmd::kNewItem, just<addObstacle>},
    {cmd::kDelete, just<remove<kObstacle>>},
    {IDM_CONTEXT_MENU, obstaclePopup},
};

}  // namespace

int TextObjCommand(int command) { return runObjectCommand(kTextActions, command); }
int ObsObjCommand(int command) { return runObjectCommand(kObstacleActions, command); }
