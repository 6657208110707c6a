// Messages from other programs, and the record of commands that one reads afterwards.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "editor/shell/commands.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/message_loop.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/shell/settings/options.h"
#include "support/child.h"
#include "support/editor_run.h"
#include "zibdb/database_visit.h"

namespace script = platform::script;

TEST(PartnerPrograms, BoardTheyWroteIsOpenedWhenThePersonWantsIt) {
  saveBoard("board.zib", 1);
  saveBoard("merged.zib", 2);
  startEditor("board.zib");

  // None of these three messages may bring up a box: the first names a file that does not exist,
  // the second has another message number, and the third arrives between AltPush and AltPop.
  PartnerMessage(kBoardWritten, here("missing.zib").c_str());
  PartnerMessage(3, here("merged.zib").c_str());
  AltPush();
  PartnerMessage(kBoardWritten, here("merged.zib").c_str());
  AltPop(0);
  EXPECT_TRUE(script::boxes().empty());

  // The checks at the head of each round see what the round before left behind. After No, the
  // second round must still find board.zib open with its one component; the effect of Yes is
  // checked after the loop.
  for (const auto answer : {platform::Answer::No, platform::Answer::Yes}) {
    EXPECT_EQ(header().componentCount, 1);
    EXPECT_EQ(LoadFilename, here("board.zib"));
    // The answer is laid ready first, because the question comes up and is answered within
    // PartnerMessage.
    script::answer(answer);
    PartnerMessage(kBoardWritten, here("merged.zib").c_str());
    for (const std::string& told : {std::string("ostrel"), here("merged.zib"), here("board.zib")})
      EXPECT_NE(script::boxes().back().text.find(told), std::string::npos) << told;
  }
  EXPECT_EQ(header().componentCount, 2);
  EXPECT_EQ(LoadFilename, here("merged.zib"));
  EXPECT_EQ(script::boxes().size(), 2u);
}

TEST(PartnerPrograms, TheOpenBoardTakesUpWhatWasMergedIntoIt) {
  saveBoard("board.zib", 1);
  startEditor("board.zib");
  std::filesystem::create_symlink("board.zib", "link.zib");
  // Rewrites board.zib with the given number of components, reports it under the given name and
  // returns how many the open board has afterwards. The inner braces end the visit before the
  // message goes out, so the editor handles it outside the visit.
  const auto merge = [](int components, const char* name = "board.zib") {
    {
      const DatabaseVisit visit;
      saveBoard("board.zib", components);
    }
    PartnerMessage(kBoardWritten, here(name).c_str());
    return int{header().componentCount};
  };
  // The link leads to the open file, so its four components are taken up without a question, and
  // the board keeps the name board.zib rather than the link's.
  EXPECT_EQ(merge(4, "link.zib"), 4);
  EXPECT_EQ(LoadFilename, here("board.zib"));
  EXPECT_EQ(merge(2), 2);
  EXPECT_TRUE(script::boxes().empty());

  // From here the open board has unsaved changes, so a merge asks first. With no answer prepared,
  // the board stays at two components although the file now holds three; only the Yes below brings
  // in the third.
  setBoardModified(true);
  EXPECT_EQ(merge(3), 2) << "who is typing has pressed Enter";
  EXPECT_TRUE(isBoardModified());
  script::answer(platform::Answer::Yes);
  EXPECT_EQ(merge(3), 3);
  ASSERT_EQ(script::boxes().size(), 3u);
  // The last box names the file in which the replaced board with its two components was put aside.
  const std::string& told = script::boxes().back().text;
  EXPECT_NE(told.find(here("Backup0.zib")), told.npos) << told;

  // Opening the backup brings back the two components, yet saving goes to board.zib, and the
  // backup is gone once its content is there.
  script::files({here("Backup0.zib")}), send(cmd::kOpen);
  EXPECT_EQ(header().componentCount, 2);
  script::answer(platform::Answer::Yes), send(cmd::kSave);  // in place of what was merged
  EXPECT_EQ(CurrentBoardName, here("board.zib"));
  EXPECT_FALSE(std::filesystem::exists("Backup0.zib"));
}

