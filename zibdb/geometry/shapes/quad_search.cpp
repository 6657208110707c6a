// The questions to a quad tree.
#include <algorithm>
#include <cstdio>

#include "zibdb/core/database/open_database.h"
#include "zibdb/geometry/shapes/quad_tree.h"
#include "zibdb/geometry/shapes/quad_walk.h"
#include "zibdb/numbers.h"

namespace {

// Answers questions to a quad tree along three paths. Searches by rectangle go down from a quad
// through `walk`, which picks the chains that a leaf may report, so that of several leaves holding
// an item one shows it. QuadScan leaves the quads aside and reads the storage of the items from
// end to end. QuadNearSearch sends `walk` over growing squares and marks what it has shown with
// the number of its pass. In all of them the visitor's answer can end the search early.
constexpr int kEndSearch = 1;
constexpr int64_t kRingsAcross = 64;
constexpr double kLeastRingInches = 0.5;

// Only the low byte counts: an answer of 256 goes on, one of -1 ends the search.
bool ends(int answer) { return (answer & 0xFF) != 0; }

// A freed item stays hidden even from QuadSearchAll, because freeing sets its kind to kCopperFree.
bool isShown(const CopperItem& item, bool withDeleted) {
  return item.kind != kCopperFree && (withDeleted || !(item.flags & kCopperDeleted));
}

/// Whether the items of a leaf's chain are this leaf's to report for the rectangle.
bool reportsChain(const Quad& leaf, int chain, const QuadRect& rect) {
  // Say the leaf begins at x 100 and an item of chain 1 at 80. For a rectangle from 120 the common
  // corner is at 120, inside this leaf, which reports the item. For one from 90 it is at 90, so a
  // leaf further left does. The bits must match those that chainOf sets.
  return (!(chain & 1) || rect.xMin >= leaf.xMin) && (!(chain & 2) || rect.yMin >= leaf.yMin);
}

/// Shows each item that meets the rectangle once. Quads that `isDone` were shown before.
template <class IsDone, class Visit>
bool walk(Quad& quad, const QuadRect& rect, IsDone&& isDone, Visit&& visit) {
  if (isDone(quad)) return false;
  // The visitor may add items: a leaf that was split meanwhile goes on with its children.
  for (int chain = 0; chain < 4 && !quad.child[0]; ++chain) {
    if (!reportsChain(quad, chain, rect)) continue;
    for (QuadBucket* bucket = quad.chain[chain]; bucket; bucket = bucket->next) {
      for (CopperItem* item : bucket->slot) {
        if (item && meets(*item, rect) && visit(item)) return true;
      }
    }
  }
  if (!quad.child[0]) return false;
  for (Quad* child : quad.child) {
    if (meets(*child, rect) && walk(*child, rect, isDone, visit)) return true;
  }
  return false;
}

int search(Quad* quad, const QuadRect& rect, bool withDeleted, const QuadVisitor& visit) {
  return walk(
      *quad, rect, [](const Quad&) { return false; },
      [&](CopperItem* item) { return isShown(*item, withDeleted) && ends(visit(item)); });
}

QuadRect squareAround(int x, int y, int64_t reach, const QuadRect& within) {
  // `reach` has 64 bits, so the sums cannot overflow before they are clamped to int.
  return {std::max(clamped(x - reach), within.xMin), std::max(clamped(y - reach), within.yMin),
          std::min(clamped(x + reach), within.xMax), std::min(clamped(y + reach), within.yMax)};
}

bool covers(const QuadRect& rect, const QuadRect& other) {
  return rect.xMin <= other.xMin && rect.yMin <= other.yMin && rect.xMax >= other.xMax &&
         rect.yMax >= other.yMax;
}

bool covers(const QuadRect& rect, const Quad& quad) {
  // A quad's maxima lie outside it, a rectangle's inside: a quad from 0 to 100 is covered by a
  // rectangle from 0 to 99.
  return covers(rect, QuadRect{quad.xMin, quad.yMin, quad.xMax - 1, quad.yMax - 1});
}

int64_t ringStep(const QuadRect& box) {
  const int64_t least = rounded(kLeastRingInches / activeDb->header.baseUnitInches);
  // A box 64000 units wide gives steps of 1000, unless half an inch is more. The 1 keeps the rings
  // growing where half an inch rounds to 0 units.
  return std::max({least, int64_t{1}, (int64_t{box.xMax} - box.xMin) / kRingsAcross,
                   (int64_t{box.yMax} - box.yMin) / kRingsAcross});
}

void writeLine(const char* format, auto... values) {
  char line[261];
  // Longer lines are cut to 260 characters.
  std::snprintf(line, sizeof line, format, values...);
  std::fputs(line, stderr);
}

void dump(const Quad& quad, int indent) {
  writeLine("%*sQuad %p (%ld,%ld) - (%ld,%ld)\n", indent, "", static_cast<const void*>(&quad),
            long{quad.xMin}, long{quad.yMin}, long{quad.xMax}, long{quad.yMax});
  if (quad.child[0]) {
    for (int i = 0; i < 4; ++i) {
      writeLine("%*s ChildQuad%d %p\n", indent, "", i, static_cast<const void*>(quad.child[i]));
    }
    for (const Quad* child : quad.child) dump(*child, indent + 2);
    return;
  }
  // An item appears under each leaf that holds it, deleted or not, with its chain in front.
  for (int chain = 0; chain < 4; ++chain) {
    for (const QuadBucket* bucket = quad.chain[chain]; bucket; bucket = bucket->next) {
      for (const CopperItem* item : bucket->slot) {
        if (!item) continue;
        writeLine("%*s%d %u (%02ld,%02ld) - (%02ld,%02ld) - (%02ld,%02ld)\n", indent, "", chain,
                  unsigned(item->kind), long{item->x1}, long{item->y1}, long{item->xc},
                  long{item->yc}, long{item->x2}, long{item->y2});
      }
    }
  }
}

}  // namespace

