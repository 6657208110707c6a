// Reads what the person has chosen.
#include "editor/base/preferences.h"

#include <algorithm>
#include <iterator>

#include "editor/shell/settings/settings_section.h"
#include "editor/tools/dimensions/dimension.h"
#include "zibdb.h"

// The one shared copy of the choices. LoadPreferences resets and refills it, the helpers below
// change it in place, and PrefGetValue and PrefApplyToHeader read from it, so their answers are
// only as fresh as the last load or later change.
Preferences prefs;
ReportSettings reportSettings;

namespace {

// The same name serves for reading in LoadPreferences and for writing back in chooseDimensionSnap,
// so both work on one section.
constexpr char kSection[] = "PREFERENCES";
constexpr int kLargestMode = 3;     ///< of user class and toolbar
constexpr int kLargestGesture = 2;  ///< of routing

/// A switch of the file and its number for PrefGetValue; either may be missing.
struct Switch {
  const char* key;
  // A pointer to a member lets one loop fill every listed field and lets a search by key or index
  // reach the same field.
  int Preferences::*value;
  // 0 stands for a switch without a number, which is why PrefGetValue never matches index 0.
  int index = 0;
};

// An entry without a key is skipped by read and keeps its default. An entry without an index is
// filled from the file but cannot be asked for by number. The keys that chooseDimensionSnap writes
// must stay in this table, because it uses the result of its search unchecked.
constexpr Switch kSwitches[] = {
    {"FULLSCREEN", &Preferences::fullScreen, 3},
    {"FULLWINDOW", &Preferences::fullWindow, 4},
    {"FASTPOUR", &Preferences::fastPour, 5},
    {"HOLLOWPADS", &Preferences::hollowPads, 6},
    {"AUTOSEG", &Preferences::autoSeg, 7},
    {nullptr, &Preferences::preference8, 8},
    {"TEARDROPSON", &Preferences::teardropsOn, 10},
    {"AUTORIP", &Preferences::autoRip, 11},
    {"AUTOVERTEX", &Preferences::autoVertex, 12},
    {"TDEFFECTS", &Preferences::tdEffects, 13},
    {"ANYANGLEROUTING", &Preferences::anyAngleRouting, 14},
    {"MICROSOFT_STYLE", &Preferences::microsoftStyle, 15},
    {"AUTOTOOL", &Preferences::autoTool, 16},
    {"AUTOPAN", &Preferences::autoPan, 17},
    {"ALLOW_COMP_EDITS", &Preferences::allowCompEdits, 18},
    {"TRANSLUCENT", &Preferences::translucent, 19},
    {"CONNECT_THRU_POURS", &Preferences::connectThruPours, 20},
    {"EXTENDED_GERBER", &Preferences::extendedGerber, 21},
    {"SIMULATE_APPS", &Preferences::simulateApps, 22},
    {"MASTER_APPS", &Preferences::masterApps, 23},
    {"RETAIN_D_CODES", &Preferences::retainDCodes, 24},
    {"TEST_PT_VIAS_ALLOWED", &Preferences::testPtViasAllowed, 28},
    {"TEST_PT_UNDER_COMPS", &Preferences::testPtUnderComps, 29},
    {"PIN_TEST_PTS", &Preferences::pinTestPts, 31},
    {"CREATE_DRILL_FILES", &Preferences::createDrillFiles, 32},
    {"OVERWRITE_EXISTING_FILES", &Preferences::overwriteExistingFiles, 33},
    {"ALLOW_DRC_ERRORS", &Preferences::allowDrcErrors, 34},
    {"MOVE_FREE_VIAS", &Preferences::moveFreeVias, 35},
    {"SKELETONPOUR", &Preferences::skeletonPour, 36},
    {"DISABLE_COPPER_POUR", &Preferences::disableCopperPour, 38},
    {"ACTIVATE_ON_LINE_DRC", &Preferences::activateOnLineDrc},
    {"INSTANTANEOUS_RECONN_MODE", &Preferences::instantaneousReconnMode},
    {"FULLSCREENCURSOR", &Preferences::fullScreenCursor},
    {"DEGREE135ROUTING", &Preferences::degree135Routing},
    {"DEGREE90ROUTING", &Preferences::degree90Routing},
    {"CURVEROUTING", &Preferences::curveRouting},
    {"SNAPTOGRIDROUTING", &Preferences::snapToGridRouting},
    {"SNAPTO_GRID_MEASURE", &Preferences::snapToGridMeasure},
    {"SNAPTO_GRIDLESS_DIMENSION", &Preferences::snapToGridlessDimension},
    {"SNAPTO_GRID_DIMENSION", &Preferences::snapToGridDimension},
    {"SNAPTO_BRDOUT_DIMENSION", &Preferences::snapToBrdoutDimension},
    {"SNAPTO_PAD_DIMENSION", &Preferences::snapToPadDimension},
    {"OPEN_ARROW_DIMENSION", &Preferences::openArrowDimension},
    {"RELATIVE_DIMENSION", &Preferences::relativeDimension},
    {"ABSOLUTE_DIMENSION", &Preferences::absoluteDimension},
    {"INCLUDE_UNITS_DIMENSION", &Preferences::includeUnitsDimension},
    {"BLOCK_SELECT_LOCKED", &Preferences::blockSelectLocked},
    {"BLOCK_SELECT_INVISIBLE", &Preferences::blockSelectInvisible},
    {"BLOCK_BREAK_TRACKS", &Preferences::blockBreakTracks},
    {"FRVIA_LOCK", &Preferences::frviaLock},
    {"FRVIA_PERIPHERY_ONLY", &Preferences::frviaPeripheryOnly},
    {"DO_PLACE_SPACE_CHECK", &Preferences::doPlaceSpaceCheck},
    {"DO_ROUTE_SPACE_CHECK", &Preferences::doRouteSpaceCheck},
    {"DO_COPPER_POUR_CHECK", &Preferences::doCopperPourCheck},
    {"CHECK_WINDOW_ONLY", &Preferences::checkWindowOnly},
    {"REMOVE_UNUSED_NETS", &Preferences::removeUnusedNets},
    {"REMOVE_UNUSED_FOOTPRINTS", &Preferences::removeUnusedFootprints},
    {"REMOVE_UNUSED_PADSTACKS", &Preferences::removeUnusedPadstacks},
};
// No entry of kSwitches may take this index, since PrefGetValue tests for it before it searches
// the table.
constexpr int kTestPointPitch = 30;  ///< the one number that PrefGetValue gives

struct Real {
  const char* key;
  double Preferences::*value;
};
// These are read with real, so a key that the file lacks sets its field to 0 instead of leaving
// the default.
constexpr Real kReals[] = {
    {"LINE_WIDTH_DIMENSION", &Preferences::lineWidthDimension},
    {"TEXT_HEIGHT_DIMENSION", &Preferences::textHeightDimension},
    {"FRVIA_X_PITCH", &Preferences::frviaXPitch},
    {"FRVIA_Y_PITCH", &Preferences::frviaYPitch},
    {"FRVIA_TOLERANCE", &Preferences::frviaTolerance},
    {"FRVIA_SPACING", &Preferences::frviaSpacing},
};

/// The default stays where the file names a mode that does not exist.
void readMode(const SettingsSection& file, const char* key, int largest, int& mode) {
  // A missing key or a text that is no number reads as 0, which is in range and is stored. With a
  // largest mode of 3, a 7 or a -1 leaves the default and a 2 replaces it.
  const int value = file.number(key);
  if (value >= 0 && value <= largest) mode = value;
}

void readNumbers(const SettingsSection& file) {
  readMode(file, "USERCLASS", kLargestMode, prefs.userClass);
  readMode(file, "TOOLBAR", kLargestMode, prefs.toolbar);
  // 0 passes readMode, also when the key is missing, but is no toolbar to keep, so the default is
  // taken from a fresh Preferences.
  if (prefs.toolbar == 0) prefs.toolbar = Preferences{}.toolbar;
  readMode(file, "ROUTINGGESTURE", kLargestGesture, prefs.routingGesture);
  prefs.maxApertures = file.number("MAX_APERTURES");
  prefs.testPtPitch = file.number("TEST_PT_PITCH");
  prefs.drcRules = file.number("DRC_RULES");
  // Only the low 16 bits of the number are kept, here and for the group below.
  prefs.dfmFlags = static_cast<int16_t>(file.number("DFM_FLAGS"));
  prefs.frviaGroup = static_cast<int16_t>(file.number("FRVIA_GROUP"));
}

void chooseRoutingAngle() {
  // At least one routing angle must be on. The 135 degree switch is the fallback when the other
  // three are off, and the file is not changed for it.
  if (!prefs.anyAngleRouting && !prefs.degree90Routing && !prefs.curveRouting)
    prefs.degree135Routing = 1;
}

/// A file may hold what no record can.
void chooseDimensionSizes() {
  // A line width of 0 is accepted and only a negative one is replaced, whereas a text height must
  // be above 0. A missing height reads as 0 and so gets its standard size here.
  if (prefs.lineWidthDimension < 0) prefs.lineWidthDimension = kDimensionLine;
  if (prefs.textHeightDimension <= 0) prefs.textHeightDimension = kDimensionText;
}

/// A dimension snaps to something. Without a choice all that concerns dimensions begins anew.
void chooseDimensionSnap() {
  // One snap target is enough to leave the person's dimension settings as they were read.
  if (prefs.snapToGridlessDimension || prefs.snapToGridDimension || prefs.snapToBrdoutDimension ||
      prefs.snapToPadDimension)
    return;
  // The three other snap switches are known to be 0 at this point, so setting the grid leaves
  // exactly one target for dimensions.
  prefs.snapToGridDimension = prefs.snapToGridMeasure = 1;
  prefs.lineWidthDimension = kDimensionLine;
  prefs.textHeightDimension = kDimensionText;
  prefs.openArrowDimension = prefs.relativeDimension = 1;
  prefs.absoluteDimension = prefs.includeUnitsDimension = 0;
  // The new values also go to the file, so the next load finds a snap target and returns early.
  // The switches that are 0 are written too, which replaces whatever the file said for them.
  for (const char* key :
       {"SNAPTO_GRID_MEASURE", "SNAPTO_GRIDLESS_DIMENSION", "SNAPTO_GRID_DIMENSION",
        "SNAPTO_BRDOUT_DIMENSION", "SNAPTO_PAD_DIMENSION", "INCLUDE_UNITS_DIMENSION",
        "OPEN_ARROW_DIMENSION", "RELATIVE_DIMENSION", "ABSOLUTE_DIMENSION"}) {
    // The key is tested for null before it becomes a string_view, because one entry of the table
    // has none. Going through the table keeps the key and the field that is written for it from
    // drifting apart.
    const Switch* const changed = std::find_if(
        std::begin(kSwitches), std::end(kSwitches),
        [key](const Switch& known) { return known.key && std::string_view(known.key) == key; });
    writeSetting(kSection, key, prefs.*changed->value);
  }
  writeSetting(kSection, "LINE_WIDTH_DIMENSION", prefs.lineWidthDimension);
  writeSetting(kSection, "TEXT_HEIGHT_DIMENSION", prefs.textHeightDimension);
}

// Called only for a section that has entries. From then on a missing switch means off and not its
// default, because isTrue answers false for it.
void read(const SettingsSection& file) {
  readNumbers(file);
  for (const Switch& known : kSwitches)
    if (known.key) prefs.*known.value = file.isTrue(known.key);
  for (const Real& known : kReals) prefs.*known.value = file.real(known.key);
  prefs.gerberFilename = file.text("GERBER_FILENAME");
  prefs.frviaFootprint = file.text("FRVIA_FOOTPRINT");
  prefs.frviaNet = file.text("FRVIA_NET");
}

}  // namespace

