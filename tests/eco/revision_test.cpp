// A product goes on by a revision and back, and keeps its nets, drawings and names.
#include "editor/sheets/sheet.h"
#include "editor/shell/files/board_file.h"
#include "editor/tools/at_work.h"
#include "support/editor_run.h"
#include "support/markers.h"
#include "support/outside_file.h"
#include "support/programs.h"

namespace {

/// What a revision changes: the net of a pin, and a part's footprint.
struct Change {
  // Pin 1 of part is put into net, and other is the part that gets footprint. The two may be
  // different parts, so one revision tests both kinds of change at once.
  const char *part, *net, *other, *footprint;
};

// The name is also the suffix of the test's name, so it may hold only letters and digits. "Demo"
// makes the test copy the installed board; the two flags matter only to boards that writeOutside
// makes.
struct Origin {
  const char* name;
  bool isMetric, partsShowNames;
  Change change;
};

// GoogleTest finds this by the argument's type and prints the name instead of the raw bytes of the
// struct.
void PrintTo(const Origin& origin, std::ostream* out) { *out << origin.name; }

/// Not made by the suite: footprints draw for all parts that stand on them, or the parts bear their
/// names themselves. R5 lies below the board.
void writeOutside(const std::string& path, const Origin& origin) {
  // Counting starts at 1 because layer 0 is GLOBAL; each value is thus also the index of its name
  // in kLayers.
  enum Layer { kTop = 1, kBottom, kSilkTop, kSilkBottom };
  constexpr const char* kLayers[] = {"GLOBAL", "TOP", "BOT", "SST", "SSB"};
  constexpr int kSize = 3000, kStep = 20000;
  OutsideFile file(path);
  dbView header = OutsideFile::header(4);
  // A metric base unit is 1/254000 inch, that is 0.0001 mm. The coordinates below are the same
  // numbers for either kind of board.
  if (origin.isMetric) {
    header.flags |= kBoardMetric;
    header.resolution = 100, header.baseUnitInches = 1 / 254000.0;
  }
  file.add(kKindHeader, &header);
  // Every layer slot gets a record, the last one included. Pairs are 1 with 2 and 3 with 4: an odd
  // layer takes the next one, an even layer the one before. Layer 0 and the spare ones have no
  // partner.
  for (int i = 0; i <= kMaxLayers; ++i) {
    DbLev layer;
    DbDefault(kKindLayer, &layer, i);
    layer.flags = i <= kBottom ? kLayerRouting : kLayerDocument;
    layer.pairedLayer = uint8_t(i == 0 || i > kSilkBottom ? 0 : i % 2 ? i + 1 : i - 1);
    const char* name = i <= kSilkBottom ? kLayers[i] : "SPARE";
    file.add(kKindLayer, &layer, {name, name, name});
  }
  DbThru pad = {};
  for (DbThruLev& level : pad.level) level = {600, 600, 600, 600, 0, kShapeRound, 0, 0};
  file.add(kKindPadstack, &pad, {"VIA"}).add(kKindPadstack, &pad, {"PAD"});
  // Pin 1 lies left of the origin and pin 2 right of it. The pins of WIDE stand 600 further out,
  // so a part that changes from TWO to WIDE moves both its pins.
  file.footprint("TWO", {{0, -kSize, 0, 2, 0, 0}, {0, kSize, 0, 2, 0, 0}});
  file.footprint("WIDE", {{0, -kSize - 600, 0, 2, 0, 0}, {0, kSize + 600, 0, 2, 0, 0}});
  // R1 to R4 form a square with sides of 20000, and R5 stands apart from it. All of them start on
  // footprint 1, which is TWO.
  const Point places[] = {{0, 0}, {0, kStep}, {kStep, 0}, {kStep, kStep}, {0, 3 * kStep}};
  for (int i = 0; i < 5; ++i)
    file.component(("R" + std::to_string(i + 1)).c_str(), 1, 200000 + places[i].x,
                   200000 + places[i].y, i == 4 ? kCompBottom : 0);
  for (const char* net : {"A", "B", "C", "D", "E"}) file.net(net);

  struct Route {
    int from, fromPin, to, toPin, net;
  };
  // Parts, pins and nets count from 1 in the order in which they were added. The first route joins
  // R1.1 to R2.1 in net A, the second R1.2 to R3.1 in net B. All four run straight along the sides
  // of the square and do not cross.
  for (const Route& r : {Route{1, 1, 2, 1, 1}, {1, 2, 3, 1, 2}, {2, 2, 4, 1, 3}, {3, 2, 4, 2, 4}}) {
    DbConn route = {};
    route.fromComp = int16_t(r.from), route.fromPin = int16_t(r.fromPin);
    route.toComp = int16_t(r.to), route.toPin = int16_t(r.toPin);
    route.net = int16_t(r.net), route.cornerCount = 2;
    // This repeats the pin offsets of TWO, so a change to that footprint needs the same change
    // here, or the tracks will miss their pins. R1.1 comes to 197000,200000.
    const auto place = [&](int part, int pin) {
      return moved(places[part - 1], {200000 + (pin == 1 ? -kSize : kSize), 200000});
    };
    moveTo(route.corner[0], place(r.from, r.fromPin));
    moveTo(route.corner[1], place(r.to, r.toPin));
    route.corner[0].layer = kTop, route.corner[0].width = 480;
    file.add(kKindConnection, &route);
  }
  // R5 has both ends of net E to itself, and no track is laid out for them here.
  file.connection(5, 1, 5, 2, 5);
  for (const int footprint : {1, 2}) {
    DbObs outline = {};
    outline.owner = int16_t(footprint), outline.net = kNoNet;
    // Five corners close the rectangle, as the last repeats the first. TWO gets 4000 by 1000 to
    // each side of its origin, WIDE 5000 by 2000. One record serves for both outlines, with only
    // kind, layer and width changed between them.
    for (const Point to : {Point{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}})
      moveTo(outline.corner[outline.cornerCount++],
             {to.x * (kSize + 1000 * footprint), to.y * 1000 * footprint});
    outline.kind = kObsPlacementOutline, outline.layer = kTop;
    file.add(kKindObstacle, &outline, {"outline"});
    outline.kind = kObsComponentOutline, outline.layer = kSilkTop, outline.width = 60;
    file.add(kKindObstacle, &outline, {"silk"});
  }
  DbText text;
  DbDefault(kKindText, &text, 1);
  text.layer = kSilkTop, text.type = kTextReference, text.height = 1000, text.strokeWidth = 100;
  // The sign of the owner tells whose text it is: -3 is the third part, 2 the second footprint,
  // and 0, used below for the title, neither. The heights differ by 100 so that each name can be
  // told from the others.
  for (int i = 1; i <= (origin.partsShowNames ? 5 : 2); ++i) {
    text.owner = int16_t(origin.partsShowNames ? -i : i);
    text.y = 2000 + 100 * i;
    file.add(kKindText, &text, {"name"});
  }
  text.owner = 0, text.type = kTextFree, text.x = 150000, text.y = 150000;
  std::strcpy(text.text, "REV A");
  file.add(kKindText, &text, {"title"});
}

const std::string kDemo = platform::installationFolder() + "/demo.ZIB";

// Drives a running editor by its commands. Answers to dialogs and file questions are laid ready
// before the command that asks for them, so the order within these helpers matters.
class AtABoard : public testing::Test {
 protected:
  ~AtABoard() override { script::end(); }

