/*
 * Brings the net, connection and attribute records of a file into the tables of the open board,
 * giving them the ids that hold there. net() enters a net's board id under its position in the
 * file; connection() and attribute() translate through that table, so nets have to come before
 * them. net() also remembers which nets keep the board's rules and which had no tracks, and the
 * later two go by it. Records whose net or owner has no counterpart are dropped.
 */
#include "zibdb/core/merge/nets.h"

#include "messages/library.h"
#include "zibdb/attributes.h"
#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/files/board_load.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/tables/net_table.h"
#include "zibdb/corners.h"
#include "zibdb/database.h"
#include "zibdb/message_format.h"

using namespace texts::merged_nets;

static bool hasTracks(int net) {
  int id = ConnNetFirst(net);
  while (id != 0 && !hasTrack(*ConnGetPtr(id))) id = ConnNetNext(id);
  return id != 0;
}

void NetMerge::net(DbNet& record) {
  merge_.file->createNames(&record);
  if (record.routeLayers != -1) {
    // Bit i - 1 stands for layer i. If layer 3 of the file is layer 5 here, bit 2 (4) becomes bit
    // 4 (16); a layer without a counterpart loses its bit. A mask of -1 skips this, since
    // translating it could clear bits.
    uint32_t mask = 0;
    for (int i = 1; i <= kMaxLayers; i++)
      if (uint32_t(record.routeLayers) >> (i - 1) & 1 && merge_.layers[i])
        mask |= 1u << (merge_.layers[i] - 1);
    record.routeLayers = int32_t(mask);
  }
  const std::string& name = merge_.netInFile().name;
  record.name = NameCreate(name.c_str());
  int id = merge_.netInFile().id;
  const int32_t uidInFile = record.uid;
  record.uid = merge_.uidOfNew(uidInFile, NetFindUID);
  if (id != 0) {
    settleRules(id, record), dropPlanesOf(id);
    // Has to be asked before connections of the file are stored under this net, or their tracks
    // would count as the board's.
    if (!hasTracks(id)) withoutTracks_.insert(id);
    reportMerge(messageText(kMerged, name));
  } else {
    id = NetCreate();
    reportMerge(messageText(kAdded, name));
  }
  NetPut(id, &record);
  merge_.uidsInFile[NetGetPtr(id)->uid] = uidInFile;
  merge_.nets.set(merge_.file->position(kKindNet), id);
}

