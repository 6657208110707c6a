// The reports on a footprint and on one of its pads.
#include "editor/placer/placer.h"
#include "editor/sheets/query/query.h"
#include "messages/sheets.h"
#include "zibdb.h"
#include "zibdb/attributes.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/scratch.h"

namespace {

namespace msg {
using namespace texts::footprint_report;
using texts::reports::kObstacle;
using texts::reports::kPadstack;
using texts::reports::kText;
}  // namespace msg

/// Those that are not for documentation only.
std::vector<int> layersOf(const DbSymPad& pad) {
  std::vector<int> layers;
  // Layers count from 1. A pad without a padstack skips the loop altogether, so no padstack record
  // is asked for number 0.
  for (int layer = 1; pad.padstack != 0 && layer <= boardHeader().layerCount; ++layer)
    if (!(LevGetPtr(layer)->flags & kLayerDocument) &&
        ThruGetPtr(pad.padstack)->level[layer].shape != kShapeNone)
      layers.push_back(layer);
  return layers;
}

std::string padPlace(const DbSymPad& pad) {
  return "[" + lengthText(pad.x) + "," + lengthText(pad.y) + "]";
}
std::string padstackText(const DbSymPad& pad) {
  return messageText(msg::kPadstack, nameOf(kKindPadstack, pad.padstack));
}

/// Pad 0: those that are tied to none.
void addObstacles(int footprint, int pad) {
  // A footprint owns obstacles under its positive number; the negative numbers belong to
  // components.
  for (const int id : obstaclesOf(footprint))
    if (tiedPinOf(*ObsGetPtr(id)) == pad) QueryAddLine(obstacleText(msg::kObstacle, id));
}

void addPadLayers(std::span<const DbSymPad> pads) {
  // Stays 0 as long as no pad has copper, which then selects the message for that.
  int only = 0;
  for (const DbSymPad& pad : pads) {
    const std::vector<int> layers = layersOf(pad);
    // One pad with copper on two layers is enough to show that the footprint is not surface
    // mounted, so no line is written at all.
    if (layers.size() > 1) return;
    if (!layers.empty()) only = layers[0];
  }
  addMessage(only ? msg::kSurfaceMounted : msg::kNoCopper, nameOf(kKindLayer, only));
}

void querySymPad(int footprint, int number) {
  constexpr BitText kExits[] = {{kPadLongEnd, msg::kLongEnd},
                                {kPadAnyDirection, msg::kAnyDirection}};
  const DbSymPad pad = *SymGetPadPtr(footprint, number);
  const std::string name = nameOf(kKindFootprint, footprint), pin = nameText(pad.pinName);
  QueryBegin(messageText(msg::kPadTitle, name, pin));
  addMessage(msg::kFootprint, name);
  QueryAddLine(messageText(msg::kFromOrigin) + padPlace(pad));
  QueryAddLine(padstackText(pad));
  // Copper on several layers is the ordinary case and gets no line; none and exactly one are worth
  // telling.
  const std::vector<int> layers = layersOf(pad);
  if (layers.empty()) addMessage(msg::kPadWithoutCopper);
  if (layers.size() == 1) addMessage(msg::kOnOneLayer, nameOf(kKindLayer, layers[0]));
  // The first exit flag that is set decides, and a pad with neither is given the usual rule.
  QueryAddLine(messageText(msg::kExitRule) + textOfFirstBit(pad.flags, kExits, msg::kUsualExit));
  addMessage(pad.flags & kPadViasUnder ? msg::kViasUnder : msg::kNoViasUnder);
  QueryAddLine("");
  const std::vector<int> users = usersOf(footprint);
  // The pad's number is passed along, so that each user is listed with this pad; the report on the
  // whole footprint lists users without one.
  for (const int user : users) addUser(user, number);
  if (users.empty()) addMessage(msg::kPadUnused);
  QueryAddLine("");
  addObstacles(footprint, number);
  QueryAddLine("");
  // Former names are stored under the pad's number, so this finds those of the one pad.
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindFootprint, footprint, number))
    addMessage(msg::kPadWas, pin, nameText(former.name));
}

}  // namespace

void querySym(int id, int number) {
  constexpr BitText kClasses[] = {
      {kClassSip, msg::kSip}, {kClassDip, msg::kDip},   {kClassDiscrete, msg::kDiscrete},
      {kClassQil, msg::kQil}, {kClassQuad, msg::kQuad}, {kClassGridArray, msg::kGridArray},
  };
  // Number 0 asks for the whole footprint, as pads count from 1.
  if (number != 0) return querySymPad(id, number);
  // Has to run before SymGet: the copy taken there supplies the class that is reported below.
  ClassifySym(id);
  const ScratchSym footprint;
  SymGet(id, footprint.get());
  // Slot 0 of the array is no pad, so the view starts at the second element and still covers
  // padCount pads. It points into the scratch copy and must not outlive it.
  const std::span<const DbSymPad> pads(footprint->pad + 1, footprint->padCount);
  const std::string name = nameText(footprint->name);
  QueryBegin(messageText(msg::kFootprint, name));
  addMessage(pads.size() == 1 ? msg::kOnePad : msg::kPads, pads.size());
  // Writes one class, the first in the table whose bit is set.
  addLineOfFirstBit(footprint->footprintClass, kClasses);
  addPadLayers(pads);
  addMessage(msg::kInsertion, lengthText(footprint->insertX), lengthText(footprint->insertY));
  QueryAddLine("");
  // Fetched once for both the list and the test for an unused footprint.
  const std::vector<int> users = usersOf(id);
  for (const int user : users) addUser(user);
  if (users.empty()) addMessage(msg::kUnused);
  QueryAddLine("");
  for (const DbSymPad& pad : pads)
    QueryAddLine(inQuotes(name + "." + nameText(pad.pinName)) + " " + padPlace(pad) + " " +
                 padstackText(pad));
  QueryAddLine("");
  // Obstacles that are tied to a pad appear in that pad's own report instead.
  addObstacles(id, 0);
  QueryAddLine("");
  for (const int text : textsOf(id))
    QueryAddLine(messageText(msg::kText, messageText(TextTypeName(textRecord(text).type))) + " " +
                 inQuotes(textRecord(text).text));
  QueryAddLine("");
  // Without a pad number the list may also hold the former names of pads. Those with minor number
  // 0 belong to the footprint itself; querySymPad shows the others.
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindFootprint, id))
    if (former.minorId == 0) addMessage(msg::kWas, nameText(former.name));
  QueryAddLine("");
}