TEST(PartnerPrograms, WhatAMergeHasPutAsideIsNamedByTheNextEditorToo) {
  saveBoard("board.zib", 1), saveBoard("merged.zib", 2);
  // The first editor lives and ends in a child process, so the second one below can learn of the
  // backup only from what is on disk.
  inChild([] {
    startEditor("board.zib");
    setBoardModified(true);
    std::filesystem::rename("merged.zib", "board.zib");
    script::answer(platform::Answer::Yes);
    PartnerMessage(kBoardWritten, here("board.zib").c_str());
    // Another change, a backup command and an exit without saving follow the merge. None of them
    // may make the next editor forget Backup0.zib.
    setBoardModified(true), send(cmd::kBackup);
    script::answer(platform::Answer::No), send(cmd::kExit);  // not to be saved
    std::_Exit(0);
  });
  startEditor("board.zib");
  ASSERT_EQ(script::boxes().size(), 1u);
  const std::string& told = script::boxes()[0].text;
  EXPECT_TRUE(told.ends_with("lies in\n" + here("Backup0.zib"))) << told;
}

TEST(PartnerPrograms, WhatTheyWroteWaitsForAFreeHand) {
  saveBoard("board.zib", 1);
  startEditor("board.zib");
  // Reports a merge between AltPush and AltPop and checks that even an explicit read leaves it
  // waiting. It returns without reading again, so the caller decides what happens before the
  // message is taken up.
  const auto mergeWhileHolding = [](int components) {
    AltPush();
    {
      const DatabaseVisit visit;
      saveBoard("board.zib", components);
    }
    PartnerMessage(kBoardWritten, here("board.zib").c_str());
    readProgramMessages();
    EXPECT_NE(header().componentCount, components);
    AltPop(0);
  };
  mergeWhileHolding(2);
  readProgramMessages();
  EXPECT_EQ(header().componentCount, 2);

  // The file now holds three components and the open board two. Saving puts the two back into the
  // file before the waiting message is read, so that read must neither change the board nor ask
  // anything.
  mergeWhileHolding(3);
  script::answer(platform::Answer::Yes);  // the board replaces the merged one
  EXPECT_EQ(FileSave(0, 0, 0), 1);
  const size_t boxes = script::boxes().size();
  readProgramMessages();
  EXPECT_EQ(header().componentCount, 2);
  EXPECT_EQ(script::boxes().size(), boxes);
}

TEST(PartnerPrograms, WhatTheyWroteWaitsForTheEndOfTheLibraryManager) {
  saveBoard("board.zib", 1);
  startEditor("board.zib");
  ASSERT_EQ(UWindowCreate(kLibraryWindow, 0, 0), 1);
  {
    const DatabaseVisit visit;
    saveBoard("board.zib", 2);
  }
  PartnerMessage(kBoardWritten, here("board.zib").c_str());
  // Reading while the manager is open must not use the message up: the first read after
  // LibManClose still has to find it and load the second component.
  script::settle(), readProgramMessages();
  EXPECT_TRUE(LibManIsOpen());
  ASSERT_EQ(LibManClose(), 1);
  readProgramMessages();
  EXPECT_EQ(header().componentCount, 2);
}

TEST(PartnerPrograms, AnEditorWithoutABoardOpensWhatTheyWrote) {
  saveBoard("merged.zib", 2);
  startEditor("");
  // Boxes are counted from here, so that those shown during the start do not matter. With no board
  // open there is nothing to replace, and no question is expected.
  const size_t boxes = script::boxes().size();
  PartnerMessage(kBoardWritten, here("merged.zib").c_str());
  EXPECT_EQ(header().componentCount, 2);
  EXPECT_EQ(script::boxes().size(), boxes);
}

