// A square is centred on a crossing of grid lines and has room for four entries. The rare one that
// needs more keeps the rest in a table beside the map, so no entry is ever dropped. Entries keep
// the order in which they came; with the order of the squares that decides what is pushed first.
#include "editor/router/maze/object_map.h"

#include <array>
#include <memory>
#include <unordered_map>
#include <utility>

#include "editor/clearances/object_list.h"
#include "editor/router/maze/copper_marks.h"
#include "editor/router/maze/map_parts.h"

namespace {

using Square = std::array<int16_t, 4>;
constexpr int16_t kMore = -1;  ///< in the last slot: the fourth and later ones are in `crowded`

// Keeps the squares of all mapped layers in one range of indices: a block for each layer, row by
// row within it. A square fills from its first slot, so a 0 there means that it is empty, and the
// first 0 ends its entries. Indices from indexOf() hold until the next clear().
class ObjectMap {
 public:
  int columns = 0, rows = 0;

  // The maze must have its size and layers by now. With 10 columns and 5 rows, the second layer in
  // maze.copperLayers starts at index 50. Runs that exist already are zeroed and used again.
  void clear() {
    columns = maze.siteColumns();
    rows = maze.siteRows();
    dropLayers();
    int count = 0;
    for (const int layer : maze.copperLayers) firstOf_[layer] = columns * rows * count++;
    size_ = columns * rows * count;
    // One more than the full runs, for the remainder: 1000 squares need 1000 / 512 + 1 = 2.
    runs_.resize(size_ / kRun + 1);
    for (const std::unique_ptr<Run>& run : runs_)
      if (run) run->fill({});
    crowded_.clear();
  }

  // Without a first index no layer passes has(), so forLayers skips them all, though the runs keep
  // their memory.
  void dropLayers() { std::ranges::fill(firstOf_, -1); }
  // The size is tested too because firstOf_ starts as zeros, which would pass for mapped layers
  // before the first clear().
  bool has(int layer) const { return size_ > 0 && firstOf_[layer] >= 0; }
  // Checks nothing: the layer must pass has(), and column and row must lie in the map.
  int indexOf(int column, int row, int layer) const {
    return firstOf_[layer] + row * columns + column;
  }
  int size() const { return size_; }
  bool isEmpty(int index) const { return squareAt(index)[0] == 0; }

  // The visitor must not change this square, since the loops run over the stored slots and the
  // stored list themselves.
  template <class Visit>
  void forEntries(int index, Visit visit) const {
    for (const int16_t entry : squareAt(index)) {
      if (entry == 0) return;
      if (entry != kMore) {
        visit(entry);
        continue;
      }
      for (const int16_t further : crowded_.at(index)) visit(further);
    }
  }

  // An entry that is there already changes nothing. With 5, 6, 7, 8 in the slots, adding 9 moves 8
  // to the table, puts kMore in its place and appends 9, so that a visit still gives 5, 6, 7, 8,
  // 9.
  void add(int index, int16_t entry) {
    Square& square = squareToChange(index);
    for (int16_t& slot : square) {
      if (slot == 0) slot = entry;
      // Also true for a slot filled just above, so one test ends both cases.
      if (slot == entry) return;
    }
    ObjList& further = crowded_[index];
    if (square.back() != kMore) further = {std::exchange(square.back(), kMore)};
    if (std::ranges::find(further, entry) == further.end()) further.push_back(entry);
  }

  /// Whether any was removed.
  template <class Chosen>
  bool removeIf(int index, Chosen isChosen) {
    // Leaves before squareToChange, which would give an empty run its memory.
    if (isEmpty(index)) return false;
    Square& square = squareToChange(index);
    kept_.clear();
    bool removed = false;
    forEntries(index, [&](int16_t entry) {
      isChosen(entry) ? void(removed = true) : kept_.push_back(entry);
    });
    if (!removed) return false;
    if (square.back() == kMore) crowded_.erase(index);
    square = {};
    // Those kept move up in their old order: 5, 6, 7 with 8, 9 in the table, less 6, becomes 5, 7,
    // 8, 9 and needs no table.
    for (const int16_t entry : kept_) add(index, entry);
    return true;
  }

 private:
  /// Most of a map is empty: a run of squares gets its memory with its first entry.
  static constexpr unsigned kRun = 512;
  using Run = std::array<Square, kRun>;

  // A run without memory reads as empty squares, so looking never allocates.
  const Square& squareAt(unsigned index) const {
    static constexpr Square kEmpty{};
    const Run* const run = runs_[index / kRun].get();
    return run ? (*run)[index % kRun] : kEmpty;
  }
  Square& squareToChange(unsigned index) {
    std::unique_ptr<Run>& run = runs_[index / kRun];
    // make_unique zeroes the new run, which makes its squares empty.
    if (!run) run = std::make_unique<Run>();
    return (*run)[index % kRun];
  }

