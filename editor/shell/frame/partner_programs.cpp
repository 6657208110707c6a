// What other programs of the suite and the schematic program ask of a running editor.
#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>

#include "editor/base/preferences.h"
#include "editor/shell/commands.h"
#include "editor/shell/files/board_file.h"
#include "editor/shell/frame/frame.h"
#include "editor/shell/frame/status.h"
#include "editor/shell/library/library_manager.h"
#include "editor/views/views.h"
#include "messages/shell.h"
#include "platform/boxes.h"
#include "platform/files.h"
#include "platform/outside_windows.h"
#include "platform/own_files.h"
#include "zibdb.h"
#include "zibdb/message_format.h"
#include "zibdb/path_buffer.h"
#include "zibdb/running_sweep.h"

char pendingNetlist[kPathSize] = "";

namespace {

using namespace texts::partner_programs;

// ---------------------------------------------------------------- files

/// An edit or a routing run goes on undisturbed.
bool isBoardBusy() { return boardHeader().loaded && (AltGetDepth() > 0 || isSweepRunning()); }

/// The person may be typing when the question comes, so Enter changes nothing.
bool agrees(const std::string& question) {
  return platform::showBox(ApplicWindow, platform::Icon::Question, platform::Buttons::NoYes,
                           "Vantry", question) == platform::Answer::Yes;
}

/// The board that is open takes up what was merged into it; any other only when the person wants
/// to.
bool agreesToOpen(const std::string& board) {
  const bool isOther = board != CurrentBoardName;
  if (isOther && isUntitled() && !isBoardModified()) return true;
  if (isOther)
    return agrees(messageText(kOtherBoardMerged, board, CurrentBoardName)) && FileMaybeSave(0) == 1;
  return !isBoardModified() || agrees(messageText(kThisBoardMerged, board));
}

std::string writtenMeanwhile;  ///< while the board was busy

void openWritten(const std::string& board) {
  if (hasSwitch('b')) return;
  if (isBoardBusy()) return void(writtenMeanwhile = board);
  if (!agreesToOpen(board)) return forgetMerge();
  const bool losesChanges = board == CurrentBoardName && isBoardModified();
  if (losesChanges && keepBoard().empty()) return forgetMerge(), UMessage(LangStr(kNotKept));
  writePath(LoadFilename, board);
  *StratFilename = *SaveFilename = '\0';
  Flags['l' - 'a'] = 0;
  LoadStartupBoard();  // tells where they are
  ZoomToKeepCursor(0, 0, 0, 0);
  if (board == CurrentBoardName) tellOfMerge();
}

// ---------------------------------------------------------------- objects

constexpr int kDesignRecord = 100;  ///< of the attribute that tells of the schematic

enum ProbeType { kPhysicalNet = 0, kPhysicalComponent = 1, kLogicalNet = 2, kLogicalComponent = 3 };

void trace(const char* text) {
  if (DebugMode) OutStr(text);
}

/// Whether the board's schematic is the one that sends probes of that type.
bool isFromItsSchematic(int type) {
  DbAttr link;
  if (!AttrGet(kAttrSchematicLink, kDesign, kDesignRecord, 0, &link)) {
    trace("ZorvaProbe: no attached dsn");
    return false;
  }
  const bool isLogicalProbe = type >= kLogicalNet;
  const int source = link.value % 100;  // 101 and 102 are the same with metric heights
  if (source != 1 && source != 2) {
    trace("ZorvaProbe: unknown source mode");
    return false;
  }
  if (isLogicalProbe == (source == 2)) return true;
  trace(isLogicalProbe ? "ZorvaProbe: physical source, logical probe"
                       : "ZorvaProbe: logical source, physical probe");
  return false;
}

/// The board counts ids of its own, and notes those of the schematic.
int findComponent(int uid) {
  if (const int component = CompFindUID(uid)) return component;
  const dbView header = boardHeader();
  DbAttr former;
  AttrSearch(kAttrIdInNetlist, kKindComponent, 0, 0);
  while (AttrNext(&former))
    if (former.value == uid && former.majorId >= 1 && former.majorId <= header.componentCount)
      return former.majorId;
  return 0;
}

int select(int kind, int id, const std::string& probe) {
  UiProbeString(probe.c_str(), 0, 0);
  UHighlightObject(kind, id, 0);
  return 1;
}

// ---------------------------------------------------------------- side by side

platform::OutsideWindow findPartnerWindow() {
  for (const char* name : {"ZvPictraFrame", "Hierarchy Navigator", "Schematic Editor"})
    if (const platform::OutsideWindow partner = platform::findOutsideWindow(name)) return partner;
  if (DebugMode) OutStr("findPartnerWindow: can't find a schematic program");
  return 0;
}

/// Half a screen is little: the views take all of it.
void maximiseViews() {
  if (prefs.fullWindow) {
    if (void* const child = activeWindow()) platform::maximiseWindow(child);
    return;
  }
  if (hasSwitch('d')) return;
  for (void* const child : platform::childrenOf(ClientWindow)) {
    const WinBlock* const block = WinBlockOf(child);
    if (block && block->record.graphic && !platform::isMinimised(child))
      platform::maximiseWindow(child);
  }
}

}  // namespace

