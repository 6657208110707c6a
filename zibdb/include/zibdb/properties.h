// Properties that components bring from the schematic.
#pragma once

#include <string>

/// The minor id of a property's attribute (kAttrPartField), from section SYMATTR of the settings.
/// Without one there "VALUE" has 3, "COMPHEIGHT" 121 and any other 0.
int SymAttrInt(const char* property);

// Heights are properties in millimetres or in mils, as the linked schematic has them, else as the
// board counts.
double heightUnit();  ///< inches
std::string heightText(int height);
bool isHeight(int size);  ///< the least width that an obstacle can have is none
