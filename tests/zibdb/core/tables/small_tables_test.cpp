// Error markers, colour rules, D-codes, reports, notes, pin map and net nodes.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/board.h"
#include "support/child.h"
#include "zibdb/marker_types.h"

namespace {

int count(int16_t dbView::*field) { return boardHeader().*field; }

DbError markerAt(int x) {
  DbError marker{};
  marker.x = x;
  marker.type = 2;
  return marker;
}

// Returns 0 when the marker is refused as a duplicate. The id just created is given up then, so
// the count does not grow.
int addMarker(int x) {
  const int id = DbErrorCreate();
  const DbError marker = markerAt(x);
  return DbErrorPut(id, &marker) ? id : 0;
}

int addRule(int rule, int kind, int layer, uint32_t value) {
  const int id = DbColorCreate();
  const DbColor record{uint8_t(rule), uint8_t(kind), uint8_t(layer), {}, value};
  DbColorPut(id, &record);
  return id;
}

// Reads the rules in table order, which is what the tests of sorting compare.
std::vector<uint32_t> colors() {
  std::vector<uint32_t> values;
  for (int id = 1; id <= count(&dbView::colorRuleCount); ++id) {
    DbColor rule;
    DbColorGet(id, &rule);
    values.push_back(rule.value);
  }
  return values;
}

int addDcode(int number) {
  const int id = DbDcodeCreate();
  const DbDcode dcode{int16_t(number), 0, 0, 0, 0, 0, 0};
  DbDcodePut(id, &dcode);
  return id;
}

std::vector<int> dcodes() {
  std::vector<int> numbers;
  for (int id = 1; id <= count(&dbView::dcodeCount); ++id) {
    DbDcode dcode;
    DbDcodeGet(id, &dcode);
    numbers.push_back(dcode.number);
  }
  return numbers;
}

}  // namespace

TEST(ErrorMarkers, AreThereOnlyOnce) {
  Board board;
  for (int x = 1; x <= 3; ++x) EXPECT_EQ(addMarker(x), x);
  EXPECT_EQ(addMarker(2), 0);
  EXPECT_EQ(count(&dbView::errorCount), 3);

  const DbError double3 = markerAt(3);
  // Marker 1 would become a second one at x = 3, so it is removed instead. The last marker then
  // moves into its place, which is why id 1 now reads x = 3.
  EXPECT_EQ(DbErrorPut(1, &double3), 0);
  EXPECT_EQ(count(&dbView::errorCount), 2);
  DbError marker;
  DbErrorGet(1, &marker);
  EXPECT_EQ(marker.x, 3);
}

TEST(ErrorMarkers, FitEightThousand) {
  Board board;
  // The positions must differ, or the markers would be refused as duplicates before the table is
  // full.
  for (int x = 1; x <= kMaxErrors; ++x) ASSERT_EQ(addMarker(x), x);
  EXPECT_EQ(DbErrorCreate(), 0);
}

TEST(ErrorMarkers, HaveNames) {
  EXPECT_EQ(ErrorTypeName(21), 22092);
  EXPECT_EQ(ErrorTypeName(28), 22062);
  EXPECT_EQ(ErrorIsSpacing(24), 1);
  EXPECT_EQ(ErrorIsSpacing(27), 0);
  for (int type = 1; type < kMarkerTypeEnd; ++type) EXPECT_STRNE(LangStr(ErrorTypeName(type)), "");
}

TEST(ColorRules, AreSortedFromTheGeneralToTheSpecial) {
  Board board;
  addRule(5, 22, 3, 1);
  addRule(5, 22, 0xFF, 2);
  addRule(1, 0, 3, 3);
  addRule(5, 22, 3, 4);  // takes the place of the first
  // The first and the fourth rule agree in rule, kind and layer, so one with the later value 4
  // remains. The rule for layer 0xFF comes before the one for layer 3 of the same kind.
  DbColorSort();
  EXPECT_EQ(colors(), (std::vector<uint32_t>{3, 2, 4}));
}

TEST(ColorRules, OfANewBoardColorItsLayers) {
  Board board;
  // With no rules stored, sorting fills in one for each layer and one more.
  DbColorSort();
  const std::vector<uint32_t> values = colors();
  ASSERT_EQ(int(values.size()), count(&dbView::layerCount) + 1);
  EXPECT_EQ(values[0], 0x0040FFFFu);
  EXPECT_EQ(values[16], kColorHidden);
}

TEST(ColorRules, TheLastThatMatchesDecides) {
  Board board;
  const DbObs* area = ObsGetPtr(board.obstacle({{0, 0}, {9, 0}, {0, 9}}, 0, kObsCopperArea, 3));
  // No rule matches yet, and what has no colour is hidden and cannot be picked.
  EXPECT_EQ(uint32_t(ObsColor(area)), kColorHidden);
  EXPECT_EQ(ObsPickValid(area), 0);
  addRule(1, 0, 3, 7);
  EXPECT_EQ(ObsColor(area), 7);
  EXPECT_EQ(ObsPickValid(area), 1);
  addRule(5, kObsAnyKind, 3, 8);
  addRule(5, kObsCopperPour, 3, 9);
  addRule(6, kTextAnyType, 3, 10);
  // The rules for pours and for texts come later but do not match an area, so the rule for any
  // kind decides. The table is not sorted here, so the order of adding counts.
  EXPECT_EQ(ObsColor(area), 8);
  addRule(5, kObsCopperArea, 0xFF, kColorHidden);
  EXPECT_EQ(ObsPickValid(area), 0);
}

