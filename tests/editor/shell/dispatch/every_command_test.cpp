// Whatever is in the menus can be chosen at any time: the editor lives, and no edit stays open.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <random>
#include <set>

#include "editor/base/preferences.h"
#include "editor/sheets/sheet.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/menus/accelerators.h"
#include "editor/shell/menus/menu_table.h"
#include "editor/views/views.h"
#include "support/editor_run.h"
#include "support/windows.h"
#include "zibdb/corners.h"

namespace {

/// These end the editor, or start other programs.
const std::set<int> kLeftOut = {cmd::kExit, cmd::kExitAtOnce, cmd::kDesignNotes};

/// Those in menus, and those that have a key.
std::set<int> allCommands() {
  // The set drops a command that stands in several lines, and yields the rest in ascending order
  // of their numbers.
  std::set<int> commands;
  // Starts as true, so command lines before the first menu line count as being in a menu.
  bool inMenu = true;
  for (const MenuLine& line : kMenuLines) {
    // A menu line decides for the command lines after it, up to the next menu line. Under a menu
    // whose id is 0, a command is taken only if it has a key.
    if (line.kind == MenuLine::Menu) inMenu = line.id != 0;
    if (line.kind != MenuLine::Command || kLeftOut.contains(line.id)) continue;
    if (inMenu || !keyNameOf(line.id).empty()) commands.insert(line.id);
  }
  return commands;
}

// Each case begins a new script, so the single box it finds belongs to its own command. The box
// has to name the thing that is missing.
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

namespace {

/// The demo, and what File > New gives.
class OnEveryBoard : public testing::TestWithParam<const char*> {
 protected:
  // The board is copied to the same name for both parameters, and opened without its ending. Each
  // test thus begins with a board of its own on the disk.
  void SetUp() override {
    std::filesystem::copy(platform::installationFolder() + "/" + GetParam(), "board.ZIB");
    startEditor("board");
    prefs.userClass = 1;  // a beep in place of a box that stays for a while
    platform::script::settle();
  }
  void TearDown() override { platform::script::end(); }

  // A failed ASSERT in here leaves only this function, so a caller's loop goes on to its next
  // round. The depth is that of open edits: 0 means that none was left behind.
  static void expectLife() {
    ASSERT_TRUE(ApplicWindow);
    EXPECT_EQ(AltGetDepth(), 0);
  }
};

}  // namespace

TEST_P(OnEveryBoard, ThePointerGoesFromOneEndOfTheWorldToTheOther) {
  // kEnd is 2^30 - 1, so the way from -kEnd to kEnd is 2^31 - 2, which just fits into a 32-bit
  // int. A quarter of kEnd as width leaves room for sums beyond the end.
  constexpr int kEnd = 0x3FFFFFFF, kWidth = kEnd / 4;
  const platform::Rect view = platform::clientRect(activeWindow());
  for (const int end : {-kEnd, kEnd}) {
    ZoomToKeepCursor(end, end, kWidth, kWidth);
    // The pointer goes to the outer edge of the view: column 1 at the low end, two short of the
    // right border at the high one.
    platform::script::moveMouse(activeWindow(), {end < 0 ? 1 : view.right - 2, 9});
    platform::script::settle();
  }
  // The loop ends at the high end with the pointer near the right border, hence a position past
  // kEnd and not only close to it.
  EXPECT_GT(Ui->snappedX, kEnd);
  expectLife();
}

TEST_P(OnEveryBoard, EveryCommandLeavesTheEditorRunningAndNeverStaysSilent) {
  // One editor takes all commands in turn, so each meets whatever windows and tools the earlier
  // ones left. The trace gives the number of the command that failed.
  for (const int command : allCommands()) {
    SCOPED_TRACE(command);
    platform::sendMessage(ApplicWindow, platform::WM_COMMAND, command);
    platform::script::settle();
    expectLife();
  }
}

// A window has the keyboard until the next one is open: it gets what was typed ahead.
TEST_P(OnEveryBoard, EveryKeyMayFollowAnyOther) {
  using namespace platform;
  // 36 characters with three modifiers each make 108 keys, and seven special keys bring them to
  // 115.
  std::vector<std::pair<int, int>> keys;
  for (const int modifiers : {script::kNone, script::kShift, script::kCtrl})
    for (const char key : std::string("0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"))
      keys.emplace_back(key, modifiers);
  for (const int key : {VK_SPACE, VK_LEFT, VK_DELETE, VK_INSERT, VK_RETURN, VK_TAB, VK_HOME})
    keys.emplace_back(key, script::kNone);
  // The fixed seed gives the same order on every run with the same library, so that a failure can
  // be repeated.
  std::mt19937 dice(1);
  std::ranges::shuffle(keys, dice);
  const auto type = [](std::initializer_list<std::pair<int, int>> typed) {
    std::string story;
    // The window is looked up once, before the first key. All keys of a round go to it, even when
    // one of them opens another window.
    const WindowId window = activeWindow();
    for (const auto& [key, modifiers] : typed) {
      story += " " + std::to_string(key) + "+" + std::to_string(modifiers);
      script::pressKey(window, key, modifiers);
    }
    SCOPED_TRACE(story);
    script::settle();
    ASSERT_TRUE(ApplicWindow);
    // A round may close the last window. The design window is opened again so that the next round
    // has one to type into.
    if (!activeWindow()) send(kDesignWindow);
  };
  for (size_t next = 0; next + 2 < keys.size(); next += 2) {
    // The letter moves on by one each round: next = 0 gives A, 2 gives B, 50 gives Z and 52 is A
    // again.
    const int opener = 'A' + next / 2 % 26;  // most of them open a window
    type({{opener, script::kShift}, {'1', script::kNone}, keys[next], keys[next + 1]});
  }
}

INSTANTIATE_TEST_SUITE_P(EveryCommand, OnEveryBoard, testing::Values("demo.ZIB", "two_layers.tpl"),
                         [](const auto& board) { return board.index ? "New" : "Demo"; });

namespace {

class MenuItems : public testing::Test {
 protected:
  void SetUp() override {
    std::filesystem::copy(platform::installationFolder() + "/demo.ZIB", "demo.ZIB");
    startEditor("demo");
    prefs.userClass = 1;  // a beep in place of a box that stays for a while
    platform::script::settle();
  }
  void TearDown() override { platform::script::end(); }

