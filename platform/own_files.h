// Files whose names the suite chooses, in folders that others may write to as well; and the folder
// that is the person's own. A link is followed only where a person has given the name.
#pragma once

#include "platform/files.h"

namespace platform {

/// As openFile, for "w" or "a". A link of that name is replaced, never followed.
File openOwnFile(std::string_view name, const char* mode);

/// The same care before such a name goes to a SafeWriter.
void dropLink(std::string_view name);

/// Makes an empty file that no one else can take for theirs; false when the name is in use. It has
/// the group and permissions of `like`, if that exists, and a SafeWriter keeps them.
bool claimFile(std::string_view name, std::string_view like);

/// A hidden name in `folder` ("" or with its separator) that only this process uses. Should the
/// process die, the next save into that folder removes the file.
std::string passingName(std::string_view folder, std::string_view purpose);

/// The names in that file's folder are on the disk as they are now. A SafeWriter sees to that
/// itself.
void settleNames(std::string_view file);

/// As fullName, but the last component stays as it is: a SafeWriter writes just that file.
std::string nameToWrite(std::string_view name);

/// The file itself, which may have several names.
std::string nameBehindLinks(std::string_view name);

bool canWrite(std::string_view name);

/// One file, also by a link or on another way to its folder.
bool isSameFile(std::string_view a, std::string_view b);

/// Another text once something else has been written into the file; "" when there is none. Times
/// would not do: servers round them, and copies get new ones.
std::string fileStamp(std::string_view name);

/// Where the person's own work lies, as far as we know; "" when there is none.
std::string homeFolder();

/// Settings, libraries and boards that outlive any installation: "vantry" in XDG_DATA_HOME, by
/// default ~/.local/share. It need not exist. Without a separator at its end.
std::string personalFolder();

}  // namespace platform
