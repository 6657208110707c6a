// Asks for a polar array. Its fields follow each other: radius and angle with the first member's
// place, the count with the angles.
#include <map>

#include "editor/dialogs/components/footprint_field.h"
#include "editor/dialogs/components/polar_array.h"
#include "editor/dialogs/forms/record_edit.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/edits/component_edits.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/tools/components/placing.h"
#include "editor/views/views.h"
#include "messages/dialogs.h"
#include "zibdb.h"

namespace dialogs {

namespace {

using namespace texts::polar_dialog;
using texts::component_dialog::kBrowse;
using texts::component_dialog::kFootprint;

constexpr Option kAnchors[] = {{kAtOrigin, int(Anchor::Origin)},
                               {kMiddleOfPads, int(Anchor::PadCentre)},
                               {kFirstPad, int(Anchor::FirstPad)},
                               {kInsertionPoint, int(Anchor::Insertion)}};
constexpr int kHighestGroup = 100;
constexpr double kDegree = 60;

/// The texts of the fields, as they were accepted last on one board.
struct Texts {
  std::string board;
  bool byStep = false;
  std::map<int, std::string> of = {};
} remembered;

// There are 60 units to the degree, so 5400 shows as 90.0000.
std::string degrees(double angle) { return filledText("%.4f", {angle / kDegree}); }

// Builds the texts in layers: fixed defaults, over them what was accepted last if the board's name
// and time still match, and over those the values of a picked component. The suggested first name
// is made afresh even when the other texts are remembered, because the number of components has
// changed since.
Texts startingTexts(int picked) {
  char name[kPathSize];
  GetActiveDatabaseName(name);
  Texts texts{std::string(name) + '@' + std::to_string(GetActiveDatabaseSysTime())};
  for (const int field : {kGroup, kCentreX, kCentreY, kFirstX, kFirstY, kRadius, kAngle, kStep,
                          kStartRotation, kRotationStep, kRotationOffset})
    texts.of[field] = "0";
  texts.of[kFootprint] = "-";
  texts.of[kCount] = "1";
  texts.of[kTotal] = "360";
  texts.of[kAnchor] = LangStr(kAtOrigin);
  if (remembered.board == texts.board) texts = remembered;
  texts.of[kFirstName] = std::to_string(recordCount(kKindComponent) + 1);
  if (picked == 0) return texts;

  DbComp component;
  AltGet(kKindComponent, picked, &component);
  const Point way =
      wayBetween({boardHeader().datumX, boardHeader().datumY}, {component.x, component.y});
  texts.of[kFootprint] = baseNameOf(component.footprint);
  texts.of[kGroup] = std::to_string(component.group);
  // The centre starts at the datum, so the first place, radius and angle are those of the
  // component as seen from there. A way of (300, 400) gives a radius of 500.
  texts.of[kCentreX] = texts.of[kCentreY] = "0";
  texts.of[kFirstX] = UiUnitsFromBase(way.x);
  texts.of[kFirstY] = UiUnitsFromBase(way.y);
  texts.of[kRadius] = UiUnitsFromBase(DistPointPoint(0, 0, way.x, way.y));
  texts.of[kAngle] = degrees(DbCalcAngle(way.x, way.y));
  texts.of[kStartRotation] = degrees(component.rotation);
  return texts;
}

int pickedComponent() {
  const std::vector<AltView> entries = selectedEntries(kKindComponent);
  return entries.empty() ? 0 : entries.back().id;
}

class PolarDialog {
 public:
  bool polarArrayDialog();

 private:
  void initPolarDialog();
  void fields(std::initializer_list<int> ids);

  int length(int field, int complaint, int origin = 0) const;
  double angle(int field) const;
  int count() const;
  Point centre() const;

  void polarFromFirst();
  void polarFromRadius();
  void polarAngleStep(int field);
  void followMode();
  void follow(int field);

  PolarArray polarReadAll();
  void polarEndDialog();

  /// In the order in which OK catches up with them.
  static constexpr int kFollowed[] = {kCentreX, kCentreY, kRadius, kAngle, kFirstX,
                                      kFirstY,  kCount,   kTotal,  kStep};

