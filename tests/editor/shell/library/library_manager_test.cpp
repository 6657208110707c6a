/*
 * Drives the library window by messages and keys, with scripted answers to its boxes, then reads
 * back the files, the boxes and the active database. The fixture saves a board and a library and
 * binds the library in the profile; a test opens the window, chooses a footprint, edits it, and
 * saves or closes. Calls such as boardHeader and SymFind work on whichever database is active, so
 * the order of opening, choosing and changing windows decides whether they see the footprint or
 * the board. Another program's work is played by changing the files behind the window.
 */
#include "editor/shell/library/library_manager.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cstring>
#include <filesystem>
#include <functional>
#include <future>
#include <memory>
#include <string>

#include "editor/base/preferences.h"
#include "editor/sheets/window/grid.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/fatal_restart.h"
#include "editor/shell/frame/windows.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/own_files.h"
#include "platform/writers_turn.h"
#include "support/board.h"
#include "support/child.h"
#include "support/displays.h"
#include "support/editor_run.h"
#include "support/windows.h"
#include "zibdb.h"
#include "zibdb/database_visit.h"
#include "zibdb/scratch.h"

namespace script = platform::script;

namespace {

enum Control {
  kLibraries = 1000,
  kFootprints = 1001,
  kDelete = 1011,
  kCreate = 1012,
  kSaveAs = 1014
};

/// A board in the editor, and the library "parts.llb" bound to it.
class LibraryManager : public testing::Test {
 protected:
  // The board is noted and its bytes are kept before makeLibrary builds a second Board. Tests
  // compare saved_ with the file later to show that saving a footprint has left the board alone.
  LibraryManager() {
    board_ = std::make_unique<Board>("board.zib");
    board_->component("U1", {1000, 2000}).pad({100, 0});
    EXPECT_EQ(DbSave("board.zib", 0), 1);
    std::strcpy(LoadFilename, "board.zib");
    noteBoardDatabase();
    saved_ = contentOf("board.zib");
    bind(makeLibrary("parts.llb", 0));
  }
  ~LibraryManager() override { script::end(); }

  // The footprints are the same on each call, DIP8 with two pads and SOT23 with one. The nets N1,
  // N2 and so on merely make the file differ, so that a colleague's version can be told from the
  // fixture's.
  static std::string makeLibrary(const char* name, int nets) {
    {
      Board parts(name);
      parts.footprint("DIP8", {{0, 0}, {600, 0}});
      parts.footprint("SOT23", {{0, 0}});
      for (int i = 1; i <= nets; ++i) parts.net(("N" + std::to_string(i)).c_str());
      EXPECT_EQ(DbSave(name, 0), 1);
    }
    return platform::workingFolder() + "/" + name;
  }

  // Adds a library to the profile, keyed by its path; those bound before stay. A null value takes
  // an entry out, which is how "Everyday" goes here and how some tests drop parts.llb first.
  static void bind(const std::string& path) {
    LibManClose();
    char before[kPathSize];
    if (SwFindFile("footprints.llb", before)) USetProfileString("LIBRARY", "Everyday", nullptr);
    USetProfileString("LIBRARY", path.c_str(), path.c_str());
  }

  static void open() { ASSERT_EQ(UWindowCreate(kLibraryWindow, 0, 0), 1); }

  // The control's id travels in the low 16 bits and the notice above them, as WM_COMMAND has it.
  // settle then works off what the message has set going, so that the caller sees the outcome.
  static void press(int id, platform::Notice notice = platform::kClicked) {
    platform::sendMessage(LibManWindow(), platform::WM_COMMAND, id | notice << 16);
    script::settle();
  }

  /// Selects every library, then the footprint.
  static void choose(const char* footprint) {
    for (int i = 0; i < platform::entryCount(LibManWindow(), kLibraries); ++i)
      platform::setEntrySelected(LibManWindow(), kLibraries, i, true);
    // The footprints listed come from the selected libraries, so the notice has to be handled
    // before the footprint is looked up.
    press(kLibraries, platform::kChosen);
    const int entry = platform::findEntry(LibManWindow(), kFootprints, footprint, true);
    // A failing ASSERT leaves choose alone; the test that called it goes on.
    ASSERT_GE(entry, 0) << footprint;
    platform::selectEntry(LibManWindow(), kFootprints, entry);
    press(kFootprints, platform::kChosen);
  }

  // The text goes into the active database, though board_ is the board's object: with a footprint
  // chosen it lands in that footprint. Each call adds one text, which textsIn counts after a save.
  void editFootprint() { board_->text("edited", {0, 300}, 1); }

