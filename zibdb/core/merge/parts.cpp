#include "zibdb/core/merge/parts.h"

#include <cstring>
#include <utility>

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/overlay/aftermath.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/properties.h"

namespace {

using namespace texts::merged_parts;

constexpr char kValue[] = "VALUE", kHeight[] = "COMPHEIGHT";  ///< properties of parts

void setSide(int component, bool isOnBottom) {
  DbComp record = *CompGetPtr(component);
  if (isOnBottom == ((record.flags & kCompBottom) != 0)) return;
  record.flags ^= kCompBottom;
  CompPut(component, &record);
}

void putFirstName(int component, int name) {
  DbAttr former;
  AttrGet(kAttrFormerName, kKindComponent, component, 0, &former);
  former.minorKind = kObjectItself;
  former.name = name, former.word = CompGetPtr(component)->uid;
  AttrPut(&former);
}

/// The schematic still has it, and so does the file.
void keepFirstName(int component, int name) {
  DbAttr former;
  const bool isMadeOnBoard = CompGetPtr(component)->flags & kCompCopied;
  if (!isMadeOnBoard && !AttrGet(kAttrFormerName, kKindComponent, component, 0, &former))
    putFirstName(component, name);
}

}  // namespace

void takeNamesOf(const RenamedParts& file) {
  for (const std::string& name : file.displaced)
    keepFirstName(CompFind(name.c_str()), NameCreate(name.c_str()));
  std::map<int, int32_t> uids;
  for (const auto& [name, uid] : file.uids) uids[CompFind(name.c_str())] = uid;
  for (const auto& [id, uid] : uids) {
    DbComp part = *CompGetPtr(id);
    part.uid = uid;
    CompPut(id, &part);
  }
  std::map<int, const std::string*> names;
  for (const auto& [before, now] : file.names) {
    names[CompFind(before.c_str())] = &now;
    reportMerge(messageText(kRenamed, before, now));
  }
  for (const auto& [id, name] : names) {
    DbComp part = *CompGetPtr(id);
    part.name = NameCreate(name->c_str());
    CompPut(id, &part);
  }
  for (const auto& [position, name] : file.kept) reportMerge(messageText(kKeepsName, name));
}

void PartMerge::component(DbComp& record) {
  const int position = merge_.file->position(kKindComponent);
  if (merge_.scope.renamed().leftOut.contains(position)) {
    reportMerge(messageText(kLeftOut, merge_.file->name(0)));
    return;
  }
  const std::optional<bool>* const ownFootprint = footprintsOfFile_.copy(record.footprint);
  const bool isOnBottom = record.flags & kCompBottom;
  if (ownFootprint && *ownFootprint) {  // normalising mirrors what is on the bottom
    record.flags &= ~kCompBottom;
    if (**ownFootprint) record.flags |= kCompBottom;
  }
  const int fileFootprint = record.footprint;
  mapIds(kKindFootprint, merge_.footprints, kKindComponent, &record);
  mapIds(kKindPackage, merge_.packages, kKindComponent, &record);
  completeComponent(*merge_.file);
  record.x += merge_.dx;
  record.y += merge_.dy;
  if (footprintsOfFile_.isOnOtherVia(fileFootprint))
    merge_.formerNets.noteOtherVia({record.x, record.y});
  const int fileHead = record.cluster, nameInFile = record.name;
  record.cluster = 0;
  const int32_t uidInFile = record.uid;
  if (const int value = merge_.scope.fieldOf(merge_.file->position(kKindComponent), kValue))
    record.value = value;
  int id = componentToUpdate(record);
  const int formerHead = id != 0 ? CompGetPtr(id)->cluster : 0;
  if (formerHead) formerHeads_[id] = formerHead;
  if (merge_.scope.renamed().kept.contains(position)) keepsName_.insert(id);
  if (id != 0)
    updateFields(id, record.value), dropFormerNamesOf(id);
  else
    id = CompCreate(), record.uid = uidOfNewPart(uidInFile);
  CompPut(id, &record);
  if (merge_.scope.renamed().copies.contains(position)) keepFirstName(id, nameInFile);
  if (record.footprint && !ownFootprint && !isFreeVia(record)) merge_.withoutDrawing.insert(id);
  if (ownFootprint) isOnBottom_[id] = isOnBottom;
  merge_.components.set(position, id);
  if (uidInFile != 0) uids_[uidInFile] = CompGetPtr(id)->uid;
  cameFromFile_.insert(id);
  if (fileHead || formerHead) clusters_.push_back({id, fileHead});
}

