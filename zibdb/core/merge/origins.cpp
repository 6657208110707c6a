/*
 * Tells which parts, pads and nets were on the board before a merge and which the file brought.
 * The constructor takes the sizes of the tables, so it has to run before records of the file are
 * stored; ids above those sizes are the file's. The notes taken while reading feed readNets(),
 * which sorts the nets of pins by side, and keepNets() has to precede it because speaksFor() looks
 * at the swapped pins.
 */
#include "zibdb/core/merge/origins.h"

#include <algorithm>

#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/places.h"

Origins::Origins()
    : connections_(activeDb->header.connectionCount),
      components_(activeDb->header.componentCount) {}

void Origins::noteUpdate(int component) {
  updatedParts_[component] = *CompGetPtr(component);
  notePads(component, updatedPads_);
}

void Origins::notePads(int component, PlacedPads& pads) {
  const DbComp& record = *CompGetPtr(component);
  // emplace() leaves an entry that exists, so the first note of a pad holds even if the part is
  // noted again after a move.
  for (int pin = 1; pin <= padCountOf(record); ++pin)
    pads.emplace(Pin{component, pin}, PlacedPad(record, pin));
}

void Origins::readNets() {
  // The board's connections have the lower ids, so onBoard_ is complete when netBefore() is asked
  // for those of the file.
  for (int id = 1; id <= activeDb->header.connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    eachEnd(connection, [&](Pin pad) {
      if (isFormer(id)) {
        onBoard_[pad] = connection.net;
        if (!isFreeVia(pad.component) && !isOfFile(pad.component)) shared_.insert(connection.net);
      } else if (speaksFor(pad) || netBefore(pad) == 0) {  // or a swap has brought it there
        inFile_[pad] = connection.net;
      }
    });
  }
  if (shared_.empty()) return;
  for (const auto& [pad, net] : onBoard_)  // the file may lack those that it was with there
    if (!isFreeVia(pad.component) && speaksFor(pad) && !inFile_.contains(pad)) shared_.insert(net);
}

bool Origins::isOfFile(int component) const {
  return isNewPart(component) || updatedParts_.contains(component);
}

bool Origins::lacksParts() const {
  for (int id = 1; id <= components_; ++id)
    if (!isFreeVia(id) && !isOfFile(id)) return true;
  return false;
}

bool Origins::speaksFor(Pin pad) const {
  return isOfFile(pad.component) && !swapped_.contains(pad);
}

int Origins::netNow(Pin pad) const {
  const int before = netBefore(pad);
  const int inFile = netIn(inFile_, pad);
  if (swapped_.contains(pad)) return before;
  if (!speaksFor(pad) || !hasNetsOfFile()) return before != 0 ? before : inFile;
  // A pin that was in net 7 and is in none in the file stays in 7 if that net is shared, else it
  // ends in 0.
  return inFile == 0 && isShared(before) ? before : inFile;
}

CopperClaim::FormerNet Origins::formerNet(Pin pad) const {
  // The order matters: hasMoved() takes the former place with at(), which throws for a pad that
  // has none.
  if (!formerPlace(pad) || hasMoved(pad)) return {};
  return netBefore(pad);
}

bool Origins::hasMoved(Pin pad) const {
  const PlacedPad &before = updatedPads_.at(pad), now(*CompGetPtr(pad.component), pad.pad);
  return !isSamePlace(now.at, before.at) || now.padstack != before.padstack;
}

bool Origins::hasMoved(int component) const {
  const auto before = updatedParts_.find(component);
  if (before == updatedParts_.end()) return true;
  const DbComp &was = before->second, &is = *CompGetPtr(component);
  return !isSamePlace({was.x, was.y}, {is.x, is.y}) || was.rotation != is.rotation ||
         (was.flags ^ is.flags) & kCompBottom;
}

CopperClaim::FormerNet Origins::formerNet(const Placed& drawn) const {
  const DbObs& record = *ObsGetPtr(drawn.id);
  const int pin = tiedPinOf(record);
  const bool isNew = drawn.component != 0 ? hasMoved(drawn.component) : drawnByFile_.at(record.uid);
  if (isNew) return {};
  return pin != 0 ? netBefore({drawn.component, pin}) : std::max<int>(record.net, 0);
}