  static int command(int id) {
    const auto result = platform::sendMessage(ApplicWindow, platform::WM_COMMAND, id);
    script::settle();
    return static_cast<int>(result);
  }

  // Reads the file into a database of its own and deletes that again. The header is a copy, so the
  // count is still good after the deletion.
  static int textsIn(const char* library) {
    Board reader("reader");
    EXPECT_EQ(DbLoadExtended(library, 0), 1);
    const dbView header = boardHeader();
    DeleteActiveDatabase();
    return header.textCount;
  }

  static std::string lastBox() {
    return script::boxes().empty() ? "" : script::boxes().back().text;
  }

  // Members go in reverse order, so the board is given up while the frame still stands.
  TestFrame frame_;
  std::unique_ptr<Board> board_;
  std::string saved_;
};

}  // namespace

TEST_F(LibraryManager, SaveWritesTheLibraryAndNeverTheBoard) {
  open();
  choose("DIP8");
  ASSERT_TRUE(LibManUsesOwnDb());
  editFootprint();
  command(cmd::kSave);
  EXPECT_NE(std::string(Ui->block->status).find("Saved in"), std::string::npos);
  EXPECT_EQ(textsIn("parts.llb"), 1);
  EXPECT_EQ(contentOf("board.zib"), saved_);

  // Counted before closing, because a question whether to save would add a box.
  const size_t boxes = script::boxes().size();
  EXPECT_EQ(LibManClose(), 1);
  EXPECT_EQ(script::boxes().size(), boxes) << "nothing is left to save";
  EXPECT_EQ(GetActiveDatabase(), BoardDb);
  EXPECT_TRUE(CompFind("U1"));
}

TEST_F(LibraryManager, SavesKeepTheFootprintsOfVias) {
  // The library also lists a footprint by the name of padstack 1. Each of the three is edited and
  // saved in turn, and the three texts must add up in the file, so no save may lose an earlier
  // one.
  const std::string via = NameStr(ThruGetPtr(1)->name);
  open();
  for (const char* footprint : {"DIP8", "SOT23", via.c_str()}) {
    choose(footprint);
    editFootprint();
    command(cmd::kSave);
  }
  EXPECT_EQ(textsIn("parts.llb"), 3);
  choose(via.c_str());
  EXPECT_EQ(boardHeader().textCount, 1);
  LibManClose();
}

TEST_F(LibraryManager, SaveReplacesNoColleaguesWorkUnasked) {
  open();
  choose("DIP8");
  editFootprint();
  {
    // Building the colleague's library changes the active database; the visit brings the
    // footprint's back at the end of this block, before the save.
    const DatabaseVisit visit;
    makeLibrary("parts.llb", 1);
  }
  const std::string theirs = contentOf("parts.llb");
  command(cmd::kSave);  // and Enter
  EXPECT_NE(lastBox().find("Another program"), std::string::npos) << lastBox();
  EXPECT_TRUE(contentOf("parts.llb") == theirs);

  // Yes lets the footprint in. The second save must then ask nothing, since the file on disk is
  // the one this editor wrote; two edits make two texts.
  script::answer(platform::Answer::Yes);
  command(cmd::kSave);
  const size_t boxes = script::boxes().size();
  editFootprint();
  command(cmd::kSave);
  EXPECT_EQ(script::boxes().size(), boxes) << "its own work is no other's";
  EXPECT_EQ(textsIn("parts.llb"), 2);
}

/// Their editor has read the library, and is about to replace it.
TEST_F(LibraryManager, SaveAddsToWhatAColleagueSavesAtTheSameMoment) {
  open();
  const std::string before = contentOf("parts.llb");
  choose("SOT23");
  editFootprint();
  command(cmd::kSave);
  // Puts the file with the SOT23 text aside as the colleague's and brings back the one without it.
  // The file in place now has no text, and theirs.llb has one.
  std::filesystem::rename("parts.llb", "theirs.llb");
  std::ofstream("parts.llb", std::ios::binary) << before;
  choose("DIP8");
  editFootprint();

  // The turn is taken before the save starts, so the save has to wait until the colleague has put
  // the file in place and let go. Had it read the library before waiting, the SOT23 text would be
  // lost and one text would remain, not two.
  auto turn = std::make_unique<platform::WritersTurn>("parts.llb");
  const auto colleague = std::async(std::launch::async, [&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    std::filesystem::rename("theirs.llb", "parts.llb");
    turn.reset();
  });
  script::answer(platform::Answer::Yes);
  command(cmd::kSave);
  colleague.wait();
  EXPECT_EQ(textsIn("parts.llb"), 2);
}

