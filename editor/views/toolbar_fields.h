// The fields of the toolbar, by the numbers under which they are written to.
#pragma once

enum ToolbarField { kFieldX = 1, kFieldY = 2, kFieldLayer = 3, kFieldGrid = 4 };
