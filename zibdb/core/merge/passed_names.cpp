#include "zibdb/core/merge/passed_names.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <string>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/database.h"
#include "zibdb/latest.h"
#include "zibdb/pin.h"

namespace {

bool isSwapped(const FilePart& part, int component, int pin) {
  DbAttr half;
  return part.swappedPins.contains(pin) ||
         AttrGet(kAttrFormerName, kKindComponent, component, pin, &half) ||
         AttrGet(kAttrToldName, kKindComponent, component, pin, &half);
}

/// Of pins that have changed places, any may have it.
bool hasNetOfPin(const FilePart& part, int component, int pin, const std::string& net) {
  if (isInNet(component, pin, net)) return true;
  if (!isSwapped(part, component, pin)) return false;
  const auto hasNet = [&](int other) {
    return isInNet(component, other, net) && isSwapped(part, component, other);
  };
  return std::ranges::any_of(std::views::iota(1, part.pads + 1), hasNet);
}

/// A netlist gives a part its nets and its value.
constexpr int kOtherNet = 2;
/// A part that the board would get beside its own.
constexpr int kAlone = 2;

class PassedNames {
 public:
  explicit PassedNames(const CopiedBoard& file);

  std::map<int, PassedName> get() const;

 private:
  enum Reason { kNewOfThatName, kSameUid, kSameName };
  struct Link {
    int difference;
    bool isOpen;  ///< uid and name tell as much, and such a part leaves others the choice
    Reason reason;
    int position, id;
    auto operator<=>(const Link&) const = default;
  };
  using Links = std::vector<Link>;
  using Ids = std::map<int, int>;

  void link(int position, int same, int namesake);
  void take(int position, int id);
  void take(Links::const_iterator from, Links::const_iterator to);
  void findSameNets();
  std::set<int> groupOf(int position) const;
  int differenceOf(int position, int id) const;
  int timesTold(int position, int id) const {
    return file_.parts[position].told.times + toldNameOf(id).times;
  }

