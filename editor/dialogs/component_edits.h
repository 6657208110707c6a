// Edits of components that keep their footprint copies, their drawing and their nets in order.
// All work in the open edit.
#pragma once

#include "zibdb/records.h"

// ---------------------------------------------------------------- components

/// Replaces the open edit by one with a copy of its first component, or with a new component. In a
/// graphic window it stays open, elsewhere it is committed. 0: there is no copy and no edit.
int UcCompCopy();
/// Deletes the edit's components and joins their nets around them. In a graphic window the caller
/// commits or discards. 0 when the person declined.
int UcCompDelete(int ask);

// ---------------------------------------------------------------- footprints

/// Asks for a footprint that all components of the edit may take, and gives it to them: 1.
int UcCompSymSelect();
/// Gives a component its own copy of a footprint, with the drawing; its connections follow their
/// pins' names. `record` is changed and stored: in the open edit, or without one in the tables,
/// whatever `overlay` says. False: it was refused, the person knows why, and nothing has changed.
bool UcCompSymChange(DbComp* record, int component, int footprint, int overlay);
/// The same for all components outside the edit whose footprint is a copy of `replaced`.
bool UcCompSymRefresh(int replaced, int footprint, int overlay);

/// What a pick in the library browser has done to the board.
enum FootprintPick : int {
  kPickOnBoard = 0,
  kPickReplaces = 1,  ///< a level stays open with the new content; UcCompSymRefresh must follow
  kPickRevision = 2,
  kPickAdded = 3,
};
void UcSymBrowseSetDb(int board);  ///< before RunLibraryBrowser; forgets the former result
int UcSymBrowseCallback(int browserDatabase, int fromBoard, int reason);
void UcSymBrowseResult(int* pick, int* chosen, int* replaced);  ///< `chosen` 0: none

// ---------------------------------------------------------------- connections

/// Brings the connections of the edit's components into it and back onto their pads.
void UcConnAltRepair();
/// Takes a pin out of a net; the connections that met there are joined. One that is left over is
/// deleted, or (without `dropLast`) may be cut off the pin and marked kAltDeleted | kAltLoaded.
void UcConnJoinAtPin(int component, int pin, int net, int keepRoutes, int dropLast);
void UcConnAddPin(int component, int pin, int net);
