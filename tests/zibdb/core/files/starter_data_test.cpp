/*
 * Loads the data that is installed with the program and checks it against rules that a board must
 * keep. Most tests load a file by its installed path, read the active database through its
 * pointers and counts, and destroy it before the next file is loaded. The demo board is checked
 * most closely: its connections are taken apart into straight pieces of copper, which are then
 * measured against the pieces of other nets and against the pads. Distances are in database units,
 * and record ids, layers and pins count from 1.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <sstream>
#include <vector>

#include "platform/files.h"
#include "support/board.h"

namespace {

// 480 units, which is 8 mils at 60 units to the mil.
constexpr int kSpacing = 8 * 60;

std::string installed(const char* name) { return platform::installationFolder() + '/' + name; }

// Holds half the width, because distances are measured between centre lines and half of each width
// has to come off.
struct Track {
  int net, layer, half;
  DbCrn from, to;
};

/// All copper between corners; a via is a piece without length on every layer.
std::vector<Track> tracksOf(const DbConn& connection) {
  std::vector<Track> tracks;
  // A corner holds the layer, width and via of the piece that starts there, so the last corner
  // starts none. A connection with fewer than two corners gives an empty list.
  for (int i = 0; i + 1 < connection.cornerCount; i++) {
    const DbCrn &from = connection.corner[i], &to = connection.corner[i + 1];
    // Layer 0 marks a piece without copper, which cannot collide with anything.
    if (from.layer) tracks.push_back({connection.net, from.layer, from.width / 2, from, to});
    if (from.via)
      for (const int layer : {1, 2})
        tracks.push_back(
            {connection.net, layer, ThruGetRadius(from.via, layer, 0, nullptr), from, from});
  }
  return tracks;
}

int gap(const Track& a, const Track& b) {
  return DistSegSeg(a.from.x, a.from.y, a.to.x, a.to.y, b.from.x, b.from.y, b.to.x, b.to.y) -
         a.half - b.half;
}

}  // namespace

TEST(StarterData, HasTemplatesWithTwoAndFourCopperLayers) {
  for (const auto& [name, routing, planes] :
       {std::tuple{"DEFAULT.ZIB", 2, 0}, {"four_layers.tpl", 2, 2}, {"template.met", 2, 0}}) {
    ASSERT_EQ(DbLoad(installed(name).c_str(), kLoadAll), 1) << name;
    EXPECT_EQ(LevRoutingCount(), routing) << name;
    int found = 0;
    for (int i = 1; i <= kMaxLayers; i++) found += (LevGetPtr(i)->flags & kLayerPlane) != 0;
    EXPECT_EQ(found, planes) << name;
    DbThruLev hole;
    ThruGetLev(1, LevNickFind("DRL"), &hole);
    EXPECT_EQ(hole.shape, kShapeRound) << name;
    DbDestroy();
  }
}

TEST(StarterData, KeepsPlanesAwayFromTheHolesOfViasAndPins) {
  for (const char* name : {"DEFAULT.ZIB", "four_layers.tpl", "demo.ZIB", "padstack.llb"}) {
    ASSERT_EQ(DbLoad(installed(name).c_str(), kLoadAll), 1) << name;
    for (int id = 1; id <= boardHeader().padstackCount; id++) {
      DbThruLev hole, opening;
      ThruGetLev(id, LevNickFind("DRL"), &hole);
      for (const char* plane : {"GND", "POWER"}) {
        ThruGetLev(id, LevFind(plane), &opening);
        // A padstack without a hole needs no opening. A hole that reaches 900 from its centre
        // needs 900 + 480 = 1380, and the smaller of the opening's two extents must be that large.
        const int needed = hole.left > 0 ? hole.left + kSpacing : 0;
        EXPECT_GE(std::min(opening.left, opening.top), needed) << name << ", padstack " << id;
      }
    }
    DbDestroy();
  }
}

TEST(StarterData, HasMetricTemplatesOfRoundSizes) {
  for (const char* name : {"two_layers_mm.tpl", "four_layers_mm.tpl", "template.met"}) {
    ASSERT_EQ(DbLoad(installed(name).c_str(), kLoadAll), 1) << name;
    const dbView& h = boardHeader();
    // Sizes that do not depend on a layer. The loop below adds the track spacing of routing layers
    // and the pad widths, which are twice the stored extent to the left.
    std::vector<int> sizes = {h.routingGrid,      h.detailGridX,      h.placementGridX,
                              h.thermalGapA,      h.thermalGapB,      h.thermalSpoke,
                              h.largeThermalGapA, h.largeThermalGapB, h.largeThermalSpoke,
                              h.fanoutDistance,   h.drillSymbolSize,  h.drillSymbolLineWidth};
    for (int layer = 1; layer <= h.layerCount; ++layer) {
      if (LevGetPtr(layer)->flags & kLayerRouting) sizes.push_back(LevGetPtr(layer)->trackToTrack);
      for (int id = 1; id <= h.padstackCount; ++id)
        sizes.push_back(2 * ThruGetPtr(id)->level[layer].left);
    }
    for (const int size : sizes) {
      // Counts steps of 0.05 mm. With a unit of 1/254,000 inch, a size of 2000 is 0.2 mm or 4
      // steps, while 1270 is 0.127 mm or 2.54 steps and fails.
      const double steps = size * h.baseUnitInches * 25.4 / 0.05;
      EXPECT_NEAR(steps, std::round(steps), 1e-4) << name << ": " << steps * 0.05 << " mm";
    }
    DbDestroy();
  }
}

TEST(StarterData, HasEveryFootprintThatThePartListNames) {
  std::ifstream parts(installed("system.prt"));
  ASSERT_EQ(DbLoadFpNames(installed("footprints.llb").c_str()), 1);
  std::string line;
  int named = 0;
  while (std::getline(parts, line)) {
    std::istringstream words(line);
    std::string part, package, footprint;
    // Lines that begin with an exclamation mark or have fewer than two words name no footprint. In
    // the others the words from the third on are footprints.
    if (line[0] == '!' || !(words >> part >> package)) continue;
    while (words >> footprint) {
      EXPECT_NE(SymFind(footprint.c_str()), 0) << footprint;
      named++;
    }
  }
  // Without this the test would pass on a part list that is missing or empty, as the loop would
  // have nothing to check.
  EXPECT_GT(named, 20);
}

TEST(StarterData, HasADemoBoardThatIsPartlyRoutedAndLegal) {
  ASSERT_EQ(DbLoad(installed("demo.ZIB").c_str(), kLoadAll), 1);
  const dbView header = boardHeader();
  std::vector<Track> tracks;
  int routed = 0;
  for (int i = 1; i <= header.connectionCount; i++) {
    const std::vector<Track> own = tracksOf(*ConnGetPtr(i));
    routed += !own.empty();
    tracks.insert(tracks.end(), own.begin(), own.end());
  }
  // With 100 connections, more than 40 and fewer than 90 must have copper. A via alone counts as
  // copper here.
  EXPECT_GT(routed, header.connectionCount * 2 / 5);
  EXPECT_LT(routed, header.connectionCount - 10);

  for (const Track& a : tracks) {
    for (const Track& b : tracks) {
      // Takes a pair of nets in one order only and leaves out pieces of the same net, which may
      // touch.
      if (a.net <= b.net || a.layer != b.layer) continue;
      ASSERT_GE(gap(a, b), kSpacing)
          << NameStr(NetGetPtr(a.net)->name) << " and " << NameStr(NetGetPtr(b.net)->name);
    }
  }

  for (int i = 1; i <= header.componentCount; i++) {
    // One entry more than there are pads, since pins count from 1. A pin without a connection
    // keeps net 0 and so must stay clear of the tracks of every numbered net.
    std::vector<int> nets(SymPads(CompGetPtr(i)->footprint) + 1);
    for (int c = ConnCompFirst(i); c; c = ConnCompNext(i, c)) {
      const DbConn& connection = *ConnGetPtr(c);
      // Both ends are looked at, because a connection may begin and end at the same component.
      if (connection.fromComp == i) nets[connection.fromPin] = connection.net;
      if (connection.toComp == i) nets[connection.toPin] = connection.net;
    }
    for (int pad = 1; pad < int(nets.size()); pad++) {
      for (const Track& t : tracks) {
        // A track may touch pads of its own net, and a pad that has no shape on the track's layer
        // has no copper there to hit.
        if (t.net == nets[pad] || !ThruIsDefined(CompGetPinPadstack(i, pad), t.layer)) continue;
        // The distance is to the centre line of the track, so half its width is taken off.
        const int apart = DistSegPad(i, pad, t.layer, t.from.x, t.from.y, t.to.x, t.to.y) - t.half;
        ASSERT_GE(apart, kSpacing) << NameStr(CompGetPtr(i)->name) << '.' << pad << " and "
                                   << NameStr(NetGetPtr(t.net)->name);
      }
    }
  }
}
