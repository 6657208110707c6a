// What the post-process sheet opens.
#pragma once

#include <vector>

#include "zibdb/records.h"

/// The dialog of one job, or of what several can share. False: cancelled.
bool editJobs(std::vector<DbReport>& jobs);

/// The design window shows what this job shows; asked again for the same job, the board once more.
void togglePreview(int job);
