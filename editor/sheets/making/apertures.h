// Apertures: the sizes that people see of them, and the dialog that changes them.
#pragma once

#include "zibdb/records.h"

enum ApertureKind : uint8_t { kApertureDraw = 1, kApertureFlash = 2 };
constexpr int kFirstDcode = 10, kLastDcode = 2001;

/// By which output is enlarged.
struct OutputScale {
  int multiplier = 1, divisor = 1;
};
inline OutputScale outputScale;

/// Outer and inner diameter of a thermal relief or an annulus, else width and height.
struct ApertureSizes {
  int first, second;
};
ApertureSizes sizesOf(const DbDcode& aperture, OutputScale scale = {});
int annularRing();  ///< by how much the inner diameter is the smaller

DbDcode apertureOf(int id);  ///< as the open edit has it
int highestAllowedDcode();
bool runApertureDialog();  ///< on the apertures of the open edit
