/*
 * Checks the menu bar and popup menus against the board, the edit in progress and the active
 * window. Most cases change one of these, bring the menus up to date through UpdateMenuState or
 * UMenuRefresh, and then look at the bar again. The fixture provides a board, a frame and a design
 * window, and tests that depend on the current window point Ui at its record. Popup choices are
 * scripted before the popup is tracked and are read from the commands the window received.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <map>

#include "editor/shell/commands.h"
#include "editor/shell/menus/menu_bar.h"
#include "support/child.h"
#include "support/windows.h"
#include "zibdb.h"

using namespace platform;

namespace {

class Menus : public testing::Test {
 protected:
  bool isEnabled(int command) { return isItemEnabled(menuBar(), command); }
  // The same command can stand in several popups with a different state in each, as kRotate does
  // for components and texts.
  bool isEnabledIn(int popup, int command) {
    return isItemEnabled(findPopup(menuBar(), popup), command);
  }

  Board board;
  TestFrame frame;
  TestWindow window{kDesignWindow};
};

}  // namespace

TEST_F(Menus, GiveNoLetterToTwoItems) {
  std::map<std::pair<int, int>, int> owners;  // by menu and letter
  const auto take = [&](int menu, int id) {
    const char* const mark = std::strchr(LangStr(id), '&');
    if (!mark) return;
    // insert leaves the first owner in place when the letter is taken, so the message can name
    // both items. Case does not count.
    const auto [owner, isFree] = owners.insert({{menu, std::tolower(mark[1])}, id});
    EXPECT_TRUE(isFree) << id << " has the letter of " << owner->second;
  };
  int menu = 0, popup = 0;
  for (const MenuLine& line : kMenuLines) {
    if (line.kind == MenuLine::Menu) {
      popup = menu = line.id;
      // The lines from here on are not checked.
      if (menu == cmd::kSheetsButton) break;
      take(0, menu);
      continue;
    }
    // Popups are one level deep, so both the start of a popup and its end lead back to the menu.
    if (line.kind == MenuLine::Popup || line.kind == MenuLine::EndPopup) popup = menu;
    // The letter of a popup's own line belongs to the menu around it. That is why popup changes
    // only after this line.
    if (line.id != 0) take(popup, line.id);
    if (line.kind == MenuLine::Popup) popup = line.id;
  }
}

TEST_F(Menus, FollowTheEditWhileTheEditorIsIdle) {
  const int part = board.component("U1", {1000, 2000}).pad({100, 0});
  Ui = &window.record;
  Ui->tool = kComponentTool;
  UpdateMenuState();
  EXPECT_FALSE(isEnabled(cmd::kDelete));
  EXPECT_FALSE(isEnabledIn(cmd::kComponentPopup, cmd::kRotate));

  DbComp component;
  CompGet(part, &component);
  // A component put on a new level stands for one that is held in an edit. AltPop below ends that
  // edit.
  AltPush();
  AltPut(kKindComponent, part, 0, &component);
  UpdateMenuState();
  EXPECT_TRUE(isEnabled(cmd::kDelete));
  EXPECT_TRUE(isEnabledIn(cmd::kComponentPopup, cmd::kRotate)) << "components can be turned";
  EXPECT_FALSE(isEnabledIn(cmd::kTextPopup, cmd::kRotate)) << "but there is no text";

  AltPop(0);
  UpdateMenuState();
  EXPECT_FALSE(isEnabled(cmd::kDelete));
  EXPECT_FALSE(isEnabledIn(cmd::kComponentPopup, cmd::kRotate));
}

TEST_F(Menus, LookAtTheBoardAgainWhenItHasChanged) {
  Ui = &window.record;
  UpdateMenuState();
  EXPECT_FALSE(isEnabled(cmd::kDeleteAllTestPoints));
  const int part = board.component("TP1", {1000, 2000});
  DbComp component;
  CompGet(part, &component);
  // Only the stored component changes here. UpdateMenuState has to find that out without being
  // told.
  component.freeVia = kTestPoint;
  CompPut(part, &component);
  UpdateMenuState();
  EXPECT_TRUE(isEnabled(cmd::kDeleteAllTestPoints));
}

TEST_F(Menus, CommandsWithoutTheirSubsystemStayGrey) {
  EXPECT_FALSE(isEnabled(cmd::kReserved1));
  // Even an explicit request to enable the item must have no effect.
  UMenuSetState(cmd::kReserved1, kMenuEnabled);
  EXPECT_FALSE(isEnabled(cmd::kReserved1));
}

TEST_F(Menus, HoldWhatTheActiveWindowAddsOnceAndOnlyWhileItIsActive) {
  // The item is added whenever the menus are built anew. A second refresh that left the old one in
  // would count 2.
  window.init = [] { UMenuAddItem(0, cmd::kEditPopup, cmd::kQueryKeep); };
  const int before = itemCount(findPopup(menuBar(), cmd::kEditPopup));
  const auto countAfterRefresh = [&] {
    UMenuInvalidate();
    UMenuRefresh();
    return itemCount(findPopup(menuBar(), cmd::kEditPopup)) - before;
  };
  EXPECT_EQ(countAfterRefresh(), 1);
  EXPECT_EQ(countAfterRefresh(), 1);
  // A new window becomes the active one, and it adds nothing.
  const TestWindow other(kDesignWindow);
  EXPECT_EQ(countAfterRefresh(), 0);
}

TEST_F(Menus, ExpertsGetTheirOwnInPlaceOfTheHelp) {
  const size_t conditional = conditionalItems().size();
  UMenuSetUserClass(3);
  EXPECT_GT(conditionalItems().size(), conditional);
  EXPECT_TRUE(hasItem(menuBar(), cmd::kDebugOutput));
  EXPECT_FALSE(hasItem(menuBar(), cmd::kHelpContents));
  UMenuSetUserClass(1);
  EXPECT_TRUE(hasItem(menuBar(), cmd::kHelpContents));
  EXPECT_FALSE(hasItem(menuBar(), cmd::kDebugOutput));
  // Going back must leave no entry of the experts behind, or the list would grow with each change
  // of class.
  EXPECT_EQ(conditionalItems().size(), conditional);
}

TEST_F(Menus, APopupHandsItsChoiceToTheActiveWindow) {
  UMenuBeginPopup();
  UMenuAddPopupItem(cmd::kRotate);
  UMenuAddPopupSeparator();
  UMenuAddPopupColor(30460, 0x0000FF);
  for (const int choice : {int{cmd::kRotate}, 30460}) {
    window.commands.clear();
    // The answer has to be ready before the popup is tracked, since tracking returns only with a
    // choice.
    script::menuChoice(choice);
    EXPECT_EQ(UMenuTrackPopup(), 1);
    script::settle();
    EXPECT_EQ(window.commands, std::vector<int>{choice});
  }
}

TEST_F(Menus, APopupHoldsTwentySixEntriesBesideItsLines) {
  const auto fill = [](int entries) {
    prefs.microsoftStyle = 1;  // the first entry is there already
    UMenuBeginPopup();
    // The entry that is there already counts as the first, so the loop adds one less. For 26 it
    // adds 25 entries and 4 separators, 30 lines in all, which shows that separators do not count.
    for (int i = 1; i < entries; ++i) {
      UMenuAddPopupItem(cmd::kRotate);
      if (i % 6 == 0) UMenuAddPopupSeparator();
    }
  };
  EXPECT_EQ(fatalError([&] { fill(26); }), "");
  EXPECT_NE(fatalError([&] { fill(27); }), "");
}
