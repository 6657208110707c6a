/*
 * Cuts routes back where claimed copper needs the room, notes which vias have to go and gathers
 * the messages about both. Each piece added goes into two claims: near_ decides what is cut,
 * touching_ what may stay where it stood and how a warning is worded. Names and places are kept as
 * text at the time of the cut, so lines() reads no records.
 */
#include "zibdb/copper_clearing.h"

#include "messages/library.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::copper_clearing;

}  // namespace

std::string placeText(Point place) {
  const std::string x = UiUnitsFromBase(place.x - boardHeader().datumX);
  return x + ", " + UiUnitsFromBase(place.y - boardHeader().datumY);
}

std::string nameOfPad(Pin pad) {
  const DbComp& part = *CompGetPtr(pad.component);
  // Part U1 with pin 3 gives U1.3.
  return NameStr(part.name) + std::string(".") +
         NameStr(SymGetPadPtr(part.footprint, pad.pad)->pinName);
}

std::string withNet(Pin pad, int net) {
  return messageText(kPinOfNet, nameOfPad(pad),
                     net != 0 ? NameStr(NetGetPtr(net)->name) : LangStr(kWithoutNet));
}

void CopperClearing::add(Pin pad, int net, CopperClaim::FormerNet former) {
  touching_.add(pad, net, former), near_.add(pad, net, former);
}

void CopperClearing::add(const DbConn& route, int net, CopperClaim::FormerNet former) {
  touching_.add(route, net, former), near_.add(route, net, former);
}

void CopperClearing::add(const ObstacleShape& drawn, int net, CopperClaim::FormerNet former) {
  touching_.add(drawn, net, former), near_.add(drawn, net, former);
}

bool CopperClearing::clear(int connection, const RouteParts& except) {
  const ScratchConn route;
  ConnGet(connection, route.get());
  // The cut is made in a copy, so a connection that nothing meets is not written back.
  if (!near_.cutFrom(*route, except)) return false;
  putRest(connection, *route);
  return true;
}

bool CopperClearing::clearVias(int connection) {
  const ScratchConn route;
  ConnGet(connection, route.get());
  if (!near_.cutViasFrom(*route)) return false;
  putRest(connection, *route);
  return true;
}

void CopperClearing::putRest(int connection, DbConn& route) {
  if (!hasTrack(route) && !hasVia(route)) {  // a link leads straight to the other end
    // Of 6 corners, corner[5] moves to corner[1] and the count drops to 2.
    route.corner[1] = route.corner[route.cornerCount - 1];
    route.cornerCount = 2;
  }
  ConnPut(connection, &route);
  cutNets_.insert(NameStr(NetGetPtr(route.net)->name));
}

// False has two meanings: nothing is in the way, or the pad is no free via or test point and
// stays, with a warning. True puts the component in vias_ without deleting it here.
bool CopperClearing::clear(Pin pad, int net, bool hasStoodThere) {
  if (!(hasStoodThere ? touching_ : near_).meetsPad(pad, net)) return false;
  if (!(CompGetPtr(pad.component)->freeVia & kFreeViaOrTestPoint)) {
    warn(touching_.meetsPad(pad, net) ? kTouches : kTooNear, withNet(pad, net), placeOf(pad));
    return false;
  }
  vias_.push_back(pad.component);
  if (net != 0)
    cutNets_.insert(NameStr(NetGetPtr(net)->name));
  else
    looseVias_.push_back(placeText(placeOf(pad)));
  return true;
}

void CopperClearing::warn(int message, const std::string& other, Point at) {
  warnings_.push_back(messageText(kWarning) +
                      messageText(message, fullName_, other, placeText(at)));
}

// Cut nets come first, then the vias of no net, then the warnings in the order they arose.
std::vector<std::string> CopperClearing::lines() const {
  std::vector<std::string> lines;
  for (const std::string& net : cutNets_) lines.push_back(messageText(kNetIsCut, net, name_));
  for (const std::string& place : looseVias_)
    lines.push_back(messageText(kViaIsGone, place, name_));
  lines.insert(lines.end(), warnings_.begin(), warnings_.end());
  return lines;
}
