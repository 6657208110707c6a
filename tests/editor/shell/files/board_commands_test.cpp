// The File menu from the command to the disk, with the answers that a person gives.
#include "editor/shell/files/board_commands.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>

#include "editor/sheets/query/query.h"
#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "editor/shell/files/board_file.h"
#include "platform/own_files.h"
#include "support/copper.h"
#include "support/editor_run.h"
#include "zibdb.h"
#include "zibdb/database_visit.h"

namespace fs = std::filesystem;
namespace script = platform::script;
using platform::Answer;

namespace {

/// Every record of a file but its header, as a number that stands for its bytes.
std::vector<size_t> recordsIn(const char* path) {
  // Two saves of one board compare equal even if their headers differ, because the header is left
  // out. The order of the records counts.
  std::vector<size_t> records;
  const auto record = std::make_unique<char[]>(kMaxRecordSize);
  EXPECT_EQ(DbFileOpen(path, 'r'), 1);
  // DbRead() replaces `kind` with that of the record it has read. The first value only lets the
  // loop begin, and the end record is still added before the loop stops.
  for (int kind = kKindFileTag; kind != kKindFileEnd && kind != 0;) {
    const int length = DbRead(&kind, record.get());
    if (kind != kKindHeader)
      records.push_back(std::hash<std::string_view>{}({record.get(), size_t(length)}));
  }
  DbFileClose('r');
  return records;
}

std::string title() { return platform::windowTitle(ApplicWindow); }

/// As a tool does when its edit is done.
void draw() {
  // The tests count on this to leave the board modified. The line keeps its default first corner
  // and gets a second one at x = 5000.
  const int id = ObsCreate();
  DbObs line;
  DbDefault(kKindObstacle, &line, id);
  line.layer = 1;
  line.cornerCount = 2;
  line.corner[1].x = 5000;
  ObsPut(id, &line);
}

/// Another program does.
void saveMeanwhile(const char* path, int components) {
  // The visit lasts until the function returns and so spans the whole of saveBoard(). The board
  // that the editor has open is still there afterwards, with its edits.
  const DatabaseVisit visit;
  saveBoard(path, components);
}

int componentsIn(const std::string& path) {
  // A file that is missing or cannot be loaded gives -1, which the cases use for "no such file".
  dbView saved{};
  return DbLoadHeader(path.c_str(), &saved) == 1 ? saved.componentCount : -1;
}

/// As on a disk that is full.
void allowFilesOf(rlim_t bytes) {
  // Only the soft limit changes, and a process may raise that again as far as the hard one. It
  // holds for every file the process writes, so a test has to lift it before it writes anything
  // else.
  rlimit limit;
  getrlimit(RLIMIT_FSIZE, &limit);
  limit.rlim_cur = bytes;
  setrlimit(RLIMIT_FSIZE, &limit);
}

std::string lastBox() { return script::boxes().empty() ? "" : script::boxes().back().text; }

}  // namespace

TEST(BoardCommands, WhatOthersHaveWrittenIsReplacedOnlyWhenThePersonSaysSo) {
  struct Case {
    Answer answer;
    int inFile, elsewhere;  ///< components
    bool isStillChanged;
  };
  // The open board has one component and the other program's has three, so the count in a file
  // tells whose work it holds. No keeps both, the own one in board-2.zib. Yes replaces the
  // other's, and Cancel writes nothing.
  saveBoard("board.zib");
  startEditor("board.zib");
  for (const Case& c : {Case{Answer::No, 3, 1, false}, Case{Answer::Yes, 1, -1, false},
                        Case{Answer::Cancel, 3, -1, true}}) {
    SCOPED_TRACE(int(c.answer));
    saveMeanwhile("board.zib", 1);
    fs::remove("board-2.zib");
    // With the mark cleared, the Open below does not stop to offer saving.
    setBoardModified(false);
    script::files({here("board.zib")}), send(cmd::kOpen);
    draw();
    saveMeanwhile("board.zib", 3);
    script::answer(c.answer);
    // After No comes a question for a file name. The empty answer accepts the name on offer, which
    // is board-2.zib.
    if (c.answer == Answer::No) script::files({""});  // as it is offered
    send(cmd::kSave);
    EXPECT_TRUE(lastBox().find("Another program has written") != std::string::npos) << lastBox();
    EXPECT_EQ(componentsIn("board.zib"), c.inFile);
    EXPECT_EQ(componentsIn("board-2.zib"), c.elsewhere);
    EXPECT_EQ(isBoardModified(), c.isStillChanged);

    // After a save, the file as the editor wrote it is the state to compare with. A second save
    // must not take it for another program's work. After Cancel nothing was saved, so that round
    // does not save again.
    const size_t asked = script::boxes().size();
    draw();
    if (!c.isStillChanged) send(cmd::kSave);
    EXPECT_EQ(script::boxes().size(), asked) << "its own work is no other's";
  }
}

