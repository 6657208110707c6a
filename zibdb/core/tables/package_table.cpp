/*
 * Stores packages, checks their pins on the way in and can fetch one by name from a board file.
 * PackCreate only hands out an id; until PackPut or PackPutHeader fills it, readers see a package
 * without pins. The header calls copy just the start of a record, while single pins go through
 * PackGetPad and PackPutPad. PackLoad stores what it finds through PackCreate and PackPut, so a
 * loaded package meets the same checks. Pins count from 1.
 */
#include "zibdb/core/tables/package_table.h"

#include <cstring>
#include <string>

#include "zibdb.h"
#include "zibdb/core/files/board_file.h"
#include "zibdb/core/tables/component_table.h"

namespace {

// Bytes at the start of DbPack that the header calls copy, so the number has to follow the layout
// of that record.
constexpr size_t kHeadSize = 12;
constexpr int kReservedPinType = 0x80;

RecordTable<DbPack>& packages(int place = __builtin_LINE()) {
  return requireDb(5227201, place).packages->records;
}

/// The stored record; one of no pins for a package that was only created.
const DbPack& packageAt(const RecordTable<DbPack>& records, int id, int code) {
  // Static, because the function returns a reference to it.
  static const DbPack kEmpty{};
  if (!records.has(id)) ComErrInt(code, id);
  const DbPack* stored = records.at(id);
  return stored ? *stored : kEmpty;
}

void checkPin(const DbPackPin& pin) {
  if (pin.pinName == 0) ComErrInt(5227054, pin.pinName);
  if (pin.pinType & kReservedPinType) ComErrInt(5227055, pin.pinType);
}

// The kinds at which loadFrom stops, so a package that stands behind the first component or net in
// a file is not found.
bool endsPackages(int kind) {
  return kind == kKindComponent || kind == kKindNet || kind == kKindFileEnd;
}

int loadFrom(const std::string& name, const char* path) {
  BoardFile file(path);
  for (int kind = file.next(); !endsPackages(kind); kind = file.next()) {
    if (kind != kKindPackage || file.name(0) != name) continue;
    // A full table ends the load with 0 here, before PackCreate would report it as an error.
    if (packages().count() >= kMaxPackages) return 0;
    DbPack& package = file.record<DbPack>();
    file.createNames(&package);
    const int id = PackCreate();
    PackPut(id, &package);
    if (DebugMode) OutFormat("PackLoad: loaded %s from %s", name.c_str(), path);
    return id;
  }
  return 0;
}

}  // namespace

void PackInit() { packages().clear(); }

void PackClose() { packages().clear(); }

int PackCreate() {
  auto& records = packages();
  if (records.count() >= kMaxPackages) ComErrRam(5227015);
  return records.append();
}

void PackGet(int id, DbPack* out) {
  auto& records = packages();
  if (!records.has(id)) ComErrInt(5227020, id);
  if (const DbPack* stored = records.at(id)) {
    // The size goes by the pin count, so entries of out beyond the last pin keep what they held.
    std::memcpy(out, stored, packageSize(stored->pinCount));
  } else {
    DbDefault(kKindPackage, out, id);
  }
}

void PackPut(int id, DbPack* package) {
  auto& records = packages();
  if (!records.has(id)) ComErrInt(5227021, id);
  if (package->pinCount < 0 || package->pinCount > kMaxPads) ComErrInt(5227052, package->pinCount);
  // Entry 0 is not a pin and goes unchecked.
  for (int pin = 1; pin <= package->pinCount; ++pin) checkPin(package->pin[pin]);
  if (package->uid == 0) package->uid = DbCreateUID();
  records.store(id, *package);
}

void PackGetHeader(int id, DbPack* out) {
  std::memcpy(out, &packageAt(packages(), id, 5227023), kHeadSize);
}

// Replaces the start of a record and leaves its pins alone, which is why the pin count must equal
// the stored one. For a package that was only created that count is 0.
void PackPutHeader(int id, DbPack* package) {
  auto& records = packages();
  const int pins = packageAt(records, id, 5227061).pinCount;
  if (package->pinCount < 0 || package->pinCount > kMaxPads) ComErrInt(5227062, package->pinCount);
  if (package->pinCount != pins) ComErrInt(5227063, package->pinCount);
  if (package->uid == 0) package->uid = DbCreateUID();
  // A created package has no record yet, and change needs one to work on.
  if (!records.at(id)) records.store(id, DbPack{});
  records.change(id, [&](DbPack& stored) { std::memcpy(&stored, package, kHeadSize); });
}

// A pin number out of range gives a blank entry and no error; CompGetPackPin passes its pin on
// unchecked and relies on this.
void PackGetPad(int id, int pin, DbPackPin* out) {
  const DbPack& package = packageAt(packages(), id, 5227028);
  *out = pin >= 1 && pin <= package.pinCount ? package.pin[pin] : DbPackPin{};
}

void PackPutPad(int id, int pin, const DbPackPin* pad) {
  auto& records = packages();
  // A package that was only created has 0 pins, so every pin number is refused before its missing
  // record is reached.
  if (pin < 1 || pin > packageAt(records, id, 5227071).pinCount) ComErrInt(5227072, pin);
  checkPin(*pad);
  records.at(id)->pin[pin] = *pad;
  // The pad is written straight into the stored record and not through store, so the change is
  // noted here.
  activeDb->header.modified = 1;
}

int PackFind(const char* name) { return packages().find(Key::kName, NameFind(name)); }

int PackPads(int id) { return packageAt(packages(), id, 5227024).pinCount; }

int CompGetPackPin(int component, int pin) {
  // Called only for its check that a database is open, which thus also covers component 0.
  packages();
  if (component == 0) return 0;
  if (component < 0 || component > activeDb->header.componentCount) ComErrInt(5227088, component);
  const int package = CompGetPtr(component)->package;
  if (package == 0) return 0;
  DbPackPin found;
  PackGetPad(package, pin, &found);
  return found.pinType;
}

// Gives the id of the new package, or 0. The result does not tell a bad file from a missing name
// or a full table; only the debug output names the file.
int PackLoad(const char* name, const char* path) {
  packages();
  if (DebugMode) OutFormat("PackLoad: Reading file: %s", path);
  try {
    return loadFrom(name, path);
  } catch (const BadFile&) {
    if (DebugMode) OutFormat("PackLoad: Unable to open: %s", path);
    return 0;
  }
}

void PackOut(const DbPack* package, const char* title) {
  OutFormat("%s: Package Name = %s", title, NameStr(package->name));
  if (package->flags & 1) OutStr("\tWithin Comp Only");
  for (int i = 1; i <= package->pinCount; ++i) {
    const DbPackPin& pin = package->pin[i];
    OutFormat("\tPin #%d, Name = \"%s\", group = %d", i, NameStr(pin.pinName), pin.pinGroup);
    OutFormat("\t  Gate Name = \"%s\", group = %d", NameStr(pin.gateName), pin.gateGroup);
  }
}
