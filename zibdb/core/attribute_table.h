// The attributes of a database, in the order in which they were made.
//
// An attribute is told apart by its identity: key, major kind, major id and minor id. One that
// has neither text nor value counts as absent. It keeps its place until the ids of its object
// change, so that putting it again does not alter the order.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "zibdb/records.h"

class AttributeTable {
 public:
  struct Filter {
    int key = 0, majorKind = 0, majorId = 0, minorId = 0;  ///< 0 matches anything
  };

  const DbAttr* find(int key, int majorKind, int majorId, int minorId) const;
  void put(const DbAttr& attribute);

  /// The one search that a database has: the newest attributes come first.
  void search(const Filter& filter);
  const DbAttr* next();

  /// Follows a change of ids in the table of `kind`: map[old] is the new id, `count` how many
  /// there are. Attributes whose object is gone disappear.
  void renumber(int kind, const int16_t* map, int count);
  /// The same when these records are gone and no other has a new id.
  void forget(int kind, const std::vector<int>& ids);

 private:
  struct Entry {
    DbAttr attribute;
    int olderOfObject;  ///< index of the next older attribute of the major object, -1 none
  };

  void append(const DbAttr& attribute);
  bool matches(const DbAttr& attribute) const;

  std::vector<Entry> entries_;                            ///< oldest first
  std::unordered_map<uint64_t, int> byIdentity_;          ///< index into entries_
  std::unordered_map<uint32_t, int> newestOfObject_;      ///< by major kind and id
  std::array<int, 256> majorsOfKind_{}, minorsOfKind_{};  ///< how many entries refer to a kind
  Filter filter_;
  bool ofObject_ = false;  ///< the search follows one object's attributes
  int cursor_ = -1;        ///< the next entry to look at
};
