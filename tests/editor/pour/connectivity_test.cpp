// Which pins planes and pours join, and how that follows the board.
#include "poured_board.h"
#include "support/copper.h"
#include "zibdb/copper.h"

namespace {

// Three pads stand 200 mils apart on a GND plane, and the VCC island from 300 to 500 cuts out the
// third. So a and b are joined, while the connection from b to c stays open although both its pins
// are of the plane's net.
TEST_F(Pours, APlaneJoinsItsPinsButNotThoseInAnotherZone) {
  const int a = pad(mils(0, 0)), b = pad(mils(200, 0)), c = pad(mils(400, 0));
  const int joined = board.connect({a, 1}, {b, 1}, "GND");
  const int apart = board.connect({b, 1}, {c, 1}, "GND");
  const int net = Board::net("GND");
  plane(net);
  const int island = rectangle(mils(300, -100), mils(500, 100), "VCC");

  // On a plane a zone is a cut in the copper, so its strokes are just the four sides of the
  // rectangle.
  EXPECT_EQ(strokesOf(island).size(), 4u) << "only the cut";
  EXPECT_TRUE(GeoConnPlaneDone(ConnGetPtr(joined)));
  EXPECT_FALSE(GeoConnPlaneDone(ConnGetPtr(apart)));
  EXPECT_TRUE(GeoPinReachesPlane(a, 1, net));
  EXPECT_FALSE(GeoPinReachesPlane(c, 1, net));
  // GeoThermPin is asked for the layer prepared here, so this has to succeed first.
  ASSERT_TRUE(GeoThermInitOneLev(1));
  EXPECT_TRUE(GeoThermPin(b, 1, 1));
  EXPECT_FALSE(GeoThermPin(c, 1, 1));
  GeoMinconDump("subnets.txt");
  EXPECT_NE(contentOf("subnets.txt").find("Subnet 1.1, 2.1\nSubnet 3.1\n"), std::string::npos);

  // The value 0 takes the net off the plane. GeoFollowBoard has to notice the change of an
  // attribute alone, as no copper has moved.
  setAttribute(kAttrNetPlane, kKindNet, net, 1, 0);
  EXPECT_TRUE(GeoFollowBoard());
  EXPECT_FALSE(GeoNetOnPlane(net));
  EXPECT_FALSE(GeoConnPlaneDone(ConnGetPtr(joined)));
}

/// The exposed pad of a chip, which has no copper on the plane's layer.
TEST_F(Pours, APinReachesThePlaneThroughAViaInItsPad) {
  const int land = ThruCreate();
  // The land is 100 mils wide and on layer 2 only, so it ends 50 mils from its centre.
  board.padstack(land, kShapeSquare, 100 * kMil, 100 * kMil, 2);
  const int chip = pad(mils(0, 0), land), via = pad(mils(60, 0)), net = Board::net("GND");
  board.connect({chip, 1}, {via, 1}, "GND");
  plane(net);
  // The question comes before the move. The first pass sees the via at 60 mils, where it still
  // overlaps the land, and the second at 120, clear of it. The fills are dropped in each pass so
  // that the answer follows the new place.
  for (const bool reaches : {true, false}) {
    GeoFillsFreeAll();
    EXPECT_EQ(GeoPinReachesPlane(chip, 1, net), reaches);
    movePart(via, mils(60, 0));
  }
}

// A thermal at one end of a track serves the other end as well. A preferred flag only chooses
// which pin gets it, a forced flag gives the pin one regardless, and a via on the track makes both
// needless.
TEST_F(Pours, PinsOnOneTrackShareAThermalUnlessOneInsists) {
  const int a = pad(mils(0, 0)), b = pad(mils(200, 0));
  DbConn& track = *ConnGetPtr(board.connect({a, 1}, {b, 1}, "GND"));
  track.corner[0].layer = 2;
  plane(Board::net("GND"));
  GeoFillsFreeAll();
  // Writes the flags into the footprints, prepares layer 1 again and returns the answers for a and
  // b. This relies on each part having its own footprint: with a shared one, the second write
  // would replace the first.
  const auto thermalsWith = [&](int flagsOfA, int flagsOfB) {
    for (const auto& [part, flags] : {std::pair{a, flagsOfA}, {b, flagsOfB}}) {
      const ScratchSym footprint;
      SymGet(CompGetPtr(part)->footprint, footprint.get());
      footprint->pad[1].flags = flags;
      SymPut(CompGetPtr(part)->footprint, footprint.get());
    }
    GeoThermInitOneLev(1);
    return std::pair{GeoThermPin(a, 1, 1), GeoThermPin(b, 1, 1)};
  };
  EXPECT_EQ(thermalsWith(kPadPreferredThermal, 0), std::pair(true, false));
  EXPECT_EQ(thermalsWith(0, kPadPreferredThermal), std::pair(false, true));
  EXPECT_EQ(thermalsWith(kPadForcedThermal, kPadForcedThermal), std::pair(true, true));
  // Corner 1 lies on b, hence the via is looked up at (200, 0) below.
  track.corner[1].via = kRound;
  EXPECT_EQ(thermalsWith(0, 0), std::pair(false, false)) << "the via is their way";
  EXPECT_TRUE(GeoThermVia(kRound, 200 * kMil, 0));
}

// Both nets claim the same layer. One message has to name them both, and dropping the fills a
// second time must not bring it up again.
TEST_F(Pours, TwoNetsOnOnePlaneAreToldOnce) {
  plane(Board::net("GND"));
  plane(Board::net("VCC"));
  GeoFillsFreeAll();
  GeoFillsFreeAll();
  ASSERT_EQ(platform::script::boxes().size(), 1u);
  for (const char* name : {"'GND'", "'VCC'"})
    EXPECT_NE(platform::script::boxes()[0].text.find(name), std::string::npos);
}

/// Also where a part that was moved or deleted has left its tracks.
TEST_F(Pours, PinsThatCopperJoinsAreDoneWhereverItsTracksWereMeantToEnd) {
  const int a = pad(mils(0, 0)), b = pad(mils(200, 0));
  // The route has copper on layer 1 from the pin to trackEnd. From there to toPlace it runs on
  // layer 0, which is not copper but the part still open.
  const auto lead = [](PadOf from, PadOf to, Point trackEnd, Point toPlace) {
    const Point start = PlacedPad(*CompGetPtr(from.component), 1).at;
    return addRoute(from, to, {{start, 1, 0, 8 * kMil}, {trackEnd, 0}, {toPlace}}, "GND");
  };
  const int line = lead({a, 1}, {b, 1}, mils(200, 0), mils(200, 0));
  constexpr int kGrazing = 24;  // the pad and half of the track
  // The steps add up, so b stands at 15, 24 and 23 mils. At 24 the pad's radius of 20 and half the
  // track's width of 4 just meet, which does not count as touching. The last corner is moved along
  // by hand to stay on the pin.
  for (const int step : {15, kGrazing - 15, -1}) {
    movePart(b, mils(0, step));
    ConnGetPtr(line)->corner[2].y += step * kMil;
    GeoFollowBoard();
    const bool liesOnTrack = ConnGetPtr(line)->corner[2].y < kGrazing * kMil;
    EXPECT_EQ(GeoConnPlaneDone(ConnGetPtr(line)), liesOnTrack) << step;
  }

  // The track from c ends at 100 mils, 200 short of d, so it joins nothing yet. The one from d
  // then runs to the same spot. Neither reaches the pin it is meant for, but together they join
  // both, so both connections are done.
  const int c = pad(mils(0, 500)), d = pad(mils(300, 500));
  const int there = lead({c, 1}, {d, 1}, mils(100, 500), mils(300, 500));
  EXPECT_FALSE((GeoFollowBoard(), GeoConnPlaneDone(ConnGetPtr(there))));
  const int back = lead({d, 1}, {c, 1}, mils(100, 500), mils(0, 500));
  GeoFollowBoard();
  for (const int id : {there, back}) EXPECT_TRUE(GeoConnPlaneDone(ConnGetPtr(id)));
}

TEST_F(Pours, PinsUnderDrawnCopperOfTheirNetAreDone) {
  const int a = pad(mils(0, 0)), b = pad(mils(200, 0));
  const int line = board.connect({a, 1}, {b, 1}, "GND");
  // Gives either a solid rectangle around both pads or a plain line from one centre to the other.
  const auto draw = [&](const char* net, bool isArea) {
    return isArea ? rectangle(mils(-50, -50), mils(250, 50), net, kObsSolidCopper)
                  : zone({mils(0, 0), mils(200, 0)}, net, kObsTrack);
  };
  for (const bool isArea : {false, true})
    for (const char* net : {"GND", "VCC"}) {
      const int copper = draw(net, isArea);
      GeoFollowBoard();
      EXPECT_EQ(GeoConnPlaneDone(ConnGetPtr(line)), net[0] == 'G') << isArea;
      // Deleting the copper has to part the pins again. It also keeps one pass from joining the
      // pins of the next.
      ObsDelete(copper);
      GeoFollowBoard();
      EXPECT_FALSE(GeoConnPlaneDone(ConnGetPtr(line)));
    }
}

/// The middle one of three pins has a pad on both layers, and a hole that may join them.
class PinBetweenLayers : public Pours {
 protected:
  // A plated hole joins the pads on both layers. A bare one is drilled but marked as not plated,
  // and with kNone there is no hole at all; neither of these joins them.
  enum Hole { kPlated, kBare, kNone };