TEST(PartnerPrograms, ANameTooLongForAnyFileIsIgnored) {
  // Each round adds 101 characters until the path has at least 600. Every folder name stays within
  // the 255 bytes that Linux file systems commonly allow, so the file can really be created.
  std::string path = here("");
  while (path.size() < 600) path += std::string(100, 'd') + "/";
  std::filesystem::create_directories(path);
  std::ofstream(path + "n.znl") << "netlist";
  saveBoard("board.zib");
  startEditor("board.zib");
  EXPECT_EQ(PartnerMessage(kNetlistWritten, (path + "n.znl").c_str()), 0);
  script::settle();
}

TEST(PartnerPrograms, ReachARunningEditorThroughItsSocket) {
  saveBoard("board.zib", 1);
  saveBoard("merged.zib", 2);
  const ChildResult run = inChild([] {
    startEditor("board.zib");
    script::answer(platform::Answer::Yes);
    // A process of its own sends the message, and inChild returns only when that process has
    // ended, so the broadcast is over before the editor's loop starts.
    inChild([] { BroadcastAtom(kBoardWritten, here("merged.zib").c_str()); });
    // The busy step runs whenever no message is waiting and looks for the second component. Status
    // 7 can therefore only come from a board that was loaded through the loop.
    Mode.busy = [] {
      if (header().componentCount == 2) std::_Exit(7);
    };
    runMessageLoop();
  });
  EXPECT_EQ(run.status, 7);
}

TEST(PartnerPrograms, BoardThatCannotBeReadLeavesTheOpenOneItsFile) {
  saveBoard("board.zib", 1);
  std::ofstream("broken.zib") << "no board";
  startEditor("board.zib");
  PartnerMessage(kBoardWritten, here("broken.zib").c_str());
  EXPECT_EQ(header().componentCount, 1);

  // Saving after the failed load shows which file the board still belongs to: broken.zib must keep
  // its text.
  EXPECT_EQ(FileSave(0, 0, 0), 1);
  EXPECT_EQ(contentOf("broken.zib"), "no board");
}

TEST(PartnerPrograms, SchematicSelectsOnlyInBoardsThatCameFromIt) {
  Board board;
  const int part = board.component("U1", {1000, 2000}).pad({100, 0});
  DbNet net;
  NetGet(board.net("GND"), &net);
  const std::string partId = std::to_string(CompGetPtr(part)->uid);
  const std::string netId = std::to_string(net.uid);
  // The id is valid, but the board does not have the link value set below, so the probe must
  // return 0. The same call returns 1 once the value is stored.
  EXPECT_EQ(ZorvaProbe(1, partId.c_str()), 0);

  DbAttr link;
  AttrGet(kAttrSchematicLink, kDesign, 100, 0, &link);
  link.value = 101;
  AttrPut(&link);
  EXPECT_EQ(ZorvaProbe(1, partId.c_str()), 1);
  EXPECT_EQ(ZorvaProbe(0, netId.c_str()), 1);
  EXPECT_EQ(ZorvaProbe(3, partId.c_str()), 0);
  EXPECT_EQ(ZorvaProbe(1, "12345"), 0);

  // This attribute gives the part a second id. The probe for 12345 failed just above and must now
  // succeed, although the part's own uid has not changed.
  DbAttr former{};
  former.key = 26;
  former.majorKind = kKindComponent;
  former.majorId = static_cast<int16_t>(part);
  former.value = 12345;
  AttrPut(&former);
  EXPECT_EQ(ZorvaProbe(1, "12345"), 1);
}

TEST(CommandRecorder, WritesEachCommandWithItsText) {
  ASSERT_EQ(RecorderOpen("TEST.REC"), 1);
  // Three commands go in and two lines come out: the mouse move is left out, the save is followed
  // by its menu text, and the drag has a number only. The open command comes after RecorderClose
  // and leaves no trace.
  for (const int command : {int{IDM_MOUSE_MOVE}, int{cmd::kSave}, int{IDM_START_DRAG_ALT}})
    RecorderMenu(command);
  RecorderClose();
  RecorderMenu(cmd::kOpen);
  EXPECT_EQ(contentOf("TEST.REC"),
            std::string("Menu(30136) ; ") + LangStr(cmd::kSave) + "\nMenu(30015)\n");
}
