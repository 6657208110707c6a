// Measures the property dialogs on a board of 15,000 components, all of them selected in their
// sheet: from the command until the board has changed, in processor time. Each should take less
// than a second.
#include <cstdio>
#include <string>

#include "bench/support/editor_frame.h"
#include "bench/support/timing.h"
#include "editor/sheets/sheet.h"
#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "platform/script.h"
#include "zibdb.h"
#include "zibdb/scratch.h"

using namespace platform;

namespace {

// kInNet must divide both kComponents and kColumns. Then the last net ends at component 15000, and
// no net runs over the end of a row, where the next component is not kStep to the right.
constexpr int kComponents = 15000, kColumns = 150, kInNet = 10;
constexpr int kStep = 12000, kPitch = 3000;
constexpr double kLimit = 1000;  ///< milliseconds

// Starts true and is only ever cleared, by a measure over the limit; main turns it into the exit
// code.
bool allInTime = true;

// Adds a footprint of two pads, the second 3000 beside the first, and returns its number. Pass the
// number of the footprint it derives from as `original`, or 0 for none.
int addFootprint(const std::string& name, int original) {
  const ScratchSym footprint;
  const int id = SymCreate();
  DbDefault(kKindFootprint, footprint.get(), id);
  footprint->name = NameCreate(name.c_str());
  footprint->original = int16_t(original);
  footprint->padCount = 2;
  footprint->pad[1].padstack = footprint->pad[2].padstack = 1;
  footprint->pad[2].x = kPitch;
  SymPut(id, footprint.get());
  return id;
}

// Each component gets a footprint of its own, such as CHIP_R7, derived from the common one. That
// makes 15002 footprints, which still fit the 16 bits of the field.
void addComponent(int original) {
  DbComp component;
  const int id = CompCreate();
  DbDefault(kKindComponent, &component, id);
  const std::string name = "R" + std::to_string(id);
  component.name = NameCreate(name.c_str());
  // Numbers start at 1: component 151 opens the second row, at 0, 12000.
  component.x = (id - 1) % kColumns * kStep;
  component.y = (id - 1) / kColumns * kStep;
  component.footprint = int16_t(addFootprint("CHIP_" + name, original));
  CompPut(id, &component);
}

/// To the same pin of the next component, routed in a bow.
void connect(int component, int pin, int net) {
  const ScratchConn connection;
  DbDefault(kKindConnection, connection.get(), 0);
  connection->net = int16_t(net);
  connection->fromComp = int16_t(component);
  connection->toComp = int16_t(component + 1);
  connection->fromPin = connection->toPin = int16_t(pin);
  DbSymPad pad;
  SymGetPadIdx(component, pin, &pad);
  // The tracks of pin 1 bow to one side and those of pin 2 to the other, so the two nets of a
  // group keep apart.
  const int aside = pin == 1 ? kPitch : -kPitch;
  const int way[][2] = {{0, 0}, {kPitch, aside}, {kStep - kPitch, aside}, {kStep, 0}};
  for (const auto& [x, y] : way)
    connection->corner[connection->cornerCount++] = {pad.x + x, pad.y + y, 480, 0, 1, 0, 0, 0};
  ConnPut(ConnCreate(), connection.get());
}

// Makes 1500 groups of ten components with two nets each, thus 27,000 connections. The padstack is
// shaped before the footprints use it, and the components are stored before connect asks where
// their pads are.
void makeBoard() {
  CreateDatabase("bench");
  DbInit();
  DbColorDefaults();
  DbThru padstack;
  ThruGet(1, &padstack);
  padstack.level[1] = padstack.level[2] = {600, 600, 600, 600, 0, kShapeRound, 0, 0};
  ThruPut(1, &padstack);
  const int chip = addFootprint("CHIP", 0);
  // Not used by a component yet; a later measure selects it by name in the dialog.
  addFootprint("OTHER", 0);
  for (int i = 0; i < kComponents; ++i) addComponent(chip);
  CompCreateOutlines();
  CompCreateNames();
  for (int first = 1; first <= kComponents; first += kInNet) {
    for (const int pin : {1, 2}) {
      const int net = NetCreate();
      for (int i = 0; i < kInNet - 1; ++i) connect(first + i, pin, net);
    }
  }
  ConnNetRelink();
  DbCalcMinMax();
  changeHeader([](dbView& header) { header.loaded = 1; });
}

// Settling is part of the call, so a measured command includes the work it leaves to the event
// loop.
void send(int command) {
  sendMessage(activeWindow(), WM_COMMAND, command);
  script::settle();
}

/// On every `nth` component; afterwards it is undone.
void measure(const char* what, int nth, int command, const std::string& steps = {}) {
  std::vector<Row> rows;
  // With 15 these are components 15, 30 and so on to 15000, a thousand rows.
  for (int id = nth; id <= kComponents; id += nth) rows.push_back({id});
  selectRows(rows, -1);
  // The answers are handed over before the command is sent, because the dialog opens while the
  // command runs. Commands without a dialog pass no steps.
  if (!steps.empty()) script::dialog(steps + ", click 31340");
  const double time = 1000 * secondsOf([&] { send(command); });
  allInTime &= time <= kLimit;
  std::printf("  %-34s %7.1f ms%s\n", what, time, time <= kLimit ? "" : "  TOO SLOW");
  // Outside the measured time. It gives the next measure the same board to start from.
  send(cmd::kUndo);
}

}  // namespace

int main() {
  openFrame();
  makeBoard();
  const dbView& header = boardHeader();
  std::printf("%d components, %d connections, %d obstacles, %d texts\n", header.componentCount,
              header.connectionCount, header.obstacleCount, header.textCount);
  // The commands go to the active window and act on its selected rows, so the sheet has to be open
  // before the first measure.
  UWindowCreate(kComponentSheet, 0, 0);
  script::settle();
  measure("OK, nothing typed", 1, cmd::kProperties, "focus 57417");
  measure("a value and a group for all", 1, cmd::kProperties, "set 57417 10K, set 57438 3");
  measure("all turned, with their tracks", 1, cmd::kProperties, "set 57435 90");
  measure("another footprint for all", 1, cmd::kProperties, "set 57423 OTHER");
  measure("a thousand change sides", 15, cmd::kOppositeSide);
  measure("a thousand deleted", 15, cmd::kDelete);
  for (const script::ShownBox& box : script::boxes()) std::printf("  (%s)\n", box.text.c_str());
  // Fails with 2 if one command was too slow or the script noted a fault.
  return allInTime && script::faults().empty() ? 0 : 2;
}
