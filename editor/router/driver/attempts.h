// Routes the goal's connection, one attempt at a time.
//
// The maze shows copper but no clearances, so a path may turn out not to fit. Each failure closes
// the cells where it failed, and the next attempt finds another way: the maze learns.
#pragma once

/// Readies the connection and the maze for attempts. False when it cannot be routed in this window.
/// Its `secondChance` comes on a fresh map, keeps what is routed of it, and shoves hardest.
bool startConn(bool secondChance = false);

enum AttemptResult { kTryAgain = 0, kAttemptsUsedUp = 1, kRouted = 3, kStopRun = 4 };
AttemptResult oneAttempt();

/// Whether the pass grants one to a connection whose attempts are used up.
bool passGivesSecondChance();

/// After the last attempt: true when a partial route was installed, as the pass may ask.
bool installNearest();
/// Otherwise the connection stays as it is; passes that only improve routes tidy it.
void giveUpConnection();
/// It is shown and mapped as the board has it, and the goal holds nothing.
void releaseConnection();

/// In place of all that: the patterns of memory arrays, tried once.
bool heurAttempt();
