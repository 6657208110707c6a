// The menu for debugging: where the output goes, and what the router tells.
#include "editor/dialogs/forms/form.h"
#include "editor/router/switches.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/actions.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/menus/menus.h"
#include "editor/shell/settings/settings_dialogs.h"
#include "messages/shell.h"
#include "zibdb.h"

namespace {

using namespace texts::debug_commands;

// The command whose menu item chooseDevice unchecks before it checks another; kOutputOff when no
// device could be set.
int deviceInMenu = cmd::kOutputOff;

void check(int command, bool checked) {
  UMenuSetState(command, checked ? kMenuChecked : kMenuUnchecked);
}

// Keeps the flag, its check mark in the menu and the router in step. DebugSync comes last because
// it is handed the new value.
void setDebugMode(bool on) {
  DebugMode = on;
  check(cmd::kDebugOutput, on);
  DebugSync(DebugMode, DebugEnabled);
}

void toggleOutput() {
  const bool on = !DebugMode;
  OutStr(on ? "Debug is now On" : "Debug is now Off");
  setDebugMode(on);
}

// Each device takes up two command numbers, so kOutputOff + 4 gives device 2 and kOutputOff itself
// device 0. Choosing a device that works also turns debug mode on.
void chooseDevice(int command) {
  check(deviceInMenu, false);
  const int device = (command - cmd::kOutputOff) / 2;
  const bool works = OutMode(device) == 1;
  deviceInMenu = works ? command : int{cmd::kOutputOff};
  // Device 0 counts as working but means no output: it gets no check mark and no beep, and debug
  // mode goes off as it does after a failure.
  if (works && device != 0) {
    check(command, true);
    return setDebugMode(true);
  }
  if (!works) UStatusBeep(LangStr(kNoDevice));
  setDebugMode(false);
}

void resetActiveTime() {
  // The zero is stored before the broadcast, so a window that reads the header in answer to it
  // finds the new value.
  changeHeader([&](dbView& header) { header.activeMilliseconds = 0; });
  AltPush();
  UBroadcastCommand(IDM_ALT_NOTIFY);
  AltPopKeepingUndo(0);
}

// ---------------------------------------------------------------- the router's switches

struct Switch {
  int id;
  int* word;
  int bit;
};
// Many rows share one word, so a row may change its own bit only. Both the boxes and the reading
// back run through this table: a new row needs no other code here.
const Switch kSwitches[] = {
    {kTraceRouter, &routerSwitches.trace, 1},
    {kTraceWave, &routerSwitches.waveTrace, 1},
    {kAcceptUnchecked, &routerSwitches.skipCheck, 1},
    {kLogTestOptions, &routerSwitches.testOptions, 1},
    {kInstallUnchecked, &routerSwitches.rtTestFlags, kTestNoInstallCheck},
    {kTestSwitch2, &routerSwitches.rtTestFlags, 0x2},
    {kSpareOption1, &routerSwitches.rtTestFlags, kTestOption1},
    {kSpareOption2, &routerSwitches.rtTestFlags, kTestOption2},
    {kNoStraightening, &routerSwitches.rtFlags, kRtNoStraightening},
    {kPauseSteering, &routerSwitches.rtFlags, kRtSteeringPaused},
    {kSpareSwitch4, &routerSwitches.rtFlags, 0x4},
    {kLogForEachRoute, &routerSwitches.rtFlags, kRtRestartLog},
    {kShowRipUpPaths, &routerSwitches.rtFlags, kRtShowHops},
    {kNoJumpsRoundPads, &routerSwitches.rtFlags, kRtNoJumps},
    {kReportViolations, &routerSwitches.rtFlags, kRtReportAll},
    {kSpareSwitch80, &routerSwitches.rtFlags, 0x80},
    {kTestMap, &routerSwitches.rtFlags, kRtTestMap},
    {kNoExitAdjusting, &routerSwitches.rtFlags, kRtNoExitAdjusting},
    {kSpareSwitch400, &routerSwitches.rtFlags, 0x400},
    {kNoCleanUp, &routerSwitches.rtFlags, kRtNoCleanUp},
    {kRipUpOnly, &routerSwitches.rtFlags, kRtAlwaysRip},
    {kNoRetries, &routerSwitches.rtFlags, kRtNoRetries},
    {kTwoAttemptsOnly, &routerSwitches.rtFlags, kRtLimitAttempts},
};

void chooseSwitches() {
  dialogs::Form form(kTitle);
  for (const auto& [id, word, bit] : kSwitches) form.box({id, bit}, *word, 1, ud::kThreeInRow);
  form.run([&] {
    // With rtFlags at 0x84, clearing the box for 0x4 leaves 0x80. The router is told once, after
    // all words are complete.
    for (const auto& [id, word, bit] : kSwitches)
      *word = form.isChecked(id) ? *word | bit : *word & ~bit;
    DebugSync(DebugMode, DebugEnabled);
  });
}

// Through asAct this yields 1, so a command with this answer counts as dealt with.
void nothing() {}

// A row whose answer expands to nothing keeps a null act, which DebugMenuCommand treats like an
// unknown number: it returns 0.
constexpr Action kActions[] = {
#define DEBUG(...) asAct<__VA_ARGS__>
#define ROW(name, number, keys, enabled, answer) {number, answer},
#include "editor/shell/command_table.h"
};

}  // namespace

int DebugMenuCommand(int command) {
  const Act act = actOn(kActions, command);
  return act ? act(command) : 0;
}
