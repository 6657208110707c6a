// What the parts of the toolbar share: its buttons, the list of layers and the overview map.
#pragma once

#include <string>
#include <vector>

#include "platform/menus.h"
#include "platform/windows.h"

extern platform::WindowId toolbarWindow;  ///< null while there is none
constexpr platform::Colour kToolbarFace = platform::rgb(192, 192, 192);

// ---------------------------------------------------------------- buttons

void loadButtons();
void forgetButtons();                  ///< the toolbar has gone
int placeButtons(int gap, int width);  ///< where they end; what does not fit is left out
void drawButtons();
void showButtonChanges();        ///< at once from now on
int buttonAt(int x);             ///< its number, 0 when there is none
bool isButtonDown(int command);  ///< and can be pressed
std::vector<int> toolbarCommands();

struct ToolbarButton {
  int command;
  int x;
  bool enabled;
  bool isForFrame;  ///< the others work on the active window
};
ToolbarButton toolbarButton(int number);

// ---------------------------------------------------------------- list of layers

constexpr int kLayerList = 400;  ///< control id

void addLayerList(const platform::Rect& place);
void ToolbarFillLayers();
void selectInLayerList(int layer);
void drawLayerEntry(const platform::DrawItem& item);
void takeChosenLayer();

// ---------------------------------------------------------------- overview map

/// Empty when there is no room for the map.
void placeOverviewMap(const platform::Rect& area);
const platform::Rect& overviewMapArea();

/// A click or a dragged box there moves the view. Whether the map has used the message.
bool ToolbarMapMouse(int message, platform::Point at);

// ---------------------------------------------------------------- hint

/// Names the part of the toolbar under the mouse; an empty text takes the hint away. It never
/// reaches beyond `limit`.
void showButtonHint(const std::string& text, platform::Point at, int limit);
