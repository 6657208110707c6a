// The same board made by the same steps in inches and in millimetres.
#include <regex>

#include "editor/sheets/sheet.h"
#include "editor/shell/commands.h"
#include "editor/shell/library/library_manager_parts.h"
#include "support/person.h"
#include "zibdb/corners.h"
#include "zibdb/extents.h"

using namespace person;

namespace {

// The values are the controls that convertTo clicks.
enum Workspace { kMetric = 61404, kInches = 61414 };

// The answers to both dialogs are queued before the command that opens them.
void convertTo(Workspace workspace) {
  script::dialog(click(57982) + kOk);
  script::dialog(click(workspace) + kOk);
  choose(cmd::kSystemSettings);
}

void load(const std::string& file) { script::files({file}), choose(cmd::kLoadOther); }

/// Figures by what they tell, in micrometres.
using Figures = std::map<std::string, double>;

class Summary {
 public:
  Figures figures;

  // Uses the base unit of the board as it is now, so figures taken in either workspace compare:
  // 1000 units of 0.001 inch are 25400 micrometres.
  void add(const std::string& what, int length) {
    figures[what] = length * boardHeader().baseUnitInches * 25400;
  }
  // Measured from the datum, so boards whose datum lies elsewhere still compare.
  void add(const std::string& what, Point at) {
    add(what + " x", at.x - boardHeader().datumX);
    add(what + " y", at.y - boardHeader().datumY);
  }
};

// Keys for nets, parts, obstacles, texts and plots carry record ids, so two boards match up when
// those were made in the same order.
Figures boardInMicrons() {
  Summary s;
  const dbView& header = boardHeader();
  s.add("fan-out", header.fanoutDistance);
  s.add("grid", header.placementGridX);
  for (int id = 1; id <= header.netCount; ++id)
    s.add("width of net " + std::to_string(id), NetGetPtr(id)->connWidth);
  for (int id = 1; id <= header.componentCount; ++id)
    s.add("part " + std::to_string(id), Point{CompGetPtr(id)->x, CompGetPtr(id)->y});
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& drawn = *ObsGetPtr(id);
    if (drawn.flags & kObsNotInExtents) continue;  // the chart of holes has its own place
    const std::string name = "obstacle " + std::to_string(id);
    s.add("width of " + name, drawn.width);
    for (int i = 0; i < drawn.cornerCount; ++i)
      s.add(name + " corner " + std::to_string(i), placeOf(drawn.corner[i]));
  }
  for (int id = 1; id <= header.textCount; ++id) {
    DbText text;
    TextGet(id, &text);
    if (text.flags & kTextNotInExtents) continue;
    const std::string name = std::string("text ") + text.text + " " + std::to_string(id);
    s.add("height of " + name, text.height), s.add("stroke of " + name, text.strokeWidth);
    // A text with an owner gives its height and stroke but no place.
    if (text.owner == 0) s.add(name, Point{text.x, text.y});
  }
  for (int id = 1; id <= header.reportCount; ++id) {
    DbReport plot;
    DbReportGet(id, &plot);
    s.add("shift of plot " + std::to_string(id), plot.shiftX);
  }
  return s.figures;
}

/// What was there before needs no saving.
void begin(Workspace workspace) {
  changeHeader([](dbView& header) { header.modified = 0; });
  script::files({platform::installationFolder() + "/two_layers.tpl"});
  choose(cmd::kNew);
  // Both boards start from the same template and get their units here.
  convertTo(workspace);
  choose(kDesignWindow);
}

/// A setup that shifts the first plot by an inch, from a board in inches.
void makeSetup() {
  constexpr int kSetupFilter = 6, kShift = 45031;
  // The setup is made in inches for both boards, so the metric one has to convert the shift when
  // makeBoard loads it.
  begin(kInches);
  choose(cmd::kShowPostProcess), selectRows({{1}}, -1);
  script::dialog(set(kShift, "1000") + kOk);
  choose(cmd::kProperties);
  script::files({here("shifted.pps")}, kSetupFilter), choose(cmd::kSaveAs);
  platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
}

void addPart(const char* reference, const char* footprint, Point at) {
  script::dialog(set(kReference, reference) + set(kFootprint, footprint) + kOk);
  // Insert asks for the part and consumes the answers queued above; the click then sets it down at
  // the given place.
  pointAt({1000, 700}), press(platform::VK_INSERT), click(at);
}

