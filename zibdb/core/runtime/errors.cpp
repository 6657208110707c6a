// Error reports: the one way in which the library fails.
//
// A report names the check by a code and carries a value as text. All but the "expect" reports
// end the program in UFatalError.
#include <cstdarg>
#include <cstdio>
#include <string>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"

uint8_t DebugMode = 0;
uint8_t DebugEnabled = 0;

namespace {

constexpr int kOutOfMemory = -999;

/// printf into at most `limit` characters.
std::string formatted(size_t limit, const char* format, va_list arguments) {
  std::string text(limit + 1, '\0');
  const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
  text.resize(length < 0 ? 0 : std::min<size_t>(length, limit));
  return text;
}

/// The next run gets smaller routing maps, which take most of the memory.
void shrinkRoutingMaps() {
  constexpr int kStep = 25;
  constexpr int kSmallest = 50;
  if (!activeDb || !activeDb->header.loaded) return;
  DbSf strategy;
  SfGet(&strategy);
  if (strategy.mapWidth > kSmallest) strategy.mapWidth -= kStep;
  if (strategy.mapHeight > kSmallest) strategy.mapHeight -= kStep;
  SfPut(&strategy);
}

}  // namespace

void ComErrVoid(int code) { UFatalError(code, ""); }

void ComErrInt(int code, int value) {
  // Unsigned values above 32767 reach this as negative ones: show both readings.
  constexpr int kLowestCode = -1000;
  const auto narrow = static_cast<int16_t>(value);
  std::string text = std::to_string(narrow);
  if (narrow < kLowestCode) text += ", " + std::to_string(static_cast<uint16_t>(narrow));
  UFatalError(code, text.c_str());
}

void ComErrLong(int code, int value) { UFatalError(code, std::to_string(value).c_str()); }

void ComErrRam(int code) {
  static bool reporting = false;  // the strategy step may itself run out of memory
  if (!reporting) {
    reporting = true;
    shrinkRoutingMaps();
  }
  ComErrInt(code, kOutOfMemory);
}

int ComErrExpect(int code) {
  if (DebugEnabled) UFatalError(code, "Failed EXPECT");
  return 0;
}

void ComErrExpectAlt(int, int) {}

void SwError(const char* format, ...) {
  constexpr int kFormattedError = 2;
  va_list arguments;
  va_start(arguments, format);
  const std::string text = formatted(79, format, arguments);
  va_end(arguments);
  UFatalError(kFormattedError, text.c_str());
}

void OutFormat(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string text = formatted(511, format, arguments);
  va_end(arguments);
  OutStr(text.c_str());
}

void FlashFormat(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const std::string text = formatted(255, format, arguments);
  va_end(arguments);
  OutStr("**** FlashFormat ****");
  OutStr(text.c_str());
  LogStrStr("*** Warning:", text.c_str());
  UFlashWait(text.c_str());
}
