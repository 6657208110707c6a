// The menu bar but for its tool menu, one line an item, and the states of commands that do not
// depend on where they stand. The texts are messages of these numbers.
#include "editor/shell/menu_lines.h"
#include "editor/shell/unbuilt.h"
#include "editor/shell/view_kinds.h"

using namespace menu_lines;

namespace {

constexpr MenuLine kFile[] = {
    item(30122),  // New...
    item(30104),  // Open...
    item(30108),  // Load settings...
    kLine,
    item(30136),  // Save
    item(30106),  // Save as...
    item(30102),  // Back up
    item(30146),  // Close
    kLine,
    item(30147),  // Print...
    kLine,
    item(30138),  // Library manager
    item(31104),  // Design notes
    kLine,
    item(30116),  // Exit
};

constexpr MenuLine kEdit[] = {
    item(30254),  // Undo
    kLine,
    item(31208),  // Copy
    item(31204),  // New
    item(31210),  // Delete
    kLine,
    item(30202),  // Find...
    kLine,
    item(30212),  // Select all
    item(34442),  // Select next
    item(30214),  // Select none
    kLine,
    item(30026),  // End command
    kLine,
    item(30204),  // Properties...
};

constexpr MenuLine kView[] = {
    item(30834),   // Design
    item(30196),   // Design tree
    popup(30836),  // Density graph
    item(30190),   // Fine
    item(30192),   // Medium
    item(30194),   // Coarse
    kEnd,
    item(30838),  // Plot preview
    item(30338),  // Grey board
    kLine,
    item(30322),  // Clear
    item(30324),  // Redraw
    kLine,
    item(30710),   // Query window
    popup(30712),  // Spreadsheets
    item(30850),   // Components
    item(30848),   // Packages
    item(30846),   // Footprints
    item(30844),   // Padstacks
    item(30876),   // Apertures
    kLine,
    item(30842),  // Layers
    item(30852),  // Nets
    item(30854),  // Obstacles
    item(30856),  // Texts
    kLine,
    item(30874),  // Error markers
    item(30878),  // Drills
    item(30870),  // Post process
    item(30830),  // Statistics
    kBreak,
    item(30308),  // Zoom all
    item(30332),  // Zoom window
    item(30302),  // Zoom in
    item(30304),  // Zoom out
    item(30306),  // Previous zoom
    item(cmd::kRouteBox),
    kLine,
    item(34416),  // Current layer...
    item(30496),  // Hide or show layer
};

constexpr MenuLine kOptions[] = {
    item(30502),  // System settings...
    item(30506),  // Colours
    item(30508),  // New colour rule...
    item(30510),  // Automatic backup...
    kLine,
    item(30512),  // Global spacing
    item(30514),  // Placement strategy
    item(30516),  // Placement settings...
    kLine,
    popup(30518),  // Route strategies
    item(30520),   // Route passes...
    item(30522),   // Route layers
    item(30524),   // Route strategy
    item(30526),   // Route sweeps
    kEnd,
    item(30528),  // Route settings...
    kLine,
    item(30530),  // Fan-out settings...
    item(30534),  // Thermal settings...
    kLine,
    item(30558),  // Jumper settings...
    item(30552),  // Free via array...
    item(30536),  // Test point settings...
    kLine,
    item(30538),  // Renaming order...
    kLine,
    item(30540),  // Gerber settings...
    item(30542),  // Post process settings
    kLine,
    item(30544),  // Preferences...
};

constexpr MenuLine kAuto[] = {
    popup(29602),  // Refresh
    item(29604),   // All
    item(29606),   // Minimise connections
    item(29610),   // Copper and routing data
    item(29612),   // Board statistics
    kLine,
    item(29614),  // Selection
    item(29616),  // Add to selection
    kBreak,
    popup(29618),  // Place
    item(29620),   // Board
    item(29626),   // Components
    item(29630),   // Polar array...
    item(29632),   // Matrix
    kLine,
    item(30554),   // Via array
    item(29628),   // Test points
    popup(29640),  // Spread
    item(29642),   // All components
    item(29648),   // Selected components
    kBreak,
    popup(29652),  // Fan out
    item(29654),   // Board
    item(29656),   // Visible area
    item(29658),   // Component
    popup(29660),  // Autoroute
    item(29661),   // External router
    item(29662),   // Board
    item(29664),   // Visible area
    item(29666),   // Component
    kLine,
    item(29668),   // Stop
    item(29670),   // Resume
    popup(29674),  // Unroute
    item(29676),   // Board
    item(29678),   // Visible area
    item(29680),   // Net
    item(29682),   // Component
    kBreak,
    item(29684),   // Design rule check...
    popup(29686),  // Check connections
    item(29688),   // Board
    item(29690),   // Visible area
    kEnd,
    item(29692),  // Clean up
    kLine,
    item(29694),  // Rename components
    item(29696),  // Back annotate
    item(29698),  // Run post process
    item(30342),  // Create reports...
};

constexpr MenuLine kWindow[] = {
    item(30702),  // Cascade
    item(30704),  // Tile
    item(30706),  // Arrange icons
    item(30718),  // Beside the schematic
    item(30708),  // Close all
};

constexpr MenuLine kHelp[] = {
    item(30802),  // Contents
    item(30804),  // User's guide
    item(30806),  // Router guide
    kLine,
    popup(30808),  // On the web
    item(30810),   // Home page
    item(30812),   // Support
    kBreak,
    item(30816),  // Tutorial
    item(30818),  // All manuals
};

constexpr MenuLine kExpert[] = {
    item(30902),  // Debug output
    item(30936),  // To the screen
    item(30938),  // To the terminal
    item(30940),  // To a kept file
    item(30942),  // To a new file
    item(30934),  // Off
    kLine,
    item(30904),  // Router switches...
    item(30908),  // Reserved
    item(30906),  // Reserved
    kLine,
    item(30910),  // Objects in the routing map
    item(30914),  // Cells of the routing map
    item(30916),  // Vias in the routing map
    kLine,
    item(30926),  // Reserved
    item(30924),  // Reserved
    item(30928),  // Route next connection
    item(30930),  // Reserved
    item(30920),  // Exit at once
    item(30946),  // Reserved
    item(30932),  // Reset editing time
};

const UnbuiltCommands withoutEffect{30906, 30908, 30924, 30926, 30930, 30946};

constexpr BarMenu kFileMenu = {cmd::kFilePopup, kFile};
constexpr BarMenu kEditMenu = {cmd::kEditPopup, kEdit};
constexpr BarMenu kViewMenu = {cmd::kViewPopup, kView};
constexpr BarMenu kOptionsMenu = {cmd::kOptionsPopup, kOptions};
constexpr BarMenu kAutoMenu = {cmd::kAutoPopup, kAuto};
constexpr BarMenu kWindowMenu = {cmd::kWindowPopup, kWindow};

constexpr const BarMenu* kBar[] = {&kFileMenu,    &kEditMenu, &kViewMenu,  &kToolMenu,
                                   &kOptionsMenu, &kAutoMenu, &kWindowMenu};

// ---------------------------------------------------------------- states

constexpr Condition edits = has<&Situation::edits>;
constexpr Condition holdsComponents = has<&Situation::holdsComponents>;

bool canOpenLibraries(const Situation& now) {
  return isDesignKind(now.kind) || now.kind == kLibraryWindow;
}
bool hasRowsToClear(const Situation& now) {
  return now.kind != kDesignWindow && now.selectedRows > 0;
}
bool showsNoDensity(const Situation& now) { return now.kind != kDensityWindow; }
bool hasOneOutput(const Situation& now) {
  return now.kind == kPostProcessSheet && now.selectedRows == 1;
}

constexpr CommandState kStates[] = {
    {cmd::kLibraryManager, canOpenLibraries},
    {cmd::kNewItem, edits},
    {cmd::kDelete, edits},
    {cmd::kNewFree, has<&Situation::hasMode>},
    {cmd::kNextComponent, has<&Situation::hasNextComponent>},
    {cmd::kSelectionReport, hasRowsToClear},
    {cmd::kGreyView, showsNoDensity},
    {30838, hasOneOutput},     // Plot preview
    {29620, always},           // Place: board
    {29626, holdsComponents},  // Place: components
    {29628, always},           // Place: test points
    {29630, always},           // Place: polar array
    {29648, holdsComponents},  // Spread: selected components
    {29654, always},           // Fan out: board
    {29656, always},           // Fan out: visible area
    {29661, always},           // Autoroute: external router
    {29662, always},           // Autoroute: board
    {29664, always},           // Autoroute: visible area
    {29666, always},           // Autoroute: component
    {cmd::kStopWork, always},
    {29670, always},                       // Autoroute: resume
    {29682, has<&Situation::holdsTrack>},  // Unroute: component
};

/// Buttons, commands, popups of the tool menu, windows and the whole auto menu.
constexpr int kBoards[] = {kConnectionTool,
                           kErrorTool,
                           cmd::kOnlineChecks,
                           cmd::kPlaceMode,
                           kShoveTool,
                           kManualShoveTool,
                           cmd::kSegmentEditing,
                           kRouteTool,
                           29604,
                           29684,
                           cmd::kRouteBox,
                           kDensityWindow,
                           34300,
                           44030,
                           34302,
                           34304,
                           34306,
                           34308,
                           34310,
                           34312,
                           34320,
                           34322,
                           34324,
                           34326,
                           34328,
                           34330,
                           34332,
                           34334,
                           34336,
                           34344,
                           30512,
                           30514,
                           30516,
                           30518,
                           30528,
                           30530,
                           30534,
                           30536,
                           30538,
                           30540,
                           30542,
                           30552,
                           30558,
                           kStatisticsWindow,
                           kLayerSheet,
                           kPackageSheet,
                           kComponentSheet,
                           kNetSheet,
                           kApertureSheet,
                           kDrillSheet,
                           kErrorSheet,
                           cmd::kAutoPopup};

}  // namespace

const std::span<const BarMenu* const> kMenuBar = kBar;
const BarMenu kHelpMenu = {cmd::kHelpPopup, kHelp};
const BarMenu kExpertMenu = {cmd::kExpertPopup, kExpert};
const std::span<const CommandState> kCommandStates = kStates;
const std::span<const int> kBoardCommands = kBoards;
