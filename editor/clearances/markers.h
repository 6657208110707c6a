// What becomes of a broken rule: a marker, a count, closed cells of the maze, or just a "no".
#pragma once

#include "zibdb/extents.h"
#include "zibdb/marker_types.h"

enum CheckModes : int {
  kCheckReport = 0,  ///< a marker, which is counted
  kCheckTest = 1,    ///< the check fails at once
  kCheckMap = 2,     ///< it fails, and later waves avoid the spot
  kCheckCount = 3,
};
inline int CheckMode = kCheckTest;  ///< whoever changes it sets it back to kCheckTest
inline int CheckErrorCount = 0;

inline bool isRecording() { return CheckMode == kCheckReport || CheckMode == kCheckCount; }

/// DbError::flags
enum MarkerFlag : uint8_t { kMarkerOfCheck = 0x02, kMarkerOnline = 0x04 };

/// An object as a marker names it.
struct Party {
  int kind = 0, id = 0, detail = 0;

  static Party pad(const DbComp& component, int pin) {
    return {kKindComponent, component.uid, pin};
  }
  static Party connection(int id, int corner = 0) { return {kKindConnection, id, corner}; }
  static Party obstacle(int id, int edge = 0) { return {kKindObstacle, id, edge}; }
  static Party text(int id) { return {kKindText, id, 0}; }
};

struct Violation {
  MarkerType type;
  Point at;
  int layer = 0;
  Party first = {}, second = {};
  int actual = 0;  ///< a distance is negative where the two overlap
  int required = 0;
  int text = 0;  ///< name id
};

/// Stores a marker, and nothing else. False when there is one like it, or no room.
bool addMarker(const Violation& found, int flags = 0);

/// Counts it, and marks it in kCheckReport. One that is marked already is not counted again.
void CheckAddError(const Violation& found);

/// Deals with it as CheckMode says; `spot` is what kCheckMap closes. True when the check shall
/// answer "passed" and go on, because every violation is wanted (kRtReportAll).
bool violation(const Violation& found, const Extents& spot);

/// Closes the maze's cells under the rectangle.
void CheckMapMark(const Extents& spot, int layer);

/// Deletes the markers that the checks made, or `all`; without the quadtree only those in the inner
/// window.
void CheckClearErrors(int all);