/// What only the board has changed stays.
void NetMerge::settleRules(int net, DbNet& record) {
  // Copies of both, as record is overwritten below while values of either side are still needed.
  const DbNet board = *NetGetPtr(net), ofFile = record;
  const int position = merge_.file->position(kKindNet);
  const FileScope& file = merge_.scope;
  const int32_t uidInFile = file.nets()[position].uid;
  // The board's whole record may win here; name, color and routing flags are then decided one by
  // one. The position in keepRules_ makes attribute() skip the file's via, spacing and width rules
  // for this net.
  if (file.leavesRules(board.uid, uidInFile, kNetRules))
    keepRules_.insert(position), record = board;
  else if (merge_.updates())
    dropRulesOf(net);
  record.uid = board.uid, record.name = ofFile.name;
  const Changed color = file.changeOf(board.uid, uidInFile, kNetColor);
  record.color = color.isOnlyOnBoard() ? board.color : ofFile.color;
  const bool keepsRouting = file.changeOf(board.uid, uidInFile, kRouting).isOnlyOnBoard();
  const int routing = (keepsRouting ? board : ofFile).flags & kRoutingFlags;
  record.flags = int16_t((record.flags & ~kRoutingFlags) | routing);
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

/// Those of layers that the file has given to other nets.
void NetMerge::dropPlanesOf(int net) const {
  for (const DbAttr& plane : attributesOf(kAttrNetPlane, kKindNet, net)) {
    const Changed change = merge_.changeOf(LevGetPtr(plane.minorId)->uid, kPlaneNets);
    if (merge_.scope.isCopy() && change.inFile && !change.isAlike) removeAttribute(plane);
  }
}

/// A plane has one net, and a copy takes it from none. False: it stays with that.
bool NetMerge::givePlane(int layer, int net) const {
  for (const DbAttr& plane : attributesOf(kAttrNetPlane, kKindNet, 0, layer)) {
    if (plane.majorId == net) continue;
    // Without updating, the first other net found on the layer keeps it, and attribute() then does
    // not store the file's plane. When updating, each other net loses its plane here and the loop
    // goes on.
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

void NetMerge::connection(DbConn& record) {
  mapIds(kKindNet, merge_.nets, kKindConnection, &record);
  mapIds(kKindComponent, merge_.components, kKindConnection, &record);
  mapIds(kKindLayer, merge_.layers, kKindConnection, &record);  // unrouted where there is none
  if (record.net == 0) return;
  Changed tracks = merge_.changeOf(NetGetPtr(record.net)->uid, kTracks);
  tracks.onBoard &= !withoutTracks_.contains(record.net);  // nothing of it keeps the file's away
  for (int i = 0; i < record.cornerCount; i++) {
    DbCrn& corner = record.corner[i];
    corner.x += merge_.way.x;
    corner.y += merge_.way.y;
    layersOfFile_.noteCopper(corner.layer, tracks);
    if (corner.via == 0) continue;
    // A via kind without a counterpart becomes 1, as 0 would mean no via, and its place is counted
    // in otherVias. The corner has been shifted by then, so that is the place on the board.
    const int kind = merge_.viaKind(corner.via);
    if (kind == 0) merge_.otherVias.add(placeOf(corner), 1);
    corner.via = uint8_t(kind != 0 ? kind : 1);
  }
  storeRecord(*merge_.file, kKindConnection);
}

// The checks in the switch go by ids as the file has them, since keepRules_ and takesField() know
// positions in the file. Only after it are the ids translated, and what follows goes by those of
// the board.
void NetMerge::attribute(DbAttr& record) {
  if (record.majorKind == kKindComponent && merge_.known.parts[record.majorId].isLeftOut) return;
  switch (record.key) {
    case kAttrNetVia:
    case kAttrNetSpacing:
    case kAttrNetWidth:
      if (keepRules_.contains(record.majorId)) return;
      break;
    case kAttrJumperLength:
    case kAttrNetPlane:
    case kAttrTestPin:  // where a pour begins
    case 20:            // only other programs write it
      break;
    case kAttrPartField:
      if (!partsOfFile_.takesField(record.majorId, record.minorId)) return;
      break;
    case kAttrIdInNetlist:
      if (!merge_.updates()) return;  // the netlist does not know copies
      break;
    case kAttrFormerName:
    case kAttrToldName:
      return merge_.updates() && record.majorKind == kKindComponent ? formerName(record) : void();
    default:
      return;
  }
  record.word = 0;
  const auto mapped = [this](int kind, int16_t& id) {
    const FileIds* ids = kind == kKindLayer       ? &merge_.layers
                         : kind == kKindPadstack  ? &merge_.padstacks
                         : kind == kKindFootprint ? &merge_.footprints
                         : kind == kKindComponent ? &merge_.components
                         : kind == kKindNet       ? &merge_.nets
                                                  : nullptr;
    // A kind without a table and id 0 pass unchanged; an id that turns into 0 has no counterpart,
    // and the record is dropped.
    if (!ids || id == 0) return true;
    id = int16_t((*ids)[id]);
    return id != 0;
  };
  if (!mapped(record.majorKind, record.majorId) || !mapped(record.minorKind, record.minorId))
    return;
  if (record.key == kAttrTestPin) record.word = CompGetPtr(record.majorId)->uid;
  if (record.key == kAttrNetPlane && record.value != 0) {
    const Changed plane = merge_.changeOf(LevGetPtr(record.minorId)->uid, kPlaneNets);
    if (plane.isOnlyOnBoard()) return;
    layersOfFile_.noteCopper(record.minorId, plane);
    if (!givePlane(record.minorId, record.majorId)) return;
  }
  storeRecord(*merge_.file, kKindAttribute);
}

/// Of a pin that was swapped, or how often the schematic was told of a part's other names.
void NetMerge::formerName(DbAttr& record) const {
  record.majorId = int16_t(merge_.components[record.majorId]);
  if (record.majorId == 0) return;
  merge_.file->createNames(&record);
  record.word = partsOfFile_.uidOf(record.word);
  if (record.minorId != 0) return merge_.swapsInFile.push_back(record);
  DbAttr told;
  // The higher count stays: with 3 on the board, 2 from the file changes nothing and 4 replaces
  // it. A former name with minorId 0 is not stored here; PartMerge::putFirstNames() writes those.
  const bool isKnown = AttrGet(kAttrToldName, kKindComponent, record.majorId, 0, &told);
  if (record.key == kAttrToldName && !(isKnown && told.extra >= record.extra)) AttrPut(&record);
}
