// Drawing a board into the current view (views.h).
//
// Every routine takes the drawing mode and board coordinates. It prepares the view when nobody
// has, and takes a shown drag box away. Whatever is drawn twice as a ghost is gone again.
#pragma once

#include "records.h"
#include "views.h"

enum DrawMode : int {
  kDrawGhost = 0,
  kDrawNormal = 1,
  kDrawErase = 2,  ///< in the background colour
  kDrawCopy = 4,
  kDrawHighlight = 5,
};

// ---------------------------------------------------------------- what the program above adds

/// The person's preferences, all off until somebody sets them.
struct DrawSettings {
  bool translucent = false;  ///< layers shine through each other
  bool depthEffects = false;
  bool hollowPads = false;
  bool teardrops = false;
  bool connectThroughPours = false;  ///< what a pour connects needs no line
  bool noPours = false;              ///< pours are outlines
  bool fastPours = false;
  bool editsLibrary = false;  ///< the library manager shows a footprint
  int minTrueWidth = 0;       ///< what is narrower is drawn as a thin line
};
extern DrawSettings drawSettings;

/// Functions of the program above, each of which may be missing.
struct DrawHooks {
  void (*zoomChanges)() = nullptr;         ///< the former zoom is about to become the previous one
  void (*viewMapped)() = nullptr;          ///< the route window shows another area
  void (*colorsLoaded)() = nullptr;        ///< finds the drill layer of the view
  void (*viewOpens)() = nullptr;           ///< makes the thermals of the view
  void (*viewCloses)() = nullptr;          ///< ends them
  int (*isNetPlane)(int layer) = nullptr;  ///< a plane of a net: its thermals replace the pads
  void (*drawObstacle)(const DbObs* obstacle, int mode) = nullptr;  ///< instead of DrawObsShape
  void (*drawDrill)(int x, int y, int halfHole, int nonPlated, uint32_t color, int mode) = nullptr;
  void (*straighten)(DbConn* ghost) = nullptr;
};
extern DrawHooks drawHooks;

/// While set, everything is drawn there and the views keep their mapping.
extern platform::Surface* printSurface;

// ---------------------------------------------------------------- colours and pens

enum StandardColor : int {
  kPaletteBlack = 0,
  kPaletteBlue,
  kPaletteRed,
  kPaletteGreen,
  kPaletteYellow,
  kPaletteCyan,
  kPaletteMagenta,
  kPaletteGrey,
  kPaletteSilver,
  kPaletteWhite,
};

constexpr uint32_t kPaletteColor = 0x01000000;  ///< plus the index of a palette entry

void PaletteInit();                      ///< empties the palette but for the standard colours
uint32_t PaletteAddColor(uint32_t rgb);  ///< the palette colour, the nearest when it is full
uint32_t PaletteColor(int standard);
uint32_t paletteRgb(uint32_t color);  ///< what a palette colour looks like; others stay

int DrawInit();            ///< begins a view: colours, mapping, the window's background
void ViewGraphicsClose();  ///< ends it
void ColorTablesLoad();
void ColorTablesRefresh();  ///< only what has changed since it was loaded
void PadUnderlayBuild();
int ColorRowGet(int kind, int subKind, ColorRow* row);  ///< 0: the kind has none
int ColorRowPut(int kind, int subKind, const ColorRow* row);
int LevelIsVisible(int layer, int mode);  ///< mode 1: only whether the view draws it

enum DrawPen : int { kPenSolid = 0, kPenDotted = 2 };

void SetDrawMode(int mode);
void SelectPen(int style, int width, uint32_t color, int mode);
void SelectPenBrush(int style, int width, uint32_t color, int fill, int mode);
void SelectPenHatch(int style, int width, uint32_t color, int mode);
int PenWidth(int width);  ///< of a line of that width on the board, in pixels; 0 is a thin one

// ---------------------------------------------------------------- mapping and zoom

