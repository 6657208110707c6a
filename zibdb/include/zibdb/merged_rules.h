// What a merge has changed of the rules that the board had.
#pragma once

/// How many nets and layers have others since the last one.
int rulesOfLastMerge();
