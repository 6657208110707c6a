// Stands in for shoving, tidying and fan-out until they are built.
#include "editor/router/conn_edit.h"
#include "editor/router/fanout/fanout.h"
#include "editor/router/shove/shove.h"
#include "editor/router/tidy/tidy.h"

// Layers 1 and 3 need a via; 2 and 2 do not, nor does a gap, layer 0, on either side.
int viaBetween(int layerA, int layerB) { return layerA && layerB && layerA != layerB; }
int connSplitAtWindow(DbConn*, int index) { return index; }
int splitSegAtWindow(DbConn*, int) { return 0; }

// A caller reads 0 as a path that could not be shoved in.
int ShovePath(DbConn*) { return 0; }
std::span<const DbConn* const> shoveGuardedPaths() { return {}; }
std::deque<ShoveRetryRecord>& shoveRetryRecords() {
  // Static, because callers get a reference and must find the same records at the next call.
  static std::deque<ShoveRetryRecord> records;
  return records;
}
int hopRip(int) { return 0; }
void hopFail(int) {}
int HopAttempt(int, int) { return 0; }
int StraightenAlt() { return 1; }
int CleanAlt() { return 1; }
int FanoutFindPath(int, DbConn*) { return 0; }
int MemClassify(int, const DbConn*) { return 0; }
int memArrayPath(int, DbConn*) { return 0; }
