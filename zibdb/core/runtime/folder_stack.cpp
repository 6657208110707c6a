// The working folder while a dialog shows one of the installation's folders.
#include <optional>
#include <string>

#include "platform/files.h"
#include "zibdb/base.h"
#include "zibdb/config.h"

namespace {

// A single folder, not a stack: pushes do not nest.
std::optional<std::string> previousFolder;  ///< held between ComPushDir and ComPopDir

bool enter(const std::string& folder) {
  return platform::changeWorkingFolder(platform::installationFolder() + "/" + folder);
}

}  // namespace

int ComPushDir(const char* folder) {
  // A forgotten push is undone first, so that the folder remembered below is the original one and
  // not the previous dialog's.
  if (previousFolder) {
    ComErrExpect(6070800);
    ComPopDir();
  }
  const std::string before = platform::workingFolder();
  const bool isLibrary = platform::sameName(folder, "LIBRARY");
  // Only "LIBRARY" has a second choice, "FP_LIB", tried when the first cannot be entered.
  if (!enter(folder) && !(isLibrary && enter("FP_LIB"))) {
    OutFormat("ComPushDir: changed to %s FAILED", folder);
    return 0;
  }
  // Set only after the change succeeded, so a failed push must not be followed by ComPopDir.
  previousFolder = before;
  if (DebugEnabled) {
    OutFormat("ComPushDir: dir changed to %s", platform::workingFolder().c_str());
  }
  return 1;
}

void ComPopDir() {
  if (!previousFolder) {
    ComErrExpect(6070275);
    return;
  }
  platform::changeWorkingFolder(*previousFolder);
  previousFolder.reset();
  if (DebugEnabled) OutFormat("ComPopDir: dir changed to %s", platform::workingFolder().c_str());
}
