// Parts that have another name in a file than on the board.
//
// Somebody may have renamed them there or here, and both have the others that were given their
// names since. So a part is known by its uid, which it has got once and for all, and by its first
// name, which the schematic still has.
#pragma once

#include <map>
#include <set>
#include <string>

#include "zibdb/core/merge/copied_board.h"

struct RenamedParts {
  RenamedParts() = default;
  explicit RenamedParts(const CopiedBoard& file);

  /// By those of the board: what they are called from now on, as the file has it.
  std::map<std::string, std::string> names;
  /// By position in the file: names that stay, for another part of the board has the file's, or the
  /// file has never renamed it.
  std::map<int, std::string> kept;
  /// Those of the board that could not stay either, for a new part of the file has them. `names`
  /// tells the free ones that their parts get.
  std::set<std::string> displaced;
  /// By position in the file: names that parts get whose own another one has, which the file lacks.
  std::map<int, std::string> copies;
  /// By position in the file: a netlist has given them the names of others there. What the board
  /// calls so stays as it is.
  std::set<int> leftOut;
  /// Of parts of the board that a netlist has given the names of others here: the file's.
  std::map<std::string, int32_t> uids;
  /// By position in the file: what the schematic calls parts, where only one side knows that it has
  /// been told a new name.
  std::map<int, std::string> told;
  /// What the board calls parts that the file may lack, or goneWith().
  std::map<PartOfPin, std::string> swapped;

  /// What the part at that position is called on the board; "" when it is left out.
  std::string onBoard(int position, const char* inFile) const;
  std::string ofSwappedPin(const PartOfPin& part) const;
  /// The part of the board that will have that name; 0 none.
  int partCalled(const std::string& name) const;
};

/// Stands for a part that is nowhere any more, and whose pin had changed places with another one.
std::string goneWith(const PartOfPin& part);

/// The next name to try. The longest ones are cut first, so that their number can grow.
void countOn(char* name);
/// The same for what is copied beside its namesake.
void nameCopy(char* name);
