// Records as the open edit has them, without copying: each is good until the next change.
#pragma once

#include "zibdb/board_tables.h"
#include "zibdb/overlay.h"

inline const DbConn& latestConn(int id) {
  return *static_cast<const DbConn*>(AltGetPtr(kKindConnection, id));
}
inline const DbComp& latestComp(int id) {
  return *static_cast<const DbComp*>(AltGetPtr(kKindComponent, id));
}

inline int padCountOf(const DbComp& component) {
  return component.footprint != 0 ? SymPadsFromAlt(component.footprint) : 0;
}

inline bool isNew(const AltView& entry) { return entry.flags & (kAltCreated | kAltExists); }

inline bool isDeletedInEdit(int kind, int id) {
  const int entry = AltGetObj(kind, id);
  return entry != 0 && (AltLoadPtr(entry)->view.flags & kAltDeleted);
}
