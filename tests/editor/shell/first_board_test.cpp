// "A first board" of the README and the help, step by step: with the shipped templates, libraries
// and settings, and by menu, key, mouse and dialog alone. It is made in mils, and from the metric
// template with a millimetre for every 40 of them.
#include <regex>

#include "editor/edits/edited_connections.h"
#include "editor/router/driver/latches.h"
#include "editor/shell/commands.h"
#include "editor/shell/library/library_manager_parts.h"
#include "support/person.h"
#include "zibdb/boxes.h"
#include "zibdb/corners.h"
#include "zibdb/lengths.h"

using namespace person;

namespace {

constexpr int kF7 = platform::VK_F1 + 6;
// Compared as a whole, so a message that adds a warning to it does not count as clean.
const std::string kClean = "Verify Board Design: No errors found.";

// ---------------------------------------------------------------- what the person sees

bool holds(const std::string& text, const std::string& part) {
  return text.find(part) != std::string::npos;
}

// padOf() gives database units and pin() mils, which is what the pointer functions take. Both look
// the part up at each call, so they give its present place after a move.
Point padOf(const char* component, int pad) { return placeOf(Pin{CompFind(component), pad}); }
Point pin(const char* component, int pad) { return inMils(padOf(component, pad)); }

int unrouted() {
  int count = 0;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) count += hasGap(*ConnGetPtr(id));
  return count;
}

// The dialog's answer is queued before the command, and the box that the check shows last holds
// its result.
std::string verdictOfCheck() {
  script::dialog(kOk);
  choose(cmd::kCheckDesign);
  return lastBox();
}

/// As a plot has it, in ten-thousandths of an inch.
std::string onFilm(Point place) {
  // Lengths are counted from the datum and rounded after the conversion. A place 1.25 inches right
  // of the datum and 0.5 above it becomes "X12500Y5000".
  const auto figure = [](int length) {
    return std::to_string(rounded(length * boardHeader().baseUnitInches * 10000));
  };
  return "X" + figure(place.x - boardHeader().datumX) + "Y" +
         figure(place.y - boardHeader().datumY);
}

// ---------------------------------------------------------------- the steps

void begin(const char* boardTemplate) {
  // The new board has no name yet, so the first Ctrl+S asks for one. That is why a second file is
  // queued after the command has taken the first. The later steps rely on the name: "light.RPT"
  // and "light-TOP.GBR" come from it.
  script::files({platform::installationFolder() + "/" + boardTemplate});
  choose(cmd::kNew);
  script::files({here("light.ZIB")});
  press('S', script::kCtrl);
  ASSERT_TRUE(platform::fileExists("light.ZIB"));
}

void beginInMils() { begin("two_layers.tpl"); }

void beginInMillimetres() {
  // From here on a mil of the steps is 0.025 mm, written in inches, so that 40 of them make 1 mm
  // and not 1.016. It must be set before begin() and stays in force for the steps that follow.
  mil = 0.025 / 25.4;
  begin("two_layers_mm.tpl");
}

void drawOutline() {
  drawBox({0, 0}, {2000, 1500});
  press(platform::VK_HOME, script::kShift);
  ASSERT_EQ(boardHeader().obstacleCount, 1);
  const DbObs& outline = *ObsGetPtr(1);
  ASSERT_EQ(outline.kind, kObsBoardOutline);
  // Corner 2 lies diagonally across from corner 0, so it tells the size of the box.
  ASSERT_EQ(inMils(placeOf(outline.corner[2])), (Point{2000, 1500}));
}

void drawFootprints() {
  const bool isMetric = boardHeader().flags & kBoardMetric;
  choose(cmd::kLibraryManager);
  for (const std::string name : {"LEVER", "SWITCH"}) {
    // In the metric run the dialog gets one more click. The answer is queued before the button is
    // pressed, because the dialog opens at once.
    script::dialog(set(kFootprintName, name) + (isMetric ? click(kMetric) : "") + "click 1");
    pressInManager(library_manager::kCreate);
    platform::raiseWindow(LibManWindow()), rest();  // as a click on its button has done
    if (name == "SWITCH") choose(cmd::kPickPins);
    pointAt({100, 0});
    ASSERT_EQ(platform::focusWindow(), activeWindow()) << "keys go where the pointer is";
    press('O');
    press(platform::VK_INSERT), pointAt({200, 0});
    // The new pin starts one placement grid beside the first, which is at 0. On the way to 200
    // mils it has therefore moved 200 less one grid: with a grid of 100 mils, 100.
    ASSERT_EQ(Ui->movedX, lengthOfInches(200 * mil) - boardHeader().placementGridX)
        << "since it was added, beside the first";
    click({200, 0});
    drawBox({-75, -75}, {275, 75});
    // The box is drawn first and gets its kind and layer afterwards. It is picked at a point on
    // its upper edge; the next box is larger by 25 mils on each side, so the two edges do not
    // meet.
    changeObstacleAt({100, 75}, set(kObstacleKind, "Drawing") + set(kObstacleLayer, "SSTOP"));
    drawBox({-100, -100}, {300, 100});
    changeObstacleAt({100, 100},
                     set(kObstacleKind, "Placement outline") + set(kObstacleLayer, "ASYTOP"));
    script::dialog("click 1");
    pressInManager(library_manager::kSave);
    // Tested both ways: a metric footprint must bring the question about conversion, and one in
    // mils must not.
    ASSERT_EQ(holds(lastBox(), "Proceed with conversion?"), isMetric);
  }
  choose(cmd::kClose);
  ASSERT_FALSE(LibManIsOpen());
}

