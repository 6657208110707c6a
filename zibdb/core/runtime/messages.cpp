// The texts that people see, fetched by number from the message file, and the version.
//
// The whole file is kept in memory; what its entries say of places in it is checked at each
// look-up, so a damaged file lacks messages but never leads out of its blocks.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"
#include "zibdb/message_file.h"

namespace {

constexpr char kVersion[] = "9.2.3";
constexpr int kLongestMessage = 255;

struct CachedText {
  int id = -1;
  char text[21] = "";
};

struct Messages {
  std::string file;
  int blocks = 0;  ///< 0 while no file is open
  CachedText cache[10];
  int lastCached = -1;
};
Messages messages;

template <class Field>
Field fieldAt(std::string_view block, size_t offset) {
  Field field{};
  if (offset + sizeof field <= block.size()) std::memcpy(&field, &block[offset], sizeof field);
  return field;
}

/// Block 0 is the index. What lies past the end of the file is empty.
std::string_view blockAt(int number) {
  const std::string_view file = messages.file;
  return file.substr(std::min<size_t>(file.size(), size_t(number) * kMessageBlockSize),
                     kMessageBlockSize);
}

/// The text block that would hold the message, 0 when its number is above all others.
int blockFor(int id) {
  const std::string_view index = blockAt(0);
  for (int i = 0; i < messages.blocks; ++i)
    if (fieldAt<uint16_t>(index, sizeof(MessageBlockHead) + 2 * i) >= id) return i + 1;
  return 0;
}

/// The scrambled text; null data when the block has none of that number or not all of it.
std::string_view findIn(std::string_view block, int id) {
  const int last = fieldAt<MessageBlockHead>(block, 0).count;
  for (int i = 0; i <= last; ++i) {
    const size_t place = sizeof(MessageBlockHead) + i * sizeof(MessageEntry);
    if (place + sizeof(MessageEntry) > block.size()) break;
    const auto entry = fieldAt<MessageEntry>(block, place);
    if (entry.id != id) continue;
    if (entry.length < 0 || size_t(entry.offset) + entry.length > block.size()) break;
    return block.substr(entry.offset, entry.length);
  }
  return {};
}

bool isSoundBlock(std::string_view block) {
  const auto head = fieldAt<MessageBlockHead>(block, 0);
  if (head.magic != kMessageMagic) return false;
  for (int i = 0; i <= head.count; ++i) {
    const size_t place = sizeof(MessageBlockHead) + i * sizeof(MessageEntry);
    const auto entry = fieldAt<MessageEntry>(block, place);
    if (place + sizeof entry > block.size() || entry.length < 0 ||
        size_t(entry.offset) + entry.length > block.size())
      return false;
  }
  return true;
}

}  // namespace

bool isSoundMessageFile(const char* path) {
  std::string file;
  if (!platform::readFile(path, file)) return false;
  const auto block = [&](int number) {
    return std::string_view(file).substr(std::min(file.size(), size_t(number) * kMessageBlockSize),
                                         kMessageBlockSize);
  };
  const auto index = fieldAt<MessageBlockHead>(block(0), 0);
  if (index.magic != kMessageMagic || index.count < 1 || index.count > kMostMessageBlocks)
    return false;
  for (int number = 1; number <= index.count; ++number)
    if (!isSoundBlock(block(number))) return false;
  return true;
}

int LangInit(const char* name) {
  LangClose();
  char path[kPathSize];
  if (!SwFindFile(name, path) || !platform::readFile(path, messages.file)) return 0;
  const auto head = fieldAt<MessageBlockHead>(messages.file, 0);
  if (head.magic != kMessageMagic) ComErrInt(38711, 130);
  if (head.count < 1 || head.count > kMostMessageBlocks) ComErrInt(38712, head.count);
  if (messages.file.size() < size_t(head.count) * kMessageBlockSize) return 0;
  messages.blocks = head.count;
  if (DebugMode) OutFormat("LangInit: lang file=%s", path);
  return 1;
}

void LangClose() { messages = {}; }

int LangTest(int id, int maximum, char* text) {
  if (messages.blocks == 0) UFatalError(38730, "Cannot find VANTRY.CTL");
  *text = '\0';
  id = static_cast<uint16_t>(id);
  const int number = blockFor(id);
  if (number == 0) return 0;
  const std::string_view block = blockAt(number);
  if (fieldAt<MessageBlockHead>(block, 0).magic != kMessageMagic) ComErrInt(38735, 246);
  const std::string_view stored = findIn(block, id);
  if (!stored.data()) return 0;
  const size_t length = std::min<size_t>(stored.size(), std::max(maximum, 0));
  for (size_t i = 0; i < length; ++i) text[i] = static_cast<char>(scrambled(stored[i], i));
  text[length] = '\0';
  return 1;
}

void LangLoad(int id, int maximum, char* text) {
  if (!LangTest(id, maximum, text)) ComErrInt(38720, id);
}

char* LangStr(int id) {
  char* text = MemStr();
  if (LangTest(id, kLongestMessage, text)) return text;
  if (!DebugEnabled) {
    OutFormat("LangStr: id=%u", static_cast<uint16_t>(id));
    ComErrInt(38721, id);
  }
  std::snprintf(text, kLongestMessage, "Msg #%u (undefined)", static_cast<uint16_t>(id));
  return text;
}

char* LangCache(int id) {
  for (CachedText& cached : messages.cache)
    if (cached.id == id) return cached.text;
  messages.lastCached = (messages.lastCached + 1) % std::size(messages.cache);
  CachedText& cached = messages.cache[messages.lastCached];
  if (!LangTest(id, sizeof cached.text - 1, cached.text)) ComErrInt(38725, id);
  cached.id = id;
  return cached.text;
}

// Programs carry no version of their own here, so both questions have one answer.
void GetVersionStr(char* text, int) { std::strcpy(text, kVersion); }
