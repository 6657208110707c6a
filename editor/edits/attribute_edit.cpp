#include "editor/edits/attribute_edit.h"

#include "editor/edits/refusal.h"
#include "messages/edits.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/latest.h"

namespace edits {

namespace {

using namespace texts::edits;

uint64_t identity(int key, int majorKind, int majorId, int minorId) {
  return uint64_t(key) << 40 | uint64_t(majorKind) << 32 | uint64_t(uint16_t(majorId)) << 16 |
         uint16_t(minorId);
}

uint64_t identity(const DbAttr& a) { return identity(a.key, a.majorKind, a.majorId, a.minorId); }

const DbAttr& attributeAt(int entry) {
  return *static_cast<const DbAttr*>(AltLoadPtr(entry)->record);
}

}  // namespace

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
  if (AltLoadPtr(held->second)->view.flags & kAltDeleted) attribute.name = attribute.value = 0;
  return attribute;
}

void AttributeEdit::put(const DbAttr& attribute) {
  const auto held = entries_.find(identity(attribute));
  if (held == entries_.end()) {
    if (nextId_ >= INT16_MAX) refuse(0, kTooManyAtOnce);
    entries_[identity(attribute)] = AltPut(kKindAttribute, nextId_++, 0, &attribute);
    return;
  }
  AltView view = AltLoadPtr(held->second)->view;
  view.flags &= ~kAltDeleted;
  AltStore(&view, &attribute);
}

void AttributeEdit::remove(DbAttr attribute) {
  attribute.name = attribute.value = 0;
  put(attribute);
}

void AttributeEdit::putNetRule(int key, int net, int layer, int value) {
  DbAttr rule = get(key, kKindNet, net, layer);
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
  if (former.name == 0) {
    former.minorKind = pad != 0 ? kPinOfComponent : kObjectItself;
    former.name = name;
    former.word = uid;
  }
  put(former);  // also when it was there: storing it marks the back annotation as due
}

}  // namespace edits
