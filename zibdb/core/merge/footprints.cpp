#include "zibdb/core/merge/footprints.h"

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
  if (a.shape != b.shape || a.shape == kShapeNone) return a.shape == b.shape;
  return isSameLength(a.left, b.left) && isSameLength(a.right, b.right) &&
         isSameLength(a.bottom, b.bottom) && isSameLength(a.top, b.top);
}

static bool hasSamePads(const DbSym& a, const DbSym& b) {
  return std::equal(
      a.pad + 1, a.pad + a.padCount + 1, b.pad + 1, b.pad + b.padCount + 1,
      [](const DbSymPad& one, const DbSymPad& other) {
        return one.padstack == other.padstack && isSamePlace({one.x, one.y}, {other.x, other.y});
      });
}

void FootprintMerge::padstack(DbThru& record) {
  merge_.file->createNames(&record);
  padstacks_.push_back(record);
  const int position = merge_.file->position(kKindPadstack);
  const int match = ThruFind(merge_.file->name(0));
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
  board.name = record.name;
  board.flags = record.flags;
  bool hasOtherSizes = false;
  for (int i = 1; i <= kMaxLayers; i++) {
    const int layer = merge_.layers[i];
    if (layer == 0 || (!isNew && layersOfFile_.isUnusedInFile(layer))) continue;
    DbThruLev& level = board.level[layer];
    hasOtherSizes |= !isSameSize(level, record.level[i]);
    level = record.level[i];
  }
  if (hasOtherSizes && !isNew) reportMerge(messageText(kOtherSizes, NameStr(record.name)));
  ThruPut(id, &board);
  return id;
}

/// A via padstack that the board lacks becomes an ordinary one as soon as a pad needs it.
int FootprintMerge::padstackOfPad(int id) {
  if (merge_.padstacks[id] == 0 && id > 0 && id < std::ssize(padstacks_))
    merge_.padstacks.set(id, putPadstack(0, padstacks_[id]));
  return merge_.padstacks[id] ? merge_.padstacks[id] : 1;
}

std::optional<bool> FootprintMerge::isFromBelow(int copy) const {
  const int original = originals_[copy];
  if (original == 0 || original >= std::ssize(pads_)) return {};
  if (original == copy) return false;
  const auto levelsOf = [this](const DbSymPad& pad) -> const auto& {
    return padstacks_[pad.padstack < std::ssize(padstacks_) ? pad.padstack : 0].level;
  };
  const auto areBothThere = [](const DbThruLev& one, const DbThruLev& other) {
    return (one.shape == kShapeNone) == (other.shape == kShapeNone);
  };
  for (size_t i = 0; i < std::min(pads_[copy].size(), pads_[original].size()); i++) {
    const DbSymPad &ofCopy = pads_[copy][i], &ofOriginal = pads_[original][i];
    if (!std::ranges::equal(levelsOf(ofCopy), levelsOf(ofOriginal), areBothThere)) return true;
    if (ofCopy.x != 0 && std::abs(ofCopy.x) == std::abs(ofOriginal.x))
      return ofCopy.x != ofOriginal.x;
  }
  return {};
}

void FootprintMerge::footprint(DbSym& record) {
  const int position = merge_.file->position(kKindFootprint);
  completeFootprint(*merge_.file);
  pads_.emplace_back(record.pad + 1, record.pad + 1 + record.padCount);
  originals_.push_back(record.original);
  const std::vector<int16_t>& padCounts = merge_.scope.padCounts();
  const bool hasOriginal = record.original > 0 && record.original < std::ssize(padCounts);
  if (hasOriginal && padCounts[record.original] != record.padCount) {
    changedCopies_[position] = record.original;
  } else if (hasOriginal && record.original > position) {
    earlyCopies_.emplace_back(position, record.original);
    return;
  }
  if (const int match = record.original ? counterpartOfCopy(record) : 0)
    return merge_.footprints.set(position, match);
  if (record.original) originals_[position] = position;

  const bool forVias = record.flags & kFootprintFreeViaOrTestPoint;
  for (int i = 1; i <= record.padCount; i++) {
    int16_t& padstack = record.pad[i].padstack;
    padstack = int16_t(forVias && !merge_.padstacks[padstack] ? 1 : padstackOfPad(padstack));
  }
  if (const int own = forVias ? footprintOfVias(record) : 0)
    return merge_.footprints.set(position, own);
  int id = footprintToUpdate(record);
  record.original = 0;
  record.uid = 0;
  if (id != 0) {
    const ScratchSym board;
    SymGet(id, board.get());
    if (!hasSamePads(*board, record)) reportMerge(messageText(kOtherPads, NameStr(board->name)));
    record.uid = board->uid;
    drawings_.deleteOf(id);  // that of the file comes with it
  } else {
    id = SymCreate();
  }
  SymPut(id, &record);
  merge_.footprints.set(position, id);
  merged_.insert(id);
}

int FootprintMerge::originalOfChanged(int copy) const {
  const auto changed = changedCopies_.find(copy);
  return changed != changedCopies_.end() ? merge_.footprints[changed->second] : 0;
}

/// A part that gets another footprint keeps the place of its copy, so the original may come later.
void FootprintMerge::matchEarlyCopies() {
  for (const auto& [copy, original] : earlyCopies_)
    merge_.footprints.set(copy, merge_.footprints[original]);
  earlyCopies_.clear();
}

/// The board has one for each of its via padstacks, which bears the padstack's name.
int FootprintMerge::footprintOfVias(const DbSym& record) const {
  for (int id = 1; id <= activeDb->header.footprintCount; id++) {
    const DbSym& board = *activeDb->footprints->records.at(id);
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
  for (int id = 0; (id = footprints.findInAnyCase(merge_.file->name(0), id)) != 0;) {
    const DbSym& board = *footprints.at(id);
    if (board.original != 0 || merged_.contains(id)) continue;
    if (board.padCount == record.padCount) return id;
    if (unused == 0 && !CompSymNext(0, id)) unused = id;
  }
  return record.original ? 0 : unused;
}

/// A component's own copy goes back to the footprint that it was made from: the one that came
/// with the file, else one of the board that bears the first part of its name.
int FootprintMerge::counterpartOfCopy(const DbSym& record) const {
  const int original = merge_.footprints[record.original];
  if (original && SymPads(original) == record.padCount) return original;
  std::string name = merge_.file->name(0);
  for (size_t cut = name.rfind('_'); cut != std::string::npos; cut = name.rfind('_')) {
    name.resize(cut);
    const int match = SymFind(name.c_str());
    if (match == 0 || SymPads(match) != record.padCount) continue;
    const ScratchSym head;
    SymGetHeader(match, head.get());
    if (head->original == 0) return match;
  }
  return 0;
}

void FootprintMerge::package(DbPack& record) {
  completePackage(*merge_.file);
  int id = PackFind(merge_.file->name(0));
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
