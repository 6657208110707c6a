// Keys with a character that have a fixed command. Menu texts give more of them, after a
// vertical bar; the message compiler checks that no key means two commands.
#pragma once

#include <cstdint>

#include "editor/shell/commands.h"

// Holds the fixed assignment of characters to commands as constant data. A row of kCharacterKeys
// joins a character, its modifiers and a command, while kWindowsWithKeys lists only window ids.
// The modifier values are ready-made sums of AcceleratorModifier bits, so they have the form that
// UAccelAdd takes.
enum KeyModifiers : uint8_t {
  kPlainKey = 0x01,  ///< the key is a character
  // kCharacter 0x01 with kWithAlt 0x04. Bit 0x01 has to stay in each value here, because the same
  // number without it could mean another key.
  kAltKey = 0x05,
  kCtrlKey = 0x09,
  kShiftKey = 0x11,
};

// Key and modifiers identify a row together: Z alone is cmd::kZoomWindow, with Ctrl cmd::kUndo,
// and with Alt cmd::kZoomPrevious.
struct CharacterKey {
  char key;  ///< letters in upper case
  KeyModifiers modifiers;
  int command;
};

// Several keys may lead to one command, as U and Ctrl+Z both do to cmd::kUndo. The reverse is not
// allowed: a pair of key and modifiers may stand here once. With Shift, the comma and the period
// are still written as themselves.
constexpr CharacterKey kCharacterKeys[] = {
    {'\n', kPlainKey, IDM_DEFAULT},
    {'\r', kPlainKey, IDM_DEFAULT},
    {'\t', kPlainKey, cmd::kFind},
    {'\x1B', kPlainKey, IDM_LET_GO},
    {'*', kPlainKey, cmd::kPanOrWindow},
    {'A', kPlainKey, cmd::kArc},
    {'B', kPlainKey, cmd::kRouteBox},
    {'C', kPlainKey, cmd::kPanOrWindow},
    {'D', kPlainKey, cmd::kUnrouteTrack},
    {'E', kPlainKey, cmd::kAddFreeVia},
    {'F', kPlainKey, cmd::kFinish},
    {'G', kPlainKey, cmd::kUnrouteSegment},
    {'H', kPlainKey, cmd::kShowNet},
    {'I', kPlainKey, cmd::kZoomIn},
    {'J', kPlainKey, cmd::kMakeRoom},
    {'K', kPlainKey, cmd::kMakeCluster},
    {'L', kPlainKey, cmd::kLock},
    {'M', kPlainKey, cmd::kMinimiseConnections},
    {'N', kPlainKey, cmd::kSelectNext},
    {'O', kPlainKey, cmd::kZoomOut},
    {'P', kPlainKey, cmd::kAddTestPoint},
    {'Q', kPlainKey, cmd::kNewQueryWindow},
    {'R', kPlainKey, cmd::kRotate},
    {'S', kPlainKey, cmd::kEditSegment},
    {'T', kPlainKey, cmd::kOppositeSide},
    {'U', kPlainKey, cmd::kUndo},
    {'V', kPlainKey, cmd::kAddVia},
    {'W', kPlainKey, cmd::kChangeWidth},
    {'X', kPlainKey, cmd::kExchangeEnds},
    {'Y', kPlainKey, cmd::kAnyAngle},
    {'Z', kPlainKey, cmd::kZoomWindow},
    {',', kShiftKey, cmd::kNarrower},
    {'.', kShiftKey, cmd::kWider},
    {',', kCtrlKey, cmd::kProbePrevious},
    {'.', kCtrlKey, cmd::kProbeNext},
    {'J', kCtrlKey, cmd::kPack},
    {'L', kCtrlKey, cmd::kUnlock},
    {'M', kCtrlKey, cmd::kMirror},
    {'Q', kCtrlKey, cmd::kAutoPlaceComponents},
    {'R', kCtrlKey, cmd::kRotateAboutCorner},
    {'T', kCtrlKey, cmd::kBend},
    {'W', kCtrlKey, cmd::kSwap},
    {'Z', kCtrlKey, cmd::kUndo},
    {'D', kAltKey, cmd::kUnrouteNet},
    {'S', kAltKey, cmd::kSelectAll},
    {'M', kAltKey, cmd::kMeasure},
    {'Z', kAltKey, cmd::kZoomPrevious},
};

/// Windows that open with Shift and the letter marked in their text.
constexpr int kWindowsWithKeys[] = {
    kDesignWindow,       kDensityWindow,      cmd::kLibraryManager, kStatisticsWindow,
    kLayerSheet,         kPadstackSheet,      kFootprintSheet,      kPackageSheet,
    kComponentSheet,     kNetSheet,           kObstacleSheet,       kTextSheet,
    kColorSheet,         kStrategyLayerSheet, kSpacingSheet,        kRouteStrategySheet,
    kPlaceStrategySheet, kSweepSheet,         kPostProcessSheet,    kErrorSheet,
    kDrillSheet,         kApertureSheet,      kQueryWindow,
};
