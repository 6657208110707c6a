/*
 * Checks how ParseArgs splits a command line into single-letter switches and numbered texts, the
 * first three of which appear as LoadFilename, SaveFilename and StratFilename. The results are
 * shared state that the next ParseArgs replaces. strangeArgument then names what a program with
 * given switches and a given number of texts cannot use.
 */
#include <gtest/gtest.h>

#include <string>

#include "zibdb.h"
#include "zibdb/strange_argument.h"

namespace {

std::string givenSwitches() {
  std::string letters;
  for (char letter = 'a'; letter <= 'z'; ++letter) {
    if (hasSwitch(letter)) letters += letter;
  }
  return letters;
}

TEST(CommandLine, IsTakenApart) {
  const std::string tooLong(600, 'x');
  // A slash starts a switch only before a single letter, so /b.zib stays a path, and a lone dash
  // is dropped. Letters glued to a switch become a text, as bc does in "-abc -z", yet with a
  // separate d after it only d remains. Overlong texts are cut to 512 characters.
  const struct {
    std::string line, switches;
    std::string arguments[3];
  } cases[] = {
      {"-b /home/u/a.zib \"my out.zib\"", "b", {"/home/u/a.zib", "my out.zib", ""}},
      {"/B x /e", "be", {"x", "", ""}},
      {"-bc -1", "b", {"c", "1", ""}},
      {"-z -abc d", "az", {"d", "", ""}},
      {"-abc -z", "az", {"bc", "", ""}},
      {"/b", "b", {"", "", ""}},
      {"/b.zib - \xE9.zib", "", {"/b.zib", "\xE9.zib", ""}},
      {"\"4\\\" cable.zib\" b", "", {"4\" cable.zib", "b", ""}},
      {tooLong, "", {tooLong.substr(0, 512), "", ""}},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.line);
    ParseArgs(row.line.c_str());
    EXPECT_EQ(givenSwitches(), row.switches);
    EXPECT_EQ(LoadFilename, row.arguments[0]);
    EXPECT_EQ(SaveFilename, row.arguments[1]);
    EXPECT_EQ(StratFilename, row.arguments[2]);
  }
}

TEST(CommandLine, TellsWhatAProgramCannotFollow) {
  const std::pair<const char*, const char*> cases[] = {
      {"-b -K a.zib b.zib", ""}, {"-b -x a.zib", "-x"}, {"a.zib b.zib c.sf", "c.sf"}};
  for (const auto& [line, cause] : cases) {
    ParseArgs(line);
    const std::string strange = strangeArgument("bk", 2);
    // Every text ends with an empty cause, so for the acceptable line only this check counts.
    EXPECT_EQ(strange.empty(), !*cause) << strange;
    EXPECT_TRUE(strange.ends_with(cause)) << strange;
  }
}

TEST(CommandLine, HoldsSixTexts) {
  ParseArgs("1 2 3 4 5 6 7");
  ParseClose();
  EXPECT_STREQ(LoadFilename, "1");
  EXPECT_STREQ(ArgumentText(6), "6");
  // The seventh text is dropped, and asking for it gives an empty text.
  EXPECT_STREQ(ArgumentText(7), "");
}

}  // namespace
