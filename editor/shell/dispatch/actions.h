// Tables of commands and what they do.
#pragma once

#include <algorithm>
#include <iterator>
#include <type_traits>

using Act = int (*)(int command);  ///< 1 when the command has been dealt with
struct Action {
  int command;
  Act act = nullptr;
};

template <size_t N>
Act actOn(const Action (&actions)[N], int command) {
  const auto found = std::ranges::find(actions, command, &Action::command);
  return found == std::end(actions) ? nullptr : found->act;
}

/// Any function of command_table.h: one that tells nothing has dealt with the command.
template <auto function>
int asAct([[maybe_unused]] int command) {
  if constexpr (std::is_invocable_r_v<int, decltype(function), int>)
    return function(command);
  else if constexpr (std::is_invocable_v<decltype(function), int>)
    function(command);
  else
    function();
  return 1;
}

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
