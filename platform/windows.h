// Windows: a frame with its menu bar, the area that holds child frames, and plain ones.
//
// A window's procedure gets every message for it and hands to defaultProcedure what it leaves
// alone. What a window shows is its Surface. The first window made, or the first box or dialog
// shown, starts the desktop connection; a program that shows nothing never pays for one. Without
// a display everything works the same, only unseen.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/messages.h"
#include "platform/surface.h"

namespace platform {

using WindowProc =
    std::function<intptr_t(WindowId window, int message, intptr_t wParam, intptr_t lParam)>;

/// What to do with a message that a procedure leaves alone.
intptr_t defaultProcedure(WindowId window, int message, intptr_t wParam, intptr_t lParam);

bool hasDisplay();  ///< whether somebody can see the windows

// ---------------------------------------------------------------- making and ending

enum WindowStyle : unsigned {
  kBorder = 0x01,  ///< a thin line round a child window
  kHorizontalScroll = 0x02,
  kVerticalScroll = 0x04,
  kOwnArrow = 0x08,  ///< always shows the arrow, not the current cursor
  kTooltip = 0x10,   ///< lies over its siblings and takes no mouse
};

struct WindowSpec {
  const char* className = "";
  std::string title = {};
  Rect place = {};  ///< empty: the desktop decides, a child fills its parent
  unsigned style = 0;
  Colour background = rgb(255, 255, 255);
  WindowProc procedure = {};
  const char* icon = "vantry";  ///< a Picture's name
};

/// The new window is hidden until showWindow.
WindowId createFrame(const WindowSpec&);                   ///< a top-level window with a menu bar
WindowId createPopup(WindowId owner, const WindowSpec&);   ///< stays above its owner
WindowId createChild(WindowId parent, const WindowSpec&);  ///< lies inside, with id 0
void destroyWindow(WindowId);                              ///< with its children and what it owns
bool isWindow(WindowId);

// ---------------------------------------------------------------- child frames

/// The area of a frame in which child frames live. `firstId` is the command id of the first entry
/// in the list of windows that the menu `windowMenu` ends with.
WindowId createClientArea(WindowId frame, const WindowSpec&, int windowMenu, int firstId);
/// Shown at once, and active unless it begins minimised.
WindowId createChildFrame(WindowId clientArea, const WindowSpec&, bool minimised);
WindowId activeChildFrame(WindowId clientArea);
void activateChildFrame(WindowId childFrame);  ///< both sides get WM_MDIACTIVATE before it returns
void cascadeChildFrames(WindowId clientArea);
void tileChildFrames(WindowId clientArea, bool sideBySide);
void arrangeIcons(WindowId clientArea);

// ---------------------------------------------------------------- what a window is

std::string className(WindowId);
std::string windowTitle(WindowId);
void setWindowTitle(WindowId, std::string_view title);
WindowId parentOf(WindowId);                 ///< of a child its parent, else the owner
WindowId ownerOf(WindowId);                  ///< null for a child
std::vector<WindowId> childrenOf(WindowId);  ///< the topmost first
Rect clientRect(WindowId);                   ///< from (0, 0)
Rect windowRect(WindowId);                   ///< on the screen, with its frame
Point toScreen(WindowId, Point);
Point fromScreen(WindowId, Point);
Rect screenRect();
void* windowData(WindowId, int slot);  ///< the caller's own pointers, slots 0 and 1
void setWindowData(WindowId, int slot, void*);

// ---------------------------------------------------------------- place and state

void showWindow(WindowId, bool shown = true);
void moveWindow(WindowId, const Rect&);  ///< children: within the parent, others: on the screen
void raiseWindow(WindowId);
void minimiseWindow(WindowId);
void maximiseWindow(WindowId);
void restoreWindow(WindowId);
bool isVisible(WindowId);
bool isMinimised(WindowId);
bool isMaximised(WindowId);
void flashWindow(WindowId);

// ---------------------------------------------------------------- focus, mouse, cursor

WindowId focusWindow();  ///< null while the person works in another program
void setFocus(WindowId);
void grabMouse(WindowId);  ///< another grab tells the window with WM_CAPTURECHANGED
void releaseMouse();
WindowId mouseGrabber();
Point mousePosition();  ///< on the screen
/// Moves the pointer, and always makes a mouse move of where it is then. False where the desktop
/// lets no program move it.
bool setMousePosition(Point);

enum class Cursor { Arrow, Busy, Idle, Command, Cross, Drag, Help, No, Zoom, Query };
void setCursor(Cursor);  ///< at once, and until the next one
void beep();

/// The parts of a child frame's edge, as help and clicks tell them apart.
enum FrameArea {
  kNoArea = 0,
  kCaption = 2,
  kSystemMenu = 3,
  kSizeBox = 4,
  kMinimiseBox = 6,
  kMaximiseBox = 7,
  kHorizontalBar = 8,
  kVerticalBar = 9,
  kFirstBorder = 10,
  kLastBorder = 17,
};
/// While on, a click on a child frame's edge only tells its window where it was.
void askAboutFrames(bool on);

// ---------------------------------------------------------------- painting

/// The window's pixels. They change their size just before the window handles WM_SIZE.
Surface& surfaceOf(WindowId);
void setBackground(WindowId, Colour);

/// The window gets WM_PAINT once nothing else waits. With `erase`, beginPaint first fills the area
/// with the background.
void invalidate(WindowId, bool erase = true);
void invalidate(WindowId, const Rect&, bool erase = true);
void validate(WindowId);
Rect invalidRect(WindowId);
void updateWindow(WindowId);  ///< paints now what is invalid

/// Drawing is clipped to what is invalid, which counts as painted from here on.
class Paint {
 public:
  explicit Paint(WindowId);
  ~Paint();
  Paint(const Paint&) = delete;
  Paint& operator=(const Paint&) = delete;
  const Rect& area() const { return area_; }

 private:
  WindowId window_;
  Rect area_;
};

/// Moves the content and what is invalid in it, and invalidates the uncovered strips.
void scrollWindow(WindowId, int dx, int dy, bool erase = true);

// ---------------------------------------------------------------- scroll bars

enum class Bar { Horizontal, Vertical };
struct ScrollState {
  int minimum = 0, maximum = 100;
  int page = 0;
  int position = 0;
  bool enabled = true;  ///< a disabled bar stays visible
};
void setScroll(WindowId, Bar, const ScrollState&);
ScrollState scrollOf(WindowId, Bar);

}  // namespace platform