TEST(BoardCommands, WhoLeavesIsToldOfWhatOthersHaveWritten) {
  saveBoard("board.zib");
  startEditor("board.zib");
  draw();
  saveMeanwhile("board.zib", 3);
  // One scripted answer serves the offer to save. The warning that follows gets the default, and
  // so does the file name, which leads to board-2.zib.
  script::answer(Answer::Yes);  // to saving; then Enter, and Enter
  script::files({""}), send(cmd::kExit);
  EXPECT_NE(lastBox().find("Another program has written"), std::string::npos) << lastBox();
  // The other program's three components stay in place, and the own board goes to the file beside
  // it.
  EXPECT_EQ(componentsIn("board.zib"), 3);
  EXPECT_EQ(componentsIn("board-2.zib"), 1);
}

TEST(BoardCommands, BoardMarkedAsReadOnlyIsSavedUnderAnotherName) {
  saveBoard("board.zib");
  markReadOnly("board.zib");
  // Kept to show at the end that the marked file has not changed by a single byte.
  const std::string before = contentOf("board.zib");
  startEditor("board.zib");
  // The undo file is nobody's new board, and what it brings back is still from the marked one.
  AltPushUndoFile(0), draw(), AltPopUndoFile();
  // Going through the undo file writes and loads a board, but neither step may bring up the
  // message about a read-only one.
  EXPECT_EQ(lastBox(), "");
  send(cmd::kUndo);
  draw();
  // Save has to refuse even after an undo: the board brought back still belongs to the marked
  // file. The edit stays unsaved.
  send(cmd::kSave);
  EXPECT_NE(lastBox().find("save it in another place"), std::string::npos) << lastBox();
  EXPECT_TRUE(isBoardModified());

  script::files({here("mine.zib")});
  send(cmd::kSaveAs);
  EXPECT_NE(lastBox().find("read-only"), std::string::npos) << lastBox();
  EXPECT_EQ(componentsIn("mine.zib"), 1);
  EXPECT_FALSE(isBoardModified());
  EXPECT_TRUE(contentOf("board.zib") == before);

  // From here on the board belongs to mine.zib, so a plain Save goes through without a word.
  const size_t boxes = script::boxes().size();
  draw(), send(cmd::kSave);
  EXPECT_EQ(script::boxes().size(), boxes) << lastBox();
  EXPECT_FALSE(isBoardModified());
}

// Both boards have a component 1. A query that kept only kind and number would go on to show the
// new board's part as if it had been asked for.
TEST(BoardCommands, QueryWindowForgetsTheObjectOfTheFormerBoard) {
  for (const char* board : {"first.zib", "second.zib"}) saveBoard(board);
  startEditor("first.zib");
  send(kQueryWindow);
  SendProbe(kKindComponent, 1, 0, 0);
  EXPECT_NE(queryText(), "");
  script::files({here("second.zib")}), send(cmd::kOpen);
  EXPECT_EQ(queryText(), "");
  EXPECT_EQ(Ui->probed.kind, 0);
}

