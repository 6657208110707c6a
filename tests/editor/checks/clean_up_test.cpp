// The clean-up of tracks: what it mends, and that it does no harm.
#include <random>

#include "checked_board.h"
#include "editor/base/settings_in_force.h"
#include "editor/pour/pour.h"
#include "zibdb/scratch.h"

namespace {

// Draws tracks with a known blemish, runs the clean-up and compares the places, vias and faults
// that remain. A test usually narrows prefs.dfmFlags to the step it is about, and this must happen
// before cleanUp(), which accepts the dialog as it comes up. Many cases put an obstacle, a lock or
// an open connection where the usual improvement would do damage, and expect the track to stay or
// to change less. Positions are in grid steps, and layer 0 in a way marks a stretch that is not
// routed.
TEST_F(Checks, CleanUpStraightensAndBevels) {
  const int askew = route({{10, 10}, {30, 15}}), square = route({{10, 30}, {20, 30}, {20, 35}});
  const int hairpin = route({{10, 50}, {20, 50}, {20, 55}, {23, 55}, {23, 50}, {40, 50}});
  const int locked = route({{50, 30}, {60, 30}, {60, 35}});
  lock(locked);
  cleanUp();
  EXPECT_EQ(places(askew).size(), 3u);
  EXPECT_EQ(places(square), places({{10, 30}, {15, 30}, {20, 35}}));
  EXPECT_EQ(places(hairpin), places({{10, 50}, {40, 50}}));
  EXPECT_EQ(places(locked), places({{50, 30}, {60, 30}, {60, 35}}));
  EXPECT_EQ(faults(), "");
}

TEST_F(Checks, CleanUpKeepsWhatATrackOnlyTouches) {
  const PadOf from = pad({10, 10}), to = pad({30, 30}), passed = pad({30, 10});
  const int id = route(from, to, {{10, 10}, {30, 10}, {30, 30}}, "N");
  // This connection is left open and relies on the other track touching the pad at (30, 10). A
  // bevel that cut that corner off would part the pad from its net.
  route(from, passed, {{10, 10, 0}, {30, 10}}, "N");
  cleanUp();
  EXPECT_TRUE(std::ranges::any_of(segmentsOf(latestConn(id)), [&](const DbCrn& corner) {
    // The next corner is read straight from the array, so the loop must stop before the last
    // corner, which begins no segment.
    const Figure centreLine = Figure::line(placeOf(corner), placeOf((&corner)[1]));
    return gap(centreLine, *Figure::pad(passed.component, 1, 1)) == 0;
  }));
}

TEST_F(Checks, CleanUpOfRandomTracksEndsAndDoesNoHarm) {
  // The fixed seed gives the same tracks in every run, so a failure can be repeated.
  std::mt19937 random(3);
  for (int net = 0; net < 16; ++net) {
    const Step centre{15.0 + net % 4 * 30, 15.0 + net / 4 * 30};
    const PadOf hub = pad(centre, kBigPad);
    for (int branch = 0; branch < 3; ++branch) {
      Way way{centre};
      for (int i = 0; i < 6; ++i) {
        // Steps are -4 to 4 and go in turn along y and x, three on each axis, so a branch ends at
        // most 12 steps from its centre. The centres are 30 apart, which keeps the corners of
        // neighbouring nets at least 6 steps from each other.
        Step next = way.back();
        (i % 2 ? next.x : next.y) += int(random() % 9) - 4;
        // The via is set anew for each corner as next starts as a copy of the one before, while
        // layer 2, once chosen, is carried on to the end of the branch.
        next.via = i == 2 && branch > 0 ? kVia : 0;
        if (next.via) next.layer = 2;
        way.push_back(next);
      }
      const int id = route(hub, pad(way.back()), way, "N" + std::to_string(net));
      if (net % 5 == 0) lock(id);
      ConnGetPtr(id)->corner[1].flags |= kCornerLatched;
    }
  }
  // The nets must be intact beforehand, or a fault found afterwards could not be put down to the
  // clean-up.
  ASSERT_EQ(faults().find("nets"), std::string::npos);
  prefs.dfmFlags = kUsualCleanUp | kCleanHeldCorners;
  cleanUp();
  EXPECT_EQ(faults().find("nets"), std::string::npos);
  EXPECT_EQ(faults().find("no via"), std::string::npos);
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    EXPECT_TRUE(isRouted(id));
    for (const DbCrn& corner : cornersOf(latestConn(id)))
      EXPECT_FALSE(corner.flags & kCornerLatched);
  }
}

