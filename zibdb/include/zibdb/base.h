// Start-up, memory, numbered heaps, error reports, switches and messages.
#pragma once

#include "records.h"
