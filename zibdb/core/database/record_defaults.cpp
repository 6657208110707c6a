// What a new record of each kind holds, and how long records are.
#include <cstdio>
#include <cstring>
#include <initializer_list>

#include "zibdb/base.h"
#include "zibdb/database.h"

namespace {

template <class Record>
Record& cleared(void* record) {
  std::memset(record, 0, sizeof(Record));
  return *static_cast<Record*>(record);
}

dbView defaultHeader() {
  dbView h{};
  std::strcpy(h.title, "Unnamed");
  h.baseUnitInches = 1.0 / 60000;
  h.resolution = 60;
  h.routingGrid = 1500;
  h.placementGridX = h.placementGridY = 6000;
  h.backupMinutes = 10;
  h.netLayerCount = h.layerCount = 26;
  h.viaPadstackCount = 1;
  h.padstackCount = h.footprintCount = h.obstacleCount = 100;
  h.componentCount = 500;
  h.netCount = 1000;
  h.connectionCount = 5000;
  h.xMin = h.yMin = kNoCoordinate;
  h.xMax = h.yMax = -kNoCoordinate;
  h.firstWindowX = h.firstWindowY = h.currentWindowX = h.currentWindowY = kNoCoordinate;
  h.saveEachSweep = 1;
  h.drillChartSetting = 1;
  h.drillSymbolSize = 6000;
  h.drillSymbolLineWidth = 480;
  h.thermalGapA = 1500;
  h.thermalGapB = 720;
  h.thermalSpoke = 600;
  h.largeThermalGapA = 3000;
  h.largeThermalGapB = 900;
  h.largeThermalSpoke = 1200;
  h.versionMajor = 9;
  h.versionMinor = 1;
  h.translucent = 1;
  constexpr int16_t kFanout[10] = {1, 1, 1, 0, 1, 0, 1, 1, 1, 0};
  std::memcpy(h.fanout, kFanout, sizeof kFanout);
  h.fanoutDistance = 6000;
  h.fanoutVia = 1;
  h.testPitch = 6000;
  return h;
}

template <size_t N>
void fill(uint8_t (&table)[N], uint8_t value) {
  std::memset(table, value, N);
}

/// Layers are routed alternately along the board and across it.
constexpr uint8_t kLayerDirections[] = {0,  75, 25, 80, 20, 85, 15, 90, 10, 75, 25,
                                        75, 25, 75, 25, 75, 25, 75, 25, 80, 20, 85,
                                        15, 90, 10, 75, 25, 75, 25, 75, 25};

void defaultStrategy(DbSf& s, int row) {
  std::snprintf(s.name, sizeof s.name, "Sweep %d", row);
  s.flags = 3;
  constexpr int16_t kPassWords[] = {0x1012, 1, 0x12, 0x12, 0};
  std::memcpy(s.passFlags, kPassWords, sizeof kPassWords);
  for (auto* costs : {&s.viaCost, &s.hopCost, &s.searchLimit, &s.iterate}) fill(*costs, 50);
  s.viaCost[4] = s.hopCost[4] = s.searchLimit[4] = 100;
  s.layerCount = s.usedLayers = 2;
  s.layerUse[1] = s.layerUse[2] = 1;
  static_assert(sizeof kLayerDirections == sizeof s.layerDirection);
  std::memcpy(s.layerDirection, kLayerDirections, sizeof kLayerDirections);
  fill(s.layerCost, 50);
  fill(s.layerBottleneck, 50);
  s.layerCost[0] = s.layerBottleneck[0] = 0;
  s.mapWidth = 180;
  s.mapHeight = 120;
  s.overlapX = 42;
  s.overlapY = 31;
  fill(s.overlapPercent, 26);
  constexpr uint8_t kReserved204[] = {0, 0, 0, 0, 255, 255, 255, 0};
  constexpr uint8_t kReserved216[] = {255, 0, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0};
  std::memcpy(s.reserved204, kReserved204, sizeof kReserved204);
  std::memcpy(s.reserved216, kReserved216, sizeof kReserved216);
  s.startDirection[0] = 1;
  s.startDirection[1] = 4;
}

void defaultPlacement(DbPs& s) {
  for (int16_t& phase : s.phase) phase = 4;
  s.options = 256;
}

void defaultLayer(DbLev& layer, int name) {
  layer.name = layer.nickname = layer.libraryName = name;
  for (auto* spacing : {&layer.padToPad, &layer.trackToPad, &layer.trackToTrack, &layer.viaToVia,
                        &layer.padToVia, &layer.trackToVia, &layer.spacing7}) {
    *spacing = 600;
  }
}

void defaultNet(DbNet& net, int name) {
  net.name = name;
  net.color = 0xFFFF;
  net.routeLayers = -1;
  net.minWidth = net.connWidth = net.maxWidth = 480;
  net.weight = 50;
  net.reconnection = kReconnectStandard;
}

void defaultText(DbText& text, int name) {
  text.name = name;
  text.strokeWidth = 600;
  text.height = 4500;
  text.widthPercent = 100;
}

void defaultReport(DbReport& report) {
  report.flags = 0x4003;
  report.scaleNumerator = report.scaleDenominator = 1;
  report.file = NameCreate("*.GBR");
  report.title = NameCreate("No Title");
  report.device = NameCreate("GERBER");
}

void defaultObstacle(DbObs& obstacle, int name) {
  obstacle.name = name;
  obstacle.net = kNoNet;
}

/// Pads and pins are named by their numbers, which need no storage.
void defaultFootprint(DbSym& footprint, int name) {
  footprint.name = name;
  for (int pad = 1; pad <= kMaxPads; ++pad) footprint.pad[pad].pinName = kNumberName + pad;
}

void defaultPackage(DbPack& package, int name) {
  package.name = name;
  for (int pin = 1; pin <= kMaxPads; ++pin) package.pin[pin].pinName = kNumberName + pin;
}

constexpr size_t kNoteRoom = 255;

}  // namespace

