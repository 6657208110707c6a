// Where traced copper is stored: the tables, or the open edit.
#pragma once

#include <vector>

#include "zibdb/records.h"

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
