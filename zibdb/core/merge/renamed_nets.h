// Nets that have another name in a copy than on the board.
//
// Somebody may have renamed them there or here, and passed their names on. So a net is known by its
// uid, which it has got once and for all, and one that is new by its name or by its pins. It gets
// the file's name, unless another net of the board has that: then it keeps its own, or gets a free
// one where the file has a new net of its name.
#pragma once

#include <map>
#include <set>
#include <string>

#include "zibdb/core/merge/file_scope.h"
#include "zibdb/core/merge/swaps.h"

class RenamedNets {
 public:
  RenamedNets() = default;
  /// Once the parts of the board have their names.
  RenamedNets(const FileScope& file, const SharedSwaps& swaps);

  void rename() const;
  /// What a net of the file is called on the board.
  const std::string& onBoard(const std::string& inFile) const;

 private:
  void keepNamesOfOthers();
  void leaveNamesTo(std::set<std::string>& inFile);

  std::map<std::string, std::string> names_;  ///< the new ones, by those of the board
  std::map<std::string, std::string> kept_;   ///< other ones than the file has, by those
};
