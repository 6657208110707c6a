// Lines of text that a developer puts over the owner window, each at its own place.
#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdio>
#include <string>

#include "platform/windows.h"
#include "zibdb/base.h"
#include "zibdb/tools/libraries/library_state.h"

namespace {

constexpr int kLastLine = 100;
constexpr size_t kLongestText = 255;

struct OverlayLine {
  std::string text;
  int width = 0;  ///< in pixels, as last drawn
};
std::array<OverlayLine, kLastLine + 1> overlay;

void draw(platform::Surface& surface, int number) {
  constexpr int kIndent = 10;  ///< letters
  OverlayLine& line = overlay[number];
  const int width = platform::textWidth(line.text);
  const int height = platform::textHeight();
  const int x = kIndent * platform::averageLetterWidth();
  const int y = (number + 1) * height;
  surface.fill({x, y, x + std::max(width, line.width), y + height}, platform::rgb(255, 255, 255));
  surface.text(x, y, line.text);
  line.width = width;
}

}  // namespace

void UDebugText(int line, const char* text) {
  if (line > kLastLine) return;
  if (line < 0) ComErrInt(33402, line);
  overlay[line].text = std::string(text).substr(0, kLongestText);
  if (library.ownerWindow) draw(platform::surfaceOf(library.ownerWindow), line);
}

void UDebugTextF(int line, const char* format, ...) {
  char text[512];
  va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  UDebugText(line, text);
}

void UDebugTextPaint(void* context) {
  for (int line = 0; line <= kLastLine; ++line)
    if (!overlay[line].text.empty()) draw(*static_cast<platform::Surface*>(context), line);
}
