// Message boxes and prompts.
#include <cstdio>

#include "zibdb/tools/library_state.h"

// The owner is ignored, because the text goes to stderr without a window.
void showErrorBox(void*, const std::string& caption, const std::string& text) {
  std::fprintf(stderr, "%s: %s\n", caption.c_str(), text.c_str());
}
