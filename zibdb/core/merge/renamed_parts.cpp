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
#include "zibdb/core/merge/rounding.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace {

std::string firstNameOf(int component) {
  DbAttr former;
  const bool isRenamed = AttrGet(kAttrFormerName, kKindComponent, component, 0, &former);
  return NameStr(isRenamed ? former.name : CompGetPtr(component)->name);
}

bool isMadeOnBoard(int component) { return CompGetPtr(component)->flags & kCompCopied; }

std::map<std::string, int> partsByFirstName() {
  std::map<std::string, int> parts;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (!isFreeVia(id) && !isMadeOnBoard(id)) parts[firstNameOf(id)] = id;
  return parts;
}

/// From the datum, in the units of the board that is open.
Point placeOf(const DbComp& part, const dbView& header) {
  const double unit = header.baseUnitInches / boardHeader().baseUnitInches;
  const Point at = wayBetween({header.datumX, header.datumY}, {part.x, part.y});
  return {rounded(at.x * unit), rounded(at.y * unit)};
}

bool isAt(Point place, int component) {
  return isSamePlace(place, placeOf(*CompGetPtr(component), boardHeader()));
}

struct FilePart {
  std::string name, firstName;
  int32_t uid = 0;
  bool isOfSchematic = true, isVia = false;
  Point place = {};
  std::set<std::string> nets = {};
};

struct FileParts {
  explicit FileParts(const char* path);

  bool isCopy() const { return lastInBoth != kNothing; }  ///< of this board, not another one
  /// The lowest uid of parts that are none which a merge has made of this one.
  int32_t lastBefore(const FilePart& part) const { return std::min(lastInBoth, part.uid); }
  int counterpartOf(const FilePart& part) const;
  int broughtBefore(const FilePart& part) const;
  int partOfPin(const PartOfPin& part) const;
  bool isOther(const FilePart& part, int component) const;
  std::string nameOfCopy(const FilePart& part, const std::set<std::string>& taken) const;

  static constexpr int32_t kNothing = std::numeric_limits<int32_t>::max();
  std::vector<FilePart> parts = std::vector<FilePart>(1);  ///< by position
  std::map<std::string, Point> places;                     ///< by name
  std::set<PartOfPin> swapped;                             ///< those that its swapped pins name
  /// Of the last thing that both have. Uids count down, so whatever has a higher one was there
  /// before the file and the board went separate ways.
  int32_t lastInBoth = kNothing;
  const std::map<std::string, int> partsOfSchematic = partsByFirstName();  ///< those on the board
};

/// A uid alone says little: both may have given it since. Nor does the datum, where copies begin.
bool isInItsPlace(const FilePart& part) {
  const int id = part.uid != 0 ? CompFindUID(part.uid) : 0;
  return id != 0 && part.place != Point{} && isAt(part.place, id);
}

/// Both have some, and none is the same.
bool hasOtherNets(const FilePart& part, int component) {
  bool hasNets = false;
  for (int pin = 1; pin <= padCountOf(*CompGetPtr(component)); ++pin) {
    const int net = netOfPad(component, pin);
    if (net > 0 && part.nets.contains(NameStr(NetGetPtr(net)->name))) return false;
    hasNets |= net > 0;
  }
  return hasNets && !part.nets.empty();
}

FileParts::FileParts(const char* path) {
  std::vector<std::string> nets(1);  // by position
  BoardFile file(path);
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
    if (kind == kKindComponent) {
      const auto& part = file.record<DbComp>();
      parts.push_back({file.name(0), file.name(0), part.uid, !(part.flags & kCompCopied),
                       isFreeVia(part), placeOf(part, file.header())});
      places[file.name(0)] = parts.back().place;
      if (isInItsPlace(parts.back())) lastInBoth = std::min(lastInBoth, part.uid);
    }
    if (kind == kKindConnection) {
      const auto& connection = file.record<DbConn>();
      eachEnd(connection, [&](Pin pad) {
        const size_t part = pad.component, net = connection.net;
        if (part < parts.size() && net < nets.size()) parts[part].nets.insert(nets[net]);
      });
    }
    if (kind == kKindNet) {
      nets.push_back(file.name(0));
      const int32_t uid = file.record<DbNet>().uid;
      const int net = uid != 0 ? NetFindUID(uid) : 0;
      if (net != 0 && std::string(NameStr(NetGetPtr(net)->name)) == file.name(0))
        lastInBoth = std::min(lastInBoth, uid);
    }
    if (kind != kKindAttribute) continue;
    const auto& former = file.record<DbAttr>();
    if (former.key != kAttrFormerName || former.majorKind != kKindComponent) continue;
    if (former.minorId != 0)
      swapped.insert({former.word, file.name(0)});
    else if (former.majorId > 0 && former.majorId < std::ssize(parts))
      parts[former.majorId].firstName = file.name(0);
  }
}