TEST(BoardCommands, BackupHasTheModeOfTheBoardAsItIsNamedNow) {
  saveBoard("private.zib");
  fs::permissions("private.zib", fs::perms(0600));
  startEditor("private.zib");
  script::files({here("public.zib")}), send(cmd::kSaveAs);
  // The mode is changed after Save As, so the backup must read it from public.zib when it is made.
  // A mode remembered from private.zib would give 0600.
  fs::permissions("public.zib", fs::perms(0644));
  send(cmd::kBackup);
  EXPECT_EQ(fs::status("BACKUP1.ZIB").permissions(), fs::perms(0644));
  EXPECT_NE(std::string(Ui->block->status).find(here("BACKUP1.ZIB")), std::string::npos);
}

TEST(BoardCommands, BackupsGoToTheFolderInItsVeryLetters) {
  saveBoard("board.zib");
  startEditor("board.zib");
  fs::create_directory(
      "\u03BC");  // names of parts and nets have another letter that looks the same
  script::dialog("set 50347 \u03BC, click 31340"), send(cmd::kBackupSettings);
  // Saving and opening again makes the backup use the folder name as it comes back from the file,
  // not the one still in memory.
  send(cmd::kSave), script::files({here("board.zib")}), send(cmd::kOpen);
  send(cmd::kBackup);
  EXPECT_TRUE(fs::exists("\u03BC/BACKUP1.ZIB")) << Ui->block->status;
}

// "amp" must become amp.zib although a folder has the bare name. For "taken" the ending is what
// leads to an existing file, so the question about replacing it must come after the ending is
// added.
TEST(BoardCommands, EveryBoardIsSavedWithAnEnding) {
  saveBoard("board.zib");
  startEditor("board.zib");
  fs::create_directory("amp");  // where the desktop adds none
  saveBoard("taken.zib", 2);
  script::files({here("amp")}), send(cmd::kSaveAs);
  EXPECT_TRUE(title().ends_with("amp.zib")) << title();
  // Laid ready for the question about taken.zib. With No, its two components stay.
  script::answer(Answer::No);
  script::files({here("taken")}), send(cmd::kSaveAs);
  EXPECT_EQ(componentsIn("taken.zib"), 2) << "nobody was asked about that file";
}

TEST(BoardCommands, ReloadedBoardHasEveryRecordThatWasSaved) {
  fs::copy_file(platform::installationFolder() + "/demo.ZIB", "demo.ZIB");
  startEditor("demo");
  EXPECT_TRUE(title().ends_with("demo.ZIB")) << title();

  draw();
  send(cmd::kSave);
  EXPECT_FALSE(isBoardModified());
  // Taken after the save, as the measure for the reloaded board.
  const int obstacles = header().obstacleCount;
  const auto saved = recordsIn("demo.ZIB");
  // There must be more records than obstacles alone, or the comparison at the end could pass on a
  // file that was hardly read.
  EXPECT_GT(saved.size(), size_t(obstacles));

  script::files({here("demo.ZIB")});
  send(cmd::kOpen);
  EXPECT_EQ(header().obstacleCount, obstacles);
  send(cmd::kSave);
  // A save right after loading has to give the same records in the same order. Whatever loading
  // lost or changed would show here.
  EXPECT_EQ(recordsIn("demo.ZIB"), saved);
}

// A doubled grid and a fat map change the board only for a while, with the true values put aside
// outside it. Opening another board saves the first in between. The true values must be back in
// the first file and must not spill into the second.
TEST(BoardCommands, WhatWasPreparedForOneBoardDoesNotReachTheNext) {
  saveBoard("first.zib");
  saveBoard("second.zib", 2);
  startEditor("first.zib");
  const int grid = header().routingGrid;
  DbSf strategy;
  SfGet(&strategy);
  const int width = strategy.mapWidth;
  draw();
  toggleGridDoubling();
  // Set by hand as if a fat map were in use: the true size is put aside, 499 stands in the
  // strategy, and the flag is on.
  fatMapSaved[0] = strategy.mapWidth;
  fatMapSaved[1] = strategy.mapHeight;
  strategy.mapWidth = strategy.mapHeight = 499;
  SfPut(&strategy);
  fatMap = 1;

  // Yes saves first.zib on the way to the second board, while the temporary values are still in
  // force.
  script::answer(Answer::Yes);
  script::files({here("second.zib")});
  send(cmd::kOpen);
  ASSERT_EQ(header().componentCount, 2);
  send(cmd::kSave);

  // Both files come from saveBoard(), so one pair of expected values does for both.
  for (const char* board : {"first.zib", "second.zib"}) {
    SCOPED_TRACE(board);
    ASSERT_EQ(DbLoadExtended(board, 0), 1);
    SfGet(&strategy);
    EXPECT_EQ(header().routingGrid, grid);
    EXPECT_EQ(strategy.mapWidth, width);
  }
}

