// The records of a board database.
//
// A record has one form everywhere: in the tables, in the undo overlay and in a board file
// (little-endian). The asserts below keep that form; a field may be renamed, never moved.
//
// Lengths are base units, angles 1/60 degree. Ids are 1-based positions in the kind's table,
// 0 means none. A name id stands for a text (NameStr). Variable records end in an array of
// full capacity: stored copies are cut after their last element, so copy them with ConnCpy,
// ObsCpy or DbSizeOf, never by assignment.
#pragma once

#include <cstddef>
#include <cstdint>

enum RecordKind : int {
  kKindFileTag = 1,
  kKindHeader = 2,
  kKindRoutingStrategy = 3,
  kKindPlacementStrategy = 4,
  kKindName = 5,
  kKindLayer = 6,
  kKindPadstack = 7,
  kKindFootprint = 8,
  kKindPackage = 9,
  kKindComponent = 10,
  kKindNet = 11,
  kKindConnection = 12,
  kKindObstacle = 13,
  kKindText = 14,
  kKindNote = 15,
  kKindColorRule = 16,
  kKindAttribute = 17,
  kKindReport = 18,
  kKindError = 19,
  kKindFileEnd = 20,
  kKindDcode = 24,
  kKindPinMap = 25,
  kKindNode = 26,
  kKindUnknown = 27,
};

constexpr int kMaxLayers = 30;
constexpr int kMaxViaPadstacks = 250;
constexpr int kMaxPadstacks = 1000;
constexpr int kMaxFootprints = 16000;
constexpr int kMaxPads = 3201;
constexpr int kMaxPackages = 5000;
constexpr int kMaxComponents = 32000;
constexpr int kMaxNets = 10000;
constexpr int kMaxConnections = 32000;
constexpr int kMaxObstacles = 32000;
constexpr int kMaxTexts = 32000;
constexpr int kMaxCorners = 1000;  ///< one more fits a scratch record
constexpr int kMaxColorRules = 100;
constexpr int kMaxReports = 1000;
constexpr int kMaxErrors = 8000;
constexpr int kMaxDcodes = 2001;
constexpr int kMaxDrillSymbols = 40;
constexpr int kMaxRecordSize = 64072;  ///< a footprint with all its pads

constexpr int32_t kNoCoordinate = 2147483647;  ///< "empty" extents, "cannot be read"
constexpr int kFullTurn = 21600;
constexpr int kQuarterTurn = 5400;
constexpr int kNumberName = 30001;  ///< name id 30001 + n reads as the number n

// ---------------------------------------------------------------------------------- header

#pragma pack(push, 2)  // as the header, in which it lies
struct DrillSymbol {
  int32_t plating;    ///< name id
  int32_t halfHole;   ///< half the hole's size
  int32_t tolerance;  ///< name id
  uint16_t holes;     ///< how many
  uint8_t symbol;     ///< 128 to 147 a figure, or a capital letter
  uint8_t reserved;
};
#pragma pack(pop)

/// Options and pending work; DbRepair works the pending bits off.
enum HeaderFlag : int16_t {
  kBoardShoveOnGrid = 0x0001,
  kBoardReadOnly = 0x0002,
  kBoardBackAnnotationDue = 0x0004,
  kBoardAllVias = 0x0008,
  kPendingReconnect = 0x0010,
  kPendingConnections = 0x0020,
  kBoardMetric = 0x0040,
  kBoardPushParts = 0x0080,
  kPendingJumpers = 0x0100,
  kPendingNames = 0x0200,
  kPendingOutlines = 0x0400,
  kPendingNetSegments = 0x4000,
  kBoardTeardrops = int16_t(0x8000),
};

