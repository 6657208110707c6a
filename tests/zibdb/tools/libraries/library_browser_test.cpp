/*
 * Plays scripted input into the library browser and checks what it hands to its callback, what
 * boxes it shows and which libraries stay bound. Each test queues its steps first and then opens
 * the browser, which works through them and calls back for a chosen footprint or a changed library
 * list. The callback notes what it got in global variables that the fixture clears before each
 * test. It also turns to the preview database on purpose, because the browser has to make the
 * board active again afterwards.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "messages/library.h"
#include "platform/dialogs.h"
#include "platform/files.h"
#include "platform/script.h"
#include "platform/windows.h"
#include "support/board.h"
#include "support/child.h"
#include "support/copper.h"
#include "zibdb.h"
#include "zibdb/bound_libraries.h"
#include "zibdb/scratch.h"

namespace fs = std::filesystem;
namespace script = platform::script;

namespace {

std::string activeName() {
  char name[kPathSize];
  GetActiveDatabaseName(name);
  return name;
}

// Reads the first symbol of the given database, which means turning to it for a moment. The board
// is made active again before returning, because the caller looks at the active name next.
std::string footprintName(int database) {
  const int board = GetActiveDatabase();
  SetActiveDatabase(database);
  const ScratchSym head;
  SymGetHeader(1, head.get());
  const std::string name = NameStr(head->name);
  SetActiveDatabase(board);
  return name;
}

struct Choice {
  std::string footprint;
  int fromBoard;
  std::string active;
  friend bool operator==(const Choice&, const Choice&) = default;
};
std::vector<Choice> choices;
int changes, refusals;  ///< of the libraries, and how often the browser is to stay open

// Reason 0 reports a change of the libraries, any other a chosen footprint, where a result of 0
// keeps the browser open. With refusals at 1 the first choice gives 1 <= 0, so 0, and the second 0
// <= 0, so 1.
int chosen(int database, int fromBoard, int reason) {
  // Values in braces are worked out from left to right, so activeName runs after footprintName has
  // gone back to the board.
  if (reason != 0) choices.push_back({footprintName(database), fromBoard, activeName()});
  LibBrowseUsePreviewDb();
  if (reason == 0) return ++changes;
  return refusals-- <= 0;
}

std::string boxTexts() {
  std::string all;
  for (const script::ShownBox& box : script::boxes()) all += box.text + "\n";
  return all;
}

class LibraryBrowser : public testing::Test {
 protected:
  // Libraries bound by an earlier test would shift the entries of the list, so they are all
  // unbound first. The two library files are built and saved before the board gets its own
  // footprint.
  LibraryBrowser() {
    choices.clear();
    changes = refusals = 0;
    for (const std::string& path : boundLibraries()) LibUnbindProfile(path.c_str());
    EXPECT_TRUE(boundLibraries().empty());
    makeLibrary("smd.llb", {"SO8", "r0805"});
    makeLibrary("th.llb", {"DIP8", "R10"});
    board_.component("LOCAL1", {0, 0}).pad({100, 0});
    script::begin();
  }
  ~LibraryBrowser() override {
    // Checked after every test: whatever the browser loaded or failed to load, the board is active
    // and its component untouched.
    EXPECT_EQ(activeName(), "board");
    EXPECT_EQ(CompFind("LOCAL1"), 1);
    EXPECT_EQ(script::faults(), std::vector<std::string>{});
    script::end();
  }

  // Bound libraries are listed with their full path, so the tests compare and bind with that.
  static std::string path(const char* file) { return platform::workingFolder() + "/" + file; }

  static void makeLibrary(const char* file, std::initializer_list<const char*> footprints) {
    Board library("library");
    for (const char* name : footprints) library.footprint(name, {{0, 0}, {6000, 0}});
    DbSave(file, 0);
  }

  // The steps are queued before the call, since the browser returns only when it is closed. In
  // list 1000 the first entry is the board and the bound libraries follow; list 1001 has the
  // footprints of the chosen one.
  static int run(const std::string& steps, const char* start = "") {
    script::dialog(steps);
    return RunLibraryBrowser(start, "Select Footprint", chosen);
  }

  Board board_;
};

}  // namespace

TEST_F(LibraryBrowser, GivesTheChosenFootprint) {
  bindLibraries({path("smd.llb"), path("th.llb")}, {});
  // The start text need not be the whole name nor match its case: loc finds LOCAL1.
  EXPECT_EQ(run("click 1", "loc"), 1);
  // The file was made with SO8 first, yet entry 1 is r0805: the list is sorted without regard to
  // case.
  EXPECT_EQ(run("choose 1000 2, choose 1001 1, click 1"), 1);
  EXPECT_EQ(run("choose 1000 3, set 1001 r10, click 1"), 1);
  EXPECT_EQ(choices, (std::vector<Choice>{
                         {"LOCAL1", 1, "board"}, {"r0805", 0, "board"}, {"R10", 0, "board"}}));
  // Cancelling returns 0 and does not report the footprint that was selected.
  EXPECT_EQ(run("choose 1001 1, click 2"), 0);
  EXPECT_EQ(choices.size(), 3u);
}

TEST_F(LibraryBrowser, ShowsTheWholeFootprintWhereverItsOriginIs) {
  definePadstack(1, 3000);
  // Both pads lie far from the origin, so a picture centred on the origin would miss them or show
  // them tiny.
  board_.footprint("FAR", {{600000, 90000}, {660000, 90000}});
  script::dialog("set 1001 far, click 1");
  RunLibraryBrowser("", "Select Footprint", [](int, int, int) {
    constexpr int kPicture = 1015;
    const platform::Surface& picture =
        platform::surfaceOf(platform::controlWindow(LibBrowseWindow(), kPicture));
    platform::Rect drawn;
    for (int y = 0; y < picture.height(); ++y)
      for (int x = 0; x < picture.width(); ++x)
        if (picture.pixelAt(x, y) != picture.pixelAt(0, 0))
          drawn = united(drawn, {x, y, x + 1, y + 1});
    EXPECT_GT(drawn.width(), picture.width() * 3 / 4);
    // Equal margins left and right, to within three pixels, show that the footprint is centred.
    EXPECT_NEAR(drawn.left, picture.width() - drawn.right, 3);
    EXPECT_NEAR(drawn.top, picture.height() - drawn.bottom, 3);
    return 1;
  });
}

/// Which comes from the message file, as those of its buttons do.
TEST_F(LibraryBrowser, HasTheTitleThatItsCallerGives) {
  script::dialog("set 1001 local1, click 1");
  RunLibraryBrowser("", LangStr(texts::library_browser::kNoneSelected), [](int, int, int) {
    EXPECT_EQ(platform::windowTitle(LibBrowseWindow()), "No footprint selected.");
    return ++changes;
  });
  EXPECT_GT(changes, 0);
}

TEST_F(LibraryBrowser, StaysOpenWhenTheChoiceIsRefused) {
  bindLibraries({path("smd.llb")}, {});
  // The first click comes with nothing selected and only brings the box. LOCAL1 is then refused,
  // and the browser must stay usable for SO8.
  refusals = 1;
  EXPECT_EQ(run("click 1, choose 1001 1, click 1, choose 1000 2, choose 1001 2, click 1"), 1);
  EXPECT_EQ(choices, (std::vector<Choice>{{"LOCAL1", 1, "board"}, {"SO8", 0, "board"}}));
  EXPECT_EQ(boxTexts(), "No footprint selected.\n");
}

TEST_F(LibraryBrowser, ConfirmsNothingThatCannotBeLoaded) {
  bindLibraries({path("smd.llb")}, {});
  script::dialog("choose 1000 2, choose 1001 1, click 1, choose 1001 2, click 1, click 2");
  const auto damageAndRefuse = [](int, int, int) -> int {
    // The file is overwritten while the browser is open, so the next footprint fails to load. The
    // click after that must find nothing selected instead of confirming r0805 again, hence a
    // single callback.
    std::ofstream("smd.llb") << "no library";
    ++changes;
    return 0;
  };
  EXPECT_EQ(RunLibraryBrowser("", "Select Footprint", damageAndRefuse), 0);
  EXPECT_EQ(changes, 1);
  EXPECT_NE(boxTexts().find("Failed to load footprint.\nNo footprint selected.\n"),
            std::string::npos)
      << boxTexts();
}

TEST_F(LibraryBrowser, BindsAndUnbindsLibraries) {
  bindLibraries({path("smd.llb")}, {});
  // One of the two files is bound already and gets a box, the other is still added, at the front
  // of the list. The callback hears of it once.
  script::files({path("smd.llb"), path("th.llb")});
  run("click 1002, see 1000, click 2");
  EXPECT_EQ(boxTexts(), "Library '" + path("smd.llb") + "' is already bound to session.\n");
  EXPECT_EQ(boundLibraries(), (std::vector<std::string>{path("th.llb"), path("smd.llb")}));
  EXPECT_EQ(changes, 1);

  script::begin();
  script::files({path("th.llb")});
  unbindLibraries({path("th.llb")});
  // Binding calls back with reason 0, and that call leaves the preview active. The choice that
  // follows must see the board again.
  run("click 1002, click 1", "LOCAL1");
  EXPECT_EQ(choices.back().active, "board") << "the callback had gone to the preview";

  script::begin();
  // The first click has the board selected and is turned down. Entry 3 is smd.llb, since th.llb
  // was added before it.
  run("click 1003, choose 1000 3, click 1003, click 2");  // the board itself cannot be removed
  EXPECT_EQ(boxTexts(),
            "You must first select a library.\n"
            "Are you sure you want to remove the following libraries?\n" +
                path("smd.llb") + "\n\n");
  EXPECT_EQ(boundLibraries(), std::vector<std::string>{path("th.llb")});
}

TEST_F(LibraryBrowser, LeavesTheBoardAloneWithoutTemplates) {
  const fs::path data = platform::installationFolder();
  fs::remove(data / "template.imp");
  // Without the template even the board's own footprint cannot be shown, so nothing is selected
  // and the click brings the second box.
  EXPECT_EQ(run("click 1, click 2"), 0);
  EXPECT_EQ(boxTexts(), "Failed to find library template.\nNo footprint selected.\n");

  std::ofstream(data / "template.imp") << "no board";
  // Now the template exists but cannot be read, and choosing LOCAL1 still must not reach the
  // callback.
  EXPECT_EQ(run("choose 1001 1, click 1, click 2"), 0);
  EXPECT_TRUE(choices.empty());
}

TEST(LibraryBrowserFault, FindsTheBoardToSave) {
  Board board;
  board.component("LOCAL1", {0, 0}).pad({100, 0});
  // The error ends the process, so this runs in a child, and the test reads its status and log.
  // The function given to DllInit logs which database is active when the fault asks for saving.
  // The callback has just turned to the preview, and the board must be found nonetheless.
  const auto fail = [] {
    DllInit(
        kLibraryVersion, nullptr, nullptr, [](int) { LogStr(("saves " + activeName()).c_str()); },
        "test");
    script::begin();
    script::dialog("choose 1001 1, click 1");
    RunLibraryBrowser("", "Select Footprint", [](int, int, int) -> int {
      LibBrowseUsePreviewDb();
      ComErrVoid(1);
    });
  };
  const ChildResult result = inChild(fail);
  EXPECT_EQ(result.status, 6);
  EXPECT_NE(result.log.find("saves board"), std::string::npos) << result.log;
}
