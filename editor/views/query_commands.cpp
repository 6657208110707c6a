// The commands of the query window, which describes the probed object: steps to its neighbours,
// finds another by name, and has the object edited by the commands of its own kind.
#include "editor/dialogs/forms/form.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/routing/routing.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/menus.h"
#include "editor/tools/tools.h"
#include "editor/views/probed_objects.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::query_commands;

// ---------------------------------------------------------------- commands of the object's kind

KindHandler handlerOfObject(const ProbedObject& object) {
  // A component has two handlers: with a pin probed (`pin` not 0) its commands go to
  // ConnObjCommand, with `pin` 0 to CompObjCommand. Kinds without a case give nullptr, which
  // QueryObjCommand() turns into the answer 0.
  switch (object.kind) {
    case kKindLayer:
      return LevObjCommand;
    case kKindPadstack:
      return ThruObjCommand;
    case kKindFootprint:
      return SymObjCommand;
    case kKindComponent:
      return object.pin != 0 ? ConnObjCommand : CompObjCommand;
    case kKindNet:
      return NetObjCommand;
    case kKindConnection:
      return ConnObjCommand;
    case kKindObstacle:
      return ObsObjCommand;
    case kKindText:
      return TextObjCommand;
    default:
      return nullptr;
  }
}

/// Editing ends with the command. One that is done has been through the gate; what it has left open
/// is kept when it says so.
int QueryObjCommand(int command) {
  const KindHandler handler = handlerOfObject(Ui->probed);
  const int result = handler ? handler(command) : 0;
  // However many levels the handler has left open, these three commands end at depth 0. Only a
  // result of exactly 1 keeps the undo; 0 or another value passes 0 to each pop.
  if (command == cmd::kProperties || command == cmd::kNewItem || command == cmd::kDelete)
    while (AltGetDepth() > 0) AltPopKeepingUndo(result == 1);
  return result;
}

// The object's own handler gets IDM_INIT last, so what it sets in menus, toolbar or prompt stands
// over the defaults set here.
void QueryInit() {
  ToolbarSetState(cmd::kQueryButton, kMenuChecked);
  UMenuSetState(cmd::kQueryMore, kMenuGreyed);
  UMenuSetState(cmd::kPrintKey, kMenuGreyed);
  UStatusPrompt(kPrompt);
  QueryObjCommand(IDM_INIT);
}

// ---------------------------------------------------------------- next and previous

bool hasSteppedParts(int kind) {
  return kind == kKindPadstack || kind == kKindFootprint || kind == kKindComponent;
}

// Steps to the next part if one is probed, else to the next object. An answer of 0 means that
// there is nowhere to go, and step() then beeps.
int QueryNext() {
  const ProbedObject& now = Ui->probed;
  // The comma makes the answer 1: the person has been told, so step() must not add its own beep.
  if (now.kind == 0) return UMessage(LangStr(kNothingProbed)), 1;
  if (now.kind > kKindError) return ComErrExpect(57118);
  // Kind and id are handed over without the probed part, so a part that has gone does not by
  // itself stop the step.
  if (!isThere({.kind = now.kind, .id = now.id})) return 0;
  // The walk stays within the object: of 8 pins, pin 3 leads to pin 4, while pin 8 answers 0
  // instead of going on to the next component. A net or text skips this branch and steps by id,
  // whatever its `pin`.
  if (now.pin > 0 && hasSteppedParts(now.kind)) {
    if (now.pin >= partsOf(now.kind, now.id)) return 0;
    return SendProbe(now.kind, now.id, now.pin + 1, 1);
  }
  // Ids run from 1 to the count, so with 12 nets, net 12 is the last.
  if (now.id >= probedCount(now.kind)) return 0;
  return SendProbe(now.kind, now.id + 1, 0, now.kind == kKindComponent || now.kind == kKindNet);
}

int QueryPrevious() {
  const ProbedObject& now = Ui->probed;
  if (now.kind == 0) return UMessage(LangStr(kNothingProbed)), 1;
  if (now.pin > 1) return SendProbe(now.kind, now.id, now.pin - 1, 1);
  // Part 1 is the end of the walk back: it leads neither to the whole object nor to the one
  // before. Only a whole object, with `pin` 0, steps down by id, and id 1 has none before it.
  if (now.pin != 0 || now.id <= 1) return 0;
  return SendProbe(now.kind, now.id - 1, 0, 1);
}

// Answers 1 even when there was no step, since the command has been dealt with either way; the 0
// of `move` only decides the beep.
int step(int (*move)(), int noneThere) {
  if (!move()) UStatusBeep(LangStr(noneThere));
  return 1;
}

// ---------------------------------------------------------------- finding by name

int QueryFind() {
  constexpr int kLetters = 32;
  dialogs::Form form(kFindTitle);
  form.edit(kNameField, kLetters, "");
  form.run([&] {
    const std::string name = form.text(kNameField);
    if (name.empty()) dialogs::refuse(kNameField, kNameMissing);
    // The probe is itself the search: no lookup goes before it, and its 0 is what puts kNotFound
    // at the field.
    if (!UiProbeString(name.c_str(), 0, 1)) dialogs::refuse(kNameField, kNotFound);
  });
  return 1;
}

