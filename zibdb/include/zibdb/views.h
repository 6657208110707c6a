// Windows of the editor as their programs see them: where the mouse is, what is selected, which
// part of the board a view shows and in which colours.
//
// The suite works on one window at a time, through Ui and UiView. Whoever acts for another window
// makes that one current with a ScopedWindow and leaves the rest alone.
#pragma once

#include "records.h"

namespace platform {
class Surface;
}

struct WinBlock;

// ---------------------------------------------------------------- what every window has

/// The command that opens a window is its kind; spreadsheets have others.
enum WindowKind : int {
  kRouteWindow = 30832,  ///< this, the next and the place window are one, in three states
  kDesignWindow = 30834,
  kDensityWindow = 30836,
  kLibraryWindow = 30840,
  kQueryWindow = 30872,
  kPlaceWindow = 30880,
};

enum WindowFlag : int {
  kWinNoConnections = 0x001,
  kWinNoRouting = 0x002,  ///< no routing state is allocated
  kWinNoComponents = 0x004,
  kWinCompMarks = 0x008,  ///< marks of components instead of the datum mark
  kWinPanning = 0x010,
  kWinCentreMark = 0x020,      ///< the next paint marks the centre of the view
  kWinHighlight = 0x040,       ///< the probed object is highlighted after every paint
  kWinGrey = 0x080,            ///< only what is highlighted has its colour
  kWinCursorHeld = 0x100,      ///< the mouse moves, the cursor point does not
  kWinBoxDrag = 0x200,         ///< a box is dragged over the running edit
  kWinContextEntries = 0x800,  ///< entries of the edit that are only context are drawn, too
};

/// Where the mouse is and what it has marked, in board coordinates. It follows the person from
/// window to window, but each of these keeps its own grid.
struct CursorState {
  int32_t mouseX = 0, mouseY = 0;        ///< under the pointer
  int32_t gridX = 0, gridY = 0;          ///< what the mouse snaps to; 0: the board's routing grid
  int32_t snappedX = 0, snappedY = 0;    ///< on that grid
  int32_t relativeX = 0, relativeY = 0;  ///< the snapped point, seen from the datum
  int32_t movedX = 0, movedY = 0;        ///< since the last drag ended
  int32_t pressX = 0, pressY = 0;        ///< after the drag: the lower left corner of its box
  int32_t releaseX = 0, releaseY = 0;    ///< after the drag: its upper right corner
  int32_t anchorX = 0, anchorY = 0;      ///< of the last selection or begin of a drag
};
static_assert(sizeof(CursorState) == 16 * sizeof(int32_t));

/// The object that probe and query window show.
struct ProbedObject {
  int kind = 0;  ///< RecordKind, 0 none
  int id = 0;
  int pin = 0;  ///< or another part of it
  int uid = 0;
  int flags = 0;
};

struct WinRecord : CursorState {
  bool dragBoxShown = false;  ///< every drawing routine takes it away first
  bool dragBoxDrawn = false;  ///< a small one counts as shown and leaves no trace
  bool graphic = false;       ///< shows a board, not a spreadsheet
  int flags = 0;              ///< WindowFlag
  int toolFlags = 0;          ///< 1 free vias, 2 test points, 4 jumpers
  int kind = 0;
  int tool = 0;  ///< command id, as the next
  int nextTool = 0;
  bool inCommand = false;         ///< handles a command from a menu or a key
  bool followsPointer = false;    ///< what the edit holds, drawn as a ghost; else it rests
  int returnKind = kRouteWindow;  ///< the kind to go back to after a check
  int DRCEnabled = 0;             ///< the routing state takes part in every edit
  int layer = 0;                  ///< the current one, 0 is the global layer
  int previousLayer = 0;
  int pendingMessage = 0;  ///< why the window refused to become active

  // Spreadsheets and the query window.
  int topRow = 0;
  int redrawFirst = 0, redrawEnd = 0;  ///< lines below the top row, the end excluded
  int selectedCount = 0;
  int columnMask = -1;             ///< the selected columns, -1 all
  uint8_t* rowSelected = nullptr;  ///< one byte a row

  WinBlock* block = nullptr;
  ProbedObject probed;
};

// ---------------------------------------------------------------- colours of a view

struct ColorEntry {
  bool shown = false;
  uint32_t color = 0;  ///< 0x00BBGGRR
};

/// A colour for every layer. A layer that does not exist is hidden.
class ColorRow {
 public:
  const ColorEntry& operator[](int layer) const { return entry_[has(layer) ? layer : kNowhere]; }
  void set(int layer, ColorEntry entry) {
    if (has(layer)) entry_[layer] = entry;
  }

 private:
  static constexpr int kNowhere = kMaxLayers + 1;
  static constexpr bool has(int layer) { return layer >= 0 && layer <= kMaxLayers; }
  ColorEntry entry_[kMaxLayers + 2];
};

