/*
 * Checks the readers of vantry.ini in the installation folder. ComIniOpen, ComIniSection and
 * ComIniCommand step through the file line by line, while ComIniGetProfileSection collects a
 * section into a table that has to be freed. The last content stays in use when the file
 * disappears, so state passes from one read to the next, and a test writes its own settings before
 * it reads.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <memory>
#include <string>

#include "platform/files.h"
#include "support/child.h"
#include "zibdb.h"

namespace {

void writeSettings(const std::string& text) {
  // The stream is a temporary, so it is closed at the end of the statement and the text is on disk
  // before a reader opens it.
  std::ofstream(platform::installationFolder() + "/vantry.ini") << text;
}

void removeSettings() { platform::removeFile(platform::installationFolder() + "/vantry.ini"); }

/// The entries of a section as "key=value|" texts.
std::string entriesOf(const char* section) {
  const auto table = std::make_unique<ProfileSection>();
  ComIniGetProfileSection(section, table.get());
  std::string text;
  for (int i = 0; i < table->count; ++i) {
    text += std::string(table->entry[i].key) + "=" + table->entry[i].value + "|";
  }
  ComIniFreeProfileSection(table.get());
  // A second release of the same table must do no harm.
  ComIniFreeProfileSection(table.get());
  return text;
}

TEST(ConfigurationFile, IsReadSectionBySection) {
  writeSettings(
      "# a comment\r\n\n[Library\r\n Key = value ; note\r\nalone\n; left out = 1\n"
      "[other]\nx=1\n[LIBRARY]\n#y=2\nz=3=4");
  ComIniOpen();
  char name[256], key[256], value[256];
  ASSERT_EQ(ComIniSection(name), 1);
  EXPECT_STREQ(name, "LIBRARY");
  ASSERT_EQ(ComIniCommand(key, value), 1);
  EXPECT_STREQ(key, "Key");
  EXPECT_STREQ(value, "value ; note");
  // These two are "alone" and "; left out = 1": this reader hands on what follows a semicolon,
  // whereas the profile section below drops it.
  EXPECT_EQ(ComIniCommand(key, value), 1);
  EXPECT_EQ(ComIniCommand(key, value), 1);
  EXPECT_EQ(ComIniCommand(key, value), 0);
  EXPECT_EQ(ComIniCommand(key, value), 0) << "the end of a section stays its end";
  EXPECT_EQ(ComIniSection(name), 1);
  EXPECT_STREQ(name, "OTHER");
  EXPECT_EQ(ComIniLineCut(), 0);
  EXPECT_EQ(ComIniSection(name), 1);
  EXPECT_EQ(ComIniCommand(key, value), 1);
  // The line just read, z=3=4, ends with the file and not with a line break.
  EXPECT_EQ(ComIniLineCut(), 1);
  EXPECT_EQ(ComIniSection(name), 0);
  ComIniClose();

  // Both Library sections end up in one table, whatever the case of their names.
  EXPECT_EQ(entriesOf("library"), "Key=value |alone=|z=3=4|");
  EXPECT_EQ(entriesOf("none"), "");
}

TEST(ConfigurationFile, MayHoldLongLines) {
  const std::string path(500, 'p');
  const std::string tooLong(600, 'q');
  writeSettings("[A]\na=" + path + "\nb=" + tooLong + "\n" + tooLong + "=1\n#" + tooLong +
                "\n[B]\nc=1\n");
  // The entry b and the overlong key are left out whole, not cut, and the long comment does not
  // spill into an entry.
  EXPECT_EQ(entriesOf("A"), "a=" + path + "|");
}

TEST(ConfigurationFile, IsReadAnewAndStaysAsItWasWhenTheSuiteHasGone) {
  for (const std::string value : {"1", "2"}) {
    writeSettings("[A]\na=" + value + "\n[B]\nb=1\n");
    EXPECT_EQ(entriesOf("A"), "a=" + value + "|");
    removeSettings();
    for (int i = 0; i < 2; ++i) EXPECT_EQ(entriesOf("A"), "a=" + value + "|");
  }
}

TEST(ConfigurationFile, IsNeeded) {
  writeSettings(""), ComIniOpen(), ComIniClose();  // in place of what other tests have left
  removeSettings();
  EXPECT_EQ(ComIniOpenFile("vantry.ini"), 0);
  EXPECT_EQ(fatalError([] { ComIniOpen(); }),
            "Error code 6060.128 (Error finding Vantry.Ini file)");
}

}  // namespace
