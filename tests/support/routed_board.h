// A routed board of the kind that comes from other programs: parts lie on no grid, names and
// drawings belong to them, and half of the tracks change sides, in free vias or in their own.
#pragma once

#include <string>

#include "platform/files.h"
#include "support/copper.h"
#include "support/parts.h"

class RoutedBoard : public PartsBoard {
 public:
  RoutedBoard() : PartsBoard(kAcross * kPitch, kUp * kPitch, 1) {
    for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
      DbLev record = *LevGetPtr(layer);
      record.flags = layer <= kBottom           ? kLayerRouting
                     : layer < LevFind("SMTOP") ? kLayerUnused
                                                : kLayerDocument;
      LevPut(layer, &record);
    }
    constexpr int kStrategiesAndColours = 1;
    DbLoadExtended((platform::installationFolder() + "/two_layers.tpl").c_str(),
                   kStrategiesAndColours);
    padstack(kThrough, kShapeRound, 14 * kMil, 14 * kMil);
    padstack(kOnTop, kShapeSquare, 14 * kMil, 14 * kMil, kTop);
    for (int row = 0; row < kUp; ++row)
      for (int column = 0; column < kAcross; ++column) addPart(column, row);
    FrViaSetupDatabase();
    for (int id = 1; id <= kAcross * kUp; ++id) {
      if (id % kAcross != 0) leadOnTop(id, id + 1);
      if (id + kAcross <= kAcross * kUp) leadBelow(id, id + kAcross);
    }
    DbCalcMinMax();
  }

 private:
  static constexpr int kAcross = 7, kUp = 5, kPitch = 300;  ///< mils
  static constexpr int kWest = 1, kEast = 2, kSouth = 3, kNorth = 4;
  static constexpr int kTop = 1, kBottom = 2, kWidth = 8 * kMil;

  void addPart(int column, int row) {
    const int number = row * kAcross + column + 1;
    const std::string name = (column % 3 ? "R" : "U") + std::to_string(number);
    const Point at = inMils(column * kPitch + kPitch / 2, row * kPitch + kPitch / 2);
    const Point beside{number * 37 % 600, number * 53 % 600};
    PlacedPart part = component(name.c_str(), moved(at, beside));
    const int stack = column % 3 ? kOnTop : kThrough;
    for (const Point pad : {inMils(-60, 0), inMils(60, 0), inMils(0, -60), inMils(0, 60)})
      part.pad(pad, stack);
    area(kObsPlacementOutline, {-90, -90}, {90, 90}, 0, 0, -part);
    const int words = text(name.c_str(), inMils(-20, -10), -part);
    DbText record;
    TextGet(words, &record);
    record.type = kTextReference, record.height = 20 * kMil,
    record.layer = uint8_t(LevFind("SSTOP"));
    TextPut(words, &record);
  }

  static Point padOf(PadOf pad) {
    DbSymPad found;
    SymGetPadIdx(pad.component, pad.pad, &found);
    return {found.x, found.y};
  }

  int freeVia(Point at) {
    const int id = component("VIA", at, FrViaPadstackFootprint(kThrough));
    changeComponent(id, [&](DbComp& via) {
      via.freeVia = kFreeVia;
      via.name = NameCreate(("FV" + std::to_string(id)).c_str());
    });
    return id;
  }

  /// Every fourth one stays open.
  void leadOnTop(int left, int right) {
    const std::string net = "H" + std::to_string(left);
    const PadOf from{left, kEast}, to{right, kWest};
    if (left % 4 == 0) return void(connect(from, to, net.c_str()));
    const Point a = padOf(from), b = padOf(to), bend{b.x - std::abs(b.y - a.y), a.y};
    addRoute(from, to, {{a, kTop, 0, kWidth}, {bend, kTop, 0, kWidth}, {b, kTop, 0, kWidth}},
             net.c_str());
  }

  /// Between two vias, which for every second one are free.
  void leadBelow(int lower, int upper) {
    const std::string net = "V" + std::to_string(lower);
    const PadOf from{lower, kNorth}, to{upper, kSouth};
    const Point a = padOf(from), b = padOf(to);
    const Point first = moved(a, inMils(0, 45)), last = moved(b, inMils(0, -45));
    if (lower % 2 != 0)
      return void(addRoute(from, to,
                           {{a, kTop, 0, kWidth},
                            {first, kBottom, kThrough, kWidth},
                            {last, kTop, kThrough, kWidth},
                            {b, kTop, 0, kWidth}},
                           net.c_str()));
    const PadOf start{freeVia(first), 1}, end{freeVia(last), 1};
    addRoute(from, start, {{a, kTop, 0, kWidth}, {first, kTop, 0, kWidth}}, net.c_str());
    addRoute(start, end, {{first, kBottom, 0, kWidth}, {last, kBottom, 0, kWidth}}, net.c_str());
    addRoute(end, to, {{last, kTop, 0, kWidth}, {b, kTop, 0, kWidth}}, net.c_str());
  }
};
