// Messages with something to fill in.
//
// The texts come from a file and the arguments from the code, so no compiler compares them. This
// does, while it fills them in: a conversion that does not fit its argument shows the argument in
// its own way, one without an argument shows nothing.
#pragma once

#include <concepts>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

class MessageArgument {
 public:
  template <std::integral Number>
  MessageArgument(Number number) : value_(static_cast<long long>(number)) {}
  MessageArgument(double number) : value_(number) {}
  MessageArgument(const char* text) : value_(text ? text : "") {}
  MessageArgument(const std::string& text) : value_(text) {}

  /// `conversion` is one as printf has it, such as "%-5ld".
  std::string as(std::string_view conversion) const;

 private:
  std::variant<long long, double, std::string> value_;
};

std::string filledText(std::string_view format, std::initializer_list<MessageArgument> arguments);

std::string messageTextOf(int id, std::initializer_list<MessageArgument> arguments);

/// The text of message `id`: messageText(31158, label, 1, 100).
template <class... Arguments>
std::string messageText(int id, const Arguments&... arguments) {
  return messageTextOf(id, {MessageArgument(arguments)...});
}
