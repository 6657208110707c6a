// A board with a netlist and a schematic, and the programs that carry changes between them.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/library/library_manager.h"
#include "support/editor_run.h"
#include "zibdb/attributes.h"

namespace fs = std::filesystem;
namespace script = platform::script;
using platform::Answer;

namespace {

constexpr time_t kNoon = 1'699'963'200;  ///< hours around it are the same day nearly everywhere

// The stream is a temporary and is closed at the end of its statement. The time is set after that,
// since a later write would replace it. The contents are the same for all callers, and so is the
// checksum.
void writeNetlist(const std::string& path) {
  std::ofstream(path) << "nets";
  const timespec times[2] = {{kNoon, 0}, {kNoon, 0}};
  ASSERT_EQ(utimensat(AT_FDCWD, path.c_str(), times, 0), 0);
}

/// `stamp`: how many seconds the board's idea of the file's time is off.
void makeLinkedBoard(const std::string& path, int link, const std::string& file, int stamp = 0,
                     int sum = 0) {
  Board board;
  board.component("U1", {1000, 2000}).pad({100, 0});
  linkFile(link, file);
  // linkFile() has made the link, but the test wants its own time and checksum in it. The
  // attribute is therefore taken out, changed and put back: with `stamp` 60 the board believes the
  // file to be a minute newer than kNoon.
  DbAttr attribute = boardLink(link);
  removeAttribute(attribute);
  attribute.value = static_cast<int32_t>(kNoon) + stamp, attribute.word = sum;
  AttrPut(&attribute);
  ASSERT_EQ(DbSave(path.c_str(), 0), 1);
}

/// What the programs that `act` starts have written to their error output when they have ended.
std::string saidByProgramsOf(const std::function<void()>& act) {
  // Started programs inherit descriptor 2, so it is redirected there and not in a C++ stream. The
  // duplicate remembers where it led before.
  const int own = dup(STDERR_FILENO);
  const int file = creat("said", S_IRUSR | S_IWUSR);
  dup2(file, STDERR_FILENO);
  act();
  // The test's own messages go to their old place again before the wait, while the programs keep
  // writing to "said" through their inherited descriptors. The loop then waits until no child is
  // left, so the file is complete when it is read.
  dup2(own, STDERR_FILENO);
  close(own);
  close(file);
  while (wait(nullptr) > 0) continue;
  return contentOf("said");
}

}  // namespace

TEST(Netlist, ChangedOneIsOfferedAndHandedOver) {
  // One row gives the netlist as the board names it, how far time and checksum are off, and what
  // is expected. A `sum` of 0 is what a link without a known checksum has.
  struct Case {
    const char* what;
    const char* netlist;
    int stamp;
    bool isOffered, isMerged;  ///< who presses Enter gets it merged
    int sum = 0;
  };
  // A difference of exactly one hour must count as no change, as when the clocks change; a minute
  // must count as one.
  constexpr int kHour = 3600;
  fs::create_directory("other nets");
  const std::string board = here("my board.zib");
  const std::string elsewhere = here("other nets/a.znl"), beside = here("a.znl");
  writeNetlist("a.znl");
  writeNetlist(elsewhere);
  startEditor("");
  // The last two rows differ in the checksum alone. One more than the right sum stands for new
  // contents, and Enter merges them. With the right sum just the time is new: the person is still
  // asked, but Enter does not merge.
  for (const Case& c :
       {Case{"same", "a.znl", 0, false, false}, Case{"an hour off", "a.znl", -kHour, false, false},
        Case{"a minute off", "a.znl", 60, true, true},
        Case{"in another folder", elsewhere.c_str(), 60, true, true},
        Case{"changed", beside.c_str(), 60, true, true, UFileChecksum("a.znl") + 1},
        Case{"only a new time", beside.c_str(), 60, true, false, UFileChecksum("a.znl")}}) {
    SCOPED_TRACE(c.what);
    makeLinkedBoard(board, kNetlistLink, c.netlist, c.stamp, c.sum);
    script::begin();
    script::files({board});
    const std::string said = saidByProgramsOf([] { send(cmd::kOpen); });
    // The bool becomes the expected number of boxes, 0 or 1.
    ASSERT_EQ(script::boxes().size(), size_t{c.isOffered});
    if (c.isOffered) {
      EXPECT_NE(script::boxes()[0].text.find(here(c.netlist)), std::string::npos);
    }
    // These netlists are none, and the merging program names the one that it was given.
    EXPECT_EQ(said.find(here(c.netlist) + ": it is no board file") != said.npos, c.isMerged)
        << said;
    EXPECT_FALSE(fs::exists("BACKUP1.ZIB")) << "the board is as it was";
  }
}

TEST(Netlist, IsOfferedOnceForEachNewTimeWhenNothingElseIsNew) {
  const std::string board = here("board.zib"), netlist = here("a.znl");
  writeNetlist(netlist);
  makeLinkedBoard(board, kNetlistLink, netlist, 60, UFileChecksum(netlist.c_str()));
  startEditor("");
  // Opens the board and returns how many questions came. The answer must not leave the board
  // modified, or opening it again would bring a question about saving into the count.
  const auto questions = [&] {
    script::begin();
    script::files({board}), send(cmd::kOpen);
    EXPECT_FALSE(isBoardModified());
    return script::boxes().size();
  };
  EXPECT_EQ(questions(), 1u);
  // The save must store the new time of the netlist, which is why the next opening is silent.
  send(cmd::kSave);
  EXPECT_EQ(questions(), 0u);
  std::ofstream(netlist) << "nets";  // with the time of today
  EXPECT_EQ(questions(), 1u);
}

