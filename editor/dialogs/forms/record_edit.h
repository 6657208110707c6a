// The records that a property dialog works on: those of one kind in the caller's open edit, and
// which of their fields the columns selected in the current window offer.
#pragma once

#include <memory>
#include <vector>

#include "editor/dialogs/forms/form.h"
#include "editor/edits/attribute_edit.h"
#include "editor/edits/edit_entries.h"
#include "editor/edits/names.h"
#include "zibdb/edit_level.h"
#include "zibdb/latest.h"

namespace dialogs {

using edits::selectedEntries;

void enableUndo();

class SelectedRecords {
 public:
  /// Without an entry the program ends with `code`. A new record has all columns.
  SelectedRecords(int kind, int code);

  /// If any record is new, those before the newest one are left out.
  void letNewestRule();
  void takeNewAlone();  ///< the same, and those after it too
  void takeAllColumns() { columns_ = -1; }

  int count() const { return int(entries_.size()); }
  bool hasNew() const { return hasNew_; }
  AltView entry(int place = 0) const { return AltLoadPtr(entries_[place])->view; }

  int columns() const { return columns_; }
  /// For a field that needs all of these columns, or any: what Form calls `enabled`.
  int enable(int columns) const { return (columns_ & columns) == columns ? count() : 0; }
  int enableAny(int columns) const { return columns_ & columns ? count() : 0; }

  /// The name that a field asks for, in capitals. An existing record keeps one left as shown.
  std::optional<std::string> newName(const Form& form, int field) const;

 private:
  std::vector<int> entries_;
  int columns_;
  bool hasNew_ = false;
};

template <class Record>
class RecordEdit : public SelectedRecords {
 public:
  using SelectedRecords::SelectedRecords;

  /// As it is now; until the next call. The first one is what the dialog shows.
  const Record& record(int place = 0) const {
    AltView view = entry(place);
    AltLoad(view.index, &view, read_.get());
    return *read_;
  }

  /// Calls change(entry, record) for each and stores both, in the level that is open.
  template <class Change>
  void changeEach(Change change) const {
    const auto record = std::make_unique_for_overwrite<Record>();
    for (int place = 0; place < count(); ++place) {
      AltView view = entry(place);
      AltLoad(view.index, &view, record.get());
      change(view, *record);
      AltStore(&view, record.get());
    }
  }

  /// The same in a level of its own: all or, after a refusal, nothing.
  template <class Change>
  void apply(Change change) const {
    EditLevel step;
    changeEach(change);
    step.keep();
    enableUndo();
  }

 private:
  std::unique_ptr<Record> read_ = std::make_unique_for_overwrite<Record>();
};

/// How the records of a kind are renamed.
struct Naming {
  Finder find;
  int field;
  int takenMessage;
};

/// Refuses a name that another record has. An existing record keeps its first name, for back
/// annotation. False when the name is what it was.
bool editRename(const Naming& naming, const std::string& wanted, const AltView& entry,
                int32_t& name, int uid, AttributeEdit& attributes);

/// Puts the records of a kind for which matches(id, record) holds into the open edit; whether any.
template <class Record, class Matches>
bool putMatches(int kind, Matches matches) {
  const auto record = std::make_unique_for_overwrite<Record>();
  bool any = false;
  for (int id = 1; id <= recordCount(kind); ++id) {
    KindGet(kind, id, record.get());
    if (!matches(id, *record)) continue;
    putInEdit(kind, id, record.get(), 0);
    any = true;
  }
  return any;
}

/// The net that a field names; refuses one that the board has not.
int netNamed(const std::string& name, int field);

}  // namespace dialogs