void LoadPreferences() {
  // The reset comes first because trueWidthFromFile takes prefs.minTrueWidth as the width now in
  // force, and because a file without this section must leave plain defaults.
  prefs = {};
  bool isRead = false;
  {
    // The section lives only in this block, so its table is freed before chooseDimensionSnap
    // writes to the same section.
    const SettingsSection file(kSection);
    // The width is passed on in mils, even when the section is empty and it reads as 0. It becomes
    // board units later, in trueWidthOnNewBoard.
    trueWidthFromFile(file.real("MINTRUEWIDTH"));
    isRead = !file.isEmpty();
    if (isRead) read(file);
  }
  // Defaults are not put through these two steps, so nothing is written to the file when the
  // section is empty.
  if (isRead) {
    chooseRoutingAngle();
    chooseDimensionSnap();
  }
  // Runs last and in both cases, so sizes from the file and from the defaults meet the same
  // limits.
  chooseDimensionSizes();
  // Drawing reads its own copy of this switch, which has to follow each load.
  drawSettings.teardrops = prefs.teardropsOn;
}

void LoadReportSettings() {
  // The position of a key is its index in reportSettings.report, so moving a key would assign its
  // switch to another report.
  constexpr const char* kReportKeys[ReportSettings::kReports] = {
      "Comps",  "Lev1_Lev2", "Smbot",   "Netlen",   "Thbot", "Netlist",
      "Insert", "Padstack",  "Smtop",   "Partlist", "Thtop", "Unusepin",
      "Conn",   "Rename",    "Unroute", "Stats",    "Xref"};
  // Clearing first matters for SIZE below: sscanf leaves a number that it cannot read untouched,
  // so "4" sets sizeX to 4 and sizeY stays as reset.
  reportSettings = {};
  {
    const SettingsSection file("REPORT_SETTINGS");
    for (int i = 0; i < ReportSettings::kReports; ++i)
      reportSettings.report[i] = file.isTrue(kReportKeys[i]);
    reportSettings.testPoints = file.isTrue("Tpoint");
    reportSettings.drills = file.isTrue("Drill");
    reportSettings.vias = file.isTrue("Vias");
    reportSettings.view = file.isTrue("VIEWREPORT");
    reportSettings.append = file.isTrue("APPENDREPORT");
    reportSettings.useDefaultName = file.isTrue("USEDEFAULTNAME");
    reportSettings.useDefaultPath = file.isTrue("USEDEFAULTPATH");
    constexpr size_t kLongestCustom = 64;
    // A longer text is cut to its first 64 characters; a shorter or empty one is kept whole.
    reportSettings.custom = file.text("CUSTOM").substr(0, kLongestCustom);
  }
  const SettingsSection file("GERBER");
  reportSettings.crlf = file.isTrue("CRLF");
  reportSettings.incremental = file.isTrue("INCREMENTAL");
  // Only the first character counts. An empty text gives the terminating zero.
  reportSettings.endOfBlock = file.text("EOB").c_str()[0];
  reportSettings.precision = file.real("PRECISION");
  std::sscanf(file.text("SIZE").c_str(), "%d %d", &reportSettings.sizeX, &reportSettings.sizeY);
}

int PrefGetValue(int index) {
  // The pitch is a number and not a switch, so it has no entry in the table.
  if (index == kTestPointPitch) return prefs.testPtPitch;
  for (const Switch& known : kSwitches)
    if (known.index == index && index != 0) return prefs.*known.value;
  ComErrInt(33130, index);
}

void PrefApplyToHeader() {
  dbView header = boardHeader();
  header.translucent = static_cast<int16_t>(prefs.translucent);
  // The bit is cleared and then set if wanted, so it follows the preference both ways while the
  // other marks stay.
  header.marks &= ~kMarkConnectThroughPours;
  if (prefs.connectThruPours) header.marks |= kMarkConnectThroughPours;
  DbPut(&header);  // not a change of the board: nobody is asked to save it
}
