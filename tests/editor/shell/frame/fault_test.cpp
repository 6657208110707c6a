// The editor runs in a process of its own and is struck by a fault from outside.
// What it starts anew is a script that notes its arguments.
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "editor/shell/files/board_file.h"
#include "editor/shell/files/rescue.h"
#include "editor/shell/frame/fatal_restart.h"
#include "editor/shell/frame/frame_window.h"
#include "editor/shell/frame/message_loop.h"
#include "platform/own_files.h"
#include "support/child.h"
#include "support/editor_run.h"
#include "zibdb/database_visit.h"

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// The state is the letter after the process name, which stands in parentheses and may hold some
// itself; hence the search from the end. From "71 (a) b) S 1" this leaves ") S 1". The file
// describes the main thread, whichever thread reads it.
bool mainThreadSleeps() {
  std::string state;
  std::getline(std::ifstream("/proc/self/stat"), state);
  return state.substr(state.rfind(')')).starts_with(") S");
}

/// Strikes once the editor has started and waits for the person. At work it may hold a lock of the
/// sanitizer's allocator, which, unlike the C library's, a rescue cannot get around. A batch is
/// over by then, so its switches are set again, as they were while it ran.
void strikeLater(std::string commandLine) {
  // The thread is detached and outlives this call, so it takes the command line as a copy.
  std::thread([commandLine] {
    // Ten looks in a row, 10 ms apart, must find the editor waiting. A single busy look sets the
    // count back to 0, so a short pause during the start does not pass for the end of it.
    for (int quietLooks = 0; quietLooks < 10; std::this_thread::sleep_for(10ms)) {
      // Another thread writes startUpComplete. Without volatile the compiler might read it once
      // and loop on the old value.
      const bool waits = *const_cast<volatile int*>(&startUpComplete) && mainThreadSleeps();
      quietLooks = waits ? quietLooks + 1 : 0;
    }
    // Switches are looked for with the blank behind them, and the letter gives the index: 'b' sets
    // Flags[1] and 'p' Flags[15].
    for (const char letter : {'b', 'p'})
      if (commandLine.find(std::string{'-', letter, ' '}) != std::string::npos)
        Flags[letter - 'a'] = 1;
    kill(getpid(), SIGSEGV);
    for (;;) pause();  // a thread that ends takes such locks, too
  }).detach();
}

// Runs the editor's real entry in a child, which the fault ends. The launcher's path is set before
// the entry is called, so a restart runs the script and not another editor. The striking thread
// must also exist by then, as the call does not return while the editor runs.
ChildResult runStruck(const OtherProgram& launcher, const char* commandLine) {
  return inChild([&] {
    UDllReset();
    launcherPath = launcher.path();
    strikeLater(commandLine);
    std::exit(EditorEntry(nullptr, nullptr, commandLine, 1));
  });
}

// Gives -1 for a file that cannot be loaded, which tells it apart from a board without parts. The
// loaded file becomes the current board.
int componentsIn(const char* path) {
  if (DbLoadExtended(path, 0) != 1) return -1;
  return boardHeader().componentCount;
}

}  // namespace

TEST(Fault, SavesTheBoardAndStartsTheEditorAnew) {
  OtherProgram launcher("launcher");
  // `expected` holds the arguments of the restart as the script notes them, up to the name of the
  // board, with a bar after each one.
  struct Case {
    const char* switches;
    const char* expected;
  };
  const std::string board = fs::current_path() / "my board.zib";
  saveBoard(board);
  for (const Case& c : {Case{"-b", "-E|-B|backup0|"}, Case{"-b -p", "-E|-P|backup0|"}}) {
    SCOPED_TRACE(c.switches);
    const ChildResult run =
        runStruck(launcher, (std::string(c.switches) + " \"" + board + '"').c_str());
    EXPECT_NE(run.status, 0);
    EXPECT_EQ(launcher.takeArguments(), c.expected + board + "|");
    EXPECT_EQ(componentsIn("Backup0.zib"), 1);
    // Frees the name. With the first rescue still there, the second would get another one and the
    // arguments would differ.
    fs::remove("Backup0.zib");
  }
}