void addParts() {
  const struct {
    const char *reference, *footprint;
    Point at;
  } parts[] = {{"J1", "HEADER1X2", {300, 700}},
               {"S1", "SWITCH", {700, 1000}},
               {"R1", "C1206", {1600, 1000}},
               {"D1", "LED5", {1600, 400}}};
  choose(cmd::kPickComponents);
  for (const auto& part : parts) {
    script::dialog(set(kReference, part.reference) + set(kFootprint, part.footprint) + kOk);
    // The new part hangs on the pointer after Insert, and the click sets it down at its place.
    pointAt({1000, 700}), press(platform::VK_INSERT), click(part.at);
    ASSERT_NE(CompFind(part.reference), 0) << part.reference << ": " << lastBox();
  }
  // The switch stands at (700, 1000), and its second pin was drawn 200 mils to the right of the
  // first. So the part really has the footprint of the previous step.
  ASSERT_EQ(pin("S1", 2), (Point{900, 1000}));
}

// The name is queued first; the two clicks then draw the connection, and Escape lets go of it
// before the next one begins.
void join(Point from, Point to, const char* net) {
  script::dialog(set(kNetName, net) + kOk);
  click(from), click(to), press(platform::VK_ESCAPE);
}

void connectPins() {
  choose(cmd::kPickConnections);
  join(pin("J1", 1), pin("S1", 1), "VCC");
  join(pin("S1", 2), pin("R1", 1), "ON");
  join(pin("R1", 2), pin("D1", 2), "LED");
  join(pin("D1", 1), pin("J1", 2), "GND");
  ASSERT_EQ(unrouted(), 4);
}

void place() {
  choose(cmd::kPickComponents);
  // The plug is turned while it is held and is then set down further left. Two pads with the same
  // x show that it stands upright.
  click(pin("J1", 1)), press('R'), click({200, 700});
  pointAt(pin("J1", 1)), press('L');
  const Point first = pin("J1", 1), light = pin("D1", 1);
  ASSERT_EQ(first.x, pin("J1", 2).x) << "it stands upright";

  choose(cmd::kAutoPlaceBoard);
  // The plug must stay where the person has fixed it, whatever the automatic placement does with
  // the others.
  ASSERT_EQ(pin("J1", 1), first);
  ASSERT_LT(pin("D1", 1).x, light.x) << "it has come nearer";
  // The switch may have been moved as well, so its room is worked out anew. With pads at (700,
  // 1000) and (900, 1000), 100 mils more on each side give 600 to 1000 by 900 to 1100, the
  // placement outline that was drawn for it.
  const Extents room = grown({pin("S1", 1).x, pin("S1", 1).y, pin("S1", 2).x, pin("S1", 2).y}, 100);
  for (const char* part : {"J1", "R1", "D1"})
    for (const int number : {1, 2})
      ASSERT_FALSE(isInside(pin(part, number), room)) << part << " stands on the switch";

  choose(cmd::kPickTexts);
  click({350, 760}), click({350, 260});
}

void route() {
  choose(cmd::kDefaultRouting);
  const Point from = pin("J1", 1), to = pin("S1", 1);
  // Picks the connection a quarter of the way along its line, clear of the pads at its ends. From
  // (200, 700) to (700, 1000) that is (325, 775). One connection gets finished by this, so three
  // are left for the router.
  click({(3 * from.x + to.x) / 4, (3 * from.y + to.y) / 4}), press('F');
  ASSERT_EQ(unrouted(), 3) << lastBox();
  choose(cmd::kAutoRouteBoard);
  ASSERT_EQ(unrouted(), 0);
}

