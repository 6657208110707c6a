#include "zibdb/core/merge/renamed_parts.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/name_table.h"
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
  const std::set<int>& leftOut() const { return leftOut_; }
  /// By parts of the board.
  const std::map<int, int32_t>& uids() const { return uids_; }

 private:
  template <class Find>
  void pair(Find find);
  int namesakeOf(const FilePart& part) const {
    return part.isOfSchematic ? ofSchematic(part.firstName) : 0;
  }
  bool lacksNewName(const FilePart& part, int same) const;
  bool goesByNames() const;
  bool isOtherOfThatName(const FilePart& part, int id) const;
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
  const bool goesByNames_ = goesByNames();
  std::set<int> leftOut_;
  std::map<int, int32_t> uids_;
};

const std::string& toldNameOr(const ToldName& told, const std::string& name) {
  return told.times != 0 ? told.first : name;
}

bool isInNet(int component, int pin, const std::string& name) {
  const int net = netOfPad(component, pin);
  return net > 0 && name == NameStr(NetGetPtr(net)->name);
}

bool isInNetsOf(const FilePart& part, int component) {
  return !part.nets.empty() && std::ranges::all_of(part.nets, [&](const auto& pin) {
    return isInNet(component, pin.first, pin.second);
  });
}

bool isSwapped(const FilePart& part, int component, int pin) {
  DbAttr half;
  return part.swappedPins.contains(pin) ||
         AttrGet(kAttrFormerName, kKindComponent, component, pin, &half) ||
         AttrGet(kAttrToldName, kKindComponent, component, pin, &half);
}

/// Pins that have changed places tell nothing.
bool isInSameNets(const FilePart& part, int component) {
  return component != 0 && std::ranges::all_of(part.nets, [&](const auto& pin) {
           return isInNet(component, pin.first, pin.second) ||
                  isSwapped(part, component, pin.first);
         });
}

bool hasSameValue(const FilePart& part, int component) {
  return component != 0 && part.value == NameStr(CompGetPtr(component)->value);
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
    if (!goesByNames_ && uid != part.uid && file_.isOlderThanCopy(uid) &&
        file_.isOlderThanCopy(part.uid))
      continue;
    taken_.insert(onBoard_[i] = id);
  }
}

/// Whether one side has told a name that no part had before, and the other one has none of it: a
/// netlist would have brought one.
bool Pairs::lacksNewName(const FilePart& part, int same) const {
  const bool isToldInFile = part.told.times > toldNameOf(same).times;
  const std::string name = isToldInFile ? part.firstName : firstNameOf(same);
  const auto inFile = [&](auto&& is) { return std::ranges::any_of(file_.parts, is); };
  if (isToldInFile)
    return ofSchematic(name) == 0 &&
           !inFile([&](const FilePart& other) { return other.told.first == name; });
  return !inFile([&](const FilePart& other) { return other.firstName == name; }) &&
         std::ranges::none_of(partsOfSchematic_, [&](const auto& other) {
           return toldNameOf(other.second).first == name;
         });
}

/// One side has told the schematic new names, and the other one has got its netlist. There the
/// parts that had these names before have got the nets with them.
bool Pairs::goesByNames() const {
  int byNames = 0;
  for (const FilePart& part : file_.parts) {
    const int same = part.isOfSchematic ? partOfUid(part.uid) : 0, namesake = namesakeOf(part);
    if (same == 0 || same == namesake || part.nets.empty()) continue;
    if (isMadeOnBoard(same) || toldNameOf(same).times == part.told.times) continue;
    const int nets = isInSameNets(part, namesake) - isInSameNets(part, same);
    if (lacksNewName(part, same))
      --byNames;
    else
      byNames += nets != 0 ? nets : hasSameValue(part, namesake) - hasSameValue(part, same);
  }
  return byNames > 0;
}

/// A netlist has given it the name, in the place of another one or as a new part.
bool Pairs::isOtherOfThatName(const FilePart& part, int id) const {
  const int there = partOfUid(part.uid);
  if (!part.isOfSchematic || part.isVia) return false;
  if (there != 0) return goesByNames_ && id != there;
  return id != 0 && !isMadeOnBoard(id) &&
         (file_.isOlderThanCopy(part.uid) || file_.isOlderThanCopy(CompGetPtr(id)->uid));
}

/// Such parts are in their places where the names were told: those of the board stay there, and
/// those of the file come, but not to where another one stays.
void Pairs::leaveOut() {
  std::map<int, int> coming;  // positions by parts of the board
  for (int i = 1; i < std::ssize(onBoard_); ++i) {
    const FilePart& part = file_.parts[i];
    const int id = onBoard_[i], there = partOfUid(part.uid);
    if (!isOtherOfThatName(part, id)) continue;
    const int more = part.told.times - toldNameOf(there != 0 ? there : id).times;
    const bool isToldByFile = there != 0 ? more > 0 : more >= 0;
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
  if (goesByNames_)
    for (const auto& [id, position] : coming) uids_[id] = file_.parts[position].uid;
}

Pairs::Pairs(const CopiedBoard& file) : file_(file), onBoard_(file.parts.size()) {
  const auto byFirstName = [&](const FilePart& part) { return namesakeOf(part); };
  if (goesByNames_) pair(byFirstName);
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
    if (leftOut.contains(i)) continue;
    const int id = pairs[i];
    const std::string name = id != 0 ? NameStr(CompGetPtr(id)->name) : parts[i].name;
    bool isRenamedInFile = false;  // and the schematic knows
    if (id != 0 && parts[i].isOfSchematic && !isMadeOnBoard(id)) {
      const std::string first = firstNameOf(id), &firstInFile = parts[i].firstName;
      const int more = parts[i].told.times - toldNameOf(id).times;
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
