// Changing the netlist by hand: drawing connections, deleting them, and taking pins out of nets.
// A net that is made on the way is a record of the same edit, so it goes when that is undone.
#include <array>

#include "editor/edits/component_edits.h"
#include "editor/edits/edited_connections.h"
#include "editor/router/picking.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/words.h"
#include "editor/shell/frame/windows.h"
#include "editor/tools/common/session.h"
#include "editor/tools/nets/net_dialogs.h"
#include "messages/tools.h"
#include "zibdb/joined_pins.h"
#include "zibdb/lengths.h"
#include "zibdb/net_renaming.h"
#include "zibdb/pin.h"

using namespace tools;

namespace {

using namespace texts::connection_tool;

// The order is relied on: the value is an index into the work table in click and an offset to the
// prompt, the caption and the menu command.
enum Task { kAdding, kDeletingOne, kDisconnecting };
Task task = kAdding;

std::string textOf(Pin pin) { return pin.component != 0 ? pinText(pin.component, pin.pad) : "-"; }

// Read through the edit, because a net made on the way is not in the table yet.
std::string netNameOf(int id) {
  DbNet net;
  AltGet(kKindNet, id, &net);
  return nameText(net.name);
}

// The nearest pad among the components whose box holds the pointer, with component 0 and a beep if
// there is none. A pad 0.005 inches away without copper on the layer shown counts as 0.015 and
// loses to one with copper 0.014 away. Layer 0 gives no handicap, and components in a cluster are
// left out.
Pin ConnPinAt() {
  constexpr double kOtherLayer = 0.01;  // inches that a pad without copper there seems further away
  const int handicap = lengthOfInches(kOtherLayer);
  Pin best;
  int least = INT_MAX;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (component.cluster != 0 || !isInside(pointer(), boxOf(component))) continue;
    for (int pad = padCountOf(component); pad >= 1; --pad) {
      const bool isElsewhere =
          Ui->layer != 0 && !hasShapeOn(SymGetThru(component.footprint, pad), Ui->layer);
      const int score = distance(placeOf(Pin{id, pad}), pointer()) + (isElsewhere ? handicap : 0);
      if (score < least) least = score, best = {id, pad};
    }
  }
  if (best.component == 0) return UBeep(), best;
  SendProbe(kKindComponent, best.component, best.pad, 1);
  return best;
}

// The edit is asked first, since a pin may have been connected or changed its net there while the
// table still has the old state. 0 means that the pin has no net.
int ConnPinNet(Pin pin) {
  for (const AltView& entry : editEntries(kKindConnection))
    if (const DbConn& c = recordOf<DbConn>(entry); fromPin(c) == pin || toPin(c) == pin)
      return c.net;
  const int id = ConnFind(pin.component, pin.pad, 0);
  return id != 0 ? ConnGetPtr(id)->net : 0;
}

// Puts a straight connection with two corners into the edit. The net may exist only there, so its
// record, which gives the width, is read through the edit too.
void putLink(Pin from, Pin to, int net) {
  const auto link = std::make_unique<DbConn>();
  link->fromComp = int16_t(from.component), link->fromPin = int16_t(from.pad);
  link->toComp = int16_t(to.component), link->toPin = int16_t(to.pad);
  link->net = int16_t(net), link->cornerCount = 2;
  DbNet record;
  AltGet(kKindNet, net, &record);
  moveTo(link->corner[0], placeOf(from));
  moveTo(link->corner[1], placeOf(to));
  link->corner[0].width = link->corner[1].width = record.connWidth;
  putInEdit(kKindConnection, newRecordId(kKindConnection), link.get(), kAltCreated);
}

int findNet(const std::string& name) {
  for (const AltView& entry : editEntries(kKindNet))
    if (netNameOf(entry.id) == name) return entry.id;
  return NetFind(name.c_str());
}

// Returns 0 if the table has no room. A width of 0 leaves the widths that newRecord has set.
int makeNet(const std::string& name, int width) {
  if (!hasRoomFor(kKindNet)) return 0;
  const int id = newRecordId(kKindNet);
  DbNet net;
  newRecord(kKindNet, &net, id);
  net.name = NameCreate(name.c_str());
  if (width > 0) net.minWidth = net.connWidth = net.maxWidth = width;
  return putInEdit(kKindNet, id, &net, kAltCreated), id;
}

/// Those of the table and of the edit, as the edit has them.
template <class Act>
void forEachConnectionOf(int net, Act act) {
  // A net made in this edit has no valid id in the table, so the table is asked only about the
  // others. Connections that are also in the edit are skipped here, or they would be visited
  // twice, once with their old net.
  if (KindIdValid(kKindNet, net))
    for (const int id : connectionsOfNet(net))
      if (!AltGetObj(kKindConnection, id)) act(*ConnGetPtr(id));
  for (const AltView& entry : editEntries(kKindConnection))
    if (isSelected(entry) && recordOf<DbConn>(entry).net == net) act(recordOf<DbConn>(entry));
}

