/*
 * Checks the package table and the part files that tie a part name to a package and footprints.
 * Packages are made in the open board, saved with it and loaded by name into another one. Part
 * files are plain text in the working directory: write replaces a file, scan reads it line by
 * line, and CompFindPart and PartFind look parts up in user.prt and system.prt. The reading
 * position outlives a call of scan, so the order of its calls matters.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <string>

#include "support/board.h"
#include "support/child.h"
#include "zibdb/scratch.h"

namespace {

int package(const char* name, int pins) {
  const int id = PackCreate();
  ScratchPack record;
  DbDefault(kKindPackage, record.get(), id);
  record->name = NameCreate(name);
  record->pinCount = int16_t(pins);
  PackPut(id, record.get());
  return id;
}

// The temporary stream is closed at the end of the statement, so the file is complete before
// anything reads it.
void write(const char* file, const char* lines) { std::ofstream(file) << lines; }

struct PartLine {
  char part[256], package[256], footprint[256], alternate[256];
};

/// The next line as "part|package|footprint|alternate", empty at the end.
std::string scan(int start, const char* file = "user.prt") {
  // A start of 1 reads from the top of the file and 0 goes on after the line read last. The
  // buffers are not initialised, so they are used only after a success.
  PartLine line;
  if (!ScanNextPart(start, file, line.part, line.package, line.footprint, line.alternate))
    return "";
  return std::string(line.part) + "|" + line.package + "|" + line.footprint + "|" + line.alternate;
}

}  // namespace

TEST(Packages, KeepTheirPins) {
  Board board;
  const int id = package("DIP14", 14);
  DbPackPin pin;
  PackGetPad(id, 14, &pin);
  EXPECT_STREQ(NameStr(pin.pinName), "14");
  PackGetPad(id, 15, &pin);
  EXPECT_EQ(pin.pinName, 0);
  EXPECT_EQ(PackFind("DIP14"), id);
  EXPECT_EQ(PackFind("DIP16"), 0);
  EXPECT_EQ(fatalError([&] {
              ScratchPack record;
              PackGet(id, record.get());
              // This is pin 4, as the array counts from 0. A package with a nameless pin among its
              // pins is refused when it is stored.
              record->pin[3].pinName = 0;
              PackPut(id, record.get());
            }),
            "Error code 5227.054 (0)");
}

TEST(Packages, ComeFromBoardFilesByName) {
  {
    Board library;
    package("SO8", 8);
    package("DIP14", 14);
    ASSERT_EQ(DbSave("library.zib", 0), 1);
  }
  Board board;
  EXPECT_EQ(PackLoad("DIP16", "library.zib"), 0);
  const int id = PackLoad("DIP14", "library.zib");
  ASSERT_NE(id, 0);
  EXPECT_EQ(PackPads(id), 14);
  EXPECT_EQ(PackFind("DIP14"), id);
  // The board has a DIP14 by now, but a file that cannot be read still gives 0 instead of that
  // package.
  EXPECT_EQ(PackLoad("DIP14", "none.zib"), 0);
}

TEST(PartFiles, AreReadWordByWord) {
  // Comment and blank lines are skipped, quotes keep "DIP 14" one word, and blanks, tabs and
  // commas separate words. Of several alternates the first is returned. The 280 blanks make a line
  // longer than the 256 characters of a buffer.
  write("user.prt", ("! a comment\n\n7400 \"DIP 14\" DIP14, SO14 QFN14\n7401\t-\tDIP14  \r\n" +
                     std::string(280, ' ') + "7402 - DIP14\n7403 -\n7404 - DIP14\n")
                        .c_str());
  EXPECT_EQ(scan(1), "7400|DIP 14|DIP14|SO14");
  EXPECT_EQ(scan(0), "7401|-|DIP14|-");
  EXPECT_EQ(scan(0), "7402|-|DIP14|-");
  EXPECT_EQ(scan(0), "");  // no footprint: the reading ends
  EXPECT_EQ(scan(1), "7400|DIP 14|DIP14|SO14");
}

TEST(PartFiles, ReadBackWhatWasWritten) {
  write("user.prt", "");
  EXPECT_EQ(PartWrite("74LS00", "DIP14", "DIP14"), 1);
  // An empty package is written as "-", and names with a blank or a comma must come back as one
  // word.
  EXPECT_EQ(PartWrite("74 LS", "", "SO,14"), 1);
  std::stringstream text;
  text << std::ifstream("user.prt").rdbuf();
  EXPECT_EQ(text.str().substr(0, 34), "74LS00           DIP14      DIP14\n");
  EXPECT_EQ(scan(1), "74LS00|DIP14|DIP14|-");
  EXPECT_EQ(scan(0), "74 LS|-|SO,14|-");
}

TEST(PartFiles, TellWhatAComponentIsMadeOf) {
  Board board;
  const int dip = board.footprint("DIP14"), so = board.footprint("SO14");
  const int pack = package("P7400", 14);
  // Part 7400 stands in both files and the entry of user.prt wins, while 7401 is found in
  // system.prt. A part name has to match in full, so "74" finds nothing.
  write("system.prt", "7400 - OTHER\n7401 - SO14\n");
  write("user.prt", "7400 P7400 DIP14 SO14\n");

  DbComp component{};
  component.partType = NameCreate("7400");
  const int u1 = board.component("U1", {0, 0});
  EXPECT_EQ(CompFindPart(u1, &component), 1);
  EXPECT_EQ(component.footprint, dip);
  EXPECT_EQ(component.package, pack);
  DbAttr alternate;
  ASSERT_EQ(AttrGet(kAttrFootprint, kKindComponent, u1, so, &alternate), 1);
  EXPECT_STREQ(NameStr(alternate.name), "SO14");

  char footprint[256];
  EXPECT_EQ(PartFind("7401", footprint, u1), 1);
  EXPECT_STREQ(footprint, "SO14");
  EXPECT_EQ(PartFind("74", footprint, u1), 0);
}
