// The fills at hand. One is made when it is first needed, and stays until it is freed or its own
// zone changes. None is ever patched, and what could not be finished is not kept.
#pragma once

#include <memory>

#include "editor/pour/fill/fill.h"

namespace pour {

/// All of a placed zone that its fill depends on.
struct Recipe {
  explicit Recipe(const DbObs& zone);
  friend bool operator==(const Recipe&, const Recipe&) = default;

  int uid, layer, net;
  std::vector<int> form;
};

struct KeptFill {
  Recipe recipe;
  Units units;         ///< as they were when it was made
  bool sawOpenEdit;    ///< its pads but not its tracks: such a fill does not outlast the edit
  unsigned madeAfter;  ///< numberOfLastEdit
  std::vector<Stroke> strokes;
  std::vector<Contact> contacts;
};
using FillPtr = std::shared_ptr<const KeptFill>;

struct FillAnswer {
  FillPtr fill;  ///< null: there is none
  bool interrupted = false;
};

/// The fill of a placed pour or area, made now if need be.
FillAnswer GeoRefillOne(const DbObs& zone, bool marksPads = true);

const std::vector<FillPtr>& keptFills();  ///< the oldest first

/// Frees the fills whose zones are no longer what they were. True when any fill has gone since the
/// last call; the next paint then makes all that are missing, seen or not.
bool dropOutdatedFills(bool boardHasChanged);

bool isEditOpen();

}  // namespace pour
