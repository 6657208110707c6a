/*
 * Sorts out which entries of the open edit really change copper, as an edit also holds records it
 * leaves alone. The overloads of copperOf boil a record down to a list of ints, empty for a
 * drawing or route without copper. differs compares the list of the stored record with that of the
 * edit's, and changesCopper picks the record type by the entry's kind. Nets are judged apart, by
 * their spacing attributes and by the pins that the edit's connections touch.
 */
#include "editor/edits/edited_copper.h"

#include <algorithm>
#include <map>

#include "editor/edits/edit_entries.h"
#include "zibdb.h"
#include "zibdb/copper.h"

using edits::recordOf;

namespace {

using Copper = std::vector<int>;  ///< all that decides where a record has copper, and of which net

Copper copperOf(const DbComp& part) { return {part.x, part.y, part.rotation, part.footprint}; }

// When all corners have layer 0 and no via the list is empty, net included: moving an unrouted
// connection or giving it another net changes no copper.
Copper copperOf(const DbConn& route) {
  Copper shape{route.net};
  const auto corners = cornersOf(route);
  if (std::ranges::none_of(corners, [](const DbCrn& c) { return c.layer != 0 || c.via != 0; }))
    return {};
  // Width counts only off layer 0: an unrouted stretch that goes from width 10 to 12 gives the
  // same list.
  for (const DbCrn& c : corners)
    shape.insert(shape.end(), {c.x, c.y, c.layer, c.layer ? c.width : 0, c.via});
  return shape;
}

bool isCopperLayer(int layer) { return layer == 0 || carriesTracks(layer); }

Copper copperOf(const DbObs& drawn) {
  if (!isAmong(kDrawnCopper | kBarriers, drawn.kind) || !isCopperLayer(drawn.layer)) return {};
  Copper shape{drawn.kind, drawn.layer, drawn.width, drawn.net, drawn.owner, drawn.flags};
  for (const DbCrn& c : std::span(drawn.corner, drawn.cornerCount))
    shape.insert(shape.end(), {c.x, c.y, c.layer, c.via});
  return shape;
}

Copper copperOf(const DbText& text) {
  if (!isCopperLayer(text.layer)) return {};
  return {text.layer, text.owner, text.strokeWidth, text.x,    text.y,
          text.xMin,  text.yMin,  text.xMax,        text.yMax, text.rotation};
}

Copper copperOf(const DbThru& padstack) {
  Copper shape;
  for (const DbThruLev& pad : padstack.level)
    shape.insert(shape.end(), {pad.left, pad.bottom, pad.right, pad.top, pad.shape, pad.angle});
  return shape;
}

Copper copperOf(const DbSym& footprint) {
  Copper shape;
  for (const DbSymPad& pad : std::span(footprint.pad + 1, footprint.padCount))
    shape.insert(shape.end(), {pad.x, pad.y, pad.padstack});
  return shape;
}

Copper copperOf(const DbLev& layer) {
  return {layer.padToPad, layer.trackToPad, layer.trackToTrack, layer.viaToVia,
          layer.padToVia, layer.trackToVia, layer.flags};
}

bool isDeleted(const AltView& entry) { return entry.flags & kAltDeleted; }

// A new record has nothing before and a deleted one nothing after, so one both made and deleted in
// the edit compares empty with empty and is no change.
template <class Record>
bool differs(const AltView& entry) {
  Copper before;
  if (!isNewRecord(entry)) {
    const Scratch<Record> stored;
    KindGet(entry.kind, entry.id, stored.get());
    before = copperOf(*stored);
  }
  return before != (isDeleted(entry) ? Copper{} : copperOf(recordOf<Record>(entry)));
}

bool changesCopper(const AltView& entry) {
  switch (entry.kind) {
    case kKindComponent:
      // The component's own record may be the same while the edit holds its footprint, so that
      // entry counts too.
      return differs<DbComp>(entry) ||
             AltGetObj(kKindFootprint, recordOf<DbComp>(entry).footprint) != 0;
    case kKindConnection:
      return differs<DbConn>(entry);
    case kKindObstacle:
      return differs<DbObs>(entry);
    case kKindText:
      return differs<DbText>(entry);
    case kKindPadstack:
      return differs<DbThru>(entry);
    case kKindFootprint:
      return differs<DbSym>(entry);
    case kKindLayer:  // one that comes or goes has no copper yet, or none any more
      return !isNewRecord(entry) && !isDeleted(entry) && differs<DbLev>(entry);
    default:
      return false;
  }
}

}  // namespace

bool isNewRecord(const AltView& entry) {
  return isNew(entry) || !KindIdValid(entry.kind, entry.id);
}

std::vector<AltView> copperChanges(int kind) {
  std::vector<AltView> entries = editEntries(kind);
  std::erase_if(entries, [](const AltView& entry) { return !changesCopper(entry); });
  return entries;
}

std::vector<int> changedCopper(int kind) {
  std::vector<int> ids;
  for (const AltView& entry : copperChanges(kind))
    if (!isDeleted(entry)) ids.push_back(entry.id);
  return ids;
}

std::vector<int> netsWithOtherSpacing() {
  std::vector<int> nets;
  for (const AltView& entry : editEntries(kKindAttribute)) {
    const auto& rule = recordOf<DbAttr>(entry);
    if (rule.key != kAttrNetSpacing || isDeleted(entry)) continue;
    DbAttr stored;
    // A rule that the table lacks counts as other spacing; one put back to its stored value does
    // not.
    const bool isKnown = AttrGet(rule.key, rule.majorKind, rule.majorId, rule.minorId, &stored);
    if (!isKnown || stored.value != rule.value) nets.push_back(rule.majorId);
  }
  return nets;
}

std::vector<Pin> pinsWithOtherNet() {
  std::map<Pin, int> nets;  // of all that the edit's connections touch, as it leaves them
  for (const AltView& entry : editEntries(kKindConnection)) {
    // Stored ends come in with 0, so that a pin which loses its connection is judged as well.
    // try_emplace leaves alone a net that an earlier entry gave the pin.
    if (!isNewRecord(entry))
      eachEnd(*ConnGetPtr(entry.id), [&](Pin pin) { nets.try_emplace(pin, 0); });
    if (isDeleted(entry)) continue;
    const auto& route = recordOf<DbConn>(entry);
    eachEnd(route, [&](Pin pin) { nets[pin] = std::max<int>(route.net, 0); });
  }
  std::vector<Pin> pins;
  for (auto& [pin, net] : nets) {
    const auto [component, pad] = pin;
    if (!KindIdValid(kKindComponent, component)) continue;
    // A pin still at 0 may also hang on connections that the edit does not hold; the first of
    // those with a net decides.
    for (int id = ConnFind(component, pad, 0); id != 0 && net == 0;
         id = ConnFind(component, pad, id))
      if (!AltGetObj(kKindConnection, id)) net = std::max<int>(ConnGetPtr(id)->net, 0);
    if (net != netOfPad(component, pad)) pins.push_back(pin);
  }
  return pins;
}
