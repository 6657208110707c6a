// The datum of a board: where people count from.
#pragma once

/// Nothing moves with it, so the next merge takes no part for moved.
void setDatum(int x, int y);
