// What a merge has replaced, though the board had its own.
#pragma once

/// How many nets and layers have the rules of the file since the last one.
int rulesOfLastMerge();
