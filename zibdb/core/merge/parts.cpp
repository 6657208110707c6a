/*
 * Merges the components of a file into the board. component() looks for the counterpart of each
 * record, settles aspect by aspect whether the board's or the file's state holds, and stores the
 * result; work that has to wait is kept in the maps and lists of the class. joinClusters() needs
 * the board ids of the file's components, so it runs after the last of them. finish() normalises
 * the board and only then puts back what updated parts keep of it. cameFromFile_ tells the later
 * steps which parts the file has touched.
 */
#include "zibdb/core/merge/parts.h"

#include <cstring>

#include "messages/library.h"
#include "platform/text.h"
#include "zibdb/attributes.h"
#include "zibdb/core/database/name_table.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"
#include "zibdb/properties.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::merged_parts;

constexpr char kValueField[] = "VALUE", kHeightField[] = "COMPHEIGHT";  ///< properties of parts

constexpr std::pair<Aspect, int> kTold[] = {{kPlace, kItsPlace},   {kValue, kItsValue},
                                            {kPartType, kItsType}, {kPads, kItsFootprint},
                                            {kGroup, kItsGroup},   {kCluster, kItsCluster},
                                            {kLocks, kItsLocks},   {kMarks, kItsMarks},
                                            {kFields, kItsFields}, {kPartDrawing, kItsDrawing}};

std::vector<std::string> partsBack;  ///< in the last merge

void setSide(DbComp& part, bool isOnBottom) {
  part.flags &= ~kCompBottom;
  if (isOnBottom) part.flags |= kCompBottom;
}

}  // namespace

const std::vector<std::string>& partsBackInLastMerge() { return partsBack; }

void PartMerge::component(DbComp& record) {
  const int position = merge_.file->position(kKindComponent);
  if (merge_.partInFile().isLeftOut) {
    const bool isSame = CompFindUID(record.uid) != 0 && merge_.partInFile().id == 0;
    if (isSame) merge_.uidsInFile[record.uid] = 0;  // both keep their own, which is no change
    reportMerge(messageText(isSame ? kOtherPins : kLeftOut, merge_.file->name(0)));
    return merge_.components.set(position, merge_.partInFile().id);
  }
  // Kept for finish(), which gives the part this side again once the board is normalised.
  const bool isOnBottom = record.flags & kCompBottom;
  const int footprint = record.footprint;
  record.footprint = int16_t(footprintsOfFile_.originalOf(footprint));
  mapIds(kKindPackage, merge_.packages, kKindComponent, &record);
  completeComponent(*merge_.file);
  record.x += merge_.way.x;
  record.y += merge_.way.y;
  // The head is a position in the file and may have no id here yet, so the record is stored
  // without a cluster and joinClusters() fills it in.
  const int fileHead = record.cluster;
  record.cluster = 0;
  const int32_t uidInFile = record.uid;
  if (const int value = merge_.scope.fieldOf(position, kValueField)) record.value = value;
  int id = componentToUpdate(record);
  // Read while the table still has the board's record; CompPut() below replaces it.
  const int16_t own = id != 0 ? CompGetPtr(id)->footprint : int16_t{0};
  const int formerHead = id != 0 ? CompGetPtr(id)->cluster : 0;
  const bool keepsCluster =
      id != 0 && merge_.scope.changeOf(CompGetPtr(id)->uid, uidInFile, kCluster).isOnlyOnBoard();
  if (id != 0) {
    settle(id, record, isOnBottom);
  } else {
    id = CompCreate();
    record.uid = merge_.uidOfNew(uidInFile, CompFindUID);
    if (!merge_.updates()) record.flags |= kCompCopied;  // no netlist of this board knows it
  }
  if (!isFreeVia(record)) {
    // putOwn() is handed the footprint of the board's part in the record, 0 for a new part, and
    // the file's beside it.
    record.footprint = own;
    footprintsOfFile_.putOwn(footprint, record);
  } else if (own != 0 && footprintsOfFile_.isOfOtherVias(footprint)) {
    record.footprint = own;
  }
  CompPut(id, &record);
  // From here on viaToUpdate() does not offer this via again, so one via of the board stands for
  // one of the file.
  cameFromFile_[id] = isOnBottom;
  merge_.components.set(position, id);
  const int32_t uid = CompGetPtr(id)->uid;
  if (uidInFile != 0) uids_[uidInFile] = uid, merge_.uidsInFile[uid] = uidInFile;
  if (fileHead || formerHead) clusters_.push_back({id, fileHead, formerHead, keepsCluster});
}

