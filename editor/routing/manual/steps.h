// What a step of manual routing makes of the held connection, and how it is stored.
#pragma once

#include "editor/routing/manual/paths.h"

struct StepResult {
  bool isStored = false;
  bool needsReconnection = false;  ///< it ends elsewhere now, and a link keeps its former pin
};

/// Stores the path as one edit. When it ends on other copper of its net it joins that; when another
/// pin of the net has become the nearest, its unrouted rest leads there.
StepResult acceptConn(const Path& path, bool mayJoin);

/// Unroutes the held segment or, when that is unrouted, the one before it. The corner to go on
/// from; -1 when nothing changed.
int backUpCorner();

/// Takes out the links that routing has made needless, as part of the last edit.
void reconnectNet(int net);
