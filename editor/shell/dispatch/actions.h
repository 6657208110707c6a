// Tables of commands and what they do.
#pragma once

#include <algorithm>
#include <iterator>

struct Action {
  int command;
  int (*act)(int command);  ///< 1 when the command has been dealt with
};

template <size_t N>
bool isOneOf(const int (&numbers)[N], int number) {
  return std::find(std::begin(numbers), std::end(numbers), number) != std::end(numbers);
}

/// For a function that wants to know nothing of the command.
template <auto function>
int just(int) {
  function();
  return 1;
}

/// For one that wants the command, and whose result means something else.
template <auto function>
int with(int command) {
  function(command);
  return 1;
}
