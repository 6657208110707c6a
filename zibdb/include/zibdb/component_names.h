// The references that parts show, while their footprints and drawings change.
//
// A footprint draws the reference, or each part does so itself: many boards from outside are made
// like that. A part keeps such a name on the layers where its new footprint shows none.
#pragma once

#include <vector>

#include "zibdb/records.h"

constexpr int kOnAnyLayer = -1;
/// Whether a footprint, or minus a component, shows the reference there.
bool showsReference(int owner, int layer = kOnAnyLayer);

class PartNames {
 public:
  explicit PartNames(int component);
  void restore() const;  ///< once the component has its new drawing

 private:
  const int component_;
  const bool wasOnBottom_;
  std::vector<DbText> texts_;
};

void CompCreateName(int component);  ///< into its outline

// For a component that shows none.
void completeOutline(int component);
void completeName(int component);

/// Gives a component the names that a part of another database shows itself.
void DbCopyNames(int source, int part, int target, int component);
