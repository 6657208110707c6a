// The dialog of apertures. Which sizes it asks for follows the shape that is chosen in it.
#include "editor/sheets/making/aperture_dialog.h"

#include <cstdlib>

#include "editor/base/preferences.h"
#include "editor/output/devices/apertures.h"
#include "editor/sheets/sheet_dialog.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

namespace msg = texts::aperture_dialog;

// A form edits the apertures that the open edit holds. Which size fields are filled and enabled
// follows the shape, so they are worked out when the form starts and again at each shape button.
// On OK the fields become one set of optional values, which is applied to a copy of each aperture,
// and the copies go into the edit after the last one has been checked. An empty value leaves that
// part of the aperture alone. The column numbers decide which fields can be used, and the edit
// must hold at least one aperture.
enum ColumnNumber { kNumberColumn, kFirstColumn, kSecondColumn, kShapeColumn };

struct Shape {
  int button;
  ApertureKind kind;
  PadShape shape;

  // Rings are entered as outer and inner diameter, in fields of their own; other shapes use width
  // and height.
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

// The kind is compared before the shape, because the rows for draw and for round both carry
// kShapeRound. A draw fits the first row whatever its shape says, and a round flash fits the
// second one only.
bool isOfShape(const DbDcode& aperture, const Shape& shape) {
  return aperture.kind == kApertureDraw
             ? shape.kind == kApertureDraw
             : shape.kind != kApertureDraw && aperture.shape == shape.shape;
}

/// What was typed and chosen; what is empty stays.
struct Entered {
  // For rings, width carries the outer diameter and height the inner one. A shape of nullptr
  // leaves kind and shape of every aperture as they are.
  std::optional<int> number, width, height;
  const Shape* shape = nullptr;
};

class ApertureDialog {
 public:
  bool run() {
    describe();
    form_.on(ud::kStart, [this] { showSizes(); });
    for (const Shape& shape : kShapes) form_.on(shape.button, [this] { showSizes(); });
    return form_.run([this] { accept(); });
  }

 private:
  int enabled(int column) const {
    // An aperture that is just being created counts as one row with all columns selected, so every
    // field can be filled in whatever is selected in the sheet.
    return entries_[0].flags & kAltCreated ? 1 : enabledFor(column, entries_.size());
  }

  void describe() {
    form_.column([this] {
      // Numbers are unique, so several apertures cannot be given one together and the field is
      // left out.
      if (isOne_) form_.numberEdit(msg::kNumber, first_.number, enabled(kNumberColumn));
      for (const auto& [field, column] : {std::pair{msg::kWidth, kFirstColumn},
                                          {msg::kHeight, kSecondColumn},
                                          {msg::kOuter, kFirstColumn},
                                          {msg::kInner, kSecondColumn}})
        form_.edit(field, Form::kValueWidth, "", enabled(column));
    });
    const int shapes = enabled(kShapeColumn);
    const auto describeShapes = [&] {
      for (const Shape& shape : kShapes)
        form_.radio(shape.button, isOfShape(first_, shape), shapes, ud::kTwoInRow);
    };
    form_.group(msg::kShapeGroup, describeShapes, shapes);
  }

  /// The chosen one; where none can be chosen, that of the only aperture.
  const Shape* shape() const {
    for (const Shape& shape : kShapes)
      if (enabled(kShapeColumn) ? form_.isChecked(shape.button)
                                : isOne_ && isOfShape(first_, shape))
        return &shape;
    // Reached for several apertures when the shape column is not enabled: their shapes may differ.
    return nullptr;
  }

  void showSize(int field, int size, bool applies, bool usable) {
    // For several apertures the field is emptied, since one size would not speak for all. A field
    // that does not belong to the shape is emptied and disabled too.
    applies&& isOne_ ? form_.showLength(field, size) : form_.show(field, "");
    form_.enable(field, applies && usable);
  }

  void showSizes() {
    const Shape* const chosen = shape();
    const bool isRing = chosen && chosen->isRing();
    DbDcode shown = first_;
    // The sizes are asked for as if the first aperture already had the chosen shape. Without a
    // choice kShapeOblong stands in, which is neither a ring nor of one size, so that width and
    // height are shown separately.
    shown.shape = chosen ? chosen->shape : kShapeOblong;
    const ApertureSizes sizes = sizesOf(shown);
    const bool first = enabled(kFirstColumn), second = enabled(kSecondColumn);
    showSize(msg::kWidth, sizes.first, !isRing, first);
    showSize(msg::kHeight, sizes.second, !isRing, second && !(chosen && chosen->hasOneSize()));
    showSize(msg::kOuter, sizes.first, isRing, first);
    // Only a thermal has an inner diameter of its own to type; that of an annulus is derived from
    // the outer one in read().
    showSize(msg::kInner, sizes.second, isRing, second && shown.shape == kShapeThermal);
  }

