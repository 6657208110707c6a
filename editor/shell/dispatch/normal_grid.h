// The routing grid as the person has set it.
#pragma once

#include "editor/shell/files/board_commands.h"
#include "editor/shell/files/board_environment.h"

/// The grid may be doubled for the design checks; while this lives it is not.
class NormalGrid {
 public:
  NormalGrid() : wasDoubled_(gridDoubled != 0) {
    if (wasDoubled_) toggleGridDoubling();
  }
  ~NormalGrid() {
    if (wasDoubled_ && UiVerifyGridDoubling()) toggleGridDoubling();
  }
  NormalGrid(const NormalGrid&) = delete;
  NormalGrid& operator=(const NormalGrid&) = delete;

 private:
  bool wasDoubled_;
};