TEST_F(LibraryManager, KeysOpenNoSheetThatTheMenusGrey) {
  open();
  choose("DIP8");
  for (const int key : {'C', 'W', 'F'}) {
    script::pressKey(activeWindow(), key, script::kShift);
    script::settle();
  }
  EXPECT_FALSE(windowOfKind(kComponentSheet));
  EXPECT_FALSE(windowOfKind(kSweepSheet));
  // This sheet does open, which shows that the keys arrive and that the other two were refused.
  EXPECT_TRUE(windowOfKind(kFootprintSheet));
}

TEST_F(LibraryManager, FootprintThatCannotBeSavedIsKept) {
  open();
  choose("DIP8");
  editFootprint();
  platform::removeFile("parts.llb");
  command(cmd::kSave);
  EXPECT_NE(lastBox().find("Unable to open library"), std::string::npos) << lastBox();

  EXPECT_EQ(LibManClose(), 0) << "to the question the answer is Yes, and saving fails again";
  script::answer(platform::Answer::Cancel);
  EXPECT_EQ(LibManClose(), 0) << "whoever closes the question decides nothing";
  // The command to open a board meets the same unsaved footprint, so the library window must still
  // be there afterwards with the text in it.
  command(cmd::kOpen);
  ASSERT_TRUE(LibManIsOpen());
  EXPECT_EQ(boardHeader().textCount, 1);
  script::answer(platform::Answer::No);
  EXPECT_EQ(LibManClose(), 1);
}

TEST_F(LibraryManager, DesignIsNoLibrary) {
  const std::string design = makeLibrary("design.zib", 2);
  const std::string before = contentOf(design);
  // Takes out the fixture's library, which has a SOT23 too, so that the footprint chosen below is
  // the one in the design.
  USetProfileString("LIBRARY", (platform::workingFolder() + "/parts.llb").c_str(), nullptr);
  bind(design);
  open();
  choose("SOT23");
  editFootprint();
  command(cmd::kSave);
  EXPECT_NE(lastBox().find("Cannot modify an existing Vantry design"), std::string::npos);
  press(kDelete);
  EXPECT_EQ(contentOf(design), before);
  script::answer(platform::Answer::No);
  LibManClose();
}

TEST_F(LibraryManager, RenamedFootprintReplacesAnotherOnlyWhenThePersonSaysSo) {
  open();
  choose("DIP8");
  const auto rename = [](const char* name) {
    const ScratchSym footprint;
    // The footprint being edited is number 1 in its database. Just the name changes, so its two
    // pads tell it from the SOT23 in the library, which has one.
    SymGet(1, footprint.get());
    footprint->name = NameCreate(name);
    SymPut(1, footprint.get());
  };
  const auto padsOf = [](const char* name) {
    Board reader("reader");
    EXPECT_EQ(DbLoadExtended("parts.llb", 0), 1);
    const int footprint = SymFind(name), pads = footprint ? SymPads(footprint) : 0;
    DeleteActiveDatabase();
    return pads;
  };
  rename("SOT23");
  script::answer(platform::Answer::No);
  command(cmd::kSave);
  EXPECT_EQ(lastBox().rfind("Replace existing 'SOT23'", 0), 0u) << lastBox();
  EXPECT_EQ(padsOf("SOT23"), 1);
  EXPECT_EQ(padsOf("DIP8"), 2);
  // This time the replacement goes through: SOT23 in the file now has the two pads of the former
  // DIP8, and the list has moved on to the new name.
  command(cmd::kSave);
  EXPECT_EQ(padsOf("SOT23"), 2);
  const int chosen = platform::selectedEntry(LibManWindow(), kFootprints);
  EXPECT_EQ(platform::entryText(LibManWindow(), kFootprints, chosen), "SOT23");
  LibManClose();
}

TEST_F(LibraryManager, CoversNoSheetThatOpensBesideIt) {
  open();
  choose("DIP8");
  script::pressKey(activeWindow(), 'F', script::kShift), script::settle();
  EXPECT_GE(platform::windowRect(windowOfKind(kFootprintSheet)).left,
            platform::windowRect(LibManWindow()).right);
  LibManClose();
}

