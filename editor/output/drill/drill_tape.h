// Drill tapes: inches from the datum, with a decimal point.
#pragma once

#include "editor/output/jobs/output_files.h"

/// One for the plated holes, one for the others, and one for each via padstack that does not go
/// through the whole board. Throws a Refusal.
void addDrillTapes(OutputFiles& files);
