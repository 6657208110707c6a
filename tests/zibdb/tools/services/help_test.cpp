/*
 * Asks for help by object kind and by context number and reads from the help window which topic
 * came up.
 */
#include <gtest/gtest.h>

#include <string>

#include "platform/reader.h"
#include "zibdb.h"

namespace {

std::string shownTopic() {
  const std::string text = platform::readerText("Vantry Help");
  // Without a line break find gives npos, and substr then returns the whole text.
  return text.substr(0, text.find('\n'));
}

TEST(Help, ShowsTheTopicOfANumber) {
  EXPECT_EQ(UHelpObjectKind(5), 0);
  EXPECT_EQ(shownTopic(), "");
  EXPECT_EQ(UHelpObjectKind(17), 1);
  EXPECT_EQ(shownTopic(), "Borders");
  UHelpContext(38011);
  EXPECT_EQ(shownTopic(), "Borders");
  UHelpContext(12345);
  EXPECT_EQ(shownTopic(), "Vantry") << "an unknown number leads to the contents";
  UHelpQuit();
  EXPECT_EQ(shownTopic(), "");
}

}  // namespace
