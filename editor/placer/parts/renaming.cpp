// New reference names in reading order.
//
// The components of one prefix are cut into strips about as wide as they are. The strips follow
// each other in the secondary direction, the components of a strip in the primary one. The bottom
// side comes after the top, and is read as one sees it from below.
#include <algorithm>
#include <map>
#include <string>
#include <tuple>
#include <unordered_map>

#include "editor/edits/names.h"
#include "editor/placer/parts/footprint_class.h"
#include "editor/placer/parts/former_names.h"
#include "editor/placer/phases.h"
#include "editor/placer/room/outline.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

struct Member {
  int id;
  int number;
  Extents box;
  bool isOnBottom;
};

struct Group {
  std::vector<Member> renumbered;
  int size = 0;  ///< with those that keep their numbers
  // New numbers start above this one, so they cannot meet a kept number of the same prefix.
  int highestKept = 0;
};

bool isAlongX(int direction) { return direction & (kRenameLeftwards | kRenameRightwards); }

/// 1 when it runs with its axis, -1 when against it.
int senseOf(int direction, bool isOnBottom) {
  // Seen from below, left and right change places: rightwards on the bottom side gives -1,
  // leftwards gives 1. Up and down are the same on both sides.
  const bool runsBack = direction & (kRenameDownwards | kRenameLeftwards);
  return runsBack != (isOnBottom && isAlongX(direction)) ? -1 : 1;
}

/// "R12" is "R" and 12.
std::pair<std::string, int> parseName(const std::string& name) {
  constexpr int kHighestNumber = 30000;
  // For a name of digits only, find_last_not_of gives npos, and adding 1 wraps to 0: "12" has an
  // empty prefix. A name without digits at its end has number 0. The cap keeps a long run of
  // digits from overflowing.
  const size_t digits = name.find_last_not_of("0123456789") + 1;
  int number = 0;
  for (const char digit : name.substr(digits))
    number = std::min(10 * number + (digit - '0'), kHighestNumber);
  return {name.substr(0, digits), number};
}

std::string nameOf(int component) { return NameStr(latestComp(component).name); }

/// The component's own copy of its footprint is named after it.
void renameComp(int id, const std::string& name) {
  if (name == nameOf(id) || name.size() > kMaxNameLength) return;
  DbComp component = latestComp(id);
  // Has to come before the new name is stored, while the component still bears the old one.
  if (!(component.flags & kCompCopied)) putFormerName(formerName(id, 0), id, 0);
  component.name = NameCreate(name.c_str());
  putInEdit(kKindComponent, id, &component, 0);

  if (component.footprint == 0) return;
  const ScratchSym footprint, original;
  AltGet(kKindFootprint, component.footprint, footprint.get());
  // Only a copy has a valid original; a shared footprint keeps its name.
  if (!KindIdValid(kKindFootprint, footprint->original)) return;
  SymGetHeader(footprint->original, original.get());
  // For original "DIP14" and component "U3" the copy becomes "DIP14_U3".
  const std::string copyName = NameStr(original->name) + ("_" + name);
  footprint->name = edits::createName(copyName);
  putInEdit(kKindFootprint, component.footprint, footprint.get(), 0);
}

