// The checks of clearances and net rules. docs/checks.md tells how they play together.
//
// Each is told by its Check where to look, by which rules, and what becomes of a violation. 1 means
// passed.
#pragma once

#include "editor/clearances/check.h"

// ------------------------------------------------------------------------------- a connection

/// Corners `first` to `last` against all around them, with pad exits, jumper and via rules.
int CheckConnSpan(const Check&, int id, const DbConn* connection, int first, int last);

/// The same, and its vias also keep away from the pads and vias of their own net. `padsOff`: its
/// tracks are not measured against pads.
int CheckConnSpanEx(const Check&, int id, const DbConn* connection, int first, int last,
                    int padsOff, int noViaRules);

// --------------------------------------------------------------------------------------- pads

/// One pad against pads, obstacles and texts and, `withConnections`, the vias of connections.
/// `net` 0: as a pad without a net. Minus its net: only the rule for the places of vias is checked.
int CheckPad(const Check&, int component, int pin, int net, const DbComp* record,
             int withConnections);
int CheckCompPads(const Check&, int component, const DbComp* record, int withConnections);

/// The Direction bits in which a track may leave the pad. With `neighbourRule` set afterwards, the
/// others will do too, unless padNeighbourDirs has them.
int padExitDirs(int component, int pin, int layer, int* neighbourRule = nullptr);
int padNeighbourDirs(int component, int pin, int layer);  ///< where its component's pads are near

/// Without a component `pin` is a padstack, minus the only layer, or 0 for any layer.
bool padOnLayer(int component, int pin, int layer);

bool mayEndOn(int component, int pin, int layer);  ///< what ends there already is joined

/// The ends that the span includes: by the direction in which they leave, or else by their layer.
int checkConnExits(const Check&, int id, const DbConn* connection, int first, int last,
                   bool byDirection);

// ------------------------------------------------------------------------------ the open edit

/// The corners of `changed` between which it differs from `stored`; `widened`: and one more at each
/// end. Only the last corner when they are alike.
CornerSpan changedSpan(const DbConn& changed, const DbConn& stored, bool widened = true);

/// Every component and connection that the edit has changed; of a connection the changed span,
/// unless `whole`.
int CheckAlt(const Check&, int whole);

/// The same until something fails, and without a trace. `variant` 1: as CheckConnSpanEx without
/// pads and via rules.
int CheckAltQuiet(const CheckScope&, int variant);

// ------------------------------------------------------ all that the scope has; in kCheckReport

void CheckAllObjects(const Check&);  ///< spacing, net rules, and clearances in planes
void checkPlaneClearance(const Check&);
/// Tracks and vias that lie outside the board's outline, too far from it for the spacing check to
/// meet it.
void checkCopperOffBoard(const Check&);
void CheckPadExits(const Check&);
void CheckViaLocations(const Check&);
void CheckLayerChanges(const Check&);
void CheckAllNetRules(const Check&);
void CheckOffGridVias(const Check&);