  int firstOf_[kMaxLayers + 1] = {};
  int size_ = 0;
  std::vector<std::unique_ptr<Run>> runs_;
  // Has a list for just those squares whose last slot is kMore.
  std::unordered_map<int, ObjList> crowded_;
  ObjList kept_;
};
ObjectMap objectMap;

/// A box, or the band along a slanted segment, grown by a margin: for each row of squares that it
/// touches, a run of columns.
class Outline {
 public:
  // The end with the lower y comes first, as narrow() needs for its clamp. Level and upright
  // segments fill their box, so only slanted ones are narrowed, and their slope never divides by
  // zero.
  Outline(Point a, Point b, int margin, bool isSegment)
      : a_(fromMapCorner(a)), b_(fromMapCorner(b)), margin_(margin) {
    if (a_.y > b_.y) std::swap(a_, b_);
    isBand_ = isSegment && a_.x != b_.x && a_.y != b_.y;
    squares_ = {{lowSquare(std::min(a_.x, b_.x)), lowSquare(a_.y)},
                {highSquare(std::max(a_.x, b_.x)), highSquare(b_.y)}};
  }

  // Looks at the squares before they are clipped to the map. The outermost row or column already
  // counts as the edge.
  bool reachesEdge() const {
    return squares_.low.x <= 0 || squares_.low.y <= 0 || squares_.high.x >= objectMap.columns - 1 ||
           squares_.high.y >= objectMap.rows - 1;
  }

  /// Calls `visit(index, column, row)` for its squares in the map.
  template <class Visit>
  void forSquares(int layer, Visit visit) const {
    const CellBox box = squares_.within({{0, 0}, {objectMap.columns - 1, objectMap.rows - 1}});
    for (int row = box.low.y; row <= box.high.y; ++row) {
      int first = box.low.x, last = box.high.x;
      if (isBand_) narrow(row, first, last);
      const int start = objectMap.indexOf(0, row, layer);
      for (int column = first; column <= last; ++column) visit(start + column, column, row);
    }
  }

 private:
  // A coordinate on the line between two squares belongs to both. With a grid of 10 and no margin,
  // 15 gives square 1 here and square 2 from highSquare.
  int lowSquare(int64_t edge) const {
    return floorDivided(edge - margin_ + UrState.grid / 2 - 1, UrState.grid);
  }
  int highSquare(int64_t edge) const {
    return floorDivided(edge + margin_ + UrState.grid / 2, UrState.grid);
  }

  // Follows the centre line through the height of the row, widened by the margin, and keeps the
  // columns it passes. From (0, 0) to (100, 100) with a grid of 10 and no margin, row 5 looks at y
  // from 44 to 56 and keeps columns 4 to 6 of 0 to 10.
  void narrow(int row, int& first, int& last) const {
    const double slope = (double{1} * b_.x - a_.x) / (double{1} * b_.y - a_.y);
    const auto xAt = [&](double y) {
      // The clamp stops the line at its ends, so the band does not run on past them.
      return a_.x + slope * (std::clamp<double>(y, a_.y, b_.y) - a_.y);
    };
    const double centre = double{1} * row * UrState.grid, reach = UrState.grid / 2 + 1.0 + margin_;
    const double below = xAt(centre - reach), above = xAt(centre + reach);
    // The extra 1 here and below makes up for the fraction that the cast cuts off.
    first = std::max(first, lowSquare(int64_t(std::min(below, above)) - 1));
    last = std::min(last, highSquare(int64_t(std::max(below, above)) + 1));
  }

