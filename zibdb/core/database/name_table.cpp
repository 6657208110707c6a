/*
 * Turns names into ids and back. Plain numbers and texts of up to four bytes are held in the id
 * itself; longer ones are copied into pages, and their id tells the place. NameCreate cuts a name
 * to the limit and has it found or stored, while NameLoad and NameStr go the other way. Ids of
 * stored texts mean something only in the table that gave them, so names pass between databases as
 * text. The counting functions work on the characters alone and store nothing.
 */
#include "zibdb/core/database/name_table.h"

#include <algorithm>
#include <cstring>

#include "platform/text.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"

namespace {

constexpr int kMaxNumber = 30000;
constexpr int kMaxPacked = 4;
constexpr int kPageShift = 16;
constexpr int kFirstPackedByte = 0x20;  ///< a smaller top byte belongs to the place of a text

bool isDigit(char c) { return c >= '0' && c <= '9'; }

/// The number that `text` is in its plainest form, -1 for any other text.
int plainNumber(std::string_view text) {
  if (text == "0") return 0;
  // Only a text that std::to_string gives back exactly may count as a number: "007" would return
  // as "7". Five digits at most also keep the value from overflowing.
  if (text.empty() || text.size() > 5 || text[0] == '0') return -1;
  int value = 0;
  for (const char c : text) {
    if (!isDigit(c)) return -1;
    value = value * 10 + (c - '0');
  }
  return value <= kMaxNumber ? value : -1;
}

bool packs(std::string_view text) {
  // The text must not be empty, which `find` sees to. A first byte below 0x20 would make the id
  // look like a place in a page.
  return text.size() <= kMaxPacked && uint8_t(text[0]) >= kFirstPackedByte;
}

int packed(std::string_view text) {
  uint32_t id = 0;
  // The first letter goes into the top byte and zeros fill the rest: "R1" becomes 0x52310000. From
  // 0x80 on the id is negative, hence the unsigned comparison in `text`.
  for (size_t i = 0; i < kMaxPacked; ++i) id = id << 8 | (i < text.size() ? uint8_t(text[i]) : 0);
  return int(id);
}

std::string unpacked(uint32_t id) {
  std::string text;
  for (; id != 0 && id >> 24 != 0; id <<= 8) text += char(id >> 24);
  return text;
}

void cut(std::string& text, size_t length) { text.resize(platform::fitting(text, length).size()); }

/// Puts `c` at `at`; a full text first loses its last letter.
void insert(std::string& text, size_t at, char c, size_t maxLength) {
  // `maxLength` must be at least 1 or the subtraction wraps; `fits` has turned 0 away. The cut may
  // leave `at` beyond the end, so it is limited below.
  cut(text, maxLength - 1);
  text.insert(std::min(at, text.size()), 1, c);
}

/// Counts up the number that ends with the digit at `last`.
void countUp(std::string& text, size_t last, size_t maxLength) {
  // Nines turn to 0 from the right until another character takes the carry: "A19" becomes "A20".
  // Without a digit there, a 1 goes in front of the zeros: "R9a" becomes "R10a".
  size_t end = last + 1;
  while (end > 0 && text[end - 1] == '9') text[--end] = '0';
  if (end > 0 && isDigit(text[end - 1])) {
    ++text[end - 1];
  } else {
    insert(text, end, '1', maxLength);
  }
}

/// Brings `text` down to `maxLength`; true when there is a next name to make of it.
bool fits(std::string& text, size_t maxLength) {
  if (text.size() <= maxLength) return maxLength > 0;
  cut(text, maxLength);
  return false;
}

}  // namespace

void NameTable::clear() { *this = NameTable(); }

int NameTable::find(std::string_view text) const {
  if (text.empty()) return 0;
  // Numbers come before packing, so "12" has a single id. Both kinds are found without having been
  // created; 0 means empty or not stored.
  if (const int number = plainNumber(text); number >= 0) return kNumberName + number;
  if (packs(text)) return packed(text);
  const auto found = ids_.find(text);
  return found == ids_.end() ? 0 : found->second;
}

int NameTable::create(std::string_view text) {
  const int id = find(text);
  return id != 0 || text.empty() ? id : store(text);
}

int NameTable::store(std::string_view text) {
  if (pages_.empty()) {
    pages_.resize(kChains);
    for (int chain = 0; chain < kChains; ++chain) lastPage_[chain] = chain;
  }
  // One page per chain is being filled. When it is full the chain goes on in a new one, and older
  // texts stay where they are.
  int& last = lastPage_[getHashValue(std::string(text).c_str())];
  const int length = int(text.size()) + 1;
  if (pages_[last].used + length > kPageSize) {
    if (pages_.size() == kMaxPages) return 0;
    last = int(pages_.size());
    pages_.emplace_back();
  }
  // Taken only now, because emplace_back may move the pages. The characters have blocks of their
  // own, so the views in `ids_` stay valid.
  Page& page = pages_[last];
  // The block starts zeroed, which ends each text. The extra byte ends a read at offset kPageSize
  // too.
  if (!page.text) page.text = std::make_unique<char[]>(kPageSize + 1);
  char* place = page.text.get() + page.used;
  std::memcpy(place, text.data(), text.size());
  // Page 0 counts as 1: offset 40 there gives 65576, and `text` takes it apart again.
  const int id = (last + 1) << kPageShift | page.used;
  page.used += length;
  ids_.emplace(std::string_view(place, text.size()), id);
  return id;
}

