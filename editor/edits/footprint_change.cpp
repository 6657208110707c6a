/*
 * Swaps a component's footprint and carries along what hangs on it: its copy, drawing, package,
 * attributes and the pads of its connections. symPinsFit checks and asks without changing the
 * component. UcCompSymChange works on the caller's record: it maps old pads to new ones while the
 * old footprint can still be read, converts to or from a free via or gives a copy, then renumbers
 * the connections. UcCompSymRefresh repeats this for other users of a footprint, and changed_
 * keeps it off those already done.
 */
#include "editor/edits/footprint_change.h"

#include <algorithm>
#include <utility>

#include "editor/edits/names.h"
#include "editor/edits/refusal.h"
#include "messages/base.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/edit_level.h"
#include "zibdb/listed_footprints.h"
#include "zibdb/mirror.h"
#include "zibdb/scratch.h"

namespace edits {

namespace {

using namespace texts::edits;
using texts::shared::kNoRoomForPadstacks;

/// Fills `copy` as the footprint's copy for the component of that name.
void makeCopy(DbSym& copy, int footprint, int componentName) {
  // Built on the base's name, so that a copy of a copy does not pile up endings: DIP_U1 copied for
  // U2 asks for DIP_U2.
  const std::string name = baseNameOf(footprint) + '_' + NameStr(componentName);
  AltGet(kKindFootprint, footprint, &copy);
  copy.original = int16_t(baseOf(footprint));
  copy.uid = 0;
  copy.name = createName(name);
}

/// The copy of a component on the bottom is mirrored: no model for others.
int seenFromAbove(int footprint) {
  const int user = headOf(footprint).original != 0 ? CompSymNext(0, footprint) : 0;
  return user != 0 && (CompGetPtr(user)->flags & kCompBottom) ? baseOf(footprint) : footprint;
}

/// Where several pads share the name, the one in the same place of the list.
int symPinFind(const DbSym& footprint, int pinName, int oldPad) {
  // With pads 1 and 2 of one name, old pad 2 stays at 2; the search below alone would put both on
  // pad 1.
  if (oldPad <= footprint.padCount && footprint.pad[oldPad].pinName == pinName) return oldPad;
  for (int pad = 1; pad <= footprint.padCount; ++pad)
    if (footprint.pad[pad].pinName == pinName) return pad;
  return 0;
}

// Compares only the places that both have: going from 14 pads to 16 keeps the order when the first
// 14 names match.
bool keepsOrder(const DbComp& record, int footprint) {
  if (record.footprint == 0) return true;
  const ScratchSym from, to;
  AltGet(kKindFootprint, record.footprint, from.get());
  AltGet(kKindFootprint, footprint, to.get());
  return std::equal(from->pad + 1, from->pad + 1 + std::min(from->padCount, to->padCount),
                    to->pad + 1, [](auto& a, auto& b) { return a.pinName == b.pinName; });
}

}  // namespace

FootprintHead headOf(int footprint) {
  if (footprint == 0) return {};
  const ScratchSym stored;
  const int entry = AltGetObj(kKindFootprint, footprint);
  if (entry == 0) SymGetHeader(footprint, stored.get());
  const DbSym& head = entry != 0 ? *static_cast<DbSym*>(AltLoadPtr(entry)->record) : *stored;
  return {head.name, head.padCount, head.flags, head.original};
}

int baseOf(int footprint) {
  const int original = headOf(footprint).original;
  return original != 0 ? original : footprint;
}

std::string baseNameOf(int footprint) {
  return footprint != 0 ? NameStr(headOf(baseOf(footprint)).name) : "";
}

void requireRoomFor(int components, int footprints) {
  // The next new id, less one, plus the number wanted is the last id they would get: with 10 next,
  // three end at 12.
  if (components > 0 && newRecordId(kKindComponent) - 1 + components > kMaxComponents)
    refuse(0, kNoRoomForComponents, kMaxComponents);
  // Copies go into the table at once, so its count already has those made earlier in the
  // operation.
  if (recordCount(kKindFootprint) + footprints > kMaxFootprints)
    refuse(0, kNoRoomForFootprints, kMaxFootprints);
}

int createFootprintCopy(int footprint, int componentName) {
  requireRoomFor(0, 1);
  const ScratchSym copy;
  makeCopy(*copy, footprint, componentName);
  const int id = SymCreate();
  SymPut(id, copy.get());
  return id;
}

void dropPackage(int component) {
  DbComp record;
  AltGet(kKindComponent, component, &record);
  if (std::exchange(record.package, 0) != 0) putInEdit(kKindComponent, component, &record, 0);
}

// Slot 0 stays unused. To or from a via, old pads go to pad 1, or to 0 when the new footprint has
// no pads; otherwise the names decide. A missing pin refuses only if a connection ends on it.
// Without a former footprint the list is empty, and connPinsRenumber then changes nothing.
std::vector<int> FootprintChange::connPinsFit(const DbComp& record, int component,
                                              int footprint) const {
  if (record.footprint == 0) return {};
  const ScratchSym from, to;
  AltGet(kKindFootprint, record.footprint, from.get());
  AltGet(kKindFootprint, footprint, to.get());
  const bool hasOnePin = (from->flags | to->flags) & kFootprintFreeViaOrTestPoint;
  std::vector<int> newPads(from->padCount + 1);
  for (int pad = 1; pad <= from->padCount; ++pad)
    newPads[pad] = hasOnePin ? to->padCount > 0 : symPinFind(*to, from->pad[pad].pinName, pad);
  for (const int id : connections.at(component)) {
    for (const Pin end : {fromPin(connections.get(id)), toPin(connections.get(id))}) {
      if (end.component != component || end.pad < 1 || end.pad > from->padCount) continue;
      if (newPads[end.pad] == 0)
        refuse(field_, kPinMissing, NameStr(to->name), NameStr(from->pad[end.pad].pinName));
    }
  }
  return newPads;
}

void FootprintChange::connPinsRenumber(int component, const std::vector<int>& newPads) {
  const ScratchConn connection;
  const auto follow = [&](int atComponent, int16_t& pad) {
    if (atComponent != component || pad < 1 || pad >= std::ssize(newPads)) return false;
    const int before = std::exchange(pad, int16_t(newPads[pad]));
    return pad != before;
  };
  for (const int id : connections.at(component)) {
    ConnCpy(connection.get(), &connections.get(id));
    // Both ends are followed before the test: with the calls inside the `||`, a connection from
    // the component to itself could keep an old pad at its `to` end.
    const bool fromChanged = follow(connection->fromComp, connection->fromPin);
    const bool toChanged = follow(connection->toComp, connection->toPin);
    if (fromChanged || toChanged) connections.put(id, *connection, connections.stateOf(id));
  }
}

void FootprintChange::symPinsFit(const DbComp& record, int component, int footprint) {
  const FootprintHead from = headOf(record.footprint), to = headOf(footprint);
  if (record.footprint == 0 || from.isVia() || to.isVia())
    return;  // conversions ask for themselves
  connPinsFit(record, component, footprint);
  // The flag is set only when the pad counts differ this way, so a component that fits does not
  // use up the question.
  if (to.padCount > from.padCount && !std::exchange(askedAboutMore_, true))
    confirm(field_, LangStr(kMorePads));
  if (to.padCount < from.padCount && !std::exchange(askedAboutFewer_, true))
    confirm(field_, LangStr(kFewerPads));
  if (record.package != 0 && !keepsOrder(record, footprint) &&
      !std::exchange(askedAboutOrder_, true))
    confirm(field_, LangStr(kOtherOrder));
}

void FootprintChange::giveCopy(DbComp& record, int component, int footprint) {
  const bool isBottom = record.flags & kCompBottom;
  const int model = seenFromAbove(footprint);
  const ScratchSym copy;
  makeCopy(*copy, model, record.name);
  // Comes before the drawing and the footprint are touched, so a refusal leaves both as they were.
  if (isBottom && !canMirror(*copy)) refuse(field_, kNoRoomForPadstacks);

  // Read now, because a component that has a copy keeps its footprint id and gets the new copy
  // under it; afterwards the old original could not be found there.
  const int former = headOf(record.footprint).original;
  if (former != 0) {
    listAsAlternative(component, headOf(baseOf(former)).name);
    drawing.remove(record.footprint);
    putInEdit(kKindFootprint, record.footprint, copy.get(), 0);
  } else {
    record.footprint = int16_t(createFootprintCopy(model, record.name));
  }
  if (isBottom) MirrorSym(record.footprint, 1);
  drawing.replace(component, former, copy->original,
                  isBottom ? drawing.kMirrored : drawing.kAsItIs);
}

void FootprintChange::listAsAlternative(int component, int name) {
  for (const DbAttr& listed : attributesOf(kAttrFootprint, kKindComponent, component))
    if (listed.name == name) return;
  // Takes the first place without a name: with 1 and 2 in use the name goes to 3. Meeting the same
  // name on the way ends the search with nothing added.
  for (int place = 1;; ++place) {
    DbAttr alternative = attributes.get(kAttrFootprint, kKindComponent, component, place);
    if (alternative.name == name) return;
    if (alternative.name != 0) continue;
    alternative.minorKind = kDesign;
    alternative.name = name;
    markAsFormer(alternative);
    return attributes.put(alternative);
  }
}

void FootprintChange::UcCompSymChange(DbComp& record, int component, int footprint) {
  // Has to come before the conversion or the copy, which overwrite the old footprint or its id.
  const std::vector<int> newPads = connPinsFit(record, component, footprint);
  if (!keepsOrder(record, footprint)) {
    record.package = 0;
    attributes.renumberPins(kKindComponent, component, newPads);
  }
  // A component that stops being a via is converted here too, yet still gets a copy, since
  // frViaConvert is true only for a new footprint that is a via.
  if (!frViaConvert(record, component, footprint)) giveCopy(record, component, footprint);
  connPinsRenumber(component, newPads);
  changed_.insert(component);
}

void FootprintChange::UcCompSymRefresh(int replaced, int footprint) {
  for (int id = 1; id <= recordCount(kKindComponent); ++id) {
    // UcCompSymChange leaves storing to its caller, so a component changed earlier may still show
    // its old footprint here and would be changed twice.
    if (changed_.contains(id)) continue;
    DbComp record;
    AltGet(kKindComponent, id, &record);
    if (headOf(record.footprint).original != replaced) continue;
    UcCompSymChange(record, id, footprint);
    putInEdit(kKindComponent, id, &record, 0);
  }
}

}  // namespace edits
