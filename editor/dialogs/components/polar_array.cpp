/*
 * Lays components of one footprint on a circle, one member per step of the angle. A picked
 * component whose base footprint is the array's becomes member 0, and the loop then starts at 1;
 * otherwise all the members are new. Either way place() turns the component, shifts it so that its
 * anchor meets the circle and renews its copper box before putInEdit stores it in the caller's
 * open edit.
 */
#include "editor/dialogs/components/polar_array.h"

#include <utility>

#include "editor/dialogs/components/new_component.h"
#include "editor/edits/names.h"
#include "editor/tools/tools.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/placed_pads.h"
#include "zibdb/scratch.h"

namespace dialogs {

namespace {

Point anchorOf(const DbSym& footprint, Anchor anchor) {
  if (anchor == Anchor::Insertion) return {footprint.insertX, footprint.insertY};
  if (anchor == Anchor::Origin || footprint.padCount == 0) return {};
  Point pad{footprint.pad[1].x, footprint.pad[1].y};
  if (anchor == Anchor::PadCentre) symPadCenter(&pad.x, &pad.y, &footprint);
  return pad;
}

void place(DbComp& component, const PolarArray& array, Point onCircle, int rotation) {
  const ScratchSym footprint;
  AltGet(kKindFootprint, component.footprint, footprint.get());
  component.rotation = int16_t(rotation % kFullTurn);
  component.group = int16_t(array.group);
  // The anchor is turned first, and the origin takes what is left of the way to the circle. An
  // anchor at (10, 0) turned by 90 degrees lies at (0, 10), so for the circle point (100, 100) the
  // origin goes to (100, 90).
  moveOrigin(component, wayBetween(turned(anchorOf(*footprint, array.anchor), rotation), onCircle));
  const Extents copper = copperExtents(component, footprint.get());
  if (copper.xMin <= copper.xMax) copper.storeIn(component);
}

Point placeOnCircle(const PolarArray& array, int member) {
  // The turn starts from the first member's offset each time, so rounding does not add up around
  // the circle.
  const Point radius = wayBetween(array.centre, array.first);
  const double c = dDbCos(member * array.step), s = dDbSin(member * array.step);
  return moved(array.centre,
               {rounded(radius.x * c - radius.y * s), rounded(radius.x * s + radius.y * c)});
}

bool takesPart(int picked, const PolarArray& array) {
  if (picked == 0) return false;
  DbComp component;
  AltGet(kKindComponent, picked, &component);
  if (baseOf(component.footprint) != array.footprint) return false;
  place(component, array, array.first, array.startRotation);
  putInEdit(kKindComponent, picked, &component, 0);
  return true;
}

}  // namespace

void polarArrayCreate(const PolarArray& array, int picked, FootprintChange& change) {
  const int firstNew = takesPart(picked, array) ? 1 : 0;
  requireRoomFor(array.count - firstNew, array.count - firstNew);
  change.drawing.requireRoom(baseOf(array.footprint), array.count - firstNew);

  std::string name = array.firstName;
  for (int member = firstNew, id = newRecordId(kKindComponent); member < array.count; ++member) {
    DbComp component;
    DbDefault(kKindComponent, &component, id);
    name = freeName(CompFind, name);
    component.name = createName(std::exchange(name, nextName(name)));
    change.UcCompSymChange(component, id, array.footprint);
    place(component, array, placeOnCircle(array, member),
          array.startRotation + member * array.rotationStep + array.rotationOffset);
    putInEdit(kKindComponent, id++, &component, kAltCreated);
  }
}

}  // namespace dialogs
