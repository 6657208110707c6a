#include "zibdb/core/database/save_history.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <numeric>
#include <span>
#include <string_view>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/rules.h"
#include "zibdb/database.h"
#include "zibdb/datum.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace {

constexpr int16_t kTag = 0x4853;
constexpr int16_t kTagWithoutRules = 0x4852;  ///< and with locks among the places
constexpr int16_t kTagWithoutPlaces = 0x4851;
constexpr int32_t Noted::*kSavesOfEach[] = {&Noted::nameSave, &Noted::copperSave, &Noted::valueSave,
                                            &Noted::placeSave, &Noted::lookSave};
constexpr int16_t kFormerTags[] = {0x4849, 0x4850};  ///< had all tracks that a board once had
enum List : int32_t { kSaves, kNoted, kDatum };      ///< the key of a record

int32_t numberOf(std::string_view bytes) {
  uint32_t number = 2166136261;
  for (const char byte : bytes) number = (number ^ uint8_t(byte)) * 16777619;
  return int32_t(number);
}

template <class Item>
int32_t numberOf(const std::vector<Item>& items) {
  return numberOf({reinterpret_cast<const char*>(items.data()), items.size() * sizeof(Item)});
}

/// A track, an arc or a via: where it begins, ends and has its centre, its width and layer.
using Piece = std::array<int32_t, 8>;

Piece pieceOf(Point a, Point b, Point centre, int width, int layer) {
  if (std::pair(b.x, b.y) < std::pair(a.x, a.y)) std::swap(a, b);
  return {a.x, a.y, b.x, b.y, centre.x, centre.y, width, layer};
}

void addPieces(RouteCorners route, std::vector<Piece>& pieces) {
  for (int i = 0; i < int(route.size()); i = nextCorner(route, i)) {
    const Point from = placeOf(route[i]);
    if (route[i].via != 0) pieces.push_back(pieceOf(from, from, from, 0, 0));
    if (i >= route.last() || route[i].layer == 0) continue;
    const Point to = placeOf(route[nextCorner(route, i)]);
    const Point centre = startsArc(route, i) ? placeOf(route[i + 1]) : Point{};
    pieces.push_back(pieceOf(from, to, centre, route[i].width, route[i].layer));
  }
}

/// Connections share tracks, and a repair may shift the board: so each piece counts once, and from
/// the corner of all.
void noteCopper(std::vector<Piece>& pieces, Noted& net) {
  std::ranges::sort(pieces);
  pieces.erase(std::unique(pieces.begin(), pieces.end()), pieces.end());
  Point corner{std::numeric_limits<int32_t>::max(), std::numeric_limits<int32_t>::max()};
  for (const Piece& piece : pieces)
    corner = {std::min(corner.x, piece[0]), std::min({corner.y, piece[1], piece[3]})};
  double length = 0;
  for (Piece& piece : pieces) {
    length += std::hypot(double(piece[2]) - piece[0], double(piece[3]) - piece[1]);
    const bool isArc = piece[4] != 0 || piece[5] != 0;
    for (int i = 0; i < (isArc ? 6 : 4); ++i) piece[i] -= i % 2 == 0 ? corner.x : corner.y;
  }
  net.copper = numberOf(pieces);
  net.pieces = int32_t(pieces.size());
  net.inches = float(length * boardHeader().baseUnitInches);
}

Noted presentPart(const DbComp& part) {
  const dbView& board = boardHeader();
  const Inches& datum = activeDb->saves.datum;
  Noted now{};
  now.uid = part.uid, now.name = numberOf(NameStr(part.name));
  now.value = numberOf(NameStr(part.value));
  now.x = float((double(part.x) - board.datumX) * board.baseUnitInches + datum.x);
  now.y = float((double(part.y) - board.datumY) * board.baseUnitInches + datum.y);
  now.turn = part.rotation << 16 | (part.flags & kPlaceFlags);
  now.look = part.flags & kLockFlags;
  return now;
}

void noteRules(const Rules& rules, Noted& owner) {
  std::vector<int32_t> all = rules.choices;
  all.insert(all.end(), rules.lengths.begin(), rules.lengths.end());
  owner.value = numberOf(all);
  owner.lengths = float(std::accumulate(rules.lengths.begin(), rules.lengths.end(), 0.0) *
                        boardHeader().baseUnitInches);
}

