/*
 * Checks the functions that take file paths apart, join them and change them in place.
 * FileGetDirNameExt yields drive, folder, name and extension, and FileBuildFullName puts such
 * parts together again, completing a relative folder with the working folder. Both kinds of slash
 * separate folders.
 */
#include <gtest/gtest.h>

#include <string>

#include "platform/files.h"
#include "zibdb.h"

namespace {

TEST(Paths, AreSplitAndJoined) {
  const std::string here = platform::workingFolder();
  // The extension comes back without its dot and is joined as given, so x.y and zib make x.yzib.
  // Drives count from 1, which makes c: 3; in ab:c the colon is not the second character, so it
  // belongs to the folder name.
  const struct {
    std::string path;
    int drive;
    std::string directory, name, extension, joined;
  } cases[] = {
      {"/a/b.c/x.y.zib", 0, "/a/b.c", "x.y", "zib", "/a/b.c/x.yzib"},
      {"/x", 0, "/", "x", "", "/x"},
      {"x.zib", 0, "", "x", "zib", here + "/xzib"},
      {"dir\\x", 0, "dir", "x", "", here + "/dir/x"},
      {"c:\\dir/x", 3, "\\dir", "x", "", "c:\\dir/x"},
      {"ab:c/x", 0, "ab:c", "x", "", here + "/ab:c/x"},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.path);
    int drive;
    char directory[kPathSize], name[kPathSize], extension[kPathSize], joined[kPathSize];
    FileGetDirNameExt(row.path.c_str(), &drive, directory, name, extension);
    EXPECT_EQ(drive, row.drive);
    EXPECT_EQ(directory, row.directory);
    EXPECT_EQ(name, row.name);
    EXPECT_EQ(extension, row.extension);
    FileBuildFullName(joined, drive, directory, name, extension);
    EXPECT_EQ(joined, row.joined);
  }
}

TEST(Paths, LoseAndGainParts) {
  const auto changed = [](auto change, std::string path) {
    // The functions write into the caller's buffer, so it is widened to the full path size; the
    // copy below ends at the terminator again.
    path.resize(kPathSize);
    change(path.data());
    return std::string(path.c_str());
  };
  const auto withZib = [](char* path) { ComAddFileExt(path, ".ZIB"); };
  EXPECT_EQ(changed(withZib, "board"), "board.ZIB");
  EXPECT_EQ(changed(withZib, "dir.x\\board"), "dir.x\\board.ZIB");
  EXPECT_EQ(changed(withZib, "a.b"), "a.b");
  EXPECT_EQ(changed(withZib, std::string(510, 'x')), "") << "a cut name would be another file";
  // A dot in a folder name starts no extension.
  EXPECT_EQ(changed(ComDeleteFileExt, "dir.x/board"), "dir.x/board");
  EXPECT_EQ(changed(ComDeleteFileExt, "dir.x/a.b.c"), "dir.x/a.b");
  EXPECT_EQ(changed(ComStripPath, "a/b\\c.x"), "c.x");
  // With no name after the last separator the path is left as it is.
  EXPECT_EQ(changed(ComStripPath, "a/b/"), "a/b/");
  EXPECT_EQ(changed(ComStripFileName, "a/b\\c.x"), "a/b\\");
  EXPECT_EQ(changed(ComStripFileName, "c.x"), "");
}

}  // namespace
