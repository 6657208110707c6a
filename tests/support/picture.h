// A view of the active board, painted pass by pass as the editor does it: in a window, or on a
// surface of its own.
//
//   BoardPicture picture(1000, 500);
//   picture.paint();
//   EXPECT_EQ(picture.at(x, y), kRed);  // by board coordinates
//
// It begins with all preferences off.
#pragma once

#include <utility>

#include "platform/windows.h"
#include "zibdb.h"

class BoardPicture {
 public:
  BoardPicture(int width, int height, int kind = kDesignWindow)
      : own_(width, height, 0), turn_(prepared(kind, nullptr)) {
    DrawInit();
  }
  explicit BoardPicture(platform::WindowId window)
      : own_(1, 1, 0), turn_(prepared(kDesignWindow, window)) {
    DrawInit();
  }

  platform::Surface& surface() { return view().window ? platform::surfaceOf(view().window) : own_; }
  WinRecord& window() { return block_.record; }
  ViewRecord& view() { return block_.view; }

  uint32_t at(int x, int y) { return surface().pixelAt(ViewPixelX(x), ViewPixelY(y)); }

  /// Everything, the current layer on top unless layers shine through each other.
  void paint() {
    if (!view().surface) ViewDcPrepare(1);
    view().colorsLoaded = false;
    ColorTablesRefresh();
    surface().fill(surface().area(), view().colors.background.color);
    const int layer = window().layer;
    view().drawn[layer] = drawSettings.translucent;
    paintPasses();
    view().drawn[layer] = true;
    if (!drawSettings.translucent) paintAlone(layer);
    view().colorsLoaded = false;
    ColorTablesRefresh();
  }

 private:
  WinBlock* prepared(int kind, platform::WindowId window) {
    drawSettings = {};
    block_.record.graphic = true;
    block_.record.kind = kind;
    block_.view.window = window;
    if (!window) block_.view.surface = &own_;
    return &block_;
  }

  void paintAlone(int layer) {
    bool drawn[kMaxLayers + 1] = {};
    drawn[layer] = true;
    std::swap(drawn, view().drawn);
    paintPasses();
    std::swap(drawn, view().drawn);
  }

  void paintPasses() {
    view().colorsLoaded = false;
    ColorTablesRefresh();
    paintObstaclesAndTexts();
    paintComponents();
    paintConnections();
    paintMarkers();
  }

  static void paintObstaclesAndTexts() {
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
  }

  static void paintComponents() {
    for (int id = 1; KindIdValid(kKindComponent, id); ++id) {
      const DbComp* component = CompGetPtr(id);
      if (!ViewShows(component->xMin, component->yMin, component->xMax, component->yMax)) continue;
      DrawCompObs(id, component, kDrawNormal, 1);
      DrawCompPads(id, component, kDrawNormal, 1);
    }
  }

  static void paintConnections() {
    for (int id = 1; KindIdValid(kKindConnection, id); ++id) {
      const DbConn* connection = ConnGetPtr(id);
      if (ViewShows(connection->xMin, connection->yMin, connection->xMax, connection->yMax))
        DrawConnPart(connection, 0, 0, connection->cornerCount - 1, 0);
    }
  }

  static void paintMarkers() {
    for (int id = 1; KindIdValid(kKindError, id); ++id) {
      DbError marker;
      DbErrorGet(id, &marker);
      if (ViewShows(marker.x, marker.y, marker.x, marker.y)) DrawError(&marker, kDrawNormal);
    }
  }

  platform::Surface own_;
  WinBlock block_;
  ScopedWindow turn_;
};
