// The attributes that the configuration file declares for symbols, nets and pins.
#include <array>
#include <cstring>
#include <optional>
#include <vector>

#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/database.h"

namespace {

constexpr int kMaxEntries = 1024;
constexpr int kMaxValue = 1024;

struct AttributeNames {
  const char* section;
  int rangeError;
  std::vector<QueryAttrib> entries;
};
using Tables = std::array<AttributeNames, 3>;  ///< symbols, nets, pins

std::optional<Tables> tables;

/// The number in `text`, where nothing stands for 0; -1 when it is none or too large.
int valueOf(const char* text) {
  int value = 0;
  for (; *text; ++text) {
    if (*text < '0' || *text > '9') return -1;
    value = value * 10 + (*text - '0');
    if (value > kMaxValue) return -1;
  }
  return value;
}

bool readNames(AttributeNames& names) {
  QueryAttrib entry;
  char value[256];
  while (ComIniCommand(entry.name, value)) {
    const int number = valueOf(value);
    if (number < 0) return false;
    entry.value = int16_t(number);
    if (names.entries.size() < kMaxEntries) names.entries.push_back(entry);
  }
  return true;
}

const AttributeNames* namesOf(int type) {
  return tables && type >= 0 && type < int(tables->size()) ? &(*tables)[type] : nullptr;
}

}  // namespace

// A section that fails keeps what was read before its first bad line.
int UInitINITable() {
  if (tables) return 1;
  tables = {{{"SYMATTR", 33221, {}}, {"NETATTR", 33222, {}}, {"PINATTR", 33223, {}}}};
  ComIniOpen();
  bool sound = true;
  char section[256];
  while (ComIniSection(section)) {
    for (AttributeNames& names : *tables) {
      if (!std::strcmp(section, names.section)) sound &= readNames(names);
    }
  }
  return ComIniClose() && sound;
}

void UCloseINITable() { tables.reset(); }

int SchemAttribLimit(int type) {
  if (type < 0 || type > 2) return 0;
  const AttributeNames* names = namesOf(type);
  return names ? int(names->entries.size()) - 1 : -1;
}

void GetQueryAttrib(int index, int type, QueryAttrib* entry) {
  *entry = {};
  const AttributeNames* names = namesOf(type);
  if (!names) return;
  if (index < 0 || index >= int(names->entries.size())) ComErrInt(names->rangeError, index);
  *entry = names->entries[index];
}