/// Marks of the database itself.
enum HeaderMark : int32_t {
  kMarkNetDefaults = 0x0001,
  kMarkScaledUp = 0x0004,
  kMarkScaledDown = 0x0008,
  kMarkLibrary = 0x0010,
  kMarkConnectThroughPours = 0x0020,
  kMarkNoStrategies = 0x0080,
  kMarkFreeViaNetsValid = 0x0100,
  kMarkViaSizesStale = 0x0400,
};

constexpr int32_t kFullSaveMarker = 0x31415926;

/// The header of a database. Several fields lie off their natural alignment: read and write
/// them by value, never bind a reference or a pointer to one (`std::min(int{h.xMin}, x)`).
#pragma pack(push, 2)
struct dbView {
  char title[64];
  double baseUnitInches;  ///< size of one base unit in inches
  int32_t resolution;     ///< base units per display unit; a multiple of 60: inch-based
  int32_t oldWidthUnit;   ///< width unit of the 7.0 file form, 0: resolution
  int32_t routingGrid;    ///< also the smallest view
  int32_t viaGrid;        ///< 0: the routing grid
  int32_t visibleGridX, visibleGridY;
  int32_t placementGridX, placementGridY;
  int32_t detailGridX, detailGridY;  ///< dimensions, texts, obstacles, drill chart
  int32_t datumX, datumY;            ///< the origin shown to the user
  int16_t flags;                     ///< HeaderFlag
  int16_t backupMinutes;             ///< 0: no automatic backup
  int16_t noteCount;
  int16_t netLayerCount;     ///< bound of the per-layer settings of nets
  int16_t layerCount;        ///< 1 to 30
  int16_t viaPadstackCount;  ///< the leading padstacks, 1 to 250, that vias may use
  int16_t padstackCount;
  int16_t footprintCount;
  int16_t componentCount;
  int16_t netCount;
  int16_t connectionCount;
  int16_t obstacleCount;
  int16_t textCount;
  int16_t packageCount;
  int16_t colorRuleCount;
  int16_t reportCount;
  int16_t errorCount;
  int16_t dcodeCount;
  int32_t xMin, yMin, xMax, yMax;  ///< board extents, empty: kNoCoordinate and its negative
  int32_t displayListX, displayListY;
  int32_t viewLeft, viewRight, viewBottom, viewTop;
  int32_t viewCentreX, viewCentreY;
  int32_t viewHeight, viewWidth;
  int32_t firstWindowX, firstWindowY;      ///< centre of the autorouter's first window
  int32_t currentWindowX, currentWindowY;  ///< centre of its current window
  int32_t activeMilliseconds;              ///< editing time since the last automatic backup
  uint8_t strategyEntry;                   ///< 0 to 8: the strategy that SfGet and SfPut see
  uint8_t lastSweep;
  int16_t saveEachSweep;
  int16_t loaded;    ///< the tables exist
  int16_t modified;  ///< set by every put into a table
  int32_t reserved240;
  int32_t fullSaveMarker;     ///< kFullSaveMarker in files saved whole
  double displayPerBase;      ///< size of one base unit in the display unit
  int32_t displayResolution;  ///< base units per display unit 0, 0: resolution
  uint8_t displayUnit;        ///< 0 own unit, 1 mil, 2 inch, 3 cm, 4 mm, 5 micron, 6 base unit
  uint8_t displayDigits;
  uint8_t resolutionDigits;
  uint8_t inchDigits;
  int32_t uidCounter;  ///< counts down
  int16_t rotationStep;
  int16_t rotationGrid;
  int32_t drillChartX, drillChartY;
  uint8_t drillChartSetting;
  uint8_t drillSymbolCount;  ///< at most 40
  int32_t drillSymbolSize;
  int32_t drillSymbolLineWidth;
  uint8_t reserved290[8];
  DrillSymbol drillSymbol[kMaxDrillSymbols + 1];  ///< entry 0 unused
  int16_t testPinsThrough;
  int16_t saveSetting;
  int16_t reserved958;
  int32_t marks;  ///< HeaderMark
  int32_t thermalGapA, thermalGapB, thermalSpoke;
  int32_t largeThermalGapA, largeThermalGapB, largeThermalSpoke;
  int32_t pendingScale;
  int16_t versionMajor, versionMinor;
  int32_t headerName[4];  ///< name ids
  int16_t translucent;
  int16_t fanout[10];
  int32_t fanoutDistance;
  int16_t freeViaComponentCount;
  int16_t planeFanoutFreeVias, signalFanoutFreeVias;
  uint8_t fanoutVia, fanoutOnlyThatVia;
  int16_t testConvertVias;
  int16_t testUnderParts;
  int32_t testPitch;
};
#pragma pack(pop)
static_assert(sizeof(dbView) == 1054);
static_assert(offsetof(dbView, flags) == 120 && offsetof(dbView, dcodeCount) == 154);
static_assert(offsetof(dbView, viewLeft) == 180 && offsetof(dbView, strategyEntry) == 232);
static_assert(offsetof(dbView, displayPerBase) == 248 && offsetof(dbView, uidCounter) == 264);
static_assert(offsetof(dbView, drillSymbol) == 298 && offsetof(dbView, marks) == 960);
static_assert(offsetof(dbView, fanoutDistance) == 1034 && offsetof(dbView, testPitch) == 1050);

