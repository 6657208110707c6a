// Output jobs: the entries of the post-process sheet. Each names a file, a device, a placement and
// the colour rules that say what it shows.
#pragma once

#include <span>

#include "zibdb/records.h"

enum JobFlag : int16_t { kJobEnabled = 1, kJobNotShifted = 2, kJobMirrored = 4 };

constexpr char kExtendedGerber[] = "EXTENDED GERBER", kGerber[] = "GERBER", kDxf[] = "DXF",
               kPrint[] = "PRINT";
constexpr const char* kDevices[] = {kExtendedGerber, kGerber, kDxf, kPrint};
constexpr char kGerberEnding[] = ".GBR", kDxfEnding[] = ".DXF";

inline std::span<const DbColor> rulesOf(const DbReport& job) {
  return {job.layer + 1, size_t(job.layerCount)};
}

void makeOwn(DbReport& job);  ///< a person has chosen it: it does not count as a default job

DbColor* firstLayerRow(DbReport& job);  ///< that shows one certain layer, null when there is none

/// One layer without the board's outline, or for layer 0 the outline alone.
DbReport jobForLayer(int layer);

/// Copper, the mask or paste of some pad, or a silkscreen with something on it: a board cannot be
/// made without its plot.
bool isMadeFrom(int layer);
bool isShown(int layer);  ///< by some job, even by one that is switched off

bool showsLayer(const DbReport& job, int layer);
void setLayerShown(DbReport& job, int layer, bool shown);
bool showsOutline(const DbReport& job);
void setOutlineShown(DbReport& job, bool shown);
