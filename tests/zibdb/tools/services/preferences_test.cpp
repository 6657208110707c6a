/*
 * Writes preferences and reads them back as text and as yes or no, with attention to case, notes
 * and short buffers.
 */
#include <gtest/gtest.h>

#include <string>

#include "zibdb.h"

namespace {

std::string preference(const char* key, int size = 256) {
  // Filled with question marks, so characters left unwritten would show.
  std::string value(size, '?');
  UGetProfileString("PREFERENCES", key, value.data(), size);
  return value.c_str();
}

TEST(Preferences, AreKept) {
  EXPECT_EQ(preference("MAX_APERTURES"), "999");
  USetProfileString("preferences", "max_apertures", "12 ; mine");
  // The note goes from the semicolon on, but the space before it stays.
  EXPECT_EQ(preference("MAX_APERTURES"), "12 ");
  // Two bytes hold one character and the terminator.
  EXPECT_EQ(preference("MAX_APERTURES", 2), "1");
  USetProfileString("PREFERENCES", "MAX_APERTURES", nullptr);
  EXPECT_EQ(preference("MAX_APERTURES"), "");
  USetProfileString(nullptr, nullptr, nullptr);
}

TEST(Preferences, HaveFiveWordsForYes) {
  const struct {
    const char* value;
    // The noted Yes fails because its trailing space remains.
    int isTrue;
  } cases[] = {{"Yes", 1}, {"y", 1},          {"TRUE", 1}, {"pass", 1},
               {"1", 1},   {"Yes ; note", 0}, {"2", 0}};
  for (const auto& row : cases) {
    USetProfileString("PREFERENCES", "TEST", row.value);
    EXPECT_EQ(UGetProfileBool("PREFERENCES", "TEST"), row.isTrue) << row.value;
  }
  EXPECT_EQ(UGetProfileBool("PREFERENCES", "NONE"), 0);
}

}  // namespace
