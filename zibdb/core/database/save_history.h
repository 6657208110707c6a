// In which save each part, free via, net and layer last changed, and what of it: names, places,
// values, locks, copper, rules.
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

constexpr int kPlaceFlags = kCompNotPlaced | kCompBottom;
constexpr int kLockFlags = kCompLocked | kCompFixed;

/// How something was at the last save, as a number that tells whether it is the same.
struct Noted {
  int32_t uid;
  int32_t name, nameSave;      ///< what it was called, and since which save
  int32_t copper, copperSave;  ///< the same of a net's tracks with their vias, wherever they lie
  int32_t pieces;              ///< of that copper, and its length: rounding leaves them alike
  float inches;
  int32_t value, valueSave;  ///< the same of a part's value, a free via's padstack, and rules
  float x, y;                ///< its place, in inches from the first datum
  int32_t turn, placeSave;   ///< with kPlaceFlags, and the net of a free via
  int32_t look, lookSave;    ///< the locks of a part, the color of a net
  float lengths;             ///< in the rules, together: rounding leaves them alike
};

struct Inches {
  double x, y;
};

struct SaveHistory {
  std::vector<int32_t> saves;      ///< that this board or a merged one has come through
  std::map<int32_t, Noted> noted;  ///< by uid
  bool isRounded = false;          ///< the board has got another unit since
  bool isFormer = false;           ///< a former version has noted free vias otherwise
  bool isOutdated = false;         ///< or has saved the board since, and kept what was noted here
  Inches datum = {};               ///< from where it was at first: setting it moves no part

  bool knows(int32_t save) const;
  const Noted* find(int32_t uid) const;
};

/// Before others get the board, and before it takes in what they did.
void noteSave();
/// After a repair of copper that nobody has changed: all is in the save in which it was.
void noteRepair();
/// After a merge: what is now as in the file has changed in a save of the file. With the file's
/// uids of parts and nets that have others on the board.
void noteMerge(const SaveHistory& ofFile, const std::map<int32_t, int32_t>& uidsInFile);

// As records that the file has besides those of the tables.
void writeSaveHistory(const std::function<void(void* record)>& write);
bool isSaveHistory(const DbUnknown& record);
void readSaveHistory(const DbUnknown& record, SaveHistory& history);
