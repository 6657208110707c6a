/*
 * Flattens a net's fields and attributes, or a layer's spacings, into the two lists of a Rules,
 * where a value is known only by its position.
 */
#include "zibdb/core/database/rules.h"

#include "zibdb/board_tables.h"
#include "zibdb/database.h"
#include "zibdb/drawing_tables.h"

Rules rulesOfNet(int id) {
  constexpr int kRuleFlags = kNetNoShove | kNetNoRipUp | kNetShare | kNetTestPoint;
  const DbNet& net = *NetGetPtr(id);
  Rules rules{{net.routeLayers, net.lengthGroup, net.group, net.weight, net.reconnection,
               net.flags & kRuleFlags},
              {net.minWidth, net.connWidth, net.maxWidth, net.minLength, net.maxLength}};
  const auto add = [&](int key, int last) {
    DbAttr rule;
    for (int minorId = 1; minorId <= last; ++minorId) {
      if (!AttrGet(key, kKindNet, id, minorId, &rule)) continue;
      rules.choices.insert(rules.choices.end(), {key, minorId});
      // A width of 200 on layer 3 adds kAttrNetWidth and 3 to the choices and 200 to the lengths;
      // for a via the pair alone is the rule.
      if (key != kAttrNetVia) rules.lengths.push_back(rule.value);
    }
  };
  add(kAttrNetVia, boardHeader().viaPadstackCount);
  add(kAttrNetSpacing, boardHeader().layerCount), add(kAttrNetWidth, boardHeader().layerCount);
  return rules;
}

Rules rulesOfLayer(int id) {
  const DbLev& layer = *LevGetPtr(id);
  return {{},
          {layer.padToPad, layer.trackToPad, layer.trackToTrack, layer.viaToVia, layer.padToVia,
           layer.trackToVia, layer.spacing7}};
}
