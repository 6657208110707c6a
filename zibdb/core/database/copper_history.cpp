/*
 * Keeps account of which copper lies on the board and which was taken up, so that two histories
 * can be compared. The board is read as plain pieces (straight tracks, arcs and vias) and set
 * against the pieces noted before; the differences move between the lists in activeDb->copper.
 * Newly laid copper is stamped with a state, by which another history can tell whether it ever
 * knew that piece. All comparisons go through less, which brings both sides into one direction and
 * subtracts straight tracks by length, not piece by piece. The lists are written to and read from
 * records of limited size.
 */
#include "zibdb/core/database/copper_history.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <numeric>
#include <set>
#include <tuple>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace {

constexpr int16_t kTag = 0x4850;
constexpr int16_t kFormerTag = 0x4849;                ///< had the names of nets, and no states
enum List : int32_t { kTakenUp, kPresent, kStates };  ///< the key of a record
constexpr size_t kMost = 25000, kMostStates = 5000;   ///< the oldest are forgotten
// Pieces are copied byte for byte into records, so their size is part of the stored format.
static_assert(sizeof(FormerCopper) == 40);

// The state is left out on purpose: the same copper laid at different times compares equal.
auto placeOf(const FormerCopper& piece) {
  return std::tuple(piece.from.x, piece.from.y, piece.to.x, piece.to.y, piece.centre.x,
                    piece.centre.y, piece.width, piece.net, piece.layer);
}
bool comesBefore(const FormerCopper& a, const FormerCopper& b) { return placeOf(a) < placeOf(b); }

/// One direction for all.
void turn(FormerCopper& piece) {
  if (std::tie(piece.to.x, piece.to.y) >= std::tie(piece.from.x, piece.from.y)) return;
  // A straight piece has its centre at its start, so the centre must follow the swap, or
  // isStraight would take the piece for an arc.
  if (piece.centre == piece.from) piece.centre = piece.to;
  std::swap(piece.from, piece.to);
}

// Width, net and layer are 0, so vias are compared by place alone.
FormerCopper viaAt(Point at) { return {at, at, at, 0, 0, 0}; }

// ------------------------------------------------------------------------- straight pieces of a
// line

bool lies(Point a, Point before) { return std::tie(a.x, a.y) < std::tie(before.x, before.y); }

// Names the endless line a track lies on, together with its net, layer and width, so that tracks
// with equal keys can be joined or subtracted along it.
struct Line {
  int32_t net, layer;
  int width, dx, dy;
  int64_t offset;

  explicit Line(const FormerCopper& piece)
      : net(piece.net),
        layer(piece.layer),
        width(piece.width),
        dx(piece.to.x - piece.from.x),
        dy(piece.to.y - piece.from.y) {
    // The direction is reduced and the offset is the same for all points of the line: (2,1) to
    // (6,3) and (6,3) to (8,4) both give direction 2,1 and offset 0. The ends must differ, or the
    // divisor would be 0.
    const int common = std::gcd(dx, dy);
    dx /= common, dy /= common;
    offset = int64_t{dx} * piece.from.y - int64_t{dy} * piece.from.x;
  }
  friend auto operator<=>(const Line&, const Line&) = default;
};

/// Where the copper of each begins and ends, in order. Tracks meet others, or lie on them, and are
/// cut and joined there without being changed.
using Lines = std::map<Line, std::vector<std::pair<Point, Point>>>;

bool isStraight(const FormerCopper& piece) {
  return !piece.isVia() && piece.centre == piece.from && piece.to != piece.from;
}

Lines linesOf(const TakenUp& pieces) {
  Lines lines;
  for (const FormerCopper& piece : pieces)
    if (isStraight(piece)) lines[Line(piece)].emplace_back(piece.from, piece.to);
  for (auto& [line, parts] : lines) {
    std::ranges::sort(parts, [](const auto& a, const auto& b) { return lies(a.first, b.first); });
    size_t last = 0;
    for (const auto& [from, to] : parts) {
      // A new part begins only after a real gap; parts that touch or overlap are joined. Stretches
      // 0-5, 5-8 and 10-12 become 0-8 and 10-12. The result is packed into the front of the same
      // vector, where last cannot overtake the part being read.
      if (lies(parts[last].second, from))
        parts[++last] = {from, to};
      else if (lies(parts[last].second, to))
        parts[last].second = to;
    }
    parts.resize(last + 1);
  }
  return lines;
}