TEST(Fault, ReplacesNoOtherRescueAndFollowsNoLink) {
  OtherProgram launcher("launcher");
  saveBoard("board.zib", 1);
  fs::permissions("board.zib", fs::perms::owner_read | fs::perms::owner_write);
  // The number of parts tells the files apart: 2 in the older rescue, 1 in the board. With
  // Backup0.zib taken and Backup0-2.zib a link, the new rescue must become Backup0-3.zib. Both
  // links lead to "precious", so its contents show whether the rescue or the log was written
  // through them.
  saveBoard("Backup0.zib", 2);
  std::ofstream("precious") << "mine";
  fs::remove("vantry.log");
  for (const char* link : {"Backup0-2.zib", "vantry.log"}) fs::create_symlink("precious", link);

  runStruck(launcher, "-b board.zib");

  EXPECT_EQ(launcher.takeArguments(),
            "-E|-B|" + here("Backup0-3.zib") + "|" + here("board.zib") + "|");
  EXPECT_EQ(componentsIn("Backup0.zib"), 2);
  EXPECT_EQ(componentsIn("Backup0-3.zib"), 1);
  EXPECT_EQ(contentOf("precious"), "mine");
  // The board was made readable for its owner alone, and the rescue must not open its contents to
  // others.
  EXPECT_EQ(fs::status("Backup0-3.zib").permissions(), fs::status("board.zib").permissions());
}

TEST(Fault, InAnotherDatabaseAndWithoutItsFolderTheBoardIsRescuedElsewhere) {
  fs::create_directory("gone");
  saveBoard("gone/board.zib", 3);
  const std::string folder = here("gone");
  inChild([&] {
    startEditor("-k gone/board.zib");
    // The folder goes while the board is open, so there is no place for a rescue beside it.
    fs::remove_all(folder);
    const auto fault = platform::runGuarded([] {
      // At the fault another database is the active one. The rescue must still find the board's
      // and not save "other".
      const DatabaseVisit visit;
      CreateDatabase("other");
      raise(SIGSEGV);
    });
    ExceptionReport(*fault);
  });
  EXPECT_EQ(componentsIn((platform::personalFolder() + "/rescued/Backup0.zib").c_str()), 3);
}

TEST(Fault, EndInTheMiddleOfLongWorkRescuesAndTheNextEditorTells) {
  saveBoard("board.zib");
  // With `pauses` the work calls AskInterrupt() and can be ended there. Without it the loop never
  // does, and the signal has to bring the end about by itself.
  struct {
    int signal;
    bool pauses;
  } const ends[] = {{SIGTERM, true}, {SIGTERM, false}, {SIGQUIT, true}, {SIGXCPU, true}};
  for (const auto& [end, pauses] : ends) {
    const ChildResult run = inChild([&] {
      startEditor("board.zib");
      setBoardModified(true);
      // The first signal decides the status, although more follow: 128 + 15 = 143 for SIGTERM,
      // even with a SIGHUP behind it.
      for (const int signal : {end, end, SIGHUP}) raise(signal);  // as a logout may
      for (;; pause()) {
        if (pauses) AskInterrupt();
      }
    });
    EXPECT_EQ(run.status, 128 + end);
  }
  startEditor("board.zib");
  // Four ends have left four rescues, Backup0 and Backup0-2 to Backup0-4. The next start must put
  // them in one box, and the newest has to be in it.
  ASSERT_EQ(platform::script::boxes().size(), 1u);
  EXPECT_NE(platform::script::boxes()[0].text.find(here("Backup0-4.zib")), std::string::npos);
}

namespace {

/// What the person is told when the editor starts on that board; then `act` happens.
std::string toldAtStart(
    const char* board, const std::function<void()>& act = [] {}) {
  const std::string note = here("told");  // the editor goes to the board's folder
  fs::remove(note);
  inChild([&] {
    startEditor(board);
    // The note exists just when there was a box, so an empty result means that nothing was told. A
    // box writes the file anew, and the text of the last one stays.
    for (const auto& box : platform::script::boxes()) std::ofstream(note) << box.text;
    act();
    // Leaves at once, without the clean-up of a normal exit. What `act` has not saved is lost with
    // the process.
    std::_Exit(0);
  });
  return fs::exists(note) ? contentOf(note) : "";
}

// Gives the first file with the ending ".rescues" in the current folder, or an empty string if
// there is none.
std::string noteHere() {
  for (const auto& entry : fs::directory_iterator("."))
    if (entry.path().extension() == ".rescues") return entry.path().string();
  return {};
}

// Takes one part away and makes a backup, without saving the board. After two calls on a board of
// 9 parts the newest backup holds 7.
void workAndBackUp() { CompDelete(1), setBoardModified(true), send(cmd::kBackup); }

}  // namespace

