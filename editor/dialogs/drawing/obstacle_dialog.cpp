// The kind, size, layer and net of obstacles, and the settings of copper pours.
#include <cstring>
#include <utility>

#include "editor/dialogs/drawing/obstacle_fields.h"
#include "editor/dialogs/property_dialogs.h"
#include "editor/shell/library/library_manager.h"
#include "editor/tools/obstacles/outlines.h"
#include "messages/dialogs.h"
#include "messages/library.h"
#include "zibdb.h"
#include "zibdb/corners.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/lengths.h"
#include "zibdb/obstacle_kinds.h"
#include "zibdb/properties.h"

namespace dialogs {

namespace {

using namespace texts::obstacle_dialog;
using namespace texts::obstacle_kinds;
using texts::obstacle_fields::kKindList;
using texts::obstacle_fields::kObstacleLayer;
using texts::obstacle_fields::kObstacleName;
using tools::mayHaveNet;

enum : int { kWidthLabel = 62533, kGroupLabel = 62585, kHeightLabel = 62595, kSize = 62598 };

enum Column { kSizeColumn = 0x02, kKindColumn = 0x04, kLayerColumn = 0x08, kWholeRow = 0x3F };

// Their places count: describePour shows the first two inside the pour group, while the third is
// shown outside it because it is open to other filled kinds too.
constexpr FlagBox kPourBoxes[] = {{kIsolateOwn, kObsIsolatesOwn},
                                  {kSeedPinsOnly, kObsFromSeedsOnly},
                                  {kOutlineIsTrack, kObsEndsAtOutline}};

constexpr int kHighestGroup = 100;

bool isFilled(int kind) { return isFilledKind(kind) || kind == kObsCopperPour; }
bool hasGroup(int kind) { return kind == kObsGroupKeepIn || kind == kObsGroupKeepOut; }
// Relies on the kinds with a height being numbered in one unbroken run.
bool hasHeight(int kind) { return kind >= kObsComponentKeepIn && kind <= kObsPlacementOutline; }

/// A size is a line's width, a height or the number of a group, and one is never taken for another.
bool hasLikeSize(int kind, int other) {
  // Both answers must agree. Two kinds with a plain line width are alike, but a group keep-in and
  // a height keep-in are not, although both store their size in the width.
  return hasHeight(kind) == hasHeight(other) && hasGroup(kind) == hasGroup(other);
}
// A group starts at number 1, a height at 0 and a line at 0.01 inch in board units.
int usualSize(int kind) {
  constexpr double kUsualWidth = 0.01;  // inches
  return hasGroup(kind) ? 1 : hasHeight(kind) ? 0 : usualLength(kUsualWidth);
}

/// Lines of old boards are shown as free tracks.
int shownKind(int kind) { return kind == 2 || kind == 6 ? kObsTrack : kind; }

// Repeats the first corner at the end when a closed kind does not yet end where it began, so a
// square of 4 corners gets a fifth. The kind must be set before, because ObsIsClosed looks at the
// obstacle itself. The copy drops the flags of the corner it came from.
void closeOutline(DbObs& obstacle) {
  const int count = obstacle.cornerCount;
  if (!ObsIsClosed(&obstacle) || count < 2 || count > kMaxCorners) return;
  if (placeOf(obstacle.corner[0]) == placeOf(obstacle.corner[count - 1])) return;
  obstacle.corner[count] = obstacle.corner[0];
  obstacle.corner[count].flags = 0;
  ++obstacle.cornerCount;
}

class ObstacleDialog {
 public:
  bool run() {
    initObsDialog();
    form_.on(ud::kStart, [&] { followKind(); });
    form_.on(kKindList, [&] { followKind(); });
    return form_.run([&] { endObsDialog(); });
  }

 private:
  /// What the fields ask for.
  struct Wish {
    // An empty value means that each obstacle keeps its own, which is what lets several different
    // ones be edited together.
    std::optional<std::string> name;
    std::optional<int> kind, size, layer, clearance, order, net;
    FlagChange flags;
  };

  void initObsDialog();
  void describeSize(const DbObs& shown);
  void describePour(const DbObs& shown);
  // When the list shows no entry, as for a kind that it does not offer, the kind of the shown
  // record counts.
  int kind() const { return form_.listValue(kKindList).value_or(edit_.record().kind); }
  void followKind();

  std::optional<int> readSize() const;
  std::optional<int> readClearance(std::optional<int> layer) const;
  std::optional<int> readNet() const;
  void endObsDialog();
  void changeNet(int net, DbObs& obstacle);
  void change(const Wish& wish, const AltView& entry, DbObs& obstacle);

