// Reports and the file for the schematic.
#pragma once

void RptGenerate();
void RptBackAnnotate();
