// All that an engine (router, pour, placer, checks, output) may ask of the program around it.
//
// Engines know no windows: they include this header, never one of shell/ or views/. Each call
// does nothing where there is nothing to show it in, so an engine runs in a test, in a batch and
// under a person's eyes alike. The shell answers them (shell/frame/host.cpp).
#pragma once

#include "editor/base/preferences.h"
#include "zibdb/busy_cursor.h"

namespace host {

/// Escape was pressed since the work began (UClearKeyStates). Cheap enough for inner loops: the
/// keyboard is looked at a hundred times a second at most.
bool interrupted();

/// Whether anybody sees the board. What is only drawn need not be worked out otherwise.
bool isWatched();

void status(const char* text);  ///< in the status line
void prompt(int messageId);     ///< the same with a text of the message file
void refuse(const char* text);  ///< why something was not done: a beep, and it stays a moment
void tell(const char* text);    ///< in a box; in a batch on stderr

/// The bar of the status line, for as long as it lives.
class Progress {
 public:
  explicit Progress(int total);
  ~Progress();
  Progress(const Progress&) = delete;
  Progress& operator=(const Progress&) = delete;

  void reach(int position);
};

void showEdit();  ///< the open edit has changed: its former state is erased, the new one drawn
void redraw();    ///< the board has changed: the current window is painted anew
void tellOtherWindows();  ///< that the open edit is about to be kept
bool checksEdits();       ///< online checks are on: what a new edit puts too close is marked
/// An edit was stored, with so many places too close that were not.
void tellStored(int conflicts);

/// The person takes the open edit with what is too close in it: it has markers now.
bool takesErrors();

/// What the person routes with, as far as an installation heeds it.
enum class Hand { kOther, kSteering, kShoving };
Hand hand();

void hideOriginal();  ///< of the edit's newest entry: it leaves the screen
void forgetInMap();   ///< the router's map loses the objects of the open edit, which will change

}  // namespace host