TEST(Fault, TheNextStartTellsOfANewBoardWhereverItIs) {
  fs::create_directory("elsewhere");
  const ChildResult run = inChild([&] {
    // The board has no name and therefore no folder of its own; its rescue lands where the editor
    // was started. The next editor starts one folder up and must know of it all the same.
    fs::current_path("elsewhere");
    startEditor("");
    setBoardModified(true);
    raise(SIGTERM);
    for (;; pause()) AskInterrupt();
  });
  EXPECT_EQ(run.status, 128 + SIGTERM);
  const std::string rescue = here("elsewhere/Backup0.zib"), saved = here("new.zib");
  saveBoard("board.zib");
  const std::string told = toldAtStart("board.zib", [&] {
    // Once the rescue is opened and saved under another name, its work is safe there. So the file
    // must go, and the next start has nothing to tell.
    platform::script::files({rescue}), send(cmd::kOpen);
    platform::script::files({saved}), send(cmd::kSaveAs);
  });
  EXPECT_NE(told.find(rescue), std::string::npos) << told;
  EXPECT_TRUE(fs::exists(saved));
  EXPECT_FALSE(fs::exists(rescue));
  EXPECT_EQ(toldAtStart("board.zib"), "");
}

TEST(Fault, TheNextStartTellsOfAFootprint) {
  saveBoard("board.zib");
  inChild([] {
    // The function writes the file under the name that it is given and returns true to say that
    // this has worked.
    writeRescue(kFootprintWork, [](const char* path) {
      std::ofstream(path) << "footprint";
      return true;
    });
  });
  EXPECT_NE(toldAtStart("board.zib").find("Library manager"), std::string::npos);
}

TEST(Fault, AfterAKillTheNextEditorTellsOfTheBackup) {
  // Makes a backup and then ends in one of two ways. SIGKILL cannot be caught, so the backup is
  // all that is left; the normal exit answers No to saving, which gives the work up on purpose.
  const auto work = [](const char* board, bool isChanged, bool isKilled) {
    return toldAtStart(board, [=] {
      setBoardModified(isChanged);
      send(cmd::kBackup);
      if (isKilled) raise(SIGKILL);
      platform::script::answer(platform::Answer::No);  // to saving
      send(cmd::kExit);
    });
  };
  saveBoard("board.zib", 1), saveBoard("other.zib", 2);
  EXPECT_EQ(work("board.zib", true, true), "");
  EXPECT_EQ(work("other.zib", true, false), "");  // its backup takes the first place
  // The board was not modified when this editor was killed, so its backup holds no lost work.
  EXPECT_EQ(work("other.zib", false, true), "");
  EXPECT_EQ(toldAtStart("other.zib"), "") << "nothing of it was lost";
  const std::string told = toldAtStart("board.zib");
  // Each of the three runs makes a backup, and the newest becomes number 1. The one of "board.zib"
  // has moved from 1 to 2 to 3, and the message must give its present name.
  EXPECT_NE(told.find(here("BACKUP3.ZIB")), std::string::npos) << told;
}

// A clock that was set back, or an archive from another time zone.
TEST(Fault, ALaterTimeOfTheBoardHidesNoRescue) {
  saveBoard("board.zib", 1);
  toldAtStart("board.zib", [] {
    CompDelete(1), setBoardModified(true);
    saveOpenWork();
  });
  // The board now looks a day newer than its rescue, so times alone would suggest that the rescue
  // is out of date.
  fs::last_write_time("board.zib", fs::file_time_type::clock::now() + 24h);
  const std::string told = toldAtStart("board.zib");
  EXPECT_NE(told.find(here("Backup0.zib")), std::string::npos) << told;
  // With the rescued contents in the board nothing is lost any more, whatever the times of the
  // files say.
  fs::copy_file("Backup0.zib", "board.zib", fs::copy_options::overwrite_existing);
  EXPECT_EQ(toldAtStart("board.zib"), "") << "the board holds what was rescued";
}

TEST(Fault, AFolderThatIsMovedTakesItsRescueAlong) {
  fs::create_directory("before"), saveBoard("before/board.zib", 1);
  const std::string moved = here("after");
  toldAtStart("before/board.zib", [] {
    CompDelete(1), setBoardModified(true);
    saveOpenWork();
  });
  // Board, rescue and note move together. The next start must find the rescue under the new path,
  // since the old one no longer exists.
  fs::rename("before", moved);
  const std::string told = toldAtStart("after/board.zib");
  EXPECT_NE(told.find(moved + "/Backup0.zib"), std::string::npos) << told;
}

TEST(Fault, ABoardThatIsOpenedByALinkTellsOfItsRescue) {
  fs::create_directory("real"), fs::create_directory("links");
  // Goes both ways: edited by the link and opened by the file, then the reverse. The second round
  // has a board of its own, so the rescue of the first cannot answer for it.
  for (const bool isEditedByLink : {true, false}) {
    const std::string name = isEditedByLink ? "a.zib" : "b.zib", file = "real/" + name,
                      link = "links/" + name;
    saveBoard(file.c_str(), 1);
    // A relative link is read from the folder it lies in, hence the "../" before "real/".
    fs::create_symlink("../" + file, link);
    toldAtStart((isEditedByLink ? link : file).c_str(), [] {
      CompDelete(1), setBoardModified(true);
      saveOpenWork();
    });
    const std::string told = toldAtStart((isEditedByLink ? file : link).c_str());
    // Just the beginning of the name is compared, as the first rescue stays and the second gets a
    // number.
    EXPECT_NE(told.find(here("real/Backup0")), std::string::npos) << told;
  }
}

