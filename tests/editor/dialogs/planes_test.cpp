// What a person sees of nets whose pins a fan-out has led to their planes, when a part is added or
// a plane goes.
#include "editor/edits/edited_connections.h"
#include "editor/sheets/sheet.h"
#include "editor/shell/commands.h"
#include "support/person.h"
#include "support/windows.h"

using namespace person;

namespace {

Point pin(const char* component, int pad) { return inMils(placeOf(Pin{CompFind(component), pad})); }

// The answers are laid ready before Insert is pressed, because that key opens the dialog. The
// click then sets the part down. A failed assertion ends this helper but not its caller.
void add(const char* reference, const char* footprint, Point at) {
  choose(cmd::kPickComponents);
  script::dialog(set(kReference, reference) + set(kFootprint, footprint) + kOk);
  pointAt({1000, 700}), press(platform::VK_INSERT), click(at);
  ASSERT_NE(CompFind(reference), 0) << lastBox();
}

// The name is for the first connection of a net. Later calls start or end at a pad that is in the
// net already, and no dialog is laid ready for them.
void join(Point from, Point to, const char* net = nullptr) {
  choose(cmd::kPickConnections);
  if (net) script::dialog(set(kNetName, net) + kOk);
  click(from), click(to), press(platform::VK_ESCAPE);
}

/// Opening a sheet sorts its table.
template <class Act>
void inSheet(int sheet, int (*find)(const char*), const char* name, Act act) {
  // For that reason `find` is called when the sheet is already open: an id from before could
  // belong to another record.
  UWindowCreate(sheet, 0, 0), rest();
  selectRows({{find(name), kWholeRecord}}, -1);
  act();
  platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
}

void givePlane(const char* net, const char* layer) {
  inSheet(kNetSheet, NetFind, net, [&] {
    // The number of the field follows from the layer: layer 3 has field 57606.
    script::dialog(set(57600 + 2 * LevFind(layer), "1") + kOk);
    choose(cmd::kNetLayers);
  });
}

/// Half way, where there is nothing else.
bool showsLine(Point from, Point to) {
  send(IDM_IDLE);
  const platform::Point middle = pixelOf({(from.x + to.x) / 2, (from.y + to.y) / 2});
  const platform::Surface& surface = platform::surfaceOf(activeWindow());
  int drawn = 0;
  // Looks at 25 pixels around the middle, which leaves room for rounding. A single one that
  // differs from the background is enough, so other drawing at this place would count as the line.
  for (int dx = -2; dx <= 2; ++dx)
    for (int dy = -2; dy <= 2; ++dy)
      drawn += surface.pixelAt(middle.x + dx, middle.y + dy) != UiView->colors.background.color;
  return drawn > 0;
}

// The nets GND and PWR are led to their planes, so SIGNAL with its one connection is what remains
// for the router.
const std::string kAllDone = "1 of 1 connections are complete (100%), 0 are left.";

std::string verdictOfRouter() {
  send(IDM_IDLE);
  choose(cmd::kAutoRouteWindow);
  const std::string text = lastBox();
  // Takes the last line of the message. Without a line break `rfind` gives `npos`, and adding 1
  // makes that 0, so the whole text is returned.
  return text.substr(text.rfind('\n') + 1);
}

bool tells(const std::string& text) { return lastBox().find(text) != std::string::npos; }

class Planes : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* file : {"demo.ZIB", "footprints.llb"})
      std::filesystem::copy(platform::installationFolder() + "/" + file, file);
    startEditor("demo.ZIB");
    rest();
    // 0.025 / 25.4 inches are 0.025 mm, so the places below are round in millimetres: 200 come to
    // 5 mm.
    mil = 0.025 / 25.4;
    script::files({platform::installationFolder() + "/four_layers_mm.tpl"});
    choose(cmd::kNew);
    drawBox({0, 0}, {2000, 1500});
    press(platform::VK_HOME, script::kShift);
    add("J1", "HEADER1X2", {200, 1200});
    add("R1", "C1206", {800, 1200});
    add("R2", "C1206", {1400, 1200});
    add("U1", "DIP8", {800, 400});
    join(pin("J1", 1), pin("R1", 1), "PWR");
    join(pin("R1", 1), pin("U1", 8));
    join(pin("J1", 2), pin("R2", 2), "GND");
    join(pin("R2", 2), pin("U1", 4));
    join(pin("R1", 2), pin("R2", 1), "SIGNAL");
    givePlane("GND", "GND");
    givePlane("PWR", "POWER");
    choose(cmd::kAutoFanoutBoard);
  }
  ~Planes() override { script::end(); }
};

