// The segment that a person or the router is working on.
#pragma once

struct HeldSpan {
  int connIndex = 0;  ///< the connection's id, 0 none
  int objIndex = 0;   ///< its place in the display list, 0 not looked up
  int crn1Index = 0, crn2Index = 0;
  bool isLaid = false;  ///< the edit lays track anew, and drags none
};
