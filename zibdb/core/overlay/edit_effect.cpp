// Whether the open edit makes a difference. One that makes none is no step to undo, and the last
// edit stays what Undo takes back.
//
// What counts is what a person has made. Subnets and marks follow from the board; and copper or
// drawing that is deleted and made again just as it was has only changed its number, which nobody
// but the tables knows. The same goes for the end where a connection or an outline begins, and for
// which of those that meet in a via has it.
#include <algorithm>
#include <array>
#include <cstring>
#include <functional>
#include <set>
#include <span>
#include <string>
#include <utility>

#include "zibdb/core/database/open_database.h"
#include "zibdb/core/overlay/overlay.h"
#include "zibdb/corners.h"
#include "zibdb/edit_level.h"
#include "zibdb/geometry.h"
#include "zibdb/scratch.h"

std::string essenceOf(int kind, const void* record) {
  const Scratch<DbSym> essence;
  const int length = lengthOfRecord(kind, record);
  std::memcpy(essence.get(), record, length);
  if (kind == kKindConnection) {
    auto& route = *reinterpret_cast<DbConn*>(essence.get());
    std::memset(&route, 0, offsetof(DbConn, fromComp));  // extents
    route.flags &= ~(kConnThroughPlane | kConnVisited | kConnTested);
    for (int i = 0; i < route.cornerCount; ++i) route.corner[i].subnet = 0;
    DbCrn& end = route.corner[std::max(route.cornerCount - 1, 0)];
    end.layer = 0, end.width = 0;  // no segment begins there
    if (std::pair(route.fromComp, route.fromPin) > std::pair(route.toComp, route.toPin))
      ConnReverse(&route);
  } else if (kind == kKindObstacle) {
    std::memset(essence.get(), 0, offsetof(DbObs, width));  // name, unique id and extents
    const auto& outline = *reinterpret_cast<const DbObs*>(essence.get());
    const ScratchObs other;  // the same the other way round
    std::memcpy(other.get(), essence.get(), length);
    std::reverse_copy(outline.corner, outline.corner + outline.cornerCount, other->corner);
    for (DbCrn& corner : std::span(other->corner, other->cornerCount))
      corner.flags = turnedRound(corner.flags);
    if (std::memcmp(other.get(), essence.get(), length) < 0)
      std::memcpy(essence.get(), other.get(), length);
  } else if (kind == kKindText) {
    std::memset(essence.get(), 0, offsetof(DbText, strokeWidth));
  } else if (kind == kKindComponent) {
    auto& part = *reinterpret_cast<DbComp*>(essence.get());
    part.xMin = part.yMin = part.xMax = part.yMax = 0;
  }
  return {reinterpret_cast<const char*>(essence.get()), size_t(length)};
}

namespace {

/// Others refer to records of other kinds by their numbers.
bool isKnownByItself(int kind) {
  return kind != kKindConnection && kind != kKindObstacle && kind != kKindText;
}

/// What is made again gets a new name. What stays has the one that a person gave it.
bool isRenamed(const OverlayEntry& entry) {
  const auto nameOf = [](const void* record) { return static_cast<const DbObs*>(record)->name; };
  return entry.view.kind == kKindObstacle && nameOf(entry.stored.get()) != nameOf(entry.record);
}

using Vias = std::set<std::array<int, 4>>;  ///< net, place and padstack

void moveVias(int kind, std::string& essence, Vias& vias) {
  if (kind != kKindConnection || essence.empty()) return;
  auto& route = *reinterpret_cast<DbConn*>(essence.data());
  for (DbCrn& corner : std::span(route.corner, route.cornerCount))
    if (const int via = std::exchange(corner.via, 0); via != 0)
      vias.insert({route.net, corner.x, corner.y, via});
}

}  // namespace

bool editChangesNothing() {
  const std::hash<std::string> hashOf;
  std::array<size_t, kOverlayKinds> balance{};  ///< hashes of what comes, less those of what goes
  Vias viasBefore, viasAfter;
  for (const OverlayEntry& entry : requireDb(5255224, 24).overlay->edit) {
    const int kind = entry.view.kind;
    if (entry.isVoid()) continue;
    const bool isNew = entry.isCreated() || !entry.stored, isDeleted = entry.isDeleted();
    if (entry.gone || entry.view.flags & kAltExists) return false;
    if (isKnownByItself(kind) && (isNew || isDeleted)) return false;
    const RecordCopy now = isNew ? nullptr : storedRecord(kind, entry.view.id, entry.record);
    std::string before = isNew ? "" : essenceOf(kind, entry.stored.get()),
                after = isDeleted ? "" : essenceOf(kind, entry.record);
    if (!isNew && !isDeleted && isRenamed(entry)) return false;
    if (!isNew && (!now || essenceOf(kind, now.get()) != before)) return false;  // written already
    moveVias(kind, before, viasBefore), moveVias(kind, after, viasAfter);
    if (before == after) continue;
    if (isKnownByItself(kind)) return false;
    if (!isNew) balance[kind] -= hashOf(before);
    if (!isDeleted) balance[kind] += hashOf(after);
  }
  return viasBefore == viasAfter && balance == decltype(balance){};
}
