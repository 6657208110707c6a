// The checks of clearances and net rules. docs/checks.md tells how they play together.
//
// They work on the quadtree while that is built (board mode), else on the display list and the
// object map (window mode). A connection's `ref` is its id in board mode and its display-list index
// in window mode. What a violation leads to is up to CheckMode. 1 means passed.
#pragma once

#include "editor/clearances/markers.h"

// ------------------------------------------------------------------------------- a connection

/// Corners `first` to `last` against all around them, with pad exits, jumper and via rules.
int CheckConnSpan(int ref, const DbConn* connection, int first, int last);

/// The same, and its vias also keep away from the pads and vias of their own net. `padsOff`: its
/// tracks are not measured against pads.
int CheckConnSpanEx(int ref, const DbConn* connection, int first, int last, int padsOff,
                    int noViaRules);

// --------------------------------------------------------------------------------------- pads

/// One pad against pads, obstacles and texts and, `withConnections`, the vias of connections.
/// `net` 0: it has none, or counts as having none. Minus its net: only where vias stand is checked.
int CheckPad(int component, int pin, int net, const DbComp* record, int withConnections);
int CheckCompPads(int component, const DbComp* record, int withConnections);

/// The Direction bits in which a track may leave the pad. With `neighbourRule` set afterwards, the
/// others will do too, unless padNeighbourDirs has them.
int padExitDirs(int component, int pin, int layer, int* neighbourRule = nullptr);
int padNeighbourDirs(int component, int pin, int layer);  ///< where its component's pads are near

/// Without a component `pin` is a padstack, minus the only layer, or 0 for any layer.
bool padOnLayer(int component, int pin, int layer);

/// The ends that the span includes: by the direction in which they leave, or else by their layer.
int checkConnExits(int id, const DbConn* connection, int first, int last, bool byDirection);

// ------------------------------------------------------------------------------ the open edit

struct CornerSpan {
  int first = 0, last = 0;
};

/// The corners of `changed` between which it differs from `stored`; `widened`: and one more at each
/// end. Only the last corner when they are alike.
CornerSpan changedSpan(const DbConn& changed, const DbConn& stored, bool widened = true);

/// Every component and connection that the edit has changed; of a connection the changed span,
/// unless `whole`. It closes the maze where they fail, or makes markers in kModeCheckAfterEdit.
int CheckAlt(int whole);

/// The same without a trace. `variant` 1: as CheckConnSpanEx without pads and via rules.
int CheckAltQuiet(int variant);

/// 0: checks the connections near the components of the open edit. 1: checks all, and unroutes the
/// failing span of the worst until none fails.
int CheckConns(int mode);

void ripFailingSpan(int ref);
bool connNearBox(const DbConn* connection, const Extents& box);

// ----------------------------------------------- the whole board or window; all leave markers

void CheckAllObjects();  ///< spacing, net rules, and clearances in planes
void CheckPadExits();
void CheckViaLocations();
void CheckLayerChanges();
void CheckAllNetRules();
void CheckOffGridVias();
