// The reports on layers, padstacks and packages.
#include <set>

#include "editor/sheets/query/query.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/scratch.h"

namespace {

namespace msg {
using namespace texts::stack_reports;
using texts::reports::kLayer;
using texts::reports::kPadstack;
}  // namespace msg

// Indexed by the shape number of a pad, so the order must match those numbers.
constexpr int kShapes[] = {msg::kNoPad,     msg::kRound, msg::kSquare,  msg::kOblong,
                           msg::kRectangle, msg::kOval,  msg::kThermal, msg::kAnnular};

std::string shapeText(const DbThruLev& pad) {
  // A number beyond the table gives an empty text instead of a read past its end.
  return pad.shape < std::size(kShapes) ? LangStr(kShapes[pad.shape]) : "";
}

// Begins with a space because it is put directly behind the shape. A pad of 60 by 60 gives 60
// alone, one of 60 by 100 gives 60 x 100, and no pad gives nothing.
std::string sizeText(const DbThruLev& pad) {
  if (pad.shape == kShapeNone) return "";
  return " " + exactText(widthOf(pad)) +
         (widthOf(pad) == heightOf(pad) ? "" : " x " + exactText(heightOf(pad)));
}

// Padstacks for vias have the lowest numbers, from 1 up to this count; the others follow them.
bool isForVias(int padstack) { return padstack <= boardHeader().viaPadstackCount; }

void queryThruLayer(int padstack, int layer) {
  const DbThruLev pad = ThruGetPtr(padstack)->level[layer];
  QueryBegin(messageText(msg::kPadstackOnLayer, nameOf(kKindPadstack, padstack),
                         nameOf(kKindLayer, layer)));
  addMessage(msg::kPadstack, nameOf(kKindPadstack, padstack));
  addMessage(msg::kLayer, nameOf(kKindLayer, layer));
  QueryAddLine(messageText(msg::kShape) + shapeText(pad));
  addMessage(msg::kWidth, exactText(widthOf(pad)));
  addMessage(msg::kHeight, exactText(heightOf(pad)));
  addMessage(msg::kOffsetX, exactText(offsetX(pad)));
  addMessage(msg::kOffsetY, exactText(offsetY(pad)));
  addMessage(msg::kRotation, rotationText(pad.angle));
  // The measures above are listed even for such a pad, and this line qualifies them.
  if (pad.flags & kPadNotInForce) addMessage(msg::kNotInForce);
}

void addRestrictions(int padstack) {
  const std::string what =
      LangStr(ThruGetPtr(padstack)->flags & kPadstackTestPoint ? msg::kTestPoint : msg::kVia);
  // The same attribute that the report on a net lists, read from the other side: the padstack is
  // its minorId, and majorId tells the net that is bound to it.
  const std::vector<DbAttr> restrictions = attributesOf(kAttrNetVia, kKindNet, 0, padstack);
  for (const DbAttr& one : restrictions)
    QueryAddLine(messageText(msg::kRestrictedBy, what) + inQuotes(nameOf(kKindNet, one.majorId)));
  // Without any such attribute no net is named, and one line says so.
  if (restrictions.empty()) addMessage(msg::kNotRestricted, what);
}

}  // namespace

void queryLayer(int id) {
  // The order matters: textOfFirstBit takes one entry, so a layer with several of these flags is
  // described by the one that stands first here.
  constexpr BitText kTypes[] = {
      {kLayerRouting, msg::kRouting},   {kLayerPlane, msg::kPlane},
      {kLayerDocument, msg::kDocument}, {kLayerJumper, msg::kJumperLayer},
      {kLayerDrill, msg::kDrill},       {kLayerUnused, msg::kUnused},
  };
  const DbLev layer = *LevGetPtr(id);
  QueryBegin(messageText(msg::kLayer, nameText(layer.name)));
  // Layer 0 gets its title and nothing else.
  if (id == 0) return;
  addMessage(msg::kNickname, nameText(layer.nickname));
  addMessage(msg::kLibraryName, nameText(layer.libraryName));
  addMessage(msg::kType, textOfFirstBit(layer.flags, kTypes));
  addMessage(layer.pairedLayer ? msg::kOpposite : msg::kNoOpposite,
             nameOf(kKindLayer, layer.pairedLayer));
  addMessage(msg::kKey, layerKey(id, "Ctrl/Shift"));
  for (const DbAttr& attribute : attributesOf(0, kKindLayer, id)) {
    if (attribute.key == kAttrJumperLength)
      addMessage(msg::kJumperLength, attribute.minorId, exactText(attribute.value));
    if (attribute.key == kAttrFormerName) addMessage(msg::kLayerWas, nameText(attribute.name));
  }
  QueryAddLine("");
  // Looks through all padstacks, for vias and for pins, and lists those with a pad on this layer.
  // The word before the name tells the two apart.
  for (int padstack = 1; padstack <= boardHeader().padstackCount; ++padstack)
    if (ThruGetPtr(padstack)->level[id].shape != kShapeNone)
      addMessage(isForVias(padstack) ? msg::kHasVia : msg::kHasPadstack,
                 nameOf(kKindPadstack, padstack));
}

