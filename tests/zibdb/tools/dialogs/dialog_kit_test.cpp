/*
 * Builds dialogs from rows of entries, runs them with scripted clicks and typing, and checks their
 * layout, the reasons given to the callback and the values read back. A test creates the dialog,
 * adds entries, sets what the callback does and then runs the script, in that order, because
 * running returns only when the dialog has closed. The callback notes each reason in a shared list
 * and passes it to a function that the test may replace. Looks at controls therefore happen inside
 * the callback, while the dialog is open.
 */
#include "zibdb/tools/dialogs/dialog_kit.h"

#include <gtest/gtest.h>

#include "platform/script.h"
#include "support/child.h"
#include "zibdb.h"

namespace script = platform::script;

namespace {

// Controls whose texts any message can be.
enum Id {
  // The numbers leave gaps because one entry takes several controls: the field added as 21535 is
  // typed into as 21536, yet the callback hears 21535.
  kField = 21535,
  kOther = 21537,
  kButton = 21539,
  kBox = 21541,
  kChoice = 21543,
  // This entry reaches up to 21548: the scroll bar is 21546, the field 21548, and leaving the
  // field is reported as 21547.
  kPercent = 21545,
  kFrame = 21550,
  kOkButton = 31340,
  kCancelButton = 31342,
};
constexpr int kTitle = 32831;

std::vector<int> reasons;
std::function<int(int reason)> act;  ///< what the test's dialog does besides noting the reason

// The reason is noted before the test's function runs, so that function can count it already.
// Without such a function just OK gets a nonzero answer, which lets the dialog close.
int callback(int reason) {
  reasons.push_back(reason);
  return act ? act(reason) : reason == ud::kOk;
}

class DialogKit : public testing::Test {
 protected:
  DialogKit() {
    script::begin();
    reasons.clear();
    // The function outlives a test and may hold references to that test's locals, so it must not
    // survive into the next one.
    act = nullptr;
  }
  ~DialogKit() override {
    // Thus each test also fails when a step of its script could not be carried out.
    EXPECT_EQ(script::faults(), std::vector<std::string>{});
    script::end();
  }

  // A failed assertion leaves this helper but not the test that called it.
  void create(const char* title = nullptr) { ASSERT_EQ(UDCreate(callback, kTitle, title), 1); }
  // The steps are queued first, since UDRun does not return before the dialog is closed. When the
  // steps run out with the dialog still open, it is cancelled, so an empty script is enough to
  // look at the start.
  int run(const std::string& steps) {
    script::dialog(steps);
    return UDRun();
  }
  /// What the callback hears and sees when the dialog begins.
  void atStart(std::function<void()> look) {
    // The function is moved into the stored one because atStart returns long before the dialog
    // begins. Locals it refers to must live until run has returned.
    act = [look = std::move(look)](int reason) {
      if (reason == ud::kStart) look();
      return reason == ud::kOk;
    };
  }
};

/// A push button of that width in dialog units.
void addButton(int id, int width, int row) {
  UDAddButton(ud::kPushButton, id, row, 0, 1);
  // The label is two letters short of the width, which the kit adds for the edges: at 4 units a
  // letter, a width of 40 takes 8 letters.
  UDSetText(id, id, std::string(width / kLetterWidth - 2, 'x').c_str());
}

// Compares each control with the dialog's area and with all controls before it, so each pair is
// looked at once.
void expectTidy(const platform::DialogSpec& spec) {
  const int unit = platform::horizontalUnit(platform::DialogFont::System);
  std::vector<platform::Control> before;
  for (platform::Control one : spec.controls) {
    // The height of a box that drops down speaks of its list.
    if ((one.style & kButtonKind) == platform::kDropDown)
      one.place.bottom = one.place.top + 2 * kLineHeight;
    EXPECT_EQ(intersection(one.place, spec.place), one.place) << one.text << " leaves the dialog";
    const std::string line = one.text.substr(0, one.text.find('\n'));
    // A horizontal dialog unit is a quarter of the font's average letter width, so this turns the
    // control's width into pixels before comparing. Of a text with several lines the first is
    // measured.
    EXPECT_LE(platform::textWidth(line, {.height = 14}), one.place.width() * unit / 4) << line;
    // A frame surrounds the entries of its group and would overlap each of them. It still had to
    // fit into the dialog itself.
    if (one.id == kFrame) continue;
    for (const platform::Control& other : before)
      EXPECT_TRUE(intersection(one.place, other.place).empty())
          << one.text << " and " << other.text;
    before.push_back(one);
  }
}

// The entry must exist and its dialog must be open, for the result is used without a check.
const DialogItem& item(int id) { return *findControl(currentDialog(), id); }

}  // namespace

