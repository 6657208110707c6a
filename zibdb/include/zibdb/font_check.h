// The stroke font of the suite.
#pragma once

bool isSoundFont(const char* path);  ///< FontInit ends the program on one that is not

/// Loads the one that the search finds first; when that is damaged, the installation's. 0: there is
/// none.
int loadSuiteFont();
