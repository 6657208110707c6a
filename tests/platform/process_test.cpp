/*
 * Checks how programs are found and started and how their arguments keep their shape. Small shell
 * scripts serve as the programs: one writes what it was given into a file, which is compared once
 * it has ended. The last test joins arguments into one line and splits them again.
 */
#include "platform/process.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

#include <filesystem>
#include <fstream>

#include "platform/files.h"
#include "zibdb.h"

namespace fs = std::filesystem;

namespace {

void makeProgram(const std::string& path, const std::string& script) {
  std::ofstream(path) << "#!/bin/sh\n" << script << "\n";
  fs::permissions(path, fs::perms(0755));
}

/// What a program of the test's own search path was given, one argument in each line.
std::string argumentsAfter(const char* program, const char* arguments) {
  fs::create_directory("bin");
  makeProgram("bin/showargs", "printf '%s\\n' \"$@\" > args.new; mv args.new args");
  setenv("PATH", (platform::workingFolder() + "/bin:/usr/bin:/bin").c_str(), 1);
  EXPECT_EQ(IpcSpawn(program, arguments), 1);
  while (wait(nullptr) > 0) {
  }
  std::string given;
  platform::readFile("args", given);
  return given;
}

TEST(Processes, GetTheirArgumentsWhole) {
  // The program is found although its file has small letters and no .EXE.
  EXPECT_EQ(argumentsAfter("SHOWARGS.EXE", "a \"b c\""), "a\nb c\n");
  // No shell comes between: $HOME and the backquotes arrive as they are, and "" is an argument of
  // its own.
  EXPECT_EQ(argumentsAfter("showargs", "$HOME `x`; \"\" -b"), "$HOME\n`x`;\n\n-b\n");
  const std::string longName(5000, 'x');
  EXPECT_EQ(argumentsAfter("showargs", longName.c_str()), longName + "\n");
}

TEST(Processes, NeverComeFromTheWorkingFolder) {
  makeProgram("tool", "touch started");
  // Both the dot and the empty entry between the colons stand for the working folder and have to
  // be passed over.
  setenv("PATH", ".::/usr/bin", 1);
  EXPECT_EQ(platform::findProgram("tool"), "");
  EXPECT_EQ(platform::findProgram("./tool"), "");
  const std::string path = platform::workingFolder() + "/tool";
  EXPECT_EQ(platform::findProgram(path), path);
}

TEST(CommandLine, GivesBackWhatWasJoined) {
  const std::vector<std::string> arguments = {"-b", "/home/u/a b.zib", "", "4\" cable.zib",
                                              "\"x\""};
  EXPECT_EQ(platform::splitArguments(platform::joinArguments(arguments)), arguments);
}

}  // namespace
