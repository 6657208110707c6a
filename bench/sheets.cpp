// Measures the sheets on a board of 15,000 components and 32,000 connections, in processor time:
// opening (100 ms at most), scrolling a page (16), an edit of all rows and its Undo (1,000), and
// the statistics (500). Then the statistics of the board files given as arguments, with their
// pours.
#include "editor/sheets/sheets.h"

#include <cstdio>
#include <memory>
#include <string>

#include "bench/support/editor_frame.h"
#include "bench/support/row_edit.h"
#include "editor/shell/frame/frame.h"
#include "platform/script.h"
#include "zibdb.h"

using namespace platform;

namespace {

// The counts keep ids within int16_t, whose maximum is 32,767, because the records store them in
// fields of that width. 15,000 parts at 125 in a row make 120 rows.
constexpr int kParts = 15000, kPads = 8, kConnections = 32000, kNets = 8000, kInRow = 125;

template <class Record, class Fill>
int add(int kind, const std::string& name, Fill fill) {
  // The record is on the heap and is kept between calls with the same Record and Fill, so a call
  // can find the values of the one before. Hence DbDefault comes first, and fill last, so that it
  // can override the defaults and the name.
  static const auto record = std::make_unique<Record>();
  const int id = KindCreate(kind);
  DbDefault(kind, record.get(), id);
  // Record types without a name member compile too; for them the argument is dropped.
  if constexpr (requires { record->name; }) record->name = NameCreate(name.c_str());
  fill(*record);
  KindPut(kind, id, record.get());
  return id;
}

/// Names come in no order, so that opening a sheet has to sort.
void makeBoard() {
  CreateDatabase("large");
  DbInit();
  // 7919 is prime and divides neither count, so the products run through all remainders and no
  // name occurs twice: of 15,000 parts, i = 1 gives 7919 and i = 2 gives 838. The largest product,
  // about 119 million, fits an int.
  const auto mixed = [](int i, int count) { return std::to_string(i * 7919 % count); };
  for (int i = 0; i < kNets; ++i) add<DbNet>(kKindNet, "N" + mixed(i, kNets), [](DbNet&) {});
  for (int i = 0; i < kParts; ++i) {
    const std::string name = "U" + mixed(i, kParts);
    // A footprint for each part gives the footprint sheet as many rows as the component sheet. It
    // is stored first because the component needs its id.
    const int footprint = add<DbSym>(kKindFootprint, "SO8_" + name, [&](DbSym& record) {
      record.padCount = kPads;
      record.original = i > 0;
      // Pads count from 1; pad[0] is not set here.
      for (int pad = 1; pad <= kPads; ++pad)
        record.pad[pad] = {NameCreate(std::to_string(pad).c_str()), pad * 3000, 0, 1, 0, 0};
    });
    const int part = add<DbComp>(kKindComponent, name, [&](DbComp& record) {
      record.footprint = int16_t(footprint);
      // Part i = 126 lands in column 1 of row 1, at 30000, 20000.
      record.x = i % kInRow * 30000, record.y = i / kInRow * 20000;
    });
    // An owner that is a component is stored as its negated id.
    add<DbText>(kKindText, "T" + name, [&](DbText& record) { record.owner = int16_t(-part); });
    add<DbObs>(kKindObstacle, "O" + name, [&](DbObs& record) {
      record.owner = int16_t(-part);
      record.cornerCount = 2;
      record.corner[0] = record.corner[1] = {};
      record.corner[1].x = 3000;
    });
  }
  for (int i = 0; i < kConnections; ++i) {
    add<DbConn>(kKindConnection, "", [&](DbConn& record) {
      // A part is joined to the next one, and the modulus stops at 14,999 so that toComp never
      // passes 15,000. For i = 15,000 this is part 2 to part 3, pin 2 to pin 6, net 3751. Pins
      // reach 3 and 7, within the 8 pads.
      record.fromComp = int16_t(i % (kParts - 1) + 1), record.toComp = int16_t(record.fromComp + 1);
      record.fromPin = int16_t(i / (kParts - 1) + 1), record.toPin = int16_t(record.fromPin + 4);
      record.net = int16_t(i / 4 + 1);
      record.cornerCount = 2;
      for (const int end : {0, 1}) {
        DbSymPad pad;
        // Pad places are looked up through the stored components, so the parts have to be in the
        // database before this loop.
        SymGetPadIdx(end ? record.toComp : record.fromComp, end ? record.toPin : record.fromPin,
                     &pad);
        record.corner[end] = {pad.x, pad.y, 600, 0, uint8_t(1 - end), 0, 0, 0};
      }
    });
  }
  DbRepair();  // as loading does
}

// Cleared by the first step over its limit and never set again; it decides the exit code.
bool allInTime = true;

template <class Act>
void step(const char* what, double limit, Act act) {
  // The time includes settling, so painting counts. A time equal to the limit passes.
  const double time = 1000 * secondsUntilSettled(act);
  allInTime &= time <= limit;
  std::printf("  %s %7.1f ms%s", what, time, time <= limit ? "" : " TOO SLOW");
}

/// Opens the window, scrolls it and leaves it open.
void look(int window) {
  std::printf("%-12s", LangStr(window));
  step("open", window == kStatisticsWindow ? 500 : 100, [&] { sendToFrame(window); });
  // The window just opened is expected to be the active one, here and in all that follows until
  // leave().
  step("scroll", 16, [] { sendMessage(activeWindow(), WM_VSCROLL, kPageDown); });
}

void leave() {
  std::printf("\n");
  destroyWindow(activeWindow());
}

template <class Record, class Change>
void measure(int sheet, int kind, Change change) {
  look(sheet);
  // editRows works on the selection, so this has to come first; it is not timed.
  selectRows(rowsOfAll(kind), -1);
  step("edit all", 1000, [&] { editRows<Record>(kind, change); });
  // Undo also puts the board back for the sheets measured next.
  step("undo", 1000, [] { sendMessage(activeWindow(), WM_COMMAND, cmd::kUndo); });
  leave();
}

void measureStatistics() { look(kStatisticsWindow), leave(); }

}  // namespace

int main(int count, char** argument) {
  openFrame();
  makeBoard();
  measure<DbLev>(kLayerSheet, kKindLayer, [](DbLev& layer) { layer.padToPad += 6; });
  measure<DbComp>(kComponentSheet, kKindComponent, [](DbComp& part) { part.x += 300; });
  measure<DbNet>(kNetSheet, kKindNet, [](DbNet& net) { net.minWidth += 6; });
  measure<DbSym>(kFootprintSheet, kKindFootprint, [](DbSym& footprint) { footprint.insertX += 6; });
  measure<DbText>(kTextSheet, kKindText, [](DbText& text) { text.x += 300; });
  measure<DbObs>(kObstacleSheet, kKindObstacle, [](DbObs& drawn) { drawn.width += 6; });
  measureStatistics();
  for (int i = 1; i < count; ++i) {
    // A file that does not load ends the run at once, with the files after it unmeasured. Loading
    // is not timed, but the statistics that follow count towards the exit code.
    if (!DbLoadExtended(argument[i], 0)) return 1;
    std::printf("%s\n", argument[i]);
    measureStatistics();
  }
  return allInTime ? 0 : 1;
}
