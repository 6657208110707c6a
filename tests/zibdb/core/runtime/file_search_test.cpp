/*
 * Checks how SwFindFile turns a name into the path of an existing file, and how ComPushDir and
 * ComPopDir change the working folder and restore it. The tests lay out small files in the working
 * folder, the installation and a private folder, then compare the path found. Names match
 * regardless of case, and the working folder comes before the installation.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "platform/files.h"
#include "support/child.h"
#include "zibdb.h"

namespace fs = std::filesystem;

namespace {

void make(const fs::path& file) {
  // A bare name such as part.zib has an empty parent path, which names no folder to create; its
  // absolute form has one.
  fs::create_directories(fs::absolute(file).parent_path());
  std::ofstream(file) << "x";
}

/// Where the file is found below the test's folder, "-" when it is not.
std::string found(const std::string& name) {
  char path[kPathSize];
  const std::string here = platform::workingFolder() + "/";
  if (!SwFindFile(name.c_str(), path)) return "-";
  return std::string(path).starts_with(here) ? path + here.size() : path;
}

TEST(FileSearch, FindsAnAbsoluteNameOnlyWhereItSays) {
  const fs::path elsewhere = platform::privateFolder() + "/lib/a.llb";
  make(elsewhere);
  // A decoy with the same path below the working folder. It outlives the real file, so the second
  // search fails only if the absolute name is not tried relative to the working folder.
  make(platform::workingFolder() + elsewhere.string());
  EXPECT_EQ(found(elsewhere), elsewhere);

  fs::remove(elsewhere);
  EXPECT_EQ(found(elsewhere), "-");
}

TEST(FileSearch, GoesFromTheWorkingFolderToTheInstallation) {
  const std::string data = platform::installationFolder();
  make(data + "/library/Part.zib");
  EXPECT_EQ(found("PART.ZIB"), data + "/library/Part.zib");

  make("other/DATA/second.zib");
  setenv("EDA_ROOT", "other", 1);
  EXPECT_EQ(found("second.zib"), "other/DATA/second.zib");

  make("part.zib");
  // library/Part.zib still exists, but the copy in the working folder is found first.
  EXPECT_EQ(found("PART.ZIB"), "part.zib");
  EXPECT_EQ(found(std::string(600, 'x')), "-");
  EXPECT_EQ(found("library"), "-") << "a folder is no file";
}

TEST(FileSearch, KnowsTheRoot) {
  char root[kPathSize];
  SwFindRoot(root);
  EXPECT_EQ(root, platform::installationFolder() + "/");

  make(platform::installationFolder() + "/fp_lib/chip.zib");
  // The variable gives way to the root, backslashes become slashes, and FP_LIB finds fp_lib.
  EXPECT_EQ(found("$eda_root\\FP_LIB\\chip.zib"),
            platform::installationFolder() + "/fp_lib/chip.zib");
}

TEST(FileSearch, AnUnknownRegistryKeyIsFatal) {
  char path[kPathSize];
  ComGetInstallationPath(path);
  EXPECT_EQ(path, platform::installationFolder() + "/");
  EXPECT_EQ(fatalError([&] { SwRegistryEntry(nullptr, "other", path); }),
            "Error code 0038.401 (Error accessing Vantry Registry key,");
}

TEST(WorkingFolder, IsPutBack) {
  const std::string before = platform::workingFolder();
  make(platform::installationFolder() + "/fp_lib/chip.zib");
  // A push that fails leaves nothing to pop: the single ComPopDir below restores the first folder.
  EXPECT_EQ(ComPushDir("none"), 0);
  EXPECT_EQ(ComPushDir("LIBRARY"), 1);
  EXPECT_EQ(fs::path(platform::workingFolder()).filename(), "fp_lib");
  ComPopDir();
  EXPECT_EQ(platform::workingFolder(), before);
}

}  // namespace
