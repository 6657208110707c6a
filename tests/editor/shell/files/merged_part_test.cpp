// Somebody gets a part of the board, and it comes back by File > Load settings.
#include "editor/placer/parts/pin_exchange.h"
#include "editor/sheets/sheet.h"
#include "platform/files.h"
#include "support/copper.h"
#include "support/person.h"
#include "support/programs.h"
#include "support/stored_board.h"
#include "zibdb/edit_level.h"

using namespace person;

namespace {

// The reference is X70 at each call, so two boards that were given a part this way hold different
// parts of the same name.
void makePart(Point place) {
  script::dialog(set(kReference, "X70") + set(kFootprint, "DIP8") + kOk);
  choose(cmd::kNewComponent), click(place), press(platform::VK_ESCAPE);
}

void merge(const char* file) {
  script::answer(platform::Answer::No), script::files({here(file)});
  choose(cmd::kLoadOther);
}

// Deletes by way of the component sheet, as a person would. Free vias are components too, but are
// left out of the rows and so stay on the board. The rows are gathered first and go in one
// command; then the sheet is closed, so that later clicks reach the design.
void deleteAllBut(const std::set<std::string>& parts) {
  choose(kComponentSheet);
  std::vector<Row> rows;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& part = *CompGetPtr(id);
    if (!part.freeVia && !parts.contains(NameStr(part.name))) rows.push_back({id});
  }
  selectRows(rows, -1), choose(cmd::kDelete);
  platform::sendMessage(activeWindow(), platform::WM_CLOSE), rest();
}

}  // namespace

TEST_F(AtTheDemo, GetsAPartBackThatLeavesTheRestAlone) {
  choose(cmd::kSave);
  const StoredBoard before;
  const auto pins = pinsInNets();
  script::files({here("part.ZIB")}), choose(cmd::kSaveAs);
  deleteAllBut({"U2", "C6", "C7", "R2", "D2"});
  // The second round repeats the merge with a part file whose datum has moved. At the end of a
  // round "part.ZIB" is opened again, because the datum has to be changed there and not in the
  // whole board.
  for (const bool hasOtherDatum : {false, true}) {
    SCOPED_TRACE(hasOtherDatum);
    if (hasOtherDatum) choose(cmd::kMoveDatum), click({500, 300}), press(platform::VK_ESCAPE);
    choose(cmd::kSave);
    script::files({here("b.ZIB")}), choose(cmd::kOpen);
    // The first merge must find that nothing is new, and the second that the first has left
    // nothing behind.
    for (int time = 1; time <= 2; ++time) {
      merge("part.ZIB");
      EXPECT_EQ(pinsInNets(), pins);
      EXPECT_EQ(StoredBoard().changesSince(before), "");
    }
    script::answer(platform::Answer::No);  // to saving the board
    script::files({here("part.ZIB")}), choose(cmd::kOpen);
  }
}

TEST_F(AtTheDemo, KeepsTheNewPartsOfBoth) {
  // The copy is made before either part exists, so the two X70 have no common origin and must not
  // be taken for one part.
  std::filesystem::copy_file("b.ZIB", "part.ZIB");
  const Point places[] = {{500, 2600}, {2500, 2600}};
  makePart(places[0]), choose(cmd::kSave);
  script::files({here("part.ZIB")}), choose(cmd::kOpen);
  makePart(places[1]), choose(cmd::kSave);
  script::files({here("b.ZIB")}), choose(cmd::kOpen);
  for (int time = 1; time <= 2; ++time) {
    merge("part.ZIB");
    // The board's own X70 keeps its name, and the one that comes in gets three zeros: X70000. The
    // second merge has to recognize it; otherwise it would come in once more, as X70000000.
    for (const auto& [name, place] : {std::pair{"X70", places[0]}, {"X70000", places[1]}}) {
      ASSERT_NE(CompFind(name), 0);
      const DbComp& part = *CompGetPtr(CompFind(name));
      EXPECT_EQ(inMils({part.x, part.y}), place) << name;
    }
    EXPECT_EQ(CompFind("X70000000"), 0);
  }
}

/// The board has deleted R9, and the copy has led a track on a layer that the board does not use.
TEST_F(AtTheDemo, IsToldOfPartsThatAreThereAgainAndOfLayersInUse) {
  constexpr int kRouting = 57232;
  // The copy still has R9, which is deleted from the board in the next steps.
  choose(cmd::kSave), std::filesystem::copy_file("b.ZIB", "part.ZIB");
  choose(kComponentSheet), selectRows({{CompFind("R9")}}, -1), choose(cmd::kDelete);
  platform::sendMessage(activeWindow(), platform::WM_CLOSE), choose(cmd::kSave);
  ASSERT_EQ(CompFind("R9"), 0);
  script::files({here("part.ZIB")}), choose(cmd::kOpen);
  const int inner = LevFind("INNER1");
  choose(kLayerSheet), selectRows({{inner}}, -1);
  script::dialog(click(kRouting) + kOk), choose(cmd::kProperties);
  // The corners are changed in the database itself: what RESET had on BOTTOM now runs on INNER1.
  // This gives the copy copper on a layer that the board has not set up for routing.
  for (const int id : connectionsOf(NetFind("RESET")))
    for (DbCrn& corner : std::span(ConnGetPtr(id)->corner, ConnGetPtr(id)->cornerCount))
      if (corner.layer == LevFind("BOTTOM")) corner.layer = uint8_t(inner);
  choose(cmd::kSave);
  script::files({here("b.ZIB")}), choose(cmd::kOpen);
  merge("part.ZIB");
  EXPECT_NE(lastBox().find("still has them: R9"), std::string::npos) << lastBox();
  EXPECT_NE(lastBox().find("new copper there: INNER1"), std::string::npos) << lastBox();
  // The merge has to turn the layer into a routing layer, or the board would hold tracks on a
  // layer that it does not route.
  EXPECT_TRUE(LevIsRouting(inner));
}

