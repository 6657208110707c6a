// The numbered backups of the active database, and whose they are.
#pragma once

#include <string>

std::string backupName(int number);  ///< 1 is the newest

/// The database has this file now; its backups get the mode of that.
void nameActiveDatabase(const std::string& path);