TEST_F(Checks, CleanUpMakesNoWrongPadExit) {
  for (const int layer : {1, 2}) board.padstack(kBigPad, kShapeRectangle, 1500, 600, layer);
  const PadOf hub = pad({10, 10}, kBigPad);
  route(hub, pad({20, 30}), {{10, 10}, {20, 20}, {20, 30}}, "N");  // shorter, but askew
  // Both tracks pass (20, 20), this one after 20 steps and the other after about 14.1 along a
  // diagonal. Sharing the shorter way would give a second track the askew exit from the wide pad,
  // so at most the first one's fault may be there at the end.
  route(hub, pad({10, 20}), {{10, 10}, {20, 10}, {20, 20}, {10, 20}}, "N");
  prefs.dfmFlags = kCleanSharedTracks;
  cleanUp();
  command(cmd::kCheckRules);
  EXPECT_LE(markersOf(kErrPadExit), 1);
}

TEST_F(Checks, CleanUpLeavesAViaInItsPadJoined) {
  const PadOf from = pad({10, 10}, kBigPad), to = pad({30, 17});
  const int id = route(from, to, {{10, 10}, {10.5, 10.25, 2, kVia}, {30, 17}}, "N");
  cleanUp();
  EXPECT_TRUE(groupsByTouch(latestConn(id).net).joined(from, to));
  ASSERT_EQ(copperOf(latestConn(id).net).vias.size(), 1u);
  EXPECT_EQ(places(id).back(), place({30, 17}));
  EXPECT_EQ(faults().find("no via"), std::string::npos);
}

TEST_F(Checks, CleanUpSharesViasAndTracksAndIsOneUndo) {
  const PadOf hub = pad({10, 20});
  const Way first = {{10, 20}, {30, 20, 2, kVia}, {50, 20}};
  const Way second = {{10, 20}, {12, 22}, {26, 22}, {28, 20}, {32, 20}, {32, 19, 2, kVia}, {32, 5}};
  const int a = route(hub, pad({50, 20}), first, "N"), b = route(hub, pad({32, 5}), second, "N");
  // The length is that of the whole net. The tracks run 2 steps apart for much of the way from x
  // 10 to x 30, and sharing that part should save more than 15 steps.
  const double before = lengthOf(a);
  cleanUp();
  const std::vector<ViaPlace> vias = copperOf(latestConn(a).net).vias;
  for (const ViaPlace& via : vias) EXPECT_EQ(via.at, vias.front().at);
  EXPECT_LT(lengthOf(a), before - 15);
  EXPECT_EQ(faults(), "");
  command(cmd::kUndo);
  EXPECT_EQ(places(a), places(first));
  EXPECT_EQ(places(b), places(second));
}

TEST_F(Checks, CleanUpAddsNoSpecksAndNoSpurs) {
  // The end is a thousandth of a step off the exact diagonal. Straightening it strictly would add
  // a tiny extra segment, so each one that remains must be longer than 10 units.
  const int offByOne = route({{10, 10}, {10.25, 10.251}});
  const int twoVias = route({{10, 30}, {20, 30, 2, kVia}, {22, 30, 1, kVia}, {40, 30}});
  prefs.dfmFlags = kCleanAcuteAngles | kCleanSharedVias;
  cleanUp();
  for (const DbCrn& corner : segmentsOf(latestConn(offByOne)))
    EXPECT_GT(DistPointPoint(corner.x, corner.y, (&corner)[1].x, (&corner)[1].y), 10);
  // Rising x means that the track does not run back over itself where the vias were taken out.
  EXPECT_TRUE(std::ranges::is_sorted(places(twoVias), {}, &Point::x));
  EXPECT_TRUE(std::ranges::none_of(cornersOf(latestConn(twoVias)), &DbCrn::via));
}

