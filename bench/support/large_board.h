// A board as large as they come: 16,000 connections between 4,000 components.
#pragma once

void makeLargeBoard();  ///< the active database from here on