  // The order of these members counts: texts_ is built from picked_, and footprint_ on form_.
  const int picked_ = pickedComponent();
  Texts texts_ = startingTexts(picked_);
  Form form_{kTitle};
  FootprintField footprint_{form_, kFootprint, false};
};

void PolarDialog::fields(std::initializer_list<int> ids) {
  for (const int id : ids) form_.edit(id, Form::kValueWidth, texts_.of[id], 1, kTwoInRow);
}

void PolarDialog::initPolarDialog() {
  form_.edit(kFootprint, 30, texts_.of[kFootprint]);
  form_.button(
      kBrowse, [&] { footprint_.browse(form_.text(kFootprint)); }, true, kSameRow);
  form_.column([&] { fields({kFirstName, kGroup}); });
  form_.group(kWhere, [&] {
    fields({kCentreX, kCentreY, kRadius, kAngle, kFirstX, kFirstY});
    form_.combo(kAnchor, ud::kDropDownList, Form::kListWidth, texts_.of[kAnchor]);
    for (const Option& anchor : kAnchors) form_.addEntry(kAnchor, LangStr(anchor.id), anchor.value);
  });
  form_.group(kMembers, [&] {
    form_.edit(kCount, Form::kValueWidth, texts_.of[kCount]);
    form_.column(
        [&] {
          form_.radio(kByTotal, !texts_.byStep);
          form_.radio(kByStep, texts_.byStep, 1, kSameRow);
        },
        kSameRow);
    form_.column([&] { fields({kTotal, kStep}); });
  });
  form_.group(kTurning, [&] {
    for (const int id : {kStartRotation, kRotationStep, kRotationOffset})
      form_.edit(id, Form::kValueWidth, texts_.of[id], 1, kThreeInRow);
  });
}

// ---------------------------------------------------------------- single fields

int PolarDialog::length(int field, int complaint, int origin) const {
  // The origin is the point from which the typed value counts: the datum for the centre, the
  // centre for the first member when the array is read, and 0 where a mere distance is wanted.
  const std::optional<int> value = form_.coordinate(field, complaint, origin);
  if (!value) refuse(field, complaint);
  return *value;
}

double PolarDialog::angle(int field) const {
  // Either the total or the step is greyed, depending on the mode, and both must still be
  // readable.
  const std::string text = form_.evenIfGreyed(field);
  double value = 0;
  if (text.empty()) refuse(field, kNeedsAngle);
  if (!ParseRotationDbl(text.c_str(), &value)) throw Refusal{field};
  return value;
}

int PolarDialog::count() const {
  const std::optional<int> value = form_.number(kCount, 1, kMaxComponents);
  if (!value) refuse(kCount, kNeedsCount);
  return *value;
}

Point PolarDialog::centre() const {
  return {length(kCentreX, kNoCentreX, boardHeader().datumX),
          length(kCentreY, kNoCentreY, boardHeader().datumY)};
}

// ---------------------------------------------------------------- how they follow each other

void PolarDialog::polarFromFirst() {
  // The first place is typed relative to the centre, so the centre is not needed here. The start
  // rotation is set to the angle as well, which turns the first member along with its place on the
  // circle.
  const Point way{length(kFirstX, kNoFirstX), length(kFirstY, kNoFirstY)};
  form_.showLength(kRadius, DistPointPoint(0, 0, way.x, way.y));
  form_.show(kAngle, degrees(DbCalcAngle(way.x, way.y)));
  form_.show(kStartRotation, form_.text(kAngle));
}

void PolarDialog::polarFromRadius() {
  // Lays the radius along the x axis and turns it: 100 at 90 degrees becomes (0, 100).
  Point way{length(kRadius, kNoRadius), 0};
  if (way.x < 0) refuse(kRadius, kNoRadius);
  ArcRotate(&way.x, &way.y, RotRound(angle(kAngle)));
  form_.showLength(kFirstX, way.x);
  form_.showLength(kFirstY, way.y);
}

// Works out whichever of total and step is not being typed. The total is divided by the members
// and not by the gaps between them, so that a full turn does not put the last member on the first:
// 360 degrees over 8 gives steps of 45, and the last member lies at 315. A single member has no
// step to share out and gets fixed texts. The rotation step then follows the step.
void PolarDialog::polarAngleStep(int field) {
  const int members = count();
  if (form_.isChecked(kByTotal)) {
    const double step = angle(kTotal) / members;
    form_.show(kStep, members == 1 ? "360" : degrees(step));
  } else {
    const double total = members * angle(kStep);
    // Ten members at 40 degrees would make 400, and the last ones would run over the first.
    if (members > 1 && std::abs(total) > kFullTurn) refuse(field, kMoreThanTurn);
    form_.show(kTotal, members == 1 ? "0" : degrees(total));
  }
  form_.show(kRotationStep, form_.evenIfGreyed(kStep));
}

void PolarDialog::followMode() {
  texts_.byStep = form_.isChecked(kByStep);
  form_.enable(kTotal, !texts_.byStep);
  form_.enable(kStep, texts_.byStep);
}

/// Only what has been typed: merely passing a field would round the others.
void PolarDialog::follow(int field) {
  if (!form_.isTouched(field)) return;
  if (field == kCentreX || field == kCentreY) centre();
  if (field == kFirstX || field == kFirstY) polarFromFirst();
  if (field == kRadius || field == kAngle) polarFromRadius();
  if (field == kAngle) form_.show(kStartRotation, form_.text(kAngle));
  if (field == kCount || field == kTotal || field == kStep) polarAngleStep(field);
  form_.show(field, form_.text(field));
}

// ---------------------------------------------------------------- OK

PolarArray PolarDialog::polarReadAll() {
  // A field that was typed in but not yet followed is caught up here, so that the values read
  // below belong together.
  for (const int field : kFollowed) follow(field);
  PolarArray array;
  array.firstName = upperCase(form_.text(kFirstName));
  if (array.firstName.empty()) refuse(kFirstName, kNeedsName);
  // Only the first name has to be free, since polarArrayCreate moves later ones on past names that
  // are taken.
  if (CompFind(array.firstName.c_str()) > 0) refuse(kFirstName, kNameTaken);
  array.group = form_.number(kGroup, 0, kHighestGroup, messageText(kGroupRange, 0, kHighestGroup))
                    .value_or(0);
  array.centre = centre();
  array.first = {length(kFirstX, kNoFirstX, array.centre.x),
                 length(kFirstY, kNoFirstY, array.centre.y)};
  array.count = count();
  // The total is divided anew because the shown step has four decimals: 360 degrees over 7 shows
  // as 51.4286, and seven of those are slightly more than a turn.
  array.step = texts_.byStep ? angle(kStep) : angle(kTotal) / array.count;
  array.startRotation = RotRound(angle(kStartRotation));
  array.rotationStep = RotRound(angle(kRotationStep));
  array.rotationOffset = RotRound(angle(kRotationOffset));
  // A footprint chosen by browsing goes before the typed name, which is looked up only when there
  // is none.
  array.footprint = footprint_.UcSymBrowseResult();
  if (array.footprint == 0) array.footprint = SymFind(form_.text(kFootprint).c_str());
  if (array.footprint == 0) refuse(kFootprint, kNoSuchFootprint);
  array.anchor = Anchor(form_.listValue(kAnchor).value_or(int(Anchor::Origin)));
  return array;
}

void PolarDialog::polarEndDialog() {
  // Reading comes before the edit level opens, so a refused field leaves nothing to take back. The
  // texts are remembered last, and therefore only for an array that was really made.
  const PolarArray array = polarReadAll();
  EditLevel step;
  if (picked_ != 0) beginChange();
  FootprintChange change(kFootprint);
  footprint_.refreshCopies(change);
  polarArrayCreate(array, picked_, change);
  UcConnAltRepair();
  step.keep();
  for (auto& [field, text] : texts_.of) text = form_.evenIfGreyed(field);
  remembered = texts_;
}

bool PolarDialog::polarArrayDialog() {
  initPolarDialog();
  for (const int field : kFollowed) form_.on(field, [this, field] { follow(field); });
  // Running it at the start as well opens the one of total and step that the remembered mode calls
  // for.
  for (const int event : {int{ud::kStart}, int{kByTotal}, int{kByStep}})
    form_.on(event, [&] { followMode(); });
  return footprint_.finish(form_.run([&] { polarEndDialog(); }));
}

}  // namespace

}  // namespace dialogs

// Works with two levels: the lower one holds what was picked, or is pushed here when there is
// none, and the upper one takes the members. On success both stay open for the drag. Otherwise the
// levels are popped down to the lower one, which goes too if it was pushed here. Starting at depth
// 0 thus ends at 0, and starting at 1 ends at 1 with the selection intact.
int UiPolarArray() {
  using namespace dialogs;
  if (!Ui) return 0;
  if (pickedComponent() == 0) UiRouteCommand(IDM_LET_GO);  // whatever else a tool holds
  const bool hasOwnLevel = AltGetDepth() == 0;
  if (hasOwnLevel) AltPush();
  AltPush();  // it goes when the members have no room
  if (PolarDialog().polarArrayDialog() && UpRestartDrag()) return 1;
  while (AltGetDepth() > 1) AltPop(0);
  if (hasOwnLevel)
    AltPopKeepingUndo(0);
  else
    UiRouteCommand(IDM_EXPOSE);  // what was picked stays so
  return 0;
}