/// The track of the one leads on, or comes, over the other.
TEST_F(Checks, CleanUpSharesAViaThatStandsOnTheOthersTrack) {
  const PadOf hub = pad({10, 20});
  route(hub, pad({50, 20}), {{10, 20, 2}, {30, 20, 1, kVia}, {50, 20}}, "N");
  route(hub, pad({30, 40}), {{10, 20, 2}, {30, 20, 2}, {30, 21, 1, kVia}, {30, 40}}, "N");
  prefs.dfmFlags = kCleanSharedVias;
  cleanUp();
  const std::vector<ViaPlace> vias = copperOf(latestConn(1).net).vias;
  for (const ViaPlace& via : vias) EXPECT_EQ(via.at, vias.front().at);
  EXPECT_EQ(faults(), "");
}

// Tells the base that there are two via types and defines the second padstack, so that a test can
// see from the number at a corner which via has survived a merge.
struct ChecksOfTwoVias : Checks {
  ChecksOfTwoVias() : Checks(2) { definePadstack(2, 900); }
};

/// They would be two holes in one place.
TEST_F(ChecksOfTwoVias, CleanUpPutsNoOtherViaInTheSamePlace) {
  const PadOf hub = pad({10, 20}, kBigPad);
  route(hub, pad({50, 20}, kBigPad), {{10, 20}, {30, 20, 2, 1}, {50, 20}}, "N");
  // The via of type 2 at (32, 19) is close to the type 1 via at (30, 20), in the same layout in
  // which two equal vias are merged. Both must remain, in different places.
  route(hub, pad({32, 5}, kBigPad),
        {{10, 20}, {12, 22}, {26, 22}, {28, 20}, {32, 20}, {32, 19, 2, 2}, {32, 5}}, "N");
  prefs.dfmFlags = kCleanSharedVias;
  cleanUp();
  const std::vector<ViaPlace> vias = copperOf(latestConn(1).net).vias;
  ASSERT_EQ(vias.size(), 2u);
  EXPECT_NE(vias[0].at, vias[1].at);
}

/// Beside it, or in its place.
TEST_F(ChecksOfTwoVias, CleanUpLetsThemGiveWayToALockedOne) {
  for (const double x : {30, 31}) {
    SCOPED_TRACE(x);
    // Each round has its own row and net: x 30 gives y 20 with both vias in one place, and x 31
    // gives y 50 with the vias a step apart.
    const double y = 20 + 30 * (x - 30);
    const std::string net = "N" + std::to_string(rounded(x));
    const PadOf hub = pad({10, y}, kBigPad), end = pad({50, y}, kBigPad);
    const int locked = route(hub, end, {{10, y}, {30, y, 2, 1}, {50, y}}, net);
    const int other =
        route(hub, pad({x, y + 20}, kBigPad), {{10, y}, {x, y, 2, 2}, {x, y + 20}}, net);
    lock(locked);
    cleanUp();
    const std::vector<ViaPlace> vias = copperOf(latestConn(other).net).vias;
    for (const ViaPlace& via : vias)
      EXPECT_EQ(std::pair(via.at, via.padstack), std::pair(place({30, y}), 1));
    EXPECT_EQ(faults().find("no via"), std::string::npos);
  }
}

