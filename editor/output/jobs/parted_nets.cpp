/*
 * Reports nets whose planes fall apart on film. partedNets() groups the connections that
 * GeoConnsParted() finds by net and writes a line for each net; faultsOfPlanes() first makes the
 * film of each net plane to collect the joints it passes on.
 */
#include "editor/output/jobs/parted_nets.h"

#include <map>
#include <vector>

#include "editor/edits/names.h"
#include "editor/output/artwork/board_walk.h"
#include "editor/output/output.h"
#include "messages/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/message_format.h"

using namespace texts::parted_nets;

std::string partedNets(std::span<const PlaneJoint> joints) {
  std::map<int, std::vector<const DbConn*>> partedIn;
  for (const int id : GeoConnsParted(joints))
    partedIn[ConnGetPtr(id)->net].push_back(ConnGetPtr(id));
  const auto pinOf = [](int component, int pad) {
    return NameStr(CompGetPtr(component)->name) + (" pin " + edits::compPadPinName(component, pad));
  };
  std::string text;
  for (const auto& [net, parted] : partedIn) {
    const DbConn& first = *parted[0];
    text += messageText(kParted, NameStr(NetGetPtr(net)->name),
                        pinOf(first.fromComp, first.fromPin), pinOf(first.toComp, first.toPin));
    // The line names the first connection; with three parted, it counts 2 more.
    text += parted.size() > 1 ? messageText(kAndMore, parted.size() - 1) : "";
    text += ".\n";
  }
  return text;
}

std::string faultsOfPlanes() {
  std::vector<PlaneJoint> joints;
  std::string text;
  for (int layer = 1; layer <= boardHeader().layerCount; ++layer) {
    if (!GeoLevIsNetPlane(layer)) continue;
    const DbColor shown{kRuleLayer, 0, uint8_t(layer), {}, 0xFFFFFF};
    try {
      const art::Artwork film = art::artworkOf({&shown, 1}, art::Planes::kAlone);
      // Gathered over all layers for one call below, so that a net parted on two planes gets one
      // line, not two.
      joints.insert(joints.end(), film.joints.begin(), film.joints.end());
    } catch (const Refusal& refusal) {
      // A refusal costs this layer a line, and the other planes are still examined.
      text += messageText(kPlaneFails, NameStr(LevGetPtr(layer)->name), refusal.what());
    }
  }
  return text + partedNets(joints);
}
