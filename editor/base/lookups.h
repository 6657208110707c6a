// Small questions that several subsystems put to the board as its tables have it.
#pragma once

#include <string>
#include <vector>

#include "zibdb/extents.h"
#include "zibdb/lengths.h"
#include "zibdb/records.h"

std::vector<int> connectionsOfNet(int net);
DbError markerOf(int id);
DbPs placementStrategy();

bool isTestPoint(int padstack);
bool isInViaList(int net, int padstack);
bool hasOutlineAnywhere();  ///< a board outline, also one that a footprint or a component owns

Extents visibleArea();
int pickRadius();  ///< a hundredth of its width

std::string rotationText(int rotation);
