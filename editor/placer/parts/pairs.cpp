/*
 * Keeps, for each net, the straight lines between pins that are still to be connected, and hands
 * them out by component, pin, gate or net. The lists are built from the connections at the first
 * request and stay until PairClose or a new PairInit. For a drag, PairSelect must come first: it
 * marks the nets that cross the edge of the selection and copies their pairs, PairDrag moves those
 * copies, and PairUpdate renews the marked nets that may be reconnected.
 */
#include "editor/placer/parts/pairs.h"

#include <optional>

#include "editor/placer/parts/reconnection.h"
#include "zibdb.h"
#include "zibdb/canvas.h"
#include "zibdb/latest.h"

namespace {

constexpr Point kNowhere{kNoCoordinate, kNoCoordinate};

struct Ratsnest {
  // Once built it has at least element 0, which belongs to no net, so emptiness is a sure sign
  // that PairInit has not run.
  std::vector<NetPairs> nets;  ///< by net; empty until it is built
  /// By component: the nets that have a pair there, in their order.
  std::vector<std::vector<int>> netsAt;
  std::vector<NetPairs> selected;
  std::vector<int> marked;
  Selection selection;
};
Ratsnest ratsnest;

// Gives 0 for a component outside any cluster, and also when the cluster number names no valid
// component.
int headOf(int component) {
  if (!KindIdValid(kKindComponent, component)) return 0;
  const int head = latestComp(component).cluster;
  return KindIdValid(kKindComponent, head) ? head : 0;
}

// ---------------------------------------------------------------- building

struct End {
  int component = 0, pin = 0;
  Point place = kNowhere;
};

// An end in a cluster is moved to the cluster's head with pin 0, so its pairs are filed under the
// head and not under the member. A component that is not placed, or a pin outside its footprint,
// gives an end with component 0 and no place.
End endAt(int component, int pin) {
  if (component == 0 || latestComp(component).flags & kCompNotPlaced) return {};
  if (const int head = headOf(component))
    return {head, 0, {latestComp(head).x, latestComp(head).y}};
  const DbComp& record = latestComp(component);
  if (record.footprint == 0 || pin < 1 || pin > SymPadsFromAlt(record.footprint)) return {};
  DbSymPad pad;
  SymGetPadFromAlt(&record, pin, &pad);
  return {component, pin, {pad.x, pad.y}};
}

std::optional<RatsnestPair> pairOf(const DbConn& connection) {
  const End from = endAt(connection.fromComp, connection.fromPin);
  End to = endAt(connection.toComp, connection.toPin);
  if (to.pin == 0 && to.component == from.component) return {};  // nowhere, or in one cluster
  // The connection names a component here that has no usable place, so the line shrinks to a point
  // at its other end. When it names none at all, the place stays kNowhere.
  if (to.component == 0 && connection.toComp != 0) to.place = from.place;
  return RatsnestPair{int16_t(from.component),
                      int16_t(to.component),
                      int16_t(from.pin),
                      int16_t(to.pin),
                      from.place.x,
                      to.place.x,
                      from.place.y,
                      to.place.y,
                      connection.net,
                      connection.flags};
}

NetPairs pairsOf(int net) {
  // kPairsMarked is this module's own bit in the same word, so whatever the net holds there is
  // removed.
  NetPairs list{NetGetPtr(net)->flags & ~kPairsMarked, {}};
  if (list.flags & kNetNotSelectable) return {kNetNotSelectable, {}};
  for (int id = ConnNetFirst(net); id != 0; id = ConnNetNext(id)) {
    // A net with too many connections is given up whole, without pairs or flags, and not cut
    // short.
    if (list.pairs.size() == kMaxPairs) return {};
    if (const auto pair = pairOf(*ConnGetPtr(id))) list.pairs.push_back(*pair);
  }
  return list;
}

void needLists() {
  if (ratsnest.nets.empty()) PairInit();
}

// ---------------------------------------------------------------- collecting

void append(PairList* list, const RatsnestPair& pair) {
  // A full list silently takes no more.
  if (list->count < kMaxPairs) list->pair[list->count++] = pair;
}

/// Appends each pair of the component's nets as many times as `times` says.
template <class Times>
void collect(int component, PairList* list, Times times) {
  // Builds the lists if needed and empties the result before anything else, so a component number
  // out of range yields an empty list and not an old one.
  needLists();
  list->count = list->flags = 0;
  if (component < 1 || component >= int(ratsnest.netsAt.size())) return;
  for (const int net : ratsnest.netsAt[component])
    for (const RatsnestPair& pair : ratsnest.nets[net].pairs)
      for (int n = times(pair); n > 0; --n) append(list, pair);
}

// ---------------------------------------------------------------- dragging

bool isSelected(int component) {
  // Component 0 stands for an end without a place and is never selected; the selection may also be
  // shorter than the component numbers.
  return component > 0 && component < int(ratsnest.selection.size()) &&
         ratsnest.selection[component];
}

// True when exactly one end is selected, so the line stretches as the selection moves.
bool leavesSelection(const RatsnestPair& pair) {
  return isSelected(pair.fromComp) != isSelected(pair.toComp);
}

bool reconnects(int net) { return !(NetGetPtr(net)->reconnection & kReconnectNone); }

void shift(int32_t& x, int32_t& y, Point way) {
  const Point to = moved({x, y}, way);
  x = to.x, y = to.y;
}

void shiftSelectedEnds(NetPairs& list, Point way) {
  for (RatsnestPair& pair : list.pairs) {
    if (isSelected(pair.fromComp)) shift(pair.fromX, pair.fromY, way);
    if (isSelected(pair.toComp)) shift(pair.toX, pair.toY, way);
  }
}

/// All ends at a cluster lie in one point: around it they can be told apart.
void spreadClusterEnds(PairList* list) {
  constexpr double kRadius = 0.15;  // inches
  const int radius = fromInches(kRadius);
  const auto isCluster = [](int component) { return isSelected(component) && headOf(component); };
  for (int i = 0; i < list->count; ++i) {
    RatsnestPair& pair = list->pair[i];
    // The position in the list sets the angle: of four pairs, they point 0, 90, 180 and 270
    // degrees away. Pairs without a cluster use up their angle too. If both ends are at selected
    // clusters, only the from end is moved.
    const int angle = i * (kFullTurn / list->count);
    const Point way{truncated(radius * DbSin(angle)), truncated(radius * DbCos(angle))};
    if (isCluster(pair.fromComp))
      shift(pair.fromX, pair.fromY, way);
    else if (isCluster(pair.toComp))
      shift(pair.toX, pair.toY, way);
  }
}

}  // namespace