TEST(Fault, ASaveHidesNoRescueOfAnotherEditorOnTheBoard) {
  saveBoard("board.zib", 2);
  toldAtStart("board.zib", [] {
    // The inner child is a second editor with the same board open. Its rescue is written while the
    // first one runs, and that one's person was not told of it.
    inChild([] {  // the other one
      CompDelete(1), setBoardModified(true);
      saveOpenWork();
      std::_Exit(0);
    });
    setBoardModified(true), send(cmd::kSave);
  });
  // The save of the first editor must not have ended the talk of the rescue, so this start tells
  // of it. Now the person knows, and the save in this round ends it for the next.
  for (const bool isTold : {true, false}) {
    const std::string told = toldAtStart("board.zib", [] { send(cmd::kSave); });
    EXPECT_EQ(told.find(here("Backup0.zib")) != std::string::npos, isTold) << told;
  }
}

std::string startAs(const char* person, const std::function<void()>& act) {
  // The personal folder lies below this one, so the variable makes the editor another person's. It
  // is set in the test process and inherited by the child; it stays set until the next call.
  setenv("XDG_DATA_HOME", here(person).c_str(), 1);
  return toldAtStart("board.zib", act);
}

TEST(Fault, ARescueStaysThoughAColleagueGoesOnWithIt) {
  saveBoard("board.zib", 9);
  startAs("anna", [] { CompDelete(1), setBoardModified(true), saveOpenWork(); });
  // Of 9 parts the first person's rescue has 8. The second opens it, deletes one more and saves 7
  // as the board. The rescue must stay as it was, for it is the work of the first, who has not
  // heard of it yet.
  startAs("bert", [] {
    platform::script::files({here("Backup0.zib")}), send(cmd::kOpen);
    CompDelete(1), setBoardModified(true);
    platform::script::files({here("board.zib")}), send(cmd::kSave);
  });
  EXPECT_EQ(componentsIn("board.zib"), 7);
  EXPECT_EQ(componentsIn("Backup0.zib"), 8);
  const std::string told = startAs("anna", [] {});
  EXPECT_NE(told.find(here("Backup0.zib")), std::string::npos) << told;
}

TEST(Fault, OnlyTheSaveOfWhoseWorkItIsEndsTheTalkOfIt) {
  const auto save = [] { setBoardModified(true), send(cmd::kSave); };
  for (const bool isKilled : {true, false}) {
    SCOPED_TRACE(isKilled ? "killed" : "ended");
    saveBoard("board.zib", 9);
    startAs("anna", [=] {
      // Two parts go, one here and one in workAndBackUp(), so the lost work has 7 of 9. It is left
      // behind as a mere backup in the first round and as a rescue in the second.
      CompDelete(1), workAndBackUp();
      isKilled ? void(raise(SIGKILL)) : saveOpenWork();
    });
    // Saves and ten backups by someone else must neither end the talk nor push the file out. The
    // second start shows that the first has changed nothing about that.
    for (int start = 0; start < 2; ++start) {
      const std::string told = startAs("bert", [=] {
        save();
        for (int i = 0; i < 10; ++i) send(cmd::kBackup);
      });
      EXPECT_NE(told, "");
    }
    // The owner is told at the start and then saves. That ends the talk for both persons, though
    // the file itself is still there and is removed for the next round.
    const std::string told = startAs("anna", save);
    EXPECT_NE(told.find(here("Backup0.zib")), std::string::npos) << told;
    EXPECT_EQ(componentsIn("Backup0.zib"), 7);
    for (const char* person : {"anna", "bert"}) EXPECT_EQ(startAs(person, [] {}), "");
    fs::remove("Backup0.zib");
  }
}

TEST(Fault, WhoGoesOnWithARescueIsAskedBeforeItReplacesWhatOthersHaveSaved) {
  saveBoard("board.zib", 9);
  toldAtStart("board.zib", [] { CompDelete(1), setBoardModified(true), saveOpenWork(); });
  // The board has 3 parts now, and the rescue comes from an older state with 8. Saving it under
  // the board's name would wipe out the other person's work.
  saveBoard("board.zib", 3);  // a colleague
  startEditor("board.zib");
  platform::script::files({here("Backup0.zib")}), send(cmd::kOpen);
  // The empty answer takes the name that the dialog offers. That must be a free one,
  // "board-2.zib", and not the board itself.
  platform::script::files({""}), send(cmd::kSave);  // Enter, and Enter
  const std::string asked = platform::script::boxes().back().text;
  EXPECT_NE(asked.find("has written\n" + here("board.zib")), std::string::npos) << asked;
  EXPECT_EQ(componentsIn("board.zib"), 3);
  EXPECT_EQ(componentsIn("board-2.zib"), 8);
}

