// Stands in for the reports until they are built.
#include "editor/reports/reports.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/unbuilt.h"

namespace {
const UnbuiltCommands commands{cmd::kReports, cmd::kBackAnnotate};
}

void RptGenerate() {}
void RptBackAnnotate() {}
