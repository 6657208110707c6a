/*
 * Turns one or two lengths into a dialog field's text and back; show() remembers the text that
 * read() compares with.
 */
#include "editor/shell/settings/length_field.h"

#include "editor/shell/settings/units.h"
#include "zibdb.h"

namespace {

std::string lengthText(int value, bool isGrid) {
  char text[64];
  if (!isGrid) return UiUnitsFromBase(value);
  FormatGridValue(value, text);
  return text;
}

}  // namespace

std::string LengthField::text() const {
  const std::string x = lengthText(x_, isGrid_);
  return x_ == y_ ? x : x + "," + lengthText(y_, isGrid_);
}

bool LengthField::read() {
  char typed[256];
  UDGetText(id_, typed, sizeof typed);
  if (!*typed || typed == shown_) return true;
  int x, y;
  UiUnitPairToBase(typed, &x, &y);
  const bool isPair = std::string_view(typed).find(',') != std::string_view::npos;
  // Tested before either member is set, so a failed read keeps the old pair.
  if (x == kNoCoordinate || (isPair && y == kNoCoordinate)) return false;
  x_ = x;
  // Without a comma, one length serves both directions.
  y_ = isPair ? y : x;
  return true;
}

void LengthField::show() {
  shown_ = text();
  UDSetEntry(id_, shown_.c_str());
}
