/*
 * Merges the copper of a board with that of a file, net by net. The constructor settles track ends
 * and reads both sides; run() then claims the room of pads and drawings, lets CopperChoice pick a
 * side for each net that differs, and clears what is in the way. Nets that cannot keep their
 * records as they are get copied aside, and are restored with new links after the old connections
 * are deleted. The two clearings and the sets of cut nets and lost vias carry the results from
 * step to step, so the order in run() matters.
 */
#include "zibdb/core/merge/copper_merge.h"

#include <map>
#include <set>
#include <vector>

#include "messages/library.h"
#include "zibdb/base.h"
#include "zibdb/copper_clearing.h"
#include "zibdb/core/database/open_database.h"
#include "zibdb/core/merge/copper_choice.h"
#include "zibdb/core/merge/copper_details.h"
#include "zibdb/core/merge/merge_report.h"
#include "zibdb/core/merge/places.h"
#include "zibdb/corners.h"
#include "zibdb/geometry.h"
#include "zibdb/message_format.h"
#include "zibdb/saved_links.h"
#include "zibdb/scratch.h"

namespace {

using namespace texts::copper_merge;

constexpr ObstacleKinds kNetCopper = kDrawnCopper | kindSet(kObsCopperPour);

/// Of parts on the board.
template <class Visit>
void eachPad(Visit visit) {
  // Record ids and pins count from 1. Free vias are components too, but are left out here, since
  // clearVias() decides on them.
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    const DbComp& component = *CompGetPtr(id);
    if (component.flags & kCompNotPlaced || isFreeVia(component)) continue;
    for (int pin = 1; pin <= padCountOf(component); ++pin) visit(Pin{id, pin});
  }
}

/// Parts of a file with another unit have their pads a little beside the ends of the tracks.
void settleEnds() {
  const ScratchConn route;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    ConnGet(id, route.get());
    if (route->cornerCount < 2) continue;
    bool isBeside = false;
    const auto settle = [&](Pin pin, DbCrn& end) {
      if (pin.component == 0) return;
      const Point at = PlacedPad(*CompGetPtr(pin.component), pin.pad).at;
      // An end that is exactly on the pad needs nothing, and one farther off than isSamePlace()
      // allows is not a matter of rounding and is left alone.
      if (at == placeOf(end) || !isSamePlace(at, placeOf(end))) return;
      moveTo(end, at);
      isBeside = true;
    };
    settle(fromPin(*route), route->corner[0]);
    settle(toPin(*route), route->corner[route->cornerCount - 1]);
    if (isBeside) ConnPut(id, route.get());
  }
}

/// Pads that have got another shape may have their centres beside the ends of tracks. What is added
/// lies in the pad.
void leadToCentres(DbConn& route) {
  if (route.cornerCount < 2) return;
  // Each pass works on corner 0 and then turns the route round, also after a continue. After two
  // passes both ends are done and the route runs in its former direction.
  for (int end = 0; end < 2; ++end, ConnReverse(&route)) {
    const DbCrn former = route.corner[0];
    if (route.fromComp == 0 || former.layer == 0) continue;
    const PlacedPad pad(*CompGetPtr(route.fromComp), route.fromPin);
    // An end outside the pad's copper on its layer gets nothing, since the added piece would then
    // not lie in the pad.
    const std::optional<Figure> copper = pad.figure(former.layer);
    if (pad.at == placeOf(former) || route.cornerCount >= kMostCornersByInsertion || !copper ||
        gap(Figure::disc(placeOf(former)), *copper) != 0)
      continue;
    // With the end at (100, 50) and the pad at (103, 50), the route now starts at (103, 50) and
    // goes on through (100, 50). A via stays at the former corner and is not doubled at the
    // centre.
    ConnCrnAdd(&route, 0, 1), route.corner[1] = former;
    moveTo(route.corner[0], pad.at), route.corner[0].via = 0;
  }
}

SidesOfNets readSides(Merging& merge) {
  MzLevTableInit();
  // Ends must be settled before the sides are read, so that both are compared with their tracks on
  // the pads.
  settleEnds();
  merge.origins.readNets();
  return SidesOfNets(merge);
}

