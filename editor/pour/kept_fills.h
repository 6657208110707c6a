// The fills at hand. One is made when it is first needed and stays until it is freed; none is ever
// patched, and what could not be finished is not kept.
#pragma once

#include <memory>

#include "editor/pour/fill/fill.h"

namespace pour {

struct KeptFill {
  int uid;
  Units units;  ///< as they were when it was made
  bool sawOpenEdit;
  std::vector<Stroke> strokes;
};
using FillPtr = std::shared_ptr<const KeptFill>;

struct FillAnswer {
  FillPtr fill;  ///< null: there is none
  bool interrupted = false;
};

/// The fill of a placed pour or area, made now if need be.
FillAnswer fillOf(const DbObs& zone, bool marksPads = true);

const std::vector<FillPtr>& keptFills();  ///< the oldest first

}  // namespace pour