// ---------------------------------------------------------------- looks

TEST_F(DialogKit, SpreadsTheEntriesOfARowEvenly) {
  create(std::string(35, 'x').c_str());  // makes the dialog 140 wide
  addButton(kField, 40, ud::kNewRow);
  addButton(kOther, 60, ud::kSameRow);
  atStart([] {
    // The buttons take 100 of 140 units, and the remaining 40 make three gaps of 13: the first
    // stands at 13, the second at 13 + 40 + 13 = 66.
    EXPECT_EQ(item(kField).x, 13);
    EXPECT_EQ(item(kOther).x, 66);
  });
  run("");
}

TEST_F(DialogKit, PutsSoManyEntriesIntoARow) {
  create();
  UDAddButton(ud::kCheckBox, kBox, ud::kSameRow, 0, 1);
  // The first of the four begins a row below the box added before it, the next two join it, and
  // the fourth has to wrap.
  for (int id = kField; id < kField + 4; ++id)
    UDAddButton(ud::kCheckBox, id, ud::kThreeInRow, 0, 1);
  atStart([] {
    EXPECT_GT(item(kField).y, item(kBox).y);
    EXPECT_EQ(item(kField + 1).y, item(kField).y);
    EXPECT_EQ(item(kField + 2).y, item(kField).y);
    EXPECT_GT(item(kField + 3).y, item(kField).y);
    EXPECT_EQ(item(kField + 3).x, item(kField).x) << "rows line up";
  });
  run("");
}

TEST_F(DialogKit, CutsNothingOffAndOverlapsNothing) {
  create();
  // Capitals tend to be wider than the average letter, so a width worked out from the number of
  // letters alone would cut this text off.
  UDAddItem(ud::kLeftText, 0, "WIDE LETTERS ONLY, MANY OF THEM", ud::kNewRow, 1);
  UDBeginGroup(kFrame, ud::kNewRow, 1);
  UDAddButton(ud::kRadioButton, kFrame + 1, ud::kNewRow, 1, 1);
  UDAddButton(ud::kPushButton, kFrame + 2, ud::kSameRow, 0, 1);
  UDAddButton(ud::kPushButton, kFrame + 3, ud::kNewRow, 0, 1);
  UDEndGroup();
  UDAddButton(ud::kCheckBox, kButton, ud::kNewRow, 1, 1);
  UDAddEdit(0, kField, ud::kNewRow, 8, "text", -1, 1);
  UDAddEdit(0, kOther, ud::kSameRow, 30, "", 7, 1);
  UDAddCombo(ud::kDropDown, kBox, "Net:", 20, 6, ud::kNewRow, 1);
  UDAddCombo(ud::kOpenCombo, kChoice, "Footprint:", 20, 6, ud::kSameRow, 1);
  UDAddScrollEdit(0, kPercent, ud::kNewRow, "percent", 4, 5, 0, 100, 1);
  UDAddListbox(0, 62511, 20, 4, ud::kNewRow, 1);
  UDAddItem(ud::kCentredText, 0, "First line\nSecond line", ud::kSameRow, -2);
  atStart([] { expectTidy(dialogSpec(*currentDialog())); });
  run("");
}

// ---------------------------------------------------------------- what the callback hears

TEST_F(DialogKit, TellsItsCallbackWhatHappens) {
  create();
  UDAddEdit(0, kField, ud::kNewRow, 8, "", -1, 1);
  UDAddButton(ud::kPushButton, kButton, ud::kNewRow, 0, 1);
  UDAddCombo(ud::kDropDownList, kChoice, "Choice", 10, 4, ud::kNewRow, 1);
  UDAddListString(kChoice, "one", 1);
  UDAddScrollEdit(0, kPercent, ud::kNewRow, "", 4, 95, 0, 100, 1);
  // At the first OK the list holds four reasons, so the answer is 0 and the dialog stays open; at
  // the second it holds seven and the dialog closes.
  act = [](int reason) { return reason == ud::kOk && reasons.size() > 6; };  // not the first time
  // A field is reported when the focus leaves it, hence before the button that took the focus.
  // Leaving 21548 is enough, though nothing was typed there.
  EXPECT_TRUE(
      run("set 21536 x, click 21539, click 31340, choose 21544 1, focus 21548, click 31340"));
  const std::vector<int> expected = {ud::kStart, kField,       kButton, ud::kOk,
                                     kChoice,    kPercent + 2, ud::kOk};
  EXPECT_EQ(reasons, expected);
}

