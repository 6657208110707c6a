#include <regex>

#include "editor/base/preferences.h"
#include "support/editor_run.h"

namespace {

namespace script = platform::script;

void openDemo() {
  std::filesystem::copy_file(platform::installationFolder() + "/demo.ZIB", "b.ZIB");
  startEditor("b.ZIB");
  reportSettings.view = 0;
}

TEST(Reports, TellOfTheBoardAndAreAppendedWhenAsked) {
  openDemo();
  std::ranges::fill(reportSettings.report, 1);
  reportSettings.vias = reportSettings.testPoints = reportSettings.append = 1;
  send(cmd::kReports);
  const std::string text = contentOf("b.RPT");
  for (const char* line : {"\nU1 +MCU +QFP32 +1450\\.? +1050\\.? +0 +top\n",
                           "\nC0603 +330 +8 +R2 R3 R4 R5 R6 R7 R8 R9\n", "\nVIN +D1.1 J1.1\n",
                           "\nComponents +38\n", "\nU1.29 +RESET\n"})
    EXPECT_TRUE(std::regex_search(text, std::regex(line))) << line;
  send(cmd::kReports);
  EXPECT_EQ(contentOf("b.RPT"), text + text);
}

TEST(BackAnnotation, NamesFirstAndPresentThenForgets) {
  openDemo();
  const int r1 = CompFind("R1"), u1 = CompFind("U1");
  const auto remember = [](int id, int pin, int first) {
    const DbComp& part = *CompGetPtr(id);
    const DbAttr former{kAttrFormerName,
                        kKindComponent,
                        uint8_t(pin ? 23 : kObjectItself),
                        0,
                        int16_t(id),
                        int16_t(pin),
                        part.name,
                        part.uid,
                        first,
                        {}};
    AttrPut(&former);
  };
  remember(r1, 0, 0);
  remember(u1, 1, 2);
  remember(u1, 2, 1);
  DbComp renamed = *CompGetPtr(r1);
  renamed.name = NameCreate("R30");
  CompPut(r1, &renamed);

  std::ofstream("b.SWP") << "unread";
  script::answer(platform::Answer::No);
  send(cmd::kBackAnnotate);
  EXPECT_EQ(contentOf("b.SWP"), "unread");

  script::answer(platform::Answer::Yes);
  script::answer(platform::Answer::No);  // to saving
  send(cmd::kBackAnnotate);
  EXPECT_EQ(contentOf("b.SWP"), "PIN U1.2 U1.1\nPIN U1.1 U1.2\nCOMP R1 R30\n");
  DbAttr former;
  AttrSearch(kAttrFormerName, 0, 0, 0);
  EXPECT_FALSE(AttrNext(&former));
}

}  // namespace
