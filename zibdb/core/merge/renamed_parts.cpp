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
#include "zibdb/core/merge/way_to_board.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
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

Point placeOf(const DbComp& part) { return {part.x, part.y}; }

struct FilePart {
  std::string name, firstName;
  int32_t uid = 0;
  bool isOfSchematic = true, isVia = false;
  Point placeInFile = {}, place = {};    ///< the other one on the board
  std::map<int, std::string> nets = {};  ///< by pin, as the board calls them
  int onBoard = 0;                       ///< which it is there
};

struct FileParts {
  explicit FileParts(const char* path);

  std::vector<FilePart> parts = std::vector<FilePart>(1);  ///< by position
  std::set<PartOfPin> swapped;                             ///< those that its swapped pins name
  std::map<std::string, int> netIds;  ///< by their names there: which they are on the board, or 0
  WayToBoard way;
  bool isCopy = false;  ///< of this board, not another one

  std::string nameOnBoard(const PartOfPin& part) const;
  std::set<std::string> netsThatKeepNames() const;

 private:
  void read(const char* path);
  void pairOff();
  int ofSchematic(const std::string& firstName) const;
  void noteUid(int32_t uid, int (*findOnBoard)(int uid));
  void noteObstacle(const DbObs& drawn);
  bool isOlderThanCopy(int32_t uid) const { return uid >= lastBeforeCopy_; }

  int sameUids_ = 0, otherUids_ = 0;  ///< of nets and parts on the board
  int32_t lastBeforeCopy_ = std::numeric_limits<int32_t>::max();            ///< uids count down
  const std::map<std::string, int> partsOfSchematic_ = partsByFirstName();  ///< those on the board
};

int partOfUid(int32_t uid) {
  const int id = uid != 0 ? CompFindUID(uid) : 0;
  return id != 0 && !isFreeVia(id) ? id : 0;
}

bool isInPlaceOf(const FilePart& part, int component) {
  return isSamePlace(part.place, placeOf(*CompGetPtr(component)));
}

/// A board from elsewhere counts its uids alike, and they mean something else there.
bool isSame(const FilePart& part, int component) {
  return part.name == NameStr(CompGetPtr(component)->name) ||
         part.firstName == firstNameOf(component) || isInPlaceOf(part, component);
}

bool isInNetsOf(const FilePart& part, int component) {
  return !part.nets.empty() && std::ranges::all_of(part.nets, [&](const auto& pin) {
    const int net = netOfPad(component, pin.first);
    return net > 0 && pin.second == NameStr(NetGetPtr(net)->name);
  });
}

FileParts::FileParts(const char* path) {
  read(path);
  for (const FilePart& part : parts)
    if (const int id = part.isVia ? 0 : partOfUid(part.uid); id != 0)
      way.notePart(part.placeInFile, placeOf(*CompGetPtr(id)));
  const Point wayToBoard = way.get();
  for (FilePart& part : parts) part.place = moved(way.inUnitsOfBoard(part.placeInFile), wayToBoard);
  for (const FilePart& part : parts)
    if (const int id = part.isVia ? 0 : partOfUid(part.uid); id != 0)
      ++(isSame(part, id) ? sameUids_ : otherUids_);
  isCopy = sameUids_ > otherUids_;
  if (isCopy) pairOff();
}

/// Of a record to which a merge gives a new one: who shares it has it from before the copy.
void FileParts::noteUid(int32_t uid, int (*findOnBoard)(int uid)) {
  if (findOnBoard(uid) != 0) lastBeforeCopy_ = std::min(lastBeforeCopy_, uid);
}

void FileParts::noteObstacle(const DbObs& drawn) {
  noteUid(drawn.uid, ObsFindUID);
  const bool isOfBoard = drawn.owner == 0 && !(drawn.flags & kObsNotInExtents);
  if (const int id = isOfBoard ? ObsFindUID(drawn.uid) : 0; id != 0)
    way.noteDrawing(placeOf(drawn.corner[0]), placeOf(ObsGetPtr(id)->corner[0]));
}

