// Which fields of a record are name ids.
//
// Ids mean something in their own database only. Whatever takes a record elsewhere, into a
// file, out of one or to another database, walks its names in the one order given here.
#pragma once

#include <cstring>
#include <initializer_list>

#include "zibdb/records.h"

/// A name id inside a record; it may lie off its natural alignment.
class NameField {
 public:
  NameField(void* record, int offset) : at_(static_cast<char*>(record) + offset) {}
  int32_t get() const {
    int32_t id;
    std::memcpy(&id, at_, sizeof id);
    return id;
  }
  void set(int32_t id) const { std::memcpy(at_, &id, sizeof id); }

 private:
  char* at_;
};

/// Calls `visit(NameField)` for every name of the record, in the order in which a board file
/// has them ahead of it. An old header has no names besides those of its drill symbols.
template <class Visit>
void forEachName(int kind, void* record, bool oldForm, Visit visit) {
  const auto fields = [&](std::initializer_list<size_t> offsets) {
    for (const size_t offset : offsets) visit(NameField(record, int(offset)));
  };
  const auto series = [&](size_t first, size_t step, int count) {
    for (int i = 0; i < count; i++) visit(NameField(record, int(first + step * i)));
  };
  switch (kind) {
    case kKindHeader: {
      const int drills = static_cast<dbView*>(record)->drillSymbolCount;
      const size_t first = offsetof(dbView, drillSymbol) + sizeof(DrillSymbol);
      for (int i = 0; i < drills; i++)
        series(first + sizeof(DrillSymbol) * i, offsetof(DrillSymbol, tolerance), 2);
      if (!oldForm) series(offsetof(dbView, headerName), sizeof(int32_t), 4);
      return;
    }
    case kKindLayer:
      return fields(
          {offsetof(DbLev, name), offsetof(DbLev, nickname), offsetof(DbLev, libraryName)});
    case kKindPadstack:
    case kKindNet:
    case kKindObstacle:
    case kKindText:
      return fields({0});
    case kKindFootprint:
      fields({0});
      return series(offsetof(DbSym, pad) + sizeof(DbSymPad), sizeof(DbSymPad),
                    static_cast<DbSym*>(record)->padCount);
    case kKindPackage: {
      fields({0});
      const int pins = static_cast<DbPack*>(record)->pinCount;
      const size_t first = offsetof(DbPack, pin) + sizeof(DbPackPin);
      for (int i = 0; i < pins; i++)
        series(first + sizeof(DbPackPin) * i, offsetof(DbPackPin, pinName), 2);
      return;
    }
    case kKindComponent:
      return fields({offsetof(DbComp, name), offsetof(DbComp, partType), offsetof(DbComp, value)});
    case kKindAttribute:
      return fields({offsetof(DbAttr, name)});
    case kKindReport:
      return fields({offsetof(DbReport, file), offsetof(DbReport, color),
                     offsetof(DbReport, device), offsetof(DbReport, title)});
    case kKindPinMap:
      return fields(
          {offsetof(DbPinMap, pinName), offsetof(DbPinMap, value1), offsetof(DbPinMap, value2)});
    case kKindUnknown:
      return series(sizeof(DbUnknown), sizeof(int32_t), static_cast<DbUnknown*>(record)->nameCount);
    default:
      return;
  }
}
