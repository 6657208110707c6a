/*
 * Stores footprints, whose records are as long as their pad count requires, and keeps components
 * and references in step when footprints go. An id can exist without a record between SymCreate
 * and the first put; `stored` returns null then, and SymGet and SymGetHeader supply defaults or
 * zeros. Deleting a footprint takes the components that still use it along, while SymRemoveUnused
 * picks footprints that no component has. The last part turns a record into readable text.
 */
#include "zibdb/core/tables/footprint_table.h"

#include "zibdb/board_tables.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/database/unused.h"
#include "zibdb/core/tables/component_table.h"
#include "zibdb/geometry.h"
#include "zibdb/scratch.h"

namespace {

using Footprints = RecordTable<DbSym>;

Footprints& footprints(int place = __builtin_LINE()) {
  return requireDb(5226201, place).footprints->records;
}

/// The stored footprint, null when it was only created.
DbSym* stored(int id, int error, int place = __builtin_LINE()) {
  Footprints& table = footprints(place);
  if (!table.has(id)) ComErrInt(error, id);
  return table.at(id);
}

/// A pad that must exist.
DbSymPad& padOf(int id, int pad, int idError, int padError) {
  // Pads count from 1 to padCount; pad[0] is a blank slot that holds no pad.
  DbSym* footprint = stored(id, idError);
  if (!footprint || pad < 1 || pad > footprint->padCount) ComErrInt(padError, pad);
  return footprint->pad[pad];
}

void checkPads(const DbSym& record) {
  const int padstacks = activeDb->header.padstackCount;
  for (int i = 1; i <= record.padCount; ++i) {
    const DbSymPad& pad = record.pad[i];
    if (pad.padstack < 1 || pad.padstack > padstacks) ComErrInt(5226053, pad.padstack);
    if (pad.pinName == 0) ComErrInt(5226054, i);
    if (pad.flags < 0) ComErrInt(5226055, pad.flags);
  }
}

/// The original of a footprint, null when it has none.
const DbSym* originalOf(int id, int error) {
  const DbSym* footprint = stored(id, error);
  return footprint ? activeDb->footprints->records.at(footprint->original) : nullptr;
}

bool isUsed(int id) { return activeDb->components->records.find(Key::kFootprint, id) != 0; }

}  // namespace

void SymInit() { footprints().clear(); }
void SymClose() { footprints().clear(); }

int SymCreate() {
  Footprints& table = footprints();
  if (table.count() >= kMaxFootprints) ComErrRam(5226015);
  return table.append();
}

void SymGet(int id, DbSym* out) {
  const DbSym* footprint = stored(id, 5226020);
  if (footprint) {
    std::memcpy(out, footprint, footprintSize(footprint->padCount));
  } else {
    DbDefault(kKindFootprint, out, id);
  }
}

void SymPut(int id, DbSym* record) {
  stored(id, 5226021);
  if (record->padCount < 0 || record->padCount > kMaxPads) ComErrInt(5226052, record->padCount);
  // The pad checks are left out while extentsTrusted is set. The pad count is tested regardless,
  // as the size of the record depends on it.
  if (!activeDb->extentsTrusted) checkPads(*record);
  // A missing uid is written into the caller's record too, so the caller sees the value that was
  // stored.
  if (record->uid == 0) record->uid = DbCreateUID();
  record->pad[0] = {};
  footprints().store(id, *record);
}

void SymGetHeader(int id, DbSym* out) {
  const DbSym* footprint = stored(id, 5226028);
  if (footprint) {
    std::memcpy(out, footprint, kFootprintHeadSize);
  } else {
    std::memset(out, 0, kFootprintHeadSize);
  }
}

