// Dialogs and boxes, used as a person would.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/boxes.h"
#include "platform/clock.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/printing.h"
#include "platform/script.h"

using namespace platform;

namespace {

using Texts = std::vector<std::string>;

// Indexed with noticeOf(), so the order has to match the values of the notices: a new one in the
// wrong place would rename what the tests expect to hear.
constexpr const char* kNoticeNames[] = {"clicked", "chosen", "edited", "left",
                                        "opened",  "closed", "double", "scrolled"};

enum Ids {
  kOk = 1,
  kCancel = 2,
  kName = 11,
  kSize = 13,
  kBar = 14,
  kKind = 21,
  kParts = 23,
  kLibraries = 25,
  kFilled = 30,
  kLocked = 31,
  kTop = 32,
  kBottom = 33,
  kLeftSide = 34
};

/// A dialog with one of each control. Its buttons end it.
struct Dialogs : testing::Test {
  // Grows over every run() of a test, so a test that runs twice and counts has to clear it in
  // between.
  Texts heard;
  // Set by a test that wants to act on messages itself; hear() calls it after noting the message
  // and before ending the dialog, while the controls can still be read.
  WindowProc also;

  void SetUp() override { script::begin(); }
  void TearDown() override {
    EXPECT_EQ(script::faults(), Texts{});
    script::end();
  }

  static Control control(ControlKind kind, unsigned style, int id, const char* text = "") {
    // The number gives the place: 11 lies at row 154, 34 at 476. Numbers that are 40 apart would
    // fall on the same row.
    const int row = (id % 40) * 14;
    return {kind, style | kTabStop, {4, row, 90, row + 12}, id, text};
  }

  intptr_t run(const char* steps) {
    using enum ControlKind;
    DialogSpec spec{.title = "All", .place = {0, 0, 100, 600}, .centred = true};
    spec.controls = {control(Edit, 0, kName, "U1"),
                     control(Edit, 0, kSize),
                     control(ScrollBar, 0, kBar),
                     control(ComboBox, kDropDownList | kSortedCombo, kKind),
                     control(ComboBox, kSimpleCombo, kParts),
                     control(ListBox, kExtendedSelection, kLibraries),
                     control(ComboBox, kDropDown, kFilled),
                     control(Button, kThreeState, kLocked, "&Locked"),
                     control(Button, kRadioButton | kGroupStart, kTop, "&Top"),
                     control(Button, kRadioButton, kBottom, "&Bottom"),
                     control(Button, kRadioButton | kGroupStart, kLeftSide, "Left"),
                     control(Button, kDefaultButton, kOk, "OK"),
                     control(Button, kPushButton, kCancel, "Cancel")};
    script::dialog(steps);
    return runDialog(nullptr, spec, [this](auto... message) { return hear(message...); });
  }

  intptr_t hear(WindowId dialog, int message, intptr_t wParam, intptr_t lParam) {
    const int id = controlOf(wParam);
    if (message == WM_INITDIALOG) {
      for (const char* entry : {"net", "Pad", "component", "via"}) {
        addEntry(dialog, kKind, entry, entry[0]);
        addEntry(dialog, kParts, entry, entry[0]);
        addEntry(dialog, kLibraries, entry);
      }
      setScrollRange(dialog, kBar, 0, 100);
    }
    if (message == WM_COMMAND) {
      heard.push_back(std::to_string(id) + " " + kNoticeNames[noticeOf(wParam)]);
      // lParam carries the number of the control that took the focus, where there is one to tell:
      // a move from 11 to 13 is heard as "11 left", a press on 2 as "13 left for 2".
      if (noticeOf(wParam) == kLeft && lParam) heard.back() += " for " + std::to_string(lParam);
    }
    if (also) also(dialog, message, wParam, lParam);
    if (message == WM_CLOSE) endDialog(dialog, -1);
    // Only OK and Cancel have numbers up to 2, so a click on 31 to 34 leaves the dialog open. The
    // result is the button's number.
    if (message == WM_COMMAND && noticeOf(wParam) == kClicked && id <= kCancel)
      endDialog(dialog, id);
    return 0;
  }
};

}  // namespace

