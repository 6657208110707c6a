/*
 * Hashes names with their letters in upper case and compares them regardless of case. RecordTable
 * picks candidates by hash, then confirms each by its text.
 */
#include "zibdb/core/database/record_table.h"

#include "platform/text.h"
#include "zibdb/config.h"

int hashInAnyCase(const char* text) {
  uint32_t hash = 2166136261u;  // FNV-1a
  for (; *text != '\0'; ++text) hash = (hash ^ uint8_t(platform::upperCase(*text))) * 16777619u;
  // RecordTable::find takes 0 for nothing to find.
  return hash == 0 ? 1 : int(hash);
}

int hashInAnyCase(int name) {
  char text[kMaxNameLength + 1];
  NameLoad(name, kMaxNameLength, text);
  return hashInAnyCase(text);
}

bool readsLike(int name, const char* text) {
  char own[kMaxNameLength + 1];
  NameLoad(name, kMaxNameLength, own);
  return compareIgnoringCase(own, text) == 0;
}