std::string NameTable::text(int id) const {
  if (id == 0) return {};
  if (uint32_t(id) >> 24 >= kFirstPackedByte) return unpacked(id);
  const int page = (id >> kPageShift) - 1;
  const int offset = id & 0xFFFF;
  // What is no place in a page is read as a number, so an unknown id yields digits and no error.
  if (page < 0 || page >= int(pages_.size()) || offset > kPageSize) {
    return std::to_string(id - kNumberName);
  }
  return pages_[page].text ? pages_[page].text.get() + offset : "";
}

void NameInit() { requireDb(5221301, 97).names->clear(); }

void NameClose() { requireDb(5221302, 117).names->clear(); }

int NameFind(const char* text) { return requireDb(5221304, 243).names->find(text); }

int NameCreate(const char* text) {
  NameTable& names = *requireDb(5221303, 162).names;
  const std::string_view name = platform::fitting(text, kMaxNameLength);
  if (name.size() < std::strlen(text)) LogStrStr("A name is too long and was cut: ", text);
  const int id = names.create(name);
  // 0 for a name that is not empty means that no further page was allowed.
  if (id == 0 && !name.empty()) ComErrRam(5221010);
  return id;
}

// `text` needs room for the part and its closing zero; a negative length gives an empty text.
void NameLoad(int id, int maxLength, char* text) {
  const std::string name = requireDb(5221305, 356).names->text(id);
  const std::string_view part = platform::fitting(name, std::clamp(maxLength, 0, kMaxNameLength));
  std::memcpy(text, part.data(), part.size());
  text[part.size()] = 0;
}

char* NameStr(int id) {
  char* text = MemStr();
  requireDb(5221308, 580);
  NameLoad(id, kMaxNameLength, text);
  return text;
}

// Changes `text` in place, which needs `maxLength` + 1 bytes. A text that is too long is only cut,
// not counted up.
void NameIncr(char* text, int maxLength) {
  requireDb(5221306, 432);
  if (maxLength > kMaxNameLength) ComErrInt(5221058, 433);
  std::string name = text;
  if (fits(name, std::max(maxLength, 0))) {
    const size_t digit = name.find_last_of("0123456789");
    if (digit == std::string::npos) {
      // A name without a number counts as the first, so "VCC" is followed by "VCC2".
      insert(name, name.size(), '2', maxLength);
    } else {
      countUp(name, digit, maxLength);
    }
  }
  std::strcpy(text, name.c_str());
}

// A full name gives up its end first, so that counting has room to add digits.
std::string nextName(const std::string& name) {
  constexpr size_t kRoomForNumber = 8;
  const bool isFull = name.size() >= kMaxNameLength;
  const std::string_view start =
      platform::fitting(name, isFull ? kMaxNameLength - kRoomForNumber : kMaxNameLength);
  char next[kMaxNameLength + 1] = {};
  start.copy(next, start.size());
  NameIncr(next, kMaxNameLength);
  return next;
}

// Unlike NameIncr, this looks at the last character alone: "A9" becomes "A10", "A" becomes "B" and
// "Z" becomes "AA".
void NamePinIncr(char* text, int maxLength) {
  requireDb(5221307, 503);
  if (maxLength > kMaxNameLength) ComErrInt(5221078, 504);
  std::string name = text;
  if (fits(name, std::max(maxLength, 0))) {
    const char last = name.empty() ? 0 : name.back();
    if (isDigit(last)) {
      countUp(name, name.size() - 1, maxLength);
    } else if (last == 'Z') {
      name.back() = 'A';
      insert(name, name.size(), 'A', maxLength);
    } else if (last == 0 || uint8_t(last) >= '~') {  // no letter follows
      insert(name, name.size(), '1', maxLength);
    } else {
      ++name.back();
    }
  }
  std::strcpy(text, name.c_str());
}

int getHashValue(const char* text) {
  uint32_t hash = 0;
  // The cast gives the same result whether or not char is signed. "AB" gives 65, then (65 * 256 +
  // 66) % 203 = 60. Results run from 0 to 202 and index `lastPage_`, so kChains must cover them.
  for (; *text; ++text) hash = (hash * 256 + uint32_t(int8_t(*text))) % 203;
  return int(hash);
}
