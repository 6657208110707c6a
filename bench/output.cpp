// bench_output BOARD: the processor time of all plots and drill tapes of a board, which should be
// under a second. They go with the folder that it works in.
#include <cstdio>
#include <ctime>
#include <filesystem>

#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "platform/files.h"
#include "platform/script.h"
#include "zibdb.h"

int main(int count, char** argument) {
  if (count != 2) return std::puts("usage: bench_output BOARD"), 2;
  std::filesystem::copy_file(argument[1], platform::privateFolder() + "/board.ZIB");
  std::filesystem::current_path(platform::privateFolder());
  ParseArgs("board.ZIB");
  platform::script::begin();
  if (!InitFrame(1)) return 1;
  platform::script::settle();
  const std::clock_t start = std::clock();
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, cmd::kAutoPostProcess);
  platform::script::settle();
  std::printf("%.3f s\n", double(std::clock() - start) / CLOCKS_PER_SEC);
  for (const auto& box : platform::script::boxes()) std::puts(box.text.c_str());
}
