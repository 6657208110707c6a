// The program itself, as a script would start it.
#include <sys/wait.h>

#include "platform/own_files.h"
#include "support/child.h"
#include "support/editor_run.h"
#include "support/programs.h"

namespace {

int statusOf(const std::string& arguments) {
  // Without the three display variables the editor finds no screen, which the "no display" cases
  // depend on. The shell empties "said" at each call, so it holds only the error output of the
  // latest run.
  const std::string command =
      "env -u DISPLAY -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM ASAN_OPTIONS=detect_leaks=0 " +
      shellPathOf("vantry") + " " + arguments + " 2>said";
  // std::system returns a wait status, from which WEXITSTATUS takes the program's own exit code.
  return WEXITSTATUS(std::system(command.c_str()));
}

TEST(Launcher, SaysWhyARunFails) {
  saveBoard("board.zib");
  // The cases name standard.sf without a folder, so it has to lie in the working directory.
  std::filesystem::copy(platform::installationFolder() + "/standard.sf", ".");
  const std::pair<const char*, const char*> cases[] = {
      {"--help", "usage"},
      {"--version", "usage"},
      {"-v -b missing", "not found"},
      {"-b -k", "No board"},
      {"board.zib", "no display"},
      {"-b board.zib", "no display"},
      {"-p board.zib", "no display"},
      {"-w board.zib", "Nothing was routed"},
      {"-b -k board.zib missing/out.zib standard.sf", "missing/out.zib: No such file"},
      {"-b -k -q board.zib", "no switch -q"},
      {"-b -k board.zib out.zib a.sf b.sf", "b.sf"},
      {"-b -k board.zib out.zib third.zib", "third.zib is no strategy"},
  };
  for (const auto& [arguments, cause] : cases) {
    EXPECT_NE(statusOf(arguments), 0) << arguments;
    EXPECT_NE(contentOf("said").find(cause), std::string::npos) << contentOf("said");
  }
}

TEST(Launcher, WritesTheNameThatItIsGiven) {
  std::filesystem::copy(platform::installationFolder() + "/demo.ZIB", "in.ZIB");
  // This name differs from the output name other.ZIB only in its case. The run must create a
  // second file and leave this one's content alone.
  std::ofstream("Other.zib") << "mine";
  // passingName is called in the child, so by the time the launcher starts, the process that made
  // the name has ended. The launcher's run must clear this file away.
  inChild([] { std::ofstream(platform::passingName("", "0")) << "left by a process that ended"; });
  std::ofstream(".vantry-another_machine-1-1-0") << "being written";
  EXPECT_EQ(statusOf("-b -k in.ZIB other.ZIB"), 0) << contentOf("said");
  EXPECT_EQ(contentOf("Other.zib"), "mine");
  EXPECT_TRUE(std::filesystem::exists("other.ZIB"));
  int left = 0;
  for (const auto& entry : std::filesystem::directory_iterator("."))
    left += entry.path().filename().string().starts_with(".vantry");
  EXPECT_EQ(left, 1) << "what another machine writes";
}

TEST(Settings, OfTheSuiteAreChangedInAPersonalCopy) {
  unsetenv("VANTRY_DATA");
  const std::string installed = platform::installationFolder() + "/vantry.ini";
  const std::string before = contentOf(installed);
  USetProfileString("PREFERENCES", "FASTPOUR", "TRUE");
  EXPECT_TRUE(UGetProfileBool("PREFERENCES", "FASTPOUR"));
  EXPECT_EQ(contentOf(installed), before);
  // The test never writes a [LIBRARY] section, so finding one shows that the personal file took
  // over the installed settings and not just the changed key.
  EXPECT_NE(contentOf(platform::personalFolder() + "/vantry.ini").find("[LIBRARY]"),
            std::string::npos);
}

}  // namespace
