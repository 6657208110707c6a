// The dialogs of the net commands and of the connection tool.
#pragma once

#include <string>
#include <vector>

#include "zibdb/records.h"

/// Which vias the nets of the open edit may use; it offers to replace those that they have.
bool netViaDialog();
std::string askNetName(const std::string& label,
                       const std::string& proposal);  ///< empty: cancelled

std::vector<int> freeViasOfSelectedNets();  ///< and test points
