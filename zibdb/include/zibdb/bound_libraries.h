// The footprint libraries that a person has bound to the installation: section LIBRARY of the
// settings, in the order in which they are searched.
#pragma once

#include <string>
#include <vector>

/// Full paths. Files that are missing or open as databases are left out.
std::vector<std::string> boundLibraries();

/// Asks for libraries to bind beside the listed ones. A person who chooses one that cannot be bound
/// is told why.
std::vector<std::string> askForLibraries(const std::vector<std::string>& listed);

/// Puts new libraries before those that are bound already.
void bindLibraries(const std::vector<std::string>& added, const std::vector<std::string>& bound);

void unbindLibraries(const std::vector<std::string>& paths);
void LibUnbindProfile(const char* path);

std::string libraryTitle(const std::string& path);  ///< the file name without extension
