// The footprints that free vias and test points stand on: one for every via padstack.
//
// What a free via is follows from its padstack. When somebody makes that a test-point padstack,
// its footprint and the free vias on it become test points, with the names that these have.
#include <cstdio>
#include <cstring>

#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/references.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/core/tables/padstack_table.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/edit_level.h"
#include "zibdb/geometry.h"
#include "zibdb/geometry/free_vias/free_via_state.h"
#include "zibdb/scratch.h"

namespace {

/// What tells free vias from test points.
struct Marks {
  int componentFlag;
  int footprintFlag;
  const char* pinName;
  const char* nameFormat;

  // Both records have to carry exactly this kind. One with both bits set, or neither, matches no
  // Marks and so gets corrected.
  bool areOn(const DbComp& component, const DbSym& footprint) const {
    return (component.freeVia & kFreeViaOrTestPoint) == componentFlag &&
           (footprint.flags & kFootprintFreeViaOrTestPoint) == footprintFlag;
  }
};
constexpr Marks kFreeViaMarks{kFreeVia, kFootprintFreeVia, "FV", "~FV%d"};
constexpr Marks kTestPointMarks{kTestPoint, kFootprintTestPoint, "TP", "~TP%d"};

const DbThru& latestPadstack(int id) {
  return *latest<const DbThru>(kKindPadstack, id, activeDb->padstacks->records.at(id));
}

const Marks& marksOf(const DbThru& padstack) {
  // Returns one of the two constants themselves, so a caller may tell the kinds apart by address.
  return padstack.flags & kPadstackTestPoint ? kTestPointMarks : kFreeViaMarks;
}

/// Brings the footprint in line with the padstack of its pad.
void fitToPadstack(DbSym& footprint) {
  const DbThru& padstack = latestPadstack(footprint.pad[1].padstack);
  const Marks& marks = marksOf(padstack);
  footprint.name = padstack.name;
  // Both kind bits are cleared before one is set, so a footprint that changes kind does not end up
  // with both.
  footprint.flags =
      uint8_t((footprint.flags & ~kFootprintFreeViaOrTestPoint) | marks.footprintFlag);
  footprint.pad[1].flags = kPadForcedThermal;
  footprint.pad[1].pinName = NameCreate(marks.pinName);
}

/// The same for a stored one; what is in line already is left alone.
void refit(int id) {
  const DbSym& footprint = *latestFootprint(id);
  const ScratchSym fitted;
  // A footprint's length depends on its pads, so only footprintSize() bytes are copied and
  // compared. The comparison covers the whole record, and putLatest() is reached only when
  // something differs.
  std::memcpy(fitted.get(), &footprint, footprintSize(footprint.padCount));
  fitToPadstack(*fitted);
  if (std::memcmp(fitted.get(), &footprint, footprintSize(footprint.padCount)) == 0) return;
  putLatest(kKindFootprint, id, fitted.get());
}

int createFootprint(int padstack) {
  const int id = SymCreate();
  const ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), id);
  footprint->padCount = 1;
  footprint->pad[1] = {};
  // Must precede fitToPadstack(), which takes the name and kind from the padstack of pad 1. Pads
  // are counted from 1.
  footprint->pad[1].padstack = int16_t(padstack);
  fitToPadstack(*footprint);
  SymPut(id, footprint.get());
  return id;
}

/// The via padstack that a free-via footprint stands for, 0 for any other footprint.
int viaPadstackOf(const DbSym* footprint) {
  if (!footprint || !(footprint->flags & kFootprintFreeViaOrTestPoint) || footprint->padCount < 1)
    return 0;
  const int padstack = footprint->pad[1].padstack;
  // A padstack beyond the via padstacks has no place in the table that FrViaSetupDatabase() fills,
  // hence 0.
  return padstack >= 1 && padstack <= activeDb->header.viaPadstackCount ? padstack : 0;
}

