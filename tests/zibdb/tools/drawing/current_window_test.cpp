// Whose turn it is, also when windows close in the middle of something.
#include <gtest/gtest.h>

#include <memory>

#include "zibdb.h"

namespace {

std::unique_ptr<WinBlock> window(bool graphic = true) {
  auto block = std::make_unique<WinBlock>();
  block->record.graphic = graphic;
  return block;
}

TEST(CurrentWindow, CursorAndMappingFollowThePerson) {
  const auto design = window(), density = window(), sheet = window(false);
  design->record.gridX = 100;
  // ScopedWindow makes its window current for as long as it lives and hands the turn back at its
  // end, so the scopes below nest like calls.
  const ScopedWindow working(design.get());
  {
    const ScopedWindow other(density.get());
    EXPECT_EQ(Ui, &density->record);
    EXPECT_EQ(UiView, &density->view);
    Ui->snappedX = 500;
    Ui->anchorY = 7;
    UiView->scaleX = 42;
    // The third window has no graphic, so there is no mapping for it and UiView is null while Ui
    // still is set.
    const ScopedWindow third(sheet.get());
    EXPECT_EQ(UiView, nullptr);
  }
  EXPECT_EQ(Ui, &design->record);
  EXPECT_EQ(Ui->snappedX, 500) << "it has come along to the sheet and back";
  EXPECT_EQ(Ui->gridX, 100) << "each window has its own grid";
  EXPECT_EQ(UiView->scaleX, 42);
}

TEST(CurrentWindow, ASheetHandsNoCursorToABoard) {
  const auto design = window(), sheet = window(false);
  design->record.snappedX = 500;
  const ScopedWindow working(sheet.get());
  // Turning from a sheet to a board must leave the board's own 500 alone.
  const ScopedWindow painting(design.get());
  EXPECT_EQ(Ui->snappedX, 500);
}

TEST(CurrentWindow, ClosingAWindowDuringItsTurnLeavesNoneCurrent) {
  auto design = window(), density = window();
  {
    const ScopedWindow working(design.get());
    {
      const ScopedWindow other(density.get());
      // The window goes while its guard still lives; the guard turns false and both pointers are
      // cleared.
      density.reset();
      EXPECT_FALSE(other);
      EXPECT_EQ(Ui, nullptr);
      EXPECT_EQ(UiView, nullptr);
    }
    // The design window still exists, yet leaving the inner scope does not bring it back.
    EXPECT_EQ(Ui, nullptr);
  }
  density = window();
  auto former = std::make_unique<ScopedWindow>(design.get());
  {
    const ScopedWindow other(density.get());
    // Now the waiting window closes, which must not disturb the current one.
    design.reset();
    EXPECT_EQ(Ui, &density->record);
  }
  EXPECT_EQ(Ui, nullptr) << "the one to return to is gone";
}

}  // namespace