/// Where that does not reach the plane, theirs is the only way there.
TEST_F(ChecksOfTwoVias, CleanUpCutsNoPinOffFromItsPlaneBesideALockedVia) {
  constexpr int kPlane = 3, kLocked = 1, kToPlane = 2;
  LevGetPtr(kPlane)->flags = kLayerPlane;
  board.padstack(kLocked, kShapeNone, 0, 0, kPlane);
  board.padstack(kToPlane, kShapeRound, 900, 900, kPlane);
  // The pins have no shape on the plane either, so the net depends on the via of type kToPlane to
  // get there.
  for (const int layer : {2, kPlane}) board.padstack(kBigPad, kShapeNone, 0, 0, layer);
  const PadOf hub = pad({10, 20}, kBigPad), end = pad({50, 20}, kBigPad);
  const Way way = {{10, 20}, {30, 20, 2, kLocked}, {40, 20, 1, kLocked}, {50, 20}};
  const int locked = route(hub, end, way, "N");
  // Its first via is one step from the locked one. Taking the locked via in its place would look
  // like a saving, but that padstack has no shape on the plane.
  route(hub, pad({31, 40}, kBigPad),
        {{10, 20}, {31, 20, 2, kToPlane}, {31, 30, 1, kLocked}, {31, 40}}, "N");
  lock(locked);
  const int net = latestConn(locked).net;
  DbAttr plane;
  AttrGet(kAttrNetPlane, kKindNet, net, kPlane, &plane);
  plane.value = 1;
  AttrPut(&plane);
  cleanUp();
  EXPECT_TRUE(GeoPinReachesPlane(hub.component, hub.pad, net));
}

/// The jog goes where the track gets narrower at a locked corner, and stays where it is free, or
/// where locks do not count.
TEST_F(Checks, CleanUpLeavesTracksAloneThatChangeTheirWidthButNotBesideALockedPart) {
  for (const auto& [y, isLocked, doLocksCount] :
       {std::tuple{10.0, true, false}, {40.0, false, true}, {70.0, true, true}}) {
    const int id = route({{10, y}, {20, y}, {30, y}, {30, y + 1}, {50, y + 1}, {50, y}, {70, y}});
    const ScratchConn narrower;
    ConnGet(id, narrower.get());
    // Two narrow corners make the track narrow from x 10 to x 30, so the width changes right where
    // the jog begins.
    for (DbCrn& corner : std::span(narrower->corner, 2)) corner.width = kWidth / 2;
    // The span is empty in the unlocked case; otherwise the lock reaches to the third corner,
    // where the width changes.
    for (DbCrn& corner : std::span(narrower->corner, isLocked ? 3 : 0))
      corner.flags |= kCornerLocked;
    ConnPut(id, narrower.get());
    const size_t before = places(id).size();
    prefs.dfmFlags = kUsualCleanUp | (doLocksCount ? 0 : kCleanHeldCorners);
    cleanUp();
    EXPECT_EQ(places(id).size() < before, isLocked && doLocksCount) << y;
  }
}

TEST_F(Checks, CleanUpLeavesAViaThatAnOpenConnectionWaitsAt) {
  const PadOf hub = pad({10, 20});
  route(hub, pad({50, 20}), {{10, 20}, {30, 20, 2, kVia}, {50, 20}}, "N");
  route(hub, pad({50, 22}), {{10, 20}, {12, 22}, {30, 22, 2, kVia}, {50, 22}}, "N");
  // This open connection ends at the via at (30, 20), and the next at the one at (30, 22). Merging
  // the two vias would leave one of these ends without its change of layer.
  route(hub, pad({30, 5}), {{10, 20}, {30, 20, 0}, {30, 5}}, "N");
  route(hub, pad({30, 40}), {{10, 20}, {12, 22}, {30, 22, 0}, {30, 40}}, "N");
  prefs.dfmFlags = kCleanSharedVias;
  cleanUp();
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrLayerChange), 0);
}

