// Every editing tool under random clicks, drags, keys and commands.
#include "support/random_work.h"

#include "editor/edits/net_membership.h"

namespace {

using namespace cmd;

class EveryTool : public RandomWork {};

TEST_P(EveryTool, Components) {
  work({.tools = {kComponentTool},
        .commands = {kRotate, kRotateAboutCorner, kOppositeSide, kFollowPointer, kNewItem, kDelete,
                     kLock, kMakeCluster, kBreakCluster, kMinimiseConnections, kFirstLayer + 2,
                     kProperties, kSwap},
        .keepsSpacings = true});
  // A run in which nothing was ever undone would pass without having tested undo, so at least one
  // must have happened.
  EXPECT_GT(undone, 0);
}

TEST_P(EveryTool, PartsMoveAndGoAfterTheirNetsWereMinimised) {
  const auto netsAreWhole = [] {
    // The depth is part of the loop's condition, so nets are judged only while nothing is picked
    // or carried; in between, tracks may hang loose. A result of 0 or 1 from NetCheck passes.
    for (int net = 1; AltGetDepth() == 0 && net <= boardHeader().netCount; ++net)
      EXPECT_LE(NetCheck(net), 1) << "in pieces: " << NameStr(NetGetPtr(net)->name);
  };
  work({.tools = {kComponentTool},
        .commands = {kMinimiseConnections, kRotate},
        .judge = netsAreWhole,
        .keepsSpacings = true});
  work({.tools = {kComponentTool},
        .commands = {kMinimiseConnections, kDelete},
        .judge = netsAreWhole,
        .keepsSpacings = true});
}

TEST_P(EveryTool, PartsWhoseTracksAreCleanedUp) {
  constexpr int kDialogs = 60;
  // Commands come at random, so the number of dialogs is not known beforehand. A stock of answers
  // is queued before the work begins.
  for (int i = 0; i < kDialogs; ++i) platform::script::dialog("click 31340");
  work({.tools = {kComponentTool, kStartSegmentEditing},
        .commands = {kCleanUp, kRotate, kUnrouteTrack},
        .keepsSpacings = true,
        .tidying = {kCleanUp}});
  EXPECT_GT(undone, 0);
}

TEST_P(EveryTool, Pins) {
  prefs.allowCompEdits = 1;
  work({.tools = {kPinTool, kPinTool, kGateSwapTool},
        .commands = {kRotate, kFollowPointer, kNewItem, kProperties},
        .keepsSpacings = true});
}

TEST_P(EveryTool, NetsOfPins) {
  constexpr int kDialogs = 60;
  for (int i = 0; i < kDialogs; ++i) {
    // The product is taken modulo the number of nets and then raised by one, which gives 1 to
    // netCount. With 10 nets the rounds start with 1, 8, 5, 2. The board must have at least one
    // net, or the remainder divides by zero.
    const std::string net = NameStr(NetGetPtr(1 + i * 7 % boardHeader().netCount)->name);
    platform::script::dialog("set 64606 " + net + ", click 31340, click 31342");
  }
  // The queued answers put pins into other nets, so the run is told that net membership may
  // change.
  work({.tools = {kPinTool},
        .commands = {kProperties, kProperties, kMinimiseConnections},
        .changesNets = true,
        .keepsSpacings = true});
  EXPECT_GT(undone, 0);
}

TEST_P(EveryTool, NetsOfFreeVias) {
  const platform::Rect view = platform::clientRect(activeWindow());
  // The via array has to be active and settled before the button goes down, or the drag would not
  // draw vias.
  send(kZoomAll), send(kViaArray), platform::script::settle();
  // The drag runs from a quarter to three quarters of the window, in pixels: in a window of 800 by
  // 600 from {200, 150} to {600, 450}. It gives the free vias that the tool picks further down.
  platform::script::pressButton(activeWindow(), {view.right / 4, view.bottom / 4});
  const platform::Point end{view.right * 3 / 4, view.bottom * 3 / 4};
  platform::script::moveMouse(activeWindow(), end);
  platform::script::releaseButton(activeWindow(), end);
  platform::script::settle();
  // The array tool is let go first, so that the random work starts with nothing in hand.
  send(IDM_LET_GO);
  constexpr int kDialogs = 60;
  for (int i = 0; i < kDialogs; ++i) {
    const std::string net = NameStr(NetGetPtr(1 + i * 7 % boardHeader().netCount)->name);
    // The first number names another control than in the test for pins, because this dialog
    // belongs to vias. An answer must fit the dialog that takes it.
    platform::script::dialog("set 57083 " + net + ", click 31340, click 31342");
  }
  work({.tools = {kPickFreeVias},
        .commands = {kProperties, kProperties, kFollowPointer},
        .changesNets = true,
        .keepsSpacings = true},
       12);
  EXPECT_GT(undone, 0);
}

TEST_P(EveryTool, TextsAndObstacles) {
  work({.tools = {kTextTool, kObstacleTool, kNewObstacle},
        .commands = {kRotate, kMirror, kOppositeLayer, kFollowPointer, kNewItem, kDelete, kFinish,
                     kArc, kEditSegment, kExchangeEnds, kFirstLayer + 1},
        .keepsSpacings = true},
       9);
  EXPECT_GT(undone, 0);
}

TEST_P(EveryTool, Sheets) {
  // The common end of the sheet answers. Those that set a field first finish with a comma and a
  // space, so that this can be appended.
  const std::string ok = "click 31340, click 31340, click 31342";
  // Each sheet row holds the sheet, the kind of item in it, the command to send and the answers
  // for the dialogs which that command opens. A row's answers must therefore change together with
  // its command.
  work({.tools = {kComponentTool, kObstacleTool, kPickFreeVias},
        .commands = {kFollowPointer, kNewItem},
        .changesNets = true,
        .keepsSpacings = true,
        .sheets = {
            {kComponentSheet, kKindComponent, kNewItem, ok},
            {kComponentSheet, kKindComponent, kProperties, "set 57429 #0, set 57432 #0, " + ok},
            {kComponentSheet, kKindComponent, kOppositeSide, ok},
            {kObstacleSheet, kKindObstacle, kProperties, "set 62599 #, " + ok},
            {kObstacleSheet, kKindObstacle, kProperties,
             "set 62511 Copper area, set 62537 TOP, " + ok},
            {kTextSheet, kKindText, kProperties, "set 51849 #, " + ok},
            {kPadstackSheet, kKindPadstack, kProperties,
             "click 56911, set 56925 #, set 56921 #, " + ok, 1},
            {kFootprintSheet, kKindFootprint, kProperties, "set 55851 #, " + ok},
            {kNetSheet, kKindNet, kProperties, "set 57581 #, " + ok},
            {kNetSheet, kKindNet, kProperties, "set 57586 200, set 57571 #, " + ok},
            {kNetSheet, kKindNet, kForceWidths, ok},
            {kNetSheet, kKindNet, kAssignVias, "set 64592 1, " + ok},
            {kComponentSheet, kKindComponent, kChangeFootprint, "set 57423 C0805, " + ok},
            {kPadstackSheet, kKindPadstack, kCopyPadstackLayer,
             "choose 64191 1, choose 64194 2, set 64197 #, " + ok, 1},
            {kSpacingSheet, kKindLayer, kProperties, "set 54516 #, " + ok}}});
  EXPECT_GT(undone, 0);
}

TEST_P(EveryTool, NewPartsAndTheirTracks) {
  constexpr int kDialogs = 100;
  // One stock serves both the part placed by hand below and those that the random work adds.
  for (int i = 0; i < kDialogs; ++i)
    platform::script::dialog("set 57423 C0603, click 31340, click 31342");
  send(kComponentTool), send(kNewComponent);  // the footprint comes from the library, and stays
  platform::script::settle(), send(IDM_LET_GO);
  work({.tools = {kComponentTool, kConnectionTool, kDefaultRouting},
        .commands = {kNewComponent, kNewComponent, kAddConnection, kNewObstacle},
        .changesNets = true,
        .keepsSpacings = true});
}

TEST_P(EveryTool, Blocks) {
  // Here the tool takes whole blocks, so one delete or turn can reach parts, tracks and texts
  // together.
  work({.tools = {kBlockTool},
        .commands = {kRotate, kFollowPointer, kFollowPointer, kFinish, kLock, kDelete,
                     kBlockKeepsTracks},
        .keepsSpacings = true});
}

TEST_P(EveryTool, DimensionsMeasuresAndMarkers) {
  // Only tools and commands are given, by position; the other settings keep their defaults.
  work({{kDimensionTool, kMeasureTool, kDimensionTool, kErrorTool},
        {kRotate, kNewItem, kDelete, kNextError, kDimensionAbsolute, kDimensionRelative,
         kDimensionAtPads, kDimensionAtOutlines}});
  EXPECT_GT(undone, 0);
}

TEST_P(EveryTool, Connections) {
  constexpr int kNamesGiven = 60;
  for (int i = 0; i < kNamesGiven; ++i) platform::script::dialog("click 31340");
  // Given by position: after the commands come changesNets and then the judge. A new field between
  // them in the struct would shift these values.
  work({{kConnectionTool},
        {kAddConnection, kDeleteConnection, kDisconnectPin, kChooseNet},
        true,
        [] {  // no pin is in two nets
          // Each entry begins with the pin, followed by a space and more. Only the part before the
          // space goes into the set, so "x A" and "x B" both give x, and the second insert reports
          // the pin as already there.
          std::set<std::string> pins;
          for (const std::string& pin : pinsInNets())
            EXPECT_TRUE(pins.insert(pin.substr(0, pin.find(' '))).second) << pin;
        }});
  EXPECT_GT(undone, 0);
}

// Every test above runs once in each workplace, so a tool added to one of them is tried in all.
INSTANTIATE_TEST_SUITE_P(AtRandom, EveryTool, everyWorkplace(), nameOfWorkplace);

}  // namespace
