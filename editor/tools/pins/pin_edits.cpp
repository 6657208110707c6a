/*
 * Moves, turns, copies and deletes one pad of a component's footprint, working on records held by
 * the open edit. Moving, turning and deleting take no pin as argument: they ask pickedPin, so the
 * edit must already hold the component. The footprint goes through changeFootprint, then
 * obstacles, connections and attributes are brought into line with it. Pads are numbered from 1,
 * and an obstacle tied to a pin stores that number negated in its net field, so every renumbering
 * has to touch both.
 */
#include "editor/tools/pins/pin_edits.h"

#include <cstring>

#include "editor/edits/attribute_edit.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/edited_connections.h"
#include "editor/edits/footprint_change.h"
#include "editor/edits/names.h"
#include "editor/sheets/words.h"
#include "editor/tools/common/session.h"
#include "messages/tools.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/exact_distances.h"
#include "zibdb/pin.h"

using namespace tools;

namespace {

using namespace texts::pin_tool;

// Works on a scratch copy that AltGet fills and puts the result back into the edit, so successive
// changes build on each other. The record is put back even if `change` returns early.
template <class Change>
void changeFootprint(int component, Change change) {
  const int id = latestComp(component).footprint;
  const ScratchSym footprint;
  AltGet(kKindFootprint, id, footprint.get());
  change(*footprint);
  putInEdit(kKindFootprint, id, footprint.get(), 0);
}

Point placeOfPad(const DbSymPad& pad) { return {pad.x, pad.y}; }

/// A row goes on as it has begun.
Point nextPadPlace(const DbSym& footprint, int model, int component) {
  const dbView& header = boardHeader();
  const int n = footprint.padCount;
  const Point here = toFrame(snapped(), component);
  if (n == 0) return here;
  if (n == 1) return moved(placeOfPad(footprint.pad[model]), {header.placementGridX, 0});
  const Point step = wayBetween(placeOfPad(footprint.pad[n - 1]), placeOfPad(footprint.pad[n]));
  if ((step.x != 0 && step.y != 0) || step.x > 2 * header.placementGridX ||
      step.y > 2 * header.placementGridY)
    return here;
  const Point next = moved(placeOfPad(footprint.pad[n]), step);
  const DbComp& owner = latestComp(component);
  return inLibrary() && !isInside(moved(next, {owner.x, owner.y}), visibleArea()) ? here : next;
}

// Starts from the model's name, or from "1" without a model, and counts on until no pad bears the
// name. The model's own name is taken, so a copy moves on at least once.
int freePinName(const DbSym& footprint, int model) {
  char name[256] = "1";
  if (model != 0) NameLoad(footprint.pad[model].pinName, 255, name);
  const auto isTaken = [&](const DbSymPad& pad) {
    return std::strcmp(NameStr(pad.pinName), name) == 0;
  };
  while (std::ranges::any_of(std::span(footprint.pad + 1, footprint.padCount), isTaken))
    NamePinIncr(name, 255);
  return NameCreate(name);
}

void copyPinObstacles(int component, int from, int to, Point way) {
  const ScratchObs copy;
  // The name is carried from one copy to the next, so each search starts after the name just
  // given.
  std::string name = std::to_string(boardHeader().obstacleCount + 1);
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id)) {
    ObsGet(id, copy.get());
    if (tiedPinOf(*copy) != from || !hasRoomFor(kKindObstacle)) continue;
    ObsRotate(copy.get(), way.x, way.y, 0);
    name = edits::freeName(ObsFind, name), copy->name = edits::createName(name);
    name = nextName(name);
    // The negated pin number ties the copy to the new pin.
    copy->uid = 0, copy->net = int16_t(-to);
    putInEdit(kKindObstacle, newRecordId(kKindObstacle), copy.get(), kAltCreated);
  }
}

