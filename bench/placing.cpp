// Measures automatic placement by the standard strategy, on heaps of 300 and 1,000 parts, and a
// step of a drag with its ratsnest. The times are processor time.
#include <sys/resource.h>

#include <cmath>
#include <cstdio>
#include <filesystem>

#include "bench/support/timing.h"
#include "editor/placer/placer.h"
#include "editor/shell/dispatch/modes.h"
#include "editor/shell/frame/frame.h"
#include "platform/files.h"
#include "platform/script.h"
#include "support/parts.h"

namespace {

// Prints the time beside its limit and tells whether it was kept; exactly the limit still passes.
template <class Act>
bool isWithin(const char* what, double seconds, Act act) {
  const double taken = secondsOf(act);
  std::printf("  %-34s %9.4f s of %g\n", what, taken, seconds);
  return taken <= seconds;
}

bool measure(int parts, double seconds) {
  // The side grows with the root of the number, so each part has the same room: 300 parts get a
  // side of 9526, 1000 parts one of 17392.
  const int side = int(std::sqrt(parts) * 550);
  PartsBoard board(side, side);
  board.heap(parts);
  char path[kPathSize];
  if (!SwFindFile("standard.sf", path) || !DbLoadExtended(path, 1)) return false;
  std::printf("%d parts\n", parts);
  // The batch runs as a chain of steps: Mode.busy is the next one to call, and null when the
  // strategy has finished.
  bool isInTime = isWithin("all passes", seconds, [] {
    for (UpStartBatch(); Mode.busy;) Mode.busy();
  });
  // Being fast is not enough: a placement that the check objects to fails too.
  isInTime &= CheckPlace(1) == 0;

  // Indexed by part number, so element 0 is spare and parts 1 to 30 are dragged.
  Selection dragged(parts + 1);
  std::fill_n(dragged.begin() + 1, 30, 1);
  PairSelect(dragged);
  const Scratch<PairList> lines;
  // 0.016 s is about one frame at 60 Hz. The measurement stands before `isInTime`, so it also runs
  // when placing has failed already.
  return isWithin("ratsnest of 30 dragged parts", 0.016,
                  [&] {
                    PairDrag({600, 600}, {600, 600}, true, lines.get());
                  }) &&
         isInTime;
}

}  // namespace

int main() {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  // The last 0 keeps a value that is already set, so the run can be watched on a real screen.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  std::filesystem::current_path(platform::privateFolder());  // backups and passes go with it
  platform::script::begin();
  ParseArgs("-e");
  if (!InitFrame(1)) return 1;
  // A single & evaluates both sides, so both sizes are measured even if one is too slow.
  const bool isInTime = measure(300, 20) & measure(1000, 120);
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  // Linux gives this peak in kilobytes. It is only printed and does not affect the exit code.
  std::printf("most memory: %ld MB of 200\n", usage.ru_maxrss / 1024);
  return isInTime ? 0 : 1;
}
