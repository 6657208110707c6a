/*
 * Checks the path of a message from its source text to the screen. The compiler program turns
 * texts.txt into test.ctl and the header texts.h; LangInit opens the former, and LangTest, LangStr
 * and LangCache fetch texts from it by number. The tests also damage the compiled file, feed the
 * compiler sources it must refuse, and fill arguments into format texts.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>

#include "platform/files.h"
#include "support/child.h"
#include "support/programs.h"
#include "zibdb.h"
#include "zibdb/message_format.h"

namespace {

/// Runs the compiler that makes the message file and "texts.h"; what it complains of, "" when all
/// is well.
std::string compile(const std::string& source) {
  std::ofstream("texts.txt") << source;
  const int status =
      std::system((shellPathOf("compile_messages") + " test.ctl . texts.txt 2>faults.txt").c_str());
  std::string faults;
  platform::readFile("faults.txt", faults);
  // Exit status and complaints must agree: a success is silent and a failure explains itself.
  EXPECT_EQ(status == 0, faults.empty());
  return faults;
}

std::string textOf(int id) {
  char text[256];
  // The limit of 255 leaves room for the terminator in the 256 bytes.
  return LangTest(id, 255, text) ? text : "missing";
}

void poke(int offset, uint16_t value) {
  // Opening for both input and output keeps the rest of the file; output alone would empty it.
  std::fstream file("test.ctl", std::ios::in | std::ios::out | std::ios::binary);
  file.seekp(offset).write(reinterpret_cast<const char*>(&value), sizeof value);
}

}  // namespace

TEST(Messages, AreAllReadBack) {
  std::map<int, std::string> texts;
  std::string source;
  for (int id = 33000; id < 65000; id += 13) {
    // Lengths and letters vary with the number: 33000 gives 33 times 'g' (33000 % 37 = 33, 33000 %
    // 26 = 6) and then its digits.
    texts[id] = std::string(id % 37, 'a' + id % 26) + std::to_string(id);
    source += std::to_string(id) + " " + texts[id] + "\n";
  }
  ASSERT_EQ(compile(source), "");
  ASSERT_EQ(LangInit("test.ctl"), 1);
  for (const auto& [id, text] : texts) EXPECT_EQ(textOf(id), text);
  EXPECT_EQ(textOf(33001), "missing");
  EXPECT_EQ(textOf(65001), "missing");
  // 33130 % 37 is 15, so this text has 15 letters and 5 digits and just fills the 20 characters
  // compared.
  EXPECT_EQ(std::string(LangCache(33130)), texts[33130].substr(0, 20));
  EXPECT_EQ(fatalError([] { LangStr(8); }), "Error code 0038.721 (8)");
}

TEST(Messages, GiveTheirNamesToAHeaderThatANewWordingLeavesAlone) {
  // The word before the colon becomes a constant for kNoWidth, but stays part of the text for
  // Note.
  ASSERT_EQ(compile("[net_dialog]\n57571 kNoWidth: That is no width.\n57572 Note: none\n"), "");
  std::string header;
  platform::readFile("texts.h", header);
  EXPECT_TRUE(
      header.ends_with("\nnamespace texts::net_dialog {\nconstexpr int kNoWidth = 57571;\n}\n"))
      << header;
  ASSERT_EQ(LangInit("test.ctl"), 1);
  EXPECT_EQ(textOf(57571), "That is no width.");
  EXPECT_EQ(textOf(57572), "Note: none");

  // A time that no fresh write would give, so finding it again proves that the header was not
  // rewritten.
  const std::filesystem::file_time_type longAgo{};
  std::filesystem::last_write_time("texts.h", longAgo);
  ASSERT_EQ(compile("[net_dialog]\n57571 kNoWidth: Give a width.\n57572 Note: none\n"), "");
  EXPECT_EQ(std::filesystem::last_write_time("texts.h"), longAgo);

  // Without a section above it, a named text is refused.
  EXPECT_NE(compile("57571 kNoWidth: That is no width.\n").find("texts.txt:1"), std::string::npos);
}

TEST(Messages, OfADamagedFileNeverComeFromOutsideTheirBlock) {
  ASSERT_EQ(compile("1 one\n2 two\n3 three\n"), "");
  constexpr int kEntries = 512 + 4;
  constexpr int kEntrySize = 6;
  poke(514, 9000);                          // more entries than a block holds
  poke(kEntries + 2, 510);                  // text 1 begins just before the end
  // This is byte 516 + 6 + 4 = 526. Read as a signed 16-bit number, 0x8001 is -32767. The entry of
  // text 3 stays intact and must still be found.
  poke(kEntries + kEntrySize + 4, 0x8001);  // text 2 has a negative length
  ASSERT_EQ(LangInit("test.ctl"), 1);
  EXPECT_EQ(textOf(1), "missing");
  EXPECT_EQ(textOf(2), "missing");
  EXPECT_EQ(textOf(3), "three");

  // The first entry would end at 516 + 6 = 522, so the cut goes through it. LangInit still
  // succeeds, and the lookup has to notice.
  std::filesystem::resize_file("test.ctl", 520);
  ASSERT_EQ(LangInit("test.ctl"), 1);
  EXPECT_EQ(textOf(3), "missing");
}

TEST(Messages, AreRefusedByTheirCompilerWhenTheyClash) {
  EXPECT_NE(compile("5 five\n6 six\n5 again\n").find("texts.txt:1"), std::string::npos);
  EXPECT_NE(compile("30100 &File\n").find("has no text"), std::string::npos);
  EXPECT_NE(compile("30302 Zoom in|I\n30400 Invert|I\n").find("30302 and 30400"),
            std::string::npos);
  std::string tooMuch;
  // 599 texts of 250 blanks come to 149750 characters.
  for (int id = 1; id < 600; ++id) tooMuch += std::to_string(id) + std::string(250, ' ') + "\n";
  EXPECT_NE(compile(tooMuch).find("more texts"), std::string::npos);
}

TEST(Messages, ShowArgumentsThatDoNotFitTheirConversions) {
  struct Case {
    const char* format;
    const char* filled;
  };
  // The argument decides what is shown when its conversion does not suit it: "U1" appears even
  // under %ld, and %n prints like the others. Conversions beyond the third argument give nothing,
  // and a lone percent sign stays.
  const Case cases[] = {
      {"%s has %d pads, %5.1f%%", "U1 has 14 pads,  99.5%"},
      {"%ld of %04hd", "U1 of 0014"},
      {"%d %s %d %s %s", "U1 14 99.5  "},
      {"%n%s%p", "U11499.5"},
      {"100%", "100%"},
  };
  for (const Case& c : cases) EXPECT_EQ(filledText(c.format, {"U1", 14, 99.5}), c.filled);
}
