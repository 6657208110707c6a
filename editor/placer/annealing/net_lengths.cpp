/*
 * Decides whether moving some parts keeps the change in net length within a limit, while measuring
 * as few nets as possible. The parts must already stand at their new places in the model, with the
 * old ones in `from`. Bounds on the change settle clear cases; otherwise cached old lengths are
 * set against new ones. If the move stays, keep() must run before the next try, which clears the
 * list of tried nets.
 */
#include "editor/placer/annealing/net_lengths.h"

#include <utility>

namespace {

/// How many units the net's tree can change for each unit that the part goes.
int64_t mostChangeOf(const PlNet& net, int part) {
  constexpr int64_t kMostEdgesAtPin = 4, kDearestStep = 8;
  const int64_t edges = std::max<int64_t>(std::ssize(net.pins) - 1, 0);
  if (net.metric != Metric::kStandard) return kDearestStep * edges;
  // A part with two pins on a net of ten can change it by the lesser of 9 edges and 2 times 4, so
  // 8.
  return std::min(edges, kMostEdgesAtPin * std::ranges::count(net.pins, part, &PlNet::Pin::part));
}

}  // namespace

NetLenCache::NetLenCache(PlacerModel& model, bool quickly)
    : model_(model),
      quickly_(quickly),
      lengths_(model.nets.size(), kUnknown),
      pulls_(model.parts.size()) {
  for (const PlComp& part : model.parts)
    for (const int net : part.nets)
      pulls_[part.id] += model.nets[net].weight * mostChangeOf(model.nets[net], part.id);
}

int64_t NetLenCache::total() {
  int64_t sum = 0;
  for (int net = 1; net < int(lengths_.size()); ++net) sum += lengths_[net] = measure(net);
  return sum;
}

bool NetLenCache::plScoreMoveNets(std::span<Move> moves, int64_t allowed) {
  int64_t mostChange = 0;
  for (const Move& move : moves) {
    const Point way = wayBetween(move.from, model_.parts[move.part].at);
    mostChange += pulls_[move.part] * reconnDist<int64_t>(Metric::kStandard, way.x, way.y);
  }
  // Even the greatest possible gain would not be enough.
  if (allowed < -mostChange) return false;
  collectCompNets(moves);
  if (allowed >= mostChange) return true;

  measureUnknownBefore(moves);
  for (const Tried& tried : tried_) allowed += lengths_[tried.net];
  for (Tried& tried : tried_) {
    // With -5 allowed and old lengths of 100 and 40, 135 remain; a first new length of 140 ends
    // the search.
    if (allowed < 0) break;  // even if the rest shrank to nothing
    allowed -= tried.length = measure(tried.net);
  }
  return allowed >= 0;
}

void NetLenCache::keep() {
  for (const Tried& tried : tried_) lengths_[tried.net] = tried.length;
}

void NetLenCache::collectCompNets(std::span<const Move> moves) {
  tried_.clear();
  for (const Move& move : moves) {
    const auto earlier = std::ssize(tried_);
    // A net that two moved parts share is entered once, or its length would count twice.
    for (const int net : model_.parts[move.part].nets)
      if (std::ranges::count(tried_.begin(), tried_.begin() + earlier, net, &Tried::net) == 0)
        tried_.push_back({net});
  }
}

void NetLenCache::measureUnknownBefore(std::span<Move> moves) {
  const auto turnOver = [&] {
    for (Move& move : moves) std::swap(move.from, model_.parts[move.part].at);
  };
  // Puts the parts back for a moment to measure the old lengths; the second call restores both
  // sides.
  turnOver();
  for (const Tried& tried : tried_)
    if (lengths_[tried.net] == kUnknown) lengths_[tried.net] = measure(tried.net);
  turnOver();
}
