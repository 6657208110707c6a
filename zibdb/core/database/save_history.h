// In which save each aspect of each thing last changed (aspects.h).
//
// Two people go on with copies of one board, and then one takes in what the other has done. Each
// file tells which saves its board has come through. What has changed in a save that the other file
// does not know, has changed since they parted.
//
// It is worked out at a save, at a merge and when a board is opened, but nowhere else: nobody waits
// for it while editing.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "zibdb/records.h"

/// What no person has changed, such as the place that a netlist has given a part. Saves have odd
/// numbers.
constexpr int32_t kNobodys = 2;

struct Noted {
  int32_t uid;
  int32_t aspect;
  int32_t number;  ///< 0: it has none, or is as it was made
  int32_t save;    ///< since which it is so

  int64_t key() const { return int64_t{uid} << 32 | aspect; }
};

struct SaveHistory {
  std::vector<int32_t> saves;  ///< that this board or a merged one has come through
  std::vector<Noted> noted;    ///< by uid and aspect; what is as it was made may be left out
  bool isConverted =
      false;  ///< to another unit, and no repair has moved the ends of its tracks yet

  bool knows(int32_t save) const;
  /// Whether somebody has changed it who did not go on with this board; null is nothing.
  bool isNews(const Noted* item) const {
    return item && item->save != kNobodys && !knows(item->save);
  }
  const Noted* find(int32_t uid, int32_t aspect) const;
};

/// Before others get the board, and before it takes in what they did.
void noteSave();
/// After something that is no change of anybody's: all is in the save in which it was.
void noteRepair();
/// After a merge: what has become as the file has it has changed in a save of the file. With the
/// file's uids of parts and nets that have others on the board.
void noteMerge(const SaveHistory& ofFile, const std::map<int32_t, int32_t>& uidsInFile);

// As records that the file has besides those of the tables.
void writeSaveHistory(const std::function<void(void* record)>& write);
bool isSaveHistory(const DbUnknown& record);
void readSaveHistory(const DbUnknown& record, SaveHistory& history);
