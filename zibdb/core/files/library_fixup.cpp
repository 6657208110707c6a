// Turns a board into a library of its footprints.
//
// On a board every component stands on its own copy of a footprint and owns a copy of its
// drawing. A copy that was changed becomes a footprint of its own; of the others only the
// original stays.
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/obstacle_table.h"
#include "zibdb/core/tables/text_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/files.h"
#include "zibdb/scratch.h"

namespace {

template <class Table>
std::vector<int> ownedBy(const Table& records, int owner) {
  std::vector<int> ids;
  for (int id = records.first(owner); id != 0; id = records.next(id)) ids.push_back(id);
  std::sort(ids.begin(), ids.end());
  return ids;
}

std::vector<int> idsUpTo(int count) {
  std::vector<int> ids(count);
  for (int i = 0; i < count; ++i) ids[i] = i + 1;
  return ids;
}

int originalOf(int footprint) { return activeDb->footprints->records.at(footprint)->original; }

/// Texts may lie elsewhere on a component, and what some of them say follows from their owner.
bool sameLook(const DbText& a, const DbText& b) {
  constexpr int kComparedFlags = kTextMirrored | kTextNotInExtents;
  const bool sayTheSame =
      (a.type >= kTextReference && a.type <= kTextPackage) || std::strcmp(a.text, b.text) == 0;
  return a.strokeWidth == b.strokeWidth && a.height == b.height && a.radius == b.radius &&
         a.rotation == b.rotation && a.widthPercent == b.widthPercent &&
         a.charAngle == b.charAngle && a.layer == b.layer && a.type == b.type &&
         ((a.flags ^ b.flags) & kComparedFlags) == 0 && sayTheSame;
}

/// Gives a component's drawing to a footprint, except what the footprint has already.
void moveDrawing(int component, int footprint) {
  ScratchObs obstacle;
  for (const int id : ownedBy(activeDb->obstacles->records, -component)) {
    ObsGet(id, obstacle.get());
    obstacle->owner = int16_t(footprint);
    if (!ObsFindSame(1, id, obstacle.get(), 0)) ObsPut(id, obstacle.get());
  }
  const auto& texts = activeDb->texts->records;
  const std::vector<int> drawn = ownedBy(texts, footprint);
  for (const int id : ownedBy(texts, -component)) {
    DbText text;
    TextGet(id, &text);
    if (std::ranges::any_of(drawn, [&](int own) { return sameLook(text, *texts.at(own)); }))
      continue;
    text.owner = int16_t(footprint);
    if (!TextFindSame(1, id, &text, 0)) TextPut(id, &text);
  }
}

/// Whether everything that a component draws is in the footprint too.
bool drawsAs(int component, int footprint) {
  ScratchObs obstacle;
  for (const int id : ownedBy(activeDb->obstacles->records, -component)) {
    ObsGet(id, obstacle.get());
    obstacle->owner = int16_t(footprint);
    if (!ObsFindSame(1, id, obstacle.get(), 0)) return false;
  }
  const auto& texts = activeDb->texts->records;
  const std::vector<int> drawn = ownedBy(texts, footprint);
  for (const int id : ownedBy(texts, -component)) {
    const auto isTwin = [&](int other) { return sameLook(*texts.at(id), *texts.at(other)); };
    if (std::none_of(drawn.begin(), drawn.end(), isTwin)) return false;
  }
  return true;
}

/// Whether a copy still is as its original, but for name, uid and origin. The padstacks of a
/// part that was turned over and back may be others of the same copper.
bool sameFootprint(const DbSym& original, const DbSym& copy, bool turnedBack) {
  const auto samePadstack = [turnedBack](int a, int b) {
    if (a == b) return true;
    return turnedBack && a > 0 && b > 0 && ThruCompare(a, ThruGetPtr(b));
  };
  if (original.padCount != copy.padCount || original.flags != copy.flags ||
      original.footprintClass != copy.footprintClass || original.insertX != copy.insertX ||
      original.insertY != copy.insertY) {
    return false;
  }
  for (int i = 1; i <= original.padCount; ++i) {
    const DbSymPad &a = original.pad[i], &b = copy.pad[i];
    if (a.pinName != b.pinName || a.x != b.x || a.y != b.y || a.flags != b.flags ||
        !samePadstack(a.padstack, b.padstack)) {
      return false;
    }
  }
  return true;
}

/// The first of "name_2" to "name_999" that no footprint has, "" when there is none.
std::string freeName(const std::string& name) {
  for (int number = 2; number < 1000; ++number) {
    const std::string free = name + '_' + std::to_string(number);
    if (free.size() > kMaxNameLength) break;
    if (!SymFind(free.c_str())) return free;
  }
  return {};
}

/// Makes a footprint of its own from a copy that is not as its original any more.
void settleCopy(int id, int original) {
  const int component = CompSymNext(0, id);
  const bool turnBack = component && (CompGetPtr(component)->flags & kCompBottom);
  if (turnBack) MirrorComp(component, 0);

  ScratchSym before, copy;
  SymGet(original, before.get());
  SymGet(id, copy.get());
  if (sameFootprint(*before, *copy, turnBack) && (!component || drawsAs(component, original))) {
    return;
  }
  const std::string name = freeName(NameStr(before->name));
  if (name.empty()) return;
  copy->name = NameCreate(name.c_str());
  copy->original = 0;
  SymPut(id, copy.get());
  if (component) moveDrawing(component, id);
}

/// For every footprint a component that shows how it is drawn: on itself, else on a copy.
std::vector<int> modelComponents() {
  const int count = activeDb->header.footprintCount;
  std::vector<int> models(count + 1);
  for (int id = 1; id <= count; ++id) models[id] = CompSymNext(0, id);
  for (int id = 1; id <= count; ++id) {
    int& model = models[originalOf(id)];
    if (model == 0) model = models[id];
  }
  return models;
}

bool belongsInLibrary(int footprint) {
  const DbSym& head = *activeDb->footprints->records.at(footprint);
  return head.original == 0 && !(head.flags & kFootprintFreeViaOrTestPoint);
}

}  // namespace

void DbFixupLibrary() {
  const dbView& header = requireDb(5200128, 880).header;
  for (int id = header.footprintCount; id > 0; --id) {
    if (const int original = originalOf(id)) settleCopy(id, original);
  }
  const std::vector<int> models = modelComponents();
  for (int id = header.footprintCount; id > 0; --id) {
    if (models[id] && originalOf(id) == 0) moveDrawing(models[id], id);
  }
  deleteRecords(kKindNet, idsUpTo(header.netCount));
  deleteRecords(kKindComponent, idsUpTo(header.componentCount));
  std::vector<int> footprints = idsUpTo(header.footprintCount);
  std::erase_if(footprints, belongsInLibrary);
  deleteRecords(kKindFootprint, footprints);
}
