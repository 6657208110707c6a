// Merging a board file into the open board.
//
// The file is read twice: first only to learn what it speaks for, so that a damaged one changes
// nothing. Then each record updates its namesake or becomes a new one, and what it refers to
// follows the maps from the file's ids to the board's. Last, copper gives way (copper_merge.h).
#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/database/rules.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/files/report_unit.h"
#include "zibdb/core/merge/copper_merge.h"
#include "zibdb/core/merge/drawings.h"
#include "zibdb/core/merge/file_scope.h"
#include "zibdb/core/merge/footprints.h"
#include "zibdb/core/merge/layers.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/merging.h"
#include "zibdb/core/merge/nets.h"
#include "zibdb/core/merge/parts.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/core/merge/swaps.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"
#include "zibdb/forget_undo.h"
#include "zibdb/last_merge.h"
#include "zibdb/lengths.h"
#include "zibdb/message_format.h"

namespace {

int otherRules = 0;  ///< since the last merge

// A snapshot of the active board's rules at the moment of construction; the entry for an id is at
// id - 1.
struct AllRules {
  AllRules() {
    for (int id = 1; id <= boardHeader().netCount; ++id) ofNets.push_back(rulesOfNet(id));
    for (int id = 1; id <= boardHeader().layerCount; ++id) ofLayers.push_back(rulesOfLayer(id));
  }
  std::vector<Rules> ofNets, ofLayers;
};

/// The same copper may pass a weaker check than before.
void reportOtherRules(const AllRules& former) {
  // Taken only now, when the records are in, to compare with the snapshot from before them.
  const AllRules now;
  const auto compare = [](const Rules& a, const Rules& b, int message, int name) {
    if (a.choices == b.choices && std::ranges::equal(a.lengths, b.lengths, isSameLength)) return;
    reportMerge(messageText(message, NameStr(name))), ++otherRules;
  };
  otherRules = 0;
  // Runs over the former entries only: a net that has just come has no earlier rules to differ
  // from.
  for (size_t i = 0; i < former.ofNets.size(); ++i)
    compare(former.ofNets[i], now.ofNets[i], texts::merged_nets::kOtherRules,
            NetGetPtr(int(i) + 1)->name);
  // Document, drill and unused layers are left out of the comparison.
  for (size_t i = 0; i < former.ofLayers.size(); ++i)
    if (const DbLev& layer = *LevGetPtr(int(i) + 1);
        !(layer.flags & (kLayerDocument | kLayerDrill | kLayerUnused)))
      compare(former.ofLayers[i], now.ofLayers[i], texts::merged_layers::kOtherSpacings,
              layer.name);
}

class Merge {
 public:
  Merge(const FileScope& scope, int flags) : merge_(scope, flags) {}

  void run(const char* path);

 private:
  void readRecords(const char* path);
  void store(BoardFile& file, int kind);

