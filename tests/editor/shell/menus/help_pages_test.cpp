// The help that the suite comes with, and the ways that lead to its pages.
#include <QApplication>
#include <QKeyEvent>
#include <QWidget>
#include <regex>
#include <set>
#include <sstream>

#include "editor/edits/names.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "platform/reader.h"
#include "support/editor_run.h"

namespace {

using namespace platform;

std::string shownTitle() {
  // The title is the first line of the text. Without a line break find gives npos, and substr then
  // returns the whole text.
  const std::string text = readerText("Vantry Help");
  return text.substr(0, text.find('\n'));
}

TEST(HelpPages, AreThereForEveryLinkToolAndWindow) {
  const std::string help = contentOf(installationFolder() + "/vantry.hlp");
  std::set<int> pages;
  std::istringstream lines(help);
  for (std::string line; std::getline(lines, line);) {
    // A line that begins with @ lists the numbers of a page, so "@4 7" puts both 4 and 7 into the
    // set. Other lines give an empty stream and add nothing.
    std::istringstream numbers(line.starts_with('@') ? line.substr(1) : "");
    for (int number; numbers >> number;)
      EXPECT_TRUE(pages.insert(number).second) << number << " has two pages";
  }

  const std::regex link(R"(\]\(([^)]*)\))");
  // What stands in the brackets of a link must begin with a number, as std::stoi throws on
  // anything else and so fails the test.
  for (std::sregex_iterator at(help.begin(), help.end(), link), end; at != end; ++at)
    EXPECT_TRUE(pages.contains(std::stoi((*at)[1]))) << "link to " << (*at)[1];
  for (const int tool :
       {kDatumTool, kDrillChartTool, kDimensionTool, kMatrixTool, kRouteTool, kPlainPathTool,
        kViaPathTool, kSteerTool, kManualShoveTool, kComponentTool, kPinTool, kGateSwapTool,
        kTextTool, kObstacleTool, kConnectionTool, kErrorTool, kMeasureTool, kBlockTool})
    EXPECT_TRUE(pages.contains(tool)) << "tool " << tool;
  // Not each number in the range belongs to a window. Those without a handler need no page.
  for (int kind = kStatisticsWindow; kind <= kPlaceWindow; ++kind)
    EXPECT_TRUE(!handlerOfKind(kind) || pages.contains(kind)) << "window " << kind;
}

struct CommandKeys {
  int command;
  std::string_view keys;
};
// ROW keeps only the number and the keys of each row, so a command added to the table is checked
// here without a change to this test.
constexpr CommandKeys kCommandKeys[] = {
#define ROW(name, number, keys, enabled, answer) {number, keys},
#include "editor/shell/command_table.h"
};

/// The keys in bold on their page, in capitals without blanks. A heading's Shift holds for those
/// below it.
std::set<std::string> keysOnPage() {
  const std::string help = contentOf(installationFolder() + "/vantry.hlp");
  const size_t page = help.find("\n# Keys\n");
  // The page ends before the next line that begins with @, or with the text if there is none. If
  // the heading is missing, substr throws.
  std::istringstream lines(help.substr(page, help.find("\n@", page) - page));
  // The first alternative takes an escaped asterisk whole. Without it the bold \* would end at its
  // own asterisk and leave only the backslash.
  const std::regex bold(R"(\*\*(\\\*|.+?)\*\*)");
  std::set<std::string> keys;
  std::string held;
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("**")) held = line.find("with Shift") != std::string::npos ? "SHIFT+" : "";
    // Only list entries name keys. Bold words in headings and running text are passed over.
    if (!line.starts_with("* ")) continue;
    for (std::sregex_iterator at(line.begin(), line.end(), bold), end; at != end; ++at) {
      std::string key = held + edits::upperCase((*at)[1]);
      // Under a heading with Shift, "Page Down" becomes SHIFT+PAGEDOWN. The table parts its keys
      // by blanks, so their names can hold none.
      std::erase_if(key, [](char letter) { return letter == ' ' || letter == '\\'; });
      keys.insert(key);
    }
  }
  return keys;
}

TEST(HelpPages, TellOfEveryKeyThatACommandHas) {
  // Keys that only other keyboards have, and a way out for those who debug.
  std::set<std::string> keys, untold{"CANCEL", "CLEAR",       "HELP",   "EXECUTE", "LINEFEED",
                                     "PRINT",  "SHIFT+PRINT", "ALT+F3", "CTRL+F3"};
  for (const auto& [command, names] : kCommandKeys) {
    std::istringstream each{std::string(names)};
    for (std::string key; each >> key;) {
      const std::string text = LangStr(command);
      // An & at the end stands for the letter marked in the command's text: ALT+& with the text
      // "&File" is ALT+F.
      if (key.ends_with('&')) key.back() = text[text.find('&') + 1];
      if (!untold.contains(edits::upperCase(key))) keys.insert(edits::upperCase(key));
    }
  }
  // These are the mouse's and the layers'.
  keys.insert({"SPACE", "ARROWS", "+", "0", "1", "9"});
  // Equal sets fail both ways, for a key that the page leaves out and for one that no command has.
  EXPECT_EQ(keysOnPage(), keys);
}

TEST(HelpPages, AltLeftGoesBackThroughThem) {
  // Page 7 is asked for twice but is one step on the way back. The fourth title shows that going
  // back from the first page stays there.
  for (const int page : {0, 7, 7, 4}) UHelpContext(page);
  script::settle();
  for (const char* title : {"Views", "Keys", "Vantry", "Vantry"}) {
    EXPECT_EQ(shownTitle(), title);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Left, Qt::AltModifier);
    QApplication::sendEvent(QApplication::activeWindow(), &key);
  }
}

TEST(HelpPages, AClickInHelpModeTellsOfToolOrSheetAndDoesNothingElse) {
  saveBoard("b.zib");
  startEditor("b.zib");
  const std::pair<int, const char*> cases[] = {{kObstacleTool, "Obstacle tool"},
                                               {kLayerSheet, "Layers sheet"}};
  for (const auto& [command, title] : cases) {
    send(command);
    script::settle();
    send(cmd::kHelpCursor);
    script::click(activeWindow(), {30, 70});
    script::settle();
    EXPECT_EQ(shownTitle(), title);
    EXPECT_FALSE(helpPickMode);
    EXPECT_EQ(AltGetDepth(), 0);
    EXPECT_EQ(Ui->selectedCount, 0);
    // The help is quit after each case, so the next title has to come from its own click.
    UHelpQuit();
  }
  script::end();
}

}  // namespace
