// The autorouter: its state, its list of what a window shows, its maze map and clearance checks.
#pragma once

#include "platform/shapes.h"
#include "zibdb/records.h"

struct RouterState {
  int16_t phase;      ///< 1 to 4 while it routes
  int16_t routed;     ///< connections done,
  int16_t remaining;  ///< and to be done
  int active;
  int mapAllocated;
  int mapValid;
  int treeValid;  ///< cleared when its tree of objects must be built anew
  int areaMode;
  int xMin, yMin, xMax, yMax;  ///< what of the board the map covers
  int innerXMin, innerYMin, innerXMax, innerYMax;
  int currentConnection, currentIndex, currentCorner;
  int pickedConnection;  ///< left by grabNearestConnAll, cleared by who reads it
};
extern RouterState* UrState;  ///< null while there is no router

/// What switch b asks for once the board is there: route it, and with k save it and end.
void startBatchRouting();
int routeChoice(int command);
void routeLoop();
void straightenConnCopy(int value, DbConn* connection);
void connReduce(DbConn* connection);
void grabNearestConnAll(int x, int y, int layer);
void WaveReset();
void MzLevTableUpdate();
void MzFrViaResetCount();
int MzFrViaUpdate();  ///< 1 when the display list must be built anew

// Object tree and map.
void MzQTreeInit();
void MzQTreeClose(void* tree = nullptr);
int mzGridInit();  ///< 0 when the map's grid has changed
void MapEraseConns();
int MapConns();  ///< 1, or another value when interrupted
int MapAll();
int MapCalcEstimatedMem(int strategyEntry);
void CompMap(int component, DbComp* record, int unmap);
void MapConnRange(DbConn* connection, int index, int first, int last, int erase);
void MapAlt(int erase);

// The display list.
struct DisplayEntry {
  uint8_t kind;
  uint8_t flags;
  uint16_t id;
  uint16_t net;
  int16_t subId;
};
extern int UrObjValid;
extern int UrObjCount;
void UrObjReset();
void UrObjStart();
void UrObjAdd(int kind, int flags, int id, int subId, int net);
void UrObjGet(int index, DisplayEntry* entry);
int UrObjFindConn(int connection);  ///< 0 when it is not in the list
void UrObjConnFlagsClear(int bits);
void UrObjNetMark();

// Clearance checks.
int CheckCompPads(int component, DbComp* record, int mode);
int CheckConns(int ripUp);
int CheckAlt(int mode);
void CheckClearErrors(int all);
