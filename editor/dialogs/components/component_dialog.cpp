// The names, the footprint, the place and the flags of components.
#include <utility>

#include "editor/dialogs/components/component_fields.h"
#include "editor/dialogs/components/footprint_field.h"
#include "editor/dialogs/components/new_component.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/settling.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "messages/dialogs.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/properties.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

using namespace texts::component_dialog;
using texts::component_fields::kNoX;
using texts::component_fields::kNoY;

// One table serves both directions: initPlaceDialog builds a box from each row and read() collects
// the changes with the same rows. A flag added here is shown and read without further code.
constexpr FlagBox kFlagBoxes[] = {{kFixed, kCompFixed},
                                  {kLocked, kCompLocked},
                                  {kKeyComponent, kCompKey},
                                  {kMark1, kCompMark1},
                                  {kRoutingEnabled, kCompNotSelectable, true},
                                  {kMark2, kCompMark2}};

std::string nameOrNothing(int name) { return name != 0 ? NameStr(name) : ""; }

// Works on its own copy of the record. It therefore must not be used on a component whose record a
// caller is still changing; placeSetCluster leaves out `id` for that reason.
void changeCluster(int component, int cluster) {
  DbComp record;
  AltGet(kKindComponent, component, &record);
  record.cluster = int16_t(cluster);
  putInEdit(kKindComponent, component, &record, 0);
}

int clusterOf(int component) {
  return static_cast<const DbComp*>(AltGetPtr(kKindComponent, component))->cluster;
}

/// Joins the cluster of `other`, or with 0 leaves its own. A head that goes hands over to the first
/// of its members.
void placeSetCluster(int id, int other, DbComp& record) {
  // A cluster is known by the id of its head, and the head carries its own id as well. If `other`
  // is 7 and belongs to cluster 3, the head is 3; if 7 has no cluster yet, 7 itself becomes the
  // head.
  const int head = other == 0 ? 0 : clusterOf(other) != 0 ? clusterOf(other) : other;
  if (head == record.cluster) return;
  // A component that was alone until now has 0 here and must be marked as head of the new cluster.
  // `id` is left out because its record is the caller's and gets the number in the next step.
  if (head != 0 && head != id) changeCluster(head, head);
  // The exchange stores the new head and gives back the old one. Only if that was `id` itself do
  // the others need a new head.
  if (std::exchange(record.cluster, int16_t(head)) != id) return;
  int heir = 0;
  for (int member = 1; member <= recordCount(kKindComponent); ++member) {
    // The members still carry the number of the head that leaves. If 4 leaves the cluster of 4, 6
    // and 9, then 6 becomes the heir and gets 6, and 9 gets 6 too.
    if (member == id || clusterOf(member) != id) continue;
    if (heir == 0) heir = member;
    changeCluster(member, heir);
  }
}

void renameFootprintCopy(const DbComp& record) {
  // With no `original` the footprint is not a copy made for a component, so its name does not
  // follow the component's.
  if (headOf(record.footprint).original == 0) return;
  const ScratchSym copy;
  AltGet(kKindFootprint, record.footprint, copy.get());
  copy->name = createName(std::string(NameStr(copy->name)) + '_' + NameStr(record.name));
  putInEdit(kKindFootprint, record.footprint, copy.get(), 0);
}

class ComponentDialog {
 public:
  bool run();

 private:
  /// What the fields ask for. Texts are name ids, 0 for none.
  struct Wish {
    // 0 leaves the footprints as they are; placeEndDialog then skips the change of footprint.
    int footprint = 0;
    bool isChecked = false;  ///< the pick has made sure of the footprint
    std::optional<std::string> name;
    // An empty one leaves each component its own value, so 0 remains free as a wish: cluster 0
    // leaves the cluster, part type 0 clears it.
    std::optional<int> x, y, rotation, group, cluster, package, partType, value;
    FlagChange flags;
  };

  void initPlaceDialog();
  void describeNames(const DbComp& shown);
  void describePlace(const DbComp& shown);

  void readFootprint(Wish& wish);
  std::optional<int> readRecord(int field, Finder find, int complaint) const;
  Wish read();

  void changeNames(const Wish& wish, const AltView& entry, DbComp& record, AttributeEdit&) const;
  void changePlace(const Wish& wish, DbComp& record);
  void placeEndDialog();

  // Must stay the first member: the footprint name and the title of the form are initialized from
  // it.
  const ComponentEdit edit_;
  // Nothing when the components come from different footprints. The field is then disabled, and
  // read() passes over it.
  const std::optional<std::string> footprintName_ = edit_.commonFootprint();
  const int valueNumber_ = SymAttrInt("VALUE");
  Form form_{kDialog, LangStr(edit_.hasNew() ? kNewTitle : kEditTitle)};
  // Holds a reference to `form_` and so has to be declared after it.
  FootprintField footprint_{form_, kFootprint};
  bool hasMoved_ = false;  ///< any of them, in this OK
  bool isPlaced_ = false;  ///< by that, or by what was typed for a new one: it is not dragged on
};