class CopperMerge {
 public:
  /// Once the file's parts are in their places.
  explicit CopperMerge(Merging& merge);
  /// False when all connections are as they were.
  bool run();

 private:
  template <class Visit>
  void eachDrawing(Visit visit) const;
  void claimRoom();
  void clearRoutes(const CopperChoice& choice);
  void clearVias(const CopperChoice& choice);
  void warnOfPads();
  bool staysAsItIs(int net, const CopperChoice::Net& chosen) const;
  void setAside(int net, const CopperChoice::Net& chosen);
  void traceAnew() const;
  void deleteCopperWithoutPins() const;
  void reportPins() const;
  void report(const CopperChoice& choice) const;

  Merging& merge_;
  Origins& origins_;
  const SidesOfNets sides_;
  CopperClearing stays_, comes_;  ///< pads and drawings; then also what comes of tracks
  // A net in cut_ has lost part of a route and cannot stay as it is. Those in traced_ have been
  // set aside and wait for traceAnew().
  std::set<int> cut_, traced_;    ///< nets
  std::set<int> goneVias_;        ///< free ones
};

CopperMerge::CopperMerge(Merging& merge)
    : merge_(merge),
      origins_(merge.origins),
      sides_(readSides(merge)),
      stays_(LangStr(kOfBoard), LangStr(kOfBoardInFull)),
      comes_(LangStr(kOfFile), LangStr(kOfFileInFull)) {}

/// Drawn copper in its places.
template <class Visit>
void CopperMerge::eachDrawing(Visit visit) const {
  const auto isCopper = [](const DbObs& drawn) {
    return isAmong(kDrawnCopper, drawn.kind) && isRoutingLayer(drawn.layer);
  };
  const ScratchObs placed;
  for (const Placed& drawn : placedObstacles(isCopper)) {
    const auto [id, part] = drawn;
    if (part != 0 && CompGetPtr(part)->flags & kCompNotPlaced) continue;
    const DbObs& record = *ObsGetPtr(id);
    // A drawing tied to a pin of its part goes with the net that the pin has now, others with the
    // net in their own record. A negative net is handed on as 0.
    const int pin = tiedPinOf(record), net = pin ? origins_.netNow({part, pin}) : record.net;
    placeObstacle(record, part, placed.get());
    const bool isOfFile = part != 0 ? origins_.isOfFile(part) : origins_.isDrawnByFile(id);
    visit(drawn, isOfFile, shapeOf(*placed), std::max(net, 0));
  }
}

// The file's routes are cleared against stays_ and the board's against comes_. A part of the file
// that stays in place is therefore claimed in both, to hold its room against either. This must be
// done before the choice, which is made from these claims.
void CopperMerge::claimRoom() {
  eachDrawing([&](const Placed& drawn, bool isOfFile, const ObstacleShape& shape, int net) {
    if (isOfFile) comes_.add(shape, net, origins_.formerNet(drawn));
    if (!isOfFile || origins_.staysInPlace(drawn.component)) stays_.add(shape, net);
  });
  eachPad([&](Pin pad) {
    const int net = origins_.netNow(pad);
    if (!origins_.speaksFor(pad) || origins_.staysInPlace(pad.component)) stays_.add(pad, net);
    if (origins_.isOfFile(pad.component)) comes_.add(pad, net, origins_.formerNet(pad));
  });
}

/// Pads stay where they are, whatever lies there. Two of one net are a fault as well.
void CopperMerge::warnOfPads() {
  // No net is given when pads are added here or tested, so two pads of one net meet as well.
  CopperClaim newPads(CopperClaim::kTouching);
  eachPad([&](Pin pad) {
    if (origins_.isOfFile(pad.component) && !origins_.formerNet(pad)) newPads.add(pad);
  });
  eachPad([&](Pin pad) {  // that was there, as it is
    if (origins_.isOfFile(pad.component) &&
        (!origins_.staysInPlace(pad.component) || !origins_.formerNet(pad)))
      return;
    const int net = origins_.netNow(pad);
    // A pad that touches a new one gets this warning and is not passed on to clear() too.
    if (newPads.meetsPad(pad))
      comes_.warn(texts::copper_clearing::kTouches, withNet(pad, net),
                  PlacedPad(*CompGetPtr(pad.component), pad.pad).at);
    else
      comes_.clear(pad, net);
  });
  // At this point comes_ has pads and drawings, but no tracks yet. After clearRoutes() this test
  // would also find the tracks that come.
  eachDrawing([&](const Placed& drawn, bool isOfFile, const ObstacleShape& shape, int net) {
    const bool isInPlace = !isOfFile || origins_.staysInPlace(drawn.component);
    if (!isInPlace || !comes_.touching().meets(shape, net)) return;
    const char* const name = NameStr(ObsGetPtr(drawn.id)->name);
    comes_.warn(texts::copper_clearing::kTouches, messageText(kDrawn, name), shape.start);
  });
}

