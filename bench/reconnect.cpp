// Rebuilds the connections of made boards of two sizes, and of the board files given as
// arguments. The large board has twice the connections at the same density and should take
// little more than twice the time.
#include <algorithm>
#include <cstdio>
#include <random>
#include <string>

#include "bench/support/timing.h"
#include "zibdb.h"
#include "zibdb/edit_level.h"
#include "zibdb/numbers.h"
#include "zibdb/scratch.h"

namespace {

constexpr int kPads = 14;
constexpr int kPitch = 6000;
constexpr int kPadstack = 2;  ///< 1 is the via

// Reads the record first, so that all but the two layers keeps its values. The padstack must exist
// already.
void makePadstack(int id, int radius) {
  DbThru padstack;
  ThruGet(id, &padstack);
  for (int layer = 1; layer <= 2; ++layer) {
    padstack.level[layer] = {radius, radius, radius, radius, 0, kShapeRound, 0, 0};
  }
  ThruPut(id, &padstack);
}

/// Components in rows; their number grows with the board.
void makeComponents(int count, std::mt19937& random) {
  ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), SymCreate());
  footprint->name = NameCreate("DIP14");
  footprint->padCount = kPads;
  for (int i = 1; i <= kPads; ++i) {
    footprint->pad[i].x = (i - 1) % 7 * kPitch;
    // Pads 1 to 7 form the lower row and 8 to 14 the upper one, 18000 above; pad 8 is over pad 1.
    footprint->pad[i].y = i > 7 ? 3 * kPitch : 0;
    footprint->pad[i].padstack = kPadstack;
  }
  SymPut(1, footprint.get());
  // Just large enough for a square: 2000 components give 45 columns, and 45 * 45 = 2025.
  const int side = int(std::sqrt(double(count))) + 1;
  for (int i = 0; i < count; ++i) {
    DbComp component;
    DbDefault(kKindComponent, &component, CompCreate());
    component.name = NameCreate(("U" + std::to_string(i)).c_str());
    // A cell is 60000 by 30000 and a footprint spans 36000 by 18000, so a shift of up to 3000
    // cannot make components overlap. It keeps pads of different components from all lining up.
    component.x = i % side * 10 * kPitch + int(random() % 4) * 1000;
    component.y = i / side * 5 * kPitch + int(random() % 4) * 1000;
    component.footprint = 1;
    // Components count from 1, in the order of their creation.
    CompPut(i + 1, &component);
  }
}

struct PadPlace {
  int component, pad;
  Point at;
};

// The pad is asked for by component, so the place is the one on the board, not within the
// footprint.
PadPlace placeOf(int component, int pad) {
  DbSymPad place;
  SymGetPadIdx(component, pad, &place);
  return {component, pad, {place.x, place.y}};
}

/// Level on layer 1, a via, upright on layer 2; or not routed yet.
void connect(int net, const PadPlace& from, const PadPlace& to, bool routed) {
  ScratchConn connection;
  const int id = ConnCreate();
  DbDefault(kKindConnection, connection.get(), id);
  connection->net = int16_t(net);
  connection->fromComp = int16_t(from.component);
  connection->fromPin = int16_t(from.pad);
  connection->toComp = int16_t(to.component);
  connection->toPin = int16_t(to.pad);
  // Pads in line need no bend: the track then runs straight on layer 1, with two corners and no
  // via.
  const bool bends = routed && from.at.x != to.at.x && from.at.y != to.at.y;
  DbCrn* corner = connection->corner;
  *corner++ = {from.at.x, from.at.y, 480, 0, uint8_t(routed), 0, 0, 0};
  // The corner below the target, at its x and the start's y, where the track changes to layer 2.
  if (bends) *corner++ = {to.at.x, from.at.y, 480, 1, 2, 0, 0, 0};
  *corner++ = {to.at.x, to.at.y, 0, 0, 0, 0, 0, 0};
  // The pointer is past the last corner, so the difference is 3 with a bend and 2 without.
  connection->cornerCount = int16_t(corner - connection->corner);
  ConnPutChecked(id, connection.get());
}

