// A board as large as they come: 16,000 connections between 4,000 components.
#pragma once

/// The active database from here on. `scale` 2 has twice as much of everything.
void makeLargeBoard(int scale = 1);
void pourLargeBoard();  ///< adds ten solid pours on either side