/// Where neither side could give way as a whole. What pads leave of the file's tracks makes room
/// for the board's.
void CopperMerge::clearRoutes(const CopperChoice& choice) {
  const ScratchConn route;
  CopperClearing tracksOfBoard("", "");
  Connections rests;
  // The file goes first: what is left whole of its new tracks joins comes_, and the board's routes
  // are then cleared against that.
  for (const Side side : {kFile, kBoard}) {
    CopperClearing& others = side == kFile ? stays_ : comes_;
    CopperClearing& own = side == kFile ? comes_ : tracksOfBoard;
    for (const auto& [net, chosen] : choice.nets) {
      const Connections& routes =
          chosen.side() == side ? sides_.nets.at(net).sides[side].routes : chosen.added;
      for (const int id : routes) {
        const bool isCut = others.clear(id, sides_.inBoth(id));
        if (isCut) cut_.insert(net);
        // A cut route of the file is not claimed, so the board's tracks do not give way to it. Its
        // rest is cleared against them at the end instead. If a pad cuts a file's track that also
        // crosses one of the board's, the board's track stays.
        if (isCut && side == kFile)
          rests.push_back(id);
        else if (sides_.readNew(id, *route))
          own.add(*route, net);
        eachEnd(*ConnGetPtr(id), [&, net = net](Pin pin) {
          if (isFreeVia(pin.component) && sides_.isNewVia(net, side, pin.component))
            own.add(pin, net);
        });
      }
    }
  }
  // These nets are in cut_ already, so the result is not needed.
  for (const int id : rests) tracksOfBoard.clear(id, sides_.inBoth(id));
}

/// Free vias go with the connections that led to them. Those without tracks go if the other side
/// has deleted them.
void CopperMerge::clearVias(const CopperChoice& choice) {
  std::set<int> left;
  for (const auto& [net, sides] : sides_.nets)
    left.merge(std::set(sides.sides[otherThan(choice.of(net).side())].vias));
  // This takes a loop of its own. A via may be in different nets on the two sides, and a later net
  // could otherwise put back what an earlier one has taken out.
  for (const auto& [net, sides] : sides_.nets) {
    const CopperChoice::Net chosen = choice.of(net);
    for (const int via : sides.sides[chosen.side()].vias) left.erase(via);
    for (const int id : chosen.added)
      eachEnd(*ConnGetPtr(id), [&](Pin pin) { left.erase(pin.component); });
    for (const int via : chosen.stitches) left.erase(via);
  }
  // Added last, so that no net's choice can bring these back.
  left.insert(sides_.deletedVias.begin(), sides_.deletedVias.end());
  for (int id = 1; id <= boardHeader().componentCount; ++id) {
    if (!isFreeVia(id)) continue;
    const int net = origins_.netNow({id, 1});
    CopperClearing& others = origins_.isOfFile(id) ? stays_ : comes_;
    // A via that both sides have goes only if it is left over. One that a single side has goes
    // also when it has no net and the other side has deleted it, or when it has no room.
    const bool isInBoth = origins_.isOfFile(id) && !origins_.isNewPart(id);
    const bool isDeleted =
        net == 0 && sides_.hasDeleted(origins_.isOfFile(id) ? kBoard : kFile, id);
    if (left.contains(id) || (!isInBoth && (isDeleted || others.clear({id, 1}, net))))
      goneVias_.insert(id);
  }
}

