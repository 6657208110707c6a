// Edits that touch a whole board, committed, undone and redone, on boards of two sizes.
#include <cstdio>
#include <string>

#include "bench/support/timing.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

namespace {

// A chain: pin 2 of a component goes to pin 1 of the next, so n components have n - 1 connections,
// all on net 1. Ids up to 32,000 fit the int16_t fields.
void makeBoard(int components) {
  CreateDatabase("bench");
  DbInit();
  ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), SymCreate());
  footprint->padCount = 2;
  footprint->pad[1].padstack = footprint->pad[2].padstack = 1;
  footprint->pad[2].x = 6000;
  SymPut(1, footprint.get());
  DbNet net;
  DbDefault(kKindNet, &net, NetCreate());
  NetPut(1, &net);
  for (int i = 1; i <= components; ++i) {
    DbComp component;
    DbDefault(kKindComponent, &component, CompCreate());
    component.name = NameCreate(("U" + std::to_string(i)).c_str());
    component.x = i * 1000;
    component.footprint = 1;
    CompPut(i, &component);
    // The first component has no predecessor. From then on component i brings connection i - 1,
    // the id that ConnCreate is expected to give.
    if (i == 1) continue;
    ScratchConn connection;
    DbDefault(kKindConnection, connection.get(), ConnCreate());
    connection->fromComp = int16_t(i - 1), connection->toComp = int16_t(i);
    connection->fromPin = 2, connection->toPin = 1;
    connection->net = 1;
    connection->cornerCount = 2;
    ConnPutChecked(i - 1, connection.get());
  }
}

// Has to run between AltPush and AltPop. A record is read, entered as an alternate, loaded with
// its view, changed and stored back; the caller's AltPop(1) then commits all of them as one edit.
template <class Change>
void forAll(int kind, Change change) {
  // One buffer of the size of a DbSym serves components and connections alike.
  const Scratch<DbSym> record;
  for (int id = 1; KindIdValid(kind, id); ++id) {
    AltGet(kind, id, record.get());
    const int index = AltPut(kind, id, 0, record.get());
    AltView view;
    AltLoad(index, &view, record.get());
    change(view, record.get());
    AltStore(&view, record.get());
  }
}

void undo() {
  // Undoing is itself an edit that gets committed, so a second call takes back the first. That is
  // why measure() uses this function for redo as well. With nothing held, AltPop gets 0 and
  // nothing is committed.
  AltUndo(0);
  AltPop(AltGetMax() > 0);
}

/// What the router does all the time. It must not depend on how many attributes the board has.
void deleteConnectionsOneByOne(int components) {
  for (int i = 1; i <= components; ++i) {
    DbAttr attribute{};
    attribute.key = kAttrPartField;
    attribute.majorKind = kKindComponent;
    attribute.majorId = int16_t(i);
    attribute.value = 1;
    AttrPut(&attribute);
  }
  timed("1000 deletions of the last connection", [&] {
    const ScratchConn connection;
    // Runs downwards so that the connection deleted is the last one each time: of 16,000
    // components, ids 15,999 to 15,000. Needs more than 1,000 components.
    for (int id = components - 1; id >= components - 1000; --id) {
      // Each deletion is an edit of its own, committed before the next begins.
      AltPush();
      AltGet(kKindConnection, id, connection.get());
      AltView view;
      AltLoad(AltPut(kKindConnection, id, 0, connection.get()), &view, connection.get());
      view.flags |= kAltDeleted;
      AltStore(&view, connection.get());
      AltPop(1);
    }
  });
}

double measure(int components) {
  std::printf("%d components\n", components);
  makeBoard(components);
  double total = timed("move every component", [] {
    AltPush();
    forAll(kKindComponent, [](AltView&, void* record) { static_cast<DbComp*>(record)->x += 6000; });
    AltPop(1);
  });
  total += timed("undo it", undo);
  total += timed("redo it", undo);
  total += timed("delete every connection and component", [] {
    AltPush();
    const auto remove = [](AltView& view, void*) { view.flags |= kAltDeleted; };
    // Connections are marked before the components they join, within the same edit.
    forAll(kKindConnection, remove);
    forAll(kKindComponent, remove);
    AltPop(1);
  });
  // Also brings back the connections that deleteConnectionsOneByOne needs below.
  total += timed("undo it", undo);
  total += timed("10000 trials of one component", [] {
    for (int i = 0; i < 10000; ++i) {
      AltPush();
      DbComp component;
      AltGet(kKindComponent, 1, &component);
      AltPut(kKindComponent, 1, 0, &component);
      // Zero drops the trial, so the board stays as it was.
      AltPop(0);
    }
  });
  // Prints its time, which is not part of the total.
  deleteConnectionsOneByOne(components);
  DeleteActiveDatabase();
  return total;
}

}  // namespace

int main() {
  DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench");
  const double small = measure(16000), large = measure(32000);
  std::printf("twice the board: %.2f times as long\n", large / small);
}
