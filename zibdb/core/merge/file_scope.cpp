#include "zibdb/core/merge/file_scope.h"

#include <cstdlib>

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/database.h"
#include "zibdb/files.h"
#include "zibdb/latest.h"
#include "zibdb/pin.h"
#include "zibdb/properties.h"

namespace {

/// How many footprints and mirrored padstacks a board gets with the components of a file. Every
/// component but a free via gets a copy of its footprint; the copies that the file has go back to
/// their originals.
class ComponentNeeds {
 public:
  void note(int kind, const BoardFile& file) {
    if (kind == kKindFootprint) noteFootprint(file.record<DbSym>(), file.contents().padCount);
    if (kind == kKindComponent) noteComponent(file.record<DbComp>());
  }
  int footprints() const { return footprints_; }
  int mirroredPadstacks() const { return int(mirrored_.size()); }

 private:
  void noteFootprint(const DbSym& footprint, const std::vector<int16_t>& padCounts) {
    const size_t original = footprint.original;
    const bool goesBack =
        original > 0 && original < padCounts.size() && padCounts[original] == footprint.padCount;
    if (!goesBack) footprints_++;
    std::set<int>& used = padstacksOf_.emplace_back();
    for (int i = 1; i <= footprint.padCount; i++) used.insert(footprint.pad[i].padstack);
  }
  void noteComponent(const DbComp& component) {
    if (component.footprint == 0 || isFreeVia(component)) return;
    footprints_++;
    const std::set<int>& padstacks = padstacksOf_[component.footprint];
    if (component.flags & kCompBottom) mirrored_.insert(padstacks.begin(), padstacks.end());
  }

  int footprints_ = 0;
  std::vector<std::set<int>> padstacksOf_{1};  ///< by footprint
  std::set<int> mirrored_;
};

void checkRoom(const FileContents& contents, const ComponentNeeds& needs, int flags) {
  const auto require = [=](int flag, int kind, int more) {
    if (flags & flag && recordCount(kind) + more > recordLimit(kind))
      throw BadFile{texts::file_faults::kNoRoomInBoard};
  };
  require(kLoadPadstacks, kKindPadstack, contents.count[kKindPadstack] + needs.mirroredPadstacks());
  require(kLoadComponents, kKindFootprint,
          needs.footprints() + int(componentsWithoutOwnFootprint().size()));
  for (const int kind : {kKindPackage, kKindComponent})
    require(kLoadComponents, kind, contents.count[kind]);
  for (const int kind : {kKindNet, kKindConnection}) require(kLoadNets, kind, contents.count[kind]);
  require(kLoadObstacles, kKindObstacle, contents.count[kKindObstacle]);
  require(kLoadTexts, kKindText, contents.count[kKindText]);
}

void checkUnits(const dbView& version) {
  const dbView& h = activeDb->header;
  const double factor = h.baseUnitInches / version.baseUnitInches;
  if (h.resolution * factor < 1) throw BadFile{texts::file_faults::kUnitsTooLarge};
  for (const int side : {int{h.xMin}, int{h.yMin}, int{h.xMax}, int{h.yMax}})
    if (std::abs(side) != kNoCoordinate && std::abs(side * factor) > kFarthest)
      throw BadFile{texts::file_faults::kUnitsTooSmall};
}

}  // namespace

std::string pinOf(const std::string& part, int pin) { return part + "\n" + std::to_string(pin); }
std::string partOfPin(const std::string& pin) { return pin.substr(0, pin.find('\n')); }
int numberOfPin(const std::string& pin) { return std::stoi(pin.substr(pin.find('\n'))); }

FileScope::FileScope(const char* path, int flags) : file_(path) {
  if (!activeDb || !activeDb->header.loaded) throw BadFile{texts::file_faults::kNoBoardToMergeInto};
  if (updatesBoard(flags)) noteCopy(CopiedBoard(file()));
  BoardFile file = file_.again();
  ComponentNeeds needs;
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next())
    needs.note(kind, file), note(kind, file);
  if (file.hasHeader()) version_ = file.header();
  checkRoom(file.contents(), needs, flags);
  padCounts_ = file.contents().padCount;
  if (flags & kLoadTechnology && file.hasHeader()) checkUnits(version_);
}