// ---------------------------------------------------------------- what it shows

void ComponentDialog::describeNames(const DbComp& shown) {
  const int whole = edit_.enable(kWholeComponent);
  if (whole == 1) form_.edit(kReference, 24, NameStr(shown.name));
  // The form gets either the package or the part type, depending on the first component. read()
  // asks for both all the same and relies on the absent field giving nothing.
  if (shown.package != 0) {
    const ScratchPack package;
    PackGetHeader(shown.package, package.get());
    form_.edit(kPackage, 24, NameStr(package->name), edit_.enable(kPackageColumn));
  } else {
    form_.edit(kPartType, 24, nameOrNothing(shown.partType), whole);
  }
  form_.edit(kValue, 24, nameOrNothing(shown.value), whole);
  form_.edit(kFootprint, 24, footprintName_.value_or(""),
             footprintName_ && edit_.enable(kFootprintColumn));
}

void ComponentDialog::describePlace(const DbComp& shown) {
  const int located = edit_.enable(kLocationColumn);
  // Places are shown relative to the datum: x 5000 with datumX 2000 appears as the length 3000.
  // read() passes the same datum when it takes the coordinate back.
  form_.lengthEdit(kX, shown.x - boardHeader().datumX, located, kThreeInRow);
  form_.lengthEdit(kY, shown.y - boardHeader().datumY, located, kThreeInRow);
  form_.rotationEdit(kRotation, shown.rotation, edit_.enable(kRotationColumn), kThreeInRow);
  form_.numberEdit(kGroup, shown.group, located, kThreeInRow);
  form_.edit(kCluster, Form::kValueWidth, componentName(shown.cluster), located, kThreeInRow);
}

// ---------------------------------------------------------------- what it reads

void ComponentDialog::readFootprint(Wish& wish) {
  // Has to come before the text is looked up, because it discards a pick that the text no longer
  // names.
  wish.footprint = footprint_.UcSymBrowseResult();
  wish.isChecked = wish.footprint != 0;
  const bool hasNone = edit_.record().footprint == 0;
  const bool isOther = namesOtherFootprint(form_, kFootprint, *footprintName_);
  // An emptied field does not count as another footprint, so it changes nothing on an existing
  // component. A new one without a footprint still goes to named(), which refuses the empty text.
  if (!wish.isChecked && (isOther || (hasNone && edit_.hasNew())))
    wish.footprint = footprint_.named(kNeedsFootprint);
}

/// "-" is none.
std::optional<int> ComponentDialog::readRecord(int field, Finder find, int complaint) const {
  // Nothing typed gives nothing, "-" gives 0, and a name that is not found is refused. The second
  // test for "-" keeps a wanted 0 apart from a failed search.
  const std::optional<std::string> name = form_.typed(field);
  if (!name) return {};
  const int id = *name == "-" ? 0 : findTyped(find, *name);
  if (id == 0 && *name != "-") refuse(field, complaint);
  return id;
}

// Collects and checks every field before placeEndDialog touches a component, so a refusal in here
// leaves the components of the edit as they were.
ComponentDialog::Wish ComponentDialog::read() {
  Wish wish;
  if (footprintName_) readFootprint(wish);
  wish.x = form_.coordinate(kX, kNoX, boardHeader().datumX);
  wish.y = form_.coordinate(kY, kNoY, boardHeader().datumY);
  wish.rotation = form_.rotation(kRotation, kNoRotation);
  // The upper limit keeps the number within the int16_t that changePlace stores.
  wish.group = form_.number(kGroup, 0, kHighestComponentGroup);
  wish.cluster = readRecord(kCluster, CompFind, kNoSuchCluster);
  wish.package = readRecord(kPackage, PackFind, kNoSuchPackage);
  if (const auto text = form_.typed(kPartType)) {
    // Only the first word counts: "R10 5W" gives "R10". Without a blank, find gives npos and
    // substr takes the whole text.
    const std::string word = text->substr(0, text->find(' '));
    wish.partType = word == "0" || word == "-" ? 0 : createName(word);
  }
  // Unlike in the part type, "-" leaves the values alone here; "0" clears them.
  if (const auto text = form_.typed(kValue); text && *text != "-")
    wish.value = *text == "0" ? 0 : createName(*text);
  wish.name = edit_.newName(form_, kReference);
  wish.flags = form_.flags(kFlagBoxes);
  return wish;
}

// ---------------------------------------------------------------- what it changes

void ComponentDialog::changeNames(const Wish& wish, const AltView& entry, DbComp& record,
                                  AttributeEdit& attributes) const {
  // The footprint copy follows only when the component really got another name.
  if (wish.name && editRename({CompFind, kReference, kNameTaken}, *wish.name, entry, record.name,
                              record.uid, attributes))
    renameFootprintCopy(record);
  record.package = int16_t(wish.package.value_or(record.package));
  record.partType = wish.partType.value_or(record.partType);
  record.value = wish.value.value_or(record.value);
  // Comes after the record has its new value, which is passed on to the attribute. Without a typed
  // value the attribute is not touched.
  if (wish.value) attributes.putSchematicField(entry.id, valueNumber_, record.value);
}

