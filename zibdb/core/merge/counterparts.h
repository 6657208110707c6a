// Which parts and nets of the board those of a file are, and what they are called from now on.
//
// In a copy they are known by their uids, which they have got once and for all, and new ones by the
// schematic's names. In other files only names tell.
//
// The file's name counts, unless only the board has changed it, or another one that stays has it.
// New ones whose name is taken come beside it.
#pragma once

#include <string>
#include <vector>

#include "zibdb/core/merge/file_scope.h"

struct Counterpart {
  int id = 0;               ///< on the board, 0: it is new
  std::string inFile = {};  ///< its name there
  std::string name = {};    ///< on the board, from now on
  bool keepsName = false;
  /// The schematic knows one of the board by that name, which stays as it is.
  bool isLeftOut = false;
  /// What the schematic calls a part, as the side knows that has told it more.
  std::string firstName = {};
};

struct Counterparts {
  Counterparts(const FileScope& file, int flags);

  /// Before the file is read.
  void renameOnBoard() const;

  // By position, from 1.
  std::vector<Counterpart> parts, nets;

 private:
  bool hasOnlyOtherPads(const FilePart& part, int id) const;
  void pairParts();
  void pairNets();
  void leaveOut();
  bool isOtherNet(int position, int id) const;

  const FileScope& file_;
  const bool areAllNew_;  ///< the file's parts
};
