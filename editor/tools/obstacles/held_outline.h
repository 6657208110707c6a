// The outline that is being drawn or reshaped, and the changes of its shape.
#pragma once

#include "editor/tools/obstacles/outlines.h"

namespace tools {

/// A working copy of the edit's first entry, in the frame of its owner.
struct Outline {
  Outline() { AltLoad(1, &entry, record.get()), held = entry.key2; }
  void store();

  int count() const { return record->cornerCount; }
  int last() const { return count() - 1; }
  DbCrn& operator[](int i) const { return record->corner[i]; }
  bool isCentre(int i) const { return tools::isCentre(*record, i); }
  bool holdsCurve() const { return isCircle(*record) || isCentre(held); }
  /// Its last corner is its first. While one of an open kind is drawn, that is mere chance.
  bool isClosed() const;
  bool isOfClosedKind() const;
  bool isAsStored() const;  ///< whichever way round it runs

  /// Corner `index` stands twice afterwards. False, with a beep, when there is no room.
  bool duplicate(int index);

  ScratchObs record;
  AltView entry;
  int held;  ///< the corner that follows the pointer
};

/// Horizontal, vertical or diagonal from the held corner's neighbour, unless any angle is allowed.
Point crnSnapAngle(const Outline& o, Point to);
void moveCorner(Outline& o, Point to);
void moveArc(Outline& o, Point to);  ///< the held corner becomes an arc through `to`
/// The held segment goes through `to`, parallel to itself.
void moveSeg(Outline& o, Point to);

bool needsCorner(const Outline& o);  ///< the pick meant a new corner within a segment
bool obsCrnAdd(Outline& o);          ///< the held corner stays, and a new one is held
void removeCorner(Outline& o);
void exchangeEnds(Outline& o);
/// Closes it at right angles, on the side away from its middle. False: there is no room.
bool closeSquarely(Outline& o);

void uaShowStatus(const Outline& o, bool movesSegment);

}  // namespace tools
