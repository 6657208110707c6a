// Switch v: the editor opens a board, writes down what its pours and nets are like, and ends. Which
// of these a folder asks for is told by a marker file in it.
#include "editor/pour/pour.h"
#include "editor/shell/files/board_file.h"
#include "platform/files.h"
#include "zibdb.h"

namespace {

void checkPours() {
  GeoRefillAll();
  GeoPourDrcLog(CurrentBoardName);
}

void dumpPours() {
  GeoRefillAll();
  GeoDumpPours();
}

void dumpSubnets() {
  GeoRefillAll();
  GeoMinconDump("before.txt");
  TraceAllReconn();
  GeoRefillAll();
  GeoMinconDump("after.txt");
}

struct Run {
  const char* marker;
  void (*run)();
};
constexpr Run kRuns[] = {
    {"pourdrc.bat", checkPours}, {"poursort.bat", dumpPours}, {"domincon.bat", dumpSubnets}};

}  // namespace

void runRegression() {
  for (const Run& regression : kRuns)
    if (platform::fileExists(regression.marker)) return regression.run();
}