// ------------------------------------------------------------------------------ strategies

/// One of nine routing strategies. Tables by pass run from pass 0, the interactive one;
/// tables by layer have an unused first element.
struct DbSf {
  char name[32];
  int16_t flags;
  int16_t passFlags[5];  ///< kPassEnabled and what lies around it in router_state.h
  uint8_t viaCost[5];    ///< percentages
  uint8_t hopCost[5];
  uint8_t searchLimit[5];
  uint8_t iterate[5];
  int16_t layerCount;  ///< filled in by SfGet
  int16_t usedLayers;  ///< filled in by SfGet
  uint8_t layerUse[31];
  uint8_t layerDirection[31];
  uint8_t layerCost[31];
  uint8_t layerBottleneck[31];
  int16_t mapWidth, mapHeight;  ///< window in grid squares, at most 500
  int16_t overlapX, overlapY;   ///< of two windows, in grid squares
  uint8_t overlapPercent[2];    ///< the same, of the window
  int16_t routeMode;
  uint8_t reserved204[8];
  uint8_t startDirection[2];
  uint8_t currentDirection[2];
  uint8_t reserved216[12];
};
static_assert(sizeof(DbSf) == 228 && offsetof(DbSf, layerUse) == 68);
static_assert(offsetof(DbSf, mapWidth) == 192 && offsetof(DbSf, startDirection) == 212);

/// The placement strategy: entry 0 for the interactive commands, 1 to 11 the batch passes.
struct DbPs {
  int16_t phase[12];
  int16_t state[12];     ///< 0x1 on, 0x2 done, 0x4 and 0x8 options
  int16_t percent1[12];  ///< how slowly it cools
  int16_t percent2[12];  ///< how many moves it tries
  int16_t clusterCount[12];
  uint8_t reserved120[16];
  uint8_t primaryDir;
  uint8_t secondaryDir;
  int16_t options;
  uint8_t reserved140[8];
};
static_assert(sizeof(DbPs) == 148 && offsetof(DbPs, options) == 138);

// ---------------------------------------------------------------------------------- layers

/// What a layer is; a layer normally has one of the first six.
enum LayerFlag : int16_t {
  kLayerRouting = 0x01,
  kLayerPlane = 0x02,
  kLayerDocument = 0x04,
  kLayerJumper = 0x08,
  kLayerDrill = 0x10,
  kLayerUnused = 0x20,
  kLayerNoRoutedCopper = kLayerPlane | kLayerDocument | kLayerDrill | kLayerUnused,
  kLayerNoHorizontalJumpers = 0x100,
  kLayerNoVerticalJumpers = 0x200,
};

