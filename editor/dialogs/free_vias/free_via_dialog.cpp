// The padstack, net and place of free vias and test points, and their selection.
#include <set>

#include "editor/dialogs/components/component_fields.h"
#include "editor/dialogs/components/footprint_field.h"
#include "editor/dialogs/components/new_component.h"
#include "editor/dialogs/free_vias/free_via_defaults.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/net_membership.h"
#include "editor/edits/settling.h"
#include "editor/placer/placer.h"
#include "editor/routing/routing.h"
#include "editor/shell/frame/windows.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace dialogs {

namespace {

using namespace texts::free_via_dialog;
using texts::component_fields::kNoX;
using texts::component_fields::kNoY;
using texts::free_via_defaults::kViaFootprint;
using texts::free_via_defaults::kViaGroup;
using texts::free_via_defaults::kViaNet;

/// What the dialogs say of the two kinds.
struct Wording {
  int kind;
  int dialog, selectDialog;
  int one, many, sentence;
};
constexpr Wording kOfFreeVias{kFreeVia,    kFreeViaTitle, kSelectViasTitle,
                              kOneFreeVia, kManyFreeVias, kFreeVias};
constexpr Wording kOfTestPoints{kTestPoint,    kTestPointTitle, kSelectTestPointsTitle,
                                kOneTestPoint, kManyTestPoints, kTestPoints};

constexpr FlagBox kLockedBox[] = {{kLocked, kCompLocked}};

// Never returns 0: without a window or either kind picked, the program ends with `code`.
int pickedKinds(int code) {
  const int kinds = Ui ? Ui->toolFlags & kFreeViaOrTestPoint : 0;
  if (kinds == 0) ComErrInt(code, 0);
  return kinds;
}

// When both kinds are picked, the first record's own kind decides.
const Wording& wordingFor(const ComponentEdit& edit) {
  const int kinds = pickedKinds(64647);
  const int kind = kinds == kFreeViaOrTestPoint ? edit.record().freeVia : kinds;
  return kind & kTestPoint ? kOfTestPoints : kOfFreeVias;
}

/// With the vias of that kind that can serve those of the open edit.
void frViaFillFootprints(Form& form, int kind) {
  // Each entry carries its padstack number. Padstacks that are defined on no layer, or that the
  // edited vias could not use, are left out.
  for (int via = 1; via <= boardHeader().viaPadstackCount; ++via) {
    const bool isTestPoint = ThruGetPtr(via)->flags & kPadstackTestPoint;
    if (isTestPoint == (kind == kTestPoint) && isDefinedAnywhere(via) &&
        frViaPadstackValid(via, kind))
      form.addEntry(kViaFootprint, NameStr(ThruGetPtr(via)->name), via);
  }
}

// Edits the selected vias in one pass: run() describes the form, accept() reads and applies it
// when the person agrees, and edit_ is finished only after that succeeded.
class FreeViaDialog {
 public:
  bool run();

 private:
  int commonNet() const;
  void describe();
  int readFootprint();
  int readNet() const;
  void checkPadstack(int footprint) const;
  void accept();