  static constexpr int kDrill = 3;

  // The padstacks below are member initializers, so they exist before this body runs. Layers are
  // added until number 3 exists, as the drill layer must be there before its flags are set.
  PinBetweenLayers() {
    while (boardHeader().layerCount < kDrill) LevCreate();
    for (const int layer : {1, 2}) LevGetPtr(layer)->flags = kLayerRouting;
    LevGetPtr(kDrill)->flags = kLayerDrill;
    board.padstack(onTop, kShapeRound, 20 * kMil, 20 * kMil, 1);
    board.padstack(below, kShapeRound, 20 * kMil, 20 * kMil, 2);
    for (const int layer : {1, 2}) board.padstack(both, kShapeRound, 20 * kMil, 20 * kMil, layer);
  }

  // Size and flags are both written anew, so nothing is left of the hole before. The connectivity
  // is built last because it depends on the fills, which have to be poured for the new hole first.
  void drill(Hole hole) {
    const int size = hole == kNone ? 0 : 10 * kMil;
    board.padstack(both, size ? kShapeRound : kShapeNone, size, size, kDrill);
    ThruGetPtr(both)->flags = hole == kBare ? kPadstackNonPlated : 0;
    GeoFillsFreeAll(), GeoRefillAll(), GeoMinconBuild();
  }
  // The rectangle spans all pins from 0 to 400 mils. Its layer is set afterwards.
  void pourOn(int layer) {
    change(rectangle(mils(-50, -50), mils(450, 50), "GND"),
           [&](DbObs& zone) { zone.layer = uint8_t(layer); });
  }
  static bool isDone(int connection) { return GeoConnPlaneDone(ConnGetPtr(connection)); }