/// The board's component that `record` replaces; else 0, and the record has a free name.
int PartMerge::componentToUpdate(DbComp& record) {
  if (isFreeVia(record)) {
    if (const int same = viaToUpdate(record)) {
      record.uid = CompGetPtr(same)->uid;
      record.name = CompGetPtr(same)->name;
      return same;
    }
    // Vias and test points count on separately, each from the last name given, so that the search
    // does not begin anew with each via.
    std::string& last = lastViaName_[record.freeVia & kTestPoint ? 1 : 0];
    char free[kMaxNameLength + 1];
    std::strcpy(free, last.empty() ? merge_.file->name(0) : last.c_str());
    while (CompFind(free)) countOn(free);
    last = free;
    record.name = NameCreate(free);
    return 0;
  }
  const Counterpart& part = merge_.partInFile();
  record.name = NameCreate(part.name.c_str());
  if (part.id == 0) {
    reportNew(part.name);
    return 0;
  }
  const DbComp& board = *CompGetPtr(part.id);
  record.uid = board.uid;
  if (!(board.flags & kCompCopied)) record.flags &= ~kCompCopied;  // the schematic still has it
  merge_.origins.noteUpdate(part.id);
  if (!merge_.scope.isCopy()) formerNames_.emplace_back(part.id);
  reportMerge(messageText(kUpdated, part.name));
  return part.id;
}

// Compares by name, and for the board's part by the header of the original footprint. Says nothing
// if that can not be read or the file's part has none.
static void reportOtherFootprint(const DbComp& ofFile, const DbComp& onBoard) {
  const ScratchSym was, is;
  if (SymGetOriginalHeader(onBoard.footprint, was.get()) == 0 || ofFile.footprint == 0) return;
  SymGetHeader(ofFile.footprint, is.get());
  if (!platform::sameName(NameStr(was->name), NameStr(is->name)))
    reportMerge(messageText(kOtherFootprint, NameStr(ofFile.name), NameStr(is->name)));
}

/// What only the board has changed stays.
void PartMerge::settle(int id, DbComp& record, bool isOnBottom) {
  const DbComp& board = *CompGetPtr(id);
  const std::string name = NameStr(record.name);
  const int position = merge_.file->position(kKindComponent);
  const auto changeOf = [&](Aspect aspect) {
    const int32_t uidInFile = merge_.scope.parts()[position].uid;
    return aspect == kPads ? merge_.scope.changeOfPads(board.uid, uidInFile)
                           : merge_.scope.changeOf(board.uid, uidInFile, aspect);
  };
  for (const PartField& field : partFields())
    if (changeOf(field.aspect).isOnlyOnBoard()) field.copy(board, record);
  // Comes after the loop, so that the VALUE field gets the value that the record ends up with.
  settleFields(id, record.value, changeOf(kFields));
  if (isFreeVia(record)) return;

  for (const auto& [aspect, what] : kTold)
    if (changeOf(aspect).byBoth()) reportMerge(messageText(kChangedByBoth, name, LangStr(what)));
  const Changed place = changeOf(kPlace), footprint = changeOf(kFootprint), pads = changeOf(kPads);
  const bool isTurnedOver = isOnBottom != ((board.flags & kCompBottom) != 0);
  // Those of the other side may have had other sizes when the board turned the part over.
  const bool hasOtherPads = !pads.isAlike || (isTurnedOver && place.isOnlyOnBoard());
  // The board's pads stay if the file has not changed them and they differ, by the board's own
  // change or because the board alone turned the part over. Footprint 0 leaves nothing to keep.
  const bool keepsPads = !pads.inFile && hasOtherPads && board.footprint != 0;
  const bool isElsewhere = !isSamePlace({record.x, record.y}, {board.x, board.y}) ||
                           record.rotation != board.rotation || isTurnedOver;
  // The record is stored with the file's place; this copy of the board's record lets putBack()
  // return the part in finish(). Kept pads hold the place too, unless the file has moved the part.
  if (place.isOnlyOnBoard() || (keepsPads && !place.inFile))
    stayInPlace_.emplace(id, board);
  else if (isElsewhere && !place.onBoard)
    reportMerge(messageText(kMoved, name));
  if (keepsPads) keepPads_.emplace(id, id);
  if (record.value != board.value && !changeOf(kValue).onBoard)
    reportMerge(messageText(kOtherValue, name, NameStr(record.value)));
  if (!footprint.isOnlyOnBoard()) reportOtherFootprint(record, board);
  const bool staysDrawn = changeOf(kPartDrawing).isOnlyOnBoard() && !footprint.inFile;
  // Has to be taken before deleteOf() below removes what the part has drawn.
  if (staysDrawn || footprint.isOnlyOnBoard()) stayDrawn_.emplace_back(id);
  drawings_.deleteOf(-id);
}