int ViewDcPrepare(int map);  ///< 0 gives the view's surface back
int ViewMapUpdate();
void ZoomInit();
void ZoomTo(int x, int y, int width, int height);  ///< width or height 0: the whole board
void ZoomForceRedraw();                            ///< the next ZoomTo draws everything anew
void ZoomPrevious(int* x, int* y, int* width, int* height);  ///< before the last ZoomTo
int ViewPixelX(int x);
int ViewPixelY(int y);
int ViewBoardX(int pixel);
int ViewBoardY(int pixel);
/// Whether a thing with these extents, marks beyond them included, can leave traces in what is
/// painted now.
int ViewShows(int xMin, int yMin, int xMax, int yMax);
bool CursorToBoardPoint(int x, int y);  ///< false where no program can move the pointer

// ---------------------------------------------------------------- components and pads
// `fromTable` 1 reads what belongs to a record from its table, 0 from the open edit.

void DrawCompPad(int component, const DbComp* record, int pad, int mode, int fromTable);
void DrawCompPads(int component, const DbComp* record, int mode, int fromTable);
void DrawCompObs(int component, const DbComp* record, int mode, int fromTable);
void DrawCompCircle(int x, int y, int radius, int mode);
void DrawCompName(const DbComp* record, int mode);
/// `pad` has its place on the board.
void DrawPadShape(int component, int padIndex, const DbSymPad* pad, const DbComp* record, int layer,
                  int mode);

// ---------------------------------------------------------------- connections and vias

void DrawConnPart(const DbConn* record, int erase, int first, int last, int highlight);
void DrawOneConn(const DbConn* record);  ///< thin, as a ghost
/// Takes the ghost that is shown away; with `show` 1 or 2 (straightened) shows this one. Without
/// a record it forgets the ghost and draws nothing.
void DrawConnGhost(int show, const DbConn* record);
void DrawConnEndPads(const DbConn* record, int mode, int erase);
void ViewDrawVia(int padstack, int mode, int x, int y, int layer, int highlight);

// ---------------------------------------------------------------- texts, markers, obstacles

void DrawTextStrokes(const DbText* text, int mode);  ///< as it stands
void DrawTextObj(const DbText* text, int mode, int fromTable);
void DrawError(const DbError* marker, int mode);
void DrawObsShape(const DbObs* obstacle, int mode);
void DrawObsOutline(const DbObs* obstacle, int mode);  ///< with labels and heights
void DrawHeightBox(const DbObs* obstacle, int mode);
void ViewDrawObs(const DbObs* obstacle, int mode, int fromTable);

// ---------------------------------------------------------------- marks and simple shapes

enum TargetMark : int { kMarkOrigin = 0, kMarkCentre = 1, kMarkInsertion = 2 };

void DragBoxToggle();
void DrawTargetMark(int x, int y, int mode, int style);  ///< drawn twice, it is gone
/// The mark in the middle of the view, when the window is to have one. Every paint ends with it:
/// it also completes the mark that is there, which stays while the view is only scrolled.
void DrawCentreMark();
void DrawGridDots();  ///< drawn twice, they are gone
void DrawRectColor(int x0, int y0, int x1, int y1, int standardColor, int mode);
void DrawLineColor(int x0, int y0, int x1, int y1, int standardColor, int mode);
void DrawPixel(int x, int y, int standardColor, int mode);
void DrawRectLayer(int x0, int y0, int x1, int y1, int layer);
void DrawPointBox(const DbCrn* point);
void DrawPixelLayer(int x, int y, int layer);

/// A line of the placement window's ratsnest.
struct RatsnestPair {
  int16_t fromComp, toComp;
  int16_t fromPin, toPin;
  int32_t fromX, toX;  ///< kNoCoordinate: nowhere
  int32_t fromY, toY;
  int16_t net;
  int16_t flags;  ///< ConnectionFlag
};

constexpr int kMaxPairs = 399;

struct PairList {
  int16_t count;
  int16_t flags;  ///< NetFlag
  RatsnestPair pair[kMaxPairs + 1];
};

/// Lines that lie on one another are spread out side by side.
void DrawPairLines(const PairList* pairs, int mode);
void PairLinesInit();
void PairLinesFree();
