// Turns the pieces of track on jumper layers into jumper components. All of it works in the open
// edit; only the components' copies of their footprints go to the table at once.
#pragma once

void deleteJumperMarkers();  ///< those that the last conversion has left
void createJumpers();        ///< by the jumper settings of the layers
