/*
 * Turns board records into text and gathers the ids that belong to a component, footprint or pin.
 * The gathering functions follow the database's linked records through chain, and the texts are
 * built in layers: padName serves pinText, which serves endsText and markedPinText. Ids and pins
 * count from 1, and 0 stands for none. Nothing is kept between calls, so each answer shows the
 * board as it is at that moment.
 */
#include "editor/sheets/words.h"

#include "editor/sheets/sheet.h"
#include "editor/views/probed_objects.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/numbers.h"

namespace {

// Id 0 ends the walk, so a first id of 0 gives an empty list. The ids are copied out before the
// caller sees them.
std::vector<int> chain(int first, auto next) {
  std::vector<int> ids;
  for (int id = first; id != 0; id = next(id)) ids.push_back(id);
  return ids;
}

namespace msg = texts::sheets;

}  // namespace

std::string nameText(int name) { return name ? NameStr(name) : ""; }
std::string lengthText(int value) { return UiUnitsFromBase(value); }
std::string inQuotes(const std::string& text) { return '"' + text + '"'; }

std::string placeText(int x, int y) {
  const Point way = wayBetween({boardHeader().datumX, boardHeader().datumY}, {x, y});
  return lengthText(way.x) + "," + lengthText(way.y);
}

// The tens choose the held keys and the units the digit: layer 7 is "7", 10 is "Ctrl + 0", 23 is
// "Shift + 3". Layers must lie within 0 to 39, as there are four entries.
std::string layerKey(int layer, const char* both) {
  const std::string held[] = {"", "Ctrl + ", "Shift + ", std::string(both) + " + "};
  return held[layer / 10] + std::to_string(layer % 10);
}

int padsOf(int component) { return partsOf(kKindComponent, component); }

std::string padName(int footprint, int pad) {
  // The footprint is tested first because SymPads is asked about it in the same condition.
  const bool exists =
      KindIdValid(kKindFootprint, footprint) && pad >= 1 && pad <= SymPads(footprint);
  return exists ? nameText(SymGetPadPtr(footprint, pad)->pinName) : "";
}

std::string pinText(int component, int pin) {
  const std::string reference = nameOf(kKindComponent, component);
  // Also keeps CompGetPtr from being asked for a component without pads.
  if (pin < 1 || pin > padsOf(component)) return reference;
  return reference + "." + padName(CompGetPtr(component)->footprint, pin);
}

std::vector<int> connectionsOfComponent(int component) {
  return chain(ConnCompFirst(component), [=](int id) { return ConnCompNext(component, id); });
}

std::vector<int> netsAtPin(int component, int pin) {
  std::vector<int> nets;
  for (const int id : connectionsOfComponent(component)) {
    const DbConn& c = *ConnGetPtr(id);
    const bool endsHere =
        (c.fromComp == component && c.fromPin == pin) || (c.toComp == component && c.toPin == pin);
    // Compares with the first net only: connections of nets 4, 7, 7, 4 give 4, 7, 7.
    if (endsHere && (nets.empty() || c.net != nets.front())) nets.push_back(c.net);
  }
  return nets;
}

std::string endsText(const DbConn& connection, int freeFrom, int between, int freeTo) {
  const auto end = [](int component, int pin, int free) {
    // A component of 0 or less marks a free end, which gets its message without quotes.
    return component > 0 ? inQuotes(pinText(component, pin)) : messageText(free);
  };
  return end(connection.fromComp, connection.fromPin, freeFrom) + messageText(between) +
         end(connection.toComp, connection.toPin, freeTo);
}

int markedKind(int kind) {
  constexpr int kOldConnection = 2, kOldObstacle = 3, kOldText = 5;
  // Only the old numbers 2, 3 and 5 are translated; any other kind passes through unchanged.
  if (kind == kOldConnection) return kKindConnection;
  return kind == kOldObstacle ? kKindObstacle : kind == kOldText ? kKindText : kind;
}

int markedObstacle(int object) {
  return KindIdValid(kKindObstacle, object) ? object : ObsFindUID(object);
}

std::string obstacleInWords(int id) {
  const DbObs& obstacle = *ObsGetPtr(id);
  const std::string kind = messageText(ObsKindName(obstacle.kind));
  if (obstacle.owner < 0)
    return messageText(msg::kObstacleOfPart, kind, nameOf(kKindComponent, -obstacle.owner));
  if (obstacle.owner > 0)
    return messageText(msg::kObstacleOfFootprint, kind, nameOf(kKindFootprint, obstacle.owner));
  const std::string name = nameOf(kKindObstacle, id);
  // An obstacle whose name is just its unique id in digits counts as unnamed, and only its kind is
  // told.
  const bool isNamed = name != std::to_string(obstacle.uid);
  return isNamed ? messageText(msg::kNamedObstacle, kind, name) : kind;
}

std::string markedPinText(int object, int pin) {
  // The unique id is tried before the index. Nets are added only when it is found; a mere index
  // gives the pin alone.
  const int component = CompFindUID(object);
  if (component == 0)
    return KindIdValid(kKindComponent, object) ? inQuotes(pinText(object, pin))
                                               : messageText(msg::kComponentGone);
  std::string text = inQuotes(pinText(component, pin));
  for (const int net : netsAtPin(component, pin))
    text += messageText(texts::reports::kOfNet, nameOf(kKindNet, net));
  return text;
}

std::vector<int> obstaclesOf(int owner) {
  // The sign picks the list: -5 starts at component 5, 5 at footprint 5.
  return chain(owner < 0 ? ObsCompFirst(-owner) : ObsSymFirst(owner), ObsNext);
}

std::vector<int> textsOf(int owner) {
  return chain(owner < 0 ? TextCompFirst(-owner) : TextSymFirst(owner), TextNext);
}

DbText textRecord(int id) {
  DbText text;
  TextGet(id, &text);
  return text;
}

std::vector<int> usersOf(int footprint) {
  // Asking for the component after 0 finds the first user, so the same call both starts and
  // continues the walk.
  return chain(CompSymNext(0, footprint), [=](int id) { return CompSymNext(id, footprint); });
}

bool usesPadstack(int footprint, int padstack) {
  // Pads count from 1 to SymPads; a footprint without pads gives false.
  for (int pad = SymPads(footprint); pad >= 1; --pad)
    if (SymGetThru(footprint, pad) == padstack) return true;
  return false;
}