TEST(BoardCommands, RecoveredBoardHasItsNameBackAndIsOfferedForSaving) {
  fs::create_directory("boards");
  saveBoard("boards/my board.zib");
  saveBoard("Backup0.zib", 2);
  // The backup comes first and the board's own name second, in quotes because of its space. The
  // title must come from the second and the contents, two components, from the first.
  startEditor("-E backup0 \"boards/my board.zib\"");
  EXPECT_TRUE(title().ends_with("my board.zib")) << title();
  EXPECT_EQ(header().componentCount, 2);

  script::answer(Answer::Yes);
  // No edit was made, yet the offer has to come, as the recovered state is not in the board's own
  // file. A result of 1 lets the caller go on.
  EXPECT_EQ(FileMaybeSave(1), 1);
  ASSERT_EQ(script::boxes().size(), 1u);
  // The bare name is found because the editor works in the folder of its board, here "boards".
  EXPECT_EQ(componentsIn("my board.zib"), 2);
}

TEST(BoardCommands, YesSavesTheBoardWhereItIsOrTheNextOneIsNotOpened) {
  // Each case opens a board of one component, adds a second, lets something happen and then opens
  // next.zib with Yes to saving. 2 in "board.zib" means that the save arrived there. An empty
  // `told` means that it went through.
  const struct {
    const char* opened;
    void (*meanwhile)();
    int saved;         ///< components in "board.zib" then
    const char* told;  ///< "": the next one is opened
  } cases[] = {
      {"board.zib", [] {}, 2, ""},
      {"link", [] {}, 2, ""},
      {"board.zib", [] { std::strcpy(LoadFilename, "offered.zib"); }, 2, ""},  // a dialog is open
      {"board.zib", [] { saveMeanwhile("board.zib", 3); }, 3, "Another program has written"},
      {"marked.zib", [] {}, 1, "save it in another place"},
      {"board.zib", [] { allowFilesOf(100); }, 1, "File too large"},
      {"folder/board.zib", [] { fs::remove_all("../folder"); }, 1, "No such file or directory"},
  };
  saveBoard("next.zib", 2), startEditor("next.zib");
  fs::create_symlink("board.zib", "link");
  const fs::path home = fs::current_path();
  for (const auto& [opened, meanwhile, saved, told] : cases) {
    SCOPED_TRACE(opened + std::string(": ") + told);
    fs::create_directory("folder");
    // Each round puts the files back to one component, whatever the round before has done to them.
    for (const char* name : {"board.zib", "marked.zib", "folder/board.zib"}) saveMeanwhile(name, 1);
    markReadOnly("marked.zib");
    script::begin(), script::files({here(opened)}), send(cmd::kOpen);
    // The new component makes two. The disturbance comes last, so that it falls between the edit
    // and the save.
    CompCreate(), setBoardModified(true), meanwhile();
    // Yes is for the offer to save. Cancel is for the question that follows when the save does not
    // go through.
    script::begin(), script::answer(Answer::Yes), script::answer(Answer::Cancel);
    // A full path, because one of the cases removes the folder that the editor works in.
    script::files({home / "next.zib"}), send(cmd::kOpen);
    fs::current_path(home);  // the editor works beside its board
    // Lifted before the next round writes its files.
    allowFilesOf(RLIM_INFINITY);
    EXPECT_NE(lastBox().find(told), std::string::npos) << lastBox();
    // If saving failed, the edited board must still be open and still count as modified, or the
    // work would be lost.
    EXPECT_EQ(title().ends_with("next.zib"), !*told) << title();
    EXPECT_EQ(isBoardModified(), *told != 0);
    EXPECT_EQ(componentsIn("board.zib"), saved);
    setBoardModified(false);
  }
  // Saving through the link has to write its target and create no new file. The name that a dialog
  // had put into LoadFilename must not become the place of the save.
  EXPECT_FALSE(fs::exists("link.ZIB") || fs::exists("offered.zib"));
}