  // The test must have put raw.ZIB in place before it calls this, which is why it is no SetUp.
  static void begin() {
    startEditor("raw");
    prefs.autoPan = 0, prefs.userClass = 1;
    rest();
  }

  // Long work goes on in idle steps, so these are sent until the editor is no longer busy. Without
  // this a helper could return in the middle of a command.
  static void rest() {
    script::settle();
    while (Mode.busy) platform::sendMessage(activeWindow(), platform::WM_COMMAND, IDM_IDLE);
    script::settle();
  }
  static void choose(int command) { send(command), rest(); }
  static void open(const std::string& name) { script::files({here(name)}), choose(cmd::kOpen); }
  static void saveAs(const std::string& name) { script::files({here(name)}), choose(cmd::kSaveAs); }

  // Works on the pin as a user would: picks it with the tool, clicks where it is drawn, and fills
  // in its properties. The view is prepared before board coordinates are turned into pixels. The
  // selection is dropped at the end so that the next command does not act on it.
  static void putIntoNet(const std::string& part, int pin, const std::string& net) {
    choose(kPinTool);
    DbSymPad pad;
    SymGetPadIdx(CompFind(part.c_str()), pin, &pad);
    ViewDcPrepare(1);
    script::click(activeWindow(), {ViewPixelX(pad.x), ViewPixelY(pad.y)}), rest();
    script::dialog("set 64606 " + net + ", " + kOk), choose(cmd::kProperties);
    choose(IDM_LET_GO);
  }
  // The row is chosen by the record that find returns, so find must suit the sheet: CompFind for
  // parts, NetFind for nets. Closing the sheet makes the board the active window again, which
  // putIntoNet needs for its click.
  static void edit(int sheet, int (*find)(const char*), const std::string& name,
                   const std::string& steps) {
    choose(sheet), selectRows({{find(name.c_str())}}, -1);  // the sheet has sorted them
    script::dialog(steps + ", " + kOk), choose(cmd::kProperties);
    platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
  }

