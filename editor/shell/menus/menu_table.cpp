// The menu bar but for its tool menu, one line an item, and the states of commands that do not
// depend on where they stand. The texts are messages of these numbers.
#include "editor/output/output.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/menus/menu_lines.h"

using namespace menu_lines;

namespace {

constexpr MenuLine kFile[] = {
    item(cmd::kNew),
    item(cmd::kOpen),
    item(cmd::kLoadOther),
    kLine,
    item(cmd::kSave),
    item(cmd::kSaveAs),
    item(cmd::kBackup),
    item(cmd::kClose),
    kLine,
    item(cmd::kPrint),
    kLine,
    item(cmd::kLibraryManager),
    item(cmd::kDesignNotes),
    kLine,
    item(cmd::kExit),
};

constexpr MenuLine kEdit[] = {
    item(cmd::kUndo),       kLine,
    item(cmd::kNewItem),    item(cmd::kNewFree),
    item(cmd::kDelete),     kLine,
    item(cmd::kFind),       kLine,
    item(cmd::kSelectAll),  item(cmd::kSelectNext),
    item(cmd::kSelectNone), kLine,
    item(IDM_LET_GO),       kLine,
    item(cmd::kProperties),
};

constexpr MenuLine kView[] = {
    item(kDesignWindow),
    item(cmd::kDesignTree),
    popup(kDensityWindow),
    item(cmd::kDensityFine),
    item(cmd::kDensityMedium),
    item(cmd::kDensityCoarse),
    kEnd,
    item(cmd::kPlotPreview),
    item(cmd::kGreyView),
    kLine,
    item(cmd::kRedrawClear),
    item(cmd::kRedraw),
    kLine,
    item(cmd::kNewQueryWindow),
    popup(cmd::kSheetPicker),
    item(kComponentSheet),
    item(kPackageSheet),
    item(kFootprintSheet),
    item(kPadstackSheet),
    item(kApertureSheet),
    kLine,
    item(kLayerSheet),
    item(kNetSheet),
    item(kObstacleSheet),
    item(kTextSheet),
    kLine,
    item(kErrorSheet),
    item(kDrillSheet),
    item(kPostProcessSheet),
    item(kStatisticsWindow),
    kBreak,
    item(cmd::kZoomAll),
    item(cmd::kPanOrWindow),
    item(cmd::kZoomIn),
    item(cmd::kZoomOut),
    item(cmd::kZoomPrevious),
    item(cmd::kRouteBox),
    kLine,
    item(cmd::kChooseLayer),
    item(cmd::kLayerVisibility),
};

constexpr MenuLine kOptions[] = {
    item(cmd::kSystemSettings),
    item(cmd::kColors),
    item(cmd::kNewColorRule),
    item(cmd::kBackupSettings),
    kLine,
    item(cmd::kGlobalSpacing),
    item(cmd::kPlaceStrategy),
    item(cmd::kPlaceSettings),
    kLine,
    popup(cmd::kRouteStrategiesPopup),
    item(cmd::kRoutingCosts),
    item(cmd::kRouteLayers),
    item(cmd::kRouteStrategy),
    item(cmd::kRouteSweeps),
    kEnd,
    item(cmd::kRouteSettings),
    kLine,
    item(cmd::kFanoutSettings),
    item(cmd::kThermalSettings),
    kLine,
    item(cmd::kJumperSettings),
    item(cmd::kViaArraySettings),
    item(cmd::kTestPointSettings),
    kLine,
    item(cmd::kRenameOrder),
    kLine,
    item(cmd::kGerberSettings),
    item(cmd::kPostProcessSettings),
    kLine,
    item(cmd::kPreferences),
};

constexpr MenuLine kAuto[] = {
    popup(cmd::kRefreshPopup),
    item(cmd::kAutoRefreshAll),
    item(cmd::kAutoMinimise),
    item(cmd::kAutoRefreshCopper),
    item(cmd::kAutoStatistics),
    kLine,
    item(cmd::kAutoSelection),
    item(cmd::kAutoAddToSelection),
    kBreak,
    popup(cmd::kPlacePopup),
    item(cmd::kAutoPlaceBoard),
    item(cmd::kAutoPlaceComponents),
    item(cmd::kAutoPolarArray),
    item(cmd::kAutoMatrix),
    kLine,
    item(cmd::kViaArray),
    item(cmd::kAutoTestPoints),
    popup(cmd::kSpreadPopup),
    item(cmd::kAutoSpreadAll),
    item(cmd::kAutoSpreadSelected),
    kBreak,
    popup(cmd::kFanoutPopup),
    item(cmd::kAutoFanoutBoard),
    item(cmd::kAutoFanoutWindow),
    item(cmd::kAutoFanoutComponent),
    popup(cmd::kAutoroutePopup),
    item(cmd::kExternalRouter),
    item(cmd::kAutoRouteBoard),
    item(cmd::kAutoRouteWindow),
    item(cmd::kAutoRouteComponent),
    kLine,
    item(cmd::kStopWork),
    item(cmd::kAutoResume),
    popup(cmd::kUnroutePopup),
    item(cmd::kAutoUnrouteBoard),
    item(cmd::kAutoUnrouteWindow),
    item(cmd::kAutoUnrouteNet),
    item(cmd::kAutoUnrouteComponent),
    kBreak,
    item(cmd::kCheckDesign),
    popup(cmd::kCheckConnectionsPopup),
    item(cmd::kAutoConnectionsBoard),
    item(cmd::kAutoConnectionsWindow),
    kEnd,
    item(cmd::kAutoCleanUp),
    item(cmd::kTuneLengths),
    kLine,
    item(cmd::kAutoRename),
    item(cmd::kBackAnnotate),
    item(cmd::kAutoPostProcess),
    item(cmd::kReports),
};

constexpr MenuLine kWindow[] = {
    item(cmd::kCascade),         item(cmd::kTile),     item(cmd::kArrangeIcons),
    item(cmd::kBesideSchematic), item(cmd::kCloseAll),
};

constexpr MenuLine kHelp[] = {
    item(cmd::kHelpContents), item(cmd::kUsersGuide), item(cmd::kRouterGuide), kLine,
    popup(cmd::kWebPopup),    item(cmd::kHomePage),   item(cmd::kSupport),     kBreak,
    item(cmd::kTutorial),     item(cmd::kAllManuals),
};

constexpr MenuLine kExpert[] = {
    item(cmd::kDebugOutput),
    item(cmd::kOutputToScreen),
    item(cmd::kOutputToTerminal),
    item(cmd::kOutputToKeptFile),
    item(cmd::kOutputToNewFile),
    item(cmd::kOutputOff),
    kLine,
    item(cmd::kRouterSwitches),
    item(cmd::kReserved2),
    item(cmd::kReserved1),
    kLine,
    item(cmd::kShowMapObjects),
    item(cmd::kShowMapCells),
    item(cmd::kShowMapVias),
    kLine,
    item(cmd::kReserved4),
    item(cmd::kReserved3),
    item(cmd::kRouteNextConnection),
    item(cmd::kReserved5),
    item(cmd::kExitAtOnce),
    item(cmd::kReserved6),
    item(cmd::kResetActiveTime),
};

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
bool canPreview(const Situation& now) {
  return now.kind == kPostProcessSheet ? now.selectedRows == 1 : isPreviewing();
}

constexpr CommandState kStates[] = {
    {cmd::kLibraryManager, canOpenLibraries},
    {cmd::kNewItem, edits},
    {cmd::kDelete, edits},
    {cmd::kNewFree, has<&Situation::hasMode>},
    {cmd::kSelectNext, has<&Situation::hasNextComponent>},
    {cmd::kSelectNone, hasRowsToClear},
    {cmd::kGreyView, showsNoDensity},
    {cmd::kPlotPreview, canPreview},
    {cmd::kAutoPlaceBoard, always},
    {cmd::kAutoPlaceComponents, holdsComponents},
    {cmd::kAutoTestPoints, always},
    {cmd::kAutoPolarArray, always},
    {cmd::kAutoSpreadSelected, holdsComponents},
    {cmd::kAutoFanoutBoard, always},
    {cmd::kAutoFanoutWindow, always},
    {cmd::kExternalRouter, always},
    {cmd::kAutoRouteBoard, always},
    {cmd::kAutoRouteWindow, always},
    {cmd::kAutoRouteComponent, always},
    {cmd::kStopWork, always},
    {cmd::kAutoResume, always},
    {cmd::kAutoUnrouteComponent, always},
};

/// Buttons, commands, popups of the tool menu, windows and the whole auto menu.
constexpr int kBoards[] = {kConnectionTool,
                           kErrorTool,
                           cmd::kOnlineChecks,
                           cmd::kPlaceMode,
                           kPlainPathTool,
                           kManualShoveTool,
                           cmd::kSegmentEditing,
                           kRouteTool,
                           cmd::kAutoRefreshAll,
                           cmd::kCheckDesign,
                           cmd::kRouteBox,
                           kDensityWindow,
                           cmd::kLayerPopup,
                           cmd::kBlockPopup,
                           cmd::kClusterPopup,
                           cmd::kGroupPopup,
                           cmd::kMatrixPopup,
                           cmd::kComponentPopup,
                           cmd::kPackagePopup,
                           cmd::kGatePopup,
                           cmd::kAperturePopup,
                           cmd::kNetPopup,
                           cmd::kConnectionPopup,
                           cmd::kTrackPopup,
                           cmd::kVertexPopup,
                           cmd::kJumperPopup,
                           cmd::kViaPopup,
                           cmd::kTestPointPopup,
                           cmd::kDrillChartPopup,
                           cmd::kErrorPopup,
                           cmd::kGlobalSpacing,
                           cmd::kPlaceStrategy,
                           cmd::kPlaceSettings,
                           cmd::kRouteStrategiesPopup,
                           cmd::kRouteSettings,
                           cmd::kFanoutSettings,
                           cmd::kThermalSettings,
                           cmd::kTestPointSettings,
                           cmd::kRenameOrder,
                           cmd::kGerberSettings,
                           cmd::kPostProcessSettings,
                           cmd::kViaArraySettings,
                           cmd::kJumperSettings,
                           kStatisticsWindow,
                           kLayerSheet,
                           kPackageSheet,
                           kComponentSheet,
                           kNetSheet,
                           kApertureSheet,
                           kDrillSheet,
                           kErrorSheet,
                           kPostProcessSheet,
                           kPlaceStrategySheet,
                           kStrategyLayerSheet,
                           kSpacingSheet,
                           kRouteStrategySheet,
                           kSweepSheet,
                           cmd::kAutoPopup};

}  // namespace

const std::span<const BarMenu* const> kMenuBar = kBar;
const BarMenu kHelpMenu = {cmd::kHelpPopup, kHelp};
const BarMenu kExpertMenu = {cmd::kExpertPopup, kExpert};
const std::span<const CommandState> kCommandStates = kStates;
const std::span<const int> kBoardCommands = kBoards;

bool isReserved(int command) {
  return command == cmd::kReserved1 || command == cmd::kReserved2 || command == cmd::kReserved3 ||
         command == cmd::kReserved4 || command == cmd::kReserved5 || command == cmd::kReserved6;
}