void SymPutHeader(int id, DbSym* head) {
  const DbSym* footprint = stored(id, 5226029);
  if (head->padCount < 0 || head->padCount > kMaxPads) ComErrInt(5226051, head->padCount);
  // Only the head is written, so its pad count must match the pads already there: a stored
  // footprint with 14 pads takes only a head with 14, and one never stored only a head with 0.
  // SymPut is the way to change the number.
  if (head->padCount != (footprint ? footprint->padCount : 0)) ComErrInt(5226065, head->padCount);
  if (head->uid == 0) head->uid = DbCreateUID();
  if (footprint) {
    footprints().change(id, [&](DbSym& own) { std::memcpy(&own, head, kFootprintHeadSize); });
    return;
  }
  // Here padCount is 0, so the head and the blank pad[0] make up the whole record.
  const ScratchSym whole;
  std::memcpy(whole.get(), head, kFootprintHeadSize);
  whole->pad[0] = {};
  footprints().store(id, *whole);
}

int SymGetOriginal(int id, DbSym* out) {
  // The result is the id of the original; when it is 0, `out` is left untouched.
  if (!originalOf(id, 5226040)) return 0;
  const int original = footprints().at(id)->original;
  SymGet(original, out);
  return original;
}

int SymGetOriginalHeader(int id, DbSym* out) {
  if (!originalOf(id, 5226040)) return 0;
  const int original = footprints().at(id)->original;
  SymGetHeader(original, out);
  return original;
}

int SymFind(const char* name) { return footprints().findInAnyCase(name); }

int SymFindPad(int id, int pinName) {
  const DbSym* footprint = stored(id, 5226386);
  for (int pad = 1; footprint && pad <= footprint->padCount; ++pad) {
    if (footprint->pad[pad].pinName == pinName) return pad;
  }
  return 0;
}

int SymPads(int id) {
  const DbSym* footprint = stored(id, 5226024);
  return footprint ? footprint->padCount : 0;
}

// Gives the record of the open edit if there is one, else the stored one, which is null for a
// footprint that was only created.
const DbSym* latestFootprint(int id) {
  return latest<const DbSym>(kKindFootprint, id, activeDb->footprints->records.at(id));
}

int SymPadsFromAlt(int id) {
  if (AltGetObj(kKindFootprint, id) == 0) return SymPads(id);
  return latestFootprint(id)->padCount;
}

DbSymPad* SymGetPadPtr(int id, int pad) { return &padOf(id, pad, 5226037, 5226038); }

void SymPutPad(int id, int pad, const DbSymPad* record) {
  padOf(id, pad, 5226072, 5226075) = *record;
}

int SymGetThru(int id, int pad) {
  const int padstack = padOf(id, pad, 5226091, 5226094).padstack;
  // The range is checked on reading as well, since SymPutPad and SymGetPadPtr let pads be written
  // without checkPads.
  if (padstack < 1 || padstack > activeDb->header.padstackCount) ComErrInt(5226095, padstack);
  return padstack;
}

void deleteFootprints(const std::vector<int>& ids) {
  Footprints& table = footprints();
  std::vector<bool> dies(table.count() + 1);
  for (const int id : ids) dies[id] = true;
  std::vector<int> users;
  auto& components = activeDb->components->records;
  for (int id = 1; id <= components.count(); ++id) {
    const DbComp* component = components.at(id);
    if (!component || !dies[component->footprint]) continue;
    // A component goes only if its latest state also has a dying footprint. Say footprint 3 is
    // deleted and component 7 is stored with 3: if its open edit has 5, it stays; without an edit
    // it is deleted.
    const int next = latest(kKindComponent, id, component)->footprint;
    if (next < int(dies.size()) && dies[next]) users.push_back(id);
  }
  // The components go first, while their footprint ids still hold; removing the footprints then
  // closes up the table and changes ids.
  if (!users.empty()) deleteComponents(users);
  renumberReferences(kKindFootprint, table.remove(ids, Gap::kCloseUp));
}

int SymDelete(int id) {
  stored(id, 5226046);
  deleteFootprints({id});
  return activeDb->header.footprintCount;
}

