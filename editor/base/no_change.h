// What follows from the board can be made again at any time: making it is no change to be saved.
#pragma once

#include "zibdb/database.h"

class NoChange {
 public:
  NoChange() = default;
  ~NoChange() {
    changeHeader([this](dbView& header) { header.modified = modified_; });
  }
  NoChange(const NoChange&) = delete;
  NoChange& operator=(const NoChange&) = delete;

 private:
  const int16_t modified_ = boardHeader().modified;
};
