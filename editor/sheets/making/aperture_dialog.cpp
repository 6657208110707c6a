// The dialog of apertures. Which sizes it asks for follows the shape that is chosen in it.
#include "editor/sheets/making/aperture_dialog.h"

#include <cstdlib>

#include "editor/base/preferences.h"
#include "editor/output/devices/apertures.h"
#include "editor/sheets/fields.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/message_format.h"

namespace {

namespace msg {
enum : int {
  kTitle = 62410,
  kNumber = 62420,
  kWidth = 62422,
  kHeight = 62424,
  kShapeGroup = 62426,
  kDraw = 62430,
  kRound = 62432,
  kSquare = 62434,
  kRectangle = 62436,
  kOblong = 62438,
  kInnerTooLarge = 62439,
  kThermal = 62440,
  kOval = 62442,
  kAnnular = 62444,
  kBadInner = 62453,
  kBadOuter = 62454,
  kNumberTooLow = 62461,
  kBadWidth = 62462,
  kBadHeight = 62463,
  kNoWidth = 62464,
  kOneSizeOnly = 62465,
  kNumberTaken = 62466,
  kNumberTooHigh = 62487,
  kOuter = 62490,
  kInner = 62493
};
}

enum ColumnNumber { kNumberColumn, kFirstColumn, kSecondColumn, kShapeColumn };
constexpr int kFieldWidth = 10;

struct Shape {
  int button;
  ApertureKind kind;
  PadShape shape;

  bool isRing() const { return shape == kShapeThermal || shape == kShapeAnnulus; }
  bool hasOneSize() const { return shape == kShapeRound || shape == kShapeSquare; }
};

constexpr Shape kShapes[] = {
    {msg::kDraw, kApertureDraw, kShapeRound},
    {msg::kRound, kApertureFlash, kShapeRound},
    {msg::kSquare, kApertureFlash, kShapeSquare},
    {msg::kRectangle, kApertureFlash, kShapeRectangle},
    {msg::kOblong, kApertureFlash, kShapeOblong},
    {msg::kThermal, kApertureFlash, kShapeThermal},
    {msg::kOval, kApertureFlash, kShapeOval},
    {msg::kAnnular, kApertureFlash, kShapeAnnulus},
};

bool isOfShape(const DbDcode& aperture, const Shape& shape) {
  return aperture.kind == kApertureDraw
             ? shape.kind == kApertureDraw
             : shape.kind != kApertureDraw && aperture.shape == shape.shape;
}

/// What was typed and chosen; what is empty stays.
struct Entered {
  std::optional<int> number, width, height;
  const Shape* shape = nullptr;
};

class ApertureDialog {
 public:
  void describe() const {
    UDBeginGroup(0, ud::kNewRow, 1);
    if (count_ == 1)
      UDAddEdit(0, msg::kNumber, ud::kNewRow, kFieldWidth, "", first_.number, uses(kNumberColumn));
    UDAddEdit(0, msg::kWidth, ud::kNewRow, kFieldWidth, "", -1, uses(kFirstColumn));
    UDAddEdit(0, msg::kHeight, ud::kNewRow, kFieldWidth, "", -1, uses(kSecondColumn));
    UDAddEdit(0, msg::kOuter, ud::kNewRow, kFieldWidth, "", -1, uses(kFirstColumn));
    UDAddEdit(0, msg::kInner, ud::kNewRow, kFieldWidth, "", -1, uses(kSecondColumn));
    UDEndGroup();
    UDBeginGroup(msg::kShapeGroup, ud::kNewRow, uses(kShapeColumn) > 0);
    for (const Shape& shape : kShapes)
      UDAddButton(ud::kRadioButton, shape.button, ud::kTwoInRow, isOfShape(first_, shape),
                  uses(kShapeColumn));
    UDEndGroup();
  }

  void react(int reason) const {
    if (reason == ud::kStart || std::ranges::count(kShapes, reason, &Shape::button)) showSizes();
  }

  bool accept() const {
    Entered entered{.number = {}, .width = {}, .height = {}, .shape = shape()};
    if (!readNumber(entered.number) || !readSizes(entered)) return false;
    std::vector<DbDcode> changed;
    for (const AltView& entry : entries_)
      if (!change(changed.emplace_back(apertureOf(entry.id)), entered)) return false;
    for (size_t i = 0; i < changed.size(); ++i)
      putInEdit(kKindDcode, entries_[i].id, &changed[i], 0);
    return true;
  }

 private:
  int uses(int column) const {
    return entries_[0].flags & kAltCreated ? 1 : usesOf(column, count_);
  }

