// The queue behind messages.h, and the loops that empty it.
#pragma once

#include <Qt>

#include "platform/dialogs.h"
#include "platform/messages.h"

namespace platform {

/// Queues what the toolkit reported. A mouse move replaces the one before it, if nothing came
/// between; a new size replaces an older one. `held` is the MouseState that came with the event.
void enqueue(WindowId, int number, intptr_t wParam = 0, intptr_t lParam = 0);
void enqueueInput(WindowId, int number, intptr_t wParam, intptr_t lParam, int held);
/// What a person did to a control of the window.
void enqueueNotice(WindowId, int control, Notice, intptr_t detail);

/// Something to deliver exists that is not in the queue: a paint or a timer.
void wakeQueue();

/// While one lives, the toolkit runs a loop of its own (a dialog, a box, a menu) and messages are
/// delivered from there, one for each turn, so that none waits for another to be done with.
class ModalLoop {
 public:
  ModalLoop();
  ~ModalLoop();
  ModalLoop(const ModalLoop&) = delete;
};

/// Lets the toolkit report what has happened, without delivering anything.
void listenToToolkit(bool wait = false);
bool isListening();

/// X11 reports a held key as released and pressed again at once, and the toolkit sees through that
/// only when both arrive together. So a release waits a moment, and this takes it back. False when
/// it has been delivered.
bool withdrawRelease(WindowId, int virtualKey);
void withdrawMoves(WindowId);  ///< of the mouse

const Message& currentMessage();
bool queueIsEmpty();  ///< as messageWaiting, but without asking the toolkit
int heldKeys(Qt::KeyboardModifiers, Qt::MouseButtons);  ///< as MouseState

}  // namespace platform
