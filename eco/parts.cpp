/*
 * Carries the parts of a netlist over to the board, which must be the active database on entry.
 * Ids and name numbers of the netlist belong to its own database, so footprints and packages are
 * looked up on the board by name or brought in, and names are created anew from strings. addPart
 * finds a footprint and leaves the rest to updatePart; replaceFootprint changes the footprint and
 * what hangs on it, but not value, part type or fields. Component records are copied, changed and
 * put back, so a step that reads them again needs the CompPut before it.
 */
#include "eco/parts.h"

#include <algorithm>

#include "messages/netlists.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/component_names.h"
#include "zibdb/database_visit.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::netlist_merge;

/// The board's own footprint of that name holds: the designer may have mended it.
int footprintOnBoard(const Part& wanted, const Netlist& from) {
  // A footprint found by name is used only when it has no original. Otherwise it is a part's own
  // copy, and the netlist's footprint is copied in instead.
  const ScratchSym head;
  if (const int id = SymFind(wanted.footprintName.c_str());
      id != 0 && !SymGetOriginalHeader(id, head.get()))
    return id;
  return DbCopyFootprint(from.database, wanted.footprint, GetActiveDatabase(), 0);
}

std::vector<std::string> pinsOf(int footprint) {
  std::vector<std::string> names;
  for (int pad = 1; footprint != 0 && pad <= SymPads(footprint); ++pad)
    names.push_back(NameStr(SymGetPadPtr(footprint, pad)->pinName));
  return names;
}

// Only the common length counts: 1, 2, 3 and 1, 2 agree, but 1, 2 and 2, 1 do not. An empty list
// agrees with any other, so a missing footprint does not rule a package out.
bool areInOneOrder(const std::vector<std::string>& a, const std::vector<std::string>& b) {
  return std::equal(a.begin(), a.begin() + std::min(a.size(), b.size()), b.begin());
}

/// Of the package, and then of each pin's gate and the pin.
std::vector<std::string> namesIn(const DbPack& package) {
  std::vector<std::string> names = {NameStr(package.name)};
  for (int pin = 1; pin <= package.pinCount; ++pin) {
    names.push_back(NameStr(package.pin[pin].gateName));
    names.push_back(NameStr(package.pin[pin].pinName));
  }
  return names;
}

/// A package knows pins by their places in the footprint's list. 0 when they have others there.
int packageOnBoard(const DbComp& component, const Part& wanted, const Netlist& from) {
  const ScratchPack package;
  std::vector<std::string> names, pins;
  {
    const DatabaseVisit visit;
    SetActiveDatabase(from.database);
    pins = pinsOf(wanted.footprint);
    PackGet(wanted.package, package.get());
    names = namesIn(*package);
  }
  const int onBoard = PackFind(names[0].c_str());
  if (onBoard != 0 && onBoard == component.package) return onBoard;
  if (!areInOneOrder(pins, pinsOf(component.footprint))) return 0;
  if (onBoard != 0) {
    PackGet(onBoard, package.get());
    return namesIn(*package) == names ? onBoard : 0;
  }
  package->name = NameCreate(names[0].c_str());
  package->uid = 0;
  // Pin 1 finds its gate at place 1 and its name at 2, pin 3 at 5 and 6; place 0 is the package's
  // name.
  for (int pin = 1; pin <= package->pinCount; ++pin) {
    package->pin[pin].gateName = NameCreate(names[2 * pin - 1].c_str());
    package->pin[pin].pinName = NameCreate(names[2 * pin].c_str());
  }
  const int id = PackCreate();
  PackPut(id, package.get());
  return id;
}

/// It is the part's footprint now, and would pass for one that the designer has chosen.
void forgetAlternate(int component, const std::string& footprint) {
  for (const DbAttr& alternate : attributesOf(kAttrFootprint, kKindComponent, component)) {
    const bool hasId =
        alternate.minorKind == kKindFootprint && KindIdValid(kKindFootprint, alternate.minorId);
    const std::string name =
        hasId ? footprintName(alternate.minorId) : std::string(NameStr(alternate.name));
    if (compareIgnoringCase(name.c_str(), footprint.c_str()) == 0) removeAttribute(alternate);
  }
}

void noteId(int component, int32_t uidInNetlist) {
  DbAttr id;
  AttrGet(kAttrIdInNetlist, kKindComponent, component, 0, &id);
  id.value = uidInNetlist, id.extra = 0;
  AttrPut(&id);
}

void setField(int component, int number, const std::string& text) {
  DbAttr field{};
  AttrGet(kAttrPartField, kKindComponent, component, number, &field);
  field.name = NameCreate(text.c_str());
  if (text.empty()) field.value = 0;
  AttrPut(&field);
}

}  // namespace

bool hasFootprintOf(const Part& present, const Part& wanted) {
  return compareIgnoringCase(present.footprintName.c_str(), wanted.footprintName.c_str()) == 0;
}

