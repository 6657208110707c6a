// Messages between the programs that one user runs.
//
// Every program that listens has a datagram socket in a folder that only its user can enter. The
// socket's name ends with the desktop that the program is on, and hears of no other's.
// A message waits in that socket until the program asks for it, so the sender never waits for
// another program's work, and nothing is handled but when the main loop is ready for it.
// On the wire a message is its name, its number in decimal and its text, with a line feed after
// each of the first two.
#pragma once

#include <optional>
#include <string>

namespace platform {

struct ProgramMessage {
  std::string name;
  int number = 0;
  std::string text;
};

/// Begins to listen, for as long as the program runs. False when the system refuses.
bool listenToPrograms();
bool listensToPrograms();

/// Becomes readable when a message waits; -1 while the program does not listen.
int programMessageHandle();

/// The next message that waits, if any.
std::optional<ProgramMessage> nextProgramMessage();

/// Sends a message to every other program on this desktop that listens, and returns how many
/// there are.
int tellPrograms(const ProgramMessage& message);

}  // namespace platform
