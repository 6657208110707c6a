/*
 * Works out which nets of a board live on under other names in a design, judging by the pins they
 * share, and applies the result. renamedNets returns a map from old to new name in which no new
 * name collides with a net that keeps its own; renameNets then stores the nets under these names.
 * The rest makes and recognises generated net names.
 */
#include "zibdb/net_renaming.h"

#include <algorithm>
#include <vector>

#include "zibdb/board_tables.h"
#include "zibdb/database.h"

namespace {

const std::string kOffered = "NET_";

// An unknown net counts as one without pins. The empty set is static so that the reference
// outlives the call.
const std::set<std::string>& pinsOf(const PinsOfNets& nets, const std::string& name) {
  static const std::set<std::string> kNone;
  const auto net = nets.find(name);
  return net != nets.end() ? net->second : kNone;
}

size_t countCommon(const std::set<std::string>& a, const std::set<std::string>& b) {
  return size_t(std::ranges::count_if(a, [&](const std::string& pin) { return b.contains(pin); }));
}

/// Nets without pins that bear a new name get the one that has become free, for no two nets may
/// share a name.
void exchangeWithEmptyNets(const PinsOfNets& board, std::map<std::string, std::string>& names) {
  // A copy to walk over, because names grows in the loop.
  const auto renamed = names;
  for (const auto& [before, now] : renamed) {
    if (!board.contains(now) || !pinsOf(board, now).empty()) continue;
    // Follows the chain to a name nobody takes. With A to B, C to A and an empty net B, A is free
    // at first but C takes it, so C becomes free and B is renamed to C.
    std::string free = before;
    const auto takesIt = [&](const auto& other) { return other.second == free; };
    for (auto taker = std::ranges::find_if(names, takesIt); taker != names.end();
         taker = std::ranges::find_if(names, takesIt))
      free = taker->first;
    names[now] = free;
  }
}

}  // namespace

std::map<std::string, std::string> renamedNets(const PinsOfNets& board, const PinsOfNets& design) {
  std::map<std::string, std::string> netOfPin;
  for (const auto& [name, pins] : design)
    for (const std::string& pin : pins) netOfPin[pin] = name;

  struct Former {
    std::string name;
    size_t pins;
  };
  std::map<std::string, Former> formerOf;  // by new name
  for (const auto& [name, pins] : board) {
    std::map<std::string, size_t> shares;
    size_t pinsNow = 0;
    for (const std::string& pin : pins)
      if (const auto now = netOfPin.find(pin); now != netOfPin.end())
        ++shares[now->second], ++pinsNow;
    // One pin still in the design net of the same name is enough for a net to keep its name.
    if (shares.contains(name)) continue;
    for (const auto& [other, share] : shares) {
      // More than half of the pins that the design still knows must have gone to the other net,
      // and the board's net of that name must share no pin with the design's. Of 5 pins, 3 in X
      // and 2 in Y, X wins since 6 > 5.
      const bool goesOn =
          2 * share > pinsNow && countCommon(pinsOf(board, other), pinsOf(design, other)) == 0;
      // If several nets claim a name, the largest share gets it; on a tie the first by name does.
      if (goesOn && share > formerOf[other].pins) formerOf[other] = {name, share};
    }
  }

  std::map<std::string, std::string> names;
  for (const auto& [name, former] : formerOf)
    if (former.pins > 0) names[former.name] = name;
  exchangeWithEmptyNets(board, names);
  // Who gives a name away must have got another.
  while (std::erase_if(names, [&](const auto& renamed) {
    return board.contains(renamed.second) && !names.contains(renamed.second);
  })) {
  }
  return names;
}

void renameNets(const std::map<std::string, std::string>& names) {
  // All nets are looked up before any is stored. If A and B swap names, storing the first at once
  // would leave two nets called B when B is looked up.
  std::vector<std::pair<int, DbNet>> renamed;
  for (const auto& [before, now] : names) {
    const int id = NetFind(before.c_str());
    renamed.emplace_back(id, *NetGetPtr(id));
    renamed.back().second.name = NameCreate(now.c_str());
  }
  for (auto& [id, net] : renamed) NetPut(id, &net);
}

std::string offeredNetName(int number) { return kOffered + std::to_string(number); }

static bool isNumbered(const std::string& name, const std::string& word) {
  // The size test demands at least one digit: NET_12 passes, NET_ and NET_1A do not.
  return name.size() > word.size() && name.starts_with(word) &&
         name.find_first_not_of("0123456789", word.size()) == name.npos;
}

bool isOfferedNetName(const std::string& name) { return isNumbered(name, kOffered); }

bool isNetNameOfSchematic(const std::string& name) {
  return name.find("-(") != name.npos || isNumbered(name, "N-") || isNumbered(name, "N$");
}