TEST_F(DialogKit, EndsWithoutOkOnEveryOtherWay) {
  for (const char* way : {"click 31342", "key Escape", ""}) {
    // The list is cleared by the fixture just once per test, but this loop runs three dialogs.
    reasons.clear();
    create();
    UDAddButton(ud::kCheckBox, kBox, ud::kNewRow, 0, 1);
    EXPECT_EQ(run(way), 0);
    EXPECT_EQ(reasons, (std::vector<int>{ud::kStart, ud::kCancel})) << way;
    EXPECT_FALSE(UDIsOpen());
  }
}

TEST_F(DialogKit, CancelsAtOnceWhenTheMouseLeavesAFieldForIt) {
  create();
  UDAddEdit(0, kField, ud::kNewRow, 8, "", -1, 1);
  // Clicking Cancel straight from a changed field reports neither the field nor the cancelling, so
  // no complaint about the wrong text holds the user back.
  EXPECT_EQ(run("set 21536 wrong, click 31342"), 0);
  EXPECT_EQ(reasons, std::vector<int>{ud::kStart});
}

TEST_F(DialogKit, AsksOnceAboutAFieldThoughItsBoxTakesTheFocusFromTheNext) {
  create();
  UDAddEdit(0, kField, ud::kNewRow, 8, "", -1, 1);
  UDAddEdit(0, kOther, ud::kNewRow, 8, "", -1, 1);
  act = [](int reason) {
    // The message box takes the focus from 21538, which had only just received it. That must not
    // be reported as leaving the second field, or kOther would appear in the list.
    if (reason == kField) UMessage("Wrong");
    if (reason == kField) UDSetFocus(kField);
    return reason == ud::kOk;
  };
  // The second kField comes from the later step to the OK button, after the callback had put the
  // focus back.
  run("focus 21536, focus 21538, set 21536 y, focus 31340, key Escape");
  EXPECT_EQ(reasons, (std::vector<int>{ud::kStart, kField, kField, ud::kCancel}));
}

TEST_F(DialogKit, CanBeClosedByItsCallback) {
  for (const bool ok : {true, false}) {
    create();
    UDAddButton(ud::kPushButton, kButton, ud::kNewRow, 0, 1);
    act = [ok](int reason) {
      // Cancelling from inside gives 0 although the callback goes on to return 1, so its answer
      // cannot turn a cancelled dialog into an accepted one.
      if (reason == kButton) ok ? UDPressOK() : UDCancel();
      return 1;
    };
    EXPECT_EQ(run("click 21539"), ok);
  }
  create();
  script::dialog("key Escape");
  // In a dialog with OK alone, Escape counts as OK as well.
  EXPECT_EQ(UDRunOkOnly(), 1);
}

TEST_F(DialogKit, SendsTheOwnerForHelpAndStaysOpen) {
  std::vector<intptr_t> topics;
  const platform::WindowId owner = platform::createFrame(
      {.procedure = [&](platform::WindowId, int message, intptr_t topic, intptr_t) -> intptr_t {
        if (message == kHelpMessage) topics.push_back(topic);
        return 0;
      }});
  // The owner window is handed over at the start of the library, so the library is reset and
  // started again with a window that records help messages.
  UDllReset();
  DllInit(kLibraryVersion, nullptr, owner, nullptr, "test");
  create();
  EXPECT_EQ(run("click 31344, click 31340"), 1);
  // The topic sent is the number of the dialog's title.
  EXPECT_EQ(topics, std::vector<intptr_t>{kTitle});
  platform::destroyWindow(owner);
}

TEST_F(DialogKit, OpensFiveDeepAndNoDeeper) {
  static int depth, refused;
  depth = refused = 0;
  act = [](int reason) {
    // Each press of the button opens one more dialog from within the callback of the last. Other
    // reasons get 1, so OK closes each of them on the way back.
    if (reason != kButton) return 1;
    void* const window = UDWindow();
    if (!UDCreate(callback, kTitle, nullptr)) {
      ++refused;
      EXPECT_EQ(script::boxes().back().text, LangStr(31307));
    } else {
      ++depth;
      UDAddButton(ud::kPushButton, kButton, ud::kNewRow, 0, 1);
      UDSetUserValue(depth);
      EXPECT_EQ(UDRun(), 1);
    }
    // Once the inner dialog has gone or was refused, the outer one has to be current again, or
    // later calls would reach the wrong window.
    EXPECT_EQ(UDWindow(), window);
    EXPECT_EQ(UMessageOwner(window), window);
    return 1;
  };
  // Four scripts for the inner dialogs, and one more from run for the outermost. All five read the
  // same, so it does not matter which dialog takes which.
  for (int i = 0; i < 4; ++i) script::dialog("click 21539, click 31340");
  create();
  UDAddButton(ud::kPushButton, kButton, ud::kNewRow, 0, 1);
  EXPECT_EQ(run("click 21539, click 31340"), 1);
  // Four nested dialogs and the outermost make five; the press in the fifth is the one refused.
  EXPECT_EQ(depth, 4);
  EXPECT_EQ(refused, 1);
  EXPECT_FALSE(UDIsOpen());
}