TEST_F(Planes, AFanOutTakesTheLinesAwayThatThePlanesStandFor) {
  // The crosshair is taken away first, so that the comparison is about the board. What was drawn
  // step by step must equal a picture that is painted afresh.
  send(IDM_IDLE), eraseCrosshair();
  const auto seen = pictureOf(activeWindow());
  EXPECT_TRUE(freshPictureOf(activeWindow()) == seen);
}

TEST_F(Planes, APadThatIsAddedLaterIsShownCountedAndFannedOut) {
  EXPECT_EQ(verdictOfRouter(), kAllDone);
  // What the fan-out has done must be known after saving and loading too; otherwise the router
  // would count the connections of the planes again.
  script::files({here("planes.ZIB")});
  press('S', script::kCtrl), choose(cmd::kClose);
  script::files({here("planes.ZIB")});
  choose(cmd::kOpen);
  EXPECT_EQ(verdictOfRouter(), kAllDone);
  add("C1", "C1206", {1700, 700});
  join(pin("C1", 1), pin("U1", 4));
  EXPECT_TRUE(showsLine(pin("C1", 1), pin("U1", 4)));
  // The second connection is the new one from C1 to U1. The router leaves it and names the
  // fan-out, which then leads C1 to the plane and takes the line away.
  EXPECT_EQ(verdictOfRouter(), "1 of 2 connections are complete (50%), 1 are left.");
  choose(cmd::kAutoRouteBoard);
  EXPECT_TRUE(tells("1 are left") && tells("Auto > Fan out")) << lastBox();
  EXPECT_FALSE(tells("standard.sf")) << lastBox();
  choose(cmd::kAutoFanoutBoard);
  EXPECT_FALSE(showsLine(pin("C1", 1), pin("U1", 4)));
  EXPECT_EQ(verdictOfRouter(), kAllDone);
}

TEST_F(Planes, ANetWhosePlaneIsSplitIsRoutedAfterTheNextFanOut) {
  // The pour belongs to PWR but lies in the plane of GND, so it cuts pin 4 off from the rest of
  // its net. The router can do nothing until the fan-out has run once more.
  drawBox({600, 100}, {1300, 800});  // around U1, whose pin 4 is of GND
  changeObstacleAt({600, 450}, set(kObstacleKind, "Copper pour") + set(kObstacleLayer, "GND") +
                                   set(kObstacleNet, "PWR"));
  choose(cmd::kAutoRouteBoard);
  EXPECT_TRUE(tells("1 are left") && tells("Auto > Fan out")) << lastBox();
  choose(cmd::kAutoFanoutBoard), choose(cmd::kAutoRouteBoard);
  EXPECT_TRUE(tells("(100%)")) << lastBox();
}

TEST_F(Planes, ANetThatHasLostItsPlaneIsRoutedAgain) {
  EXPECT_EQ(verdictOfRouter(), kAllDone);
  inSheet(kLayerSheet, LevFind, "POWER", [] { choose(cmd::kDelete); });
  // PWR has three pins and needs two connections without its plane; with the one of SIGNAL that
  // makes 3.
  EXPECT_EQ(verdictOfRouter(), "3 of 3 connections are complete (100%), 0 are left.");
}

}  // namespace