int SymRemoveUnused() {
  Footprints& table = footprints();
  // First the copies that components had, then the originals that no copy is left of.
  int removed = removeUnused(kKindFootprint, "Removed unused footprint: ", table, [](int id) {
    const DbSym* footprint = activeDb->footprints->records.at(id);
    return footprint && footprint->original != 0 && !isUsed(id);
  });
  // Built after the first pass, because that changes ids and frees originals: once the unused copy
  // 8 of original 2 is gone, and no other copy names 2, it is no longer marked and can go below.
  // Slot 0 takes the footprints without an original, and max keeps a negative value from becoming
  // an index.
  std::vector<bool> isOriginal(IdMap::kIds);
  for (int id = 1; id <= table.count(); ++id) {
    if (const DbSym* footprint = table.at(id))
      isOriginal[std::max<int>(footprint->original, 0)] = true;
  }
  removed += removeUnused(kKindFootprint, "Removed unused footprint: ", table, [&](int id) {
    const DbSym* footprint = activeDb->footprints->records.at(id);
    return footprint && !(footprint->flags & kFootprintFreeViaOrTestPoint) &&
           footprint->original == 0 && !isOriginal[id] && !isUsed(id);
  });
  return removed;
}

// ------------------------------------------------------------------------------- dump

namespace {

struct Word {
  int bits;
  const char* text;
};

constexpr Word kFlagWords[] = {
    {kFootprintVertical, "Vertical "},
    {kFootprintHorizontal, "Horizontal "},
    {kFootprintSmd, "SMD "},
    {kFootprintNotAllLayers, "Not on all levs "},
    {kFootprintTemporary, "Temporary "},
    {kFootprintFreeVia, "Free Via "},
    {kFootprintTestPoint, "Testpoint "},
    {kFootprintFreeViaOrTestPoint, "Free Via & Tp "},
};

constexpr Word kPadWords[] = {
    {kPadAnyDirection, "Any dir "},          {kPadLongEnd, "Long end "},
    {kPadPreferredThermal, "Pref thermal "}, {kPadForcedThermal, "Forced thermal "},
    {kPadViasUnder, "Vias under pad "},      {uint16_t(kPadEdited), "Selected for editing in ALT "},
};

template <size_t N>
std::string wordsOf(int flags, const Word (&words)[N]) {
  std::string text;
  for (const Word& word : words) {
    // Any one of an entry's bits is enough. Each text ends in a blank, so the words join up and
    // the class can follow directly in SymOut.
    if (flags & word.bits) text += word.text;
  }
  return text;
}

const char* classWord(const DbSym& footprint) {
  switch (footprint.footprintClass) {
    case 0:
      return "Other";
    case kClassSip:
      return "SIP";
    case kClassDip:
      return "DIP";
    case kClassDiscrete:
      return "Discrete";
    case kClassGridArray:
      return footprint.flags & kFootprintSmd ? "BGA" : "PGA";
    case kClassQil:
      return "QIL";
    case kClassQuad:
      return "QUAD";
    case kClassConnector:
      return "Connector";
  }
  return "None";
}

}  // namespace

void SymOut(const DbSym* record, const char* label) {
  OutFormat("%s: Symbol \"%s\"", label, NameStr(record->name));
  OutFormat("\tNumber of pins: %d, Class: %s%s", record->padCount,
            wordsOf(record->flags, kFlagWords).c_str(), classWord(*record));
  for (int i = 1; i <= record->padCount; ++i) {
    const DbSymPad& pad = record->pad[i];
    OutFormat("\tPin %s: [%s,%s] thru=%d", NameStr(pad.pinName), BaseToStr(pad.x), BaseToStr(pad.y),
              pad.padstack);
    // The number is printed with its sign, while the words go by the low 16 bits: -32768 is tested
    // as 0x8000.
    OutFormat("\tflags: %d, %s", pad.flags, wordsOf(uint16_t(pad.flags), kPadWords).c_str());
  }
}