/// Pins above the deleted one move down.
void renumberAfter(int component, int pin, int pads) {
  // changeSelected reaches only what the edit holds, so the component's connections must be added
  // first.
  for (int id = ConnCompFirst(component); id != 0; id = ConnCompNext(component, id))
    addConnectionToEdit(id);
  changeSelected<DbConn>(kKindConnection, [=](DbConn& c, const AltView&) {
    for (const auto& [owner, end] :
         {std::pair{&c.fromComp, &c.fromPin}, std::pair{&c.toComp, &c.toPin}}) {
      // If pin 3 is deleted, an end at pin 5 becomes 4, an end at pin 3 is cleared to 0, and one
      // at pin 2 stays. Both ends are looked at, since a connection may join two pins of the same
      // component.
      if (*owner != component || *end < pin) continue;
      if (*end == pin)
        *owner = *end = 0;
      else
        --*end;
    }
  });
  // Deleting the last pin shifts no other number, so the package is then kept.
  if (pin < pads) edits::dropPackage(component);
  edits::AttributeEdit().renumberPins(kKindComponent, component, edits::padsWithout(pin));
}

}  // namespace

Pin pickedPin() {
  const std::vector<AltView> entries = editEntries(kKindComponent);
  return entries.empty() ? Pin{} : Pin{entries[0].id, entries[0].key2};
}

// An appended pin is numbered past the pads that the footprint has outside the edit: with 8 pads
// there, the new one is 9.
bool pickedPinIsNew() {
  return pickedPin().pad > SymPads(latestComp(pickedPin().component).footprint);
}

bool isPourSeed(Pin pin) {
  DbAttr mark;
  return AttrGet(kAttrTestPin, kKindComponent, pin.component, pin.pad, &mark) && mark.value;
}

// Clearing the seed also writes a record, with value 0, which isPourSeed reads as no seed.
void putPourSeed(Pin pin, bool isSeed) {
  const int16_t component = int16_t(pin.component), pad = int16_t(pin.pad);
  const int uid = latestComp(component).uid;
  const DbAttr mark{
      kAttrTestPin, kKindComponent, kPinOfComponent, 0, component, pad, 0, uid, isSeed, {}};
  AltPut(kKindAttribute, newRecordId(kKindAttribute), 0, &mark);
}

// Has to run before pinMoveTo or pinRotatePad, as these shift only the obstacles that the edit
// holds.
void pickPinObstacles() {
  const auto [component, pin] = pickedPin();
  for (int id = ObsCompFirst(component); id != 0; id = ObsNext(id))
    if (tiedPinOf(*ObsGetPtr(id)) == pin) pickRecord(kKindObstacle, id, ObsGetPtr(id), 0);
}

void pinMoveTo(Point place) {
  const Pin picked = pickedPin();
  Point way;
  // The way is measured from where the edit has the pad now, so each call adds only the latest
  // step. It is set in here, and the obstacles below copy it, so this must come first.
  changeFootprint(picked.component, [&](DbSym& footprint) {
    DbSymPad& pad = footprint.pad[picked.pad];
    way = wayBetween(placeOfPad(pad), place);
    pad.x += way.x, pad.y += way.y;
  });
  changeSelected<DbObs>(kKindObstacle, [=](DbObs& obstacle, const AltView&) {
    ObsRotate(&obstacle, way.x, way.y, 0);
  });
  changeSelected<DbConn>(kKindConnection, [](DbConn& connection, const AltView& entry) {
    if (!isNew(entry)) ConnGet(entry.id, &connection);  // or the kinks of all steps pile up
    ConnOneRepair(&connection);
  });
}

void pinGoBack() {
  const auto [component, pin] = pickedPin();
  pinMoveTo(placeOfPad(*SymGetPadPtr(latestComp(component).footprint, pin)));
}

