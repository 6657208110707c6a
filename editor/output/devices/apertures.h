// Apertures, and the sizes that people and lists see of them.
#pragma once

#include <string>
#include <vector>

#include "editor/output/output.h"

enum ApertureKind : uint8_t { kApertureDraw = 1, kApertureFlash = 2 };
constexpr int kFirstDcode = 10, kLastDcode = 2001;

/// Outer and inner diameter of a thermal relief or an annulus, else width and height.
struct ApertureSizes {
  int first, second;
};
ApertureSizes sizesOf(const DbDcode& aperture, PostProcessScale scale = {});
int annularRing();  ///< by how much the inner diameter is the smaller

DbDcode apertureOf(int id);  ///< as the open edit has it
std::vector<DbDcode> aperturesOfBoard();

std::string apertureListText(const std::vector<DbDcode>& apertures);
