#include "zibdb/core/merge/renamed_parts.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <utility>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/files/board_file.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"

namespace {

struct FilePart {
  std::string name, firstName;
  int32_t uid = 0;
  bool isOfSchematic = true;
};

struct FileParts {
  explicit FileParts(const char* path);

  std::vector<FilePart> parts = std::vector<FilePart>(1);  ///< by position
  /// Of the last net that both have. Uids count down, so whatever has a higher one was there before
  /// the file and the board went separate ways.
  int32_t uidOfLastNet = std::numeric_limits<int32_t>::max();
};

FileParts::FileParts(const char* path) {
  BoardFile file(path);
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
    if (kind == kKindComponent) {
      const auto& part = file.record<DbComp>();
      parts.push_back({file.name(0), file.name(0), part.uid, !(part.flags & kCompCopied)});
    }
    if (kind == kKindNet) {
      const int32_t uid = file.record<DbNet>().uid;
      const int net = uid != 0 ? NetFindUID(uid) : 0;
      if (net != 0 && std::string(NameStr(NetGetPtr(net)->name)) == file.name(0))
        uidOfLastNet = std::min(uidOfLastNet, uid);
    }
    if (kind != kKindAttribute) continue;
    const auto& former = file.record<DbAttr>();
    if (former.key == kAttrFormerName && former.majorKind == kKindComponent &&
        former.minorId == 0 && former.majorId > 0 && former.majorId < std::ssize(parts))
      parts[former.majorId].firstName = file.name(0);
  }
}

std::string firstNameOf(int component) {
  DbAttr former;
  const bool isRenamed = AttrGet(kAttrFormerName, kKindComponent, component, 0, &former);
  return NameStr(isRenamed ? former.name : CompGetPtr(component)->name);
}

/// The next one that nobody has, neither on the board nor in the file.
std::string freeName(const std::string& name, const std::set<std::string>& taken) {
  char next[kMaxNameLength + 1];
  std::strcpy(next, name.c_str());
  while (CompFind(next) != 0 || taken.contains(next)) countOn(next);
  return next;
}

}  // namespace

void countOn(char* name) {
  constexpr size_t kRoomForNumber = 8;
  if (std::strlen(name) == kMaxNameLength) name[kMaxNameLength - kRoomForNumber] = '\0';
  NameIncr(name, kMaxNameLength);
}

RenamedParts::RenamedParts(const char* path) {
  const FileParts file(path);
  const std::vector<FilePart>& parts = file.parts;
  std::map<std::string, int> positions;  // by the board's names
  for (int i = 1; i < std::ssize(parts); ++i) {
    const int id = parts[i].uid != 0 ? CompFindUID(parts[i].uid) : 0;
    if (id == 0 || isFreeVia(id)) continue;
    const std::string name = NameStr(CompGetPtr(id)->name);
    const bool isOfSchematic = parts[i].isOfSchematic || !(CompGetPtr(id)->flags & kCompCopied);
    const bool isSame =
        isOfSchematic ? firstNameOf(id) == parts[i].firstName : parts[i].uid > file.uidOfLastNet;
    if (name != parts[i].name && isSame) positions[name] = i;
  }
  // Whoever stays keeps its name from another, which then stays, too.
  for (bool goesOn = true; goesOn;) {
    goesOn = std::erase_if(positions, [&](const auto& part) {
      const std::string& wanted = parts[part.second].name;
      const bool isTaken = CompFind(wanted.c_str()) != 0 && !positions.contains(wanted);
      if (isTaken) kept[part.second] = part.first;
      return isTaken;
    });
  }
  for (const auto& [name, position] : positions) names[name] = parts[position].name;

  std::set<std::string> taken;  // by parts that have their names in the file
  for (int i = 1; i < std::ssize(parts); ++i)
    if (!kept.contains(i)) taken.insert(parts[i].name);
  for (auto& [position, name] : kept) {
    if (!taken.contains(name)) continue;
    const std::string free = freeName(parts[position].name, taken);
    taken.insert(free);
    displaced.insert(name);
    names[std::exchange(name, free)] = free;
  }
}
