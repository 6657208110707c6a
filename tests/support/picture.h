// A view of the active board without a window, painted pass by pass as the editor does it.
//
//   BoardPicture picture(1000, 500);
//   picture.paint();
//   EXPECT_EQ(picture.at({x, y}), kRed);  // by board coordinates
#pragma once

#include "platform/surface.h"
#include "zibdb.h"

class BoardPicture {
 public:
  BoardPicture(int width, int height, int kind = kDesignWindow)
      : surface_(width, height, 0), turn_(prepared(kind)) {
    DrawInit();
    ZoomTo(0, 0, 0, 0);
  }

  platform::Surface& surface() { return surface_; }
  WinRecord& window() { return block_.record; }
  ViewRecord& view() { return block_.view; }

  uint32_t at(int x, int y) const { return surface_.pixelAt(ViewPixelX(x), ViewPixelY(y)); }

  /// Everything, the current layer on top unless layers shine through each other.
  void paint() {
    surface_.fill(surface_.area(), view().colors.background.color);
    const int layer = window().layer;
    view().drawn[layer] = drawSettings.translucent;
    paintPasses();
    view().drawn[layer] = true;
    if (drawSettings.translucent) return;
    bool drawn[kMaxLayers + 1] = {};
    drawn[layer] = true;
    std::swap(drawn, view().drawn);
    paintPasses();
    std::swap(drawn, view().drawn);
    view().colorsLoaded = false;
    ColorTablesRefresh();
  }

  void paintPasses() {
    view().colorsLoaded = false;
    ColorTablesRefresh();
    dbView header;
    DbGet(&header);
    for (int id = ObsBoardFirst(); id != 0; id = ObsNext(id)) {
      const DbObs* obstacle = ObsGetPtr(id);
      if (ViewShows(obstacle->xMin, obstacle->yMin, obstacle->xMax, obstacle->yMax))
        DrawObsOutline(obstacle, kDrawNormal);
    }
    for (int id = TextBoardFirst(); id != 0; id = TextNext(id)) {
      DbText text;
      TextGet(id, &text);
      if (ViewShows(text.xMin, text.yMin, text.xMax, text.yMax))
        DrawTextStrokes(&text, kDrawNormal);
    }
    for (int id = 1; id <= header.componentCount; ++id) {
      const DbComp* component = CompGetPtr(id);
      if (!ViewShows(component->xMin, component->yMin, component->xMax, component->yMax)) continue;
      DrawCompObs(id, component, kDrawNormal, 1);
      DrawCompPads(id, component, kDrawNormal, 1);
    }
    for (int id = 1; id <= header.connectionCount; ++id) {
      const DbConn* connection = ConnGetPtr(id);
      if (ViewShows(connection->xMin, connection->yMin, connection->xMax, connection->yMax))
        DrawConnPart(connection, 0, 0, connection->cornerCount - 1, 0);
    }
    for (int id = 1; id <= header.errorCount; ++id) {
      DbError marker;
      DbErrorGet(id, &marker);
      if (ViewShows(marker.x, marker.y, marker.x, marker.y)) DrawError(&marker, kDrawNormal);
    }
  }

 private:
  WinBlock* prepared(int kind) {
    block_.record.graphic = true;
    block_.record.kind = kind;
    block_.view.surface = &surface_;
    return &block_;
  }

  platform::Surface surface_;
  WinBlock block_;
  ScopedWindow turn_;
};
