/*
 * Builds a board of parts, a track, copper, a text and an error marker, highlights one object
 * after another and checks which places turn white. The places have letters, so a result is a
 * short word such as "abt" that can be compared whole. Each highlight has to replace the one
 * before, and with the last case everything is back in its layer's colour. The tests at the end
 * use the plain design view for highlights without a rule, long texts and posted commands.
 */
#include <gtest/gtest.h>

#include "editor/shell/commands.h"
#include "editor/shell/files/board_environment.h"
#include "support/design_view.h"
#include "zibdb/color_rules.h"
#include "zibdb/scratch.h"

using namespace platform;

namespace {

constexpr Colour kRed = rgb(255, 0, 0), kWhite = rgb(255, 255, 255), kGrey = rgb(127, 127, 127);

/// Pad a of U1 is routed by track t to pad c of U2, which has the same footprint, with b and d for
/// their second pads. Pad e of U3 has another padstack, o is copper of the track's net, x a text
/// and m an error marker.
class Highlight : public DesignView {
 protected:
  Highlight() {
    loadStrokeFont();
    prefs.hollowPads = 0;
    board.color(kRuleLayer, 1, kRed);
    board.color(kRuleHighlight, 1, kWhite);
    board.padstack(1, kShapeSquare, 150, 150);
    other = ThruCreate();
    DbThru padstack = *ThruGetPtr(1);
    // The dot in the name is there for the test that splits names at dots.
    padstack.name = NameCreate("R.5");
    ThruPut(other, &padstack);
    const int shape = board.footprint("TWO", {{0, 0}, {0, 1000}});
    board.component("U1", {1000, 1000}, shape);
    board.component("U2", {4000, 1000}, shape);
    board.component("U3", {7000, 1000}).pad({0, 0}, other);
    const int route = board.connect({1, 1}, {2, 1});
    ScratchConn connection;
    ConnGet(route, connection.get());
    // On layer 1 the connection is a track that can be seen between the pads.
    connection->corner[0].layer = connection->corner[1].layer = 1;
    connection->corner[0].width = 60;
    ConnPut(route, connection.get());
    copper = board.obstacle({{1000, 4000}, {3000, 4000}});
    // Sharing the track's net is what makes this copper light up with the net and with the
    // connection.
    ObsGetPtr(copper)->net = int16_t(NetFind("N1"));
    open();

    ScratchPack gates;
    package = PackCreate();
    DbDefault(kKindPackage, gates.get(), package);
    gates->name = NameCreate("GATES");
    PackPut(package, gates.get());
    // Only U2 goes into the package, which sets it apart from U1 with the same footprint.
    DbComp second = *CompGetPtr(2);
    second.package = int16_t(package);
    CompPut(2, &second);

    DbText text;
    TextGet(board.text("X", {5000, 3000}), &text);
    text.layer = 1;
    text.height = 800;
    text.strokeWidth = 40;
    TextPut(1, &text);
    DbError marker{};
    marker.x = 3000;  // its circle of a tenth of an inch passes x = 9000
    marker.y = 2500;
    marker.layer = 1;
    marker.type = 1;
    DbErrorPut(DbErrorCreate(), &marker);
  }

  /// The letters of what has that colour.
  std::string all(Colour colour) {
    // Pads a and c are probed 100 above their centres, because the track, 60 wide, runs through
    // the centres and would be read instead. The text and the marker consist of thin lines, so a
    // stretch is searched: for m from 8952 to 9048 in steps of 12.
    constexpr struct {
      char letter;
      int x, y, reach;
    } kPlaces[] = {{'a', 1000, 1100, 0}, {'b', 1000, 2000, 0},   {'c', 4000, 1100, 0},
                   {'d', 4000, 2000, 0}, {'e', 7000, 1000, 0},   {'t', 2500, 1000, 0},
                   {'o', 2000, 4000, 0}, {'x', 5200, 3400, 300}, {'m', 9000, 2500, 48}};
    std::string letters;
    for (const auto& place : kPlaces) {
      bool found = false;
      for (int x = place.x - place.reach; x <= place.x + place.reach; x += 12)
        found |= at(x, place.y) == colour;
      if (found) letters += place.letter;
    }
    // The letters come in the order of the table, which the expected words have to follow.
    return letters;
  }

