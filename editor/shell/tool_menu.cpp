// The tool menu: a popup for each kind of object, with what can be done to it. Its items are
// greyed each for itself, for the same command may be possible with one kind and not with another.
#include "editor/shell/menu_lines.h"

using namespace menu_lines;

namespace {

enum Picks { kFreeVias = 1, kTestPoints = 2, kJumpers = 4 };

constexpr Condition copiesRoutes = has<&Situation::copiesRoutes>;
constexpr Condition hasJumperLayer = has<&Situation::hasJumperLayer>;
constexpr Condition hasJumpers = has<&Situation::hasJumpers>;
constexpr Condition hasTestPoints = has<&Situation::hasTestPoints>;
constexpr Condition holdsComponents = has<&Situation::holdsComponents>;
constexpr Condition holdsErrors = has<&Situation::holdsErrors>;
constexpr Condition holdsGrid = has<&Situation::holdsGrid>;
constexpr Condition holdsObstacles = has<&Situation::holdsObstacles>;
constexpr Condition holdsOneGroup = has<&Situation::holdsOneGroup>;
constexpr Condition holdsTexts = has<&Situation::holdsTexts>;
constexpr Condition holdsTrack = has<&Situation::holdsTrack>;
constexpr Condition isDesign = has<&Situation::isDesign>;
constexpr Condition showsBoard = has<&Situation::showsBoard>;

bool isIdle(const Situation& now) { return !now.edits; }
bool isDesignIdle(const Situation& now) { return now.isDesign && !now.edits; }
bool showsIdleBoard(const Situation& now) { return now.showsBoard && !now.edits; }
bool blockToolIdle(const Situation& now) { return now.tool == kBlockTool && !now.edits; }
bool showsNoDrills(const Situation& now) { return now.kind != kDrillSheet; }

bool placesComponents(const Situation& now) {
  return now.holdsComponents && now.kind == kPlaceWindow;
}
/// Components in the narrow sense: free vias, test points and jumpers are components, too.
bool holdsOnlyComponents(const Situation& now) { return now.holdsComponents && now.picks == 0; }
bool wantsNewComponent(const Situation& now) {
  return now.tool == kComponentTool && !holdsOnlyComponents(now);
}
template <int what>
bool holdsPicked(const Situation& now) {
  return now.holdsComponents && (now.picks & what);
}
template <>
bool holdsPicked<kJumpers>(const Situation& now) {
  return now.holdsComponents && now.hasJumperLayer && (now.picks & kJumpers);
}

bool holdsFreePins(const Situation& now) { return editsWith<kPinTool>(now) && now.editsPins; }
bool holdsTextsToCopy(const Situation& now) { return now.tool == kTextTool && now.holdsTexts; }

constexpr MenuLine kTools[] = {
    popup(34300),           // Layer
    item(30330, isDesign),  // Choose layer...
    item(34480, isDesign),  // Spreadsheet
    kLine,
    item(30366, rowsOf<kLayerSheet>),  // Unroute
    kLine,
    item(30204, isDesignIdle),           // Properties...
    popup(44030),                        // Block
    item(44032, showsBoard),             // Mark area
    item(44040, blockToolIdle),          // Select all
    item(30224, editsWith<kBlockTool>),  // Rotate
    item(34504, editsWith<kBlockTool>),  // Lock
    item(31210, editsWith<kBlockTool>),  // Delete
    kLine,
    item(44042),                    // Take what is locked
    item(44046),                    // Take what is invisible
    item(44044),                    // Keep tracks whole
    popup(34302),                   // Cluster
    item(30154, placesComponents),  // Make cluster
    kLine,
    item(30164, placesComponents),  // Break cluster
    popup(34304),                   // Component group
    item(34364),                    // Select by criteria...
    item(34366, holdsComponents),   // Edit group...
    kLine,
    item(30150, holdsOneGroup),  // Opposite side
    item(30224, holdsOneGroup),  // Rotate
    kLine,
    item(34504, holdsOneGroup),  // Lock
    item(30160, holdsOneGroup),  // Fix
    kLine,
    item(30204, holdsOneGroup),  // Properties...
    kLine,
    item(31210, holdsOneGroup),  // Delete
    popup(34306),                // Matrix
    item(44004, isDesign),       // Place in matrix
    kLine,
    item(31210, holdsGrid),  // Delete
    kBreak,
    popup(34308),                       // Component
    item(34488, isDesign),              // Pick components
    item(34360),                        // Select by criteria...
    item(34422),                        // Spreadsheet
    item(34424),                        // Queue for placement...
    item(30168, uses<kComponentTool>),  // Place next
    item(34430, wantsNewComponent),     // New...
    item(34440, holdsOnlyComponents),   // Copy
    kLine,
    item(30172, holdsOnlyComponents),  // Pack
    item(30150, holdsOnlyComponents),  // Opposite side
    item(30224, holdsOnlyComponents),  // Rotate
    item(30186, holdsOnlyComponents),  // Make room
    item(30156, holdsOnlyComponents),  // Swap
    kLine,
    item(34504, holdsOnlyComponents),  // Lock
    item(30160, holdsOnlyComponents),  // Fix
    kLine,
    item(30176, holdsComponents),      // Change footprint...
    item(30204, holdsOnlyComponents),  // Properties...
    kLine,
    item(31210, holdsOnlyComponents),  // Delete
    popup(34310),                      // Package
    item(34356),                       // Select...
    kLine,
    item(30204, rowsOf<kPackageSheet>),    // Properties...
    popup(34312),                          // Gate
    item(34358, isDesign),                 // Pick pins
    item(30156, editsWith<kPinSwapTool>),  // Swap
    popup(34314),                          // Footprint
    item(34362),                           // Select...
    item(34368, rowsOf<kFootprintSheet>),  // New...
    kLine,
    item(30204, rowsOf<kFootprintSheet>),  // Properties...
    kLine,
    item(31210, rowsOf<kFootprintSheet>),  // Delete
    kBreak,
    popup(34316),                        // Padstack
    item(34376),                         // Select...
    item(34378, shows<kPadstackSheet>),  // New...
    kLine,
    item(30086, rowsOf<kPadstackSheet>),  // Copy layer...
    item(30090, rowsOf<kPadstackSheet>),  // Save to library...
    kLine,
    item(30204, rowsOf<kPadstackSheet>),  // Properties...
    kLine,
    item(31210, rowsOf<kPadstackSheet>),  // Delete
    popup(34318),                         // Pin
    item(34354, showsBoard),              // Pick pins
    item(31208, holdsFreePins),           // Copy
    kLine,
    item(30224, holdsFreePins),        // Rotate
    item(30156, editsWith<kPinTool>),  // Swap
    kLine,
    item(30188, editsWith<kPinTool>),  // Test point
    kLine,
    item(30204, editsWith<kPinTool>),  // Properties...
    kLine,
    item(31210, holdsFreePins),          // Delete
    popup(34320),                        // Aperture
    item(34380),                         // Select...
    item(34382, shows<kApertureSheet>),  // New...
    kLine,
    item(30204, rowsOf<kApertureSheet>),  // Properties...
    kLine,
    item(31210, rowsOf<kApertureSheet>),  // Delete
    kBreak,
    popup(34322),                    // Net
    item(34484, rowsOf<kNetSheet>),  // Select...
    kLine,
    item(30366, rowsOf<kNetSheet>),  // Unroute
    item(30364, rowsOf<kNetSheet>),  // Unroute partial tracks
    kLine,
    item(34506, rowsOf<kNetSheet>),  // Unlock
    item(34504, rowsOf<kNetSheet>),  // Lock
    item(30390, rowsOf<kNetSheet>),  // Enable or disable routing
    item(30376, rowsOf<kNetSheet>),  // Assign vias...
    item(30384, rowsOf<kNetSheet>),  // Colour...
    item(30258, rowsOf<kNetSheet>),  // Change width...
    item(30388, rowsOf<kNetSheet>),  // Widths by layer
    item(30884, rowsOf<kNetSheet>),  // Keep widths in limits
    kLine,
    item(34408, rowsOf<kNetSheet>),  // Reconnection...
    item(34410, rowsOf<kNetSheet>),  // Routing layers...
    item(34412, rowsOf<kNetSheet>),  // Net widths...
    item(34414, rowsOf<kNetSheet>),  // Net spacing...
    kLine,
    item(30204, rowsOf<kNetSheet>),  // Properties...
    kLine,
    item(31210, rowsOf<kNetSheet>),  // Delete
    popup(34324),                    // Connection
    item(34418, isDesign),           // Pick connections
    kLine,
    item(30264, holdsTrack),             // Bend
    item(30392, uses<kConnectionTool>),  // Add
    item(30394, uses<kConnectionTool>),  // Delete
    item(30396, uses<kConnectionTool>),  // Disconnect pin
    popup(34326),                        // Track
    item(34490, isDesign),               // Route by hand
    kLine,
    item(30220, copiesRoutes),  // Mirror
    item(30224, copiesRoutes),  // Rotate
    item(30268, holdsTrack),    // Finish
    kLine,
    item(34504, holdsTrack),  // Lock
    item(34506, holdsTrack),  // Unlock
    kLine,
    item(30260, holdsTrack),  // Unroute track
    popup(34328),             // Vertex
    item(44000, isDesign),    // Pick corners
    item(30282, holdsTrack),  // Exchange ends
    item(30258, holdsTrack),  // Change width...
    kLine,
    item(31210, holdsTrack),  // Delete
    kBreak,
    popup(34330),                 // Jumper
    item(34470, hasJumperLayer),  // Pick jumpers
    item(34472, hasJumperLayer),  // Select...
    item(34474, hasJumperLayer),  // New
    kLine,
    item(30238, hasJumperLayer),  // Convert tracks
    kLine,
    item(30204, holdsPicked<kJumpers>),  // Properties...
    kLine,
    item(31210, holdsPicked<kJumpers>),  // Delete
    item(34468, hasJumpers),             // Delete all
    popup(34332),                        // Via
    item(34454, isDesign),               // Pick free vias
    item(34456),                         // Select...
    item(34452),                         // New free via
    kLine,
    item(30252, holdsTrack),  // Add via
    item(34476, holdsTrack),  // Add free via
    item(30266, holdsTrack),  // Change via...
    kLine,
    item(30204, holdsPicked<kFreeVias>),  // Properties...
    item(34478),                          // Padstacks
    kLine,
    item(31210, holdsPicked<kFreeVias>),  // Delete
    popup(34334),                         // Test point
    item(34460, isDesign),                // Pick test points
    item(34462),                          // Select...
    item(34458),                          // New test point
    kLine,
    item(30296, holdsTrack),  // Add test point
    kLine,
    item(30204, holdsPicked<kTestPoints>),  // Properties...
    item(34478),                            // Padstacks
    kLine,
    item(31210, holdsPicked<kTestPoints>),  // Delete
    item(34502, hasTestPoints),             // Delete all
    kBreak,
    popup(34336),                     // Drill chart
    item(34402),                      // Drills
    item(34482, shows<kDrillSheet>),  // Symbol...
    kLine,
    item(29638, isDesign),                  // Move chart
    item(34450, showsNoDrills),             // Chart settings...
    popup(34338),                           // Text
    item(34384, showsBoard),                // Pick texts
    item(44010, showsBoardOr<kTextSheet>),  // Select...
    item(34388, showsBoard),                // New...
    item(34440, holdsTextsToCopy),          // Copy
    kLine,
    item(30220, holdsTexts),  // Mirror
    item(30226, holdsTexts),  // Opposite layer
    item(30224, holdsTexts),  // Rotate
    kLine,
    item(30204, holdsTexts),  // Properties...
    kLine,
    item(31210, holdsTexts),                // Delete
    popup(34340),                           // Dimension
    item(34394, couldUse<kDimensionTool>),  // Pick dimensions
    item(44002, showsIdleBoard),            // New
    kLine,
    item(29636, showsIdleBoard),  // Move datum
    kLine,
    item(30204, uses<kDimensionTool>),  // Properties...
    kLine,
    item(31210, editsWith<kDimensionTool>),  // Delete
    kLine,
    item(44024, isIdle),  // Without a grid
    item(44018, isIdle),  // On the grid
    item(44020, isIdle),  // At board outlines
    item(44022, isIdle),  // At pads
    kLine,
    item(44026),                          // Relative
    item(44028),                          // Absolute
    popup(34492),                         // Measure
    item(34494, couldUse<kMeasureTool>),  // Measure distances
    item(34496, uses<kMeasureTool>),      // New measurement
    kLine,
    item(44016),                                // On the grid
    popup(34342),                               // Obstacle
    item(34396, showsBoard),                    // Pick obstacles
    item(44012, showsBoardOr<kObstacleSheet>),  // Select...
    item(34400, showsBoard),                    // New...
    kLine,
    item(30220, holdsObstacles),  // Mirror
    item(30226, holdsObstacles),  // Opposite layer
    item(30224, holdsObstacles),  // Rotate
    item(30282, holdsObstacles),  // Exchange ends
    item(30268, holdsObstacles),  // Finish
    kLine,
    item(30204, holdsObstacles),  // Properties...
    kLine,
    item(31210, holdsObstacles),  // Delete
    popup(34344),                 // Error
    item(44006, isDesign),        // Pick errors
    item(34428, isDesign),        // Spreadsheet
    kLine,
    item(44008, uses<kErrorTool>),  // Next error
    kLine,
    item(31210, holdsErrors),  // Delete
};

}  // namespace

const BarMenu kToolMenu = {cmd::kToolPopup, kTools};
