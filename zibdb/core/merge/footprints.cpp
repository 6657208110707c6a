/*
 * Brings the file's padstacks, footprints and packages onto the board and notes in the tables of
 * merge_ which id each position of the file has become. Padstacks have to come before footprints,
 * whose pads name them by position. Records of both are also kept here, because a via padstack may
 * be put later, when a pad needs it, and putOwn() builds the footprint of a part from the kept
 * bytes. PadsOfPart stands apart: it saves the footprint of a part and can put it back.
 */
#include "zibdb/core/merge/footprints.h"

#include <cstring>

#include "messages/library.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/tables/footprint_table.h"
#include "zibdb/database.h"
#include "zibdb/holes.h"
#include "zibdb/message_format.h"
#include "zibdb/scratch.h"

using namespace texts::merged_footprints;

static bool isSameSize(const DbThruLev& a, const DbThruLev& b) {
  // Two levels without a shape are the same whatever their edges hold.
  if (a.shape != b.shape || a.shape == kShapeNone) return a.shape == b.shape;
  return isSameLength(a.left, b.left) && isSameLength(a.right, b.right) &&
         isSameLength(a.bottom, b.bottom) && isSameLength(a.top, b.top);
}

static bool hasSamePads(const DbSym& a, const DbSym& b) {
  // Pads count from 1, hence the shifted ends. Given both ranges, std::equal is false when the
  // numbers of pads differ.
  return std::equal(a.pad + 1, a.pad + a.padCount + 1, b.pad + 1, b.pad + b.padCount + 1,
                    [](const DbSymPad& one, const DbSymPad& other) {
                      return one.padstack == other.padstack && one.flags == other.flags &&
                             isSamePlace({one.x, one.y}, {other.x, other.y});
                    });
}

PadsOfPart::PadsOfPart(int part)
    : part_(part),
      wasOnBottom_(isOnBottom(part)),
      footprint_(bytesOf(*activeDb->footprints->records.at(CompGetPtr(part)->footprint))) {}

void PadsOfPart::restore() const {
  const ScratchSym footprint;
  std::memcpy(footprint.get(), footprint_.data(), footprint_.size());
  DbComp part = *CompGetPtr(part_);
  // The saved bytes go into the footprint that the part has now, whose id may differ from the one
  // saved. They lie as on the former side, so a part that has changed sides since needs them
  // mirrored.
  SymPut(part.footprint, footprint.get());
  if (isOnBottom(part_) != wasOnBottom_) MirrorSym(part.footprint, 0);
  CompPut(part_, &part);
}

void FootprintMerge::padstack(DbThru& record) {
  merge_.file->createNames(&record);
  // Kept even when it is put at once, so that index and position agree for those that follow.
  padstacks_.push_back(record);
  const int position = merge_.file->position(kKindPadstack);
  const int match = ThruFind(merge_.file->name(0));
  // Via padstacks come first in the file. With a viaPadstackCount of 4, an unmatched one at
  // position 3 stays unmapped, while one at position 5 is put as a new padstack.
  if (match != 0 || position > merge_.scope.version().viaPadstackCount)
    merge_.padstacks.set(position, putPadstack(match, record));
  else if (merge_.flags & kLoadNets)
    standFor(record);
}

/// The board's first via takes the place of one that it lacks, also on layers opened since.
void FootprintMerge::standFor(const DbThru& via) {
  DbThru own;
  ThruGet(1, &own);
  reportMerge(messageText(kOtherVia, merge_.file->name(0), NameStr(own.name)));
  // A blind first via gets no further layers. Otherwise only layers where it has no shape are
  // filled, so its present sizes stay.
  for (int i = 1; i <= kMaxLayers && !isBlind(1); i++) {
    const int layer = merge_.layers[i];
    if (layer == 0 || LevGetPtr(layer)->flags & (kLayerDocument | kLayerDrill)) continue;
    if (own.level[layer].shape == kShapeNone) own.level[layer] = via.level[i];
  }
  ThruPut(1, &own);
}

/// A layer that the file does not use says nothing of the board's pads there.
int FootprintMerge::putPadstack(int id, const DbThru& record) {
  DbThru board = {};
  const bool isNew = id == 0;
  if (!isNew)
    ThruGet(id, &board);
  else
    id = ThruCreate();
  // The name is captured now because board.name is overwritten below, and the board's uids must be
  // made from its own name. Without arguments this asks about the padstack as a whole, with them
  // about one layer.
  const auto comes = [&, name = board.name](int32_t layer = 0, int32_t layerInFile = 0) {
    return isNew ||
           merge_.bringsNews(uidByName(name, layer), uidByName(record.name, layerInFile), kPadSize);
  };
  if (comes()) board.flags = record.flags;
  board.name = record.name;
  bool hasOtherSizes = false;
  for (int i = 1; i <= kMaxLayers; i++) {
    const int layer = merge_.layers[i];
    if (layer == 0 || (!isNew && layersOfFile_.isUnusedInFile(layer))) continue;
    const int32_t uid = LevGetPtr(layer)->uid;
    if (!comes(uid, merge_.uidsInFile[uid])) continue;
    DbThruLev& level = board.level[layer];
    hasOtherSizes |= !isSameSize(level, record.level[i]);
    level = record.level[i];
  }
  // Reported once, however many layers differ, and not for a new padstack, which had no sizes
  // before.
  if (hasOtherSizes && !isNew) reportMerge(messageText(kOtherSizes, NameStr(record.name)));
  ThruPut(id, &board);
  return id;
}

