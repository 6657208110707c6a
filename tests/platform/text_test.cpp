/*
 * Checks that text in UTF-8, in Latin or in a mixture of both is shown as UTF-8, that its form for
 * files reads back as the same text, and that cutting and padding go by whole letters.
 */
#include "platform/text.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Text, IsReadInUtf8AndInLatin) {
  struct Case {
    std::string given, shown, inFiles;
  };
  const Case cases[] = {
      {"GND", "GND", "GND"},
      {"R-\xB5IKRO", "R-µIKRO", "R-\xB5IKRO"},  // as old boards have it
      {"R-µIKRO", "R-µIKRO", "R-\xB5IKRO"},
      {"47kΩ µ", "47kΩ µ", "47kΩ µ"},
      {"\xF6 ö 抵", "ö ö 抵", "ö ö 抵"},
      {"Ã¶", "Ã¶", "Ã¶"},                                                // would come back as ö
      {"\xC0\xAF\xED\xA0\xA1", "À¯í\xC2\xA0¡", "\xC0\xAF\xED\xA0\xA1"},  // no letters of UTF-8
      {"\xE6\xB5", "æµ", "\xE6\xB5"},                                    // half a letter
  };
  for (const auto& [given, shown, inFiles] : cases) {
    EXPECT_EQ(utf8(given), shown);
    // "Ã¶" must stay as it is: its Latin bytes C3 B6 would be read as ö.
    EXPECT_EQ(latinOrUtf8(given), inFiles) << shown;
    EXPECT_EQ(utf8(latinOrUtf8(given)), shown);
  }
}

TEST(Text, IsCutBetweenLetters) {
  const std::string text = "aö抵😀";  // 1, 2, 3 and 4 bytes
  EXPECT_EQ(letterCount(text), 4u);
  // The index is the number of bytes allowed. Letters end after 1, 3, 6 and 10 bytes, so 5 bytes
  // hold 3 and 11 hold 10.
  constexpr size_t kFitting[] = {0, 1, 1, 3, 3, 3, 6, 6, 6, 6, 10, 10};
  for (size_t bytes = 0; bytes < std::size(kFitting); ++bytes)
    EXPECT_EQ(fitting(text, bytes).size(), kFitting[bytes]) << bytes;
  EXPECT_EQ(fitting("\xB5\xB5\xB5", 2), "\xB5\xB5");
  // Counts letters: ö has two bytes but gets two spaces.
  EXPECT_EQ(padded("ö", 3), "ö  ");
}
