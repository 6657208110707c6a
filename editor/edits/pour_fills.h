// Fills of copper that the open edit makes stale. They are made anew when they are next drawn.
#pragma once

// Both drop those that the edit touches; 1 when there was one.
int ObsAltInvalidatePours();              ///< of its obstacles, by their shape
int AltInvalidatePours(int withSubnets);  ///< of its obstacles and components

/// When the open edit holds a pour: 1 deletes its markers before a commit, 0 draws them after it.
void pourMarkersRefresh(int mode);
