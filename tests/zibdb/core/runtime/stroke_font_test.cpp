/*
 * Checks how texts become pen strokes. FontInit loads a font file into state that TextGetSegments,
 * TextCalcMinMax and GetRawCharSegs then share, so it has to be called before them. Most expected
 * numbers follow from a tiny font written by the tests, set at twice its size; the installed font
 * serves to check which characters have strokes. Damaged font files must end in a fatal error, or
 * be recognised by isSoundFont without one.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "platform/files.h"
#include "support/child.h"
#include "zibdb.h"
#include "zibdb/font_check.h"
#include "zibdb/font_file.h"
#include "zibdb/text_letters.h"

namespace {

/// A font 100 high with an 'L' from 10 to 60 and an 'I' on the origin itself.
struct SmallFont {
  FontHead head{"QUORBENT LTD., Font File", 1, 0, 100, 0, 2, 0};
  FontCharacter character[2] = {{'L', 2, 0}, {'I', 1, 0}};
  FontStroke stroke[3] = {{10, 100, 10, 0}, {10, 0, 60, 0}, {0, 0, 0, 100}};

  const char* file() const {
    // The structure is written byte for byte, so its members must keep the order and layout of the
    // file format.
    std::ofstream("small.fnt").write(reinterpret_cast<const char*>(this), sizeof *this);
    return "small.fnt";
  }
};

DbText text(const char* characters) {
  DbText text{};
  text.height = 200;  // twice the font's
  text.strokeWidth = 5;
  text.widthPercent = 100;
  text.x = 1000;
  text.y = 3000;
  std::strcpy(text.text, characters);
  return text;
}

/// "x1 y1 x2 y2" of the last stroke, from the text's own place.
std::string lastStroke(DbText text) {
  // Static, so each call overwrites the strokes of the one before.
  static TextStrokes strokes;
  TextGetSegments(&text, &strokes);
  // Needs a text with at least one stroke; a blank one would read before the array.
  const TextStroke& last = strokes.stroke[strokes.count - 1];
  std::string result;
  for (const int value : {last.x1 - text.x, last.y1 - text.y, last.x2 - text.x, last.y2 - text.y})
    result += (result.empty() ? "" : " ") + std::to_string(value);
  return result;
}

}  // namespace

TEST(StrokeFont, SetsTexts) {
  FontInit(SmallFont().file());
  struct Case {
    const char* characters;
    void (*change)(DbText&);
    const char* last;
  };
  // The foot of the L runs from 10 to 60 in the font and so from 20 to 120 here. A second L starts
  // 120 + 2 * 5 = 130 further on, giving 150 to 250; after a blank it is 150 + 10 = 160, giving
  // 180 to 280. At an eighth of a turn 120 * 0.707 = 84.8 is cut to 84. On the circle the letter
  // is centred on its 130 units: 20 - 65 = -45 and 120 - 65 = 55.
  const Case cases[] = {
      {"L", [](DbText&) {}, "20 0 120 0"},
      {"LL", [](DbText&) {}, "150 0 250 0"},  // 120 and two pen widths on
      {" L", [](DbText&) {}, "180 0 280 0"},  // a blank is three quarters of the height
      {"IL", [](DbText&) {}, "180 0 280 0"},  // as is what does not reach right
      {"LL", [](DbText& t) { t.widthPercent = 50; }, "80 0 130 0"},
      {"L", [](DbText& t) { t.rotation = kQuarterTurn; }, "0 20 0 120"},
      {"L", [](DbText& t) { t.rotation = kQuarterTurn / 2; }, "14 14 84 84"},
      {"L",
       [](DbText& t) {
         t.flags = kTextMirrored;
         // Mirroring comes first and makes the foot run from -20 to -120 along x; the quarter turn
         // then moves it onto y.
         t.rotation = kQuarterTurn;
       },
       "0 -20 0 -120"},
      {"LL", [](DbText& t) { t.charAngle = 2 * kQuarterTurn; }, "220 0 120 0"},
      {"L", [](DbText& t) { t.radius = 1000; }, "-1000 -45 -1000 55"},  // upwards, at the left
  };
  for (const Case& c : cases) {
    DbText changed = text(c.characters);
    c.change(changed);
    EXPECT_EQ(lastStroke(changed), c.last) << c.characters;
  }
}

TEST(StrokeFont, GivesTextsTheirExtents) {
  DbText word = text("L");
  word.xMin = 7;
  TextCalcMinMax(&word);
  // Holds only while no font has been loaded in this process, so this call must stay ahead of
  // FontInit.
  EXPECT_EQ(word.xMin, 7);  // no font, no change
  FontInit(SmallFont().file());
  TextCalcMinMax(&word);
  EXPECT_EQ((std::array{word.xMin, word.yMin, word.xMax, word.yMax}),
            (std::array{1020, 3000, 1120, 3200}));
  // Without strokes the extents shrink to the text's own place.
  DbText blank = text("  ");
  TextCalcMinMax(&blank);
  EXPECT_EQ((std::array{blank.xMin, blank.yMin, blank.xMax, blank.yMax}),
            (std::array{1000, 3000, 1000, 3000}));
}

TEST(StrokeFont, HasEveryPrintableCharacter) {
  FontInit((platform::installationFolder() + "/Vantry.fnt").c_str());
  static TextStrokes strokes;
  for (int character = 1; character <= 256; ++character) {
    const int low = character & 0x7F;
    // Dropping the top bit excludes 0x80 to 0xA0 just like 0x00 to 0x20: 0xA0 becomes 0x20. Above
    // 0xFF only the ohm character counts.
    const bool printable = (character <= 0xFF && low > 0x20) || character == kOhmCharacter;
    GetRawCharSegs(character, &strokes);
    EXPECT_EQ(strokes.count > 0, printable) << character;
  }
  struct Case {
    const char *letter, *alike;
  };
  // Different spellings of one sign must be drawn alike, and two letters unknown to the font must
  // get the same replacement. Only the last strokes are compared.
  for (const auto& [letter, alike] :
       {Case{"µ", "\xB5"}, {"μ", "\xB5"}, {"Ω", "\xE2\x84\xA6"}, {"抵", "Ж"}})
    EXPECT_EQ(lastStroke(text(letter)), lastStroke(text(alike))) << letter;
  // Each missing letter is named once, in the order of its first appearance.
  EXPECT_EQ(lettersWithoutStrokes("47kΩ µ 抵抗抵"), "抵抗");
  // The longest text of the most intricate character still fits the caller's buffer.
  DbText longest = text(std::string(100, '\xAE').c_str());
  TextGetSegments(&longest, &strokes);
  EXPECT_LE(strokes.count, kMaxTextStrokes);
}

TEST(StrokeFont, RefusesBadFiles) {
  const auto errorOf = [](void (*spoil)(SmallFont&)) {
    return fatalError([&] {
      SmallFont font;
      spoil(font);
      FontInit(font.file());
    });
  };
  EXPECT_EQ(errorOf([](SmallFont& f) { f.head.height = 0; }), "Error code 0021.715 (0)");
  EXPECT_EQ(errorOf([](SmallFont& f) { f.character[1].code = 257; }), "Error code 0021.725 (257)");
  // The characters now claim 2 + 2 = 4 strokes, but the file holds 3.
  EXPECT_EQ(errorOf([](SmallFont& f) { f.character[1].strokeCount = 2; }), "Error code 0021.733");
  EXPECT_EQ(fatalError([] { FontInit("none.fnt"); }), "Error code 0021.701 (none.fnt)");
}

TEST(FontFile, ACutOneIsKnownWithoutEndingTheProgram) {
  std::string content;
  const std::string whole = platform::installationFolder() + "/Vantry.fnt";
  platform::readFile(whole, content);
  std::ofstream("cut.fnt") << content.substr(0, content.size() / 2);
  EXPECT_TRUE(isSoundFont(whole.c_str()));
  EXPECT_FALSE(isSoundFont("cut.fnt"));
}
