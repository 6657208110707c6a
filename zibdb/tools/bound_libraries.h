// The footprint libraries that a person has bound to the installation: section LIBRARY of the
// settings, in the order in which they are searched.
#pragma once

#include <string>
#include <vector>

/// Full paths. Files that are missing or open as databases are left out.
std::vector<std::string> boundLibraries();

/// Puts new libraries before those that are bound already.
void bindLibraries(const std::vector<std::string>& added, const std::vector<std::string>& bound);

void unbindLibraries(const std::vector<std::string>& paths);
void LibUnbindProfile(const char* path);

std::string libraryTitle(const std::string& path);  ///< the file name without extension