// A strategy, colours or a library is only a part of the board. Saving one after Yes must not
// count as having saved the whole, and neither does a board that could not be written.
TEST(BoardCommands, OnlyAWholeBoardOnTheDiskEndsTheOfferToSave) {
  struct Case {
    const char* what;
    const char* file;
    int type;  ///< of Save As
  };
  startEditor("");
  draw();
  for (const Case& c :
       {Case{"strategy", "part.sf", 5}, Case{"post process", "part.pps", 6},
        Case{"colours", "part.col", 7}, Case{"apertures", "part.app", 8},
        Case{"library", "part.llb", 3}, Case{"missing folder", "no/board.zib", 1}}) {
    SCOPED_TRACE(c.what);
    script::answer(Answer::Yes);
    script::files({here(c.file)}, c.type);
    // 0 tells the caller to stop. The edits then stay in memory, under no name yet.
    EXPECT_EQ(FileMaybeSave(1), 0);
    EXPECT_TRUE(isBoardModified());
    EXPECT_TRUE(isUntitled()) << title();
    // The file name typed for the part must not become the name of the board.
    EXPECT_EQ(LoadFilename, untitledName());
  }
  EXPECT_TRUE(fs::exists("part.app"));  // as it was typed
  EXPECT_FALSE(fs::exists("temp_0_0.zib"));
  EXPECT_EQ(DbLoadNew("part.llb"), 1);
}

// Here the part goes into the board's own file, which then no longer holds the whole board. The
// editor must take the board as modified even if there was no edit.
TEST(BoardCommands, APartOfTheBoardUnderItsNameLeavesTheWholeToBeSaved) {
  saveBoard("board.zib");
  startEditor("board.zib");
  for (const int type : {3, 5, 6, 7, 8}) {
    SCOPED_TRACE(type);
    // Cleared first, so that a mark found after Save As can only come from Save As.
    setBoardModified(false);
    script::files({here("board.zib")}, type);
    send(cmd::kSaveAs);
    EXPECT_TRUE(isBoardModified());
    const size_t boxes = script::boxes().size();
    send(cmd::kSave);
    // The changed file is the editor's own doing, so the next Save may not take it for that of
    // another program.
    EXPECT_EQ(script::boxes().size(), boxes) << script::boxes().back().text;
    EXPECT_FALSE(isBoardModified());
  }
  ASSERT_EQ(DbLoadExtended("board.zib", 0), 1);
  EXPECT_EQ(header().componentCount, 1);
}

// With the flag for 'w' the board is given up and the file keeps its one component. With 'b' it is
// saved and has two. Both let the caller go on, and neither shows a box.
TEST(BoardCommands, SwitchesAnswerTheOfferToSave) {
  struct Case {
    char letter;
    int components;  ///< in the file afterwards
  };
  saveBoard("board.zib");
  startEditor("board.zib");
  CompCreate();
  // 'w' has to go first, since 'b' writes the file that the count is read from.
  for (const Case& c : {Case{'w', 1}, Case{'b', 2}}) {
    SCOPED_TRACE(c.letter);
    setBoardModified(true);
    // Flags has one place for each letter: 'b' is 1 and 'w' is 22. It is set back below so that it
    // does not reach the next case.
    Flags[c.letter - 'a'] = 1;
    EXPECT_EQ(FileMaybeSave(1), 1);
    Flags[c.letter - 'a'] = 0;
    dbView saved;
    ASSERT_EQ(DbLoadHeader("board.zib", &saved), 1);
    EXPECT_EQ(saved.componentCount, c.components);
  }
  EXPECT_TRUE(script::boxes().empty());
}

