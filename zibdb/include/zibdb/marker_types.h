// The types of error markers, DbError::type, and their flags. Files hold the numbers, so a new
// check takes the next free one: a row here and a text of the same name in
// data/messages/library.txt are all that it needs.
#pragma once

#include <cstdint>

// Name, number, and whether it is about a distance.
// clang-format off
#define MARKER_TYPES(type)                \
  type(kErrPadExit, 1, false)             \
  type(kErrTrackSpacing, 2, true)         \
  type(kErrViaSpacing, 3, true)           \
  type(kErrPadToObstacle, 4, true)        \
  type(kErrPinOfTwoNets, 5, false)        \
  type(kErrPadSpacing, 6, true)           \
  type(kErrViaLocation, 7, true)          \
  type(kErrViaOffGrid, 8, false)          \
  type(kErrJumperSegment, 9, false)       \
  type(kErrPlacement, 10, false)          \
  type(kErrOutsideArea, 11, false)        \
  type(kErrWrongSide, 12, false)          \
  type(kErrViaNotAllowed, 13, true)       \
  type(kErrCopperShort, 14, false)        \
  type(kErrCopperUnconnected, 15, false)  \
  type(kErrPlaneNotReached, 16, false)    \
  type(kErrLayerChange, 17, false)        \
  type(kErrNetLength, 18, false)          \
  type(kErrDesignRule, 19, false)         \
  type(kErrObstacleSpacing, 20, true)     \
  type(kErrLayerNotAllowed, 21, false)    \
  type(kErrTrackWidth, 22, false)         \
  type(kErrNoTestPoint, 23, false)        \
  type(kErrTestPointPitch, 24, true)      \
  type(kErrTestPointCovered, 25, false)   \
  type(kErrPadNotPoured, 26, false)       \
  type(kErrWrongJumper, 27, false)        \
  type(kErrSilkOverPad, 28, false)        \
  type(kErrDrillSpacing, 29, true)        \
  type(kErrTextSpacing, 30, true)         \
  type(kErrPlaneClearance, 31, true)      \
  type(kErrPourSpacing, 32, false)        \
  type(kErrPlacementRule, 33, false)      \
  type(kErrOtherRule, 34, false)
// clang-format on

enum MarkerType : uint8_t {
#define NUMBER(name, number, isSpacing) name = number,
  MARKER_TYPES(NUMBER)
#undef NUMBER
      kMarkerTypeEnd
};

/// DbError::flags
enum MarkerFlag : uint8_t {
  kMarkerStays = 0x01,  ///< whatever is checked anew
  kMarkerOfCheck = 0x02,
  kMarkerOnline = 0x04,   ///< of an edit that is still open: a board that is opened has none
  kMarkerFollows = 0x08,  ///< goes when what it tells of is gone
};
