// Whatever is in the menus can be chosen at any time: the editor lives, and no edit stays open.
#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/menus/character_keys.h"
#include "editor/shell/menus/menu_table.h"
#include "support/editor_run.h"

namespace {

/// These end the editor, or start other programs.
const std::set<int> kLeftOut = {cmd::kExit, cmd::kExitAtOnce, cmd::kDesignNotes};

std::set<int> allCommands() {
  std::set<int> commands;
  const auto collect = [&](const BarMenu& menu) {
    for (const MenuLine& line : menu.lines)
      if (line.kind == MenuLine::Item && !kLeftOut.contains(line.id)) commands.insert(line.id);
  };
  for (const BarMenu* menu : kMenuBar) collect(*menu);
  for (const BarMenu* menu : {&kToolMenu, &kHelpMenu, &kExpertMenu}) collect(*menu);
  for (const CharacterKey& key : kCharacterKeys) commands.insert(key.command);
  return commands;
}

TEST(EveryCommand, ThatNeedsWhatTheSuiteLacksSaysWhat) {
  saveBoard("b.zib");
  startEditor("b.zib");
  const std::pair<int, const char*> cases[] = {
      {cmd::kUsersGuide, "no user's guide"}, {cmd::kRouterGuide, "no router guide"},
      {cmd::kHomePage, "no home page"},      {cmd::kSupport, "no support page"},
      {cmd::kTutorial, "vantutor"},          {cmd::kAllManuals, "vantdocs"}};
  for (const auto& [command, missing] : cases) {
    platform::script::begin();
    send(command);
    ASSERT_EQ(platform::script::boxes().size(), 1u) << missing;
    EXPECT_NE(platform::script::boxes()[0].text.find(missing), std::string::npos) << missing;
  }
}

}  // namespace

TEST(EveryCommand, LeavesTheEditorRunningAndNeverStaysSilent) {
  std::filesystem::copy(platform::installationFolder() + "/demo.ZIB", "demo.ZIB");
  startEditor("demo");
  prefs.userClass = 1;  // a beep in place of a box that stays for a while
  platform::script::settle();

  for (const int command : allCommands()) {
    SCOPED_TRACE(command);
    platform::sendMessage(ApplicWindow, platform::WM_COMMAND, command);
    platform::script::settle();
    ASSERT_TRUE(ApplicWindow);
    EXPECT_EQ(AltGetDepth(), 0);
  }
  platform::script::end();
}