/// A via padstack that the board lacks becomes an ordinary one as soon as a pad needs it.
int FootprintMerge::padstackOfPad(int id) {
  // The new id is noted, so further pads with this padstack share it. A position outside the
  // file's padstacks falls back to the board's padstack 1.
  if (merge_.padstacks[id] == 0 && id > 0 && id < std::ssize(padstacks_))
    merge_.padstacks.set(id, putPadstack(0, padstacks_[id]));
  return merge_.padstacks[id] ? merge_.padstacks[id] : 1;
}

void FootprintMerge::footprint(DbSym& record) {
  completeFootprint(*merge_.file);
  footprints_.push_back(bytesOf(record));
  if (record.original == 0) putOriginal(merge_.file->position(kKindFootprint));
}

// The record needs room for as many bytes as were kept, which is why callers pass a ScratchSym.
// They also check the position.
void FootprintMerge::read(int position, DbSym& record) const {
  const std::vector<std::byte>& bytes = footprints_[position];
  std::memcpy(&record, bytes.data(), bytes.size());
}

/// A copy whose original is none, or not in the file, is one itself.
int FootprintMerge::originalOf(int position) {
  if (position <= 0 || position >= std::ssize(footprints_)) return 0;
  const ScratchSym footprint;
  read(position, *footprint);
  const int original = footprint->original;
  // If the copy at 7 was made from 3, and 3 has become 12, the answer is 12. If neither 3 nor 7
  // has an id, 7 is put as an original and noted, so the next part that asks gets the same.
  if (const int id = merge_.footprints[original]) return id;
  const int id = merge_.footprints[position];
  return id != 0 ? id : putOriginal(position);
}

void FootprintMerge::putOwn(int position, DbComp& part) {
  const int original = originalOf(position);
  if (original == 0) return;
  const ScratchSym footprint;
  read(position, *footprint);
  // The kept pads still name padstacks by their position in the file.
  for (int i = 1; i <= footprint->padCount; i++)
    footprint->pad[i].padstack = int16_t(padstackOfPad(footprint->pad[i].padstack));
  putOwnFootprint(part, original, *footprint);
}

bool FootprintMerge::isOfOtherVias(int position) const {
  if (position <= 0 || position >= std::ssize(footprints_)) return false;
  const ScratchSym footprint;
  read(position, *footprint);
  return footprint->padCount == 1 && merge_.viaKind(footprint->pad[1].padstack) == 0;
}

int FootprintMerge::putOriginal(int position) {
  const ScratchSym record;
  read(position, *record);
  const bool forVias = record->flags & kFootprintFreeViaOrTestPoint;
  for (int i = 1; i <= record->padCount; i++) {
    int16_t& padstack = record->pad[i].padstack;
    // Free vias of a kind that the board lacks take its padstack 1, instead of making an ordinary
    // one as other pads do. This must precede footprintOfVias, which compares padstacks by their
    // ids on the board.
    padstack = int16_t(forVias && !merge_.padstacks[padstack] ? 1 : padstackOfPad(padstack));
  }
  const int ofVias = forVias ? footprintOfVias(*record) : 0;
  int id = ofVias != 0 ? ofVias : footprintToUpdate(*record);
  if (id == 0) id = SymCreate();
  merge_.footprints.set(position, id);
  if (ofVias != 0) return id;
  // Keeps a second footprint of the same name in the file from overwriting this one.
  merged_.insert(id);
  record->original = 0, record->uid = 0;
  if (const DbSym* const board = activeDb->footprints->records.at(id)) {
    if (!merge_.bringsNews(uidByName(board->name), uidByName(record->name), kNewFootprint)) {
      merge_.footprintsThatStay.insert(id);
      return id;
    }
    // The comparison must come before SymPut, which replaces the board's pads.
    if (!hasSamePads(*board, *record)) reportMerge(messageText(kOtherPads, NameStr(board->name)));
    record->uid = board->uid;
    drawings_.deleteOf(id);  // that of the file comes with it
  }
  SymPut(id, record.get());
  return id;
}

/// The board has one for each of its via padstacks, which bears the padstack's name.
int FootprintMerge::footprintOfVias(const DbSym& record) const {
  for (int id = 1; id <= activeDb->header.footprintCount; id++) {
    const DbSym& board = *activeDb->footprints->records.at(id);
    // The exclusive or leaves the bit set where just one of the two is for free vias or test
    // points.
    if ((board.flags ^ record.flags) & kFootprintFreeViaOrTestPoint || board.original != 0)
      continue;
    if (board.padCount == 1 && board.pad[1].padstack == record.pad[1].padstack) return id;
  }
  return 0;
}

/// The board's namesake, 0 none. Parts that stand on one with other pads would lose pins, so the
/// file's comes beside it, and is found there by the next merge.
int FootprintMerge::footprintToUpdate(const DbSym& record) const {
  RecordTable<DbSym>& footprints = activeDb->footprints->records;
  int unused = 0;
  for (int id = 0; (id = footprints.findInAnyCase(NameStr(record.name), id)) != 0;) {
    const DbSym& board = *footprints.at(id);
    if (board.original != 0 || merged_.contains(id)) continue;
    // A namesake with as many pads wins at once, even if an unused one with another number was met
    // before it. If the file's has 14 pads and the only namesake has 8 and is in use, the answer
    // is 0 and a new one is made.
    if (board.padCount == record.padCount) return id;
    if (unused == 0 && !CompSymNext(0, id)) unused = id;
  }
  return unused;
}

void FootprintMerge::package(DbPack& record) {
  completePackage(*merge_.file);
  int id = PackFind(merge_.file->name(0));
  // A uid from the file must not stay: the package keeps that of the board's namesake, or has 0 if
  // it is new.
  record.uid = 0;
  if (id != 0) {
    DbPack board;
    PackGetHeader(id, &board);
    record.uid = board.uid;
  } else {
    id = PackCreate();
  }
  PackPut(id, &record);
  merge_.packages.set(merge_.file->position(kKindPackage), id);
}