TEST(Fault, WhatHasBeenSavedIsNotToldOfAfterAKill) {
  saveBoard("board.zib", 9);
  for (const bool isAsked : {true, false}) {
    const std::string told = toldAtStart("board.zib", [&] {
      workAndBackUp();
      CompDelete(1), setBoardModified(true);
      // Both kinds of save, the person's and the one without a question, must settle the backup
      // made just before.
      isAsked ? send(cmd::kSave) : void(saveUnasked(CurrentBoardName));
    });
    EXPECT_EQ(told, "");
  }
  // The result is what was told at the start, before the backup was made, so it must still be
  // empty. The loss shows at the next start.
  EXPECT_EQ(toldAtStart("board.zib", workAndBackUp), "");
  EXPECT_NE(toldAtStart("board.zib"), "");
}

// Backups move on to other names, and another editor's takes theirs.
TEST(Fault, ASaveEndsTheTalkOfJustTheBackupsThatThePersonKnowsOf) {
  saveBoard("board.zib", 9);
  toldAtStart("board.zib", workAndBackUp);
  const std::string first = toldAtStart("board.zib", [] {
    // While the first editor is open, the other one makes two backups and leaves them behind. They
    // take places 1 and 2 and move the one that the person was told of to 3.
    inChild([] {  // the other one
      workAndBackUp(), workAndBackUp();
      std::_Exit(0);
    });
    setBoardModified(true), send(cmd::kSave);
  });
  EXPECT_NE(first.find(here("BACKUP1.ZIB")), std::string::npos) << first;
  // The save above settled the backup that is now number 3, and just that one. The other editor's
  // are still lost work, so number 1 must be told of; this session's save settles them as well.
  const std::string second = toldAtStart("board.zib", [] { workAndBackUp(), send(cmd::kSave); });
  EXPECT_NE(second.find(here("BACKUP1.ZIB")), std::string::npos) << second;
  EXPECT_EQ(second.find(here("BACKUP3.ZIB")), std::string::npos) << second;
  EXPECT_EQ(toldAtStart("board.zib"), "");
}

// It may be a colleague's, at work on the same share.
TEST(Fault, AnEditorOnAnotherMachineCountsAsEndedOnlyWhenItsNoteIsOld) {
  saveBoard("board.zib", 2);
  toldAtStart("board.zib", [] {
    CompDelete(1), setBoardModified(true);
    saveOpenWork();
  });
  const std::string note = noteHere();
  const std::string text = contentOf(note.c_str());
  // The owner's line stands right before the one with the personal folder. Position person - 1 is
  // the line break between them, so the search starts at person - 2 and finds the break before the
  // owner; one further, the line begins. If there is none, npos + 1 gives 0, the start of the
  // text.
  const size_t person = text.rfind(platform::personalFolder());
  const size_t owner = text.rfind('\n', person - 2) + 1;
  std::ofstream(note) << text.substr(0, owner) + "elsewhere-1-1\n" + text.substr(person);
  // The note is fresh and its owner cannot be asked from this machine, so the editor there may
  // still be running. Nothing is told, and the save must leave the note alone.
  EXPECT_EQ(toldAtStart("board.zib", [] { setBoardModified(true), send(cmd::kSave); }), "");
  EXPECT_TRUE(fs::exists(note)) << "what a save leaves";
  // A living editor would have renewed the note within two days, so the owner now counts as ended.
  fs::last_write_time(note, fs::file_time_type::clock::now() - 48h);
  EXPECT_NE(toldAtStart("board.zib").find(here("Backup0.zib")), std::string::npos);
}

TEST(Fault, ALivingEditorKeepsItsNotesFresh) {
  saveBoard("board.zib", 2);
  startEditor("board.zib");
  workAndBackUp();
  const fs::file_time_type old = fs::file_time_type::clock::now() - 1h;
  fs::last_write_time(noteHere(), old);
  // The message of the frame's timer is sent by hand, so the test need not wait for it. The note,
  // made an hour old before, must then have about the present time.
  platform::sendMessage(ApplicWindow, platform::WM_TIMER, kFrameTimer);
  EXPECT_GT(fs::last_write_time(noteHere()), old + 50min);
}

