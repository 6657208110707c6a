// The spacing of copper obstacles and texts among themselves.
#pragma once

/// Of all those of the board or window. Each of two that are too close reports the other.
void checkDrawingSpacing();
