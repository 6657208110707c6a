/*
 * Makes boards and padstacks. A new board is created, converted to its unit and then changed line
 * by line, first by the source of its unit and then by the one all boards share, so a later line
 * can replace what an earlier one set. Layers, spacings, colours and header sizes are each read
 * from the database, changed and put back. Vias and the pads of footprints get their shapes from
 * the same function.
 */
#include <algorithm>
#include <cstdlib>
#include <map>

#include "source.h"
#include "starter.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/lengths.h"

namespace {

/// The next number is mils, on a metric board millimetres.
int length(Line& line) {
  // The flag is read from the active board each time, so lengths come out right only after
  // convertToUnit().
  const double number = line.number();
  return boardHeader().flags & kBoardMetric ? millimetres(number) : mils(number);
}

using TakeSizes = void (*)(dbView&, Line&);
// Words that newBoard() does not know itself are looked up here; each function takes as many
// numbers from the line as it has sizes to fill.
const std::map<std::string, TakeSizes> kHeaderSizes = {
    {"routing_grid", [](dbView& h, Line& line) { h.routingGrid = length(line); }},
    {"detail_grid", [](dbView& h, Line& line) { h.detailGridX = h.detailGridY = length(line); }},
    {"placement_grid",
     [](dbView& h, Line& line) { h.placementGridX = h.placementGridY = length(line); }},
    {"thermals",
     [](dbView& h, Line& line) {
       // The comma operator works from left to right, which fixes the order of the numbers in the
       // source: gap A, gap B, spoke.
       h.thermalGapA = length(line), h.thermalGapB = length(line), h.thermalSpoke = length(line);
     }},
    {"large_thermals",
     [](dbView& h, Line& line) {
       h.largeThermalGapA = length(line), h.largeThermalGapB = length(line);
       h.largeThermalSpoke = length(line);
     }},
    {"drill_symbols",
     [](dbView& h, Line& line) {
       h.drillSymbolSize = length(line), h.drillSymbolLineWidth = length(line);
     }},
    {"fan_out", [](dbView& h, Line& line) { h.fanoutDistance = length(line); }},
};

int layerType(Line& line) {
  const std::string type = line.word();
  if (type == "routing") return kLayerRouting;
  if (type == "plane") return kLayerPlane;
  if (type == "document") return kLayerDocument;
  if (type == "drill") return kLayerDrill;
  if (type == "unused") return kLayerUnused;
  line.fail("'" + type + "' is no type of layer");
}

/// Sources have red first, records have it last.
uint32_t color(Line& line) {
  const std::string text = line.word();
  // The colour proper follows as the next word, so "hidden FF8000" takes two words.
  if (text == "hidden") return kColorHidden | color(line);  // its colour once somebody shows it
  const auto rgb = uint32_t(std::strtoul(text.c_str(), nullptr, 16));
  // Swaps the outer bytes: FF8000 becomes 0080FF.
  return (rgb & 0xFF) << 16 | (rgb & 0xFF00) | rgb >> 16;
}

void setColor(ColorRule what, int layer, uint32_t value, uint8_t kind = 0) {
  const DbColor rule = {
      .rule = uint8_t(what), .kind = kind, .layer = uint8_t(layer), .reserved = {}, .value = value};
  // 0 means that there is no such rule yet. One that is found gets overwritten, so a source line
  // can replace a default.
  int id = DbColorFind(&rule);
  if (id == 0) id = DbColorCreate();
  DbColorPut(id, &rule);
}

void setSpacing(int layer, int spacing) {
  // Reading the record first keeps its other fields, such as the layer's flags.
  DbLev record;
  LevGet(layer, &record);
  record.padToPad = record.trackToPad = record.trackToTrack = spacing;
  record.viaToVia = record.padToVia = record.trackToVia = spacing;
  LevPut(layer, &record);
}

// Records hold the distances from the centre, hence the halves.
DbThruLev roundShape(int size) {
  return {size / 2, size / 2, size / 2, size / 2, 0, kShapeRound, 0, 0};
}

// Unequal sides make a rectangle whatever `square` says; it only chooses between square and round
// when they are equal.
DbThruLev shape(int width, int height, bool square) {
  if (width != height)
    return {width / 2, height / 2, width / 2, height / 2, 0, kShapeRectangle, 0, 0};
  DbThruLev even = roundShape(width);
  if (square) even.shape = kShapeSquare;
  return even;
}

}  // namespace

