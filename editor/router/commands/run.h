// An automatic run, as the files of this room share it: one connection, an area, or a sweep of a
// batch. It goes on in the editor's idle steps, one attempt, ranking or window at a time.
#pragma once

#include <chrono>
#include <string>

// route_loop.cpp

/// Starts with the first pass, in the goal's `routeMode` and the present window. False, with a
/// message, when no pass is enabled.
bool routeStart();
bool routeRestartPass();  ///< the last pass once more; false when there is none
bool hasPassToTake();     ///< that is due; in a sweep also: that may find something to do
bool beginWindow();       ///< maps it and begins its first pass; false when it cannot be mapped

// sweeps.cpp

bool isBatchRunning();
bool hasSweepSwitchedOn();     ///< done or not
void refuseBatch(int text);    ///< tells why; an unattended program then ends with a failure
void endBatchEarly(int text);  ///< the same, but what there is of a result is saved before
void moveToNextWindow();       ///< or ends the sweep
void nextSweep();
void stopBatch();  ///< before its end; Resume goes on from here

// run_undo.cpp

/// Once for each run, before it changes anything. Saving for that may renumber the board.
void keepBoardForUndo();
void offerUndoOfRun();  ///< when all that belongs to the run is over

// statistics.cpp

using RunClock = std::chrono::steady_clock;
void startRunClock(RunClock::time_point start = RunClock::now());
int unroutedCount();          ///< connections that may be routed and have a gap
bool isLeft(int connection);  ///< nothing joins it, not even a pour
struct Left {
  int toSweeps = 0;
  int toFanOut = 0;  ///< pads that do not reach their plane
};
Left countLeft();
std::string stateOfBoard();    ///< how many connections are complete
std::string remarkOnShorts();  ///< for the end of a box; "" without any
void showStatistics();
void logTestOptions();

// window_commands.cpp

/// The window goes back to the kind and the tool that it had before the run.
void giveWindowBack();