TEST_F(AtTheDemo, IsToldWhichNetsAMergeHasOpened) {
  choose(cmd::kSave);
  script::files({here("part.ZIB")}), choose(cmd::kSaveAs);
  // In "part.ZIB" net L8 loses its tracks, and then a part is moved from x = 2825 to x = 3300, by
  // 475 mils. "b.ZIB" still has the net routed with the part in its old place.
  choose(kNetSheet), selectRows({{NetFind("L8")}}, -1), choose(cmd::kUnrouteRows);
  choose(kDesignWindow), choose(kComponentTool);
  click({2825, 850}), click({3300, 850}), press(platform::VK_ESCAPE);
  choose(cmd::kSave);
  script::files({here("b.ZIB")}), choose(cmd::kOpen);
  merge("part.ZIB");
  EXPECT_NE(lastBox().find("since the merge: L8"), std::string::npos) << lastBox();
  // L8 is open before this second merge already, so it is no longer a net that the merge has
  // opened, and the message must leave it out.
  merge("part.ZIB");
  EXPECT_EQ(lastBox().find("since the merge"), std::string::npos) << lastBox();
}

/// Pin 1 of R3 has changed places twice. One copy lacks R4, where the first net of R2 has gone.
TEST_F(AtTheDemo, KeepsSwapsThatTheSchematicKnows) {
  choose(cmd::kSave);
  std::filesystem::copy_file("b.ZIB", "whole.ZIB");
  script::files({here("part.ZIB")}), choose(cmd::kSaveAs);
  deleteAllBut({"U1", "U2", "R2", "R3"});
  choose(cmd::kSave);
  script::files({here("b.ZIB")}), choose(cmd::kOpen);
  // With nets a, b and c on pin 1 of R2, R3 and R4, the first trade gives b, a, c and the second
  // b, c, a. The net of R2 thus ends at R4, which "part.ZIB" does not have.
  for (const auto& [a, b] : {std::pair{"R2", "R3"}, {"R3", "R4"}}) {
    EditLevel step;
    const PinTrade trade[] = {{{CompFind(a), 1}, {CompFind(b), 1}}};
    updateConnections(trade);
    step.keep();
    // The answers are queued before the back annotation that asks for them. It follows each trade,
    // so the schematic has been told of both when the copies are merged.
    for (int question = 1; question <= 2; ++question) script::answer(platform::Answer::Yes);
    choose(cmd::kBackAnnotate), script::begin();
  }
  const auto pins = pinsInNets();
  // What has been handed to the schematic must not be undone on the board alone, so the undo has
  // to leave the pins as they are.
  choose(cmd::kUndo);
  EXPECT_EQ(pinsInNets(), pins);
  const StoredBoard before;
  // Neither copy knows of the trades, yet merging it may not bring the old pins back.
  for (const char* const copy : {"part.ZIB", "whole.ZIB"}) {
    SCOPED_TRACE(copy);
    merge(copy);
    EXPECT_EQ(pinsInNets(), pins);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}

/// The schematic has the new names, and its netlist has given them to other parts there.
TEST_F(AtTheDemo, LosesNothingToACopyThatGotItsNewNames) {
  choose(cmd::kSave);
  std::filesystem::copy_file("b.ZIB", "copy.ZIB");
  choose(cmd::kRenameComponents);
  for (int question = 1; question <= 2; ++question) script::answer(platform::Answer::Yes);
  choose(cmd::kBackAnnotate), script::begin(), choose(cmd::kSave);
  // The leak check is switched off because leaks would make the program end with an error status,
  // and the status is what the test looks at. The single quotes keep the shell from reading '&' as
  // its sign for the background.
  const std::string merged = "ASAN_OPTIONS=detect_leaks=0 " + shellPathOf("ostrel") +
                             " -B copy.ZIB '&PATHcopy.ECO' '" + here("b.ZIB") + "' 2>said";
  ASSERT_EQ(std::system(merged.c_str()), 0);
  const auto pins = pinsInNets();
  const StoredBoard before;
  // The copy now has the new names as well, so parts must be matched in a way that survives the
  // renaming. The second round shows that the first merge left nothing that would count as a
  // change.
  for (int time = 1; time <= 2; ++time) {
    merge("copy.ZIB");
    EXPECT_EQ(pinsInNets(), pins);
    EXPECT_EQ(StoredBoard().changesSince(before), "");
  }
}
