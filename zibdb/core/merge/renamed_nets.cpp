#include "zibdb/core/merge/renamed_nets.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <utility>

#include "messages/library.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/message_format.h"
#include "zibdb/net_renaming.h"
#include "zibdb/pin.h"

namespace {

using namespace texts::merged_nets;
using Names = std::map<std::string, std::string>;  ///< in the file, by those on the board

/// Those without pins, too.
PinsOfNets pinsOfBoard() {
  PinsOfNets nets;
  for (int id = 1; id <= boardHeader().netCount; id++) nets[NameStr(NetGetPtr(id)->name)];
  for (int id = 1; id <= boardHeader().connectionCount; id++) {
    const DbConn& connection = *ConnGetPtr(id);
    eachEnd(connection, [&](Pin pin) {
      if (connection.net > 0 && !isFreeVia(pin.component))
        nets[NameStr(NetGetPtr(connection.net)->name)].insert(
            pinOf(NameStr(CompGetPtr(pin.component)->name), pin.pad));
    });
  }
  return nets;
}

std::set<std::string> namesIn(const Names& names) {
  std::set<std::string> inFile;
  for (const auto& [net, name] : names) inFile.insert(name);
  return inFile;
}

std::string freeName(const std::string& like, std::set<std::string>& taken) {
  char free[kMaxNameLength + 1];
  std::strcpy(free, like.c_str());
  while (NetFind(free) != 0 || taken.contains(free)) nameCopy(free);
  return *taken.insert(free).first;
}

/// An earlier merge has brought a net together with parts, and they tell which it is.
void addBroughtNets(Names& names, const FileScope& file, const PinsOfNets& board) {
  std::map<std::string, std::string> netsOfPins;
  for (const auto& [net, pins] : board)
    for (const std::string& pin : pins)
      if (!names.contains(net) && file.broughtParts().contains(partOfPin(pin)))
        netsOfPins[pin] = net;
  const std::set<std::string> known = namesIn(names);
  for (const auto& [name, pins] : file.pins()) {
    if (known.contains(name)) continue;
    std::map<std::string, int> common;  // by nets of the board
    for (const std::string& pin : pins)
      if (const auto net = netsOfPins.find(pin); net != netsOfPins.end()) ++common[net->second];
    const auto most = std::ranges::max_element(common, {}, &decltype(common)::value_type::second);
    if (most != common.end()) names.try_emplace(common.contains(name) ? name : most->first, name);
  }
}

/// The editor has offered one name on both sides, and no pin tells that this is one net. Gives the
/// names of which the file's net is new here; another one an earlier merge has brought. Where the
/// file has all parts, the board's net loses its pins and can take the file's.
std::set<std::string> netsOfOthersNames(Names& names, const FileScope& file,
                                        const SharedSwaps& swaps, const PinsOfNets& board) {
  std::set<std::string> foreign;
  const std::set<std::string> parts = file.parts(), inFile = file.nets();
  const bool isPart = std::ranges::any_of(board, [&](const auto& net) {
    return std::ranges::any_of(
        net.second, [&](const std::string& pin) { return !parts.contains(partOfPin(pin)); });
  });
  if (!isPart) return foreign;
  for (const std::string& name : file.offeredTwice()) {
    const auto here = board.find(name), there = file.pins().find(name);
    if (here == board.end() || there == file.pins().end()) continue;
    std::set<std::string> pins;
    for (const std::string& pin : there->second) pins.insert(swaps.hereOf(pin));
    const auto isShared = [&](const std::string& pin) { return pins.contains(pin); };
    if (std::ranges::any_of(here->second, isShared)) continue;
    const auto brought = std::ranges::find_if(board, [&](const auto& net) {
      return !names.contains(net.first) && !inFile.contains(net.first) &&
             std::ranges::any_of(net.second, isShared);
    });
    if (brought != board.end())
      names[brought->first] = name;
    else
      foreign.insert(name);
  }
  return foreign;
}

/// All others are known by their pins. Those in `names` stand on both sides as one that has a pin
/// of its own, so that none is taken for them.
void addNetsOfSamePins(Names& names, const FileScope& file, const SharedSwaps& swaps,
                       const PinsOfNets& pinsOfNets) {
  PinsOfNets board, design;
  const auto known = [](const std::string& inFile) { return '\t' + inFile; };
  for (const std::string& inFile : namesIn(names))
    for (PinsOfNets* const nets : {&board, &design}) (*nets)[known(inFile)] = {known(inFile)};

  std::set<std::string> told;
  for (const auto& [net, pins] : file.pins())
    for (const std::string& pin : pins) {
      const std::string here = swaps.hereOf(pin);
      design[design.contains(known(net)) ? known(net) : net].insert(here), told.insert(here);
    }
  const std::set<std::string> parts = file.parts();
  for (const auto& [net, pins] : pinsOfNets) {
    const auto inFile = names.find(net);
    const std::string name = inFile != names.end() ? known(inFile->second) : net;
    board[name].insert(pins.begin(), pins.end());
    for (const std::string& pin : pins)
      if (!parts.contains(partOfPin(pin)) || (swaps.keepsNet(pin) && !told.contains(pin)))
        design[name].insert(pin);
  }
  for (const auto& [net, inFile] : renamedNets(board, design))
    if (!design.contains(known(inFile))) names[net] = inFile;
}

}  // namespace

RenamedNets::RenamedNets(const FileScope& file, const SharedSwaps& swaps)
    : names_(file.netsOfBoard()) {
  const PinsOfNets board = pinsOfBoard();
  addBroughtNets(names_, file, board);
  const std::set<std::string> foreign = netsOfOthersNames(names_, file, swaps, board);
  addNetsOfSamePins(names_, file, swaps, board);
  std::erase_if(names_, [](const auto& net) { return net.first == net.second; });
  keepNamesOfOthers();
  std::set<std::string> taken = file.nets();
  leaveNamesTo(taken);
  for (const std::string& name : foreign)
    if (!names_.contains(name) && !kept_.contains(name)) kept_[name] = freeName(name, taken);
}

/// Whoever stays keeps its name from another, which then stays, too.
void RenamedNets::keepNamesOfOthers() {
  const auto isTaken = [&](const auto& net) {
    const bool stays = NetFind(net.second.c_str()) != 0 && !names_.contains(net.second);
    if (stays) kept_[net.second] = net.first;
    return stays;
  };
  while (std::erase_if(names_, isTaken)) {
  }
}

/// A new net of the file may have the name that one keeps here. That one gets a free name.
void RenamedNets::leaveNamesTo(std::set<std::string>& inFile) {
  for (auto& [nameInFile, name] : kept_) {
    if (!inFile.contains(name) || kept_.contains(name)) continue;
    const std::string free = freeName(name, inFile);
    names_[std::exchange(name, free)] = free;
  }
}

void RenamedNets::rename() const {
  renameNets(names_);
  for (const auto& [before, now] : names_) reportMerge(messageText(kRenamed, before, now));
  for (const auto& [inFile, name] : kept_) reportMerge(messageText(kNameIsTaken, name, inFile));
}

const std::string& RenamedNets::onBoard(const std::string& inFile) const {
  const auto net = kept_.find(inFile);
  return net != kept_.end() ? net->second : inFile;
}
