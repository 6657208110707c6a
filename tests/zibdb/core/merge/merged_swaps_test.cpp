// Two people have swapped pins of U1, U2 and U3, one of them in a copy, and some have got other
// nets since.
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "support/board.h"
#include "support/copper.h"
#include "zibdb/attributes.h"
#include "zibdb/routed_copper.h"

namespace {

// Merges a file into a board after pins were swapped on either side, and checks which net each pin
// ends in and how many swaps the schematic has still to hear of. Both sides start from one saved
// board; each gets its own edits through the helpers, which change the open database. A swap moves
// the nets and also leaves a record on each part, and telling the schematic turns those records
// into another kind. The merge then has to weigh told swaps, untold ones and nets given since.
enum Part { kU1 = 1, kU2, kU3, kA, kB, kC };  ///< the last ones hold the nets of these names
constexpr const char* kNames[] = {"", "U1", "U2", "U3", "A", "B", "C"};
constexpr int kSwapped = 1;  ///< the pin of each part

// Looked up by name, as deleting a part may give its number to another.
int idOf(Part part) { return CompFind(kNames[part]); }

/// On the board that is open.
Part netOf(Part part) {
  const int net = netOfPad(idOf(part), kSwapped);
  for (const Part one : {kA, kB, kC})
    if (net > 0 && NameStr(NetGetPtr(net)->name) == std::string(kNames[one])) return one;
  // This is 0, which is none of the parts: the pin has no net, or one of another name.
  return {};
}

void putInto(Part net, Part part) {
  const int id = idOf(part);
  // Backwards, so that a deletion can not make the loop skip a record. Links of A, B and C to
  // themselves stay, since they do not start at this part.
  for (int i = header().connectionCount; i > 0; --i)
    if (ConnGetPtr(i)->fromComp == id) deleteRecords(kKindConnection, {i});
  addRoute({id, kSwapped}, {idOf(net), 1}, {{{id * 20000, 0}, 0}, {{0, 90000}, 0}}, kNames[net]);
}

DbAttr halfOf(Part part) {
  DbAttr half{};
  // An earlier swap's record is reused, so it still names the pin where the net was first.
  if (AttrGet(kAttrFormerName, kKindComponent, idOf(part), kSwapped, &half)) return half;
  half.key = kAttrFormerName, half.majorKind = kKindComponent, half.majorId = int16_t(idOf(part));
  half.minorKind = kPinOfComponent, half.minorId = half.value = kSwapped;
  half.name = CompGetPtr(idOf(part))->name, half.word = CompGetPtr(idOf(part))->uid;
  return half;
}

void swap(Part a, Part b) {
  DbAttr ofA = halfOf(a), ofB = halfOf(b);
  // Only the owners change places: after U1 and U2 swap, the record on U1 names U2, and the
  // reverse.
  std::swap(ofA.majorId, ofB.majorId);
  AttrPut(&ofA), AttrPut(&ofB);
  // Read before the first putInto, which deletes the link that shows it.
  const Part netOfA = netOf(a);
  putInto(netOf(b), a), putInto(netOfA, b);
}

/// As back annotation does, once.
void tellTheSchematic() {
  for (DbAttr half : attributesOf(kAttrFormerName, kKindComponent, 0)) {
    // Removed while it still has its old key; the told record is a new one.
    removeAttribute(half);
    half.key = kAttrToldName, half.extra = 1;
    AttrPut(&half);
  }
}

void deletePart(Part part) {
  const int id = idOf(part);
  for (int i = header().connectionCount; i > 0; --i)
    if (ConnGetPtr(i)->fromComp == id || ConnGetPtr(i)->toComp == id)
      deleteRecords(kKindConnection, {i});
  deleteRecords(kKindComponent, {id});
}

struct MergedSwaps : testing::Test {
  void SetUp() override { Flags['b' - 'a'] = 1; }  // nobody is shown the report
  void TearDown() override { Flags['b' - 'a'] = 0; }
};

}  // namespace

TEST_F(MergedSwaps, TakeBothPinsAlongOrNoneAndStayAsTheSchematicKnowsThem) {
  const auto swapAndTell = [] { swap(kU1, kU2), tellTheSchematic(); };
  const struct {
    const char* what;
    std::function<void()> onBoard, inFile;
    std::vector<Part> nets;  ///< of U1, U2 and U3
    // Records not yet told, two for each swap; told ones have another key and do not count.
    size_t toTell;
  } cases[] = {
      {"told there, where one has got another net and the other part is missing",
       [] {},
       [&] { swapAndTell(), putInto(kC, kU1), deletePart(kU2); },
       {kA, kB, kC},
       0},
      {"told there, where one is left alone",
       [] {},
       [&] { swapAndTell(), putInto(kC, kU1), deletePart(kA); },
       {kA, kB, kC},
       0},
      {"on the board, where one has got another net, and the file can not show the other one",
       [] { swap(kU1, kU2), putInto(kC, kU2); },
       [] { deletePart(kA); },
       {kB, kC, kC},
       2},
      {"told on the board, and the file gives one another net",
       swapAndTell,
       [] { putInto(kC, kU1); },
       {kB, kA, kC},
       0},
      {"told on the board, which gives one another net",
       [&] { swapAndTell(), putInto(kC, kU1); },
       [] {},
       {kC, kA, kC},
       0},
      {"alike on both sides, and told on the board",
       swapAndTell,
       [] { swap(kU1, kU2); },
       {kB, kA, kC},
       0},
      {"told on the board, and one with a third one there",
       swapAndTell,
       [] { swap(kU2, kU3); },
       {kB, kA, kC},
       0},
      {"told in the file, and one with a third one on the board",
       [] { swap(kU2, kU3); },
       swapAndTell,
       {kB, kA, kC},
       0},
  };
  {
    Board board;
    definePadstack(1, 600);
    // Made in the order of the enum, so that here a part's value is also its number.
    for (int part = kU1; part <= kC; ++part)
      board.component(kNames[part], {part * 20000, part < kA ? 0 : 90000}).pad({}).pad({0, 9000});
    // Joins both pads of the part, so the net lives on when U1, U2 and U3 leave it.
    for (const Part net : {kA, kB, kC}) board.connect({net, 1}, {net, 2}, kNames[net]);
    putInto(kA, kU1), putInto(kB, kU2), putInto(kC, kU3);
    ASSERT_EQ(DbSave("first.ZIB", 0), 1);
  }
  for (const auto& [what, onBoard, inFile, nets, toTell] : cases) {
    SCOPED_TRACE(what);
    // The board comes last, so it is the one still open when the file is merged into it.
    for (const auto& [path, work] : {std::pair{"file.ZIB", inFile}, {"board.ZIB", onBoard}}) {
      ASSERT_EQ(DbLoadExtended("first.ZIB", 0), 1);
      DbBranchUIDs();
      work();
      ASSERT_EQ(DbSave(path, 0), 1);
    }
    // Merging the same file again must change nothing.
    for (int time = 1; time <= 2; ++time) {
      ASSERT_EQ(DbLoadExtended("file.ZIB", 4), 1);
      EXPECT_EQ((std::vector{netOf(kU1), netOf(kU2), netOf(kU3)}), nets);
      EXPECT_EQ(attributesOf(kAttrFormerName, kKindComponent, 0).size(), toTell);
    }
  }
}