// ---------------------------------------------------------------- values

TEST_F(DialogKit, TakesNumbersFromTheirRangeOnly) {
  struct Case {
    const char* text;
    int minimum, maximum;
    int result, value;
  };
  // An empty field is accepted but yields no value, while text that is no number is refused with a
  // message. Limits of 0 and 0 let 500 through, so they set no range. A blank in front and a unit
  // behind are allowed, other letters are not.
  constexpr Case kCases[] = {
      {"5", 1, 10, 1, 5},
      {"12", 1, 10, 0, ud::kNoValue},
      {"", 1, 10, 1, ud::kNoValue},
      {"5x", 1, 10, 0, ud::kNoValue},
      {"-5", -10, 10, 1, -5},
      {"-", -10, 10, 0, ud::kNoValue},
      {"99999999999", 1, 10, 0, ud::kNoValue},
      {" 500 mil", 0, 0, 1, 500},
  };
  for (const Case& one : kCases) {
    create();
    UDAddEdit(0, kField, ud::kNewRow, 20, one.text, -1, 1);
    // Boxes pile up over the loop, so the count before each case is needed to tell whether this
    // case added one.
    const size_t boxes = script::boxes().size();
    atStart([&] {
      // Starts as neither kNoValue nor an expected number, so a value left untouched would be
      // noticed.
      int value = 1;
      EXPECT_EQ(UDGetInt(kField, &value, one.minimum, one.maximum), one.result) << one.text;
      EXPECT_EQ(value, one.value) << one.text;
    });
    run("");
    EXPECT_EQ(script::boxes().size() - boxes, one.result ? 0u : 1u) << one.text;
  }
  // The first box belongs to the case of 12, the first one refused.
  EXPECT_EQ(script::boxes()[0].text,
            std::string(LangStr(kField)) + ": enter a number from 1 to 10.");
}

TEST_F(DialogKit, CopiesTheScrollBarIntoItsField) {
  create();
  UDAddScrollEdit(0, kPercent, ud::kNewRow, "percent", 4, 95, 0, 100, 1);
  // The bar is pushed to 105 and stops at its upper limit, so the field shows 100.
  EXPECT_TRUE(run("see 21548, scroll 21546 105, see 21548, click 31340"));
  EXPECT_EQ(script::seen(), (std::vector<std::string>{"95", "100"}));
}

TEST_F(DialogKit, KnowsTheValueOfAChosenEntry) {
  create();
  // Sorting puts GND before VCC although it is added later: entry 1 has the value 10, and the
  // beginning "v" finds entry 2.
  UDAddCombo(ud::kDropDown | ud::kSorted, kChoice, "Net", 10, 4, ud::kNewRow, 1);
  std::vector<int> values;
  act = [&](int reason) {
    if (reason == ud::kStart) {
      UDAddListString(kChoice, "VCC", 20);
      UDAddListString(kChoice, "GND", 10);
      EXPECT_EQ(UDGetListCount(kChoice), 2);
      EXPECT_EQ(UDGetComboValue(kChoice), ud::kNoValue);
      UDSetEntry(kChoice, "v");
      EXPECT_EQ(UDGetListSel(kChoice), 2);
      UDSetEntry(kChoice, "-");
    }
    values.push_back(UDGetComboValue(kChoice));
    return 1;
  };
  // Typed text counts as chosen when it equals an entry, whether in capitals or not; "none" equals
  // no entry and gives no value.
  run("choose 21544 1, set 21544 vcc, set 21544 none, click 31340");
  // Repeats in a row are dropped, since it matters which values were seen and not how often the
  // callback was called.
  values.erase(std::unique(values.begin(), values.end()), values.end());
  EXPECT_EQ(values, (std::vector<int>{ud::kNoValue, 10, 20, ud::kNoValue}));
}

