#include "zibdb/core/merge/renamed_parts.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/merge/passed_names.h"
#include "zibdb/database.h"
#include "zibdb/pin.h"
#include "zibdb/routed_copper.h"

namespace {

bool isMadeOnBoard(int component) { return CompGetPtr(component)->flags & kCompCopied; }

using PartsByName = std::map<std::string, int>;

/// Those that a schematic has, by what it calls them.
PartsByName partsByFirstName() {
  PartsByName parts;
  for (int id = 1; id <= boardHeader().componentCount; ++id)
    if (!isFreeVia(id) && !isMadeOnBoard(id)) parts[firstNameOf(id)] = id;
  return parts;
}

int find(const PartsByName& parts, const std::string& name) {
  const auto part = parts.find(name);
  return part != parts.end() ? part->second : 0;
}

/// Which part of the board is one of the file.
class Pairs {
 public:
  explicit Pairs(const CopiedBoard& file);

  int operator[](int position) const { return onBoard_[position]; }  ///< 0 none
  std::string nameOnBoard(const PartOfPin& part) const;
  int toldAfter(int position) const;
  const std::set<int>& leftOut() const { return leftOut_; }
  /// By parts of the board.
  const std::map<int, int32_t>& uids() const { return uids_; }

 private:
  template <class Find>
  void pair(Find find);
  int namesakeOf(const FilePart& part) const {
    return part.isOfSchematic ? ofSchematic(part.firstName) : 0;
  }
  bool isNewOnOneSide(int position) const;
  void leaveOut();
  int ofSchematic(const std::string& firstName) const { return find(partsOfSchematic_, firstName); }
  PartsByName fromOneNetlist() const;
  bool isNewOfSchematic(const FilePart& part) const {
    return part.isOfSchematic && !part.isVia && !file_.isOlderThanCopy(part.uid);
  }

