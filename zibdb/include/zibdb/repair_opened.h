// A board that somebody has just opened.
#pragma once

/// Repairs its connections. Nobody has changed them, and so a merge with a copy sees it, too.
void repairOpenedBoard();