void DbDefault(int kind, void* record, int row) {
  const int name = kNumberName + row;
  switch (kind) {
    case kKindHeader:
      *static_cast<dbView*>(record) = defaultHeader();
      return;
    case kKindRoutingStrategy:
      return defaultStrategy(cleared<DbSf>(record), row);
    case kKindPlacementStrategy:
      return defaultPlacement(cleared<DbPs>(record));
    case kKindLayer:
      return defaultLayer(cleared<DbLev>(record), name);
    case kKindPadstack:
      cleared<DbThru>(record).name = name;
      return;
    case kKindFootprint:
      return defaultFootprint(cleared<DbSym>(record), name);
    case kKindPackage:
      return defaultPackage(cleared<DbPack>(record), name);
    case kKindComponent:
      cleared<DbComp>(record).name = name;
      return;
    case kKindNet:
      return defaultNet(cleared<DbNet>(record), name);
    case kKindConnection:
      cleared<DbConn>(record);
      return;
    case kKindObstacle:
      return defaultObstacle(cleared<DbObs>(record), name);
    case kKindText:
      return defaultText(cleared<DbText>(record), name);
    case kKindNote:
      std::memset(record, 0, kNoteRoom);
      std::snprintf(static_cast<char*>(record), kNoteRoom, "Note %d", row);
      return;
    case kKindColorRule:
      cleared<DbColor>(record);
      return;
    case kKindAttribute:
      cleared<DbAttr>(record);
      return;
    case kKindReport:
      return defaultReport(cleared<DbReport>(record));
    case kKindError:
      cleared<DbError>(record);
      return;
    case kKindDcode:
      cleared<DbDcode>(record);
      return;
    case kKindPinMap:
      cleared<DbPinMap>(record);
      return;
    default:
      ComErrInt(21255, kind);
  }
}

int DbSizeOf(int kind, const void* record) {
  switch (kind) {
    case kKindHeader:
      return sizeof(dbView);
    case kKindRoutingStrategy:
      return sizeof(DbSf);
    case kKindPlacementStrategy:
      return sizeof(DbPs);
    case kKindLayer:
      return sizeof(DbLev);
    case kKindPadstack:
      return sizeof(DbThru);
    case kKindFootprint:
      return footprintSize(static_cast<const DbSym*>(record)->padCount);
    case kKindPackage:
      return packageSize(static_cast<const DbPack*>(record)->pinCount);
    case kKindComponent:
      return sizeof(DbComp);
    case kKindNet:
      return sizeof(DbNet);
    case kKindConnection:
      return connectionSize(static_cast<const DbConn*>(record)->cornerCount);
    case kKindObstacle:
      return obstacleSize(static_cast<const DbObs*>(record)->cornerCount);
    case kKindText:
      return sizeof(DbText);
    case kKindNote:
      return int(std::strlen(static_cast<const char*>(record))) + 1;
    case kKindColorRule:
      return sizeof(DbColor);
    case kKindAttribute:
      return sizeof(DbAttr);
    case kKindReport:
      return sizeof(DbReport);
    case kKindError:
      return sizeof(DbError);
    case kKindDcode:
      return sizeof(DbDcode);
    case kKindPinMap:
      return sizeof(DbPinMap);
    default:
      ComErrInt(21272, kind);
  }
}
