// A dialog of the kit as one object: described, run and read in one function.
//
//   Form form(kTitle);
//   form.lengthEdit(kWidth, record.width, edit.enable(kWidthColumn));
//   return form.run([&] {
//     if (const auto width = form.length(kWidth, kNoLength)) ...
//   });
//
// Whatever runs for the form may refuse (refusal.h): the person is told, the field at fault gets
// the focus, and the dialog stays open.
//
// A field that is empty, greyed, undecided or not there at all gives nothing, which means "leave it
// as it is". Texts are rounded, so a field that nobody has touched gives the very value it shows.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "editor/edits/refusal.h"
#include "zibdb/numbers.h"
#include "zibdb/tools.h"

namespace dialogs {

using namespace edits;
using enum ud::Row;

/// A radio button and what it stands for.
struct Option {
  int id;
  int value;
};

/// A check box that shows a flag.
struct FlagBox {
  int id;
  int flag;
  bool inverted = false;  ///< checked while the flag is clear
};

/// The number of a field with a scroll bar.
struct Slider {
  int least = 0, most = 100;
  int legend = 0;  ///< a message over the bar
  int width = 3;   ///< of the field, in letters
};

/// What such boxes ask of a record's flags.
struct FlagChange {
  int set = 0, clear = 0;

  template <class Flags>
  void applyTo(Flags& flags) const {
    flags = Flags((flags & ~clear) | set);
  }
};

/// For a label: names of the board may hold the sign that marks its key.
std::string withoutKey(const std::string& text);

class Form {
 public:
  using Work = std::function<void()>;
  using Text = const std::string&;

  static constexpr int kValueWidth = 10, kListWidth = 24;  ///< letters
  static constexpr int kLabelAbove = 0x04000000;           ///< with the kind of a combo box

  explicit Form(int titleId, Text title = {});  ///< the id is also that of its help
  ~Form();
  Form(const Form&) = delete;
  Form& operator=(const Form&) = delete;

  // ---------------------------------------------------------------- describing
  // `enabled`: 0 greys it, 1 shows the value, more (records) make it begin empty or undecided.

  void group(int labelId, const Work& describe, int enabled = 1, int row = kNewRow);
  void column(const Work& describe, int row = kNewRow);  ///< its entries line up; no frame
  void note(Text text);
  void label(int id, Text text, int row = kNewRow);
  void space();

  void edit(int id, int width, Text text, int enabled = 1, int row = kNewRow);
  void labelledEdit(int id, Text label, int width, Text text, int enabled = 1, int row = kNewRow);
  void lengthEdit(int id, int value, int enabled = 1, int row = kNewRow, int width = kValueWidth);
  void labelledLength(int id, Text label, int value, int enabled = 1, int row = kNewRow,
                      int width = kValueWidth);
  void gridEdit(int id, Point grid);  ///< "100,50", or one length for both
  void numberEdit(int id, int value, int enabled = 1, int row = kNewRow);
  void rotationEdit(int id, int value, int enabled = 1, int row = kNewRow);
  void scrollEdit(int id, int value, int enabled = 1, Slider slider = {});

  /// The caller adds the entries. `kind` is that of the kit: ud::kDropDownList and others.
  void combo(int id, int kind, int width, Text text, int enabled = 1);
  void labelledCombo(int id, Text label, int kind, int width, Text text, int enabled = 1);
  void layerList(int id, std::optional<int> layer, int enabled = 1);  ///< with the global layer
  void netCombo(int id, Text text, int enabled = 1);
  void listBox(int id, int width, int lines, int enabled = 1);  ///< any number can be chosen

  /// `chosen`: from the start, in a list box.
  void addEntry(int list, Text text, int value = 0, bool chosen = false);
  void addLayers(int list, bool withGlobal = false);
  void addNets(int list);
  void addPadstacks(int list, int kinds);  ///< kFreeVia, kTestPoint

  void box(int id, bool checked, int enabled = 1, int row = kNewRow);
  void box(FlagBox box, int flags, int enabled = 1, int row = kNewRow);
  void boxes(std::span<const FlagBox> boxes, int flags, int enabled = 1, int row = kNewRow);
  void radio(int id, bool checked, int enabled = 1, int row = kNewRow);
  void radios(std::span<const Option> options, int value, int enabled = 1, int row = kNewRow);
  void radioGroup(int labelId, std::span<const Option> options, int value, int enabled = 1,
                  int row = kNewRow);  ///< `row`: of the buttons
  void button(int id, Work pressed, bool enabled = true, int row = kNewRow);
  void rename(int id, Text text);  ///< a button, after something of the board

  void beginAt(std::initializer_list<int> fields);  ///< the first of them that is enabled
  void on(int id, Work work);  ///< when it is pressed, chosen from, or left; also ud::kStart

  /// True when it was closed with OK, which `accept` did not refuse.
  bool run(const Work& accept);
  void pressOk();  ///< once the work that calls it is done
  void cancel();

  // ---------------------------------------------------------------- while it runs

  void enable(int id, bool enabled);
  void check(int id, bool checked);
  void show(int id, Text text);  ///< as if it had begun with that
  void showLength(int id, int value);
  void showGrid(int id, Point grid);
  /// The lengths stay what they are, and are shown in the unit that `change` gives the board.
  void changeUnit(const Work& change);
  void showRotation(int id, int value);
  void type(int id, Text text);  ///< as if the person had

  std::string evenIfGreyed(int id) const;
  std::string wholeText(int id) const;
  std::string text(int id) const;      ///< without blanks around it
  std::string fileName(int id) const;  ///< likewise, in the very letters
  bool isTouched(int id) const;
  bool isTypedIn(int id) const;                    ///< also where the same text stands there again
  std::optional<std::string> typed(int id) const;  ///< touched, and not empty

  /// Each refuses what it cannot read, with that message or text.
  std::optional<int> length(int id, Text complaint) const;
  std::optional<int> length(int id, int message) const;
  std::optional<int> size(int id, int message) const;  ///< a length that is not negative
  /// Shown from `origin`; given as on the board, beyond whose range it refuses.
  std::optional<int> coordinate(int id, int message, int origin) const;
  std::optional<Point> grid(int id, Text complaint) const;
  std::optional<int> number(int id, int low, int high, Text complaint = {}) const;
  std::optional<int> rotation(int id, int message) const;  ///< only when touched
  std::optional<int> listValue(int id) const;
  bool isChosen(int list, int value) const;  ///< the entry of a list box with that value

  bool isChecked(int id) const;  ///< also when greyed
  std::optional<bool> decision(int id) const;
  FlagChange flags(std::span<const FlagBox> boxes) const;
  std::optional<int> chosen(std::span<const Option> options) const;

 private:
  struct Field {
    bool enabled;
    int control = 0;  ///< that holds its text
    bool isCombo = false;
    std::string shown = {};
    std::optional<Point> exact = {};  ///< what `shown` stands for: a length is its x and its y
    bool isGrid = false;
    std::vector<int> chosen = {};  ///< entries of a list box, by their values
  };

  static int callback(int reason);
  int hear(int reason);
  const Field* usable(int id) const;
  std::optional<Point> lengths(int id) const;         ///< nothing for what cannot be read
  int entryWith(const Field& list, int value) const;  ///< -1 for none

  std::map<int, Field> fields_;
  std::map<int, Work> handlers_;
};

}  // namespace dialogs