/// The board's component that `record` replaces; else 0, and the record has a free name.
int PartMerge::componentToUpdate(DbComp& record) {
  if (isFreeVia(record))
    if (const int same = viaToUpdate(record)) {
      record.uid = CompGetPtr(same)->uid;
      record.name = CompGetPtr(same)->name;
      return same;
    }
  const std::string& part = merge_.scope.part(merge_.file->position(kKindComponent));
  const std::string name = part.empty() ? merge_.file->name(0) : part;
  record.name = NameCreate(name.c_str());
  const int id = CompFind(name.c_str());
  if (id == 0) {
    const std::string inFile = merge_.file->name(0);
    reportMerge(inFile == name ? messageText(kAdded, name) : messageText(kCopied, inFile, name));
    return 0;
  }
  char free[kMaxNameLength + 1];
  if (isFreeVia(record)) {
    std::string& last = lastViaName_[record.freeVia & kTestPoint ? 1 : 0];
    std::strcpy(free, last.empty() ? name.c_str() : last.c_str());
    while (CompFind(free)) countOn(free);
    last = free;
    record.name = NameCreate(free);
    return 0;
  }

  const DbComp& board = *CompGetPtr(id);
  const auto pads = [](int footprint) { return footprint ? SymPads(footprint) : 0; };
  const bool fits = pads(board.footprint) == pads(record.footprint);
  const bool isTaken = cameFromFile_.contains(id);  // the file has the name twice
  if (fits && !isTaken && !(merge_.flags & kLoadRenamed)) {
    record.uid = board.uid;
    if (!(board.flags & kCompCopied)) record.flags &= ~kCompCopied;  // the schematic still has it
    merge_.origins.noteUpdate(id);
    formerNames_.emplace_back(id);
    drawings_.deleteOf(-id);
    reportMerge(messageText(kUpdated, name));
    return id;
  }

  if (!fits && !(merge_.flags & kLoadRenamed)) reportMerge(messageText(kOtherPins, name));
  std::strcpy(free, name.c_str());
  while (CompFind(free)) nameCopy(free);
  record.name = NameCreate(free);
  reportMerge(messageText(kCopied, name, free));
  return 0;
}

/// Loading gives a part the value and height of its fields, and the board's are out of date.
void PartMerge::updateFields(int id, int value) const {
  for (const char* const property : {kValue, kHeight}) {
    DbAttr field;
    if (!AttrGet(kAttrPartField, kKindComponent, id, SymAttrInt(property), &field)) continue;
    field.name = property == kValue
                     ? value
                     : merge_.scope.fieldOf(merge_.file->position(kKindComponent), property);
    if (field.name == 0) field.value = 0;
    AttrPut(&field);
  }
}

/// It has the name and the nets of the file now, which also tells what the schematic does not know
/// yet.
void PartMerge::dropFormerNamesOf(int component) const {
  if (!merge_.updates() || merge_.scope.pins().empty()) return;
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, component))
    if (!keepsFormerName(former)) removeAttribute(former);
}

bool PartMerge::keepsFormerName(const DbAttr& former) const {
  DbAttr told;
  const bool isTold = former.key == kAttrToldName;
  if (isTold && AttrGet(former.key, kKindComponent, former.majorId, former.minorId, &told) &&
      told.extra > former.extra)
    return true;
  return former.minorId == 0 ? !isTold && keepsName_.contains(former.majorId)
                             : merge_.swaps.holds({former.majorId, former.minorId});
}

