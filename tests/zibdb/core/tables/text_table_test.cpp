/*
 * Checks what TextPut corrects when a text is stored, what TextExpand puts in place of a text, and
 * how texts are placed and compared. The helpers read a record, change it and store it again:
 * shown returns the text as stored, while expanded works on a copy with the data of a component.
 * The type of a text decides what is stored and shown, so setType comes before these checks.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "support/board.h"
#include "zibdb/scratch.h"

namespace {

std::string shown(int id) {
  DbText text;
  TextGet(id, &text);
  return text.text;
}

void setType(int id, int type) {
  DbText text;
  TextGet(id, &text);
  text.type = uint8_t(type);
  TextPut(id, &text);
}

std::string expanded(int id, int component) {
  DbText text;
  TextGet(id, &text);
  TextExpand(&text, CompGetPtr(component), 1);
  return text.text;
}

// The record is read again after storing, so the result shows the corrections of TextPut. As a
// plain function pointer, change accepts only lambdas that capture nothing.
DbText changed(int id, void (*change)(DbText&)) {
  DbText text;
  TextGet(id, &text);
  change(text);
  TextPut(id, &text);
  TextGet(id, &text);
  return text;
}

}  // namespace

TEST(Texts, AreStoredComplete) {
  Board board;
  const int id = board.text("", {0, 0});
  EXPECT_EQ(shown(id), "Empty string");
  // A full turn is 21600, so -5400 is stored as 16200.
  EXPECT_EQ(changed(id, [](DbText& text) { text.rotation = -5400; }).rotation, 16200);
  EXPECT_EQ(changed(id, [](DbText& text) { text.height = 0; }).height, 60000);
  const DbText cut = changed(id, [](DbText& text) { std::memset(text.text, 'x', 101); });
  EXPECT_EQ(std::strlen(cut.text), 100u);
}

TEST(Texts, OfComponentsSayWhatTheComponentIs) {
  Board board;
  const int footprint = board.footprint("DIP14");
  const int copy = board.footprint("DIP14-2");
  const int u1 = board.component("U1", {0, 0}, copy);
  ScratchSym record;
  SymGet(copy, record.get());
  // The copy names its original, and a footprint text expands to the original's name, "DIP14",
  // although "DIP14-2" is stored.
  record->original = int16_t(footprint);
  SymPut(copy, record.get());
  DbComp component;
  CompGet(u1, &component);
  component.partType = NameCreate("7400");
  component.value = NameCreate("10k");
  CompPut(u1, &component);

  const struct {
    int type;
    const char* shown;
    const char* expanded;
  } cases[] = {{kTextReference, "Reference", "U1"},
               {kTextFootprint, "DIP14-2", "DIP14"},
               {kTextPackage, "7400", "7400"},
               {kTextValue, "any", "10k"},
               {kTextPinName, "any", "any"}};
  for (const auto& c : cases) {
    const int id = board.text("any", {0, 0}, -u1);
    setType(id, c.type);
    EXPECT_EQ(shown(id), c.shown);
    EXPECT_EQ(expanded(id, u1), c.expanded);
  }
}

TEST(Texts, WithoutTheirAttributeAreBlank) {
  Board board;
  const int u1 = board.component("U1", {0, 0});
  const int marked = board.text("&Tolerance", {0, 0}, -u1);
  const int plain = board.text("Tolerance", {0, 0}, -u1);
  setType(marked, kTextAttribute);
  setType(plain, kTextAttribute);
  // The leading "&" marks a text that stands for an attribute. The component lacks it, so a single
  // blank is shown, while the unmarked text stands for itself.
  EXPECT_EQ(expanded(marked, u1), " ");
  EXPECT_EQ(expanded(plain, u1), "Tolerance");
}

TEST(Texts, TurnWithTheirComponent) {
  Board board;
  const int u1 = board.component("U1", {1000, 2000});
  DbComp component;
  CompGet(u1, &component);
  component.rotation = 16200;
  CompPut(u1, &component);
  const int id = board.text("A", {100, 0}, -u1);
  changed(id, [](DbText& text) { text.rotation = 10800; });
  DbText placed;
  TextGetAbs(id, u1, &placed);
  // Three quarters of a turn take (100,0) to (0,-100), hence 2000 - 100 = 1900. The rotations add
  // up to 27000, which is 5400 after a full turn is taken off.
  EXPECT_EQ((Point{placed.x, placed.y}), (Point{1000, 1900}));
  EXPECT_EQ(placed.rotation, kQuarterTurn);
}

TEST(Texts, AreTheSameByWhatTheyStandFor) {
  Board board;
  const auto pair = [&](int type, const char* a, const char* b) {
    const int first = board.text(a, {0, 0}), second = board.text(b, {0, 0});
    setType(first, type);
    setType(second, type);
    DbText text;
    TextGet(second, &text);
    return TextFindSame(first, second, &text, 0) == first;
  };
  // Free texts do not match even when they are equal, pin names match by their characters, and for
  // a value the type is enough.
  EXPECT_FALSE(pair(kTextFree, "a", "a"));
  EXPECT_TRUE(pair(kTextPinName, "a", "a"));
  EXPECT_FALSE(pair(kTextPinName, "a", "b"));
  EXPECT_TRUE(pair(kTextValue, "a", "b"));
}
