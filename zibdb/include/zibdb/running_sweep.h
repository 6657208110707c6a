// Whether the autorouter is at work on the whole board. The header then names the sweep, so the
// library knows it too; otherwise the strategy in force is the interactive one, 0.
#pragma once

#include "zibdb/database.h"

inline bool isSweepRunning() { return boardHeader().strategyEntry != 0; }
