/*
 * Translates database records to an older binary layout and back. toOldForm() and fromOldForm()
 * mirror each other kind by kind, so a change to one layout has to be made in both. Widths are
 * kept there as 16-bit multiples of `units.width`, and the insertion points of footprints at a
 * fixed resolution. What the old layout has no room for is dropped on the way out and comes back
 * as zero or a default.
 */
#include "zibdb/core/old_form.h"

#include <algorithm>
#include <cstring>

#include "zibdb/core/numbers.h"

namespace {

// Written byte for byte, so the order and sizes of the fields are the format: 4 + 4 + 4 + 2 + 2 =
// 16.
struct OldSymPad {
  int32_t pinName;
  int32_t x, y;
  int16_t padstack;
  int16_t flags;
};
static_assert(sizeof(OldSymPad) == 16);

// As long as DbNet, though its widths take 2 bytes each instead of 4: the reserved words at the
// end make up for it.
struct OldNet {
  int32_t name;
  int32_t uid;
  int32_t color;
  int32_t routeLayers;
  uint16_t minWidth, connWidth, maxWidth;
  uint8_t lengthGroup;
  uint8_t group;
  uint8_t weight;
  uint8_t reconnection;
  int16_t flags;
  int32_t minLength, maxLength;
  int32_t reserved[2];
};
static_assert(sizeof(OldNet) == sizeof(DbNet));

// 12 bytes a corner. The four packed fields fill the 32 bits exactly, so a layer can be 31 at
// most.
struct OldConnCorner {
  int32_t x, y;
  uint32_t packed;  ///< from the lowest bit: width 16, via 8, flags 3, layer 5
};

// The head up to the corners: 4 + 28 + 4 + 8 + 2 + 2 = 48 bytes. The 28 in the middle are copied
// as one block, which holds only while DbObs keeps those fields together and in this order.
struct OldObsHead {
  int32_t name;
  uint8_t sameAsNow[28];  ///< uid to fill pitch
  uint8_t layer, kind, fill, fillAngle;
  int16_t flags, net, owner, reserved42;
  uint16_t clearance;
  int16_t cornerCount;
};
static_assert(sizeof(OldObsHead) == 48);

struct OldObsCorner {
  int32_t x, y;
  int16_t flags;  ///< 1 centre of a clockwise arc, 2 of a counter-clockwise one
  int16_t reserved;
};

// Pad 1 thus starts at 32 + 16 = 48, just behind the head.
constexpr int kOldSymPads = 32;  ///< offset of pad 0, which is not a pad
constexpr int kOldConnHead = 36;
constexpr int kObsSame = offsetof(DbObs, uid);
constexpr int kOldAttribute = 20;
// Kinds from this one on are written as kOldSubstituteKind and come back as that, not as what they
// were.
constexpr int kFirstNewObstacleKind = 20;
constexpr uint8_t kOldSubstituteKind = 5;
constexpr int kInchResolution = 60;

template <class T>
T load(const void* from, int offset) {
  // Copied rather than cast, for records in a buffer need not be aligned for T.
  T value;
  std::memcpy(&value, static_cast<const char*>(from) + offset, sizeof value);
  return value;
}

template <class T>
void store(void* to, int offset, const T& value) {
  std::memcpy(static_cast<char*>(to) + offset, &value, sizeof value);
}

/// `value` times `by`, divided by `over` and rounded; cut to the range of coordinates.
int32_t inProportion(int64_t value, int by, int over) {
  // Half of the divisor is added away from zero, because the division cuts towards zero. With 60
  // over 1000, 9 gives (540 + 500) / 1000 = 1, and -9 gives -1. The product is made in 64 bits, so
  // it is cut to the range only after the division.
  const int64_t product = value * by, half = product < 0 ? -over / 2 : over / 2;
  return int32_t(std::clamp<int64_t>((product + half) / over, -kNoCoordinate, kNoCoordinate));
}

int32_t width(uint16_t units, int unit) {
  // Multiplied in 64 bits, as 65535 times a large unit would not fit into 32.
  return int32_t(std::min<int64_t>(int64_t{units} * unit, kNoCoordinate));
}

}  // namespace

