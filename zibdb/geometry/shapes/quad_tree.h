// An index over copper by place: what touches a rectangle, and what lies nearest a point.
//
// An item is stored in every leaf that its box touches, yet a question reports it once: of the
// leaves that hold it, only that with the lower left corner of what box and question have in
// common shows it. For this a leaf keeps its items in four chains, by whether they begin inside
// it, left of it, below it, or both.
//
// Storage comes from pools that last until QuadTreeFree; what is removed is used again.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

enum CopperKind : int16_t {
  kCopperFree = 0,  ///< never reported
  kCopperSegment = 1,
  kCopperArc = 2,
  kCopperPad = 4,
  kCopperVia = 5,
};

enum CopperFlag : uint32_t {
  kCopperQuadrants = 0x0F,  ///< of an arc, see quadrantsOf
  kCopperUpright = 0x10,
  kCopperLevel = 0x20,
  kCopperDeleted = 0x80000000,
};

struct CopperItem {
  int32_t xMin, xMax;
  int32_t x1, y1, x2, y2;  ///< two ends, or corners of the box; y1 <= y2 are its yMin and yMax
  int32_t xc, yc, radius;  ///< of an arc
  int32_t width;
  double intercept, slope;  ///< y = slope * x + intercept, for segments that are not upright
  int32_t owner;            ///< the caller's number for what the item stands for
  int32_t lastPass;         ///< the nearest-first search that reported it last
  CopperItem* nextFree;
  uint32_t flags;  ///< CopperFlag
  int16_t kind;    ///< CopperKind
};

constexpr size_t kQuadPoolBlock = 131008;

/// Hands out zeroed storage from large blocks and takes none of it back.
struct QuadPool {
  std::vector<std::unique_ptr<std::byte[]>> blocks;
  size_t used = kQuadPoolBlock;  ///< of the last block
};

struct QuadBucket {
  std::array<CopperItem*, 8> slot;  ///< null: empty
  QuadBucket* next;
  bool full;  ///< an add found no free slot here
};

struct Quad {
  std::array<QuadBucket*, 4> chain;  ///< of a leaf
  std::array<Quad*, 4> child;        ///< all four or none
  int32_t xMin, yMin, xMax, yMax;    ///< the maxima lie outside
};

struct QuadTree {
  Quad* root = nullptr;
  QuadPool quads, items, general;
  QuadBucket* freeBuckets = nullptr;
  CopperItem* freeItems = nullptr;
  int splitLimit = 0;  ///< leaves smaller than this grow instead of being split
  int xMin = 0, yMin = 0, xMax = 0, yMax = 0;
  int pass = 0;
};

/// An answer with a low byte other than 0 ends the search.
using QuadVisitor = std::function<int(CopperItem* item)>;
/// Without an item: -1 before the search, the next ring's number after each ring, 0 at the end.
using QuadNearVisitor = std::function<int(CopperItem* item, int ring, double squaredRadius)>;

Quad* QuadTreeInit(QuadTree* tree, int minSide, int xMin, int yMin, int xMax, int yMax);
void QuadTreeFree(QuadTree* tree);
void* QuadPoolAlloc(QuadPool* pool, int count, int size);  ///< null beyond a block
CopperItem* QuadNewItem(QuadTree* tree);

/// Clips the item to the tree; what has nothing inside is freed. Null when memory ran out.
Quad* QuadAdd(QuadTree* tree, CopperItem* item);
Quad* QuadAddCopy(QuadTree* tree, const CopperItem* item);
void QuadFreeItem(QuadTree* tree, CopperItem* item);
void QuadRemove(QuadTree* tree, CopperItem* item);
void QuadRemoveOwner(QuadTree* tree, int owner, int withPads);

// Searches return 1 when the visitor ended them. Rectangles include their edges.
int QuadSearch(QuadTree* tree, Quad* quad, int xMin, int yMin, int xMax, int yMax,
               const QuadVisitor& visit);
int QuadSearchAll(QuadTree* tree, Quad* quad, int xMin, int yMin, int xMax, int yMax,
                  const QuadVisitor& visit);  ///< deleted items too
int QuadScan(QuadTree* tree, int xMin, int yMin, int xMax, int yMax, const QuadVisitor& visit);
int QuadVisit(QuadTree* tree, Quad* quad, const QuadVisitor& visit);
/// In square rings of growing size; `range` 0 or less: over the whole tree.
int QuadNearSearch(QuadTree* tree, int x, int y, int range, const QuadNearVisitor& visit);
void QuadDump(QuadTree* tree, Quad* quad);

/// The quadrants about a centre that a point lies in: 1 right above, 2 left above, 4 left below,
/// 8 right below. Close to an axis it lies in those on both sides.
int quadrantsOf(int x, int y, int xc, int yc);
