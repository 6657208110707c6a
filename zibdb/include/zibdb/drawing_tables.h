// Layers, padstacks, packages, texts, obstacles, markers, rules and reports.
#pragma once

#include "records.h"
