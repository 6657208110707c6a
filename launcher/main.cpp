// Loads the editor and hands it what this program was started with.
#include <dlfcn.h>

#include <cstdio>

#include "platform/files.h"
#include "platform/process.h"

namespace {

constexpr int kNoEditor = 1;  ///< exit code

// Exit code for an argument that begins with two dashes, returned before the editor is loaded.
constexpr int kMisused = 2;

constexpr char kUsage[] =
    "usage: vantry [BOARD]                       edits a board\n"
    "       vantry -b -k IN OUT [STRATEGY.sf]    routes it without a screen\n"
    "       vantry -p -k IN OUT [STRATEGY.sf]    places it\n"
    "Switches are single letters.\n";

using EditorEntry = int (*)(void* instance, void* previous, const char* commandLine, int show);

/// The library lies beside the program, or in the folder for libraries next to its own.
void* loadEditor() {
  // The first file that exists decides. If it cannot be loaded, its error is reported and the
  // second place is not tried.
  for (const char* place : {"/libQuenvil.so", "/../lib/libQuenvil.so"}) {
    const std::string path = platform::programFolder() + place;
    if (!platform::fileExists(path)) continue;
    // RTLD_GLOBAL lets libraries loaded later resolve their symbols against the editor's.
    if (void* editor = dlopen(path.c_str(), RTLD_LAZY | RTLD_GLOBAL)) return editor;
    std::fprintf(stderr, "vantry: %s\n", dlerror());
    return nullptr;
  }
  std::fprintf(stderr, "vantry: libQuenvil.so is missing\n");
  return nullptr;
}

}  // namespace

int main(int count, char** arguments) {
  // Only double dashes are refused here; single-letter switches go on to the editor unchecked.
  for (int i = 1; i < count; ++i) {
    if (!std::string_view(arguments[i]).starts_with("--")) continue;
    std::fprintf(stderr, "vantry: there is no switch %s\n%s", arguments[i], kUsage);
    return kMisused;
  }
  void* editor = loadEditor();
  if (!editor) return kNoEditor;
  const auto entry = reinterpret_cast<EditorEntry>(dlsym(editor, "EditorEntry"));
  if (!entry) {
    std::fprintf(stderr, "vantry: %s\n", dlerror());
    return kNoEditor;
  }
  // Leaves out the program's own name. The string lives until the editor returns, so the pointer
  // passed below stays valid for the whole run.
  const std::string commandLine =
      platform::joinArguments(std::vector<std::string>(arguments + 1, arguments + count));
  constexpr int kShowNormal = 1;
  return entry(editor, nullptr, commandLine.c_str(), kShowNormal);
}