void PartMerge::reportNew(const std::string& name) const {
  const std::string inFile = merge_.file->name(0);
  // A namesake with another number of pads, say 14 on the board and 8 in the file, is told before
  // the message that the part is new.
  const int namesake = merge_.updates() ? CompFind(inFile.c_str()) : 0;
  const int pads = merge_.scope.parts()[merge_.file->position(kKindComponent)].pads;
  if (namesake != 0 && padCountOf(*CompGetPtr(namesake)) != pads)
    reportMerge(messageText(kOtherPins, inFile));
  reportMerge(inFile == name ? messageText(kAdded, name) : messageText(kCopied, inFile, name));
}

/// Loading gives a part the value and height of its fields, and the board's are out of date.
void PartMerge::settleFields(int id, int value, const Changed& others) {
  const int position = merge_.file->position(kKindComponent);
  const int numberOfValue = SymAttrInt(kValueField), height = SymAttrInt(kHeightField);
  // VALUE takes the settled value. In a copy, other fields are emptied if the file's changes hold,
  // and attribute records fill them later; from other files only the height is taken over.
  for (DbAttr& field : attributesOf(kAttrPartField, kKindComponent, id)) {
    if (field.minorId == numberOfValue)
      field.name = value;
    else if (merge_.scope.isCopy() && others.inFile && !others.isAlike)
      field.name = 0;  // those of the file come
    else if (!merge_.scope.isCopy() && field.minorId == height)
      field.name = merge_.scope.fieldOf(position, kHeightField);
    if (field.name == 0) field.value = 0;
    AttrPut(&field);
  }
  // Makes takesField() refuse the file's fields for this part, as those of the board stay.
  if (!others.inFile || others.isAlike) keepFields_.insert(position);
}

bool PartMerge::takesField(int position, int number) const {
  // A new part takes all its fields from a copy; an updated one takes them unless settleFields()
  // kept the board's, and VALUE not at all, as settleFields() deals with it.
  const bool isNew = merge_.known.parts[position].id == 0;
  return merge_.scope.isCopy() &&
         (isNew || (!keepFields_.contains(position) && number != SymAttrInt(kValueField)));
}

void PartMerge::putFirstNames() const {
  for (size_t i = 1; i < merge_.known.parts.size(); ++i) {
    const int id = merge_.components[int(i)];
    if (!cameFromFile_.contains(id) || isFreeVia(id)) continue;
    const DbComp& part = *CompGetPtr(id);
    const std::string& first = merge_.known.parts[i].firstName;
    DbAttr former;
    const bool hasOne = AttrGet(kAttrFormerName, kKindComponent, id, 0, &former);
    // A part that carries its first name, or that no schematic knows, needs no former name, and
    // one left from before is removed.
    if (part.flags & kCompCopied || first == NameStr(part.name)) {
      if (hasOne) removeAttribute(former);
      continue;
    }
    former.minorKind = kObjectItself;
    former.name = NameCreate(first.c_str()), former.word = part.uid;
    AttrPut(&former);
  }
  // Another one may have that name by now, here and in the schematic.
  for (const DbAttr& former : attributesOf(kAttrFormerName, kKindComponent, 0)) {
    // If R1 and R2 have exchanged names, each one's former name belongs to a part with a former
    // name of its own, and both entries stay. If a part without one is now called R1, the entry
    // that says R1 goes.
    const int other = former.minorId == 0 ? CompFind(NameStr(former.name)) : 0;
    DbAttr ofOther;
    if (other != 0 && !(CompGetPtr(other)->flags & kCompCopied) &&
        !AttrGet(kAttrFormerName, kKindComponent, other, 0, &ofOther))
      removeAttribute(former);
  }
}

/// A free via has no name that anybody knows: it is the same when it stands in the same place and
/// net.
int PartMerge::viaToUpdate(const DbComp& record) {
  if (merge_.flags & kLoadRenamed) return 0;
  if (!formerVias_) {
    // Filled when the first free via comes, before any of the file's is stored, so it holds those
    // of the board alone.
    formerVias_.emplace();
    for (int id = 1; id <= activeDb->header.componentCount; id++)
      if (const DbComp& via = *CompGetPtr(id); isFreeVia(via)) formerVias_->add({via.x, via.y}, id);
  }
  const auto& nets = merge_.scope.parts()[merge_.file->position(kKindComponent)].nets;
  const int id = formerVias_->find({record.x, record.y}, [&](int via) {
    const bool isOfKind = !((CompGetPtr(via)->freeVia ^ record.freeVia) & kFreeViaOrTestPoint);
    if (!isOfKind || cameFromFile_.contains(via)) return false;  // it stands for one
    // No net on either side matches any; else the via has to be in the net that the file's first
    // pin is in.
    const int net = FrViaGetNetId(via);
    return net == 0 || nets.empty() || merge_.known.nets[nets.begin()->second].id == net;
  });
  if (id != 0) merge_.origins.noteUpdate(id);
  return id;
}