TEST(Fault, ALongNameHidesNoBackup) {
  std::string name;
  // The character takes three bytes in UTF-8, so the name has 204 and with its ending 208. Of the
  // usual limit of 255 that leaves 47 for what a name made from it may add.
  for (int i = 0; i < 68; ++i) name += "板";
  saveBoard("board.zib", 2), fs::rename("board.zib", name + ".zib");
  toldAtStart((name + ".zib").c_str(), workAndBackUp);
  EXPECT_NE(toldAtStart((name + ".zib").c_str()).find(here("BACKUP1.ZIB")), std::string::npos);
}

TEST(Fault, ABackupOnAnotherDiskIsNotPushedOutEither) {
  // This folder is normally a file system of its own in memory, and a file cannot simply be
  // renamed from one file system to another. The process number keeps runs at the same time apart.
  const std::string disk = "/dev/shm/vantry-test-" + std::to_string(getpid());
  fs::create_directory(disk);
  for (const char* name : {"board.zib", "neighbour.zib"}) {
    Board board;
    board.component("U1", {3000, 2000}).pad({100, 0});
    DbAttr backups = {};
    // The attribute belongs to the header and names the folder for the backups. Both boards get
    // the same one, so the neighbour's backups compete with the board's for the places there.
    backups.key = kAttrBackup, backups.majorKind = kKindHeader, backups.majorId = 1;
    backups.name = NameCreate(disk.c_str());
    AttrPut(&backups);
    ASSERT_EQ(DbSave(name, 0), 1);
  }
  toldAtStart("board.zib", workAndBackUp);
  toldAtStart("neighbour.zib", [] {
    for (int i = 0; i < 10; ++i) send(cmd::kBackup);
  });
  // Before it would have been pushed out, the lost backup must have been kept under this name.
  const std::string kept = disk + "/Backup0.zib";
  // Told twice, because being told settles nothing; that takes the save below.
  for (int start = 0; start < 2; ++start)
    EXPECT_NE(toldAtStart("board.zib").find(kept), std::string::npos);
  toldAtStart("board.zib", [] { setBoardModified(true), send(cmd::kSave); });
  EXPECT_EQ(toldAtStart("board.zib"), "");
  // The board had one part and it was deleted before the backup, so 0 shows that this is the lost
  // work. A second copy must not have been made at the later starts.
  EXPECT_EQ(componentsIn(kept.c_str()), 0);
  EXPECT_FALSE(fs::exists(disk + "/Backup0-2.zib"));
  fs::remove_all(disk);
}

TEST(Fault, ABackupOfLostWorkIsNotPushedOutByANeighboursBackups) {
  saveBoard("board.zib", 2), saveBoard("neighbour.zib", 3);
  toldAtStart("board.zib", [] { CompDelete(1), setBoardModified(true), send(cmd::kBackup); });
  // Ten backups of another board in the same folder would use up the numbered places, so the lost
  // one must be moved out of their way and keep its contents.
  toldAtStart("neighbour.zib", [] {
    for (int i = 0; i < 10; ++i) send(cmd::kBackup);
  });
  const std::string kept = here("Backup0.zib");
  EXPECT_NE(toldAtStart("board.zib").find(kept), std::string::npos);
  EXPECT_EQ(componentsIn(kept.c_str()), 1);
  toldAtStart("board.zib", [] { setBoardModified(true), send(cmd::kSave); });
  // After the save no file with a leading dot may be left in the folder.
  for (const auto& entry : fs::directory_iterator("."))
    EXPECT_FALSE(entry.path().filename().string().starts_with(".")) << entry.path();
}

TEST(Fault, ARescueGoesOnceItsWorkIsSaved) {
  saveBoard("board.zib", 1);
  saveBoard("Backup0.zib", 2);
  // Opens the rescue's 2 parts as the work on "board.zib". The rescue must stay until that is
  // saved, since it is the one copy of the work up to then.
  startEditor("-E backup0 board.zib");
  EXPECT_TRUE(fs::exists("Backup0.zib"));
  send(cmd::kSave);
  EXPECT_FALSE(fs::exists("Backup0.zib"));
  EXPECT_EQ(componentsIn("board.zib"), 2);
}

// The next backups would take its name.
TEST(Fault, ABackupIsOpenedButNotWorkedIn) {
  saveBoard("board.zib", 1), saveBoard("BACKUP1.ZIB", 2);
  const std::string backup = contentOf("BACKUP1.ZIB");
  startEditor("backup1");
  setBoardModified(true);
  platform::script::files({""}), send(cmd::kSave);  // Enter would take a name that is offered
  EXPECT_TRUE(isBoardModified());
  // Two answers are queued: the backup's own name, which must be refused, and then the board's,
  // which is taken. So the same message has to come first at the opening and last at the refusal.
  platform::script::files({here("BACKUP1.ZIB")}), platform::script::files({here("board.zib")});
  send(cmd::kSave);
  for (const auto& box : {platform::script::boxes().front(), platform::script::boxes().back()})
    EXPECT_TRUE(box.text.starts_with(here("BACKUP1.ZIB") + "\nis a safety copy")) << box.text;
  EXPECT_TRUE(contentOf("BACKUP1.ZIB") == backup);
  EXPECT_EQ(componentsIn("board.zib"), 2);
}

