/*
 * Lists, deletes and copies the obstacles and texts of an owner by merging the stored tables with
 * the open edit. The constructor groups the edit's entries by owner once; idsOf joins that list
 * with the stored records the edit does not hold. Deletions and copies go back into the edit, and
 * a copy joins the list at once, so that a later step of the same operation finds it. New ids
 * count down from the table's limit towards the stored ones, and the two must not meet.
 */
#include "editor/edits/owned_drawing.h"

#include <algorithm>
#include <array>
#include <map>

#include "editor/edits/names.h"
#include "editor/edits/refusal.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace edits {

namespace {

using namespace texts::edits;

constexpr int kNamedAfterUid = -1;

int ownerOf(int kind, const void* record) {
  return kind == kKindObstacle ? static_cast<const DbObs*>(record)->owner
                               : static_cast<const DbText*>(record)->owner;
}

std::vector<int> storedIds(int kind, int owner) {
  std::vector<int> ids;
  // An owner without a stored record has no chain to walk and yields nothing.
  if (!KindIdValid(owner > 0 ? kKindFootprint : kKindComponent, std::abs(owner))) return ids;
  if (kind == kKindObstacle) {
    int id = owner > 0 ? ObsSymFirst(owner) : ObsCompFirst(-owner);
    // This walk ends at the first record of another owner, whereas the one for texts passes over
    // such records and goes on.
    for (; id != 0 && ObsGetPtr(id)->owner == owner; id = ObsNext(id)) ids.push_back(id);
  } else {
    DbText text;
    for (int id = owner > 0 ? TextSymFirst(owner) : TextCompFirst(-owner); id; id = TextNext(id)) {
      TextGet(id, &text);
      if (text.owner == owner) ids.push_back(id);
    }
  }
  return ids;
}

void mirror(DbObs& obstacle) { MirrorObs(&obstacle, 0); }
void mirror(DbText& text) { MirrorText(&text, text.x); }

void markCopied(DbObs& obstacle, int number) {
  obstacle.flags |= kObsWithComponent;
  obstacle.name = createFreeName(ObsFind, std::to_string(number));
}

void markCopied(DbText& text, int number) {
  text.flags |= kTextWithComponent;
  text.name = createFreeName(TextFind, std::to_string(number));
}

DbText textOf(int id, OwnedDrawing::Copy how) {
  DbText text;
  AltGet(kKindText, id, &text);
  if (how == OwnedDrawing::kMirrored) mirror(text);
  return text;
}

/// By layer, with all that a person can change of them.
using Names = std::map<int, std::multiset<std::array<int, 9>>>;

// Texts of other types are left out. Equal names on a layer each count, so that two twins differ
// from a single one.
Names namesAmong(const std::vector<int>& texts, OwnedDrawing::Copy how) {
  Names names;
  for (const int id : texts) {
    const DbText text = textOf(id, how);
    if (text.type != kTextReference) continue;
    names[text.layer].insert({text.x, text.y, text.rotation, text.height, text.widthPercent,
                              text.strokeWidth, text.charAngle, text.radius,
                              text.flags & kTextMirrored});
  }
  return names;
}

}  // namespace

OwnedDrawing::OwnedDrawing() {
  for (Table* table : {&obstacles_, &texts_})
    for (const AltView& entry : editEntries(table->kind))
      table->edited[ownerOf(table->kind, AltLoadPtr(entry.index)->record)].push_back(entry.id);
}

/// Those that stay, the lowest first.
std::vector<int> OwnedDrawing::idsOf(const Table& table, int owner) {
  std::vector<int> ids = storedIds(table.kind, owner);
  // The edit's version may have another owner or be deleted, so the stored one does not count.
  // With 3, 5 and 8 stored, 5 deleted and 900 created in the edit, the result is 3, 8, 900.
  std::erase_if(ids, [&](int id) { return AltGetObj(table.kind, id) != 0; });
  if (const auto edited = table.edited.find(owner); edited != table.edited.end()) {
    for (const int id : edited->second)
      if (!(AltLoadPtr(AltGetObj(table.kind, id))->view.flags & kAltDeleted)) ids.push_back(id);
  }
  std::ranges::sort(ids);
  return ids;
}

