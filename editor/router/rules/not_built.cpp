// Stands in for the clearance checks until they are built: everything passes.
#include "editor/router/free_vias/free_vias.h"
#include "editor/router/index/collisions.h"
#include "editor/router/index/quadtree.h"
#include "editor/router/rules/rules.h"

void MzQTreeInit() {}
void MzQTreeClose() {}
void MzQTreeReloadAlt() {}
void MzQTreeReloadConn(int, const DbConn*) {}
// The gathering functions neither fill nor empty the list they are given: a caller that reuses one
// still finds its earlier entries there.
void MzQTreeGatherRect(Point, Point, int, MzGatherList&) {}
void MzQTreeGatherNear(Point, Point, int, int, int, MzGatherList&) {}
void MzQTreeGatherConn(const DbConn*, int, int, MzGatherList&) {}
int MzQTreePinNet(int, int) { return 0; }
void MapSegCollisions(Point, Point, int, int, int, ObjList&) {}
void MapCollide(Point, Point, int, int, int, bool, ObjList&) {}
void MapGatherConn(const DbConn*, int, int, ObjList&) {}
int GatherBlockers(Point, Point, int, int, int, int, ObjList&, bool, int) { return 1; }
// Returns 1 for any place and radius, so isFreeForVia finds room on every layer.
int GatherIsEmpty(Point, Point, int, int, int, int, bool) { return 1; }
bool addMarker(const Violation&, int) { return false; }
void CheckMapMark(const Extents&, int) {}
void CheckClearErrors(int) {}
int CheckConnSpan(int, const DbConn*, int, int) { return 1; }
int CheckConnSpanEx(int, const DbConn*, int, int, int, int) { return 1; }
int CheckPad(int, int, int, const DbComp*, int) { return 1; }
int CheckCompPads(int, const DbComp*, int) { return 1; }
// All eight low bits are set, so no direction is ruled out. The int behind the pointer is not
// written; a caller that reads it must have set it before.
int padExitDirs(int, int, int, int*) { return 0xFF; }
int padNeighbourDirs(int, int, int) { return 0; }
bool padOnLayer(int, int, int) { return true; }
CornerSpan changedSpan(const DbConn& changed, const DbConn&, bool) {
  // The whole connection counts as changed, whatever it is compared with: 5 corners give {0, 4}.
  // Without corners the span is {0, -1}, whose end lies before its start.
  return {0, changed.cornerCount - 1};
}
// The answer does not depend on the open edit, and no marker is left behind.
int CheckAlt(int) { return 1; }
int CheckAltQuiet(int) { return 1; }
int CheckConns(int) { return 1; }
void CheckAllObjects() {}
void MzFrViaResetCount() {}
int MzFrViaUpdate() { return 0; }
int MzFrViaUpdateNet(int) { return 0; }
int MzFrViaMatrix(Point, Point, int, const FreeViaMatrix&) { return 0; }
