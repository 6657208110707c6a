/*
 * Anneals clusters as square bubbles and puts the outcome into the open edit. The constructor cuts
 * each net down to one pin per bubble, hung on that bubble's head, so from then on moving the
 * head's place in the model moves the whole bubble. Crowding, net lengths and the final write all
 * read that one place through centre(). The table of net lengths is shared by all trials and must
 * match the current places, so a refused trial has to restore both.
 */
#include "editor/placer/annealing/bubbles.h"

#include <set>
#include <utility>

#include "editor/placer/annealing/annealing.h"
#include "editor/placer/parts/footprint_class.h"
#include "zibdb/edit_level.h"

namespace {

constexpr int64_t kBrokenArea = 100100000;

struct Bubble {
  std::vector<int> members;  ///< the last is the head: its place in the model is the bubble's
  int side = 0;
  std::vector<int> nets;

  int head() const { return members.back(); }
};

class Bubbles {
 public:
  explicit Bubbles(PlacerModel& model) : model_(model), lengths_(model.nets.size()) {
    for (const PlCluster& cluster : ClustTableInit(model))
      bubbles_.push_back({cluster.members, cluster.side(), {}});
    // bubbles_ must be filled by now, because gatherPins looks up heads in it and adds to its
    // lists of nets.
    for (int id = 1; id < int(model.nets.size()); ++id) gatherPins(id);
    for (const PlComp& part : std::span(model.parts).subspan(1))
      for (const PlRoom& room : part.rooms)
        if (!part.movable && overlap(part.box, model.board))
          fixed_.push_back(shifted(room.box, part.at));
  }

  void SimAnnBubble(int moves, int cooling) {
    // The places come first: the starting temperature below is the score of this random layout,
    // and scoring it also fills lengths_ for the first trial.
    for (const Bubble& bubble : bubbles_)
      if (!bubble.members.empty()) centre(bubble) = bubRandomPos(bubble);
    // Escape only ends the search early. The result is not passed on, so BubblePlace still writes
    // the places reached by then.
    anneal(
        {bubScoreAll(), cooling, int64_t{moves} * kMostClusters},
        [this](int64_t temperature) { trial(temperature); }, [this] { return bubScoreAll(); });
  }

  void PutClustInf() {
    for (const PlComp& part : std::span(model_.parts).subspan(1)) {
      DbComp component = latestComp(part.id);
      // Only a part that has no cluster in the model, while its record still names one, needs
      // clearing.
      if (part.cluster != 0 || component.cluster == 0) continue;
      component.cluster = 0;
      putInEdit(kKindComponent, part.id, &component, 0);
    }
    for (const Bubble& bubble : bubbles_)
      if (!bubble.members.empty()) write(bubble);
  }

 private:
  Point& centre(const Bubble& bubble) const { return model_.parts[bubble.head()].at; }

  /// A net keeps one pin for each bubble that it reaches.
  void gatherPins(int id) {
    std::set<int> reached;
    // The first pin met in each cluster stays and later ones go, while pins of parts in no cluster
    // all stay. Pins in clusters 2, 2, 0, 0 and 5 leave four.
    std::erase_if(model_.nets[id].pins, [&](const PlNet::Pin& pin) {
      const int cluster = model_.parts[pin.part].cluster;
      return cluster != 0 && !reached.insert(cluster).second;
    });
    for (PlNet::Pin& pin : model_.nets[id].pins)
      if (const int cluster = model_.parts[pin.part].cluster) pin = {bubbles_[cluster].head(), {}};
    for (const int cluster : reached) bubbles_[cluster].nets.push_back(id);
  }

  Extents boxOf(const Bubble& bubble) const {
    // The whole side is taken off the upper corner, not half a side each way, so that an odd side
    // keeps its length: side 5 around x = 100 runs from 97 to 102.
    const Point top = moved(centre(bubble), {bubble.side / 2, bubble.side / 2});
    return {top.x - bubble.side, top.y - bubble.side, top.x, top.y};
  }

  Point bubRandomPos(const Bubble& bubble) const {
    const Extents range = grown(model_.board, -bubble.side / 2, -bubble.side / 2);
    return {model_.gridX.randomOf(model_.gridX.linesBetween(range.xMin, range.xMax)),
            model_.gridY.randomOf(model_.gridY.linesBetween(range.yMin, range.yMax))};
  }

