// The words in which the tables of menus are written.
#pragma once

#include "editor/shell/commands.h"
#include "editor/shell/menus/menu_table.h"

namespace menu_lines {

// Provides the builders and conditions that menu tables are composed of. item, popup and the
// constants yield table lines, and a condition is a function of the Situation that UpdateMenuState
// calls to enable or grey its line. A line without a condition is left out of that pass.
constexpr MenuLine item(int id, Condition enabled = nullptr) {
  return {MenuLine::Item, id, enabled};
}
constexpr MenuLine popup(int id) { return {MenuLine::Popup, id}; }
constexpr MenuLine kLine = {MenuLine::Separator};
constexpr MenuLine kEnd = {MenuLine::End};
constexpr MenuLine kBreak = {MenuLine::Break};

// ---------------------------------------------------------------- conditions

constexpr bool always(const Situation&) { return true; }
// Differs from having no condition: the item is greyed again in each pass.
constexpr bool never(const Situation&) { return false; }

// The member is a template argument, so each field gets a function of its own that fits a table.
template <bool Situation::*what>
bool has(const Situation& now) {
  return now.*what;
}

template <int kind>
bool shows(const Situation& now) {
  return now.kind == kind;
}

/// Rows of that spreadsheet are selected.
template <int sheet>
bool rowsOf(const Situation& now) {
  return now.kind == sheet && now.selectedRows > 0;
}

template <int sheet>
bool showsBoardOr(const Situation& now) {
  return now.showsBoard || now.kind == sheet;
}

template <int tool>
bool uses(const Situation& now) {
  return now.tool == tool;
}
// False while the tool is already in use.
template <int tool>
bool couldUse(const Situation& now) {
  return now.showsBoard && now.tool != tool;
}
template <int tool>
bool editsWith(const Situation& now) {
  return now.edits && now.tool == tool;
}

}  // namespace menu_lines