void toOldForm(int kind, const void* record, const OldUnits& units, void* old) {
  // Divides the widths below, so it must not be 0.
  const int d = units.width;
  switch (kind) {
    case kKindFootprint: {
      const auto& now = *static_cast<const DbSym*>(record);
      // Clears the bytes up to pad 1. The head copied next may be shorter than that.
      std::memset(old, 0, 48);
      std::memcpy(old, record, kFootprintHeadSize);
      // Overwrites the copied value with the scaled one: at a resolution of 600, 1200 becomes 1200
      // * 60 / 600 = 120. The pads' places are not scaled.
      store(old, offsetof(DbSym, insertX),
            inProportion(now.insertX, kInchResolution, units.resolution));
      store(old, offsetof(DbSym, insertY),
            inProportion(now.insertY, kInchResolution, units.resolution));
      for (int i = 1; i <= now.padCount; i++) {
        const DbSymPad& pad = now.pad[i];
        // Pads count from 1. Their pin names are not handed on: the field gets 0.
        store(old, kOldSymPads + int(sizeof(OldSymPad)) * i,
              OldSymPad{0, pad.x, pad.y, pad.padstack, pad.flags});
      }
      return;
    }
    case kKindNet: {
      const auto& now = *static_cast<const DbNet*>(record);
      // Widths lose their remainder: with a unit of 100, 2599 is stored as 25 and comes back as
      // 2500.
      store(old, 0,
            OldNet{now.name,
                   now.uid,
                   now.color,
                   now.routeLayers,
                   uint16_t(now.minWidth / d),
                   uint16_t(now.connWidth / d),
                   uint16_t(now.maxWidth / d),
                   now.lengthGroup,
                   now.group,
                   now.weight,
                   now.reconnection,
                   now.flags,
                   now.minLength,
                   now.maxLength,
                   {}});
      return;
    }
    case kKindConnection: {
      const auto& now = *static_cast<const DbConn*>(record);
      // The head is the same in both forms except for reserved32, which is cleared.
      std::memcpy(old, record, kOldConnHead);
      store(old, offsetof(DbConn, reserved32), int16_t{0});
      // The packed flags have 3 bits, 24 to 26. Any other flag would run into the layer above
      // them, so it is masked out.
      constexpr int kept = kCornerLocked | kCornerLatched | kCornerArc;
      for (int i = 0; i < now.cornerCount; i++) {
        const DbCrn& corner = now.corner[i];
        // With a unit of 100, width 2500, via 2, layer 3 and no flags give 25 + (2 << 16) + (3 <<
        // 27) = 402784281.
        const uint32_t packed = uint16_t(corner.width / d) | uint32_t{corner.via} << 16 |
                                uint32_t(corner.flags & kept) << 24 | uint32_t{corner.layer} << 27;
        store(old, kOldConnHead + int(sizeof(OldConnCorner)) * i,
              OldConnCorner{corner.x, corner.y, packed});
      }
      return;
    }
    case kKindObstacle: {
      const auto& now = *static_cast<const DbObs*>(record);
      // The name is not set afterwards, so it is written as 0.
      OldObsHead head = {};
      std::memcpy(head.sameAsNow, static_cast<const char*>(record) + kObsSame,
                  sizeof head.sameAsNow);
      head.layer = now.layer;
      head.kind = now.kind >= kFirstNewObstacleKind ? kOldSubstituteKind : now.kind;
      head.fill = now.fill;
      head.fillAngle = now.fillAngle;
      head.flags = now.flags;
      head.net = now.net;
      head.owner = now.owner;
      head.reserved42 = now.reserved42;
      head.clearance = uint16_t(now.clearance / d);
      head.cornerCount = now.cornerCount;
      store(old, 0, head);
      for (int i = 0; i < now.cornerCount; i++) {
        const DbCrn& corner = now.corner[i];
        // If both flags are set, clockwise wins, and fromOldForm() chooses in the same order.
        // Width, via and layer of the corner are not written.
        const int16_t arc = corner.flags & kCornerClockwise          ? 1
                            : corner.flags & kCornerCounterClockwise ? 2
                                                                     : 0;
        store(old, int(sizeof head + sizeof(OldObsCorner) * i),
              OldObsCorner{corner.x, corner.y, arc, 0});
      }
      return;
    }
    case kKindAttribute:
      std::memcpy(old, record, kOldAttribute);
      return;
    // Records of other kinds are not touched: `old` keeps what it held.
    default:
      return;
  }
}

