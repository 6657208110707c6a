// What the dialogs for components and for free vias share.
#pragma once

#include "editor/dialogs/forms/record_edit.h"

namespace dialogs {

/// Of the components sheet.
enum ComponentColumn {
  kEnabledColumn = 0x02,
  kFootprintColumn = 0x04,
  kPackageColumn = 0x08,
  kRotationColumn = 0x10,
  kLocationColumn = 0x20,
  kFlagsColumn = 0x40,
  kWholeComponent = 0x7E,
};

constexpr int kHighestComponentGroup = 32000;

/// With a new component in the edit, only that one is edited. It is first moved into sight.
class ComponentEdit : public RecordEdit<DbComp> {
 public:
  ComponentEdit();

  /// The name of the footprint that all are made from; nothing when they differ.
  std::optional<std::string> commonFootprint() const;

  /// After OK. A component that `wasPlaced` does not follow the pointer any more.
  void finish(bool wasPlaced) const;
};

/// The field names another footprint than it did; the case of its letters aside.
bool namesOtherFootprint(const Form& form, int field, const std::string& shown);

}  // namespace dialogs