struct DbLev {
  int32_t name;
  int32_t nickname;     ///< at most four characters
  int32_t libraryName;  ///< by which libraries refer to the layer
  int32_t uid;
  int32_t padToPad, trackToPad, trackToTrack, viaToVia, padToVia, trackToVia;
  int32_t spacing7;
  int32_t size8;
  int16_t flags;        ///< LayerFlag
  uint8_t pairedLayer;  ///< where things go when their component changes sides, 0 none
  uint8_t reserved;
};
static_assert(sizeof(DbLev) == 52 && offsetof(DbLev, flags) == 48);

// ------------------------------------------------------------------------------- padstacks

enum PadShape : uint8_t {
  kShapeNone = 0,
  kShapeRound = 1,
  kShapeSquare = 2,
  kShapeOblong = 3,
  kShapeRectangle = 4,
  kShapeOval = 5,
  kShapeThermal = 6,
  kShapeAnnulus = 7,
};

enum PadLevelFlag : uint8_t {
  kPadBelowDrill = 0x01,  ///< smaller than the hole
  kPadLargeThermal = 0x04,
  kPadDirect = 0x08,
  kPadNotInForce = 0x40,
  kPadSelected = 0x80,  ///< only in overlay copies
};

/// A pad's shape on one layer: how far it reaches from the pad's centre.
struct DbThruLev {
  int32_t left, bottom, right, top;
  int32_t extraSize;
  uint8_t shape;  ///< PadShape
  uint8_t flags;  ///< PadLevelFlag
  int16_t angle;
};
static_assert(sizeof(DbThruLev) == 24);

enum PadstackFlag : int16_t {
  kPadstackTestPoint = 0x01,
  kPadstackNonPlated = 0x02,
  kPadstackLargeThermal = 0x04,
  kPadstackDirectToPlane = 0x08,
  kPadstackHiddenLast = 0x10,
};

struct DbThru {
  int32_t name;
  int32_t uid;
  int16_t flags;  ///< PadstackFlag
  int16_t reserved;
  DbThruLev level[kMaxLayers + 1];  ///< by layer; 0 is the global one
};
static_assert(sizeof(DbThru) == 756);

// ------------------------------------------------------------------------------ footprints

enum PadFlag : int16_t {
  kPadAnyDirection = 0x0001,
  kPadLongEnd = 0x0002,
  kPadPreferredThermal = 0x0040,
  kPadForcedThermal = 0x0080,
  kPadViasUnder = 0x0100,
  kPadEdited = int16_t(0x8000),  ///< only in overlay copies
};

struct DbSymPad {
  int32_t pinName;
  int32_t x, y;  ///< from the footprint's origin
  int16_t padstack;
  int16_t flags;  ///< PadFlag
  int32_t reserved;
};
static_assert(sizeof(DbSymPad) == 20);

enum FootprintClass : uint8_t {
  kClassSip = 0x01,
  kClassDip = 0x02,
  kClassDiscrete = 0x04,
  kClassGridArray = 0x08,
  kClassQil = 0x10,
  kClassQuad = 0x20,
  kClassConnector = 0x40,
};

enum FootprintFlag : uint8_t {
  kFootprintVertical = 0x01,
  kFootprintHorizontal = 0x02,
  kFootprintSmd = 0x04,
  kFootprintNotAllLayers = 0x08,
  kFootprintTemporary = 0x10,
  kFootprintFreeVia = 0x20,
  kFootprintTestPoint = 0x40,
  kFootprintFreeViaOrTestPoint = kFootprintFreeVia | kFootprintTestPoint,
  kFootprintHiddenLast = 0x80,
};