int PartnerMessage(int type, const char* file) {
  if (type != kNetlistWritten && type != kBoardWritten) return 0;
  if (!platform::fileExists(file) || std::strlen(file) >= kPathSize) return 0;
  if (platform::isSameFile(file, CurrentBoardName)) file = CurrentBoardName;
  const bool isOther = type == kBoardWritten && std::string_view(file) != CurrentBoardName;
  if (LibManIsOpen() && isOther) return 1;  // nobody at work on a footprint waits for it
  if (LibManIsOpen() && type == kBoardWritten) writtenMeanwhile = file;
  if (type == kNetlistWritten || LibManIsOpen()) {  // the library manager refuses this command
    writePath(pendingNetlist, file);
    postToFrame(cmd::kNetlistArrived);
  } else {
    openWritten(file);
  }
  return 1;
}

void openWrittenMeanwhile() {
  if (writtenMeanwhile.empty() || LibManIsOpen() || isBoardBusy()) return;
  const std::string board = std::exchange(writtenMeanwhile, {});
  const bool isOpen = board == CurrentBoardName;
  if (isOpen ? holdsOthersWork(board) : platform::fileExists(board)) return openWritten(board);
  forgetMerge();  // the board was saved over it
}

void takeUpMerge() {
  if (!writtenMeanwhile.empty() || !takeEndOfMerge() || !holdsOthersWork(CurrentBoardName)) return;
  writtenMeanwhile = CurrentBoardName;
  openWrittenMeanwhile();
}

int ZorvaProbe(int type, const char* object) {
  if (type < kPhysicalNet || type > kLogicalComponent || !isFromItsSchematic(type)) return 0;
  const int uid = std::atoi(object);
  if (type == kPhysicalNet || type == kLogicalNet) {
    const int net = NetFindUID(uid);
    return net && select(kKindNet, net, std::string("NET ") + NameStr(NetGetPtr(net)->name));
  }
  const int component = findComponent(uid);
  return component && select(kKindComponent, component,
                             std::string("COMP ") + NameStr(CompGetPtr(component)->name));
}

void FindSchematicWindow() {
  const platform::Rect screen = platform::screenRect();
  const int middle = (screen.left + screen.right) / 2;
  if (const platform::OutsideWindow partner = findPartnerWindow())
    platform::placeOutsideWindow(partner, {screen.left, screen.top, middle, screen.bottom});
  else
    UStatusBeep(LangStr(kNoSchematicProgram));
  platform::restoreWindow(ApplicWindow);
  platform::moveWindow(ApplicWindow, {middle, screen.top, screen.right, screen.bottom});
  maximiseViews();
  USetCursor(kCursorArrow);
}
