// What a record from a file must satisfy before a table may see it.
//
// The tables end the program on a wrong id or count, since only a faulty call can bring them
// one. Files can hold anything, so everything that a table would object to is refused here.
#pragma once

#include <string>
#include <vector>

#include "zibdb/records.h"

/// Thrown while a file is read; the loaders turn it into a failed load.
struct BadFile {
  int reason;  ///< a message
};

/// What the file has brought so far. References point back, into it.
struct FileContents {
  int placedPads = 0;
  int layerCount;  ///< until there is a header, as in a board that was made without one
  int viaPadstackCount;
  int count[kKindUnknown + 1] = {};      ///< records by kind, the current one included
  std::vector<int16_t> padCount = {0};   ///< by footprint
  std::vector<int16_t> footprint = {0};  ///< by component

  int padsOfComponent(int component) const { return padCount[footprint[component]]; }
};

/// How many records of a kind a board can have.
int recordLimit(int kind);

/// Mends what earlier versions left behind, notes what later records refer to and throws
/// BadFile for what cannot be right. False: the record says nothing and is to be left out.
bool checkRecord(int kind, void* record, FileContents& contents);