void sortForReading(Group& group, int primary, int secondary) {
  constexpr int64_t kMostStrips = 1250;
  const auto lengthOf = isAlongX(secondary) ? widthOf : heightOf;
  const auto along = [](int direction, Point p) {
    return int64_t{isAlongX(direction) ? p.x : p.y};
  };
  Extents all;
  int64_t sum = 0;
  for (const Member& member : group.renumbered) {
    all.add({member.box.xMin, member.box.yMin});
    all.add({member.box.xMax, member.box.yMax});
    sum += lengthOf(member.box);
  }
  // The second term keeps the width above zero and the strips to about kMostStrips. When 10
  // components of 400 each spread over 10000, it gives 9, so the average of 400 holds, and a
  // centre at 950 lies in strip 2.
  const int64_t stripWidth = std::max(sum / group.size, lengthOf(all) / kMostStrips + 1);
  std::ranges::stable_sort(group.renumbered, {}, [&](const Member& member) {
    const Point centre = centreOf(member.box);
    const int64_t across = along(secondary, centre) - along(secondary, {all.xMin, all.yMin});
    const int sense = senseOf(secondary, member.isOnBottom);
    // Compared from left to right: top side before bottom, then the strip, then the place along
    // it. The exact place across the strip and the old number only settle ties.
    return std::tuple{member.isOnBottom, sense * (across / stripWidth),
                      senseOf(primary, member.isOnBottom) * along(primary, centre), sense * across,
                      member.number};
  });
}

void renameGroup(const std::string& prefix, Group& group, int primary, int secondary) {
  if (group.renumbered.empty()) return;
  sortForReading(group, primary, secondary);
  int number = group.highestKept;
  for (const Member& member : group.renumbered) {
    // The number advances even when the member already has it and keeps its name. With 12 as the
    // highest kept, the members get 13, 14 and so on.
    if (++number != member.number) renameComp(member.id, prefix + std::to_string(number));
  }
}

/// Of two with one name, the first counts its number up until nobody else has it.
void uniqueCompNames() {
  std::unordered_map<std::string, int> bearers;
  for (int id = 1; id <= boardHeader().componentCount; ++id) ++bearers[nameOf(id)];
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const std::string name = nameOf(id);
    if (bearers[name] < 2 || name.empty()) continue;
    // Takes this component out of the count, so the last bearer finds itself alone and keeps the
    // name. Of three called "C5", the first two are counted up.
    --bearers[name];
    char next[kMaxNameLength + 1] = {};
    // copy() writes no terminator; the zeros that the buffer starts with supply it.
    name.copy(next, kMaxNameLength);
    for (int tries = 0; tries <= kMaxComponents && bearers[next] > 0; ++tries)
      NameIncr(next, kMaxNameLength);
    ++bearers[next];
    renameComp(id, next);
  }
}

bool hasNewNames() {
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (latestComp(id).name != CompGetPtr(id)->name) return true;
  return false;
}

bool isDirection(int code) {
  return code == kRenameUpwards || code == kRenameDownwards || code == kRenameLeftwards ||
         code == kRenameRightwards;
}

}  // namespace

void RenameComponents(int primaryDir, int secondaryDir, const Selection& selection) {
  // A valid direction is exactly one of the four flags. If either is not, both are replaced,
  // giving rows from left to right, read from the top down.
  if (!isDirection(primaryDir) || !isDirection(secondaryDir)) {
    primaryDir = kRenameRightwards;
    secondaryDir = kRenameDownwards;
  }
  std::map<std::string, Group> groups;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = latestComp(id);
    const auto [prefix, number] = parseName(nameOf(id));
    // Names without a prefix, such as "12", are not numbered.
    if (prefix.empty()) continue;
    Group& group = groups[prefix];
    ++group.size;
    // Free vias, test points, marked components and those not selected keep their numbers, but
    // still count towards the group's size and its highest number.
    if (component.freeVia & kFreeViaOrTestPoint || component.flags & kCompMark2 ||
        !isSelected(selection, id)) {
      group.highestKept = std::max(group.highestKept, number);
    } else {
      group.renumbered.push_back(
          {id, number, boxOf(component), padLayersOf(component.footprint).isOnBottom()});
    }
  }

  EditLevel step;
  for (auto& [prefix, group] : groups) renameGroup(prefix, group, primaryDir, secondaryDir);
  uniqueCompNames();
  // Asked before the level is kept, while the edited names can still be told from those on the
  // board.
  const bool isChanged = hasNewNames();
  step.keep();
  // Sorting changes the ids, so it comes last, when no id gathered above is needed any more.
  if (isChanged) CompSort(0);
}