struct DbSym {
  int32_t name;
  int32_t uid;
  int16_t padCount;  ///< 0 to 3201
  uint8_t footprintClass;
  uint8_t flags;  ///< FootprintFlag
  int16_t reserved12;
  int16_t original;  ///< the footprint that this one was copied from, 0 none
  int32_t reserved16[2];
  int32_t insertX, insertY;
  DbSymPad pad[kMaxPads + 1];  ///< pad[0] is not a pad
};
static_assert(sizeof(DbSym) == kMaxRecordSize && offsetof(DbSym, pad) == 32);
constexpr int kFootprintHeadSize = 32;
constexpr int footprintSize(int pads) { return 52 + 20 * pads; }

// -------------------------------------------------------------------------------- packages

struct DbPackPin {
  int32_t gateName;
  int32_t pinName;
  int16_t pinGroup;  ///< pins of one group may be swapped
  uint8_t gateGroup;
  uint8_t pinType;
  int32_t reserved;
};
static_assert(sizeof(DbPackPin) == 16);

struct DbPack {
  int32_t name;
  int32_t uid;
  int16_t pinCount;
  int16_t flags;  ///< 1: swap within the component only
  int32_t reserved;
  DbPackPin pin[kMaxPads + 1];  ///< pin[0] is not a pin
};
static_assert(offsetof(DbPack, pin) == 16);
constexpr int packageSize(int pins) { return 32 + 16 * pins; }

// ------------------------------------------------------------------------------ components

enum ComponentFlag : int16_t {
  kCompNotSelectable = 0x0001,
  kCompChosen = 0x0002,
  kCompNotPlaced = 0x0004,
  kCompNext = 0x0008,
  kCompLocked = 0x0010,
  kCompFixed = 0x0020,
  kCompMarked = 0x0040,
  kCompKey = 0x0080,
  kCompBottom = 0x0200,
  kCompMemory = 0x0400,
  kCompDecoupler = 0x0800,
  kCompMark1 = 0x1000,
  kCompCopied = 0x4000,          ///< the board's own: no netlist knows it, so none takes it away
  kCompMark2 = int16_t(0x8000),  ///< keeps its name when parts are renamed
};

enum FreeViaFlag : int16_t {
  kFreeVia = 0x01,
  kTestPoint = 0x02,
  kFreeViaOrTestPoint = kFreeVia | kTestPoint,
  kJumper = 0x04,
  kBlockMaster = 0x10,
};

struct DbComp {
  int32_t name;
  int32_t uid;
  int32_t xMin, yMin, xMax, yMax;
  int32_t x, y;
  int32_t clusterRadius;
  int16_t flags;  ///< ComponentFlag
  int16_t footprint;
  int16_t group;
  int16_t cluster;  ///< id of the cluster's head component, 0 none
  int16_t rotation;
  int16_t freeVia;  ///< FreeViaFlag
  int16_t package;
  uint8_t reserved;
  uint8_t insertOrder;
  int32_t partType;  ///< name id
  int32_t value;     ///< name id
};
static_assert(sizeof(DbComp) == 60 && offsetof(DbComp, flags) == 36);

// ------------------------------------------------------------------------------------ nets

enum NetReconnection : uint8_t {
  kReconnectNone = 0x01,
  kReconnectVertical = 0x02,
  kReconnectHorizontal = 0x04,
  kReconnectMinimum = 0x08,
  kReconnectStandard = 0x10,
  kReconnectMaximum = 0x20,
  kReconnectEcl = 0x40,  ///< high speed
  kReconnectNotDynamic = 0x80,
};

enum NetFlag : int16_t {
  kNetNotSelectable = 0x0001,
  kNetNoShove = 0x0002,
  kNetNoRipUp = 0x0004,
  kNetShare = 0x0008,
  kNetNoReconnection = 0x0010,  ///< derived, like those marked below
  kNetLooseEnds = 0x0020,
  kNetViaList = 0x0040,      ///< derived
  kNetLayerWidths = 0x0080,  ///< derived
  kNetHighlighted = 0x0200,
  kNetPlaneLayers = 0x1000,    ///< derived
  kNetLayerSpacings = 0x2000,  ///< derived
  kNetTestPoint = 0x4000,
};

