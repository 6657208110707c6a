/*
 * Reads a file that is to be merged, checks it against the active board and then answers questions
 * about it. The constructor gathers parts, nets, drawings, fields and saves through note(), and
 * throws BadFile when there is no room or the units do not suit. Where file and board share a
 * save, changeOf() and the methods built on it compare both histories by uid; otherwise everything
 * counts as changed in the file.
 */
#include "zibdb/core/merge/file_scope.h"

#include <algorithm>
#include <cstdlib>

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

/// Every part gets a copy of its footprint, as it has one in the file.
void checkRoom(const FileContents& contents, int flags) {
  // Records that turn out to be the same on both sides count twice here: with a limit of 100, 60
  // on the board and 45 in the file are refused.
  const auto require = [&](int flag, std::initializer_list<int> kinds, int more = 0) {
    for (const int kind : kinds)
      if (flags & flag && recordCount(kind) + contents.count[kind] + more > recordLimit(kind))
        throw BadFile{texts::file_faults::kNoRoomInBoard};
  };
  require(kLoadPadstacks, {kKindPadstack});
  require(kLoadComponents, {kKindFootprint}, int(componentsWithoutOwnFootprint().size()));
  require(kLoadComponents, {kKindPackage, kKindComponent});
  require(kLoadNets, {kKindNet, kKindConnection});
  require(kLoadObstacles, {kKindObstacle});
  require(kLoadTexts, {kKindText});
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

/// One that tells of no save comes from another program. Opened and saved, it does, and its parts
/// have all that the suite gives them.
static BoardFile fileToMerge(const char* path, int flags) {
  BoardFile file(path);
  SaveHistory history;
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next())
    if (kind == kKindUnknown) readSaveHistory(file.record<DbUnknown>(), history);
  if (file.isOld())
    UWarning(LangStr(texts::database::kWarningTitle), LangStr(texts::merged_layers::kOlderFile));
  const bool bringsParts = flags & kLoadComponents && file.position(kKindComponent) > 0;
  // The loop has used up the reader, so again() has to start over.
  return bringsParts && history.saves.empty() ? openedAndSaved(path) : file.again();
}

FileScope::FileScope(const char* path, int flags) : file_(fileToMerge(path, flags)) {
  if (!activeDb || !activeDb->header.loaded) throw BadFile{texts::file_faults::kNoBoardToMergeInto};
  BoardFile file = file_.again();
  // The counts that checkRoom needs are complete only after this loop.
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) note(kind, file);
  if (file.hasHeader()) version_ = file.header();
  checkRoom(file.contents(), flags);
  if (flags & kLoadTechnology && file.hasHeader()) checkUnits(version_);
  isCopy_ = updatesBoard(flags) && std::ranges::any_of(saves_.saves, [](int32_t save) {
              return activeDb->saves.knows(save);
            });
}

// Each side's note is looked up in the history of the other: one unknown there was made after the
// two had parted. A missing note has the number 0, so two missing ones are alike.
Changed FileScope::changeOf(int32_t uid, int32_t uidInFile, int32_t aspect) const {
  if (!isCopy_) return {};
  const SaveHistory& board = activeDb->saves;
  const Noted *const here = board.find(uid, aspect), *const there = saves_.find(uidInFile, aspect);
  return {saves_.isNews(here), board.isNews(there),
          (here ? here->number : 0) == (there ? there->number : 0)};
}

Changed FileScope::changeOfPads(int32_t uid, int32_t uidInFile) const {
  const Changed pads = changeOf(uid, uidInFile, kPads),
                footprint = changeOf(uid, uidInFile, kFootprint);
  // If the board has another footprint and the file a corrected pad, the pads have changed only in
  // the file, but the footprint only on the board, and that is returned.
  if (footprint.onBoard == footprint.inFile) return pads;
  return {footprint.onBoard, footprint.inFile, pads.isAlike};
}

bool FileScope::hasNews() const {
  const auto isNew = [](int32_t save) { return !activeDb->saves.knows(save); };
  return !isCopy_ || std::ranges::any_of(saves_.saves, isNew);
}

bool FileScope::leavesRules(int32_t uid, int32_t uidInFile, Aspect rules) const {
  return !isTemplate() && changeOf(uid, uidInFile, rules).isOnlyOnBoard();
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
      // A negative position becomes huge as size_t, so it is passed over like one beyond the parts
      // read so far.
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
  // Entry 0 of parts_ is a blank that makes index and position agree, so it takes no attributes.
  if (attribute.majorId <= 0 || attribute.majorId >= std::ssize(parts_) || attribute.minorId != 0)
    return;
  if (attribute.key == kAttrFormerName) parts_[attribute.majorId].firstName = name;
  if (attribute.key == kAttrIdInNetlist) parts_[attribute.majorId].idInNetlist = attribute.value;
  if (attribute.key == kAttrToldName) parts_[attribute.majorId].timesTold = attribute.extra;
}

// The text becomes a name of the board only when it is asked for.
int FileScope::fieldOf(int position, const char* property) const {
  const auto text = fields_.find({position, SymAttrInt(property)});
  return text != fields_.end() ? NameCreate(text->second.c_str()) : 0;
}
