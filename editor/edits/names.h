// Records by the names that people type, and names for new records.
#pragma once

#include <string>

#include "platform/text.h"

namespace edits {

using platform::upperCase;
/// What fits into so many bytes; the person is told when that is not all.
std::string cutText(const std::string& text, size_t bytes);
/// Tells the person which letters the board's font does not have.
void tellBoxes(const std::string& drawn);
int createName(const std::string& text);  ///< cut to the longest name there can be

using Finder = int (*)(const char* name);  ///< CompFind, NetFind and their like

/// As it was typed, else in capitals; 0 when there is none.
int findTyped(Finder find, const std::string& name);

/// With '?' and '*', as it was typed or in capitals; an empty one fits all.
bool fitsPattern(const char* name, const std::string& pattern);

std::string freeName(Finder find, std::string name);  ///< itself, or the next that nobody has
inline int createFreeName(Finder find, const std::string& name) {
  return createName(freeName(find, name));
}

/// The last pad of that name on the component's footprint; 0 none.
int compPadByPinName(int component, const std::string& name);
std::string compPadPinName(int component, int pad);  ///< "-" for a pad that it has not

std::string componentName(int component);  ///< as the open edit has it; "-" for none
std::string netName(int net);              ///< "-" for none
std::string layerName(int layer);          ///< "Global Layer" for 0

}  // namespace edits
