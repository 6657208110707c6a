// Distances, intersections, arcs, connectivity, reconnection, free vias.
//
// Coordinates and distances are base units in ints; a distance is exact to about two units.
// Angles are 1/60 degree, counter-clockwise with y up.
#pragma once

#include "records.h"

/// An arc from start to end about its centre; a full circle when both are the same point.
struct GeoArc {
  int32_t x1, y1;  ///< start
  int32_t xc, yc;  ///< centre
  int32_t x2, y2;  ///< end
  int32_t width;
  int16_t flags;  ///< kCornerClockwise or kCornerCounterClockwise
  int16_t reserved;
};

/// A pad's box on the board.
struct PadRect {
  int32_t xMin, yMin, xMax, yMax;
  uint8_t shape;  ///< PadShape
  uint8_t flags;  ///< PadLevelFlag
  int16_t angle;  ///< 0 when the box is exact, else the pad's rotation
};

// Distances. A rectangle is given by two opposite corners.
int DistPointPoint(int x1, int y1, int x2, int y2);
int DistPointSeg(int px, int py, int x1, int y1, int x2, int y2);
int DistPointRect(int px, int py, int x1, int y1, int x2, int y2);
int DistSegSeg(int ax1, int ay1, int ax2, int ay2, int bx1, int by1, int bx2, int by2);
int DistSegRect(int sx1, int sy1, int sx2, int sy2, int rx1, int ry1, int rx2, int ry2);
/// From the edges of A to B: above 0 also when A holds B whole.
int DistRectRect(int ax1, int ay1, int ax2, int ay2, int bx1, int by1, int bx2, int by2);
/// No pad on the layer: 134217727.
int DistPntPad(int component, int pin, int layer, int px, int py);
int DistSegPad(int component, int pin, int layer, int x1, int y1, int x2, int y2);
int DistRectPad(int component, int pin, int layer, int x1, int y1, int x2, int y2);
int DistPointArc(int px, int py, const GeoArc* arc);
int DistSegArc(int x1, int y1, int x2, int y2, const GeoArc* arc);
int DistRectArc(int x1, int y1, int x2, int y2, const GeoArc* arc);
int DistArcArc(const GeoArc* a, const GeoArc* b);
int DistSegArcDecomp(int x1, int y1, int x2, int y2, const GeoArc* arc);
int DistArcArcDecomp(const GeoArc* a, const GeoArc* b);

// Angles and arcs.
double DbSin(int angle);
double DbCos(int angle);
double dDbSin(double angle);
double dDbCos(double angle);
int DbCalcAngle(int dx, int dy);  ///< 0 to 21599
void ArcRotate(int* x, int* y, int angle);
void ArcRotateDbl(int* x, int* y, double angle);
int DistCounterClock(int x0, int y0, int x1, int y1, int x2, int y2);  ///< -1, 0, 1
int ArcInSpan(int px, int py, const GeoArc* arc);
void DecomposeArc(const GeoArc* arc, DbObs* corners);
void ArcToSeg(int tolerance, const GeoArc* arc, DbObs* corners);
int DistArcExtent(const GeoArc* arc, int* xMin, int* yMin, int* xMax, int* yMax);
void ArcOut(const GeoArc* arc, const char* title);

// Intersections. IntSegSeg, IntSegVert and IntSegDiag take the segments as endless lines.
void IntProjPoint(int* x, int* y, int px, int py, int x1, int y1, int x2, int y2);
int IntIsOnLine(int px, int py, int x1, int y1, int x2, int y2);
int IntIsOnSeg(int px, int py, int x1, int y1, int x2, int y2);
int IntIsInSeg(int px, int py, int x1, int y1, int x2, int y2);
int IntSegSeg(int* x, int* y, int ax1, int ay1, int ax2, int ay2, int bx1, int by1, int bx2,
              int by2);
int IntSegVert(int* x, int* y, int x1, int y1, int x2, int y2, int vx, int vy1, int vy2);
int IntSegDiag(int* x, int* y, int x1, int y1, int x2, int y2, int dx1, int dy1, int dx2, int dy2);
int IntPointPoly(int px, int py, const DbObs* polygon);  ///< 0 outside, 1 inside, 2 on the edge
int IntSegCross(int* x, int* y, int px1, int py1, int px2, int py2, int qx1, int qy1, int qx2,
                int qy2);
int IntSegSegClass(int* x, int* y, int px1, int py1, int px2, int py2, int qx1, int qy1, int qx2,
                   int qy2);
int IntPointCircle(int px, int py, const DbObs* circle);
int IntArcArc(const GeoArc* a, const GeoArc* b, int* x1, int* y1, int* x2, int* y2);
int ArcsHavePoint(const GeoArc* a, const GeoArc* b, int px, int py);
int IntSegArc(int x1, int y1, int x2, int y2, const GeoArc* arc);
int SegEndInArcSpan(int x1, int y1, int x2, int y2, const GeoArc* arc);

// Base units as people read them.
const char* BaseToStr(int value);
int gcd(int a, int b);
int BaseLCM(int a, int b);  ///< 0 when it does not fit
int BaseTruncUnit(int value);
int BaseCeilUnit(int value);
int PointHash(int x, int y);  ///< 0 to 996
/// A length in base units from text in display units or with a unit of its own;
/// kNoCoordinate when it cannot be read. Sizes (`mode` 0) and coordinates (1) are read alike.
int UiUnitsToBase(const char* text, int mode);
const char* UiUnitsFromBase(int value);
void UiUnitPairToBase(const char* text, int* first, int* second);

