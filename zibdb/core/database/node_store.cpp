#include "zibdb/core/database/node_store.h"

#include <algorithm>

#include "zibdb.h"
#include "zibdb/core/database/open_database.h"

namespace {

using Row = NodeStore::Row;

constexpr int kGlobal = -1;
constexpr size_t kMaxInArea = 16000;

NodeStore& nodes(int place = __builtin_LINE()) { return *requireDb(5239202, place).nodes; }

/// What a call reports for a wrong net, a net without nodes or a wrong node.
struct Codes {
  int globalNode, net, node;
};

Row& rowOf(NodeStore& store, int row, int code) {
  if (row == kGlobal) return store.global;
  if (row < 1 || row > activeDb->header.netCount) ComErrInt(code, row);
  if (row >= int(store.byNet.size())) store.byNet.resize(row + 1);
  return store.byNet[row];
}

NetNode& nodeAt(NodeStore& store, int row, int column, const Codes& codes) {
  Row& found = rowOf(store, row, codes.net);
  if (column < 1 || column > int(found.size())) {
    ComErrInt(row == kGlobal ? codes.globalNode : codes.node, column);
  }
  return found[column - 1];
}

void checkLayer(int layer, int code) {
  if (layer < 1 || layer > activeDb->header.layerCount) ComErrInt(code, layer);
}

/// Whether a node serves layers first to last; one that lies within them grows to them.
bool reaches(DbNode* node, int first, int last) {
  if (node->firstLayer <= first && node->lastLayer >= last) return true;
  if (first > node->firstLayer || last < node->lastLayer) return false;
  node->firstLayer = uint8_t(first);
  node->lastLayer = uint8_t(last);
  return true;
}

constexpr Codes kListCodes = {5239324, 5239322, 5239323};

}  // namespace

void NodeInit(int withRows) {
  NodeStore& store = nodes();
  if (store.open) ComErrInt(5239720, activeDb->id);
  store = {};
  store.open = true;
  if (withRows) store.byNet.resize(activeDb->header.netCount + 1);
}

void NodeClose() { nodes() = {}; }

int NodeCreate(int row) {
  Row& found = rowOf(nodes(), row, 5239033);
  found.emplace_back();
  return int(found.size());
}

void NodeGet(int row, int column, DbNode* out) {
  *out = nodeAt(nodes(), row, column, {5239236, 5239082, 5239235}).at;
}

void NodePut(int row, int column, const DbNode* node) {
  NetNode& stored = nodeAt(nodes(), row, column, {5239236, 5239244, 5239245});
  checkLayer(node->firstLayer, 5239247);
  checkLayer(node->lastLayer, 5239248);
  stored.at = *node;
}

int NodeCount(int row) {
  const NodeStore& store = nodes();
  if (row == kGlobal) return int(store.global.size());
  return row > 0 && row < int(store.byNet.size()) ? int(store.byNet[row].size()) : 0;
}

void NodeDelete(int row, int column) {
  NodeStore& store = nodes();
  NetNode& node = nodeAt(store, row, column, {5239224, 5239222, 5239223});
  if (!node.connections.empty()) ComErrVoid(5239250);
  Row& all = rowOf(store, row, 5239222);
  const int last = int(all.size());
  if (column != last) {
    node = std::move(all.back());
    for (const int connection : node.connections) {
      if (row != kGlobal) ConnNodeRenumber(connection, last, column);
    }
  }
  all.pop_back();
}

void NodeClearGlobal() { nodes().global.clear(); }

int NodeFind(int row, int x, int y, int firstLayer, int lastLayer) {
  NodeStore& store = nodes();
  checkLayer(firstLayer, 5239254);
  checkLayer(lastLayer, 5239255);
  Row& all = rowOf(store, row, 5239252);
  for (size_t i = 0; i < all.size(); ++i) {
    DbNode& node = all[i].at;
    if (node.x == x && node.y == y && reaches(&node, firstLayer, lastLayer)) return int(i) + 1;
  }
  return 0;
}

int NodeRefCount(int row, int column) {
  return int(nodeAt(nodes(), row, column, kListCodes).connections.size());
}

