// The numbers by which everything in the editor is asked for.
//
// One space of 16 bits serves menu items, toolbar buttons, keys, window kinds, tools and what
// windows and editing modes tell each other; a command's number is also that of its text. Each
// has its one name here: a search for it finds its menu item, its state and whoever answers it.
#pragma once

#include "zibdb/views.h"

// ---------------------------------------------------------------- between windows and modes

enum InternalCommand : int {
  IDM_PROBE_REQUEST = 30010,  ///< probe the object of the row that was selected
  IDM_START_DRAG = 30014,     ///< the left button went down, a drag may follow
  IDM_START_DRAG_ALT = 30015,
  IDM_MOUSE_MOVE = 30016,
  IDM_MOUSE_DRAG = 30018,
  IDM_END_DRAG = 30020,
  IDM_SELECT = 30022,  ///< a click: pick or place at the cursor point
  IDM_EXTEND = 30024,  ///< a click that adds to what is picked
  IDM_LET_GO = 30026,  ///< end the current operation
  IDM_MODE = 30028,
  IDM_INIT = 30030,     ///< set the states of your commands
  IDM_ALLOC = 30032,    ///< take up your resources; 0 refuses
  IDM_DEALLOC = 30034,  ///< give them up
  IDM_CLOSE = 30035,    ///< to a tool that is about to be replaced
  IDM_EXPOSE = 30036,   ///< the window was painted: draw again what lies over it
  IDM_DEFAULT = 30038,  ///< a double click
  IDM_SYNC = 30040,     ///< the board is about to be saved: write pending edits back
  IDM_ALIVE = 30042,    ///< flash the caption
  IDM_RELEASE = 30044,  ///< remove what lies over the drawing
  IDM_GRID_CHANGED = 30046,
  IDM_LOAD_ALT = 30048,    ///< a sheet puts its selected rows into the open edit
  IDM_ALT_NOTIFY = 30050,  ///< the open edit is about to change the board: read it again
  IDM_IDLE = 30052,        ///< the frame: menu states; a child: one step of the busy handler
  IDM_DRAG_INIT = 30054,   ///< once before a drag's first IDM_MOUSE_DRAG
  IDM_NULL = 30055,        ///< swallows its key
  IDM_PROBE_NOTIFY = 30056,
  IDM_MOD_TOOL = 30057,
  IDM_INCR = 30058,
  IDM_DECR = 30059,
  IDM_CONTEXT_MENU = 30061,
  IDM_DEACTIVATE = 30062,  ///< a sheet is left, minimised or closed
};

// ---------------------------------------------------------------- window kinds

/// A kind is also the command that opens a window of it; graphic windows have theirs in
/// zibdb/views.h. The design window changes its own between design, route (online checks) and place
/// (instantaneous reconnection).
enum SheetKind : int {
  kStatisticsWindow = 30830,
  kLayerSheet = 30842,
  kPadstackSheet = 30844,
  kFootprintSheet = 30846,
  kPackageSheet = 30848,
  kComponentSheet = 30850,
  kNetSheet = 30852,
  kObstacleSheet = 30854,
  kTextSheet = 30856,
  kColorSheet = 30858,
  kPlaceStrategySheet = 30860,
  kStrategyLayerSheet = 30862,
  kSpacingSheet = 30864,
  kRouteStrategySheet = 30866,
  kSweepSheet = 30868,
  kPostProcessSheet = 30870,
  kErrorSheet = 30874,
  kApertureSheet = 30876,
  kDrillSheet = 30878,
};

// ---------------------------------------------------------------- tools

enum ToolId : int {
  kNoTool = 0,
  kDatumTool = 30218,
  kDrillChartTool = 30236,
  kDimensionTool = 30248,
  kMatrixTool = 30414,
  kRouteTool = 30422,      ///< with the preference AUTOSEG it edits segments
  kPlainPathTool = 30424,  ///< the first of those that work in the route window only
  kViaPathTool = 30426,
  kSteerTool = 30428,
  kManualShoveTool = 30430,
  kComponentTool = 34346,
  kPinTool = 34348,
  kGateSwapTool = 34358,
  kTextTool = 34386,
  kObstacleTool = 34398,
  kConnectionTool = 34404,
  kErrorTool = 34426,
  kMeasureTool = 34498,
  kBlockTool = 44038,
};

