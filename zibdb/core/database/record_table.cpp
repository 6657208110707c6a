#include "zibdb/core/database/record_table.h"

#include "zibdb/config.h"
#include "zibdb/core/database/name_table.h"

namespace {

char upper(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

}  // namespace

int hashInAnyCase(const char* text) {
  uint32_t hash = 2166136261u;  // FNV-1a
  for (; *text != '\0'; ++text) hash = (hash ^ uint8_t(upper(*text))) * 16777619u;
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
