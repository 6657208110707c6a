// What a new free via or test point begins with, and which padstacks can serve. `kind` is kFreeVia
// or kTestPoint.
#pragma once

#include <string>

#include "editor/dialogs/forms/form.h"

namespace dialogs {

constexpr int kHighestViaGroup = 100;

/// An editable list, of the board's vias of that kind.
void describeViaList(Form& form, int kind, const std::string& text);

// Names; empty when the board has nothing of the sort.
std::string frViaDefaultNet(int kind);
std::string frViaDefaultFootprint(int kind);

bool isDefinedAnywhere(int padstack);
int viaOfFootprint(int footprint);  ///< the padstack whose free vias use it; 0 none

/// Whether the free vias of the open edit could have this padstack: their nets allow it, and it
/// reaches the layers on which their tracks arrive.
bool frViaPadstackValid(int padstack, int kind);

}  // namespace dialogs