TEST_F(Dialogs, EnterEscapeAndButtonsEndThem) {
  EXPECT_EQ(run("key Enter"), kOk);
  // Escape does not press Cancel, which would give 2; it arrives as WM_CLOSE, which hear() answers
  // with -1.
  EXPECT_EQ(run("key Escape"), -1);
  EXPECT_EQ(run("click 2"), kCancel);
  EXPECT_EQ(run("focus 2, key Enter"), kCancel) << "Enter presses the button that has the focus";
  EXPECT_EQ(run(""), -1) << "a forgotten dialog is left by its way out";
}

TEST_F(Dialogs, FirstTabStopHasTheFocusAndItsTextIsReplacedByTyping) {
  // The backslash keeps the comma in the text instead of ending the step there. Byte B5 is the
  // micro sign in Latin-1.
  run("see 11, set 11 R\xB5\\, 5, see 11, click 1");
  EXPECT_EQ(script::seen(), (Texts{"U1", "Rµ, 5"}));
}

TEST_F(Dialogs, LeavingAnEditTellsWhoTookTheFocus) {
  run("set 11 R1, focus 13, click 2");
  EXPECT_EQ(heard, (Texts{"11 edited", "11 edited", "11 left", "13 left for 2", "2 clicked"}));
}

TEST_F(Dialogs, NothingComesAfterTheEnd) {
  also = [](WindowId dialog, int message, intptr_t wParam, intptr_t) -> intptr_t {
    // Ending it in the leave notice, before the click on 2 is told, has to drop that click: the
    // result is 77 and not 2, and "2 clicked" is never heard.
    if (message == WM_COMMAND && noticeOf(wParam) == kLeft) endDialog(dialog, 77);
    return 0;
  };
  EXPECT_EQ(run("focus 11, click 2"), 77);
  EXPECT_EQ(heard, (Texts{"11 left for 2"}));
}

TEST_F(Dialogs, AnOpenListIsChosenFromByATypedNameAndNotByPassingIt) {
  run("focus 23, key Tab, key Tab, click 2");
  EXPECT_EQ(std::ranges::count(heard, "23 chosen"), 0);
  heard.clear();
  run("set 23 pad, see 23, key Enter, click 2");
  EXPECT_EQ(std::ranges::count(heard, "23 chosen"), 1);
}

TEST_F(Dialogs, ThreeStatesFollowEachOtherAndRadioGroupsEndAtTheirMark) {
  std::vector<int> states;
  also = [&](WindowId dialog, int message, intptr_t wParam, intptr_t) -> intptr_t {
    if (message != WM_COMMAND) return 0;
    if (controlOf(wParam) == kLocked) states.push_back(checkState(dialog, kLocked));
    if (controlOf(wParam) == kOk)
      for (const int id : {kTop, kBottom, kLeftSide}) states.push_back(checkState(dialog, id));
    return 0;
  };
  run("click 31, click 31, click 31, click 32, click 34, click 33, click 1");
  // Three clicks take 31 through 1, 2 and back to 0. Then 32 and 34 are set, and 33 takes the mark
  // from 32 only, since 34 starts a group of its own: 0, 1, 1 at OK.
  EXPECT_EQ(states, (std::vector<int>{1, 2, 0, 0, 1, 1}));
}

TEST_F(Dialogs, ListsKeepTheirOrderAndData) {
  also = [&](WindowId dialog, int message, intptr_t wParam, intptr_t) -> intptr_t {
    if (message != WM_COMMAND || controlOf(wParam) != kOk) return 0;
    EXPECT_EQ(entryText(dialog, kKind, 0), "component") << "sorted without regard to case";
    EXPECT_EQ(entryText(dialog, kKind, 2), "Pad");
    EXPECT_EQ(entryText(dialog, kParts, 0), "net");
    EXPECT_EQ(entryData(dialog, kKind, selectedEntry(dialog, kKind)), 'v');
    // The steps count entries from 1 and the functions from 0: "choose 23 2" takes entry 1 of the
    // unsorted net, Pad, component, via.
    EXPECT_EQ(controlText(dialog, kParts), "Pad");
    // The start of a name is enough to find it, whatever its case; with true the whole name has to
    // match.
    EXPECT_EQ(findEntry(dialog, kKind, "PA"), 2);
    EXPECT_EQ(findEntry(dialog, kKind, "PA", true), -1);
    setEntrySelected(dialog, kLibraries, 3, true);
    EXPECT_TRUE(isEntrySelected(dialog, kLibraries, 1));
    EXPECT_TRUE(isEntrySelected(dialog, kLibraries, 3));
    clearEntries(dialog, kParts);
    EXPECT_EQ(selectedEntry(dialog, kParts), -1);
    EXPECT_EQ(entryCount(dialog, kParts), 0);
    return 0;
  };
  run("set 21 via, choose 23 2, choose 25 2, click 1");
  heard.erase(std::remove(heard.begin(), heard.end(), "25 chosen"), heard.end());
  EXPECT_EQ(heard, (Texts{"21 chosen", "23 chosen", "11 left for 1", "1 clicked"}));
}

