// What the renderer asks about planes: a pad or via that joins one is drawn as a thermal relief.
#pragma once

/// Functions of the program above, each of which may be missing.
struct PlaneHooks {
  bool (*padHasThermal)(int component, int pad, int layer) = nullptr;
  bool (*viaHasThermal)(int padstack, int x, int y, int layer) = nullptr;
};
extern PlaneHooks planeHooks;