/// What it is on the board, whatever its name is here and there. 0 when only that can tell.
int FileParts::counterpartOf(const FilePart& part) const {
  const int id = part.uid != 0 ? CompFindUID(part.uid) : 0;
  if (id != 0 && !isFreeVia(id)) {
    const bool isOfSchematic = part.isOfSchematic || !isMadeOnBoard(id);
    if (isOfSchematic ? firstNameOf(id) == part.firstName : part.uid >= lastInBoth) return id;
  }
  // One that came back, or that both had from a netlist, has another uid.
  const auto same = partsOfSchematic.find(part.firstName);
  const bool hasOne = part.isOfSchematic && isCopy() && same != partsOfSchematic.end();
  return hasOne ? same->second : broughtBefore(part);
}

/// What an earlier merge has made of it and nobody has moved. It may have got another name since.
int FileParts::broughtBefore(const FilePart& part) const {
  if (part.isOfSchematic || part.isVia || !isCopy() || part.place == Point{}) return 0;
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (isFreeVia(id) || !isMadeOnBoard(id) || CompGetPtr(id)->uid >= lastBefore(part)) continue;
    const std::string name = NameStr(CompGetPtr(id)->name);
    const auto namesake = places.find(name);  // it may lie on this one, as on two sides
    const bool isFree =
        name == part.name || namesake == places.end() || namesake->second != part.place;
    if (isFree && isAt(part.place, id) && !hasOtherNets(part, id)) return id;
  }
  return 0;
}

/// The file may lack it, and only tells what it was called when its pin was swapped.
int FileParts::partOfPin(const PartOfPin& part) const {
  const auto& [uid, name] = part;
  const int id = uid != 0 && uid >= lastInBoth ? CompFindUID(uid) : 0;
  return id != 0 ? id : counterpartOf({name, name, uid});
}

/// Whether the board's part of that name is another one: one of them was renamed, or somebody made
/// one where the other was not known. What a merge has brought is younger than both.
bool FileParts::isOther(const FilePart& part, int component) const {
  const int32_t uid = CompGetPtr(component)->uid;
  if (!isCopy() || counterpartOf(part) == component) return false;
  // The next part that somebody makes has it in the copy and on the board; what a merge brings has
  // another one.
  if (part.uid == uid)
    return !part.isOfSchematic && isMadeOnBoard(component) && hasOtherNets(part, component);
  if (part.firstName != part.name || firstNameOf(component) != part.name) return true;
  if (!isMadeOnBoard(component)) return !part.isOfSchematic && uid >= lastInBoth;
  if (part.uid >= lastInBoth) return true;
  const bool isElsewhere = !isAt(part.place, component) && hasOtherNets(part, component);
  return !part.isOfSchematic && (uid >= lastBefore(part) || isElsewhere);
}

/// That of the copy which an earlier merge has made, if there is one.
std::string FileParts::nameOfCopy(const FilePart& part, const std::set<std::string>& taken) const {
  char next[kMaxNameLength + 1];
  std::strcpy(next, part.name.c_str());
  const auto isCopy = [&](int id) {
    return !part.isOfSchematic && isMadeOnBoard(id) && CompGetPtr(id)->uid < lastBefore(part);
  };
  do nameCopy(next);
  while (taken.contains(next) || (CompFind(next) != 0 && !isCopy(CompFind(next))));
  return next;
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

void nameCopy(char* name) {
  constexpr char kSuffix[] = "000";
  if (std::strlen(name) + std::strlen(kSuffix) <= kMaxNameLength)
    std::strcat(name, kSuffix);
  else
    countOn(name);
}

RenamedParts::RenamedParts(const char* path) {
  const FileParts file(path);
  const std::vector<FilePart>& parts = file.parts;
  for (const PartOfPin& part : file.swapped) {
    const int id = file.partOfPin(part);
    if (file.isCopy()) swapped[part] = id != 0 ? NameStr(CompGetPtr(id)->name) : "";
  }
  std::map<std::string, int> positions;  // by the board's names
  for (int i = 1; i < std::ssize(parts); ++i) {
    const int id = file.counterpartOf(parts[i]);
    const std::string name = id != 0 ? NameStr(CompGetPtr(id)->name) : parts[i].name;
    if (name == parts[i].name) continue;
    const std::string& first = parts[i].firstName;
    const bool isRenamedOnlyHere = parts[i].name == first && firstNameOf(id) == first;
    if (isRenamedOnlyHere)
      kept[i] = name;
    else
      positions[name] = i;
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

  for (int i = 1; i < std::ssize(parts); ++i) {
    const std::string& name = parts[i].name;
    const int namesake = kept.contains(i) || names.contains(name) ? 0 : CompFind(name.c_str());
    if (namesake == 0 || isFreeVia(namesake) || !file.isOther(parts[i], namesake)) continue;
    taken.insert(copies[i] = file.nameOfCopy(parts[i], taken));
  }
}

std::string RenamedParts::onBoard(int position, const char* inFile) const {
  for (const std::map<int, std::string>* const others : {&kept, &copies})
    if (const auto name = others->find(position); name != others->end()) return name->second;
  return inFile;
}

std::string RenamedParts::ofSwappedPin(const PartOfPin& part) const {
  const auto name = swapped.find(part);
  return name != swapped.end() ? name->second : part.second;
}
