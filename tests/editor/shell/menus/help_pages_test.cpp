// The help that the suite comes with, and the ways that lead to its pages.
#include <regex>
#include <set>
#include <sstream>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "platform/reader.h"
#include "support/editor_run.h"

namespace {

using namespace platform;

std::string shownTitle() {
  const std::string text = readerText("Vantry Help");
  return text.substr(0, text.find('\n'));
}

TEST(HelpPages, AreThereForEveryLinkToolAndWindow) {
  const std::string help = contentOf(installationFolder() + "/vantry.hlp");
  std::set<int> pages;
  std::istringstream lines(help);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream numbers(line.starts_with('@') ? line.substr(1) : "");
    for (int number; numbers >> number;)
      EXPECT_TRUE(pages.insert(number).second) << number << " has two pages";
  }

  const std::regex link(R"(\]\(([^)]*)\))");
  for (std::sregex_iterator at(help.begin(), help.end(), link), end; at != end; ++at)
    EXPECT_TRUE(pages.contains(std::stoi((*at)[1]))) << "link to " << (*at)[1];
  for (const int tool :
       {kDatumTool, kDrillChartTool, kDimensionTool, kMatrixTool, kRouteTool, kPlainPathTool,
        kViaPathTool, kSteerTool, kManualShoveTool, kComponentTool, kPinTool, kGateSwapTool,
        kTextTool, kObstacleTool, kConnectionTool, kErrorTool, kMeasureTool, kBlockTool})
    EXPECT_TRUE(pages.contains(tool)) << "tool " << tool;
  for (int kind = kStatisticsWindow; kind <= kPlaceWindow; ++kind)
    EXPECT_TRUE(!handlerOfKind(kind) || pages.contains(kind)) << "window " << kind;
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
    UHelpQuit();
  }
  script::end();
}

}  // namespace
