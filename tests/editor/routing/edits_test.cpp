// The commands for a held connection: widths, layers, vias, locks and unrouting.
#include "editor/routing/routing.h"
#include "editor/shell/frame/status.h"
#include "hand_session.h"
#include "zibdb/edit_level.h"

namespace {

using HandEdits = Hand;
using platform::Answer;

// Ends in a space because the width is appended directly behind it.
constexpr char kWidthField[] = "set 56321 ";

/// A width in base units, for one of the dialog's three scopes.
void planWidth(int width, int scope) {
  // The width is written as the dialog shows it, not in base units. The steps wait for the next
  // dialog, so this comes before the command that opens it.
  script::dialog(kWidthField + std::string(UiUnitsFromBase(width)) + ", click " +
                 std::to_string(scope) + ", click 31340");
}
constexpr int kOfSegment = 56330, kOfConnection = 56335, kOfNet = 56340;

void allowWidths(int net) {
  DbNet rules = *NetGetPtr(net);
  // Raises the upper limit far above the widths used here, so that the limit of the net does not
  // bring up a question that a test is not about.
  rules.maxWidth = 6000;
  NetPut(net, &rules);
}

std::vector<int> widthsOf(int id) {
  std::vector<int> widths;
  for (const DbCrn& corner : segmentsOf(*ConnGetPtr(id))) widths.push_back(corner.width);
  return widths;
}

TEST_F(HandEdits, AWidthIsForTheSegmentTheConnectionOrTheNet) {
  const PadOf a = pad({10, 10}), b = pad({70, 30});
  const int held = route(a, b, {{10, 10}, {50, 10}, {70, 30}}, "A");
  const int other = route(b, pad({70, 50}), {{70, 30}, {70, 50}}, "A");
  allowWidths(NetFind("A"));
  start(cmd::kDefaultRouting, true);
  // The cases build on each other: 600 reaches the held piece alone, 720 then covers both pieces
  // of the connection, and 840 also reaches the other connection of the net. Each width differs
  // from the one before, so a scope that is too small shows.
  const struct {
    int width, scope;
    std::vector<int> ofHeld, ofOther;
  } cases[] = {{600, kOfSegment, {600, kWidth}, {kWidth}},
               {720, kOfConnection, {720, 720}, {kWidth}},
               {840, kOfNet, {840, 840}, {840}}};
  for (const auto& c : cases) {
    planWidth(c.width, c.scope), hold({20, 10}), command(cmd::kChangeWidth);
    EXPECT_EQ(widthsOf(held), c.ofHeld);
    EXPECT_EQ(widthsOf(other), c.ofOther);
  }
  EXPECT_EQ(lastQuestion(), "");
}

TEST_F(HandEdits, AWidthBelowNothingIsRefusedWithAReason) {
  const int id = route({{10, 10}, {50, 10}});
  start(cmd::kDefaultRouting);
  planWidth(-600, kOfSegment), hold({20, 10}), command(cmd::kChangeWidth);
  EXPECT_EQ(lastQuestion(), "That is no width.");
  EXPECT_EQ(widthsOf(id), std::vector{kWidth});
}

TEST_F(HandEdits, TheWidthRuleOfAnyLayerOfTheConnectionIsAskedAbout) {
  const int id = route({{10, 10}, {40, 10, 2, kVia}, {70, 10}});
  const int net = ConnGetPtr(id)->net;
  allowWidths(net);
  // The rule is for layer 2, while the track is held at (20, 10), where it runs on layer 1. The
  // scope is the whole connection, so the rule of the far piece has to be found as well.
  const DbAttr rule{kAttrNetWidth, kKindNet, kKindLayer, 0, int16_t(net), 2, 0, 0, kWidth, {}};
  AttrPut(&rule);
  start(cmd::kDefaultRouting);
  planWidth(600, kOfConnection), hold({20, 10}), command(cmd::kChangeWidth);
  ASSERT_EQ(script::boxes().size(), 1u);
  EXPECT_EQ(lastQuestion(), "Width already specified for layer 2. Override?");
}

/// The routing window holds the left end of the track only. Another net is close to its right end.
class HandEditsInASmallWindow : public Hand {
 protected:
  // With a window of 40 around (20, 30), a track that ends at x = 90 is mostly outside of it.
  HandEditsInASmallWindow() { strategy.mapWidth = strategy.mapHeight = 40; }