TEST_F(Dialogs, ScrollBarReportsWhereItIs) {
  int position = 0;
  also = [&](WindowId dialog, int message, intptr_t wParam, intptr_t lParam) -> intptr_t {
    if (message == WM_COMMAND && noticeOf(wParam) == kScrolled) {
      position = int(lParam);
      // Setting the position from here must not bring another notice, which would call this
      // function again for its own change.
      setScrollPosition(dialog, kBar, 5);
      EXPECT_EQ(scrollPosition(dialog, kBar), 5);
    }
    return 0;
  };
  run("scroll 14 150, click 1");
  // 150 lies past the end of the range that hear() sets, so the last position arrives instead.
  EXPECT_EQ(position, 100);
  EXPECT_EQ(std::count(heard.begin(), heard.end(), "14 scrolled"), 1) << "code makes no notice";
}

TEST_F(Dialogs, NestFiveDeepAndStillDeliver) {
  int deepest = 0, depth = 0;
  WindowId frame = createFrame({.procedure = [&](WindowId w, int m, intptr_t a, intptr_t b) {
    if (m == WM_COMMAND) deepest = std::max(deepest, depth);
    return defaultProcedure(w, m, a, b);
  }});
  also = [&](WindowId, int message, intptr_t wParam, intptr_t) -> intptr_t {
    if (message != WM_COMMAND || controlOf(wParam) != kLocked) return 0;
    // Each dialog is run from the click on 31 in the one before. At depth 1 to 3 the next is left
    // with OK, at depth 4 with Cancel, and in the fifth the command is posted; deepest stays 0
    // unless it reaches the frame.
    ++depth;
    if (depth < 5) {
      EXPECT_EQ(run(depth < 4 ? "click 31, click 1" : "click 31, click 2"),
                depth < 4 ? kOk : kCancel);
    } else {
      postMessage(frame, WM_COMMAND, 2024);  // help, while the dialogs stay open
    }
    return 0;
  };
  EXPECT_EQ(run("click 31, click 1"), kOk);
  EXPECT_EQ(deepest, 5);
  destroyWindow(frame);
}

// The second letter and a press came before the dialog that the first letter opens.
TEST_F(Dialogs, HearNothingWhileAnotherOneIsInFront) {
  also = [&](WindowId dialog, int message, intptr_t, intptr_t) -> intptr_t {
    // Only the first notice opens the front dialog. Without this the second letter and the later
    // notices would open more.
    if (message != WM_COMMAND || heard.size() > 1) return 0;
    clickControl(dialog, kLocked);
    script::dialog("click 2");
    const auto hearInFront = [&](WindowId front, int number, intptr_t, intptr_t) -> intptr_t {
      if (number == WM_COMMAND) heard.push_back("front"), endDialog(front, 1);
      return 0;
    };
    runDialog(dialog,
              {.place = {0, 0, 100, 600},
               .controls = {control(ControlKind::Button, kPushButton, kCancel)}},
              hearInFront);
    return 0;
  };
  EXPECT_EQ(run("set 11 R1, click 1"), kOk);
  // The second letter is heard after "front" and so was held back, while the press on 31 is not
  // heard at all.
  EXPECT_EQ(heard,
            (Texts{"11 edited", "front", "11 edited", "11 left", "11 left for 1", "1 clicked"}));
}

TEST_F(Dialogs, WaitForWorkThatOnlyLooksForKeys) {
  also = [&](WindowId, int message, intptr_t wParam, intptr_t) -> intptr_t {
    if (message != WM_COMMAND || controlOf(wParam) != kLocked) return 0;
    // Looking for keys must not deliver the waiting click on OK, or "1 clicked" would come before
    // "done" and end the dialog under the running work.
    const int64_t end = milliseconds() + 50;
    while (milliseconds() < end) pollKeys();
    heard.push_back("done");
    return 0;
  };
  EXPECT_EQ(run("focus 31, click 31, click 1"), kOk);
  EXPECT_EQ(heard, (Texts{"11 left", "31 clicked", "done", "1 clicked"}));
}

