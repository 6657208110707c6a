// Stands in for the maze and its driver until they are built.
#include "editor/router/commands/router_commands.h"
#include "editor/router/driver/install.h"
#include "editor/router/driver/picking.h"
#include "editor/router/maze/costs.h"
#include "editor/router/maze/object_map.h"
#include "editor/router/router.h"

// Lets code that calls the maze link and run without a search: the void functions do nothing and
// the others return a constant, except viaPick, which looks at its arguments. Preparing, searching
// and installing report 0, while mapping and mzInit report 1. Some of these functions, such as
// ObjMapGatherSeg, PrepConn and pathAttachEnds, also have full definitions beside this one, so a
// program can link only one of the two.
bool mzClipSeg(Cell&, Cell&, const CellBox&) { return true; }
bool mzSegInMap(Point, Point, int) { return true; }
int mzInit(int) { return 1; }
void mzClose() {}
uint8_t MazeCellGet(Cell, int) { return 0; }
void MazeCellSet(Cell, int, uint8_t) {}
void closeCells(const CellBox&, int, uint32_t, CellCode) {}
void MazeReset(int, int) {}
void MazeSwap(int) {}
uint8_t ViaCellGet(Cell, int) { return 0; }
void ViaAreaMark(const CellBox&, int, uint8_t) {}
void ViaReset() {}
void ObjMapGatherSeg(Point, Point, int, int, ObjList&) {}
void ObjMapGatherBox(Point, Point, int, int, ObjList&) {}
void ObjMapGatherArc(const GeoArc&, int, int, ObjList&) {}
void ObjMapGetBlock(Point, int, ObjList&) {}
void MapEraseConns() {}
int MapConns() { return 1; }
int MapAll() { return 1; }
void MapConnRange(const DbConn*, int, int, int, int) {}
void replaceConnection(int, const DbConn*) {}
void CompMap(int, const DbComp*, int) {}
void MapPad(const DbSymPad*, int, int, int) {}
void MapObstacle(int, const DbObs*, int) {}
void MapText(int, const DbText*, int) {}
void MapAlt(int) {}
void MapAltShadow(int) {}
void MapAltUndo() {}
void PrepCost(int) {}
int viaCost(int) { return 1; }
// Two different nonzero numbers give 1: viaPick(1, 2) is 1, while viaPick(2, 2) and viaPick(0, 2)
// are 0.
int viaPick(int a, int b) { return a && b && a != b; }
void ViaPickInit(int) {}
void PrepNet(int) {}
// The full version also returns 0 for a connection that it cannot ready.
int PrepConn(DbConn*) { return 0; }
void WaveReset() {}
int seedExits() { return 0; }
int mzExpand(int) { return 0; }
int PathFind(DbConn*) { return 0; }
int pathAttachEnds(DbConn*) { return 0; }
int ViaAssignConn(DbConn*, int, int) { return 1; }
int InstallPath() { return 0; }
int urInstallManualPath(int) { return 0; }
void grabNearestConn(int, int, int) {}
void grabNearestConnAll(int, int, int) {}
void findNextUnrouted() {}
int autoCommand(int) { return 0; }
int routeAreaCommand(int) { return 0; }
int routeChoice(int) { return 0; }
void routeLoop() {}
int freeStepCost(int, bool) { return 1; }