/// What is left of the former pieces is no more there.
TakenUp goneOf(const TakenUp& former, const TakenUp& present) {
  // The present pieces must be sorted by comesBefore for the binary search, and all pieces turned
  // one way. less sees to both.
  const Lines lines = linesOf(present);
  TakenUp gone;
  for (FormerCopper piece : former) {
    if (!isStraight(piece)) {
      if (!std::ranges::binary_search(present, piece, comesBefore)) gone.push_back(piece);
      continue;
    }
    const Point end = piece.to;
    const auto add = [&](Point to) {
      if (!lies(piece.from, to)) return;
      gone.push_back(piece);
      gone.back().to = to, gone.back().centre = piece.from;
    };
    // Cuts the present parts out of the former piece from start to end. With 0-10 before and 2-4
    // and 6-12 now, 0-2 and 4-6 are gone. What remains keeps the net, width and state of the
    // former piece.
    if (const auto line = lines.find(Line(piece)); line != lines.end())
      for (const auto& [from, to] : line->second) {
        if (!lies(piece.from, to)) continue;
        if (!lies(from, end)) break;
        add(from);
        piece.from = to;
      }
    add(end);
  }
  return gone;
}

/// In order, each once, whatever their states.
void sortOut(TakenUp& pieces) {
  // The lines must be collected before the straight pieces are erased. They come back joined and
  // without their states, so this is used where states do not matter.
  const Lines lines = linesOf(pieces);
  std::erase_if(pieces, [](const FormerCopper& piece) { return isStraight(piece); });
  for (const auto& [line, parts] : lines)
    for (const auto& [from, to] : parts)
      pieces.push_back({from, to, from, line.width, line.net, line.layer});
  std::ranges::sort(pieces, comesBefore);
  const auto same = [](const auto& a, const auto& b) { return placeOf(a) == placeOf(b); };
  pieces.erase(std::unique(pieces.begin(), pieces.end(), same), pieces.end());
}

/// Another unit, or a damaged file, may have turned some round.
TakenUp less(TakenUp pieces, TakenUp others) {
  for (TakenUp* const turned : {&pieces, &others}) std::ranges::for_each(*turned, turn);
  sortOut(others);
  return goneOf(pieces, others);
}
/// What of the first the others are as well.
TakenUp both(const TakenUp& pieces, const TakenUp& others) {
  // Subtracts what is not shared: 0-10 and 4-20 leave 0-4 unshared, so 4-10 is the result. States
  // come from the first list.
  return less(pieces, less(pieces, others));
}
void append(TakenUp& pieces, const TakenUp& more) {
  pieces.insert(pieces.end(), more.begin(), more.end());
}

TakenUp copperOfBoard() {
  int32_t layers[kMaxLayers + 1] = {};
  for (int i = 1; i <= boardHeader().layerCount; ++i) layers[i] = LevGetPtr(i)->uid;
  TakenUp pieces;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    const RouteCorners route = connection;
    for (const DbCrn& corner : route)
      if (corner.via != 0) pieces.push_back(viaAt(placeOf(corner)));
    // nextCorner steps over the middle corner of an arc, which holds its centre and is not an end
    // of a piece.
    for (int i = 0; i < route.last(); i = nextCorner(route, i)) {
      // A stretch on layer 0 has no copper.
      if (route[i].layer == 0) continue;
      const Point from = placeOf(route[i]), to = placeOf(route[nextCorner(route, i)]);
      const Point centre = startsArc(route, i) ? placeOf(route[i + 1]) : from;
      pieces.push_back({from, to, centre, std::max<int>(route[i].width, 1),
                        NetGetPtr(connection.net)->uid,
                        layers[std::min<int>(route[i].layer, kMaxLayers)]});
      turn(pieces.back());
    }
  }
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (const DbComp& part = *CompGetPtr(id); isFreeVia(part))
      pieces.push_back(viaAt({part.x, part.y}));
  sortOut(pieces);
  return pieces;
}

template <class Item>
void writeList(List list, const std::vector<Item>& items, const std::function<void(void*)>& write) {
  constexpr size_t kInOneRecord = (kMaxRecordSize - sizeof(DbUnknown)) / sizeof(Item);
  std::vector<std::byte> record(kMaxRecordSize);
  for (size_t i = 0; i < items.size(); i += kInOneRecord) {
    const size_t bytes = std::min(items.size() - i, kInOneRecord) * sizeof(Item);
    // The length counts the head as well as the items, and the reader works out the number of
    // items from it.
    const DbUnknown head{kTag, uint16_t(sizeof head + bytes), list, 0};
    std::memcpy(record.data(), &head, sizeof head);
    std::memcpy(record.data() + sizeof head, &items[i], bytes);
    write(record.data());
  }
}

}  // namespace

