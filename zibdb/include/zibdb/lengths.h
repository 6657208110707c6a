// Lengths as people mean them, in the base units of the active board.
//
// A base unit is as long as the board says: a number of them that is written into the code is one
// length on a board in inches and another on a metric one.
#pragma once

#include "zibdb/records.h"

int lengthOfInches(double inches);  ///< rounded
int usualLength(double inches);     ///< on a metric board a round one near it: 8 mils are 0.2 mm

/// What people make begins with this: DbDefault, with lengths that are usual on the active board.
void newRecord(int kind, void* record, int id);

/// Multiplies every length that the record holds.
void scaleRecord(int kind, void* record, double factor);

/// What a board counts in.
struct BoardUnit {
  double inches;   ///< of a base unit
  int resolution;  ///< base units per display unit
  bool isMetric;
};
BoardUnit unitOf(const dbView& header);
bool isSameUnit(const BoardUnit& a, const BoardUnit& b);

/// Scales the active board to that unit. Grids go to an even number of base units, and to the round
/// value that they had before an earlier conversion.
void convertToUnit(const BoardUnit& unit);
