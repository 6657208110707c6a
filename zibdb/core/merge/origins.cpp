#include "zibdb/core/merge/origins.h"

#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/rounding.h"

Origins::Origins(const SharedSwaps& swaps)
    : swaps_(swaps),
      connections_(activeDb->header.connectionCount),
      components_(activeDb->header.componentCount) {}

void Origins::noteUpdate(int component) {
  const DbComp& record = *CompGetPtr(component);
  updatedParts_[component] = {record.x, record.y};
  for (int pin = 1; pin <= padCountOf(record); ++pin)
    updatedPads_.emplace(Pin{component, pin}, PlacedPad(record, pin));
}

void Origins::noteDrawing(const DbObs& drawn, bool isNew) {
  drawnByFile_.emplace(drawingOf(drawn), isNew);
}

void Origins::readNets() {
  for (int id = 1; id <= activeDb->header.connectionCount; ++id) {
    const DbConn& connection = *ConnGetPtr(id);
    eachEnd(connection, [&](Pin pad) {
      if (isFormer(id)) {
        onBoard_[pad] = connection.net;
        if (!isFreeVia(pad.component) && !speaksFor(pad)) shared_.insert(connection.net);
      } else if (speaksFor(pad)) {
        inFile_[pad] = connection.net;
      }
    });
  }
}

bool Origins::isOfFile(int component) const {
  return isNewPart(component) || updatedParts_.contains(component);
}

bool Origins::speaksFor(Pin pad) const {
  return isOfFile(pad.component) && !swaps_.keepsNet(pad.component, pad.pad);
}

int Origins::netNow(Pin pad) const {
  const int before = netBefore(pad);
  if (!speaksFor(pad) || !hasNetsOfFile()) return before;
  const int inFile = netIn(inFile_, pad);
  return inFile == 0 && isShared(before) ? before : inFile;
}

const PlacedPad* Origins::formerPlace(Pin pad) const {
  const auto before = updatedPads_.find(pad);
  return before != updatedPads_.end() ? &before->second : nullptr;
}

bool Origins::hasMoved(Pin pad) const {
  const PlacedPad &before = updatedPads_.at(pad), now(*CompGetPtr(pad.component), pad.pad);
  return !isSamePlace(now.at, before.at) || now.padstack != before.padstack;
}

Origin Origins::of(Pin pad) const {
  if (!isOfFile(pad.component)) return Origin::kBoard;
  const bool isAsBefore = formerPlace(pad) && !hasMoved(pad) && netNow(pad) == netBefore(pad);
  return isAsBefore ? Origin::kBoth : Origin::kFile;
}

Origin Origins::of(const DbObs& drawn, int component) const {
  if (component != 0) {
    if (!isOfFile(component)) return Origin::kBoard;
    const auto before = updatedParts_.find(component);
    const DbComp& now = *CompGetPtr(component);
    return before != updatedParts_.end() && isSamePlace(before->second, {now.x, now.y})
               ? Origin::kBoth
               : Origin::kFile;
  }
  const auto inFile = drawnByFile_.find(drawingOf(drawn));
  if (inFile == drawnByFile_.end()) return Origin::kBoard;
  return inFile->second ? Origin::kFile : Origin::kBoth;
}
