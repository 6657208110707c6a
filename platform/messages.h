// The one queue between the desktop, the windows and the rest of the suite.
//
// Whatever a person does and whatever the suite posts waits here, first in, first out, until its
// turn: nothing acts from inside the toolkit. Paints come when nothing else waits, timers when no
// paint does either. Dialogs, boxes and open menus keep delivering messages to every window; idle
// work belongs to the main loop alone, which looks like this:
//
//   Message message;
//   while (getMessage(message)) {
//     dispatchMessage(message);
//     while (!messageWaiting() && thereIsWork()) doOneStep();
//   }
#pragma once

#include <cstdint>
#include <functional>

#include "platform/shapes.h"

namespace platform {

/// A serial number in the form of a handle: nobody follows it, and none is given twice, so that
/// what is sent to a window that is gone vanishes.
using WindowId = void*;

enum WindowMessage : int {
  WM_DESTROY = 0x02,
  WM_SIZE = 0x05,      ///< wParam: SizeKind, lParam: packed width and height
  WM_ACTIVATE = 0x06,  ///< wParam: 1 activated, 0 not
  WM_SETFOCUS = 0x07,
  WM_KILLFOCUS = 0x08,
  WM_PAINT = 0x0F,
  WM_CLOSE = 0x10,
  WM_QUERYENDSESSION = 0x11,  ///< sent; 0 keeps the session open
  WM_QUIT = 0x12,
  WM_ENDSESSION = 0x16,  ///< sent; wParam 1: the process ends now, whatever is open
  WM_FONTCHANGE = 0x1D,
  WM_SETCURSOR = 0x20,
  WM_DRAWITEM = 0x2B,     ///< lParam: DrawItem*
  WM_MEASUREITEM = 0x2C,  ///< lParam: MeasureItem*
  WM_WINDOWPOSCHANGED = 0x47,
  WM_CONTEXTMENU = 0x7B,
  WM_NCHITTEST = 0x84,
  WM_NCMOUSEMOVE = 0xA0,    ///< wParam: FrameArea
  WM_NCLBUTTONDOWN = 0xA1,  ///< wParam: FrameArea
  WM_KEYDOWN = 0x100,       ///< wParam: VirtualKey, lParam: KeyData, as the next four
  WM_KEYUP = 0x101,
  WM_CHAR = 0x102,
  WM_SYSKEYDOWN = 0x104,  ///< Alt is down
  WM_SYSKEYUP = 0x105,
  WM_INITDIALOG = 0x110,  ///< sent before a dialog appears
  WM_COMMAND = 0x111,     ///< wParam: the id; from a control also its Notice, see dialogs.h
  WM_SYSCOMMAND = 0x112,
  WM_TIMER = 0x113,    ///< wParam: the timer's id
  WM_HSCROLL = 0x114,  ///< wParam: ScrollCode, lParam: position of the thumb
  WM_VSCROLL = 0x115,
  WM_INITMENU = 0x116,
  WM_MENUSELECT = 0x11F,  ///< wParam: the item under the pointer or 0, lParam: MenuSelection
  WM_ENTERIDLE = 0x121,   ///< F1 was pressed in an open menu
  WM_MOUSEMOVE = 0x200,   ///< wParam: MouseState, lParam: packed point, as the next nine
  WM_LBUTTONDOWN = 0x201,
  WM_LBUTTONUP = 0x202,
  WM_LBUTTONDBLCLK = 0x203,
  WM_RBUTTONDOWN = 0x204,
  WM_RBUTTONUP = 0x205,
  WM_RBUTTONDBLCLK = 0x206,
  WM_MBUTTONDOWN = 0x207,
  WM_MBUTTONUP = 0x208,
  WM_MBUTTONDBLCLK = 0x209,
  WM_MOUSEWHEEL = 0x20A,      ///< wParam: how far, 120 a notch, positive away from the person
  WM_CAPTURECHANGED = 0x215,  ///< something else took the mouse
  WM_MDIACTIVATE = 0x222,     ///< wParam: the child being left, lParam: the one being activated
  WM_MOUSELEAVE = 0x2A3,      ///< wParam: 1 when a menu or dialog has opened over it
  WM_USER = 0x400,
};

/// The wParam of WM_SYSCOMMAND: Alt with the letter in lParam is to open a menu.
constexpr int SC_KEYMENU = 0xF100;

enum SizeKind { kSizeRestored = 0, kSizeMinimised = 1, kSizeMaximised = 2 };

enum MouseState {
  kLeftButton = 0x01,
  kRightButton = 0x02,
  kShiftHeld = 0x04,
  kCtrlHeld = 0x08,
  kMiddleButton = 0x10,
  kAltHeld = 0x20,
};

enum ScrollCode {
  kLineUp = 0,
  kLineDown = 1,
  kPageUp = 2,
  kPageDown = 3,
  kThumbReleased = 4,
  kThumbMoves = 5,
  kScrollEnd = 8
};

/// Two signed 16-bit values in one word, the first in the lower half.
constexpr intptr_t packed(int low, int high) {
  return static_cast<intptr_t>(static_cast<uint32_t>(low & 0xFFFF) |
                               static_cast<uint32_t>(high & 0xFFFF) << 16);
}
constexpr int lowWord(intptr_t word) { return static_cast<int16_t>(word & 0xFFFF); }
constexpr int highWord(intptr_t word) { return static_cast<int16_t>(word >> 16 & 0xFFFF); }
constexpr Point unpackedPoint(intptr_t word) { return {lowWord(word), highWord(word)}; }

struct Message {
  WindowId window = nullptr;
  int number = 0;
  intptr_t wParam = 0;
  intptr_t lParam = 0;
  uint32_t time = 0;  ///< ticks when it was made
  int held = 0;       ///< MouseState then, which isKeyDown answers from while it is handled
};

/// Runs the window's procedure at once and returns its result; 0 when the window is gone.
intptr_t sendMessage(WindowId window, int number, intptr_t wParam = 0, intptr_t lParam = 0);
void postMessage(WindowId window, int number, intptr_t wParam = 0, intptr_t lParam = 0);
void postQuit(int exitCode);
bool isQuitting();  ///< getMessage will tell it when all else is handled

/// Takes the next message, waiting for one. False for WM_QUIT, whose wParam is the exit code.
bool getMessage(Message& message);
/// Whether getMessage would return at once.
bool messageWaiting();
/// Takes the first waiting message of that window from `first` to `last`, without waiting.
bool takeMessage(Message& message, WindowId window, int first, int last);
/// Whether a key or button has been pressed and not been handled yet.
bool pressWaiting();
void dispatchMessage(const Message& message);
uint32_t messageTime();  ///< of the message that is being handled

/// Posts `number` to the window whenever there is something to read from the system's handle,
/// once until that message has been handled. -1 for the window's last handle ends it.
void postWhenReadable(int handle, WindowId window, int number);

void startTimer(WindowId window, int id, int milliseconds);
void stopTimer(WindowId window, int id);

}  // namespace platform
