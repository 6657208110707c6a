// The form of the stroke font file: a head, an entry for each character, then the strokes of all
// characters in the same order.
#pragma once

#include <cstddef>
#include <cstdint>

constexpr char kFontTitle[] = "QUORBENT LTD., Font File";
constexpr int kFontMajorVersion = 1;
constexpr int kFontMinorVersion = 0;
constexpr int kMostCharacters = 256;
constexpr int kMostStrokes = 255;  ///< of one character

// The codes are those of Latin-1, and two that it does not use:
constexpr int kBoxCharacter = 0x7F;  ///< for every letter that the font has not
constexpr int kOhmCharacter = 0x100;

struct FontHead {
  char title[40];
  int16_t majorVersion;
  int16_t minorVersion;
  int16_t height;  ///< of a capital, in font units
  int16_t reserved46;
  int16_t characterCount;
  int16_t reserved50;
};
static_assert(sizeof(FontHead) == 52 && offsetof(FontHead, characterCount) == 48);

struct FontCharacter {
  int16_t code;
  int16_t strokeCount;
  int32_t reserved;
};
static_assert(sizeof(FontCharacter) == 8);

struct FontStroke {
  int16_t x1, y1, x2, y2;
};
static_assert(sizeof(FontStroke) == 8);
