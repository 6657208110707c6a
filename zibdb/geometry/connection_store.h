// Where traced copper is stored: the tables, or the open edit.
#pragma once

#include "zibdb/geometry/net_trace.h"

class ConnectionStore {
 public:
  virtual ~ConnectionStore() = default;

  /// How many more records there is room for.
  virtual int roomForConnections() const = 0;
  virtual int roomForObstacles() const = 0;

  virtual DbConn* at(int id) const = 0;
  virtual DbConn* add(int* id, DbConn* connection) = 0;  ///< the stored record
  virtual void add(DbObs* obstacle) = 0;
  virtual void remove(const std::vector<int>& ids) = 0;

  /// Turns marked vias into free ones, which may renumber records. How many there were.
  virtual int freeVias(int net) = 0;
};

class TableStore : public ConnectionStore {
 public:
  int roomForConnections() const override;
  int roomForObstacles() const override;
  DbConn* at(int id) const override;
  DbConn* add(int* id, DbConn* connection) override;
  void add(DbObs* obstacle) override;
  void remove(const std::vector<int>& ids) override;
  int freeVias(int net) override;
};

/// New records have ids above those of the tables until the edit ends.
class EditStore : public ConnectionStore {
 public:
  EditStore();
  int roomForConnections() const override;
  int roomForObstacles() const override;
  DbConn* at(int id) const override;
  DbConn* add(int* id, DbConn* connection) override;
  void add(DbObs* obstacle) override;
  void remove(const std::vector<int>& ids) override;
  int freeVias(int net) override;

 private:
  int nextConnection_, nextObstacle_;
};

struct OldConnection {
  int id;
  const DbConn* record;
};
std::vector<OldConnection> storedConnections(int net);
std::vector<const DbConn*> recordsOf(const std::vector<OldConnection>& connections);

/// Stores what a trace has made of the old connections, when it is complete and there is room for
/// it. Those that came out as they were keep their records and ids. How many vias became free.
constexpr int kNotReplaced = -1;
int replaceConnections(const std::vector<OldConnection>& old, const NetTrace& trace,
                       ConnectionStore& store);

/// Stores traced connections, marks those that go through planes, and writes them to the debug
/// output when that is wanted.
class TraceWriter {
 public:
  TraceWriter(const NetTrace& trace, ConnectionStore& store);
  void add(const Route& route);
  void addObstacles();
  void markThroughPlane(DbConn* stored);

 private:
  const NetTrace& trace_;
  ConnectionStore& store_;
  DisjointSets planes_;  ///< of pads
};

/// To the debugger's output, while ReconnSetTrace has turned that on.
void writeTrace(const char* label, int id, const DbConn& connection);
