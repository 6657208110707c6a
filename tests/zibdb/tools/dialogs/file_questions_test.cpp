/*
 * Checks how file questions build the offered name, handle extensions and type lists, and behave
 * in batch mode. The scripted platform supplies the chosen files and the chosen type, while names
 * travel through the global buffers LoadFilename and SaveFilename. Tests therefore set those
 * buffers before asking and read the result from them afterwards.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "platform/script.h"
#include "zibdb.h"

namespace script = platform::script;

namespace {

constexpr char kTypes[] = "Board|*.zib|Library|*.llb|All files|*.*|";

class FileQuestions : public testing::Test {
 protected:
  FileQuestions() { script::begin(); }
  ~FileQuestions() override { script::end(); }
};

}  // namespace

TEST_F(FileQuestions, OfferTheOtherNameAndAddTheExtension) {
  std::strcpy(SaveFilename, "saved/demo.llb");
  // No file is scripted, so the question is cancelled, but the name it offered stays in the
  // buffer: the saved name with the ending asked for.
  EXPECT_EQ(UAskOpenFile("Open", kTypes, "zib"), 0);
  EXPECT_STREQ(LoadFilename, "saved/demo.zib");

  *SaveFilename = '\0';
  script::files({"/boards/Other.llb"}, 2);
  int type = 0;
  EXPECT_EQ(UAskSaveFileHooked("Save File As", kTypes, ".zib", &type), 1);
  // The ending that came with the chosen file wins over the default .zib.
  EXPECT_STREQ(SaveFilename, "/boards/Other.llb");
  EXPECT_EQ(type, 2);
}

TEST_F(FileQuestions, OfferTheNameWithTheEndingOfTheChosenType) {
  // The second name has a dot of its own. Only .zib may be exchanged, so "lights v1.2" must not
  // shrink to "lights v1".
  for (const std::string name : {"/boards/lights", "/boards/lights v1.2"}) {
    std::strcpy(SaveFilename, (name + ".zib").c_str());
    script::files({""}, 2);
    int type = 0;
    EXPECT_EQ(UAskSaveFileHooked("Save File As", kTypes, ".zib", &type), 1);
    EXPECT_EQ(SaveFilename, name + ".llb");
  }
}

TEST_F(FileQuestions, SaveWithoutAskingInBatchMode) {
  ParseArgs("-b demo");
  int type;
  EXPECT_EQ(UAskSaveFile("Save", kTypes, ".zib"), 1);
  EXPECT_STREQ(SaveFilename, "demo.zib");
  EXPECT_EQ(UAskSaveFileHooked("Save File As", kTypes, ".zib", &type), 1);
  std::strcpy(SaveFilename, "BACKUP.ZIB");
  EXPECT_EQ(UAskSaveFileHooked("Save File As", kTypes, ".zib", &type), 0);
}

TEST_F(FileQuestions, TakeManyFilesButNotTooMany) {
  // One place more than the limit, because the names are stored from index 1 on.
  char* names[kMostChosenFiles + 1];
  script::files({"/lib/smd.llb", "/lib/th.llb"});
  ASSERT_EQ(UAskOpenFiles("Add Library", kTypes, ".llb", names), 2);
  EXPECT_STREQ(names[2], "/lib/th.llb");

  // 300 names of 12 characters need at least 3600, well beyond the 2048 of the buffer.
  script::files(std::vector<std::string>(300, "/lib/smd.llb"));
  EXPECT_EQ(UAskOpenFiles("Add Library", kTypes, ".llb", names), 0);
  EXPECT_EQ(script::boxes().back().text, "Buffer size of 2048 exceeded.\nSelect a smaller list.");
}

TEST(FileTypes, BecomeNamesWithTheirPatterns) {
  constexpr char kExpected[] = "Board (*.zib)\0*.zib\0All files (*.*)\0*.*\0";
  char filter[100];
  for (const char* list : {"Board|*.zib|All files|*.*|", "Board|*.zib|All files|*.*|Lonely"}) {
    // Filling with x reveals a missing null at the end. The size compared includes the literal's
    // own null, so the double null that ends such a list is checked too.
    std::fill(std::begin(filter), std::end(filter), 'x');
    UMakeFilter(filter, list);
    EXPECT_EQ(std::string(filter, sizeof kExpected), std::string(kExpected, sizeof kExpected));
  }
  EXPECT_STREQ(UFilterExt("Board (*.zib)"), ".zib");
  EXPECT_STREQ(UFilterExt("Board.zib"), "");
  EXPECT_STREQ(UFilterExt("Any (*)"), "");
}

TEST(FileNames, GetAndLoseTheirExtensions) {
  struct Case {
    const char *path, *with, *without;
  };
  // A dot in a folder's name is no extension, a name that begins with its only dot is left whole,
  // and an empty path stays empty.
  constexpr Case kCases[] = {
      {"C:\\DIR.X\\NAME", "C:\\DIR.X\\NAME.zib", "C:\\DIR.X\\NAME"},
      {"NAME.TXT", "NAME.TXT", "NAME"},
      {".zib", ".zib", ".zib"},
      {"", "", ""},
  };
  for (const Case& one : kCases) {
    char path[kPathSize];
    UReplaceFileExt(std::strcpy(path, one.path), "zib");
    EXPECT_STREQ(path, one.with);
    UStripFileExt(std::strcpy(path, one.path));
    EXPECT_STREQ(path, one.without);
  }
}

TEST_F(FileQuestions, AboutBoxClosesOnAnyCommand) {
  script::dialog("see 20483, key Enter");
  UAbout();
  char version[64];
  DbVersion(version);
  EXPECT_EQ(script::seen(), std::vector<std::string>{version});
}