  /// File > Load settings; parts that both have are updated.
  static void mergeBoard(const std::string& name) {
    script::answer(platform::Answer::No);
    script::files({here(name)}), choose(cmd::kLoadOther);
  }
  // The program works on files, so the open board is saved first and opened again afterwards. The
  // save goes to the current name; callers therefore switch to own.ZIB beforehand to keep raw.ZIB
  // as it was.
  static void mergeNetlist(const std::string& name) {
    choose(cmd::kSave);
    // Leak reports would make a sanitized build exit with an error, hence the option. The quotes
    // around &FILE keep the shell from taking the ampersand as its own.
    const std::string program = "ASAN_OPTIONS=detect_leaks=0 " + shellPathOf("ostrel") + " -B '";
    ASSERT_EQ(std::system((program + CurrentBoardName + "' '&FILE' " + name + " 2>said").c_str()),
              0)
        << contentOf("said");
    open(std::filesystem::path(CurrentBoardName).filename());
  }

  /// Pins with their nets, parts with their footprints and all that they draw.
  static std::set<std::string> design() {
    // Yields lines such as "R2.1 B" or "R3 on WIDE". Being a set, it ignores order and repeats:
    // the closing corner of an outline adds nothing. Texts are noted without their place, so a
    // name that only moves makes no difference.
    std::set<std::string> all = pinsInNets();
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      const std::string part = NameStr(CompGetPtr(id)->name);
      const ScratchSym original;
      SymGetOriginalHeader(CompGetPtr(id)->footprint, original.get());
      all.insert(part + " on " + NameStr(original->name));
      const auto note = [&](const auto& record, int kind, const std::string& words) {
        all.insert(part + " draws " + std::to_string(kind) + " on " +
                   NameStr(LevGetPtr(record.layer)->name) + words);
      };
      // The chain can run on into obstacles of other owners, so the owner is tested as well as the
      // end.
      for (int own = ObsCompFirst(id); own != 0 && ObsGetPtr(own)->owner == -id; own = ObsNext(own))
        for (const DbCrn& corner : std::span(ObsGetPtr(own)->corner, ObsGetPtr(own)->cornerCount))
          note(*ObsGetPtr(own), ObsGetPtr(own)->kind,
               " at " + std::to_string(corner.x) + "," + std::to_string(corner.y));
      DbText text;
      for (int own = TextCompFirst(id); own != 0; own = TextNext(own))
        TextGet(own, &text), note(text, text.type, std::string(": ") + text.text);
    }
    return all;
  }
  /// What a check of the whole board tells: errors, and connections that are not routed.
  static std::string verdict() {
    script::dialog(kOk), choose(cmd::kCheckDesign);
    return script::boxes().back().text;
  }
  // The check is run for the markers it leaves, and its text is dropped. Other findings, such as
  // connections without tracks, do not count here.
  static int shorts() {
    constexpr int kTrackSpacing = 2, kViaSpacing = 3;
    verdict();
    return markersOf(kTrackSpacing) + markersOf(kViaSpacing);
  }
};