  /// With the fixed parts, the areas, and the bubbles from number `first` on.
  int64_t crowding(const Bubble& bubble, size_t first = 1) const {
    const Extents box = boxOf(bubble);
    const PlComp& head = model_.parts[bubble.head()];
    int64_t score = 0;
    for (const Bubble& other : std::span(bubbles_).subspan(first))
      if (&other != &bubble && !other.members.empty()) score += plBoxOverlap(box, boxOf(other));
    for (const Extents& part : fixed_) score += plBoxOverlap(box, part);
    // The head's height and group stand for all members when deciding whether an area applies.
    for (const AreaObs& area : model_.areas) {
      if (area.isRuleArea() && area.isBrokenBy(box) &&
          areaApplies(area.outline.kind, area.outline.value, head.height, head.group))
        score += kBrokenArea + plBoxOverlap(box, area.box);
    }
    return score;
  }

  /// Measures the bubble's nets anew; by how much they have grown, with their weights.
  int64_t bubNetDelta(const Bubble& bubble) {
    int64_t growth = 0;
    for (const int id : bubble.nets) {
      const int64_t length = model_.plNetLength(model_.nets[id]);
      // The exchange stores the new length and hands back the old one: from 500 to 700 at weight 3
      // adds 600. A second call without a move in between adds 0.
      growth += (length - std::exchange(lengths_[id], length)) * model_.nets[id].weight;
    }
    return growth;
  }

  int64_t bubScoreAll() {
    int64_t nets = 0, overlaps = 0;
    for (size_t id = 1; id < lengths_.size(); ++id)
      nets += (lengths_[id] = model_.plNetLength(model_.nets[id])) * model_.nets[id].weight;
    // Starting at number + 1 counts each pair of bubbles once; trial() instead compares its one
    // bubble with all others.
    for (size_t number = 1; number < bubbles_.size(); ++number)
      if (!bubbles_[number].members.empty()) overlaps += crowding(bubbles_[number], number + 1);
    return nets / model_.scoreDivisor + overlaps / model_.scoreDivisor;
  }

  const Bubble& randomBubble() const { return bubbles_[plRandom() % kMostClusters + 1]; }

  void trial(int64_t temperature) {
    const Bubble& bubble = randomBubble();
    if (bubble.members.empty()) return;
    if (triesSwap(temperature)) return trySwap(bubble, randomBubble(), temperature);
    const int64_t before = crowding(bubble);
    const Point from = std::exchange(centre(bubble), bubRandomPos(bubble));
    // Only this bubble has moved, so its own nets and crowding give the whole change. Each
    // quotient is cut towards 0, so harm smaller than the divisor counts as none and is accepted.
    const int64_t change = bubNetDelta(bubble) / model_.scoreDivisor +
                           (crowding(bubble) - before) / model_.scoreDivisor;
    if (plAcceptTest(change, temperature)) return;
    centre(bubble) = from;
    // Called for its side effect: with the old place back, it brings lengths_ back too.
    bubNetDelta(bubble);
  }

  void trySwap(const Bubble& a, const Bubble& b, int64_t temperature) {
    if (b.members.empty() || &a == &b) return;
    // Two bubbles move at once, so the whole score is taken instead of two deltas that would share
    // nets and overlap. It also refreshes lengths_, which is why a refused swap ends by scoring
    // again.
    const int64_t before = bubScoreAll();
    std::swap(centre(a), centre(b));
    if (plAcceptTest(bubScoreAll() - before, temperature)) return;
    std::swap(centre(a), centre(b));
    bubScoreAll();
  }

  void write(const Bubble& bubble) const {
    // Searching from the back lets the present head win when several members have equally many
    // pads.
    const int head = *std::max_element(
        bubble.members.rbegin(), bubble.members.rend(),
        [](int a, int b) { return styleOf(latestComp(a)).pads < styleOf(latestComp(b)).pads; });
    for (const int id : bubble.members) {
      DbComp component = latestComp(id);
      putOrigin(component, model_.toBase(centre(bubble)));
      // The record names a cluster by the id of its head part, whereas the model uses a cluster
      // number.
      component.cluster = int16_t(head);
      component.flags &= ~kCompNotPlaced;
      putInEdit(kKindComponent, id, &component, 0);
    }
  }

  PlacerModel& model_;
  std::vector<Bubble> bubbles_;   ///< by cluster number
  std::vector<Extents> fixed_;    ///< of the parts that do not move
  std::vector<int64_t> lengths_;  ///< by net
};

}  // namespace

void BubblePlace(PlacerModel& model, int moves, int cooling) {
  Bubbles bubbles(model);
  bubbles.SimAnnBubble(moves, cooling);
  bubbles.PutClustInf();
}

int ClusterPlace(const Selection& selection, int moves, int cooling) {
  if (!makesAttempts(moves)) return 0;
  PlacerModel model(selection);
  if (std::ranges::any_of(model.parts, &PlComp::cluster)) BubblePlace(model, moves, cooling);
  return model.parts.size() > 1;
}
