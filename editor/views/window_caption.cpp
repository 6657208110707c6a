// The caption of the board's window: which tool is running, and what is checked meanwhile.
#include <string>

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/library/library_manager.h"
#include "editor/tools/tools.h"
#include "editor/views/graphic_view.h"
#include "editor/views/toolbar_parts.h"
#include "editor/views/views.h"
#include "messages/views.h"
#include "zibdb.h"

namespace {

using namespace texts::window_caption;

// Composes the caption of the current graphic window from the running tool, the state of two
// toolbar buttons and the preferences. UpdateWindowCaption keeps the first word of the present
// title and joins the parts from toolText and stateText to it. ToolbarSetState calls it after
// changing a button marked `inCaption`, so the states read here are already the new ones.
std::string menuText(int command) {
  std::string text = LangStr(command);
  // Without a bar find gives npos, on which erase would throw; the minimum makes it erase nothing.
  // "&Text|Hint" ends up as "Text".
  text.erase(std::min(text.find('|'), text.size()));
  if (const size_t mark = text.find('&'); mark != std::string::npos) text.erase(mark, 1);
  return text;
}

std::string toolText(const WinRecord& window) {
  if (window.tool == kNoTool) return "";
  if (window.tool == kConnectionTool) return ConnToolModeText();
  if (window.tool == kComponentTool) {
    // The lowest flag wins: flags of 3 give the via text. With none of the three the menu's text
    // is used.
    if (window.toolFlags & 1) return LangStr(kViaTool);
    if (window.toolFlags & 2) return LangStr(kTestPointTool);
    if (window.toolFlags & 4) return LangStr(kJumperTool);
  }
  return menuText(window.tool);
}

std::string shoveText() {
  enum Mode { kJumpMode = 1, kPushMode = 2 };
  DbSf strategy;
  SfGet(&strategy);
  // Any mode but the two named gives kKeepsAway.
  return LangStr(strategy.routeMode == kPushMode   ? kPushes
                 : strategy.routeMode == kJumpMode ? kJumps
                                                   : kKeepsAway);
}

std::string routeText() {
  // The first preference that is set decides, also when several are.
  if (prefs.autoSeg) return LangStr(kSegments);
  if (prefs.autoVertex) return LangStr(kVertices);
  return prefs.autoRip ? LangStr(kRipsUp) : "?";
}

std::string stateText(int tool) {
  const bool checks = isButtonDown(cmd::kOnlineChecks);
  // Checking goes before reconnecting, so at most one of the two is true.
  const bool reconnects = !checks && isButtonDown(cmd::kPlaceMode);
  std::string text;
  if (tool == kRouteTool) text = routeText();
  if (tool == kManualShoveTool && !reconnects) text = shoveText();
  return text + LangStr(checks ? kChecksOn : reconnects ? kReconnectsOn : kChecksOff);
}

}  // namespace

void UpdateWindowCaption() {
  const WinBlock* block = currentGraphicWindow ? WinBlockOf(currentGraphicWindow) : nullptr;
  if (!block || !block->record.graphic) return;
  const std::string before = platform::windowTitle(currentGraphicWindow);
  // Cutting at the first space drops what an earlier call added, so the parts do not pile up.
  // Whatever must stay in the title has to be in its first word.
  std::string caption = before.substr(0, before.find(' ')) + " - " + toolText(block->record) +
                        stateText(block->record.tool);
  if (prefs.allowCompEdits && !LibManIsOpen()) caption += LangStr(kEditsOn);
  if (caption != before) platform::setWindowTitle(currentGraphicWindow, caption);
}
