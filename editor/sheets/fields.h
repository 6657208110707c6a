// The dialogs that sheets have of their own, as tables of fields.
//
// The column rule: a field can be used when its column is selected. For one row it begins with the
// record's value, for several it begins empty, and what stays empty changes nothing.
#pragma once

#include <cstring>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "editor/sheets/sheet.h"

/// Runs a dialog. `accept` gets its OK and says whether it may close, `react` all other reasons.
bool runDialog(int title, const std::function<void()>& describe,
               const std::function<bool()>& accept,
               const std::function<void(int reason)>& react = {});

void addHeadline(const std::string& text);
std::string typedIn(int control);
bool refuseField(int control, const std::string& why);  ///< tells, goes to the field; false

/// How a control of this column is enabled for so many rows.
inline int usesOf(int column, int rows) { return isColumnSelected(column) ? rows : 0; }

/// A whole number of any width inside a record.
class NumberIn {
 public:
  template <class Number>
  NumberIn(Number& number) : place_(&number), size_(sizeof number) {}

  int get() const {
    int value = 0;
    std::memcpy(&value, place_, size_);
    return size_ == sizeof(int16_t) ? int16_t(value) : value;
  }
  void set(int value) const { std::memcpy(place_, &value, size_); }

 private:
  void* place_;
  size_t size_;
};

/// What a field looks like, and how what is entered changes its number.
struct Control {
  enum Kind { Group, GroupEnd, Check, Radio, Number, Slider, Length } kind;
  int id = 0;
  int value = 0;            ///< Check: its bit. Radio: the bits that it stands for,
  int mask = 0;             ///< among these
  int least = 0, most = 0;  ///< Number and Slider
  int message = 0;          ///< Slider: over the bar. Length: when it cannot be read
  int leastOnSlider = 0;
  bool isBeside = false;  ///< Group: in one row with the one before
};

constexpr Control group(int id) { return {Control::Group, id}; }
constexpr Control groupBeside(int id) {
  return {.kind = Control::Group, .id = id, .isBeside = true};
}
constexpr Control kGroupEnd{Control::GroupEnd};
constexpr Control check(int id, int bit) { return {Control::Check, id, bit, bit}; }
constexpr Control radio(int id, int value, int mask) { return {Control::Radio, id, value, mask}; }
constexpr Control number(int id, int least, int most) {
  return {.kind = Control::Number, .id = id, .least = least, .most = most};
}
constexpr Control percent(int id, int legend = 0) {
  return {.kind = Control::Slider, .id = id, .most = 100, .message = legend};
}
constexpr Control length(int id, int unreadable) {
  return {.kind = Control::Length, .id = id, .message = unreadable};
}

/// `follows` and `isFollowed`: by one of its own kind.
void addControl(const Control&, int value, int uses, bool follows, bool isFollowed);
/// `entered` stays empty when nothing is to change. False after telling what is wrong.
bool readControl(const Control&, std::optional<int> shown, std::optional<int>& entered);

template <class Record>
struct Field {
  int column;
  Control control;
  NumberIn (*of)(Record&, int sub) = nullptr;  ///< `sub` is that of the row
};

template <class Record>
class Fields {
 public:
  /// Begins with the values of the first of so many rows.
  Fields(std::span<const Field<Record>> fields, Record& first, int sub, int rows)
      : fields_(fields), rows_(rows), entered_(fields.size()) {
    for (const auto& field : fields) shown_.push_back(field.of ? field.of(first, sub).get() : 0);
  }

  void add() const {
    for (size_t i = 0; i < fields_.size(); ++i) {
      const Control& control = fields_[i].control;
      const auto isAlike = [&](size_t other) {
        return other < fields_.size() && fields_[other].control.kind == control.kind;
      };
      addControl(control, shown_[i], usesOf(fields_[i].column, rows_), isAlike(i - 1),
                 isAlike(i + 1));
    }
  }

  bool read() {
    bool good = true;
    for (size_t i = 0; i < fields_.size(); ++i) {
      entered_[i].reset();
      if (!usesOf(fields_[i].column, rows_)) continue;
      const Control& control = fields_[i].control;
      good &=
          readControl(control, rows_ == 1 ? std::optional(shown_[i]) : std::nullopt, entered_[i]);
      if (!good && control.kind != Control::Length) break;  // of lengths each is told
    }
    return good;
  }

  std::optional<int> entered(int id) const {
    for (size_t i = 0; i < fields_.size(); ++i)
      if (fields_[i].control.id == id) return entered_[i];
    return {};
  }

  bool anyRadioChosen() const {
    for (size_t i = 0; i < fields_.size(); ++i)
      if (fields_[i].control.kind == Control::Radio && entered_[i]) return true;
    return false;
  }

  void apply(Record& record, int sub) const {
    for (size_t i = 0; i < fields_.size(); ++i) {
      if (!entered_[i]) continue;
      const NumberIn number = fields_[i].of(record, sub);
      const int mask = fields_[i].control.mask;
      number.set(mask ? (number.get() & ~mask) | *entered_[i] : *entered_[i]);
    }
  }

 private:
  std::span<const Field<Record>> fields_;
  int rows_;
  std::vector<int> shown_;
  std::vector<std::optional<int>> entered_;
};

/// Runs the dialog under the status texts of Properties, and repaints the sheet when it is
/// accepted.
bool runProperties(int title, const std::function<void()>& describe,
                   const std::function<bool()>& accept);
