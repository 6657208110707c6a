// The reports on a component, on one of its pins and on a connection.
#include <algorithm>

#include "editor/sheets/query/query.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/placed_pads.h"
#include "zibdb/properties.h"
#include "zibdb/scratch.h"

namespace {

namespace msg = texts::component_reports;

// Builds the query window's reports on a component, a pin or a connection, line by line in the
// order in which they are read. queryCompPin takes pin 0 as the whole component; for another pin
// it writes the pin's own data and then the connections that end there. queryConn describes a
// single corner along with the connection's ends and lengths. QueryBegin opens a report with its
// title, so it has to come before the lines that are added. Free vias and test points are
// components here too, and differ in their wording and in the lines they are spared.
std::string inWords(int component, const std::string& name) {
  return messageText(byRole(component, msg::kFreeVia, msg::kTestPoint, msg::kComponent), name);
}

/// Pad 0: those that are tied to none.
void addObstacles(int component, int pad) {
  // Owners share one number range: a component is passed as its negative number, a footprint as
  // its positive one.
  for (const int id : obstaclesOf(-component))
    if (tiedPinOf(*ObsGetPtr(id)) == pad) QueryAddLine(obstacleText(msg::kObstacle, id));
}

// ---------------------------------------------------------------- the whole component

/// Every pad with the nets that reach it.
void queryComp(int component) {
  constexpr size_t kMostNets = 3;
  // One slot more than there are pads, so that a pad's number is its index; slot 0 is never
  // printed.
  std::vector<std::vector<int>> nets(padsOf(component) + 1);
  const auto enter = [&](int end, size_t pad, int net) {
    // Both ends of a connection are offered, and this drops the end on another component, a pad
    // number beyond the list and a net already noted. A negative pad turns into a huge size_t and
    // fails the same test.
    if (end != component || pad >= nets.size() || std::ranges::count(nets[pad], net)) return;
    if (nets[pad].size() < kMostNets) return nets[pad].push_back(net);
    // Written at once, so these warnings stand above the list of pads. The net is not stored: with
    // nets 4, 7 and 9 on a pad, two connections of net 12 give two warnings, and the pad's line
    // still names 4, 7 and 9.
    QueryAddLine(pinText(component, static_cast<int>(pad)) +
                 messageText(msg::kTooManyNets, kMostNets));
  };
  for (const int id : connectionsOfComponent(component)) {
    const DbConn& connection = *ConnGetPtr(id);
    enter(connection.fromComp, connection.fromPin, connection.net);
    enter(connection.toComp, connection.toPin, connection.net);
  }
  for (int pad = 1; pad <= padsOf(component); ++pad) {
    std::string line = inQuotes(pinText(component, pad));
    for (const int net : nets[pad]) line += messageText(msg::kOnNet, nameOf(kKindNet, net));
    QueryAddLine(nets[pad].empty() ? line + messageText(msg::kNotConnected) : line);
  }
}

// Tells three keys apart; an attribute with another key adds nothing. A former name with value 0
// is that of the whole component. Otherwise it belongs to the pin in minorId, with the old
// reference as its name and the old pad number as its value. If U3 pad 5 carries "U3" and 5,
// nothing has changed and no line is added; "U7" and 2 would give one.
void addAttribute(const DbComp& component, const DbAttr& attribute) {
  constexpr int kComponentFields = 0;
  const std::string reference = nameText(component.name), text = nameText(attribute.name);
  if (attribute.key == kAttrPartField) addSchematicField(msg::kField, kComponentFields, attribute);
  if (attribute.key == kAttrFootprint && attribute.minorId >= 0) addMessage(msg::kAlternate, text);
  if (attribute.key != kAttrFormerName) return;
  if (attribute.value == 0) return addMessage(msg::kWas, reference, text);
  if (attribute.minorKind != kPinOfComponent ||
      (text == reference && attribute.minorId == attribute.value))
    return;
  addMessage(msg::kPinWas, reference, padName(component.footprint, attribute.minorId), text,
             padName(component.footprint, attribute.value));
}

// The insertion point is stored in the footprint's own coordinates, so placedPoint has to bring it
// to where the component lies. The height comes from the placement outline, whose width field
// holds a height and not the width of a line.
void addPlace(int id, const DbComp& component, bool isPart) {
  QueryAddLocation(LangStr(msg::kOrigin), component.x, component.y);
  if (isPart && component.footprint) {
    const ScratchSym head;
    SymGetHeader(component.footprint, head.get());
    const Point insertion = placedPoint(component, {head->insertX, head->insertY});
    QueryAddLocation(LangStr(msg::kInsertion), insertion.x, insertion.y);
  }
  for (const int obstacle : obstaclesOf(-id)) {
    const DbObs& outline = *ObsGetPtr(obstacle);
    if (outline.kind == kObsPlacementOutline)
      addMessage(isHeight(outline.width) ? msg::kHeight : msg::kNoHeight, exactText(outline.width));
  }
}

void queryCompInfo(int id) {
  constexpr BitText kFlags[] = {
      {kCompNotPlaced, msg::kNotPlaced}, {kCompFixed, msg::kFixed},
      {kCompLocked, msg::kLocked},       {kCompKey, msg::kKey},
      {kCompDecoupler, msg::kDecoupler}, {kCompMemory, msg::kMemory},
  };
  const DbComp component = *CompGetPtr(id);
  // False for free vias and test points alike; they get no insertion point, part name or value.
  const bool isPart = !FrViaIsFreeVia(id, kFreeViaOrTestPoint);
  QueryBegin(inWords(id, inQuotes(nameText(component.name))));
  addPlace(id, component, isPart);
  // A part without a package is told so, while a free via or test point without one gets no line.
  if (component.package || isPart)
    addMessage(component.package ? msg::kPackage : msg::kNoPackage,
               nameOf(kKindPackage, component.package));
  addMessage(msg::kFootprint, nameOf(kKindFootprint, component.footprint));
  if (isPart && component.partType) addMessage(msg::kPartName, nameText(component.partType));
  if (isPart && component.value) addMessage(msg::kValue, nameText(component.value));
  if (component.flags & kCompBottom) addMessage(msg::kBottom);
  if (component.rotation) addMessage(msg::kRotation, rotationText(component.rotation));
  if (component.cluster) addMessage(msg::kCluster, nameOf(kKindComponent, component.cluster));
  if (component.group) addMessage(msg::kGroup, component.group);
  addLinesOfBits(component.flags, kFlags);
  for (const DbAttr& attribute : attributesOf(0, kKindComponent, id))
    addAttribute(component, attribute);
  QueryAddLine("");
  queryComp(id);
  QueryAddLine("");
  // Obstacles tied to a pin are left to that pin's report.
  addObstacles(id, 0);
  for (const int text : textsOf(-id))
    addMessage(msg::kText, messageText(TextTypeName(textRecord(text).type)),
               nameOf(kKindText, text));
  QueryAddLine("");
}

// ---------------------------------------------------------------- one pin

void addPackagePin(int package, int number) {
  // The types are bits. If several are set, a single line is written, for the first match.
  constexpr BitText kTypes[] = {{1, msg::kSource}, {2, msg::kLoad}, {4, msg::kTerminator}};
  DbPackPin pin;
  PackGetPad(package, number, &pin);
  addMessage(msg::kGate, nameText(pin.gateName), pin.gateGroup);
  addMessage(msg::kPin, nameText(pin.pinName), pin.pinGroup);
  addLineOfFirstBit(pin.pinType, kTypes);
}

void queryCompPinInfo(int id, int pin) {
  const DbComp component = *CompGetPtr(id);
  DbSymPad pad;
  SymGetPad(&component, pin, &pad);
  // The pin's place is given from the board's datum, not from the component's origin.
  const Point place = wayBetween({boardHeader().datumX, boardHeader().datumY}, {pad.x, pad.y});
  QueryBegin(inWords(id, pinText(id, pin)));
  QueryAddLine(inWords(id, inQuotes(nameText(component.name))));
  addMessage(msg::kPinPlace, exactText(place.x), exactText(place.y));
  addMessage(msg::kPadstack, nameOf(kKindPadstack, pad.padstack));
  addMessage(msg::kFootprintPad, nameOf(kKindFootprint, component.footprint),
             nameText(pad.pinName));
  if (component.package) addPackagePin(component.package, pin);
  QueryAddLine("");
  addObstacles(id, pin);
  // The attribute's minor number is today's pin and its value is the former pad.
  if (DbAttr former; AttrGet(kAttrFormerName, kKindComponent, id, pin, &former))
    addMessage(msg::kFormerPin, nameText(former.name), padName(component.footprint, former.value));
}

void queryPinConns(int component, int pin) {
  // A scratch copy, since ConnReverse changes what it is given and the stored connection must keep
  // its direction.
  const ScratchConn connection;
  for (const int id : connectionsOfComponent(component)) {
    ConnGet(id, connection.get());
    // Turns the connection so that the pin asked for is at its start. For pin 5, a connection from
    // pin 2 to pin 5 of the same component is reversed and then passes the test below; for pin 3
    // it is skipped.
    if (connection->toComp == component && connection->toPin == pin) ConnReverse(connection.get());
    if (connection->fromComp != component || connection->fromPin != pin) continue;
    QueryAddLine("");
    QueryConnPins(*connection, component);
    QueryConnLengths(*connection, true);
  }
}

// ---------------------------------------------------------------- a connection

/// The last corner has the width of the segment that ends there.
void queryConnCorner(const DbConn& connection, int number) {
  const DbCrn& corner = connection.corner[number];
  // A width belongs to the segment that starts at its corner. With 4 corners, corner 3 starts none
  // and takes the width of corner 2. This needs at least 2 corners, which queryConn makes sure of.
  addMessage(msg::kWidth,
             exactText(connection.corner[std::min(number, connection.cornerCount - 2)].width));
  QueryAddLocation(
      messageText(corner.via ? msg::kVia : msg::kCorner, nameOf(kKindPadstack, corner.via)),
      corner.x, corner.y);
  if (corner.flags & kCornerLocked) addMessage(msg::kCornerIsLocked);
  if (DebugMode && corner.flags & kCornerLatched) addMessage(msg::kCornerIsLatched);
}

}  // namespace

void queryCompPin(int component, int pin) {
  if (pin == 0) return queryCompInfo(component);
  queryCompPinInfo(component, pin);
  queryPinConns(component, pin);
}

// The number is a corner's index, which is used as it comes, so the caller has to pass one that
// the connection has.
void queryConn(int id, int number) {
  const DbConn& connection = *ConnGetPtr(id);
  const std::string ends = endsText(connection, msg::kFreeFrom, msg::kBetween, msg::kFreeTo);
  QueryBegin(ends);
  QueryAddLine(ends);
  addMessage(msg::kNet, nameOf(kKindNet, connection.net));
  // Without two corners there is no segment to describe, and the index of the last segment would
  // be negative. The ends and the net are still reported.
  if (connection.cornerCount < 2) return;
  queryConnCorner(connection, number);
  if (connection.flags & kConnNotSelectable) addMessage(msg::kDisabled);
  QueryConnLengths(connection, true);
}