  const ObstacleEdit edit_{kKindObstacle, 57615};
  const bool isInLibrary_ = LibManUsesOwnDb();
  int sizedKind_ = edit_.record().kind;  ///< to which the shown size belongs
  Form form_{kTitle};
  // Set once the question about leaving a pin has been put, so that it comes once per OK and not
  // once per obstacle.
  bool mayLeavePins_ = false;
};

// ---------------------------------------------------------------- what it shows

void ObstacleDialog::initObsDialog() {
  const DbObs& shown = edit_.record();
  const int whole = edit_.enable(kWholeRow);
  if (edit_.count() > 1) form_.note(messageText(kSoMany, edit_.count()));
  // A single obstacle that is not open as a whole gets its name as a note in place of the field.
  if (edit_.count() == 1 && !whole) form_.note(messageText(kNameIs, NameStr(shown.name)));
  if (edit_.count() == 1 && (shown.flags & kObsDimension)) form_.note(LangStr(kOfDimension));
  form_.column([&] {
    if (whole == 1) form_.edit(kObstacleName, 20, NameStr(shown.name));
    describeKindList(form_, shownKind(shown.kind), edit_.enable(kKindColumn));
    form_.layerList(kObstacleLayer, shown.layer, edit_.enable(kLayerColumn));
    if (!isInLibrary_) form_.netCombo(kNet, netName(shown.net), whole);
  });
  form_.column([&] { describeSize(shown); });
  form_.group(kPourGroup, [&] { describePour(shown); });
  form_.box(kPourBoxes[2], shown.flags, edit_.count());
  form_.button(kPourOptions, [&] {
    if (!isFilled(kind())) refuse(kKindList, kHasNoFill);
    runPourOptionsDialog(edit_);
  });
  form_.button(
      isInLibrary_ ? kAttachToPin : kAttach, [&] { runAttachDialog(edit_); }, whole, kSameRow);
}

void ObstacleDialog::describeSize(const DbObs& shown) {
  form_.label(kGroupLabel, LangStr(kGroupSize));
  form_.label(kHeightLabel, LangStr(kHeightSize), kSameRow);
  form_.label(kWidthLabel, LangStr(kWidthSize), kSameRow);
  const int enabled = edit_.enable(kSizeColumn);
  // A group is a plain number and must not pass through the length field, which would convert it
  // to the units on show.
  if (hasGroup(shown.kind)) {
    form_.labelledEdit(kSize, "", Form::kValueWidth, std::to_string(shown.width), enabled,
                       kSameRow);
  } else {
    // A stored width of 0 shows as the usual 0.01 inch, while a height of 0 stays 0 because that
    // is its usual size.
    form_.labelledLength(kSize, "", shown.width ? shown.width : usualSize(shown.kind), enabled,
                         kSameRow);
  }
}

void ObstacleDialog::describePour(const DbObs& shown) {
  form_.lengthEdit(kClearance, shown.clearance, edit_.count());
  form_.numberEdit(kPourOrder, shown.pourOrder, edit_.count(), kSameRow);
  form_.note(LangStr(kSeedNote));
  form_.note(LangStr(kSeedNoteEnd));
  form_.box(kPourBoxes[0], shown.flags, edit_.count());
  form_.box(kPourBoxes[1], shown.flags, edit_.count(), kSameRow);
}

void ObstacleDialog::followKind() {
  const int now = kind();
  for (const int field : {kClearance, kIsolateOwn, kSeedPinsOnly})
    form_.enable(field, now == kObsCopperPour);
  form_.enable(kPourOrder, now == kObsCopperPour || now == kObsPourFill);
  form_.enable(kOutlineIsTrack, isFilled(now));
  form_.enable(kPourOptions, isFilled(now));
  form_.enable(kGroupLabel, hasGroup(now));
  form_.enable(kHeightLabel, hasHeight(now));
  form_.enable(kWidthLabel, !hasGroup(now) && !hasHeight(now));
  // The exchange notes the new kind even when nothing else happens, so the next change is compared
  // with the kind seen last. Going from a track to a height keep-in replaces the width by 0, and
  // going on to a board outline brings back the usual width. A size that was typed is left alone.
  if (hasLikeSize(now, std::exchange(sizedKind_, now)) || form_.isTypedIn(kSize)) return;
  if (hasGroup(now))
    form_.show(kSize, std::to_string(usualSize(now)));
  else
    form_.showLength(kSize, usualSize(now));
}

// ---------------------------------------------------------------- what it reads

std::optional<int> ObstacleDialog::readSize() const {
  const int now = kind();
  const int complaint = hasHeight(now) ? kNoHeight : hasGroup(now) ? kNoGroup : kNoWidth;
  // For a group this reading only tells whether the field is filled; the number itself is read
  // again below without units.
  const std::optional<int> size = form_.size(kSize, complaint);
  // An empty size does not equal 0, so a selection with mixed widths passes and only a real 0 is
  // refused.
  if (size == 0 && now == kObsTrack) refuse(kSize, kTrackNeedsWidth);
  if (size == 0 && now == kObsComponentOutline) refuse(kSize, kDrawingNeedsWidth);
  if (!size || !hasGroup(now)) return size;
  const std::string range = messageText(kGroupRange, kHighestGroup);
  const int group = *form_.number(kSize, 1, kHighestGroup, range);
  if (group < 1 || group > kHighestGroup) refuse(kSize, range);  // a width that was left there
  return group;
}

std::optional<int> ObstacleDialog::readClearance(std::optional<int> layer) const {
  if (form_.text(kClearance) == "-") return 0;
  const std::optional<int> clearance = form_.size(kClearance, kNoClearance);
  if (clearance.value_or(0) == 0) return clearance;
  for (int id = 1; id <= boardHeader().layerCount; ++id) {
    const DbLev& rules = *LevGetPtr(id);
    // With a layer chosen only that one is compared, otherwise each routing layer. Layer 0 matches
    // none, as the ids start at 1. A clearance equal to the layer's rule passes without a
    // question.
    const bool isMeant = layer ? id == *layer : rules.flags & kLayerRouting;
    if (isMeant && *clearance < rules.trackToTrack)
      confirm(kClearance, messageText(kClearanceBelowLayer, layerName(id)));
  }
  return clearance;
}

std::optional<int> ObstacleDialog::readNet() const {
  const std::optional<std::string> name = form_.typed(kNet);
  if (!name) return {};
  // A dash takes the net away, unlike an untouched field, which leaves the net as it is.
  if (*name == "-") return kNoNet;
  const int net = findTyped(NetFind, *name);
  if (net == 0) refuse(kNet, kNoSuchNet, *name);
  return net;
}

// ---------------------------------------------------------------- what it changes

void ObstacleDialog::changeNet(int net, DbObs& obstacle) {
  // A tied obstacle has its pin in place of a net, so asking for no net does not untie it. Giving
  // it a real net does, after one question for the whole selection.
  if (tiedPinOf(obstacle) && net == kNoNet) return;
  if (tiedPinOf(obstacle) && !std::exchange(mayLeavePins_, true))
    confirm(kNet, LangStr(kLeavesPin));
  obstacle.net = int16_t(net);
}

void obsNetAllowed(const DbObs& obstacle) {
  if (mayHaveNet(obstacle.kind)) return;
  if (tiedPinOf(obstacle)) refuse(kNet, kPinNeedsCopper);
  if (obstacle.net > 0) refuse(kNet, kNetNeedsCopper, LangStr(ObsKindName(obstacle.kind)));
}

// The kind comes first because the net, size, layer and pour settings are all judged by the new
// one.
void ObstacleDialog::change(const Wish& wish, const AltView& entry, DbObs& obstacle) {
  const int kindBefore = obstacle.kind, layerBefore = obstacle.layer;
  if (wish.kind) {
    if (obstacle.kind == kObsGrid) refuse(kKindList, kMatrixStays);
    obstacle.kind = uint8_t(*wish.kind);
    closeOutline(obstacle);
  }
  // A new obstacle counts as changed even if its kind stays, so that it goes through the same
  // checks.
  const bool isOtherNow = isNew(entry) || obstacle.kind != kindBefore;
  if (wish.net) changeNet(*wish.net, obstacle);
  // Without a change of net or kind the old net is not questioned, so that other fields can still
  // be edited.
  if (wish.net || isOtherNow) obsNetAllowed(obstacle);
  // The size was read for the kind on the form. In a mixed selection an obstacle of an unlike kind
  // does not take it, or a track's width would become the number of a group. One whose own kind
  // changed to an unlike one gets the usual size instead.
  if (wish.size && hasLikeSize(obstacle.kind, kind()))
    obstacle.width = *wish.size;
  else if (!hasLikeSize(obstacle.kind, kindBefore))
    obstacle.width = usualSize(obstacle.kind);

  const bool rulesBoardNow =
      tools::isForWholeBoard(obstacle.kind) && !tools::isForWholeBoard(kindBefore);
  obstacle.layer = uint8_t(wish.layer.value_or(obstacle.layer));
  // Turning an obstacle into a kind for the whole board moves it to layer 0, unless the layer
  // field was touched.
  if (rulesBoardNow && !form_.isTouched(kObstacleLayer)) obstacle.layer = 0;
  // Copper that already lay on layer 0 and keeps its kind is let through; only moving, making or
  // turning it into copper there is refused.
  if (wish.layer == 0 && mayHaveNet(obstacle.kind) && (isOtherNow || layerBefore != 0))
    refuse(kObstacleLayer, kNotOnGlobalLayer);
  if (obstacle.kind == kObsCopperPour) {
    obstacle.clearance = wish.clearance.value_or(obstacle.clearance);
    // A new pour gets its fill written out, so that it no longer depends on the default.
    if (isOtherNow && obstacle.fill == kFillDefault) obstacle.fill = kFillSolid;
  }
  if (obstacle.kind == kObsCopperPour || obstacle.kind == kObsPourFill)
    obstacle.pourOrder = int16_t(wish.order.value_or(obstacle.pourOrder));
  wish.flags.applyTo(obstacle.flags);
}

// Tells whether a component's height has to be written again. Only placement outlines with a
// negative owner, which stands for a placed component, can give one. A created entry has no stored
// record to compare with and counts as new; the others count when kind, owner or width differs
// from what is stored.
bool givesNewHeight(const AltView& entry, const DbObs& obstacle) {
  if (obstacle.kind != kObsPlacementOutline || obstacle.owner >= 0) return false;
  if (entry.flags & kAltCreated) return true;
  const DbObs& stored = *ObsGetPtr(entry.id);
  return stored.kind != obstacle.kind || stored.owner != obstacle.owner ||
         stored.width != obstacle.width;
}

void ObstacleDialog::endObsDialog() {
  // All fields are read before apply touches the first obstacle, so what is refused while reading
  // changes nothing.
  Wish wish;
  wish.name = edit_.newName(form_, kObstacleName);
  if (form_.isTouched(kKindList)) wish.kind = form_.listValue(kKindList);
  if (isInLibrary_ && form_.listValue(kKindList) == kObsBoardOutline)
    refuse(kKindList, kNoOutlineInLibrary);
  wish.size = readSize();
  wish.layer = form_.listValue(kObstacleLayer);
  wish.clearance = readClearance(wish.layer);
  wish.order = form_.number(kPourOrder, -INT16_MAX, INT16_MAX);
  wish.net = readNet();
  wish.flags = form_.flags(kPourBoxes);

  // OK can come again after a refusal, and an earlier answer must not hold for that second try.
  mayLeavePins_ = false;
  const int heightNumber = SymAttrInt("COMPHEIGHT");
  AttributeEdit attributes;
  edit_.apply([&](const AltView& entry, DbObs& obstacle) {
    if (wish.name) {
      editRename({ObsFind, kObstacleName, kNameTaken}, *wish.name, entry, obstacle.name,
                 obstacle.uid, attributes);
    }
    change(wish, entry, obstacle);
    // This has to follow change(), since it compares the edited obstacle with the stored one. The
    // outline's width is the height that goes into the component's field.
    if (givesNewHeight(entry, obstacle))
      attributes.putSchematicField(-obstacle.owner, heightNumber,
                                   createName(heightText(obstacle.width)));
  });
}

}  // namespace

// The numbers are the stored kinds. A kind outside the table, or none at all, equals no entry and
// leaves the list blank. Kinds 2 and 6 are not in it, which is why the obstacle dialog passes its
// kind through shownKind first.
void describeKindList(Form& form, std::optional<int> kind, int enabled) {
  // Messages, and the kinds that they name.
  constexpr Option kKinds[] = {
      {kFreeTrack, 0},    {kCopperArea, 1},    {kCopperPour, 18},       {kPourCutOut, 17},
      {kBoardOutline, 4}, {kDrawing, 7},       {kPlacementOutline, 10}, {kInsertionOutline, 11},
      {kHeightKeepIn, 8}, {kHeightKeepOut, 9}, {kGroupKeepIn, 13},      {kGroupKeepOut, 14},
      {kRouteKeepOut, 5}, {kTrackKeepOut, 20}, {kViaKeepOut, 3}};
  std::string shown;
  for (const Option& option : kKinds)
    if (option.value == kind) shown = LangStr(option.id);
  form.combo(kKindList, ud::kDropDownList | ud::kSorted, Form::kListWidth, shown, enabled);
  for (const Option& option : kKinds) form.addEntry(kKindList, LangStr(option.id), option.value);
}

}  // namespace dialogs

int UeObs() { return dialogs::ObstacleDialog().run(); }
