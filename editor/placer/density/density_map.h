// How crowded the board is for routing: the copper that pads, tracks and vias need, each with the
// spacing around it, against the area that the enabled layers offer.
#pragma once

/// Takes the map up anew. 0: a person has interrupted it, and there is no map.
int DensityInit();
void DensityRelease();

/// How full the box around a point is, in percent, at most 500. Without a map all is empty.
int DensityAt(int x, int y, int width, int height);