// Ties the pin to the first connected pin found in the net. A net without connections offers no
// such pin, and then nothing is drawn.
void joinToNet(Pin pin, int net) {
  Pin anchor;
  forEachConnectionOf(net, [&](const DbConn& c) {
    if (anchor.component == 0) anchor = c.fromComp != 0 ? fromPin(c) : toPin(c);
  });
  if (anchor.component != 0) putLink(anchor, pin, net);
}

void drawPin(Pin pin, int mode) {
  if (pin.component != 0) DrawCompPad(pin.component, CompGetPtr(pin.component), pin.pad, mode, 1);
}

void drawWithPins(const DbConn& c, int mode) {
  if (!(Ui->flags & kWinNoConnections))
    DrawConnPart(&c, 0, 0, c.cornerCount - 1, mode == kDrawHighlight);
  drawPin(fromPin(c), mode), drawPin(toPin(c), mode);
}

/// The net that the person names for `pin`, 0 for none. To a third net the pin is joined.
int ConnNetChoose(int first, int second, Pin pin, const std::string& label = "", int width = 0) {
  // Two different nets are joined only after a question, and a refusal gives 0 like any other way
  // of giving up.
  if (first != 0 && second != 0 &&
      !UAskYesNo(messageText(kAskJoin, netNameOf(first), netNameOf(second)).c_str()))
    return 0;
  std::string name = first != 0 ? netNameOf(first) : "";
  // Only a start without a net needs a new name. With 12 nets the first try is number 13, and
  // taken names are passed over, including those of nets that exist only in the edit.
  for (int n = boardHeader().netCount + 1; first == 0 && (name.empty() || findNet(name)); ++n)
    name = offeredNetName(n);
  name = askNetName(label, name);
  if (name.empty()) return 0;
  const int net = findNet(name);
  if (net == 0) return makeNet(name, width);
  // An existing name that belongs to neither side is the third case below. It takes one connection
  // more, to tie the pin to that net, and hence the check for room.
  if (net == first || net == second) return net;
  if (!UAskYesNo(messageText(kAskOther, name).c_str()) || !hasRoomFor(kKindConnection)) return 0;
  if (ConnPinNet(pin) != net) joinToNet(pin, net);
  return net;
}

// The connections of the table are first brought into the edit, so that the change below reaches
// them together with those already there. A net of 0 or equal to the target needs no work.
void mergeNet(int from, int into) {
  if (from == 0 || from == into) return;
  if (KindIdValid(kKindNet, from))
    for (const int id : connectionsOfNet(from)) addConnectionToEdit(id);
  changeSelected<DbConn>(kKindConnection, [=](DbConn& c, const AltView&) {
    if (c.net == from) c.net = int16_t(into);
  });
}

// ---------------------------------------------------------------- adding

Pin start;
int startNet = 0;
// Has one entry for each level that ConnToolAddPin pushed, so popping a level and popping an entry
// must go together.
std::vector<std::pair<Pin, int>> earlier;  ///< starts with their nets; each next pin has a level
Point bandEnd;
Ghost band([] {
  const Point from = placeOf(start);
  DrawLineColor(from.x, from.y, bandEnd.x, bandEnd.y, kPaletteWhite, kDrawGhost);
});

/// What has been drawn so far, and the net that the next connection joins.
void showWork() {
  DrawAlt(kDrawNormal);
  drawPin(start, kDrawHighlight);
  forEachConnectionOf(startNet, [](const DbConn& c) { drawWithPins(c, kDrawHighlight); });
}

// Makes `pin` the end from which the next connection starts. The band begins at the pointer, not
// at the end of the former one.
void startAt(Pin pin, int net) {
  start = pin, startNet = net, bandEnd = pointer();
  showWork();
  const std::string netText = net != 0 ? messageText(kNetIs, netNameOf(net)) : LangStr(kNoNetName);
  UStatusSetPrefix((textOf(pin) + "  " + netText + " ").c_str());
  UiUpdateStatus();
}