TEST_F(DialogKit, SelectsEntriesOfALongList) {
  create();
  UDAddListbox(ud::kMultipleSelection, kBox, 10, 4, ud::kNewRow, 1);
  for (const char* name : {"one", "two", "three"}) UDAddListString(kBox, name, 0);
  atStart([] {
    UDSetListSelected(kBox, 1, 1);
    UDSetListSelected(kBox, 3, 1);
    // Entries count from 1. With the second one deleted, "three" moves up to 2 and has to take its
    // selection along.
    UDDeleteListString(kBox, 2);
    char text[6];
    UDGetListString(kBox, 2, text, sizeof text);
    EXPECT_STREQ(text, "three");
    EXPECT_EQ(UDGetListCount(kBox), 2);
    EXPECT_TRUE(UDIsListSelected(kBox, 1) && UDIsListSelected(kBox, 2));
    UDClearList(kBox);
    EXPECT_EQ(UDGetListCount(kBox), 0);
  });
  run("");
}

TEST_F(DialogKit, GreysAWholeFieldAndReadsNothingFromIt) {
  create();
  UDAddEdit(0, kField, ud::kNewRow, 8, "text", -1, 1);
  UDAddButton(ud::kCheckBox, kBox, ud::kNewRow, 1, 2);
  UDSetFocus(kField);
  atStart([] {
    char text[8];
    // The size includes the closing null, so 3 leaves room for two letters.
    UDGetText(kField, text, 3);
    EXPECT_STREQ(text, "te");
    EXPECT_EQ(UDIsButtonChecked(kBox), 2);
    UDSetButtonState(kBox, 1);
    EXPECT_EQ(UDIsButtonChecked(kBox), 1);

    // Greying reaches both controls of the entry. The text reads as empty meanwhile but is kept,
    // as the reading after enabling shows.
    UDEnable(kField, ud::kGreyed);
    EXPECT_FALSE(platform::isControlEnabled(UDWindow(), kField));
    EXPECT_FALSE(platform::isControlEnabled(UDWindow(), kField + 1));
    UDGetText(kField, text, sizeof text);
    EXPECT_STREQ(text, "");
    UDEnable(kField, 1);
    UDGetTextUpper(kField, text, sizeof text);
    EXPECT_STREQ(text, "TEXT");
  });
  run("");
}

TEST_F(DialogKit, RefusesWhatNoDialogCanHold) {
  create();
  UDAddButton(ud::kCheckBox, kBox, ud::kNewRow, 0, 1);
  const auto addAgain = [] { UDAddButton(ud::kCheckBox, kBox, ud::kNewRow, 0, 1); };
  // The first 20 characters hold the error code up to its blank; the rest of the message is left
  // open.
  EXPECT_EQ(fatalError(addAgain).substr(0, 20), "Error code 0031.109 ");
  // With the check box these spaces make 99 entries, so the next call tests that the hundredth is
  // still accepted.
  for (int i = 2; i <= 99; ++i) UDAddSpace(ud::kNewRow);
  EXPECT_EQ(fatalError([] { UDAddSpace(ud::kNewRow); }), "");  // thirty layers need more
}

// ---------------------------------------------------------------- asking for a text

TEST_F(DialogKit, AsksForOneLineOfText) {
  char text[256];
  script::dialog("set 32834 R7, click 31340");
  EXPECT_TRUE(UAskString("Which part?", "", text));
  EXPECT_STREQ(text, "R7");
  script::dialog("set 32834 , click 31340");
  // An emptied field counts as no answer, just like Cancel, even when OK was clicked.
  EXPECT_FALSE(UAskString("Which part?", "R7", text));
  script::dialog("click 31342");
  EXPECT_FALSE(UAskString("Which part?", "R7", text));
}

TEST_F(DialogKit, FieldsOfSeveralObjectsBeginEmpty) {
  create();
  // The last argument is the number of objects. With more than one, the given 12 and 50 are not
  // shown, and reading gives success without a value, as for any empty field.
  UDAddEdit(0, kField, ud::kNewRow, 8, "12", -1, 2);
  UDAddScrollEdit(0, kPercent, ud::kNewRow, "%", 4, 50, 0, 100, 3);
  atStart([] {
    for (const int id : {kField, kPercent}) {
      int value;
      EXPECT_EQ(UDGetInt(id, &value, 0, 100), 1);
      EXPECT_EQ(value, ud::kNoValue);
    }
  });
  run("");
}