// `record` needs room for the pads or corners that the old record counts, as they are written
// straight behind its head.
void fromOldForm(int kind, const void* old, const OldUnits& units, void* record) {
  const int d = units.width;
  switch (kind) {
    case kKindFootprint: {
      auto& now = *static_cast<DbSym*>(record);
      // Before the copy, so that fields of the head which the old form lacks are 0.
      std::memset(record, 0, footprintSize(0));
      std::memcpy(record, old, kFootprintHeadSize);
      // Scales in place what the copy has just brought, the other way round: 120 * 600 / 60 = 1200
      // again.
      now.insertX = inProportion(now.insertX, units.resolution, kInchResolution);
      now.insertY = inProportion(now.insertY, units.resolution, kInchResolution);
      for (int i = 1; i <= now.padCount; i++) {
        const auto pad = load<OldSymPad>(old, kOldSymPads + int(sizeof(OldSymPad)) * i);
        now.pad[i] = {.pinName = 0,
                      .x = pad.x,
                      .y = pad.y,
                      .padstack = pad.padstack,
                      .flags = pad.flags,
                      .reserved = 0};
      }
      return;
    }
    case kKindNet: {
      const auto net = load<OldNet>(old, 0);
      auto& now = *static_cast<DbNet*>(record);
      // The name is left at 0, although toOldForm() writes one.
      now = {.name = 0,
             .uid = net.uid,
             .color = net.color,
             .routeLayers = net.routeLayers,
             .minWidth = width(net.minWidth, d),
             .connWidth = width(net.connWidth, d),
             .maxWidth = width(net.maxWidth, d),
             .lengthGroup = net.lengthGroup,
             .group = net.group,
             .weight = net.weight,
             .reconnection = net.reconnection,
             .minLength = net.minLength,
             .maxLength = net.maxLength,
             .flags = net.flags,
             .reserved = 0};
      return;
    }
    case kKindConnection: {
      auto& now = *static_cast<DbConn*>(record);
      // Brings cornerCount too, so it has to come before the loop.
      std::memcpy(record, old, kOldConnHead);
      for (int i = 0; i < now.cornerCount; i++) {
        const auto corner = load<OldConnCorner>(old, kOldConnHead + int(sizeof(OldConnCorner)) * i);
        // Undoes the packing: of 402784281 the low 16 bits are 25, which gives width 2500. Shifted
        // by 16 the low byte is via 2, and shifted by 27 it is layer 3.
        now.corner[i] = {.x = corner.x,
                         .y = corner.y,
                         .width = width(uint16_t(corner.packed), d),
                         .via = uint8_t(corner.packed >> 16),
                         .layer = uint8_t(corner.packed >> 27),
                         .flags = int16_t(corner.packed >> 24 & 7),
                         .subnet = 0,
                         .companion = 0};
      }
      return;
    }
    case kKindObstacle: {
      const auto head = load<OldObsHead>(old, 0);
      auto& now = *static_cast<DbObs*>(record);
      now.name = 0;
      std::memcpy(static_cast<char*>(record) + kObsSame, head.sameAsNow, sizeof head.sameAsNow);
      now.layer = head.layer;
      now.kind = head.kind;
      now.fill = head.fill;
      now.fillAngle = head.fillAngle;
      now.flags = head.flags;
      now.net = head.net;
      now.owner = head.owner;
      now.reserved42 = head.reserved42;
      // The old form has no such field.
      now.pourOrder = 0;
      // Set before the loop, which counts by it.
      now.cornerCount = head.cornerCount;
      now.clearance = width(head.clearance, d);
      for (int i = 0; i < now.cornerCount; i++) {
        const auto corner = load<OldObsCorner>(old, int(sizeof head + sizeof(OldObsCorner) * i));
        const int arc = corner.flags & 1   ? kCornerClockwise
                        : corner.flags & 2 ? kCornerCounterClockwise
                                           : 0;
        now.corner[i] = {.x = corner.x,
                         .y = corner.y,
                         .width = 0,
                         .via = 0,
                         .layer = 0,
                         .flags = int16_t(arc),
                         .subnet = 0,
                         .companion = 0};
      }
      return;
    }
    case kKindAttribute:
      // The old attribute may be shorter than DbAttr, so what it does not fill must be 0 first.
      std::memset(record, 0, sizeof(DbAttr));
      std::memcpy(record, old, kOldAttribute);
      return;
    default:
      return;
  }
}
