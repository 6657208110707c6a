/*
 * Checks the attribute tables that UInitINITable reads from sections of the settings file.
 * SchemAttribLimit gives the highest index in a table, so 0 means one entry and -1 none. Tables
 * are numbered apart from the file's order: 0 is SYMATTR, 1 NETATTR and 2 PINATTR.
 */
#include <gtest/gtest.h>

#include <string>

#include "platform/files.h"
#include "zibdb.h"

namespace {

void writeSettings(const std::string& content) {
  platform::SafeWriter file(platform::installationFolder() + "/vantry.ini");
  ASSERT_TRUE(file.write(content) && file.commit());
}

TEST(QueryAttributes, ComeFromTheSettings) {
  std::string settings =
      "[SYMATTR]\nTOLERANCE=12\nPLAIN\n[OTHER]\nX=1\n[PINATTR]\nSWAP=3\n[NETATTR]\n";
  for (int i = 0; i < 1030; ++i)
    settings += "N" + std::to_string(i) + "=" + std::to_string(i % 9) + "\n";
  writeSettings(settings);
  EXPECT_EQ(SchemAttribLimit(0), -1);
  EXPECT_TRUE(UInitINITable());
  // PLAIN has no value but takes a place, so the highest index is 1.
  EXPECT_EQ(SchemAttribLimit(0), 1);
  // Of the 1030 entries 1024 are kept, and the rest are dropped without an error.
  EXPECT_EQ(SchemAttribLimit(1), 1023);
  EXPECT_EQ(SchemAttribLimit(2), 0);
  QueryAttrib entry;
  GetQueryAttrib(0, 0, &entry);
  EXPECT_STREQ(entry.name, "TOLERANCE");
  EXPECT_EQ(entry.value, 12);
  GetQueryAttrib(0, 2, &entry);
  EXPECT_STREQ(entry.name, "SWAP");

  UCloseINITable();
  writeSettings("[SYMATTR]\nGOOD=1\nLARGE=1025\n[PINATTR]\nSWAP=3\n");
  EXPECT_FALSE(UInitINITable());  // one bad section does not cost the others
  EXPECT_EQ(SchemAttribLimit(0), 0);
  EXPECT_EQ(SchemAttribLimit(2), 0);
}

}  // namespace
