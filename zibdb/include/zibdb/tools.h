// Boxes, dialogs, file dialogs, other programs and cursors.
#pragma once

#include "records.h"
