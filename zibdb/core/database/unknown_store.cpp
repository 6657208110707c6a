/*
 * Keeps records in a map ordered by tag and key and hands out copies of them, one per call, with a
 * cursor that holds only the place of the last one.
 */
#include "zibdb/core/database/unknown_store.h"

#include <algorithm>
#include <cstring>

#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"

namespace {

using Records = std::map<UnknownStore::Place, std::vector<uint8_t>>;

Records& unknownRecords(int place) { return requireDb(5245202, place).unknown->records; }

UnknownStore::Place placeOf(const void* record) {
  DbUnknown head;
  std::memcpy(&head, record, sizeof head);
  return {head.tag, head.key};
}

/// Copies the record at `next` out and moves the cursor there; 0 at the end.
int copyOut(const Records& records, Records::const_iterator next, UnknownCursor& cursor, void* out,
            int length) {
  if (next == records.end()) {
    cursor.tag = 0;
    return 0;
  }
  cursor = {next->first.first, next->first.second};
  // A buffer shorter than the record gets its first bytes only, and the count returned is of
  // those: a record of 40 bytes gives 16 to a buffer of 16.
  const int copied = std::min(length, int(next->second.size()));
  std::memcpy(out, next->second.data(), copied);
  return copied;
}

}  // namespace

void UnknownKeep(const void* record) {
  const auto* bytes = static_cast<const uint8_t*>(record);
  DbUnknown head;
  std::memcpy(&head, record, sizeof head);
  // A second record with the same tag and key replaces the first.
  unknownRecords(901)[placeOf(record)].assign(bytes, bytes + head.length);
}

int UnknownFirst(UnknownCursor* cursor, void* record, int length) {
  const Records& records = unknownRecords(903);
  return copyOut(records, records.begin(), *cursor, record, length);
}

int UnknownNext(UnknownCursor* cursor, void* record, int length) {
  const Records& records = unknownRecords(904);
  const UnknownStore::Place last(cursor->tag, cursor->key);
  // The search goes by value, so records kept between two calls do not upset the cursor.
  return copyOut(records, records.upper_bound(last), *cursor, record, length);
}
