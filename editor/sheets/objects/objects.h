// What the commands for texts, obstacles, footprints and padstacks do alike.
//
// They serve a sheet and the query window: either puts what is selected into a level of its own
// when it is asked to. No command leaves a level open.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "editor/sheets/sheet.h"
#include "messages/base.h"
#include "zibdb/edit_level.h"

enum class Doing {
  Properties = texts::shared::kEditing,
  Adding = texts::shared::kAdding,
  Deleting = texts::shared::kDeleting
};

/// Has the window load its selection. When it does not, the message `otherwise` beeps, unless 0.
bool loadFor(Doing, int otherwise);
void cancelEdit();  ///< discards it and says so

/// Whether so many more records fit into their table. When not, that beeps and no edit is open.
bool hasRoomFor(int kind, int count);

/// Marks every entry for deletion and commits.
void commitDeletion();
/// The rows are made anew, and this is what is probed in them.
void rebuildAndProbe(int kind, int id, int part = 0);
/// The object is still used: tells so, and shows in the query window by what.
void refuseUsed(int message, int kind, int id);

/// A context menu of these items, then those that all of these sheets have.
int showObjectPopup(std::vector<int> first, const std::vector<int>& beforeUndo = {});

/// Runs the action for the command; 0 when there is none.
int runObjectCommand(std::span<const Action> actions, int command);

// ---------------------------------------------------------------- footprints and padstacks

/// Takes a pad out of a footprint in the open edit, with all that refers to it or to later ones.
void DeleteAltPin(int footprint, int pad);

/// Asks for a library and saves these padstacks of the board in it.
void ThruLibSave(const std::vector<int>& padstacks);