TEST_F(Dialogs, ProgressBoxInterruptsAtOnce) {
  DialogSpec busy{.title = "Busy", .place = {74, 84, 290, 136}, .font = DialogFont::Small};
  busy.controls = {control(ControlKind::Button, kPushButton | kInterrupts, kCancel, "Cancel"),
                   control(ControlKind::Static, kCentredText, 10101, "Working ...")};
  const WindowId box = openDialog(nullptr, busy, {});
  setControlText(box, 10101, "Half way");
  EXPECT_EQ(controlText(box, 10101), "Half way");
  // Takes away a press that may be left over, so that the one found below can only come from the
  // button.
  takeKeyPress(VK_ESCAPE);
  clickControl(box, kCancel);  // while nothing is delivered
  EXPECT_TRUE(takeKeyPress(VK_ESCAPE));
  destroyWindow(box);
}

TEST_F(Dialogs, BoxesAreRecordedAndAnswered) {
  script::answer(Answer::No);
  EXPECT_EQ(showBox(nullptr, Icon::Question, Buttons::YesNo, "Vantry", "Save?"), Answer::No);
  // Only the first question has a prepared answer. After it the first button counts, Yes for YesNo
  // and No for NoYes.
  EXPECT_EQ(showBox(nullptr, Icon::Question, Buttons::YesNo, "Vantry", "Sure?"), Answer::Yes);
  EXPECT_EQ(showBox(nullptr, Icon::Question, Buttons::NoYes, "Vantry", "Lose it?"), Answer::No);
  ASSERT_EQ(script::boxes().size(), 3u);
  EXPECT_EQ(script::boxes()[0].text, "Save?");
  script::files({"/tmp/a b.zib"}, 2);
  EXPECT_EQ(askFileToSave(nullptr, {}).names, (Texts{"/tmp/a b.zib"}));
  EXPECT_EQ(askFileToSave(nullptr, {}).names, Texts{});
}

TEST(Boxes, NobodyToAskMeansTheWayOut) {
  testing::internal::CaptureStderr();
  // No script is begun here, so there is nobody to answer: the box goes to the error output as
  // title and text, and gives No, or Ok where that is the only button.
  EXPECT_EQ(showBox(nullptr, Icon::Question, Buttons::YesNo, "Vantry", "Sure?"), Answer::No);
  EXPECT_EQ(showBox(nullptr, Icon::Error, Buttons::Ok, "Vantry", "Gone"), Answer::Ok);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Vantry: Sure?\nVantry: Gone\n");
}

TEST(Printing, WritesPagesAndTellsWhenItCannot) {
  EXPECT_EQ(PrintJob::begin(nullptr, "Board", false, "/nowhere/at/all.pdf"), nullptr);
  // Returns nothing because ASSERT_TRUE leaves the function with a bare return. Both files get one
  // page and the same settings, so their sizes differ by the drawing.
  const auto print = [](const char* file, bool draws) {
    const std::unique_ptr<PrintJob> job = PrintJob::begin(nullptr, "Board", false, file);
    ASSERT_TRUE(job);
    EXPECT_TRUE(job->nextPage());
    Surface& page = job->page();
    EXPECT_GT(page.width(), 5 * job->dotsPerInch());
    page.rop(Rop::Xor);
    page.pen(PenStyle::Solid, 20, rgb(0, 0, 0));
    if (draws) {
      page.moveTo(0, 0);
      page.lineTo(page.width(), page.height());
      page.arc(100, 100, 2000, 2000, {2000, 1000}, {1000, 100});
      page.text(300, 300, "Vantry", 200, 100);
    }
    EXPECT_TRUE(job->finish());
  };
  print("empty.pdf", false);
  print("page.pdf", true);
  std::string content;
  ASSERT_TRUE(readFile("page.pdf", content));
  EXPECT_TRUE(content.starts_with("%PDF"));
  EXPECT_GT(fileSize("page.pdf"), 2 * fileSize("empty.pdf")) << "the letters are in it";
}
