// The lengths of the nets while parts are moved on trial.
//
// Measuring a tree is what annealing spends most time on, so it is put off. A net cannot grow or
// shrink by more than its moved edges have gone; where that alone decides a trial, the net is not
// measured, and its length is unknown until a later trial needs it.
#pragma once

#include "editor/placer/annealing/model.h"

class NetLenCache {
 public:
  NetLenCache(PlacerModel& model, bool quickly);

  /// Measures every net anew; the sum with their weights.
  int64_t total();

  struct Move {
    int part;
    Point from;
  };
  /// Whether the moves, which have been made, add no more to that sum than is allowed.
  bool plScoreMoveNets(std::span<Move> moves, int64_t allowed);
  /// The moves that have passed last are to stay.
  void keep();

 private:
  static constexpr int64_t kUnknown = -1;

  struct Tried {
    int net;
    int64_t length = kUnknown;
  };

  int64_t measure(int net) const {
    return model_.plNetLength(model_.nets[net], quickly_) * model_.nets[net].weight;
  }
  void collectCompNets(std::span<const Move> moves);
  void measureUnknownBefore(std::span<Move> moves);

  PlacerModel& model_;
  const bool quickly_;
  std::vector<int64_t> lengths_;  ///< by net, with its weight
  std::vector<int64_t> pulls_;    ///< by part: the most that a unit of its way can change the sum
  std::vector<Tried> tried_;      ///< the nets of the moves on trial
};
