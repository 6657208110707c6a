// Gives components other footprints.
//
// A component never uses a footprint of the board itself: it has a copy of its own, which names its
// original, and owns copies of the original's obstacles and texts. Only free vias and test points
// use theirs directly. A change keeps all that true, keeps the component on its side, and lets its
// connections follow the names of their pins.
#pragma once

#include <set>
#include <string>

#include "editor/edits/attribute_edit.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/owned_drawing.h"

namespace edits {

/// What is asked most of a footprint, as the open edit has it. All 0 for none.
struct FootprintHead {
  int name = 0, padCount = 0, flags = 0, original = 0;

  bool isVia() const { return flags & kFootprintFreeViaOrTestPoint; }
};
FootprintHead headOf(int footprint);
int baseOf(int footprint);  ///< its original, or itself
std::string baseNameOf(int footprint);

/// A new footprint, in the table at once: a copy of `footprint` for the component of that name.
/// One that an edit leaves unused is for the clean-up.
int createFootprintCopy(int footprint, int componentName);
void requireRoomFor(int components, int footprints);

/// A package knows pins by their places in the footprint's list: it goes when those have changed.
void dropPackage(int component);

/// One operation on any number of components, in one level of the open edit. All of it may refuse,
/// with the focus on `field`.
class FootprintChange {
 public:
  explicit FootprintChange(int field = 0) : field_(field) {}

  /// Refuses when a connected pin is missing, and asks (once each) about more pads, fewer, and
  /// another order.
  void symPinsFit(const DbComp& record, int component, int footprint);
  /// The caller stores the record.
  void UcCompSymChange(DbComp& record, int component, int footprint);
  /// The same for all others that use `replaced`; it stores them.
  void UcCompSymRefresh(int replaced, int footprint);

  // For the rest of the operation.
  AttributeEdit attributes;
  EditedConnections connections;
  OwnedDrawing drawing;

 private:
  /// By old pad the new one, 0 for none. Refuses when one with connections is missing.
  std::vector<int> connPinsFit(const DbComp& record, int component, int footprint) const;
  void connPinsRenumber(int component, const std::vector<int>& newPads);
  void giveCopy(DbComp& record, int component, int footprint);
  void listAsAlternative(int component, int name);

  // free_via_conversion.cpp
  /// True when the change is complete: the component is a via now, and needs no copy.
  bool frViaConvert(DbComp& record, int component, int footprint);
  void becomeStandard(DbComp& record);
  void becomeVia(DbComp& record, int component, int footprint);
  int takeName(std::string name);

  const int field_;
  std::set<int> changed_;
  std::set<std::string> namesTaken_;  ///< the table learns of them with the commit
  bool askedAboutMore_ = false, askedAboutFewer_ = false, askedAboutOrder_ = false;
};

}  // namespace edits