TEST(Fault, APersonsOwnCopyWithADateIsOneToWorkIn) {
  saveBoard("backup-2026-12-29.zib", 2);
  startEditor("backup-2026-12-29.zib");
  // The name begins like that of a backup, but the save must go straight to the file, with no
  // question and no other name.
  CompDelete(1), setBoardModified(true), send(cmd::kSave);
  EXPECT_EQ(componentsIn("backup-2026-12-29.zib"), 1);
}

TEST(Fault, WhatABatchCouldNotSaveIsToldOf) {
  saveBoard("board.zib", 1), saveBoard("others.zib", 2);
  inChild([] {
    startEditor("-b board.zib");
    setBoardModified(true);
    // The file changes while the batch has the board open. At its exit the batch must not replace
    // the 2 parts of the other and has to leave its own work as a rescue.
    fs::copy_file("others.zib", "board.zib", fs::copy_options::overwrite_existing);
    send(cmd::kExit);
    std::_Exit(0);
  });
  EXPECT_EQ(componentsIn("board.zib"), 2);
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
  const std::string told = toldAtStart("board.zib");
  EXPECT_NE(told.find(here("Backup0.zib")), std::string::npos) << told;
}

TEST(Fault, ARestartedEditorStillKnowsWhatItMustNotReplace) {
  const auto end = [](const char* board, const std::function<void()>& before) {
    inChild([&] {
      startEditor(board);
      setBoardModified(true);
      before();
      saveOpenWork();
      std::_Exit(0);
    });
  };
  saveBoard("board.zib", 1), saveBoard("others.zib", 2);
  // Each board ends with a reason not to replace it: the first has been changed by someone else,
  // the second is marked read-only. Their rescues become Backup0 and Backup0-2 in this order,
  // which the loop relies on.
  end("board.zib",
      [] { fs::copy_file("others.zib", "board.zib", fs::copy_options::overwrite_existing); });
  saveBoard("marked.zib"), markReadOnly("marked.zib");
  end("marked.zib", [] {});
  for (const auto& [rescue, board] :
       {std::pair{"Backup0", "board.zib"}, {"Backup0-2", "marked.zib"}}) {
    SCOPED_TRACE(board);
    const std::string before = contentOf(board);
    const ChildResult run = inChild([&] {
      startEditor(std::string("-E ") + rescue + " " + board);
      platform::script::answer(platform::Answer::Cancel), send(cmd::kSave);
      // The exit status carries the number of boxes to the parent, as the child's memory is not
      // shared. Exactly one is expected: the question that was answered with Cancel.
      std::_Exit(int(platform::script::boxes().size()));
    });
    EXPECT_EQ(run.status, 1) << "boxes";
    EXPECT_TRUE(contentOf(board) == before);
  }
}

TEST(Fault, AFileSizeLimitOnlyFailsTheSave) {
  saveBoard("board.zib");
  const ChildResult run = inChild([&] {
    // A write beyond the limit of 1000 bytes raises SIGXFSZ, which ends a process that does not
    // deal with it. The save must return 0 instead. The limit is set in the child because the hard
    // one cannot be raised again.
    const rlimit limit{1000, 1000};
    setrlimit(RLIMIT_FSIZE, &limit);
    // Status 7 means that the board was loaded and the save failed in an orderly way; a crash or a
    // failed check gives another number.
    std::_Exit(componentsIn("board.zib") == 1 && DbSave("board.zib", 0) == 0 ? 7 : 1);
  });
  EXPECT_EQ(run.status, 7);
  EXPECT_EQ(componentsIn("board.zib"), 1);
}

TEST(Fault, ThirdInARowEndsTheEditor) {
  OtherProgram launcher("launcher");
  saveBoard("board.zib");
  // The variable says that two restarts have already taken place, so this fault is the third. The
  // work is still rescued, but the launcher must not run.
  setenv("VANTRY_RESTARTS", "2", 1);
  const ChildResult run = runStruck(launcher, "-b board.zib");
  unsetenv("VANTRY_RESTARTS");
  EXPECT_NE(run.status, 0);
  EXPECT_NE(run.log.find("Sorry, unable to load this database.  Try a backup."), std::string::npos);
  // Nothing should come, so the wait for the script's note is kept short.
  EXPECT_EQ(launcher.takeArguments(300ms), "");
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
}

