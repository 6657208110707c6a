// A desk with two displays.
#pragma once

#include <cstdlib>
#include <fstream>

/// Before the first window is made. The right one begins at the left one's 2000 pixels, and has two
/// pixels for each that the toolkit counts.
inline void useTwoDisplays() {
  std::ofstream("displays.json") << R"({"screens": [
    {"name": "coarse", "x": 0, "y": 0, "width": 2000, "height": 1200, "dpr": 1},
    {"name": "fine", "x": 2000, "y": 0, "width": 4000, "height": 2400, "dpr": 1}]})";
  setenv("QT_SCREEN_SCALE_FACTORS", "coarse=1;fine=2", 1);
  setenv("QT_QPA_PLATFORM", "offscreen:configfile=displays.json", 1);
}