/// A part was never called what another one is called, both on the board and in the schematic.
void PartMerge::dropNamesOfOthers() const {
  const auto isOfOther = [](const DbAttr& former) {
    const int other = former.minorId == 0 ? CompFind(NameStr(former.name)) : 0;
    DbAttr ofOther;
    if (other == 0 || CompGetPtr(other)->flags & kCompCopied) return false;  // made on the board
    return !AttrGet(kAttrFormerName, kKindComponent, other, 0, &ofOther);
  };
  for (bool goesOn = true; std::exchange(goesOn, false);)
    for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0))
      if (isOfOther(former)) removeAttribute(former), goesOn = true;
}

/// A renaming that the schematic knows is not told again.
void PartMerge::keepWhatIsTold() const {
  for (const auto& [position, name] : merge_.scope.renamed().told) {
    const int id = merge_.components[position];
    DbAttr former;
    if (NameStr(CompGetPtr(id)->name) != name)
      putFirstName(id, NameCreate(name.c_str()));
    else if (AttrGet(kAttrFormerName, kKindComponent, id, 0, &former))
      removeAttribute(former);
  }
}

/// A free via has no name that anybody knows: it is the same when it stands in the same place.
int PartMerge::viaToUpdate(const DbComp& record) {
  if (merge_.flags & kLoadRenamed) return 0;
  if (!formerVias_) {
    formerVias_.emplace();
    for (int id = 1; id <= activeDb->header.componentCount; id++)
      if (const DbComp& via = *CompGetPtr(id); isFreeVia(via)) formerVias_->add({via.x, via.y}, id);
  }
  // It stands for one of the file.
  const int id = formerVias_->take({record.x, record.y}, [&](int via) {
    return ((CompGetPtr(via)->freeVia ^ record.freeVia) & kFreeViaOrTestPoint) == 0;
  });
  if (id != 0) merge_.origins.noteUpdate(id);
  return id;
}

/// Files that the suite never saved may leave that to it.
void PartMerge::completeDrawing() const {
  const Aftermath completing(Aftermath::kStays);
  for (const int id : cameFromFile_)
    if (merge_.scope.version().flags & kPendingOutlines) completeOutline(id);
  for (const int id : cameFromFile_)
    if (merge_.scope.version().flags & kPendingNames) completeName(id);
}

/// Those that go on at parts which the file lacks stay together, whoever heads the rest there.
void PartMerge::joinClusters() {
  std::set<int> shared;  // by head
  for (int id = 1; id <= activeDb->header.componentCount; id++)
    if (!cameFromFile_.contains(id)) shared.insert(CompGetPtr(id)->cluster);
  const auto formerHeadOf = [this](int component) {
    const auto head = formerHeads_.find(component);
    return head != formerHeads_.end() ? head->second : 0;
  };
  for (const Cluster& cluster : clusters_) {
    const int head = merge_.components[cluster.fileHead], former = formerHeadOf(cluster.component);
    const bool isSame = former != 0 && (head == 0 || formerHeadOf(head) == former);
    DbComp record;
    CompGet(cluster.component, &record);
    record.cluster = int16_t(isSame && shared.contains(former) ? former : head);
    CompPut(cluster.component, &record);
  }
}

void PartMerge::finish() {
  giveFootprintDrawing({merge_.withoutDrawing.begin(), merge_.withoutDrawing.end()});
  normaliseBoard(merge_.scope.version(), merge_.flags);
  for (const auto& [id, isOnBottom] : isOnBottom_) setSide(id, isOnBottom);
  for (const PartNames& names : formerNames_) names.restore();
  completeDrawing();
}

/// The next merge of the copy knows it by that.
int32_t PartMerge::uidOfNewPart(int32_t uidInFile) const {
  return merge_.scope.isCopy() && CompFindUID(uidInFile) == 0 ? uidInFile : 0;
}

int32_t PartMerge::uidOf(int32_t uidInFile) const {
  const auto part = uids_.find(uidInFile);
  if (part != uids_.end()) return part->second;
  return merge_.scope.isCopy() ? uidInFile : 0;
}
