#include "eco/renamed_parts.h"

#include <algorithm>

#include "eco/parts.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

/// Parts are found by their ids if those count, else by their names, in any case. One on no net has
/// its name only: it is the designer's own, and nothing would tell that an id means another one.
/// Board and schematic count their names on, each for itself, so one that was made on the board is
/// no namesake on other nets. Where all were made there, the netlist is the first, and names tell.
NewNames newNames(const Netlist& board, const Netlist& wanted, bool idsCount) {
  auto nets = netsByPart(board, wanted), netsNow = netsByPart(wanted, board);
  std::map<int32_t, std::string> named;
  for (const auto& [reference, part] : wanted.parts) named[part.uid] = reference;
  const auto isMadeOnBoard = [](const auto& part) { return part.second.isMadeOnBoard; };
  const bool isFirst = std::ranges::all_of(board.parts, isMadeOnBoard);
  NewNames names;
  std::set<std::string> taken;
  for (const auto& [reference, part] : board.parts) {
    const bool hasId = idsCount && part.nets != 0;
    const auto now = hasId ? named.find(part.uidInNetlist) : named.end();
    if (now == named.end()) continue;
    const Part& other = wanted.parts.at(now->second);
    // What is the board's own may have its id from another project.
    if (!isOneOfThemHole(part, other) && (!part.isMadeOnBoard || hasFootprintOf(part, other)) &&
        taken.insert(now->second).second)
      names[reference] = now->second;
  }
  for (const auto& [reference, part] : board.parts) {
    const bool hasNamesake = wanted.parts.contains(reference);
    const bool isElsewhere = !isFirst && part.nets != 0 && nets[reference] != netsNow[reference];
    const bool isOther = hasNamesake && part.isMadeOnBoard &&
                         (isElsewhere || isOneOfThemHole(part, wanted.parts.at(reference)));
    if (names.contains(reference) || (hasNamesake && !isOther && !taken.contains(reference)))
      continue;
    const auto same = std::ranges::find_if(wanted.parts, [&](const auto& other) {
      return compareIgnoringCase(reference.c_str(), other.first.c_str()) == 0 &&
             !board.parts.contains(other.first);
    });
    if (same != wanted.parts.end() && taken.insert(same->first).second)
      names[reference] = same->first;
    else if (hasNamesake)
      names[reference] = formerName(reference, board.parts, wanted.parts);
  }
  std::erase_if(names, [](const auto& name) { return name.first == name.second; });
  return names;
}

/// Pins that stay joined, and then parts that stay what they are.
std::pair<int, int> whatStays(const Netlist& board, const Netlist& wanted, const NewNames& names) {
  const auto nameNow = [&](const std::string& reference) {
    const auto renamed = names.find(reference);
    return renamed != names.end() ? renamed->second : reference;
  };
  const std::map<PinName, std::string> netOfPin = netsByPin(wanted);
  int joins = 0, same = 0;
  for (const auto& [name, net] : board.nets) {
    std::set<std::string> netsNow;
    for (const PinName& pin : net.pins) {
      const auto now = netOfPin.find({nameNow(pin.part), pin.pin, pin.repeat});
      joins += now != netOfPin.end() && !netsNow.insert(now->second).second;
    }
  }
  for (const auto& [reference, part] : board.parts) {
    const auto now = wanted.parts.find(nameNow(reference));
    if (now != wanted.parts.end())
      same += hasFootprintOf(part, now->second) + (part.value == now->second.value);
  }
  return {joins, same};
}

/// Its own copy of its footprint is named after it.
void renamePart(int id, const std::string& name) {
  DbComp component = *CompGetPtr(id);
  component.name = NameCreate(name.c_str());
  CompPut(id, &component);
  const ScratchSym own, original;
  if (component.footprint == 0 || !SymGetOriginalHeader(component.footprint, original.get()))
    return;
  SymGetHeader(component.footprint, own.get());
  own->name = NameCreate((std::string(NameStr(original->name)) + '_' + name).c_str());
  SymPutHeader(component.footprint, own.get());
}

}  // namespace

NewNames adoptPartNames(const Netlist& wanted) {
  const Netlist board = readNetlist();
  const NewNames byIds = newNames(board, wanted, true), byNames = newNames(board, wanted, false);
  const bool idsCount = whatStays(board, wanted, byIds) >= whatStays(board, wanted, byNames);
  const NewNames& names = idsCount ? byIds : byNames;
  for (const auto& [before, now] : names) renamePart(board.parts.at(before).id, now);
  return names;
}