  int other = 0, copper = 0, package = 0;  ///< the package is that of U2
};

}  // namespace

// A part number picks one pad: pad 2 of U2 lights d alone, while pad 1 lights c and the track that
// ends there. For a footprint it picks that pad on both parts. The last row names no object and
// must put out the light.
TEST_F(Highlight, LightsWhatBelongsToTheObjectAndNothingOfTheOneBefore) {
  const struct {
    int kind, id, part;
    const char* lit;
  } cases[] = {
      {kKindComponent, 1, 0, "abt"},
      {kKindComponent, 2, 2, "d"},
      {kKindComponent, 2, 1, "ct"},
      {kKindNet, NetFind("N1"), 0, "acto"},
      {kKindPadstack, other, 0, "e"},
      {kKindConnection, 1, 0, "acto"},
      {kKindFootprint, SymFind("TWO"), 0, "abcd"},
      {kKindFootprint, SymFind("TWO"), 2, "bd"},
      {kKindPackage, package, 0, "cd"},
      {kKindObstacle, copper, 0, "o"},
      {kKindText, 1, 0, "x"},
      {kKindError, 1, 0, "m"},
      {0, 0, 0, ""},
  };
  for (const int translucent : {0, 1}) {
    prefs.translucent = translucent;
    freshPicture();
    for (const auto& row : cases) {
      UHighlightObject(row.kind, row.id, row.part);
      EXPECT_EQ(all(kWhite), row.lit) << "case " << &row - cases << ", translucent " << translucent;
    }
    // Nothing may stay white or be wiped out once the last light is off.
    EXPECT_EQ(all(kRed), "abcdetoxm");
  }
}

TEST_F(Highlight, GreyViewLeavesItsColourOnlyToWhatIsLit) {
  command(cmd::kGreyView);
  UHighlightObject(kKindComponent, 1, 0);
  EXPECT_EQ(all(kRed), "abtm") << "and to error markers";
  EXPECT_EQ(all(kGrey), "cdeox");
  // The command is a switch, so a second time ends the grey view.
  command(cmd::kGreyView);
  EXPECT_EQ(all(kGrey), "");
}

TEST_F(Highlight, NamesWithDotsFindPadstackLayers) {
  // The name itself holds a dot, so the layer is what follows the last one. Case does not matter,
  // and the pin of the result is the layer, 2 for the bottom.
  EXPECT_EQ(UiProbeString("r.5.bot", 0, 0), 1);
  EXPECT_EQ(Ui->probed.kind, kKindPadstack);
  EXPECT_EQ(Ui->probed.id, other);
  EXPECT_EQ(Ui->probed.pin, 2);
}

// No colour is set for highlights here, and white has to come by itself.
TEST_F(DesignView, AHighlightShowsWithLayerRulesOnly) {
  board.color(kRuleLayer, 1, kRed);
  const int track = board.obstacle({{1000, 1000}, {4000, 1000}});
  open();
  UHighlightObject(kKindObstacle, track, 0);
  EXPECT_EQ(at(2000, 1000), kWhite);
}

TEST_F(DesignView, ALongValueShowsFarFromItsComponent) {
  loadStrokeFont();
  board.color(kRuleLayer, 1, kRed);
  const int id = board.component("U1", {500, 2000}).pad({0, 0});
  DbComp part = *CompGetPtr(id);
  // Eighty wide letters reach from the part at x = 500 into a view that starts at x = 7500, where
  // the part itself is out of sight. Choosing what to draw by the part's place alone would lose
  // the text.
  part.value = NameCreate(std::string(80, 'W').c_str());
  CompPut(id, &part);
  DbText text;
  TextGet(board.text("&Value", {0, 0}, -id), &text);
  text.type = kTextValue, text.layer = 1, text.height = 500;
  TextPut(1, &text);
  open();
  ZoomToKeepCursor(8500, 2500, 2000, 1000);
  EXPECT_NE(std::ranges::count(freshPicture(), kRed), 0);
}

TEST_F(DesignView, ACommandIsPostedToTheCurrentWindow) {
  open();
  UPostCommand(cmd::kRedraw);
  Message message;
  // The command has to wait in the window's queue and not be carried out within the call.
  EXPECT_TRUE(takeMessage(message, window, WM_COMMAND, WM_COMMAND));
}