  void open(Step neighbour, int tool = cmd::kDefaultRouting) {
    id = route({{10, 30}, {90, 30}});
    allowWidths(ConnGetPtr(id)->net);
    // The neighbour is a short track of 4 with a net of its own. Its place decides whether the
    // long track has room to grow where the window does not reach.
    route({neighbour, {neighbour.x + 4, neighbour.y}});
    start(tool, true);
    zoomTo({20, 30}, 30);
  }
  int id = 0;
};

TEST_F(HandEditsInASmallWindow, AWidthThatComesTooCloseOutsideIsAskedAbout) {
  open({80, 31});
  script::answer(Answer::No);
  planWidth(900, kOfConnection), hold({20, 30}), command(cmd::kChangeWidth);
  EXPECT_EQ(lastQuestion(), "Width change will create errors. Is this Ok?");
  script::answer(Answer::No);
  // The command for one step wider is held to the same rule as the dialog: it asks once more,
  // which makes two boxes, and No leaves the old width.
  hold({20, 30}), command(cmd::kWider), command(IDM_LET_GO);
  EXPECT_EQ(script::boxes().size(), 2u);
  EXPECT_EQ(widthsOf(id), std::vector{kWidth});
}

TEST_F(HandEditsInASmallWindow, AWidthThatFitsOutsideIsNot) {
  open({80, 40});
  hold({20, 30}), command(cmd::kWider), command(IDM_LET_GO);
  EXPECT_EQ(lastQuestion(), "");
  // Ten steps away there is room, so the width grows by 60 without a question.
  EXPECT_EQ(widthsOf(id), std::vector{kWidth + 60});
}

TEST_F(HandEditsInASmallWindow, ASlidingSegmentTakesNoLayerThatIsBlockedOutside) {
  // This track crosses the long one at x = 80 on layer 2, outside of the window. A look at the
  // window alone would find layer 2 free.
  route({{80, 20, 2}, {80, 40}});
  open({80, 50}, cmd::kStartSegmentEditing);
  click({20, 30});
  ASSERT_TRUE(holdsConnection());
  command(cmd::kFirstLayer + 2), command(IDM_LET_GO);
  EXPECT_EQ(layersOf(id), std::vector{1});
}

TEST_F(HandEditsInASmallWindow, ATrackIsUnroutedUpToTheWindow) {
  open({80, 50});
  hold({20, 30}), command(cmd::kUnrouteTrack);
  // The piece inside the window is open, and the rest keeps its track from the edge of the window
  // on. The new corner lies exactly on that edge.
  EXPECT_EQ(layersOf(id), (std::vector{0, 1}));
  EXPECT_EQ(places(id)[1], (Point{UrState.innerBox.xMax, 30 * kGrid}));
}

TEST_F(HandEditsInASmallWindow, ALineThatLeavesItIsToldOfWhereverThatKeepsItOpen) {
  prefs.autoTool = 1;
  // The first line lies wholly outside, the second has one pad outside, and the third is closed
  // off by the track at x = 50. Only for the first two would a larger window help, so the third
  // must not be told of it.
  unrouted({5, 10}, {5, 50}), unrouted({45, 10}, {95, 10}), unrouted({45, 40}, {55, 40});
  route({{50, 35}, {50, 45}});
  open({80, 50});
  command(cmd::kZoomAll);
  const struct {
    const char* what;
    int tool;
    Step at;
    bool isTold;
  } cases[] = {{"a line outside", kRouteTool, {5, 30}, true},
               {"where no line is", kRouteTool, {10, 50}, false},
               {"a line outside, for a tool that does not route", kTextTool, {5, 30}, false},
               {"one pad lies outside", kRouteTool, {50, 10}, true},
               {"a track is in the way", kRouteTool, {47, 40}, false}};
  for (const auto& c : cases) {
    command(c.tool), click({20, 57});  // the first is for the chosen tool only
    // Overwrites the status, so that a message left by the case before cannot be taken for a new
    // one.
    UStatusAnnounce("-");
    click(c.at), command(cmd::kFinish);
    EXPECT_EQ(std::string(Ui->block->status).find("dotted box") != std::string::npos, c.isTold)
        << c.what << ": " << Ui->block->status;
    command(IDM_LET_GO);
  }
}

TEST_F(HandEdits, ARunChangesItsLayerAndLosesTheViaThatJoinsNothing) {
  const int id = route({{10, 10}, {30, 10}, {40, 20, 2, kVia}, {70, 20}});
  const int onPad = route(surfacePad({10, 40}, 1), pad({70, 40}), {{10, 40}, {70, 40}}, "B");
  start(cmd::kDefaultRouting, true);
  // The command for layer n is kFirstLayer + n. The run reaches from the first pad to the via, so
  // both pieces before the via change, although one was held.
  hold({15, 10}), command(cmd::kFirstLayer + 2);
  EXPECT_EQ(layersOf(id), (std::vector{2, 2, 2}));
  // With layer 2 on both sides, the via has nothing left to join.
  EXPECT_FALSE(hasVia(*ConnGetPtr(id)));
  script::answer(Answer::No);
  // This track starts on a pad that exists on layer 1 only. On layer 2 it would no longer reach
  // the pad, so the command asks, and No keeps the layer.
  hold({30, 40}), command(cmd::kFirstLayer + 2);
  EXPECT_EQ(lastQuestion(), "This operation will create a DRC violation.  Continue?");
  EXPECT_EQ(layersOf(onPad), std::vector{1});
}

TEST_F(HandEdits, AConnectionThatWasPassedOverCanBePickedAgain) {
  const int first = route({{10, 10}, {70, 10}});
  route({{10, 30}, {70, 30}});
  start(cmd::kDefaultRouting, true);
  for (const int next : {int{cmd::kExchangeEnds}, int{cmd::kAddVia}, int{kManualShoveTool}}) {
    // The first track is held and then passed over for the second, on which the command is used.
    // After letting go, a click on the first must find it again, so nothing may stay marked as
    // passed over.
    hold({30, 10}), hold({30, 30}), command(next), command(IDM_LET_GO), click({30, 10});
    EXPECT_EQ(MzGoal.connIndex, first) << next;
    command(IDM_LET_GO);
  }
}

TEST_F(HandEdits, AViaOrAFreeViaEndsTheTrackSoFar) {
  FrViaSetupDatabase();
  const int id = unrouted({10, 10}, {70, 10});
  start(cmd::kDefaultRouting, true);
  // The click is 4 away from the pad at 10, and no via is placed there; at 30 it is.
  click({14, 10}), command(cmd::kAddVia);
  EXPECT_FALSE(hasVia(*ConnGetPtr(id)));
  click({30, 10}), command(cmd::kAddVia);
  EXPECT_EQ(ConnGetPtr(id)->corner[1].via, kVia);
  command(cmd::kUndo);
  EXPECT_FALSE(hasVia(*ConnGetPtr(id)));
  command(cmd::kFirstLayer + 2), click({50, 10}), command(cmd::kAddFreeVia);
  ASSERT_EQ(FrViaGetCount(0, kFreeVia), 1);
  // The free via ends the first part of the track, and the connection that is still held goes on
  // from it, here at (50, 10).
  EXPECT_EQ(placeOf(heldConn().corner[MzGoal.crn1Index]), place({50, 10}));
  command(cmd::kFinish);
  EXPECT_EQ(unroutedPieces(1), 0);
  EXPECT_EQ(faults(), "");
}

class HandEditsWithManyVias : public Hand {
 protected:
  static constexpr int kProbePad = 4, kThinVia = 5;

