// Stands in for the reports until they are built.
#include "editor/reports/reports.h"
#include "editor/shell/unbuilt.h"

namespace {
const UnbuiltCommands commands{30342, 29696};
}

void RptGenerate() {}
void RptBackAnnotate() {}
