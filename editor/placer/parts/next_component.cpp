// Which component a person should place next: what waits most urgently, then what is tied to the
// components just handled, then to those on the board, then what has most pins.
#include <algorithm>

#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/parts/wiring.h"
#include "editor/placer/phases.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

/// A rank is made of bit fields, so that each reason outweighs all later ones.
enum Rank : int {
  kAskedFor = 0x40000000,
  kKey = 0x20000000,
  kClustered = 0x18000000,
  kNotPlaced = 0x10000000,
  kOffBoard = 0x08000000,
  kPerEditWeight = 0x10000,
  kPerBoardWeight = 0x10,
};
// These limits keep a sum inside its field: 1023 * 0x10000 stays below kOffBoard, 4095 * 0x10
// below kPerEditWeight, and 15 below kPerBoardWeight. Even with all reasons together the rank is
// 0x7BFFFFFF, which an int still holds.
constexpr int kMostEditWeight = 1023, kMostBoardWeight = 4095, kMostForPins = 15;

bool isOffBoard(DbComp component) { return CompIsOffBoard(&component); }

class Ranking {
 public:
  Ranking() : inEdit_(boardHeader().netCount + 1), onBoard_(inEdit_.size()) {
    for (const AltView& entry : editEntries(kKindComponent))
      for (const int net : wiring_.netsOf(entry.id)) inEdit_[net] = true;
    for (int id = 1; id <= boardHeader().componentCount; ++id) {
      const DbComp& component = latestComp(id);
      // Components that are chosen or off the board do not count as settled, so their nets draw
      // nothing towards the board.
      if (!isPresent(component) || component.flags & kCompChosen || isOffBoard(component)) continue;
      for (const int net : wiring_.netsOf(id)) onBoard_[net] = true;
    }
  }

  void offer(int id) {
    const DbComp& component = latestComp(id);
    if (component.flags & (kCompLocked | kCompFixed | kCompMarked)) return;
    int rank = component.cluster                  ? kClustered
               : component.flags & kCompNotPlaced ? kNotPlaced
               : isOffBoard(component)            ? kOffBoard
                                                  : 0;
    // A component that already lies on the board is offered only if it is chosen or asked for.
    if (rank == 0 && !(component.flags & (kCompChosen | kCompNext))) return;
    if (component.flags & kCompNext) rank += kAskedFor;
    if (component.flags & kCompKey) rank += kKey;
    rank += std::min(weightOn(inEdit_, id), kMostEditWeight) * kPerEditWeight;
    rank += std::min(weightOn(onBoard_, id), kMostBoardWeight) * kPerBoardWeight;
    // Half the pads, so 8 pads add 4 and everything from 30 pads adds 15.
    rank += std::min(styleOf(component).pads / 2, kMostForPins);
    candidates.push_back({id, rank});
  }

  struct Candidate {
    int id, rank;
  };
  std::vector<Candidate> candidates;

 private:
  int weightOn(const std::vector<bool>& nets, int component) const {
    int weight = 0;
    for (const int net : wiring_.netsOf(component))
      if (nets[net]) weight += plConnWeight(net);
    return weight;
  }

  Wiring wiring_;
  // The order of these members matters: the constructor takes the size of onBoard_ from inEdit_
  // and then asks wiring_. Nets count from 1, hence the extra element.
  std::vector<bool> inEdit_, onBoard_;  ///< by net: it has a pin there
};

}  // namespace

// Writes at most `most` ids, best first, and returns how many. The edit's components are offered
// first; the whole board is searched only when none of them qualifies. The stable sort leaves
// equal ranks in the order they were offered.
int PlNext(int* list, int most) {
  Ranking ranking;
  for (const AltView& entry : editEntries(kKindComponent))
    if (!(entry.flags & kAltDeleted)) ranking.offer(entry.id);
  if (ranking.candidates.empty())
    for (int id = 1; id <= boardHeader().componentCount; ++id) ranking.offer(id);
  std::ranges::stable_sort(ranking.candidates, std::greater{}, &Ranking::Candidate::rank);
  const int count = std::min(int(ranking.candidates.size()), most);
  for (int i = 0; i < count; ++i) list[i] = ranking.candidates[i].id;
  return count;
}