int PairInit() {
  ratsnest.nets.assign(boardHeader().netCount + 1, {});
  ratsnest.netsAt.assign(boardHeader().componentCount + 1, {});
  for (int net = 1; net < int(ratsnest.nets.size()); ++net) {
    ratsnest.nets[net] = pairsOf(net);
    for (const RatsnestPair& pair : ratsnest.nets[net].pairs) {
      for (const int component : {pair.fromComp, pair.toComp}) {
        std::vector<int>& nets = ratsnest.netsAt[component];
        // Nets are visited in rising order, so looking at the last entry is enough to keep each
        // net once for a component.
        if (nets.empty() || nets.back() != net) nets.push_back(net);
      }
    }
  }
  return 1;
}

// Also forgets the selection and the marks; the next request for pairs builds the lists anew.
void PairClose() { ratsnest = {}; }

void PairCollect(int component, PairList* list, int bothEnds) {
  // With `bothEnds` a pair that begins and ends at the component is appended twice. Without it
  // only pairs that begin there count, once each.
  collect(component, list, [=](const RatsnestPair& pair) {
    return (pair.fromComp == component) + (bothEnds && pair.toComp == component);
  });
}

void PairNetCollect(int net, PairList* list) {
  needLists();
  list->count = list->flags = 0;
  if (net < 1 || net >= int(ratsnest.nets.size())) return;
  list->flags = int16_t(ratsnest.nets[net].flags);
  for (const RatsnestPair& pair : ratsnest.nets[net].pairs) append(list, pair);
}

void PairPinCollect(int component, int pin, PairList* list) {
  // The test gives 0 or 1, so a pair comes once even if both ends match.
  collect(component, list, [=](const RatsnestPair& pair) {
    return (pair.fromComp == component && pair.fromPin == pin) ||
           (pair.toComp == component && pair.toPin == pin);
  });
}

