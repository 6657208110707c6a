// Takes a pad out of a footprint. Pads are known by their numbers, so whatever names this one goes,
// and whatever names a later one counts one less: ends of connections, obstacles and attributes.
#include <algorithm>
#include <set>

#include "editor/edits/attribute_edit.h"
#include "editor/edits/component_edits.h"
#include "editor/edits/footprint_change.h"
#include "editor/sheets/objects/objects.h"
#include "editor/sheets/words.h"
#include "zibdb.h"
#include "zibdb/drawn_copper.h"
#include "zibdb/scratch.h"

namespace {

// `users` must be in ascending order, as the binary search below relies on it.
void renumberConnections(const std::vector<int>& users, int pad) {
  std::set<int> ids;
  for (const int user : users) {
    const std::vector<int> nets = netsAtPin(user, pad);
    for (const int net : std::set(nets.begin(), nets.end())) UcConnJoinAtPin(user, pad, net, 0, 1);
    for (const int id : connectionsOfComponent(user)) ids.insert(id);
  }
  // The joining above may have added connections to the edit or deleted some. The former need new
  // numbers too, the latter must not be put in again.
  for (const AltView& entry : editEntries(kKindConnection)) {
    if (entry.flags & kAltDeleted)
      ids.erase(entry.id);
    else
      ids.insert(entry.id);
  }
  const auto lower = [&](int component, int16_t& pin) {
    // With pad 3 going, pin 5 of a user becomes 4, while pins up to 3 and those of other
    // components stay.
    const bool isLater = pin > pad && std::ranges::binary_search(users, component);
    pin = static_cast<int16_t>(pin - isLater);
    return isLater;
  };
  const ScratchConn connection;
  for (const int id : ids) {
    AltGet(kKindConnection, id, connection.get());
    const bool fromMoves = lower(connection->fromComp, connection->fromPin);
    // The first end is lowered beforehand and the second on the left of `||`, so neither is
    // skipped when both ends move.
    if (lower(connection->toComp, connection->toPin) || fromMoves)
      putInEdit(kKindConnection, id, connection.get(), 0);
  }
}

// `owner` is a footprint's id, or a component's id negated.
void renumberObstacles(int owner, int pad) {
  const ScratchObs obstacle;
  for (const int id : obstaclesOf(owner)) {
    AltGet(kKindObstacle, id, obstacle.get());
    const int tiedTo = tiedPinOf(*obstacle);
    if (obstacle->owner != owner || tiedTo < pad) continue;
    // The net holds the pad negated, so adding one lowers it: -5 becomes -4.
    if (tiedTo > pad) ++obstacle->net;
    putInEdit(kKindObstacle, id, obstacle.get(), tiedTo == pad ? kAltDeleted : 0);
  }
}

}  // namespace

void DeleteAltPin(int id, int pad) {
  const std::vector<int> users = usersOf(id);
  renumberConnections(users, pad);
  renumberObstacles(id, pad);
  const std::vector<int> newPads = edits::padsWithout(pad);
  edits::AttributeEdit attributes;
  attributes.renumberPins(kKindFootprint, id, newPads);
  for (const int user : users) {
    renumberObstacles(-user, pad);
    attributes.renumberPins(kKindComponent, user, newPads);
  }
  const ScratchSym footprint;
  AltGet(kKindFootprint, id, footprint.get());
  // When the last pad goes, no other changes its number, and the packages can stay.
  if (pad < footprint->padCount) std::ranges::for_each(users, edits::dropPackage);
  // With 8 pads and pad 3 going, pads 4 to 8 move to 3 to 7. Copying forwards is right here, as
  // the target lies before the source.
  std::copy(footprint->pad + pad + 1, footprint->pad + footprint->padCount + 1,
            footprint->pad + pad);
  --footprint->padCount;
  putInEdit(kKindFootprint, id, footprint.get(), kAltLoaded);
}
