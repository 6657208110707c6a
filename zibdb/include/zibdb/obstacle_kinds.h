// What the kinds of obstacles are to those who work with copper. Everyone who asks for more than
// one kind takes a set from here.
#pragma once

#include "zibdb/records.h"

using ObstacleKinds = uint32_t;  ///< a bit for each

template <class... Kind>
constexpr ObstacleKinds kindSet(Kind... kind) {
  return (... | (ObstacleKinds{1} << kind));
}
constexpr bool isAmong(ObstacleKinds kinds, int kind) { return kind < 32 && (kinds >> kind & 1); }

constexpr ObstacleKinds kEveryKind = ~ObstacleKinds{0};

/// Copper along their corners, and all over.
constexpr ObstacleKinds kCopperLines = kindSet(kObsTrack, kObsComponentOutline);
constexpr ObstacleKinds kCopperAreas = kindSet(kObsCopperArea, kObsSolidCopper);
constexpr ObstacleKinds kDrawnCopper = kCopperLines | kCopperAreas;

/// What keeps copper out. The board's outline does so with what lies outside of it.
constexpr ObstacleKinds kKeepOuts = kindSet(kObsViaKeepOut, kObsRouteKeepOut, kObsTrackKeepOut);
constexpr ObstacleKinds kBarriers = kKeepOuts | kindSet(kObsBoardOutline);

/// Loading makes tracks and drawings of the open lines of old boards.
constexpr ObstacleKinds kOldLines = kindSet(kObsOpenLine);

/// Only on a plane is a pour's cut-out more than an aid to the pour.
constexpr ObstacleKinds kPlotted =
    kDrawnCopper | kOldLines | kindSet(kObsBoardOutline, kObsInsertionOutline, kObsCopperPour);

/// The checks and the router may be told to leave drawings out.
constexpr ObstacleKinds drawnCopper(bool withDrawings) {
  return withDrawings ? kDrawnCopper : kDrawnCopper & ~kindSet(kObsComponentOutline);
}

/// Whether that copper has an inside, whatever its fill style.
constexpr bool isFilledKind(int kind) { return isAmong(kCopperAreas, kind); }

/// Whether its inside is part of it.
constexpr bool hasInside(int kind) { return isAmong(kCopperAreas | kKeepOuts, kind); }
