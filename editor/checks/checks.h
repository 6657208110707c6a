// Design checks, of the whole board and after each edit; test points, net lengths and the clean-up
// of tracks. What they find becomes error markers. docs/checks.md is the guide.
#pragma once

#include <array>
#include <map>
#include <set>

#include "zibdb/records.h"

// ----------------------------------------------------------------------------------- commands

// These look at the whole board. Older markers stay; only the placement check renews its own.
void checkSpacingAll();
int checkDesignRules();  ///< those of drcRulesInForce; 0 when one of them could not run
void checkConnsAll();    ///< unroutes what breaks a clearance, in one edit
void checkPlacementAll(int mode);

/// Where copper breaks a spacing or a rule of its net (the place from the datum, the marker's type
/// and layer, and the distances), and whether it has a marker.
using KnownConflicts = std::map<std::array<int, 6>, bool>;
KnownConflicts knownConflicts();

/// Renews the markers of earlier checks. Known conflicts without one stay so, and new ones get
/// theirs: how many.
int checkCopperAnew(const KnownConflicts& known);

/// One of the three checks of the routing window; 0 when it could not run, or not wholly.
int designCheckCommand(int command);

void dfmCleanupAll();                         ///< asks for its options first, except in a batch
void cleanUpOnly(std::set<int> connections);  ///< the same, without asking, for these
int NetLengthTune();
bool tpAutoAdd();   ///< false when there was nothing to do, or Escape ended it
void tpClearAll();  ///< those that are needed as vias become ordinary ones

/// Runs any of the commands above by its id in the design window, whichever kind that has, ending
/// the current mode first. 0 for other ids, and when a check could not run.
int checkCommand(int command);

// ------------------------------------------------------------------------------ after an edit

/// Marks what the open edit puts too close together, until the next such call or the edit's end;
/// unless `altOnly` also the connections near its components. `inverted`: for callers that draw
/// their edit so; `ownNetPasses`: as in Check. How many markers the board has then; 0 when no check
/// ran.
int drcAfterEdit(int altOnly, bool inverted, bool ownNetPasses = false);
void drcEndTrial();

void drcTellOfNew(int count);  ///< what an edit that was just stored has put too close together

/// While the editor is idle: deletes markers whose cause is gone. Whether there were any.
bool drcFollowBoard();
void drcForgetMarkers();  ///< those of a board that was just loaded are not the last check's

/// But for those that go by themselves. 1 when it had none.
int deleteConnMarkers(int connection);

/// Checks that version of a connection and highlights its markers; 1 when it is clean.
int checkConnShowErrors(int connection, int objIndex, const DbConn* copy, int probe);

void notifyMarkersChanged();  ///< tells the other windows

// --------------------------------------------------------------------------------------- nets

/// On that layer, 0 on all, as the open edit has it. Doubled copper counts once.
double NetRoutedLength(int net, int layer);

// -------------------------------------------------------------------------------- test points

int tpNetCheck(int net);  ///< whether it has one

/// The test-point padstack for a layer, 0 none. One of a single layer goes first, then the smaller.
int tpPadstack(int layer);
int tpNetHasRule(int net);  ///< its list of vias names test points: no others will do
int tpPadstackPick(const DbConn* connection, int corner);    ///< the best of that list there
int tpCornerPadstack(const DbConn* connection, int corner);  ///< one for both layers of the corner

/// The component that covers a test point of this padstack at the place, 0 none.
int tpOverComp(int x, int y, int padstack);
