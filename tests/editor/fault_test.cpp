// The editor runs in a process of its own and is struck by a fault from outside, wherever it is.
// What it starts anew is a script that notes its arguments.
#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "editor/shell/board_file.h"
#include "editor/shell/fatal_restart.h"
#include "editor/shell/frame.h"
#include "editor/shell/message_loop.h"
#include "platform/files.h"
#include "support/board.h"
#include "support/child.h"
#include "zibdb.h"

extern "C" int EditorEntry(void* instance, void* previous, const char* commandLine, int showState);

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr char kArguments[] = "arguments.txt";

void saveBoard(const char* path) {
  Board board;
  board.component("U1", {1000, 2000}).pad({100, 0});
  ASSERT_EQ(DbSave(path, 0), 1);
}

// Writes to a second file and renames it, so that whoever waits for the arguments never reads half
// of them.
std::string makeLauncher() {
  const std::string path = fs::current_path() / "launcher";
  std::ofstream(path) << "#!/bin/sh\nprintf '%s|' \"$@\" > arguments.new\n"
                      << "mv arguments.new " << kArguments << "\n";
  fs::permissions(path, fs::perms::owner_all);
  return path;
}

/// Strikes once the editor has started.
void strikeLater() {
  // The loop reads the flag as volatile, because another thread sets it and the compiler could
  // otherwise read it just once. The pause after it lets the editor get on before the signal
  // comes.
  std::thread([] {
    while (!*const_cast<volatile int*>(&startUpComplete)) std::this_thread::sleep_for(10ms);
    std::this_thread::sleep_for(100ms);
    kill(getpid(), SIGSEGV);
  }).detach();
}

// The launcher is written before the child starts, but its path is set only within the child,
// after the reset. If the editor came back normally, its result would become the status.
ChildResult runStruck(const char* commandLine) {
  const std::string launcher = makeLauncher();
  return inChild([&] {
    UDllReset();
    launcherPath = launcher;
    strikeLater();
    std::exit(EditorEntry(nullptr, nullptr, commandLine, 1));
  });
}

/// The new program's arguments, each with a bar behind it; empty when none is started in time.
std::string startedWith(std::chrono::milliseconds patience = 5s) {
  // Returns as soon as the file can be read. An old file would be taken for a new start, so a test
  // with several runs must remove it between them.
  std::string arguments;
  for (auto waited = 0ms; waited < patience && !platform::readFile(kArguments, arguments);
       waited += 20ms)
    std::this_thread::sleep_for(20ms);
  return arguments;
}

// Gives -1 when the file cannot be loaded, which no count can equal.
int componentsIn(const char* path) {
  if (DbLoadExtended(path, 0) != 1) return -1;
  dbView header;
  DbGet(&header);
  return header.componentCount;
}

}  // namespace

TEST(Fault, SavesTheBoardAndStartsTheEditorAnew) {
  struct Case {
    const char* switches;
    const char* expected;
  };
  const std::string board = fs::current_path() / "my board.zib";
  saveBoard(board.c_str());
  // The expected text holds everything before the board's path. For "-b" the launcher must be
  // given -E, -B, backup0 and the full path, where the blank in "my board.zib" must not split it.
  for (const Case& c : {Case{"-b", "-E|-B|backup0|"}, Case{"-b -p", "-E|-P|backup0|"}}) {
    SCOPED_TRACE(c.switches);
    const ChildResult run = runStruck((std::string(c.switches) + " \"" + board + '"').c_str());
    EXPECT_NE(run.status, 0);
    EXPECT_EQ(startedWith(), c.expected + board + "|");
    EXPECT_EQ(componentsIn("Backup0.zib"), 1);
    // Both files go before the next case, which could otherwise pass on the results of this one.
    fs::remove("Backup0.zib");
    fs::remove(kArguments);
  }
}

TEST(Fault, WithoutABackupTheBoardItselfIsOpenedAgain) {
  saveBoard("board.zib");
  // A folder that is not empty takes the name of the backup, so the backup cannot be written
  // there.
  fs::create_directories("Backup0.zib/in the way");
  runStruck("-b board.zib");
  EXPECT_EQ(startedWith(), (fs::current_path() / "board.zib").string() + "|");
}

TEST(Fault, ThirdInARowEndsTheEditor) {
  saveBoard("board.zib");
  // The child inherits the count of 2, so this fault is the third. It is unset again for the tests
  // that follow.
  setenv("VANTRY_RESTARTS", "2", 1);
  const ChildResult run = runStruck("-b board.zib");
  unsetenv("VANTRY_RESTARTS");
  EXPECT_NE(run.status, 0);
  EXPECT_NE(run.log.find("Sorry, unable to load this database.  Try a backup."), std::string::npos);
  // Nothing is expected to start, so the full patience is always spent; 300 ms keeps that short.
  EXPECT_EQ(startedWith(300ms), "");
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
}

TEST(Fault, InARunThatMustEndStartsNothing) {
  saveBoard("board.zib");
  const ChildResult run = runStruck("-k board.zib");
  EXPECT_NE(run.status, 0);
  EXPECT_EQ(startedWith(300ms), "");
  EXPECT_TRUE(fs::exists("Backup0.zib"));
}

TEST(Fault, EndFromOutsideSavesWhatIsOpen) {
  saveBoard("board.zib");
  const ChildResult run = inChild([&] {
    UDllReset();
    std::thread([] {
      while (!*const_cast<volatile int*>(&startUpComplete)) std::this_thread::sleep_for(10ms);
      kill(getpid(), SIGTERM);
    }).detach();
    ParseArgs("board.zib");
    ASSERT_EQ(InitFrame(1), 1);
    // Marks the board as changed, though no edit was made, so that there is something to save.
    setBoardModified(true);
    runMessageLoop();
  });
  // The usual status for an end by signal: 128 + 15 = 143.
  EXPECT_EQ(run.status, 128 + SIGTERM);
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
}