void ConnToolAddPin() {
  const Pin pin = ConnPinAt();
  // Room for two: the connection itself and the one that ConnNetChoose may add to reach a third
  // net.
  if (pin.component == 0 || !hasRoomFor(kKindConnection, 2)) return;
  if (pin == start) return UMessage(LangStr(kSamePin));
  const int other = ConnPinNet(pin);
  // A level of its own for this pin, so that the question about the net, a merge and the
  // connection can be taken back together.
  AltPush();
  int net = startNet != 0 ? startNet : other;
  // Asked if neither pin has a net or if they have different ones. From net 5 to a pin without a
  // net, 5 is used, and from no net to a pin of net 7, 7. Only 5 against 7, or none against none,
  // needs the person.
  if (net == 0 || (other != 0 && other != net)) net = ConnNetChoose(startNet, other, start);
  if (net == 0) return AltPop(0);
  mergeNet(startNet, net);
  mergeNet(other, net);
  putLink(start, pin, net);
  // Recorded after the last way out, so a cancelled pin leaves no entry behind. The net stored is
  // the one from before the merge, which is what the popped level restores.
  earlier.emplace_back(start, startNet);
  startAt(pin, net);
}

/// The last pin; the first one ends it all.
int takeBackPin() {
  band.hide();
  // With no connection left to take back, the whole edit is dropped and the tool is idle again.
  if (earlier.empty()) return cancelToolEdit(), becomeIdle(), 1;
  AltPop(0);
  // A copy, so it outlives the pop_back below.
  const auto [pin, net] = earlier.back();
  earlier.pop_back();
  startAt(pin, net);
  return WinRedraw(0), 1;
}

// Pushes no level, so the choice belongs to the last pin and is taken back with it. A start
// without a net has nothing to merge, and the chosen net simply waits for the next connection.
void chooseOwnNet() {
  const int net = ConnNetChoose(startNet, 0, start);
  if (net != 0) mergeNet(startNet, net), startAt(start, net);
}

int ConnToolChoice(int command) {
  if (PictureHold::isHeld()) return command == IDM_MOUSE_MOVE;
  // Without an open edit there is nothing to continue, so whatever comes is treated as letting go.
  switch (AltGetDepth() > 0 ? command : IDM_LET_GO) {
    case IDM_MOUSE_MOVE:
      return changeGhost(band, [] { bandEnd = pointer(); }), 1;
    case IDM_SELECT:
      return changeGhost(band, ConnToolAddPin), 1;
    case cmd::kChooseNet:
      return changeGhost(band, chooseOwnNet), 1;
    case cmd::kUndo:
      return takeBackPin();
    // Letting go keeps the connections drawn so far. It is undoing back past the first pin that
    // discards them.
    case IDM_LET_GO:
      band.hide();
      commitToolEdit();
      return becomeIdle(), 1;
    case IDM_SYNC:
      // An edit without changes may stay open, while one with changes is committed first.
      return editChangesNothing() || ConnToolChoice(IDM_LET_GO);
    case IDM_EXPOSE:
      // The work is redrawn only if the band is not shown already.
      if (!band.isShown()) showWork();
      return band.show(), 1;
    case IDM_RELEASE:
      return band.hide(), 1;
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kChooseNet});
    default:
      return command == IDM_END_DRAG || command == IDM_EXTEND;
  }
}

void beginConnection() {
  const Pin pin = ConnPinAt();
  if (pin.component == 0) return;
  openEdit();
  earlier.clear();
  UStatusPrompt(kNextPinPrompt);
  startAt(pin, ConnPinNet(pin));
  Ui->followsPointer = true;
  Ui->flags |= kWinBoxDrag;  // a drag between two clicks means nothing here
  Mode.choice = ConnToolChoice;
}

// ---------------------------------------------------------------- deleting

/// The net's other connections that hang together with each end of this one. Both are empty unless
/// the net falls in two without it.
std::array<std::vector<int>, 2> sidesWithout(int deleted) {
  // Cutting B-C out of A-B, B-C, C-D leaves {A-B} and {C-D}. Cutting A-B leaves one side empty, so
  // both are returned empty and no question about a split follows.
  const DbConn& gone = *ConnGetPtr(deleted);
  std::vector<int> others = connectionsOfNet(gone.net);
  std::erase(others, deleted);
  JoinedPins joined;
  for (const int id : others) joined.join(*ConnGetPtr(id));
  const int from = joined.groupOf(fromPin(gone)), to = joined.groupOf(toPin(gone));
  std::array<std::vector<int>, 2> sides;
  for (const int id : others) {
    const DbConn& other = *ConnGetPtr(id);
    // One end is enough, since a connection puts both its ends into the same group. An end without
    // a component is avoided.
    const int group = joined.groupOf(other.fromComp != 0 ? fromPin(other) : toPin(other));
    // Index 0 is the side of the from pin. If the net still holds together by another way, both
    // groups are equal, all of them go to index 0, and the last line empties the result.
    if (group == from || group == to) sides[group != from].push_back(id);
  }
  return sides[0].empty() || sides[1].empty() ? decltype(sides){} : sides;
}

