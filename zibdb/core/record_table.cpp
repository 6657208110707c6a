/*
 * Hashes names so that the case of ASCII letters makes no difference, and compares loaded names
 * with a text ignoring case.
 */
#include "zibdb/core/record_table.h"

#include "zibdb/config.h"

namespace {

constexpr int kMaxName = 255;

char upper(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

}  // namespace

int hashInAnyCase(const char* text) {
  uint32_t hash = 2166136261u;  // FNV-1a
  for (; *text != '\0'; ++text) hash = (hash ^ uint8_t(upper(*text))) * 16777619u;
  // 0 is never returned: a text that hashes to it gets 1.
  return hash == 0 ? 1 : int(hash);
}

int hashInAnyCase(int name) {
  char text[kMaxName + 1];
  NameLoad(name, kMaxName, text);
  return hashInAnyCase(text);
}

bool readsLike(int name, const char* text) {
  char own[kMaxName + 1];
  NameLoad(name, kMaxName, own);
  return compareIgnoringCase(own, text) == 0;
}
