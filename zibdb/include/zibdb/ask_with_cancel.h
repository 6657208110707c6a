// A question of which No does something, too: whoever closes it decides nothing.
#pragma once

#include <optional>

/// Yes or No, in batch mode Yes.
std::optional<bool> askWithCancel(const char* question);