  const int onTop = ThruCreate(), below = ThruCreate(), both = ThruCreate();
};

TEST_F(PinBetweenLayers, IsJoinedByAPourOnTheLayerOfItsTracksUnlessItsHoleIsPlated) {
  const PadOf first{pad(mils(0, 0), onTop), 1}, middle{pad(mils(200, 0), both), 1};
  const int track = board.connect(first, middle, "GND");
  const int open = board.connect(middle, {pad(mils(400, 0), below), 1}, "GND");
  pourOn(2);
  for (const int layer : {1, 2})
    for (const Hole hole : {kPlated, kBare, kNone}) {
      ConnGetPtr(track)->corner[0].layer = uint8_t(layer);
      drill(hole);
      // The pour is on layer 2. With the track on layer 1 and a bare hole, the middle pin counts
      // for the top, so its pad in the pour below does not help. A track on layer 2 or a plated
      // hole brings it into the pour.
      EXPECT_EQ(isDone(open), layer == 2 || hole == kPlated) << layer << hole;
    }
}

// Without plating the middle pin can belong to one layer only. The pour on top would join it to
// one pin and the pour below to two, so it goes below and the connection up stays open.
TEST_F(PinBetweenLayers, GoesWithThePourThatJoinsMostPinsUnlessItsHoleIsPlated) {
  const PadOf middle{pad(mils(200, 0), both), 1};
  const int up = board.connect({pad(mils(0, 0), onTop), 1}, middle, "GND");
  const int down = board.connect(middle, {pad(mils(400, 0), below), 1}, "GND");
  const int alsoDown = board.connect(middle, {pad(mils(300, 0), below), 1}, "GND");
  pourOn(1), pourOn(2);
  for (const Hole hole : {kPlated, kBare, kNone}) {
    drill(hole);
    EXPECT_EQ(isDone(up), hole == kPlated) << hole;
    EXPECT_TRUE(isDone(down) && isDone(alsoDown)) << hole;
  }
}

/// Its track is below and the plane on top. The pin at the track's other end can do it, too.
TEST_F(PinBetweenLayers, LeadsItsTrackIntoAPlaneOnlyByAPlatedHole) {
  const PadOf wanted{pad(mils(200, 0), both), 1}, other{pad(mils(0, 0)), 1};
  const int track = board.connect(wanted, other, "GND");
  ConnGetPtr(track)->corner[0].layer = 2;
  const ScratchSym footprint;
  SymGet(CompGetPtr(wanted.component)->footprint, footprint.get());
  // The preference alone is not enough. Without plating the pad on the plane's layer has no way to
  // the track below, so the thermal goes to the other pin.
  footprint->pad[1].flags = kPadPreferredThermal;
  SymPut(CompGetPtr(wanted.component)->footprint, footprint.get());
  const int open = board.connect(other, {pad(mils(400, 0)), 1}, "GND");
  plane(Board::net("GND"));
  for (const Hole hole : {kPlated, kBare, kNone}) {
    drill(hole);
    ASSERT_TRUE(GeoThermInitOneLev(1));
    EXPECT_EQ(GeoThermPin(wanted.component, 1, 1), hole == kPlated) << hole;
    EXPECT_EQ(GeoThermPin(other.component, 1, 1), hole != kPlated) << hole;
    // One end of the track has a thermal in every case, so the other pin reaches the plane either
    // directly or through the track.
    EXPECT_TRUE(isDone(open)) << hole;
  }
}

TEST_F(PinBetweenLayers, IsJoinedOnAllOfThemByAViaThatStandsInIt) {
  const PadOf middle{pad(mils(200, 0), both), 1};
  const int up = board.connect({pad(mils(0, 0), onTop), 1}, middle, "GND");
  const int down = board.connect(middle, {pad(mils(400, 0), below), 1}, "GND");
  for (const int layer : {1, 2, kDrill}) board.padstack(1, kShapeRound, kMil, kMil, layer);
  pourOn(1), pourOn(2);
  for (const bool hasVia : {false, true}) {
    // The flag turns into padstack number 0 or 1, and number 1 was given pads and a hole above.
    // Corner 0 is the end at the middle pin, so the via bridges the layers which the bare hole
    // leaves apart.
    ConnGetPtr(down)->corner[0].via = hasVia;
    drill(kBare);
    EXPECT_EQ(isDone(up) && isDone(down), hasVia);
  }
}

class PouredPins : public Pours {
 protected:
  // The members are made in the order of their declaration, before this body: pads, connection,
  // pour. After the first follow nothing is pending, so a later true from GeoFollowBoard comes
  // from what the test has changed.
  PouredPins() {
    GeoRefillAll();
    GeoFollowBoard();
  }
  // The fixture makes just one connection, so its number is 1.
  static bool isDone() { return GeoConnPlaneDone(ConnGetPtr(1)); }