  const CopiedBoard& file_;
  std::vector<int> partsOfBoard_;  ///< those that the schematic has
  std::set<int> known_;            ///< those of the file, by position
  Ids byUid_, positionsByUid_;     ///< by position, and the other way
  Ids open_;                       ///< by position: namesakes that fit as well as those by uid
  Ids now_, positions_;            ///< as byUid_, by what they are
  Links links_;
};

template <class Key>
int find(const std::map<Key, int>& ids, const Key& key) {
  const auto id = ids.find(key);
  return id != ids.end() ? id->second : 0;
}

/// A person may have changed the value alone. But where the file has few parts, it may lack their
/// nets, and the one that a netlist has given the other value.
int PassedNames::differenceOf(int position, int id) const {
  if (id == 0) return kAlone;
  const FilePart& part = file_.parts[position];
  const auto others = std::ranges::count_if(
      part.nets, [&](const auto& pin) { return !hasNetOfPin(part, id, pin.first, pin.second); });
  const bool hasFewParts = std::ssize(file_.parts) * 2 < boardHeader().componentCount;
  const int otherValue = hasFewParts ? kOtherNet : kOtherNet / 2;
  const bool hasSameValue = part.value == NameStr(CompGetPtr(id)->value);
  return int(others) * kOtherNet + (hasSameValue ? 0 : otherValue);
}

PassedNames::PassedNames(const CopiedBoard& file) : file_(file) {
  std::map<std::string, int> names;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (!isFreeVia(id) && !(CompGetPtr(id)->flags & kCompCopied))
      partsOfBoard_.push_back(id), names[firstNameOf(id)] = id;
  for (int i = 1; i < std::ssize(file.parts); ++i) {
    const FilePart& part = file.parts[i];
    const int same = partOfUid(part.uid);
    if (!part.isOfSchematic || part.isVia || (same != 0 && CompGetPtr(same)->flags & kCompCopied))
      continue;
    known_.insert(i);
    const int namesake = find(names, part.firstName);
    const bool isPassedOn = namesake != 0 && namesake != same && timesTold(i, namesake) > 0 &&
                            part.pads == padCountOf(*CompGetPtr(namesake));
    link(i, same, isPassedOn ? namesake : 0);
  }
  std::ranges::sort(links_);
  const auto others = std::ranges::find_if(links_, &Link::difference);
  take(links_.begin(), others);
  findSameNets();
  take(others, links_.end());
}

/// With those that it may be by its uid and by its name; 0 none.
void PassedNames::link(int position, int same, int namesake) {
  const int ofUid = differenceOf(position, same), ofName = differenceOf(position, namesake);
  const bool isOpen = ofUid == 0 && ofName == 0;
  if (isOpen) open_[position] = namesake;
  if (same != 0) {
    byUid_[position] = same, positionsByUid_[same] = position;
    links_.push_back({ofUid, isOpen, kSameUid, position, same});
  }
  const Reason reason = same != 0 ? kSameName : kNewOfThatName;
  if (namesake != 0) links_.push_back({ofName, isOpen, reason, position, namesake});
}

void PassedNames::take(Links::const_iterator from, Links::const_iterator to) {
  for (; from != to; ++from) take(from->position, from->id);
}

/// An open one that could have been that by its uid is its namesake then, and so on.
void PassedNames::take(int position, int id) {
  while (id != 0 && !now_.contains(position) && !positions_.contains(id)) {
    now_[position] = id, positions_[id] = position;
    position = find(positionsByUid_, id), id = find(open_, position);
  }
}

/// Where names were told more than once, a part may have had the file's in between. A new one may
/// also be new in the schematic, beside others that are in the same nets.
void PassedNames::findSameNets() {
  for (const int i : known_) {
    const FilePart& part = file_.parts[i];
    if (now_.contains(i) || part.nets.empty()) continue;
    std::vector<int> alike;
    for (const int id : partsOfBoard_) {
      if (positions_.contains(id)) continue;
      const DbComp& there = *CompGetPtr(id);
      const bool fits = part.value == NameStr(there.value) && part.pads == padCountOf(there);
      if (fits && differenceOf(i, id) == 0) alike.push_back(id);
    }
    const auto isSame = [&](int id) {
      const bool isKnown = byUid_.contains(i) || positionsByUid_.contains(id);
      return timesTold(i, id) > 1 && (isKnown || alike.size() == 1);
    };
    const auto same = std::ranges::find_if(alike, isSame);
    if (same != alike.end()) take(i, *same);
  }
}

/// Those that can only change together: where one is another's, that one is a third one's.
std::set<int> PassedNames::groupOf(int position) const {
  std::set<int> group;
  for (std::vector<int> open{position}; !open.empty();) {
    const int i = open.back();
    open.pop_back();
    if (i == 0 || !group.insert(i).second) continue;
    for (const int id : {find(byUid_, i), find(now_, i)})
      open.push_back(find(positionsByUid_, id)), open.push_back(find(positions_, id));
  }
  return group;
}

/// One change by a person is no reason to take a part for another one.
std::map<int, PassedName> PassedNames::get() const {
  std::map<int, PassedName> others;
  std::set<int> seen;
  for (const int first : known_) {
    if (seen.contains(first)) continue;
    const std::set<int> group = groupOf(first);
    seen.insert(group.begin(), group.end());
    int gain = 0, toldByBoard = 0;
    for (const int i : group) {
      const int id = find(now_, i);
      gain += differenceOf(i, find(byUid_, i)) - differenceOf(i, id);
      toldByBoard += (id != 0 && toldNameOf(id).times != 0) - (file_.parts[i].told.times != 0);
    }
    if (gain <= 1) continue;
    for (const int i : group)
      if (find(now_, i) != find(byUid_, i)) others[i] = {find(now_, i), toldByBoard >= 0};
  }
  return others;
}

}  // namespace

std::map<int, PassedName> passedNames(const CopiedBoard& file) { return PassedNames(file).get(); }