void FileScope::noteCopy(const CopiedBoard& file) {
  isCopy_ = file.isCopy;
  if (!isCopy_) return;  // only their names tell
  there_ = file.way.unlikeDatum();
  renamed_ = RenamedParts(file);
  for (const FileNet& net : file.nets)
    if (net.onBoard != 0)
      netsOfBoard_[NameStr(NetGetPtr(net.onBoard)->name)] = net.name;
    else if (isOfferedNetName(net.name) && file.isMadeTwice(net))
      offeredTwice_.insert(net.name);
  for (int i = 1; i < std::ssize(file.parts); i++)
    if (file.isBrought(file.parts[i]))
      broughtParts_.insert(renamed_.onBoard(i, file.parts[i].name.c_str()));
}

std::set<std::string> FileScope::parts() const {
  std::set<std::string> parts = partNames();
  for (const std::string& misfit : misfits_) parts.erase(misfit);
  return parts;
}

void FileScope::notePart(const BoardFile& file) {
  const auto& part = file.record<DbComp>();
  const std::string name = renamed_.onBoard(int(parts_.size()), file.name(0));
  parts_.push_back(isFreeVia(part) ? "" : name);
  if (part.uid != 0) partsByUid_[part.uid] = parts_.back();
  const int onBoard = isFreeVia(part) ? 0 : renamed_.partCalled(name);
  const size_t footprint = part.footprint;
  const std::vector<int16_t>& padCounts = file.contents().padCount;
  const int pads = footprint < padCounts.size() ? padCounts[footprint] : 0;
  if (onBoard != 0 && padCountOf(*CompGetPtr(onBoard)) != pads) misfits_.insert(name);
}

void FileScope::note(int kind, const BoardFile& file) {
  if (kind == kKindComponent) notePart(file);
  if (kind == kKindNet) nets_.push_back(file.name(0));
  if (kind == kKindConnection) notePins(file.record<DbConn>());
  if (kind != kKindAttribute) return;
  const auto& field = file.record<DbAttr>();
  if (field.key == kAttrPartField && field.majorKind == kKindComponent)
    fields_[{field.majorId, field.minorId}] = file.name(0);
  if (field.majorKind == kKindComponent && field.minorId != 0) noteFormerPin(field, file.name(0));
}

void FileScope::notePins(const DbConn& connection) {
  const size_t net = connection.net;
  if (connection.net <= 0 || net >= nets_.size()) return;
  for (const auto& [part, pin] : {std::pair{connection.fromComp, connection.fromPin},
                                  std::pair{connection.toComp, connection.toPin}})
    if (part > 0 && size_t(part) < parts_.size() && !parts_[part].empty() &&
        !misfits_.contains(parts_[part]))
      pins_[nets_[net]].insert(pinOf(parts_[part], pin));
}

void FileScope::noteFormerPin(const DbAttr& former, const std::string& name) {
  if (former.key != kAttrFormerName && former.key != kAttrToldName) return;
  if (former.majorId <= 0 || former.majorId >= std::ssize(parts_)) return;
  if (parts_[former.majorId].empty()) return;
  if (misfits_.contains(parts_[former.majorId])) return;
  const std::string pin = pinOf(parts_[former.majorId], former.minorId);
  const std::string part = partOfUid(former.word);
  const std::string first =
      pinOf(part.empty() ? renamed_.ofSwappedPin({former.word, name}) : part, former.value);
  if (former.key == kAttrToldName)
    toldPins_[pin] = {first, former.extra};
  else
    formerPins_[pin] = first;
}

std::string FileScope::partOfUid(int32_t uidInFile) const {
  const auto part = partsByUid_.find(uidInFile);
  return uidInFile != 0 && part != partsByUid_.end() ? part->second : "";
}

std::string FileScope::netInFile(const std::string& net) const {
  const auto inFile = netsOfBoard_.find(net);
  return inFile != netsOfBoard_.end() ? inFile->second : net;
}

int FileScope::fieldOf(int position, const char* property) const {
  const auto text = fields_.find({position, SymAttrInt(property)});
  return text != fields_.end() ? NameCreate(text->second.c_str()) : 0;
}
