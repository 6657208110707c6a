// What the drawing of one component shares with a paint of the whole board.
#pragma once

#include "zibdb/canvas.h"

/// The placement window shows a cluster as one circle, drawn with its head.
bool isClustered(const DbComp& component);

/// What the open edit holds is drawn with the edit.
bool isPending(int kind, int id);

/// On the layer whose pad lies below, if there is one, and on the current layer.
void drawPlacedPad(int component, const DbComp& record, int index, const DbSymPad& pad, int mode);

/// The origin of the footprint and its insertion point.
void drawComponentMarks(const DbComp& component);