int NodeRefFirst(int row, int column) {
  NodeStore& store = nodes();
  const auto& connections = nodeAt(store, row, column, kListCodes).connections;
  store.walk.assign(connections.rbegin(), connections.rend());
  store.walking = !store.walk.empty();
  return store.walking ? store.walk.back() : 0;
}

int NodeRefNext() {
  NodeStore& store = nodes();
  if (!store.walking) ComErrInt(5239332, 0);
  store.walk.pop_back();
  store.walking = !store.walk.empty();
  return store.walking ? store.walk.back() : 0;
}

void NodeRefAdd(int row, int column, int connection) {
  auto& connections = nodeAt(nodes(), row, column, {5239344, 5239342, 5239343}).connections;
  if (std::ranges::find(connections, connection) != connections.end()) return;
  connections.push_back(int16_t(connection));
}

void NodeRefRemove(int row, int column, int connection) {
  auto& connections = nodeAt(nodes(), row, column, kListCodes).connections;
  if (connections.size() <= 1) return connections.clear();
  if (std::erase(connections, connection) != 1) ComErrInt(5239358, connection);
}

void NodeConnAttach(int row, const DbConn* record, int connection) {
  if (record->fromComp == 0) NodeRefAdd(row, record->fromPin, connection);
  if (record->toComp == 0) NodeRefAdd(row, record->toPin, connection);
}

void NodeConnDetach(int row, const DbConn* record, int connection) {
  const int from = record->fromComp == 0 ? record->fromPin : 0;
  const int to = record->toComp == 0 ? record->toPin : 0;
  if (from != 0) NodeRefRemove(row, from, connection);
  if (to != 0 && to != from) NodeRefRemove(row, to, connection);
}

void NodeRenumberNets(int kind, int row, const int16_t* map, int newCount) {
  NodeStore& store = nodes();
  if (row == kGlobal) ComErrInt(5239362, 1025);
  if (kind != kKindNet) ComErrVoid(5239362);
  std::vector<Row> moved(newCount + 1);
  for (size_t net = 1; net < store.byNet.size(); ++net) {
    if (map[net] >= 1 && map[net] <= newCount) moved[map[net]] = std::move(store.byNet[net]);
  }
  store.byNet = std::move(moved);
}

DbConn* ConnBufTake(int corners) {
  NodeStore& store = nodes();
  if (const auto free = store.freeBuffers.find(corners); free != store.freeBuffers.end()) {
    DbConn* buffer = free->second;
    store.freeBuffers.erase(free);
    return buffer;
  }
  auto bytes = std::make_unique<std::byte[]>(connectionSize(corners));
  auto* buffer = reinterpret_cast<DbConn*>(bytes.get());
  buffer->cornerCount = int16_t(corners);
  store.buffers[buffer] = {std::move(bytes), corners};
  return buffer;
}

void ConnBufGive(DbConn* buffer) {
  NodeStore& store = nodes();
  const auto taken = store.buffers.find(buffer);
  if (taken == store.buffers.end()) return;
  store.freeBuffers.emplace(std::min<int>(buffer->cornerCount, taken->second.second), buffer);
}

void NodeAreaSearch(int xMin, int yMin, int xMax, int yMax) {
  NodeStore& store = nodes();
  store.xMin = xMin, store.yMin = yMin, store.xMax = xMax, store.yMax = yMax;
  store.inArea.clear();
  for (size_t i = 0; i < store.global.size() && store.inArea.size() < kMaxInArea; ++i) {
    const DbNode& at = store.global[i].at;
    const bool isInside = at.x >= xMin && at.x <= xMax && at.y >= yMin && at.y <= yMax;
    if (isInside && !(store.global[i].flags & kNodeNotSearched)) store.inArea.push_back(int(i) + 1);
  }
}

int NodeAreaFind(int x, int y, int firstLayer, int lastLayer) {
  NodeStore& store = nodes();
  for (const int index : store.inArea) {
    if (index > int(store.global.size())) continue;
    NetNode& node = store.global[index - 1];
    if (node.at.x != x || node.at.y != y) continue;
    if (firstLayer == 0 && (node.component != 0 || node.mark != 0)) return index;
    if (reaches(&node.at, firstLayer, lastLayer)) return index;
  }
  return 0;
}
