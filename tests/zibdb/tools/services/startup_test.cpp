/*
 * Tests how the library starts and how it ends on a fatal error. The callback test runs in a child
 * process and is judged by its exit status, its log and the lines left in calls.txt. The start-up
 * tests call DllInit with a wrong version, with two windows and beside damaged files, and use
 * UDllReset to start afresh within one process.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/files.h"
#include "support/child.h"
#include "zibdb.h"
#include "zibdb/font_check.h"

namespace {

// Appends, so that a second call would show as a second line.
void noteStatus(int status) { std::ofstream("calls.txt", std::ios::app) << status << '\n'; }

// Raises another fatal error from inside the callback, which must not bring on the callback again.
void failAgain(int status) {
  noteStatus(status);
  ComErrVoid(1);
}

std::string calls() {
  std::ifstream file("calls.txt");
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

TEST(FatalErrors, CallBackOnceAndEndWithSix) {
  const auto fail = [](FatalCallback callback) {
    DllInit(kLibraryVersion, nullptr, nullptr, callback, "test");
    ComErrInt(5214012, -2000);
  };
  for (const FatalCallback callback : {noteStatus, failAgain}) {
    std::remove("calls.txt");
    const ChildResult result = inChild([&] { fail(callback); });
    EXPECT_EQ(result.status, 6);
    EXPECT_EQ(calls(), "6\n");
    // As an unsigned 16-bit number -2000 is 65536 - 2000 = 63536. The first 20 characters of the
    // log are not compared.
    EXPECT_EQ(result.log.substr(20), "Error code 5214.012 (-2000, 63536)\n");
  }
}

TEST(FatalErrors, AreLoggedThoughDebugLinesCannotBeWritten) {
  const auto fail = [] {
    std::remove("debug.lis");
    // A directory of this name keeps the file from being opened for writing.
    std::filesystem::create_directory("debug.lis");
    OutStr("lost");
  };
  EXPECT_EQ(fatalError([&] {
              OutMode(kOutputFile);
              fail();
            }),
            "Error code 5214.010");
}

TEST(StartUp, RefusesAnotherVersion) {
  const auto start = [] { DllInit(9199, nullptr, nullptr, nullptr, "test"); };
  EXPECT_EQ(fatalError(start), "Error code 0032.903 (Incompatible version of Library)");
}

TEST(StartUp, RefusesASecondWindow) {
  int first, second;
  EXPECT_EQ(DllInit(kLibraryVersion, nullptr, &first, nullptr, "first"), 1);
  EXPECT_EQ(DllInit(kLibraryVersion, nullptr, &second, nullptr, "second"), 0);
  EXPECT_EQ(DllInit(kLibraryVersion, nullptr, &first, nullptr, "first"), 1);
  UDllReset();
  EXPECT_EQ(DllInit(kLibraryVersion, nullptr, &second, nullptr, "second"), 1);
}

// Beside somebody's board, where the search looks first.
TEST(StartUp, TakesTheInstalledFileForADamagedOne) {
  for (const char* name : {"vantry.ctl", "Vantry.fnt"}) {
    std::string content;
    platform::readFile(platform::installationFolder() + "/" + name, content);
    // Spoils the middle and then cuts off the last 700 bytes, so both content and length are
    // wrong.
    content.replace(content.size() / 2, 600, 600, 'x');
    std::ofstream(name) << content.substr(0, content.size() - 700);
  }
  UDllReset();
  EXPECT_EQ(DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "test"), 1);
  EXPECT_STREQ(LangStr(31920), "Saved");
  EXPECT_EQ(loadSuiteFont(), 1);
}
