// Opens the windows inside the frame by their kind.
#include <cstdio>
#include <memory>

#include "editor/sheets/sheets.h"
#include "editor/shell/commands.h"
#include "editor/shell/dispatch/command_routing.h"
#include "editor/shell/dispatch/view_kinds.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/windows.h"
#include "editor/shell/library/library_manager.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "zibdb.h"

using namespace platform;

namespace {

using namespace texts::frame;

bool answersFor(int open, int wanted) {
  return open == wanted || (isDesignKind(open) && isDesignKind(wanted));
}

void bringToFront(WindowId window) {
  if (isMinimised(window)) restoreWindow(window);
  activateChildFrame(window);
  invalidate(window);
}

int flagsOf(int kind) {
  switch (kind) {
    case kDensityWindow:
      return kWinNoConnections | kWinNoRouting | kWinNoComponents;
    case kLibraryWindow:
      return kWinNoConnections | kWinNoRouting | kWinCompMarks;
    case kQueryWindow:
      return 0;
    default:
      return kWinNoRouting;
  }
}

std::unique_ptr<WinBlock> newBlock(int kind) {
  auto block = std::make_unique<WinBlock>();
  std::string title = LangStr(kind);
  std::erase(title, '&');
  std::snprintf(block->title, sizeof block->title, "%s", title.c_str());
  WinRecord& record = block->record;
  record.kind = kind;
  record.graphic = isGraphicKind(kind);
  record.flags = flagsOf(kind);
  if (isDesignKind(kind)) record.tool = kComponentTool;
  record.followsPointer = record.graphic;  // what is picked follows the pointer
  const bool editsLibrary = hasSwitch('l');
  block->keep = kind == kLibraryWindow ? editsLibrary : isDesignKind(kind) && !editsLibrary;
  return block;
}

/// The window owns its block from here on, also when it does not open.
int createWindow(WinBlock* block, int minimised) {
  const int kind = block->record.kind;
  if (isGraphicKind(kind)) {
    toolBeforeMark = 0;  // it belonged to another window
    return GraphicsCreateWindow(block, minimised);
  }
  if (kind == kQueryWindow) return QueryWindowCreate(block, minimised);
  return EditWindowCreate(block, minimised);
}

}  // namespace

void* windowOfKind(int kind) {
  for (WindowId const window : childrenOf(ClientWindow)) {
    const WinBlock* block = WinBlockOf(window);
    if (block && answersFor(block->record.kind, kind)) return window;
  }
  return nullptr;
}

int UWindowCreate(int kind, int minimised, int another) {
  if (WindowId const open = another ? nullptr : windowOfKind(kind)) {
    bringToFront(open);
    return 1;
  }
  auto block = newBlock(kind);
  if (minimised) block->keep = true;
  const std::string title = block->title;
  if (createWindow(block.release(), minimised)) {
    if (WindowId const opened = windowOfKind(kind)) LibManMoveBeside(opened);
    return 1;
  }
  char text[600];
  std::snprintf(text, sizeof text, LangStr(kCannotOpen), title.c_str());
  UMessage(text);
  return 0;
}

int WinOpenDefaultSet(int another) {
  constexpr int kDefaultSet[] = {kDesignWindow, kComponentSheet, kNetSheet, kPostProcessSheet};
  if (hasSwitch('l')) {
    UPostCommand(cmd::kLibraryManager);
    return 1;
  }
  for (const int kind : kDefaultSet) UWindowCreate(kind, 1, another);
  if (WindowId const design = activeWindow() ? nullptr : windowOfKind(kDesignWindow))
    activateChildFrame(design);
  return 1;
}