// ---------------------------------------------------------------- commands

namespace cmd {

enum File : int {
  kBackup = 30102,
  kOpen = 30104,
  kSaveAs = 30106,
  kLoadOther = 30108,
  kSaveStrategy = 30110,
  kExit = 30116,
  kPrintKey = 30118,
  kNew = 30122,
  kSave = 30136,
  kLibraryManager = 30138,
  kClose = 30146,
  kPrint = 30147,
  kRebuildRouting = 30080,
  kNetlistArrived = 30084,
  kDesignNotes = 31104,
  kShowLibraryManager = 30088,
  kRetiredImport = 30124,
  kRetiredExport = 30142,
};

enum Edit : int {
  kFind = 30202,
  kProperties = 30204,
  kSelectAll = 30212,
  kSelectNone = 30214,
  kUndo = 30254,
  kFollowPointer = 30402,
  kChooseCurrentLayer = 30330,
  kLayerVisibility = 30496,
  kFirstLayer = 30640,  ///< + n: layer n, 0 the global one
  kNewItem = 31208,     ///< or a copy of what is picked
  kNewFree = 31204,
  kDelete = 31210,
  kSelectNext = 34442,
  kPolarArray = 30148,
  kRepeat = 30292,
  kNewComponent = 34430,
  kCopyPicked = 34440,
  kMirror = 30220,
  kRotate = 30224,
  kRotateAboutCorner = 44014,
  kOppositeLayer = 30226,
  kLock = 34504,
  kUnlock = 34506,
  kSwap = 30156,
  kFinish = 30268,
  kExchangeEnds = 30282,
  kArc = 30232,
  kSelectRelatedRows = 30216,
  kAddRelatedRows = 30960,
};

enum View : int {
  kZoomIn = 30302,
  kZoomOut = 30304,
  kZoomPrevious = 30306,
  kZoomAll = 30308,
  kPanUp = 30310,
  kPanDown = 30312,
  kPanRight = 30314,
  kPanLeft = 30316,
  kRouteBox = 30320,  ///< moves or resizes the routing map
  kRedrawClear = 30322,
  kRedraw = 30324,
  kGreyView = 30338,
  kProbePrevious = 30352,
  kProbeNext = 30350,
  kDensityFine = 30190,
  kDensityMedium = 30192,
  kDensityCoarse = 30194,
  kAfterPaint = 30948,  ///< posted after each paint while the window asks for it
  kDesignTree = 30196,
  kZoomWindow = 30318,
  kPanOrWindow = 30332,
  kPanToCursor = 34508,
  kZoomInHere = 34486,
  kDrawGrid = 30326,
  kRedrawBoard = 30336,
  kDrawAll = 30340,
  kChooseLayer = 34416,
  kPlotPreview = 30838,
};

enum Mode : int {
  kOnlineChecks = 30446,    ///< toggles between the design and the route kind
  kPlaceMode = 30448,       ///< toggles the place kind
  kComponentEdits = 30442,  ///< toggles the preference ALLOW_COMP_EDITS
  kSegmentEditing = 34464,  ///< the routing tool, editing segments
  kDefaultRouting = 34490,
  kStartSegmentEditing = 44000,
  kAutoplace = 30174,
  kRouteBoard = 30278,
  kRouteResume = 30280,
  kStopWork = 29668,
  kCheckDesign = 29684,
};

enum Options : int {
  kSystemSettings = 30502,
  kDisplayUnits = 30504,
  kColors = 30506,
  kNewColorRule = 30508,
  kBackupSettings = 30510,
  kRoutingCosts = 30520,
  kPreferences = 30544,
  kThermalDistances = 30952,
  kGlobalSpacing = 30512,
  kPlaceStrategy = 30514,
  kPlaceSettings = 30516,
  kPlaceOptionsDialog = 30594,
  kRouteLayers = 30522,
  kRouteStrategy = 30524,
  kRouteSweeps = 30526,
  kRouteSettings = 30528,
  kFanoutSettings = 30530,
  kThermalSettings = 30534,
  kTestPointSettings = 30536,
  kRenameOrder = 30538,
  kGerberSettings = 30540,
  kPostProcessSettings = 30542,
  kViaArraySettings = 30552,
  kJumperSettings = 30558,
  kSaveColors = 31116,
  kLoadColors = 31118,
};

enum Windows : int {
  kCascade = 30702,
  kTile = 30704,
  kArrangeIcons = 30706,
  kCloseAll = 30708,
  kNewQueryWindow = 30710,
  kBesideSchematic = 30718,
  kFirstWindowInMenu = 30730,
  kSheetPicker = 30712,
  kWindowPicker = 30714,
  kStrategyPicker = 30716,
  kQueryButton = 30436,
  kSheetsButton = 30438,
  kOutputButton = 30440,
};

enum Help : int {
  kHelpCursor = 30801,
  kHelpContents = 30802,
  kUsersGuide = 30804,
  kRouterGuide = 30806,
  kHomePage = 30810,
  kSupport = 30812,
  kTutorial = 30816,
  kAllManuals = 30818,
  kAbout = 30822,
};

/// What opens a sheet, and what works on its rows.
enum Sheets : int {
  kSelectPackages = 34356,
  kSelectFootprints = 34362,
  kSelectPadstacks = 34376,
  kSelectApertures = 34380,
  kSelectNets = 34406,
  kSelectNetRows = 34484,
  kSelectFreeVias = 34456,
  kSelectTestPoints = 34462,
  kSelectJumpers = 34472,
  kSelectTexts = 44010,
  kSelectObstacles = 44012,
  kShowComponents = 34422,
  kShowErrors = 34428,
  kShowDrills = 34402,
  kShowPadstacks = 34478,
  kShowLayers = 34480,
  kNewFootprint = 34368,
  kCopyFootprint = 34370,
  kEditFootprint = 34372,
  kNewPadstack = 34378,
  kCopyPadstackLayer = 30086,
  kSavePadstack = 30090,
  kNewAperture = 34382,
  kSaveApertures = 30380,
  kLoadApertures = 30382,
  kSaveOutputApertures = 30882,
  kDrillSymbol = 34482,
  kRecalculate = 30198,
};

enum Query : int {
  kQueryMore = 30354,
  kQueryFollow = 30356,
  kQueryKeep = 30358,
  kOpenListing = 30450,
  kSaveListing = 30452,
  kListingFont = 30454,
  kQueryProperties = 30456,
  kShowError = 30334,
};

enum Nets : int {
  kUnrouteRows = 30366,
  kUnroutePartial = 30364,
  kUnrouteUnlocked = 30374,
  kRemoveLooseCorners = 30360,
  kUnrouteBetweenGaps = 30362,
  kMinimiseConnections = 30368,
  kAssignVias = 30376,
  kNetPins = 30378,
  kNetColor = 30384,
  kWidthsByLayer = 30388,
  kToggleRouting = 30390,
  kForceWidths = 30884,
  kNetReconnection = 34408,
  kNetLayers = 34410,
  kNetWidths = 34412,
  kNetSpacing = 34414,
  kAddConnection = 30392,
  kDeleteConnection = 30394,
  kDisconnectPin = 30396,
  kChooseNet = 30398,
  kShowNet = 34448,
};

/// What starts a tool, and its switches.
enum Tools : int {
  kPickPins = 34354,
  kPickTexts = 34384,
  kNewText = 34388,
  kPickDimensions = 34394,
  kNewDimension = 44002,
  kPickObstacles = 34396,
  kNewObstacle = 34400,
  kPickConnections = 34418,
  kStartConnectionTool = 34420,
  kPickComponents = 34488,
  kPickFreeVias = 34454,
  kNewFreeVia = 34452,
  kPickTestPoints = 34460,
  kNewTestPoint = 34458,
  kPickJumpers = 34470,
  kNewJumper = 34474,
  kPickErrors = 44006,
  kNextError = 44008,
  kMeasure = 34494,
  kNewMeasurement = 34496,
  kMeasureOnGrid = 44016,
  kDimensionOnGrid = 44018,
  kDimensionAtOutlines = 44020,
  kDimensionAtPads = 44022,
  kDimensionGridless = 44024,
  kDimensionRelative = 44026,
  kDimensionAbsolute = 44028,
  kBlockOutlineDrawn = 44030,  ///< to the block tool, from the drawing of its outline
  kMarkBlock = 44032,
  kBlockSelectAll = 44040,
  kBlockTakesLocked = 44042,
  kBlockKeepsTracks = 44044,
  kBlockTakesInvisible = 44046,
  kDrillChartSettings = 34450,
  kPourSeed = 30188,
  kPlaceInsertionPoint = 30498,
  kInsertionAtPadCentre = 30598,
};

enum Placing : int {
  kOppositeSide = 30150,
  kMakeCluster = 30154,
  kBreakCluster = 30164,
  kPlaceSelection = 30158,
  kFix = 30160,
  kQueueByCriteria = 30166,
  kPlaceNext = 30168,
  kPlaceInMatrix = 30170,
  kPack = 30172,
  kChangeFootprint = 30176,
  kCheckPlacement = 30178,
  kPickNextComponent = 30182,
  kRenameComponents = 30184,
  kMakeRoom = 30186,
  kSelectByCriteria = 34360,
  kSelectGroup = 34364,
  kEditGroup = 34366,
  kQueueForPlacement = 34424,
  kStartMatrixTool = 44004,
};

/// By hand.
enum Routing : int {
  kUnrouteSegment = 30230,
  kEditSegment = 30234,
  kConvertToJumpers = 30238,
  kAddVia = 30252,
  kAddFreeVia = 34476,
  kChangeVia = 30266,
  kAddTestPoint = 30296,
  kChangeWidth = 30258,
  kWider = 34444,
  kNarrower = 34446,
  kUnrouteTrack = 30260,
  kUnrouteNet = 30262,
  kBend = 30264,
  kNextConnection = 30328,
  kSnapToGrid = 30432,
  kCurves = 30470,
  kAngles135 = 30966,
  kAngles90 = 30968,
  kAnyAngle = 30954,
  kFixedAngles = 30956,
  kReconnectFromHere = 30550,
  kBranchHere = 30950,
  kAddCornerAfter = 30970,
  kAddCornerBefore = 30972,
  kViaArray = 30554,
  kStitchWithVias = 30556,
  kDeleteAllJumpers = 34468,
  kDeleteAllTestPoints = 34502,
};

/// What the autorouter answers.
enum Router : int {
  kStopRouting = 30210,
  kRouteWindow = 30270,
  kRouteComponent = 30272,
  kRepeatPass = 30276,
  kFanoutBoard = 30958,
  kFanoutWindow = 30962,
  kFanoutComponent = 30964,
};

enum Checks : int {
  kCleanUp = 30244,
  kCheckSpacing = 30246,
  kCheckWindow = 30274,
  kCheckWindowSpacing = 30284,
  kCheckRules = 30286,
  kCheckConnections = 30288,
  kCheckWindowConnections = 30294,
  kPlaceTestPoints = 30298,
  kTuneLengths = 30672,
};

enum Output : int {
  kReports = 30342,
  kRunPostProcess = 30344,
  kDrillTape = 30346,
  kShowPostProcess = 30348,
  kPlot = 31100,
};

/// The items of the menu "Auto"; most stand for a command above (auto_menu.cpp).
enum AutoMenu : int {
  kAutoRefreshAll = 29604,
  kAutoMinimise = 29606,
  kAutoRefreshCopper = 29610,
  kAutoStatistics = 29612,
  kAutoSelection = 29614,
  kAutoAddToSelection = 29616,
  kAutoPlaceBoard = 29620,
  kAutoPlaceSelected = 29624,
  kAutoPlaceComponents = 29626,
  kAutoTestPoints = 29628,
  kAutoPolarArray = 29630,
  kAutoMatrix = 29632,
  kAutoPlaceSelection = 29634,
  kMoveDatum = 29636,
  kMoveDrillChart = 29638,
  kAutoSpreadAll = 29642,
  kAutoSpreadSelection = 29646,
  kAutoSpreadSelected = 29648,
  kAutoFanoutBoard = 29654,
  kAutoFanoutWindow = 29656,
  kAutoFanoutComponent = 29658,
  kExternalRouter = 29661,
  kAutoRouteBoard = 29662,
  kAutoRouteWindow = 29664,
  kAutoRouteComponent = 29666,
  kAutoResume = 29670,
  kAutoRepeatPass = 29672,
  kAutoUnrouteBoard = 29676,
  kAutoUnrouteWindow = 29678,
  kAutoUnrouteNet = 29680,
  kAutoUnrouteComponent = 29682,
  kAutoConnectionsBoard = 29688,
  kAutoConnectionsWindow = 29690,
  kAutoCleanUp = 29692,
  kAutoRename = 29694,
  kBackAnnotate = 29696,
  kAutoPostProcess = 29698,
};

enum Expert : int {
  kDebugOutput = 30902,
  kRouterSwitches = 30904,
  kShowMapObjects = 30910,
  kShowMapCells = 30914,
  kShowMapVias = 30916,
  kExitAtOnce = 30920,
  kRouteNextConnection = 30928,
  kResetActiveTime = 30932,
  kOutputOff = 30934,
  kOutputToScreen = 30936,
  kOutputToTerminal = 30938,
  kOutputToKeptFile = 30940,
  kOutputToNewFile = 30942,
  kReserved1 = 30906,
  kReserved2 = 30908,
  kReserved3 = 30924,
  kReserved4 = 30926,
  kReserved5 = 30930,
  kReserved6 = 30946,
};

/// Popups inside the menus.
enum Popup : int {
  kLayerPopup = 34300,
  kBlockPopup = 44030,
  kClusterPopup = 34302,
  kGroupPopup = 34304,
  kMatrixPopup = 34306,
  kComponentPopup = 34308,
  kPackagePopup = 34310,
  kGatePopup = 34312,
  kFootprintPopup = 34314,
  kPadstackPopup = 34316,
  kPinPopup = 34318,
  kAperturePopup = 34320,
  kNetPopup = 34322,
  kConnectionPopup = 34324,
  kTrackPopup = 34326,
  kVertexPopup = 34328,
  kJumperPopup = 34330,
  kViaPopup = 34332,
  kTestPointPopup = 34334,
  kDrillChartPopup = 34336,
  kTextPopup = 34338,
  kDimensionPopup = 34340,
  kObstaclePopup = 34342,
  kErrorPopup = 34344,
  kMeasurePopup = 34492,
  kRouteStrategiesPopup = 30518,
  kRefreshPopup = 29602,
  kPlacePopup = 29618,
  kSpreadPopup = 29640,
  kFanoutPopup = 29652,
  kAutoroutePopup = 29660,
  kUnroutePopup = 29674,
  kCheckConnectionsPopup = 29686,
  kWebPopup = 30808,
  kStrategiesPopup = 30820,
};

/// Popups of the menu bar. Their texts are messages of these numbers.
enum BarPopup : int {
  kFilePopup = 30100,
  kEditPopup = 30200,
  kViewPopup = 30300,
  kToolPopup = 30400,
  kOptionsPopup = 30500,
  kAutoPopup = 29600,
  kWindowPopup = 30700,
  kHelpPopup = 30800,
  kExpertPopup = 30900,
};

}  // namespace cmd
