// Memories are four or more parts of one size that share half their nets. Decoupling capacitors are
// five or more equal parts of two or three pins that lie, pin by pin, on the same nets.
#include <map>
#include <tuple>

#include "editor/placer/annealing/model.h"
#include "editor/placer/parts/footprint_class.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"

namespace {

// The fewest parts that make a group of each role.
constexpr size_t kFewestMemories = 4, kFewestDecouplers = 5;
constexpr int kMostCapacitorPins = 3;

int pinCountOf(const DbComp& component) {
  return KindIdValid(kKindPackage, component.package) ? PackPads(component.package)
                                                      : styleOf(component).pads;
}

// Takes parts of one pin count and drops those that share too few nets. A net counts as shared
// when the whole list names it at least four times; the counts are not redone as parts drop out.
std::vector<int> memoriesAmong(std::vector<int> ids, const PlacerModel& model) {
  std::map<int, size_t> partsOnNet;
  for (const int id : ids)
    for (const int net : model.parts[id].nets) ++partsOnNet[net];
  std::erase_if(ids, [&](int id) {
    const std::vector<int>& nets = model.parts[id].nets;
    const auto shared =
        std::ranges::count_if(nets, [&](int net) { return partsOnNet[net] >= kFewestMemories; });
    // The half is rounded down: a part on five nets needs two shared ones, and a part on a single
    // net needs none and stays.
    return shared < std::ssize(nets) / 2;
  });
  return ids;
}

int highestGroup(const PlacerModel& model) {
  int highest = 0;
  for (const PlComp& part : model.parts) highest = std::max(highest, part.group);
  // Numbers that only an area uses count too, or a new group would come under a rule drawn for
  // another.
  for (const AreaObs& area : model.areas)
    if (area.outline.kind == kObsGroupKeepIn || area.outline.kind == kObsGroupKeepOut)
      highest = std::max(highest, area.outline.value);
  return highest;
}

}  // namespace

void GroupComponents(PlacerModel& model) {
  if (std::ranges::any_of(model.goals, [&](int id) { return model.parts[id].role != 0; })) return;

  std::map<int, std::vector<int>> byPinCount;
  std::map<std::tuple<int, int, std::vector<int>>, std::vector<int>> byKindAndNets;
  for (const int id : model.goals) {
    const DbComp& component = latestComp(id);
    const int pins = pinCountOf(component);
    if (component.group > 0 || pins < 2) continue;
    if (pins > kMostCapacitorPins) {
      byPinCount[pins].push_back(id);
      continue;
    }
    std::vector<int> nets;
    // The nets stay in pin order, so a capacitor on nets 5 and 9 does not match one on 9 and 5.
    for (int pin = 1; pin <= pins; ++pin) nets.push_back(model.wiring.plCompPinNet(id, pin));
    // The footprint tells parts apart only where there is no package.
    const int footprint = component.package != 0 ? 0 : originalFootprint(component);
    byKindAndNets[{component.package, footprint, nets}].push_back(id);
  }

  int group = highestGroup(model);
  const auto form = [&](const std::vector<int>& ids, size_t fewest, int16_t role) {
    // The record holds the group in 16 bits, so no number goes beyond INT16_MAX. A list that is
    // too short uses up no number.
    if (ids.size() < fewest || group >= INT16_MAX) return;
    ++group;
    for (const int id : ids) {
      DbComp component = latestComp(id);
      // Both model and record get the group, as MemoryPlace either goes on with this model or
      // builds a new one from the records.
      model.parts[id].group = component.group = int16_t(group);
      model.parts[id].role = role;
      component.flags |= role;
      putInEdit(kKindComponent, id, &component, 0);
    }
  };
  for (const auto& [pins, ids] : byPinCount)
    form(memoriesAmong(ids, model), kFewestMemories, kCompMemory);
  for (const auto& [key, ids] : byKindAndNets) form(ids, kFewestDecouplers, kCompDecoupler);
}
