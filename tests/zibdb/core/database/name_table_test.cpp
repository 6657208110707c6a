/*
 * Checks how texts become integer ids and back, and how names are counted up. Small numbers and
 * short texts are coded in the id itself, while longer texts are stored and the id tells their
 * place. NameCreate gives the same id for the same text, so ids can be compared in place of texts.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "zibdb.h"

namespace {

class Names : public testing::Test {
 protected:
  Names() { CreateDatabase("names"); }
};

TEST_F(Names, SayWhatTheyMean) {
  // Numbers from 0 to 30000 take the ids from 30001 to 60001, so 12 gives 30013.
  EXPECT_EQ(NameCreate("12"), 30001 + 12);
  EXPECT_EQ(NameCreate("0"), 30001);
  EXPECT_EQ(NameCreate("30000"), 60001);
  // Packed from the highest byte down: VCC is 0x56434300.
  EXPECT_EQ(NameCreate("VCC"), 'V' << 24 | 'C' << 16 | 'C' << 8);
  EXPECT_EQ(NameCreate(""), 0);
  // Looking up does not create: an unknown text gives 0. Case counts, as the search for Ground
  // shows.
  EXPECT_EQ(NameFind("GROUND"), 0);
  const int ground = NameCreate("GROUND");
  EXPECT_EQ(NameCreate("GROUND"), ground);
  EXPECT_EQ(NameFind("GROUND"), ground);
  EXPECT_EQ(NameFind("Ground"), 0);
  char text[256];
  NameLoad(ground, 3, text);
  EXPECT_STREQ(text, "GRO");
}

TEST_F(Names, ReadBackAsTheyWere) {
  const std::string longest(255, 'x');
  // Several of these look like numbers but must keep their spelling: 00 and 012 may not lose their
  // zeros, and 30001 is the first beyond the range of number ids.
  for (const char* text : {"0",
                           "00",
                           "012",
                           "-",
                           "-5",
                           "+5",
                           "-12345",
                           "9999",
                           "30000",
                           "30001",
                           "123456",
                           "R1",
                           "ABCD",
                           "ABCDE",
                           " ",
                           "\x01",
                           "\x1F"
                           "abc",
                           "\x80\xFF",
                           "\xC4\xD6",
                           longest.c_str()}) {
    EXPECT_STREQ(NameStr(NameCreate(text)), text);
    EXPECT_EQ(NameFind(text), NameCreate(text));
  }
}

TEST_F(Names, AreCutBehindAWholeLetter) {
  const std::string letters(254, 'x');
  // The limit is 255 bytes. After 254 letters just one of the two bytes of the Ω would fit, so the
  // whole letter is dropped.
  EXPECT_EQ(NameStr(NameCreate((letters + "Ωx").c_str())), letters);
}

// Beyond page 255 the place of a text reaches into the byte that marks packed texts.
TEST_F(Names, StayApartWhenThereAreMany) {
  const std::string tail(240, 'n');
  std::vector<int> ids;
  for (int i = 0; i < 20000; ++i) ids.push_back(NameCreate((std::to_string(i) + tail).c_str()));
  EXPECT_GT(ids.back(), 1 << 24);
  for (int i = 0; i < 20000; i += 7) ASSERT_EQ(NameStr(ids[i]), std::to_string(i) + tail);
}

TEST_F(Names, CountUp) {
  struct Case {
    void (*next)(char*, int);
    const char* from;
    int maxLength;
    const char* to;
  };
  // The last number in a name is raised even if letters follow it, and the result is cut to
  // maxLength: U999 becomes U1000 and then U100. GND with room for 3 gives up a letter for its
  // digit. Pins count on in letters, but AZ is followed by AAA and not by BA.
  for (const Case& c : std::vector<Case>{
           {NameIncr, "R9", 10, "R10"},     {NameIncr, "C99", 10, "C100"},
           {NameIncr, "R1A", 10, "R2A"},    {NameIncr, "GND", 10, "GND2"},
           {NameIncr, "U999", 4, "U100"},   {NameIncr, "", 10, "2"},
           {NameIncr, "LONGER", 4, "LONG"}, {NameIncr, "R1", 0, ""},
           {NameIncr, "GND", 3, "GN2"},     {NamePinIncr, "A", 10, "B"},
           {NamePinIncr, "Z", 10, "AA"},    {NamePinIncr, "AZ", 10, "AAA"},
           {NamePinIncr, "9", 10, "10"},    {NamePinIncr, "A19", 10, "A20"},
           {NamePinIncr, "", 10, "1"},      {NamePinIncr, "A~", 10, "A~1"},
           {NamePinIncr, "AZ", 2, "AA"},    {NamePinIncr, "Ω", 10, "Ω1"},
           {NameIncr, "R1Ω", 4, "R2Ω"},     {NameIncr, "RΩ", 3, "R2"},
       }) {
    char text[16];
    std::string(c.from).copy(text, sizeof text);
    // std::string::copy writes no terminator, so it is set here.
    text[std::string(c.from).size()] = 0;
    c.next(text, c.maxLength);
    EXPECT_STREQ(text, c.to) << c.from;
  }
}

}  // namespace