// The folder of the other project was copied, and either of the two goes on.
TEST(Netlist, ACopiedProjectHasItsOwnButNotABoardThatIsSavedElsewhere) {
  for (const char* const folder : {"other", "third"}) fs::create_directory(folder);
  const std::string own = here("a.znl"), others = here("other/a.znl"), third = here("third/a.znl");
  const std::string board = here("board.zib"), elsewhere = here("third/board.zib");
  // The copy beside the board has the same contents as the linked file, so its checksum fits the
  // link although its time does not.
  writeNetlist(others), fs::copy_file(others, own);  // which gives it a new time
  makeLinkedBoard(board, kNetlistLink, others, 0, UFileChecksum(others.c_str()));
  startEditor("");
  const auto offeredWith = [](const std::string& file) {
    script::begin();
    script::files({file});
    return saidByProgramsOf([] { send(cmd::kOpen); });
  };
  EXPECT_EQ(offeredWith(board), "");
  // The linked file changes, but the board has a netlist of that name in its own folder, and that
  // one is unchanged. Nothing may be handed over.
  std::ofstream(others) << "changed", std::ofstream(third) << "of another project";
  EXPECT_EQ(offeredWith(board), "");
  std::ofstream(own) << "changed, too";
  EXPECT_NE(offeredWith(board).find(own), std::string::npos);
  // The new folder holds an "a.znl" too, but of a stranger. A board saved there must go on with
  // the netlist of its link and not take the one beside it.
  script::files({elsewhere}), send(cmd::kSaveAs);
  EXPECT_NE(offeredWith(elsewhere).find(others), std::string::npos);
}

TEST(Netlist, BoardIsNotReplacedByTheNewOneThatTakesItsNets) {
  makeLinkedBoard("board.zib", kSchematicLink, "");
  const std::string before = contentOf("board.zib");
  startEditor("");
  // The answers in their order: the template, the board that gives the nets, the same board as the
  // name of the new one, and another name after that has been refused. The one box expected below
  // is the refusal.
  for (const std::string& file : {platform::installationFolder() + "/two_layers.tpl",
                                  here("board.zib"), here("board.zib"), here("new.zib")})
    script::files({file});
  saidByProgramsOf([] { send(cmd::kNew); });
  EXPECT_TRUE(contentOf("board.zib") == before);
  ASSERT_EQ(script::boxes().size(), 1u);
  ASSERT_EQ(DbLoadExtended("new.zib", 0), 1);
  // The part U1 has come over from the old board.
  EXPECT_EQ(header().componentCount, 1);
}

TEST(Netlist, BoardThatCannotBeSavedIsNotHandedOver) {
  writeNetlist("a.znl");
  makeLinkedBoard("board.zib", kNetlistLink, "a.znl");
  startEditor("board.zib");
  fs::remove("board.zib");
  // A folder that is not empty now has the board's name, so a save can neither write to that name
  // nor replace it. The program must then not be started, for it would get a board without the
  // latest changes.
  fs::create_directories("board.zib/in the way");
  const std::string said = saidByProgramsOf([] { EXPECT_EQ(RunRevmark("a.znl"), 0); });
  EXPECT_EQ(said.find("Revmark"), said.npos) << said;
  EXPECT_EQ(LoadFilename, here("board.zib"));
}

TEST(Schematic, GetsTheSavedBoardUnlessItIsInUse) {
  OtherProgram transfer("DADAVOR");
  fs::create_directory("v1.2");
  std::ofstream("lights.sch") << "schematic";
  makeLinkedBoard(here("v1.2/board.zib"), kSchematicLink, here("lights.sch"));
  startEditor("v1.2/board.zib");
  // The editor has moved to the board's folder "v1.2", hence the "..". The file with the ending
  // "._sc" beside the schematic is the sign that it is in use; the board must then stay loaded.
  std::ofstream(here("../lights._sc")) << "in use";
  BackAnnotate();
  EXPECT_EQ(script::boxes().size(), 1u);
  EXPECT_EQ(header().loaded, 1);

  fs::remove("../lights._sc");
  BackAnnotate();
  EXPECT_EQ(transfer.takeArguments(), here("board._ax") + "|");
  // Once the other program has been started, the board counts as handed over and is no longer
  // loaded.
  EXPECT_EQ(header().loaded, 0);
  script::settle();
  send(cmd::kSave);
  send(cmd::kOpen);  // nothing is chosen: an empty board
  EXPECT_EQ(header().loaded, 1);
}

TEST(Schematic, LibrariesCanBeEditedWhileItHasTheBoard) {
  OtherProgram transfer("DADAVOR");
  std::ofstream("lights.sch") << "schematic";
  makeLinkedBoard("board.zib", kSchematicLink, "lights.sch");
  startEditor("board.zib");
  BackAnnotate();
  script::settle();
  // The library manager has to open in this state, with no board loaded. When it closes, the
  // board's database must be the active one again and be loaded.
  ASSERT_EQ(header().loaded, 0);
  send(cmd::kLibraryManager);
  script::settle();
  ASSERT_TRUE(LibManIsOpen());
  EXPECT_EQ(LibManClose(), 1);
  script::settle();
  EXPECT_EQ(GetActiveDatabase(), BoardDb);
  EXPECT_EQ(header().loaded, 1);
}
