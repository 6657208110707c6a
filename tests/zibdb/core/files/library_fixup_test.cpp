/*
 * Turns boards into libraries with DbFixupLibrary and checks which footprints and drawings are
 * left. Parts stand on copies that refer to their original through the footprint header. A copy
 * equal to its original goes, one that differs stays under a new name, and the drawing of a part
 * passes to the footprint. Components, nets and connections are removed.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/board.h"
#include "zibdb/scratch.h"

namespace {

/// A component on its own copy of `original`, with its own copy of the drawing.
int placed(Board& board, const char* name, int original, Point lineEnd) {
  // The pads are those of DIP in the first test, so there a copy can differ from it only by its
  // drawing.
  const int component = board.component(name, {5000, 5000}).pad({0, 0}).pad({100, 0});
  const int copy = CompGetPtr(component)->footprint;
  DbSym head;
  SymGetHeader(copy, &head);
  head.original = int16_t(original);
  SymPutHeader(copy, &head);
  // A negative owner gives the line to the component and not to its footprint.
  board.obstacle({{0, 0}, lineEnd}, -component);
  return component;
}

std::vector<std::string> footprintNames() {
  std::vector<std::string> names;
  DbSym head;
  for (int id = 1; KindIdValid(kKindFootprint, id); ++id) {
    SymGetHeader(id, &head);
    names.push_back(NameStr(head.name));
  }
  return names;
}

TEST(LibraryFixup, KeepsEachFootprintOnce) {
  Board board;
  const int dip = board.footprint("DIP", {{0, 0}, {100, 0}});
  board.footprint("SPARE", {{0, 0}});
  board.obstacle({{0, 0}, {100, 0}}, dip);
  board.obstacle({{1, 1}, {2, 2}});
  const int u1 = placed(board, "U1", dip, {100, 0});
  // Its line ends at 150 and not at 100, which makes this the one copy to be kept, as DIP_2.
  const int u2 = placed(board, "U2", dip, {150, 0});
  const int u3 = placed(board, "U3", dip, {100, 0});
  MirrorComp(u3, 0);  // on the other side, but not another footprint
  board.connect({u1, 1}, {u2, 1});

  DbFixupLibrary();
  EXPECT_EQ(footprintNames(), (std::vector<std::string>{"DIP", "SPARE", "DIP_2"}));
  for (const int kind : {kKindComponent, kKindNet, kKindConnection}) {
    EXPECT_FALSE(KindIdValid(kind, 1)) << kind;
  }
  const int line = ObsSymFirst(dip);
  EXPECT_EQ(ObsGetPtr(line)->corner[1].x, 100);
  // U1 and U3 had the same line as DIP, and it must not be there three times.
  EXPECT_EQ(ObsNext(line), 0);
  EXPECT_EQ(ObsGetPtr(ObsSymFirst(SymFind("DIP_2")))->corner[1].x, 150);
  EXPECT_EQ(ObsGetPtr(ObsBoardFirst())->corner[1].x, 2);  // the board's own drawing stays apart
}

TEST(LibraryFixup, ACopyWithoutAPartTakesNobodysDrawing) {
  Board board;
  const int dip = board.footprint("DIP", {{0, 0}});
  const int copy = board.footprint("DIP_U1", {{50, 0}});
  DbSym head;
  SymGetHeader(copy, &head);
  head.original = int16_t(dip);
  SymPutHeader(copy, &head);
  // No component uses the copy, so it has no drawing to take over, and this line of the board must
  // not be taken for one.
  board.obstacle({{1, 1}, {2, 2}});
  DbFixupLibrary();
  EXPECT_EQ(footprintNames(), (std::vector<std::string>{"DIP", "DIP_2"}));
  EXPECT_EQ(ObsSymFirst(copy), 0);
  EXPECT_NE(ObsBoardFirst(), 0);
}

TEST(LibraryFixup, AMovedReferenceIsNotDoubled) {
  Board board;
  const int part = board.component("U1", {0, 0}).pad({0, 0});
  board.text("&Comp", {0, 0}, CompGetPtr(part)->footprint);
  // The same text as on the footprint, but moved and owned by the part. One of the two has to go.
  board.text("&Comp", {1200, 0}, -part);
  DbFixupLibrary();
  EXPECT_EQ(header().textCount, 1);
}

}  // namespace
