// Which net a pin belongs to: one pin is moved to another net, or a list of pins joins or leaves
// one.
#include <sstream>

#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/commit.h"
#include "editor/edits/net_membership.h"
#include "editor/placer/placer.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/base.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::pin_net_dialog;

// Changes which net pins belong to. ConnObjCommand starts editPinNet, which loads the selection
// into an edit, lets UePinNet choose the form for a net or for one pin, and then commits or drops
// the edit. Both forms work alike: check the input, open an EditLevel, move the pins through one
// EditedConnections, run pinNetCheck on the nets concerned, and keep the level as the last step.
constexpr int kPackagePinFlag = 0x10;

/// The package fixes the pin's net.
bool packPinFlag(Pin pin) {
  const int package = CompGetPtr(pin.component)->package;
  // Zeroed, so that a component without a package answers false.
  DbPackPin record{};
  if (package != 0) PackGetPad(package, pin.pad, &record);
  return record.pinType & kPackagePinFlag;
}

std::string aboutPin(int message, Pin pin, int net) {
  return messageText(message, componentName(pin.component), compPadPinName(pin.component, pin.pad),
                     netName(net));
}

std::vector<int> netsAt(const EditedConnections& connections, Pin pin) {
  std::vector<int> nets;
  // A pin can have several connections of one net; each net is listed once, in the order found.
  for (const int id : connections.at(pin))
    if (!std::ranges::count(nets, connections.get(id).net)) nets.push_back(connections.get(id).net);
  return nets;
}

void describeKeeping(Form& form) {
  form.column([&] {
    // By default routes are kept and cut pieces are not.
    form.box(kKeepRoutes, true);
    form.box(kKeepCut, false);
  });
}

// ---------------------------------------------------------------- one pin

void movePin(const Form& form, Pin pin) {
  const std::string name = form.text(kNet);
  const int net = name == "-" ? 0 : findTyped(NetFind, name);
  // An empty field means no change, unlike "-", which takes the pin out of its nets.
  if (name.empty()) return;
  if (net == 0 && name != "-") refuse(kNet, kNoSuchNet, name);

  EditLevel step;
  EditedConnections connections;
  const int before = connections.netAt(pin);
  // A pin in several nets gets past this, since netAt then answers kSeveralNets, which is no net
  // of its own.
  if (net == before) return;
  const Leaving how{.keepRoutes = form.isChecked(kKeepRoutes)};
  if (before == connections.kSeveralNets) confirm(kNet, LangStr(kInSeveralNets));
  if (packPinFlag(pin)) confirm(kNet, LangStr(kFlaggedInPackage));
  // Listed before anything moves, because leaving a net changes the connections the list is read
  // from.
  std::vector<int> left = netsAt(connections, pin);
  // The pin stays in the target if it is already there. From nets 4 and 7 to 7, only 4 is left,
  // and then both are checked.
  std::erase(left, net);
  for (const int other : left) leaveNet(connections, pin, other, how);
  if (net != 0) putIntoNet(connections, pin, net);
  // The checks wait until the pin has left and joined, so that they see the final connections.
  for (const int other : left) pinNetCheck(connections, other, form.isChecked(kKeepCut));
  pinNetCheck(connections, net, form.isChecked(kKeepCut));
  // Reached only when each step went through; a refusal on the way leaves the level without keep.
  step.keep();
}

std::string pinNetName(Pin pin) {
  const std::vector<int> nets = netsAt(EditedConnections(), pin);
  // Of several nets the first one found is offered.
  return netName(nets.empty() ? 0 : nets.front());
}

bool runForPin(Pin pin) {
  Form form(kTitle);
  form.note(aboutPin(kPinIs, pin, 0));
  form.netCombo(kNet, pinNetName(pin));
  describeKeeping(form);
  return form.run([&] { movePin(form, pin); });
}

// ---------------------------------------------------------------- a list of pins

/// "U1.3". Both names may hold points themselves.
Pin parsePinRef(const std::string& word) {
  // Each point is tried as the border, from the left. "A.1.3" is read as pin "1.3" of "A" first,
  // then as pin "3" of "A.1"; the first pair that exists wins.
  for (size_t point = word.find('.'); point != word.npos; point = word.find('.', point + 1)) {
    const int component = findTyped(CompFind, word.substr(0, point));
    if (const int pad = compPadByPinName(component, word.substr(point + 1)))
      return {component, pad};
  }
  // Nothing is returned after this, so refuse must not come back.
  refuse(kPins, kNoSuchPin, word);
}