TEST(BoardCommands, AMessageAboutAFileNamesItAndTheCause) {
  saveBoard("board.zib");
  startEditor("board.zib");
  std::ofstream("text.zib") << "A lamp with a switch, and what it is made of.\n";
  DbAttr backups{};
  // The attribute names a backup folder that does not exist, which makes the first case fail on
  // the folder.
  backups.key = kAttrBackup, backups.majorKind = kKindHeader, backups.majorId = 1;
  backups.name = NameCreate("missing");
  AttrPut(&backups);
  // Cleared so that Open goes straight to the file. An offer to save would be a second box.
  setBoardModified(false);
  const std::tuple<int, const char*, const char*> cases[] = {
      {cmd::kBackup, "", "missing/BACKUP1.ZIB: No such file or directory."},
      {cmd::kOpen, "text.zib", "text.zib: it is no board file."},
      {cmd::kSaveAs, "gone/b.zib", "gone/b.zib: No such file or directory."}};
  for (const auto& [command, file, told] : cases) {
    script::begin();
    script::files({here(file)});
    send(command);
    ASSERT_EQ(script::boxes().size(), 1u) << file;
    EXPECT_NE(script::boxes()[0].text.find(told), std::string::npos) << script::boxes()[0].text;
  }
}

TEST(BoardCommands, WithoutADefaultBoardTheEditorBeginsWithNothing) {
  fs::remove(platform::installationFolder() + "/DEFAULT.ZIB");
  startEditor("");
  EXPECT_EQ(header().loaded, 1);
  EXPECT_GT(header().layerCount, 0);
  // The one box is the message about the missing default. The editor still has a loaded board with
  // layers to work on.
  EXPECT_EQ(script::boxes().size(), 1u);
}

// Loading a strategy changes the board but must not clear the mark left by draw(). The one box is
// the offer to save on leaving, and Cancel keeps the editor open.
TEST(BoardCommands, LoadedStrategyDoesNotHideEarlierEdits) {
  saveBoard("board.zib");
  startEditor("board.zib");
  ASSERT_EQ(DbSave("other.sf", 1), 1);
  draw();
  script::files({here("other.sf")});
  send(cmd::kLoadOther);
  script::answer(Answer::Cancel);
  send(cmd::kExit);
  EXPECT_EQ(script::boxes().size(), 1u);
  EXPECT_NE(ApplicWindow, nullptr);
}

/// Only the first layer of a job has its name in the file.
TEST(BoardCommands, OutputJobsShowTheSameLayersOnAnotherBoardOrAreTold) {
  const auto nameLayers = [](const char* first, const char* second, bool isSecondUsed = true) {
    LevGetPtr(1)->name = NameCreate(first), LevGetPtr(2)->name = NameCreate(second);
    LevGetPtr(2)->flags = isSecondUsed ? kLayerRouting : kLayerUnused;
  };
  // Rows of a job are counted from 1: the count is raised before it is used as the index. The
  // layers {2, 1} thus fill rows 1 and 2.
  const auto addJob = [](const char* file, std::vector<uint8_t> layers) {
    DbReport job;
    DbDefault(kKindReport, &job, 0);
    job.file = NameCreate(file);
    for (const uint8_t layer : layers) job.layer[++job.layerCount] = {1, 0, layer, {}, 0};
    DbReportPut(DbReportCreate(), &job);
  };
  saveBoard("board.zib");
  startEditor("board.zib");
  nameLayers("MASK", "GND");
  addJob("ground", {2}), addJob("both", {2, 1}), addJob("mask", {1});
  script::files({here("jobs.pps")}, 6);
  send(cmd::kSaveAs);

  // On the second board GND is layer 1. "ground" moves there unharmed, "both" keeps only its first
  // layer, and "mask" finds none. On the third, GND is unused, so "ground" and "both" lose all
  // their layers, while "mask" is as before. The message ends with the jobs that lost something.
  const struct {
    const char *first, *second;
    bool isSecondUsed;
    const char* told;
    std::vector<std::vector<int>> shown;
  } kBoards[] = {{"MASK", "GND", true, "", {{2}, {2, 1}, {1}}},
                 {"GND", "OTHER", true, "both\nmask", {{1}, {1}, {}}},
                 {"MASK", "GND", false, "ground\nboth", {{}, {}, {1}}}};
  for (const auto& [first, second, isSecondUsed, told, shown] : kBoards) {
    nameLayers(first, second, isSecondUsed);
    // Loading replaces the jobs at hand, so this one must be gone and the count below has to be 3
    // again.
    addJob("former", {1});
    script::begin(), script::files({here("jobs.pps")});
    send(cmd::kLoadOther);
    ASSERT_EQ(script::boxes().size(), *told ? 1u : 0u);
    const std::string text = *told ? script::boxes()[0].text : "";
    EXPECT_TRUE(text.ends_with(told)) << text;
    ASSERT_EQ(header().reportCount, 3);
    for (int id = 1; id <= 3; ++id) {
      DbReport job;
      DbReportGet(id, &job);
      std::vector<int> layers;
      for (int row = 1; row <= job.layerCount; ++row) layers.push_back(job.layer[row].layer);
      EXPECT_EQ(layers, shown[id - 1]) << told << id;
      // Bit 0 of the flags is set exactly when the job has a layer left to show.
      EXPECT_EQ(job.flags & 1, !layers.empty()) << told << id;
    }
  }
}

