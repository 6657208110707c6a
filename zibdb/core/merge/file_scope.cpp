#include "zibdb/core/merge/file_scope.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/base.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/database/header.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/files.h"
#include "zibdb/latest.h"
#include "zibdb/pin.h"
#include "zibdb/properties.h"
#include "zibdb/tools.h"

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

/// One that tells of no save comes from another program or a former version. Opened and saved, it
/// does, and its parts have all that the suite gives them.
static BoardFile fileToMerge(const char* path, int flags) {
  BoardFile file(path);
  SaveHistory history;
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next())
    if (kind == kKindUnknown) readSaveHistory(file.record<DbUnknown>(), history);
  if (file.isOld())
    UWarning(LangStr(texts::database::kWarningTitle), LangStr(texts::merged_layers::kOlderFile));
  const bool bringsParts = flags & kLoadComponents && file.position(kKindComponent) > 0;
  return bringsParts && history.saves.empty() ? openedAndSaved(path) : file.again();
}

FileScope::FileScope(const char* path, int flags) : file_(fileToMerge(path, flags)) {
  if (!activeDb || !activeDb->header.loaded) throw BadFile{texts::file_faults::kNoBoardToMergeInto};
  BoardFile file = file_.again();
  ComponentNeeds needs;
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next())
    needs.note(kind, file), note(kind, file);
  if (file.hasHeader()) version_ = file.header();
  checkRoom(file.contents(), needs, flags);
  padCounts_ = file.contents().padCount;
  if (flags & kLoadTechnology && file.hasHeader()) checkUnits(version_);
  isCopy_ = updatesBoard(flags) && std::ranges::any_of(saves_.saves, [](int32_t save) {
              return activeDb->saves.knows(save);
            });
}

void FileScope::note(int kind, const BoardFile& file) {
  if (kind == kKindComponent) {
    const auto& part = file.record<DbComp>();
    parts_.push_back({file.name(0),
                      file.name(0),
                      part.uid,
                      {part.x, part.y},
                      isFreeVia(part),
                      !(part.flags & kCompCopied),
                      file.contents().padsOfComponent(file.position(kKindComponent))});
  }
  if (kind == kKindNet) nets_.push_back({file.name(0), file.record<DbNet>().uid});
  if (kind == kKindConnection)
    eachEnd(file.record<DbConn>(), [&](Pin pin) {
      if (size_t(pin.component) < parts_.size())
        parts_[pin.component].nets[pin.pad] = file.record<DbConn>().net;
    });
  if (kind == kKindObstacle)
    if (const auto& drawn = file.record<DbObs>();
        drawn.owner == 0 && !(drawn.flags & kObsNotInExtents) && drawn.uid != 0)
      drawings_[drawn.uid] = placeOf(drawn.corner[0]);
  if (kind == kKindAttribute) noteAttribute(file.record<DbAttr>(), file.name(0));
  if (kind == kKindUnknown) readSaveHistory(file.record<DbUnknown>(), saves_);
}

void FileScope::noteAttribute(const DbAttr& attribute, const std::string& name) {
  if (attribute.majorKind != kKindComponent) return;
  if (attribute.key == kAttrPartField) fields_[{attribute.majorId, attribute.minorId}] = name;
  if (attribute.majorId <= 0 || attribute.majorId >= std::ssize(parts_) || attribute.minorId != 0)
    return;
  if (attribute.key == kAttrFormerName) parts_[attribute.majorId].firstName = name;
  if (attribute.key == kAttrToldName) parts_[attribute.majorId].timesTold = attribute.extra;
}

int FileScope::fieldOf(int position, const char* property) const {
  const auto text = fields_.find({position, SymAttrInt(property)});
  return text != fields_.end() ? NameCreate(text->second.c_str()) : 0;
}