  std::optional<int> typedNumber() const {
    const std::string typed = form_.text(msg::kNumber);
    if (typed.empty()) return {};
    // Skips the letter by adding one to the pointer: "D12" and "12" both give 12. Text without
    // figures gives 0, which the lower limit then refuses.
    const bool hasLetter = typed[0] == 'D' || typed[0] == 'd';
    const long number = std::strtol(typed.c_str() + hasLetter, nullptr, 10);
    if (number < kFirstDcode) refuse(msg::kNumber, msg::kNumberTooLow);
    if (number > highestAllowedDcode())
      refuse(msg::kNumber, msg::kNumberTooHigh, highestAllowedDcode());
    // The aperture's own record is passed over, or keeping its number would count as taken.
    for (int id = 1; id <= recordCount(kKindDcode); ++id)
      if (id != entries_[0].id && apertureOf(id).number == number)
        refuse(msg::kNumber, msg::kNumberTaken);
    return number;
  }

  Entered read() const {
    Entered entered{.number = typedNumber(), .width = {}, .height = {}, .shape = shape()};
    // Without a shape the width and height fields are read, the same pair that showSizes() enables
    // in that case.
    if (!entered.shape || !entered.shape->isRing()) {
      entered.width = form_.size(msg::kWidth, msg::kBadWidth);
      entered.height = form_.size(msg::kHeight, msg::kBadHeight);
      return entered;
    }
    entered.width = form_.size(msg::kOuter, msg::kBadOuter);
    entered.height = form_.size(msg::kInner, msg::kBadInner);
    // The inner diameter follows the outer one and stops at 0: with a ring of 10, an outer 50
    // gives 40 and an outer 8 gives 0.
    if (entered.shape->shape == kShapeAnnulus && entered.width)
      entered.height = std::max(*entered.width - annularRing(), 0);
    return entered;
  }

  static void change(DbDcode& aperture, const Entered& entered) {
    // The shape goes in first, because the checks below depend on the new shape and not on the
    // stored one.
    if (entered.shape) aperture.kind = entered.shape->kind, aperture.shape = entered.shape->shape;
    aperture.number = entered.number.value_or(aperture.number);
    aperture.width = entered.width.value_or(aperture.width);
    aperture.height = entered.height.value_or(aperture.height);
    if (aperture.width == 0) refuse(msg::kWidth, msg::kNoWidth);
    if (aperture.shape == kShapeThermal && entered.height && aperture.height >= aperture.width)
      refuse(msg::kInner, msg::kInnerTooLarge);
    if (aperture.shape != kShapeRound && aperture.shape != kShapeSquare) return;
    if (entered.height && aperture.height != aperture.width)
      refuse(msg::kHeight, msg::kOneSizeOnly);
    // Round and square keep both sizes equal: a width of 20 entered alone for 30 x 30 gives 20 x
    // 20.
    aperture.height = aperture.width;
  }

  void accept() const {
    const Entered entered = read();
    std::vector<DbDcode> changed;
    for (const AltView& entry : entries_)
      change(changed.emplace_back(apertureOf(entry.id)), entered);
    // A second loop, so that a value refused at the last aperture is refused before the first one
    // is put in the edit.
    for (size_t i = 0; i < changed.size(); ++i)
      putInEdit(kKindDcode, entries_[i].id, &changed[i], 0);
  }

  // The order of these members matters: isOne_ and first_ are initialised from entries_, which
  // must stand before them.
  const std::vector<AltView> entries_ = editEntries(kKindDcode);
  const bool isOne_ = entries_.size() == 1;
  const DbDcode first_ = apertureOf(entries_[0].id);
  Form form_{msg::kTitle};
};

}  // namespace

// Holds the preference within the numbers an aperture can have: 5000 becomes 2001, and 3 becomes
// 10.
int highestAllowedDcode() { return std::clamp(prefs.maxApertures, kFirstDcode, kLastDcode); }

bool runApertureDialog() { return ApertureDialog().run(); }