/// The copper of GND lies on both sides of a wall, and meets between its top and a track, which a
/// bevel would lead past closer than the pour can follow.
TEST_F(Checks, CleanUpClosesNoGapThatAPourNeeds) {
  const int pour = board.obstacle({place({5, 5}), place({75, 5}), place({75, 60}), place({5, 60})},
                                  0, kObsCopperPour);
  const PadOf left = pad({15, 15}), right = pad({60, 15});
  const int joined = route(left, right, {{15, 15, 0}, {60, 15}}, "GND");
  DbObs& zone = *ObsGetPtr(pour);
  zone.net = latestConn(joined).net, zone.fill = kFillSolid;
  zone.width = kWidth, zone.clearance = kClearance;
  lock(route({{33, 2}, {33, 35}}));
  // The locked wall ends at (33, 35), 5 steps below this track. A bevel over the full 10-step leg,
  // from (30, 40) to (40, 30), would pass that end at 2 / sqrt(2), about 1.4 steps, and shut the
  // pour out.
  const int above = route({{2, 40}, {40, 40}, {40, 30}, {78, 30}});
  const int elsewhere = route({{80, 80}, {100, 80}, {100, 90}});
  const auto isJoined = [&] {
    // The pour is filled again first, as the flag read below depends on how far the copper now
    // reaches.
    GeoRefillAll();
    return (ConnGetPtr(joined)->flags & kConnThroughPlane) != 0;
  };
  openWindow();
  ASSERT_TRUE(isJoined());
  prefs.disableCopperPour = 1;  // which only hides them
  cleanUp();
  EXPECT_TRUE(isJoined());
  EXPECT_EQ(places(above), places({{2, 40}, {40, 40}, {40, 30}, {78, 30}}));
  // The same kind of corner away from the pour does get its 10-step bevel, so the other track was
  // spared for the pour's sake and not because bevels were off.
  EXPECT_EQ(places(elsewhere), places({{80, 80}, {90, 80}, {100, 90}}));
}

TEST_F(Checks, CleanUpLeavesTheViasThatAreLocked) {
  // The via joins layer 1 to itself and has no use, so nothing but the lock can keep it.
  const int id = route({{10, 10}, {20, 10, 1, kVia}, {30, 10}});
  lock(id);
  cleanUp();
  EXPECT_EQ(latestConn(id).corner[1].via, kVia);
  prefs.dfmFlags = kUsualCleanUp | kCleanHeldCorners;
  cleanUp();
  EXPECT_EQ(latestConn(id).corner[1].via, 0);
}

/// A loose end over a track of its net counts as a missing via. A bevel would pass under this one.
TEST_F(Checks, CleanUpLeadsNoTrackUnderALooseEnd) {
  const PadOf hub = pad({10, 20});
  route(hub, pad({60, 30}), {{10, 20, 0}, {40, 15, 2}, {60, 30}}, "N");
  // A bevel from (35, 20) to (45, 10) would pass exactly through (40, 15), where the other track
  // has its loose end on layer 2.
  route(hub, pad({70, 10}), {{10, 20}, {45, 20}, {45, 10}, {70, 10}}, "N");
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrLayerChange), 0);
  cleanUp();
  command(cmd::kCheckRules);
  EXPECT_EQ(markersOf(kErrLayerChange), 0);
}

TEST_F(Checks, CleanUpMitresWhereABevelHasNoRoom) {
  const int id = route({{10, 10}, {30, 10}, {30, 30}});
  // The pads stand in the way of larger bevels: a cut of 20 steps would run through (20, 20) and
  // one of 6 through (27, 13). What fits is a cut of one step, from (29, 10) to (30, 11).
  pad({27, 13}), pad({20, 20}), pad({25, 12}), pad({28, 15});
  prefs.dfmFlags = kCleanRightAngles;
  cleanUp();
  EXPECT_EQ(places(id), places({{10, 10}, {29, 10}, {30, 11}, {30, 30}}));
}

}  // namespace
