#include "eco/renamed_parts.h"

#include <utility>

#include "eco/parts.h"
#include "platform/text.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

const std::string& nameNow(const NewNames& names, const std::string& before) {
  const auto renamed = names.find(before);
  return renamed != names.end() ? renamed->second : before;
}

/// Pins that stay joined, and then parts that stay what they are.
std::pair<int, int> whatStays(const Netlist& board, const Netlist& wanted, const NewNames& names) {
  const std::map<PinName, std::string> netOfPin = netsByPin(wanted);
  int joins = 0, same = 0;
  for (const auto& [name, net] : board.nets) {
    std::set<std::string> netsNow;
    for (PinName pin : net.pins) {
      pin.part = nameNow(names, pin.part);
      const auto now = netOfPin.find(pin);
      joins += now != netOfPin.end() && !netsNow.insert(now->second).second;
    }
  }
  for (const auto& [reference, part] : board.parts) {
    const auto now = wanted.parts.find(nameNow(names, reference));
    if (now == wanted.parts.end()) continue;
    same += hasFootprintOf(part, now->second) + (part.value == now->second.value);
  }
  return {joins, same};
}

int createName(const std::string& name) {
  constexpr size_t kLongestName = 255;
  return NameCreate(std::string(platform::fitting(name, kLongestName)).c_str());
}

/// For a part whose name another one has now.
std::string formerName(const std::string& reference, const Netlist& board, const Netlist& wanted) {
  std::string name = reference + "_old";
  while (board.parts.contains(name) || wanted.parts.contains(name)) name += '_';
  return name;
}

/// Parts without an id that the netlist knows keep their names, unless another one takes them.
NewNames namesById(const Netlist& board, const Netlist& wanted) {
  std::map<int32_t, std::string> named;
  for (const auto& [reference, part] : wanted.parts) named[part.uid] = reference;
  std::map<int32_t, std::vector<std::string>> holders;
  for (const auto& [reference, part] : board.parts)
    if (named.contains(part.uidInNetlist)) holders[part.uidInNetlist].push_back(reference);
  NewNames names;
  std::set<std::string> taken;
  for (const auto& [id, parts] : holders) {
    if (parts.size() > 1) continue;  // it tells nothing
    names[parts[0]] = named[id];
    taken.insert(named[id]);
  }
  for (const auto& [reference, part] : board.parts)
    if (taken.contains(reference) && !names.contains(reference))
      names[reference] = formerName(reference, board, wanted);
  std::erase_if(names, [](const auto& name) { return name.first == name.second; });
  return names;
}

}  // namespace

NewNames renamedParts(const Netlist& board, const Netlist& wanted) {
  const NewNames names = namesById(board, wanted);
  return whatStays(board, wanted, names) >= whatStays(board, wanted, {}) ? names : NewNames();
}

/// A part's own copy of its footprint is named after it.
void renameFootprint(int footprint, const std::string& part) {
  const ScratchSym own, original;
  if (footprint == 0 || !SymGetOriginalHeader(footprint, original.get())) return;
  SymGetHeader(footprint, own.get());
  const std::string name = std::string(NameStr(original->name)) + '_' + part;
  own->name = createName(name);
  SymPutHeader(footprint, own.get());
}

void renameParts(const NewNames& names) {
  std::vector<std::pair<int, DbComp>> renamed;
  for (const auto& [before, now] : names) {
    const int id = CompFind(before.c_str());
    renamed.emplace_back(id, *CompGetPtr(id));
    renamed.back().second.name = createName(now);
  }
  for (auto& [id, component] : renamed) {
    CompPut(id, &component);
    renameFootprint(component.footprint, NameStr(component.name));
  }
}
