// A level of the undo overlay that ends with its scope.
//
//   EditLevel step;  // discarded unless kept
//   for (const AltView& entry : editEntries(kKindComponent)) {
//     auto component = step.read<DbComp>(entry);
//     ...
//     step.write(entry, component);
//   }
//   step.keep();
#pragma once

#include <vector>

#include "zibdb/database.h"
#include "zibdb/overlay.h"

/// Stores a record in the open edit, with these marks beside those that it has there.
void putInEdit(int kind, int id, const void* record, int flags);

class EditLevel {
 public:
  EditLevel() { AltPush(); }
  ~EditLevel() {
    if (open_) AltPopKeepingUndo(0);
  }
  EditLevel(const EditLevel&) = delete;
  EditLevel& operator=(const EditLevel&) = delete;

  /// Merges the level into the enclosing one; the outermost goes to the tables. One that changes
  /// nothing, whatever was put in it, leaves the last edit to be undone.
  void keep() {
    AltPopKeepingUndo(1);
    open_ = false;
  }

  template <class Record>
  Record read(const AltView& entry) const {
    Record record;
    AltView view;
    AltLoad(entry.index, &view, &record);
    return record;
  }

  template <class Record>
  void write(AltView entry, const Record& record) {
    AltStore(&entry, &record);
  }

  /// Puts a record with its marks, for instance a new one (kAltCreated) under an id above its
  /// table's count.
  void put(int kind, int id, const void* record, int flags = 0) {
    putInEdit(kind, id, record, flags);
  }

 private:
  bool open_ = true;
};

/// Whether the tables hold already all that the open edit would put there.
bool editChangesNothing();

/// The open edit's entries of one kind, in the order of their making.
std::vector<AltView> editEntries(int kind);

/// An id for a record that the open edit creates: above all that the table and the edit have.
/// It costs a walk over the edit's entries of the kind; whoever creates many counts on from it.
int newRecordId(int kind);

/// Stores a changed record in the open edit, keeping its entry's marks, else in its table.
void putLatest(int kind, int id, void* record);

/// Ids that stay those of their records when a commit, a repair or a sort renumbers the table. A
/// new record's id becomes its final one; that of a deleted record becomes 0.
class FollowedIds {
 public:
  explicit FollowedIds(int kind, std::vector<int> initial = {});
  ~FollowedIds();
  FollowedIds(const FollowedIds&) = delete;
  FollowedIds& operator=(const FollowedIds&) = delete;

  std::vector<int> ids;

  int kind() const { return kind_; }
  bool areOf(int kind, int database) const { return kind == kind_ && database == database_; }

 private:
  const int kind_;
  const int database_ = GetActiveDatabase();
};

/// One such id.
class FollowedId {
 public:
  FollowedId(int kind, int id) : list_(kind, {id}) {}
  operator int() const { return list_.ids[0]; }
  void operator=(int id) { list_.ids[0] = id; }

 private:
  FollowedIds list_;
};