// Asks for a net for each side and puts that side's connections into it. False means that the
// person gave up or named the same net twice, and then the caller has to cancel the edit, which
// also holds what the first side has changed.
bool split(const DbConn& gone, const std::array<std::vector<int>, 2>& sides) {
  if (!UAskYesNo(messageText(kAskSplit, netNameOf(gone.net)).c_str())) return false;
  int nets[2] = {};
  const ScratchConn connection;
  for (const int side : {0, 1}) {
    const Pin pin = side == 0 ? fromPin(gone) : toPin(gone);
    const auto drawSide = [&](int mode) {
      for (const int id : sides[side]) drawWithPins(*ConnGetPtr(id), mode);
    };
    drawSide(kDrawHighlight);
    // The first side is offered the present name, the second a new one. A net made here takes over
    // the width of the connection that goes.
    nets[side] = ConnNetChoose(side == 0 ? gone.net : 0, 0, pin, messageText(kSideOf, textOf(pin)),
                               gone.corner[0].width);
    drawSide(kDrawNormal);
    if (nets[side] == 0) return false;
    for (const int id : sides[side]) {
      ConnGet(id, connection.get());
      connection->net = int16_t(nets[side]);
      putInEdit(kKindConnection, id, connection.get(), 0);
    }
  }
  if (nets[0] == nets[1]) UMessage(LangStr(kSameName));
  return nets[0] != nets[1];
}

void ConnToolDelete() {
  const int id = nearestConnection(pointer(), Ui->layer);
  if (id == 0) return UBeep();
  const ScratchConn gone;
  ConnGet(id, gone.get());
  const std::string question = messageText(kDeleteConnection, textOf(fromPin(*gone)),
                                           textOf(toPin(*gone)), netNameOf(gone->net));
  if (!UAskYesNo(question.c_str())) return;
  openEdit();
  // Two filled sides mean that the net would fall apart, so it is split before the connection is
  // deleted, all in one edit. Otherwise the deletion alone is enough.
  if (const auto sides = sidesWithout(id); !sides[0].empty() && !split(*gone, sides))
    return cancelToolEdit();
  putInEdit(kKindConnection, id, gone.get(), kAltDeleted);
  commitToolEdit();
}

void ConnToolDisconnect() {
  // Ends quietly for a pin without a net, while a click that hits no pad has already beeped in
  // ConnPinAt.
  const Pin pin = ConnPinAt();
  const int net = pin.component != 0 ? ConnPinNet(pin) : 0;
  if (net == 0) return;
  UHighlightObject(kKindComponent, pin.component, pin.pad);
  // A refusal also has to take the highlight off the pin again.
  if (!UAskYesNo(messageText(kDisconnect, textOf(pin), netNameOf(net)).c_str()))
    return UHighlightObject(0, 0, 0);
  openEdit();
  UcConnJoinAtPin(pin.component, pin.pad, net, 1, 1);
  commitToolEdit();
}

int click() {
  static bool hasWarned = false;
  const char* const note = LangStr(kNotAnnotated);
  // The flag is static, so the note comes with the first click and not again while the program
  // runs. For userClass 0 it is a message, for the others a beep with the text in the status line.
  if (!std::exchange(hasWarned, true)) prefs.userClass == 0 ? UMessage(note) : UStatusBeep(note);
  // In the order of Task, whose value is the index.
  constexpr void (*kWork[])() = {beginConnection, ConnToolDelete, ConnToolDisconnect};
  kWork[task]();
  return 1;
}

int setTask(Task next) {
  task = next;
  promptWhileIdle(kFirstPrompt + int{task});
  return UpdateWindowCaption(), 1;
}

}  // namespace

const char* ConnToolModeText() { return LangStr(kFirstCaption + int{task}); }

int ConnTool(int event) {
  switch (event) {
    case IDM_INIT:
      setTask(task);
      [[fallthrough]];
    case IDM_GRID_CHANGED:
      return usePlacementGrid(), 1;
    case IDM_MOUSE_MOVE:
      return trackPointer(kCursorIdle);
    case IDM_SELECT:
      return click();
    case IDM_LET_GO:
      // Letting go while idle returns from deleting or disconnecting to drawing connections.
      return setTask(kAdding);
    case IDM_CONTEXT_MENU:
      return showToolMenu({cmd::kAddConnection, cmd::kDeleteConnection, cmd::kDisconnectPin,
                           kSeparator, cmd::kMinimiseConnections, cmd::kUndo});
    case cmd::kMinimiseConnections:
      return UEndCommand(), minimiseConnections();
    case cmd::kAddConnection:
    case cmd::kDeleteConnection:
    case cmd::kDisconnectPin:
      // The three commands lie 2 apart, so offsets 0, 2 and 4 become the tasks 0, 1 and 2. The
      // running command is ended first, while its own task is still set.
      return UEndCommand(), setTask(Task((event - cmd::kAddConnection) / 2));
    default:
      return 0;
  }
}
