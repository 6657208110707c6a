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

// ---------------------------------------------------------------- connections

/// Brings the connections of the edit's components into it and back onto their pads.
void UcConnAltRepair();
/// Takes a pin out of a net; the connections that met there are joined. One that is left over is
/// deleted, or (without `dropLast`) may be cut off the pin and marked kAltDeleted | kAltLoaded.
/// Routes that are kept are cut back until they are clear of the pad.
void UcConnJoinAtPin(int component, int pin, int net, int keepRoutes, int dropLast);
void UcConnAddPin(int component, int pin, int net);
