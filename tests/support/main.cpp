// Every test starts in an empty folder of its own, with the library started and no board open.
#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "platform/files.h"
#include "zibdb.h"

namespace {

namespace fs = std::filesystem;

/// The suite's data with fresh settings, which the test may change.
void makeOwnData() {
  unsetenv("VANTRY_DATA");
  const fs::path installed = platform::installationFolder();
  const fs::path own = platform::privateFolder() + "/data";
  fs::remove_all(own);
  fs::create_directory(own);
  for (const fs::directory_entry& entry : fs::directory_iterator(installed)) {
    fs::create_symlink(entry.path(), own / entry.path().filename());
  }
  fs::remove(own / "vantry.ini");
  fs::copy_file(SETTINGS_SOURCE, own / "vantry.ini");
  setenv("VANTRY_DATA", own.c_str(), 1);
  setenv("XDG_RUNTIME_DIR", own.c_str(), 1);  // its programs hear no other test's
  setenv("XDG_DATA_HOME", (own / "person").c_str(), 1);
}

class FreshStart : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo& test) override {
    std::string folder = fs::temp_directory_path() / "vantry-test-XXXXXX";
    if (!mkdtemp(folder.data())) std::abort();
    folder_ = folder;
    fs::current_path(folder_);
    makeOwnData();
    DllInit(kLibraryVersion, nullptr, nullptr, nullptr, test.name());
  }

  void OnTestEnd(const testing::TestInfo&) override {
    fs::current_path(folder_.parent_path());
    std::error_code ignored;
    fs::remove_all(folder_, ignored);
  }

  fs::path folder_;
};

}  // namespace

// What other people's libraries keep until the process ends.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libQt6\nleak:libdbus\nleak:libglib\n";
}
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);  // tests need no display and show nothing
  testing::InitGoogleTest(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
  return RUN_ALL_TESTS();
}
