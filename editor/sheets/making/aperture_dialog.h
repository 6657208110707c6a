// The dialog of apertures.
#pragma once

bool runApertureDialog();  ///< on those of the open edit
int highestAllowedDcode();
