// What the modes and commands of routing by hand share. docs/routing.md tells how they play
// together.
//
// All work on the connection that the router's goal holds, at its corner `crn1Index`. Between two
// commands no edit is open: a mode keeps what it shows in its own state, tries it in a level that
// it discards, and stores it with storeHeld. So a repaint or a zoom can neither lose nor store it.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "editor/router/router_state.h"
#include "zibdb/corners.h"

// -------------------------------------------------------------------------- the held connection

inline bool holdsConnection() { return MzGoal.connIndex != 0; }
const DbConn& heldConn();  ///< as the board has it
void holdSegmentAt(int corner);
void reverseHeld();  ///< in the table: the direction of a connection is nothing to undo

bool isAlike(const DbCrn& a, const DbCrn& b);  ///< the same copper, whatever its flags
bool isAlike(const DbConn& a, const DbConn& b);

/// Brings list and map up to date, and finds the held connection in them. False when there is none,
/// or when it has left the map: it is dropped then.
bool readyForStep();

/// The mode's last words: band, highlight and status go, and nothing is held any more. Where
/// errors are allowed, those of the connection as it is stored keep their markers.
void dropHeld();

void endRouteEdit();  ///< from outside: the running mode hears of it first

/// Net, width and length of the held connection, or of the version of it that a mode shows.
void showRouteStatus(const DbConn& shown = heldConn());
bool confirmUnlockSegment();

// -------------------------------------------------------------------------------- where and how

Point pickPoint();                  ///< the pointer itself,
Point snappedPoint();               ///< and on the grid
bool isInRoutingArea(Point place);  ///< everywhere, without online checks
/// The same for all copper between the two corners.
bool liesInRoutingArea(const DbConn& route, int first, int last);

int userGrid();
/// The pointer's step from now on: the grid of tracks or of vias, or a fine one without snapping.
void takeSnapStep(bool forVia = false);

enum class RouteStyle { AnyAngle, Orthogonal, Diagonal, Curves };
RouteStyle routeStyle();
bool styleCommand(int command);  ///< the four styles and snapping; false for any other

/// 0 is a separator and -1 nothing; the snapping switch and the current style get their ticks.
void showRoutePopup(std::initializer_list<int> commands);

/// Why the net cannot be routed on the layer, a message; 0 when it can.
int whyNotRoutedOn(int layer, int net);

/// Whether the copper between the two corners is on a layer of each pad at which it ends.
bool reachesItsPads(const DbConn& route, int first, int last);

int layerOfCommand(int command);   ///< 0 when it chooses none
bool isRoutingClick(int command);  ///< in a mode a short drag is one too

int refuseDragBox();  ///< a mode's answer to a drag, which selects no area there
bool isUnrouting(int command);

// ---------------------------------------------------------------------------- trying and storing

void putHeld(const DbConn& changed);  ///< into the open level
void putConnection(int id, const DbConn& changed);
void putNetInLevel(int net);  ///< those of its connections that the edit does not have yet

/// Whether the open edit keeps the rules, or need not: no online checks, errors are allowed (they
/// get markers), or the tool will shove.
bool stepAccepted();
/// The same for a version of the held connection, which must also reach the pads that it did.
bool wouldBeAccepted(const DbConn& changed);

/// Whether the connections that `put` puts would keep the rules without shoving, also where they
/// leave the routing window. Nothing is stored, and the held connection is ready for a step again.
bool wouldKeepRules(const std::function<void()>& put);

/// Checks the open edit for good; the shoving tools make room for it. After false the caller
/// discards its level.
bool installEdit();

class EditLevel;
/// Shows, maps and keeps the outermost level. The goal holds the same connection afterwards.
void commitHandEdit(EditLevel& level);

bool hasEditedHeld();  ///< since it was picked

/// A mode's answer to Undo. It ends; the editor's Undo follows if the held connection was edited.
int undoInMode();

/// Checks and stores a new version of the held connection; `withFollowers`: connections that share
/// its old track go along. False, with board, map and undo as they were, when it is refused.
bool storeHeld(const DbConn& changed, bool withFollowers);

// -------------------------------------------------------------------------------------- drawing

void showBand(const DbConn& connection, int first, int last);    ///< in place of the one before
void stressBand(const DbConn& connection, int first, int last);  ///< once for each band
void hideBand();
void drawNetHighlight(int net, bool on);  ///< all of it in view but the held connection

/// What every mode does at its start and after a repaint: the net is highlighted, and the held
/// connection drawn without the corners from `first` to `last`.
void showHeldWithout(int first, int last);

// ------------------------------------------------------------------------------------ the modes

void ManualInit();
void MoveInit(int decide);  ///< 0: manual routing; 1: what suits the pick
void SplitInit(int);
void bendInit();
void segEditInit(int end);  ///< 1 ends what there is of the mode, and lets go of nothing

bool startsAtVia();  ///< the pick lay on a via that may move

/// Holds a new connection that leaves the held one at the pointer. False where that cannot be.
bool branchRoute();

// --------------------------------------------------------------------------------- the commands

int UnrutArea(int command);  ///< in the drag box; 1 when anything changed
int UnrutSelected(int command);

bool UrAddVia(bool isFree);
bool AddTestPoint();
bool UrViaSelect();

int widthStepOf(int command);
void showNewWidth();
bool setRouteWidth(int width,
                   bool asks);  ///< false when the net's rules, and the person, refuse it
bool routeWidthDialog();
void changeTrackWidth();
