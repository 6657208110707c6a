// Boards with parts that have outlines, for placing. All lengths are mils.
#pragma once

#include <random>
#include <string>
#include <vector>

#include "support/board.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

constexpr int kMil = 60;

inline Point inMils(int x, int y) { return {x * kMil, y * kMil}; }
inline Point originOf(int component) {
  const auto& record = *static_cast<const DbComp*>(AltGetPtr(kKindComponent, component));
  return {record.x, record.y};
}

template <class Change>
void changeComponent(int id, Change change) {
  DbComp record = *CompGetPtr(id);
  change(record);
  CompPut(id, &record);
}

/// Gates of two interchangeable pins each.
inline void givePackage(std::initializer_list<int> components, int pins) {
  const int id = PackCreate();
  const ScratchPack package;
  DbDefault(kKindPackage, package.get(), id);
  package->name = NameCreate("GATES");
  package->pinCount = int16_t(pins);
  for (int pin = 1; pin <= pins; ++pin)
    package->pin[pin] = {kNumberName + (pin + 1) / 2, kNumberName + pin % 2, 1, 1, 0, 0};
  PackPut(id, package.get());
  for (const int component : components)
    changeComponent(component, [&](DbComp& c) { c.package = int16_t(id); });
}

/// As a pass of the batch: in an edit that holds every component.
template <class Phase>
void runPhase(Phase phase) {
  EditLevel step;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    step.put(kKindComponent, id, CompGetPtr(id));
  phase();
  CompRecalc();
  step.keep();
}

class PartsBoard : public Board {
 public:
  static constexpr int kThrough = 1, kOnTop = 2;  ///< padstacks

  PartsBoard(int width, int height, int grid = 25) : Board("parts", 2) {
    changeHeader([&](dbView& header) {
      header.baseUnitInches = 0.001 / kMil;
      header.resolution = kMil;
      header.routingGrid = 25 * kMil;
      header.placementGridX = header.placementGridY = grid * kMil;
    });
    padstack(kThrough, kShapeRound, 25 * kMil, 25 * kMil);
    padstack(kOnTop, kShapeSquare, 25 * kMil, 25 * kMil, 1);
    if (width > 0) area(kObsBoardOutline, {0, 0}, {width, height});
    DbCalcMinMax();
  }

  /// `value`: a height or a group, as it is stored.
  int area(int kind, Point low, Point high, int value = 0, int layer = 0, int owner = 0) {
    const int id = obstacle({inMils(low.x, low.y), inMils(high.x, low.y), inMils(high.x, high.y),
                             inMils(low.x, high.y)},
                            owner, kind, layer);
    const ScratchObs record;
    ObsGet(id, record.get());
    record->width = value;
    ObsPut(id, record.get());
    return id;
  }

  /// Rows of pads along x, 100 apart, the rows 300; pad 1 at the origin, the outline 50 around
  /// them.
  int part(const std::string& name, Point at, int columns = 2, int rows = 1, int stack = kThrough,
           int height = 0) {
    PlacedPart made = component(name.c_str(), inMils(at.x, at.y));
    for (int row = 0; row < rows; ++row)
      for (int i = 0; i < columns; ++i) made.pad(inMils(100 * i, 300 * row), stack);
    area(kObsPlacementOutline, {-50, -50}, {100 * columns - 50, 300 * rows - 250}, height * kMil,
         stack == kOnTop ? 1 : 0, -made);
    changeComponent(made, [](DbComp&) {});  // its extents take the outline in
    return made;
  }

  /// A heap beside the board: every third part a chip, and each tied to some made just before it.
  void heap(int count, int stack = kThrough) {
    std::minstd_rand random(7);
    std::vector<int> usedPins(count + 1);
    const auto freePin = [&](int id) {
      return usedPins[id] < SymPads(CompGetPtr(id)->footprint) ? ++usedPins[id] : 0;
    };
    for (int i = 1; i <= count; ++i)
      part("P" + std::to_string(i), {-2000, 0}, i % 3 == 1 ? 5 + i % 4 : 2, i % 3 == 1 ? 2 : 1,
           stack);
    for (int net = 0; net < 3 * count; ++net) {
      PadOf last{};
      for (int pins = 2 + net % 3; pins > 0; --pins) {
        const int id = (net / 3 + int(random() % 8)) % count + 1;
        const PadOf next{id, freePin(id)};
        if (next.pad == 0) continue;
        if (last.pad != 0) connect(last, next, ("N" + std::to_string(net)).c_str());
        last = next;
      }
    }
  }
};
