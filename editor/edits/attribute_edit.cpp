/*
 * Reads and changes attributes within the open edit. The constructor indexes the attribute entries
 * that the edit already holds by a number made of key, owner and minor id; get prefers such an
 * entry to the stored record, and put overwrites it or adds a new one. Net rules, schematic
 * fields, former names and the renumbering of pins all go through these, which keeps index and
 * edit in step. An object knows only the entries present when it was made and those it put itself.
 */
#include "editor/edits/attribute_edit.h"

#include "editor/edits/refusal.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/edit_level.h"
#include "zibdb/latest.h"

namespace edits {

namespace {

using namespace texts::edits;

// Packs the minor id into bits 0 to 15, the major id into 16 to 31, the kind into 32 to 39 and the
// key above: 1, 2, 3, 4 gives 0x10200030004. The casts to uint16_t keep a negative id from
// spilling into the higher fields.
uint64_t identity(int key, int majorKind, int majorId, int minorId) {
  return uint64_t(key) << 40 | uint64_t(majorKind) << 32 | uint64_t(uint16_t(majorId)) << 16 |
         uint16_t(minorId);
}

uint64_t identity(const DbAttr& a) { return identity(a.key, a.majorKind, a.majorId, a.minorId); }

const DbAttr& attributeAt(int entry) {
  return *static_cast<const DbAttr*>(AltLoadPtr(entry)->record);
}

}  // namespace

// Maps old pad numbers to new ones, with 0 for the pad that goes. Without pad 3, pads 1 and 2
// stay, 3 becomes 0 and 4 becomes 3. Index 0 is unused.
std::vector<int> padsWithout(int pad) {
  std::vector<int> newPads(kMaxPads + 1);
  for (int old = 1, next = 1; old <= kMaxPads; ++old)
    if (old != pad) newPads[old] = next++;
  return newPads;
}

AttributeEdit::AttributeEdit() : nextId_(newRecordId(kKindAttribute)) {
  for (const AltView& entry : editEntries(kKindAttribute))
    entries_[identity(attributeAt(entry.index))] = entry.index;
}

DbAttr AttributeEdit::get(int key, int majorKind, int majorId, int minorId) const {
  DbAttr attribute;
  const auto held = entries_.find(identity(key, majorKind, majorId, minorId));
  if (held == entries_.end()) {
    AttrGet(key, majorKind, majorId, minorId, &attribute);
    return attribute;
  }
  attribute = attributeAt(held->second);
  // A deleted entry reads as empty; falling back to the stored record would bring the old value
  // back.
  if (AltLoadPtr(held->second)->view.flags & kAltDeleted) attribute.name = attribute.value = 0;
  return attribute;
}

void AttributeEdit::put(const DbAttr& attribute) {
  const auto held = entries_.find(identity(attribute));
  if (held == entries_.end()) {
    // Ids of new records must fit 16 bits.
    if (nextId_ >= INT16_MAX) refuse(0, kTooManyAtOnce);
    entries_[identity(attribute)] = AltPut(kKindAttribute, nextId_++, 0, &attribute);
    return;
  }
  AltView view = AltLoadPtr(held->second)->view;
  // Putting to a deleted entry revives it.
  view.flags &= ~kAltDeleted;
  AltStore(&view, &attribute);
}

// An attribute with neither name nor value counts as none, so removing is an ordinary put.
void AttributeEdit::remove(DbAttr attribute) {
  attribute.name = attribute.value = 0;
  put(attribute);
}

void AttributeEdit::putNetRule(int key, int net, int layer, int value) {
  DbAttr rule = get(key, kKindNet, net, layer);
  // Nothing to do if the value is the same, except that a rule of 0 that still has a name goes on
  // to be removed.
  if (rule.value == value && (value != 0 || rule.name == 0)) return;
  rule.minorKind = kKindLayer;
  rule.value = value;
  value != 0 ? put(rule) : remove(rule);
}

void AttributeEdit::putSchematicField(int component, int number, int text) {
  DbAttr property = get(kAttrPartField, kKindComponent, component, number);
  property.minorKind = kDesign;
  property.extra = 0;
  property.name = text;
  property.value = 0;
  put(property);
}

void AttributeEdit::keepFormerName(int kind, int id, int name, int uid, int pad) {
  // One that was made on the board is not in the schematic yet.
  if (kind == kKindComponent && latestComp(id).flags & kCompCopied) return;
  DbAttr former = get(kAttrFormerName, kind, id, pad);
  // Only the first name is kept: after A to B to C, it is still A.
  if (former.name == 0) {
    former.minorKind = pad != 0 ? kPinOfComponent : kObjectItself;
    former.name = name;
    former.word = uid;
  }
  put(former);  // also when it was there: storing it marks the back annotation as due
}

std::vector<DbAttr> AttributeEdit::pinNotes(int kind) const {
  std::vector<DbAttr> notes = attributesOf(0, kind, 0);
  // The edit's own entries replace their stored versions, so no note appears twice.
  std::erase_if(notes, [&](const DbAttr& a) { return entries_.contains(identity(a)); });
  for (const auto& [key, entry] : entries_)
    if (!(AltLoadPtr(entry)->view.flags & kAltDeleted)) notes.push_back(attributeAt(entry));
  // Filters after merging, as the edit's entries may be of other kinds or emptied.
  std::erase_if(notes, [&](const DbAttr& a) {
    const bool isOfPin = a.minorKind == kPinOfComponent || a.key == kAttrTestPin;
    return !isOfPin || a.majorKind != kind || (a.name == 0 && a.value == 0);
  });
  return notes;
}

void AttributeEdit::renumberPins(int kind, int id, const std::vector<int>& newPads) {
  const int uid = kind == kKindComponent ? latestComp(id).uid : 0;
  // Pads beyond the table keep their number.
  const auto follow = [&](int pad) { return pad < std::ssize(newPads) ? newPads[pad] : pad; };
  std::vector<DbAttr> moved;
  for (DbAttr note : pinNotes(kind)) {
    const DbAttr before = note;
    if (note.majorId == id) note.minorId = int16_t(follow(note.minorId));
    // Such a note may belong to another component; its value names a pin of this one.
    const bool tellsFirstPin = note.key != kAttrTestPin && uid != 0 && note.word == uid;
    if (tellsFirstPin) note.value = follow(note.value);
    if (note.minorId == before.minorId && note.value == before.value) continue;
    remove(before);
    if (note.minorId != 0) moved.push_back(note);
  }
  // Put only after all removals. If pads 1 and 2 change places, putting at once would let the
  // removal of the second note wipe out the first in its new place.
  for (const DbAttr& note : moved) put(note);
}

}  // namespace edits