struct DbNet {
  int32_t name;
  int32_t uid;
  int32_t color;        ///< as the nets sheet shows it
  int32_t routeLayers;  ///< bit L-1: layer L may be used
  int32_t minWidth, connWidth, maxWidth;
  uint8_t lengthGroup;  ///< nets of one group get matched lengths, 0 none
  uint8_t group;
  uint8_t weight;
  uint8_t reconnection;  ///< NetReconnection bits
  int32_t minLength, maxLength;
  int16_t flags;  ///< NetFlag
  int16_t reserved;
};
static_assert(sizeof(DbNet) == 44 && offsetof(DbNet, flags) == 40);

// ----------------------------------------------------------------------------- connections

enum CornerFlag : int16_t {
  kCornerLocked = 0x0001,
  kCornerLatched = 0x0002,
  kCornerArc = 0x0004,  ///< centre of an arc between its neighbours
  kCornerClockwise = 0x0010,
  kCornerCounterClockwise = 0x0020,
  kCornerArcCentre = kCornerClockwise | kCornerCounterClockwise,
  kCornerFreeVia = 0x1000,  ///< its via may become a free via
  kCornerCarried = 0x2000,
};

/// One corner of a connection or an obstacle. The segment from this corner to the next takes
/// its width and layer from here.
struct DbCrn {
  int32_t x, y;
  int32_t width;
  uint8_t via;    ///< padstack of a via at this corner, 0 for none
  uint8_t layer;  ///< 0: this segment is not routed yet
  int16_t flags;  ///< CornerFlag
  int16_t subnet;
  int16_t companion;
};
static_assert(sizeof(DbCrn) == 20);

enum ConnectionFlag : int16_t {
  kConnNotSelectable = 0x0001,
  kConnNoShove = 0x0002,
  kConnNoRipUp = 0x0004,
  kConnNoSweep = 0x0008,
  kConnNetAttribute = 0x0010,
  kConnHighlighted = 0x0020,
  kConnArc = 0x0040,
  kConnVisited = 0x0080,
  kConnThroughPlane = 0x0100,  ///< its ends are joined through a plane or a pour
  kConnTested = 0x0200,
};

struct DbConn {
  int32_t xMin, yMin, xMax, yMax;
  int32_t reserved16;
  int16_t fromComp, toComp;  ///< component, 0: a net node
  int16_t fromPin, toPin;    ///< pad of the component, or the node
  int16_t net;
  int16_t flags;  ///< ConnectionFlag
  int16_t reserved32;
  int16_t cornerCount;  ///< 0 to 1000
  DbCrn corner[kMaxCorners + 1];
};
static_assert(sizeof(DbConn) == 20056 && offsetof(DbConn, corner) == 36);
constexpr int connectionSize(int corners) { return 36 + 20 * corners; }

// ------------------------------------------------------------------------------- obstacles

enum ObstacleKind : uint8_t {
  kObsTrack = 0,  ///< copper of no connection
  kObsCopperArea = 1,
  kObsOpenLine = 2,
  kObsViaKeepOut = 3,
  kObsBoardOutline = 4,
  kObsRouteKeepOut = 5,
  kObsComponentOutline = 7,
  kObsComponentKeepIn = 8,
  kObsComponentKeepOut = 9,
  kObsPlacementOutline = 10,
  kObsInsertionOutline = 11,  ///< the room that a machine needs to set a component
  kObsGrid = 12,
  kObsGroupKeepIn = 13,
  kObsGroupKeepOut = 14,
  kObsPourFill = 17,
  kObsCopperPour = 18,
  kObsSolidCopper = 19,
  kObsTrackKeepOut = 20,
  kObsBlockSelection = 21,
  kObsAnyKind = 22,  ///< in colour rules
};