  const int a = pad(mils(100, 100)), b = pad(mils(300, 100));
  const int line = board.connect({a, 1}, {b, 1}, "GND");
  const int pour = rectangle(mils(0, 0), mils(400, 200), "GND");
};

TEST_F(PouredPins, AreJoinedWhileTheyLieOnTheirTies) {
  EXPECT_TRUE(isDone());
  EXPECT_FALSE(GeoFollowBoard());
  // The step of 500 takes b to y 600, far above the pour that ends at 200, and the next brings it
  // back. The connection's end is moved with it through ConnPut.
  for (const int step : {500, -500}) {
    movePart(b, mils(0, step));
    const ScratchConn moved;
    ConnGet(line, moved.get());
    moved->corner[1].y += step * kMil;
    ConnPut(line, moved.get());
    EXPECT_TRUE(GeoFollowBoard());
    EXPECT_EQ(isDone(), step < 0);
  }
  board.text("elsewhere", mils(900, 900));
  pad(mils(900, 0));
  EXPECT_FALSE(GeoFollowBoard()) << "nothing to paint anew";
}

/// There are no films of it, or such as show no copper.
TEST_F(PouredPins, AreNotJoinedOnALayerWithoutCopper) {
  for (const int type : {kLayerUnused, kLayerDocument, kLayerRouting}) {
    // The flags are written directly into the layer, so pouring and connectivity are renewed by
    // hand, in this order.
    LevGetPtr(1)->flags = int16_t(type), GeoRefillAll(), GeoMinconBuild();
    EXPECT_EQ(isDone(), type == kLayerRouting) << type;
  }
}

// The new net goes in through an edit that is kept with AltPop(1). Following the board has to
// notice both the edit and its undo, each of which changes a net but no place.
TEST_F(PouredPins, PartWhenTheyGetAnotherNetAndComeTogetherAtUndo) {
  const ScratchConn changed;
  ConnGet(line, changed.get());
  changed->net = int16_t(Board::net("OTHER"));
  AltPush();
  AltPut(kKindConnection, line, 0, changed.get());
  AltPop(1);
  EXPECT_TRUE(GeoFollowBoard());
  EXPECT_FALSE(isDone());

  AltUndo(0);
  AltPop(1);
  EXPECT_TRUE(GeoFollowBoard());
  EXPECT_TRUE(isDone());
}

TEST_F(PouredPins, FollowThePourWhoeverChangesIt) {
  const auto reachTo = [&](int x) {
    const ScratchObs changed;
    ObsGet(pour, changed.get());
    // Corners 1 and 2 are the right side. At 200 mils the pour leaves out b at 300, and at 400 it
    // takes it in again.
    changed->corner[1].x = changed->corner[2].x = x * kMil;
    ObsPut(pour, changed.get());
    EXPECT_TRUE(GeoFollowBoard());
    GeoRefillIfNeeded();  // as the paint does
  };
  reachTo(200);
  EXPECT_FALSE(isDone());
  reachTo(400);
  EXPECT_TRUE(isDone());
  ObsDelete(pour);
  EXPECT_TRUE(GeoFollowBoard());
  EXPECT_FALSE(isDone());
}

}  // namespace
