// The file's nets, their connections, and what else belongs to a net: rules, planes, former names.
#pragma once

#include <set>

#include "zibdb/core/merge/layers.h"
#include "zibdb/core/merge/merging.h"
#include "zibdb/core/merge/parts.h"

class NetMerge {
 public:
  NetMerge(Merging& merge, LayerMerge& layers, const PartMerge& parts)
      : merge_(merge), layersOfFile_(layers), partsOfFile_(parts) {}

  void net(DbNet& record);
  void connection(DbConn& record);
  void attribute(DbAttr& record);

 private:
  void settleRules(int net, DbNet& record);
  void formerName(DbAttr& record) const;
  void dropRulesOf(int net) const;
  void dropPlanesOf(int net) const;
  bool givePlane(int layer, int net) const;

  Merging& merge_;
  LayerMerge& layersOfFile_;
  const PartMerge& partsOfFile_;
  std::set<int> keepRules_;      ///< positions in the file
  std::set<int> withoutTracks_;  ///< nets of the board
};