  HandEditsWithManyVias() : Hand(kThinVia) {
    definePadstack(kProbePad, 500), definePadstack(kThinVia, 400);
    ThruGetPtr(kProbePad)->flags |= kPadstackTestPoint;
  }
};

TEST_F(HandEditsWithManyVias, TheChoiceOffersThoseThatFitAndIsOneUndo) {
  // The second track runs 1.6 beside the via, which limits what may replace it.
  const int id = route({{10, 10}, {40, 10, 2, kVia}, {70, 10}});
  route({{10, 11.6}, {70, 11.6}});  // no room for the big one
  start(cmd::kDefaultRouting, true);
  const auto viaAfter = [&](const char* steps) {
    script::dialog(steps), hold({37, 10}), command(cmd::kChangeVia), command(IDM_LET_GO);
    return ConnGetPtr(id)->corner[1].via;
  };
  // Escape must leave the via as it was, while Enter also makes the chosen one current for later
  // vias.
  EXPECT_EQ(viaAfter("choose 56391 3, key Escape"), kVia);
  EXPECT_EQ(viaAfter("choose 56391 3, key Enter"), kThinVia);
  EXPECT_EQ(UrViaGetCurrent(), kThinVia);
  command(cmd::kUndo);
  EXPECT_EQ(ConnGetPtr(id)->corner[1].via, kVia);
}

TEST_F(HandEditsWithManyVias, AHoleThatTracksShareIsOneWhateverBecomesOfIt) {
  FrViaSetupDatabase();
  const PadOf from = pad({10, 10});
  // Both tracks pass through the same hole at (40, 10) on their way to different pads.
  for (const Step end : {Step{70, 10}, Step{40, 40}})
    route(from, pad(end), {{10, 10}, {40, 10, 2, kVia}, end}, "N");
  start(cmd::kDefaultRouting, true);
  const auto vias = [] {
    std::vector<int> padstacks;
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      for (const DbCrn& corner : cornersOf(*ConnGetPtr(id)))
        if (corner.via) padstacks.push_back(corner.via);
    return padstacks;
  };
  // The thin via is entry 4 here and entry 3 in the test before, because there the list leaves out
  // one that does not fit.
  script::dialog("choose 56391 4, key Enter");
  hold({60, 10}), command(cmd::kChangeVia), command(IDM_LET_GO);
  // Only one track was held, but the hole is shared, so both have to take the new padstack.
  EXPECT_EQ(vias(), (std::vector{kThinVia, kThinVia}));

  hold({60, 10}), command(cmd::kAddFreeVia);
  // The free via is a component and replaces the vias of both tracks, so no corner keeps one. A
  // single undo gives both back.
  EXPECT_EQ(vias(), std::vector<int>{});
  EXPECT_EQ(FrViaGetCount(0, kFreeVia), 1);
  EXPECT_EQ(placeOf(heldConn().corner[lastCorner(heldConn())]), place({10, 10}));
  command(cmd::kUndo);
  EXPECT_EQ(vias(), (std::vector{kThinVia, kThinVia}));
}

TEST_F(HandEditsWithManyVias, ATestPointPartsTheTrackWhereThereIsRoom) {
  FrViaSetupDatabase();
  route({{10, 10}, {30, 10}, {40, 20}, {70, 20}});
  route({{10, 21.1}, {70, 21.1}});
  start(cmd::kDefaultRouting, true);
  const auto before = copper();
  // The corner next to this point is (40, 20), and the other track passes 1.1 away from it, too
  // close for the large test point.
  hold({43, 20}), command(cmd::kAddTestPoint);
  EXPECT_EQ(FrViaGetCount(0, kTestPoint), 0);

  hold({32, 12}), command(cmd::kAddTestPoint);
  ASSERT_EQ(FrViaGetCount(0, kTestPoint), 1);
  const DbComp& point = *CompGetPtr(boardHeader().componentCount);
  // The point does not stand where the track was held, at (32, 12), but at the corner beside it,
  // (30, 10).
  EXPECT_EQ((Point{point.x, point.y}), place({30, 10}));
  EXPECT_EQ(groupsByTouch(1).count, 1);
  // The track is parted in two at the test point, yet all of it still touches and nothing is left
  // to route.
  EXPECT_EQ(unroutedPieces(1), 0);
  command(cmd::kUndo);
  EXPECT_EQ(FrViaGetCount(0, kTestPoint), 0);
  EXPECT_EQ(copper(), before);
}

TEST_F(HandEdits, ALockedTrackAsksBeforeItIsEdited) {
  const int id = route({{10, 10}, {40, 10}, {60, 30}});
  start(cmd::kDefaultRouting);
  click({20, 10}), command(cmd::kLock);
  EXPECT_FALSE(holdsConnection());
  // One answer is laid ready, so it serves the first attempt and the track stays. The second
  // attempt asks again and goes through with the usual answer.
  script::answer(Answer::Cancel);
  hold({20, 10}), command(cmd::kUnrouteTrack);
  EXPECT_TRUE(isRouted(id));
  hold({20, 10}), command(cmd::kUnrouteTrack);
  EXPECT_FALSE(hasTrack(*ConnGetPtr(id)));
  EXPECT_EQ(script::boxes().size(), 2u);
}

/// As a fan-out leaves it.
TEST_F(HandEdits, ATrackThatEndsInLockedStubsTellsWhyItStays) {
  const int id = route({{10, 10}, {20, 20}, {40, 20}, {60, 40}});
  // The lock on corner 2 holds the last piece, from (40, 20) to (60, 40). The key is pressed over
  // the middle piece, which is not locked itself, so the reason for staying has to be told.
  for (const int corner : {2, 3}) ConnGetPtr(id)->corner[corner].flags |= kCornerLocked;
  start(cmd::kDefaultRouting);
  point({30, 20}), script::pressKey(window, 'D'), script::settle();
  EXPECT_TRUE(isRouted(id));
  EXPECT_TRUE(std::string(Ui->block->status).starts_with("This track has parts"))
      << Ui->block->status;
}

TEST_F(HandEdits, UnroutingANetSparesWhatIsFrozen) {
  const PadOf a = pad({10, 10}), b = pad({70, 10}), c = pad({70, 40});
  const int held = route(a, b, {{10, 10}, {70, 10}}, "A");
  const int next = route(b, c, {{70, 10}, {70, 40}}, "A");
  const int frozen = route(c, pad({10, 40}), {{70, 40}, {10, 40}}, "A");
  start(cmd::kDefaultRouting);
  // The flags are set directly on the record, after the tool has started. Only this connection
  // carries them, so the other two of the net lose their tracks.
  ConnGetPtr(frozen)->flags |= kConnNotSelectable | kConnNoShove;
  click({30, 10}), command(cmd::kUnrouteNet);
  EXPECT_FALSE(hasTrack(*ConnGetPtr(held)) || hasTrack(*ConnGetPtr(next)));
  EXPECT_TRUE(isRouted(frozen));
}

TEST_F(HandEdits, UnroutingABoxSparesLockedPieces) {
  const Way straight{{10, 10}, {60, 10}}, bent{{10, 10}, {30, 10}, {30, 40}, {70, 40}};
  const Way andBack{{10, 10}, {60, 10}, {60, 40}, {10, 40}};
  const Step low{5, 5}, high{90, 50};
  const struct {
    const char* what;
    const Way& corners;
    int lockedPiece;
    Step from, to;
  } cases[] = {{"a straight track", straight, 0, low, high},
               {"the first piece", bent, 0, low, high},
               {"the last piece", bent, 2, low, high},
               {"between ends outside of the box", bent, 1, {25, 5}, {45, 45}},
               {"outside, where the track comes back", andBack, 1, {5, 5}, {30, 50}}};
  start(cmd::kDefaultRouting);
  for (const auto& c : cases) {
    for (const bool isLocked : {true, false}) {
      const int id = route(c.corners);
      // The lock of a piece is that of the corner where it begins.
      if (isLocked) ConnGetPtr(id)->corner[c.lockedPiece].flags |= kCornerLocked;
      box(c.from, c.to), command(cmd::kUnrouteSegment);
      EXPECT_EQ(isRouted(id), isLocked) << c.what;
      // The next round routes at the same place, so this track has to go first.
      ConnDelete(id);
    }
  }
}

TEST_F(HandEdits, ABendDropsPointsThatRepeat) {
  const int id = route({{10, 10, 0}, {30, 30, 0}, {30, 30, 0}, {70, 10}});
  start(cmd::kDefaultRouting);
  hold({60, 15}), command(cmd::kBend), click({60, 40});
  // The point (30, 30) is there twice, joined by an open piece without length. The bend adds (60,
  // 40) and one of the two goes, so four corners stay four.
  EXPECT_EQ(places(id).size(), 4u);
}

TEST_F(HandEdits, AComponentGrowsWithItsPadstack) {
  const int component = pad({10, 10}, kBigPad).component;
  start(cmd::kDefaultRouting);
  // Kept as a number, since the record behind the pointer changes with the edit.
  const int before = CompGetPtr(component)->xMax;
  EditLevel level;
  DbThru padstack = *ThruGetPtr(kBigPad);
  padstack.level[1].left = padstack.level[1].right = 5000;
  padstack.level[1].bottom = padstack.level[1].top = 5000;
  level.put(kKindPadstack, kBigPad, &padstack);
  // The extent is brought up to date by this notice, which is sent while the edit level is still
  // open, so that it belongs to the same edit.
  command(IDM_ALT_NOTIFY);
  level.keep();
  EXPECT_GT(CompGetPtr(component)->xMax, before);
}

}  // namespace