constexpr int kObstacleKinds = 23;
constexpr int kTextTypes = 9;

/// What the board's colour rules give. An obstacle or text of a kind that nobody knows is drawn
/// like the first kind.
struct ColorSet {
  ColorEntry background, ghost, routeWindow, target, grid;
  ColorRow connection, pad, via, highlight, error, freeVia;

  ColorRow& obstacle(int kind) { return obstacle_[kind >= 0 && kind < kObstacleKinds ? kind : 0]; }
  ColorRow& text(int type) { return text_[type >= 0 && type < kTextTypes ? type : 0]; }

 private:
  ColorRow obstacle_[kObstacleKinds];
  ColorRow text_[kTextTypes];
};

// ---------------------------------------------------------------- the view of a board

struct BoardArea {
  int32_t xMin = 0, xMax = 0, yMin = 0, yMax = 0;
};

/// What a view's underlay was made from.
struct UnderlaySource {
  int database = 0;
  int layer = 0;
  unsigned padstackChanges = 0;
  const void* thermals = nullptr;
  friend bool operator==(const UnderlaySource&, const UnderlaySource&) = default;
};

struct ViewRecord {
  bool drawn[kMaxLayers + 1] = {};           ///< layers that a pass draws; 0 is the global one
  uint8_t underlay[kMaxPadstacks + 1] = {};  ///< by padstack: the layer whose pad lies below, or 0
  UnderlaySource underlaySource;
  uint8_t shownHoles = 0;  ///< the drill layer while it is shown and not the current one, else 0
  bool allocated = false;  ///< the kind of the window has accepted the view
  void* window = nullptr;
  platform::Surface* surface = nullptr;  ///< null: to be prepared before somebody draws

  int32_t originX = 0, originY = 0;  ///< the board point at the left and bottom edge
  int32_t scaleX = 1, scaleY = 1;    ///< base units per pixel
  int clientHeight = 1;              ///< pixels
  BoardArea visible;
  int32_t drawnX = 0, drawnY = 0;  ///< origin and scale of the picture on the screen
  int32_t drawnScale = 0;

  bool colorsLoaded = false;  ///< cleared by every paint: the rules are read again
  bool ready = false;         ///< cleared when the view is emptied: connections and pads wait
  bool printing = false;
  bool pinNames = false;      ///< a colour rule shows them
  bool interrupted = false;   ///< by Escape: the rest of the paint draws nothing
  bool centreMarked = false;  ///< the centre mark is on the screen, at the point below
  int32_t centreMarkX = 0, centreMarkY = 0;

  int drillLayer = 0;        ///< shows drill symbols instead of round pads, 0 none
  void* thermals = nullptr;  ///< of the current layer, when it is a plane
  int paintedLayer = -1;     ///< current when all was painted: pads and vias have its colours

  ColorSet colors;
};

// ---------------------------------------------------------------- the current window

/// What a child window of the editor owns, from its creation to its end. Ending it also takes it
/// out of Ui, UiView and every ScopedWindow.
struct WinBlock {
  WinBlock() { record.block = this; }
  ~WinBlock();
  WinBlock(const WinBlock&) = delete;
  WinBlock& operator=(const WinBlock&) = delete;

  WinRecord record;
  ViewRecord view;         ///< of a graphic window
  void* sheet = nullptr;   ///< what a spreadsheet or query window shows
  void* window = nullptr;  ///< whose data slot 0 points here
  bool keep = false;       ///< closing minimises it
  int prompt = 0;          ///< message id
  char title[512] = {};
  char status[256] = {};  ///< the last text shown for it
  char promptPrefix[256] = {};
};

extern WinRecord* Ui;       ///< null when no window is current
extern ViewRecord* UiView;  ///< null for a spreadsheet, too

WinBlock* WinBlockOf(void* window);  ///< null while it is being made or ended

/// Makes a window current that is the active child, or any when none is; the probed object goes
/// along.
void WinMakeCurrent(void* window);

/// Mapping and cursor follow the person from window to window. Any of the four may be null.
void WinCopyShared(const ViewRecord* from, ViewRecord* to, const WinRecord* fromWin,
                   WinRecord* toWin);

/// Makes a window current for as long as it lives, then the former one with the cursor and the
/// mapping of this one. If either was closed meanwhile, no window is current afterwards.
class ScopedWindow {
 public:
  explicit ScopedWindow(WinBlock* block);  ///< null: the current one stays
  ~ScopedWindow();
  ScopedWindow(const ScopedWindow&) = delete;
  ScopedWindow& operator=(const ScopedWindow&) = delete;

  explicit operator bool() const { return block_ != nullptr; }  ///< false once it was closed

 private:
  friend struct WinBlock;
  WinBlock* block_;
  WinBlock* former_;
  bool formerClosed_ = false;
  bool switched_;
  ScopedWindow* outer_;
};
