// Records of any kind, for those who know them by their kind number.
#pragma once

/// How many the active database has; 0 for kinds whose records have no ids.
int recordCount(int kind);
