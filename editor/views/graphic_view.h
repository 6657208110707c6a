// What the files of the graphic windows share. The rest of the editor sees views.h.
#pragma once

#include <cstdint>

#include "editor/shell/commands.h"
#include "editor/shell/files/board_commands.h"
#include "platform/windows.h"
#include "zibdb/drawing.h"
#include "zibdb/views.h"

bool isRouteWindow();  ///< the current window shows the routing map's box

// ---------------------------------------------------------------- window

intptr_t GraphicWindowProc(platform::WindowId window, int message, intptr_t wParam,
                           intptr_t lParam);

/// The graphic window that was activated last, null when none is active.
extern platform::WindowId currentGraphicWindow;

// ---------------------------------------------------------------- mouse and keys

/// Scrolls so that this point comes under the mouse, for desktops where no program moves that.
void boardToMouse(int x, int y);

void doMouseMove(intptr_t packedPoint);
void MouseTrack();                 ///< the cursor point has moved: snap it and tell the tools
void MouseEndDrag(bool normally);  ///< otherwise another button has ended it
bool pointerLeft();                ///< the drawing; true when what was carried went back
void leaveEdge();                  ///< the view no longer follows the pointer over its edge
void stayedAtEdge();               ///< for its timer
void pressLeft(intptr_t keys, intptr_t packedPoint);
void releaseLeft();
void doubleClickLeft(intptr_t keys, intptr_t packedPoint);
void pressLetGo();  ///< the button that ends things
void doubleClickLetGo(intptr_t keys);
int GraphicKeyDown(int key, uint32_t keyData);  ///< 1 when the key is used up
void keyReleased(int key);

// ---------------------------------------------------------------- painting

/// A view takes up what it needs some time after it was opened or rebuilt, which ends what has been
/// begun by then. So the active one does it now, before a person begins anything.
void takeUpWaitingView();

/// Has `work` done in the window's view, on the board, with nothing over the drawing meanwhile.
/// False when the window has no view.
bool giveTurn(platform::WindowId window, void (*work)(platform::WindowId window));
/// The answer to WM_PAINT.
extern "C" intptr_t TimeThePaint(void* window, int message, intptr_t wParam, intptr_t lParam);

void extendRenderer();  ///< once, before the first view is drawn

/// UiView->paintedLayer when no layer was current in a paint of all. One over all stays no longer
/// than until the editor has come to rest.
constexpr int kEmptied = -1, kOneOverAll = kMaxLayers + 1;

int RepaintCommand(int command);
void RedrawAll();
void PaintBackground();
void PaintAllPasses(int layer);  ///< that layer alone, over the rest; it becomes the current one
int layerColorRule(int layer);   ///< 0 when the board has none
void LayerShow(int layer);       ///< a hidden one becomes visible

/// One paint: each pass stops at Escape, and those after it draw nothing.
enum ObstacleGroup { kAllButPours = 0, kPours = 1 };
void PaintAllObs(ObstacleGroup group);
void PaintAllTexts();
void PaintAllComps();
void PaintAllConns();
void PaintAllErrors(int layer);  ///< 0: of all layers
void paintCompsOnLayer();        ///< the current one
void PaintAllObjects();          ///< every pass in its order
void paintForPaper();            ///< the same with the pours below all else

void showDensityMap();  ///< in the density window, as finely as the person prefers

// ---------------------------------------------------------------- zoom and pan

constexpr int64_t kFarthest = 0x3FFFFFFF;  ///< base units that a view can reach

enum ScrollPage : int { kPagePlusY = 1, kPageMinusY, kPageMinusX, kPagePlusX };
void scrollByPage(ScrollPage page);
void VScrollView(int code, int position);
void HScrollView(int code, int position);
int moveBoxDrag(int command);

/// Takes what lies over the drawing away while the view moves.
class Overlaid {
 public:
  Overlaid();
  ~Overlaid();
  Overlaid(const Overlaid&) = delete;
  Overlaid& operator=(const Overlaid&) = delete;
};

bool PanKey(platform::WindowId window);  ///< runs for as long as the key is held
extern bool panRunning;

// ---------------------------------------------------------------- crosshair

void trackCrosshair(platform::WindowId window, platform::Point at);

/// Takes the crosshair off while the picture under it changes.
class CrosshairPause {
 public:
  CrosshairPause();
  ~CrosshairPause();
  CrosshairPause(const CrosshairPause&) = delete;
  CrosshairPause& operator=(const CrosshairPause&) = delete;

 private:
  const bool shown_;
};
