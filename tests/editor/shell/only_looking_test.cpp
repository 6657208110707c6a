// Who has only looked at a board, printed or plotted it, is not asked to save it.
#include "editor/sheets/sheet.h"
#include "editor/shell/menus/menu_table.h"
#include "platform/keys.h"
#include "support/person.h"
#include "zibdb/last_edit.h"

using namespace person;

namespace {

// Opens the demo for each test and offers look, which chooses a command and then checks that the
// board is still unmarked.
class OnlyLooking : public AtTheDemo {
 protected:
  static void expectNoChange(const std::string& after) {
    EXPECT_FALSE(boardHeader().modified) << after;
    // The mark is cleared after each check, so one command that sets it does not make all later
    // ones fail too.
    changeHeader([](dbView& header) { header.modified = 0; });
  }
  static void look(int command) {
    choose(command), expectNoChange("command " + std::to_string(command));
  }
  static Point padOf(const char* part) {
    // The place is read from the board on each call, so it is right even after the part has moved.
    DbSymPad pad;
    SymGetPadIdx(CompFind(part), 1, &pad);
    return inMils({pad.x, pad.y});
  }
};

}  // namespace

TEST_F(OnlyLooking, AtTheBoard) {
  expectNoChange("opening");
  for (const int command : std::initializer_list<int>{
           cmd::kZoomIn, cmd::kPanUp, cmd::kZoomAll, cmd::kFirstLayer + 2, cmd::kLayerVisibility,
           cmd::kLayerVisibility, cmd::kOnlineChecks, cmd::kOnlineChecks, cmd::kGreyView,
           cmd::kPrint, cmd::kReports, cmd::kRunPostProcess, cmd::kBackup})
    look(command);
}

TEST_F(OnlyLooking, AtItsSheets) {
  // Only every second number from kLayerSheet on is taken.
  for (int kind = kLayerSheet; kind <= kDrillSheet; kind += 2) {
    look(kind), look(cmd::kSelectAll);
    press(platform::VK_ESCAPE);
    // The message goes to whichever window is active, so the sheet must still be in front here.
    platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
    expectNoChange(std::string("closing ") + LangStr(kind));
  }
}

TEST_F(OnlyLooking, LeavesTheLastEditToBeUndoneAndMadeAgain) {
  const auto place = [] {
    const DbComp& part = *CompGetPtr(CompFind("D1"));
    return Point{part.x, part.y};
  };
  const Point before = place();
  choose(kComponentTool);
  const Point pad = padOf("D1");
  // The part is taken by its pad, put down 100 mils to the right and let go. This is the one edit
  // that undo must find later.
  click(pad), click({pad.x + 100, pad.y}), press(platform::VK_ESCAPE);
  const Point after = place();
  ASSERT_NE(after, before);
  for (const int command : std::initializer_list<int>{
           cmd::kRunPostProcess, cmd::kDrillTape, cmd::kPrint, cmd::kReports, cmd::kBackup,
           cmd::kSave, cmd::kCheckSpacing, cmd::kZoomAll, cmd::kPostProcessSettings}) {
    // The command may have brought another window to the front, so the drawing is chosen again
    // before undo.
    choose(command), choose(kDesignWindow);
    // The first undo takes the move back and the second makes it again, so each command starts
    // from the same state. An edit recorded by the command itself would use up the first undo and
    // leave the part at its new place.
    for (const Point expected : {before, after}) {
      choose(cmd::kUndo);
      EXPECT_EQ(place(), expected) << "command " << command;
    }
  }
}

TEST_F(OnlyLooking, AtDialogsThatAreLeftWithOk) {
  choose(kComponentTool);
  const Point pad = padOf("D1");
  click(pad), click({pad.x + 100, pad.y}), press(platform::VK_ESCAPE);
  // The move has marked the board. Without this the first look would fail, whatever its dialog
  // did.
  changeHeader([](dbView& header) { header.modified = 0; });
  const unsigned lastEdit = numberOfLastEdit();
  const auto leaveWithOk = [&](int command) {
    const size_t dialogs = script::dialogs().size();
    // The OK is laid ready before the command. The count of dialogs grows only if the command
    // really opened one.
    script::dialog(kOk), look(command);
    EXPECT_EQ(numberOfLastEdit(), lastEdit) << "command " << command << " is the last edit";
    return script::dialogs().size() > dialogs;
  };
  int dialogs = 0;
  for (const MenuLine& line : linesOf(cmd::kOptionsPopup))
    if (line.kind == MenuLine::Command && line.id != cmd::kNewColorRule)
      dialogs += leaveWithOk(line.id);
  // Without a lower bound the test would also pass if no dialog opened at all.
  EXPECT_GE(dialogs, 12);
  for (int sheet = kLayerSheet; sheet <= kDrillSheet; sheet += 2) {
    SCOPED_TRACE(LangStr(sheet));
    choose(sheet), choose(cmd::kSelectAll), leaveWithOk(cmd::kProperties);
    // The same dialog is tried on a few rows as well as on the whole sheet.
    selectRows({{1}, {1, 1}}, -1), leaveWithOk(cmd::kProperties);
  }
}

// Also in the first window after all were closed.
TEST_F(OnlyLooking, AtWhatIsPickedAndLetGo) {
  for (const int before : {int{kDesignWindow}, int{cmd::kCloseAll}}) {
    for (const int tool : {kComponentTool, kConnectionTool, kRouteTool}) {
      choose(before), choose(kDesignWindow), choose(tool);
      // There is no second click, so nothing is put down and the board must stay as it was.
      click(padOf("D1")), press(platform::VK_ESCAPE), press(platform::VK_ESCAPE);
      expectNoChange(LangStr(tool));
    }
  }
}
