// A graphic window knows by the marks of components which of them a person has chosen.
#pragma once

#include <set>

/// These are chosen, and no others. Only that they lose the flags `freed`, which hold them in their
/// places, is an edit: without any the last one can still be undone.
void markChosen(const std::set<int>& ids, int freed);
