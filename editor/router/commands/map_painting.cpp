// For debugging: what the maze, the object map and the table of via sites hold, a pixel a cell.
#include "editor/router/maze/maze.h"
#include "editor/router/maze/object_map.h"
#include "editor/router/router.h"
#include "editor/router/router_commands.h"
#include "editor/shell/commands.h"
#include "editor/views/views.h"
#include "messages/router.h"
#include "zibdb.h"
#include "zibdb/busy_cursor.h"
#include "zibdb/layer_table.h"

namespace {

using namespace texts::map_painting;

enum Shade { kEmpty = 0, kOther = 2, kOwn = 9 };  ///< standard colours

// Compares for equality, not for a single bit: a cell that holds the wanted value together with
// other bits is painted as kOther, and only a value of 0 stays empty.
Shade shadeOfBits(int bits, int own) { return bits == 0 ? kEmpty : bits == own ? kOwn : kOther; }

Shade mazeShade(Cell cell) {
  return shadeOfBits(MazeCellGet(cell, Ui->layer) & kCellCopperMask, kCellSolid);
}

Shade viaShade(Cell cell) { return shadeOfBits(ViaCellGet(cell, Ui->layer), kViaInObstacle); }

Shade objectShade(Cell cell) {
  // Static, so that the storage of the list is reused from pixel to pixel. Only its first entry
  // decides the shade.
  static ObjList there;
  ObjMapGetBlock(pointOf(cell), Ui->layer, there);
  return there.empty() ? kEmpty : there[0] == kMapEdgeIndex ? kOther : kOwn;
}

// Start and step choose the cells. With cellsX = 7, a start of 0 and a step of 2 paint columns 0,
// 2, 4 and 6, while 1 and 1 paint 1 to 6.
void paint(Shade (*shadeOf)(Cell), int first, int step) {
  const BusyCursor busy;
  for (int y = first; y < UrState.cellsY; y += step) {
    for (int x = first; x < UrState.cellsX; x += step) {
      const Point place = pointOf({x, y});
      DrawPixel(place.x, place.y, shadeOf({x, y}), 1);
    }
  }
}

void mapPaint(int command) {
  if (!UrState.mapValid) return UMessage(LangStr(kNoMap));
  if (command == cmd::kShowMapObjects) return paint(objectShade, 0, 2);
  if (command == cmd::kShowMapCells) {
    if (!MzLevTable[Ui->layer].routeEnable) return UMessage(LangStr(kNotEnabled));
    return paint(mazeShade, 1, 1);
  }
  // Layers outside 1 to viaPadstackCount are turned down before the via table is asked about them.
  if (Ui->layer < 1 || Ui->layer > boardHeader().viaPadstackCount) return UMessage(LangStr(kNoVia));
  paint(viaShade, 0, 2);
}

}  // namespace

int MapPaintCommand(int command) {
  // 0 leaves a foreign command to other handlers. The three map commands return 1 even when they
  // end in a message.
  if (command != cmd::kShowMapObjects && command != cmd::kShowMapCells &&
      command != cmd::kShowMapVias)
    return 0;
  // The result can be ignored because mapPaint() tests mapValid itself.
  if (Ui->kind == kRouteWindow) UrObjValidate(0);
  mapPaint(command);
  return 1;
}
