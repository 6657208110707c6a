// The net nodes of a database: points where connections end that are no pins, by net, and the
// global ones that belong to no net.
#pragma once

#include <map>
#include <memory>
#include <vector>

#include "zibdb/records.h"

struct NetNode {
  DbNode at;
  std::vector<int16_t> connections;  ///< that end here
  int16_t component = 0;             ///< the rest is for global nodes only
  uint8_t mark = 0;
  int16_t flags = 0;
};

enum NodeFlag : int16_t { kNodeNotSearched = 0x0100 };

struct NodeStore {
  using Row = std::vector<NetNode>;

  bool open = false;
  std::vector<Row> byNet;  ///< row 0 stays empty
  Row global;

  std::vector<int16_t> walk;  ///< of NodeRefFirst and NodeRefNext: what is left, last first
  bool walking = false;

  int xMin = 0, yMin = 0, xMax = -1, yMax = -1;  ///< the last area search
  std::vector<int> inArea;

  /// Connection buffers and how many corners fit into each; the free ones by their corners.
  std::map<DbConn*, std::pair<std::unique_ptr<std::byte[]>, int>> buffers;
  std::multimap<int, DbConn*> freeBuffers;
};
