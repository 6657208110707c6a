/*
 * Writes small settings files, runs them through profileValue and changeProfile, and compares the
 * value returned or the whole file left behind. The tests that need a file overwrite the same one
 * in the working directory, so none builds on what an earlier one wrote.
 */
#include "platform/profile.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "platform/files.h"

namespace {

constexpr const char* kFile = "settings.ini";

std::string text() {
  std::string content;
  platform::readFile(kFile, content);
  return content;
}

TEST(Profile, FindsTheFirstOfAName) {
  std::ofstream(kFile)
      << "a=0\n[One]\n a = 'x y' ; z \n#b=2\nB=\"q\"\n[two]\na=2\n[one]\na=3\nc=4\n";
  // Names match in either case, and a=0 before the first section is passed over. Single quotes and
  // the text after the semicolon belong to the value, while the double quotes around q are
  // dropped.
  EXPECT_EQ(platform::profileValue(kFile, "ONE", "A"), "'x y' ; z");
  EXPECT_EQ(platform::profileValue(kFile, "one", "b"), "q");
  EXPECT_EQ(platform::profileValue(kFile, "one", "c"), "")
      << "the second section counts for nothing";
  EXPECT_EQ(platform::profileValue("none.ini", "one", "a"), "");
}

TEST(Profile, KeepsEveryOtherLine) {
  std::ofstream(kFile) << "# mine\r\n[One]\r\n  a = 1 \r\n; note\r\n\r\n[Two]\r\nb=2";
  platform::changeProfile(kFile, "one", {{"A", "5"}});
  platform::changeProfile(kFile, "ONE", {{"new", "x"}});
  platform::changeProfile(kFile, "three", {{"c", "3"}});
  // A change without a value removes its line; for a name that is not there it does nothing.
  platform::changeProfile(kFile, "two", {{"B", {}}, {"none", {}}});
  EXPECT_EQ(text(), "# mine\r\n[One]\r\nA=5\r\n; note\r\nnew=x\r\n\r\n[Two]\r\n[three]\r\nc=3\r\n");
}

TEST(Profile, ChangesOfOneSectionComeTogether) {
  std::ofstream(kFile) << "[One]\na=1\nb=2";
  // Changes apply in their order: a goes first and is then added anew, so it lands behind c.
  EXPECT_TRUE(platform::changeProfile(kFile, "One", {{"c", "3"}, {"a", {}}, {"a", "4"}}));
  EXPECT_EQ(text(), "[One]\nb=2\nc=3\na=4\n");
}

TEST(Profile, SurvivesAnUnwritableFile) {
  // This device can be opened but refuses what is written, so the failure shows later than with
  // the missing folder below.
  EXPECT_FALSE(platform::changeProfile("/dev/full", "a", {{"b", "c"}}));
  EXPECT_FALSE(platform::changeProfile("none/settings.ini", "a", {{"b", "c"}}));
}

}  // namespace