enum ObstacleFlag : int16_t {
  kObsNew = 0x0001,
  kObsArcs = 0x0002,
  kObsCircle = 0x0004,  ///< corner 1 is the centre, corners 0 and 2 lie on the circle
  kObsWithComponent = 0x0010,
  kObsIsolatesOwn = 0x0020,    ///< a pour keeps off the tracks of its own net, too
  kObsFromSeedsOnly = 0x0040,  ///< a pour fills only what its seeds reach
  kObsLooseTrack = 0x0200,
  kObsNotInExtents = 0x0800,
  kObsDimension = 0x2000,
  kObsEndsAtOutline = 0x4000,  ///< a pour: not half its line's width beyond
};

enum ObstacleFill : uint8_t {
  kFillDefault = 0,
  kFillHatched = 1,
  kFillCrossHatched = 2,
  kFillSolid = 4,
};

constexpr int16_t kNoNet = int16_t(0x8001);

struct DbObs {
  int32_t name;  ///< -1 asks ObsPut to name the obstacle after its uid
  int32_t uid;
  int32_t xMin, yMin, xMax, yMax;
  int32_t width;  ///< a height for kinds 8 to 10, a group for 13 and 14
  int32_t fillPitch;
  uint8_t layer;  ///< 0: all
  uint8_t kind;   ///< ObstacleKind
  uint8_t fill;   ///< ObstacleFill
  uint8_t fillAngle;
  int16_t flags;       ///< ObstacleFlag
  int16_t net;         ///< kNoNet; -k: tied to pad k of the owner's footprint
  int16_t owner;       ///< above 0 a footprint, below 0 minus a component, 0 the board
  int16_t trackFlags;  ///< ConnectionFlag, of loose copper
  int16_t pourOrder;
  int16_t cornerCount;  ///< 1 to 1000, 1001 when closed
  int32_t clearance;
  DbCrn corner[kMaxCorners + 1];
};
static_assert(sizeof(DbObs) == 20072 && offsetof(DbObs, corner) == 52);
constexpr int obstacleSize(int corners) { return 52 + 20 * corners; }

// ----------------------------------------------------------------------------------- texts

enum TextType : uint8_t {
  kTextFree = 0,
  kTextReference = 1,
  kTextFootprint = 2,
  kTextPackage = 3,
  kTextPinName = 4,
  kTextAttribute = 5,
  kTextCustom = 6,  ///< stays with the footprint
  kTextValue = 7,
  kTextAnyType = 8,  ///< in colour rules
};

enum TextFlag : uint8_t {
  kTextMirrored = 0x01,
  kTextNew = 0x02,
  kTextWithComponent = 0x08,
  kTextDimension = 0x20,
  kTextNotInExtents = 0x40,
  kTextFromComponent = 0x80,  ///< only while a library is loaded
};

struct DbText {
  int32_t name;  ///< -1 asks TextPut to name the text after its uid
  int32_t uid;
  int32_t xMin, yMin, xMax, yMax;
  int32_t strokeWidth;
  int32_t height;
  int32_t x, y;
  int32_t radius;  ///< above 0: set along a circle
  int16_t rotation;
  int16_t owner;  ///< as for obstacles
  int16_t widthPercent;
  int16_t charAngle;
  uint8_t layer;  ///< 0: all
  uint8_t type;   ///< TextType
  uint8_t flags;  ///< TextFlag
  char text[101];
};
static_assert(sizeof(DbText) == 156 && offsetof(DbText, text) == 55);

// ------------------------------------------------------------- rules, attributes, reports

struct DbColor {
  uint8_t rule;   ///< 0 default, 1 layer, 5 obstacle, 6 text, 9 error marker
  uint8_t kind;   ///< obstacle kind (22 any) or text type (8 any)
  uint8_t layer;  ///< 0xFF any
  uint8_t reserved[5];
  uint32_t value;  ///< 0x00BBGGRR; a bit of kColorHidden hides
};
static_assert(sizeof(DbColor) == 12);
constexpr uint32_t kColorHidden = 0xF0000000;

