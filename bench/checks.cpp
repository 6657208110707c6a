// Checks and cleans up made boards of three sizes, or the board files given as arguments, and tells
// the processor time. The made boards are equally dense; the first also pays for starting.
//
// With --markers the markers are listed; with --save FOLDER the cleaned boards are written there.
#include "editor/checks/checks.h"

#include <cstdio>
#include <filesystem>
#include <string>

#include "bench/support/timing.h"
#include "editor/checks/clean_up/clean_up.h"
#include "editor/clearances/board_index.h"
#include "editor/clearances/clearances.h"
#include "editor/clearances/design_checks.h"
#include "editor/edits/ripping.h"
#include "editor/placer/room/obstacle_tree.h"
#include "editor/pour/pour.h"
#include "editor/shell/files/board_environment.h"
#include "zibdb.h"
#include "zibdb/copper.h"
#include "zibdb/edit_level.h"
#include "zibdb/scratch.h"

namespace {

// The pad rows lie 4 * kPitch = 24000 apart, which is also the 8 half pitches that the track in
// makeConnection climbs. Changing one without the other leaves the track ending beside its pad.
constexpr int kPitch = 6000, kTrack = 480, kPadsInRow = 4, kPadstack = 2;

// Shapes two padstacks, then builds a footprint of two rows of four pads on the second one. The
// list in the loop is evaluated first, so the new padstack exists before either is stored. The
// pads refer to it as kPadstack, so this has to run on a fresh database, where the created
// padstack gets number 2.
void makeFootprint() {
  for (const int id : {1, ThruCreate()}) {
    DbThru padstack;
    DbDefault(kKindPadstack, &padstack, id);
    // Half the width: 900 to each side makes a pad 1800 across.
    const int half = id == 1 ? 900 : 1200;
    const uint8_t shape = id == 1 ? kShapeRound : kShapeSquare;
    for (const int layer : {1, 2}) padstack.level[layer] = {half, half, half, half, 0, shape, 0, 0};
    ThruPut(id, &padstack);
  }
  const ScratchSym footprint;
  DbDefault(kKindFootprint, footprint.get(), SymCreate());
  footprint->name = NameCreate("DIP8");
  footprint->padCount = 2 * kPadsInRow;
  for (int i = 0; i < 2 * kPadsInRow; ++i)
    footprint->pad[i + 1] = {
        // Pads count from 1. For i = 5 this is pad 6, in the second column of the upper row, at
        // 6000, 24000.
        kNumberName + i + 1, i % kPadsInRow * kPitch, i / kPadsInRow * 4 * kPitch, kPadstack, 0, 0};
  SymPut(1, footprint.get());
}

/// From a component's lower row to its upper one, round a bend and through a via.
void makeConnection(int component, int pin, int net) {
  const ScratchConn connection;
  const int id = ConnCreate();
  DbDefault(kKindConnection, connection.get(), id);
  connection->net = int16_t(net);
  connection->fromComp = connection->toComp = int16_t(component);
  connection->fromPin = int16_t(pin);
  connection->toPin = int16_t(pin + kPadsInRow);
  // Corners are stored in board coordinates, so the track starts from where the pin lies on the
  // placed component. The component must therefore be stored before its connections.
  const Point pad = PlacedPad(*CompGetPtr(component), pin).at;
  // In half pitches from the lower pad. The track goes up, steps 3000 aside, passes the via at
  // 12000, steps back and ends 24000 above its start.
  const Point steps[] = {{0, 0}, {0, 2}, {1, 2}, {1, 4}, {1, 6}, {0, 6}, {0, 8}};
  connection->cornerCount = 0;
  for (const Point step : steps) {
    // A corner names the layer of the track that leaves it, so the via corner already carries
    // layer 2.
    const uint8_t via = step.y == 4, layer = step.y < 4 ? 1 : 2;
    connection->corner[connection->cornerCount++] = {
        pad.x + step.x * kPitch / 2, pad.y + step.y * kPitch / 2, kTrack, via, layer, 0, 0, 0};
  }
  ConnPutChecked(id, connection.get());
}

// Fills a new database in the order in which its records refer to each other: footprint, nets,
// components, connections. The loop counters serve as record numbers, which holds only because
// nothing was created before. The columns are fixed and only rows are added, so 1000 connections
// give 250 components in 5 rows, and larger boards are just taller.
void makeBoard(int connections) {
  constexpr int kColumns = 60, kNets = 2000;
  CreateDatabase(("made" + std::to_string(connections)).c_str());
  DbInit();
  makeFootprint();
  for (int id = 1; id <= kNets; ++id) {
    DbNet net;
    DbDefault(kKindNet, &net, NetCreate());
    net.name = NameCreate(("N" + std::to_string(id)).c_str());
    net.minWidth = net.connWidth = net.maxWidth = kTrack;
    NetPut(id, &net);
  }
  for (int i = 0; i < connections / kPadsInRow; ++i) {
    DbComp component;
    DbDefault(kKindComponent, &component, CompCreate());
    component.name = NameCreate(("U" + std::to_string(i + 1)).c_str());
    // Components are 24000 apart and their last pad is at 18000, so pads keep the 6000 pitch from
    // one component to the next. The rows do the same: 30000 apart, with the upper pads at 24000.
    component.x = i % kColumns * kPadsInRow * kPitch;
    component.y = i / kColumns * 5 * kPitch;
    component.footprint = 1;
    CompPut(i + 1, &component);
    // Only the lower pins start a connection, as each ends at the pin four further on.
    // Neighbouring pins get different nets: the first connection is in net 2, the 2000th in net 1,
    // then it repeats.
    for (int pin = 1; pin <= kPadsInRow; ++pin)
      makeConnection(i + 1, pin, 1 + (i * kPadsInRow + pin) % kNets);
  }
  DbCalcMinMax();
}

/// In words that mean the same in the file: loading renumbers.
std::string nameOf(int kind, int id, int detail) {
  if (kind == kKindConnection)
    return std::string("net ") + NameStr(NetGetPtr(latestConn(id).net)->name);
  // Markers hold a component's lasting identifier, not its record number, so it is looked up
  // first. Where none is found, the text falls back to the number of the kind; kind 0 gives an
  // empty text.
  const int component = kind == kKindComponent ? CompFindUID(id) : 0;
  if (component == 0) return kind == 0 ? "" : "kind " + std::to_string(kind);
  const DbComp& part = latestComp(component);
  return std::string(part.freeVia ? "via " : "part ") + NameStr(part.name) + ' ' +
         std::to_string(detail);
}

// Prints one line for each marker, with tabs before the two objects. Places are relative to the
// datum.
void listMarkers() {
  for (int id = 1; id <= boardHeader().errorCount; ++id) {
    DbError m;
    DbErrorGet(id, &m);
    std::printf("marker %d at %d %d on %d, %d of %d\t%s\t%s\n", m.type, m.x - boardHeader().datumX,
                m.y - boardHeader().datumY, m.layer, m.actual, m.required,
                nameOf(m.kind1, m.object1, m.detail1).c_str(),
                nameOf(m.kind2, m.object2, m.detail2).c_str());
  }
}

struct Options {
  bool listsMarkers = false;
  std::filesystem::path folder;
};

/// What follows each move of a component, with the whole board as the window.
double secondsOfOnlineCheck() {
  // The edit below takes component 1, so a board without components has nothing to measure.
  if (boardHeader().componentCount == 0) return 0;
  // Built outside the timed part, so the result is the cost of the checks alone.
  const IndexedBoard board;
  const Check check{.scope = board, .mode = kCheckCount, .rules = spacingOnly()};
  const EditLevel edit;
  // Puts component 1 unchanged into the edit level, which gives CheckAlt something to look at. The
  // level is never kept, and it has to outlive the timed call.
  AltPut(kKindComponent, 1, 0, CompGetPtr(1));
  return secondsOf([&] { CheckConns(check, 0), CheckAlt(check, 1); });
}

/// All that the command checks. The pours' check fills them first, which is not counted.
double secondsOfWholeCheck() {
  // Here the index is built inside the timed part, as a full check has to pay for it.
  const double rules = secondsOf([] {
    const IndexedBoard board;
    checkDesignRules();
    checkSpacingAll();
  });
  const double placement = secondsOf([] { checkPlacementAll(1); });
  // The order matters for the subtraction: first the pours' check with its filling, then a filling
  // alone. With 0.50 s and 0.45 s the check counts as 0.05 s; the maximum keeps noise from making
  // it negative.
  const double withFilling = secondsOf(GeoPourDrc), filling = secondsOf(GeoRefillAll);
  const double pours = std::max(withFilling - filling, 0.0);
  std::printf("rules %.3f s, placement %.3f s, pours %.3f s (and %.3f s to fill); ", rules,
              placement, pours, filling);
  return rules + placement + pours;
}

// Checks the active board, cleans it up, saves it if asked to, and then deletes it from memory, so
// each call needs a newly made or loaded board. Only the checking time is returned; the clean-up
// is printed but not part of the total.
double measure(const std::string& name, const Options& options) {
  const double checking = secondsOfWholeCheck();
  // Kept now, because the markers are deleted before the summary is printed.
  const int markers = boardHeader().errorCount;
  std::printf("after an edit %.1f ms\n", 1000 * secondsOfOnlineCheck());
  if (options.listsMarkers) listMarkers();
  while (boardHeader().errorCount > 0) DbErrorDelete(boardHeader().errorCount);
  GeoRefillAll();
  // Counted after a refill, as is the count after the clean-up, so both see pours that match the
  // tracks.
  const int openBefore = countOpenConnections();
  const double cleaning = secondsOf([] { cleanUpTracks(); });
  GeoRefillAll();
  std::printf(
      "%-24s %6d connections, %5d markers: check %.3f s, clean-up %.3f s, open %d, then %d\n",
      name.c_str(), boardHeader().connectionCount, markers, checking, cleaning, openBefore,
      countOpenConnections());
  if (!options.folder.empty()) DbSave((options.folder / name).c_str(), 0);
  PlTreeClose();
  DeleteActiveDatabase();
  return checking;
}

}  // namespace

int main(int count, char** arguments) {
  DllInit(kLibraryVersion, nullptr, nullptr, nullptr, "bench");
  loadStrokeFont();
  Options options;
  double checking = 0;
  // Arguments are taken in order, so an option affects only the boards named after it. A --save
  // with nothing behind it is tried as a board file.
  for (int i = 1; i < count; ++i) {
    const std::string argument = arguments[i];
    if (argument == "--markers")
      options.listsMarkers = true;
    else if (argument == "--save" && i + 1 < count)
      options.folder = arguments[++i];
    else if (DbLoadExtended(arguments[i], 0))
      checking += measure(std::filesystem::path(argument).filename(), options);
  }
  // Made boards are used only when there are no arguments at all; options alone measure nothing.
  if (count == 1) {
    drcRulesInForce &= ~kDrcSilkInHoles;  // they have no silkscreen
    for (const int connections : {1000, 8000, 16000}) {
      makeBoard(connections);
      checking += measure("made", options);
    }
  }
  std::printf("all checks: %.3f s\n", checking);
}