  // Settling lets the work that the command left waiting finish before a test looks at the result.
  static void choose(int command) {
    send(command);
    platform::script::settle();
  }
  // The number of a sheet is also the command that opens it, so choose() takes it as it is. The
  // sheet must be in front before its rows can be selected.
  static void selectRow(int sheet, int id) {
    choose(sheet);
    selectRows({{id, kWholeRecord}}, -1);
  }
  /// Of one net, or of all.
  static int routedSegments(int net = 0) {
    // Segments on layer 0 are not routed and do not count. Connections are numbered from 1, so the
    // loop includes the last number.
    int count = 0;
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id)))
        count += corner.layer != 0 && (net == 0 || ConnGetPtr(id)->net == net);
    return count;
  }
};

TEST_F(MenuItems, UnrouteTheBoardAndSpareTheRowsOfTheSheetInFront) {
  const int components = boardHeader().componentCount;
  selectRow(kComponentSheet, 1);
  // Without tracks at the start, the zero after the command would prove nothing.
  ASSERT_GT(routedSegments(), 0);
  choose(cmd::kAutoUnrouteBoard);
  EXPECT_EQ(boardHeader().componentCount, components);
  EXPECT_EQ(routedSegments(), 0);
}

TEST_F(MenuItems, UnrouteTheNetThatIsSelectedOrAskForOne) {
  choose(cmd::kAutoUnrouteNet);
  ASSERT_EQ(platform::script::boxes().size(), 1u);
  EXPECT_TRUE(platform::script::boxes()[0].text.starts_with("Pick a track"));

  choose(kNetSheet);  // which sorts the nets
  // The net is looked up after the sheet has sorted the nets, since a number from before could
  // mean another one. The declaration sets `net` first, and routedSegments(net) relies on that.
  const int net = NetFind("VCC"), all = routedSegments(), own = routedSegments(net);
  ASSERT_GT(own, 0);
  selectRow(kNetSheet, net);
  choose(cmd::kAutoUnrouteNet);
  // The difference has to be exactly the tracks of that net: those of other nets stay.
  EXPECT_EQ(routedSegments(), all - own);
}

TEST_F(MenuItems, SayWhenTheyHaveNoUseInTheWindow) {
  choose(kNetSheet);
  send(cmd::kZoomAll);
  EXPECT_NE(std::string(Ui->block->status).find("no use in this window"), std::string::npos);
}

TEST_F(MenuItems, ChooseTheKindOfDimensionWithAnyTool) {
  choose(cmd::kDimensionAbsolute);
  EXPECT_TRUE(prefs.absoluteDimension);
}

TEST_F(MenuItems, LeaveTheGridOfTheToolInTheToolbar) {
  using namespace platform;
  const auto toolbar = [] {
    for (WindowId const child : childrenOf(ApplicWindow))
      if (className(child) == "ZibTool") return pictureOf(child);
    return std::vector<Colour>();
  };
  // The picture is taken before the status is brought up to date. Had the command left the toolbar
  // stale, the update would change it and the two pictures would differ.
  const auto expectUpToDate = [&] {
    const auto shown = toolbar();
    choose(kDesignWindow), UiUpdateStatus(), script::settle();
    EXPECT_TRUE(toolbar() == shown);
  };
  choose(kComponentTool);
  // The answers are laid ready before the command, because the dialog asks for them while the
  // command runs.
  script::dialog("set 57706 R1, click 31340"), choose(cmd::kFind);
  expectUpToDate();
  selectRow(kNetSheet, 1);
  script::files({"nets.pdf"}), choose(cmd::kPrint);
  expectUpToDate();
}

TEST_F(MenuItems, OpenTheWindowThatIsPicked) {
  // The first click comes before a row is picked and earns the one box. The same click after the
  // pick opens the window.
  platform::script::dialog("click 31340, click 34812, click 31340");
  choose(cmd::kSheetPicker);
  EXPECT_EQ(platform::script::boxes().size(), 1u) << "none was picked at first";
  EXPECT_EQ(Ui->kind, kNetSheet);
}

TEST_F(MenuItems, AddAnOutputJob) {
  selectRow(kPostProcessSheet, 1);
  const int jobs = boardHeader().reportCount;
  platform::script::dialog("set 45012 *-MORE.GBR, key Enter");
  choose(cmd::kNewItem);
  EXPECT_EQ(boardHeader().reportCount, jobs + 1);
}

}  // namespace
