/*
 * Fills printf-style patterns with typed values. filledText cuts the pattern into plain text and
 * conversions and gives each conversion the next argument, if one is left; MessageArgument::as
 * then adapts the conversion to the type the argument really holds. A letter that does not suit
 * the value changes only how it looks and never makes snprintf read a wrong type.
 */
#include "zibdb/message_format.h"

#include <algorithm>
#include <cctype>
#include <cstdio>

#include "zibdb/base.h"

namespace {

constexpr std::string_view kIntegers = "dicuxXo";
constexpr std::string_view kReals = "fFeEgG";
constexpr int kWidest = 255;

/// Flags, width and precision of a conversion, without its length letters and type.
std::string shapeOf(std::string_view conversion) {
  return std::string(conversion.substr(0, conversion.find_first_not_of("%-+ #0123456789.")));
}

template <class Value>
std::string printed(const std::string& conversion, Value value) {
  char text[kWidest + 1];
  std::snprintf(text, sizeof text, conversion.c_str(), value);
  return text;
}

/// The length of the conversion at the start of `text`, which begins with '%'.
size_t conversionLength(std::string_view text) {
  const size_t type = text.find_first_not_of("-+ #0123456789.hlLqjzt", 1);
  return type == std::string_view::npos ? text.size() : type + 1;
}

}  // namespace

std::string MessageArgument::as(std::string_view conversion) const {
  const char type = conversion.back();
  const std::string shape = shapeOf(conversion);
  if (const auto* number = std::get_if<long long>(&value_)) {
    if (type == 'c') return std::string(1, static_cast<char>(*number));
    const bool fits = kIntegers.find(type) != std::string_view::npos;
    // The pattern's length letters give way to "ll", so "%5ld" prints as "%5lld"; under a letter
    // such as 's' the number 7 comes out as plain "7".
    return fits ? printed(shape + "ll" + type, *number) : std::to_string(*number);
  }
  if (const auto* number = std::get_if<double>(&value_)) {
    const bool fits = kReals.find(type) != std::string_view::npos;
    return printed(fits ? shape + type : "%g", *number);
  }
  const std::string& text = std::get<std::string>(value_);
  // A bare "%s" bypasses the buffer of `printed` and keeps its full length; with a width or
  // precision the result ends at 255 characters.
  return type == 's' && shape != "%" ? printed(shape + type, text.c_str()) : text;
}

std::string filledText(std::string_view format, std::initializer_list<MessageArgument> arguments) {
  std::string result;
  auto next = arguments.begin();
  while (!format.empty()) {
    const size_t plain = std::min(format.find('%'), format.size());
    result += format.substr(0, plain);
    format.remove_prefix(plain);
    if (format.empty()) break;
    const std::string_view conversion = format.substr(0, conversionLength(format));
    format.remove_prefix(conversion.size());
    if (conversion == "%%") {
      result += '%';
    } else if (!std::isalpha(static_cast<unsigned char>(conversion.back()))) {
      // A lone '%', as at the end of "50%", stays as it is and uses up no argument.
      result += conversion;
    } else if (next != arguments.end()) {
      result += (next++)->as(conversion);
    }
  }
  return result;
}

std::string messageTextOf(int id, std::initializer_list<MessageArgument> arguments) {
  return filledText(LangStr(id), arguments);
}
