// Makes the files that a new installation starts with: main SOURCES TARGET
#include <cstdio>
#include <cstdlib>
#include <string>

#include "starter.h"
#include "zibdb.h"
#include "zibdb/lengths.h"

namespace {

std::string sources, target;

constexpr int kWholeBoard = 0, kStrategiesOnly = 1;

void save(const char* name, int mode = kWholeBoard) {
  if (!DbSave((target + '/' + name).c_str(), mode)) {
    std::fprintf(stderr, "%s/%s cannot be written\n", target.c_str(), name);
    std::exit(1);
  }
  DbDestroy();
}

void open(const char* name) {
  if (!DbLoad((target + '/' + name).c_str(), kLoadAll)) std::exit(1);
}

/// A tenth of a micrometre: inches are whole numbers of it, too.
constexpr BoardUnit kMetric = {1.0 / 254'000, 10, true};

void newBoardWithStrategies(int copperLayers, const BoardUnit& unit = kInches) {
  newBoard(sources, copperLayers, unit);
  makeRoutingStrategy(sources + "/strategy.txt");
  makePlacementStrategy(sources + "/placement.txt");
}

void makeTemplate(const char* name, int copperLayers, const BoardUnit& unit = kInches) {
  newBoardWithStrategies(copperLayers, unit);
  save(name);
}

/// Whoever routes a board with it keeps the colours of their own.
void makeStrategyFile(const char* name) {
  newBoardWithStrategies(4);
  dbView header;
  for (DbGet(&header); header.colorRuleCount > 0; DbGet(&header))
    DbColorDelete(header.colorRuleCount);
  save(name, kStrategiesOnly);
}

/// What the footprints stand on, by itself.
void makePadstackLibrary(const char* name) {
  newBoard(sources, 2);
  makeFootprints(sources + "/footprints.txt");
  dbView header;
  for (DbGet(&header); header.footprintCount > 0; DbGet(&header)) SymDelete(header.footprintCount);
  save(name);
}

/// What a footprint is drawn on. Its pads begin with the first padstack that is no via.
void makeFootprintTemplate(const char* name, const BoardUnit& unit) {
  newBoardWithStrategies(2, unit);
  padstack("PIN", millimetres(1.7), millimetres(1.7), millimetres(1.0), false);
  save(name);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) return 1;
  sources = arguments[1];
  target = arguments[2];
  DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "Starter data");
  Flags['b' - 'a'] = 1;
  char font[kPathSize];
  if (!SwFindFile("vantry.fnt", font)) return 1;
  FontInit(font);  // texts are saved with their extents

  makeTemplate("DEFAULT.ZIB", 2);
  makeTemplate("two_layers.tpl", 2);
  makeTemplate("four_layers.tpl", 4);
  makeTemplate("two_layers_mm.tpl", 2, kMetric);
  makeTemplate("four_layers_mm.tpl", 4, kMetric);
  constexpr double kNanometre = 1 / 25.4e6;
  makeFootprintTemplate("template.imp", kInches);
  makeFootprintTemplate("template.met", {kNanometre, 1000, true});
  makeStrategyFile("standard.sf");

  newBoard(sources, 2);
  makeFootprints(sources + "/footprints.txt");
  save("footprints.llb");
  makePadstackLibrary("padstack.llb");

  open("DEFAULT.ZIB");
  makeDemo(sources + "/demo.txt", target + "/footprints.llb");
  save("demo.ZIB");
  open("demo.ZIB");  // gives every part its own footprint and drawing
  turnNamesUpright();
  save("demo.ZIB");
}
