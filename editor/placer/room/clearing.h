// Makes room for a component by shoving its neighbours aside, a step of the placement grid at a
// time. What a neighbour runs into is shoved too, but never back towards where the push came from.
// A clearing that fails leaves no trace, in the edit or in the obstacle tree.
#pragma once

/// `depth`: how long a chain of pushed components may grow. True when the component stands free.
bool PlClearOneComp(int component, int depth);