class Revision : public AtABoard, public testing::WithParamInterface<Origin> {
 protected:
  static void revise(const Change& change) {
    putIntoNet(change.part, 1, change.net);
    edit(kComponentSheet, CompFind, change.other, "set 57423 " + std::string(change.footprint));
  }
};

TEST_P(Revision, GoesOnAndBackByBothRoads) {
  const Origin& origin = GetParam();
  if (std::string_view(origin.name) == "Demo")
    std::filesystem::copy_file(kDemo, "raw.ZIB");
  else
    writeOutside("raw.ZIB", origin);
  begin();
  // The board has to start without spacing errors, or those found later could not be laid to the
  // revision or the merge.
  ASSERT_EQ(shorts(), 0);
  const std::set<std::string> before = design();
  revise(origin.change);
  const std::set<std::string> after = design();
  // Makes sure that the edits took effect; otherwise the merges below would compare equal boards
  // and prove nothing.
  ASSERT_TRUE(after.contains(origin.change.part + std::string(".1 ") + origin.change.net));
  ASSERT_TRUE(after.contains(origin.change.other + std::string(" on ") + origin.change.footprint));
  // A part that changes its footprint must still show its name. Only texts that read &Comp are
  // held to this.
  for (const std::string& line : before)
    EXPECT_TRUE(!line.ends_with(": &Comp") || after.contains(line)) << line;
  ASSERT_EQ(shorts(), 0);
  saveAs("new.ZIB");

  for (const auto merge : {mergeBoard, mergeNetlist}) {
    setBoardModified(false), open("raw.ZIB"), saveAs("own.ZIB");
    const auto& last = merge == mergeBoard ? after : before;  // an older copy takes nothing back
    // The order counts: raw.ZIB is merged into the result of new.ZIB. With Demo, C1 goes to SMA by
    // both roads, then stays there after mergeBoard but returns to its first footprint after
    // mergeNetlist.
    for (const auto& [file, wanted] : {std::pair{"new.ZIB", after}, {"raw.ZIB", last}}) {
      merge(file);
      const StoredBoard once;  // without the markers of a check
      EXPECT_EQ(design(), wanted) << file;
      EXPECT_EQ(shorts(), 0) << file;
      // Merging the same file again must leave the stored board as it was after the first time.
      merge(file);
      EXPECT_EQ(design(), wanted) << file;
      EXPECT_EQ(StoredBoard().changesSince(once), "") << file;
    }
  }
}

TEST_F(AtABoard, AFootprintOfTheNetlistReachesAPartThatHasBeenOnAnother) {
  const auto give = [](const char* footprint) {
    edit(kComponentSheet, CompFind, "C1", "set 57423 " + std::string(footprint));
  };
  std::filesystem::copy_file(kDemo, "raw.ZIB");
  begin();
  give("LED5"), saveAs("new.ZIB");
  // Both rounds put C1 on SMA first. Then it either goes on to C0603 by hand, or raw.ZIB is merged
  // and leaves it on SMA. From either state the netlist must bring it to LED5.
  for (const bool byHand : {true, false}) {
    open("raw.ZIB"), saveAs("own.ZIB"), give("SMA");
    byHand ? give("C0603") : mergeBoard("raw.ZIB");
    ASSERT_TRUE(design().contains(byHand ? "C1 on C0603" : "C1 on SMA"));  // raw.ZIB is older
    mergeNetlist("new.ZIB");
    EXPECT_TRUE(design().contains("C1 on LED5")) << contentOf("own.ECO");
  }
}

