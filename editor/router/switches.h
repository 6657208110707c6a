// What the router tells and does differently on request: the person's switches (Debug menu), and
// those that a fast pass adds while it runs.
#pragma once

#include "editor/router/router_state.h"

enum RouterFlag : int {
  kRtNoStraightening = 0x0001,
  kRtSteeringPaused = 0x0002,
  kRtRestartLog = 0x0008,  ///< after each connection
  kRtShowHops = 0x0010,
  kRtNoJumps = 0x0020,    ///< the shove never leads a track round a pad or via
  kRtReportAll = 0x0040,  ///< a check goes on after it has reported a violation
  kRtTestMap = 0x0100,    ///< after each installation
  kRtNoExitAdjusting = 0x0200,
  kRtNoCleanUp = 0x0800,
  kRtAlwaysRip = 0x1000,  ///< every shove may rip up, and a failed hop counts as done
  kRtNoRetries = 0x2000,  ///< of paths that a failed shove has kept
  kRtLimitAttempts = 0x4000,
};

enum RouterTestFlag : int {
  kTestNoInstallCheck = 0x0001,
  kTestOption1 = 0x1000,  ///< switch g
  kTestOption2 = 0x2000,  ///< switch h
};

struct RouterSwitches {
  int trace = 0;      ///< more debug output
  int waveTrace = 0;  ///< and of the wave
  int skipCheck = 0;  ///< edits are accepted without a clearance check
  int testOptions = 0;
  int rtTestFlags = 0;  ///< RouterTestFlag
  int rtFlags = 0;      ///< RouterFlag
};
inline RouterSwitches routerSwitches;

/// Whether the person has set it, or the fast pass that is running.
inline bool isOn(RouterFlag flag) {
  constexpr int kOfFastPass =
      kRtNoStraightening | kRtNoJumps | kRtNoExitAdjusting | kRtNoCleanUp | kRtNoRetries;
  return (routerSwitches.rtFlags | (UrState.fastMode ? kOfFastPass : 0)) & flag;
}
inline bool isOn(RouterTestFlag flag) {
  return (routerSwitches.rtTestFlags | (UrState.fastMode ? kTestNoInstallCheck : 0)) & flag;
}