// ---------------------------------------------------------------- into the open edit

int QuerySelectionValid() {
  // A check of range only: neither the part nor the identity is compared, which is what isThere()
  // is for. A kind that cannot be probed has a count of 0, so no id of it passes.
  return Ui->probed.id >= 1 && Ui->probed.id <= probedCount(Ui->probed.kind);
}

// Needs the level that QueryLoadAlt() has pushed. The latest record is put into it unchanged, as
// the state from which editing starts.
void loadRecord(int kind, int id) {
  const Scratch<DbSym> record;  // room for every kind
  AltGet(kind, id, record.get());
  AltPut(kind, id, 0, record.get());
  AltSetFlag(kAltLoaded);
}

/// The entry also tells which part was probed.
void loadWithPart(const ProbedObject& object) {
  const Scratch<DbSym> record;
  AltGet(object.kind, object.id, record.get());
  AltView entry;
  const int index = AltPut(object.kind, object.id, 0, record.get());
  // The flag and the part are set in `entry`, which is a local copy, so it has to be stored back
  // under the index that AltPut() gave.
  AltLoad(index, &entry, record.get());
  entry.flags |= kAltLoaded;
  entry.key2 = static_cast<int16_t>(object.pin);
  AltStore(&entry, record.get());
}

// A free via is asked for first and so wins if both questions are answered yes; 0 stands for an
// ordinary component.
int pickedSort(int component) {
  if (FrViaIsFreeVia(component, kFreeVia)) return kFreeVia;
  return FrViaIsFreeVia(component, kTestPoint) ? kTestPoint : 0;
}

int loadObject(const ProbedObject& object) {
  switch (object.kind) {
    case kKindLayer:
    case kKindNet:
    case kKindText:
    case kKindReport:
    case kKindError:
      loadRecord(object.kind, object.id);
      return 1;
    case kKindComponent:
      // Only components set the tool flags; after that they load like the kinds below, with the
      // probed pin in the entry.
      Ui->toolFlags = pickedSort(object.id);
      [[fallthrough]];
    case kKindPadstack:
    case kKindFootprint:
    case kKindPackage:
    case kKindObstacle:
      loadWithPart(object);
      return 1;
    case kKindConnection:
      // A connection is edited by way of its net: the entry holds the net's record under the net's
      // id, not the connection.
      loadRecord(kKindNet, ConnGetPtr(object.id)->net);
      return 1;
    default:
      return 0;
  }
}

int QueryLoadAlt() {
  // A copy, because ending the mode below runs other commands, which may change what is probed or
  // even the current window.
  const ProbedObject object = Ui->probed;
  if (object.kind == 0) return UStatusBeep(LangStr(kNothingProbed)), 0;
  if (!QuerySelectionValid()) return 0;
  WinRecord* const window = Ui;
  UEndCommand();  // a running mode must not lose its edit without hearing of it
  UiRouteCommand(IDM_LET_GO);
  // The pointer is only compared, never followed. If the ended mode has left another window
  // current, loading would put the object into the wrong one.
  if (Ui != window) return 0;
  while (AltGetDepth() > 0) AltPop(0);
  Ui->columnMask = -1;
  // The level must be there before loadObject() puts anything. For a kind that it refuses, the
  // empty level is popped again, so the depth is back at 0.
  AltPush();
  if (loadObject(object)) return 1;
  UStatusBeep(LangStr(kCannotBeEdited));
  AltPopKeepingUndo(0);
  return 0;
}

void probeAgain() {
  const ProbedObject now = Ui->probed;
  // An open edit is not disturbed by a new probe, and an id that now belongs to another object is
  // not probed in place of the old one.
  if (!isEditing() && now.kind <= kKindError && isThere(now))
    SendProbe(now.kind, now.id, now.pin, 0);
}

}  // namespace

int QueryViewProc(int command) {
  if (!Ui) return 0;
  switch (command) {
    case IDM_INIT:
      QueryInit();
      return 1;
    case IDM_EXPOSE:
      probeAgain();
      return 1;
    case IDM_LOAD_ALT:
      return QueryLoadAlt();
    case cmd::kFind:
      return QueryFind();
    case cmd::kRedraw:
      UiQueryUpdate();
      return 1;
    case cmd::kProbeNext:
      return step(QueryNext, kNoNext);
    case cmd::kProbePrevious:
      return step(QueryPrevious, kNoPrevious);
    case cmd::kQueryMore:
      UMessage(LangStr(kNotSupported));
      return 1;
    case cmd::kAfterPaint:
      // The probe is drawn again first; then the object's own handler gets the same command and
      // decides the answer.
      if (Ui->kind != kPlaceWindow && isThere(Ui->probed)) UiDoProbe();
      return QueryObjCommand(command);
    default:
      return QueryObjCommand(command);
  }
}