TEST(BoardCommands, UntitledBoardNeverReplacesAFileUnasked) {
  startEditor("");
  // A file that happens to have the name of an untitled board. Save must ask for a name and not
  // simply write there.
  std::ofstream("untitled.zib") << "somebody's";
  draw();
  send(cmd::kSave);  // the question for a name is cancelled
  EXPECT_EQ(contentOf("untitled.zib"), "somebody's");
  script::files({here("mine.zib")});
  send(cmd::kSave);
  EXPECT_TRUE(fs::exists("mine.zib"));
  EXPECT_FALSE(isBoardModified());
}

TEST(BoardCommands, DamagedFileLeavesTheOpenBoardAndTheFile) {
  saveBoard("board.zib");
  startEditor("board.zib");
  const int components = header().componentCount;
  std::ofstream("damaged.zib") << "no board";
  script::files({here("damaged.zib")});
  // The load fails with one box. Number of components and loaded state show that the open board
  // was not given up for it.
  send(cmd::kOpen);
  EXPECT_EQ(header().loaded, 1);
  EXPECT_EQ(header().componentCount, components);
  EXPECT_EQ(script::boxes().size(), 1u);
  // After the failed load, Save must still go to board.zib. Had the name of the damaged file been
  // taken over, this would overwrite it.
  send(cmd::kSave);
  EXPECT_EQ(contentOf("damaged.zib"), "no board");
}

/// The same tracks, in a file whose maker keeps them further apart. Two were too close before.
TEST(BoardCommands, MergedBoardTellsWhatBreaksItsRules) {
  {
    // The board lives only in this block and is gone before the editor starts.
    Board board;
    // The first two tracks are 2000 apart and the last two 900, with a wide gap between the pairs.
    // A distance of 5000 is more than either pair keeps.
    for (const int y : {90000, 92000, 190000, 190900}) {
      const std::string name = std::to_string(y);
      const int from = board.component(("A" + name).c_str(), {90000, y}).pad({0, 0});
      const int to = board.component(("B" + name).c_str(), {150000, y}).pad({0, 0});
      addRoute({from, 1}, {to, 1}, {{{90000, y}}, {{150000, y}, 0}}, ("N" + name).c_str());
    }
    ASSERT_EQ(DbSave("board.zib", 0), 1);
    DbLev layer;
    LevGet(1, &layer);
    layer.trackToTrack = 5000;
    LevPut(1, &layer);
    ASSERT_EQ(DbSave("coarse.zib", 0), 1);
  }
  startEditor("board.zib");
  const struct {
    const char* file;
    bool isMarked, isNews;
  } merges[] = {
      {"board.zib", false, false}, {"coarse.zib", true, true}, {"coarse.zib", true, false}};
  // The merges build on each other in one editor. The first brings no new rules, the second brings
  // the coarse distance and its marks. The third finds the same marks again, which is no news.
  for (const auto& [file, isMarked, isNews] : merges) {
    script::answer(Answer::No), script::files({here(file)});
    send(cmd::kLoadOther);
    const int marked = header().errorCount;
    EXPECT_EQ(marked > 0, isMarked);
    // The message must give the very number of marks that the board now has.
    EXPECT_EQ(lastBox().find("marked: " + std::to_string(marked)) != std::string::npos, isNews)
        << lastBox();
    // Tracks that are already there must not be doubled by a merge.
    EXPECT_EQ(header().connectionCount, 4);
  }
}

