// Attributes in the open edit. The overlay only numbers them; here they are found by what they are.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "zibdb/database.h"

namespace edits {

/// By old number the new one of each pad when `pad` goes, which has 0.
std::vector<int> padsWithout(int pad);

/// For one operation, in one level: while it lives, attributes enter the edit through it only.
class AttributeEdit {
 public:
  AttributeEdit();

  /// One that is absent has its keys, but neither name nor value.
  DbAttr get(int key, int majorKind, int majorId, int minorId) const;
  void put(const DbAttr& attribute);
  void remove(DbAttr attribute);

  /// A net's rule for a layer; 0 removes it.
  void putNetRule(int key, int net, int layer, int value);
  /// What the schematic says about a component, by its number (SymAttrInt). The next netlist takes
  /// away what it does not have, so a value of the board's own needs a key of its own.
  void putSchematicField(int component, int number, int text);
  /// Keeps the first name that an object had, for back annotation. `pad`: of that pin.
  void keepFormerName(int kind, int id, int name, int uid, int pad = 0);
  /// What is noted of a component's or footprint's pins follows them in its list; `newPads` has 0
  /// for those that go.
  void renumberPins(int kind, int id, const std::vector<int>& newPads);

 private:
  std::vector<DbAttr> pinNotes(int kind) const;

  std::unordered_map<uint64_t, int> entries_;
  int nextId_;
};

}  // namespace edits
