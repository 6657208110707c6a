/*
 * Loads board files that were put together record by record, and checks what the database then
 * holds, or that a refused file leaves the open board active. Each OutsideFile goes out of scope
 * before its file is loaded. Several tests save and load a second time, which shows that what the
 * first load made, such as mirrored footprints, is kept and not made again. recordsOf compares
 * files by content where the order of records may differ.
 */
#include <gtest/gtest.h>

#include <memory>
#include <set>

#include "platform/files.h"
#include "support/board.h"
#include "support/outside_file.h"
#include "zibdb/attributes.h"

namespace {

/// Every record of a file with the names ahead of it, name ids aside. Attributes change their
/// order from save to save, so records count as a set.
std::multiset<std::string> recordsOf(const char* path) {
  std::multiset<std::string> records;
  const auto buffer = std::make_unique<char[]>(kMaxRecordSize);
  std::string names;
  int kind = 0;
  DbFileOpen(path, 'r');
  while (kind != kKindFileEnd) {
    const int length = DbRead(&kind, buffer.get());
    // Kind 0 means that the read failed. The loop has to stop here, as it otherwise waits for a
    // file end record.
    if (kind == 0) ADD_FAILURE() << path << " is damaged: " << length;
    if (kind == 0) break;
    std::string text(buffer.get(), length);
    // Names stand ahead of the record that they belong to, so they are gathered here and cleared
    // once that record is stored.
    if (kind == kKindName) {
      names += text;
      continue;
    }
    // Puts four zero bytes over a name id. Two saves may number their names differently, while the
    // texts themselves are still compared through `names`.
    const auto blank = [&](size_t offset) { text.replace(offset, 4, 4, 0); };
    if (kind >= kKindLayer && kind <= kKindText && kind != kKindConnection) blank(0);
    if (kind == kKindLayer) blank(4), blank(8);
    if (kind == kKindComponent) blank(52), blank(56);
    if (kind == kKindAttribute) blank(8);
    // Pads of 20 bytes follow the first 52 bytes of a footprint, each with its name id in front: a
    // record of 92 bytes has two pads, blanked at 52 and 72.
    for (int i = 1; kind == kKindFootprint && i <= (length - 52) / 20; i++) blank(32 + 20 * i);
    records.insert(std::to_string(kind) + names + text);
    names.clear();
  }
  DbFileClose('r');
  return records;
}

std::string logText() {
  std::string text;
  platform::readFile("vantry.log", text);
  return text;
}

// The place is that on the board, with the position and side of the component taken in. A pad 3000
// to the left in the footprint lies 3000 to the right of a part on the bottom.
Point placeOf(int component, int pad) {
  DbSymPad place;
  SymGetPadIdx(component, pad, &place);
  return {place.x, place.y};
}

}  // namespace

class OutsideBoard : public testing::TestWithParam<int> {};

/// Whether or not the file asks for its nets, outlines and names to be made.
INSTANTIATE_TEST_SUITE_P(Pending, OutsideBoard,
                         testing::Values(0, kPendingReconnect | kPendingNames | kPendingOutlines));

