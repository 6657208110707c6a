#include "zibdb/core/database/copper_history.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <numeric>
#include <string_view>
#include <tuple>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace {

constexpr int16_t kTag = 0x4849;
constexpr size_t kInOneRecord = (kMaxRecordSize - sizeof(DbUnknown)) / sizeof(FormerCopper);
constexpr size_t kMost = 16 * kInOneRecord;  ///< the oldest are forgotten
static_assert(sizeof(FormerCopper) == 36);

auto placeOf(const FormerCopper& piece) {
  return std::tuple(piece.from.x, piece.from.y, piece.to.x, piece.to.y, piece.centre.x,
                    piece.centre.y, piece.width, piece.net, piece.layer);
}
bool comesBefore(const FormerCopper& a, const FormerCopper& b) { return placeOf(a) < placeOf(b); }

/// One direction for all.
void turn(FormerCopper& piece) {
  if (std::tie(piece.to.x, piece.to.y) >= std::tie(piece.from.x, piece.from.y)) return;
  if (piece.centre == piece.from) piece.centre = piece.to;
  std::swap(piece.from, piece.to);
}

FormerCopper viaAt(Point at) { return {at, at, at, 0, 0, 0}; }

// ------------------------------------------------------------------------- straight pieces of a
// line

bool lies(Point a, Point before) { return std::tie(a.x, a.y) < std::tie(before.x, before.y); }

struct Line {
  uint32_t net;
  uint32_t layer;
  int width, dx, dy;
  int64_t offset;

  explicit Line(const FormerCopper& piece)
      : net(piece.net),
        layer(piece.layer),
        width(piece.width),
        dx(piece.to.x - piece.from.x),
        dy(piece.to.y - piece.from.y) {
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

/// In order, each once.
void sortOut(TakenUp& pieces) {
  const Lines lines = linesOf(pieces);
  std::erase_if(pieces, [](const FormerCopper& piece) { return isStraight(piece); });
  for (const auto& [line, parts] : lines)
    for (const auto& [from, to] : parts)
      pieces.push_back({from, to, from, line.width, line.net, line.layer});
  std::ranges::sort(pieces, comesBefore);
  const auto same = [](const auto& a, const auto& b) { return placeOf(a) == placeOf(b); };
  pieces.erase(std::unique(pieces.begin(), pieces.end(), same), pieces.end());
}

TakenUp copperOfBoard() {
  uint32_t layers[kMaxLayers + 1] = {};
  for (int i = 1; i <= boardHeader().layerCount; ++i) layers[i] = nameOfLayer(i);
  std::vector<uint32_t> nets(boardHeader().netCount + 1);
  for (int i = 1; i <= boardHeader().netCount; ++i) nets[i] = nameOfNet(i);
  TakenUp pieces;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    const RouteCorners route = connection;
    for (const DbCrn& corner : route)
      if (corner.via != 0) pieces.push_back(viaAt(placeOf(corner)));
    for (int i = 0; i < route.last(); i = nextCorner(route, i)) {
      if (route[i].layer == 0) continue;
      const Point from = placeOf(route[i]), to = placeOf(route[nextCorner(route, i)]);
      const Point centre = startsArc(route, i) ? placeOf(route[i + 1]) : from;
      pieces.push_back({from, to, centre, std::max<int>(route[i].width, 1), nets[connection.net],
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

uint32_t sumOf(int name) {
  uint32_t sum = 2166136261;
  for (const char c : std::string_view(NameStr(name))) sum = (sum ^ uint8_t(c)) * 16777619;
  return sum;
}

}  // namespace

uint32_t nameOfLayer(int layer) { return sumOf(LevGetPtr(layer)->name); }

uint32_t nameOfNet(int net) { return sumOf(NetGetPtr(net)->name); }

void beginCopperHistory() { activeDb->copper.present = copperOfBoard(); }

void noteTakenUp() {
  CopperHistory& history = activeDb->copper;
  TakenUp present = copperOfBoard();
  const TakenUp gone = goneOf(history.present, present), laid = goneOf(present, history.present);
  TakenUp& takenUp = history.takenUp;
  takenUp = takenUpSince(takenUpSince(takenUp, gone), laid);
  takenUp.insert(takenUp.end(), gone.begin(), gone.end());
  if (takenUp.size() > kMost) takenUp.erase(takenUp.begin(), takenUp.end() - kMost);
  history.present = std::move(present);
}

void joinHistories(const TakenUp& others) {
  CopperHistory& history = activeDb->copper;
  const TakenUp more = takenUpSince(others, history.takenUp);
  history.takenUp.insert(history.takenUp.begin(), more.begin(), more.end());
}

TakenUp takenUpSince(const TakenUp& one, const TakenUp& other) {
  TakenUp others = other;
  sortOut(others);
  return goneOf(one, others);
}

void writeCopperHistory(const std::function<void(void* record)>& write) {
  const TakenUp& pieces = activeDb->copper.takenUp;
  std::vector<std::byte> record(kMaxRecordSize);
  for (size_t i = 0; i < pieces.size(); i += kInOneRecord) {
    const size_t bytes = std::min(pieces.size() - i, kInOneRecord) * sizeof(FormerCopper);
    const DbUnknown head{kTag, uint16_t(sizeof head + bytes), int32_t(i / kInOneRecord), 0};
    std::memcpy(record.data(), &head, sizeof head);
    std::memcpy(record.data() + sizeof head, &pieces[i], bytes);
    write(record.data());
  }
}

bool readCopperHistory(const void* record, TakenUp& takenUp) {
  DbUnknown head;
  std::memcpy(&head, record, sizeof head);
  if (head.tag != kTag || head.nameCount != 0 || head.length < sizeof head) return false;
  const size_t count = (head.length - sizeof head) / sizeof(FormerCopper), first = takenUp.size();
  if (head.length != sizeof head + count * sizeof(FormerCopper)) return false;
  if (first + count > kMost) return true;
  takenUp.resize(first + count);
  std::memcpy(takenUp.data() + first, static_cast<const std::byte*>(record) + sizeof head,
              count * sizeof(FormerCopper));
  const auto isSound = [](const FormerCopper& piece) {
    const auto isPlace = [](Point at) {
      return std::abs(int64_t{at.x}) <= 2 * kFarthest && std::abs(int64_t{at.y}) <= 2 * kFarthest;
    };
    return isPlace(piece.from) && isPlace(piece.to) && isPlace(piece.centre) && piece.width >= 0 &&
           piece.width <= kFarthest;
  };
  std::erase_if(takenUp, [&](const FormerCopper& piece) { return !isSound(piece); });
  return true;
}