void makeBoard() {
  constexpr int kWords = 51829;
  drawBox({0, 0}, {2000, 1500});
  press(platform::VK_HOME, script::kShift);
  choose(cmd::kPickComponents);
  addPart("R1", "C1206", {500, 500}), addPart("J1", "HEADER1X2", {1500, 500});

  choose(cmd::kPickConnections);
  script::dialog(set(kNetName, "NEW") + kOk);
  // Asks the board where pad 1 lies, so the clicks meet it wherever the part came to lie; inMils
  // turns the place into the unit that click takes.
  const auto pad = [](const char* part) {
    DbSymPad found;
    SymGetPadIdx(CompFind(part), 1, &found);
    return inMils({found.x, found.y});
  };
  click(pad("R1")), click(pad("J1")), press(platform::VK_ESCAPE);

  press('2'), drawBox({100, 100}, {1900, 1400});
  // The point is the middle of the side at y = 1400 of the box just drawn, which lies 100 mils
  // inside the outline on each side.
  changeObstacleAt({1000, 1400}, set(kObstacleKind, "Copper pour") + set(kObstacleNet, "NEW") +
                                     set(kObstacleWidth, "10"));
  choose(cmd::kPickTexts);
  script::dialog(set(kWords, "Hello") + kOk);
  pointAt({800, 1000}), press(platform::VK_INSERT), click({800, 1000}), press(platform::VK_ESCAPE);

  load(here("shifted.pps"));
  load(platform::installationFolder() + "/standard.sf");
}

// ---------------------------------------------------------------- films and tapes

/// How far the film or the tape reaches, in tenths of a mil.
Extents reachOf(const std::string& file) {
  // Coordinates count where X and Y stand together. A number without a point is taken as tenths of
  // a mil, one with a point as inches times 10000: 15000 and 1.5 both give 15000.
  static const std::regex kPlace("X(-?[0-9.]+)Y(-?[0-9.]+)");
  const auto length = [](const std::string& text) {
    return rounded(std::stod(text) * (text.find('.') == text.npos ? 1 : 10000));  // tapes: inches
  };
  Extents reach;
  for (std::sregex_iterator at(file.begin(), file.end(), kPlace), end; at != end; ++at)
    reach.add({length(at->str(1)), length(at->str(2))});
  return reach;
}

std::map<std::string, std::string> films(const std::string& folder) {
  std::filesystem::create_directory(folder);
  choose(cmd::kAutoPostProcess);
  std::map<std::string, std::string> found;
  for (const auto& file : std::filesystem::directory_iterator("."))
    if (file.path().extension() == ".GBR" || file.path().extension() == ".DRL") {
      found[file.path().filename()] = contentOf(file.path());
      // Moved away once read, so the next run does not find these files among its own.
      std::filesystem::rename(file.path(), folder + "/" + file.path().filename().string());
    }
  return found;
}

TEST(BothWorkspaces, GiveTheSameBoard) {
  /// Usual sizes are whole 25 or 50 micrometres on the one and whole mils on the other.
  constexpr double kRounding = 25;
  for (const char* file : {"demo.ZIB", "footprints.llb"})
    std::filesystem::copy(platform::installationFolder() + "/" + file, file);
  startEditor("demo.ZIB");
  rest();
  makeSetup();
  Figures figures[2];
  std::map<std::string, std::string> plots[2];
  // The flag is also the index: 0 for inches, 1 for metric.
  for (const bool isMetric : {false, true}) {
    begin(isMetric ? kMetric : kInches);
    makeBoard();
    // There and back again, so that losses by conversion show in the figures.
    convertTo(isMetric ? kInches : kMetric), convertTo(isMetric ? kMetric : kInches);
    ASSERT_EQ(script::faults(), std::vector<std::string>{});
    figures[isMetric] = boardInMicrons();
    plots[isMetric] = films(isMetric ? "metric" : "inches");
  }
  script::end();
  EXPECT_EQ(figures[0].size(), figures[1].size());
  EXPECT_GT(figures[0].size(), 30u);
  // A name missing on the metric board would be read as 0 by operator[], so it fails unless the
  // length is within the rounding itself.
  for (const auto& [what, length] : figures[0])
    EXPECT_NEAR(length, figures[1][what], kRounding) << what;
  EXPECT_EQ(plots[0].size(), 4u) << "two layers, the outline and the holes";
  for (const auto& [file, film] : plots[0]) {
    const Extents reach = reachOf(film), same = reachOf(plots[1][file]);
    // A film without coordinates would agree with another such film; this demands that each has a
    // width.
    EXPECT_LT(reach.xMin, reach.xMax) << file;
    // 5 tenths of a mil are 12.7 micrometres.
    EXPECT_NEAR(reach.xMin, same.xMin, 5) << file;
    EXPECT_NEAR(reach.yMin, same.yMin, 5) << file;
    EXPECT_NEAR(reach.xMax, same.xMax, 5) << file;
    EXPECT_NEAR(reach.yMax, same.yMax, 5) << file;
  }
}

}  // namespace