void pinRotatePad() {
  const Pin picked = pickedPin();
  changeFootprint(picked.component, [&](DbSym& footprint) {
    DbSymPad& pad = footprint.pad[picked.pad];
    DbThru stack;
    ThruGet(pad.padstack, &stack);
    for (DbThruLev& s : stack.level)
      s.left = std::exchange(s.top, std::exchange(s.right, std::exchange(s.bottom, s.left)));
    // An equal padstack is reused; a new one is made only if there is none. Without room for it
    // the function leaves before the pad or its obstacles have changed, so they stay in step.
    int id = ThruFindSame(&stack);
    if (id == 0) {
      if (!hasRoomFor(kKindPadstack)) return;
      id = ThruCreate();
      stack.name = NameCreate(filledText("Pad_%d", {id}).c_str()), stack.uid = 0;
      ThruPut(id, &stack);
    }
    pad.padstack = int16_t(id);
    const Point way = turnedAbout({}, placeOfPad(pad), kQuarterTurn);
    changeSelected<DbObs>(kKindObstacle, [=](DbObs& obstacle, const AltView&) {
      ObsRotate(&obstacle, way.x, way.y, kQuarterTurn);
    });
  });
}

void pinDelete() {
  const Pin picked = pickedPin();
  const int pin = picked.pad, pads = padCountOf(latestComp(picked.component));
  // Has to happen while the pin still exists. With no net or several there is no single net to
  // join, and nothing is done.
  if (const std::vector<int> nets = netsAtPin(picked.component, pin); nets.size() == 1)
    UcConnJoinAtPin(picked.component, pin, nets[0], 0, 1);
  changeFootprint(picked.component, [=](DbSym& footprint) {
    // Closes the gap by moving the higher pads down one place; for the last pad the range is
    // empty.
    std::copy(footprint.pad + pin + 1, footprint.pad + pads + 1, footprint.pad + pin);
    --footprint.padCount;
  });
  const ScratchObs obstacle;
  for (int id = ObsCompFirst(picked.component); id != 0; id = ObsNext(id)) {
    AltGet(kKindObstacle, id, obstacle.get());
    const int pad = tiedPinOf(*obstacle);
    // The net holds the negated pin, so adding one lowers the number: -5 becomes -4.
    if (pad > pin) ++obstacle->net;
    if (pad >= pin) putInEdit(kKindObstacle, id, obstacle.get(), pad == pin ? kAltDeleted : 0);
  }
  for (const int user : usersOf(latestComp(picked.component).footprint))
    renumberAfter(user, pin, pads);
}

bool pinAppend(int component, int model) {
  const dbView& header = boardHeader();
  const int pin = padCountOf(latestComp(component)) + 1;
  // The pad array is indexed from 1, so the highest pin number allowed is kMaxPads - 1.
  if (pin >= kMaxPads) return UMessage(LangStr(kTooManyPads)), false;
  openEdit();
  putInEdit(kKindComponent, component, CompGetPtr(component), kAltPicked);
  // From here on pickedPin returns the new pin, although the footprint gets its pad only in the
  // next step.
  AltLoadPtr(1)->view.key2 = int16_t(pin);
  changeFootprint(component, [&](DbSym& footprint) {
    DbSymPad pad{};
    // Without a model, the padstack after the via ones is taken, or the last one if there are no
    // more: 3 of 10 give 4, 3 of 3 give 3.
    pad.padstack = int16_t(std::min<int>(header.viaPadstackCount + 1, header.padstackCount));
    if (model != 0) pad = footprint.pad[model];
    // Place, obstacles and name are worked out before the pad is appended, since they look at the
    // pads so far; the way also needs the model's coordinates, still in `pad`.
    const Point place = nextPadPlace(footprint, model, component);
    if (model != 0) copyPinObstacles(component, model, pin, wayBetween(placeOfPad(pad), place));
    pad.x = place.x, pad.y = place.y, pad.pinName = freePinName(footprint, model);
    footprint.pad[++footprint.padCount] = pad;
  });
  movePointerTo(placeOf(Pin{component, pin}));
  return true;
}

bool pinOverlapsAnother() {
  const auto [component, pin] = pickedPin();
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!(LevGetPtr(layer)->flags & (kLayerRouting | kLayerDrill))) continue;
    const std::optional<Figure> own = Figure::pad(component, pin, layer);
    // A pin without a figure on this layer skips the loop. Touching counts as overlapping, as the
    // gap is then 0.
    for (int pad = padCountOf(latestComp(component)); own && pad >= 1; --pad)
      if (const auto other = Figure::pad(component, pad, layer);
          pad != pin && other && gap(*own, *other) == 0)
        return true;
  }
  return false;
}
