// The router as the windows see it: its commands, and the modes that they start.
#pragma once

/// For the handlers of the design window's kinds: the commands of the Autoroute menu, with all that
/// they need before (fan-out, the route kind), and those that show the map. 0 for any other.
int routerWindowCommand(int command);

/// In the route window: route board, resume and the two checks of the board; other commands go to
/// the route window's handler. 0 without a board.
int autoCommand(int command);

/// The end of a drag, and the commands that route a window, an area or a component.
int routeAreaCommand(int command);

/// What a click on a component does in that last mode.
enum CompRouteStep : int { kRouteComponent = 0, kUnrouteComponent = 1, kComponentDone = 2 };
inline int compRouteStep = kRouteComponent;

int MapPaintCommand(int command);  ///< 1 when it is one of the three that show the map

// These work on what the goal holds.
void routeOneConn();   ///< routes it, in the idle steps that follow
void SteerInit();      ///< lets the person lead its path with the mouse
void routeViewConn();  ///< moves view and map to it

/// Holds the next of the ranked connections; when there is none, ranks them and holds nothing.
void RouteFindNext();

/// Before the frame serves a command. A run goes on only through those that look at the board or
/// save it: it has borrowed the window's tool, and in a batch questions answer themselves.
void stopRunFor(int command);

// The mode of every automatic run.
int routeChoice(int command);
void routeLoop();
