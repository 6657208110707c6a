// A footprint is drawn in the library window of the whole editor.
#include "editor/shell/library/library_manager.h"
#include "platform/dialogs.h"
#include "support/editor_run.h"
#include "tests/editor/tools/at_work.h"

namespace {

// These tests open the library window of a running editor, create a footprint there and draw on it
// with clicks, then read the stored footprint back. The window shows the footprint as component 1,
// and click() and point() take tenths of an inch from that component's origin, while pad() and
// record() return database units. SetUp has to bring up the window and zoom to the component
// before a click can land.
class NewFootprint : public testing::Test {
 protected:
  void SetUp() override {
    constexpr int kCreate = 1012;
    std::filesystem::copy(platform::installationFolder() + "/demo.ZIB", "demo.ZIB");
    startEditor("demo");
    prefs.userClass = 1;
    prefs.autoPan = 0;
    send(cmd::kOnlineChecks), script::settle();  // of the board
    ASSERT_EQ(UWindowCreate(kLibraryWindow, 0, 0), 1);
    script::dialog("set 1020 sop8, click 1");
    // A button reports its click with its id in the low word and the notification code in the high
    // word, and the shift binds tighter than the bar.
    platform::sendMessage(LibManWindow(), platform::WM_COMMAND, kCreate | platform::kClicked << 16);
    script::settle();
    ZoomToKeepCursor(CompGetPtr(1)->x, CompGetPtr(1)->y, 30 * kStep, 30 * kStep);
    script::settle();
  }
  void TearDown() override {
    EXPECT_EQ(script::faults(), std::vector<std::string>{});
    script::end();
  }

  static constexpr int kStep = 6000;  ///< a tenth of an inch, on all grids

  static void command(int id) {
    const person::WayToBars way(person::needsBars(id));
    send(id), script::settle();
  }
  static platform::Point point(int x, int y) {
    ViewDcPrepare(1);
    // The component is read anew for each point, so clicks are always counted from where it stands
    // now.
    const DbComp& shown = *CompGetPtr(1);
    const platform::Point pixel{ViewPixelX(shown.x + x * kStep), ViewPixelY(shown.y + y * kStep)};
    script::moveMouse(Ui->block->window, pixel), script::settle();
    return pixel;
  }
  static void click(int x, int y) {
    script::click(Ui->block->window, point(x, y)), script::settle();
  }

  static int footprint() { return CompGetPtr(1)->footprint; }
  static const DbSym& record() {
    // All calls share this one copy, so a reference kept from an earlier call shows the newest
    // record.
    static DbSym copy;
    SymGet(footprint(), &copy);
    return copy;
  }
  static Point pad(int pin) { return {record().pad[pin].x, record().pad[pin].y}; }
};

TEST_F(NewFootprint, OwnsItsOutlineAndItsDimension) {
  const int obstacles = header().obstacleCount, texts = header().textCount;
  command(cmd::kNewObstacle), click(-3, -3), click(3, -3), click(3, 3), command(cmd::kFinish);
  ASSERT_EQ(header().obstacleCount, obstacles + 1);
  // Three corners are clicked and five are stored, so finishing adds two.
  EXPECT_EQ(ObsGetPtr(obstacles + 1)->cornerCount, 5);
  command(kDimensionTool), click(-5, -6), click(5, -6);
  // The dimension accounts for six obstacles besides the outline, and the delete below has to take
  // all six after a click on one end.
  ASSERT_EQ(header().obstacleCount, obstacles + 7);
  for (int id = obstacles + 1; id <= header().obstacleCount; ++id)
    EXPECT_EQ(ObsGetPtr(id)->owner, footprint());
  DbText label;
  TextGet(texts + 1, &label);
  EXPECT_EQ(label.owner, footprint());
  click(5, -6), command(cmd::kDelete);
  EXPECT_EQ(header().obstacleCount, obstacles + 1);
}

TEST_F(NewFootprint, HasNoMarkersOnItsOutline) {
  command(kPinTool), command(cmd::kNewItem), click(2, 0), command(IDM_LET_GO);
  const int obstacles = header().obstacleCount;
  // The first side runs along y 0 from x -1 to 3, over the pads at 0 and 2, and still must raise
  // no error.
  command(cmd::kNewObstacle), click(-1, 0), click(3, 0), click(3, 1), command(cmd::kFinish);
  ASSERT_EQ(header().obstacleCount, obstacles + 1);
  EXPECT_EQ(header().errorCount, 0);
}

TEST_F(NewFootprint, GetsPadsAndItsOrigins) {
  command(kPinTool), command(cmd::kNewItem), click(2, 4);
  ASSERT_EQ(record().padCount, 2);
  command(kDatumTool), command(cmd::kInsertionAtPadCentre);
  // The pads lie at (0, 0) and (2, 4) steps, so their centre is (1, 2).
  EXPECT_EQ((Point{record().insertX, record().insertY}), (Point{kStep, 2 * kStep}));
  click(2, 4);
  // With the second pad as origin, the first is at (-2, -4) steps and the insertion point's x goes
  // from 1 to -1.
  EXPECT_EQ(pad(1), (Point{-2 * kStep, -4 * kStep}));
  EXPECT_EQ(record().insertX, -kStep);
  command(cmd::kUndo);
  EXPECT_EQ(pad(1), Point{});
  command(cmd::kPlaceInsertionPoint), click(1, 1);
  EXPECT_EQ(record().insertY, kStep);
}

TEST_F(NewFootprint, KeepsATypedPlaceOfAPad) {
  command(kPinTool);
  script::dialog(std::string("set 55851 ") + BaseToStr(1500) + ", " + kOk);
  script::doubleClick(Ui->block->window, point(0, 0)), script::settle();
  // The click lies at (30000, 30000) in database units, far from the typed 1500, so a pad that
  // still followed the pointer would be carried off.
  click(5, 5);
  EXPECT_EQ(AltGetDepth(), 0);
  EXPECT_EQ(pad(1), (Point{1500, 0}));
}

TEST_F(NewFootprint, KeepsAChangedPadWhenTheNextOneIsAdded) {
  command(kPinTool);
  const std::string typed = std::string("set 55851 ") + BaseToStr(1500) + ", " + kOk;
  script::dialog(typed), script::doubleClick(Ui->block->window, point(0, 0)), script::settle();
  command(cmd::kNewItem);
  EXPECT_EQ(pad(1), (Point{1500, 0}));
  // Letting go drops the pad that was just begun, but not the change typed for the one before.
  command(IDM_LET_GO);
  EXPECT_EQ(record().padCount, 1);
  EXPECT_EQ(pad(1), (Point{1500, 0}));
  command(cmd::kUndo);
  EXPECT_EQ(pad(1), Point{}) << "is one step";
}

}  // namespace