TEST(ColorRules, UndoTakesTheNewOneAwayAlsoAfterASort) {
  Board board;
  addRule(1, 0, 5, 5);
  addRule(1, 0, 9, 9);
  const DbColor added{1, 0, 2, {}, 2};
  AltPush();
  AltPut(kKindColorRule, 3, 0, &added);
  AltSetFlag(kAltCreated);
  AltPop(1);
  // Sorting moves the added rule from place 3 to the front. Undo therefore has to find it by more
  // than the id it was stored under.
  DbColorSort();
  EXPECT_EQ(colors(), (std::vector<uint32_t>{2, 5, 9}));
  EXPECT_EQ(AltUndo(0), 1);
  AltPop(1);
  DbColorSort();
  EXPECT_EQ(colors(), (std::vector<uint32_t>{5, 9}));
}

TEST(ColorRules, FitAHundred) {
  Board board;
  for (int i = 0; i < kMaxColorRules; ++i) ASSERT_NE(DbColorCreate(), 0);
  EXPECT_EQ(DbColorCreate(), 0);
}

TEST(Dcodes, CloseUpAndSort) {
  Board board;
  for (const int number : {40, 30, 20, 10}) addDcode(number);
  // The later D-codes move up by one and keep their order, unlike markers, where the last one
  // fills the gap.
  DbDcodeDelete(2);
  EXPECT_EQ(dcodes(), (std::vector{40, 20, 10}));
  EXPECT_EQ(DbDcodeSort(1), 3);
  EXPECT_EQ(dcodes(), (std::vector{10, 20, 40}));
  // 10 was accepted above, so it is 9 that falls below the permitted numbers.
  EXPECT_EQ(fatalError([] { addDcode(9); }), "Error code 5248.043 (9)");
}

TEST(Reports, ShowAtMost64Layers) {
  Board board;
  const int id = DbReportCreate();
  DbReport report;
  DbReportGet(id, &report);
  EXPECT_STREQ(NameStr(report.device), "GERBER");
  // Storing a larger count is no error: DbReportPut cuts it to 64.
  report.layerCount = 100;
  DbReportPut(id, &report);
  DbReportGet(id, &report);
  EXPECT_EQ(report.layerCount, 64);
}

TEST(Notes, StayInTheirOrder) {
  Board board;
  // 255 characters and the closing zero just fill the buffer of 256.
  const std::string longest(255, 'n');
  EXPECT_EQ(NoteAdd("first"), 1);
  EXPECT_EQ(NoteAdd(longest.c_str()), 2);
  char text[256];
  NoteGet(2, text);
  EXPECT_EQ(text, longest);
  NoteGet(1, text);
  EXPECT_STREQ(text, "first");
}

TEST(PinMap, TellsPinsApart) {
  Board board;
  // The second entry differs from the first by 2048, so their low eleven bits are equal, and the
  // third by its sign. The last has 0 as its third value and counts as not found, which also
  // clears the component in the result.
  const DbPinMap entries[] = {{5, 7, 1, 2}, {5 + 2048, 7, 3, 4}, {-5, 7, 5, 6}, {6, 7, 0, 8}};
  for (const DbPinMap& entry : entries) PinMapPut(&entry);
  DbPinMap found;
  EXPECT_EQ(PinMapGet(5, 7, &found), 1);
  EXPECT_EQ(found.value2, 2);
  EXPECT_EQ(PinMapGet(-5, 7, &found), 1);
  EXPECT_EQ(found.value2, 6);
  EXPECT_EQ(PinMapGet(6, 7, &found), 0);
  EXPECT_EQ(found.component, 0);
}

TEST(NetNodes, GrowToTheLayersThatAreAskedFor) {
  Board board;
  const int net = board.net("N1");
  const DbNode node{100, 200, 2, 3};
  NodePut(net, NodeCreate(net), &node);
  // The node spans layers 2 to 3. Asking for 3 to 5 merely overlaps it and finds nothing, while 1
  // to 4 encloses it and stretches it to layer 4.
  EXPECT_EQ(NodeFind(net, 100, 200, 3, 5), 0);
  EXPECT_EQ(NodeFind(net, 100, 200, 1, 4), 1);
  DbNode found;
  NodeGet(net, 1, &found);
  EXPECT_EQ(found.lastLayer, 4);
}

TEST(NetNodes, FollowTheirNets) {
  Board board;
  const int nets[] = {board.net("A"), board.net("B"), board.net("C")};
  for (const int net : nets) {
    for (int i = 0; i < net; ++i) NodeCreate(net);
  }
  // The index is the old net and the value the new one: net 2 becomes 1 and net 3 becomes 2. Net 1
  // goes to 3, beyond the 2 nets that remain, so its nodes are dropped. Each net was given as many
  // nodes as its number, which tells them apart afterwards.
  const int16_t withoutFirst[] = {0, 3, 1, 2};
  NodeRenumberNets(kKindNet, 1, withoutFirst, 2);
  EXPECT_EQ(NodeCount(1), 2);
  EXPECT_EQ(NodeCount(2), 3);
}

TEST(NetNodes, ListEachConnectionOnce) {
  Board board;
  const int net = board.net("N1");
  const int node = NodeCreate(net);
  for (const int connection : {4, 9, 4}) NodeRefAdd(net, node, connection);
  EXPECT_EQ(NodeRefFirst(net, node), 4);
  // NodeRefNext takes no arguments and goes on from the last NodeRefFirst, so two lists cannot be
  // walked at the same time.
  EXPECT_EQ(NodeRefNext(), 9);
  EXPECT_EQ(NodeRefNext(), 0);
  NodeRefRemove(net, node, 4);
  EXPECT_EQ(NodeRefCount(net, node), 1);
}