/// They are those of the file, but for one that goes on at parts which the file lacks.
void PartMerge::joinClusters() {
  // Parts without a cluster bring in 0 too, hence the test of formerHead below.
  std::set<int> shared;  // by head
  for (int id = 1; id <= activeDb->header.componentCount; id++)
    if (!cameFromFile_.contains(id)) shared.insert(CompGetPtr(id)->cluster);
  for (const auto& [id, fileHead, formerHead, stays] : clusters_) {
    const bool isShared = formerHead != 0 && shared.contains(formerHead);
    DbComp record = *CompGetPtr(id);
    record.cluster = int16_t(stays || isShared ? formerHead : merge_.components[fileHead]);
    CompPut(id, &record);
  }
}

/// Whether the board has deleted the part at that position of the file, and gets it again.
bool PartMerge::isBack(int position) const {
  const FilePart& part = merge_.scope.parts()[position];
  const int id = merge_.components[position];
  return merge_.scope.isCopy() && !part.isVia && id != 0 && merge_.origins.isNewPart(id) &&
         CompGetPtr(id)->uid == part.uid && merge_.deletions.hasHad(kBoard, part.uid);
}

/// A part that comes back brings its connections: that a pin is in no net any more since the part
/// was deleted with which it was joined, is no change of that pin.
std::set<Pin> PartMerge::pinsOfBoard() const {
  const std::vector<FilePart>& parts = merge_.scope.parts();
  std::set<int> joined, back;  // nets of the board, and of the file
  for (int id = 1; id <= activeDb->header.connectionCount; ++id)
    if (merge_.origins.isFormer(id)) joined.insert(ConnGetPtr(id)->net);
  for (int i = 1; i < std::ssize(parts); ++i)
    if (isBack(i))
      for (const auto& [pad, net] : parts[i].nets)
        if (!joined.contains(merge_.nets[net])) back.insert(net);
  std::set<Pin> pins;
  for (int i = 1; i < std::ssize(parts); ++i) {
    const int id = merge_.components[i];
    if (!cameFromFile_.contains(id) || isFreeVia(id) || merge_.origins.isNewPart(id)) continue;
    const int32_t uid = CompGetPtr(id)->uid;
    const int pads = padCountOf(*CompGetPtr(id));  // it may get a footprint back that has more
    for (int pad = 1; pad <= pads || merge_.origins.formerPlace({id, pad}); ++pad) {
      if (!merge_.changeOf(uid, kNetOfPin + pad).isOnlyOnBoard()) continue;
      const auto net = parts[i].nets.find(pad);
      // Say the board deleted R2, which left pin 1 of R1 in no net, and the file brings R2 back:
      // their net has no connection left on the board, so it is in back, and the pin is left out
      // of the result.
      const bool isAlone = activeDb->saves.find(uid, kNetOfPin + pad)->number == 0;
      if (!isAlone || net == parts[i].nets.end() || !back.contains(net->second))
        pins.insert({id, pad});
    }
  }
  return pins;
}

void PartMerge::finish() {
  partsBack.clear();
  for (int i = 1; i < std::ssize(merge_.scope.parts()); ++i)
    if (isBack(i)) partsBack.push_back(merge_.known.parts[i].name);
  // Runs while the parts are as the file has them, so what the board keeps is put back only after
  // it.
  normaliseBoard(merge_.scope.version(), merge_.flags);
  for (const auto& [id, isOnBottom] : cameFromFile_) {
    DbComp part = *CompGetPtr(id);
    setSide(part, isOnBottom), CompPut(id, &part);
  }
  for (const auto& [id, placed] : stayInPlace_) putBack(id, placed);
  // Places come before pads. putBack() has noted the file's place before its move, and the second
  // note for the same part changes nothing.
  for (const auto& [id, pads] : keepPads_) merge_.origins.notePlaceInFile(id), pads.restore();
  for (const PartNames& names : formerNames_) names.restore();
  for (const DrawingOfPart& drawing : stayDrawn_) drawing.restore(drawings_);
}

/// The part is where the file has it.
void PartMerge::putBack(int id, const DbComp& placed) const {
  merge_.origins.notePlaceInFile(id);
  if ((CompGetPtr(id)->flags ^ placed.flags) & kCompBottom) MirrorComp(id, 0);
  DbComp part = *CompGetPtr(id);
  part.x = placed.x, part.y = placed.y, part.rotation = placed.rotation;
  part.flags = int16_t((part.flags & ~kPlaceFlags) | (placed.flags & kPlaceFlags));
  CompPut(id, &part);
}

int32_t PartMerge::uidOf(int32_t uidInFile) const {
  const auto part = uids_.find(uidInFile);
  if (part != uids_.end()) return part->second;
  // A copy has the board's own ids, so one that was not merged is still good; one of another file
  // means nothing here.
  return merge_.scope.isCopy() ? uidInFile : 0;
}