  const CopiedBoard& file_;
  std::vector<int> onBoard_;  ///< by position in the file
  std::set<int> taken_;
  const PartsByName partsOfSchematic_ = partsByFirstName();  ///< those on the board
  const std::map<int, PassedName> passed_ = passedNames(file_);
  std::set<int> leftOut_;
  std::map<int, int32_t> uids_;
};

const std::string& toldNameOr(const ToldName& told, const std::string& name) {
  return told.times != 0 ? told.first : name;
}

bool isInNetsOf(const FilePart& part, int component) {
  return !part.nets.empty() && std::ranges::all_of(part.nets, [&](const auto& pin) {
    return isInNet(component, pin.first, pin.second);
  });
}

/// Each part of the board once. Two that were there before the copy are two, whatever their names.
template <class Find>
void Pairs::pair(Find find) {
  for (size_t i = 1; i < file_.parts.size(); ++i) {
    const FilePart& part = file_.parts[i];
    if (onBoard_[i] != 0 || part.isVia) continue;
    const int id = find(part);
    if (id == 0 || taken_.contains(id)) continue;
    const int32_t uid = CompGetPtr(id)->uid;
    if (uid != part.uid && file_.isOlderThanCopy(uid) && file_.isOlderThanCopy(part.uid)) continue;
    taken_.insert(onBoard_[i] = id);
  }
}

/// A netlist has brought it there, and the other side had it before.
bool Pairs::isNewOnOneSide(int position) const {
  const FilePart& part = file_.parts[position];
  const int id = onBoard_[position];
  if (id == 0 || isMadeOnBoard(id) || !part.isOfSchematic || partOfUid(part.uid) != 0) return false;
  return file_.isOlderThanCopy(part.uid) || file_.isOlderThanCopy(CompGetPtr(id)->uid);
}

/// Such parts are in their places where the names were told: those of the board stay there, and
/// those of the file come, but not to where another one stays.
void Pairs::leaveOut() {
  std::map<int, int> coming;  // positions by parts of the board
  for (int i = 1; i < std::ssize(onBoard_); ++i) {
    const int id = onBoard_[i];
    const auto passed = passed_.find(i);
    if (passed == passed_.end() && !isNewOnOneSide(i)) continue;
    const bool isToldByFile = passed != passed_.end()
                                  ? !passed->second.isToldByBoard
                                  : file_.parts[i].told.times >= toldNameOf(id).times;
    if (id != 0 && isToldByFile)
      coming[id] = i;
    else
      leftOut_.insert(i);
  }
  while (std::erase_if(coming, [&](const auto& part) {
    const int there = partOfUid(file_.parts[part.second].uid);
    const bool isTaken = there != 0 && !coming.contains(there);
    if (isTaken) leftOut_.insert(part.second);
    return isTaken;
  })) {
  }
  for (const auto& [id, position] : coming)
    if (passed_.contains(position)) uids_[id] = file_.parts[position].uid;
}

Pairs::Pairs(const CopiedBoard& file) : file_(file), onBoard_(file.parts.size()) {
  const auto byFirstName = [&](const FilePart& part) { return namesakeOf(part); };
  for (const auto& [position, name] : passed_)
    if (name.part != 0) taken_.insert(onBoard_[position] = name.part);
  pair([](const FilePart& part) { return partOfUid(part.uid); });
  pair([&, parts = fromOneNetlist()](const FilePart& part) {
    return isNewOfSchematic(part) ? find(parts, toldNameOr(part.told, part.firstName)) : 0;
  });
  pair(byFirstName);                // it came back, or both had it from a netlist
  pair([&](const FilePart& part) {  // both had it from a netlist, and the schematic has renamed it
    std::vector<int> alike;
    if (ofSchematic(part.firstName) == 0) return 0;  // nobody has taken its name
    for (const auto& [name, id] : partsOfSchematic_) {
      const bool areNew =
          !file.isOlderThanCopy(part.uid) && !file.isOlderThanCopy(CompGetPtr(id)->uid);
      if (!areNew || !part.isOfSchematic || taken_.contains(id) || !isInNetsOf(part, id)) continue;
      if (isInPlaceOf(part, id)) return id;
      alike.push_back(id);
    }
    return alike.size() == 1 ? alike.front() : 0;
  });
  pair([&](const FilePart& part) {  // made by hand, and a netlist has brought the other one
    const int id = part.isOfSchematic ? CompFind(part.name.c_str()) : ofSchematic(part.name);
    const bool isOther = id == 0 || isFreeVia(id) || part.isOfSchematic != isMadeOnBoard(id);
    if (isOther || !isInNetsOf(part, id)) return 0;
    return file.isOlderThanCopy(part.isOfSchematic ? part.uid : CompGetPtr(id)->uid) ? 0 : id;
  });
  leaveOut();
}

/// Both have got parts from the schematic since, and only one has told it of other names. These are
/// those of the board by their first names; none where the other one has got them by the new ones.
PartsByName Pairs::fromOneNetlist() const {
  PartsByName parts;
  for (const auto& [name, id] : partsOfSchematic_)
    if (!file_.isOlderThanCopy(CompGetPtr(id)->uid)) parts[toldNameOr(toldNameOf(id), name)] = id;
  int older = 0;
  for (size_t i = 1; i < file_.parts.size(); ++i) {
    const FilePart& part = file_.parts[i];
    if (onBoard_[i] != 0 || !isNewOfSchematic(part)) continue;
    const auto fits = [&](int id) {
      return id != 0 && !taken_.contains(id) && (part.nets.empty() || isInNetsOf(part, id));
    };
    older += fits(find(parts, toldNameOr(part.told, part.firstName)));
    older -= fits(ofSchematic(part.firstName));
  }
  return older > 0 ? parts : PartsByName();
}

/// The file may lack it, and only tells what it was called when its pin was swapped.
std::string Pairs::nameOnBoard(const PartOfPin& part) const {
  const int id = part.first != 0 ? partOfUid(part.first) : ofSchematic(part.second);
  return id != 0 ? NameStr(CompGetPtr(id)->name) : goneWith(part);
}

/// Above 0 when the file has told the schematic its name after the board, below 0 when before. Who
/// has got a name by a netlist may have gone on from there.
int Pairs::toldAfter(int position) const {
  const FilePart& part = file_.parts[position];
  const ToldName onBoard = toldNameOf(onBoard_[position]);
  const auto passed = passed_.find(position);
  if (passed != passed_.end() && part.told.times != 0 && onBoard.times != 0)
    return passed->second.isToldByBoard ? 1 : -1;
  return part.told.times - onBoard.times;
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

RenamedParts::RenamedParts(const CopiedBoard& file) {
  const Pairs pairs(file);
  const std::vector<FilePart>& parts = file.parts;
  leftOut = pairs.leftOut();
  for (const auto& [id, uid] : pairs.uids()) uids[NameStr(CompGetPtr(id)->name)] = uid;
  for (const PartOfPin& part : file.swapped) swapped[part] = pairs.nameOnBoard(part);
  std::map<std::string, int> positions;  // by the board's names
  for (int i = 1; i < std::ssize(parts); ++i) {
    const int id = pairs[i];
    const std::string name = id != 0 ? NameStr(CompGetPtr(id)->name) : parts[i].name;
    if (leftOut.contains(i)) {  // it stays as it is, but may have got another name
      if (name != parts[i].name && pairs.toldAfter(i) > 0) positions[name] = i;
      continue;
    }
    bool isRenamedInFile = false;  // and the schematic knows
    if (id != 0 && parts[i].isOfSchematic && !isMadeOnBoard(id)) {
      const std::string first = firstNameOf(id), &firstInFile = parts[i].firstName;
      const int more = pairs.toldAfter(i);
      const bool isToldInFile =
          more != 0 ? more > 0 : firstInFile == parts[i].name && first != name;
      if (first != firstInFile) told[i] = isToldInFile ? firstInFile : first;
      isRenamedInFile = more > 0 && first == name;
    }
    if (name == parts[i].name) continue;
    const bool isRenamedOnlyHere =
        parts[i].name == parts[i].firstName && !isMadeOnBoard(id) && !isRenamedInFile;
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
    if (!kept.contains(i) && !leftOut.contains(i)) taken.insert(parts[i].name);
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
    if (leftOut.contains(i)) continue;
    const std::string& name = parts[i].name;
    const int namesake = kept.contains(i) || names.contains(name) ? 0 : CompFind(name.c_str());
    if (namesake == 0 || parts[i].isVia || isFreeVia(namesake) || pairs[i] == namesake) continue;
    taken.insert(copies[i] = freeName(name, taken, nameCopy));
  }
}

std::string RenamedParts::onBoard(int position, const char* inFile) const {
  if (leftOut.contains(position)) return {};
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