// With 0805 on the board and 0603 wanted, the answer is false if 0805 is among the alternates,
// else true. A netlist part without a footprint changes nothing.
bool needsOtherFootprint(const Part& present, const Part& wanted) {
  if (wanted.footprint == 0) return false;
  return present.footprint == 0 ||
         (!hasFootprintOf(present, wanted) && !present.alternates.contains(present.footprintName));
}

bool addPart(const std::string& reference, const Part& wanted, const Netlist& from) {
  if (boardHeader().componentCount >= kMaxComponents)
    throw MergeRefused(messageText(kNoRoomForPart, reference));
  const int id = CompCreate();
  DbComp component;
  DbDefault(kKindComponent, &component, id);
  component.name = NameCreate(reference.c_str());
  component.partType = NameCreate(wanted.partType.c_str());
  component.flags |= kCompNotPlaced;
  component.x = boardHeader().datumX, component.y = boardHeader().datumY;
  CompPut(id, &component);
  if (wanted.footprint != 0)
    component.footprint = int16_t(footprintOnBoard(wanted, from));
  else if (component.partType != 0)
    CompFindPart(id, &component);
  if (component.footprint == 0) return false;
  CompPut(id, &component);
  DbCopyNames(from.database, wanted.id, GetActiveDatabase(), id);
  // As the blank part has no footprint and no fields, updatePart takes the package even if the
  // netlist names no footprint, and has no old fields to clear. It reads the component anew, so
  // the record must have been put before.
  Part blank;
  blank.id = id;
  updatePart(blank, wanted, from);
  return true;
}

void replaceFootprint(int id, const Part& wanted, const Netlist& from) {
  DbComp component = *CompGetPtr(id);
  const std::vector<std::string> pins = pinsOf(component.footprint);
  component.footprint = int16_t(footprintOnBoard(wanted, from));
  // After a change of order the old package would give its gates to the wrong pins. updatePart may
  // set another one.
  if (!areInOneOrder(pins, pinsOf(component.footprint))) component.package = 0;
  std::vector<int> obstacles, texts, names;
  // An obstacle of component 12 has the owner -12; the walk ends at the first one with another
  // owner.
  for (int own = ObsCompFirst(id); own != 0 && ObsGetPtr(own)->owner == -id; own = ObsNext(own))
    obstacles.push_back(own);
  for (int own = TextCompFirst(id); own != 0; own = TextNext(own)) texts.push_back(own);
  for (const int own : texts) {
    DbText text;
    TextGet(own, &text);
    // On a footprint of the board all is as seen from above, until the part has its copy.
    if (component.flags & kCompBottom) MirrorText(&text, text.x);
    // Only a reference text on a layer where the new footprint shows none is kept and written
    // back. All others stay in the list to be deleted.
    if (text.type != kTextReference || showsReference(component.footprint, text.layer)) continue;
    names.push_back(own);
    TextPut(own, &text);
  }
  std::erase_if(texts, [&](int own) { return std::ranges::count(names, own) != 0; });
  deleteRecords(kKindObstacle, obstacles);
  deleteRecords(kKindText, texts);
  CompPut(id, &component);
  forgetAlternate(id, wanted.footprintName);
}

bool updatePart(const Part& present, const Part& wanted, const Netlist& from) {
  DbComp component = *CompGetPtr(present.id);
  component.flags &= ~kCompCopied;  // the schematic has it, too, from now on
  component.value = NameCreate(wanted.value.c_str());
  component.partType = NameCreate(wanted.partType.c_str());
  // If only the board has a footprint, there are no pins of the netlist to compare with it, so the
  // package stays.
  if (wanted.package != 0 && (wanted.footprint != 0 || present.footprint == 0))
    component.package = int16_t(packageOnBoard(component, wanted, from));
  CompPut(present.id, &component);
  noteId(present.id, wanted.uid);
  for (const auto& [number, text] : present.fields)
    if (!wanted.fields.contains(number)) setField(present.id, number, "");
  for (const auto& [number, text] : wanted.fields) setField(present.id, number, text);
  // The package compared is the one now set, as wanted.package is an id of the other database. A
  // new uid alone does not count as a difference.
  return present.value != wanted.value || present.partType != wanted.partType ||
         present.package != component.package || present.fields != wanted.fields;
}

void removeParts(const std::vector<int>& components) {
  deleteRecords(kKindComponent, components);
  std::vector<int> unused;
  const ScratchSym head;
  // The components must be gone by now, or their copies would still seem in use. Originals stay
  // even when no part uses them.
  for (int id = 1; id <= boardHeader().footprintCount; ++id) {
    SymGetHeader(id, head.get());
    if (head->original != 0 && CompSymNext(0, id) == 0) unused.push_back(id);
  }
  deleteRecords(kKindFootprint, unused);
}
