// Who uses the library: recorded by DllInit, forgotten by UDllReset.
#pragma once

#include <string>

#include "zibdb/base.h"

struct LibraryState {
  void* ownerWindow = nullptr;  ///< owns boxes and dialogs; without one, boxes stand alone
  void* dialog = nullptr;       ///< the dialog described in code that is open
  std::string caption;          ///< of every box
  FatalCallback fatal = nullptr;
  bool handlingFatal = false;  ///< never lowered: the process ends
};
extern LibraryState library;

/// The box of a failure, shown by itself even when nothing else of the program works any more.
void showErrorBox(void* owner, const std::string& caption, const std::string& text);
