#include "zibdb/core/database/save_history.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "zibdb/core/database/aspects.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"
#include "zibdb/datum.h"

namespace {

constexpr int16_t kTag = 0x4854;
enum List : int32_t { kSaves, kNoted };  ///< the key of a record

int32_t numberOf(const std::vector<Noted>& state) {
  uint32_t number = 2166136261;
  for (const Noted& item : state)
    for (const int32_t value : {item.uid, item.aspect, item.number, item.save})
      number = (number ^ uint32_t(value) ^ number >> 15) * 16777619;
  return int32_t(number | 1);
}

/// What things had at the last save and have no more.
std::vector<Noted> goneSince(const std::vector<Noted>& noted, const std::vector<Noted>& state) {
  std::vector<Noted> gone;
  std::ranges::set_difference(noted, state, std::back_inserter(gone), {}, &Noted::key, &Noted::key);
  std::erase_if(gone, [&](const Noted& item) {
    return !std::ranges::binary_search(state, item.uid, {}, &Noted::uid);
  });
  for (Noted& item : gone) item.number = item.save = 0;
  return gone;
}

/// `sinceWhen` tells the save since which something is so, 0: now. It gets what was noted, or null.
template <class SinceWhen>
void noteAnew(SinceWhen sinceWhen) {
  SaveHistory& history = activeDb->saves;
  std::vector<Noted> state = presentState();
  const std::vector<Noted> gone = goneSince(history.noted, state);
  const auto middle = state.insert(state.end(), gone.begin(), gone.end());
  std::ranges::inplace_merge(state, middle, {}, &Noted::key);
  auto before = history.noted.begin();
  for (Noted& now : state) {
    while (before != history.noted.end() && before->key() < now.key()) ++before;
    const bool isNoted = before != history.noted.end() && before->key() == now.key();
    if (now.save == 0) now.save = sinceWhen(now, isNoted ? &*before : nullptr);
  }
  // Whoever has come to another state gets another number, also where it was like that before.
  int32_t save = numberOf(state);
  while (history.knows(save)) save = int32_t(uint32_t(save) + 2);
  bool isNew = false;
  for (Noted& now : state)
    if (now.save == 0) now.save = save, isNew = true;
  history.noted = std::move(state);
  history.isConverted = false;
  if (isNew) history.saves.push_back(save);
}

/// Where two boards write the same in one way. What else has changed in a merge is as in the file,
/// though perhaps rounded, or with other unique ids.
bool isExact(int32_t aspect) {
  return aspect == kNameOfPart || aspect == kNameOfNet || aspect == kTracks || aspect == kViaKinds;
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

template <class Item>
void readList(const DbUnknown& record, std::vector<Item>& items) {
  const auto* const first = reinterpret_cast<const Item*>(&record + 1);
  items.insert(items.end(), first, first + (record.length - sizeof record) / sizeof(Item));
}

}  // namespace

bool SaveHistory::knows(int32_t save) const {
  return std::ranges::find(saves, save) != saves.end();
}

const Noted* SaveHistory::find(int32_t uid, int32_t aspect) const {
  const auto found =
      std::ranges::lower_bound(noted, Noted{uid, aspect, 0, 0}.key(), {}, &Noted::key);
  return found != noted.end() && found->uid == uid && found->aspect == aspect ? &*found : nullptr;
}

void noteSave() {
  noteAnew([&saves = activeDb->saves](const Noted& now, const Noted* before) {
    // What a former version has not noted of a thing, nobody has changed.
    if (!before && now.aspect >= kRouting && now.aspect < kNetOfPin &&
        std::ranges::binary_search(saves.noted, now.uid, {}, &Noted::uid))
      return kNobodys;
    const bool isRounded = saves.isConverted && now.aspect == kTracks;
    return before && (before->number == now.number || isRounded) ? before->save : 0;
  });
}

void noteRepair() {
  noteAnew([](const Noted&, const Noted* before) { return before ? before->save : 0; });
}

void noteMerge(const SaveHistory& ofFile, const std::map<int32_t, int32_t>& uidsInFile) {
  SaveHistory& board = activeDb->saves;
  noteAnew([&](const Noted& now, const Noted* before) {
    const auto uid = uidsInFile.find(now.uid);
    const Noted* const there =
        ofFile.find(uid != uidsInFile.end() ? uid->second : now.uid, now.aspect);
    const bool isAsBefore = before && before->number == now.number;
    // Vias for which a board lacks the kind or the room are no change of those that the file has.
    const bool isNews = board.isNews(there) && !(isAsBefore && now.aspect == kViaKinds);
    if (!there || (isAsBefore && !isNews)) return isAsBefore ? before->save : 0;
    // What the file had changed and the board keeps as it was, is so by this merge.
    const bool isOfFile = there->number == now.number || (!isAsBefore && !isExact(now.aspect));
    return isOfFile ? there->save : 0;
  });
  for (const int32_t save : ofFile.saves)
    if (!board.knows(save)) board.saves.push_back(save);
}

void setDatum(int x, int y) {
  const bool hasHistory = !activeDb->saves.noted.empty();
  if (hasHistory) noteSave();
  changeHeader([=](dbView& header) { header.datumX = x, header.datumY = y; });
  if (hasHistory) noteRepair();
}

void writeSaveHistory(const std::function<void(void* record)>& write) {
  writeList<int32_t>(kSaves, activeDb->saves.saves, write);
  writeList<Noted>(kNoted, activeDb->saves.noted, write);
}

bool isSaveHistory(const DbUnknown& record) { return record.tag == kTag; }

void readSaveHistory(const DbUnknown& record, SaveHistory& history) {
  if (!isSaveHistory(record)) return;
  record.key == kSaves ? readList(record, history.saves) : readList(record, history.noted);
}
