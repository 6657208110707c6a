// Which padstack a test point takes, and where it may stand.
#include <bit>
#include <utility>

#include "editor/base/lookups.h"
#include "editor/checks/checks.h"
#include "editor/checks/test_points/test_points.h"
#include "editor/clearances/board_index.h"
#include "zibdb.h"
#include "zibdb/copper.h"

namespace {

constexpr int kTop = 1, kBottom = 2;  ///< where the layers have other names

/// Bit L for layer L; of the layers without any of the flags.
uint32_t layersOf(int padstack, int unwanted = kLayerNoRoutedCopper) {
  // Bit 0 stays clear because layers count from 1, so an empty mask means the padstack has no
  // wanted layer at all.
  uint32_t layers = 0;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer)
    if (!(LevGetPtr(layer)->flags & unwanted) && ThruIsDefined(padstack, layer))
      layers |= 1u << layer;
  return layers;
}

/// Of those in the net's list, or (net 0) of all.
int bestPadstack(int layer, int net) {
  // Layer 0 stands for an open segment, which has no copper to choose a padstack for.
  if (layer == 0) return 0;
  // Pairs compare by their first member, so a padstack on one routing layer beats one on several,
  // whatever the sizes; width decides only among equals. One with (false, 60) is taken before one
  // with (true, 40).
  const auto rankOf = [&](int padstack) {
    const DbThruLev& shape = *ThruGetLevPtr(padstack, layer);
    return std::pair(tpMultiLayer(padstack), shape.left + shape.right);
  };
  int best = 0;
  for (int padstack = 1; padstack <= boardHeader().viaPadstackCount; ++padstack) {
    if (!isTestPadstack(padstack) || !ThruIsDefined(padstack, layer)) continue;
    if (net != 0 && !isInViaList(net, padstack)) continue;
    // The strict comparison keeps the lowest number when two rank alike.
    if (best == 0 || rankOf(padstack) < rankOf(best)) best = padstack;
  }
  return best;
}

// Real layers start at 1, so both values can share a result with a layer number.
constexpr int kWithoutPads = -1, kThroughHoles = 0;

/// One of those two, or the layer of a footprint that is mounted on the surface.
int footprintPadLayer(int footprint) {
  int layer = kWithoutPads;
  // Footprint 0 gives no pads, so the loop is skipped and kWithoutPads comes back. `known` holds
  // the padstack of the pad before, which saves examining a run of equal pads again.
  for (int pad = footprint ? SymPads(footprint) : 0, known = 0; pad >= 1; --pad) {
    const int padstack = SymGetThru(footprint, pad);
    if (std::exchange(known, padstack) == padstack) continue;
    // The argument replaces the default mask, so here a layer is dropped for kLayerDocument alone.
    const uint32_t layers = layersOf(padstack, kLayerDocument);
    // One pad on several layers settles it for the whole footprint. Otherwise the layer comes from
    // the first pad met that has one, counting down from the last: mask 0b100 gives layer 2.
    if (std::popcount(layers) > 1) return kThroughHoles;
    if (layers != 0 && layer == kWithoutPads) layer = std::countr_zero(layers);
  }
  return layer;
}

bool isOnSide(int padstack, const char* name, int otherwise) {
  // LevFind gives 0 for a name that no layer has, and then the fixed number is used. On a board
  // with one layer that may be 2, so the count is tested before the padstack is asked.
  const int named = LevFind(name), layer = named ? named : otherwise;
  return layer <= boardHeader().layerCount && ThruIsDefined(padstack, layer);
}

/// A part with leads covers the side where they come out.
bool covers(const DbComp& component, int padstack) {
  const bool onTop = isOnSide(padstack, "TOP", kTop), onBottom = isOnSide(padstack, "BOT", kBottom);
  const bool isBelow = component.flags & kCompBottom;
  switch (footprintPadLayer(component.footprint)) {
    case kWithoutPads:
      return false;
    case kThroughHoles:
      return isBelow ? onTop : onBottom;
    default:
      // The `!onBottom` belongs to parts on top alone. A padstack on both sides is therefore
      // covered by a surface part below, but not by one above.
      return isBelow ? onBottom : onTop && !onBottom;
  }
}

}  // namespace

bool isTestPadstack(int padstack) {
  // The range is tested first, so that a corner without a via (0) never reaches isTestPoint.
  return padstack >= 1 && padstack <= boardHeader().viaPadstackCount && isTestPoint(padstack);
}

// A mask of 0b0010 gives false and 0b0110 gives true; an empty mask has no single bit either and
// gives true.
bool tpMultiLayer(int padstack) { return !std::has_single_bit(layersOf(padstack)); }

int tpPadstack(int layer) { return bestPadstack(layer, 0); }

int tpNetHasRule(int net) {
  // Net 0 and nets without their own via list have no rule; the flag is read only after the number
  // is known to be valid.
  if (net < 1 || !(NetGetPtr(net)->flags & kNetViaList)) return 0;
  for (int padstack = 1; padstack <= boardHeader().viaPadstackCount; ++padstack)
    if (isTestPadstack(padstack) && isInViaList(net, padstack)) return 1;
  return 0;
}

