/*
 * Presses keys on a test frame and compares the commands that arrive at the active window, or asks
 * UKeyToCommand directly for signs that depend on the keyboard. The fixture owns a board, a frame
 * and a design window, and its press method empties the window's list before each key. The number
 * and names of the board's layers decide what digits mean, so those tests set the layers first.
 * The last test fills the accelerator table until it ends in a fatal error.
 */
#include "platform/keys.h"

#include <gtest/gtest.h>

#include "editor/shell/commands.h"
#include "editor/shell/menus/accelerators.h"
#include "support/child.h"
#include "support/windows.h"
#include "zibdb.h"

using namespace platform;

namespace {

void setLayers(int wanted) {
  const dbView header = boardHeader();
  // The header is a copy taken before any change, so at most one of the loops runs. Going from 9
  // layers to 6 deletes 9, 8 and 7, the highest first.
  for (int count = header.layerCount; count < wanted; ++count) LevCreate();
  for (int count = header.layerCount; count > wanted; --count) LevDelete(count);
}

void nameLayer(int layer, const char* name) {
  DbLev record;
  LevGet(layer, &record);
  record.name = NameCreate(name);
  LevPut(layer, &record);
}

class Keys : public testing::Test {
 protected:
  /// What reaches the window when a key is pressed, but for the frame's own words to a new one.
  std::vector<int> press(int key, int modifiers = script::kNone) {
    window.commands.clear();
    script::pressKey(ApplicWindow, key, modifiers);
    // The command is on its way after the key press, so the list is read only once all has
    // settled.
    script::settle();
    std::erase_if(window.commands, [](int c) { return c == IDM_INIT || c == IDM_ALLOC; });
    return window.commands;
  }

  Board board;
  TestFrame frame;
  TestWindow window{kDesignWindow};
};

}  // namespace

TEST_F(Keys, GiveTheirCommandToTheActiveWindow) {
  struct Case {
    int key, modifiers, command;
  };
  for (const Case& one : {Case{'R', script::kNone, cmd::kRotate},
                          {'R', script::kCtrl, cmd::kRotateAboutCorner},
                          {VK_NEXT, script::kShift, cmd::kPanLeft},
                          {'Z', script::kAlt, cmd::kZoomPrevious},
                          {'Z', script::kCtrl, cmd::kUndo},
                          {VK_BACK, script::kShift, cmd::kUndo},
                          {VK_BACK, script::kNone, cmd::kRedrawClear},
                          {VK_HOME, script::kShift, cmd::kZoomAll},
                          {VK_MULTIPLY, script::kNone, cmd::kPanOrWindow},
                          {VK_OEM_PERIOD, script::kShift, cmd::kWider},
                          {VK_ESCAPE, script::kNone, IDM_LET_GO}}) {
    SCOPED_TRACE(one.command);
    EXPECT_EQ(press(one.key, one.modifiers), std::vector<int>{one.command});
  }
  // Windows reports AltGr as Ctrl with Alt. It must not pass for Ctrl alone, which has a command
  // with R.
  EXPECT_EQ(press('R', script::kCtrl | script::kAlt), std::vector<int>{});
}

TEST_F(Keys, DigitsChooseALayerByNumberOrByName) {
  setLayers(14);
  EXPECT_EQ(press('3'), std::vector<int>{cmd::kFirstLayer + 3});
  // Ctrl adds ten to the digit, so 3 means layer 13. With 6 layers there is none, until layer 5
  // gets a name with that number.
  EXPECT_EQ(press('3', script::kCtrl), std::vector<int>{cmd::kFirstLayer + 13});
  setLayers(6);
  EXPECT_EQ(press('3', script::kCtrl), std::vector<int>{});
  nameLayer(5, "INNER13");
  EXPECT_EQ(press('3', script::kCtrl), std::vector<int>{cmd::kFirstLayer + 5});
}

TEST_F(Keys, SignsCountAsTheyAreTyped) {
  setLayers(9);
  const auto typed = [](int sign, int key) {
    // The shift binds tighter than the or, so the sign lies above the 1 in the second argument.
    return UKeyToCommand(key, 1 | sign << kTypedSignShift);
  };
  EXPECT_EQ(typed('.', VK_OEM_COMMA), cmd::kGreyView) << "French";
  EXPECT_EQ(typed('<', VK_OEM_COMMA), cmd::kNarrower) << "French and German";
  EXPECT_EQ(typed('*', VK_OEM_PLUS), cmd::kPanOrWindow) << "German";
  // A digit key goes before the sign typed with it as long as its layer exists: 8 does with 9
  // layers, but not with 6.
  EXPECT_EQ(typed('*', '8'), cmd::kFirstLayer + 8);
  setLayers(6);
  EXPECT_EQ(typed('*', '8'), cmd::kPanOrWindow) << "Greek and Russian";
}

TEST_F(Keys, MeanOneCommandAndTheirTableEnds) {
  // Adding a key again with the command it has is allowed. Only a second command for it is fatal.
  UAccelAdd('R', kCharacter, cmd::kRotate);
  EXPECT_NE(fatalError([] { UAccelAdd('R', kCharacter, cmd::kOppositeLayer); }), "");
  const auto fill = [](int more) {
    // Virtual key codes of Windows end below 0x100, so those from 0x200 on meet no key in use.
    for (int i = 0; i < more; ++i) UAccelAdd(0x200 + i, kVirtualKey, cmd::kRotate);
  };
  EXPECT_EQ(fatalError([&] { fill(20); }), "");  // popup menus add some
  // The table already holds some keys, so as many again as it has room for must overflow it.
  EXPECT_NE(fatalError([&] { fill(kMostAccelerators); }).find("0032.203"), std::string::npos);
}