TEST(Fault, InARunThatMustEndStartsNothing) {
  OtherProgram launcher("launcher");
  saveBoard("board.zib");
  // With "-k" the run must end with an error and leave a rescue, but may not start an editor that
  // nobody waits for.
  const ChildResult run = runStruck(launcher, "-k board.zib");
  EXPECT_NE(run.status, 0);
  EXPECT_EQ(launcher.takeArguments(300ms), "");
  EXPECT_TRUE(fs::exists("Backup0.zib"));
}

TEST(Fault, WhoWantsNothingSavedAtALogoutGetsNoRescue) {
  saveBoard("board.zib");
  for (const bool worksOn : {false, true}) {  // another program may have stopped the logout
    const ChildResult run = inChild([&] {
      startEditor("board.zib");
      setBoardModified(true);
      // No to saving lets the logout go on, which the 1 says. The board still counts as modified,
      // because the logout may yet be stopped.
      platform::script::answer(platform::Answer::No);
      EXPECT_EQ(platform::sendMessage(ApplicWindow, platform::WM_QUERYENDSESSION), 1);
      EXPECT_TRUE(isBoardModified());
      DbComp part = *CompGetPtr(1);
      part.x += 1000;
      // A real change after the answer makes it out of date: the No was meant for the work before
      // it. So the end of the session must then leave a rescue, and none without the change.
      if (worksOn) CompPut(1, &part);
      platform::sendMessage(ApplicWindow, platform::WM_ENDSESSION, 1);
    });
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(fs::exists("Backup0.zib"), worksOn);
  }
}

// The remote line drops: whatever the editor says then, nobody reads it any more.
TEST(Fault, EndWithItsOutputClosedSavesWhatIsOpen) {
  saveBoard("board.zib");
  const ChildResult run = inChild([] {
    int ends[2];
    // The error output becomes a pipe whose reading end is closed. A write to it raises SIGPIPE,
    // which by default ends the process before anything is saved.
    if (pipe(ends) != 0 || dup2(ends[1], STDERR_FILENO) < 0) return;
    close(ends[0]);
    startEditor("board.zib");
    setBoardModified(true);
    std::fputs("The connection broke\n", stderr);
    raise(SIGHUP);
    for (;; pause()) AskInterrupt();
  });
  EXPECT_EQ(run.status, 128 + SIGHUP);
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
}

TEST(Fault, InTheMiddleOfACommitSavesWhatIsWhole) {
  saveBoard("board.zib");
  inChild([&] {
    startEditor("board.zib");
    // New records of three kinds are created but not filled, as in the middle of a commit. The
    // rescue must get past them and still save the part.
    for (const int kind : {kKindConnection, kKindObstacle, kKindText}) KindCreate(kind);
    setBoardModified(true);
    saveOpenWork();
  });
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
}

// The look of a desktop may have a connection to the display of its own.
TEST(Fault, AnyLostConnectionToTheDisplaySavesWhatIsOpen) {
  saveBoard("board.zib");
  const ChildResult run = inChild([] {
    using Handler = int (*)(void* display);
    // The library is loaded at run time, so the test need not be linked with it.
    void* const x11 = dlopen("libX11.so.6", RTLD_LAZY);
    ASSERT_TRUE(x11);
    startEditor("board.zib");
    setBoardModified(true);
    // Setting a new handler returns the one before, here the one in force after the start of the
    // editor. It is called at once with no display, as if the connection had broken, and must save
    // the board and end like a SIGHUP.
    reinterpret_cast<Handler (*)(Handler)>(dlsym(x11, "XSetIOErrorHandler"))(nullptr)(nullptr);
  });
  EXPECT_EQ(run.status, 128 + SIGHUP);
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
}

TEST(Fault, EndFromOutsideSavesWhatIsOpen) {
  saveBoard("board.zib");
  const ChildResult run = inChild([&] {
    UDllReset();
    // The signal comes from a second thread, because the main one is busy with the message loop.
    // It waits for the end of the start, so that there is a board to save.
    std::thread([] {
      while (!*const_cast<volatile int*>(&startUpComplete)) std::this_thread::sleep_for(10ms);
      kill(getpid(), SIGTERM);
    }).detach();
    // The start is done in its single steps to reach runMessageLoop(), which must notice the
    // signal while it waits for messages.
    ParseArgs("board.zib");
    ASSERT_EQ(InitFrame(1), 1);
    setBoardModified(true);
    runMessageLoop();
  });
  EXPECT_EQ(run.status, 128 + SIGTERM);
  EXPECT_EQ(componentsIn("Backup0.zib"), 1);
}