TEST(BoardCommands, NewBoardComesFromATemplateWithoutItsLinks) {
  {
    // The template has no components but a link to a netlist, while the open board has two
    // components. An empty new board without a link shows that neither was carried over.
    Board board;
    DbAttr link;
    AttrGet(kAttrBoardLink, kDesign, kNetlistLink, 0, &link);
    link.name = NameCreate("old.znl");
    AttrPut(&link);
    ASSERT_EQ(DbSave("template.tch", 0), 1);
  }
  saveBoard("board.zib", 2);
  startEditor("board.zib");
  script::files({here("template.tch")});
  send(cmd::kNew);
  EXPECT_EQ(header().componentCount, 0);
  EXPECT_TRUE(title().ends_with("Untitled")) << title();
  EXPECT_EQ(linkedFile(kNetlistLink), "");
}

TEST(BoardCommands, NewBoardIsBegunWhereItsPersonFindsIt) {
  const std::string home = here("home"), work = here("work");
  // Set before the editor starts and before the cases ask for the personal folder, so that both
  // see the new home.
  setenv("HOME", home.c_str(), 1);
  // The first folder is that of the board open before, the second is where the new one must begin.
  // From the installation or the personal folder the person is sent home, but a folder of their
  // own is kept.
  const std::pair<std::string, std::string> cases[] = {
      {platform::installationFolder(), home}, {platform::personalFolder(), home}, {work, work}};
  for (const auto& [former, next] : cases) {
    fs::create_directories(former), fs::create_directories(next);
    saveBoard(former + "/sample.zib");
  }
  startEditor("");
  for (const int command : {cmd::kNew, cmd::kClose}) {
    for (const auto& [former, next] : cases) {
      script::files({former + "/sample.zib"}), send(cmd::kOpen);
      // Only New asks for a template. It lies in the installation folder, which must not become
      // the working folder because of that.
      if (command == cmd::kNew) script::files({platform::installationFolder() + "/two_layers.tpl"});
      send(command);
      EXPECT_EQ(platform::workingFolder(), fs::canonical(next)) << former;
    }
  }
}

TEST(BoardCommands, BackupFollowsTheTimeOfWork) {
  saveBoard("board.zib");
  startEditor("board.zib");
  dbView settings = header();
  settings.backupMinutes = 1;
  DbPut(&settings);
  // Moving LastTick back lets time pass without waiting for it. The milliseconds count as work
  // only if the person was active.
  const auto tickAfter = [](int milliseconds, int active) {
    LastTick -= milliseconds;
    UserActive = active;
    AutoBackupTick();
    return fs::exists("BACKUP1.ZIB");
  };
  // One minute is 60,000 ms of work. The idle 300,000 count for nothing, 30,000 and 29,000 make
  // 59,000, and 1,500 more pass the limit. The second that is left before the last step leaves
  // room for the real time that the test itself takes.
  EXPECT_FALSE(tickAfter(300'000, 0));
  EXPECT_FALSE(tickAfter(30'000, 1));
  EXPECT_FALSE(tickAfter(300'000, 0));
  EXPECT_FALSE(tickAfter(29'000, 1));
  EXPECT_TRUE(tickAfter(1'500, 1));
}