void queryThru(int id, int layer) {
  // A padstack with a layer gets the report on that one pad. Below this line layer is 0 and is
  // used again as the loop counter.
  if (layer != 0) return queryThruLayer(id, layer);
  const DbThru padstack = *ThruGetPtr(id);
  const std::string name = nameText(padstack.name);
  QueryBegin(messageText(msg::kPadstack, name));
  if (padstack.flags & kPadstackTestPoint) addMessage(msg::kTestPoint);
  if (padstack.flags & kPadstackNonPlated) addMessage(msg::kNonPlated);
  if (padstack.flags & kPadstackLargeThermal) addMessage(msg::kLargeThermal);
  if (padstack.flags & kPadstackDirectToPlane) addMessage(msg::kDirectToPlane);
  for (layer = 1; layer <= boardHeader().layerCount; ++layer) {
    const DbThruLev& pad = padstack.level[layer];
    // The quoted name joins padstack and layer with a dot, so that a click on it can lead to the
    // single pad.
    QueryAddLine(inQuotes(name + "." + nameOf(kKindLayer, layer)) + " " + shapeText(pad) +
                 sizeText(pad));
  }
  QueryAddLine("");
  if (isForVias(id)) addRestrictions(id);
  // A padstack for vias counts as used even if no footprint has it, so the line about an unused
  // one is left to the others.
  bool isUsed = isForVias(id);
  for (int footprint = 1; footprint <= boardHeader().footprintCount; ++footprint) {
    if (!usesPadstack(footprint, id)) continue;
    addMessage(msg::kUsedByFootprint, nameOf(kKindFootprint, footprint));
    isUsed = true;
  }
  if (!isUsed) addMessage(msg::kPadstackUnused);
  // Former names with another minorId are passed over here.
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindPadstack, id))
    if (former.minorId == 0) addMessage(msg::kPadstackWas, nameText(former.name));
}

void queryPack(int id) {
  // Masks for the bits that are tested below; other bits in the two fields have no effect on this
  // report.
  constexpr int kPinTypes = 0x07, kWithinComponent = 0x01;
  const ScratchPack package;
  PackGet(id, package.get());
  std::set<int> gates;
  bool hasTypes = false;
  // Pins are numbered from 1, so the span starts one element into the array and covers pinCount
  // pins.
  for (const DbPackPin& pin : std::span(package->pin + 1, package->pinCount)) {
    // The set counts different gate names, not pins: names 1, 1 and 2 make two gates. A pin whose
    // group is 0 adds none.
    if (pin.gateGroup > 0) gates.insert(pin.gateName);
    hasTypes |= (pin.pinType & kPinTypes) != 0;
  }
  // The title can wait until here, because the loop above adds no lines.
  QueryBegin(messageText(msg::kPackage, nameText(package->name)));
  addMessage(package->pinCount == 1 ? msg::kOnePin : msg::kPins, package->pinCount);
  addMessage(gates.size() == 1 ? msg::kOneGate : msg::kGates, gates.size());
  if (hasTypes) addMessage(msg::kHasTypes);
  if (package->flags & kWithinComponent) addMessage(msg::kSwapsWithin);
  QueryAddLine("");
  int users = 0;
  // The users are found by a search through all components. Each gets a line from addUser, worded
  // by whether it is a free via, a test point or another component.
  for (int component = 1; component <= boardHeader().componentCount; ++component)
    if (CompGetPtr(component)->package == id) addUser(component), ++users;
  if (users == 0) addMessage(msg::kPackageUnused);
  QueryAddLine("");
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindPackage, id))
    addMessage(msg::kPackageWas, nameText(former.name));
}
