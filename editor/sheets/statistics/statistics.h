// How far a board is: what it has, what is placed, what is routed. No windows here.
#pragma once

/// Over the objects that are enabled, or over all.
struct Tally {
  int layers = 0, errors = 0, nets = 0;
  int components = 0, pins = 0;
  int placed = 0, offBoard = 0, notPlaced = 0, clustered = 0;
  int connections = 0, complete = 0, unrouted = 0, partial = 0;
  int segments = 0, vias = 0, testPoints = 0;
  double directLength = 0, routedLength = 0, unroutedLength = 0;  ///< base units
};

struct Statistics {
  Tally selected, all;
  double area = 0;                             ///< square base units
  bool lengthsDone = false, viasDone = false;  ///< not when Escape came first
};

/// Brings connections and pours up to date first.
Statistics countBoard();
