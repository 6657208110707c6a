// The 7.0 forms of footprints, nets, connections, obstacles and attributes.
//
// Widths are 16-bit counts of a coarser unit there, and footprints of inch boards keep their
// insertion point in 1/60000 inch.
#pragma once

#include "zibdb/records.h"

/// What the header of a database in the 7.0 form says about its lengths.
struct OldUnits {
  explicit OldUnits(const dbView& header)
      : width(header.oldWidthUnit > 0 ? header.oldWidthUnit
              : header.resolution > 0 ? header.resolution
                                      : 1),
        resolution(header.flags & kBoardMetric || header.resolution < 1 ? 60 : header.resolution) {}

  int width;
  int resolution;
};

constexpr int kOldAttributeSize = 20;

inline bool hasOldForm(int kind) {
  return kind == kKindFootprint || kind == kKindNet || kind == kKindConnection ||
         kind == kKindObstacle || kind == kKindAttribute;
}

/// Writes the old form of `record` to `old`.
void toOldForm(int kind, const void* record, const OldUnits& units, void* old);

/// The other way. Both leave name ids to the names that travel ahead.
void fromOldForm(int kind, const void* old, const OldUnits& units, void* record);
