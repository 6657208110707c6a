// The file's nets, their connections, and what else belongs to a net: rules, planes, former names.
#pragma once

#include "zibdb/core/merge/layers.h"
#include "zibdb/core/merge/merging.h"
#include "zibdb/core/merge/parts.h"
#include "zibdb/core/merge/renamed_nets.h"

class NetMerge {
 public:
  NetMerge(Merging& merge, LayerMerge& layers, const PartMerge& parts)
      : merge_(merge), layersOfFile_(layers), partsOfFile_(parts) {}

  /// Nets of the board that the file calls by other names get those, before it is read.
  void renameFormerNets();
  void net(DbNet& record);
  void connection(DbConn& record);
  void attribute(DbAttr& record);

 private:
  int namesakeOf(const char* name) const;
  void followSwaps(DbConn& record, bool isCut) const;
  void dropRulesOf(int net) const;
  bool givePlane(int layer, int net) const;

  Merging& merge_;
  LayerMerge& layersOfFile_;
  const PartMerge& partsOfFile_;
  RenamedNets names_;
};
