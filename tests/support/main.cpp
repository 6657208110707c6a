#include <gtest/gtest.h>

// What other people's libraries keep until the process ends.
extern "C" const char* __lsan_default_suppressions() {
  return "leak:libfontconfig\nleak:libQt6\nleak:libdbus\nleak:libglib\n";
}
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

int main(int count, char** arguments) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);  // tests need no display and show nothing
  testing::InitGoogleTest(&count, arguments);
  return RUN_ALL_TESTS();
}