static DbThru padstackRecord(const std::string& name, int width, int height, int hole,
                             bool square) {
  const int maskMargin = usualLength(0.002), holeToPlane = usualLength(0.010);
  // Cleared first, so layers that are not filled below have no shape.
  DbThru record = {};
  record.name = NameCreate(name.c_str());
  const DbThruLev copper = shape(width, height, square);
  const DbThruLev opening = shape(width + 2 * maskMargin, height + 2 * maskMargin, square);
  record.level[kTop] = copper;
  record.level[kMaskTop] = opening;
  // A surface mount pad ends here with copper, mask opening and paste on the top side only.
  if (hole == 0) {
    record.level[kPasteTop] = copper;
    return record;
  }
  // This fills the two planes as well, so their clearance has to be set after it. A hole of 20
  // with 10 to the plane on each side needs 40: a pad 30 wide gets a round shape of 40 there, one
  // 50 wide keeps its own.
  std::fill(record.level + kTop, record.level + kLastCopper + 1, copper);
  // In a plane the shape is what is left free of copper, and a via's narrow ring is too little.
  if (const int clear = hole + 2 * holeToPlane; clear > std::min(width, height))
    record.level[kGroundPlane] = record.level[kPowerPlane] = roundShape(clear);
  record.level[kMaskBottom] = opening;
  record.level[kDrill] = record.level[kDrillDrawing] = roundShape(hole);
  return record;
}

int layerNamed(Line& line) {
  const std::string name = line.word();
  // Layers count from 1, which leaves 0 to say that the name was not found.
  const int layer = LevFind(name.c_str());
  if (layer == 0) line.fail("there is no layer " + name);
  return layer;
}

int padstack(const std::string& name, int width, int height, int hole, bool square) {
  if (const int known = ThruFind(name.c_str())) return known;
  DbThru record = padstackRecord(name, width, height, hole, square);
  const int id = ThruCreate();
  ThruPut(id, &record);
  return id;
}

void newBoard(const std::string& sources, int copperLayers, const BoardUnit& unit) {
  std::vector<Line> lines = readSource(sources + (unit.isMetric ? "/metric.txt" : "/inches.txt"));
  // A line holds a stream, which cannot be copied, only moved.
  for (Line& line : readSource(sources + "/technology.txt")) lines.push_back(std::move(line));
  const auto isVia = [](const Line& line) { return line.isAbout("via"); };

  CreateDatabase("starter");
  dbView header = boardHeader();
  // The vias have to be counted before the lines are worked through, as the header needs the
  // number ahead of DbInit(). isAbout() leaves the words in place for the loop below.
  header.viaPadstackCount = int16_t(std::count_if(lines.begin(), lines.end(), isVia));
  DbPut(&header);
  DbInit();
  convertToUnit(unit);
  changeHeader([](dbView& made) {
    constexpr int kMillimetres = 4;
    if (made.flags & kBoardMetric) made.displayUnit = kMillimetres;
    made.displayResolution = made.resolution;
    made.drillChartY = usualLength(-0.3);  // it hangs below the board
    made.saveEachSweep = 0;                // those boards would fill the folder of the first one
  });
  DbColorDefaults();
  // A layer that no line names stays unused.
  for (int layer = 1; layer <= header.layerCount; layer++) {
    DbLev record;
    LevGet(layer, &record);
    record.flags = kLayerUnused;
    LevPut(layer, &record);
  }

  int via = 0;
  for (Line& line : lines) {
    const std::string what = line.word();
    if (what == "layer") {
      const int layer = layerNamed(line);
      // Both types are taken on every board, the first for two copper layers and the second for
      // more, because the colour comes after them.
      const int two = layerType(line), four = layerType(line);
      DbLev record;
      LevGet(layer, &record);
      record.flags = int16_t(copperLayers == 2 ? two : four);
      LevPut(layer, &record);
      // An unused layer is hidden even when its colour is given without "hidden".
      setColor(kRuleLayer, layer, color(line) | (record.flags == kLayerUnused ? kColorHidden : 0));
    } else if (what == "pour") {
      const int layer = layerNamed(line);
      setColor(kRuleObstacle, layer, color(line), kObsCopperPour);
    } else if (what == "highlight") {
      setColor(kRuleHighlight, kEveryLayer, color(line));
    } else if (what == "markers") {
      setColor(kRuleError, kEveryLayer, color(line));
    } else if (what == "routing_box") {
      setColor(kRuleRouteWindow, kEveryLayer, color(line));
    } else if (what == "spacing") {
      // Taken once ahead of the loop; inside it, every layer would ask for another number.
      const int spacing = length(line);
      for (int layer = 1; layer <= kLastCopper; layer++) setSpacing(layer, spacing);
    } else if (what == "hole_spacing") {
      setSpacing(kDrill, length(line));
    } else if (what == "via") {
      const std::string name = line.word();
      const int size = length(line), hole = length(line);
      // Vias are put straight into the places 1, 2, 3 that the header has counted, in the order of
      // the source. padstack() would create further ones instead.
      DbThru record = padstackRecord(name, size, size, hole, false);
      record.flags |= kPadstackDirectToPlane;  // nobody solders it
      ThruPut(++via, &record);
    } else if (const auto sizes = kHeaderSizes.find(what); sizes != kHeaderSizes.end()) {
      changeHeader([&](dbView& made) { sizes->second(made, line); });
    } else {
      line.fail("'" + what + "' is unknown");
    }
  }
  DbColorSort();
}
