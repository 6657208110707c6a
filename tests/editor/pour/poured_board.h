// A board of 480 units to the mil, with fills of 10 mil that keep 10 mil away.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "poured_copper.h"
#include "support/windows.h"
#include "zibdb/layer_table.h"

constexpr int kMil = 480;
// Turns mils into board units, so mils(5, 10) is {2400, 4800}.
constexpr Point mils(int x, int y) { return {x * kMil, y * kMil}; }

template <class Change>
void change(int obstacle, Change&& how) {
  // The record is read into scratch memory, changed there and written back whole. The fills are
  // freed afterwards because they were computed from the former record.
  const ScratchObs record;
  ObsGet(obstacle, record.get());
  how(*record);
  ObsPut(obstacle, record.get());
  GeoFillsFreeAll();
}

inline void setAttribute(int key, int kind, int id, int minor, int value) {
  DbAttr attribute;
  // Read first, because only the value is set here; the other fields go back as AttrGet has filled
  // them.
  AttrGet(key, kind, id, minor, &attribute);
  attribute.value = value;
  AttrPut(&attribute);
}

inline void movePart(int id, Point by) {
  // Works on a copy and hands it to CompPut. Unlike change(), it frees no fills itself.
  DbComp moved = *CompGetPtr(id);
  moved.x += by.x;
  moved.y += by.y;
  CompPut(id, &moved);
}

inline std::string contentOf(const char* file) {
  // A missing file gives an empty string, just as an empty one does.
  return (std::ostringstream() << std::ifstream(file).rdbuf()).str();
}

class Pours : public testing::Test {
 protected:
  static constexpr int kRound = 1, kSquare = 2;

  Pours() {
    changeHeader([](dbView& header) {
      header.resolution = kMil;
      header.baseUnitInches = 0.001 / kMil;
      header.thermalSpoke = 10 * kMil;
    });
    for (int id = 1; id <= 2; ++id) {
      DbLev layer = *LevGetPtr(id);
      // The layers ask for 5 mil, less than the 10 mil of the zones made below, so for these the
      // zone's own clearance decides.
      layer.trackToPad = layer.trackToTrack = layer.trackToVia = 5 * kMil;
      LevPut(id, &layer);
    }
    board.padstack(kRound, kShapeRound, 20 * kMil, 20 * kMil);
    // Tests name this padstack kSquare, so the id that ThruCreate gives has to be 2.
    board.padstack(ThruCreate(), kShapeSquare, 20 * kMil, 20 * kMil);
    MzLevTableInit();  // as opening a board does
  }

  int zone(std::initializer_list<Point> corners, const char* net = nullptr,
           int kind = kObsCopperPour) {
    const int id = board.obstacle(corners, 0, kind);
    change(id, [&](DbObs& zone) {
      zone.width = zone.clearance = 10 * kMil;
      zone.fillPitch = zone.fillAngle = 0;
      zone.fill = kFillSolid;
      zone.net = net ? int16_t(Board::net(net)) : kNoNet;
    });
    return id;
  }
  int rectangle(Point low, Point high, const char* net = nullptr, int kind = kObsCopperPour) {
    return zone({low, {high.x, low.y}, high, {low.x, high.y}}, net, kind);
  }
  int pad(Point at, int padstack = kRound) {
    return board.component(("U" + std::to_string(++parts)).c_str(), at).pad({0, 0}, padstack);
  }
  /// A pad of the net GND, whose other pin lies far away.
  int groundPad(Point at, int padstack = kRound) {
    const int part = pad(at, padstack);
    // The far pin's height follows the count of parts, so the far pins do not meet: the first call
    // puts it at 100 mil, and a second one right after it at 300.
    board.connect({part, 1}, {pad(mils(5000, 100 * parts)), 1}, "GND");
    return part;
  }

  /// Makes layer 1 a plane, of that net or of none.
  static void plane(int net) {
    DbLev layer = *LevGetPtr(1);
    layer.flags = kLayerPlane;
    LevPut(1, &layer);
    if (net != 0) setAttribute(kAttrNetPlane, kKindNet, net, 1, 1);
  }

  Board board;
  TestFrame frame;
  int parts = 0;
};
