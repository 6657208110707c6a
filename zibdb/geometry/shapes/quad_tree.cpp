// Storing copper in the tree and taking it out.
#include "zibdb/geometry/shapes/quad_tree.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "zibdb/geometry/shapes/quad_clip.h"
#include "zibdb/geometry/shapes/quad_walk.h"
#include "zibdb/numbers.h"

namespace {

/// A smaller quad can have a child as large as itself.
constexpr int kSmallestSplit = 5;

// Bit 1 stands for beginning left of the leaf, bit 2 for beginning below it. In a leaf from
// (100,100) an item from (80,120) goes to chain 1, one from (80,90) to chain 3. The same item can
// be in different chains of different leaves.
int chainOf(const Quad& leaf, const CopperItem& item) {
  return (item.xMin < leaf.xMin ? 1 : 0) | (item.y1 < leaf.yMin ? 2 : 0);
}

QuadBucket* newBucket(QuadTree& tree) {
  QuadBucket* bucket = tree.freeBuckets;
  if (bucket) {
    // The link is read before the bucket is cleared, or the rest of the free list would be lost.
    tree.freeBuckets = bucket->next;
    *bucket = {};
    return bucket;
  }
  return static_cast<QuadBucket*>(QuadPoolAlloc(&tree.quads, 1, sizeof(QuadBucket)));
}

Quad* newQuad(QuadTree& tree, int xMin, int yMin, int xMax, int yMax) {
  // Zeroed storage makes the new quad an empty leaf: no chains and no children.
  auto* quad = static_cast<Quad*>(QuadPoolAlloc(&tree.quads, 1, sizeof(Quad)));
  if (!quad) return nullptr;
  quad->xMin = xMin, quad->yMin = yMin, quad->xMax = xMax, quad->yMax = yMax;
  return quad;
}

bool addTo(QuadTree& tree, Quad& quad, CopperItem* item);

bool addToChildren(QuadTree& tree, Quad& quad, CopperItem* item) {
  bool stored = true;
  for (Quad* child : quad.child) {
    // A failure in one child does not keep the item from the others, so after false it may be
    // stored in some leaves.
    if (meetsBox(*child, *item)) stored &= addTo(tree, *child, item);
  }
  return stored;
}

/// Nothing changes in the leaf when there is no memory for its children.
bool split(QuadTree& tree, Quad& leaf) {
  const int xc = middle(leaf.xMin, leaf.xMax);
  const int yc = middle(leaf.yMin, leaf.yMax);
  const std::array<Quad*, 4> children = {
      newQuad(tree, leaf.xMin, leaf.yMin, xc, yc), newQuad(tree, xc, leaf.yMin, leaf.xMax, yc),
      newQuad(tree, leaf.xMin, yc, xc, leaf.yMax), newQuad(tree, xc, yc, leaf.xMax, leaf.yMax)};
  for (const Quad* child : children) {
    if (!child) return false;
  }
  // The children must be in place first, since addToChildren reads them from the leaf.
  leaf.child = children;
  for (QuadBucket*& chain : leaf.chain) {
    while (QuadBucket* bucket = chain) {
      for (CopperItem* item : bucket->slot) {
        if (item) addToChildren(tree, leaf, item);
      }
      chain = bucket->next;
      // The bucket is free only now that its items have moved on; the next ones moved may already
      // use it again.
      bucket->next = tree.freeBuckets;
      tree.freeBuckets = bucket;
    }
  }
  return true;
}

bool mayBeSplit(const QuadTree& tree, const Quad& leaf) {
  const int64_t side = std::max(int64_t{leaf.xMax} - leaf.xMin, int64_t{leaf.yMax} - leaf.yMin);
  // The longer side decides, so a long, narrow leaf can still be split.
  return side >= tree.splitLimit && side >= kSmallestSplit;
}

bool addTo(QuadTree& tree, Quad& quad, CopperItem* item) {
  if (quad.child[0]) return addToChildren(tree, quad, item);
  QuadBucket** link = &quad.chain[chainOf(quad, *item)];
  while (QuadBucket* bucket = *link) {
    if (!bucket->full) {
      const auto free = std::find(bucket->slot.begin(), bucket->slot.end(), nullptr);
      if (free != bucket->slot.end()) {
        *free = item;
        return true;
      }
      // Spares later adds the search through this bucket until takeOut clears the mark.
      bucket->full = true;
    }
    link = &bucket->next;
  }
  // A chain without buckets gets its first one in any case. The ninth item of a chain is what
  // splits a leaf; in a leaf too small for that the chain grows by another bucket.
  const bool isFirst = link == &quad.chain[chainOf(quad, *item)];
  if (!isFirst && mayBeSplit(tree, quad)) {
    return split(tree, quad) && addToChildren(tree, quad, item);
  }
  *link = newBucket(tree);
  if (!*link) return false;
  (*link)->slot[0] = item;
  return true;
}

void takeOut(Quad& quad, const CopperItem& item) {
  if (quad.child[0]) {
    for (Quad* child : quad.child) {
      if (meetsBox(*child, item)) takeOut(*child, item);
    }
    return;
  }
  // Finds the chain from the item's box, as addTo did, so the box must not change while the item
  // is stored.
  for (QuadBucket* bucket = quad.chain[chainOf(quad, item)]; bucket; bucket = bucket->next) {
    const auto place = std::find(bucket->slot.begin(), bucket->slot.end(), &item);
    if (place == bucket->slot.end()) continue;
    *place = nullptr;
    bucket->full = false;
    return;
  }
}

}  // namespace

