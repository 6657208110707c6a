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

/// Whether its value is in base units.
bool holdsLength(const DbAttr&);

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
  /// The same when these objects, in ascending order, are gone and all others keep their ids.
  void forget(int kind, const std::vector<int>& ids);

 private:
  struct Entry {
    DbAttr attribute;
    int olderOfObject;  ///< index of the next older attribute of the major object, -1 none
    bool gone = false;  ///< with its object; a running search may still stand on it
  };
  using Heads = std::vector<int>;  ///< by object id: index of its newest attribute, -1 none

  int& newestOf(int kind, int id);
  void append(const DbAttr& attribute);
  void forget(int index);
  bool matches(const DbAttr& attribute) const;
  void moveObjects(int kind, const int16_t* map, int count);
  void moveAll(int kind, const int16_t* map, int count);

  std::vector<Entry> entries_;                    ///< oldest first
  std::unordered_map<uint64_t, int> byIdentity_;  ///< index into entries_
  std::array<Heads, 256> objects_;                ///< by major kind
  std::array<int, 256> minorReferences_{};        ///< how many attributes have this minor kind
  int gone_ = 0;                                  ///< how many entries are
  Filter filter_;
  bool ofObject_ = false;  ///< the search follows one object's attributes
  int cursor_ = -1;        ///< the next entry to look at
};