// If true, run() leaves the chosen side's connections and their links alone. If false, they are
// copied, linked anew and deleted, which is needed as soon as a route is added or cut, or pins
// come or leave.
bool CopperMerge::staysAsItIs(int net, const CopperChoice::Net& chosen) const {
  const NetSides& sides = sides_.nets.at(net);
  const NetSides::Copper& copper = sides.sides[chosen.side()];
  if (!chosen.added.empty() || !chosen.stitches.empty() || cut_.contains(net)) return false;
  // A route that ends on a via about to be deleted must not keep that end, so its net is set
  // aside.
  const auto hasLostVia = [&](int id) {
    const DbConn& route = *ConnGetPtr(id);
    return goneVias_.contains(route.fromComp) || goneVias_.contains(route.toComp);
  };
  if (copper.hasLeavers || std::ranges::any_of(copper.routes, hasLostVia)) return false;
  return chosen.side() == kFile ? !sides.isPartial && !sides_.keepsPins(net) : !sides.hasComers();
}

void CopperMerge::setAside(int net, const CopperChoice::Net& chosen) {
  // Crosswise on purpose: a route of the board finds the pads that only the file has, and the
  // other way round. Its vias at such pads are dropped below.
  const CopperThere padsOfOther[] = {sides_.padsOnlyOf(kFile, net), sides_.padsOnlyOf(kBoard, net)};
  const ScratchConn route;
  const auto isGone = [&](Pin pin) { return goneVias_.contains(pin.component); };
  bool losesTracks = false;
  for (const Connections* const routes :
       {&sides_.nets.at(net).sides[chosen.side()].routes, &chosen.added})
    for (const int id : *routes) {
      losesTracks |= sides_.read(id, *route);
      // The copy must not name a via that is deleted at the end of run(). This comes before
      // leadToCentres(), which skips ends without a component.
      if (isGone(fromPin(*route))) setFromPin(*route, {});
      if (isGone(toPin(*route))) setToPin(*route, {});
      route->flags &= ~kConnThroughPlane;
      for (const int i : padsOfOther[sides_.sideOf(id)].partsOf(*route).vias)
        route->corner[i].via = 0;
      leadToCentres(*route);
      // A bare link between two pins is kept. A route that lacks an end is kept only if it still
      // has a track or a via.
      const bool hasEnds = route->fromComp != 0 && route->toComp != 0;
      if (hasEnds || hasTrack(*route) || hasVia(*route)) saveConnCopy(route.get());
    }
  if (losesTracks) reportMerge(messageText(kLosesTracks, NameStr(NetGetPtr(net)->name)));
  traced_.insert(net);
}

/// What was set aside, with links between all pins of its nets.
void CopperMerge::traceAnew() const {
  if (traced_.empty()) return;
  std::map<int, std::set<Pin>> pins;
  // Pins are gathered by the net that they have now, so the links join those that have come and
  // leave out those that have gone.
  origins_.eachPinInNets([&](Pin pad, int) {
    if (!goneVias_.contains(pad.component)) pins[origins_.netNow(pad)].insert(pad);
  });
  for (const int net : traced_) saveLinks(net, {pins[net].begin(), pins[net].end()});
  ReconnRestoreSaved();
  ReconnFreeSaved();
}

/// Of nets that have lost their last pin, as the file has it: such copper joins nothing and only
/// keeps the others away.
void CopperMerge::deleteCopperWithoutPins() const {
  // If both pins of net 7 are now in net 9, had contains 7 and has contains 9, so drawings in 7
  // go. With one pin left in 7 they stay, as do those of a net that had no pins before. Free vias
  // do not count as pins.
  std::set<int> had, has;
  origins_.eachPinInNets([&](Pin pad, int net) {
    if (!isFreeVia(pad.component)) had.insert(net), has.insert(origins_.netNow(pad));
  });
  // Ids are collected first, so that the walk along the obstacles does not run over records being
  // deleted.
  std::vector<int> ids;
  for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
    const DbObs& drawn = *ObsGetPtr(id);
    if (!isAmong(kNetCopper, drawn.kind) || !had.contains(drawn.net) || has.contains(drawn.net) ||
        origins_.isDrawnByFile(id))
      continue;
    reportMerge(
        messageText(kWithoutPins, NameStr(drawn.name), NameStr(NetGetPtr(drawn.net)->name)));
    ids.push_back(id);
  }
  deleteRecords(kKindObstacle, ids);
}

