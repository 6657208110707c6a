// The footprint changes by which a component becomes a free via or test point, or stops being one.
#include "editor/edits/footprint_change.h"
#include "editor/edits/names.h"
#include "editor/edits/refusal.h"
#include "messages/edits.h"
#include "zibdb.h"

namespace edits {

namespace {
using namespace texts::edits;
}

// Asks the table and then the names given earlier in this operation; without the second test two
// components changed together could get one name.
int FootprintChange::takeName(std::string name) {
  while (CompFind(name.c_str()) > 0 || namesTaken_.contains(name)) name = nextName(name);
  namesTaken_.insert(name);
  return createName(name);
}

void FootprintChange::becomeStandard(DbComp& record) {
  const std::string name = NameStr(record.name);
  confirm(field_, messageText(kAskStandard, name));
  record.freeVia &= ~kFreeViaOrTestPoint;
  // ~FV3 is tried as FV3; a name of nothing but tildes is kept whole.
  const size_t start = name.find_first_not_of('~');
  record.name = takeName(start == std::string::npos ? name : name.substr(start));
}

void FootprintChange::becomeVia(DbComp& record, int component, int footprint) {
  const FootprintHead from = headOf(record.footprint), to = headOf(footprint);
  if (to.padCount != 1 || to.original != 0) refuse(field_, kNoViaFootprint, NameStr(to.name));
  // For a component that was no via so far. Its drawings go before record.footprint is
  // overwritten, as that still names the copy they belong to.
  if (record.footprint != 0 && !(record.freeVia & kFreeViaOrTestPoint)) {
    if (from.padCount != 1) refuse(field_, kManyPins);
    drawing.remove(-component);
    if (from.original != 0) drawing.remove(record.footprint);
  }
  record.footprint = int16_t(footprint);
  record.freeVia = int16_t((to.flags & kFootprintFreeVia ? kFreeVia : 0) |
                           (to.flags & kFootprintTestPoint ? kTestPoint : 0));
  // With both flags set the test point decides the prefix; a name that has it already stays.
  const std::string prefix = record.freeVia & kTestPoint ? "~TP" : "~FV";
  if (!std::string_view(NameStr(record.name)).starts_with(prefix))
    record.name = takeName(prefix + '1');
}

// False does not mean that nothing was done: a former via has lost its kind and its name, and the
// caller must still give it a copy.
bool FootprintChange::frViaConvert(DbComp& record, int component, int footprint) {
  const bool isVia = headOf(footprint).isVia();
  if (isVia) becomeVia(record, component, footprint);
  if (!isVia && (record.freeVia & kFreeViaOrTestPoint)) becomeStandard(record);
  return isVia;
}

}  // namespace edits
