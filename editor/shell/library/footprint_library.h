// Library files as they are changed: one footprint at a time, each change saved at once.
//
// The file on the disk is the old or the new one. Whoever gets false knows that nothing was changed
// and that the person has been told why.
#pragma once

#include <string>

/// Puts the footprint of that database into the library, in place of one of its name or of the
/// name `former`. `known` is the stamp of the library as the person knows it, then that of the new
/// one: what somebody else has written since is replaced only when the person says so.
bool storeFootprint(int database, const std::string& former, const std::string& library,
                    std::string& known);
bool deleteFootprint(const std::string& name, const std::string& library);

/// A new library without footprints, in the technology of that database.
bool createLibrary(int database, const std::string& path);

/// Whether there is no footprint of that name, or the person gives it up.
bool mayReplace(const std::string& name, const std::string& library);

/// Of a library that came with the suite, the person's own one, which may not be there yet. Any
/// other is itself.
std::string ownLibrary(const std::string& library);

/// Files of older versions are never written, nor those of the suite: the copy that is made of one,
/// or the library itself. Empty when the person makes none.
std::string changeableLibrary(void* owner, const std::string& library);

/// Asks for the path of a new library; empty when there is none.
std::string askNewLibrary(const std::string& offered);

/// Tells the person when the file is open as a database.
bool isOpenElsewhere(const std::string& path);
