// What nobody can take up: tracks and vias without which pins would be open.
#include "messages/library.h"
#include "zibdb/board_tables.h"
#include "zibdb/core/merge/former_nets.h"
#include "zibdb/core/merge/net_copper.h"
#include "zibdb/corners.h"
#include "zibdb/scratch.h"

using namespace texts::former_nets;

namespace {

/// What tracks join. The planes of the net count as one more pin.
using Way = std::set<Pin>;
constexpr Pin kPlanes;

/// Where a route has a gap, two ways are left of it. Only with something new in it does a way lead
/// to a plane.
std::vector<Way> waysOf(const DbConn& route, const NetPlanes& planes, const DbConn* news) {
  if (route.cornerCount == 0) return {};
  const int last = route.cornerCount - 1;
  const auto wayAlong = [&](int first, int end) {
    Way way;
    const auto add = [&](Pin pad) {
      if (pad.component == 0) return;
      way.insert(pad);
      const PlacedPad placed(*CompGetPtr(pad.component), pad.pad);
      if (isFreeVia(pad.component) && planes.hold(placed.at, placed.padstack)) way.insert(kPlanes);
    };
    if (first == 0) add(fromPin(route));
    if (end == last) add(toPin(route));
    for (int i = first; i <= end; ++i)
      if (const DbCrn& corner = route.corner[i]; corner.via != 0)
        if (planes.hold(placeOf(corner), corner.via)) way.insert(kPlanes);
    bool isNew = false;
    for (int i = first; news && i <= end; ++i)
      isNew |= news->corner[i].via != 0 || (i < end && news->corner[i].layer != 0);
    if (!isNew) way.erase(kPlanes);
    return way;
  };
  int reach = 0, back = last;
  while (reach < last && route.corner[reach].layer != 0) ++reach;
  if (reach == last) return {wayAlong(0, last)};
  while (route.corner[back - 1].layer != 0) --back;
  return {wayAlong(0, reach), wayAlong(back, last)};
}

/// What is there of a net once the other side of a merge has taken up some of it.
class PresentWays {
 public:
  /// `there` has what the other side has laid in exchange, besides what is `known`. Only such ways
  /// to a plane are as good as the former ones.
  PresentWays(const NetPlanes& planes, const Connections& here, const Connections& there,
              const CopperThere& known) {
    const ScratchConn news;
    for (const int id : here) add(*ConnGetPtr(id), planes, nullptr);
    for (const int id : there) {
      readNewCopper(id, known, *news);
      add(*ConnGetPtr(id), planes, news.get());
    }
    for (const Pin& pin : reached_)
      if (!isVia(pin)) withPins_.insert(joined_.groupOf(pin));
  }

  /// Whether that is one end of a way, or only holds some of them together: a free via that no
  /// tracks lead to a pin.
  bool isPin(Pin pad) { return !isVia(pad) || withPins_.contains(joined_.groupOf(pad)); }

  bool join(const Way& way) {
    return std::ranges::all_of(
        way, [&](Pin pin) { return joined_.groupOf(pin) == joined_.groupOf(*way.begin()); });
  }
  bool reach(Pin pin) const { return reached_.contains(pin); }

 private:
  static bool isVia(Pin pad) { return pad != kPlanes && isFreeVia(pad.component); }

  void add(const DbConn& route, const NetPlanes& planes, const DbConn* news) {
    for (const Way& way : waysOf(route, planes, news)) {
      for (const Pin& pin : way) joined_.join(*way.begin(), pin);
      if (hasTrack(route)) reached_.insert(way.begin(), way.end());
    }
  }

  JoinedPins joined_;
  Way reached_;             ///< by tracks
  std::set<int> withPins_;  ///< groups
};

using Routes = std::map<int, std::vector<DbCrn>>;  ///< connections with their former corners

void readAsItWas(const Routes& routes, int id, DbConn& route) {
  ConnGet(id, &route);
  std::ranges::copy(routes.at(id), route.corner);
}

/// What has been taken up of a net, in ways from pin to pin.
class FormerWays {
 public:
  FormerWays(const Routes& routes, const NetPlanes& planes, PresentWays& present)
      : present_(present) {
    const ScratchConn route;
    for (const auto& [id, corners] : routes) {
      readAsItWas(routes, id, *route);
      ways_[id] = waysOf(*route, planes, route.get());
      for (const Way& way : ways_[id]) {
        const std::vector<Pin> vias = viasOf(way);
        for (const Pin& via : vias) chains_.join(vias.front(), via);
      }
    }
    for (const auto& [id, ways] : ways_)
      for (const Way& way : ways)
        for (const Pin& via : viasOf(way)) pinsOfChain_[chains_.groupOf(via)].merge(pinsOf(way));
  }

