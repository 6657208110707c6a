/*
 * Converts single records between their form in memory and an older, tighter layout of bytes.
 * toOldForm and fromOldForm choose an overload by the kind, and both directions rely on the same
 * offsets, so a change to one needs the same change in the other. Not everything survives the way
 * there and back: widths become whole multiples of a unit, and fields without a place in the old
 * layout return as 0. The caller owns both buffers, which need room for as many pads or corners as
 * the record counts.
 */
#include "zibdb/core/files/old_form.h"

#include <algorithm>
#include <cstring>

namespace {

struct OldSymPad {
  int32_t pinName;
  int32_t x, y;
  int16_t padstack;
  int16_t flags;
};
static_assert(sizeof(OldSymPad) == 16);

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
// The narrower widths and the two reserved words add up to 44 bytes, the size of the current
// record.
static_assert(sizeof(OldNet) == sizeof(DbNet));

struct OldConnCorner {
  int32_t x, y;
  uint32_t packed;  ///< from the lowest bit: width 16, via 8, flags 3, layer 5
};

struct OldObsHead {
  int32_t name;
  uint8_t sameAsNow[28];  ///< uid to fill pitch
  uint8_t layer, kind, fill, fillAngle;
  int16_t flags, net, owner, trackFlags;
  uint16_t clearance;
  int16_t cornerCount;
};
static_assert(sizeof(OldObsHead) == 48);

struct OldObsCorner {
  int32_t x, y;
  int16_t flags;  ///< 1 centre of a clockwise arc, 2 of a counter-clockwise one
  int16_t reserved;
};

constexpr int kOldSymPads = 32;  ///< offset of pad 0, which is not a pad
constexpr int kOldConnHead = 36;
constexpr int kFirstNewObstacleKind = 20;
constexpr uint8_t kOldSubstituteKind = 5;
constexpr int kInchResolution = 60;

// Copying byte by byte lets a value lie at any offset, whatever alignment its type would need.
template <class T>
T load(const void* from, int offset) {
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
  // The product is taken in 64 bits so that it cannot overflow before the cut. Halves round away
  // from zero: 7 times 1 over 2 gives 4, and -7 gives -4.
  const int64_t product = value * by, half = product < 0 ? -over / 2 : over / 2;
  return int32_t(std::clamp<int64_t>((product + half) / over, -kNoCoordinate, kNoCoordinate));
}

/// Widths are counted in `unit`s of at most 16 bits; a larger one becomes the largest there is.
uint16_t counted(int32_t width, int unit) {
  // The division drops the remainder: a width of 128 in units of 10 is counted as 12 and comes
  // back as 120. Negative widths become 0.
  return uint16_t(std::clamp<int32_t>(width / unit, 0, UINT16_MAX));
}
int32_t widthOf(uint16_t count, int unit) {
  return int32_t(std::min<int64_t>(int64_t{count} * unit, kNoCoordinate));
}

// ------------------------------------------------------------------------------- footprints

void toOld(const DbSym& now, const OldUnits& units, void* old) {
  // Clears the head and the slot of pad 0, which together fill the 48 bytes before pad 1, so that
  // no stray bytes stay there.
  std::memset(old, 0, 48);
  std::memcpy(old, &now, kFootprintHeadSize);
  // Has to follow the copy of the head, which has just put the unconverted insertion point here.
  // Only this point is converted; the positions of pads go over as they are.
  store(old, offsetof(DbSym, insertX),
        inProportion(now.insertX, kInchResolution, units.resolution));
  store(old, offsetof(DbSym, insertY),
        inProportion(now.insertY, kInchResolution, units.resolution));
  for (int i = 1; i <= now.padCount; i++) {
    const DbSymPad& pad = now.pad[i];
    // Pad 3 lies at 32 + 3 * 16 = 80. The name of the pin is written as 0 and is 0 again after
    // reading.
    store(old, kOldSymPads + int(sizeof(OldSymPad)) * i,
          OldSymPad{0, pad.x, pad.y, pad.padstack, pad.flags});
  }
}

void fromOld(const void* old, const OldUnits& units, DbSym& now) {
  std::memset(&now, 0, footprintSize(0));
  // This also brings padCount, which sets how many pads the loop below writes.
  std::memcpy(&now, old, kFootprintHeadSize);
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
}

// ------------------------------------------------------------------------------------- nets

void toOld(const DbNet& now, const OldUnits& units, void* old) {
  store(old, 0,
        OldNet{.name = now.name,
               .uid = now.uid,
               .color = now.color,
               .routeLayers = now.routeLayers,
               .minWidth = counted(now.minWidth, units.width),
               .connWidth = counted(now.connWidth, units.width),
               .maxWidth = counted(now.maxWidth, units.width),
               .lengthGroup = now.lengthGroup,
               .group = now.group,
               .weight = now.weight,
               .reconnection = now.reconnection,
               .flags = now.flags,
               .minLength = now.minLength,
               .maxLength = now.maxLength,
               .reserved = {}});
}

void fromOld(const void* old, const OldUnits& units, DbNet& now) {
  const auto net = load<OldNet>(old, 0);
  // The name is not taken over, though the old record has one; whoever needs it must set it after
  // this call.
  now = {.name = 0,
         .uid = net.uid,
         .color = net.color,
         .routeLayers = net.routeLayers,
         .minWidth = widthOf(net.minWidth, units.width),
         .connWidth = widthOf(net.connWidth, units.width),
         .maxWidth = widthOf(net.maxWidth, units.width),
         .lengthGroup = net.lengthGroup,
         .group = net.group,
         .weight = net.weight,
         .reconnection = net.reconnection,
         .minLength = net.minLength,
         .maxLength = net.maxLength,
         .flags = net.flags,
         .reserved = 0};
}

// ------------------------------------------------------------------------------ connections

void toOld(const DbConn& now, const OldUnits& units, void* old) {
  // These flags must lie in the lowest three bits, as fromOld keeps no others and higher ones
  // would run into the layer.
  constexpr int kKeptFlags = kCornerLocked | kCornerLatched | kCornerArc;
  std::memcpy(old, &now, kOldConnHead);
  // Clears two bytes of the head just copied, so that what the current record has there stays out
  // of the old form.
  store(old, offsetof(DbConn, reserved32), int16_t{0});
  for (int i = 0; i < now.cornerCount; i++) {
    const DbCrn& corner = now.corner[i];
    // A counted width of 12, via 1, flags 1 and layer 3 give 0x1901000C. Five bits are left for
    // the layer, so only 0 to 31 fit.
    const uint32_t packed = counted(corner.width, units.width) | uint32_t{corner.via} << 16 |
                            uint32_t(corner.flags & kKeptFlags) << 24 |
                            uint32_t{corner.layer} << 27;
    store(old, kOldConnHead + int(sizeof(OldConnCorner)) * i,
          OldConnCorner{corner.x, corner.y, packed});
  }
}

void fromOld(const void* old, const OldUnits& units, DbConn& now) {
  // The first 36 bytes are alike in both forms and include cornerCount, which the loop needs next.
  std::memcpy(&now, old, kOldConnHead);
  for (int i = 0; i < now.cornerCount; i++) {
    const auto corner = load<OldConnCorner>(old, kOldConnHead + int(sizeof(OldConnCorner)) * i);
    // The narrowing casts do part of the unpacking: 16 bits stay for the width and 8 for the via.
    // Flags need the mask because the layer lies above them.
    now.corner[i] = {.x = corner.x,
                     .y = corner.y,
                     .width = widthOf(uint16_t(corner.packed), units.width),
                     .via = uint8_t(corner.packed >> 16),
                     .layer = uint8_t(corner.packed >> 27),
                     .flags = int16_t(corner.packed >> 24 & 7),
                     .subnet = 0,
                     .companion = 0};
  }
}

// -------------------------------------------------------------------------------- obstacles

void toOld(const DbObs& now, const OldUnits& units, void* old) {
  OldObsHead head = {};
  // Copies 28 bytes from uid onwards, across several fields at once, so the order of these fields
  // in DbObs must stay as it is.
  std::memcpy(head.sameAsNow, &now.uid, sizeof head.sameAsNow);
  head.layer = now.layer;
  // Kinds from 20 upwards are written as 5 and stay 5 when read back, so the old form does not
  // keep them apart.
  head.kind = now.kind >= kFirstNewObstacleKind ? kOldSubstituteKind : now.kind;
  head.fill = now.fill;
  head.fillAngle = now.fillAngle;
  head.flags = now.flags;
  head.net = now.net;
  head.owner = now.owner;
  head.trackFlags = now.trackFlags;
  head.clearance = counted(now.clearance, units.width);
  head.cornerCount = now.cornerCount;
  store(old, 0, head);
  for (int i = 0; i < now.cornerCount; i++) {
    const DbCrn& corner = now.corner[i];
    // Clockwise wins if both flags are set, here and in reading. Widths, vias and layers of
    // corners have no place in this form.
    const int16_t arc = corner.flags & kCornerClockwise          ? 1
                        : corner.flags & kCornerCounterClockwise ? 2
                                                                 : 0;
    // The corners follow the head of 48 bytes in steps of 12, so corner 2 lies at 72.
    store(old, int(sizeof head + sizeof(OldObsCorner) * i),
          OldObsCorner{corner.x, corner.y, arc, 0});
  }
}

void fromOld(const void* old, const OldUnits& units, DbObs& now) {
  const auto head = load<OldObsHead>(old, 0);
  now.name = 0;
  // The mirror of the copy in toOld: it fills all fields from uid to the fill pitch in one go.
  std::memcpy(&now.uid, head.sameAsNow, sizeof head.sameAsNow);
  now.layer = head.layer;
  now.kind = head.kind;
  now.fill = head.fill;
  now.fillAngle = head.fillAngle;
  now.flags = head.flags;
  now.net = head.net;
  now.owner = head.owner;
  now.trackFlags = head.trackFlags;
  // The old form has no order of pouring, so each obstacle starts with 0.
  now.pourOrder = 0;
  now.cornerCount = head.cornerCount;
  now.clearance = widthOf(head.clearance, units.width);
  for (int i = 0; i < now.cornerCount; i++) {
    const auto corner = load<OldObsCorner>(old, int(sizeof head + sizeof(OldObsCorner) * i));
    // Tests single bits, so other bits in the old flags do no harm to the direction of the arc.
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
}

// ------------------------------------------------------------------------------- attributes

void toOld(const DbAttr& now, const OldUnits&, void* old) {
  // Only the leading bytes that the old form knows are written.
  std::memcpy(old, &now, kOldAttributeSize);
}

void fromOld(const void* old, const OldUnits&, DbAttr& now) {
  // Clearing comes first so that whatever lies beyond the old size is 0 and not left from an
  // earlier record.
  now = {};
  std::memcpy(&now, old, kOldAttributeSize);
}

}  // namespace

// Any other kind falls through the switch and leaves `old` as it was.
void toOldForm(int kind, const void* record, const OldUnits& units, void* old) {
  switch (kind) {
    case kKindFootprint:
      return toOld(*static_cast<const DbSym*>(record), units, old);
    case kKindNet:
      return toOld(*static_cast<const DbNet*>(record), units, old);
    case kKindConnection:
      return toOld(*static_cast<const DbConn*>(record), units, old);
    case kKindObstacle:
      return toOld(*static_cast<const DbObs*>(record), units, old);
    case kKindAttribute:
      return toOld(*static_cast<const DbAttr*>(record), units, old);
  }
}

// Needs the same units that the record was written with, or widths and insertion points come back
// in another scale. Kinds without a case leave `record` untouched.
void fromOldForm(int kind, const void* old, const OldUnits& units, void* record) {
  switch (kind) {
    case kKindFootprint:
      return fromOld(old, units, *static_cast<DbSym*>(record));
    case kKindNet:
      return fromOld(old, units, *static_cast<DbNet*>(record));
    case kKindConnection:
      return fromOld(old, units, *static_cast<DbConn*>(record));
    case kKindObstacle:
      return fromOld(old, units, *static_cast<DbObs*>(record));
    case kKindAttribute:
      return fromOld(old, units, *static_cast<DbAttr*>(record));
  }
}
