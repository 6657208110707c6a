// The types of error markers, DbError::type. Files hold the numbers, so a new check takes the next
// free one: a row here, with a message for its name, is all that it needs.
#pragma once

#include <cstdint>

// Name, number, the message that people read, and whether it is about a distance.
// clang-format off
#define MARKER_TYPES(type)                      \
  type(kErrPadExit, 1, 22071, false)            \
  type(kErrTrackSpacing, 2, 22072, true)        \
  type(kErrViaSpacing, 3, 22073, true)          \
  type(kErrPadToObstacle, 4, 22074, true)       \
  type(kErrPinOfTwoNets, 5, 22075, false)       \
  type(kErrPadSpacing, 6, 22076, true)          \
  type(kErrViaLocation, 7, 22077, true)         \
  type(kErrViaOffGrid, 8, 22078, false)         \
  type(kErrJumperSegment, 9, 22079, false)      \
  type(kErrPlacement, 10, 22080, false)         \
  type(kErrOutsideArea, 11, 22081, false)       \
  type(kErrWrongSide, 12, 22082, false)         \
  type(kErrViaNotAllowed, 13, 22083, true)      \
  type(kErrCopperShort, 14, 22084, false)       \
  type(kErrCopperUnconnected, 15, 22085, false) \
  type(kErrPlaneNotReached, 16, 22086, false)   \
  type(kErrLayerChange, 17, 22087, false)       \
  type(kErrNetLength, 18, 22088, false)         \
  type(kErrDesignRule, 19, 22089, false)        \
  type(kErrObstacleSpacing, 20, 22090, true)    \
  type(kErrLayerNotAllowed, 21, 22092, false)   \
  type(kErrTrackWidth, 22, 22093, false)        \
  type(kErrNoTestPoint, 23, 22095, false)       \
  type(kErrTestPointPitch, 24, 22096, true)     \
  type(kErrTestPointCovered, 25, 22097, false)  \
  type(kErrPadNotPoured, 26, 22098, false)      \
  type(kErrWrongJumper, 27, 22099, false)       \
  type(kErrSilkOverPad, 28, 22062, false)       \
  type(kErrDrillSpacing, 29, 22063, true)       \
  type(kErrTextSpacing, 30, 22064, true)        \
  type(kErrPlaneClearance, 31, 22065, true)     \
  type(kErrPourSpacing, 32, 22066, false)       \
  type(kErrPlacementRule, 33, 22067, false)     \
  type(kErrOtherRule, 34, 22089, false)
// clang-format on

enum MarkerType : uint8_t {
#define NUMBER(name, number, message, isSpacing) name = number,
  MARKER_TYPES(NUMBER)
#undef NUMBER
      kMarkerTypeEnd
};
