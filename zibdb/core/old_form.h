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

/// Writes the old form of `record` to `old`. Other kinds are copied as they are.
void toOldForm(int kind, const void* record, const OldUnits& units, void* old);

/// The other way; returns the length of the record in the current form. Both leave name ids to
/// the names that travel ahead.
int fromOldForm(int kind, const void* old, int length, const OldUnits& units, void* record);
