/*
 * Checks the table of attributes, small values attached to objects such as components and nets by
 * key, kind and number. attrStore adds, replaces or deletes one, AttrGet fetches one, and
 * AttrSearch starts a search that AttrNext continues, newest first. AttrRenumber must run when
 * objects change their numbers, so that attributes follow them or disappear with them.
 */
#include <gtest/gtest.h>

#include <vector>

#include "support/board.h"

namespace {

DbAttr attributeOf(int kind, int id, int key, int value) {
  DbAttr attribute{};
  attribute.key = uint8_t(key);
  attribute.majorKind = uint8_t(kind);
  attribute.majorId = int16_t(id);
  attribute.value = value;
  return attribute;
}

DbAttr ofComponent(int key, int component, int value) {
  return attributeOf(kKindComponent, component, key, value);
}

std::vector<int> valuesFound(int key, int majorKind, int majorId, int minorId) {
  std::vector<int> values;
  DbAttr found;
  // Zero for key, kind or number matches anything. The search position is kept between calls, not
  // in a variable of the caller.
  AttrSearch(key, majorKind, majorId, minorId);
  while (AttrNext(&found)) values.push_back(found.value);
  return values;
}

class Attributes : public testing::Test {
 protected:
  Attributes() { CreateDatabase("attributes"); }

  static void put(const DbAttr& attribute) { attrStore(&attribute); }
};

TEST_F(Attributes, AreReplacedButKeepWhatTheirMakerSaid) {
  DbAttr attribute = ofComponent(4, 2, 10);
  attribute.minorKind = 21;
  attribute.word = 77;
  put(attribute);
  attribute.minorKind = 22;
  attribute.value = 11;
  attribute.word = 78;
  // Key, kind and number are the same as before, so the value is replaced while minorKind and word
  // keep their first contents.
  put(attribute);
  DbAttr found;
  ASSERT_TRUE(AttrGet(4, kKindComponent, 2, 0, &found));
  EXPECT_EQ(found.value, 11);
  EXPECT_EQ(found.minorKind, 21);
  EXPECT_EQ(found.word, 77);

  // Storing the value 0 deletes the attribute.
  attribute.value = 0;
  put(attribute);
  EXPECT_FALSE(AttrGet(4, kKindComponent, 2, 0, &found));
  EXPECT_EQ(found.majorId, 2);
  EXPECT_TRUE(valuesFound(0, 0, 0, 0).empty());

  attribute.value = 12;  // made anew: nothing of the deleted one comes back
  put(attribute);
  ASSERT_TRUE(AttrGet(4, kKindComponent, 2, 0, &found));
  EXPECT_EQ(found.word, 78);
}

TEST_F(Attributes, AreSearchedFromTheNewest) {
  put(ofComponent(4, 1, 1));
  put(ofComponent(5, 1, 2));
  put(ofComponent(4, 2, 3));
  put(attributeOf(kKindNet, 1, 4, 4));
  using Values = std::vector<int>;
  EXPECT_EQ(valuesFound(0, kKindComponent, 0, 0), (Values{3, 2, 1}));
  EXPECT_EQ(valuesFound(0, kKindComponent, 1, 0), (Values{2, 1}));
  // With no kind given, number 1 matches the net as well as the component.
  EXPECT_EQ(valuesFound(4, 0, 1, 0), (Values{4, 1}));
  EXPECT_EQ(valuesFound(4, kKindComponent, 9, 0), Values{});
}

TEST_F(Attributes, FollowTheirObjects) {
  for (int id = 1; id <= 9; ++id) put(ofComponent(4, id, id));
  AttrSearch(0, 0, 0, 0);
  DbAttr found;
  ASSERT_TRUE(AttrNext(&found));
  EXPECT_EQ(found.value, 9);

  // The index is the old number and the entry the new one: 5 maps to 0 and is deleted, and 6 to 9
  // move down by one.
  constexpr int16_t kMap[] = {0, 1, 2, 3, 4, 0, 5, 6, 7, 8};
  AttrRenumber(kKindComponent, kMap, 8);
  ASSERT_TRUE(AttrNext(&found));  // the search goes on where it was
  // This attribute now belongs to component 7, but its place in the open search is unchanged.
  EXPECT_EQ(found.value, 8);
  ASSERT_TRUE(AttrGet(4, kKindComponent, 8, 0, &found));
  EXPECT_EQ(found.value, 9);
  EXPECT_EQ(valuesFound(0, kKindComponent, 0, 0), (std::vector<int>{9, 8, 7, 6, 4, 3, 2, 1}));
}

TEST_F(Attributes, OfDeletedObjectsAreNotFoundOnTheNextOnes) {
  put(ofComponent(4, 1, 1));
  put(ofComponent(4, 2, 2));
  DbAttr forPadstack = attributeOf(kKindNet, 1, kAttrNetVia, 3);
  // The attribute belongs to net 1 but also names padstack 5, so it must go when either of them
  // does.
  forPadstack.minorKind = kKindPadstack;
  forPadstack.minorId = 5;
  put(forPadstack);
  constexpr int16_t kLastGone[] = {0, 1, 2, 3, 4, 5};
  // The map leaves 2 as it is, but only 1 component remains, so numbers above that count as
  // deleted. The same map with 4 removes padstack 5 below.
  AttrRenumber(kKindComponent, kLastGone, 1);
  AttrRenumber(kKindPadstack, kLastGone, 4);
  EXPECT_EQ(valuesFound(0, 0, 0, 0), std::vector<int>{1});
  put(ofComponent(4, 2, 7));
  // Without that removal the new component 2 would inherit the old value 2 as well.
  EXPECT_EQ(valuesFound(0, kKindComponent, 2, 0), std::vector<int>{7});
}

}  // namespace
