// The autorouter: its state and its maze map.
#pragma once

#include "editor/router/object_list.h"
#include "zibdb/records.h"

struct RouterState {
  int16_t phase;      ///< 1 to 4 while it routes
  int16_t routed;     ///< connections done,
  int16_t remaining;  ///< and to be done
  int active;         ///< set up for the route window
  int mapAllocated;   ///< set up at all
  int mapValid;       ///< the map holds what the display list names
  int treeValid;      ///< cleared when its tree of objects must be built anew
  int areaMode;
  int xMin, yMin, xMax, yMax;  ///< what of the board the map covers
  int innerXMin, innerYMin, innerXMax, innerYMax;
  int currentConnection, currentIndex, currentCorner;
};
extern RouterState* UrState;  ///< null until the first UrAlloc

int UrAlloc();   ///< sets the router up for the current window, and begins its view; 1 when done
void UrClose();  ///< also when nothing is set up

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
int MapCalcEstimatedMem(const DbSf* strategy);  ///< bytes for a map of its size
