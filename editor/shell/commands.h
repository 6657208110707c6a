// The numbers by which everything in the editor is asked for.
//
// One space of 16 bits serves menu items, toolbar buttons, keys, window kinds, tools and what
// windows and editing modes tell each other; a command's number is also that of its text. Ids
// that only one file handles may stay numbers in that file's table, with the text beside them.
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
  kRouteTool = 30422,  ///< with the preference AUTOSEG it edits segments
  kShoveTool = 30424,  ///< the first of those that work in the route window only
  kAutoPathTool = 30426,
  kSteerTool = 30428,
  kManualShoveTool = 30430,
  kComponentTool = 34346,
  kPinTool = 34348,
  kPinSwapTool = 34358,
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
};

enum Edit : int {
  kFind = 30202,
  kProperties = 30204,
  kSelectAll = 30212,
  kSelectionReport = 30214,
  kUndo = 30254,
  kHighlightEdited = 30402,
  kLayerProperties = 30330,
  kLayerVisibility = 30496,
  kFirstLayer = 30640,  ///< + n: layer n, 0 the global one
  kNewItem = 31208,     ///< or a copy of what is picked
  kNewFree = 31204,
  kDelete = 31210,
  kNextComponent = 34442,
  kPolarArray = 30148,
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
};

enum Mode : int {
  kOnlineChecks = 30446,    ///< toggles between the design and the route kind
  kPlaceMode = 30448,       ///< toggles the place kind
  kComponentEdits = 30442,  ///< toggles the preference ALLOW_COMP_EDITS
  kSegmentEditing = 34464,  ///< the routing tool, editing segments
  kDefaultRouting = 34490,
  kVertexRouting = 44000,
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
  kPalette = 30508,
  kBackupSettings = 30510,
  kRoutingPass = 30520,
  kPreferences = 30544,
  kDistances = 30952,
};

enum Windows : int {
  kCascade = 30702,
  kTile = 30704,
  kArrangeIcons = 30706,
  kCloseAll = 30708,
  kNewQueryWindow = 30710,
  kBesideSchematic = 30718,
  kFirstWindowInMenu = 30730,
};

enum Help : int {
  kHelpCursor = 30801,
  kHelpContents = 30802,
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