void FileParts::read(const char* path) {
  std::vector<std::string> nets(1);  // by position
  BoardFile file(path);
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
    if (kind == kKindHeader) way.readHeader(file.header());
    if (kind == kKindComponent) {
      const auto& part = file.record<DbComp>();
      parts.push_back({file.name(0), file.name(0), part.uid, !(part.flags & kCompCopied),
                       isFreeVia(part), placeOf(part)});
    }
    if (kind == kKindConnection) {
      const auto& connection = file.record<DbConn>();
      eachEnd(connection, [&](Pin pad) {
        const size_t part = pad.component, net = connection.net;
        if (part < parts.size() && net < nets.size()) parts[part].nets[pad.pad] = nets[net];
      });
    }
    if (kind == kKindObstacle) noteObstacle(file.record<DbObs>());
    if (kind == kKindText) noteUid(file.record<DbText>().uid, TextFindUID);
    if (kind == kKindNet) {
      noteUid(file.record<DbNet>().uid, NetFindUID);
      const int net = NetFindUID(file.record<DbNet>().uid);
      netIds[file.name(0)] = net;
      nets.push_back(net != 0 ? NameStr(NetGetPtr(net)->name) : file.name(0));
      if (net != 0) ++(nets.back() == file.name(0) ? sameUids_ : otherUids_);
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

/// Each part of the board once. Two that were there before the copy are two, whatever their names.
void FileParts::pairOff() {
  std::set<int> taken;
  const auto pair = [&](auto find) {
    for (FilePart& part : parts) {
      if (part.onBoard != 0 || part.isVia) continue;
      const int id = find(part);
      if (id == 0 || taken.contains(id)) continue;
      const int32_t uid = CompGetPtr(id)->uid;
      if (uid != part.uid && isOlderThanCopy(uid) && isOlderThanCopy(part.uid)) continue;
      taken.insert(part.onBoard = id);
    }
  };
  pair([](const FilePart& part) { return partOfUid(part.uid); });
  pair([&](const FilePart& part) {  // it came back, or both had it from a netlist
    return part.isOfSchematic ? ofSchematic(part.firstName) : 0;
  });
  pair([&](const FilePart& part) {  // both had it from a netlist, and the schematic has renamed it
    std::vector<int> alike;
    if (ofSchematic(part.firstName) == 0) return 0;  // nobody has taken its name
    for (const auto& [name, id] : partsOfSchematic_) {
      const bool areNew = !isOlderThanCopy(part.uid) && !isOlderThanCopy(CompGetPtr(id)->uid);
      if (!areNew || !part.isOfSchematic || taken.contains(id) || !isInNetsOf(part, id)) continue;
      if (isInPlaceOf(part, id)) return id;
      alike.push_back(id);
    }
    return alike.size() == 1 ? alike.front() : 0;
  });
  pair([&](const FilePart& part) {  // made by hand, and a netlist has brought the other one
    const int id = part.isOfSchematic ? CompFind(part.name.c_str()) : ofSchematic(part.name);
    const bool isOther = id == 0 || isFreeVia(id) || part.isOfSchematic != isMadeOnBoard(id);
    if (isOther || !isInNetsOf(part, id)) return 0;
    return isOlderThanCopy(part.isOfSchematic ? part.uid : CompGetPtr(id)->uid) ? 0 : id;
  });
}

int FileParts::ofSchematic(const std::string& firstName) const {
  const auto part = partsOfSchematic_.find(firstName);
  return part != partsOfSchematic_.end() ? part->second : 0;
}

/// Those whose names the board has given to new nets since, and those that follow them, for it may
/// have given their own names on. Not where the file has a new net of such a name, too.
std::set<std::string> FileParts::netsThatKeepNames() const {
  std::set<std::string> kept;
  for (const auto& [net, id] : netIds) {
    const int namesake = id != 0 && ConnNetFirst(id) != 0 ? NetFind(net.c_str()) : 0;
    if (namesake == 0 || isOlderThanCopy(NetGetPtr(namesake)->uid)) continue;
    std::set<std::string> row;
    auto next = netIds.find(net);
    while (next != netIds.end() && next->second != 0 && row.insert(next->first).second)
      next = netIds.find(NameStr(NetGetPtr(next->second)->name));
    if (next == netIds.end()) kept.merge(row);
  }
  return kept;
}

/// The file may lack it, and only tells what it was called when its pin was swapped.
std::string FileParts::nameOnBoard(const PartOfPin& part) const {
  const int id = part.first != 0 ? partOfUid(part.first) : ofSchematic(part.second);
  return id != 0 ? NameStr(CompGetPtr(id)->name) : goneWith(part);
}

/// The next one that nobody has, neither on the board nor in the file.
std::string freeName(const std::string& name, const std::set<std::string>& taken,
                     void (*goOn)(char* name)) {
  char next[kMaxNameLength + 1];
  std::strcpy(next, name.c_str());
  while (CompFind(next) != 0 || taken.contains(next)) goOn(next);
  return next;
}

}  // namespace

std::string goneWith(const PartOfPin& part) {
  return '\t' + (part.first != 0 ? std::to_string(part.first) : part.second);
}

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
  isCopy = file.isCopy;
  if (!isCopy) return;  // only their names tell
  netsThatKeepNames = file.netsThatKeepNames();
  there = file.way.unlikeDatum();
  const std::vector<FilePart>& parts = file.parts;
  for (const PartOfPin& part : file.swapped) swapped[part] = file.nameOnBoard(part);
  std::map<std::string, int> positions;  // by the board's names
  for (int i = 1; i < std::ssize(parts); ++i) {
    const int id = parts[i].onBoard;
    const std::string name = id != 0 ? NameStr(CompGetPtr(id)->name) : parts[i].name;
    if (id != 0 && parts[i].isOfSchematic && !isMadeOnBoard(id)) {
      const std::string first = firstNameOf(id), &firstInFile = parts[i].firstName;
      const bool isToldInFile = firstInFile == parts[i].name && first != name;
      if (first != firstInFile) told[i] = isToldInFile ? firstInFile : first;
    }
    if (name == parts[i].name) continue;
    const bool isRenamedOnlyHere = parts[i].name == parts[i].firstName && !isMadeOnBoard(id);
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
    const std::string& inFile = parts[position].name;
    const bool isFree = !taken.contains(inFile) && names.contains(inFile);
    const std::string free = isFree ? inFile : freeName(inFile, taken, countOn);
    taken.insert(free);
    displaced.insert(name);
    names[std::exchange(name, free)] = free;
  }
  std::erase_if(kept, [&](const auto& part) { return part.second == parts[part.first].name; });

  for (int i = 1; i < std::ssize(parts); ++i) {
    const std::string& name = parts[i].name;
    const int namesake = kept.contains(i) || names.contains(name) ? 0 : CompFind(name.c_str());
    if (namesake == 0 || parts[i].isVia || isFreeVia(namesake) || parts[i].onBoard == namesake)
      continue;
    taken.insert(copies[i] = freeName(name, taken, nameCopy));
  }
}

std::string RenamedParts::onBoard(int position, const char* inFile) const {
  for (const std::map<int, std::string>* const others : {&kept, &copies})
    if (const auto name = others->find(position); name != others->end()) return name->second;
  return inFile;
}

int RenamedParts::partCalled(const std::string& name) const {
  const auto renamed =
      std::ranges::find_if(names, [&](const auto& part) { return part.second == name; });
  if (renamed != names.end()) return CompFind(renamed->first.c_str());
  return names.contains(name) ? 0 : CompFind(name.c_str());
}

std::string RenamedParts::ofSwappedPin(const PartOfPin& part) const {
  const auto name = swapped.find(part);
  return name != swapped.end() ? name->second : part.second;
}
