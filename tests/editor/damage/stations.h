// All that a person can do to a board, in stations that each begin with opening it.
#pragma once

#include <atomic>
#include <span>

constexpr char kDamagedFile[] = "damaged.ZIB", kSoundFile[] = "sound.ZIB";

struct Station {
  const char* name;
  void (*work)();
};
extern const std::span<const Station> kStations;

/// In the running editor, without saving the board that was open.
void openDamagedBoard();

/// Whoever watches counts it up; it is 0 again whenever a command has come to its end.
extern std::atomic<int> secondsWithoutAnswer;