  Point a_, b_;
  int margin_;
  bool isBand_;
  CellBox squares_;
};

template <class Visit>
void forLayers(int layer, Visit visit) {
  // Visitors can use indexOf() without a check, for a layer that is not in the map is passed over
  // here.
  if (layer != 0) {
    if (objectMap.has(layer)) visit(layer);
    return;
  }
  for (const int each : maze.copperLayers)
    if (objectMap.has(each)) visit(each);
}

// Each gather has a number, and listedIn tells which gather last listed an entry, so a new one
// need not clear the table. When the number wraps to 0, the table is reset and counting goes on
// from 1. The table is shared by all calls, so two gathers must not run at once.
void gather(const Outline& outline, int layer, ObjList& list) {
  static std::array<uint32_t, INT16_MAX + 1> listedIn{};
  static uint32_t thisGather = 0;
  if (++thisGather == 0) listedIn.fill(thisGather++);
  // What the caller has listed already is stamped first, so it is not added again.
  for (const int16_t entry : list) listedIn[entry] = thisGather;
  const auto take = [&](int16_t entry) {
    if (std::exchange(listedIn[entry], thisGather) != thisGather) list.push_back(entry);
  };
  forLayers(layer, [&](int each) {
    if (outline.reachesEdge()) take(kMapEdgeIndex);
    outline.forSquares(each, [&](int index, int, int) { objectMap.forEntries(index, take); });
  });
}

void ObjMapAddRect(int entry, const Outline& outline, int layer) {
  outline.forSquares(layer, [&](int index, int, int) { objectMap.add(index, int16_t(entry)); });
}

/// The maze does not know whose copper a cell holds: it is free again when its square is empty.
void ObjMapRemoveRect(int entry, const Outline& outline, int layer) {
  outline.forSquares(layer, [&](int index, int column, int row) {
    // A square that did not hold the entry is left alone, and so are its cells.
    if (!objectMap.removeIf(index, [entry](int other) { return other == entry; })) return;
    // There are two cells to a grid step: square (3, 4) has its centre at cell (6, 8).
    const Cell centre{2 * column, 2 * row};
    if (objectMap.isEmpty(index)) MazeClearRect(CellBox{centre, centre}.grown(1), layer);
  });
}

struct ArcBox {
  explicit ArcBox(const GeoArc& arc) { DistArcExtent(&arc, &low.x, &low.y, &high.x, &high.y); }
  Point low, high;
};

}  // namespace

void ObjMapClear() { objectMap.clear(); }

// Keeping the memory only unmaps the layers, and the next ObjMapClear uses the runs again.
// Otherwise a new, empty map takes the place of the old one.
void ObjMapFree(bool keepsMemory) { keepsMemory ? objectMap.dropLayers() : void(objectMap = {}); }

void ObjMapRemoveConnections() {
  // Kinds are looked up in the display list, so it must still be the one from which the map was
  // made.
  for (int index = 0; index < objectMap.size(); ++index)
    objectMap.removeIf(index, [](int entry) { return UrObj(entry).kind == kConnectionEntry; });
}

void ObjMapGatherSeg(Point a, Point b, int layer, int margin, ObjList& list) {
  gather({a, b, margin, true}, layer, list);
}

void ObjMapGatherBox(Point corner, Point opposite, int layer, int margin, ObjList& list) {
  gather({corner, opposite, margin, false}, layer, list);
}

// Takes the whole box around the arc, so the list may hold entries that the arc itself does not
// come near.
void ObjMapGatherArc(const GeoArc& arc, int layer, int margin, ObjList& list) {
  const ArcBox box(arc);
  ObjMapGatherBox(box.low, box.high, layer, margin, list);
}

void ObjMapGetBlock(Point p, int layer, ObjList& list) {
  list.clear();
  ObjMapGatherBox(p, p, layer, 0, list);
}

// To erase, pass the same ends, layer and width as when marking: the squares are found from the
// shape, not from the entry.
void ObjMapMarkSeg(int entry, Point a, Point b, int layer, int halfWidth, MarkMode mode) {
  const Outline outline(a, b, halfWidth, true);
  forLayers(layer, [&](int each) {
    if (mode == kMarkErase) return ObjMapRemoveRect(entry, outline, each);
    MazeMarkSeg(a, b, each, halfWidth, mode == kMarkRippable, UrObj(entry).net);
    ObjMapAddRect(entry, outline, each);
  });
}

// Fixed and rippable come out the same here, since MazeMarkBox is not told the mode.
void ObjMapMarkBox(int entry, Point corner, Point opposite, int layer, int margin, MarkMode mode) {
  const Outline outline(corner, opposite, margin, false);
  forLayers(layer, [&](int each) {
    if (mode == kMarkErase) return ObjMapRemoveRect(entry, outline, each);
    MazeMarkBox(corner, opposite, each, margin, UrObj(entry).net);
    ObjMapAddRect(entry, outline, each);
  });
}

// Does not go through forLayers, so the layer must be one in the map, and 0 does not stand for
// all. The object map takes the box of the figure, the maze its true outline.
void ObjMapMarkFigure(int entry, const Figure& figure, int layer, MarkMode mode) {
  const Extents box = figure.extents();
  const Outline outline({box.xMin, box.yMin}, {box.xMax, box.yMax}, 0, false);
  if (mode == kMarkErase) return ObjMapRemoveRect(entry, outline, layer);
  MazeMarkFigure(figure, layer, UrObj(entry).net);
  ObjMapAddRect(entry, outline, layer);
}

void ObjMapMarkArc(int entry, const GeoArc& arc, int layer, int halfWidth, MarkMode mode) {
  const ArcBox box(arc);
  ObjMapMarkBox(entry, box.low, box.high, layer, halfWidth, mode);
}