int QuadSearch(QuadTree*, Quad* quad, int xMin, int yMin, int xMax, int yMax,
               const QuadVisitor& visit) {
  return search(quad, {xMin, yMin, xMax, yMax}, false, visit);
}

int QuadSearchAll(QuadTree*, Quad* quad, int xMin, int yMin, int xMax, int yMax,
                  const QuadVisitor& visit) {
  return search(quad, {xMin, yMin, xMax, yMax}, true, visit);
}

int QuadScan(QuadTree* tree, int xMin, int yMin, int xMax, int yMax, const QuadVisitor& visit) {
  constexpr size_t kPerBlock = kQuadPoolBlock / sizeof(CopperItem);
  const QuadRect rect{xMin, yMin, xMax, yMax};
  const auto& blocks = tree->items.blocks;
  for (auto block = blocks.rbegin(); block != blocks.rend(); ++block) {
    auto* item = reinterpret_cast<CopperItem*>(block->get());
    // The newest block is filled only up to `used`, each earlier one to the last whole item: 1637
    // items where one takes 80 bytes. Freed items among them are passed over by their kind.
    const size_t count =
        block == blocks.rbegin() ? tree->items.used / sizeof(CopperItem) : kPerBlock;
    for (const CopperItem* end = item + count; item != end; ++item) {
      if (isShown(*item, false) && meets(*item, rect) && ends(visit(item))) return kEndSearch;
    }
  }
  return 0;
}

// Asked of a quad below the root, this leaves out what begins to the left of that quad or below
// it.
int QuadVisit(QuadTree*, Quad* quad, const QuadVisitor& visit) {
  // Every item begins in one leaf: that which a question without lower bounds asks.
  return search(quad, {INT_MIN, INT_MIN, INT_MAX, INT_MAX}, false, visit);
}

int QuadNearSearch(QuadTree* tree, int x, int y, int range, const QuadNearVisitor& visit) {
  if (ends(visit(nullptr, -1, 0))) return kEndSearch;
  const QuadRect whole{tree->xMin, tree->yMin, tree->xMax, tree->yMax};
  const QuadRect box = range > 0 ? squareAround(x, y, range, whole) : whole;
  const int64_t step = ringStep(box);
  // A new number voids the marks of earlier searches without touching the items.
  const int pass = ++tree->pass;
  QuadRect seen{0, 0, -1, -1};
  double squaredRadius = 0;
  for (int ring = 1;; ++ring) {
    const QuadRect square = squareAround(x, y, ring * step, box);
    // Half the side of the square, squared, before clipping to the box. Once the ring is done,
    // whatever comes this close inside the box has been shown, so a visitor with a nearer hit can
    // stop.
    squaredRadius = double(ring * step) * double(ring * step);
    // An item in a quad that the last square covered met that square and was shown then.
    const auto isDone = [&](const Quad& quad) { return ring > 1 && covers(seen, quad); };
    const auto show = [&](CopperItem* item) {
      if (!isShown(*item, false) || item->lastPass == pass) return false;
      item->lastPass = pass;
      return ends(visit(item, ring, squaredRadius));
    };
    if (walk(*tree->root, square, isDone, show)) return kEndSearch;
    if (ends(visit(nullptr, ring + 1, squaredRadius))) return kEndSearch;
    // Squares are clipped to the box, so the last one equals it.
    if (covers(square, box)) break;
    seen = square;
  }
  return ends(visit(nullptr, 0, squaredRadius));
}

void QuadDump(QuadTree*, Quad* quad) { dump(*quad, 0); }