void* QuadPoolAlloc(QuadPool* pool, int count, int size) {
  constexpr size_t kAlignment = alignof(std::max_align_t);
  const size_t wanted = size_t(count) * size_t(size);
  if (count < 0 || size < 0 || wanted > kQuadPoolBlock) return nullptr;
  // A new pool counts as full, so its first request fetches a block. What is left of the old block
  // stays unused.
  if (wanted > kQuadPoolBlock - pool->used) {
    std::unique_ptr<std::byte[]> block(new (std::nothrow) std::byte[kQuadPoolBlock]);
    if (!block) return nullptr;
    pool->blocks.push_back(std::move(block));
    pool->used = 0;
  }
  std::byte* storage = pool->blocks.back().get() + pool->used;
  // Rounds up for the next request: with an alignment of 16, 100 bytes take 112. `used` must not
  // pass the block size, or the unsigned subtraction above would wrap.
  pool->used =
      std::min((pool->used + wanted + kAlignment - 1) / kAlignment * kAlignment, kQuadPoolBlock);
  std::memset(storage, 0, wanted);
  return storage;
}

Quad* QuadTreeInit(QuadTree* tree, int minSide, int xMin, int yMin, int xMax, int yMax) {
  constexpr int kMostLeavesAcross = 32;
  const int64_t longest = std::max(int64_t{xMax} - xMin, int64_t{yMax} - yMin);
  *tree = {};
  // With a longest side of 100000 and a `minSide` of 500 the limit is 3125, the larger of 2000 and
  // 3125. Leaves of 3125 are still split, into halves of about 1562.
  tree->splitLimit = int(std::max(4 * int64_t{minSide}, longest / kMostLeavesAcross));
  tree->xMin = xMin, tree->yMin = yMin, tree->xMax = xMax, tree->yMax = yMax;
  return tree->root = newQuad(*tree, xMin, yMin, xMax, yMax);
}

// Drops the pools with their blocks, so pointers to quads and items of this tree end here.
void QuadTreeFree(QuadTree* tree) { *tree = {}; }

CopperItem* QuadNewItem(QuadTree* tree) {
  CopperItem* item = tree->freeItems;
  if (!item) return static_cast<CopperItem*>(QuadPoolAlloc(&tree->items, 1, sizeof(CopperItem)));
  tree->freeItems = item->nextFree;
  *item = {};
  return item;
}

Quad* QuadAdd(QuadTree* tree, CopperItem* item) {
  // Clipping changes the item itself. One with nothing inside goes to the free list, and the root
  // is still returned: the caller must not rely on the item afterwards.
  if (!clipToTree(*tree, *item)) {
    QuadFreeItem(tree, item);
    return tree->root;
  }
  return addTo(*tree, *tree->root, item) ? tree->root : nullptr;
}

Quad* QuadAddCopy(QuadTree* tree, const CopperItem* item) {
  CopperItem* copy = QuadNewItem(tree);
  if (!copy) return nullptr;
  *copy = *item;
  copy->nextFree = nullptr;
  return QuadAdd(tree, copy);
}

// Takes the item out of no leaf; for a stored one call QuadRemove.
void QuadFreeItem(QuadTree* tree, CopperItem* item) {
  *item = {};
  item->flags = kCopperDeleted;
  item->nextFree = tree->freeItems;
  tree->freeItems = item;
}

void QuadRemove(QuadTree* tree, CopperItem* item) {
  item->flags |= kCopperDeleted;
  // Must come before the item is freed, which clears the box that leads to its leaves.
  if (meetsBox(*tree->root, *item)) takeOut(*tree->root, *item);
  QuadFreeItem(tree, item);
}

void QuadRemoveOwner(QuadTree* tree, int owner, int withPads) {
  QuadScan(tree, tree->xMin, tree->yMin, tree->xMax, tree->yMax, [&](CopperItem* item) {
    // Removing during the scan works because the item's storage stays where it is and is only
    // marked as free.
    if (item->owner == owner && (withPads || item->kind != kCopperPad)) QuadRemove(tree, item);
    return 0;
  });
}