void beginCopperHistory() {
  TakenUp& present = activeDb->copper.present;
  const TakenUp onBoard = copperOfBoard();
  // Pieces still on the board keep their states; those missing are dropped without counting as
  // taken up. Copper not known before is then added without a state.
  present = both(present, onBoard);
  append(present, less(onBoard, present));
}

void noteTakenUp() {
  auto& [takenUp, present, states] = activeDb->copper;
  const TakenUp onBoard = copperOfBoard();
  // Both differences are taken before any list changes, as the steps below rely on the former
  // contents.
  const TakenUp gone = less(present, onBoard), laid = less(onBoard, present);
  // Copper laid again where it was once taken up gets its former state back and leaves the
  // taken-up list; just the rest receives a new state.
  const TakenUp again = both(takenUp, laid);
  TakenUp anew = less(laid, again);
  if (!anew.empty()) {
    states.push_back(DbCreateUID());
    if (states.size() > kMostStates) states.erase(states.begin());
    for (FormerCopper& piece : anew) piece.state = states.back();
  }
  present = less(present, gone);
  append(present, again), append(present, anew);
  // What is gone is first removed and then appended, so it appears once and counts as newest. The
  // limit cuts from the front, where the oldest lie.
  takenUp = less(less(takenUp, gone), again);
  append(takenUp, gone);
  if (takenUp.size() > kMost) takenUp.erase(takenUp.begin(), takenUp.end() - kMost);
}

void joinHistories(const CopperHistory& other) {
  auto& [takenUp, present, states] = activeDb->copper;
  const TakenUp more = less(other.takenUp, takenUp);
  // Put in front, so the other history's pieces are the first to be forgotten.
  takenUp.insert(takenUp.begin(), more.begin(), more.end());
  for (const int32_t state : other.states)
    if (std::ranges::find(states, state) == states.end()) states.push_back(state);
  // Without a state, a piece counts as known to every history and is not written out as present.
  for (FormerCopper& piece : present) piece.state = 0;
}

TakenUp takenUpSince(const CopperHistory& one, const CopperHistory& other) {
  const std::set<int32_t> known(other.states.begin(), other.states.end());
  TakenUp pieces = one.takenUp;
  // Copper laid in a state the other history does not know was never there for it, so its removal
  // is no news. Pieces without a state are kept.
  std::erase_if(pieces, [&](const FormerCopper& piece) {
    return piece.state != 0 && !known.contains(piece.state);
  });
  return less(pieces, other.takenUp);
}

void writeCopperHistory(const std::function<void(void* record)>& write) {
  const auto& [takenUp, present, states] = activeDb->copper;
  TakenUp dated = present;
  // Copper without a state can be found again on the board by beginCopperHistory, so it need not
  // be stored.
  std::erase_if(dated, [](const FormerCopper& piece) { return piece.state == 0; });
  writeList(kTakenUp, takenUp, write);
  writeList(kPresent, dated, write);
  writeList(kStates, states, write);
}

bool readCopperHistory(const void* record, CopperHistory& history) {
  DbUnknown head;
  std::memcpy(&head, record, sizeof head);
  // True tells the caller that the record belongs here, even though the former format is passed
  // over without being read.
  if (head.tag == kFormerTag) return true;
  if (head.tag != kTag || head.nameCount != 0) return false;
  const auto read = [&]<class Item>(std::vector<Item>& list, size_t most) {
    // A length shorter than the head counts as no items, and an incomplete last item is dropped.
    const size_t count = std::max<int>(head.length - int{sizeof head}, 0) / sizeof(Item);
    const size_t first = list.size();
    // A record that would take the list past its limit is ignored as a whole.
    if (first + count > most) return;
    list.resize(first + count);
    std::memcpy(list.data() + first, static_cast<const std::byte*>(record) + sizeof head,
                count * sizeof(Item));
  };
  if (head.key == kStates)
    read(history.states, kMostStates);
  else
    read(head.key == kPresent ? history.present : history.takenUp, kMost);
  // Bounds places to the same range that moving a board clamps to, which keeps later differences
  // of coordinates within reach.
  const auto isSound = [](const FormerCopper& piece) {
    const auto isPlace = [](Point at) {
      return std::abs(int64_t{at.x}) <= 2 * kFarthest && std::abs(int64_t{at.y}) <= 2 * kFarthest;
    };
    return isPlace(piece.from) && isPlace(piece.to) && isPlace(piece.centre) && piece.width >= 0 &&
           piece.width <= kFarthest;
  };
  for (TakenUp* const pieces : {&history.takenUp, &history.present})
    std::erase_if(*pieces, [&](const FormerCopper& piece) { return !isSound(piece); });
  return true;
}
