// The form of the message file "vantry.ctl": blocks of 512 bytes. The first is an index of the
// highest message number in each of the others. A text block begins with a head and its
// entries; the texts fill it from the end. Numbers ascend through the whole file.
#pragma once

#include <cstddef>
#include <cstdint>

constexpr int kMessageBlockSize = 512;
constexpr int kMostMessageBlocks = 254;
constexpr uint16_t kMessageMagic = 0x5A79;

struct MessageBlockHead {
  uint16_t magic;
  int16_t count;  ///< index: text blocks; text block: entries less one
};

struct MessageEntry {
  uint16_t id;
  uint16_t offset;  ///< from the start of the block
  int16_t length;
};
static_assert(sizeof(MessageBlockHead) == 4 && sizeof(MessageEntry) == 6);

/// LangInit and later look-ups end the program on one that is not.
bool isSoundMessageFile(const char* path);

/// Texts are stored scrambled, so that nobody edits them in place. The same again reads them.
constexpr uint8_t scrambled(char character, size_t position) {
  constexpr uint8_t kTable[8] = {0xA7, 0x3C, 0xE1, 0x58, 0x96, 0x0F, 0xCB, 0x72};
  return uint8_t(uint8_t(character) ^ kTable[position % 8]);
}