/// All as it is now, without saves.
std::vector<Noted> presentState() {
  std::vector<Noted> all;
  std::vector<std::vector<Piece>> copper(boardHeader().netCount + 1);
  std::vector<int> nets(boardHeader().componentCount + 1);  // of free vias
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    addPieces(connection, copper[connection.net]);
    eachEnd(connection, [&](Pin pin) { nets[pin.component] = connection.net; });
  }
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    Noted& part = all.emplace_back(presentPart(*CompGetPtr(id)));
    if (!isFreeVia(id)) continue;
    part.value = numberOf(NameStr(ThruGetPtr(SymGetThru(CompGetPtr(id)->footprint, 1))->name));
    if (nets[id] != 0) part.turn ^= NetGetPtr(nets[id])->uid;
  }
  for (int id = 1; id <= boardHeader().netCount; ++id) {
    Noted& net = all.emplace_back(NetGetPtr(id)->uid, numberOf(NameStr(NetGetPtr(id)->name)));
    noteCopper(copper[id], net), noteRules(rulesOfNet(id), net);
    net.look = NetGetPtr(id)->color;
  }
  for (int id = 1; id <= boardHeader().layerCount; ++id)
    noteRules(rulesOfLayer(id), all.emplace_back(LevGetPtr(id)->uid));
  return all;
}

bool hasSameCopper(const Noted& a, const Noted& b, bool isRounded) {
  constexpr float kHair = 0.001F;  // inches, for each piece
  if (!isRounded) return a.copper == b.copper;
  return a.pieces == b.pieces && std::abs(a.inches - b.inches) <= kHair * float(a.pieces);
}

bool hasSameValue(const Noted& a, const Noted& b, bool isRounded) {
  constexpr float kHair = 0.0005F;  // inches
  return a.value == b.value ||
         (isRounded && a.lengths != 0 && std::abs(a.lengths - b.lengths) <= kHair);
}

/// Whether what has changed in that save is alike.
bool isSame(const Noted& a, const Noted& b, int32_t Noted::*save, bool isRounded = false) {
  constexpr float kHair = 0.0001F;  // inches
  if (save == &Noted::nameSave) return a.name == b.name;
  if (save == &Noted::copperSave) return hasSameCopper(a, b, isRounded);
  if (save == &Noted::valueSave) return hasSameValue(a, b, isRounded);
  if (save == &Noted::lookSave) return a.look == b.look;
  return a.turn == b.turn && std::abs(a.x - b.x) <= kHair && std::abs(a.y - b.y) <= kHair;
}

/// Tells `changed` of each that is not as it was noted, with what of it is new.
template <class Changed>
void noteAnew(Changed changed) {
  SaveHistory& history = activeDb->saves;
  std::vector<Noted> state = presentState();
  for (Noted& now : state) {
    const Noted* const before = history.find(now.uid);
    for (int32_t Noted::*const save : kSavesOfEach)
      if (before && before->*save == 0 && !history.saves.empty())
        now.*save = history.saves.front();  // a former version did not tell
      else
        now.*save = before && isSame(*before, now, save, history.isRounded) ? before->*save
                                                                            : changed(now, save);
  }
  // Whoever has come to another state gets another number.
  const int32_t save = numberOf(state) | 1;
  bool isNew = false;
  history.noted.clear();
  history.isRounded = history.isFormer = history.isOutdated = false;
  for (Noted& now : state) {
    for (int32_t Noted::*const since : kSavesOfEach)
      if (now.*since == 0) now.*since = save, isNew = true;
    history.noted[now.uid] = now;
  }
  if (isNew && !history.knows(save)) history.saves.push_back(save);
}

template <class Item>
void writeList(List list, std::span<const Item> items, const std::function<void(void*)>& write) {
  constexpr size_t kInOneRecord = (kMaxRecordSize - sizeof(DbUnknown)) / sizeof(Item);
  std::vector<std::byte> record(kMaxRecordSize);
  for (size_t i = 0; i < items.size(); i += kInOneRecord) {
    const size_t bytes = std::min(items.size() - i, kInOneRecord) * sizeof(Item);
    const DbUnknown head{kTag, uint16_t(sizeof head + bytes), list, 0};
    std::memcpy(record.data(), &head, sizeof head);
    std::memcpy(record.data() + sizeof head, &items[i], bytes);
    write(record.data());
  }
}