  // The order of these members matters, since each initializer uses earlier ones: the wording and
  // the values before come from edit_, form_ needs wording_, and footprint_ holds on to form_.
  const ComponentEdit edit_;
  const Wording& wording_ = wordingFor(edit_);
  const int netBefore_ = commonNet();
  const std::string footprintBefore_ = edit_.commonFootprint().value_or("");
  Form form_{wording_.dialog, messageText(edit_.hasNew() ? kAdd : kEdit, LangStr(wording_.dialog))};
  FootprintField footprint_{form_, kViaFootprint};
  bool hasMoved_ = false;
};

/// 0 when they have none, or several.
int FreeViaDialog::commonNet() const {
  // Each via is looked up by its pin 1. A negative answer from netAt is turned into 0, so callers
  // have one value for "no common net".
  const EditedConnections connections;
  const int net = connections.netAt({edit_.entry().id, 1});
  for (int place = 1; place < edit_.count(); ++place)
    if (connections.netAt({edit_.entry(place).id, 1}) != net) return 0;
  return std::max(net, 0);
}

void FreeViaDialog::describe() {
  const DbComp shown = edit_.record();
  form_.note(edit_.count() == 1 ? messageText(wording_.one, NameStr(shown.name))
                                : filledText("%d %s", {edit_.count(), LangStr(wording_.many)}));
  form_.column([&] {
    const bool proposes = edit_.hasNew() && shown.footprint == 0;
    form_.combo(kViaFootprint, ud::kDropDown | ud::kSorted, Form::kListWidth,
                proposes ? frViaDefaultFootprint(wording_.kind) : footprintBefore_);
    frViaFillFootprints(form_, wording_.kind);
    // Existing vias without a common net show a blank, which readNet takes as "leave them" when
    // there are several.
    form_.netCombo(kViaNet, netBefore_ != 0  ? netName(netBefore_)
                            : edit_.hasNew() ? frViaDefaultNet(wording_.kind)
                                             : "");
    form_.numberEdit(kGroup, shown.group, edit_.enable(kLocationColumn));
  });
  form_.button(
      kBrowse, [&] { footprint_.browse(footprintBefore_); }, edit_.enable(kFootprintColumn));
  form_.group(kPlace, [&] {
    // Positions are shown relative to the datum: x 1200 with a datum of 1000 appears as 200.
    // accept() adds the datum again through coordinate().
    form_.lengthEdit(kX, shown.x - boardHeader().datumX, edit_.enable(kLocationColumn));
    form_.lengthEdit(kY, shown.y - boardHeader().datumY, edit_.enable(kLocationColumn), kSameRow);
  });
  form_.box(kLockedBox[0], shown.flags, edit_.enable(kFlagsColumn));
}

/// 0: they keep theirs.
int FreeViaDialog::readFootprint() {
  // A footprint picked by browsing comes before the text in the field.
  if (const int picked = footprint_.UcSymBrowseResult()) return picked;
  // A new via without a footprint cannot keep one, so its proposed name is looked up even if
  // nobody touched it.
  const bool needsOne = edit_.hasNew() && edit_.record().footprint == 0;
  if (!needsOne && !namesOtherFootprint(form_, kViaFootprint, footprintBefore_)) return 0;
  return footprint_.named(kNeedsFootprint);
}

/// 0: they keep theirs.
int FreeViaDialog::readNet() const {
  const std::string name = form_.text(kViaNet);
  // The order of these tests matters. Several existing vias may leave the field blank to keep
  // their nets; a single via without a net gets past both early returns and is refused until it
  // names one.
  if (name.empty() && edit_.count() > 1 && !edit_.hasNew()) return 0;
  if (netBefore_ != 0 && !form_.isTouched(kViaNet)) return 0;
  if (name.empty() || name == "-") refuse(kViaNet, kNeedsNet, LangStr(wording_.sentence));
  return netNamed(name, kViaNet);
}

void FreeViaDialog::checkPadstack(int footprint) const {
  const int via = footprint != 0 ? viaOfFootprint(footprint) : 0;
  // A footprint that belongs to no via padstack has nothing to check here.
  if (via == 0) return;
  if (!frViaPadstackValid(via, wording_.kind)) {
    confirm(kViaFootprint, messageText(kUndefined, LangStr(wording_.many)));
  }
  // Makes the padstack current, so that frViaDefaultFootprint can propose it for the next free
  // via.
  if (wording_.kind == kFreeVia) UrViaSetCurrent(via);
}

void FreeViaDialog::accept() {
  // All fields are read before the edit level is opened, so a refusal here leaves the records
  // untouched.
  const int footprint = readFootprint();
  const auto x = form_.coordinate(kX, kNoX, boardHeader().datumX);
  const auto y = form_.coordinate(kY, kNoY, boardHeader().datumY);
  const auto group = form_.number(kGroup, 0, kHighestComponentGroup);
  const int net = readNet();
  const FlagChange lock = form_.flags(kLockedBox);

  // accept() can run again after a refusal, so the result of an earlier attempt must not linger.
  hasMoved_ = false;
  EditLevel step;
  FootprintChange change(kViaFootprint);
  edit_.changeEach([&](const AltView& entry, DbComp& via) {
    if (footprint != 0) change.UcCompSymChange(via, entry.id, footprint);
    // A blank coordinate falls back on the via's own, so several vias can be given a common x
    // while each keeps its y.
    const Point origin{x.value_or(via.x), y.value_or(via.y)};
    hasMoved_ |= origin != Point{via.x, via.y};
    moveOrigin(via, origin);
    via.group = int16_t(group.value_or(via.group));
    lock.applyTo(via.flags);
  });

  std::set<int> changedNets;
  // Runs after changeEach has stored the records, so record(place) already has the new footprint
  // and the pad count is that of the new one. A footprint without pads has no pin to connect.
  for (int place = 0; net != 0 && place < edit_.count(); ++place) {
    const Pin pin{edit_.entry(place).id, 1};
    const int before = change.connections.netAt(pin);
    if (before == net || headOf(edit_.record(place).footprint).padCount == 0) continue;
    if (before > 0) leaveNet(change.connections, pin, before, {});
    putIntoNet(change.connections, pin, net);
    changedNets.insert({before, net});
  }
  // The set lets each net be checked once, after all pins have changed over, rather than once for
  // every via.
  for (const int changed : changedNets) pinNetCheck(change.connections, changed, true);

  // 0 meant that the vias keep their footprint, so the one named in the field is checked instead.
  checkPadstack(footprint != 0 ? footprint : SymFind(form_.text(kViaFootprint).c_str()));
  footprint_.refreshCopies(change);
  // Tracks need repair only if a via moved or changed its footprint; a new net alone does not lead
  // here.
  if (hasMoved_ || footprint != 0) {
    UcConnAltRepair();
    if (areChecksOnline() && !Ui->graphic) settleOrRefuse(0);
  }
  // Reached only if nothing was refused; a level that is not kept takes its changes with it.
  step.keep();
}

bool FreeViaDialog::run() {
  describe();
  if (!footprint_.finish(form_.run([&] { accept(); }))) return false;
  // hasMoved_ has been set by the accept() that ended the form.
  edit_.finish(hasMoved_);
  return true;
}

// ---------------------------------------------------------------- selection

bool excludesLocked = true;  ///< as it was asked for last

/// A graphic window knows its selection by the components' flags. Whether any matches.
template <class Matches>
bool markMatches(Matches matches) {
  // The matches are collected first and handed over together; when there are none, the selection
  // stays as it was.
  std::set<int> ids;
  for (int id = 1; id <= recordCount(kKindComponent); ++id)
    if (matches(id, *CompGetPtr(id))) ids.insert(id);
  if (!ids.empty()) chooseForPlacing(ids);
  return !ids.empty();
}

void select(const Form& form, const Wording& wording) {
  const std::string name = form.text(kViaNet), pattern = form.text(kViaFootprint);
  // A blank or "-" becomes 0, which lets vias of any net match.
  const int net = name.empty() || name == "-" ? 0 : netNamed(name, kViaNet);
  const std::optional<int> group = form.number(kViaGroup, 0, kHighestViaGroup);
  // Stored before the search, so the choice is remembered even when nothing matches and the dialog
  // stays open.
  excludesLocked = form.isChecked(kWithoutLocked);
  const auto matches = [&](int id, const DbComp& via) {
    // Blank criteria drop out: without a group, value_or compares the via's group with itself and
    // is true.
    return (via.freeVia & wording.kind) && (net == 0 || FrViaGetNetId(id) == net) &&
           fitsPattern(baseNameOf(via.footprint).c_str(), pattern) &&
           !(excludesLocked && (via.flags & kCompLocked)) && group.value_or(via.group) == via.group;
  };
  // A graphic window marks components, while other windows put the matching records into the open
  // edit.
  if (!(Ui->graphic ? markMatches(matches) : putMatches<DbComp>(kKindComponent, matches)))
    refuse(kViaFootprint, kNoMatch, LangStr(wording.many));
  enableUndo();
}

}  // namespace

}  // namespace dialogs

int UeFrVia() { return dialogs::FreeViaDialog().run(); }

int UiFrViaSelectDialog() {
  using namespace dialogs;
  // With both kinds picked this settles on free vias, and select() then matches only those;
  // wordingFor asks the record instead.
  const Wording& wording = pickedKinds(64646) & kFreeVia ? kOfFreeVias : kOfTestPoints;
  Form form(wording.selectDialog);
  form.column([&] {
    describeViaList(form, wording.kind, "");
    form.netCombo(kViaNet, "");
    form.edit(kViaGroup, Form::kValueWidth, "");
  });
  form.box(kWithoutLocked, excludesLocked);
  return form.run([&] { select(form, wording); });
}