/// Most nets have few pins near each other, some have dozens, one has this share of all. Two in
/// three connections are routed, unless all are in one net.
void makeNets(int connections, int components, double largest, std::mt19937& random) {
  // Counts connections over all nets and ends both loops, so the last net may be cut short to meet
  // the number exactly.
  int made = 0;
  for (int net = 1; made < connections; ++net) {
    DbNet record;
    DbDefault(kKindNet, &record, NetCreate());
    record.name = NameCreate(("N" + std::to_string(net)).c_str());
    NetPut(net, &record);
    // This is a number of connections. With 16000 and a share of 0.1 the first net gets 1600,
    // every 50th gets 60, and the others 1 to 6.
    const int size = net == 1        ? int(connections * largest)
                     : net % 50 == 0 ? 60
                                     : 1 + int(random() % 6);
    const int centre = int(random() % unsigned(components));
    PadPlace last = placeOf(centre + 1, 1 + int(random() % kPads));
    for (int i = 0; i < size && made < connections; ++i, ++made) {
      // Large nets reach over the whole board; small ones stay within 8 components counted from
      // their centre, going on at component 1 after the last.
      const int spread = size > 10 ? components : 8;
      const int next = (centre + int(random() % unsigned(spread))) % components;
      const PadPlace pad = placeOf(next + 1, 1 + int(random() % kPads));
      // Each connection starts at the pad where the previous one ended, so a net is one chain.
      // With a share of 1 the condition stops early and nothing is routed.
      connect(net, last, pad, largest < 1 && random() % 3 != 0);
      last = pad;
    }
  }
}

// Runs `reconnect` on each net, the last one first, and returns the longest time in milliseconds,
// or 0 without nets.
double slowestNet(void (*reconnect)(int net)) {
  double slowest = 0;
  for (int net = boardHeader().netCount; net > 0; --net) {
    slowest = std::max(slowest, millisecondsOf([&] { reconnect(net); }));
  }
  return slowest;
}

/// All connections are part of an edit; each net is traced in a level of its own.
void reconnectInEdit() {
  EditLevel edit;
  ScratchConn connection;
  for (int id = 1; id <= boardHeader().connectionCount; ++id) {
    ConnGet(id, connection.get());
    // Stored unchanged, merely to make each connection part of the outer level.
    edit.put(kKindConnection, id, connection.get());
  }
  for (int net = 1; net <= boardHeader().netCount; ++net) {
    EditLevel step;
    ReconnAltNet(net);
    // The inner level is kept before the next net begins, and the outer one after all of them; a
    // level that is not kept would not pass its result on.
    step.keep();
  }
  edit.keep();
}

// Runs several ways of rebuilding on the same board, one after another, so each starts from what
// the last one left. Only the first time is returned, the one that meets the board as it was made
// or loaded.
double measure(const char* name) {
  const int before = boardHeader().connectionCount;
  // The two are run in this order, so the second finds connections that have just been rebuilt.
  const double first = millisecondsOf(TraceAllReconn), again = millisecondsOf(TraceAllReconn);
  const int after = boardHeader().connectionCount;
  const double slowest = slowestNet(TraceNetReconn), edit = millisecondsOf(reconnectInEdit);
  std::printf(
      "%-20s %6d connections, now %6d: %6.1f ms, again %6.1f ms, slowest net %5.1f ms, "
      "as an edit %6.1f ms\n",
      name, before, after, first, again, slowest, edit);
  // A statement of its own, so that it is finished before the nets are timed one by one in the
  // call below.
  const double segments = millisecondsOf(NetSegRepair);
  std::printf("%-20s from segments %6.1f ms, slowest net %5.1f ms\n", "", segments,
              slowestNet(ReconnNet));
  return first;
}

double measureMade(const char* name, int connections, double largest) {
  // A fixed seed: each run, and each repetition in main, gets the same board.
  std::mt19937 random(1);
  CreateDatabase("bench");
  DbInit();
  // Creates the second padstack, which the pads use; makePadstack only changes existing ones.
  ThruCreate();
  makePadstack(1, 1500);
  makePadstack(kPadstack, 1800);
  // One component for 8 connections at each size, so 8000 and 16000 connections make 1000 and 2000
  // components at the same density.
  const int components = connections / 8;
  makeComponents(components, random);
  makeNets(connections, components, largest, random);
  const double time = measure(name);
  DeleteActiveDatabase();
  return time;
}

}  // namespace

int main(int count, char** files) {
  if (!DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench")) return 1;
  double half = 1e9, whole = 1e9;
  for (int i = 0; i < 3; ++i) {
    // The two sizes take turns and the least of three times counts for each, so a passing load on
    // the machine hardly affects the ratio.
    half = std::min(half, measureMade("half a made board", 8000, 0.1));
    whole = std::min(whole, measureMade("a made board", 16000, 0.1));
  }
  std::printf("twice the board takes %.2f times as long\n", whole / half);
  // A share of 1 puts all connections into the first net.
  measureMade("one net, not routed", 16000, 1);
  for (int i = 1; i < count; ++i) {
    if (!DbLoad(files[i], kLoadAll)) return 1;
    // The name after the last slash. Without a slash rfind gives npos, and adding 1 wraps to 0, so
    // the whole name is kept.
    measure(std::string(files[i]).substr(std::string(files[i]).rfind('/') + 1).c_str());
    DeleteActiveDatabase();
  }
}
