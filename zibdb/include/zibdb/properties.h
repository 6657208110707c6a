// Properties that components bring from the schematic.
#pragma once

/// The minor id of a property's attribute (kAttrPartField), from section SYMATTR of the settings.
/// Without one there "VALUE" has 3, "COMPHEIGHT" 121 and any other 0.
int SymAttrInt(const char* property);
