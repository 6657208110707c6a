// The ids of other records that a record holds, and how they follow when those move.
#include <algorithm>
#include <iterator>

#include "zibdb/base.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/database.h"

namespace {

/// A renumbering of the records of one kind.
class Renumbering {
 public:
  // The map is borrowed, not copied. It is indexed by old id and needs `count` + 1 entries, as
  // entry 0 is read too.
  Renumbering(int kind, const int16_t* map, int count) : kind_(kind), map_(map), count_(count) {}

  int kind() const { return kind_; }
  // Ids outside the map stay, negative markers among them. With count 3 and the map {0, 2, 0, 1},
  // id 1 becomes 2, 2 becomes 0, 3 becomes 1, and 7 and -1 remain.
  int of(int id) const { return id >= 0 && id <= count_ ? map_[id] : id; }

  // A template because records keep ids in fields of different widths; the new id is cast back to
  // that of the field.
  template <class Id>
  void follow(Id& id) const {
    id = Id(of(id));
  }

  /// An owner is a footprint above 0 and minus a component below.
  void followOwner(int16_t& owner) const {
    if (kind_ == kKindFootprint && owner > 0) follow(owner);
    // Looked up without its sign, since `of` leaves negative ids alone: with 3 moving to 1, owner
    // -3 becomes -1. A map that gives 0 makes the piece the board's own.
    if (kind_ == kKindComponent && owner < 0) owner = int16_t(-of(-owner));
  }

 private:
  int kind_;
  const int16_t* map_;
  int count_;
};

/// What a padstack and a net hold for each layer moves with the layer.
void renumber(DbThru& padstack, const Renumbering& ids) {
  if (ids.kind() != kKindLayer) return;
  // Collected apart, because two layers may change places and writing in place would overwrite one
  // of them. Level 0 stays; a level that no layer moves to ends up empty, and a layer mapped to 0
  // loses what it had.
  DbThruLev moved[kMaxLayers + 1] = {padstack.level[0]};
  for (int layer = 1; layer <= kMaxLayers; ++layer) {
    const int to = ids.of(layer);
    if (to >= 1 && to <= kMaxLayers) moved[to] = padstack.level[layer];
  }
  std::copy(std::begin(moved), std::end(moved), padstack.level);
}

void renumber(DbNet& net, const Renumbering& ids) {
  // -1 has all 32 bits set and is kept whole; moved bit by bit, it would lose those of removed
  // layers.
  if (ids.kind() != kKindLayer || net.routeLayers == -1) return;
  uint32_t moved = 0;
  for (int layer = 1; layer <= 32; ++layer) {
    const int to = ids.of(layer);
    // Bit 0 is layer 1. If layer 2 goes and 3 becomes 2, the value 5 (layers 1 and 3) turns into 3
    // (layers 1 and 2).
    const bool may = uint32_t(net.routeLayers) >> (layer - 1) & 1;
    if (may && to >= 1 && to <= 32) moved |= 1u << (to - 1);
  }
  net.routeLayers = int32_t(moved);
}

void renumber(DbSym& footprint, const Renumbering& ids) {
  if (ids.kind() == kKindPadstack) {
    for (int pad = 1; pad <= footprint.padCount; ++pad) ids.follow(footprint.pad[pad].padstack);
  }
  // Footprints refer to each other here, so their own records need a pass too when footprints are
  // renumbered.
  if (ids.kind() == kKindFootprint) ids.follow(footprint.original);
}

void renumber(DbComp& component, const Renumbering& ids) {
  if (ids.kind() == kKindFootprint) ids.follow(component.footprint);
  if (ids.kind() == kKindPackage) ids.follow(component.package);
  // The cluster is itself a component id, so components need a pass when components move.
  if (ids.kind() == kKindComponent) ids.follow(component.cluster);
}

void renumber(DbConn& connection, const Renumbering& ids) {
  if (ids.kind() == kKindComponent) {
    ids.follow(connection.fromComp);
    ids.follow(connection.toComp);
  }
  if (ids.kind() == kKindNet) ids.follow(connection.net);
  // Corners count from 0, unlike the pads of a footprint, which count from 1.
  for (int i = 0; i < connection.cornerCount; ++i) {
    if (ids.kind() == kKindLayer) ids.follow(connection.corner[i].layer);
    if (ids.kind() == kKindPadstack) ids.follow(connection.corner[i].via);
  }
}

void renumber(DbObs& obstacle, const Renumbering& ids) {
  if (ids.kind() == kKindLayer) ids.follow(obstacle.layer);
  // A net of 0 or below is not looked up, so it stays whatever entry 0 of the map says.
  if (ids.kind() == kKindNet && obstacle.net > 0) ids.follow(obstacle.net);
  ids.followOwner(obstacle.owner);
}

void renumber(DbText& text, const Renumbering& ids) {
  if (ids.kind() == kKindLayer) ids.follow(text.layer);
  ids.followOwner(text.owner);
}

void renumber(DbAttr& attribute, const Renumbering& ids) {
  // The kind stored beside each id tells what it refers to. Both pairs are tested by themselves,
  // as they may be of the same kind.
  if (attribute.majorKind == ids.kind()) ids.follow(attribute.majorId);
  if (attribute.minorKind == ids.kind()) ids.follow(attribute.minorId);
}

void renumber(DbReport& report, const Renumbering& ids) {
  if (ids.kind() != kKindLayer) return;
  // Entry 0 is not used, so the last index is one less than the array's size. The clamp keeps a
  // bad count in the record from leading outside the array.
  const int entries = std::clamp<int>(report.layerCount, 0, std::size(report.layer) - 1);
  for (int i = 1; i <= entries; ++i) ids.follow(report.layer[i].layer);
}

template <class Record>
void renumberLayer(Record& record, const Renumbering& ids) {
  if (ids.kind() == kKindLayer) ids.follow(record.layer);
}

}  // namespace

// Changes one record in place: `kind` is what was renumbered, `recordKind` says what `record`
// points to and so decides the cast. Pass each record once per renumbering, since a second pass
// would take the new ids for old ones.
void KindRenumberRefs(int kind, const int16_t* map, int count, int recordKind, void* record) {
  const Renumbering ids(kind, map, count);
  switch (recordKind) {
    case kKindLayer:
      if (kind == kKindLayer) ids.follow(static_cast<DbLev*>(record)->pairedLayer);
      return;
    case kKindPadstack:
      return renumber(*static_cast<DbThru*>(record), ids);
    case kKindFootprint:
      return renumber(*static_cast<DbSym*>(record), ids);
    case kKindComponent:
      return renumber(*static_cast<DbComp*>(record), ids);
    case kKindNet:
      return renumber(*static_cast<DbNet*>(record), ids);
    case kKindConnection:
      return renumber(*static_cast<DbConn*>(record), ids);
    case kKindObstacle:
      return renumber(*static_cast<DbObs*>(record), ids);
    case kKindText:
      return renumber(*static_cast<DbText*>(record), ids);
    case kKindColorRule:
      return renumberLayer(*static_cast<DbColor*>(record), ids);
    case kKindAttribute:
      return renumber(*static_cast<DbAttr*>(record), ids);
    case kKindReport:
      return renumber(*static_cast<DbReport*>(record), ids);
    case kKindError:
      return renumberLayer(*static_cast<DbError*>(record), ids);
    // These are named although nothing in them changes, so that only an unknown record kind
    // reaches the error.
    case kKindRoutingStrategy:
    case kKindPlacementStrategy:
    case kKindPackage:
    case kKindDcode:
    case kKindPinMap:
    case kKindNode:
      return;
    default:
      ComErrInt(5220533, kind);
  }
}
