// The menu for debugging: where the output goes, and what the router tells.
#include <iterator>

#include "editor/router/debug_switches.h"
#include "editor/shell/board_settings.h"
#include "editor/shell/commands.h"
#include "editor/shell/menus.h"
#include "editor/shell/settings_dialogs.h"
#include "editor/shell/status.h"
#include "editor/shell/windows.h"
#include "zibdb.h"

// The switches below point into this object, so the dialog changes it in place.
RouterDebug routerDebug;

namespace {

enum Command {
  kDebugOutput = 30902,
  kRouterSwitches = 30904,
  kReserved = 30906,
  kResetActiveTime = 30932,
  kOutputOffCommand = 30934,  ///< the next four even ids are devices 1 to 4
  kLastDevice = 30942,
};

// The id of the chosen device, kept so that its check mark can be removed when another is chosen.
int deviceInMenu = kOutputOffCommand;

void check(int command, bool checked) {
  UMenuSetState(command, checked ? kMenuChecked : kMenuUnchecked);
}

// Keeps the flag, the check mark and DebugSync in step; change the mode through here, not by
// setting DebugMode alone.
void setDebugMode(bool on) {
  DebugMode = on;
  check(kDebugOutput, on);
  DebugSync(DebugMode, DebugEnabled);
}

// Leaves the chosen device and its check mark as they are.
void toggleOutput() {
  const bool on = !DebugMode;
  OutStr(on ? "Debug is now On" : "Debug is now Off");
  setDebugMode(on);
}

void chooseDevice(int command) {
  check(deviceInMenu, false);
  // Ids go up in twos: 30938 gives (30938 - 30934) / 2 = device 2, and 30934 itself gives 0,
  // output off.
  const int device = (command - kOutputOffCommand) / 2;
  const bool works = OutMode(device) == 1;
  // A device that fails falls back to the entry for no output, so no check mark is left on it.
  deviceInMenu = works ? command : int{kOutputOffCommand};
  if (works && device != 0) {
    check(command, true);
    return setDebugMode(true);
  }
  if (!works) UStatusBeep("Can't initialize debug device");
  setDebugMode(false);
}

void resetActiveTime() {
  dbView header;
  DbGet(&header);
  header.activeMilliseconds = 0;
  // Written before the broadcast, so that windows reading the header then find the zero.
  DbPut(&header);
  AltPush();
  UBroadcastCommand(IDM_ALT_NOTIFY);
  AltPop(0);
}

// ---------------------------------------------------------------- the router's switches

struct Switch {
  int id;
  int* word;
  int bit;
};
constexpr int kTitle = 50201;
// One table both builds the dialog and reads it back, so a new switch needs only a row here. The
// order of rows is the order in which the boxes are added.
const Switch kSwitches[] = {
    {50204, &routerDebug.option[0], 1},   {50208, &routerDebug.option[1], 1},
    {50236, &routerDebug.option[2], 1},   {50232, &routerDebug.option[3], 1},
    {50284, &routerDebug.search, 0x1},    {50212, &routerDebug.search, 0x2},
    {50288, &routerDebug.search, 0x1000}, {50292, &routerDebug.search, 0x2000},
    {50224, &routerDebug.work, 0x1},      {50220, &routerDebug.work, 0x2},
    {50252, &routerDebug.work, 0x4},      {50260, &routerDebug.work, 0x8},
    {50264, &routerDebug.work, 0x10},     {50256, &routerDebug.work, 0x20},
    {50272, &routerDebug.work, 0x40},     {50216, &routerDebug.work, 0x80},
    {50268, &routerDebug.work, 0x100},    {50276, &routerDebug.work, 0x200},
    {50280, &routerDebug.work, 0x400},    {50228, &routerDebug.work, 0x800},
    {50240, &routerDebug.work, 0x1000},   {50244, &routerDebug.work, 0x2000},
    {50248, &routerDebug.work, 0x4000},
};

int onSwitches(int reason) {
  // For any other reason the words stay as they were, so leaving the dialog without OK changes
  // nothing.
  if (reason != ud::kOk) return 1;
  for (const Switch& known : kSwitches) {
    *known.word &= ~known.bit;
    // The bit was cleared just before, so a box without a tick turns its switch off while other
    // bits of the word remain.
    if (UDIsButtonChecked(known.id) == 1) *known.word |= known.bit;
  }
  // The mode has not changed, but the switches have, so DebugSync is called again.
  DebugSync(DebugMode, DebugEnabled);
  return 1;
}

void chooseSwitches() {
  if (!UDCreate(onSwitches, kTitle, nullptr)) return;
  for (const Switch& known : kSwitches)
    UDAddButton(ud::kCheckBox, known.id, ud::kThreeInRow, (*known.word & known.bit) != 0, 1);
  UDRun();
}

}  // namespace

// Returns 1 when the command belongs to this menu, even if carrying it out failed, and 0 when it
// does not.
int DebugMenuCommand(int command) {
  // Odd numbers are left out because the number after a command is normally that of its help text:
  // 30937 is no device.
  if (command >= kOutputOffCommand && command <= kLastDevice && command % 2 == 0) {
    chooseDevice(command);
    return 1;
  }
  switch (command) {
    case kDebugOutput:
      toggleOutput();
      return 1;
    case kRouterSwitches:
      chooseSwitches();
      return 1;
    // Counts as taken, though nothing is done.
    case kReserved:
      return 1;
    case kResetActiveTime:
      resetActiveTime();
      return 1;
    default:
      return 0;
  }
}
