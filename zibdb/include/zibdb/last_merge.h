// What the last merge has changed unseen.
#pragma once

#include <string>
#include <vector>

int rulesOfLastMerge();         ///< how many nets and layers have others since
int drawingsGoneInLastMerge();  ///< texts and shapes that the other side had deleted
/// Parts that the board had deleted and the file still has.
const std::vector<std::string>& partsBackInLastMerge();
/// Layers that the board had not used, and on which the file has new copper.
const std::vector<std::string>& layersTakenIntoUse();
