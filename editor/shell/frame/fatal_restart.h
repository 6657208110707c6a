// What the entry and the frame tell the way out after a fault.
#pragma once

#include <string>

#include "platform/faults.h"

extern std::string launcherPath;  ///< the program that is started anew
extern int startUpComplete;       ///< before that a new start would fail alike

void prepareForFaults();  ///< once the launcher is known
void saveOpenWork();      ///< into a rescue, before an end that nobody can be asked about

[[noreturn]] void ExceptionReport(const platform::Fault& fault);
