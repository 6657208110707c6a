// Stands in for the design checks until they are built: nothing is checked and nothing marked.
#include "editor/checks/checks.h"
#include "editor/shell/unbuilt.h"

namespace {
const UnbuiltCommands commands{29628, 29654, 29656, 29658, 29692, 30178, 30244, 30246, 30284,
                               30286, 30288, 30294, 30298, 30656, 30958, 30962, 30964};
}

int drcAfterEdit(int, int) { return 0; }
int countDrcMarkers(int) { return 0; }
