// The autorouter: its state, its list of what a window shows, and its maze map.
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
};
extern RouterState* UrState;  ///< null while there is no router

/// What switch b asks for once the board is there: route it, and with k save it and end.
void startBatchRouting();
void straightenConnCopy(int value, DbConn* connection);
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

// The display list.
extern int UrObjValid;
void UrObjReset();
void UrObjStart();
void UrObjAdd(int kind, int flags, int id, int subId, int net);
int UrObjFindConn(int connection);  ///< 0 when it is not in the list