  /// Those without which pins are open. If there are any, also those that led from pins which
  /// nothing else reaches: nobody has laid anything there in exchange.
  Connections missed() {
    const auto isJoin = [&](const Way& way) { return !present_.join(allPinsOf(way)); };
    const auto isAlone = [&](const Way& way) {
      return std::ranges::none_of(pinsOf(way), [&](Pin pin) { return present_.reach(pin); });
    };
    Connections missed, others;
    for (const auto& [id, ways] : ways_) {
      if (std::ranges::any_of(ways, isJoin))
        missed.push_back(id);
      else if (std::ranges::all_of(ways, isAlone))
        others.push_back(id);
    }
    if (!missed.empty()) missed.insert(missed.end(), others.begin(), others.end());
    return missed;
  }

 private:
  Way pinsOf(Way way) const {
    std::erase_if(way, [this](Pin pad) { return !present_.isPin(pad); });
    return way;
  }
  std::vector<Pin> viasOf(const Way& way) const {
    std::vector<Pin> vias;
    std::ranges::copy_if(way, std::back_inserter(vias),
                         [this](Pin pad) { return !present_.isPin(pad); });
    return vias;
  }
  /// A way between pins need not lead to a plane as well.
  Way allPinsOf(const Way& way) {
    Way pins = pinsOf(way);
    for (const Pin& via : viasOf(way)) pins.merge(Way(pinsOfChain_[chains_.groupOf(via)]));
    if (pins.size() > 2) pins.erase(kPlanes);
    return pins;
  }

  PresentWays& present_;
  std::map<int, std::vector<Way>> ways_;
  JoinedPins chains_;  ///< of vias
  std::map<int, Way> pinsOfChain_;
};

}  // namespace

/// Taking up alone opens nothing: pins that only one side joins have its tracks still, unless the
/// other has put something there.
void FormerNets::keepJoins(CopperClaim onBoard) {
  CopperClaim ofFile(CopperClaim::kTooNear);
  const ScratchConn route;
  eachOfFile([&](int id, const FileNet& file) {
    if (readNewCopper(id, file.there, *route)) ofFile.add(*route, route->net);
  });
  for (auto& [net, file] : fileNets_) {
    keepOnBoard(net, file, ofFile, onBoard);
    bringBack(net, file, onBoard, ofFile);
  }
}

void FormerNets::keepOnBoard(int net, const FileNet& file, const CopperClaim& ofFile,
                             CopperClaim& onBoard) {
  const auto reduced = reduced_.find(net);
  if (reduced == reduced_.end()) return;
  auto& [routes, vias] = reduced->second;
  const Net former = formerNet(net);
  const NetPlanes planes(net);
  PresentWays present(planes, former.connections, file.connections, file.there);
  const Connections missed = FormerWays(routes, planes, present).missed();
  if (missed.empty()) return;
  const ScratchConn route;
  for (const int id : missed) {
    readAsItWas(routes, id, *route);
    if (former.leavers.cutFrom(*route)) {
      told_[kOpensAtMovedPart].insert(net);
      continue;
    }
    if (ofFile.meetsRoute(*route, net) || comes_.near().meetsRoute(*route, net)) {
      told_[kOpensAsInFile].insert(net);
      continue;
    }
    ConnPut(id, route.get());
    onBoard.add(*route, net);
    eachEnd(*route, [this](Pin pad) { goneVias_.erase(pad.component); });
    routes.erase(id);
  }
  for (const int via : vias) goneVias_.erase(via);
  if (routes.empty()) reduced_.erase(reduced);
}

/// What the board has laid in exchange may have been in the way of the file's parts and tracks.
void FormerNets::bringBackWhereCleared(const std::set<int>& nets) {
  const std::set<int> gone(gone_.begin(), gone_.end());
  CopperClaim present(CopperClaim::kTooNear);
  for (int id = 1; id <= boardHeader().connectionCount; ++id)
    if (!gone.contains(id)) present.add(*ConnGetPtr(id), ConnGetPtr(id)->net);
  for (const int net : nets)
    if (const auto file = fileNets_.find(net); file != fileNets_.end())
      bringBack(net, file->second, present, present);
}

void FormerNets::bringBack(int net, FileNet& file, const CopperClaim& onBoard,
                           CopperClaim& ofFile) {
  const auto& [routes, vias] = file.outdated;
  if (routes.empty()) return;
  const NetPlanes planes(net);
  PresentWays present(planes, file.connections, formerNet(net).connections, file.copper);
  const Connections missed = FormerWays(routes, planes, present).missed();
  if (missed.empty()) return;
  told_[kLacksTracks].erase(net);
  const ScratchConn route;
  for (const int id : missed) {
    readAsItWas(routes, id, *route);
    if (onBoard.meetsRoute(*route, net) || stays_.near().meetsRoute(*route, net)) {
      told_[kLacksTracks].insert(net);
      continue;
    }
    ConnPut(id, route.get());
    ofFile.add(*route, net);
    eachEnd(*route, [this](Pin pad) { copiedVias_.erase(pad.component); });
    told_[kTracksAreBack].insert(net);
    if (std::erase(gone_, id) != 0) file.connections.push_back(id);
  }
  for (const int via : vias)
    if (!onBoard.meetsPad({via, 1}, net) && !stays_.near().meetsPad({via, 1}, net))
      copiedVias_.erase(via);
}
