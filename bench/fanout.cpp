// Fans out the board files given as arguments with the usual settings, and tells how many pads got
// no via. With --save FOLDER the boards are written there.
#include <cstdio>
#include <filesystem>
#include <string>

#include "bench/support/timing.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/markers.h"
#include "editor/dialogs/fanout/dispersion.h"
#include "editor/shell/files/board_environment.h"
#include "zibdb.h"

namespace {

void useUsualSettings() {
  constexpr double kDistanceInches = 0.3;
  FanoutSettings settings{};
  settings.plane.on = settings.plane.lock = true;
  settings.signal.on = settings.signal.shareVias = true;
  settings.inside = settings.outside = true;
  settings.distance = rounded(kDistanceInches / boardHeader().baseUnitInches);
  settings.via = 1;
  storeFanoutSettings(settings);
}

/// How many pads got a marker.
int fanOutBoard() {
  const IndexedBoard board;
  CheckClearErrors(board, 1);
  useUsualSettings();
  dialogs::Dispersion().run(dialogs::fanoutRank());
  return boardHeader().errorCount;
}

}  // namespace

int main(int count, char** arguments) {
  DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench");
  loadStrokeFont();
  std::filesystem::path folder;
  int allFailed = 0;
  for (int i = 1; i < count; ++i) {
    if (arguments[i] == std::string("--save") && i + 1 < count) {
      folder = arguments[++i];
    } else if (DbLoadExtended(arguments[i], 0)) {
      const std::filesystem::path name = std::filesystem::path(arguments[i]).filename();
      int failed = 0;
      const double seconds = secondsOf([&] { failed = fanOutBoard(); });
      std::printf("%-24s %4d pads without a via, %.2f s\n", name.c_str(), failed, seconds);
      allFailed += failed;
      if (!folder.empty()) DbSave((folder / name).c_str(), 0);
      DeleteActiveDatabase();
    }
  }
  std::printf("%d pads without a via in all\n", allFailed);
}