/// Of what is noted, 0 for other records.
size_t sizeOfItem(int16_t tag) {
  return tag == kTag                ? sizeof(Noted)
         : tag == kTagWithoutRules  ? offsetof(Noted, look)
         : tag == kTagWithoutPlaces ? offsetof(Noted, value)
                                    : 0;
}

/// A save of 0 is unknown.
void completeFormer(Noted& item) {
  const bool isNet = item.value == 0;
  item.look = item.turn & kLockFlags, item.turn &= ~kLockFlags;
  item.lookSave = isNet ? 0 : item.placeSave;
  if (isNet) item.valueSave = 0;
}

}  // namespace

bool SaveHistory::knows(int32_t save) const {
  return std::ranges::find(saves, save) != saves.end();
}

const Noted* SaveHistory::find(int32_t uid) const {
  const auto found = noted.find(uid);
  return found != noted.end() ? &found->second : nullptr;
}

void noteSave() {
  noteAnew([](const Noted&, int32_t Noted::*) { return 0; });
}

void noteRepair() {
  noteAnew([](const Noted& now, int32_t Noted::*save) {
    const Noted* const before = activeDb->saves.find(now.uid);
    return before ? before->*save : 0;
  });
}

void noteMerge(const SaveHistory& ofFile, const std::map<int32_t, int32_t>& uidsInFile) {
  SaveHistory& board = activeDb->saves;
  const auto findInFile = [&](int32_t uid) {
    const auto there = uidsInFile.find(uid);
    return ofFile.find(there != uidsInFile.end() ? there->second : uid);
  };
  // What the file had changed and the board keeps as it was, is so by this merge.
  std::erase_if(board.noted, [&](const auto& item) {
    const Noted* const there = findInFile(item.first);
    return there && std::ranges::any_of(kSavesOfEach, [&](auto save) {
             return there->*save != 0 && !board.knows(there->*save);
           });
  });
  noteAnew([&](const Noted& now, int32_t Noted::*save) {
    const Noted* const there = findInFile(now.uid);
    return there && isSame(*there, now, save) ? there->*save : 0;
  });
  for (const int32_t save : ofFile.saves)
    if (!board.knows(save)) board.saves.push_back(save);
}

void setDatum(int x, int y) {
  changeHeader([&](dbView& header) {
    Inches& datum = activeDb->saves.datum;
    datum.x += (double(x) - header.datumX) * header.baseUnitInches;
    datum.y += (double(y) - header.datumY) * header.baseUnitInches;
    header.datumX = x, header.datumY = y;
  });
}

void writeSaveHistory(const std::function<void(void* record)>& write) {
  std::vector<Noted> noted;
  for (const auto& [uid, item] : activeDb->saves.noted) noted.push_back(item);
  writeList<int32_t>(kSaves, activeDb->saves.saves, write);
  writeList<Noted>(kNoted, noted, write);
  writeList<Inches>(kDatum, {&activeDb->saves.datum, 1}, write);
}

bool isSaveHistory(const DbUnknown& record) {
  return sizeOfItem(record.tag) != 0 || std::ranges::count(kFormerTags, record.tag) != 0;
}

void readSaveHistory(const DbUnknown& record, SaveHistory& history) {
  if (sizeOfItem(record.tag) == 0) return;
  history.isOutdated |= record.tag != kTag && !history.noted.empty() && !history.isFormer;
  if (history.isOutdated) return;  // to that version all was new
  const auto each = [&]<class Item>(Item item, size_t size, auto take) {
    const auto* const bytes = reinterpret_cast<const std::byte*>(&record);
    for (size_t at = sizeof record; at + size <= record.length; at += size)
      std::memcpy(&item, bytes + at, size), take(item);
  };
  if (record.key == kSaves)
    each(int32_t{}, sizeof(int32_t), [&](int32_t save) { history.saves.push_back(save); });
  else if (record.key == kDatum)
    each(Inches{}, sizeof(Inches), [&](Inches datum) { history.datum = datum; });
  else
    each(Noted{}, sizeOfItem(record.tag), [&](Noted item) {
      if (record.tag != kTag) completeFormer(item), history.isFormer = true;
      history.noted[item.uid] = item;
    });
}