/// Where the file has them in other nets, or in none.
void CopperMerge::reportPins() const {
  std::set<Pin> told;
  origins_.eachPinInNets([&](Pin pad, int) {
    const int before = origins_.netBefore(pad);
    if (before == 0 || !origins_.isOfFile(pad.component) || isFreeVia(pad.component)) return;
    // Tells of a pin once, even if it is visited for more than one net.
    if (!told.insert(pad).second) return;
    const char* const name = NameStr(NetGetPtr(before)->name);
    if (origins_.netNow(pad) != before)
      reportMerge(messageText(kPinLeaves, nameOfPad(pad), name));
    else if (origins_.speaksFor(pad) && !origins_.isNetInFile(pad))
      reportMerge(messageText(kPinStays, nameOfPad(pad), name));
  });
}

void CopperMerge::report(const CopperChoice& choice) const {
  for (const auto& [id, net] : choice.nets) {
    const auto& [board, file] = sides_.nets.at(id).sides;
    const char* const name = NameStr(NetGetPtr(id)->name);
    // With a file that is no copy and nothing crowded out, both sides keep their copper, so there
    // is no loss to tell of.
    const bool haveBothAll = !sides_.areOfCopy() && !net.isCrowded;
    const Changed locks = merge_.changeOf(NetGetPtr(id)->uid, kTrackLocks);
    const bool isWantedOnBoard = sides_.hasChanged(id, kBoard) || locks.onBoard,
               isWantedInFile = sides_.hasChanged(id, kFile) || locks.inFile,
               comesForPins = !sides_.hasChanged(id, kFile);  // or to make room for such tracks
    if (!haveBothAll && net.side() == kBoard && file.isNew && isWantedInFile)
      reportMerge(messageText(kKeepsTracks, name));
    if (!haveBothAll && net.side() == kFile && board.isNew &&
        (isWantedOnBoard || comesForPins || !sides_.areOfCopy()))
      reportMerge(messageText(kTakesTracks, name));
    if (!net.added.empty())
      reportMerge(messageText(sides_.areOfCopy() ? kTracksOfBoth : kCopperOfBoth, name));
    if (net.crowdedOut != 0) reportMerge(messageText(kViasWithoutRoom, name, net.crowdedOut));
    if (net.isOpen) reportMerge(messageText(kIsOpen, name));
  }
  for (const CopperClearing* const clearing : {&stays_, &comes_})
    for (const std::string& line : clearing->lines()) reportMerge(line);
}

bool CopperMerge::run() {
  claimRoom();
  const CopperChoice choice(sides_, comes_.near(), stays_.near());
  if (origins_.hasNetsOfFile()) reportPins();
  warnOfPads(), clearRoutes(choice), clearVias(choice);
  // Comes before the routes are copied, so that the copies have the settled locks and vias.
  bool isChanged = settleDetails(merge_, sides_, choice);
  Connections gone = sides_.outdated;
  for (const auto& [net, sides] : sides_.nets) {
    const CopperChoice::Net chosen = choice.of(net);
    const bool stays = staysAsItIs(net, chosen);
    if (!stays) setAside(net, chosen);
    // A net that keeps the board's records is no change, but one that takes the file's is, even
    // when nothing had to be copied.
    isChanged |= !stays || chosen.side() == kFile;
    // Of a net that stays, the other side's routes go. Of one set aside both go, as the copies
    // take their place.
    for (const Side side : {kBoard, kFile})
      if (!stays || side != chosen.side())
        gone.insert(gone.end(), sides.sides[side].routes.begin(), sides.sides[side].routes.end());
  }
  report(choice);
  // The old connections go after they have been copied and before the copies are restored, so that
  // no track is there twice.
  deleteRecords(kKindConnection, gone);
  traceAnew();
  deleteCopperWithoutPins();
  // Asked while the ids still hold, before the vias are deleted. Losing a via that has just come
  // with the file leaves the board as it was.
  isChanged |= std::ranges::any_of(goneVias_, [&](int id) { return !origins_.isNewPart(id); });
  deleteRecords(kKindComponent, {goneVias_.begin(), goneVias_.end()});
  return isChanged;
}

}  // namespace

bool mergeCopper(Merging& merge) { return CopperMerge(merge).run(); }
