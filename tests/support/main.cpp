// Every test starts in an empty folder of its own, with the library started and no board open.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "zibdb.h"

// Until the file search is there, the library can only start in part.
const bool filesAreFound = dlsym(RTLD_DEFAULT, "_Z10SwFindFilePKcPc") != nullptr;

namespace {

class FreshStart : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo& test) override {
    std::string folder = std::filesystem::temp_directory_path() / "vantry-test-XXXXXX";
    if (!mkdtemp(folder.data())) std::abort();
    folder_ = folder;
    std::filesystem::current_path(folder_);
    if (filesAreFound) DllInit(kLibraryVersion, nullptr, nullptr, nullptr, test.name());
  }

  void OnTestEnd(const testing::TestInfo&) override {
    std::filesystem::current_path(folder_.parent_path());
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
  }

  std::filesystem::path folder_;
};

}  // namespace

// What other people's libraries keep until the process ends.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libQt6\nleak:libdbus\nleak:libglib\n";
}
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);  // tests need no display
  testing::InitGoogleTest(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
  return RUN_ALL_TESTS();
}
