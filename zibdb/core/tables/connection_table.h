// The connections of a database, with the lists that find them by net and by pin.
#pragma once

#include "zibdb/core/database/owned_table.h"

/// Which connections end where. Component 0 stands for the net nodes.
class PinIndex {
 public:
  void clear();
  void add(int connection, const DbConn& record);
  void remove(int connection);
  /// Components have new ids; the ends at those that are gone belong to component 0 already.
  void renumberComponents(const IdMap& map);

  /// The first connection above `after` that ends at the pin, 0 when there is none.
  int at(int component, int pin, int after) const;
  /// The last connection below `before` that ends at the component, 0 when there is none.
  int lastBelow(int component, int before) const;
  std::vector<int> allOf(int component) const;

 private:
  struct End {
    int16_t connection, pin;
  };
  struct Components {
    int16_t from = -1, to = -1;  ///< as entered, -1: nowhere
  };

  void insert(int component, End end);

  std::vector<std::vector<End>> ends_;  ///< by component, sorted by connection
  std::vector<Components> entered_;     ///< by connection
};

struct ConnectionTable {
  RecordTable<DbConn> records{&dbView::connectionCount};
  IdLists byNet;  ///< the newest first
  PinIndex pins;
  std::array<int, kMaxViaPadstacks + 1> viaSizes{};  ///< valid without kMarkViaSizesStale
};

void deleteConnections(const std::vector<int>& ids);

/// The extents of connections hold their vias also after these have changed.
void followViaSizes();

/// Takes the ends of all connections to the new ids of their components. An end at a deleted
/// component is cut loose: it becomes node 0, and its net waits for reconnection.
void renumberConnectionEnds(const IdMap& map);

/// Makes net nodes of the ends at pins that their footprints have lost. False when there are none.
bool cutFromLostPins(DbConn& record);
