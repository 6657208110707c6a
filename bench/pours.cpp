// Refills and paints the board files given as arguments and judges the result, or else made boards
// of two sizes with twenty pours. Times are processor time.
#include <sys/resource.h>

#include <cstdio>

#include "bench/support/editor_frame.h"
#include "bench/support/large_board.h"
#include "bench/support/timing.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/views/views.h"
#include "platform/script.h"
#include "tests/editor/pour/poured_copper.h"

namespace {

// A result other than 0 is noted in front of the line that the caller prints.
double refillSeconds() {
  return secondsOf([] {
    if (GeoRefillAll() != 0) std::printf("(incomplete) ");
  });
}

/// All of the board in the design window, with the fills at hand. The middle one of some tries.
double paintMilliseconds() {
  UWindowCreate(kDesignWindow, 0, 1);
  platform::WindowId const window = activeWindow();
  platform::maximiseWindow(window);
  platform::script::settle();
  WinGraph(cmd::kZoomAll);
  double seconds[5];
  for (double& one : seconds) {
    // Invalidating only asks for a repaint; settling carries it out, so both belong to the timed
    // part.
    one = secondsOf([&] {
      platform::invalidate(window);
      platform::script::settle();
    });
  }
  platform::destroyWindow(window);
  std::ranges::sort(seconds);
  // The third of five sorted times, so one slow or one lucky run does not count.
  return 1000 * seconds[std::size(seconds) / 2];
}

/// The copper of one layer, sampled at the crossings of a grid.
class Samples {
 public:
  // Marks the grid points that a stroke covers. Only points within the stroke's extents are tried,
  // cut to the grid, so strokes reaching beyond the board are harmless to the index.
  void add(const Figure& stroke) {
    const Extents box = stroke.extents();
    for (int row = std::max(rowOf(box.yMin), 0); row <= std::min(rowOf(box.yMax), kSide - 1);
         ++row) {
      const int last = std::min(columnOf(box.xMax), kSide - 1);
      for (int column = std::max(columnOf(box.xMin), 0); column <= last; ++column) {
        // For a vector of bool, `auto` gives a reference to the bit, not a copy, so the assignment
        // below changes copper_.
        auto sample = copper_[row * kSide + column];
        const Point p{board_.xMin + column * step_, board_.yMin + row * step_};
        // A gap of 0 to a point means that the stroke covers it. Points already marked are
        // skipped, which saves time and counts overlapping strokes once.
        if (!sample && gap(stroke, Figure::disc(p)) == 0) sample = true;
      }
    }
  }
  double squareInches() const {
    // Each marked point stands for a square of one grid step.
    const double side = step_ * board_.baseUnitInches;
    return double(std::count(copper_.begin(), copper_.end(), true)) * side * side;
  }

 private:
  static constexpr int kSide = 500;
  int columnOf(int x) const { return (x - board_.xMin) / step_; }
  int rowOf(int y) const { return (y - board_.yMin) / step_; }

  // A copy, and declared before step_, whose initialiser reads it; members are initialised in the
  // order of their declaration.
  const dbView board_ = boardHeader();
  // Adding 1 keeps the step above 0 and the whole board on the grid: an extent of 100000 gives
  // 201, and its far edge falls in column 497 of 500.
  const int step_ = std::max(board_.xMax - board_.xMin, board_.yMax - board_.yMin) / kSide + 1;
  std::vector<bool> copper_ = std::vector<bool>(kSide * kSide);
};

// Refills before anything else, because the painting, the strokes and their judgement all depend
// on the fills. A file that cannot be loaded adds 0 to the total.
double measureFile(const char* path) {
  if (!DbLoadExtended(path, 0)) return 0;
  const double seconds = refillSeconds();
  const double painting = paintMilliseconds();
  // A thousandth of an inch in base units: 100 if a unit is 0.00001 inch.
  const double mil = 0.001 / boardHeader().baseUnitInches;
  // Made after loading, since each element copies the board's extents. The extra element lets
  // layer numbers serve as the index.
  std::vector<Samples> layers(kMaxLayers + 1);
  int crowded = 0, count = 0;
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    // Only pours without an owner are judged.
    if (ObsGetPtr(id)->kind != kObsCopperPour || ObsGetPtr(id)->owner != 0) continue;
    const Strokes strokes = strokesOf(id);
    count += int(strokes.size());
    crowded += crowdedObjects(id, strokes, mil);
    for (const Figure& stroke : strokes) layers[ObsGetPtr(id)->layer].add(stroke);
  }
  double area = 0;
  for (const Samples& layer : layers) area += layer.squareInches();
  std::printf(
      "%s: %.3f s, painted in %.0f ms, %d strokes, %.3f square inches, %d too near, own check %s\n",
      path, seconds, painting, count, area, crowded, GeoPourDrc() ? "FAILS" : "passes");
  return seconds;
}

void measureLargeBoard(int scale) {
  makeLargeBoard(scale);
  // Has to come before the pours are added, as it is the time to compare with.
  const double barePainting = paintMilliseconds();
  pourLargeBoard();
  const double seconds = refillSeconds();
  rusage usage;
  // The peak of the whole process, so the figure for the second board cannot be below that of the
  // first.
  getrusage(RUSAGE_SELF, &usage);

  const ScratchConn edited;
  ConnGet(1, edited.get());
  // Written back unchanged, this still counts as an edit that the pours have to follow.
  ConnPut(1, edited.get());
  const double following = 1000 * secondsOf(GeoFollowBoard);
  std::printf(
      "%d connections, 20 pours: %.2f s, %ld MB; edit followed in %.0f ms, painted in %.0f ms "
      "(%.0f without pours)\n",
      boardHeader().connectionCount, seconds, usage.ru_maxrss / 1024, following,
      paintMilliseconds(), barePainting);
  std::fflush(stdout);
  DeleteActiveDatabase();
}

}  // namespace

int main(int count, char** argument) {
  openFrame();
  if (count > 1) {
    double seconds = 0;
    for (int i = 1; i < count; ++i) seconds += measureFile(argument[i]);
    std::printf("in all %.3f s\n", seconds);
    return 0;
  }
  for (const int scale : {1, 2}) measureLargeBoard(scale);
}