int tpPadstackPick(const DbConn* connection, int corner) {
  // A corner's layer is that of the segment leaving it. Where that is open, the next segment is
  // tried; if that is open too, layer 0 makes bestPadstack return 0.
  int layer = connection->corner[corner].layer;
  if (layer == 0 && corner + 1 < connection->cornerCount)
    layer = connection->corner[corner + 1].layer;
  // Net 0 would make bestPadstack ignore via lists, so a connection without a net is turned away
  // here.
  return connection->net > 0 ? bestPadstack(layer, connection->net) : 0;
}

int tpCornerPadstack(const DbConn* connection, int corner) {
  // `corner` must be at least 1, as the segment arriving there is stored with the corner before.
  int in = connection->corner[corner - 1].layer, out = connection->corner[corner].layer;
  // If either side is open, both layers are replaced, and the padstack has to join layers 1 and 2.
  if (in == 0 || out == 0) in = kTop, out = kBottom;
  if (out > boardHeader().layerCount) return 0;
  const bool hasRule = tpNetHasRule(connection->net);
  // The choice for the arriving layer is tried first. As bestPadstack prefers padstacks on a
  // single layer, it may not reach the other one, hence the second candidate and the test on both
  // layers.
  for (const int padstack : {hasRule ? tpPadstackPick(connection, corner - 1) : tpPadstack(in),
                             hasRule ? tpPadstackPick(connection, corner) : tpPadstack(out)})
    if (padstack && ThruIsDefined(padstack, in) && ThruIsDefined(padstack, out)) return padstack;
  return 0;
}

int tpOverComp(int x, int y, int padstack) {
  // Returns the lowest id of a covering component, or 0 if there is none or the board allows test
  // points under parts.
  if (boardHeader().testUnderParts) return 0;
  for (int id = 1, count = boardHeader().componentCount; id <= count; ++id) {
    const DbComp& component = *CompGetPtr(id);
    // Free vias and test points are components too; without this test one could count as covering
    // its own place.
    if (!areWithin(component, Extents{x, y, x, y}) || (component.freeVia & kFreeViaOrTestPoint))
      continue;
    if (covers(component, padstack)) return id;
  }
  return 0;
}

bool tpSpotBlocked(Point at, int padstack, bool withVias) {
  MzGatherList near;
  for (const int layer : routingLayers) {
    if (!ThruIsDefined(padstack, layer)) continue;
    const DbLev& rules = *LevGetPtr(layer);
    const ViaShape shape = viaShape(padstack, layer);
    // The largest of the rules is used whatever the neighbour is, so the answer errs towards
    // blocked.
    int reach = shape.radius + std::max({rules.padToPad, rules.trackToPad, rules.trackToTrack,
                                         rules.viaToVia, rules.padToVia, rules.trackToVia});
    // The corner of a square is about 1.41 times as far from its centre as its side. Half as much
    // again covers that: 100 becomes 150.
    if (shape.square) reach += reach / 2;
    const auto isViaNear = [&](const DbCrn& corner) {
      return corner.via && DistPointPoint(at.x, at.y, corner.x, corner.y) <
                               viaShape(corner.via, layer).radius + reach;
    };
    MzQTreeGatherNear(at, at, kViaClass, layer, reach, near);
    for (const UrObjEntry& entry : near) {
      // A gathered pad blocks without being measured. A connection may have been gathered for a
      // track, so its vias are measured one by one.
      if (entry.kind == kPadEntry) return true;
      if (withVias && entry.kind == kConnectionEntry &&
          std::ranges::any_of(cornersOf(latestConn(entry.id)), isViaNear))
        return true;
    }
  }
  return false;
}

TestPointMap::TestPointMap()
    : grid_({boardHeader().xMin, boardHeader().yMin, boardHeader().xMax, boardHeader().yMax},
            boardHeader().netCount) {
  // Without a pitch the map stays empty, and tooNear returns nothing before it looks at the grid.
  if (boardHeader().testPitch < 1) return;
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    for (const DbCrn& corner : cornersOf(latestConn(id)))
      if (isTestPadstack(corner.via)) add(placeOf(corner), corner.via);
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (!(latestComp(id).freeVia & kFreeViaOrTestPoint)) continue;
    const PlacedPad pad(latestComp(id), 1);
    if (isTestPadstack(pad.padstack)) add(pad.at, pad.padstack, id);
  }
}

void TestPointMap::add(Point at, int padstack, int component) {
  // The grid's number must be the index that the spot is about to get, so this comes before
  // push_back.
  grid_.add(boxAround(at, at), int(spots_.size()));
  spots_.push_back({layersOf(padstack), component});
}

std::optional<TestPointMap::Neighbour> TestPointMap::tooNear(Point at, int padstack) const {
  const int pitch = boardHeader().testPitch;
  if (pitch < 1) return std::nullopt;
  const uint32_t layers = layersOf(padstack);
  std::optional<Neighbour> nearest;
  grid_.visit(boxAround(at, at, pitch), [&](int spot, const Extents& place) {
    const int distance = DistPointPoint(at.x, at.y, place.xMin, place.yMin);
    // A spot at exactly the same place is passed over, so a test point already in the map does not
    // find itself.
    if (Point{place.xMin, place.yMin} == at || !(spots_[spot].layers & layers)) return;
    // The visited box is a square, so the distance decides. With a pitch of 100, spots at 80 and
    // 60 give 60, while one at exactly 100 is far enough.
    if (distance < (nearest ? nearest->distance : pitch))
      nearest = {distance, spots_[spot].component};
  });
  return nearest;
}