void PairGateCollect(int component, int pin, PairList* list) {
  const int package = latestComp(component).package;
  const auto gateOf = [=](int ofPin) {
    DbPackPin pad{};
    if (package != 0 && ofPin > 0) PackGetPad(package, ofPin, &pad);
    return pad.gateName;
  };
  // Gate 0 means that there is no package or no pin, and then nothing is collected.
  const int gate = gateOf(pin);
  collect(component, list, [&](const RatsnestPair& pair) {
    return gate != 0 && ((pair.fromComp == component && gateOf(pair.fromPin) == gate) ||
                         (pair.toComp == component && gateOf(pair.toPin) == gate));
  });
}

int PairSelect(const Selection& selection) {
  needLists();
  ratsnest.selection = selection;
  // One element for each net, as in `nets`; those of unmarked nets stay empty. The copies let a
  // drag move the ends without touching the real lists.
  ratsnest.selected.assign(ratsnest.nets.size(), {});
  ratsnest.marked.clear();
  for (int net = 1; net < int(ratsnest.nets.size()); ++net) {
    NetPairs& list = ratsnest.nets[net];
    list.flags &= ~kPairsMarked;
    // A net with all its pairs inside or all outside the selection does not stretch and is left
    // out.
    if (std::ranges::none_of(list.pairs, leavesSelection)) continue;
    list.flags |= kPairsMarked;
    ratsnest.selected[net] = list;
    ratsnest.marked.push_back(net);
  }
  return int(ratsnest.marked.size());
}

// `total` is the way since the drag began, `step` the way since the last call. Nets that keep
// their pairs add up the steps in their copy; nets that reconnect are worked out each time from
// the unmoved copy and the total. After two steps of 10 the first copy has moved by 10 twice, the
// second is shifted once by 20.
int PairDrag(Point total, Point step, bool allPairs, PairList* list) {
  list->count = list->flags = 0;
  NetPairs dragged;
  for (const int net : ratsnest.marked) {
    if (list->count == kMaxPairs || !KindIdValid(kKindNet, net)) break;
    dragged.pairs.clear();
    if (reconnects(net))
      ReconnDragPairs(net, total, dragged);
    else
      shiftSelectedEnds(ratsnest.selected[net], step);
    // Nets that keep their pairs arrive here with an empty list, and so do those for which
    // ReconnDragPairs found nothing; both fall back on the copy.
    if (dragged.pairs.empty()) {
      dragged = ratsnest.selected[net];
      if (reconnects(net)) shiftSelectedEnds(dragged, total);
    }
    if (dragged.pairs.size() >= kMaxPairs) continue;
    // Without `allPairs` the lines that move as a whole with the selection are left out.
    for (const RatsnestPair& pair : dragged.pairs)
      if (allPairs || leavesSelection(pair)) append(list, pair);
  }
  spreadClusterEnds(list);
  return list->count;
}

void PairUpdate() {
  // Stops at the first net that is no longer valid, since the board may have fewer nets than when
  // the lists were built.
  for (int net = 1; net < int(ratsnest.nets.size()) && KindIdValid(kKindNet, net); ++net) {
    NetPairs& list = ratsnest.nets[net];
    if (list.flags & kPairsMarked && reconnects(net)) ReconnPair(list, net);
  }
}

// Indexed by net. The reference shows what PairDrag has moved, and its contents are replaced by
// the next PairSelect.
const std::vector<NetPairs>& PairSelectedLists() { return ratsnest.selected; }

const Selection& PairSelection() { return ratsnest.selection; }

void PairDump(const char* title, int net, const NetPairs& list) {
  const auto dumpEnd = [](int index, const char* end, int x, int y, int component) {
    OutFormat("%d: %s [%s,%s]%s", index, end, BaseToStr(x), BaseToStr(y),
              component ? NameStr(latestComp(component).name) : "");
  };
  // Net 0 stands for a list that belongs to no particular net, which has no name to print.
  if (net != 0)
    OutFormat("%s: net %d \"%s\"", title, net, NameStr(NetGetPtr(net)->name));
  else
    OutFormat("%s:", title);
  int index = 0;
  for (const RatsnestPair& pair : list.pairs) {
    dumpEnd(index, "From", pair.fromX, pair.fromY, pair.fromComp);
    dumpEnd(index++, "To", pair.toX, pair.toY, pair.toComp);
  }
}
