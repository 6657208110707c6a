#include "zibdb/core/merge/nets.h"

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"

using namespace texts::merged_nets;

void NetMerge::renameFormerNets() {
  names_ = RenamedNets(merge_.scope, merge_.swaps);
  names_.rename();
}

void NetMerge::net(DbNet& record) {
  merge_.file->createNames(&record);
  if (record.routeLayers != -1) {
    uint32_t mask = 0;
    for (int i = 1; i <= kMaxLayers; i++)
      if (uint32_t(record.routeLayers) >> (i - 1) & 1 && merge_.layers[i])
        mask |= 1u << (merge_.layers[i] - 1);
    record.routeLayers = int32_t(mask);
  }
  const std::string name = names_.onBoard(merge_.file->name(0));
  record.name = NameCreate(name.c_str());
  int id = namesakeOf(name.c_str());
  record.uid = 0;
  if (id != 0) {
    record.uid = NetGetPtr(id)->uid;
    if (merge_.updates()) dropRulesOf(id);
    reportMerge(messageText(kMerged, name));
  } else {
    id = NetCreate();
    reportMerge(messageText(kAdded, name));
  }
  NetPut(id, &record);
  merge_.nets.set(merge_.file->position(kKindNet), id);
}

/// A board from outside may have two nets of one name: they pair off with the file's in their
/// order.
int NetMerge::namesakeOf(const char* name) const {
  const int first = NetFind(name);
  int id = first;
  while (merge_.nets.holds(id)) id = activeDb->nets->records.find(Key::kName, NameFind(name), id);
  return id != 0 ? id : first;
}

/// Those of the file hold, and it may have none. It says nothing of layers that it does not use.
void NetMerge::dropRulesOf(int net) const {
  for (const DbAttr& rule : attributesOf(kAttrNetVia, kKindNet, net))
    if (merge_.padstacks.holds(rule.minorId)) removeAttribute(rule);
  for (const int key : {kAttrNetSpacing, kAttrNetWidth})
    for (const DbAttr& rule : attributesOf(key, kKindNet, net))
      if (merge_.layers.holds(rule.minorId) && !layersOfFile_.isUnusedInFile(rule.minorId))
        removeAttribute(rule);
}

/// A plane has one net, and a copy takes it from none. False: it stays with that.
bool NetMerge::givePlane(int layer, int net) const {
  for (const DbAttr& plane : attributesOf(kAttrNetPlane, kKindNet, 0, layer)) {
    if (plane.majorId == net) continue;
    if (!merge_.updates()) {
      reportMerge(
          messageText(kPlaneStays, NameStr(LevGetPtr(layer)->name), NameStr(NetGetPtr(net)->name)));
      return false;
    }
    reportMerge(messageText(kLeavesPlane, NameStr(NetGetPtr(plane.majorId)->name),
                            NameStr(LevGetPtr(layer)->name)));
    removeAttribute(plane);
  }
  return true;
}

/// Its track leads to the pin that has the net in the file, or to a part that is left out.
void NetMerge::followSwaps(DbConn& record, bool isCut) const {
  const Pin from = merge_.swaps.hereOf(fromPin(record)), to = merge_.swaps.hereOf(toPin(record));
  if (from == fromPin(record) && to == toPin(record) && !isCut) return;
  setFromPin(record, from), setToPin(record, to);
  if (record.cornerCount > 2) {
    record.corner[1] = record.corner[record.cornerCount - 1];
    record.cornerCount = 2;
  }
  for (int i = 0; i < record.cornerCount; i++) record.corner[i].layer = record.corner[i].via = 0;
}

void NetMerge::connection(DbConn& record) {
  const std::set<int>& leftOut = merge_.scope.renamed().leftOut;
  const bool isCut = leftOut.contains(record.fromComp) || leftOut.contains(record.toComp);
  mapIds(kKindNet, merge_.nets, kKindConnection, &record);
  mapIds(kKindComponent, merge_.components, kKindConnection, &record);
  followSwaps(record, isCut);
  mapIds(kKindLayer, merge_.layers, kKindConnection, &record);  // unrouted where there is none
  for (int i = 0; i < record.cornerCount; i++) {
    DbCrn& corner = record.corner[i];
    corner.x += merge_.dx;
    corner.y += merge_.dy;
    layersOfFile_.warnOfOtherUse(corner.layer);
    if (corner.via == 0) continue;
    const int padstack = merge_.padstacks[corner.via];
    const bool forVias = padstack >= 1 && padstack <= activeDb->header.viaPadstackCount;
    corner.via = uint8_t(forVias ? padstack : 1);
    if (!forVias) merge_.formerNets.noteOtherVia(placeOf(corner));
  }
  if (record.net != 0) storeRecord(*merge_.file, kKindConnection);
}

void NetMerge::attribute(DbAttr& record) {
  switch (record.key) {
    case kAttrJumperLength:
    case kAttrNetVia:
    case kAttrNetPlane:
    case kAttrNetSpacing:
    case kAttrNetWidth:
    case 20:
      break;
    case kAttrFormerName:  // of a part, or of a pin that was swapped
      if (!merge_.updates() || record.majorKind != kKindComponent) return;
      break;
    case kAttrToldName:
      if (!merge_.scope.isCopy()) return;
      break;
    default:
      return;
  }
  const bool isFormerName = record.key == kAttrFormerName || record.key == kAttrToldName;
  record.word = isFormerName ? partsOfFile_.uidOf(record.word) : 0;
  const auto mapped = [this](int kind, int16_t& id) {
    const FileIds* ids = kind == kKindLayer       ? &merge_.layers
                         : kind == kKindPadstack  ? &merge_.padstacks
                         : kind == kKindFootprint ? &merge_.footprints
                         : kind == kKindComponent ? &merge_.components
                         : kind == kKindNet       ? &merge_.nets
                                                  : nullptr;
    if (!ids || id == 0) return true;
    id = int16_t((*ids)[id]);
    return id != 0;
  };
  if (!mapped(record.majorKind, record.majorId) || !mapped(record.minorKind, record.minorId))
    return;
  if (isFormerName && partsOfFile_.keepsFormerName(record)) return;
  if (record.key == kAttrNetPlane && record.value != 0) {
    layersOfFile_.warnOfOtherUse(record.minorId);
    if (!givePlane(record.minorId, record.majorId)) return;
  }
  storeRecord(*merge_.file, kKindAttribute);
}
