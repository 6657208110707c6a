// Builds, searches and empties boards of two sizes. The large one has twice the records of the
// small one and should take little more than twice the time.
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "bench/support/timing.h"
#include "zibdb.h"
#include "zibdb/database.h"
#include "zibdb/scratch.h"

namespace {

// The odd ids in ascending order: 5 gives 1, 3, 5, and 2000 gives a thousand ids.
std::vector<int> everySecond(int count) {
  std::vector<int> ids;
  for (int id = 1; id <= count; id += 2) ids.push_back(id);
  return ids;
}

void makeFootprint() {
  ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), SymCreate());
  footprint->name = NameCreate("DIP14");
  footprint->padCount = 14;
  for (int i = 1; i <= 14; ++i) {
    footprint->pad[i].x = i * 6000;
    footprint->pad[i].padstack = 1;
  }
  SymPut(1, footprint.get());
}

void makeComponents(int count) {
  // Create and put go in step: the new component is expected to get id i, which holds in a
  // database that had none.
  for (int i = 1; i <= count; ++i) {
    DbComp component;
    DbDefault(kKindComponent, &component, CompCreate());
    component.name = NameCreate(("U" + std::to_string(i)).c_str());
    component.x = i * 1000;
    component.footprint = 1;
    CompPut(i, &component);
  }
}

// A net for every 20 connections, so count must be at least 20: with none, the modulus below would
// divide by zero. 16,000 connections get 800 nets.
void makeConnections(int count, int components) {
  for (int i = 1; i <= count / 20; ++i) {
    DbNet net;
    DbDefault(kKindNet, &net, NetCreate());
    net.name = NameCreate(("N" + std::to_string(i)).c_str());
    NetPut(i, &net);
  }
  ScratchConn connection;
  for (int i = 0; i < count; ++i) {
    const int id = ConnCreate();
    // The scratch record is reused, and clearing the size of a connection with two corners is
    // enough, because no more are stored.
    std::memset(connection.get(), 0, connectionSize(2));
    connection->fromComp = int16_t(1 + i % components);
    // The last component is joined to the first. With twice as many connections as components,
    // each component is the start of two and the end of two.
    connection->toComp = int16_t(1 + (i + 1) % components);
    connection->fromPin = connection->toPin = int16_t(1 + i % 14);
    connection->net = int16_t(1 + i % (count / 20));
    connection->cornerCount = 2;
    ConnPutChecked(id, connection.get());
  }
}

void makeObstacles(int count, int components) {
  ScratchObs obstacle;
  for (int i = 0; i < count; ++i) {
    const int id = ObsCreate();
    DbDefault(kKindObstacle, obstacle.get(), id);
    // The negated id marks a component as owner; i runs round twice, so each owns two obstacles.
    obstacle->owner = int16_t(-(1 + i % components));
    obstacle->cornerCount = 3;
    obstacle->corner[1].x = 1000;
    obstacle->corner[2].y = 1000;
    ObsPut(id, obstacle.get());
  }
}

void search(int components) {
  int found = 0;
  for (int i = 1; i <= components; ++i) {
    found += CompFind(("U" + std::to_string(i)).c_str()) == i;
    found += CompFindUID(CompGetPtr(i)->uid) == i;
    // The result is not used; the lookup is there for its time.
    for (int pin = 1; pin <= 14; ++pin) ConnFind(i, pin, 0);
    // The next connection is asked for with the component, since a connection has one at either
    // end. An obstacle has one owner, so ObsNext needs just the id.
    for (int id = ConnCompFirst(i); id != 0; id = ConnCompNext(i, id)) ++found;
    for (int id = ObsCompFirst(i); id != 0; id = ObsNext(id)) ++found;
  }
  // Name and uid count 1 each and the two obstacles 2, which makes 4 per component before any
  // connection is counted.
  if (found < 4 * components) std::printf("records are missing\n");
}

// The stages build on one another and have to stay in this order. The deletions need well over
// 2,000 components.
double run(int components) {
  std::printf("%d components, %d connections, %d obstacles\n", components, 2 * components,
              2 * components);
  double total = 0;
  CreateDatabase("bench");
  DbInit();
  makeFootprint();
  total += timed("make components", [&] { makeComponents(components); });
  total += timed("make nets and connections", [&] { makeConnections(2 * components, components); });
  total += timed("make obstacles", [&] { makeObstacles(2 * components, components); });
  total += timed("find by name, uid, pin, owner", [&] { search(components); });
  total += timed("extents of the board", [] { DbCalcMinMax(); });
  total += timed("sort the components", [] { CompSort(1); });
  total += timed("delete 100 components one by one", [] {
    // The highest id asked for is 694.
    for (int i = 0; i < 100; ++i) CompDelete(1 + 7 * i);
  });
  total += timed("delete 1000 components at once",
                 [] { deleteRecords(kKindComponent, everySecond(2000)); });
  total += timed("delete half of the connections", [] {
    // The count is read when the stage runs, after the component deletions, so the ids fit what is
    // left by then.
    deleteRecords(kKindConnection, everySecond(boardHeader().connectionCount));
  });
  total += timed("delete 1000 connections singly", [] {
    // Id 1 is deleted a thousand times over, which relies on another connection having that id
    // after each deletion.
    for (int i = 0; i < 1000; ++i) ConnDelete(1);
  });
  total += timed("delete the rest, the last first", [] {
    for (const int kind : {kKindNet, kKindComponent}) {
      // Going down from the last id, a deletion leaves the lower ids still to be visited as they
      // are.
      for (int last = recordCount(kind); last > 0; --last) KindDelete(kind, last);
    }
  });
  // No stage deletes obstacles directly, so this number shows how many outlived their owners.
  std::printf("  %-38s %8.1f ms, %d obstacles left\n", "in all", total,
              boardHeader().obstacleCount);
  DeleteActiveDatabase();
  return total;
}

}  // namespace

int main() {
  if (!DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench")) return 1;
  const double half = run(8000);
  const double whole = run(16000);
  // Near 2 the time grows with the number of records; near 4 it would grow with its square.
  std::printf("twice the board takes %.2f times as long\n", whole / half);
}
