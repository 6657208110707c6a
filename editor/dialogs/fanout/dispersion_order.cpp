// In which order parts and pins are fanned out. Among equals the sorts themselves decide, and with
// that who gets the room: other sorts would give other boards.
#include <algorithm>
#include <climits>
#include <utility>

#include "editor/dialogs/fanout/dispersion.h"
#include "editor/router/room.h"
#include "zibdb.h"
#include "zibdb/left_to_planes.h"
#include "zibdb/pin.h"

namespace dialogs {

namespace {

// The smaller the key, the earlier the component has its turn.
struct Ranked {
  int component, key;
};

/// The finest pitch, less the number of pads.
int keyOf(const DbComp& component) {
  // Without a footprint there are no pads, and the key stays at INT_MAX, which puts the component
  // last.
  const int count = component.footprint != 0 ? SymPads(component.footprint) : 0;
  std::vector<DbSymPad> pads(count);
  int pitch = INT_MAX;
  for (int i = 0; i < count; ++i) {
    SymGetPad(&component, i + 1, &pads[i]);
    for (int k = 0; k < i; ++k) {
      const int distance = DistPointPoint(pads[i].x, pads[i].y, pads[k].x, pads[k].y);
      // Pads at the same place are passed over, or the pitch would be 0.
      if (distance > 0) pitch = std::min(pitch, distance);
    }
  }
  // A pitch of 500 with 100 pads gives 400 and goes before a pitch of 450 with 8 pads, which gives
  // 442.
  return pitch - count;
}

// Keeps the largest key on top. Of two equal children the left one moves up, which helps decide
// the order among equals.
void siftDown(std::vector<Ranked>& heap, size_t at, size_t end) {
  for (size_t child; (child = 2 * at + 1) < end; at = child) {
    if (child + 1 < end && heap[child + 1].key > heap[child].key) ++child;
    if (heap[at].key >= heap[child].key) return;
    std::swap(heap[at], heap[child]);
  }
}

void heapSort(std::vector<Ranked>& ranked) {
  // Starts at the last entry that has a child, with five entries at index 1, and works back to the
  // root. Empty and single lists pass through both loops untouched.
  for (size_t at = ranked.size() / 2; at-- > 0;) siftDown(ranked, at, ranked.size());
  for (size_t end = ranked.size(); end-- > 1;) {
    std::swap(ranked[0], ranked[end]);
    siftDown(ranked, 0, end);
  }
}

template <class Entry>
void gapSort(std::vector<Entry>& entries) {
  for (const size_t gap : {17, 7, 1}) {
    // Repeats a gap until a pass exchanges nothing. Equal distances are never exchanged, so this
    // ends; the last gap, 1, leaves the list fully sorted.
    for (bool exchanged = true; std::exchange(exchanged, false);) {
      for (size_t at = 0; at + gap < entries.size(); ++at) {
        if (entries[at].distance <= entries[at + gap].distance) continue;
        std::swap(entries[at], entries[at + gap]);
        exchanged = true;
      }
    }
  }
}

}  // namespace

std::vector<int> fanoutRank(const std::optional<Extents>& area) {
  std::vector<Ranked> ranked;
  for (int id = 1; id <= recordCount(kKindComponent); ++id) {
    const DbComp& part = *CompGetPtr(id);
    // Boxes that only touch the area count.
    if (!area || (part.xMin <= area->xMax && part.yMin <= area->yMax && part.xMax >= area->xMin &&
                  part.yMax >= area->yMin))
      ranked.push_back({id, keyOf(part)});
  }
  heapSort(ranked);
  std::vector<int> components;
  for (const Ranked& one : ranked) components.push_back(one.component);
  return components;
}

std::vector<Dispersion::Candidate> Dispersion::candidatesOf(int component) const {
  const DbComp& part = *CompGetPtr(component);
  const Point centre{middle(part.xMin, part.xMax), middle(part.yMin, part.yMax)};
  std::vector<Candidate> candidates;
  for (int pad = 1; part.footprint != 0 && pad <= SymPads(part.footprint); ++pad) {
    // The pad's first connection tells the net; pads without one need no fan-out.
    const int connection = ConnFind(component, pad, 0);
    if (connection == 0 || !ThruIsSMT(component, pad)) continue;
    const int net = ConnGetPtr(connection)->net;
    const bool isPlane = isPlaneNet(net);
    const int flags = NetGetPtr(net)->flags;
    if ((flags & kNetNotSelectable) && !(flags & kNetLeftToPlanes)) continue;
    if (!(isPlane ? settings_.plane : settings_.signal).on) continue;
    const Point at = placeOf(Pin{component, pad});
    // Distance 0 brings plane nets to the front, level with a signal pad exactly at the centre.
    const int distance = isPlane ? 0 : DistPointPoint(at.x, at.y, centre.x, centre.y);
    candidates.push_back({distance, pad, net, isPlane});
  }
  gapSort(candidates);
  return candidates;
}

}  // namespace dialogs
