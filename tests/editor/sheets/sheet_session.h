// A board with its design window, and a person who works in its sheets.
#pragma once

#include <gtest/gtest.h>

#include "editor/sheets/query/query.h"
#include "editor/sheets/sheets.h"
#include "editor/sheets/window/grid.h"
#include "platform/keys.h"
#include "support/design_view.h"

// openSheet comes first: grid, middleOf, click, cell and selection all work on the window it
// leaves in sheet.
class SheetSession : public DesignView {
 protected:
  using Texts = std::vector<std::string>;
  static constexpr int kHeading = -1;  ///< as a row

  /// From the menu.
  void choose(int id) {
    platform::sendMessage(ApplicWindow, platform::WM_COMMAND, id);
    platform::script::settle();
  }

  void openSheet(int kind) {
    if (!window) open();
    choose(kind);
    sheet = windowOfKind(kind);
    ASSERT_NE(sheet, nullptr);
    platform::moveWindow(sheet, {0, 0, kWidth, kHeight});
    platform::script::settle();
  }

  EditGrid& grid() { return *gridOf(WinBlockOf(sheet)); }

  platform::Point middleOf(int row, int column) {
    const int line = grid().headerRows() + row - WinBlockOf(sheet)->record.topRow;
    return {(grid().edge(column) + grid().edge(column + 1)) / 2, line * grid().rowHeight + 4};
  }

  void click(int row, int column, int keys = platform::script::kNone) {
    platform::script::click(sheet, middleOf(row, column), platform::script::Button::Left, keys);
    platform::script::settle();
  }
  void alsoClick(int row, int column) { click(row, column, platform::script::kCtrl); }

  void edit(const std::string& steps, int id = cmd::kProperties) {
    // The answers must be queued before the command, because the dialog runs inside choose.
    platform::script::dialog(steps);
    choose(id);
    EXPECT_EQ(platform::script::faults(), Texts());
    EXPECT_EQ(AltGetDepth(), 0);
  }

  std::string cell(int row, int column) {
    const ScopedWindow turn(WinBlockOf(sheet));
    std::string text = cellText(row, column);
    // Leading blanks go; a cell of nothing but blanks becomes empty, since npos as the length
    // erases everything.
    return text.erase(0, text.find_first_not_of(' '));
  }

  /// By their titles.
  Texts selection() {
    Texts titles;
    for (int row = 0; row < grid().rowCount(); ++row)
      if (grid().selected[row]) titles.push_back(cell(row, 0));
    return titles;
  }

  static std::string lastBox() {
    return platform::script::boxes().empty() ? "" : platform::script::boxes().back().text;
  }

  // Reads the whole record, lets change alter it and writes it back, so fields that change leaves
  // alone keep their values.
  template <class Change>
  static void changeFootprint(int id, Change change) {
    const auto footprint = std::make_unique<DbSym>();
    SymGet(id, footprint.get());
    change(*footprint);
    SymPut(id, footprint.get());
  }

  /// A component with pads named "1", "2" ..., whose footprint is a copy of another.
  int part(const char* name, int pads, Point at = {1000, 1000}) {
    const int original = board.footprint((std::string("base ") + name).c_str());
    PlacedPart placed = board.component(name, at);
    // Pads lie 300 apart from x = 0 and are counted from 0 here, while their records below are
    // counted from 1.
    for (int pad = 0; pad < pads; ++pad) placed.pad({pad * 300, 0});
    changeFootprint(CompGetPtr(placed)->footprint, [&](DbSym& footprint) {
      footprint.original = static_cast<int16_t>(original);
      for (int pad = 1; pad <= pads; ++pad)
        footprint.pad[pad].pinName = NameCreate(std::to_string(pad).c_str());
    });
    return placed;
  }

  static int package(const char* name, int pins) {
    const auto record = std::make_unique<DbPack>();
    record->name = NameCreate(name);
    record->pinCount = static_cast<int16_t>(pins);
    // Pins count from 1; with two of them the names are G1 and G2, and each is given P as well.
    for (int pin = 1; pin <= pins; ++pin)
      record->pin[pin] = {
          NameCreate(("G" + std::to_string(pin)).c_str()), NameCreate("P"), 0, 1, 0, 0};
    const int id = PackCreate();
    PackPut(id, record.get());
    return id;
  }

  platform::WindowId sheet = nullptr;
};
