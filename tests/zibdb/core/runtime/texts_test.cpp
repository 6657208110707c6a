/*
 * Checks the text helpers: an ordering that reads runs of digits as numbers, matching with
 * wildcards, and copying and appending that never exceed a 256-byte buffer.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "zibdb.h"

namespace {

TEST(Texts, AreOrderedAsPeopleCount) {
  // R2 precedes R10 because 2 < 10, and the long number shows that size is no obstacle. With equal
  // values the one with a leading zero comes first, and capitals precede small letters.
  const std::vector<std::string> ordered = {
      "",    "A01",   "A1",     "R",   "R2",   "R10",  "R10A",
      "R12", "R12-1", "R12-02", "R20", "R100", "R102", "R123456789012345678901",
      "RA",  "r1"};
  for (size_t i = 0; i < ordered.size(); ++i) {
    for (size_t j = 0; j < ordered.size(); ++j) {
      const int order = lstrAlphaCmp(ordered[i].c_str(), ordered[j].c_str());
      EXPECT_EQ(order < 0, i < j) << ordered[i] << " " << ordered[j];
      EXPECT_EQ(order == 0, i == j) << ordered[i] << " " << ordered[j];
    }
  }
}

TEST(Texts, MatchPatterns) {
  // The star is a wildcard only at the end of a pattern, so A*C matches just itself. A question
  // mark also accepts a missing character or one of several bytes.
  const struct {
    const char *text, *pattern;
    int matches;
  } cases[] = {
      {"ABC", "a*", 1},  {"ABC", "A*C", 0}, {"A*C", "A*C", 1},  {"ABC", "AB?", 1},
      {"AB", "AB??", 1}, {"AB", "AB?*", 1}, {"ABC", "AB", 0},   {"AB", "ABC", 0},
      {"", "*", 1},      {"4Ω7", "4?7", 1}, {"4\xB5", "4µ", 1},
  };
  for (const auto& row : cases) {
    EXPECT_EQ(LstrWildMatch(row.text, row.pattern), row.matches) << row.text << " " << row.pattern;
  }
}

TEST(Texts, AreBounded) {
  char text[256] = "";
  const std::string tooLong(300, 'x');
  EXPECT_EQ(lstrCpy(text, tooLong.c_str()), text + 255);
  // The letter takes two bytes, and 254 + 2 exceeds 255, so it is left out whole rather than
  // split.
  EXPECT_EQ(lstrCpy(text, (tooLong.substr(0, 254) + "Ω").c_str()), text + 254);
  text[250] = '\0';
  // Appends to the 250 characters left above, so only 5 of the number's 11 characters fit.
  ComLongToStr(text, -2147483648);
  EXPECT_EQ(text, std::string(250, 'x') + "-2147");

  strcpy(text, "  a b  ");
  EXPECT_STREQ(LstrTrimRtn(text), "a b");
  text[0] = '\0';
  ComLongToStrRadix(text, 10, 2);
  EXPECT_STREQ(text, "1010");
}

}  // namespace
