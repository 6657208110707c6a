/*
 * Tells whether a new wire component can stand, by running the pad, plane and track checks on its
 * two pads and collecting what they report. The checks ask the WireRoom itself for the objects in
 * the way: tracks get the judged pads, pads get the board and the pads accepted before. An
 * accepted wire stays in the way of later ones. Connections changed by the edit must be reloaded
 * before `take` searches near them.
 */
#include "editor/routing/board/wire_room.h"

#include <algorithm>

#include "editor/clearances/clearances.h"
#include "editor/placer/room/obstacle_tree.h"
#include "zibdb.h"

namespace {

Check reportTo(std::vector<Violation>& found, const CheckScope& scope) {
  return {.scope = scope, .mode = kCheckReport, .rules = spacingOnly(), .list = &found};
}

}  // namespace

void WireRoom::reload(const std::vector<int>& connections) const {
  for (const int id : connections) {
    const bool exists = id <= recordCount(kKindConnection) || AltGetObj(kKindConnection, id) != 0;
    MzQTreeReloadConn(id, exists ? &latestConn(id) : nullptr);
  }
}

bool WireRoom::take(int wire, int net, const std::vector<int>& leads) {
  judged_.clear();
  for (const int16_t pin : {1, 2})
    judged_.push_back({kPadEntry, 0, int16_t(wire), int16_t(net), pin});
  // A refused wire leaves `taken_` and the placer's tree as they were.
  if (!padsFit() || !tracksFit(leads) || PlTreeTestComp(wire, &latestComp(wire)) > 0) return false;
  PlTreeMap(kKindComponent, wire, &latestComp(wire), 0);
  taken_.insert(taken_.end(), judged_.begin(), judged_.end());
  return true;
}

bool WireRoom::padsFit() const {
  std::vector<Violation> found;
  const Check check = reportTo(found, *this);
  for (const UrObjEntry& pad : judged_) {
    const DbComp& wire = latestComp(pad.id);
    CheckPad(check, pad.id, pad.sub, pad.net, &wire, 1);
    CheckPad(check, pad.id, pad.sub, -pad.net, &wire, 1);  // vias of its own net
  }
  checkPlaneClearance(check);
  return found.empty();
}

bool WireRoom::tracksFit(const std::vector<int>& leads) const {
  // A set, so that a track near both pads or on several layers is checked once.
  std::set<int> near;
  MzGatherList objects;
  for (const UrObjEntry& entry : judged_) {
    const PlacedPad pad(latestComp(entry.id), entry.sub);
    for (const int layer : routingLayers) {
      const std::optional<Figure> figure = pad.figure(layer);
      if (!figure) continue;
      board_.gatherNearBox(figure->extents(), pad.objClass(), layer, objects);
      for (const UrObjEntry& object : objects)
        if (object.kind == kConnectionEntry) near.insert(object.id);
    }
  }
  std::vector<Violation> found;
  const Check check = reportTo(found, *this);
  for (const int id : near) {
    const DbConn& track = latestConn(id);
    CheckConnSpan(check, id, &track, 0, track.cornerCount - 1);
  }
  for (const int id : leads) {
    const DbConn& lead = latestConn(id);
    checkConnExits(check, id, &lead, 0, lead.cornerCount - 1, true);
  }
  // The violations name a component by its uid, not by its number in the table.
  const int wire = latestComp(judged_[0].id).uid;
  return std::ranges::none_of(found, [=](const Violation& one) {  // what else they have is not new
    return one.second.kind == kKindComponent && one.second.id == wire;
  });
}
