// A dimension is a group of obstacles and one text, whose names differ in their last letter.
#pragma once

#include <string>

#include "zibdb/numbers.h"

/// Where beside the board a dimension lies, as on a telephone's keys. Above and below measure x.
enum Zone : int { kAnyZone = 0, kAbove = 2, kLeft = 4, kRight = 6, kBelow = 8 };

constexpr double kDimensionLine = 0.01, kDimensionText = 0.075;  ///< inches, until a person chooses

std::string dimFreeName();
// Both put new records into the open edit.
void dimBuildRelative(const std::string& name, Point start, Point end, int angle);
void dimBuildAbsolute(const std::string& name, Point at, Zone zone);

bool dimPropertiesDialog();
void dimSaveModes();
