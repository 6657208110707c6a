// The D-codes of one run: the board's own where they fit, and new ones. The board gets them only
// when the run has succeeded.
#pragma once

#include <map>
#include <tuple>
#include <vector>

#include "zibdb/records.h"

class Apertures {
 public:
  explicit Apertures(bool keepsTheBoards);

  /// Sizes in inches, as plotted. Throws a Refusal when there is no number left.
  const DbDcode& find(PadShape shape, double width, double height, bool draws);

  const std::vector<DbDcode>& all() const { return all_; }

 private:
  using Look = std::tuple<int, int, int>;  ///< shape, width, height
  static Look lookOf(const DbDcode&);

  std::vector<DbDcode> all_;
  std::map<Look, size_t> known_;
};