/// Present while it has a text or a value; (key, majorKind, majorId, minorId) tell it apart.
struct DbAttr {
  uint8_t key;
  uint8_t majorKind;
  uint8_t minorKind;
  uint8_t extra;
  int16_t majorId;
  int16_t minorId;
  int32_t name;  ///< name id of its text
  int32_t word;
  int32_t value;
  uint8_t reserved[32];
};
static_assert(sizeof(DbAttr) == 52);

struct DbReport {
  int32_t file;
  int32_t color;
  int32_t device;
  int16_t flags;  ///< 1 enabled, 2 no shift, 4 mirrored
  int16_t reserved14;
  int32_t title;
  int32_t shiftX, shiftY;
  int16_t rotation;
  int16_t scaleNumerator, scaleDenominator;
  uint8_t reserved34[32];  ///< first a sum (jobs.cpp), last the unit of the shift (report_unit.h)
  int16_t layerCount;      ///< at most 64
  DbColor layer[65];       ///< what it shows; entry 0 unused
};
static_assert(sizeof(DbReport) == 848 && offsetof(DbReport, layer) == 68);

struct DbError {
  int32_t x, y;
  int32_t object1, object2;
  int16_t detail1, detail2;  ///< pin, corner or other part of the object
  uint8_t kind1, kind2;      ///< record kinds, 0 none
  uint8_t type;              ///< MarkerType
  uint8_t layer;
  uint8_t flags;
  uint8_t reserved[3];
  int32_t actual;
  int32_t required;
  int32_t text;  ///< name id
};
static_assert(sizeof(DbError) == 40);

struct DbDcode {
  int16_t number;
  uint8_t kind;   ///< 1 draw, 2 flash
  uint8_t shape;  ///< PadShape
  int32_t width, height;
  int16_t value;
  int16_t flags;
};
static_assert(sizeof(DbDcode) == 16);

struct DbPinMap {
  int32_t component;  ///< uid
  int32_t pinName;
  int32_t value1;  ///< name id, 0: the entry counts as absent
  int32_t value2;  ///< name id
};
static_assert(sizeof(DbPinMap) == 16);

#pragma pack(push, 2)
struct DbNode {
  int32_t x, y;
  uint8_t firstLayer, lastLayer;
};
#pragma pack(pop)
static_assert(sizeof(DbNode) == 10);

/// Head of a record of a kind that this version does not know. It is kept as it came:
/// `nameCount` name ids follow, then opaque bytes.
struct DbUnknown {
  int16_t tag;
  uint16_t length;  ///< of the whole record
  int32_t key;
  int32_t nameCount;
};
static_assert(sizeof(DbUnknown) == 12);

struct DbFileTag {
  char banner[40];
  int16_t generation;
  int16_t revision;
};
static_assert(sizeof(DbFileTag) == 44);

// --------------------------------------------------------------------------------- overlay

enum AltFlag : int16_t {
  kAltCreated = 0x0001,
  kAltDeleted = 0x0002,
  kAltLoaded = 0x0004,
  kAltExists = 0x0010,  ///< the caller has created the record in its table already
  kAltFreeViaDeleted = 0x0080,
  kAltAcceptObj = 0x0100,  ///< to AltStore only
  kAltTurned = 0x0400,     ///< `turn` holds the component's turn
  kAltUndone = 0x0800,
};

/// The public part of an entry of the undo overlay.
struct AltView {
  int32_t index;  ///< 1-based, stays while the entry exists
  int32_t depth;  ///< of the level that wrote the current state
  int16_t kind;
  int16_t id;
  int16_t key2;   ///< the caller's sub-index
  int16_t turn;   ///< a component's turn; for obstacles and texts the component placing them
  int16_t obj;    ///< third argument of AltPut
  int16_t flags;  ///< AltFlag
};
static_assert(sizeof(AltView) == 20);