void pourGround() {
  press('2');
  // The pour keeps 75 mils away from the outline of 2000 by 1500 on all sides. It is then picked
  // at a point on its upper edge.
  drawBox({75, 75}, {1925, 1425});
  changeObstacleAt({1700, 1425}, set(kObstacleKind, "Copper pour") + set(kObstacleNet, "GND"));
  ASSERT_EQ(verdictOfCheck(), kClean);
}

void makeAndMendAnError() {
  press(kF7);
  choose(cmd::kPickComponents);
  // Sets a pad of the light on a pad of the switch that belongs to another net, which the check
  // must report.
  click(pin("D1", 1)), click(pin("S1", 1));
  ASSERT_TRUE(holds(verdictOfCheck(), " errors found")) << lastBox();
  ASSERT_GT(boardHeader().errorCount, 0);
  press('M', script::kShift);
  ASSERT_EQ(Ui->kind, kErrorSheet);
  platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
  // A single undo has to bring back the whole move; the check that follows would still find errors
  // otherwise.
  press('U');
  ASSERT_EQ(verdictOfCheck(), kClean);
}

void saveCloseAndOpen() {
  press('S', script::kCtrl);
  choose(cmd::kClose);
  // The board in memory is empty now, so the four parts found after the opening come from the
  // file.
  ASSERT_EQ(boardHeader().componentCount, 0);
  script::files({here("light.ZIB")});
  choose(cmd::kOpen);
  ASSERT_EQ(boardHeader().componentCount, 4);
  ASSERT_EQ(verdictOfCheck(), kClean);
}

void plot() {
  choose(cmd::kAutoPostProcess);
  for (const char* layer : {"TOP", "BOTTOM", "SMTOP", "SMBOT", "SSTOP", "OUTLINE"}) {
    // Output and errors of the viewer go to the same file, and that must be empty too: a viewer
    // may complain about a plot and still end with status 0.
    const std::string command =
        std::string("gerbv -x png -o film.png light-") + layer + ".GBR light-PTH.DRL >said 2>&1";
    EXPECT_EQ(std::system(command.c_str()), 0) << layer;
    EXPECT_EQ(contentOf("said"), "") << layer;
  }
  // D03 flashes an aperture at a place. The pad of the switch goes through the board, so it must
  // be found on both copper layers and on the lower solder mask.
  for (const char* file : {"light-TOP.GBR", "light-BOTTOM.GBR", "light-SMBOT.GBR"})
    EXPECT_TRUE(holds(contentOf(file), onFilm(padOf("S1", 2)) + "D03*")) << file;
  // Obstacles that are no pour pass by the first half of the condition. For a pour, the corner
  // across from its first one must appear in the plot of the bottom layer.
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& drawn = *ObsGetPtr(id);
    EXPECT_TRUE(drawn.kind != kObsCopperPour ||
                holds(contentOf("light-BOTTOM.GBR"), onFilm(placeOf(drawn.corner[2]))))
        << "the corner of the pour";
  }
}

void report() {
  choose(cmd::kReports);
  const std::string text = contentOf("light.RPT");
  // The line breaks at both ends ask for whole lines, and " +" allows columns of any width. The
  // last pattern takes the hole in either unit, as 1 mm is 39.37 mils.
  for (const char* line : {"\nSWITCH +1 +S1\n", "\nGND +D1.1 J1.2\n", "\nLED +D1.2 R1.2\n",
                           "\nON +R1.1 S1.2\n", "\nVCC +J1.1 S1.1\n", "\nUnrouted +0\n",
                           "\n(1|39.37) +yes +4\n"})  // the switch has holes like those of the plug
    EXPECT_TRUE(std::regex_search(text, std::regex(line))) << line << text;
}

// The parameter is true for the run in millimetres.
class FirstBoard : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(, FirstBoard, testing::Bool(),
                         [](const auto& made) { return made.param ? "InMillimetres" : "InMils"; });

TEST_P(FirstBoard, GoesFromATemplateToThePlots) {
  // The steps work on copies in the test's folder, so the installed files stay as they are.
  for (const char* file : {"demo.ZIB", "footprints.llb"})
    std::filesystem::copy(platform::installationFolder() + "/" + file, file);
  startEditor("demo.ZIB");
  rest();
  // The order matters, since a step goes on with the board that the one before has left. The
  // parameter decides just the first step; the others are the same in both units.
  for (const auto step : {GetParam() ? beginInMillimetres : beginInMils, drawOutline,
                          drawFootprints, addParts, connectPins, place, route, pourGround,
                          makeAndMendAnError, saveCloseAndOpen, plot, report}) {
    // A failed ASSERT leaves just the function it stands in. Without this wrapper the next step
    // would go on with a broken board.
    ASSERT_NO_FATAL_FAILURE(step());
    ASSERT_EQ(script::faults(), std::vector<std::string>{});
  }
  script::end();
}

}  // namespace