  /// The chosen one; where none can be chosen, that of the only aperture.
  const Shape* shape() const {
    for (const Shape& shape : kShapes)
      if (uses(kShapeColumn) ? UDIsButtonChecked(shape.button) == 1
                             : count_ == 1 && isOfShape(first_, shape))
        return &shape;
    return nullptr;
  }

  void show(int field, bool applies, bool usable, int size) const {
    UDSetEntry(field, applies && count_ == 1 ? std::string(BaseToStr(size)).c_str() : "");
    UDEnable(field, applies && usable ? 0 : ud::kGreyed);
  }

  ApertureSizes shownSizes() const {
    DbDcode shown = first_;
    shown.shape = shape() ? shape()->shape : kShapeOblong;
    return sizesOf(shown);
  }

  void showSizes() const {
    const Shape* const chosen = shape();
    const ApertureSizes sizes = shownSizes();
    const bool ring = chosen && chosen->isRing();
    show(msg::kWidth, !ring, uses(kFirstColumn), sizes.first);
    show(msg::kHeight, !ring, uses(kSecondColumn) && !(chosen && chosen->hasOneSize()),
         sizes.second);
    show(msg::kOuter, ring, uses(kFirstColumn), sizes.first);
    show(msg::kInner, ring, uses(kSecondColumn) && ring && chosen->shape == kShapeThermal,
         sizes.second);
  }

  bool readNumber(std::optional<int>& number) const {
    const std::string typed = count_ == 1 ? typedIn(msg::kNumber) : "";
    if (typed.empty()) return true;
    const long value =
        std::strtol(typed.c_str() + (typed[0] == 'D' || typed[0] == 'd'), nullptr, 10);
    if (value < kFirstDcode) return refuseField(msg::kNumber, LangStr(msg::kNumberTooLow));
    if (value > highestAllowedDcode())
      return refuseField(msg::kNumber, messageText(msg::kNumberTooHigh, highestAllowedDcode()));
    for (int id = 1; id <= recordCount(kKindDcode); ++id)
      if (id != entries_[0].id && apertureOf(id).number == value)
        return refuseField(msg::kNumber, LangStr(msg::kNumberTaken));
    number = static_cast<int>(value);
    return true;
  }

  /// The text that a field began with stands for the exact size, of which it may be a rounding.
  bool readSize(int field, int unreadable, std::optional<int>& size) const {
    if (!readControl(length(field, unreadable), {}, size)) return false;
    const ApertureSizes sizes = shownSizes();
    const int exact = field == msg::kWidth || field == msg::kOuter ? sizes.first : sizes.second;
    if (size && count_ == 1 && typedIn(field) == BaseToStr(exact)) size = exact;
    return true;
  }

  bool readSizes(Entered& entered) const {
    const Shape* const shape = entered.shape;
    if (!shape || !shape->isRing()) {
      if (!readSize(msg::kWidth, msg::kBadWidth, entered.width)) return false;
      return (shape && shape->hasOneSize()) ||
             readSize(msg::kHeight, msg::kBadHeight, entered.height);
    }
    if (!readSize(msg::kOuter, msg::kBadOuter, entered.width)) return false;
    if (shape->shape == kShapeThermal) return readSize(msg::kInner, msg::kBadInner, entered.height);
    if (entered.width) entered.height = std::max(*entered.width - annularRing(), 0);
    return true;
  }

  static bool change(DbDcode& aperture, const Entered& entered) {
    if (entered.shape) aperture.kind = entered.shape->kind, aperture.shape = entered.shape->shape;
    aperture.number = static_cast<int16_t>(entered.number.value_or(aperture.number));
    aperture.width = entered.width.value_or(aperture.width);
    aperture.height = entered.height.value_or(aperture.height);
    if (aperture.width == 0) return refuseField(msg::kWidth, LangStr(msg::kNoWidth));
    if (aperture.shape == kShapeThermal && entered.height && aperture.height >= aperture.width)
      return refuseField(msg::kInner, LangStr(msg::kInnerTooLarge));
    if (aperture.shape != kShapeRound && aperture.shape != kShapeSquare) return true;
    if (entered.height && aperture.height != aperture.width)
      return refuseField(msg::kHeight, LangStr(msg::kOneSizeOnly));
    aperture.height = aperture.width;
    return true;
  }

  const std::vector<AltView> entries_ = editEntries(kKindDcode);
  const int count_ = static_cast<int>(entries_.size());
  const DbDcode first_ = apertureOf(entries_[0].id);
};

}  // namespace

int highestAllowedDcode() { return std::clamp(prefs.maxApertures, kFirstDcode, kLastDcode); }

bool runApertureDialog() {
  const ApertureDialog dialog;
  return runDialog(
      msg::kTitle, [&] { dialog.describe(); }, [&] { return dialog.accept(); },
      [&](int reason) { dialog.react(reason); });
}