// R2.1 leaves net A, which it shares with R1.1, for net B of R1.2 and R3.1. The second change
// gives the new footprint to R5, the part on the bottom.
constexpr Change kOutsideChange{"R2", "B", "R3", "WIDE"}, kChangeBelow{"R2", "B", "R5", "WIDE"};
INSTANTIATE_TEST_SUITE_P(Of, Revision,
                         testing::Values(Origin{"Demo", false, false, {"R2", "GND", "C1", "SMA"}},
                                         Origin{"PartsWithNames", false, true, kChangeBelow},
                                         Origin{"FootprintsWithNames", false, false,
                                                kOutsideChange},
                                         Origin{"Metric", true, true, kOutsideChange}),
                         [](const auto& test) { return test.param.name; });

// Steps are taken in order, each on the result of the last. VCC to X, DATA to VCC, RESET to DATA
// and X to RESET pass three names round, with X holding the first until its new name is free.
struct NewNets {
  const char* name;
  std::vector<std::pair<std::string, std::string>> steps;  ///< a pin or a net, and its net then
};

void PrintTo(const NewNets& nets, std::ostream* out) { *out << nets.name; }

class RevisionOfNets : public AtABoard, public testing::WithParamInterface<NewNets> {
 protected:
  static void revise() {
    constexpr const char* kNetName = "set 57505 ";
    for (const auto& [what, net] : GetParam().steps) {
      // A point marks a pin: "U1.14" becomes part U1 and pin 14. A word without one, such as
      // "GND", is a net to be renamed, so net names in the steps must not contain a point.
      const size_t point = what.find('.');
      if (point == what.npos) {
        edit(kNetSheet, NetFind, what, kNetName + net);
      } else {
        putIntoNet(what.substr(0, point), std::stoi(what.substr(point + 1)), net);
        choose(cmd::kMinimiseConnections);  // as merges do
      }
    }
  }
};

TEST_P(RevisionOfNets, ReachesEveryPinAndLeavesTheBoardAsWellConnected) {
  std::filesystem::copy_file(kDemo, "raw.ZIB");
  begin();
  const StoredBoard before;
  revise();
  // Guards against steps that change nothing, except in the case that has none.
  ASSERT_TRUE(GetParam().steps.empty() || StoredBoard() != before);
  const std::set<std::string> pins = pinsInNets();
  const std::string judged = verdict();
  saveAs("new.ZIB");
  for (const auto merge : {mergeBoard, mergeNetlist}) {
    open("raw.ZIB"), saveAs("own.ZIB");
    merge("new.ZIB");
    // Taken before the check below, so that its markers are not part of the comparison.
    const StoredBoard once;
    EXPECT_EQ(pinsInNets(), pins);
    EXPECT_EQ(verdict(), judged);
    // Merging a board that was not revised must not change anything, even the first time.
    if (GetParam().steps.empty()) {
      EXPECT_EQ(once.changesSince(before), "");
    }
    merge("new.ZIB");
    EXPECT_EQ(StoredBoard().changesSince(once), "");
  }
}

// Q1 joins U3.15 and R2.1, L1 joins R2.2 and D2.1. GND has a pour.
INSTANTIATE_TEST_SUITE_P(
    Of, RevisionOfNets,
    testing::Values(NewNets{"Nothing", {}},
                    NewNets{"TwoPinsExchanged", {{"R2.1", "L1"}, {"R2.2", "Q1"}}},
                    NewNets{"APinThatHasNoNet", {{"C3.1", "-"}, {"R2.2", "-"}}},
                    NewNets{"TwoNetsJoined", {{"U1.14", "DATA"}, {"U3.12", "DATA"}}},
                    NewNets{"ANetWithAnotherName", {{"C3.1", "GND"}, {"GND", "EARTH"}}},
                    NewNets{"NamesThatGoRound",
                            {{"VCC", "X"}, {"DATA", "VCC"}, {"RESET", "DATA"}, {"X", "RESET"}}}),
    [](const auto& test) { return test.param.name; });

}  // namespace
