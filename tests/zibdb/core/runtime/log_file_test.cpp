/*
 * Checks the log file and the debug output through the files they leave in the working folder. Log
 * lines start with a time stamp and are cut to a limit, and LogTest tells when the file is full,
 * after which LogReset begins a new one. OutMode chooses where OutStr and OutFormat write.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/files.h"
#include "zibdb.h"

namespace {

std::string content(const char* name) {
  std::string text;
  platform::readFile(name, text);
  return text;
}

}  // namespace

TEST(Log, BeginsEachLineWithItsTimeAndCutsIt) {
  LogStrStr("Loaded file ", "a.zib");
  std::string stamp = content("vantry.log").substr(0, 20);
  // Reduces the stamp to its shape, so that "Tue Mar 04 09:15:02 " becomes "Aaa Aaa 99 99:99:99 "
  // whatever the time is.
  for (char& c : stamp)
    c = std::isupper(c) ? 'A' : std::islower(c) ? 'a' : std::isdigit(c) ? '9' : c;
  EXPECT_EQ(stamp, "Aaa Aaa 99 99:99:99 ");
  EXPECT_EQ(content("vantry.log").substr(20), "Loaded file a.zib\n");
  std::filesystem::remove("vantry.log");
  LogStr(std::string(600, 'x').c_str());
  // The limit covers the stamp as well as the text.
  EXPECT_EQ(content("vantry.log").size(), 256u);
}

TEST(Log, IsFullAtItsLimitAndStartsAnew) {
  EXPECT_EQ(LogTest(), 1);
  std::ofstream("vantry.log") << std::string(149999, 'x');
  EXPECT_EQ(LogTest(), 1);
  // The added character makes 150000, the first size that counts as full.
  std::ofstream("vantry.log", std::ios::app) << 'x';
  EXPECT_EQ(LogTest(), 0);
  LogReset();
  EXPECT_EQ(content("vantry.log").substr(20), "New log file\n");
}

TEST(DebugOutput, GoesWhereItsModeSays) {
  std::ofstream("debug.lis") << "old\n";
  EXPECT_EQ(OutMode(1), 0);
  OutStr("nowhere");
  EXPECT_EQ(content("debug.lis"), "old\n");
  EXPECT_EQ(OutMode(kOutputFile), 1);
  OutFormat("%d of %s", 3, "us");
  EXPECT_EQ(content("debug.lis"), "3 of us\n");
  EXPECT_EQ(OutMode(kOutputKeptFile), 1);
  OutStr("first");
  // The reset drops what was written before it, so only "second" is left.
  OutReset();
  OutStr("second");
  OutMode(kOutputOff);
  EXPECT_EQ(content("debug.lis"), "second\n");
}