namespace {

/// A footprint is changed, `end` happens to the editor, and the next one offers to go on.
class ChangedFootprint : public LibraryManager {
 protected:
  // The child leaves by _Exit, past all destructors, like an editor that is cut off. The parent's
  // own memory knows nothing of the edit, so what it finds in open() must come from the disk.
  // Status 7 shows that the child came through to its end.
  void expectToOutlive(const std::function<void()>& end) {
    const ChildResult run = inChild([&] {
      open();
      choose("DIP8");
      editFootprint();
      end();
      std::_Exit(7);
    });
    EXPECT_EQ(run.status, 7) << run.log;
    open();
    script::settle();
    EXPECT_NE(lastBox().find("before a footprint was saved"), std::string::npos) << lastBox();
    EXPECT_TRUE(SymFind("DIP8"));
    EXPECT_EQ(boardHeader().textCount, 1);
    EXPECT_TRUE(boardHeader().modified);

    script::answer(platform::Answer::No);  // to saving
    EXPECT_EQ(LibManClose(), 1);
    // Once the person has declined to save and the window is closed, the rescued copy must go, or
    // the next start would offer it again.
    EXPECT_FALSE(platform::fileExists(platform::personalFolder() + "/rescued/Backup0.llb"));
  }
};

}  // namespace

TEST_F(ChangedFootprint, OutlivesALogout) {
  expectToOutlive([] { saveOpenWork(); });
}

TEST_F(ChangedFootprint, OutlivesAKillOnceTheClockHasStruck) {
  expectToOutlive([] {
    {
      const DatabaseVisit visit;
      // The backup interval is set in the board's header, not in the footprint's; the visit ends
      // before the timer messages, so these find the footprint active again.
      SetActiveDatabase(BoardDb);
      changeHeader([](dbView& header) { header.backupMinutes = 1; });
    }
    platform::sendMessage(ApplicWindow, platform::WM_TIMER, 1);
    // Moving LastTick back lets the interval pass without a wait, so the second timer message
    // finds a backup due.
    LastTick -= 300'000;
    UserActive = 1;
    platform::sendMessage(ApplicWindow, platform::WM_TIMER, 1);
  });
}

TEST_F(LibraryManager, LibraryOfTheSuiteIsChangedInThePersonsOwnFolder) {
  const std::string shipped = platform::installationFolder() + "/shipped.llb";
  std::filesystem::copy("parts.llb", shipped);
  const std::string before = contentOf(shipped);
  USetProfileString("LIBRARY", here("parts.llb").c_str(), nullptr);
  bind("shipped.llb");
  open();
  choose("DIP8");
  editFootprint();
  choose("SOT23");  // and saves the other one
  EXPECT_EQ(platform::entryText(LibManWindow(), kFootprints,
                                platform::selectedEntry(LibManWindow(), kFootprints)),
            "SOT23");
  editFootprint();
  command(cmd::kSave);
  EXPECT_TRUE(contentOf(shipped) == before);
  EXPECT_EQ(textsIn((platform::personalFolder() + "/shipped.llb").c_str()), 2);
  // The personal copy takes the place of the shipped library in the list and does not stand beside
  // it. DIP8 chosen again comes with its text, so it is read from the copy.
  EXPECT_EQ(platform::entryCount(LibManWindow(), kLibraries), 1);
  choose("DIP8");
  EXPECT_EQ(boardHeader().textCount, 1);
  LibManClose();
}

// Two editors of one person have opened the library of the suite.
TEST_F(LibraryManager, ThePersonsOwnCopyOfAnotherEditorIsNotReplacedUnasked) {
  std::filesystem::copy("parts.llb", platform::installationFolder() + "/shipped.llb");
  USetProfileString("LIBRARY", here("parts.llb").c_str(), nullptr);
  bind("shipped.llb");
  open();
  choose("DIP8");
  const std::string own = platform::personalFolder() + "/shipped.llb";
  // The window has already read the shipped library when the other editor's copy appears in the
  // personal folder. The save would go to that very path, and has to ask first.
  std::filesystem::create_directories(platform::personalFolder());
  {
    const DatabaseVisit visit;
    std::filesystem::copy(makeLibrary("theirs.llb", 1), own);
  }
  const std::string theirs = contentOf(own);
  editFootprint();
  command(cmd::kSave);
  EXPECT_NE(lastBox().find("Another program"), std::string::npos) << lastBox();
  EXPECT_TRUE(contentOf(own) == theirs);
  script::answer(platform::Answer::No);
  LibManClose();
}