TEST_P(OutsideBoard, HasItsPadsJoinedAndStaysAsItIs) {
  writeTwoParts("two.ZIB", GetParam());
  ASSERT_EQ(DbLoad("two.ZIB", kLoadAll), 1);

  ASSERT_EQ(header().connectionCount, 1);
  const DbConn& connection = *ConnGetPtr(1);
  EXPECT_EQ(connection.cornerCount, 2);
  EXPECT_EQ(connection.corner[0].width, 480);
  EXPECT_EQ(connection.corner[0].layer, 0);
  // A set, because the connection may run from either part to the other.
  const std::set<std::pair<int, int>> ends = {{Board::corner(1, 0).x, Board::corner(1, 0).y},
                                              {Board::corner(1, 1).x, Board::corner(1, 1).y}};
  EXPECT_TRUE(ends.contains({placeOf(1, 2).x, placeOf(1, 2).y}));
  EXPECT_TRUE(ends.contains({placeOf(2, 1).x, placeOf(2, 1).y}));
  // What the load does by itself must not count as an edit.
  EXPECT_EQ(header().modified, 0);

  // The first save is loaded and written once more. Equal records in both files show that the
  // first load left nothing for the second to change.
  ASSERT_EQ(DbSave("saved.ZIB", 0), 1);
  DbClose();
  ASSERT_EQ(DbLoad("saved.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbSave("again.ZIB", 0), 1);
  EXPECT_EQ(recordsOf("saved.ZIB"), recordsOf("again.ZIB"));

  ASSERT_EQ(DbSave("third.ZIB", 0), 1);
  std::string again, third;
  platform::readFile("again.ZIB", again);
  platform::readFile("third.ZIB", third);
  EXPECT_TRUE(again == third) << "without a reload the bytes are the same";
}

TEST(BoardLoad, FindsNamesAsTheyAreTypedAndKeepsTheirBytes) {
  {
    OutsideFile file("old.ZIB");
    // The byte B5 alone is the micro sign in Latin-1 and not valid UTF-8. The name is found below
    // by its UTF-8 spelling, yet the saved file must still hold the single byte.
    file.ground().footprint("F", {{0, 0, 0, 1, 0, 0}}).component("R-\xB5IKRO", 1, 0, 0);
    // U+03BC is the Greek letter and U+00B5 the micro sign. They look the same but differ in
    // bytes, so the search below succeeds only if both are brought to one form. The escape takes
    // exactly four digits, which leaves the A as a letter of its own.
    file.net("47kΩ"), file.net("1\u03BCA");
    DbAttr listed{};
    listed.key = kAttrFootprint, listed.majorKind = kKindComponent, listed.majorId = 1;
    file.add(kKindAttribute, &listed, {"F\u03BC"});
  }
  ASSERT_EQ(DbLoad("old.ZIB", kLoadAll), 1);
  EXPECT_EQ(CompFind("R-µIKRO"), 1);
  EXPECT_EQ(NetFind("47kΩ"), 1);
  EXPECT_EQ(NetFind("1\u00B5A"), 2) << "a person types either letter, and gives this one";
  const std::vector<DbAttr> footprints = attributesOf(kAttrFootprint, kKindComponent, 1);
  ASSERT_EQ(footprints.size(), 1U);
  EXPECT_STREQ(NameStr(footprints.front().name), "F\u00B5") << "as a footprint is called";

  ASSERT_EQ(DbSave("saved.ZIB", 0), 1);
  std::string saved;
  platform::readFile("saved.ZIB", saved);
  EXPECT_NE(saved.find("R-\xB5IKRO"), saved.npos);
  EXPECT_NE(saved.find("47kΩ"), saved.npos);
}

TEST(BoardLoad, GivesEveryComponentItsOwnFootprintAndDrawing) {
  {
    OutsideFile file("bottom.ZIB");
    file.ground();
    DbThru smd = {};
    // The extents are unequal, so that mirroring shows: the copy for U2 has nothing on level 1,
    // and its left on level 2 is 300, the third value here.
    smd.level[1] = {200, 400, 300, 400, 0, kShapeRectangle, 0, 0};
    file.add(kKindPadstack, &smd, {"SMD"});
    file.footprint("SO2", {{0, -3000, 0, 2, 0, 0}, {0, 5000, 0, 2, 0, 0}});
    // Both parts refer to footprint 1, and there is one drawing for it. U2 lies on the bottom and
    // needs a mirrored copy of each.
    file.component("U1", 1, 200000, 300000).component("U2", 1, 260000, 300000, kCompBottom);
    DbObs line = {};
    line.owner = 1;
    line.kind = kObsComponentOutline;
    line.layer = 1;
    line.width = 60;
    line.cornerCount = 2;
    line.corner[1].x = 1000;
    file.add(kKindObstacle, &line, {"LINE"});
  }
  ASSERT_EQ(DbLoad("bottom.ZIB", kLoadAll), 1);

  const DbComp &top = *CompGetPtr(1), &bottom = *CompGetPtr(2);
  DbSym head;
  SymGetHeader(bottom.footprint, &head);
  EXPECT_STREQ(NameStr(head.name), "SO2_U2");
  EXPECT_EQ(head.original, 1);
  EXPECT_TRUE(bottom.flags & kCompBottom);
  EXPECT_FALSE(top.flags & kCompBottom);
  EXPECT_EQ(placeOf(1, 1), (Point{top.x - 3000, top.y}));
  EXPECT_EQ(placeOf(2, 1), (Point{bottom.x + 3000, bottom.y})) << "seen from above it is mirrored";
  const DbThru& mirrored = *ThruGetPtr(CompGetPinPadstack(2, 1));
  EXPECT_EQ(mirrored.level[1].shape, kShapeNone);
  EXPECT_EQ(mirrored.level[2].left, 300);

  const DbObs& own = *ObsGetPtr(ObsCompFirst(2));
  // A negative owner is a component and a positive one a footprint, so the line that came with
  // owner 1 now has a copy that belongs to U2.
  EXPECT_EQ(own.owner, -2);
  EXPECT_EQ(own.layer, 2);
  EXPECT_EQ(own.corner[1].x, -1000);

  // The copies made for the parts are in the saved file. Were they made again on the second load,
  // these counts would grow.
  const int footprints = header().footprintCount, obstacles = header().obstacleCount;
  ASSERT_EQ(DbSave("saved.ZIB", 0), 1);
  ASSERT_EQ(DbLoad("saved.ZIB", kLoadAll), 1);
  EXPECT_EQ(header().footprintCount, footprints);
  EXPECT_EQ(header().obstacleCount, obstacles);
}

TEST(BoardLoad, RefusesADamagedFileWithOneMessageAndKeepsWhatWasOpen) {
  // Each case writes one faulty file and gives a piece of the message that the log must have for
  // it.
  struct {
    const char* name;
    void (*add)(OutsideFile& file);
    const char* reason;
  } const cases[] = {
      {"a.ZIB", [](OutsideFile& f) { f.component("U1", 7, 0, 0); }, "refers to one that does not"},
      {"b.ZIB", [](OutsideFile& f) { f.ground().ground(); }, "two headers"},
      {"c.ZIB", [](OutsideFile& f) { f.net("N1"); }, "no header"},
      {"d.ZIB", [](OutsideFile& f) { f.ground().net("N1").connection(0, 0, 3, 1, 1); }, "refers"},
      {"e.ZIB",
       [](OutsideFile& f) {
         dbView header = OutsideFile::header();
         header.layerCount = 31;
         f.add(kKindHeader, &header);
       },
       "number of layers"},
      {"f.ZIB",
       [](OutsideFile& f) {
         DbComp component = {};
         f.ground().add(kKindComponent, &component, {"U1", "", "", "one too many"});
       },
       "names"},
      {"g.ZIB",
       [](OutsideFile& f) {
         const dbView header = OutsideFile::header(2);
         f.add(kKindHeader, &header);
         for (int i = 0; i <= 1; i++) {
           DbLev layer;
           DbDefault(kKindLayer, &layer, i);
           layer.pairedLayer = uint8_t(3 * i);
           f.add(kKindLayer, &layer, {"TOP", "TOP", "TOP"});
         }
       },
       "mirror layer"},
  };
  Board open("open");
  open.component("U1", {1000, 2000});
  const int id = GetActiveDatabase();
  for (const auto& c : cases) {
    {
      OutsideFile file(c.name);
      c.add(file);
    }
    EXPECT_EQ(DbLoad(c.name, kLoadAll), 0) << c.name;
    EXPECT_EQ(GetActiveDatabase(), id) << c.name;
    EXPECT_EQ(FindDatabaseName(c.name), 0) << c.name;
    const std::string log = logText();
    const size_t line = log.find(c.name);
    // Has to end the test when the name is not found, since substr in the message below would
    // throw for npos.
    ASSERT_NE(line, std::string::npos) << c.name;
    // Searches from the file's name onwards, so that a message from an earlier case cannot pass
    // for this one: the first and the fourth case both have "refers" in theirs.
    EXPECT_NE(log.find(c.reason, line), std::string::npos) << c.name << ": " << log.substr(line);
  }
  EXPECT_EQ(header().componentCount, 1);
}

// It ends where its new records are created, and not filled yet.
TEST(BoardLoad, TakesWhatAnUnfinishedCommitHasLeft) {
  for (const int kind :
       {kKindPadstack, kKindFootprint, kKindComponent, kKindNet, kKindObstacle, kKindText,
        kKindColorRule, kKindReport, kKindError, kKindDcode}) {
    SCOPED_TRACE(kind);
    Board board("board");
    board.component("U1", {1000, 2000}).pad({100, 0});
    // The records are created and never put, so the save meets them just as KindCreate leaves
    // them.
    for (int i = 0; i < 2; ++i) KindCreate(kind);
    ASSERT_EQ(DbSave("rescued.ZIB", 0), 1);
    EXPECT_EQ(DbLoad("rescued.ZIB", kLoadAll), 1) << logText();
    EXPECT_NE(CompFind("U1"), 0);
  }
}

TEST(BoardLoad, RefusesAStrategyThatItsSheetWouldNotTake) {
  // Each change spoils one field of a strategy that holds the defaults otherwise, so a refusal can
  // be put down to that field.
  void (*const changes[])(DbSf&) = {
      [](DbSf& s) { s.viaCost[0] = 178; },         [](DbSf& s) { s.iterate[2] = 178; },
      [](DbSf& s) { s.layerBottleneck[2] = 178; }, [](DbSf& s) { s.mapWidth = 0x40B4; },
      [](DbSf& s) { s.overlapY = -30; },
  };
  Board open("open");
  for (const auto change : changes) {
    for (const int mode : {0, 1}) {  // as a board, and for its strategies
      {
        OutsideFile file("strategy.sf");
        DbSf strategy;
        DbDefault(kKindRoutingStrategy, &strategy, 0);
        change(strategy);
        file.ground().add(kKindRoutingStrategy, &strategy);
      }
      EXPECT_EQ(DbLoadExtended("strategy.sf", mode), 0);
    }
  }
}

TEST(BoardLoad, LosesNoMemoryHoweverManyBoardsAreOpened) {
  writeTwoParts("two.ZIB");
  int64_t used = 0;
  for (int i = 1; i <= 300; i++) {
    ASSERT_EQ(DbLoad("two.ZIB", kLoadAll), 1);
    DbClose();
    // Measured after the second round, when whatever is allocated once and then kept is already
    // there. The 298 rounds that follow must add nothing to it.
    if (i == 2) used = HeapUsed();
  }
  EXPECT_EQ(HeapUsed(), used);
}

TEST(BoardLoad, KeepsRecordsOfUnknownKindsAndLeavesOutDamagedOnes) {
  writeTwoParts("two.ZIB");
  std::string bytes;
  platform::readFile("two.ZIB", bytes);
  // Laid out as in the file: kind and length take four bytes, and the record proper has the 16
  // bytes from `tag` to `data`. So `length` is 16 while sizeof gives 20.
  struct {
    int16_t kind = 21;
    uint16_t length = 16;
    int16_t tag = 99;
    uint16_t ownLength = 16;
    int32_t key = 0, names = 0, data = 1234;
  } record;
  std::string records;
  const auto add = [&](int key, int ownLength) {
    record.key = key;
    record.ownLength = uint16_t(ownLength);
    records.append(reinterpret_cast<const char*>(&record), sizeof record);
  };
  // The last record claims 5000 bytes but has 16, so it alone is left out, and the file still
  // loads. Keys that are negative or zero are no reason to drop a record.
  add(-5, 16), add(0, 16), add(7, 16), add(8, 5000);
  bytes.insert(bytes.size() - 48, records);
  platform::SafeWriter file("unknown.ZIB");
  file.write(bytes);
  ASSERT_TRUE(file.commit());

  ASSERT_EQ(DbLoad("unknown.ZIB", kLoadAll), 1);
  ASSERT_EQ(DbSave("saved.ZIB", 0), 1);
  ASSERT_EQ(DbLoad("saved.ZIB", kLoadAll), 1);
  UnknownCursor cursor;
  char buffer[64];
  std::vector<int> keys;
  for (int n = UnknownFirst(&cursor, buffer, 64); n; n = UnknownNext(&cursor, buffer, 64)) {
    EXPECT_EQ(n, 16);
    keys.push_back(reinterpret_cast<DbUnknown*>(buffer)->key);
  }
  EXPECT_EQ(keys, (std::vector{-5, 0, 7}));
}
