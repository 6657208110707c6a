// Makes a path part of the board: room is made for it, it is tidied and checked, and then either
// all of that is kept or nothing.
#pragma once

/// `curConn` becomes the goal's connection, in a level of its own. 1 when it did. Afterwards
/// `curConn` is the connection as it stands. So many complete connections may be left open in
/// exchange for the goal's.
int InstallPath(int mayStayOpen = 0);

/// Whether the last one failed only for want of another way for a connection that it had ripped.
bool hasStoppedAtHop();

/// Checks what the open edit holds, and with the shoving tool makes room for the goal's connection.
/// `drcKind` 1: the online check applies. After a 0 the caller discards all open levels.
int urInstallManualPath(int drcKind);

class EditLevel;
/// The end of every automatic installation: the level is shown, mapped and kept.
void keepInstallation(EditLevel& level);
