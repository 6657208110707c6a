#include "editor/output/jobs/parted_nets.h"

#include <map>
#include <vector>

#include "editor/edits/names.h"
#include "editor/output/artwork/board_walk.h"
#include "editor/output/output.h"
#include "zibdb.h"
#include "zibdb/color_rules.h"
#include "zibdb/message_format.h"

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
    text += filledText("Gaps in its plane part the net %s: nothing joins %s and %s",
                       {NameStr(NetGetPtr(net)->name), pinOf(first.fromComp, first.fromPin),
                        pinOf(first.toComp, first.toPin)});
    text += parted.size() > 1 ? filledText(", and %d more", {parted.size() - 1}) : "";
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
      joints.insert(joints.end(), film.joints.begin(), film.joints.end());
    } catch (const Refusal& refusal) {
      text += filledText("The plane %s cannot be made: %s.\n",
                         {NameStr(LevGetPtr(layer)->name), refusal.what()});
    }
  }
  return text + partedNets(joints);
}
