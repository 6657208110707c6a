// bench_output BOARD: the processor time of all plots and drill tapes of a board, which should be
// under a second. They are written beside the board, so give it a copy.
#include <cstdio>
#include <ctime>

#include "editor/shell/commands.h"
#include "editor/shell/frame/frame.h"
#include "platform/script.h"
#include "zibdb.h"

int main(int count, char** argument) {
  if (count != 2) return std::puts("usage: bench_output BOARD"), 2;
  ParseArgs(argument[1]);
  platform::script::begin();
  if (!InitFrame(1)) return 1;
  platform::script::settle();
  const std::clock_t start = std::clock();
  platform::sendMessage(ApplicWindow, platform::WM_COMMAND, cmd::kAutoPostProcess);
  platform::script::settle();
  std::printf("%.3f s\n", double(std::clock() - start) / CLOCKS_PER_SEC);
  for (const auto& box : platform::script::boxes()) std::puts(box.text.c_str());
}
