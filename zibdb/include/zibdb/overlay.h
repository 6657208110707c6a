// The undo overlay: every edit passes through it.
#pragma once

#include "records.h"
