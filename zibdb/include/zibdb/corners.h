// What connection editing, reduction and repair share about corners.
#pragma once

#include <algorithm>
#include <span>

#include "zibdb/drawing_tables.h"
#include "zibdb/numbers.h"
#include "zibdb/records.h"

constexpr int kMostCornersByInsertion = kMaxCorners - 1;

inline Point placeOf(const DbCrn& corner) { return {corner.x, corner.y}; }

inline void moveTo(DbCrn& corner, Point place) {
  corner.x = place.x;
  corner.y = place.y;
}

/// Locked and latched corners stay where people put them.
inline bool isHeld(const DbCrn& corner) { return corner.flags & (kCornerLocked | kCornerLatched); }

inline bool isArc(const DbCrn& corner) { return corner.flags & (kCornerArc | kCornerArcCentre); }

inline std::span<const DbCrn> cornersOf(const DbConn& connection) {
  return {connection.corner, size_t(connection.cornerCount)};
}

/// The corners that a segment begins at: all but the last.
inline std::span<const DbCrn> segmentsOf(const DbConn& connection) {
  return {connection.corner, size_t(std::max(connection.cornerCount - 1, 0))};
}

inline bool hasVia(const DbConn& connection) {
  return std::ranges::any_of(cornersOf(connection), [](const DbCrn& c) { return c.via != 0; });
}

/// Whether any of its segments is copper.
inline bool hasTrack(const DbConn& connection) {
  return std::ranges::any_of(segmentsOf(connection), [](const DbCrn& c) { return c.layer != 0; });
}

/// Whether all of them are.
inline bool isRouted(const DbConn& connection) {
  return std::ranges::all_of(segmentsOf(connection), &DbCrn::layer);
}

/// The flags of an arc's centre for the way back.
inline int16_t turnedRound(int16_t flags) {
  const int direction = flags & kCornerArcCentre;
  const bool hasOne = direction != 0 && direction != kCornerArcCentre;
  return hasOne ? int16_t(flags ^ kCornerArcCentre) : flags;
}

/// Whether the way from a over b to c runs back over itself.
bool turnsBack(const DbCrn& a, const DbCrn& b, const DbCrn& c);

inline bool hasShapeOn(int padstack, int layer) {
  return padstack != 0 && ThruGetPtr(padstack)->level[layer].shape != kShapeNone;
}

inline bool hasTestPoint(const DbCrn& corner) {
  return corner.via != 0 && (ThruGetPtr(corner.via)->flags & kPadstackTestPoint);
}
