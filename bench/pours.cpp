// Refills the board files given as arguments and judges the result, or else made boards of two
// sizes with twenty pours. Times are processor time.
#include <sys/resource.h>

#include <cstdio>
#include <ctime>

#include "bench/support/large_board.h"
#include "tests/editor/pour/poured_copper.h"

namespace {

double refillSeconds() {
  const std::clock_t start = std::clock();
  if (GeoRefillAll() != 0) std::printf("(incomplete) ");
  return double(std::clock() - start) / CLOCKS_PER_SEC;
}

/// The copper of one layer, sampled at the crossings of a grid.
class Samples {
 public:
  void add(const Figure& stroke) {
    const Extents box = stroke.extents();
    for (int row = std::max(rowOf(box.yMin), 0); row <= std::min(rowOf(box.yMax), kSide - 1);
         ++row) {
      const int last = std::min(columnOf(box.xMax), kSide - 1);
      for (int column = std::max(columnOf(box.xMin), 0); column <= last; ++column) {
        auto sample = copper_[row * kSide + column];
        const Point p{board_.xMin + column * step_, board_.yMin + row * step_};
        if (!sample && gap(stroke, Figure::disc(p)) == 0) sample = true;
      }
    }
  }
  double squareInches() const {
    const double side = step_ * board_.baseUnitInches;
    return double(std::count(copper_.begin(), copper_.end(), true)) * side * side;
  }

 private:
  static constexpr int kSide = 500;
  int columnOf(int x) const { return (x - board_.xMin) / step_; }
  int rowOf(int y) const { return (y - board_.yMin) / step_; }

  const dbView board_ = boardHeader();
  const int step_ = std::max(board_.xMax - board_.xMin, board_.yMax - board_.yMin) / kSide + 1;
  std::vector<bool> copper_ = std::vector<bool>(kSide * kSide);
};

double measureFile(const char* path) {
  if (!DbLoadExtended(path, 0)) return 0;
  const double seconds = refillSeconds();
  const double mil = 0.001 / boardHeader().baseUnitInches;
  std::vector<Samples> layers(kMaxLayers + 1);
  int crowded = 0, count = 0;
  for (int id = 1; id <= boardHeader().obstacleCount; ++id) {
    if (ObsGetPtr(id)->kind != kObsCopperPour || ObsGetPtr(id)->owner != 0) continue;
    const Strokes strokes = strokesOf(id);
    count += int(strokes.size());
    crowded += crowdedObjects(id, strokes, mil);
    for (const Figure& stroke : strokes) layers[ObsGetPtr(id)->layer].add(stroke);
  }
  double area = 0;
  for (const Samples& layer : layers) area += layer.squareInches();
  std::printf("%s: %.3f s, %d strokes, %.3f square inches, %d too near, own check %s\n", path,
              seconds, count, area, crowded, GeoPourDrc() ? "FAILS" : "passes");
  return seconds;
}

/// Ten strips on either side, over so much of the large board's height.
double measureLargeBoard(double share) {
  constexpr int kStrips = 10, kStroke = 1200;
  makeLargeBoard();
  DbCalcMinMax();
  const dbView board = boardHeader();
  const int width = (board.xMax - board.xMin) / kStrips;
  const int top = board.yMin + int((board.yMax - board.yMin) * share);
  for (int i = 0; i < 2 * kStrips; ++i) {
    const ScratchObs pour;
    const int id = ObsCreate(), left = board.xMin + i / 2 * width, right = left + width - 1;
    DbDefault(kKindObstacle, pour.get(), id);
    pour->kind = kObsCopperPour;
    pour->fill = kFillSolid;
    pour->layer = uint8_t(1 + i % 2);
    pour->net = ConnGetPtr(1 + i / 2 * 40)->net;
    pour->width = pour->clearance = kStroke;
    for (const Point p : {Point{left, board.yMin}, {right, board.yMin}, {right, top}, {left, top}})
      moveTo(pour->corner[pour->cornerCount++] = {}, p);
    ObsPut(id, pour.get());
  }
  return refillSeconds();
}

}  // namespace

int main(int count, char** argument) {
  if (!DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench")) return 1;
  char font[kPathSize];
  if (SwFindFile("Vantry.fnt", font)) FontInit(font);
  if (count > 1) {
    double seconds = 0;
    for (int i = 1; i < count; ++i) seconds += measureFile(argument[i]);
    std::printf("in all %.3f s\n", seconds);
    return 0;
  }
  const double half = measureLargeBoard(0.5);
  DeleteActiveDatabase();
  const double whole = measureLargeBoard(1);
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  std::printf("16,000 connections, 20 pours: %.2f s, %ld MB; half of it poured: %.2f s\n", whole,
              usage.ru_maxrss / 1024, half);
}
