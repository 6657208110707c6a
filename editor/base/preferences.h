// What the person has chosen for good: section PREFERENCES of vantry.ini.
//
// LoadPreferences fills `prefs` once; tools that change one of theirs write it back themselves.
#pragma once

#include <cstdint>
#include <string>

struct Preferences {
  int userClass = 0;  ///< 0 beginner to 3 expert
  int toolbar = 2;

  // The window.
  int fullScreen = 1;
  int fullWindow = 0;
  int fullScreenCursor = 0;
  int microsoftStyle = 1;  ///< exchanges the right and the middle button
  int autoPan = 1;

  // Drawing.
  int fastPour = 0;
  int skeletonPour = 0;
  int disableCopperPour = 0;
  int hollowPads = 1;
  int teardropsOn = 1;
  int tdEffects = 0;
  int translucent = 1;
  int minTrueWidth = 0;  ///< base units; thousandths of an inch in the file

  // Tools.
  int autoTool = 1;
  int allowCompEdits = 0;
  int allowDrcErrors = 0;
  int moveFreeVias = 1;
  int activateOnLineDrc = 0;        ///< how the drawing begins; its window knows how it is now
  int instantaneousReconnMode = 0;  ///< likewise
  int connectThruPours = 1;
  int preference8 = 1;  ///< not in the file
  int carriedFlag = 1;  ///< not in the file; the dialog carries it along
  int defaultRoutingTool = 30422;

  // Routing. One of the four angle modes is on.
  int autoSeg = 0;
  int autoRip = 1;
  int autoVertex = 0;
  int anyAngleRouting = 0;
  int degree135Routing = 1;
  int degree90Routing = 0;
  int curveRouting = 0;
  int snapToGridRouting = 1;
  int routingGesture = 0;

  // Output.
  int extendedGerber = 1;
  int simulateApps = 0;
  int masterApps = 0;
  int retainDCodes = 1;
  int maxApertures = 999;
  std::string gerberFilename = "PERFAG.APP";
  int createDrillFiles = 1;
  int overwriteExistingFiles = 1;

  // Test points.
  int testPtViasAllowed = 0;
  int testPtUnderComps = 0;
  int testPtPitch = 0;
  int pinTestPts = 0;

  // Measuring and dimensions, in inches.
  int snapToGridMeasure = 1;
  int snapToGridlessDimension = 0;
  int snapToGridDimension = 1;
  int snapToBrdoutDimension = 0;
  int snapToPadDimension = 0;
  double lineWidthDimension = 0;
  double textHeightDimension = 0;
  int openArrowDimension = 0;
  int relativeDimension = 0;
  int absoluteDimension = 0;
  int includeUnitsDimension = 0;

  // The block tool.
  int blockSelectLocked = 0;
  int blockSelectInvisible = 0;
  int blockBreakTracks = 0;

  // Arrays of free vias, in inches.
  double frviaXPitch = 0.1;
  double frviaYPitch = 0.1;
  double frviaTolerance = 0.005;
  double frviaSpacing = 0.05;
  std::string frviaFootprint = "VIA1";
  int16_t frviaGroup = 0;
  std::string frviaNet = "GND";
  int frviaLock = 0;
  int frviaPeripheryOnly = 0;

  // Design checks.
  int16_t dfmFlags = 574;
  int drcRules = 1;
  int doPlaceSpaceCheck = 1;
  int doRouteSpaceCheck = 1;
  int doCopperPourCheck = 1;
  int checkWindowOnly = 0;
  int removeUnusedNets = 0;
  int removeUnusedFootprints = 0;
  int removeUnusedPadstacks = 0;
};
extern Preferences prefs;

/// Sections REPORT_SETTINGS and GERBER.
struct ReportSettings {
  static constexpr int kReports = 17;
  int report[kReports] =
      {};  ///< Comps, Lev1_Lev2, Smbot, Netlen, Thbot, Netlist, Insert, Padstack,
           ///< Smtop, Partlist, Thtop, Unusepin, Conn, Rename, Unroute, Stats, Xref
  int testPoints = 0, drills = 0, vias = 0;
  int view = 0, append = 0, useDefaultName = 0, useDefaultPath = 0;
  std::string custom;

  int crlf = 0, incremental = 0;
  char endOfBlock = 0;
  double precision = 0;
  int sizeX = 0, sizeY = 0;
};
extern ReportSettings reportSettings;

void LoadPreferences();
void LoadReportSettings();
int PrefGetValue(int index);  ///< 3 to 38
void PrefApplyToHeader();
void PrefDialog();
void PrefSave(const Preferences& values);  ///< as defaults, into the file

// `prefs.minTrueWidth` stays the same length whatever the board's unit.
void trueWidthFromFile(double mils);
double trueWidthForFile(int width);  ///< in mils
void trueWidthOnNewBoard();
void trueWidthAfterScaling();  ///< does nothing unless the header tells of one
