// Lists of what the board has, for a list of the current dialog, and the choice of a colour.
#pragma once

#include <cstdint>

int UDFillLayers(int id, int withGlobal);
int UDFillNets(int id);
int UDFillPadstacks(int id, int flags);  ///< 1 the ordinary ones, 2 those of test points

int UDColor(uint32_t* color, uint32_t* custom);  ///< 0 when none was chosen
