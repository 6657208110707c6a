// What people set for a board lies in its header.
#pragma once

#include "zibdb/records.h"

/// Writes a changed header; the board then has something to save, but a footprint has no settings
/// of its own. False when nothing differs.
bool storeSettings(dbView header);