// Corners of a connection.
void ConnCrnAdd(DbConn* connection, int after, int count);
void ConnCrnDelete(DbConn* connection, int index, int count);
void ConnReverse(DbConn* connection);
int ConnCmp(const DbConn* a, const DbConn* b);  ///< 1 when they run alike
using KeepsVia = bool (*)(const DbConn&, int corner);
/// `keepsVia` tells where the via of a straight track stays; without it only test points do.
int ConnReduce2(DbConn* connection, int mode, KeepsVia keepsVia = nullptr);
void checkConnEndpoints(DbConn* connection);
void ConnOut(const DbConn* connection, const char* title, int full);
void ConnOneRepair(DbConn* connection);
void ConnRepair();
void rotateRoute(DbConn* connection, int x, int y, int angle, int lastCorner);
DbObs* DbTearDrop(const DbConn* connection, int corner, int backward);  ///< null: none fits

// Rebuilding connections from copper.
void TraceNetReconn(int net);
void TraceNetReconnWin(int net, int xMin, int yMin, int xMax, int yMax);
int ReconnAltNet(int net);  ///< the same inside the open edit
void TraceAllReconn();
void ReconnRestoreSaved();
void ReconnFreeSaved();
void ReconnSetTrace(int level, int on);
int saveConnCopy(const DbConn* connection);
void freeSavedConns();
void restoreSavedConns();
void RegisterSubnetRestorationCallback(void (*callback)(DbConn* connection));
int NetRemoveUnused();  ///< how many

// The same by the rules of each net for what counts as near and for the order of its pins. What
// cannot be rebuilt stays as it is, and so does everything while an edit is open.
void NetSegRepair();  ///< every net
void ReconnNet(int net);
int SegSkipNet(int net);  ///< whether ReconnNet leaves the net to its planes

// From copper that the caller takes out of connections before it deletes them.
void ReconnAddSeg(const DbConn* connection);    ///< net 0: for whose copper it touches
int ReconnGetSeg(int net, DbConn* connection);  ///< takes a piece back; 0: none is left
void SegReconn(int net);                        ///< 0 first, to share out the copper of no net

// Component geometry.
void CompPadLoc(int component, int pin, int layer, DbSymPad* pad, PadRect* rect);
void PadShapeRotatedExtent(int x, int y, const DbThruLev* shape, int angle, int* xMin, int* yMin,
                           int* xMax, int* yMax);
void CompPadRot(int x, int y, const DbThruLev* shape, int angle, int* xMin, int* yMin, int* xMax,
                int* yMax);
int CompPadAtPoint(int x, int y, int layer, int* component, int* pin);
int CompIsOffBoard(DbComp* component);
void CompRecalc();
void CompCreateOutlines();
void CompCreateNames();
void CompCopyTextsToAlt(int component);
void CompDeleteTexts(int component);
void CompOut(const DbComp* component, const char* title);
void CompAutoSpread();
void CompAutoSpreadAlt();
int CompAnyInAlt(int componentClass);
int CompAnyMarked(int componentClass);
int CompSideVisible(const DbComp* component);
/// Grows whenever components, footprints or obstacles of the active database change.
unsigned CompChanges();
int CompAnyNextEligible(int except);  ///< whether a component waits to be placed; -1: any

// Free vias: components of one pad that stand for a via of their own. A kind mask holds
// FreeViaFlag; 0 means both kinds. Conversions return how many vias they converted; -1: there was
// nothing of the sort. They all happen in one step of the undo overlay.
int FrViaCreate();
void FrViaDelete(int id);
void FrViaGet(int id, DbComp* component);
const DbComp* FrViaGetPtr(int id);
void FrViaPut(int id, DbComp* component);
int FrViaFind(const char* name);
int FrViaFindUID(int uid);
int FrViaSort(int id);
int FrViaSymNext(int id, int footprint);
int FrViaGetPinPadstack(int id);
int FrViaConnFirst(int id);
int FrViaConnNext(int id, int connection);
int FrViaIsFreeVia(int component, int kindMask);
void FrViaMatchViaFlag(int id, DbComp* component, int force, char* freeViaName,
                       char* testPointName);
int FrViaGetKind(int id);
int FrViaGetFootprint(int id);  ///< of a free via; FrViaPadstackFootprint asks by padstack
int FrViaPadstackKind(int padstack);
int FrViaPadstackFootprint(int padstack);
int FrViaGetNetId(int id);
int FrViaGetCount(int net, int kindMask);
int FrViaIsUnrouted(int id);
void FrViaSetupDatabase();
int FrViaConvertCompleteConnToFree(int connection, int kind, int cornerMask);
int FrViaConvertAllConnToFree(int kind, int cornerMask);
int FrViaConvertNetConnToFree(int net, int kind, int cornerMask);
int FrViaConvertCompleteConnToConn(int connection, int kindMask, int jointFlags, int reconnect);
int FrViaConvertFreeToConn(int freeVia, int kindMask, int jointFlags, int reconnect);
int FrViaConvertNetFreeToConn(int net, int kindMask, int jointFlags, int reconnect);
int FrViaConvertAllFreeToConn(int kindMask, int jointFlags, int reconnect);