void fitComponents() {
  const int count = activeDb->header.freeViaComponentCount;
  for (int id = 1; id <= count; ++id) {
    const auto& placed = *static_cast<const DbComp*>(AltGetPtr(kKindComponent, id));
    // A component without a footprint is left out because FrViaMatchViaFlag() would report it as
    // an error.
    if (!(placed.freeVia & kFreeViaOrTestPoint) || placed.footprint == 0) continue;
    DbComp fitted = placed;
    FrViaMatchViaFlag(id, &fitted, 0, nullptr, nullptr);
    // Name and kind are all that FrViaMatchViaFlag() changes in a component, so comparing these
    // two is enough.
    const bool same = fitted.name == placed.name && fitted.freeVia == placed.freeVia;
    if (!same) putLatest(kKindComponent, id, &fitted);
  }
}

void checkViaPadstack(int padstack) {
  const int count = requireDb(5230254, 310).header.viaPadstackCount;
  if (padstack < 1 || padstack > count) ComErrInt(5230120, padstack);
}

}  // namespace

void FrViaMatchViaFlag(int id, DbComp* component, int force, char* freeViaName,
                       char* testPointName) {
  // Brings a free via or test point in line with its padstack; other components are left alone.
  // Only the caller's copy of the component changes and the caller has to store it, whereas the
  // footprint is stored here by refit().
  if (!(component->freeVia & kFreeViaOrTestPoint)) return;
  const int count = requireDb(5230254, 300).header.footprintCount;
  const int footprintId = component->footprint;
  const bool exists = footprintId >= 1 && footprintId <= count;
  // An id beyond the footprint count is still accepted when AltGetObj() finds an object for it.
  if (!exists && AltGetObj(kKindFootprint, footprintId) == 0) ComErrInt(5230140, footprintId);
  const DbSym* footprint = latestFootprint(footprintId);
  if (!footprint || footprint->padCount < 1) return;

  const Marks& marks = marksOf(latestPadstack(footprint->pad[1].padstack));
  // With `force` 1 the name is made anew even if the kind is right already; otherwise a component
  // and footprint that agree with the padstack keep what they have.
  if (force != 1 && marks.areOn(*component, *footprint)) return;
  char name[16];
  // Component 12 becomes ~FV12 or ~TP12. Even the longest int fits: 3 characters, 11 for the
  // number and the closing null make 15.
  std::snprintf(name, sizeof name, marks.nameFormat, id);
  // Only the buffer for the kind that now applies is written; the other keeps its contents, and
  // either may be null.
  char* const nameOut = &marks == &kTestPointMarks ? testPointName : freeViaName;
  if (nameOut) std::strcpy(nameOut, name);
  component->name = NameCreate(name);
  component->freeVia = int16_t((component->freeVia & ~kFreeViaOrTestPoint) | marks.componentFlag);
  refit(footprintId);
}

void FrViaSetupDatabase() {
  const dbView& header = requireDb(5230254, 560).header;
  if (header.freeViaComponentCount != header.componentCount) ComErrInt(5230340, 564);

  // Indexed by padstack id, with entry 0 unused. If several footprints stand for one padstack, the
  // last one found is entered.
  std::vector<int16_t> footprints(header.viaPadstackCount + 1);
  for (int id = 1; id <= header.footprintCount; ++id) {
    if (const int padstack = viaPadstackOf(latestFootprint(id))) footprints[padstack] = int16_t(id);
  }
  for (int padstack = 1; padstack < int(footprints.size()); ++padstack) {
    int16_t& footprint = footprints[padstack];
    if (footprint != 0) {
      refit(footprint);
    } else if (header.footprintCount < kMaxFootprints) {
      footprint = int16_t(createFootprint(padstack));
    }
  }
  activeDb->freeVias->footprints = std::move(footprints);
  // Comes after the footprints are in line. A further footprint for the same padstack, which the
  // table does not list, is refitted here through the components on it that need a change.
  fitComponents();
}

int FrViaPadstackKind(int padstack) {
  checkViaPadstack(padstack);
  return marksOf(latestPadstack(padstack)).componentFlag;
}

int FrViaPadstackFootprint(int padstack) {
  checkViaPadstack(padstack);
  // A reference to the member, so it shows the new table once FrViaSetupDatabase() has moved that
  // in.
  const auto& footprints = activeDb->freeVias->footprints;
  const bool isThere = padstack < int(footprints.size()) && footprints[padstack] != 0;
  if (!isThere) FrViaSetupDatabase();  // a library has none, and others may have been deleted
  return footprints[padstack];
}
