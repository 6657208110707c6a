// A small board in the router's map, without a window. Places are given in routing grids; a track
// and its clearance take exactly one.
#pragma once

#include <gtest/gtest.h>

#include <map>

#include "editor/edits/connection_corners.h"
#include "editor/router/room.h"
#include "editor/router/router.h"
#include "support/copper.h"
#include "zibdb/exact_distances.h"

// GoogleTest calls this for a Point in a failed assertion, so the message shows coordinates and
// not raw bytes.
inline void PrintTo(Point p, std::ostream* out) { *out << '(' << p.x << ", " << p.y << ')'; }

class MappedBoard : public testing::Test {
 protected:
  // kSide counts grids, so the map reaches from 0 to 120 * 1000 = 120000 units both ways.
  static constexpr int kGrid = 1000, kWidth = 400, kClearance = 600, kSide = 120;
  static constexpr int kVia = 1, kSmallPad = 2, kBigPad = 3;  ///< padstacks

  /// A corner and what leads on from there.
  struct Step {
    double x, y;
    // Layer 0 leaves the piece unrouted; via 0 is none, otherwise a padstack.
    int layer = 1, via = 0;
  };
  using Way = std::vector<Step>;

  explicit MappedBoard(int viaTypes = 1) : board("board", viaTypes) {
    changeHeader([](dbView& header) {
      header.routingGrid = kGrid;
      header.viaGrid = 0;
      header.resolution = 60;
    });
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      DbLev record = *LevGetPtr(layer);
      record.flags = layer <= 2 ? kLayerRouting : kLayerUnused;
      // One clearance for all kinds of pairs lets faults() measure them all against a single
      // number.
      record.padToPad = record.trackToPad = record.trackToTrack = kClearance;
      record.viaToVia = record.padToVia = record.trackToVia = kClearance;
      LevPut(layer, &record);
    }
    definePadstack(kVia, 600);
    // A radius of 200 makes the pad 400 across, just as wide as a track.
    definePadstack(kSmallPad, kWidth / 2);
    definePadstack(kBigPad, 1200);
    SfGet(&strategy);
    strategy.flags = 0;
    strategy.mapWidth = strategy.mapHeight = kSide;
    strategy.passFlags[0] = kPassEnabled | kPassMaze;
    strategy.viaCost[0] = strategy.hopCost[0] = strategy.iterate[0] = 50;
    strategy.searchLimit[0] = 100;
    for (const int layer : {1, 2}) {
      strategy.layerUse[layer] = 1;
      strategy.layerCost[layer] = strategy.layerDirection[layer] = 50;
    }
  }
  // Pops the edit of map() and others that a test left open; there are none if map() was not
  // called or stopped early. This runs before the members go, so the board still exists.
  ~MappedBoard() override {
    while (AltGetDepth() > 0) AltPop(0);
    UrObjReset();
    mzClose();
  }

  // Fractions of a grid are allowed: 2.5 becomes 2500 units.
  static Point place(Step step) { return {rounded(step.x * kGrid), rounded(step.y * kGrid)}; }
  static std::vector<Point> places(const Way& way) {
    std::vector<Point> all;
    for (const Step step : way) all.push_back(place(step));
    return all;
  }
  static std::vector<Point> places(const DbConn& connection) {
    std::vector<Point> all;
    for (const DbCrn& corner : cornersOf(connection)) all.push_back(placeOf(corner));
    return all;
  }
  static std::vector<Point> places(int id) { return places(latestConn(id)); }

  /// A component of one pad.
  PadOf pad(Step at, int padstack = kSmallPad) {
    // The count before the new component keeps names apart: with two on the board, the next is P3.
    const std::string name = "P" + std::to_string(boardHeader().componentCount + 1);
    return {board.component(name.c_str(), place(at)).pad({0, 0}, padstack), 1};
  }

  int route(PadOf from, PadOf to, const Way& way, const std::string& net) {
    std::vector<Bend> bends;
    for (const Step step : way) bends.push_back({place(step), step.layer, step.via, kWidth});
    DbNet record = *NetGetPtr(Board::net(net.c_str()));
    // With all three widths of the net equal there is one width to route with, and faults()
    // reports any other as odd.
    record.minWidth = record.connWidth = record.maxWidth = kWidth;
    NetPut(Board::net(net.c_str()), &record);
    return addRoute(from, to, bends, net.c_str());
  }
  /// With pads and a net of its own.
  int route(const Way& way) {
    // Made in its own statement, so that the first pad surely gets the lower component number; the
    // order in which arguments are evaluated is not fixed.
    const PadOf from = pad(way.front());
    return route(from, pad(way.back()), way, "N" + std::to_string(boardHeader().netCount + 1));
  }
  // The 0 is the layer of the only piece. The layer of `to` does not matter, as nothing leads on
  // from there.
  int unrouted(Step from, Step to) { return route({{from.x, from.y, 0}, to}); }

  static void lock(int id) {
    DbConn& connection = *ConnGetPtr(id);
    // Marks the stored record through the pointer, without a ConnPut, and the last corner too.
    for (int i = 0; i < connection.cornerCount; ++i) connection.corner[i].flags |= kCornerLocked;
  }

  /// Once the board has all that it needs. Opens an edit.
  void map() {
    // The library gets the strategy only here, so a test must make its changes to `strategy`
    // before it calls map().
    SfPut(&strategy);
    // These globals outlive the fixture; clearing them keeps out what an earlier test in the same
    // process left.
    MzGoal = {};
    UrState = {};
    UrState.allocated = UrState.routeWindowMap = UrState.routerReady = true;
    UrState.pushEnabled = UrState.hopEnabled = true;
    // Only layer 2 is asked, so a test that wants a jumper layer must mark that one beforehand.
    UrState.anyLayerFlag8 = LevGetPtr(2)->flags & kLayerJumper;
    // Two cells to a grid and one more for the far edge: 2 * 120 + 1 = 241, one every 500 units
    // from 0 to 120000.
    UrState.cellsX = UrState.cellsY = 2 * kSide + 1;
    UrState.mapBox = {0, 0, kSide * kGrid, kSide * kGrid};
    ASSERT_TRUE(mzInit(1));
    mzGridInit();
    PrepCost(0);
    UrObjStart();
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      for (int pin = 1; pin <= SymPads(CompGetPtr(id)->footprint); ++pin)
        UrObjAdd(kPadEntry, 3, id, pin, 0);
    }
    // Takes the connections that exist now. propose() looks its connection up among these entries,
    // so routes must be added before map().
    for (int id = 1; id <= boardHeader().connectionCount; ++id)
      UrObjAdd(kConnectionEntry, 0, id, 0, ConnGetPtr(id)->net);
    ASSERT_EQ(MapAll(), 1);
    UrState.mapValid = true;
    MzGoal.routeMode = kModeWindow;
    AltPush();
  }

  /// Makes the connection the goal, and `curConn` a path for it.
  void propose(int id, const Way& way) {
    MzGoal.connIndex = id;
    MzGoal.objIndex = UrObjFindConn(id);
    // The copy keeps the ends and the net of the connection; only its corners are replaced below.
    ConnCpy(&curConn, &latestConn(id));
    curConn.cornerCount = 0;
    for (const Step step : way) {
      curConn.corner[curConn.cornerCount++] = {
          place(step).x, place(step).y, kWidth, uint8_t(step.via), uint8_t(step.layer), 0, 0, 0};
    }
    // Nothing leads on from the last corner, but a Step has layer 1 by default. Of three steps,
    // corner[2] is set back to 0.
    curConn.corner[lastCorner(curConn)].layer = 0;
  }

  static bool isRouted(int id) {
    // The layer itself serves as the condition: a single piece on layer 0 makes the answer false.
    return std::ranges::all_of(segmentsOf(latestConn(id)), &DbCrn::layer);
  }

  /// What is wrong with the copper as the edit has it, by all pairs of all pieces; empty: nothing.
  static std::string faults() {
    // First every track, via and pad becomes a figure with its net and layer, then the figures are
    // compared pair by pair, without asking the router's map.
    struct Copper {
      int net, layer;
      Figure figure;
    };
    std::vector<Copper> all;
    std::string found;
    std::map<std::pair<int, int>, int> netOf;
    for (int id = 1; id <= boardHeader().connectionCount; ++id) {
      const DbConn& c = latestConn(id);
      // Pads know no net themselves, so it is noted here from the connections that end at them.
      netOf[{c.fromComp, c.fromPin}] = netOf[{c.toComp, c.toPin}] = c.net;
      for (int i = 0; i < lastCorner(c); ++i) {
        const DbCrn& corner = c.corner[i];
        const Point from = placeOf(corner), to = placeOf(c.corner[i + 1]);
        // The layer of the piece that arrives here, 0 at the first corner. Only a change between
        // two routed pieces needs a via: 1 to 2 without one is reported, 0 to 2 is not.
        const int before = i > 0 ? c.corner[i - 1].layer : 0;
        if (before && corner.layer && before != corner.layer && !corner.via) found += "no via; ";
        if (corner.layer && (!isOctilinear(from, to) || corner.width != kWidth)) found += "odd; ";
        if (corner.layer)
          all.push_back({c.net, corner.layer, Figure::line(from, to, corner.width)});
        for (const int layer : {1, 2}) {
          // A via blocks both layers, whichever its tracks use. The 1200 is twice the radius given
          // to kVia in the constructor, and the two must change together.
          if (corner.via) all.push_back({c.net, layer, Figure::disc(from, 1200)});
        }
      }
    }
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      for (int pin = 1; pin <= SymPads(CompGetPtr(id)->footprint); ++pin) {
        for (const int layer : {1, 2}) {
          // A pad without a shape on this layer is left out. One that no connection reaches gets
          // net 0 from the map and is still compared with the copper of all nets.
          if (const auto shape = Figure::pad(id, pin, layer))
            all.push_back({netOf[{id, pin}], layer, *shape});
        }
      }
    }
    for (const Copper& a : all) {
      for (const Copper& b : all) {
        // The `<` takes each pair of different nets once and leaves out pieces of the same net.
        // Half a unit is forgiven: a gap of 599.6 passes, 599.4 is reported.
        if (a.net < b.net && a.layer == b.layer && gap(a.figure, b.figure) < kClearance - 0.5)
          found += "nets " + std::to_string(a.net) + " and " + std::to_string(b.net) + "; ";
      }
    }
    return found;
  }

  Board board;
  // Read in the constructor and stored by map(); tests adjust it in between.
  DbSf strategy;
};
