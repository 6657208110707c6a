// What all output has in common: fresh pours, the question before replacing, the word of a refusal.
#pragma once

#include <functional>

#include "editor/output/artwork/artwork.h"
#include "editor/output/jobs/output_files.h"

/// False when the work threw a Refusal; the person and the log have been told then.
bool unlessRefused(const std::function<void()>& work);

// Both throw a Refusal.
void refillForOutput();
bool writeOutput(const OutputFiles& files);  ///< false: the person wants to keep what is there