int OwnedDrawing::takeId(Table& table) {
  while (AltGetObj(table.kind, table.nextId) != 0) --table.nextId;
  // Ids up to the record count are left to the stored records. With 100 of them, 101 is the last
  // id to be had.
  if (table.nextId <= recordCount(table.kind)) refuse(0, kNoRoomForDrawing);
  return table.nextId--;
}

void OwnedDrawing::removeBut(int owner, const std::set<int>& texts) {
  // One buffer serves both tables, so a DbText has to fit into it.
  const Scratch<DbObs> record;  // or a text
  for (const Table* table : {&obstacles_, &texts_}) {
    for (const int id : idsOf(*table, owner)) {
      if (table == &texts_ && texts.contains(id)) continue;
      AltGet(table->kind, id, record.get());
      putInEdit(table->kind, id, record.get(), kAltDeleted);
    }
  }
}

template <class Record>
void OwnedDrawing::copyOf(Table& table, const std::vector<int>& ids, int to, Copy how) {
  const Scratch<Record> record;
  int number = recordCount(table.kind);
  for (const int source : ids) {
    AltGet(table.kind, source, record.get());
    record->owner = int16_t(to);
    record->uid = 0;
    record->name = kNamedAfterUid;
    if (how == kMirrored) mirror(*record);
    // Has to follow the line that sets kNamedAfterUid, which would overwrite the number. With 40
    // stored records the first copy asks for a name from 41.
    if (how == kWithComponent) markCopied(*record, ++number);
    const int id = takeId(table);
    putInEdit(table.kind, id, record.get(), kAltCreated);
    table.edited[to].push_back(id);
  }
}

void OwnedDrawing::copy(int from, int to, Copy how) {
  copyOf<DbObs>(obstacles_, idsOf(obstacles_, from), to, how);
  copyOf<DbText>(texts_, idsOf(texts_, from), to, how);
}

void OwnedDrawing::replace(int component, int former, int footprint, Copy how) {
  const std::vector<int> own = idsOf(texts_, -component);
  std::vector<int> drawn = idsOf(texts_, footprint);
  Names names = namesAmong(own, kAsItIs), drawnNames = namesAmong(drawn, how);
  // The open edit has the footprint's new drawing, and the table what it has shown until now.
  Names shown = namesAmong(storedIds(kKindText, footprint), how);
  const auto isKept = [&](const DbText& text) {
    if (text.type != kTextReference) return false;
    return !drawnNames.contains(text.layer) ||
           (former == footprint && names[text.layer] != shown[text.layer]);
  };
  std::set<int> kept;
  for (const int id : own)
    if (isKept(textOf(id, kAsItIs))) kept.insert(id);
  // The same test as for the component's own names, so that a layer gets its names from one side
  // and not from both. Texts that are no names fail it: the component's are removed and the
  // footprint's copied.
  std::erase_if(drawn, [&](int id) { return isKept(textOf(id, how)); });
  // Comes before the copying, since removeBut would also find the new records under this owner and
  // delete them.
  removeBut(-component, kept);
  copyOf<DbObs>(obstacles_, idsOf(obstacles_, footprint), -component, how);
  copyOf<DbText>(texts_, drawn, -component, how);
}

void OwnedDrawing::requireRoom(int owner, int copies) const {
  for (const Table* table : {&obstacles_, &texts_}) {
    // In 64 bits, so that many copies of a large drawing cannot overflow.
    const int64_t needed = int64_t{copies} * std::ssize(idsOf(*table, owner));
    if (recordCount(table->kind) + needed > table->nextId) refuse(0, kNoRoomForDrawing);
  }
}

}  // namespace edits