  // Members are built in the order of declaration, and each helper is handed those above it, so
  // this order must stay.
  Merging merge_;
  LayerMerge layers_{merge_};
  DrawingMerge drawings_{merge_, layers_};
  FootprintMerge footprints_{merge_, layers_, drawings_};
  PartMerge parts_{merge_, footprints_, drawings_};
  NetMerge nets_{merge_, layers_, parts_};
};

constexpr int kRepair = kPendingReconnect | kPendingConnections;

/// What comes in keeps its uid, and the next merge knows it by that.
void skipUidsOf(const dbView& file) {
  // Uids count down, so the lower counter lies beyond what either side has given out: with 900 on
  // the board and 850 in the file, counting goes on from 850.
  activeDb->header.uidCounter = std::min(activeDb->header.uidCounter, file.uidCounter);
  DbBranchUIDs();
}

/// A merge deletes neither parts nor nets: names those that only the board has.
void reportWhatStays(const Merging& merge, int formerParts) {
  // Goes up to the count from before the merge, which leaves out parts that were appended. Free
  // vias are not named either.
  for (int id = 1; id <= formerParts; id++)
    if (const DbComp& part = *CompGetPtr(id); !isFreeVia(part) && !merge.components.holds(id))
      reportMerge(messageText(texts::merge_report::kPartStays, NameStr(part.name)));
  for (int id = 1; id <= boardHeader().netCount; id++)
    if (!merge.nets.holds(id))
      reportMerge(messageText(texts::merge_report::kNetStays, NameStr(NetGetPtr(id)->name)));
}

void Merge::run(const char* path) {
  if (merge_.flags & kLoadComponents) skipUidsOf(merge_.scope.version());
  if (merge_.updates()) merge_.known.renameOnBoard();
  // This count and the flags below must be taken before readRecords, which changes the board.
  const int formerParts = activeDb->header.componentCount;
  const int due = activeDb->header.flags & kBoardBackAnnotationDue;
  const int pending = activeDb->header.flags & kRepair;
  // Both flags are raised while components come in; `pending` remembers which of them were set
  // before.
  if (merge_.flags & kLoadComponents) activeDb->header.flags |= kRepair;
  readRecords(path);
  if (merge_.flags & kLoadComponents) {
    parts_.finish();
    if (merge_.updates() && !merge_.scope.isTemplate()) reportWhatStays(merge_, formerParts);
    // If mergeCopper returns false, the flags go back to their former state before DbRepair runs.
    // For a library it is not called at all, and the flags stay raised.
    if (!(activeDb->header.marks & kMarkLibrary) && !mergeCopper(merge_))
      activeDb->header.flags = int16_t((activeDb->header.flags & ~kRepair) | pending);
  }
  DbRepair();
  if (merge_.scope.isCopy()) {
    activeDb->header.flags |= kPendingConnections;  // of what was traced anew
    DbRepair();
    // Noted after both repairs, so that it follows the last change they make to the board.
    noteMerge(merge_.scope.saves(), merge_.uidsInFile);
  }
  dbView& header = activeDb->header;
  // Puts this one bit back as it was before the merge, whatever the steps between have done to it.
  header.flags = int16_t((header.flags & ~kBoardBackAnnotationDue) | due);
  header.modified = 1;
}

void Merge::readRecords(const char* path) {
  // Must precede the first stored record, or there would be nothing former to compare with.
  const AllRules former;
  activeDb->header.strategyEntry = 0;
  BoardFile file = merge_.scope.file();
  // Points to a local, so it is good only while this function runs; the steps that run() takes
  // afterwards cannot use it.
  merge_.file = &file;
  for (int kind = file.next(); kind != kKindFileEnd; kind = file.next()) {
    // Layers are settled before any other kind is stored, as those records may refer to them. The
    // call is repeated for every such record, so settle() has to bear that.
    if (kind != kKindLayer) layers_.settle();
    store(file, kind);
  }
  // Once more for a file whose last records are layers, where the loop never got to it.
  layers_.settle();
  layers_.putStrategies();
  layers_.settleUses();
  parts_.joinClusters();
  // Compares after the layers' strategies and uses are in place, so that their effect on the rules
  // is included.
  reportOtherRules(former);
  if (merge_.updates())
    parts_.putFirstNames(), merge_.origins.keepNets(settleSwaps(merge_, parts_.pinsOfBoard()));
  drawings_.finish();
  activeDb->header.strategyEntry = 0;
  LogStrStr("Loaded file ", path);
}

void Merge::store(BoardFile& file, int kind) {
  const auto wants = [this](int flag) { return (merge_.flags & flag) != 0; };
  // Scales the record in place before it is handed out, so the handlers below get lengths in the
  // board's units.
  if (merge_.factor != 1) scaleRecord(kind, &file.record<std::byte>(), merge_.factor);
  switch (kind) {
    case kKindHeader:
      // Where the condition fails, `void()` does nothing and the record is dropped. The same form
      // serves the cases below.
      return wants(kLoadStrategies) && !file.isOld() ? layers_.fanout(file.header()) : void();
    case kKindRoutingStrategy:
      return wants(kLoadStrategies) ? layers_.strategy(file.record<DbSf>()) : void();
    case kKindLayer:
      // Layers are handed on whatever the flags say; the other helpers are built on layers_.
      return layers_.layer(file.record<DbLev>());
    case kKindPadstack:
      return wants(kLoadPadstacks) ? footprints_.padstack(file.record<DbThru>()) : void();
    case kKindFootprint:
      return wants(kLoadComponents) ? footprints_.footprint(file.record<DbSym>()) : void();
    case kKindPackage:
      return wants(kLoadComponents) ? footprints_.package(file.record<DbPack>()) : void();
    case kKindComponent:
      return wants(kLoadComponents) ? parts_.component(file.record<DbComp>()) : void();
    case kKindNet:
      return wants(kLoadNets) ? nets_.net(file.record<DbNet>()) : void();
    case kKindConnection:
      return wants(kLoadNets) ? nets_.connection(file.record<DbConn>()) : void();
    case kKindObstacle:
      return wants(kLoadObstacles) ? drawings_.obstacle(file.record<DbObs>()) : void();
    case kKindText:
      return wants(kLoadTexts) ? drawings_.text(file.record<DbText>()) : void();
    case kKindColorRule:
      // The board's colors go once, at the first color rule of the file. A file without any leaves
      // them alone.
      if (wants(kLoadColorRules) && file.position(kind) == 1) layers_.forgetColors();
      return layers_.colorRule(file.record<DbColor>());
    case kKindAttribute:
      // Attributes come with the other records, or when components and nets are both loaded; one
      // of these alone is not enough.
      if (wants(kLoadOthers) || (wants(kLoadComponents) && wants(kLoadNets)))
        nets_.attribute(file.record<DbAttr>());
      return;
    case kKindReport:
      // Uses the unit noted in the job itself; a job without a note passes unchanged.
      shiftInBoardUnits(file.record<DbReport>());
      return wants(kLoadReports) ? storeRecord(file, kind) : void();
    case kKindPlacementStrategy:
      return wants(kLoadStrategies) ? storeRecord(file, kind) : void();
    case kKindUnknown:
      // Kept whatever the flags say, except for what isSaveHistory recognizes.
      return isSaveHistory(file.record<DbUnknown>()) ? void() : storeRecord(file, kind);
    default:
      return wants(kLoadOthers) ? storeRecord(file, kind) : void();
  }
}

}  // namespace

int rulesOfLastMerge() { return otherRules; }

void mergeFile(const char* path, int flags) {
  // The first reading belongs here, ahead of forgetUndo and all that alters the board.
  const FileScope scope(path, flags);
  forgetUndo();
  reportMerge(messageText(texts::merge_report::kLoading, path));
  if (updatesBoard(flags)) noteSave();
  if (!scope.hasNews()) reportMerge(LangStr(texts::merge_report::kNoNews));
  // Runs before the records are merged, so they meet the technology already taken over.
  if (flags & kLoadTechnology && scope.hasHeader()) takeTechnology(scope);
  if (activeDb->saves.isConverted) DbRepair();  // before anything comes that is new
  Merge(scope, flags).run(path);
}
