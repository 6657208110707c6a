#include "zibdb/core/database/copper_history.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <tuple>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"
#include "zibdb/scratch.h"

namespace {

constexpr int16_t kTag = 0x4843;
constexpr size_t kInOneRecord = (kMaxRecordSize - sizeof(DbUnknown)) / sizeof(FormerCopper);
constexpr size_t kMost = 16 * kInOneRecord;  ///< the oldest are forgotten
static_assert(sizeof(FormerCopper) == 32);

auto placeOf(const FormerCopper& piece) {
  return std::tuple(piece.from.x, piece.from.y, piece.to.x, piece.to.y, piece.centre.x,
                    piece.centre.y, piece.width, piece.layer);
}
bool comesBefore(const FormerCopper& a, const FormerCopper& b) { return placeOf(a) < placeOf(b); }

/// One direction for all.
void turn(FormerCopper& piece) {
  if (std::tie(piece.to.x, piece.to.y) >= std::tie(piece.from.x, piece.from.y)) return;
  if (piece.centre == piece.from) piece.centre = piece.to;
  std::swap(piece.from, piece.to);
}

FormerCopper viaAt(Point at) { return {at, at, at, 0, 0, 0}; }

void sortOut(TakenUp& pieces) {
  std::ranges::sort(pieces, comesBefore);
  const auto same = [](const auto& a, const auto& b) { return placeOf(a) == placeOf(b); };
  pieces.erase(std::unique(pieces.begin(), pieces.end(), same), pieces.end());
}

TakenUp copperOfBoard() {
  uint16_t layers[kMaxLayers + 1] = {};
  for (int i = 1; i <= boardHeader().layerCount; ++i) layers[i] = nameOfLayer(i);
  TakenUp pieces;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const RouteCorners route = *ConnGetPtr(id);
    for (const DbCrn& corner : route)
      if (corner.via != 0) pieces.push_back(viaAt(placeOf(corner)));
    for (int i = 0; i < route.last(); i = nextCorner(route, i)) {
      if (route[i].layer == 0) continue;
      const Point from = placeOf(route[i]), to = placeOf(route[nextCorner(route, i)]);
      const Point centre = startsArc(route, i) ? placeOf(route[i + 1]) : from;
      pieces.push_back({from, to, centre, std::max<int>(route[i].width, 1),
                        layers[std::min<int>(route[i].layer, kMaxLayers)], 0});
      turn(pieces.back());
    }
  }
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (const DbComp& part = *CompGetPtr(id); isFreeVia(part))
      pieces.push_back(viaAt({part.x, part.y}));
  sortOut(pieces);
  return pieces;
}

/// The times of each in the other list, where they are told.
template <class Visit>
void eachWithTimes(TakenUp& pieces, TakenUp others, Visit visit) {
  std::ranges::sort(others, comesBefore);
  for (FormerCopper& piece : pieces) {
    const auto same = std::ranges::lower_bound(others, piece, comesBefore);
    const bool isThere = same != others.end() && placeOf(*same) == placeOf(piece);
    visit(piece, isThere ? same->times : uint16_t{0});
  }
}

/// The newer ones of a piece go before the older.
void add(TakenUp& takenUp, TakenUp newer) {
  if (newer.empty()) return;
  eachWithTimes(newer, takenUp, [](FormerCopper& piece, uint16_t times) {
    piece.times = std::max(piece.times, times);
  });
  TakenUp sorted = newer;
  std::ranges::sort(sorted, comesBefore);
  std::erase_if(takenUp, [&](const FormerCopper& piece) {
    return std::ranges::binary_search(sorted, piece, comesBefore);
  });
  takenUp.insert(takenUp.end(), newer.begin(), newer.end());
  if (takenUp.size() > kMost) takenUp.erase(takenUp.begin(), takenUp.end() - kMost);
}

}  // namespace

uint16_t nameOfLayer(int layer) {
  uint32_t sum = 2166136261;
  for (const char c : std::string_view(NameStr(LevGetPtr(layer)->name)))
    sum = (sum ^ uint8_t(c)) * 16777619;
  return uint16_t(sum ^ sum >> 16);
}

void beginCopperHistory() { activeDb->copper.present = copperOfBoard(); }

void noteTakenUp() {
  CopperHistory& history = activeDb->copper;
  TakenUp gone, present = copperOfBoard();
  std::ranges::set_difference(history.present, present, std::back_inserter(gone), comesBefore);
  eachWithTimes(gone, history.takenUp, [](FormerCopper& piece, uint16_t times) {
    piece.times = uint16_t(std::min(times + 1, 0xFFFF));
  });
  add(history.takenUp, gone);
  history.present = std::move(present);
}

void joinHistories(const TakenUp& others) { add(activeDb->copper.takenUp, others); }

TakenUp takenUpSince(const TakenUp& one, const TakenUp& other) {
  TakenUp since;
  TakenUp pieces = one;
  eachWithTimes(pieces, other, [&](const FormerCopper& piece, uint16_t times) {
    if (piece.times > times) since.push_back(piece);
  });
  return since;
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
  return true;
}