// A box comes up while the library's database is active, and the windows behind it are painted.
TEST_F(LibraryManager, FootprintStaysInSightBehindAQuestion) {
  open();
  choose("DIP8");
  const auto before = freshPictureOf(activeWindow());
  const DatabaseVisit visit;
  // The board plays the database that is active when the question comes up. Painted from it, the
  // window would show U1 and the picture would differ.
  ASSERT_EQ(DbLoadExtended("board.zib", 0), 1);
  {
    // While the pause lasts, painting finds the footprint's database; its end brings the visited
    // one back, as CompFind shows.
    const VisitPause question;
    EXPECT_TRUE(freshPictureOf(activeWindow()) == before);
  }
  EXPECT_TRUE(CompFind("U1"));
  DeleteActiveDatabase();
}

TEST_F(LibraryManager, FailedSaveTellsItsCause) {
  open();
  choose("DIP8");
  editFootprint();
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // Only the soft limit is lowered, because an ordinary process cannot raise its hard limit again.
  // A write beyond 1000 bytes then fails with EFBIG, whose text the box has to pass on. The old
  // limit returns before the checks, so that their output is not cut short.
  const rlimit small{1000, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  command(cmd::kSave);
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_NE(lastBox().find("parts.llb: File too large"), std::string::npos) << lastBox();
  EXPECT_EQ(boardHeader().textCount, 1);
  script::answer(platform::Answer::No);
  LibManClose();
}

TEST_F(LibraryManager, FormerPadstacksGoAndAFullLibraryIsTold) {
  const auto fill = [](const std::string& ending) {
    Board library("parts.llb");
    EXPECT_EQ(DbLoadExtended("parts.llb", 0), 1);
    while (boardHeader().padstackCount < kMaxPadstacks) {
      // ThruCreate raises padstackCount, so the count is also the number of the new padstack: with
      // 11 there before, the new one is 12 and its name starts with "12". Each round adds one,
      // which ends the loop.
      DbThru padstack = *ThruGetPtr(ThruCreate());
      padstack.name = NameCreate((std::to_string(boardHeader().padstackCount) + ending).c_str());
      ThruPut(boardHeader().padstackCount, &padstack);
    }
    EXPECT_EQ(DbSave("parts.llb", 0), 1);
    DeleteActiveDatabase();
  };
  const auto saveWithPadOf = [](int size) {
    const ScratchSym footprint;
    SymGet(1, footprint.get());
    int16_t& own = footprint->pad[1].padstack;
    // Numbers up to viaPadstackCount belong to vias, so a pad that uses one gets a padstack of its
    // own before the size is changed. own is a reference into the footprint, and SymPut therefore
    // stores the new number as well.
    if (own <= boardHeader().viaPadstackCount) own = int16_t(ThruCreate());
    DbThru padstack = *ThruGetPtr(own);
    padstack.level[1] = {size, size, size, size, 0, kShapeRound, 0, 0};
    ThruPut(own, &padstack);
    SymPut(1, footprint.get());
    setBoardModified(true);
    command(cmd::kSave);
  };
  const auto ownPadstacks = [] {
    Board reader("reader");
    EXPECT_EQ(DbLoadExtended("parts.llb", 0), 1);
    const int count = boardHeader().padstackCount - boardHeader().viaPadstackCount;
    DeleteActiveDatabase();
    return count;
  };
  fill("_1_1");  // as former saves have left them
  open();
  choose("DIP8");
  // The library is full at the start, so each save has to make room. Three sizes saved one after
  // another must leave one own padstack, not three.
  for (const int size : {100, 200, 300}) saveWithPadOf(size);
  EXPECT_EQ(lastBox(), "");
  EXPECT_EQ(ownPadstacks(), 1);

  LibManClose();
  // The library is full again, but here none of its padstacks gives way, so the save is refused.
  fill("");
  open();
  choose("SOT23");
  saveWithPadOf(400);
  EXPECT_NE(lastBox().find("no room for more"), std::string::npos) << lastBox();
  script::answer(platform::Answer::No);
  LibManClose();
}

TEST_F(LibraryManager, NewFootprintGoesIntoTheLibraryThatIsChosen) {
  open();
  // The steps have to be in place before press brings up the dialog. The name given as sop8 is
  // listed as SOP8 afterwards.
  script::dialog("set 1020 sop8, click 1");
  press(kCreate);
  script::dialog("choose 1022 1, click 1");
  press(kSaveAs);
  EXPECT_EQ(script::faults(), std::vector<std::string>{});
  choose("SOP8");
  EXPECT_TRUE(SymFind("SOP8"));
  press(kDelete);
  EXPECT_LT(platform::findEntry(LibManWindow(), kFootprints, "SOP8", true), 0);
  EXPECT_GE(platform::findEntry(LibManWindow(), kFootprints, "DIP8", true), 0);
  LibManClose();
}

TEST_F(LibraryManager, WhatIsDrawnBelongsToTheFootprint) {
  open();
  script::dialog("set 1020 sop8, click 1");
  press(kCreate);
  const int texts = header().textCount, obstacles = header().obstacleCount;
  const auto click = [](int x, int y) {
    script::moveMouse(Ui->block->window, {x, y});
    script::click(Ui->block->window, {x, y});
    script::settle();
  };
  script::dialog("set 51829 Hello, click 31340");
  // The text is set down by its click, while the obstacle is merely begun by its own. It is not
  // counted in the header yet, so it is read through AltGet under the number it would get, one
  // past the count.
  command(cmd::kNewText), click(100, 100);
  command(cmd::kNewObstacle), click(60, 60);
  ASSERT_EQ(header().textCount, texts + 1);
  const ScratchObs begun;
  ASSERT_TRUE(AltGet(kKindObstacle, obstacles + 1, begun.get()));
  EXPECT_EQ(begun->owner, CompGetPtr(1)->footprint);
  command(IDM_LET_GO);

  // The second way to a new text, from the sheet and without a click, must give it the same owner.
  command(kTextSheet), EditDeselectAll();
  script::dialog("set 51829 Hello, click 31340");
  command(cmd::kNewItem);
  ASSERT_EQ(header().textCount, texts + 2);
  for (const int id : {texts + 1, texts + 2}) {
    DbText text;
    TextGet(id, &text);
    EXPECT_EQ(text.owner, CompGetPtr(1)->footprint);
  }
}

TEST_F(LibraryManager, TellsOfDrawingOnLayersThatOnlyTheLibraryHas) {
  {
    Board parts("own.llb");
    const int id = LevCreate();
    // LevGetPtr counts layers from 0, LevCreate and LevPut from 1, hence id - 1 here and id below.
    DbLev layer = *LevGetPtr(id - 1);
    layer.name = layer.nickname = layer.libraryName = NameCreate("COURTYARD");
    LevPut(id, &layer);
    parts.obstacle({{0, 0}, {600, 0}}, parts.footprint("PLAIN", {{0, 0}}), kObsComponentOutline, 1);
    parts.obstacle({{0, 0}, {600, 0}}, parts.footprint("OWN", {{0, 0}}), kObsComponentOutline, id);
    ASSERT_EQ(DbSave("own.llb", 0), 1);
  }
  bind(here("own.llb"));
  open();
  choose("PLAIN");
  EXPECT_EQ(lastBox(), "");
  choose("OWN");
  EXPECT_NE(lastBox().find("'OWN' has drawing on layers"), std::string::npos);
}

TEST_F(LibraryManager, GridDoubledForChecksStaysTheBoardsOwn) {
  const int grid = header().routingGrid;
  toggleGridDoubling();
  open();
  const int gridOfFootprint = header().routingGrid;
  script::dialog("click 2");
  command(cmd::kSystemSettings);
  EXPECT_EQ(header().routingGrid, gridOfFootprint);
  EXPECT_EQ(LibManClose(), 1);
  // Back on the board, the grid is as the toggle left it: twice the first value while gridDoubled
  // holds, otherwise the first value.
  EXPECT_EQ(header().routingGrid, gridDoubled ? 2 * grid : grid);
}

TEST_F(LibraryManager, UnitAndGridsGoOnToTheNextFootprint) {
  const auto workIn = [](const std::string& grid) {
    const std::string everywhere = "set 50381 " + grid + ", set 50321 " + grid;
    script::dialog("click 57935, " + everywhere + ", click 31340");  // in millimetres
    command(cmd::kSystemSettings);
  };
  const auto grid = [] { return std::string(UiUnitsFromBase(header().placementGridX)); };
  const dbView ofBoard = header();
  open();
  choose("DIP8"), workIn("0.5");
  choose("SOT23");
  EXPECT_EQ(lastBox(), "") << "nobody has changed the footprint";
  EXPECT_EQ(grid(), "0.5");

  // Now there is a real change, and No drops it, yet the grid of 5 still goes on to DIP8. It even
  // outlives the deletion of that footprint, and the board gets its own unit and grid back on
  // closing.
  editFootprint(), workIn("5");
  script::answer(platform::Answer::No), choose("DIP8");
  EXPECT_EQ(lastBox(), "Save changes to 'SOT23'?");
  EXPECT_EQ(grid(), "5");
  press(kDelete), choose("SOT23");
  EXPECT_EQ(grid(), "5");
  EXPECT_EQ(LibManClose(), 1);
  EXPECT_EQ(header().placementGridX, ofBoard.placementGridX);
  EXPECT_EQ(header().displayUnit, ofBoard.displayUnit);
}

TEST_F(LibraryManager, SmallestTrueWidthIsAsLongInEveryUnit) {
  constexpr int kWidth = 600;
  const double inches = kWidth * header().baseUnitInches;
  prefs.minTrueWidth = kWidth;
  open();
  script::dialog("set 1020 sop8, click 1025, click 1");
  press(kCreate);
  ASSERT_TRUE(header().flags & kBoardMetric);
  // The preference counts base units, and these differ in a metric footprint, so its number has to
  // change for the length to stay. Rounding to whole units may cost up to one of them. Closing
  // must bring back exactly 600, with no rounding left over.
  EXPECT_NEAR(prefs.minTrueWidth * header().baseUnitInches, inches, header().baseUnitInches);
  script::answer(platform::Answer::No);
  EXPECT_EQ(LibManClose(), 1);
  EXPECT_EQ(prefs.minTrueWidth, kWidth);
}

TEST_F(LibraryManager, DatabaseFollowsTheWindowInFront) {
  open();
  choose("DIP8");
  editFootprint();
  ASSERT_EQ(UWindowCreate(kDesignWindow, 0, 0), 1);
  script::settle();
  EXPECT_FALSE(LibManUsesOwnDb());
  EXPECT_FALSE(platform::isVisible(LibManWindow()));
  EXPECT_EQ(GetActiveDatabase(), BoardDb);

  open();
  script::settle();
  EXPECT_TRUE(LibManUsesOwnDb());
  EXPECT_TRUE(platform::isVisible(LibManWindow()));
  EXPECT_TRUE(SymFind("DIP8"));

  // The answers are used in the order given, so the one to closing has to come first.
  script::answer(platform::Answer::Ok);  // to close
  script::answer(platform::Answer::No);  // to save
  platform::sendMessage(activeWindow(), platform::WM_CLOSE);
  script::settle();
  EXPECT_FALSE(LibManIsOpen());
  ASSERT_TRUE(activeWindow());
  EXPECT_EQ(WinBlockOf(activeWindow())->record.kind, kDesignWindow);
  EXPECT_EQ(textsIn("parts.llb"), 0);
}

TEST_F(LibraryManager, ViewDesignLeavesTheDesignInFront) {
  open();
  UWindowCreate(kDesignWindow, 0, 0), script::settle();
  // The design is already in front when the command comes; it must stay there, and the library
  // stays open behind it.
  command(kDesignWindow);
  ASSERT_TRUE(activeWindow());
  EXPECT_EQ(WinBlockOf(activeWindow())->record.kind, kDesignWindow);
  EXPECT_FALSE(platform::isMinimised(activeWindow()));
  EXPECT_TRUE(LibManIsOpen());
}

TEST_F(LibraryManager, ItIsClosedAndNotTheBoardBehindTheSheetsOfAFootprint) {
  // The unary plus makes plain ints of the constants, so that the list has one type.
  for (const int way : {+cmd::kClose, +kDesignWindow}) {
    open();
    choose("DIP8");
    editFootprint();
    command(kPadstackSheet);
    script::answer(platform::Answer::Ok);  // to close
    script::answer(platform::Answer::No);  // to save
    command(way);
    EXPECT_FALSE(LibManIsOpen());
    EXPECT_TRUE(CompFind("U1"));
    EXPECT_EQ(WinBlockOf(activeWindow())->record.kind, kDesignWindow);
  }
}

TEST_F(LibraryManager, MakesWayForSheetsThatOnlyBoardsHave) {
  for (const int sheet : {+kNetSheet, +kLayerSheet, +kTextSheet}) command(sheet);
  open();
  choose("DIP8");
  editFootprint();
  const int ofFootprint = GetActiveDatabase();
  // Brings the open sheet of that kind to the front and tells which database is active then.
  const auto databaseBehind = [](int sheet) {
    platform::activateChildFrame(windowOfKind(sheet)), script::settle();
    return GetActiveDatabase();
  };
  const auto closeFront = [] {
    platform::sendMessage(activeWindow(), platform::WM_CLOSE), script::settle();
    return WinBlockOf(activeWindow())->record.kind;
  };
  // Footprints have texts but no nets. The text sheet therefore shows the footprint, while the net
  // sheet brings the board back and minimises the library window; going back to the texts restores
  // that window without putting it in front.
  EXPECT_EQ(databaseBehind(kTextSheet), ofFootprint);
  EXPECT_EQ(databaseBehind(kNetSheet), BoardDb);
  EXPECT_TRUE(platform::isMinimised(windowOfKind(kLibraryWindow)));
  EXPECT_EQ(databaseBehind(kTextSheet), ofFootprint);
  EXPECT_FALSE(platform::isMinimised(windowOfKind(kLibraryWindow)));
  EXPECT_EQ(WinBlockOf(activeWindow())->record.kind, kTextSheet);
  platform::destroyWindow(windowOfKind(kTextSheet));

  EXPECT_EQ(databaseBehind(kNetSheet), BoardDb);
  command(kObstacleSheet);
  EXPECT_EQ(GetActiveDatabase(), ofFootprint) << "in a sheet that was not open yet";
  platform::destroyWindow(windowOfKind(kObstacleSheet));
  for (const int sheet : {+kNetSheet, +kLayerSheet}) EXPECT_EQ(databaseBehind(sheet), BoardDb);
  // With the layer sheet closed, the library window comes forward and not the net sheet, so the
  // save that follows works on the footprint.
  EXPECT_EQ(closeFront(), kLibraryWindow);
  EXPECT_EQ(GetActiveDatabase(), ofFootprint);
  command(cmd::kSave);
  EXPECT_TRUE(contentOf("board.zib") == saved_);
  EXPECT_EQ(textsIn("parts.llb"), 1);
}

// The design takes the whole frame, and the library window its place.
TEST_F(LibraryManager, BesideTheSchematicItStillShowsTheFootprint) {
  UWindowCreate(kDesignWindow, 0, 0), script::settle();
  command(cmd::kBesideSchematic);
  open(), script::settle();
  choose("DIP8");
  for (int time = 0; time < 2; ++time) {
    command(cmd::kBesideSchematic);
    EXPECT_EQ(WinBlockOf(activeWindow())->record.kind, kLibraryWindow);
    EXPECT_TRUE(platform::isMinimised(windowOfKind(kDesignWindow)));
    EXPECT_TRUE(SymFind("DIP8"));
  }
}

TEST_F(LibraryManager, AnotherFootprintIsChosenWhileASheetIsInFront) {
  open();
  choose("DIP8");
  command(kFootprintSheet);
  const size_t boxes = script::boxes().size();
  choose("SOT23");
  EXPECT_EQ(script::boxes().size(), boxes) << lastBox();
  EXPECT_TRUE(SymFind("SOT23"));
}

TEST_F(LibraryManager, ACommandRightAfterAChangeOfWindowsWorksOnTheirBoard) {
  for (const int kind : {kDesignWindow, kLibraryWindow})
    ASSERT_EQ(UWindowCreate(kind, 0, 0), 1), script::settle();
  choose("DIP8");
  // Unlike the windows above, this one is not followed by settle: the command comes before waiting
  // messages are worked off, and must find the board active all the same.
  ASSERT_EQ(UWindowCreate(kDesignWindow, 0, 0), 1);
  script::dialog("click 31340");
  command(cmd::kProperties);
  EXPECT_EQ(script::dialogs().size(), 1u);
  EXPECT_EQ(GetActiveDatabase(), BoardDb);
}

// The desktop asks at any time, and another program may stop the logout.
TEST_F(LibraryManager, ADialogGoesOnAfterALogoutThatWasStopped) {
  open();
  script::dialog("set 1020 sop8, click 1");
  press(kCreate);
  // Posted and not sent, so it waits in the queue and can arrive while the next command's dialog
  // is up.
  platform::postMessage(ApplicWindow, platform::WM_QUERYENDSESSION);
  script::dialog("set 51829 Hello, click 31340");
  command(cmd::kNewText);
  EXPECT_TRUE(LibManIsOpen());
  EXPECT_GT(AltGetDepth(), 0) << "the text in the hand";
}

TEST(LibraryManagerOnAnotherDisplay, HasRoomForItsLargerLetters) {
  useTwoDisplays();
  saveBoard("b.zib");
  startEditor("b.zib");
  send(cmd::kLibraryManager), script::settle();
  const int width = platform::windowRect(LibManWindow()).width();
  platform::restoreWindow(ApplicWindow);
  // The frame moves over to the second display, where the library window has to become twice as
  // wide, say 600 instead of 300.
  platform::moveWindow(ApplicWindow, {2100, 100, 3300, 900}), script::settle();
  EXPECT_EQ(platform::windowRect(LibManWindow()).width(), 2 * width);
  script::end();
}
