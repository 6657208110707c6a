/*
 * Gathers the numbers that UnbuiltCommands objects name into one set for isUnbuilt to search.
 */
#include "editor/shell/dispatch/unbuilt.h"

#include <unordered_set>

#include "editor/shell/frame/status.h"
#include "zibdb/base.h"

namespace {

constexpr int kNotThereYet = 34199;  ///< message

// Built at the first call, so constructors in other files can insert before this file's own
// statics exist.
std::unordered_set<int>& unbuilt() {
  static std::unordered_set<int> commands;  // filled before main, in any order
  return commands;
}

}  // namespace

UnbuiltCommands::UnbuiltCommands(std::initializer_list<int> commands) {
  unbuilt().insert(commands.begin(), commands.end());
}

bool isUnbuilt(int command) { return unbuilt().contains(command); }

int answerUnbuilt() {
  UStatusBeep(LangStr(kNotThereYet));
  return 1;
}