std::vector<Pin> parsePins(const std::string& list) {
  std::vector<Pin> pins;
  std::istringstream words(list);
  // Names are separated by white space. One unknown pin refuses the whole list before any pin is
  // changed.
  for (std::string word; words >> word;) pins.push_back(parsePinRef(word));
  return pins;
}

void checkPinList(const EditedConnections& connections, const std::vector<Pin>& pins, int net,
                  bool adds) {
  bool anyInNet = false;
  for (const Pin pin : pins) {
    for (const int has : netsAt(connections, pin)) {
      // Adding never pulls a pin out of another net; a pin already in this net is accepted.
      if (adds && has != net) refuse(kPins, aboutPin(kInOtherNet, pin, has));
      anyInNet |= has == net;
    }
  }
  // Removing asks only if not one of the pins is in the net, and the question names the last pin.
  // The list must not be empty here, which changePins makes sure of.
  if (!adds && !anyInNet) confirm(kPins, aboutPin(kNotInNet, pins.back(), net));
}

void changePins(const Form& form, int net) {
  const std::vector<Pin> pins = parsePins(form.wholeText(kPins));
  if (pins.empty()) return;
  const bool adds = !form.isChecked(kRemove);
  const Leaving how{.keepRoutes = form.isChecked(kKeepRoutes)};
  EditLevel step;
  EditedConnections connections;
  // The whole list is checked before the first pin moves.
  checkPinList(connections, pins, net, adds);
  for (const Pin pin : pins) {
    if (packPinFlag(pin)) confirm(kPins, LangStr(kFlaggedInPackage));
    adds ? putIntoNet(connections, pin, net) : leaveNet(connections, pin, net, how);
  }
  // Once for the net after all pins, not after each of them.
  pinNetCheck(connections, net, form.isChecked(kKeepCut));
  step.keep();
}

bool runForNet(int net) {
  Form form(kTitle);
  form.note(messageText(kNetIs, netName(net)));
  form.edit(kPins, 50, "");
  form.note(messageText(kHowToList, netName(net)));
  form.group(kWhatToDo, [&] {
    form.radio(kAdd, true);
    form.radio(kRemove, false, 1, kSameRow);
  });
  describeKeeping(form);
  return form.run([&] { changePins(form, net); });
}

// ---------------------------------------------------------------- the command

void editPinNet() {
  // Must come first: it fills the edit that the next line looks into.
  UiRouteCommand(IDM_LOAD_ALT);
  if (!AltGetFirst(kKindNet) && !AltGetFirst(kKindComponent)) {
    AltPopKeepingUndo(0);
    return UStatusBeep(LangStr(kNothingSelected));
  }
  UStatusAnnounce(LangStr(texts::shared::kEditing));
  // A 0 means that the dialog was cancelled, and the edit is dropped without a commit.
  if (!UePinNet()) {
    UStatusText(LangStr(texts::shared::kCancelled));
    return AltPop(0);
  }
  UStatusText(LangStr(texts::shared::kChanged));
  commitEdit();
  WinRedraw(0);
  PlTreeClose();
  if (Ui->kind == kRouteWindow) UrObjInvalidate();
  // A copy, so the values stay the same while the probe is sent again.
  const ProbedObject probed = Ui->probed;
  if (probed.kind != kKindConnection) SendProbe(probed.kind, probed.id, probed.pin, 0);
}

}  // namespace

}  // namespace dialogs

int UePinNet() {
  using namespace dialogs;
  // A net in the edit goes before a component.
  if (const int net = AltGetFirst(kKindNet)) return runForNet(net);
  const Pin pin{AltGetFirst(kKindComponent), Ui ? Ui->probed.pin : 0};
  if (pin.component == 0) ComErrInt(64691, 0);
  // The pin number comes from the probe, so it only counts if the probe is on this very component.
  // Ui is tested first because it may be null.
  if (!Ui || pin.component != Ui->probed.id) ComErrInt(64633, pin.component);
  if (pin.pad < 1 || pin.pad > SymPadsFromAlt(CompGetPtr(pin.component)->footprint))
    ComErrInt(64635, pin.pad);
  return runForPin(pin);
}

int ConnObjCommand(int command) {
  if (command == IDM_INIT) return 1;
  // Other commands answer 0, not handled. These three answer 1 even if the dialog is cancelled.
  if (command != IDM_DEFAULT && command != cmd::kProperties && command != cmd::kNetPins) return 0;
  dialogs::editPinNet();
  return 1;
}
