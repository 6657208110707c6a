// What becomes of the tracks and vias of a board when a file brings its own.
//
// The connections of both are in the table then. Each net gets the copper of one side
// (copper_choice.h), and what the other has is taken out. A pin that the file has in another net
// leaves its own. What still collides is cut and traced anew: no two nets may meet after that.
//
// A pin that changes its net in its place pushes away what touches it and what is near of its
// former net: all else has always been so near.
#pragma once

struct Merging;

/// Once the file's parts are in their places. False when all connections are as they were.
bool mergeCopper(Merging& merge);
