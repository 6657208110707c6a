// Loading and saving answer 0 when they fail. Whoever tells a person of it asks here for the cause.
#pragma once

#include <string>

namespace platform {
class WritersTurn;
}

/// Of the load or save that failed last: "b.ZIB: No space left on device".
const std::string& lastFileFault();
void noteFileFault(const std::string& path, const std::string& cause);

/// Whether the file is ours to replace now. When it is not, that is its fault.
bool hasTurn(const platform::WritersTurn& turn, const std::string& path);

/// The text, and below it that.
std::string withFileFault(const std::string& text);