void ComponentDialog::changePlace(const Wish& wish, DbComp& record) {
  // A coordinate that was not typed stays each component's own, so typing only x lines several
  // components up without changing their y.
  const Point origin{wish.x.value_or(record.x), wish.y.value_or(record.y)};
  const int rotation = wish.rotation.value_or(record.rotation);
  // Compared before moveOrigin changes the record, and gathered with |= because one moved
  // component is enough for the repair of the connections afterwards.
  hasMoved_ |= origin != Point{record.x, record.y} || rotation != record.rotation;
  moveOrigin(record, origin);
  record.rotation = int16_t(rotation);
  record.group = int16_t(wish.group.value_or(record.group));

  // The record still has its flags from before this OK, as applyTo runs later. A flag holds the
  // component only if it is on there and in the wish too, so clearing Fixed and typing a new x
  // works in one go. New components are exempt.
  const int held = hasMoved_ && !edit_.hasNew() ? record.flags & wish.flags.set : 0;
  if (held & kCompFixed) refuse(kFixed, kIsFixed, NameStr(record.name));
  if (held & kCompLocked) confirm(kLocked, messageText(kIsLocked, NameStr(record.name)));
}

void ComponentDialog::placeEndDialog() {
  const Wish wish = read();
  const BusyCursor busy;
  // OK can be pressed again after a refusal, and the earlier attempt must not count.
  hasMoved_ = false;
  // Opened before the first change and kept only after the last check, so that a refusal in
  // between does not leave half of the components changed.
  EditLevel step;
  FootprintChange change(kFootprint);
  edit_.changeEach([&](const AltView& entry, DbComp& record) {
    changeNames(wish, entry, record, change.attributes);
    if (wish.cluster) placeSetCluster(entry.id, *wish.cluster, record);
    changePlace(wish, record);
    const int flagsBefore = record.flags;
    wish.flags.applyTo(record.flags);
    // The exclusive or is nonzero only if the flag really changed; otherwise the connections need
    // not come into the edit.
    if ((flagsBefore ^ record.flags) & kCompNotSelectable)  // they take that from their components
      for (const int connection : change.connections.at(entry.id)) bringIntoEdit(connection);
    // Ends the work on this component only; changeEach goes on with the next.
    if (wish.footprint == 0) return;
    // A pick has had its pins checked in the browser's callback; a typed name has not.
    if (!wish.isChecked) change.symPinsFit(record, entry.id, wish.footprint);
    change.UcCompSymChange(record, entry.id, wish.footprint);
  });
  // After the loop, so that copies which the changes above have made are there too.
  footprint_.refreshCopies(change);
  if (hasMoved_ || wish.footprint != 0) {
    UcConnAltRepair();
    // Left out in the graphic tool.
    if (areChecksOnline() && !Ui->graphic) settleOrRefuse(kX);
  }
  step.keep();
  // For a new component one typed coordinate is enough to count as placed.
  isPlaced_ = edit_.hasNew() ? form_.isTypedIn(kX) || form_.isTypedIn(kY) : hasMoved_;
  if (wish.cluster) CompRecalc();
  tellBoxes(form_.typed(kReference).value_or("") + form_.typed(kPartType).value_or("") +
            form_.typed(kValue).value_or(""));
}

void ComponentDialog::initPlaceDialog() {
  const DbComp shown = edit_.record();
  if (edit_.count() > 1) {
    form_.note(messageText(kSoMany, edit_.count()));
  } else if (!edit_.enable(kWholeComponent)) {
    form_.note(messageText(kNameIs, NameStr(shown.name)));
  }
  form_.column([&] { describeNames(shown); });
  form_.button(
      kBrowse, [&] { footprint_.browse(footprintName_.value_or("")); },
      footprintName_ && edit_.enable(kFootprintColumn));
  form_.group(kPlace, [&] { describePlace(shown); });
  form_.group(kFlags, [&] {
    for (const FlagBox& box : kFlagBoxes) {
      // Routing has a column of its own in the sheet, so its box can be enabled apart from the
      // other flags.
      const int column = box.id == kRoutingEnabled ? kEnabledColumn : kFlagsColumn;
      form_.box(box, shown.flags, edit_.enable(column), kThreeInRow);
    }
  });
}

bool ComponentDialog::run() {
  initPlaceDialog();
  // finish has to see both outcomes: it keeps the level of a replacing pick after OK and discards
  // it after Cancel.
  if (!footprint_.finish(form_.run([&] { placeEndDialog(); }))) return false;
  edit_.finish(isPlaced_);
  return true;
}

}  // namespace

}  // namespace dialogs

int UeComp() {
  // The tool decides, not the selection: with a free via or test point tool the other dialog
  // opens.
  if (Ui && (Ui->toolFlags & kFreeViaOrTestPoint)) return UeFrVia();
  return dialogs::ComponentDialog().run();
}
