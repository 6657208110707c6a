/*
 * Saves boards in the present and in the old form and checks what is on the disk and what a load
 * makes of it. A failed save must leave the earlier file as it was, and backups move up by one
 * number each time. The other tests follow single values through a save and a load, where the old
 * form rounds or limits some of them.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <cstring>
#include <memory>

#include "platform/files.h"
#include "support/board.h"
#include "support/outside_file.h"

namespace {

std::string contentOf(const char* path) {
  std::string content;
  platform::readFile(path, content);
  return content;
}

/// The length of the first record of a kind in a file.
int lengthOf(const char* path, int wanted) {
  const auto record = std::make_unique<char[]>(kMaxRecordSize);
  int kind = 0, length = 0;
  DbFileOpen(path, 'r');
  // Ends at the first record of the wanted kind, at the end of the file, or at a failed read,
  // which gives kind 0. In the last two cases the result is 0.
  do length = DbRead(&kind, record.get());
  while (kind != wanted && kind != kKindFileEnd && kind != 0);
  DbFileClose('r');
  return kind == wanted ? length : 0;
}

void backupCount(int count) {
  DbAttr attribute = {};
  attribute.key = kAttrBackup;
  attribute.majorKind = kKindHeader;
  attribute.value = count;
  AttrPut(&attribute);
}

}  // namespace

TEST(BoardSave, LeavesTheOldFileWhenTheDiskIsFull) {
  writeTwoParts("board.ZIB");
  ASSERT_EQ(DbLoad("board.ZIB", kLoadAll), 1);
  const std::string before = contentOf("board.ZIB");

  // A write beyond the size limit raises SIGXFSZ, which ends the process by default. With the
  // signal ignored the write just fails, and DbSave can report it.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  // Only the soft limit is lowered. The hard limit stays, as a process without privileges could
  // not raise it again afterwards.
  const rlimit little = {4096, old.rlim_max};
  setrlimit(RLIMIT_FSIZE, &little);
  const int saved = DbSave("board.ZIB", 0);
  // The limit holds for every file that the process writes, so it goes before the checks and the
  // second save.
  setrlimit(RLIMIT_FSIZE, &old);

  EXPECT_EQ(saved, 0);
  EXPECT_EQ(contentOf("board.ZIB"), before);
  EXPECT_EQ(platform::filesIn(".").size(), 2u) << "board and log, no remains";
  EXPECT_EQ(DbSave("board.ZIB", 0), 1);
}

TEST(BoardSave, RotatesBackupsAfterTheNewOneIsWhole) {
  Board board;
  backupCount(3);
  // Four backups with a count of three: each new one becomes BACKUP1 and the others move up, so
  // "one" drops out and there is no BACKUP4.
  for (const char* title : {"one", "two", "three", "four"}) {
    dbView header = boardHeader();
    std::strcpy(header.title, title);
    DbPut(&header);
    ASSERT_EQ(DbBackup(), 1);
  }
  const auto titleOf = [](const char* path) {
    dbView header;
    return DbLoadHeader(path, &header) ? std::string(header.title) : "none";
  };
  EXPECT_EQ(titleOf("BACKUP1.ZIB"), "four");
  EXPECT_EQ(titleOf("BACKUP2.ZIB"), "three");
  EXPECT_EQ(titleOf("BACKUP3.ZIB"), "two");
  EXPECT_EQ(titleOf("BACKUP4.ZIB"), "none");
}

TEST(BoardSave, WritesTheOldFormAndReadsItBack) {
  Board board;
  const int u1 = board.component("U1", {200000, 300000}).pad({100, 0});
  const int u2 = board.component("U2", {260000, 300000}).pad({100, 0});
  const int id = board.connect({u1, 1}, {u2, 1});
  DbNet net;
  NetGet(1, &net);
  // The old form keeps widths as whole multiples of 60 in 16 bits. 1499 holds 24 of them and comes
  // back as 1440, while 6000000 would need 100000 and is held at 65535.
  net.connWidth = 1499;
  net.maxWidth = 6000000;
  NetPut(1, &net);
  DbConn route;
  ConnGet(id, &route);
  route.cornerCount = 3;
  // The end is copied before corner 1 moves, so the route still reaches the pad of U2 with x =
  // 230000 as its new middle.
  route.corner[2] = route.corner[1];
  route.corner[1].x = 230000;
  // A segment takes its width and layer from the corner where it begins, so the last corner needs
  // neither.
  for (int i = 0; i < 2; i++) route.corner[i].width = 1499, route.corner[i].layer = 1;
  ConnPutChecked(id, &route);
  board.obstacle({{200000, 310000}, {210000, 310000}, {210000, 320000}}, 0, 20);

  ASSERT_EQ(DbSaveV70("old.ZIB", 0), 1);
  int major = 0, minor = 0;
  EXPECT_EQ(DbLoadVersion("old.ZIB", &major, &minor), 1);
  EXPECT_EQ(major, 7);
  EXPECT_EQ(minor, 0);
  {
    const Board oldForm("old");
    dbView header = boardHeader();
    header.versionMajor = 7;
    header.versionMinor = 0;
    DbPut(&header);
    EXPECT_EQ(lengthOf("old.ZIB", kKindConnection), 72);
  }
  ASSERT_EQ(DbLoad("old.ZIB", kLoadAll), 1);
  EXPECT_EQ(NetGetPtr(1)->connWidth, 1440);
  EXPECT_EQ(NetGetPtr(1)->maxWidth, 65535 * 60) << "the widest that the old form has";
  EXPECT_EQ(ConnGetPtr(1)->corner[0].width, 1440);
  // The obstacle was made with kind 20, which does not pass through the old form unchanged.
  EXPECT_EQ(ObsGetPtr(1)->kind, 5);
  const dbView header = boardHeader();
  // A loaded board has the present version in its header, not the 7.0 of its file.
  EXPECT_EQ(header.versionMajor, 9);
  EXPECT_EQ(header.versionMinor, 1);
}

TEST(BoardSave, KeepsInsertionPointsOfFineBoardsInTheOldForm) {
  Board board;
  changeHeader([&](dbView& header) {
    // This makes 480 units to a mil, so 24000 below is 50 mils and -8 is a sixtieth of one mil.
    header.resolution = 480;
    header.baseUnitInches = 1 / 480000.0;
  });
  const int id = board.footprint("F", {{0, 0}, {48000, 0}});
  DbSym footprint;
  SymGet(id, &footprint);
  footprint.insertX = 24000;
  footprint.insertY = -8;
  SymPut(id, &footprint);

  ASSERT_EQ(DbSaveV70("old.ZIB", 0), 1);
  ASSERT_EQ(DbLoad("old.ZIB", kLoadAll), 1);
  SymGetHeader(1, &footprint);
  EXPECT_EQ(footprint.insertX, 24000);
  EXPECT_EQ(footprint.insertY, -8);
}

TEST(BoardSave, WhateverTheTablesTakeOpensAgain) {
  Board board;
  const int u1 = board.component("U1", {6000, 6000}).pad({0, 0});
  const int u2 = board.component("U2", {60000, 6000}).pad({0, 0});
  const int route = board.connect({u1, 1}, {u2, 1});
  const int shape = board.obstacle({{0, 0}, {9000, 0}});

  dbView header = boardHeader();
  header.placementGridX = INT32_MAX;
  DbPut(&header);
  DbNet net;
  NetGet(1, &net);
  net.maxWidth = net.maxLength = INT32_MAX;
  NetPut(1, &net);
  DbSf strategy;
  SfGet(&strategy);
  strategy.layerCost[header.layerCount + 1] = 255;
  SfPut(&strategy);
  // From here on the fields are set in the records themselves, past any check that a put call
  // makes.
  ConnGetPtr(route)->corner[1].layer = 255;  // no segment begins there
  ObsGetPtr(shape)->kind = 40;
  ObsGetPtr(shape)->clearance = INT32_MAX;
  ObsGetPtr(shape)->corner[0].layer = 255;

  ASSERT_EQ(DbSave("board.ZIB", 0), 1);
  ASSERT_EQ(DbLoadExtended("board.ZIB", 0), 1);
  EXPECT_EQ(ObsGetPtr(shape)->kind, 40);
  // The largest value need not come back exactly, but it must stay huge and not turn negative or
  // small.
  EXPECT_GT(NetGetPtr(1)->maxLength, 1 << 28);
  DeleteActiveDatabase();
}
